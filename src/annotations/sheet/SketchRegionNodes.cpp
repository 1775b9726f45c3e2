/*
 * Covers a closed sketch region either with one colour or with a hatch pattern. The fill turns the
 * upward faces of a body into a body display list when it is constructed, and later draws, picks
 * and measures from that list; its own transform is handed out through Matrix. The hatch instead
 * puts its transform on its display list and keeps the same value in a member for storing and for
 * its box. Both let a hook decide the bounding box. Older stored forms held an origin and a scale,
 * which the LoadMigrate methods turn into a transform.
 */
#include "annotations/sheet/SketchRegionNodes.h"

#include "annotations/sheet/ContextInterface.h"
#include "annotations/sheet/SheetMigration.h"
#include "bodydl/engine/BodyDLRealize.h"
#include "framework/core/Registry.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxToleranceList.h"
#include "host/utility/Held.h"

template <>
struct RSeCodec<DLxSketchRegionFillNode::StoredColor> : RSeCodecSteps {
  // The four numbers have no labels in the stream, so this order and that of Load must stay the
  // same.
  static void Save(const GRxColor& color, RSeStream& stream) {
    for (const float share : {color.red, color.green, color.blue, color.alpha}) stream.Write(share);
  }
  static void Load(GRxColor& color, RSeStream& stream) {
    for (float* share : {&color.red, &color.green, &color.blue, &color.alpha}) stream.Read(*share);
  }
};

template <>
struct RSeRow<DLxSketchRegionFillNode> {
  using N = DLxSketchRegionFillNode;
  using Parent = TGxBodyDLNode;
  static constexpr UTxLiteralStr name = u"DLxSketchRegionFillNode";
  static constexpr std::uint16_t version = 2;
  // LoadMigrate reads the older layout, which has an origin, and in version 1 a scale, where this
  // one has the transform.
  static constexpr std::tuple fields{RSeField(&N::m_edgesUseFillColor), RSeField(&N::m_color), RSeField(&N::m_region),
                                     RSeField(&N::m_regionBox), RSeField(&N::m_transform)};
  // Called for its side effect: the default hook puts a box that is not empty into m_regionBox,
  // which is among the stored fields.
  static void BeforeSave(N* node, RSeStream&) { node->BoundingBox(nullptr); }  // not that of the last view's occurrence
  static constexpr auto LoadMigrate = &N::LoadMigrate;
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostClone = &N::PostClone;
};
RSE_REGISTER(DLxSketchRegionFillNode)
KWTG_HOOK(DLxSketchRegionFillNode, c_pExtra)

template <>
struct RSeRow<DLxSketchRegionHatchNode> {
  using N = DLxSketchRegionHatchNode;
  using Parent = DLxAnnotationInstanceNode;
  static constexpr UTxLiteralStr name = u"DLxSketchRegionHatchNode";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&N::m_model), RSeField(&N::m_patternTransform)};
  static constexpr auto LoadMigrate = &N::LoadMigrate;
};
RSE_REGISTER(DLxSketchRegionHatchNode)
KWTG_HOOK(DLxSketchRegionHatchNode, c_pExtra)

namespace {

// Starts from a pure scaling and takes over only the translation. Scales therefore replace each
// other: 2 and then 3 gives 3, not 6. A rotation in the old transform is dropped too.
OlGeMatrix3d WithScale(const OlGeMatrix3d& transform, double scale) {
  return OlGeMatrix3d::scaling(scale).setTranslation(transform.translation());
}

// Moves the transform to the origin's x and y and flattens z, so (4, 5, 7) gives the translation
// (4, 5, 0). The rest of the transform stays.
OlGeMatrix3d WithOrigin(OlGeMatrix3d transform, const OlGePoint3d& origin) {
  return transform.setTranslation({origin.x, origin.y, 0});
}

// Fills lie one unit behind the sheet.
OlGeMatrix3d Lowered(OlGeMatrix3d toWorld) {
  // Sets the z translation outright instead of subtracting from it, so the result does not depend
  // on the height that the node had.
  toWorld(2, 3) = -1;
  return toWorld;
}

// No simplified level stands in for a fill.
auto ExactLevels(TGxGraphicsContext& graphics) {
  // Callers keep the result in a local until their drawing is done, because the setting is tied to
  // its life.
  return Held(graphics.GetOkToUseGiftWrapped(), false, [&](bool ok) { graphics.SetOkToUseGiftWrapped(ok); });
}

// A body tells its hits to a selector only. They belong in the pick too, where other nodes leave theirs.
class HandingOver : public TGxDisplayListSelector {
 public:
  HandingOver(TGxDisplayListSelector& own, TGxSelectionContextBase& pick) : m_own(own), m_pick(pick) {}

