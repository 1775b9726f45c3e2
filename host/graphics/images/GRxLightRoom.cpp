/*
 * Both rooms turn a direction into an angle, measure it in spacings of lights, and leave it to
 * IsLit whether the fraction falls in the lit part.
 */
#include "host/graphics/images/GRxLightRoom.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Subtracting the floor also serves negative angles: -0.25 becomes 0.75, which is dark at a duty
// cycle of 0.5.
bool IsLit(double share, double dutyCycle) { return share - std::floor(share) < dutyCycle; }

}  // namespace

GRxCylinderLightRoom::GRxCylinderLightRoom(double angle, double dutyCycle, const OlGeVector3d& axis1,
                                           const OlGeVector3d& axis2, std::int32_t, bool)
    : m_angle(angle > 0 ? angle : 2 * std::numbers::pi), m_dutyCycle(dutyCycle) {
  const OlGeVector3d axis = OlGeVector3d(axis1).normalize();
  // Takes away the part of axis2 that runs along the axis, so the two must not be parallel.
  m_start = (axis2 - axis * axis.dotProduct(axis2)).normalize();
  m_side = axis.crossProduct(m_start);
}

bool GRxCylinderLightRoom::Meets(const OlGeVector3d& direction) const {
  return IsLit(std::atan2(direction.dotProduct(m_side), direction.dotProduct(m_start)) / m_angle, m_dutyCycle);
}

GRxRingLightRoom::GRxRingLightRoom(double, double ring2, std::int32_t lights, const OlGeVector3d& axis1,
                                   const OlGeVector3d&, std::int32_t, bool)
    : m_dutyCycle(ring2), m_lights(std::max(lights, 1)), m_axis(OlGeVector3d(axis1).normalize()) {}

bool GRxRingLightRoom::Meets(const OlGeVector3d& direction) const {
  // Rounding can push the product just past 1, where acos gives no number.
  const double angle = std::acos(std::clamp(direction.dotProduct(m_axis), -1.0, 1.0));
  // With 6 lights, 75 degrees from the axis is 2.5 spacings, lit if the duty cycle is above 0.5.
  return IsLit(angle * m_lights / std::numbers::pi, m_dutyCycle);
}
