/*
 * Turns a place under the cursor into the face, edge or annotation that lies there, and draws
 * selected ones again over the picture. PickAt makes several picks of different width; each aims a
 * context, has the view walk its scene and ranks the hits by depth, so that lines get ahead of the
 * faces they border. Hits given to Selection::Add are kept with an identity and the body that
 * showed them, and OnRenderScene finds them again by these. Places count upwards from the lower
 * left corner, device pixels downwards from the top, so AimAt turns y round.
 */
#include "app/view/Picking.h"

#include "annotations/spatial/KWx3DAnnotationNode.h"
#include "app/hooks/BodyPicks.h"
#include "app/view/Canvas.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <limits>

OlGePoint3d WindowPoint(const GRxWorldCamera& camera, const Place& place) {
  double left, right, bottom, top;
  camera.GetFieldOfView(left, right, bottom, top);
  const double distance = camera.GetDistance();
  return camera.ToWorld({left + (right - left) * place.x, bottom + (top - bottom) * place.y, -distance});
}

// The projection yields -1 to 1 across the view, which becomes 0 to 1: a seen.x of 0 is the
// middle, 0.5. Points outside the view give values outside that range; they are not clamped.
Place PlaceOf(const GRxWorldCamera& camera, const OlGePoint3d& point) {
  const OlGePoint3d seen = camera.GetProjectionMatrix() * (camera.GetViewingMatrix() * point);
  return {(seen.x + 1) / 2, (seen.y + 1) / 2};
}

// Sets the aim twice, as a ray with an aperture in model units and as a position with an aperture
// in pixels; both must describe the same spot.
void AimAt(TGxSelectionContextBase& pick, const Place& place, double aperture) {
  const TGxGraphicsContext& view = *pick.GraphicsContext();
  const GRxCamera::Ray ray = view.GetCamera().GetRayThrough(place.x, 1 - place.y, CRect(0, 0, 1, 1));
  pick.PickPoint(ray.origin);
  pick.PickDirection(ray.direction);
  const CRect pixels = view.GetDrawTarget()->GetViewport();
  double left, right, bottom, top;
  view.GetCamera().GetFieldOfView(left, right, bottom, top);
  // With a field 10 wide on 500 pixels, an aperture of 4 pixels becomes 0.08. The lower bound of 1
  // avoids a division by zero while the window has no width.
  pick.Aperture(aperture * (right - left) / std::max(pixels.Width(), 1));
  pick.SetPickPosition(pixels.left + place.x * pixels.Width(), pixels.bottom - place.y * pixels.Height());
  pick.PixelAperture(aperture);
}

// Null for a hit whose item is no body entity, so callers must be ready for that.
MIxDualCurrency IdentityOf(const TGxSelection& hit) {
  const auto* entity = RSe::Cast<TGxBodyDLEntity>(hit.GetItem().GetTarget());
  return entity ? entity->GetEntity() : MIxDualCurrency();
}

void Pick(CanvasView& view, const Place& place, double aperture, TGxSelectionContextBase& pick) {
  AimAt(pick, place, aperture);
  view.Walk().Select(&pick);
}

// --- What lies foremost ----------------------------------------------------------------------------------------------

using Hit = TGxSelectionContextBase::Hit;

static bool IsInWindow(const TGxSelection& hit) {
  // The attribute may sit on any list around the item, so the search climbs through the parents.
  for (const TGxDisplayListItem* item = hit.GetItem().GetTarget(); item; item = item->GetParent().GetTarget())
    if (item->FindAttribute(TGxPrimitiveAttrType::ScreenSpace)) return true;
  return false;
}

// As how far away a hit counts. Annotations are drawn before the faces and edges that they lie on.
static double RankOf(const Hit& hit, const TGxSelectionContextBase& pick) {
  // Ahead of everything else, whatever its depth.
  if (IsInWindow(*hit.selection)) return -std::numeric_limits<double>::infinity();
  const bool isAnnotation = RSe::Cast<KWx3DAnnotationNode>(hit.path.Top().GetTarget());
  // An annotation at depth 10 with an aperture of 0.1 there counts as 9.7: it beats a face at 9.8,
  // but not one at 9.6.
  return DepthOf(*hit.selection, pick) - (isAnnotation ? 3 * pick.ApertureAt(hit.selection->GetPoint()) : 0);
}

namespace {

struct Foremost {
  std::vector<Hit> hit;  // one or none
  bool isThin = false;   // an edge or an annotation: they come before what is a little nearer

  Foremost(CanvasView& view, const Place& place, double aperture) {
    TGxSelectionContextBase pick(&view.Context());
    pick.OnlyForemost(true);
    Pick(view, place, aperture, pick);
    // Without hits this is the end iterator, and the object stays as it was initialised: no hit
    // and not thin.
    const auto first = std::ranges::min_element(pick.Hits(), {}, [&](const Hit& each) { return RankOf(each, pick); });
    if (first == pick.Hits().end()) return;
    hit = {*first};
    // A hit that ranks nearer than it really lies along the ray has been given a head start, and
    // that marks it as thin. One that ranks at its true distance is not.
    isThin = RankOf(*first, pick) < (first->selection->GetPoint() - pick.PickPoint()).dotProduct(pick.PickDirection());
  }
};

}  // namespace

// The node must be asked in its own occurrence, so the path is set first. A leaf with a shape of
// its own answers for itself; otherwise the body behind it does. What is neither counts as opaque.
static bool IsSeenThrough(const Hit& face, CanvasView& view) {
  const RSeRef<TGxSceneNode> node = face.path.Top();
  TGxRenderContext occurrence(&view.Context());
  occurrence.Path(face.path);
  auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(node.GetTarget());
  if (leaf && leaf->ShownShape()) return leaf->IsSeenThrough(occurrence);
  auto* body = RSe::Cast<PMxBodyNode>(leaf ? leaf->ShownFullGfxNode() : node.GetTarget());
  return body && body->IsSeenThrough(occurrence);
}

