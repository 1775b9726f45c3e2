#include "host/geometry/OlGeMatrix3d.h"
#include "host/modeler/bodies/mix.h"

#include <cmath>
#include <numbers>

namespace {

// Rolls a cylinder or cone out on the plane that touches it at the middle of the picture, which keeps all lengths.
class UnrolledSurface : public MIxFlatMap {
 public:
  UnrolledSurface(const MIxSURFACE& surface, const OlGeMatrix3d& placement) : m_toPicture(placement.inverse()) {
    m_middle = mix::param_surface(surface, placement * OlGePoint3d(0.5, 0.5, 0));
    m_touch = mix::face_position(surface.Face(), m_middle);
    OlGeVector3d along, around, aroundEnd;
    mix::eval_surface(surface, {0, m_middle.y}, along, around);
    mix::eval_surface(surface, {1, m_middle.y}, along, aroundEnd);
    m_radius = around.length();
    m_growth = aroundEnd.length() - m_radius;
    m_slant = along.length();
    m_along = along / m_slant;
    m_around = around / m_radius;
  }

  void Map(double u, double v, double& outU, double& outV) override {
    constexpr double c_farSide = 0.75 * std::numbers::pi;
    const double turn = std::remainder(v - m_middle.y, 2 * std::numbers::pi);
    if (std::abs(turn) > c_farSide) {  // triangles there would join one end of the picture to the other
      outU = outV = 1e6;
      return;
    }
    // All of a cone's lines meet in its tip, and keep their angles there.
    const double radius = m_radius + m_growth * u;
    const double growth = m_growth / m_slant, angle = turn * growth;
    const bool isCylinder = std::abs(growth) < 1e-9;
    const double bend = isCylinder ? 0 : -2 * radius / growth * std::pow(std::sin(angle / 2), 2);
    const double across = isCylinder ? radius * turn : radius / growth * std::sin(angle);
    const OlGePoint3d place =
        m_toPicture * (m_touch + m_along * ((u - m_middle.x) * m_slant + bend) + m_around * across);
    outU = place.x;
    outV = place.y;
  }

 private:
  OlGeMatrix3d m_toPicture;
  OlGePoint2d m_middle;
  OlGePoint3d m_touch;
  OlGeVector3d m_along, m_around;  // of length 1
  double m_radius, m_growth, m_slant;
};

}  // namespace

std::int32_t mix::MIxCreateFlatMap(const MIxSURFACE& surface, bool, const OlGePoint2d&, const OlGeVector2d&,
                                   const OlGeMatrix3d& placement, const OlGePoint2d&, const OlGeVector2d&, double,
                                   double, const RSeRef<MIxPartition>&, bool, MIxFlatMap*& out) {
  const bool canUnroll = is_CylindricalFace(surface.Face()) || is_ConicalFace(surface.Face());
  out = canUnroll ? new UnrolledSurface(surface, placement) : nullptr;
  return 0;
}
