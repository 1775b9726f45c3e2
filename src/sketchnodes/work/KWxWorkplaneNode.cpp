/*
 * Keeps a display list in step with a model plane: a rectangle spanned by two corners, plus a
 * label. A constructor sets up the corners and lets the hook c_pExtra prepare its data before the
 * items are built; afterwards UpdateBox moves the existing items. A change enters through
 * Invalidate, which tells the scene, refreshes the hook's cache and then has the hook update the
 * display, in that order. Drawing takes colours and line style from the attribute in force for the
 * node's role. A node read from an older segment passes through PostRestoreMigrate, which works by
 * the stored version.
 */
#include "sketchnodes/work/KWxWorkplaneNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxTextStyleManager.h"
#include "host/utility/UTxUtil.h"
#include "sketchnodes/work/WorkGlyphs.h"
#include "sketchnodes/work/WorkMigration.h"

#include <algorithm>

using namespace workglyph;

// The stored form of the node. A field added later carries the version that introduced it: a
// segment of version 4 holds m_nodeId and m_isBaseGeometry but no m_isUCSGeometry. A new field
// therefore needs a higher version and its own Since.
template <>
struct RSeRow<KWxWorkplaneNode> {
  using Parent = TGxDisplayListNode;
  using N = KWxWorkplaneNode;
  static constexpr UTxLiteralStr name = u"KWxWorkplaneNode";
  static constexpr std::uint16_t version = 7;
  static constexpr bool finishesNewer = true;
  static constexpr std::tuple fields{RSeField(&N::m_component),
                                     RSeField(&N::m_plane),
                                     RSeField(&N::m_nodeId).Since(4),
                                     RSeField(&N::m_lowerLeft),
                                     RSeField(&N::m_upperRight),
                                     RSeField(&N::m_matrix),
                                     RSeField(&N::m_visibilityCache),
                                     RSeField(&N::m_isBaseGeometry).Since(3),
                                     RSeField(&N::m_isUCSGeometry).Since(5)};
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto PostRestore = &N::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(KWxWorkplaneNode)
KWTG_HOOK(KWxWorkplaneNode, c_pExtra)

KWxWorkplaneNode::KWxWorkplaneNode(RSeRef<RDxComponent> component, RSeRef<RDxPlane> plane)
    : Observing(component), m_plane(plane) {
  // A square of side 2 around the origin of the node's frame, in its plane z = 0. This must come
  // before BuildDisplayList, which reads both corners.
  InitializeWith({-1, -1, 0}, {1, 1, 0});
  if (plane.HasTarget()) c_pExtra->SetVisible(plane);
  PushAttr<KWxUserVisibilityAttr>(*this);
  BuildDisplayList(m_lowerLeft, m_upperRight, m_displayList, true, {}, component, plane);
}

// Takes the corners from the caller and does not ask the hook for SetVisible, so the visibility is
// what InitializeWith leaves behind.
KWxWorkplaneNode::KWxWorkplaneNode(RSeRef<RDxComponent> component, RSeRef<RDxPlane> plane, const OlGePoint3d& lowerLeft,
                                   const OlGePoint3d& upperRight)
    : Observing(component), m_plane(plane) {
  InitializeWith(lowerLeft, upperRight);
  BuildDisplayList(m_lowerLeft, m_upperRight, m_displayList, true, {}, component, plane);
}

// Has neither component nor plane. The hook gets UpdateCache without a preceding InitializeData or
// SetupAttributes, so an implementation must cope with a node it has not prepared.
KWxWorkplaneNode::KWxWorkplaneNode() {
  m_visibilityCache = true;
  c_pExtra->UpdateCache(this, WorkCacheReason::Changed, true);
}

void KWxWorkplaneNode::InitializeWith(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight) {
  // Set before the hook runs, so that the hook can still replace the value through
  // SetVisibilityCache.
  m_visibilityCache = true;
  c_pExtra->InitializeData(this);
  c_pExtra->UpdateCache(this, WorkCacheReason::Changed, true);
  c_pExtra->SetupAttributes(this);
  // Assigned after the hook calls: corners that a hook sets during those calls are overwritten
  // here.
  m_lowerLeft = lowerLeft;
  m_upperRight = upperRight;
  // The corners and attributes are in place by now, but the constructors build the items after
  // this returns. Code reached from Initialize must not count on finding them.
  Initialize(m_plane);
}

// Terminate has to run in this destructor, because m_plane, which Model() hands out, is already
// destroyed once a base destructor runs.
KWxWorkplaneNode::~KWxWorkplaneNode() { Terminate(); }

RSeRef<KWxWorkplaneNode> KWxWorkplaneNode::BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                          RSeRef<RDxPlane> plane, bool flag) {
  // The default hook returns an empty reference, so a caller must be ready to get no node.
  return c_pExtra->BuildSceneNode(component, document, plane, flag);
}

