/*
 * Decides where the glyph of a component's interface shows, which picture it has and what a pick
 * of it does, for single interfaces and composites. IsVisible starts from the scene path:
 * GetRoleInCurrentContext compares the occurrence that holds the glyph with the active one, and
 * the role leads on to Matches, to the hook or to attributes on the component's instance. Picks,
 * selections and the choice of picture go through the hook chain c_pExtra. Restored nodes are tied
 * to m_logical in PostRestore or PostRestoreMigrate, as new ones are in the constructor.
 */
#include "modelnodes/glyphs/KWxCompInterfaceNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/utility/UTx.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"
#include "modelnodes/glyphs/InterfaceAttributes.h"
#include "modelnodes/part/PMxPartNode.h"

#include <algorithm>

template <>
struct RSeRow<KWxCompInterfaceNode> {
  using T = KWxCompInterfaceNode;
  using Parent = KWxGlyphNode;
  static constexpr UTxLiteralStr name = u"KWxCompInterfaceNode";
  static constexpr UTxGUID guid{0xDBE41D91, 0x11D4, 0x414C, {0x80, 0x00, 0x60, 0x9A, 0x88, 0xFD, 0xF9, 0xC6}};
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&T::m_logical), RSeField(&T::m_box), RSeField(&T::m_type)};
  static constexpr auto PostRestore = &T::PostRestore;
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
};
RSE_REGISTER(KWxCompInterfaceNode)
KWTG_HOOK(KWxCompInterfaceNode, c_pExtra)

template <>
struct RSeRow<KWxCompositeCompInterfaceNode> {
  using Parent = KWxCompInterfaceNode;
  static constexpr UTxLiteralStr name = u"KWxCompositeCompInterfaceNode";
  static constexpr UTxGUID guid{0x0B2C8AE9, 0x11D5, 0x2DE2, {0x10, 0x00, 0x59, 0x97, 0x72, 0xD1, 0x47, 0xB5}};
  static constexpr std::tuple fields{RSeField(&KWxCompositeCompInterfaceNode::m_members)};
};
RSE_REGISTER(KWxCompositeCompInterfaceNode)
KWTG_HOOK(KWxCompositeCompInterfaceNode, c_pExtra)

namespace {

template <class Node>
bool Is(const RSeRef<TGxSceneNode>& node) {
  return RSe::Cast<Node>(node.GetTarget());
}

TGxScenePath Above(TGxScenePath path) {
  path.Pop();
  return path;
}

// Without the groups that lead to the first part or assembly, and without that: as attributes name an occurrence.
TGxScenePath BelowFirstComponent(const TGxScenePath& path) {
  TGxScenePath below;
  if (path.Size() < 2) return below;
  bool skips = true;
  for (const RSeRef<TGxSceneNode>& node : path)
    if (skips && Is<TGxGroupNode>(node)) skips = !Is<AMxAssmNode>(node) && !Is<PMxPartNode>(node);
    else below.Push(node);
  return below;
}

// How many nodes at the end of a component's path place it in its assembly: itself, its instance, and their patterns.
std::size_t NodesOfLastLevel(const TGxScenePath& path) {
  std::size_t count = 2;
  // Without a pattern instance just above the component the answer is 2. For a path that ends in
  // pattern, element, pattern instance, part, the loop also counts the element and the pattern and
  // gives 4.
  if (path.Size() < 3 || !Is<AMxComponentPatternInstanceNode>(path[path.Size() - 2])) return count;
  for (; count < path.Size(); ++count) {
    const RSeRef<TGxSceneNode>& node = path[path.Size() - 1 - count];
    if (!Is<AMxComponentPatternNode>(node) && !Is<AMxComponentPatternElementNode>(node)) break;
  }
  return count;
}

}  // namespace

KWxCompInterfaceNode::KWxCompInterfaceNode(FWxSceneDoc*, RSeRef<RSeIDed> logical, OlGePoint3d location,
                                           EConstraintType type)
    : KWxGlyphNode(location), m_logical(logical), m_type(type) {
  Initialize(logical);
}

KWxCompInterfaceNode::~KWxCompInterfaceNode() { Terminate(); }

// --- Where it shows --------------------------------------------------------------------------------------------------

std::int32_t KWxCompInterfaceNode::GetRoleInCurrentContext(TGxSceneContext* context) {
  const SmartPtr<TGxAttributeStack> stack = context->AttributeStack();
  if (!stack) return Unconcerned;
  // The path ends with the glyph itself, so its component is one up. The last level is counted on
  // the whole path, but sizes are compared on the shortened one, which has the form of the active
  // path.
  const TGxScenePath component = Above(context->Path()), own = BelowFirstComponent(component);
  const std::size_t lastLevel = NodesOfLastLevel(component);
  for (const SmartPtr<TGxAttribute>& attribute : *stack) {
    auto* role = RSe::Cast<PMxPartRoleAttr>(attribute.get());
    const TGxScenePath* active =
        role && role->GetRole() == PMxPartRoleAttr::Active ? role->GetOccurrencePath() : nullptr;
    if (!active || !active->HasSameRootPath(own)) continue;
    // With 4 nodes in own and a last level of 2, an active path of 4 is the component itself and
    // one of 2 is its assembly. Other sizes fit neither case, and the search goes on with the next
    // attribute.
    if (active->Size() == own.Size()) return OfActiveComponent;
    if (active->Size() + lastLevel == own.Size()) return OneLevelBelow;
  }
  return Unconcerned;
}

