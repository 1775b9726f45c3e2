/*
 * Shows a model point as a marker in a display list and leaves decisions about visibility, matrix
 * and selection to the hook c_pExtra. The constructor has the hook prepare the node, builds the
 * marker with its proxy, and calls Initialize last. Each request for the matrix goes through the
 * hook first, so that a pending change can still be applied. Loading accepts several older
 * layouts, and PostRestoreMigrate then adjusts what such a segment brought in.
 */
#include "sketchnodes/work/KWxWorkpointNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/utility/UTxUtil.h"
#include "sketchnodes/work/WorkGlyphs.h"
#include "sketchnodes/work/WorkMigration.h"

using namespace workglyph;

// The current stored form. It omits m_isUserVisible and m_visibilityCache, which last for a
// session; Clone copies them by hand for that reason. Changing the fields here calls for a new
// version and a matching branch in LoadMigrate.
template <>
struct RSeRow<KWxWorkpointNode> {
  using Parent = TGxDisplayListNode;
  using N = KWxWorkpointNode;
  static constexpr UTxLiteralStr name = u"KWxWorkpointNode";
  static constexpr std::uint16_t version = 6;
  static constexpr bool finishesNewer = true;
  static constexpr std::tuple fields{RSeField(&N::m_component),      RSeField(&N::m_point),
                                     RSeField(&N::m_nodeId),         RSeField(&N::m_matrix),
                                     RSeField(&N::m_isBaseGeometry), RSeField(&N::m_isUCSGeometry)};
  static constexpr auto LoadMigrate = &N::LoadMigrate;
  static constexpr auto Clone = &N::Clone;
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto PostRestore = &N::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(KWxWorkpointNode)
KWTG_HOOK(KWxWorkpointNode, c_pExtra)

KWxWorkpointNode::KWxWorkpointNode(RSeRef<RDxComponent> component, RSeRef<RDxPoint3> point)
    : Observing(component), m_point(point) {
  // InitializeData precedes the other hook calls, which may rely on what it sets up.
  c_pExtra->InitializeData(this);
  c_pExtra->SetupAttributes(this);
  if (point.HasTarget()) c_pExtra->SetVisible(point);
  PushAttr<KWxUserVisibilityAttr>(*this);
  // The marker stands at the origin of the node's frame; its place in the scene comes from the
  // matrix alone.
  BuildDisplayList({}, m_displayList, component, point);
  Initialize(point);
}

// Runs while m_point still exists; a base destructor would come too late for Model().
KWxWorkpointNode::~KWxWorkpointNode() { Terminate(); }

RSeRef<KWxWorkpointNode> KWxWorkpointNode::BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                          RSeRef<RDxPoint3> point, bool flag) {
  return c_pExtra->BuildSceneNode(component, document, point, flag);
}

KWxWorkPointAttribute* KWxWorkpointNode::FindAttribute(TGxAttributeStack* stack) {
  return FindForRole<KWxWorkPointAttribute>(*this, stack);
}

// --- Items -----------------------------------------------------------------------------------------------------------

void KWxWorkpointNode::BuildDisplayList(const OlGePoint3d& position, RSeRef<TGxDisplayList> list,
                                        RSeRef<RDxComponent> component, RSeRef<RDxPoint3> point) {
  if (!list.HasTarget()) return;
  // There is no option to leave out the proxy here, unlike for a work plane. It is tied to the
  // list before the marker receives it.
  const Proxy proxy = RSe::New<KWxWorkpointProxy>(list, component, point);
  Tie(list, proxy);
  BuildPoint(list, position, proxy);
}

// --- In the scene ----------------------------------------------------------------------------------------------------

bool KWxWorkpointNode::GetEditTargetScenePath(TGxScenePath& path) const {
  return c_pExtra->GetEditTargetScenePath(path);
}

void KWxWorkpointNode::Select(TGxSelectionContextBase* context) {
  c_pExtra->SetSelector(this);
  Observing::Select(context);
}

// The hook may call SetMatrix during UpdateCache, so it has to run before the base reads m_matrix.
// This happens on every call, which makes a costly hook slow down each walk of the scene.
const OlGeMatrix3d& KWxWorkpointNode::Matrix(TGxSceneContext* context) {
  c_pExtra->UpdateCache(this, WorkCacheReason::Changed);
  return Observing::Matrix(context);
}

void KWxWorkpointNode::Invalidate(bool deep, std::int32_t code) { Observing::Invalidate(deep, PlainChange(code)); }

// Leaves out the base's further condition, that the display list node itself has a 2D component.
bool KWxWorkpointNode::Has2DComponent() const { return !Retains2D(); }

void KWxWorkpointNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  if (!stack || !context || !context->AttributeStack()) return;
  const KWxWorkPointAttribute* attribute = FindAttribute(context->AttributeStack().get());
  // Falls back on the scheme colour when no attribute is in force, where a work plane would push
  // nothing. The line style has no such fallback.
  if (!attribute || attribute->UseColorScheme()) ColorByScheme(*stack, FWxColorScheme::WorkPoint);
  else ColorLines(*stack, attribute->GetPointMaterial().GetColor());
  if (attribute) StyleLines(*stack, attribute->GetPointLineStyle());
}

void KWxWorkpointNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpNode(attrs);
  attrs.AddAttr(u"UserVisible", m_isUserVisible);
  DumpFlags(attrs);
}

void KWxWorkpointNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Stored form -----------------------------------------------------------------------------------------------------

void KWxWorkpointNode::BeforeSave(RSeStream&) { c_pExtra->UpdateCache(this, WorkCacheReason::Saving); }

// Reads older layouts in the exact order in which they were written. Version 3 gives component,
// point, matrix, two flags and the base flag; version 4 adds the node id after the point; version
// 5 drops the two flags. No version read here yields m_isUCSGeometry, which stays false.
void KWxWorkpointNode::LoadMigrate(RSeStream& stream) {
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  stream.Read(m_component);
  stream.Read(m_point);
  if (stored >= 4) stream.Read(m_nodeId);
  stream.Read(m_matrix);
  if (stored <= 4) {
    bool wasUserVisible, visibilityCache;  // no longer kept from one session to the next
    // The values are thrown away, but they must be read to bring the stream to the next field.
    stream.Read(wasUserVisible);
    stream.Read(visibilityCache);
  }
  if (stored >= 3) stream.Read(m_isBaseGeometry);
}

UTxResult KWxWorkpointNode::PostRestoreMigrate(RSeMetaContext& context) {
  MigrateWorkFeature(*this, m_point, context.GetMT(),
                     {.isListed = UTxUtil::IsTessalyX(), .isQueued = UTxUtil::IsTessalyX()});
  // The marker is the item in slot 0. It may be absent, or be of another kind, and is then left as
  // it is.
  auto* marker = ItemAt<TGxDisplayListPoint>(m_displayList, 0);
  if (context.GetMT()->Version() <= 4 && marker && marker->GetKind() == TGxDisplayListPoint::WorkPoint)
    marker->SetWeighted(true);
  return {};
}

// Copies just the state missing from the stored fields; a new member that is not stored needs a
// line here as well.
UTxResult KWxWorkpointNode::Clone(KWxWorkpointNode* target, RSeCloneCommander*) {
  target->m_isUserVisible = m_isUserVisible;
  target->m_visibilityCache = m_visibilityCache;
  return {};
}
