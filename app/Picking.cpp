/*
 * Finds what lies under a cursor or within an area, and draws what is selected. PickAt aims a
 * pick, sends it through the scene and takes the foremost hit; PickBody makes the same choice
 * within one body's display list. Both rank hits with DepthOf, which measures along the pick's
 * direction in world coordinates. Selection keeps hits and draws them again when the scene is
 * rendered.
 */
#include "app/Picking.h"

#include "app/Sheet.h"
#include "bodydl/TGxBodyDLEntity.h"
#include "host/scene/FWxColorScheme.h"
#include "host/scene/TGxColorMaterialPrimAttr.h"
#include "host/scene/TGxDLSelectionContext.h"
#include "host/scene/TGxDataUtil.h"
#include "host/scene/TGxGraphicsContext.h"
#include "host/scene/TGxPrimAttrs.h"
#include "modelnodes/PMxBodyNode.h"

OlGePoint3d WindowPoint(const GRxWorldCamera& camera, const Place& place) {
  double left, right, bottom, top;
  camera.GetFieldOfView(left, right, bottom, top);
  const double distance = camera.GetDistance();
  // The camera looks along its negative z. With a field from -2 to 2 across and -1 to 1 up at
  // distance 10, the place (0.5, 0.5) gives (0, 0, -10) and (0, 0) gives (-2, -1, -10).
  return camera.ToWorld({left + (right - left) * place.x, bottom + (top - bottom) * place.y, -distance});
}

void AimAt(TGxSelectionContextBase& pick, const Place& place, double aperture) {
  const TGxGraphicsContext& view = *pick.GraphicsContext();
  const OlGeVector3d direction = view.GetCamera().GetViewDirection();
  // Moves the point back from the target's plane to the camera's, so depths count from there.
  pick.PickPoint(WindowPoint(view.GetCamera(), place) - direction * view.GetCamera().GetDistance());
  pick.PickDirection(direction);
  pick.Aperture(aperture * view.GetModelTolerance());
}

MIxDualCurrency IdentityOf(const TGxSelection& hit) {
  const auto* entity = dynamic_cast<const TGxBodyDLEntity*>(hit.GetItem().GetTarget());
  return entity ? entity->GetEntity() : MIxDualCurrency();
}

// How far away a hit is, less for an edge: under the cursor it comes before the faces that it bounds.
static double DepthOf(const TGxSelection& hit, const TGxSelectionContextBase& pick) {
  const auto* entity = dynamic_cast<const TGxBodyDLEntity*>(hit.GetItem().GetTarget());
  const double depth = (hit.GetPoint() - pick.PickPoint()).dotProduct(pick.PickDirection());
  // With an aperture of 0.1 an edge at depth 5 counts as 4.8 and wins over a face at 4.9, while an
  // edge at 5.2 counts as 5 and loses to it.
  return entity && entity->IsEdge() ? depth - 2 * pick.Aperture() : depth;
}

void PickBody(TGxBodyDisplayList& list, TGxSelectionContextBase& pick) {
  TGxDisplayListSelector selector;
  list.Select(&pick, &selector);
  SmartPtr<TGxSelection> nearest;
  for (const TGxSelection& hit : selector.Hits()) {
    // Hits come in the body's coordinates and the pick is in the world's, so they are transformed
    // before their depths are compared.
    const SmartPtr<TGxSelection> found = new TGxSelection(hit.GetItem(), pick.NetXform() * hit.GetPoint());
    if (pick.IsAreaPick()) pick.TakeHit(found);
    else if (!nearest || DepthOf(*found, pick) < DepthOf(*nearest, pick)) nearest = found;
  }
  pick.TakeHit(nearest);
}

std::vector<TGxSelectionContextBase::Hit> PickAt(View& view, const Place& place) {
  TGxSelectionContextBase pick(&view.Context());
  AimAt(pick, place, 4);
  view.Walk().Select(&pick);
  const auto nearest = std::ranges::min_element(
      pick.Hits(), {}, [&](const TGxSelectionContextBase::Hit& hit) { return DepthOf(*hit.selection, pick); });
  // Adds 1 if there is a hit and 0 if not, so the range holds one hit or none.
  return {nearest, nearest + (nearest != pick.Hits().end())};
}

void Selection::OnRenderScene(TGxGraphicsContext* view) {
  const FWxColorScheme& scheme = *FWxColorSchemePreferences::GetColorSchemePreferences()->GetCurrentScheme();
  const GRxPushedState state(view->GetDrawTarget());
  TGxColorMaterialPrimAttr color(GRxMaterial(scheme.GetPrimarySelectionColor()), 100);
  TGxLineStylePrimAttr thick(GRxLineStyle(GRxLineStyle::Solid, 4), 100);
  TGxDepthPriorityPrimAttr onTop(1, 100);
  TGxPrimAttrCtx::Scope scope(*view->GetPrimAttrCtx(), view->GetDrawTarget());
  scope.Apply(color);
  scope.Apply(thick);
  scope.Apply(onTop);
  for (const TGxSelectionContextBase::Hit& hit : m_hits) {
    auto* body = RSe::Cast<PMxBodyNode>(hit.path.Top().GetTarget());
    if (!body) continue;
    view->GetDrawTarget()->SetModelingMatrix(TGxDataUtil::LeafNetXform(hit.path));
    const MIxDualCurrency picked = IdentityOf(*hit.selection);
    if (picked.Type() == static_cast<std::int32_t>(MIxKind::Face)) body->DrawFace(picked, view, view->GetPrimAttrCtx());
    else body->DrawEdge(picked, view, view->GetPrimAttrCtx());
  }
}
