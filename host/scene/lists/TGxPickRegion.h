#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/graphics/targets/GRxDrawCodes.h"
#include "host/graphics/targets/TGxCut.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/scene/lists/TGxFrustumContext.h"

#include <limits>
#include <optional>
#include <span>

class TGxPickQuery;

// What a pick reaches: the surroundings of a segment, or the inside of a frustum. Every test answers whether a piece of
// geometry is hit, and where. Along a segment the hit nearest to its start counts: tests take the one found so far, and
// answer true only for one that is nearer. What lies beside the segment is as far away as in the frame that it was
// given in, whatever scales a node stands under.
class TGxPickRegion {
 public:
  explicit TGxPickRegion(const TGxFrustumContext& frustum) : m_frustum(frustum), m_isArea(true) {}

  // Lines and points are hit within the aperture: a distance from the segment, measured at its start. From an eye that
  // lies elsewhere it grows with the distance to the eye.
  TGxPickRegion(const OlGeLineSeg3d& segment, const OlGePoint3d& eye, double aperture);

  // What a selection context picks, seen from a node's frame, less what is cut away. None while nothing can be picked.
  static std::optional<TGxPickRegion> Of(const TGxPickQuery& selection, const OlGeMatrix3d& nodeToWorld);

  bool IsArea() const { return m_isArea; }
  OlGeLineSeg3d Segment() const { return {m_start, m_end}; }
  double Aperture() const { return m_aperture; }

  // Where along the segment a point lies: 0 at the start, 1 at the end. The same in every frame; 0 in a frustum.
  double DepthOf(const OlGePoint3d& point) const;

  // The same region seen from another frame.
  TGxPickRegion TransformedBy(const OlGeMatrix3d& matrix) const;

  // The nearest hit so far.
  struct Hit {
    double depth = std::numeric_limits<double>::infinity();
    OlGePoint3d point;

    explicit operator bool() const { return depth < std::numeric_limits<double>::infinity(); }
  };

  bool MayMeet(const BBox& box) const;  // never wrongly false
  bool HitPoint(const OlGePoint3d& point, Hit& hit) const;
  bool HitSegment(const OlGePoint3d& a, const OlGePoint3d& b, Hit& hit) const;

  // A curve is hit where it passes the ray, not where it first comes within the aperture.
  bool HitCurve(std::span<const GRxPoint3f> points, Hit& hit) const;
  bool HitCurve(std::span<const GRxPoint3f> points, std::span<const std::uint32_t> segments, Hit& hit) const;

  // A pick of the foremost alone goes through the side that is culled, as the eye does, unless the body is cut open.
  bool SeesThroughCulled() const { return m_seesThroughCulled; }
  bool HitTriangle(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c, Hit& hit,
                   std::int32_t culling = GRxCulling::Off) const;

  // A triangle within the aperture too: for thin things such as text.
  bool HitTriangleNear(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c, Hit& hit) const;

 private:
  double ApertureAt(double distanceFromEye) const { return m_growth > 0 ? m_growth * distanceFromEye : m_aperture; }
  OlGePoint3d Measured(const OlGePoint3d& point) const { return m_toMeasured ? *m_toMeasured * point : point; }
  // The widest that counts for a box in the frame where distances are measured.
  double ApertureIn(const BBox& box) const {
    return m_growth > 0 ? m_growth * (box.Center().distanceTo(m_eye) + box.Diagonal() / 2) : m_aperture;
  }
  [[gnu::cold]] bool MayMeetBehindScale(const BBox& box) const;
  void MeasureBehind(const OlGeMatrix3d& matrix);
  bool HitInFrustum(std::span<const OlGePoint3d> corners, Hit& hit) const;
  bool HitBetween(std::span<const OlGePoint3d> corners, std::span<const OlGePlane> morePlanes, Hit& hit) const;
  bool Take(double depth, const OlGePoint3d& point, Hit& hit) const;
  template <class EndsOf>
  bool HitNearest(std::size_t segments, EndsOf endsOf, Hit& hit) const;

  TGxFrustumContext m_frustum;
  bool m_isArea = false;
  bool m_seesThroughCulled = false;
  OlGePoint3d m_start, m_end;
  TGxCut m_cut;

  // In the frame where distances are measured. Behind an uneven scale that is the last one before it.
  std::optional<OlGeMatrix3d> m_toMeasured;  // none: this frame
  OlGePoint3d m_eye;
  double m_aperture = 0, m_growth = 0;  // the latter for each unit of distance from the eye
};
