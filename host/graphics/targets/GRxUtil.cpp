/*
 * Mixes and chooses colours, and sets cutting planes against boxes and the view of a draw target.
 * The functions keep no state and stand apart from each other. Of the two box tests one goes
 * through TGxCut with its tolerance, the other compares a single corner exactly. What depends on
 * the view reads camera and matrix from the target at the call, and without a target answers false
 * or changes nothing.
 */
#include "host/graphics/targets/GRxUtil.h"

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePlane.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/TGxCut.h"
#include "host/graphics/values/GRxCamera.h"

#include <algorithm>
#include <cmath>

GRxColor GRxUtil::MakeRelatedColor(const GRxColor& color, const GRxColor& screen, double, double fade, double most) {
  // With `fade` 0.25 and `most` 0.9 the weight is 0.75, so a component of 1 over a screen of 0
  // becomes 0.75.
  const double weight = std::min(most, 1 - fade);
  const auto mix = [weight](float a, float b) { return static_cast<float>(a * weight + b * (1 - weight)); };
  return {mix(color.red, screen.red), mix(color.green, screen.green), mix(color.blue, screen.blue), color.alpha};
}

GRxColor GRxUtil::MakePreferenceRelatedColor(const GRxColor& color, const GRxColor& screenAverage, bool contrasting,
                                             std::int32_t) {
  if (!contrasting) return color;
  // Green weighs most: a pure green screen gives 0.587 and so black, a pure red one 0.299 and so
  // white.
  const float brightness = 0.299f * screenAverage.red + 0.587f * screenAverage.green + 0.114f * screenAverage.blue;
  const float level = brightness > 0.5f ? 0.0f : 1.0f;
  return {level, level, level, color.alpha};
}

void GRxUtil::HLStoRGB(float hue, float lightness, float saturation, float& red, float& green, float& blue) {
  const float strongest =
      lightness <= 0.5f ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  const float weakest = 2 * lightness - strongest;
  const auto component = [&](float turn) {
    const float sixth = 6 * (turn - std::floor(turn));  // up in the first, on in the next two, down in the fourth
    return weakest + (strongest - weakest) * std::clamp(sixth < 3 ? sixth : 4 - sixth, 0.0f, 1.0f);
  };
  // Hue 0, lightness 0.5 and saturation 1 span 0 to 1: red at turn 1/3 is in sixth 2 and gets 1,
  // green at 0 and blue, wrapped to 2/3, get 0.
  red = component(hue + 1.0f / 3);
  green = component(hue);
  blue = component(hue - 1.0f / 3);
}

std::int32_t GRxUtil::TestExtentVsPlane(const BBox& box, const OlGePlane& plane) {
  // An empty box must be caught before Sort, which would call it Cut.
  return box.IsEmpty() ? 1 : TGxCut{TGxCut::OnePlane, {plane}}.Sort(box);
}

std::int32_t GRxUtil::TestExtentVsPlane2(const BBox& box, const OlGePlane& plane) {
  if (box.IsEmpty()) return 0;
  const OlGeVector3d& up = plane.normal();
  // The corner farthest along the normal decides alone: if it is not above the plane, no other is.
  const OlGePoint3d highest{up.x > 0 ? box.max.x : box.min.x, up.y > 0 ? box.max.y : box.min.y,
                            up.z > 0 ? box.max.z : box.min.z};
  return plane.signedDistanceTo(highest) > 0 ? c_somePositive : 0;
}

bool GRxUtil::_CappingPlaneIsVisible(const OlGePlane& plane, GRxDrawTarget* target) {
  if (!target) return false;
  const GRxWorldCamera& camera = target->GetCamera();
  const OlGePlane moved = OlGePlane(plane).transformBy(target->GetModelingMatrix());
  // The cut faces the negative side, so an eye there sees it; in a parallel view the direction
  // decides in place of the position.
  return camera.GetProjectionType() == GRxCamera::Perspective
             ? moved.signedDistanceTo(camera.GetPosition()) < 0
             : moved.normal().dotProduct(camera.GetViewDirection()) > 0;
}

void GRxUtil::OffsetPlane(OlGePlane& plane, double pixels, GRxDrawTarget* target) {
  if (!target) return;
  const double distance = target->GetCamera().GetPosition().distanceTo(plane.origin());
  const double pixelsPerUnit = target->WorldToDevice(1.0, distance);
  // At 10 pixels to the unit, 5 pixels move the plane by 0.5.
  if (pixelsPerUnit > 0) plane.set(plane.origin() + plane.normal() * (pixels / pixelsPerUnit), plane.normal());
}
