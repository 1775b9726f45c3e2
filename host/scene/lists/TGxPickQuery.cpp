/*
 * Works out where a pick's eye is and how its aperture widens with distance, from the replayed
 * camera during a replay and otherwise from the picked view.
 */
#include "host/scene/lists/TGxPickQuery.h"

#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

std::optional<OlGePoint3d> TGxPickQuery::Eye() const {
  const TGxSelectionController& controller = *TGxSelectionController::Get();
  if (controller.IsReplaying())
    return controller.IsReplayPerspective() ? std::optional(controller.GetReplayCameraPoint()) : std::nullopt;
  const TGxGraphicsContext* view = PickedView();
  const bool isPerspective = view && view->GetCamera().GetProjectionType() == GRxCamera::Perspective;
  return isPerspective ? std::optional(view->GetCamera().GetPosition()) : std::nullopt;
}

bool TGxPickQuery::IsBehindEye(const OlGePoint3d& point) const {
  const std::optional<OlGePoint3d> eye = Eye();
  // A point level with the eye counts as behind it; without an eye nothing does.
  return eye && (point - *eye).dotProduct(m_PickDirection) <= 0;
}

// How far from the eye a ray meets it: the farther, the more the ray slants.
static double ReachOfTargetsPlane(const GRxCamera& camera, const OlGeVector3d& ray) {
  const double ahead = ray.dotProduct(camera.GetViewDirection());
  // With the target's plane 10 ahead and a ray slanting by 60 degrees, the reach is 10 / 0.5 = 20.
  return ahead > 0 ? camera.GetDistance() / ahead : camera.GetDistance();
}

double TGxPickQuery::ApertureGrowth() const {
  const std::optional<OlGePoint3d> eye = Eye();
  if (!eye || !PickedView()) return 0;
  // An aperture of 0.5 measured at 10 from the eye grows by 0.05 a unit, so ApertureAt answers 2
  // at 40.
  const double measuredAt = *eye == m_PickPoint ? ReachOfTargetsPlane(PickedView()->GetCamera(), m_PickDirection)
                                                : eye->distanceTo(m_PickPoint);
  return measuredAt > 0 ? m_Aperture / measuredAt : 0;
}

double TGxPickQuery::ApertureAt(const OlGePoint3d& point) const {
  const double growth = ApertureGrowth();
  return growth > 0 ? growth * point.distanceTo(*Eye()) : m_Aperture;
}
