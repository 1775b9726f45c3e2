/*
 * Fills a display list with arrows on first need. Render, Select and BoundingBox all begin with
 * Populate, which lets the hook draw and then rests on the DLPopulated flag until something clears
 * it. Empty clears the list and the flag together, while OnInitialize and OnTerminate drop just
 * the flag. AdaptiveAssembly and Excluded share the same flag word and keep the hook from drawing
 * at all. What is particular to the application, from the tests for these flags to the arrows
 * themselves, comes from the hook.
 */
#include "modelnodes/assembly/AMxDOFNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/nodes/FilledOnce.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/utility/UTxUtil.h"

// It adds no fields to those of its parent, so it needs no row of its own.
RSE_REGISTER_PLAIN(AMxDOFAttribute, TGxSceneVisibilityAttr)

template <>
struct RSeRow<AMxDOFNode> {
  using T = AMxDOFNode;
  using Parent = TGxDisplayListNode;
  static constexpr UTxLiteralStr name = u"AMxDOFNode";
  static constexpr std::uint16_t version = 3;
  static constexpr bool finishesNewer = true;
  // A clone is not handed the flags, so it does not take over DLPopulated from its source.
  static constexpr std::tuple fields{RSeField(&T::m_instance),
                                     RSeField(&T::m_relativeId).Named(u"RelativeId").NotCloned(),
                                     RSeField(&T::m_flags).NotCloned()};
  // Saving empties the live node too, so its next use fills the list again.
  static constexpr auto BeforeSave = &T::BeforeSave;
  static constexpr auto Load = &T::Load;
  static constexpr auto LoadMigrate = &T::LoadMigrate;
  static constexpr auto PostRestore = &T::PostRestore;
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
};
RSE_REGISTER(AMxDOFNode)
KWTG_HOOK(AMxDOFNode, c_pExtra)

AMxDOFAttribute::AMxDOFAttribute(bool visible, std::int32_t priority) : TGxSceneVisibilityAttr(visible) {
  SetPriority(priority);
}

AMxDOFNode::AMxDOFNode(RSeRef<RDxComponentInstance> instance) : m_instance(instance) {
  constexpr double c_pixelsPerUnit = 50;
  Enable2DComponent(true);  // it reaches beyond its box
  c_pExtra->InitializeData(this, instance);

  SetAttributeStack(RSe::New<TGxAttributeStack>(this));
  PushAttr<AMxDOFAttribute>(*this, false, 1);
  // 0.0 to 0.1 is the near tenth of the depth range, which keeps the model from covering the
  // arrows.
  m_displayList->PushAttribute(RSe::New<TGxDepthRangePrimAttr>(this, 0.0, 0.1, 1));
  // Keeps the size on screen fixed about the origin of the list: an arrow 2 units long covers 100
  // pixels at any zoom.
  m_displayList->PushAttribute(RSe::New<TGxNonScalablePrimAttr>(this, c_pixelsPerUnit, OlGePoint3d(), 1.0, 1));
  m_displayList->PushAttribute(RSe::New<TGxSelectablePrimAttr>(this, false, 1));

  // Wipes any flag that the hook set in InitializeData, so flags that are to last must be set
  // below this line.
  m_flags = 0;
  // Both must hold: an adaptive part does not get the flag, nor does an assembly that is not
  // adaptive.
  if (c_pExtra->IsAdaptive(instance) && c_pExtra->IsAssembly(instance)) SetFlag(AdaptiveAssembly);
  MigrateExcluded();
  // Comes last, so the hook meets the node with its attributes and flags in place.
  c_pExtra->InitializeForComponent(this, instance);
}

AMxDOFNode::~AMxDOFNode() { Terminate(); }

void AMxDOFNode::MigrateExcluded() {
  if (c_pExtra->IsExcluded(m_instance)) SetFlag(Excluded);
}

// --- The glyph -------------------------------------------------------------------------------------------------------

