// Realizing and drawing a view: which road it takes, the tiles of the device, and its border.

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "drawingviews/targets/DeviceTiles.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRRasterNode.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "drawingviews/view/DLxHLRViewNodePainting.h"
#include "drawingviews/view/DLxHLRViewPassContext.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDisplayPreferences.h"

#include <utility>

using Realization = TGxRealizationContext;

// --- The realization that is under way -------------------------------------------------------------------------------

static Realization* s_current = nullptr;

// Realizations nest. The constructor puts its context into s_current and keeps the one before in
// m_outer, and the destructor puts that back, also when an exception unwinds. These objects must
// therefore go in the reverse order of their making, which local variables do by themselves.
DLxHLRViewNode::CurrentRealization::CurrentRealization(Realization* context)
    : m_outer(std::exchange(s_current, context)) {}
DLxHLRViewNode::CurrentRealization::~CurrentRealization() { s_current = m_outer; }

TGxRealizationContext* DLxHLRViewNode::GetRealizationContext() { return s_current; }
bool DLxHLRViewNode::RealizationHas(std::uint32_t flag) { return s_current && s_current->TestFlag(flag); }
bool DLxHLRViewNode::IsRealizingWholeView() { return s_current && !NamesBody(*s_current); }

// An index of -1 means that no body is named. One of the two indexes is enough.
bool DLxHLRViewNode::NamesBody(const Realization& context) {
  return context.GetIndex() != -1 || context.GetIndexRef() != -1;
}

// Null outside a realization, and null as well when a view that is not nested is realized as a
// whole. DoRender hands the work to DoRealizeNode when this returns something, and draws the view
// itself otherwise.
TGxRealizationContext* DLxHLRViewNode::RealizedPart() {
  return s_current && (NamesBody(*s_current) || s_current->IsNestedViewNode()) ? s_current : nullptr;
}

// --- The view --------------------------------------------------------------------------------------------------------

// The list gets the view's own lines alone. Where bodies show too a camera is announced (DLxHLRViewPassContext.cpp),
// upon which the walk drops the list and records Render.
void DLxHLRViewNode::RealizeNode(TGxRealizationContext* context) {
  TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  // RealizeRetained is asked before the graphics context is checked, so that road is tried without
  // one too. When it returns true nothing is left to do here.
  if (!render || RealizeRetained(*context) || !render->GraphicsContext()) return;
  // This still runs under the outer realization, if there is one, since s_current changes only two
  // lines below.
  PopulateHLRRasterNode();
  const GCFlagSetter realizing(render->GraphicsContext(), TGxGraphicsContext::DrawingViewRealizes);
  // This and the two guards around it have to last until the base class has realized the node.
  // During that walk IsRealizingWholeView and RealizedPart answer from this context.
  const CurrentRealization current(context);
  const GRx2DRetainedLogicContextHolder retains2D(render->GraphicsContext()->GetDrawTarget(), true,
                                                  DisplayPreferences().GetUse2DRetained());
  PrepareRealizationContext();
  TGxSceneNode::RealizeNode(context);
}

// The optimised copy of the list has lost its items' ids, and follows no change of theirs. So it does not serve a draw
// that looks for one of them, or hides the border.
void DLxHLRViewNode::Render(TGxRenderContext* context) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  GRxDevice* device = graphics ? graphics->GetDrawTarget()->GetDevice() : nullptr;
  const bool needsItems = (device && device->GetState()->output) || !IsViewFlagOn(HasLegacyBounds) ||
                          RealizationHas(Realization::RetainedSceneStandsForView | Realization::NoCameraOnlyUpdate);
  if (needsItems) RenderOwnList(context);
  else DLxViewNode::Render(context);
}

void DLxHLRViewNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  // A hidden view is drawn all the same while the retained scene stands for it. IsViewVisible has
  // its say in either case.
  const bool isShown = IsVisible() || RealizationHas(Realization::RetainedSceneStandsForView);
  if (graphics && isShown && c_pExtra->IsViewVisible(this)) NewPainting(*context, attributes)->Show();
}

void DLxHLRViewNode::DoRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes, bool force,
                              const OlGeMatrix3d& transform, bool clip, const OlGePoint3d& corner1,
                              const OlGePoint3d& corner2, bool drawBodies, bool highlight, std::int32_t zoneIndex) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics) return;
  if (Realization* part = RealizedPart()) {
    // Bodies are wanted from a part only if it is no nested view and its zone is the one being
    // drawn. Painting::DoRender passes zone -1, so a part with zone index 2 gets drawBodies as
    // false from that call, and one with -1 keeps what was asked.
    const bool isNamed = !part->IsNestedViewNode() && zoneIndex == part->GetZoneIndex();
    return DoRealizeNode(part, context, attributes, force, transform, clip, drawBodies && isNamed);
  }
  // The camera and the children are brought up to date before HasContent is tested, so this
  // happens for a view without content too.
  SynchronizeCameraSettings(false, false);
  PopulateHLRRasterNode();
  if (!IsViewFlagOn(HasContent)) return;

  constexpr std::uint32_t c_stateOfView = 0x20000;
  GRxDrawTarget& target = *graphics->GetDrawTarget();
  const GRxPushedState ofView(IsOnDevice(target, GRxDevice::PushesViews) ? &target : nullptr, 0, c_stateOfView);
  ForEachTile(target, TilesToDraw(target), [&] {
    target.EnableDepthTest(true);
    target.SetColor(target.GetBackgroundColor());
    // Pushed within the tile's own turn, because the next line multiplies the transform into the
    // matrix that it finds. With a push outside the loop, the third tile would get the transform
    // three times.
    const GRxPushedState state(&target, GRxState::ModelingMatrix | GRxState::Clipping);
    target.SetModelingMatrix(transform * target.GetModelingMatrix());
    target.EnableClipping(clip);
    const OlGePoint2d lowerLeft = target.WorldToDevice(corner1), upperRight = target.WorldToDevice(corner2);
    // Device y grows downwards, so the top comes from the upper right corner and the bottom from
    // the lower left one. Corners that land on (10, 90) and (60, 20) give left 10, top 20, right
    // 60 and bottom 90.
    target.SetClipRegion(InCurrentTile(target, {lowerLeft.x, upperRight.y, upperRight.x, lowerLeft.y}));

    // A target that refuses shaded drawing still gets the bodies when force is set.
    // Painting::DoRender passes m_isShaded for it.
    if (drawBodies && (target.DrawShadedOK() || force))
      DrawHLRViewNode(context, attributes, transform, clip, corner1, corner2, zoneIndex);
    // Here highlight asks for the view's own lines: Painting::DoRender passes its lines argument
    // in this place. They come after the bodies in each tile.
    if (highlight) DrawOwnList(*graphics, attributes, IsOverlay());
  });
}

void DLxHLRViewNode::DrawHLRViewNode(TGxRenderContext* context, TGxPrimAttrCtx* attributes,
                                     const OlGeMatrix3d& transform, bool clip, const OlGePoint3d& corner1,
                                     const OlGePoint3d& corner2, std::int32_t zoneIndex) {
  const BBox box = BoxOnSheet();
  // An empty box has no corner to offer, so the default point stands in for it.
  const OlGePoint2d lowerLeft = box.IsEmpty() ? OlGePoint2d() : OlGePoint2d{box.min.x, box.min.y};
  CacheBrokenZone(lowerLeft, m_cachedCenter, transform, {}, clip, corner1, corner2, zoneIndex);
  // The pass context is a temporary that lives for this statement. Its passes come back to the
  // view through DrawBodies, with m_passes pointing to it only while they run.
  DLxHLRViewPassContext(this, context, attributes, transform, {}, clip, corner1, corner2, zoneIndex).DrawPasses();
}

GRxColor DLxHLRViewNode::DimmedBorderColor() {
  const FWxColorScheme& scheme = CurrentScheme();
  return GRxUtil::MakeRelatedColor(scheme.Get2DSheetBorderColor(), scheme.GetScreenColor(), 1.0, 0.25, 0.75);
}

// Over the bodies. What has no colour of its own stands back.
void DLxHLRViewNode::DrawOwnList(TGxGraphicsContext& graphics, TGxPrimAttrCtx* attributes, bool isOverlay) {
  GRxDrawTarget& target = *graphics.GetDrawTarget();
  // The depth priority is pushed under the same condition under which it is set below, so an
  // overlay does not leave its priority to whatever is drawn next.
  const GRxPushedState state(&target, GRxState::Color | (isOverlay ? GRxState::DepthPriority : 0u));
  target.SetColor(DimmedBorderColor());
  if (isOverlay) target.SetDepthPriority(c_priorityOfOverlay);
  if (TGxDisplayList* list = GetDisplayList().GetTarget()) list->Draw(&graphics, attributes);
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::DrawBodies(TGxRenderContext* context, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  // The model comes first. Reference bodies follow in raster views only, and the overload below
  // still leaves them out when the view does not show them.
  DrawBodies(context, graphics, attributes, false);
  if (IsRasterView()) DrawBodies(context, graphics, attributes, true);
}

void DLxHLRViewNode::DrawBodies(TGxRenderContext* context, TGxGraphicsContext*, TGxPrimAttrCtx*, bool reference) {
  if (reference && GetReferenceDataState() == DLxViewEnums::ReferenceDataNotShown) return;
  if (DLxHLRRasterNode* child = (reference ? m_referenceRasterNode : m_rasterNode).GetTarget()) child->Render(context);
}

void DLxHLRViewNode::DrawBodies(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, const BodyLists& lists) {
  // Runs from the last list to the first: of A, B and C, C is drawn first. Empty places are
  // skipped, not removed, since DrawBody finds a body by its place in m_faceList.
  for (auto list = lists.rbegin(); list != lists.rend(); ++list)
    if (list->GetTarget()) (*list)->Draw(graphics, attributes);
}

void DLxHLRViewNode::DrawBody(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, std::uint32_t index) {
  // An index beyond the list and a place that has lost its body both draw nothing.
  if (index < m_faceList.size() && m_faceList[index].GetTarget()) m_faceList[index]->Draw(graphics, attributes);
}

// --- The border ------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::DrawViewBorder(TGxGraphicsContext* graphics, bool highlight) {
  // A view that uses its parent leaves the border to the base class, which also gets the call when
  // graphics is null. The check for null follows only for the view's own border.
  if (GetUseParent()) return DLxViewNode::DrawViewBorder(graphics, highlight, false);
  if (!graphics) return;
  GRxDrawTarget& target = *graphics->GetDrawTarget();
  const GRxPushedState state(&target, GRxState::LineStyle | GRxState::ModelingMatrix);
  target.SetModelingMatrix(target.GetModelingMatrix() * GetPlacementXform());
  target.SetLineStyle({GRxLineStyle::DrawingSolid, 1});
  const RSeRef<TGxDisplayListItem> border = c_pExtra->GetBorderDisplay(this);
  GRxColor color = GetHighlightColor();
  if (border.HasTarget()) DLxDisplayListUtils::DrawHilited(graphics, border, highlight, &color, false);
}
