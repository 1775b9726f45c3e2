/*
 * Keeps the display list of a planar sketch in step with its model, and draws, picks, measures and
 * stores it. Invalidation sets bits in m_flags; RebuildDisplayListIfNecessary reads them and lets
 * the hook update single items, has BuildAnew empty and refill everything, or just passes the
 * invalidation to the base. Render, Select and BoundingBox call it before they use the list. The
 * hook and these methods share the maps from model objects to items, so CleanUp empties maps and
 * list together.
 */
#include "sketchnodes/sketch/SCxSketchNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/nodes/FilledOnce.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/framework/model/IFxDocument.h"
#include "host/framework/model/SketchObjects.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "sketchnodes/sketch/SketchLook.h"

#include <optional>
#include <vector>

template <>
struct RSeRow<SCxSketchNode> {
  using Parent = TGxSpatialDLNode;
  using N = SCxSketchNode;
  static constexpr UTxLiteralStr name = u"SCxSketchNode";
  static constexpr std::uint16_t version = 6;
  static constexpr bool finishesNewer = true;
  // A copy starts with empty maps and gets its flags from Clone. Boxes, dots, freedoms and handles
  // are no fields here, so after loading they stay empty until the hook fills them again.
  static constexpr std::tuple fields{RSeField(&N::m_sketch),
                                     RSeField(&N::m_matrix),
                                     RSeField(&N::m_geometry).NotCloned(),
                                     RSeField(&N::m_constraints).NotCloned(),
                                     RSeField(&N::m_visibilityCache),
                                     RSeField(&N::m_strings).Since(1).NotCloned(),
                                     RSeField(&N::m_flags).Since(3).NotCloned(),
                                     RSeField(&N::m_nodeId).Since(4).NotCloned()};
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto Load = &N::Load;
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
  static constexpr auto Clone = &N::Clone;
  static constexpr auto PostClone = &N::InitializeCloned;
};
RSE_REGISTER(SCxSketchNode)
KWTG_HOOK(SCxSketchNode, c_pExtra)

SCxSketchNode::SCxSketchNode(const RSeRef<RDxPlanarSketch>& sketch) : m_sketch(sketch), m_flags(WasToldToRebuild) {
  Enable2DComponent(true);
  Initialize(sketch);
  if (sketch.HasTarget()) c_pExtra->UpdateSketchCache(this, sketch);
  c_pExtra->SetUpTextStyleManager(this, sketch);
  // The bit set in the initialiser is what makes this build, and m_flags goes from 0x10 to 0x04.
  // With no bit set, BuildAnew would be left out. Without a sketch the bit stays for the first
  // draw.
  if (sketch.HasTarget()) RebuildDisplayListIfNecessary(false, nullptr);
  PushUserVisibility();
}

SCxSketchNode::~SCxSketchNode() { Terminate(); }

void SCxSketchNode::SetSketch(RSeRef<RDxPlanarSketch> sketch) {
  if (sketch == m_sketch) return;
  // Runs while m_sketch, and so Model(), still names the old sketch; assigning first would put
  // that one out of reach.
  OnTerminate();
  m_sketch = sketch;
  if (sketch.HasTarget()) OnInitialize(sketch);
  // A pending WantsUpdate would have the hook patch the items of the old sketch. From 0x05 this
  // call gives 0x06 and Invalidate gives 0x12, so the next use builds anew.
  SetIncrementalUpdate(false);
  Invalidate(false, Rebuild);
}

void SCxSketchNode::SetOptimizedDL(RSeRef<TGxDisplayList> list) { m_optimized.Reset(list); }

const OlGeMatrix3d& SCxSketchNode::Matrix(TGxSceneContext*) {
  if (m_sketch.IsLoaded()) c_pExtra->SetMatrix(this);
  return m_matrix;
}

bool SCxSketchNode::IsActive() { return c_pExtra->IsSketchActive(this); }

void SCxSketchNode::UpdateNodes() { c_pExtra->UpdateNodes(this); }

void SCxSketchNode::AddSplineHandlesToDisplayList(RSeRef<RDxSpline2>& spline, bool all) {
  c_pExtra->AddSplineHandlesToDisplayList(this, spline, all);
}

void SCxSketchNode::RemoveSplineHandlesFromDisplayList() { c_pExtra->RemoveSplineHandlesFromDisplayList(this); }

// --- The maps --------------------------------------------------------------------------------------------------------