void AMxDOFNode::Populate(TGxSceneContext* context) {
  PopulateOnce(m_flags, DLPopulated, [&] {
    const StoredPlaceKept place(*this);
    // IsFlagOn is true if either bit is set: flags of 4 against the mask 6 give 4, and the hook is
    // not called. The empty list still counts as filled, so a change of these two flags shows only
    // after DLPopulated has been cleared.
    if (!IsFlagOn(AdaptiveAssembly | Excluded)) c_pExtra->PopulateDOF(this, context);
  });
}

void AMxDOFNode::Empty() {
  ClearDisplayList();
  UnsetFlag(DLPopulated);
}

void AMxDOFNode::Render(TGxRenderContext* context) {
  Populate(context);
  Observing::Render(context);
}

void AMxDOFNode::Select(TGxSelectionContextBase* context) {
  Populate(context);
  Observing::Select(context);
}

BBox AMxDOFNode::BoundingBox(TGxSceneContext* context) {
  // The box depends on the items in the list, so merely asking for it can run the hook.
  Populate(context);
  return AnchorBox(*this, context);
}

void AMxDOFNode::Invalidate(bool deep, std::int32_t code) {
  // Emptied before the base passes the change on, so that nobody who asks for the box in answer to
  // it gets the former arrows.
  Empty();
  Observing::Invalidate(deep, code);
}

void AMxDOFNode::OnInitialize(RSeRef<RSeIDed> model) {
  Observing::OnInitialize(model);
  // The items stay in the list; PopulateDOF has to cope with them at the next filling.
  UnsetFlag(DLPopulated);
}

void AMxDOFNode::OnTerminate() {
  Observing::OnTerminate();
  UnsetFlag(DLPopulated);
}

void AMxDOFNode::GenVector(RSeRef<TGxDisplayList> list, const OlGeVector3d& direction, bool slides, bool turns) {
  c_pExtra->GenVector(this, list, direction, slides, turns);
}

void AMxDOFNode::GenArrowhead(RSeRef<TGxDisplayList> list, const OlGePoint3d& tip, const OlGeVector3d& direction,
                              double length, double radius) {
  AddArrowhead(list, tip, direction, length, radius);
}

// --- Stored form -----------------------------------------------------------------------------------------------------

// The id was a byte, behind another. Version 0 has no flags; version 2 is believed when it says that it is filled.
void AMxDOFNode::LoadMigrate(RSeStream& stream) {
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  std::uint8_t unused, relativeId;
  stream.Read(m_instance);
  // Read just to get past it to the id.
  stream.Read(unused);
  stream.Read(relativeId);
  m_relativeId = relativeId;
  // For version 0 the flags keep their initial 0, so the glyph is filled at first use.
  if (stored >= 1) stream.Read(m_flags);
  // Flags of 5 become 4: the list is filled anew, but Excluded stays.
  if (stored == 1) UnsetFlag(DLPopulated);
}

UTxResult AMxDOFNode::PostRestore(RSeMetaContext&) {
  // Loading does not pass through the constructor that takes an instance, so the hook gets its
  // call here.
  c_pExtra->InitializeForComponent(this, m_instance);
  return {};
}

UTxResult AMxDOFNode::PostRestoreMigrate(RSeMetaContext& context) {
  // Gives a node from an older document the same hook call as a current one, before any migrator
  // is queued for it.
  PostRestore(context);
  if (context.GetMT()->Version() <= 1 && UTxUtil::IsTessalyX())
    QueueForMigration(this, RSe::SegmentOf(this), UTxLiteralStr(u"CMxSetExcludeFlagToDOFNodeMigrator"));
  return {};
}

// --- Dumps -----------------------------------------------------------------------------------------------------------

void AMxDOFNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpLevel(this, attrs);
  // One entry per bit, under the same name: flags of 5 yield two, DLPopulated and Excluded.
  if (IsFlagOn(DLPopulated)) attrs.AddAttr(u"Flags", WString(u"DLPopulated"));
  if (IsFlagOn(AdaptiveAssembly)) attrs.AddAttr(u"Flags", WString(u"AdaptiveAssembly"));
  if (IsFlagOn(Excluded)) attrs.AddAttr(u"Flags", WString(u"Excluded"));
  attrs.AddAttr(u"Observing", IsObserving());
  attrs.AddAttr(u"Destroy", IsDestroy());
}

void AMxDOFNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }
