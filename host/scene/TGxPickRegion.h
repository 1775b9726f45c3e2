#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/scene/TGxFrustumContext.h"

#include <span>

// What a pick reaches: the surroundings of a segment, or the inside of a frustum. Every test answers whether a piece of
// geometry is hit, and where. Along a segment the hit nearest to its start counts: tests take the one found so far, and
// answer true only for one that is nearer.
class TGxPickRegion {
 public:
  explicit TGxPickRegion(const TGxFrustumContext& frustum) : m_frustum(frustum), m_isArea(true) {}

  // Lines and points are hit within the aperture: a distance from the segment, measured at its start. From an eye that
  // lies elsewhere it grows with the distance to the eye.
  TGxPickRegion(const OlGeLineSeg3d& segment, const OlGePoint3d& eye, double aperture);

  bool IsArea() const { return m_isArea; }
  const OlGePoint3d& Start() const { return m_start; }
  const OlGePoint3d& End() const { return m_end; }
  const OlGePoint3d& Eye() const { return m_eye; }
  double Aperture() const { return m_aperture; }
  const TGxFrustumContext& Frustum() const { return m_frustum; }

  // The same region seen from another frame.
  TGxPickRegion TransformedBy(const OlGeMatrix3d& matrix) const;

  // The nearest hit so far, as a share of the segment's length.
  struct Hit {
    double depth = c_none;
    OlGePoint3d point;

    static constexpr double c_none = 2;
    explicit operator bool() const { return depth < c_none; }
  };

  bool MayMeet(const BBox& box) const;  // never wrongly false
  bool HitPoint(const OlGePoint3d& point, Hit& hit) const;
  bool HitSegment(const OlGePoint3d& a, const OlGePoint3d& b, Hit& hit) const;
  bool HitTriangle(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c, Hit& hit) const;

  // A triangle within the aperture too: for thin things such as text.
  bool HitTriangleNear(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c, Hit& hit) const;

 private:
  double ApertureAt(const OlGePoint3d& point) const;
  bool HitPolygon(std::span<const OlGePoint3d> corners, Hit& hit) const;

  TGxFrustumContext m_frustum;
  bool m_isArea = false;
  OlGePoint3d m_start, m_end, m_eye;
  double m_aperture = 0;
};