void SCxSketchNode::EraseFromMaps(const RSeRefBase& model) {
  // The handles are left out: their keys are pairs, and they are child nodes that DestroyHandlesOf
  // has to destroy.
  EraseIn(model, m_geometry, m_freedoms, m_constraints, m_boxes, m_strings, m_dots);
}

void SCxSketchNode::DestroyHandlesOf(RSeRef<RDxSpline2> spline) {
  std::erase_if(m_handles, [&](const auto& entry) {
    if (entry.first.second == spline) DestroyHandle(entry.second);
    return entry.first.second == spline;
  });
}

void SCxSketchNode::DestroyHandles() {
  // The map is emptied before the first handle is destroyed, so a lookup made meanwhile finds none
  // that is about to go.
  for (const auto& [key, handle] : std::exchange(m_handles, {})) DestroyHandle(handle);
}

void SCxSketchNode::DestroyHandle(RSeRef<TGxDisplayListNode> handle) {
  if (!handle.HasTarget()) return;
  RemoveChild(handle);
  handle->Destroy(false);
}

// The glyphs of freedoms share one list, which need not be the node's.
static void EmptyListOf(const ItemMap<RDxGeometry2>& freedoms) {
  // The first glyph that is a list leads to the shared parent. Emptying that once is enough for
  // all entries, hence the return.
  for (const auto& [geometry, glyph] : freedoms) {
    if (!glyph.HasTarget() || !glyph->AsList()) continue;
    if (TGxDisplayList* shared = glyph->GetParent().GetTarget()) shared->RemoveAll(true);
    return;
  }
}

void SCxSketchNode::CleanUp() {
  m_geometry.clear();
  m_constraints.clear();
  m_boxes.clear();
  m_strings.clear();
  // Has to come before the clear below, since the shared list is reached through the entries of
  // this map.
  EmptyListOf(m_freedoms);
  m_freedoms.clear();
  m_dots.clear();
  DestroyHandles();
  ClearDisplayList();
}

// --- Bringing the list up to date ------------------------------------------------------------------------------------

void SCxSketchNode::SetIncrementalUpdate(bool on) {
  // A wish for a rebuild outranks one for an update: from 0x01, off gives 0x02, and on again
  // leaves 0x02. BuildAnew clears that bit once the hook has filled the list.
  if (!on) SetFlag(WantsRebuild);
  IsFlagOn(WantsRebuild) ? ClearFlag(WantsUpdate) : SetFlag(WantsUpdate);
}

void SCxSketchNode::Invalidate(bool deep, std::int32_t code) {
  // The bits add up until the list is brought up to date: from 0x04, a deep call with another code
  // gives 0x08, and a shallow one with Rebuild then gives 0x18.
  ClearFlag(IsUpToDate);
  if (deep) SetFlag(WasDeep);
  if (code == Rebuild) SetFlag(WasToldToRebuild);
  TGxSpatialDLNode::Invalidate(deep, CodeForBase(code));
}

// Who invalidates the node while the hook is at work, to tell the views, does not mean what is just being done.
void SCxSketchNode::RebuildDisplayListIfNecessary(bool force, TGxSceneContext* context) {
  if (IsFlagOn(IsUpToDate)) return;
  const std::uint32_t due = m_flags;
  // An update needs WantsUpdate without WantsRebuild, and no force. With 0x11 UpdateNodes runs,
  // although the code was Rebuild; with 0x12, or with force, BuildAnew runs; with 0x08 the base
  // alone is invalidated, deeply.
  const bool isUpdate = due & WantsUpdate && !(due & WantsRebuild) && !force;
  std::uint32_t met = WasDeep | WasToldToRebuild;
  // An update or a forced build uses WantsUpdate up, so it has to be set again for the next one.
  // WantsRebuild is not in the mask, as BuildAnew clears it.
  if (isUpdate || force) met |= WantsUpdate;
  const auto markAsDone = [&] { m_flags = (m_flags | IsUpToDate) & ~met; };
  const auto bringUpToDate = [&] {
    if (isUpdate) return c_pExtra->UpdateNodes(this);
    if (force || due & WasToldToRebuild) BuildAnew(context);
    TGxSpatialDLNode::Invalidate(due & WasDeep, Rebuild);
  };
  // Marked before the work, so that a call coming back here from the hook returns at once, unless
  // the node was invalidated in between.
  markAsDone();
  CallOrTakeBack(bringUpToDate, [&] {
    // On failure the mark is taken back and the whole request stands again, so the next use tries
    // once more.
    ClearFlag(IsUpToDate);
    SetFlag(due);
  });
  if (!isUpdate || !IsFlagOn(WantsRebuild)) markAsDone();  // else the hook has found that no update will do
  SetOptimizedDL({});
}