  // The fill's own selector hears of the hit first and is then asked whether it accepts the
  // current pick. Only then does the pick get a selection, with the point carried from the body's
  // coordinates through the net transform that Select also used for the target.
  void OnHit(TGxDisplayListItem* item, const OlGePoint3d& point) override {
    m_own.OnHit(item, point);
    if (m_own.Accept(m_pick.PickState(), m_pick.Path()))
      m_pick.TakeHit(new TGxSelection(item, m_pick.NetXform() * point));
  }

 private:
  TGxDisplayListSelector& m_own;
  TGxSelectionContextBase& m_pick;
};

class DLxSketchRegionFillLogicalContext : public GRxLogicalContext {
  WString GetName() override { return u"Sketch"; }
};

}  // namespace

// --- Fills: content --------------------------------------------------------------------------------------------------

DLxSketchRegionFillNode::DLxSketchRegionFillNode(RSeRef<DLxSketchRegionInstance> region, const MIxBODY& body,
                                                 GRxColor color, bool edgesUseFillColor)
    : TGxBodyDLNode(body), m_region(region), m_color{color}, m_edgesUseFillColor(edgesUseFillColor) {
  Initialize(region);
  // Named with its class because a virtual call from a constructor would not reach an override in
  // a derived class anyway.
  DLxSketchRegionFillNode::PopulateBodyDL(body);
  m_regionBox = {};
  SetColor(color);
  m_bodyDL.GetAttributes(BodyGroup::Faces, true)->Push(RSe::New<TGxDepthPriorityPrimAttr>(this, 1, 0));

  TGxToleranceList tolerances;
  // The tolerances are set before the lists are filled, and the builder is passivated only after
  // that, once it no longer has to produce anything from the body.
  tolerances.SetStandard();
  m_bodyDL.SetMustBeSavedTolerances(tolerances);
  m_bodyDL.FillInRequiredDisplayLists();
  if (m_bodyDL.GetBuilder()->IsActive()) m_bodyDL.Passivate(mix::PartitionOf(body));
}

// The region is not known yet at this point, so initialising is left to PostRestore.
DLxSketchRegionFillNode::DLxSketchRegionFillNode(const RSeStream* stream) : TGxBodyDLNode(stream) {}

// Terminate has to be called here: in a base destructor the override of OnTerminate would no
// longer be reached, and m_region would be gone.
DLxSketchRegionFillNode::~DLxSketchRegionFillNode() { Terminate(); }

void DLxSketchRegionFillNode::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }

void DLxSketchRegionFillNode::OnTerminate() { c_pExtra->OnTerminate(this, m_region); }

// Of a flat slab only the top is added: the normal of its bottom is (0, 0, -1) and those of its
// sides lie in the plane. The region is thus covered once, not by front and back together.
void DLxSketchRegionFillNode::PopulateBodyDL(const MIxBODY& body) {
  m_bodyDL.SetBody(body);
  for (const MIxFACE& face : mix::get_all_faces(body))
    if (mix::plane_normal(face) == OlGeVector3d::kZAxis) m_bodyDL.AddFace(face, nullptr, 0, false);
}

RSeRef<TGxDisplayList> DLxSketchRegionFillNode::GetDisplayList() { return m_bodyDL.GetBuilder()->GetDisplayList(); }

void DLxSketchRegionFillNode::SetColor(GRxColor color) { m_bodyDL.SetFaceColor(color, 1); }

void DLxSketchRegionFillNode::SetScale(double scale) { m_transform = WithScale(m_transform, scale); }

void DLxSketchRegionFillNode::SetSketchOrig(const OlGePoint3d& origin) {
  m_transform = WithOrigin(m_transform, origin);
}

// The comparison matters, since resetting the pointer to the object it already holds would delete
// that object and keep its address. Null removes the selector, and Select then does nothing.
void DLxSketchRegionFillNode::SetSelector(TGxDisplayListSelector* selector) {
  if (selector != m_selector.get()) m_selector.reset(selector);
}

// --- Fills: drawing, picking, boxes ----------------------------------------------------------------------------------

bool DLxSketchRegionFillNode::IsOkayToRenderThisPass(TGxRenderContext* context) {
  return context && context->GraphicsContext() && context->GraphicsContext()->IsDrawingPrintPass(PrintRegionFills);
}

void DLxSketchRegionFillNode::RealizeNode(TGxRealizationContext* context) {
  if (!context) return;
  TGxRenderContext* render = context->GetRenderContext();
  // The test also turns away a missing render context or graphics context, both of which are
  // dereferenced below.
  if (!IsOkayToRenderThisPass(render)) return context->SetRealizeAction(TGxRealizationContext::Nothing);
  const auto exact = ExactLevels(*render->GraphicsContext());
  const GRxPushedState state(render->GraphicsContext()->GetDrawTarget(), GRxState::ModelingMatrix);
  RealizeBody(*this, *m_bodyDL.GetBuilder(), TGxRealizationReport::DisplaysPlain, *context);
}

void DLxSketchRegionFillNode::Render(TGxRenderContext* context) {
  if (!IsOkayToRenderThisPass(context)) return;
  TGxGraphicsContext* graphics = context->GraphicsContext();
  GRxDrawTarget* target = graphics->GetDrawTarget();
  // Pushed before the first change, so that the lowered matrix and the narrowed depth range end
  // with this fill.
  const GRxPushedState state(target, GRxState::DepthRange | GRxState::ModelingMatrix);
  target->SetModelingMatrix(Lowered(context->NetXform()));
  target->EnableLighting(false);  // it is ink, whatever lamps the view has
  // Squeezes the fill into one of two depth bands that do not overlap. A depth of 0.5 becomes 0.42
  // + 0.5 * 0.58 = 0.71 in the first, and 0.051 + 0.5 * 0.149 = 0.1255 in the second. The first is
  // the farther one where smaller depths are nearer, which leaves the views in front.
  if (DisplayPreferences().GetDrawViewFrontOfFilledRegion()) target->SetDepthRange(0.42f, 1);
  else target->SetDepthRange(0.051f, 0.2f);

  // Declared before the object that applies it, so that it is destroyed after it and outlives its
  // use by the target.
  DLxSketchRegionFillLogicalContext subject;
  const AppliedLogicalContext applied(target, subject);
  const auto exact = ExactLevels(*graphics);
  TGxPrimAttrCtx attributes;
  m_bodyDL.DrawFaces(graphics, &attributes);
  if (m_edgesUseFillColor) m_bodyDL.DrawEdges(graphics, &attributes);
}

void DLxSketchRegionFillNode::Select(TGxSelectionContextBase* context) {
  if (!m_selector || !context || !context->GraphicsContext()) return;
  GRxDrawTarget* target = context->GraphicsContext()->GetDrawTarget();
  const GRxPushedState state(target, GRxState::ModelingMatrix);
  // Picking uses the net transform as it is, without the lowering that Render adds, so hit points
  // keep the height of the node.
  target->SetModelingMatrix(context->NetXform());
  // This wrapper lives for the one call only; m_selector remains with the node.
  HandingOver selector(*m_selector, *context);
  m_bodyDL.Select(context, &selector);
}

BBox DLxSketchRegionFillNode::BoundingBox(TGxSceneContext* context) { return c_pExtra->BoundingBox(this, context); }

BBox DLxSketchRegionFillNode::Extra::BoundingBox(DLxSketchRegionFillNode* node, TGxSceneContext* context) {
  // The call names the base class on purpose. The node's virtual BoundingBox leads back to this
  // hook and would recurse without end.
  const BBox box = node->TGxBodyDLNode::BoundingBox(context);
  // If the body once gave (0, 0) to (10, 5) and now gives an empty box, the earlier one is still
  // returned. Before the first box with content the answer is empty.
  if (!box.IsEmpty()) node->m_regionBox = box;
  return node->m_regionBox;
}

// --- Fills: dumps and documents --------------------------------------------------------------------------------------

void DLxSketchRegionFillNode::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  // Goes straight to TGxSceneNode, past the direct base, and then adds the body list itself. The
  // list stays a member of the node, so the pointer is good only as long as the node lives.
  TGxSceneNode::Dump_Children(kind, name, children);
  if (kind == AllChildren) children.push_back(&m_bodyDL);
}

void DLxSketchRegionFillNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxSceneNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"%FN7Fill Color", {m_color.red, m_color.green, m_color.blue, m_color.alpha});
  attrs.AddAttr(u"%FN4Edges uses fill color", m_edgesUseFillColor);
  attrs.AddAttr(u"", u"");
  // The corners of an empty box are no real points, so a default point is shown for both.
  attrs.AddAttr(u"BBox_Min", m_regionBox.IsEmpty() ? OlGePoint3d() : m_regionBox.min);
  attrs.AddAttr(u"BBox_Max", m_regionBox.IsEmpty() ? OlGePoint3d() : m_regionBox.max);
}

// The reads follow the stored order and cannot be rearranged. Only version 1 has a scale at the
// end; otherwise it stays 1. A scale of 2 with the origin (4, 5, 7) becomes a scaling by 2 with
// the translation (4, 5, 0).
void DLxSketchRegionFillNode::LoadMigrate(RSeStream& stream) {
  OlGePoint3d origin;
  double scale = 1;
  stream.Read(m_edgesUseFillColor);
  RSeCodec<StoredColor>::Load(m_color, stream);
  stream.Read(origin);
  stream.Read(m_region);
  stream.Read(m_regionBox);
  if (StoredVersionIn(stream) == 1) stream.Read(scale);
  m_transform = WithOrigin(OlGeMatrix3d::scaling(scale), origin);
}

UTxResult DLxSketchRegionFillNode::PostRestore(RSeMetaContext&) {
  if (m_region.HasTarget()) Initialize(m_region);
  return {};
}

UTxResult DLxSketchRegionFillNode::PostClone(DLxSketchRegionFillNode*, RSeCloneCommander* commander) {
  const RSeSegment* segment = RSe::SegmentOf(this);
  // A clone in a segment that is still loading is not initialised here, nor is one without a
  // region. The hook is told in either case.
  if (m_region.HasTarget() && !(segment && segment->IsLoading())) Initialize(m_region);
  c_pExtra->PostClone(this, commander);
  return {};
}

// --- Hatches ---------------------------------------------------------------------------------------------------------

DLxSketchRegionHatchNode::DLxSketchRegionHatchNode(RSeRef<DLxSketchRegionInstance> region, const GRxColor& color)
    : Thin(region) {
  // The colour is pushed before SetUp, so it is already on the list when the set-up runs.
  if (m_displayList.HasTarget()) m_displayList->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(this, color, 1));
  SetUp();
}

void DLxSketchRegionHatchNode::OnInitialize(RSeRef<RSeIDed> model) {
  if (m_model.HasTarget()) Thin::OnInitialize(model);
}

// Goes through SetTransform, as SetSketchOrig does, so that member, list and scene change
// together.
void DLxSketchRegionHatchNode::SetScale(double scale) { SetTransform(WithScale(m_patternTransform, scale)); }

void DLxSketchRegionHatchNode::SetSketchOrig(const OlGePoint3d& origin) {
  SetTransform(WithOrigin(m_patternTransform, origin));
}

// The member serves storing and the box, the list's transform the drawing, so both must get the
// same value. The scene is told last, when both are up to date.
void DLxSketchRegionHatchNode::SetTransform(const OlGeMatrix3d& transform) {
  m_patternTransform = transform;
  if (m_displayList.HasTarget()) m_displayList->SetTransform(transform);
  Invalidate(false, true, Geometry);
}

BBox DLxSketchRegionHatchNode::BoundingBox(TGxSceneContext* context) { return c_pExtra->BoundingBox(this, context); }

BBox DLxSketchRegionHatchNode::Extra::BoundingBox(DLxSketchRegionHatchNode* node, TGxSceneContext* context) {
  // The base class is named to avoid coming back to this hook. A list box from (0, 0) to (1, 1),
  // with scale 2 and origin (4, 5), gives (4, 5) to (6, 7).
  return node->TGxDisplayListNode::BoundingBox(context).TransformedBy(node->m_patternTransform);
}

bool DLxSketchRegionHatchNode::IsOkayToRenderThisPass(TGxRenderContext* context) {
  // Hatches belong to a print pass of their own, apart from that of the fills.
  return IsPrinting(context, PrintRegionHatches);
}

void DLxSketchRegionHatchNode::LoadMigrate(RSeStream& stream) {
  OlGePoint3d origin;
  double scale = 1;
  stream.Read(origin);
  stream.Read(m_model);
  // Here the bytes that are left, not the version, tell whether a scale was stored. Data that ends
  // after the model keeps the scale 1.
  if (stream.Remaining() >= sizeof scale) stream.Read(scale);
  m_patternTransform = WithOrigin(OlGeMatrix3d::scaling(scale), origin);
}
