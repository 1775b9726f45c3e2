/*
 * Represents a component in the scene, with its bodies, its feature outlines and its dumps.
 * m_outlines holds the outlines by feature id; m_outlinesByFeature is an index of plain pointers
 * into it, so entries enter the index after the map and leave it before. On restoring, FixPtrs
 * drops empty entries, then PostRestore adopts the outlines, settles the component, initialises
 * the node and rebuilds the index, which is not stored. Deleting or invalidating an outline by
 * feature is left to the hook c_pExtra. A surrogate is neither initialised by its constructor nor
 * terminated.
 */
#include "framework/outlines/KWxComponentNode.h"

#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/IsA.h"
#include "framework/core/Registry.h"
#include "framework/outlines/PMxFeatureOutline.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/framework/model/PartObjects.h"
#include "host/platform/CStringArray.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/utility/UTx.h"

#include <set>

template <>
struct RSeRow<KWxComponentNode> {
  using T = KWxComponentNode;
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"KWxComponentNode";
  static constexpr UTxGUID guid{0xCA7163A1, 0x11D0, 0xD3B2, {0x00, 0x08, 0xBF, 0xBB, 0x21, 0xED, 0xDC, 0x09}};
  static constexpr std::uint16_t version = 2;
  static constexpr bool finishesNewer = true;
  static constexpr std::tuple fields{RSeField(&T::m_component), RSeField(&T::m_outlines).Since(1)};
  static constexpr auto Save = &T::Save;
  static constexpr auto Load = &T::Load;
  static constexpr auto FixPtrs = &T::FixPtrs;
  static constexpr auto PostRestore = &T::PostRestore;
};
RSE_REGISTER(KWxComponentNode)
KWTG_HOOK(KWxComponentNode, c_pExtra)

KWxComponentNode::KWxComponentNode() = default;
KWxComponentNode::KWxComponentNode(const RSeStream* stream) : Observing(stream) {}
KWxComponentNode::KWxComponentNode(RSeRef<RDxComponent> component, bool surrogate)
    : m_component(component), m_isSurrogate(surrogate) {
  if (!surrogate) Initialize(component);
}

KWxComponentNode::~KWxComponentNode() {
  // The index goes first, since its pointers would dangle once the outlines are gone.
  m_outlinesByFeature.clear();
  { const auto outlines = std::exchange(m_outlines, {}); }  // the hook finds none of them while they go
  if (!m_isSurrogate) Terminate();
}

bool KWxComponentNode::CreateRollBodyNodes(RSeSegment*, const BodyDataMap&, SetOfBodyRefs*, RSeRef<KWxComponentNode>&) {
  return false;
}
bool KWxComponentNode::ApplyRollToScene(RSeSegment*, RSeRef<KWxComponentNode>, const RSeRef<RDxNode>&, TGxScenePath,
                                        bool) {
  return false;
}

RSeRef<PMxBodyNode> KWxComponentNode::GetBodyNode(MIxENTITY, bool) { return {}; }
RSeRef<PMxBodyNode> KWxComponentNode::GetBodyNode(std::uint32_t, bool) { return {}; }
RSeRef<TGxMeshBodyNode> KWxComponentNode::GetMeshBodyNode(std::uint32_t) { return {}; }
RSeRef<TGxMeshFeatureNode> KWxComponentNode::GetMeshFeatureNode(std::uint32_t) { return {}; }

namespace {

std::vector<ActivatableBody*> BodiesOf(KWxComponentNode& component) {
  std::vector<RSeRef<PMxBodyNode>> nodes;
  component.GetBodyNodes(nodes);
  std::vector<ActivatableBody*> bodies;
  // Nodes without a target and bodies that cannot be activated drop out here, as the cast gives
  // null for both.
  for (const RSeRefBase& node : nodes)
    if (auto* body = dynamic_cast<ActivatableBody*>(node.Target())) bodies.push_back(body);
  return bodies;
}

}  // namespace

// True for a component without activatable bodies as well, because all_of holds for an empty list;
// Activate then returns at once.
bool KWxComponentNode::IsActive() { return std::ranges::all_of(BodiesOf(*this), &ActivatableBody::IsActive); }