// What the occurrence at hand says about its constraint list passes to the new one.
void SCxSketchNode::BuildAnew(TGxSceneContext* context) {
  auto* compiled = context ? RSe::Cast<TGxCompiledPrimAttribute>(context->CompiledAttribute()) : nullptr;
  RSeRef<TGxDisplayList> constraints;
  std::vector<SmartPtr<TGxPrimitiveAttr>> kept;
  // Done before CleanUp, while the old constraint list can still be found. ClearItem is called
  // until it returns none.
  if (compiled && GetConstraintsDL(constraints))
    while (SmartPtr<TGxPrimitiveAttr> attribute = compiled->GetAttributeStack()->ClearItem(constraints))
      kept.push_back(attribute);

  CleanUp();
  c_pExtra->BuildDisplayList(this, nullptr);
  ClearFlag(WantsRebuild);

  // This clears IsUpToDate again, which is why the caller marks the node a second time after the
  // work.
  if (!context) return Invalidate(false, RebuiltWithoutContext);
  if (kept.empty() || !GetConstraintsDL(constraints)) return;
  constraints->GetAttributes(true);
  for (const SmartPtr<TGxPrimitiveAttr>& attribute : kept)
    compiled->GetAttributeStack()->ResetItem(attribute, constraints);
}

// --- Attributes, drawing, picking ------------------------------------------------------------------------------------

bool SCxSketchNode::IsVisible(TGxSceneContext* context) {
  // Without an attribute stack the sketch counts as visible. A hidden node wins over an attribute
  // that says visible, and a missing attribute hides nothing.
  if (!context || !context->AttributeStack()) return true;
  if (context->IsNodeHidden()) return false;
  const SmartPtr<KWxSketchNodeVisAttribute> attribute = FindAttr<KWxSketchNodeVisAttribute>(context);
  return !attribute || attribute->GetVisibility();
}

void SCxSketchNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  if (!context || !context->AttributeStack() || !stack) return;
  if (const auto styles = FindAttr<KWxTextStyleMgrAttribute>(context))
    stack->Push(RSe::New<TGxTextStyleManagerPrimAttr>(ForOneOccurrence(), styles->GetTextStyleManager(), 1));

  RSeRef<TGxDisplayList> constraints;
  if (!GetConstraintsDL(constraints)) return;
  if (const auto forNow = FindAttr<SCxSketchDimensionVisibilityAttr>(context))
    ShowConstraints(*stack, *constraints.GetTarget(), forNow->IsVisible());
  if (const auto chosen = FindAttr<KWxSketchDimsVisAttribute>(context))
    ShowAndOfferConstraints(*stack, *constraints.GetTarget(), chosen->GetVisibility());
}

// The list may have been rebuilt since this occurrence was compiled.
void SCxSketchNode::OnUpdateCompiledAttributes(TGxCompiledPrimAttribute* compiled) {
  TGxDLNodePrimAttrStack* stack = compiled ? compiled->GetAttributeStack() : nullptr;
  RSeRef<TGxDisplayList> constraints;
  if (!stack || !GetConstraintsDL(constraints)) return;
  // Entries bound to nothing or to the present list stay. Any other item is taken for an earlier
  // constraint list, so an attribute bound here to something else would be moved too.
  for (std::int32_t i = 0; i < stack->Size(); ++i)
    if (const Item bound = stack->GetItem(i); bound != Item() && bound != constraints)
      stack->ResetItem(stack->GetPrimAttr(i), constraints);
}

static bool IsInDrawing(const RSeRefBase& sketch) {
  const auto* document = RSe::Service<IFxDocument>(sketch);
  return document && document->GetDocumentType() == IFxDocument::Drawing;
}

void SCxSketchNode::Render(TGxRenderContext* context) {
  // No context is passed, so a build started here carries no attributes over; BoundingBox does
  // pass its own.
  RebuildDisplayListIfNecessary(false, nullptr);
  if (!context || !m_displayList.HasTarget()) return;
  if (IsLeftOutOfShadows(context->GraphicsContext(), TGxDisplayPreferences::SketchShadow)) return;

  // Both objects have to outlive the drawing call below. They go at the end, the imposed look
  // before the fading.
  std::optional<FadedSketch> faded;
  if (FindAttr<TGxSketchEditTargetAttr>(context)) faded.emplace(m_displayList);
  const ImposedLook imposed(*m_displayList.GetTarget(), FindAllAttrs<KWxOccGraphicsAttribute>(context));
  if (IsInDrawing(m_sketch)) RenderInDepthRange(this, context, DepthBand::Annotations);
  else TGxDataUtil::RenderSketch(this, context);
}

