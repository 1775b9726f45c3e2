/*
 * Shows a drawing in a canvas panel, picks what lies at a place of it and draws highlighted nodes
 * over the finished picture. Two observers hang on the view's scene walk: one brings the sheet's
 * sources up to date before rendering, the other draws the highlights while the scene is rendered.
 * Picking brings the sources up to date itself, as it may come before the next picture. Both
 * observers and the visual style are members of the view, which registers them when it is made and
 * takes the observers off before they go.
 */
#include "app/drawing/SheetView.h"

#include "annotations/emblems/DUxEmblemNode.h"
#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/DLxViewNode.h"
#include "annotations/sheet/SketchRegionNodes.h"
#include "app/drawing/Drawing.h"
#include "app/drawing/SheetSource.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxDataUtil.h"

#include <algorithm>

void LookAtSheet(TGxGraphicsContext& view, const BBox& part, double aspect) {
  constexpr double c_depth = 100;  // to either side of the sheet: fills and the bodies of views lie there
  const OlGePoint3d centre(part.Center().x, part.Center().y, 0);
  // The larger of the height needed and the height that the needed width implies, so the whole
  // part fits. For 42.6 by 30.3 at aspect 2 the height decides, giving 60.6 by 30.3; at aspect 1
  // the width does, giving 42.6 by 42.6.
  const double height = std::max(part.max.y - part.min.y, (part.max.x - part.min.x) / aspect), width = height * aspect;
  GRxWorldCamera& camera = view.GetCamera();
  camera.SetPositionTargetUpVector(centre + OlGeVector3d(0, 0, c_depth), centre, OlGeVector3d::kYAxis);
  camera.SetFieldOfView(-width / 2, width / 2, -height / 2, height / 2);
  // Measured from the camera, which stands 100 above the sheet, so this reaches from there to 100
  // below it.
  camera.SetDepthLimits(0, -2 * c_depth);
}

// --- Highlights ------------------------------------------------------------------------------------------------------

static void DrawHighlighted(TGxSceneNode& node, TGxGraphicsContext& view) {
  GRxColor color = DLxDisplayListUtils::GetPreSelectionColor(&node);
  if (auto* fill = RSe::Cast<DLxSketchRegionFillNode>(&node)) {
    TGxColorMaterialPrimAttr highlight(color, 2);
    // Puts the colour into effect until the function returns, so it has to outlive the drawing of
    // the faces.
    TGxPrimAttrCtx::Scope scope(*view.GetPrimAttrCtx(), view.GetDrawTarget());
    scope.Apply(highlight);
    // Without the depth test the fill shows over what was drawn before, and without lighting it
    // keeps the plain highlight colour. The caller's pushed state undoes both.
    view.GetDrawTarget()->EnableDepthTest(false);
    view.GetDrawTarget()->EnableLighting(false);
    return fill->GetBodyDL()->DrawFaces(&view, view.GetPrimAttrCtx());
  }
  auto* listed = RSe::Cast<TGxDisplayListNode>(&node);
  if (!listed || !listed->GetDisplayList().HasTarget()) return;
  DLxDisplayListUtils::DrawHilited(&view, listed->GetDisplayList(), true, &color, false);
  if (auto* draft = RSe::Cast<DLxDraftViewNode>(&node)) {
    // Drawing its border leaves that visible, and tells all views so unless it was.
    const RSeRef<TGxDisplayListItem> border = draft->GetDisplayList()->FindItem(sheet::ViewFrame::c_borderId);
    DLxDisplayListUtils::SetItemVisibility(border, true, 1, true);
    draft->DrawViewBorder(&view, true, true);
    // Hidden again, as the view frame was filled, or the border would stay in the ordinary
    // picture.
    DLxDisplayListUtils::SetItemVisibility(border, false, 1, true);
  }
}

void SheetHighlight::OnRenderScene(TGxGraphicsContext* view) {
  if (view->TestFlagAny(TGxGraphicsContext::Printing)) return;
  for (const TGxScenePath& path : m_nodes) {
    // A path is kept while nodes may be deleted, so one that has lost any node along it is
    // skipped. An empty path passes the first test and needs the second.
    if (!std::ranges::all_of(path, &RSeRefBase::HasTarget) || path.Empty()) continue;
    const GRxPushedState state(view->GetDrawTarget());
    // Nodes are drawn here outside the walk, so their place on the sheet has to be set from the
    // whole path.
    view->GetDrawTarget()->SetModelingMatrix(TGxDataUtil::LeafNetXform(path));
    DrawHighlighted(*path.Top().GetTarget(), *view);
  }
}

// --- The view --------------------------------------------------------------------------------------------------------

SheetView::SheetView(Canvas& canvas, std::int32_t panel, const Drawing& drawing)
    : CanvasView(canvas, panel, drawing.SceneRoot()),
      m_aspect(double(canvas.Panel(panel).Width()) / canvas.Panel(panel).Height()),
      m_catchingUp(drawing.SceneRoot()),
      m_highlight(drawing.SceneRoot()),
      m_sheetStyle(*Context().GetVisualStyle()) {
  Context().SetRenderStyle(TGxRenderStyle::SheetPaper, true);
  // As in print. Edges in a colour taken from their body are as see-through as it is, and raster views drop those.
  m_sheetStyle.UseContrastingColorForEdge(false);
  Context().SetVisualStyle(&m_sheetStyle);
  Walk().AddObserver(&m_catchingUp);
  Walk().AddObserver(&m_highlight);
  const OlGeVector3d margin(0.3, 0.3, 0);
  Show({drawing.Paper().Box().min - margin, drawing.Paper().Box().max + margin});
}

SheetView::~SheetView() {
  // Members are destroyed before the base that provides the walk, so it must let go of the
  // observers here.
  Walk().RemoveObserver(&m_highlight);
  Walk().RemoveObserver(&m_catchingUp);
}

void SheetView::CatchingUp::OnPreRenderScene(TGxGraphicsContext*) { SheetSource::CatchUpAll(); }

SheetView& SheetView::Show(const BBox& part) {
  LookAtSheet(Context(), part, m_aspect);
  return *this;
}

std::vector<TGxSelectionContextBase::Hit> SheetView::Pick(const OlGePoint3d& at) {
  constexpr double c_aperture = 3;  // pixels
  SheetSource::CatchUpAll();
  TGxSelectionContextBase pick(&Context());
  ::Pick(*this, PlaceOf(Context().GetCamera(), at), c_aperture, pick);

  const auto rank = [&](const TGxSelectionContextBase::Hit& hit) {
    TGxSceneNode* node = hit.path.Top().GetTarget();
    const bool isArea = RSe::Cast<DLxSketchRegionFillNode>(node) || dynamic_cast<const PickedArea*>(&*hit.selection);
    const int layer = RSe::Cast<DUxEmblemNode>(node) ? 0 : isArea ? 2 : 1;
    return std::pair(layer, std::hypot(hit.selection->GetPoint().x - at.x, hit.selection->GetPoint().y - at.y));
  };
  const auto best = std::ranges::min_element(pick.Hits(), {}, rank);
  // One hit or none: without hits best is the end, nothing is added to it, and the range is empty.
  return {best, best + (best != pick.Hits().end())};
}