KWxWorkPlaneAttribute* KWxWorkplaneNode::FindAttribute(TGxAttributeStack* stack) {
  return FindForRole<KWxWorkPlaneAttribute>(*this, stack);
}

// --- Items -----------------------------------------------------------------------------------------------------------

static SmartPtr<TGxWorkplaneLabelPrimAttr> LabelAttribute(const TGxDisplayListText* text) {
  // Callers test one result for both cases: no text item at all, and a text without the label
  // attribute.
  if (!text) return nullptr;
  return RSe::Cast<TGxWorkplaneLabelPrimAttr>(text->FindAttribute(TGxPrimitiveAttrType::WorkplaneLabel).get());
}

// Puts the label at the corner with the least x and the greatest y, whichever way round the
// corners come. With a = (4, 0, 2) and b = (1, 3, 0), from is (1, 0, 0), to is (4, 3, 0), the
// position is (1, 3, 0) and the direction is (3, 0, 0). Corners with equal x give a zero
// direction.
static void PlaceLabel(const List& list, const OlGePoint3d& a, const OlGePoint3d& b, const WString& label) {
  if (!list.HasTarget()) return;
  const OlGePoint3d from(std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z));
  // Takes z from the lower corner, so the area given to the label attribute is flat even if the
  // corners differ in height.
  const OlGePoint3d to(std::max(a.x, b.x), std::max(a.y, b.y), from.z);
  const OlGePoint3d position(from.x, to.y, from.z);
  const OlGeVector3d direction(to.x - from.x, 0, 0);
  // An existing text is changed in place, which keeps the attributes and text style it was given
  // when it was created.
  if (auto* text = ItemAt<TGxDisplayListText>(list, Label)) {
    if (!label.empty()) text->SetString(label);
    text->SetPosition(position);
    text->SetDirection(direction);
    // Unlike SetString above, this receives the label even when it is empty.
    if (const auto attribute = LabelAttribute(text)) attribute->Update(from, to, label);
    return;
  }
  auto* text = RSe::New<TGxDisplayListText>(list, label, position, direction);
  Push<TGxWorkplaneLabelPrimAttr>(*text, from, to, label, c_own);
  // Hides the new text. The attributes are pushed before the text joins the list, so it is not in
  // the list without them.
  Push<TGxVisibilityPrimAttr>(*text, false, c_own);
  list->Add(text, Label);
  text->SetTextStyle(TGxTextStyleManager::c_workPlaneLabel);
}

void KWxWorkplaneNode::BuildDisplayList(OlGePoint3d& lowerLeft, OlGePoint3d& upperRight, RSeRef<TGxDisplayList> list,
                                        bool withProxy, const WString& label, RSeRef<RDxComponent> component,
                                        RSeRef<RDxPlane> plane) {
  // Without a list there is nothing to fill, and no proxy is made.
  if (!list.HasTarget()) return;
  // Without withProxy the items are built with a null proxy, so component and plane go unused. The
  // proxy is tied to the list before BuildPlane hands it to the items.
  const Proxy proxy = withProxy ? RSe::New<KWxWorkplaneProxy>(list, component, plane) : nullptr;
  if (proxy) Tie(list, proxy);
  BuildPlane(list, CornersOf(lowerLeft, upperRight), proxy);
  PlaceLabel(list, lowerLeft, upperRight, label);
}