// Some lines are within reach only because the wall before them is thin. Those are not met in their own place.
static bool IsHidden(const Hit& line, CanvasView& view, double aperture) {
  const TGxGraphicsContext& context = view.Context();
  // Where faces are not drawn, or hidden lines are shown on purpose, no wall can cover a line.
  if (!context.IsRenderStyleOn(TGxRenderStyle::Faces) || context.IsRenderStyleOn(TGxRenderStyle::HiddenLines))
    return false;
  // Picks again at the line's own place instead of the cursor's. If something thin is foremost
  // there, the line shows; if an opaque face is, the line lies behind it. Finding nothing counts
  // as hidden, too.
  const Foremost there(view, PlaceOf(context.GetCamera(), line.selection->GetPoint()), aperture);
  return !there.isThin && !(there.hit.size() == 1 && IsSeenThrough(there.hit[0], view));
}

std::vector<Hit> PickAt(CanvasView& view, const Place& place) {
  constexpr double c_on = 0.75, c_reach = 4;  // pixels
  // The widest pick comes first: if nothing thin wins within 4 pixels, its face, or nothing, is
  // the answer and no further pick is made.
  if (const Foremost nearby(view, place, c_reach); !nearby.isThin) return nearby.hit;

  // Of several lines within reach the one counts that the cursor is on, or else nearest to.
  const Foremost exact(view, place, c_on);
  // A line directly under the cursor is taken without the test for hidden ones.
  if (exact.isThin) return exact.hit;
  for (const double reach : {2 * c_on, 4 * c_on, c_reach})
    if (const Foremost line(view, place, reach); line.isThin && !IsHidden(line.hit[0], view, c_on)) return line.hit;
  // Lines were near, but none that shows: the face under the cursor counts, or nothing.
  return exact.hit;
}

// --- Selections ------------------------------------------------------------------------------------------------------

// The body that is seen at the occurrence; null where there is none.
static PMxBodyNode* BodyAt(TGxSceneContext& occurrence) {
  auto* own = RSe::Cast<PMxBodyNode>(occurrence.Path().Top().GetTarget());
  PMxBodyNode* other = own ? own->ShownInstead(occurrence) : nullptr;
  return other ? other : own;
}

// The oldest documents know faces and edges by their places in the body, which an edit may change.
static MIxDualCurrency LastingIdentityOf(const TGxSelection& hit, PMxBodyNode& body) {
  MIxDualCurrency entity = IdentityOf(hit);
  // Null is ruled out before the id is looked at. Identities that are not mere places are returned
  // as they are.
  if (!entity.IsNULL() && MIxDualCurrency::IsPlace(entity.GetId()))
    MIxEntityFinder(body.GetModelerBody()).Activate(entity);
  return entity;
}

void Selection::Add(const std::vector<TGxSelectionContextBase::Hit>& hits) {
  TGxSceneContext occurrence;
  for (const TGxSelectionContextBase::Hit& hit : hits) {
    occurrence.MoveTo(hit.path);
    // Hits that lead to no body, such as those on annotations, are left out of the selection.
    if (PMxBodyNode* body = BodyAt(occurrence))
      m_selected.push_back({hit, LastingIdentityOf(*hit.selection, *body), body});
  }
}

void Selection::OnRenderScene(TGxGraphicsContext* view) {
  const FWxColorScheme& scheme = CurrentScheme();
  const GRxPushedState state(view->GetDrawTarget());
  // The attributes are declared before the scope that applies them, so they are destroyed after
  // it.
  TGxColorMaterialPrimAttr color(GRxMaterial(scheme.GetPrimarySelectionColor()), 100);
  TGxLineStylePrimAttr thick(GRxLineStyle(GRxLineStyle::Solid, 4), 100);
  TGxDepthPriorityPrimAttr onTop(4, 100);  // of analyses, too
  TGxPrimAttrCtx::Scope scope(*view->GetPrimAttrCtx(), view->GetDrawTarget());
  scope.Apply(color);
  scope.Apply(thick);
  scope.Apply(onTop);
  TGxSceneContext occurrence(view);
  for (const auto& [hit, entity, shown] : m_selected) {
    // Ends with each round, also when the round is cut short, so one occurrence's state does not
    // leak into the next.
    const GRxPushedState atOccurrence(view->GetDrawTarget());
    // An occurrence that can no longer be entered is passed over, but stays selected.
    if (!TGxDataUtil::EnterOccurrence(hit.path, occurrence)) continue;
    PMxBodyNode* body = BodyAt(occurrence);
    // If another body is shown here by now, the stored identity could name a different face of it.
    // The entry is kept and is drawn again once its own body is back.
    if (!body || body != shown.GetTarget()) continue;

    TGxFaceCullingPrimAttr hidden(body->HiddenSidesOfHighlight(occurrence), 100);
    TGxPrimAttrCtx::Scope sides(*view->GetPrimAttrCtx(), view->GetDrawTarget());
    sides.Apply(hidden);
    // As long as the picked item exists its identity is read from it; after that the one stored by
    // Add has to do.
    const MIxDualCurrency named = hit.selection->GetItem().HasTarget() ? IdentityOf(*hit.selection) : entity;
    if (named.Type() == static_cast<std::int32_t>(MIxKind::Face)) body->DrawFace(named, view, view->GetPrimAttrCtx());
    else body->DrawEdge(named, view, view->GetPrimAttrCtx());
  }
}