void SCxSketchNode::Select(TGxSelectionContextBase* context) {
  RebuildDisplayListIfNecessary(false, nullptr);
  c_pExtra->SetSelector(this);
  TGxDisplayListNode::Select(context);
}

BBox SCxSketchNode::BoundingBox(TGxSceneContext* context) {
  RebuildDisplayListIfNecessary(false, context);
  BBox box = TGxDisplayListNode::BoundingBox(context);
  // Runs over a copy, so children that come or go while boxes are computed do not upset the loop.
  for (const RSeRef<TGxSceneNode>& child : std::vector(GetChildren()))
    if (child.HasTarget())
      box.Extend(context ? child->BoundingBox(context) : BoxBelow(child, nullptr, &TGxSceneNode::BoundingBox));
  return box;
}

void SCxSketchNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxSpatialDLNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"DCSegVisiblityCache", m_visibilityCache);
  attrs.AddAttr(u"Destroy", false);  // nothing sets it; who reads dumps expects the line
  attrs.AddAttr(u"ShowAllConstraints", m_showsAllConstraints);
  attrs.AddAttr(u"LastShowAllConstraints", m_showedAllConstraints);
}

void SCxSketchNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Documents -------------------------------------------------------------------------------------------------------

// Of a node whose maps may be incomplete: its list serves until something changes, and is then built anew.
static constexpr std::uint32_t c_servesUntilChanged =
    SCxSketchNode::WantsRebuild | SCxSketchNode::IsUpToDate | SCxSketchNode::WasToldToRebuild;
static constexpr std::uint16_t c_firstWithConstraintList = 2, c_firstWithFlags = 3;

void SCxSketchNode::BeforeSave(RSeStream&) {
  // Matrix and visibility cache are stored with the node, so they are refreshed here. While the
  // sketch is not loaded, the earlier values are saved.
  if (m_sketch.IsLoaded()) c_pExtra->UpdateSketchCache(this, m_sketch);
}

void SCxSketchNode::Load(RSeStream& stream) {
  // Flags are stored from version 3 on. The value set here is 0x16: the stored list counts as
  // current, and the first Invalidate, whatever its code, clears 0x04 and leaves the bits that
  // lead to BuildAnew.
  if (stream.GetMetaContext().GetMT()->Version() < c_firstWithFlags) m_flags = c_servesUntilChanged;
}

UTxResult SCxSketchNode::PostRestore(RSeMetaContext&) {
  c_pExtra->SetUpTextStyleManager(this, m_sketch);
  Initialize(m_sketch);
  for (SCxRigidSetInstanceNode* block : ChildrenOf<SCxRigidSetInstanceNode>(*this)) block->SetParentSketchNode(this);
  return {};
}

UTxResult SCxSketchNode::PostRestoreMigrate(RSeMetaContext& context) {
  const bool lacksConstraintList = context.GetMT()->Version() < c_firstWithConstraintList;
  PostRestore(context);
  if (lacksConstraintList && RSe::Service<IFxSegments>(this))
    QueueForMigration(this, RSe::SegmentOf(this), {RSeMeta<SCxSketchNode>::Get(), c_firstWithConstraintList});
  // A node of version 1 is queued in any case, a later one if it has a sketch.
  if (lacksConstraintList || m_sketch.HasTarget()) QueueForNodeId(this, RSe::SegmentOf(this));
  return {};
}

UTxResult SCxSketchNode::Clone(SCxSketchNode* target, RSeCloneCommander*) {
  // Assigned, not added, so SkipsOnCreation and ForCachedScenes do not pass to the copy.
  target->m_flags = c_servesUntilChanged;
  return {};
}

// Old documents have dimensions and glyphs among the curves.
void GatherConstraints(SCxSketchNode& node) {
  TGxDisplayList* all = node.GetDisplayList().GetTarget();
  if (node.m_constraints.empty() || !all) return;
  auto* constraints = RSe::New<TGxDisplayList>(all);
  all->Add(constraints, SCxSketchNode::c_constraintListId);
  // All items enter the new list before the first leaves the old one. The map keeps the same
  // items, so lookups go on working.
  for (const auto& [constraint, item] : node.m_constraints) constraints->Add(item, 0);
  for (const auto& [constraint, item] : node.m_constraints) all->Remove(item, false);
}

static Migrator<SCxSketchNode, GatherConstraints> s_gatherConstraints(u"SCxSketchNodeDisplayListMigrator");