// Changes the given list but not the node's corners. BoundingBox reads the members, so a caller
// that moves the items must also call SetLowerLeft and SetUpperRight with the same values.
void KWxWorkplaneNode::UpdateBox(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight,
                                 RSeRef<TGxDisplayList> list, const WString& label) {
  MovePlane(list, CornersOf(lowerLeft, upperRight));
  PlaceLabel(list, lowerLeft, upperRight, label);
}

void KWxWorkplaneNode::CreateEmptyLabel() {
  // Checks first, because PlaceLabel would otherwise move a label that is already there.
  if (!ItemAt<TGxDisplayListText>(m_displayList, Label)) PlaceLabel(m_displayList, m_lowerLeft, m_upperRight, {});
}

// A missing text or attribute counts as empty too, which makes RealizeNode ask the hook again.
bool KWxWorkplaneNode::IsLabelEmpty() {
  const auto attribute = LabelAttribute(ItemAt<TGxDisplayListText>(m_displayList, Label));
  return !attribute || attribute->IsLabelEmpty();
}

void KWxWorkplaneNode::UpdateDisplay() {
  c_pExtra->UpdateDisplay(m_component, m_plane, this, true);
  // Calls the base version on purpose: this class's own Invalidate would ask the hook to update
  // the display a second time.
  Observing::Invalidate(false, Geometry);
}

void KWxWorkplaneNode::RebuildDisplay() {
  // The cache is refreshed first, so that the display update that follows can work from current
  // data.
  c_pExtra->UpdateCache(this, WorkCacheReason::Rebuilding, true);
  c_pExtra->UpdateDisplay(m_component, m_plane, this, true);
}

void KWxWorkplaneNode::ResizeDisplay(const BBox& box) {
  c_pExtra->ResizeDisplay(box, m_plane, this);
  Observing::Invalidate(false, Geometry);
}

void KWxWorkplaneNode::FixBorderPointsOfBasePlane() {
  // The scene is told just when the hook reports a change by returning true; the default hook
  // returns false.
  if (c_pExtra->FixBorderPointsOfBasePlane(m_component, m_plane, this)) Observing::Invalidate(false, Geometry);
}

// --- In the scene ----------------------------------------------------------------------------------------------------

bool KWxWorkplaneNode::GetEditTargetScenePath(TGxScenePath& path) const {
  return c_pExtra->GetEditTargetScenePath(path);
}

void KWxWorkplaneNode::Select(TGxSelectionContextBase* context) {
  // The hook sets its selector before the base handles the selection, so the base already finds it
  // in place.
  c_pExtra->SetSelector(this);
  Observing::Select(context);
}

// ConstructionSurfaces reaches the base as Appearance, and the hook is then left alone. The test
// below uses the original code, so a genuine Appearance change still goes on to refresh the cache
// and the display.
void KWxWorkplaneNode::Invalidate(bool deep, std::int32_t code) {
  Observing::Invalidate(deep, PlainChange(code));
  if (code == ConstructionSurfaces) return;
  c_pExtra->UpdateCache(this, code == Appearance ? WorkCacheReason::Appearance : WorkCacheReason::Changed, true);
  c_pExtra->UpdateDisplay(m_component, m_plane, this, true);
}

void KWxWorkplaneNode::InvalidateSafelyDuringMigration(bool deep, std::int32_t code) {
  // Passes the code on untranslated, without PlainChange.
  Observing::Invalidate(deep, code);
}

void KWxWorkplaneNode::RealizeNode(TGxRealizationContext* context) {
  // Gives the hook a chance to supply the label text before the items are realized.
  if (IsLabelEmpty()) c_pExtra->UpdateCache(this, WorkCacheReason::Changed, true);
  Observing::RealizeNode(context);
}

// Needs Shaded as well as the combined Faces and WorkPlaneFill styles; a null view counts as not
// filled.
bool KWxWorkplaneNode::IsFilledIn(const TGxGraphicsContext* view) {
  return view && view->IsRenderStyleOn(TGxRenderStyle::Shaded) &&
         view->IsRenderStyleOn(TGxRenderStyle::Faces | TGxRenderStyle::WorkPlaneFill);
}

void KWxWorkplaneNode::Render(TGxRenderContext* context) {
  const bool isFilled = context && IsFilledIn(context->GraphicsContext());
  // The callback draws through TGxDisplayListNode directly, so it skips the IsLeftOut test in
  // WorkFeatureNode::Render. It captures context by reference and must not outlive this call.
  DrawPlane(m_displayList, context, isFilled, [&] { TGxDisplayListNode::Render(context); });
}

void KWxWorkplaneNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  const KWxWorkPlaneAttribute* attribute = context ? FindAttribute(context->AttributeStack().get()) : nullptr;
  auto* fill = ItemAt<TGxDisplayListMesh>(m_displayList, Fill);
  // Without an attribute nothing is pushed, and the items keep the look they were built with. The
  // scheme colours apply when the attribute itself asks for them.
  if (!attribute || !fill || !stack) return;
  if (attribute->UseColorScheme()) {
    ColorPlaneByScheme(*stack, fill, FWxColorScheme::WorkPlaneFront, FWxColorScheme::WorkPlaneBack);
  } else {
    const GRxColor& color = attribute->GetPlaneMaterial().GetColor();
    // The lines take the plane's colour with an alpha of 1, so the border stays opaque while the
    // fill keeps the material's own opacity.
    ColorLines(*stack, GRxColor(color.red, color.green, color.blue, 1));
    // Names the fill as target, so that this material does not reach the lines.
    stack->Push(RSe::New<TGxColorMaterialPrimAttr>(nullptr, attribute->GetPlaneMaterial(), c_translated), fill);
  }
  StyleLines(*stack, attribute->GetPlaneLineStyle());
}

// Computed from the two corners, not from the items, so unlike the base version it needs no view.
// The context is given the box in the node's frame; the result is transformed by NetXform. Without
// a context the box stays in the node's frame.
BBox KWxWorkplaneNode::BoundingBox(TGxSceneContext* context) {
  const BBox box = BoxOf(std::array{m_lowerLeft, m_upperRight});
  if (!context) return box;
  context->VolumeOfInterest(box);
  return box.TransformedBy(context->NetXform());
}

void KWxWorkplaneNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpNode(attrs);
  attrs.AddAttr(u"LowerLeft", m_lowerLeft);
  attrs.AddAttr(u"UpperRight", m_upperRight);
  DumpFlags(attrs);
}

void KWxWorkplaneNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Stored form -----------------------------------------------------------------------------------------------------

void KWxWorkplaneNode::BeforeSave(RSeStream&) { c_pExtra->UpdateCache(this, WorkCacheReason::Saving, false); }

UTxResult KWxWorkplaneNode::PostRestoreMigrate(RSeMetaContext& context) {
  // Both options are off when IsVornick() holds.
  MigrateWorkFeature(*this, m_plane, context.GetMT(),
                     {.isListed = !UTxUtil::IsVornick(), .isQueued = !UTxUtil::IsVornick()});
  // Affects base planes stored at version 5 or lower: 5 queues the migrator, 6 does not. The test
  // for a target must come before SegmentOf, which needs the plane. The name is looked up as text,
  // so it has to match the migrator's own.
  if (context.GetMT()->Version() <= 5 && m_isBaseGeometry && m_plane.HasTarget() && UTxUtil::IsTessalyX())
    QueueForMigration(this, RSe::SegmentOf(m_plane), UTxLiteralStr(u"KWxBaseWorkPlaneBorderMigrator"));
  return {};
}