bool KWxCompInterfaceNode::AreConsumableKopletsVisible(TGxSceneContext* context) {
  // The path ends in instance, component, glyph, so two steps up give the node whose attributes
  // count. Either of the two is enough.
  const TGxSceneNode* instance = Above(Above(context->Path())).Top().GetTarget();
  return instance &&
         (FindAttr<KWxKopletVisibilityContextAttr>(*instance) || FindAttr<KWxKopletSelectionContextAttr>(*instance));
}

// Of the same kind and as many members, on another component.
bool KWxCompInterfaceNode::Matches(const KWxConstraintInterfaceVisAttribute& sought, const TGxScenePath& own) const {
  // If the sought path does not end in an interface node, the number of members is not compared. A
  // single interface counts as having 0.
  const auto* other = RSe::Cast<KWxCompInterfaceNode>(sought.GetScenePath().Top().GetTarget());
  return m_type == sought.GetInterfaceType() && (!other || other->ChildCount() == ChildCount()) &&
         !PathInDocument(sought.GetScenePath()).HasSameRootPath(PathInDocument(Above(own)));
}

bool KWxCompInterfaceNode::IsVisible(TGxSceneContext* context) {
  // A null context counts as Unconcerned, so the return below also keeps the later lines from
  // using it.
  const std::int32_t role = context ? GetRoleInCurrentContext(context) : Unconcerned;
  if (role == Unconcerned) return false;
  // While an interface is sought, this attribute alone decides: the active component's own glyphs
  // are hidden then, whatever the hook says.
  if (const auto sought = context->AttributeStack()->Find<KWxConstraintInterfaceVisAttribute>())
    return role == OneLevelBelow && Matches(*sought, context->Path());
  return role == OfActiveComponent ? c_pExtra->IsKopletVisibilityEnabled() : AreConsumableKopletsVisible(context);
}

// --- Pictures and picks ----------------------------------------------------------------------------------------------

void KWxCompInterfaceNode::Render(TGxRenderContext* context) {
  if (context && !IsLeftOutOfShadows(context->GraphicsContext(), TGxDisplayPreferences::GlyphShadow))
    KWxGlyphNode::Render(context);
}

void KWxCompInterfaceNode::LoadImages(GRxMarkerStyle* style) {
  constexpr std::int32_t c_resourceFacility = 75;
  const auto resources = UTx::GetFacilityHInst(c_resourceFacility);
  // The order matters: ImageID relies on variant 0 being the third run of eight, which is 16 to 23
  // when counted from 0. Another order, or one more first image, would shift those numbers.
  for (const std::int32_t variant : {4, 2, 0, 1, 3})
    for (const std::int32_t first : c_firstImages) style->AddImage(first + variant, resources);
}

std::int32_t KWxCompInterfaceNode::ImageID(TGxRenderContext* context) { return c_pExtra->ImageID(this, context); }

std::int32_t KWxCompInterfaceNode::Extra::ImageID(KWxCompInterfaceNode* node, TGxRenderContext*) {
  // Places in the order of LoadImages: kind 1 gives 17, the second of the run of variant 0,
  // resource 4831. Kinds 6 and 7 share 22, a composite has 23, and a value above Composite takes
  // the picture of kind 0.
  constexpr std::int32_t c_byType[] = {16, 17, 18, 19, 20, 21, 22, 22, 23};
  return c_byType[node->GetInterfaceType() <= Composite ? std::uint32_t{node->GetInterfaceType()} : 0];
}

void KWxCompInterfaceNode::OnSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) {
  c_pExtra->OnSelected(this, context, point);
}

SmartPtr<TGxSelection> KWxCompInterfaceNode::CreateSelection(FWxSceneDoc* document, const TGxScenePath& path) {
  return c_pExtra->CreateSelection(this, document, path);
}

SmartPtr<TGxSelection> KWxCompInterfaceNode::Extra::CreateSelection(KWxCompInterfaceNode*, FWxSceneDoc*,
                                                                    const TGxScenePath&) {
  return nullptr;
}

// --- Stored form -----------------------------------------------------------------------------------------------------

UTxResult KWxCompInterfaceNode::PostRestore(RSeMetaContext&) {
  // The constructor from a stream does not call Initialize, so it is done here, once m_logical has
  // been read.
  Initialize(m_logical);
  return {};
}

UTxResult KWxCompInterfaceNode::PostRestoreMigrate(RSeMetaContext&) {
  Initialize(m_logical);
  QueueForMigration(this, RSe::SegmentOf(this), {RSeMeta<KWxCompInterfaceNode>::Get(), 0}, true);
  return {};
}

// --- Composites ------------------------------------------------------------------------------------------------------

void KWxCompositeCompInterfaceNode::RemoveMember(RSeRef<KWxCompInterfaceNode> member) {
  // AddMember does not look for duplicates, so a member added twice is still there once after
  // this. One that is not found changes nothing.
  if (const auto found = std::ranges::find(m_members, member); found != m_members.end()) m_members.erase(found);
}

// The body reads as in the base class, but c_pExtra is here the chain of the composites, so the
// override is needed. ImageID has none, and their picture comes from the chain of the base.
void KWxCompositeCompInterfaceNode::OnSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) {
  c_pExtra->OnSelected(this, context, point);
}

SmartPtr<TGxSelection> KWxCompositeCompInterfaceNode::CreateSelection(FWxSceneDoc* document, const TGxScenePath& path) {
  return c_pExtra->CreateSelection(this, document, path);
}

SmartPtr<TGxSelection> KWxCompositeCompInterfaceNode::Extra::CreateSelection(KWxCompInterfaceNode*, FWxSceneDoc*,
                                                                             const TGxScenePath&) {
  return nullptr;
}
