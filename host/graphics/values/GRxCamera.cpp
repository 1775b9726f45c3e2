/*
 * Turns an eye, a target, an up vector and a window into matrices and picking rays, and can place
 * the eye so that a box fills the picture. Setters store their values as given; direction, axes
 * and matrices are derived anew at each request, so there is nothing to refresh after a change.
 * Degenerate input is caught there, by a substitute direction, up vector or extent. Rays and Fit
 * build on the same viewing matrix that drawing uses.
 */
#include "host/graphics/values/GRxCamera.h"

#include "host/geometry/BBox.h"
#include "host/platform/CRect.h"

#include <algorithm>
#include <cmath>

namespace {

OlGeVector3d AnyPerpendicular(const OlGeVector3d& direction) {
  // Expects unit length. The axis is never near parallel to it, so the rest keeps a length well
  // above 0, but the caller must still normalize it.
  const OlGeVector3d axis = std::abs(direction.z) < 0.9 ? OlGeVector3d::kZAxis : OlGeVector3d::kYAxis;
  return axis - direction * axis.dotProduct(direction);
}

// A window or depth without extent would leave nothing to divide by.
double Extent(double from, double to) {
  const double extent = to - from;
  // A negative extent keeps its sign, so a window given from right to left mirrors the picture.
  return extent != 0 && std::isfinite(extent) ? extent : 1;
}

}  // namespace

void GRxCamera::SetPositionTargetUpVector(const OlGePoint3d& position, const OlGePoint3d& target,
                                          const OlGeVector3d& up) {
  m_position = position;
  m_target = target;
  m_up = up;
}

OlGeVector3d GRxCamera::GetViewDirection() const {
  const OlGeVector3d towards = m_target - m_position;
  const double distance = towards.length();
  // An eye that stands on its target looks down the z axis, so the viewing matrix still has a
  // direction to work with.
  return distance > 0 ? towards / distance : OlGeVector3d(0, 0, -1);
}

void GRxCamera::SetFieldOfView(double left, double right, double bottom, double top) {
  m_left = left, m_right = right, m_bottom = bottom, m_top = top;
}

void GRxCamera::GetFieldOfView(double& left, double& right, double& bottom, double& top) const {
  left = m_left, right = m_right, bottom = m_bottom, top = m_top;
}

void GRxCamera::SetDepthLimits(double nearZ, double farZ) { m_near = nearZ, m_far = farZ; }
void GRxCamera::GetDepthLimits(double& nearZ, double& farZ) const { nearZ = m_near, farZ = m_far; }

OlGeMatrix3d GRxCamera::GetViewingMatrix() const {
  const OlGeVector3d back = -GetViewDirection();
  OlGeVector3d up = m_up - back * m_up.dotProduct(back);
  // An up vector along the view leaves nothing but rounding. The comparison includes equality so
  // that an up vector of zero is replaced too, before the division below.
  if (up.length() <= 1e-9 * m_up.length()) up = AnyPerpendicular(back);
  up = up / up.length();
  const OlGeVector3d right = up.crossProduct(back);

  OlGeMatrix3d worldToEye;
  const OlGeVector3d axes[3] = {right, up, back};
  for (int row = 0; row < 3; ++row) {
    const OlGeVector3d& axis = axes[row];
    worldToEye(row, 0) = axis.x;
    worldToEye(row, 1) = axis.y;
    worldToEye(row, 2) = axis.z;
    // Moves the eye to the origin: from (0, 0, 5) looking down z, the last row is (0, 0, 1, -5),
    // and the world's origin gets z -5.
    worldToEye(row, 3) = -axis.dotProduct(m_position.asVector());
  }
  return worldToEye;
}

OlGeMatrix3d GRxCamera::GetProjectionMatrix() const {
  OlGeMatrix3d m;
  const double width = Extent(m_left, m_right), height = Extent(m_bottom, m_top);
  if (m_projection == Perspective) {
    const double distance = Extent(0, GetDistance());
    // With a far limit of -5000 the substitute is -0.5.
    const double nearZ = m_near < 0 ? m_near : m_far / 10000;  // what lies at the eye or behind it cannot be shown
    const double depth = Extent(m_far, nearZ);
    m(0, 0) = 2 * distance / width;
    m(0, 2) = (m_right + m_left) / width;
    m(1, 1) = 2 * distance / height;
    m(1, 2) = (m_top + m_bottom) / height;
    m(2, 2) = (nearZ + m_far) / depth;
    // With near -1 and far -3 the row is (-2, -3): z -1 gives -1 over 1, and z -3 gives 3 over 3,
    // so the limits land on -1 and 1 once divided by -z.
    m(2, 3) = -2 * nearZ * m_far / depth;
    m(3, 2) = -1;
    m(3, 3) = 0;
  } else {
    const double depth = Extent(m_far, m_near);
    m(0, 0) = 2 / width;
    m(0, 3) = -(m_right + m_left) / width;
    m(1, 1) = 2 / height;
    m(1, 3) = -(m_top + m_bottom) / height;
    m(2, 2) = -2 / depth;
    m(2, 3) = (m_near + m_far) / depth;
  }
  return m;
}

GRxCamera::Ray GRxCamera::GetRayThrough(double x, double y, const CRect& viewport) const {
  // In a window from -2 to 2 on a viewport 400 wide, pixel 300 from its left edge gives 1. The
  // viewport needs a width and a height other than 0.
  const double across = m_left + (m_right - m_left) * (x - viewport.left) / viewport.Width();
  const double up = m_top - (m_top - m_bottom) * (y - viewport.top) / viewport.Height();
  const OlGeMatrix3d toWorld = GetViewingMatrix().inverse();
  if (m_projection == Perspective)
    return {m_position, (toWorld * OlGeVector3d(across, up, -GetDistance())).normalize()};
  constexpr double c_before = 1e5;  // windows
  // A parallel view also shows what stands behind the eye, so the ray starts far back: near 1 and
  // a window of 3 by 4 give 500001.
  const double start = std::max(m_near, 0.0) + c_before * std::hypot(m_right - m_left, m_top - m_bottom);
  const OlGeVector3d direction = GetViewDirection();
  return {toWorld * OlGePoint3d(across, up, 0) + direction * -start, direction};
}

OlGePoint3d GRxEyepointCamera::ToWorld(const OlGePoint3d& eyePoint) const {
  return GetViewingMatrix().inverse() * eyePoint;
}

void GRxEyepointCamera::Dolly(const OlGeVector3d& offset) {
  // The same offset for both keeps direction and distance, and so the scale of a perspective
  // window.
  m_position = m_position + offset;
  m_target = m_target + offset;
}

GRxWorldCamera::GRxWorldCamera(double width, double height) {
  SetFieldOfView(-width / 2, width / 2, -height / 2, height / 2);
}

void GRxWorldCamera::Fit(const BBox& box, double aspect) {
  if (box.IsEmpty()) return;
  const double radius = box.Diagonal() > 0 ? box.Diagonal() / 2 : 1;
  const double distance = 4 * radius;
  // Must be read before the target moves, or the old direction would be lost.
  const OlGeVector3d direction = GetViewDirection();
  m_target = box.Center();
  m_position = m_target - direction * distance;
  // The box lies within the radius of its centre. For radius 10 the distance is 40 and the limits
  // are -29.9 and -50.1, negative as perspective needs.
  SetDepthLimits(-distance + 1.01 * radius, -distance - 1.01 * radius);

  double halfWidth = 0, halfHeight = 0;
  const OlGeMatrix3d worldToEye = GetViewingMatrix();
  for (int corner = 0; corner < 8; ++corner) {
    const OlGePoint3d eye =
        worldToEye * OlGePoint3d(corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                                 corner & 4 ? box.max.z : box.min.z);
    // Carries the corner to the target's distance, where the window is measured: x 6 at z -30
    // counts as 8 when the distance is 40. No corner comes nearer than three radii, so z is never
    // 0.
    const double scale = m_projection == Perspective ? distance / -eye.z : 1;
    halfWidth = std::max(halfWidth, std::abs(eye.x) * scale);
    halfHeight = std::max(halfHeight, std::abs(eye.y) * scale);
  }
  constexpr double c_margin = 1.05;
  // Half sizes 10 by 4 at aspect 2 need a half height of 5, with the margin 5.25, and then a half
  // width of 10.5. The share of the radius keeps a window open for a point or a line seen end on.
  halfHeight = std::max({halfHeight, halfWidth / aspect, radius / 1000}) * c_margin;
  halfWidth = halfHeight * aspect;
  SetFieldOfView(-halfWidth, halfWidth, -halfHeight, halfHeight);
}