void KWxComponentNode::Activate() {
  if (IsActive()) return;
  const std::vector<ActivatableBody*> bodies = BodiesOf(*this);
  const auto active = [&] { return std::ranges::count_if(bodies, &ActivatableBody::IsActive); };
  // Counted before and after, so that a change is announced just when more bodies are active:
  // going from one of three to two is enough, while staying at one notifies nobody.
  const auto before = active();
  for (ActivatableBody* body : bodies) body->Activate();
  if (active() > before) NotifyChanges(Appearance);  // views may have finer ones now than were loaded
}

RSeRef<KWxCOGNode> KWxComponentNode::GetCOGNode() {
  return RSeRef<KWxCOGNode>::UncheckedCast(FindChild<TGxSceneNode>(*this, IsA<KWxCOGNode>));
}

// --- Outlines

PMxFeatureOutline* KWxComponentNode::GetFeatureOutline(std::uint32_t featureId) const {
  const auto found = m_outlines.find(featureId);
  return found == m_outlines.end() ? nullptr : found->second.get();
}

PMxFeatureOutline* KWxComponentNode::GetFeatureOutline(RSeRef<RDxNode> feature) const {
  const auto found = m_outlinesByFeature.find(feature);
  return found == m_outlinesByFeature.end() ? nullptr : found->second;
}

PMxCompositeFeatureOutline* KWxComponentNode::GetCompositeFeatureOutline(PMxFeatureOutline* member) const {
  if (!member || !member->IsComposited()) return nullptr;
  for (const auto& [id, outline] : m_outlines)
    if (auto* composite = RSe::Cast<PMxCompositeFeatureOutline>(outline.get());
        composite && composite->HasMember(member))
      return composite;
  return nullptr;
}

bool KWxComponentNode::AddFeatureOutline(RSeRef<RDxNode> feature, std::uint32_t featureId, PMxFeatureOutline* outline) {
  // The id decides: if it is taken or the outline is null, the feature index stays as it was.
  if (!AddCompositeFeatureOutline(featureId, outline)) return false;
  m_outlinesByFeature.emplace(feature, outline);
  return true;
}

bool KWxComponentNode::AddCompositeFeatureOutline(std::uint32_t featureId, PMxFeatureOutline* outline) {
  // Checked before SetOwner, so a refused outline keeps the owner it had.
  if (!outline || m_outlines.contains(featureId)) return false;
  outline->SetOwner(this);
  m_outlines.emplace(featureId, outline);
  return true;
}

void KWxComponentNode::ReleaseFeatureOutline(PMxFeatureOutline* outline) {
  // Goes by outline and not by feature, and before ReleaseOutline, after which the pointer may no
  // longer be valid.
  std::erase_if(m_outlinesByFeature, [outline](const auto& entry) { return entry.second == outline; });
  ReleaseOutline(m_outlines, outline);
}

void KWxComponentNode::CreateFeatureRefOutlineMap(bool alsoWithoutFeature) {
  for (const auto& [id, outline] : m_outlines) {
    RSeRef<RDxNode> feature = outline->GetFeature();
    // An assembly outline is filed under its assembly feature, whatever GetFeature answered.
    if (auto* ofAssembly = RSe::Cast<AMxAssemblyFeatureOutline>(outline.get()))
      feature = ofAssembly->GetAssemblyFeature();
    // Outlines without a feature would all come under the same empty key, so they enter just on
    // request.
    if (feature.Value() || alsoWithoutFeature) m_outlinesByFeature.emplace(feature, outline.get());
  }
}

void KWxComponentNode::DeleteFeatureOutline(RSeRef<RDxNode> feature, bool flag) {
  c_pExtra->DeleteFeatureOutline(this, feature, flag);
}
void KWxComponentNode::InvalidateFeatureOutline(RSeRef<RDxFeature> feature) {
  c_pExtra->InvalidateFeatureOutline(this, feature);
}
void KWxComponentNode::InvalidateCompositeFeatureOutline(RSeRef<RDxBrowserCollector> feature) {
  c_pExtra->InvalidateCompositeFeatureOutline(this, feature);
}

// --- Stored form

void KWxComponentNode::Save(RSeStream&) {
  if (!m_component.HasTarget())
    UTx::BugAlertBox(u"corrupted Data! Component Scene node does not have component!", true, {});
}

// The flag is not among the stored fields. PostRestore initialises a restored node, so its
// destructor must call Terminate, which it does for nodes that are not surrogates.
void KWxComponentNode::Load(RSeStream&) { m_isSurrogate = false; }

