#include "app/view/Picking.h"

#include "app/hooks/BodyPicks.h"
#include "app/view/Canvas.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/part/PMxBodyNode.h"

OlGePoint3d WindowPoint(const GRxWorldCamera& camera, const Place& place) {
  double left, right, bottom, top;
  camera.GetFieldOfView(left, right, bottom, top);
  const double distance = camera.GetDistance();
  return camera.ToWorld({left + (right - left) * place.x, bottom + (top - bottom) * place.y, -distance});
}

Place PlaceOf(const GRxWorldCamera& camera, const OlGePoint3d& point) {
  const OlGePoint3d seen = camera.GetProjectionMatrix() * (camera.GetViewingMatrix() * point);
  return {(seen.x + 1) / 2, (seen.y + 1) / 2};
}

void AimAt(TGxSelectionContextBase& pick, const Place& place, double aperture) {
  const TGxGraphicsContext& view = *pick.GraphicsContext();
  const GRxCamera::Ray ray = view.GetCamera().GetRayThrough(place.x, 1 - place.y, CRect(0, 0, 1, 1));
  pick.PickPoint(ray.origin);
  pick.PickDirection(ray.direction);
  const CRect pixels = view.GetDrawTarget()->GetViewport();
  double left, right, bottom, top;
  view.GetCamera().GetFieldOfView(left, right, bottom, top);
  pick.Aperture(aperture * (right - left) / std::max(pixels.Width(), 1));
  pick.SetPickPosition(pixels.left + place.x * pixels.Width(), pixels.bottom - place.y * pixels.Height());
  pick.PixelAperture(aperture);
}

MIxDualCurrency IdentityOf(const TGxSelection& hit) {
  const auto* entity = RSe::Cast<TGxBodyDLEntity>(hit.GetItem().GetTarget());
  return entity ? entity->GetEntity() : MIxDualCurrency();
}

void Pick(CanvasView& view, const Place& place, double aperture, TGxSelectionContextBase& pick) {
  AimAt(pick, place, aperture);
  view.Walk().Select(&pick);
}

std::vector<TGxSelectionContextBase::Hit> PickAt(CanvasView& view, const Place& place) {
  TGxSelectionContextBase pick(&view.Context());
  pick.OnlyForemost(true);
  Pick(view, place, 4, pick);
  const auto nearest = std::ranges::min_element(
      pick.Hits(), {}, [&](const TGxSelectionContextBase::Hit& hit) { return DepthOf(*hit.selection, pick); });
  return {nearest, nearest + (nearest != pick.Hits().end())};
}

void Selection::OnRenderScene(TGxGraphicsContext* view) {
  const FWxColorScheme& scheme = CurrentScheme();
  const GRxPushedState state(view->GetDrawTarget());
  TGxColorMaterialPrimAttr color(GRxMaterial(scheme.GetPrimarySelectionColor()), 100);
  TGxLineStylePrimAttr thick(GRxLineStyle(GRxLineStyle::Solid, 4), 100);
  TGxDepthPriorityPrimAttr onTop(4, 100);  // of analyses, too
  TGxPrimAttrCtx::Scope scope(*view->GetPrimAttrCtx(), view->GetDrawTarget());
  scope.Apply(color);
  scope.Apply(thick);
  scope.Apply(onTop);
  for (const TGxSelectionContextBase::Hit& hit : m_hits) {
    auto* body = RSe::Cast<PMxBodyNode>(hit.path.Top().GetTarget());
    if (!body) continue;
    const GRxPushedState atOccurrence(view->GetDrawTarget());
    if (!TGxDataUtil::EnterOccurrence(hit.path, *view)) continue;
    TGxSceneContext occurrence(view);
    occurrence.Path(hit.path);
    if (PMxBodyNode* other = body->ShownInstead(occurrence)) body = other;

    TGxFaceCullingPrimAttr hidden(body->HiddenSidesOfHighlight(occurrence), 100);
    TGxPrimAttrCtx::Scope sides(*view->GetPrimAttrCtx(), view->GetDrawTarget());
    sides.Apply(hidden);
    const MIxDualCurrency picked = IdentityOf(*hit.selection);
    if (picked.Type() == static_cast<std::int32_t>(MIxKind::Face)) body->DrawFace(picked, view, view->GetPrimAttrCtx());
    else body->DrawEdge(picked, view, view->GetPrimAttrCtx());
  }
}
