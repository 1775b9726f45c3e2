/*
 * Shows a work axis as three items, the line first and then its two grips, which later code finds
 * again by position. The hook builds and resizes them from the RDxLine3; this code moves the ends,
 * colours the lines and tells the scene. UpdateDisplay and ResizeDisplay tell the base after the
 * hook has worked, whereas Invalidate tells it before. After an old record is read,
 * PostRestoreMigrate first moves the line into the node's own frame and then rebuilds the list,
 * each step depending on the stored version.
 */
#include "sketchnodes/work/KWxWorkaxisNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/utility/UTxUtil.h"
#include "sketchnodes/work/WorkGlyphs.h"
#include "sketchnodes/work/WorkMigration.h"

using namespace workglyph;

template <>
struct RSeRow<KWxWorkaxisNode> {
  using Parent = TGxDisplayListNode;
  using N = KWxWorkaxisNode;
  static constexpr UTxLiteralStr name = u"KWxWorkaxisNode";
  static constexpr std::uint16_t version = 7;
  static constexpr bool finishesNewer = true;
  // A field without Since belongs to all versions. A record of version 5, for example, has
  // m_nodeId and m_isBaseGeometry but no m_isUCSGeometry, which then keeps its initial value.
  static constexpr std::tuple fields{RSeField(&N::m_component),
                                     RSeField(&N::m_line),
                                     RSeField(&N::m_nodeId).Since(4),
                                     RSeField(&N::m_matrix),
                                     RSeField(&N::m_visibilityCache),
                                     RSeField(&N::m_isBaseGeometry).Since(3),
                                     RSeField(&N::m_isUCSGeometry).Since(7)};
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto PostRestore = &N::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(KWxWorkaxisNode)
KWTG_HOOK(KWxWorkaxisNode, c_pExtra)

enum EAxisItem : std::int32_t { AxisLine, FirstEnd, SecondEnd };  // positions and ids

KWxWorkaxisNode::KWxWorkaxisNode(RSeRef<RDxComponent> component, RSeRef<RDxLine3> line)
    : Observing(component), m_line(line) {
  c_pExtra->InitializeData(this);
  c_pExtra->UpdateCache(this, WorkCacheReason::Changed);
  // Without a line there is nothing to take attributes or visibility from, but the hook is still
  // asked for items, so its BuildDisplayList must accept an empty line.
  if (line.HasTarget()) {
    c_pExtra->SetupAttributes(this);
    c_pExtra->SetVisible(line);
  }
  c_pExtra->BuildDisplayList(m_displayList, component, line, this);
  PushAttr<KWxUserVisibilityAttr>(*this);
  Initialize(line);
}

KWxWorkaxisNode::~KWxWorkaxisNode() { Terminate(); }

RSeRef<KWxWorkaxisNode> KWxWorkaxisNode::BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                        RSeRef<RDxLine3> line, bool flag) {
  return c_pExtra->BuildSceneNode(component, document, line, flag);
}

KWxWorkAxisAttribute* KWxWorkaxisNode::FindAttribute(TGxAttributeStack* stack) {
  return FindForRole<KWxWorkAxisAttribute>(*this, stack);
}

// --- Items -----------------------------------------------------------------------------------------------------------

void KWxWorkaxisNode::BuildDisplayList(const RSeRef<TGxDisplayList>& list, const OlGePoint3d& first,
                                       const OlGePoint3d& second, SmartPtr<KWxWorkaxisProxy> proxy, bool endsVisible) {
  // The list should be empty on entry: UpdateDisplayList and GetDisplayBoundary look for the line
  // at position 0 and the grips at 1 and 2, and anything already in the list would shift them.
  if (!list.HasTarget()) return;
  const auto line = TGxDisplayListBuilder::GenItemLine(list, first, second);
  if (!line.HasTarget()) return;
  line->SetModelProxy(proxy);
  AddGrips(list, std::array{first, second}, FirstEnd, endsVisible, proxy);
  // Has to come before the two pushes, whose attributes it would otherwise take away again.
  list->SetAttributes(nullptr);
  Push<TGxDepthPriorityPrimAttr>(*list.GetTarget(), 2, c_own);
  PushSolidLines(*list.GetTarget());
}

void KWxWorkaxisNode::UpdateDisplayList(const RSeRef<TGxDisplayList>& list, const OlGePoint3d& first,
                                        const OlGePoint3d& second) {
  if (auto* line = ItemAt<TGxDisplayListLine>(list, AxisLine)) {
    line->SetStart(first);
    line->SetEnd(second);
  }
  if (auto* grip = ItemAt<TGxDisplayListPoint>(list, FirstEnd)) grip->SetPosition(first);
  if (auto* grip = ItemAt<TGxDisplayListPoint>(list, SecondEnd)) grip->SetPosition(second);
}

bool KWxWorkaxisNode::GetDisplayBoundary(OlGePoint3d& first, OlGePoint3d& second) {
  const auto* line = ItemAt<TGxDisplayListLine>(m_displayList, AxisLine);
  if (!line) return false;
  first = line->GetStart();
  second = line->GetEnd();
  return true;
}

void KWxWorkaxisNode::SetDisplayBoundary(const OlGePoint3d& first, const OlGePoint3d& second) {
  UpdateDisplayList(m_displayList, first, second);
}

void KWxWorkaxisNode::AutoResize() { c_pExtra->AutoResize(m_displayList, m_component, m_line, this); }

void KWxWorkaxisNode::RebuildDisplay() {
  c_pExtra->UpdateCache(this, WorkCacheReason::Changed);
  AutoResize();
}

void KWxWorkaxisNode::UpdateDisplay() {
  c_pExtra->UpdateDisplay(m_displayList, m_component, m_line, this);
  // Calling the node's own Invalidate here would run the hook's UpdateDisplay a second time.
  Observing::Invalidate(false, Geometry);
}

void KWxWorkaxisNode::ResizeDisplay(BBox box) {
  c_pExtra->ResizeDisplay(box, m_line, this);
  Observing::Invalidate(false, Geometry);
}

// --- In the scene ----------------------------------------------------------------------------------------------------

bool KWxWorkaxisNode::GetEditTargetScenePath(TGxScenePath& path) const {
  return c_pExtra->GetEditTargetScenePath(path);
}

void KWxWorkaxisNode::Select(TGxSelectionContextBase* context) {
  c_pExtra->SetSelector(this);
  Observing::Select(context);
}

void KWxWorkaxisNode::Invalidate(bool deep, std::int32_t code) {
  Observing::Invalidate(deep, PlainChange(code));
  c_pExtra->UpdateCache(this, WorkCacheReason::Changed);
  // Calls the hook directly, since the node's UpdateDisplay would tell the base once more.
  c_pExtra->UpdateDisplay(m_displayList, m_component, m_line, this);
}

void KWxWorkaxisNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  if (!stack || !context || !context->AttributeStack()) return;
  const KWxWorkAxisAttribute* attribute = FindAttribute(context->AttributeStack().get());
  // The scheme's colour serves both when there is no attribute and when the attribute asks for it.
  // The line style comes from the attribute in either case, as long as there is one.
  if (!attribute || attribute->UseColorScheme()) ColorByScheme(*stack, FWxColorScheme::WorkAxis);
  else ColorLines(*stack, attribute->GetAxisMaterial().GetColor());
  if (attribute) StyleLines(*stack, attribute->GetAxisLineStyle());
}

void KWxWorkaxisNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpNode(attrs);
  DumpFlags(attrs);
}

void KWxWorkaxisNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Stored form -----------------------------------------------------------------------------------------------------

void KWxWorkaxisNode::BeforeSave(RSeStream&) { c_pExtra->UpdateCache(this, WorkCacheReason::Saving); }

UTxResult KWxWorkaxisNode::PostRestoreMigrate(RSeMetaContext& context) {
  const std::uint16_t stored = context.GetMT()->Version();
  MigrateWorkFeature(*this, m_line, context.GetMT(), {.isListed = true, .isQueued = !UTxUtil::IsVornick()});
  // The matrix goes first because RebuildOldList copies the ends from the line, and this step
  // changes them. A list of version 6 is not rebuilt.
  if (stored <= c_lastQueuedWorkVersion && m_line.HasTarget()) PostRestoreMigrateMatrix();
  if (stored <= 5 && m_displayList.HasTarget()) RebuildOldList();
  return {};
}

// Old lines stood in the frame of the component. Now the matrix places them, which is the application's before each
// save; without one they lie on the x axis.
void KWxWorkaxisNode::PostRestoreMigrateMatrix() {
  auto* line = ItemAt<TGxDisplayListLine>(m_displayList, AxisLine);
  // A line of no length has no direction to turn the x axis to, so the matrix stays as it was.
  if (!line || line->GetStart().isEqualTo(line->GetEnd())) return;
  const OlGeLineSeg3d old = line->GetLine();
  m_matrix = OlGeVector3d::kXAxis.rotateTo(old.direction(), {});
  m_matrix.setTranslation(old.pointOnLine() - OlGePoint3d());
  c_pExtra->UpdateCache(this, WorkCacheReason::Changed);
  // Taken after UpdateCache, in case the hook has put in its own matrix. If it has not, an old
  // line from (0,0,5) to (0,2,5), with (0,0,5) as its point, gives a matrix that turns x to y and
  // moves by 5 in z, and the ends become (0,0,0) and (2,0,0).
  const OlGeMatrix3d toLocal = m_matrix.inverse();
  line->SetStart(toLocal * line->GetStart());
  line->SetEnd(toLocal * line->GetEnd());
}

void KWxWorkaxisNode::RebuildOldList() {
  OlGePoint3d first, second;
  GetDisplayBoundary(first, second);
  // The ends and the proxy are read before RemoveAll takes the old items away. The proxy comes off
  // the list itself; BuildDisplayList hands it to the line and the grips instead.
  const SmartPtr<KWxWorkaxisProxy> proxy = RSe::Cast<KWxWorkaxisProxy>(m_displayList->GetModelProxy().get());
  m_displayList->RemoveAll(true);
  BuildDisplayList(m_displayList, first, second, proxy, false);
}