void KWxComponentNode::ReadFeatureIdOutlineMap(RSeStream& stream) {
  RSeCodec<decltype(m_outlines)>::Load(m_outlines, stream);
}

void KWxComponentNode::FixPtrs(RSeMetaContext&) {
  // AdoptOutlines and CreateFeatureRefOutlineMap call through each outline without a test, so no
  // null may stay.
  std::erase_if(m_outlines, [](const auto& entry) { return !entry.second; });
}

UTxResult KWxComponentNode::PostRestore(RSeMetaContext& context) {
  AdoptOutlines();
  // Initialize below is given m_component, so a missing component has to be dealt with first.
  if (!m_component.HasTarget()) SetLogicalComponentInLoad();
  Initialize(m_component);
  CreateFeatureRefOutlineMap();
  // With the row's version at 2, data of versions 0 to 2 lose these attributes and data of version
  // 3 keep them.
  if (context.GetMT()->Version() <= RSeRow<KWxComponentNode>::version) ForgetVisibilityOfAll();
  return {};
}

// Stored outlines may claim what they like: these belong to this node, and show only each other.
void KWxComponentNode::AdoptOutlines() {
  std::set<const PMxFeatureOutline*> own;
  // The set has to be complete before the second loop, as a group may name a member that stands
  // later in the map.
  for (const auto& [id, outline] : m_outlines) own.insert(outline.get());
  for (const auto& [id, outline] : m_outlines) {
    outline->SetOwner(this);
    if (auto* group = dynamic_cast<PMxMemberOutline*>(outline.get())) group->KeepMembers(own);
  }
}

bool KWxComponentNode::IsVisibilityOfAll(TGxAttribute& ofComponent) {
  auto* visibility = RSe::Cast<KWxUserVisibilityAttr>(&ofComponent);
  // An empty local path names nothing below the component, so the attribute speaks for the whole
  // of it.
  return visibility && visibility->PersistentPath().IsLocal() && visibility->PersistentPath().LocalPath().Empty();
}

// What a newer release stored may mean more.
void KWxComponentNode::ForgetVisibilityOfAll() {
  const SmartPtr<TGxAttributeStack> stack = GetAttributeStack();
  if (!stack) return;
  // A copy, because Remove could upset a loop over the stack itself; it also keeps each attribute
  // alive while it is tested and removed.
  const std::vector<SmartPtr<TGxAttribute>> attributes(stack->begin(), stack->end());
  for (const SmartPtr<TGxAttribute>& attribute : attributes)
    if (IsVisibilityOfAll(*attribute)) stack->Remove(attribute.get());
  SetAttributeStack(stack);
}

// --- Dumps

static WString FileNameOf(const UFRxRep& rep) {
  const WString path = rep.Path();
  // Without a separator find_last_of gives npos, and npos + 1 is 0, so the whole path is the name;
  // "dir/a.x" gives "a.x".
  return path.substr(path.find_last_of(u"/\\") + 1);
}

void KWxComponentNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpLevel(this, attrs);
  if (const UFRxRep* rep = UFRx::RepOf(this)) attrs.AddAttr(u"%FN7FileName", FileNameOf(*rep));
  attrs.AddAttr(u"Surrogate", m_isSurrogate);
  attrs.AddAttr(u"Observing", IsObserving());
  attrs.AddAttr(u"Destroy", IsDestroy());
}

void KWxComponentNode::Dump_Name(std::list<WString>& names) {
  Observing::Dump_Name(names);
  if (const UFRxRep* rep = UFRx::RepOf(this)) names.push_back(u'"' + FileNameOf(*rep) + u'"');
}

void KWxComponentNode::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  Observing::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  auto* heading = new RSeTempDumpObj(u"[FeatureIdOutlines]");
  // Shows what is indexed by feature; an outline known by its id alone is left out.
  for (const auto& [feature, outline] : m_outlinesByFeature) heading->Add(outline);
  children.push_front(heading);
}

void KWxComponentNode::AddToDump(CStringArray& lines) {
  Observing::AddToDump(lines);
  const FWxSceneDoc* document = SVxDocUtil::DocumentOf(this);
  lines.Add(u"document path");
  // Label and value are separate lines, and a node without a document still gets both.
  lines.Add(document ? document->GetPath() : u"(path unavailable)");
}

void KWxComponentNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }
