/*
 * Turns a pick into a region in a node's coordinates and tests boxes, points, stretches and
 * triangles against it. The region is either a segment with an aperture around it or a set of
 * frustum planes, and Of builds it in world space before carrying it into the node. Boxes are only
 * sifted, while the Hit methods pass what they find to Take, which keeps the foremost hit that the
 * section leaves. Depth is the fraction of the way along the segment, and 0 for area picks. Where
 * a node is scaled unevenly, distances are measured in an earlier, even frame.
 */
#include "host/scene/lists/TGxPickRegion.h"

#include "host/geometry/OlGeSlabs.h"
#include "host/geometry/OlGeStretch.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxPickQuery.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <cmath>

// A plane for which there is no room is left out, which can only make the region larger.
void TGxFrustumContext::AddPlane(const OlGePoint3d& point, const OlGeVector3d& inwardNormal) {
  if (m_count < static_cast<std::int32_t>(m_planes.size())) m_planes[m_count++] = {point, inwardNormal};
}

void TGxFrustumContext::Transform(const OlGeMatrix3d& matrix) {
  // TransformedBy comes here for rays as well, which have no planes and can do without the
  // inverse.
  if (m_count == 0) return;
  const OlGeMatrix3d inverse = matrix.inverse();
  for (std::int32_t i = 0; i < m_count; ++i) {
    auto& [point, normal] = m_planes[i];
    point = matrix * point;
    const OlGeVector3d n = normal;  // normals go by the transposed inverse
    // If x is stretched by 2, the plane x + y = 0 becomes x / 2 + y = 0: the normal (1, 1, 0)
    // turns into (0.5, 1, 0), not (2, 1, 0).
    normal = {inverse(0, 0) * n.x + inverse(1, 0) * n.y + inverse(2, 0) * n.z,
              inverse(0, 1) * n.x + inverse(1, 1) * n.y + inverse(2, 1) * n.z,
              inverse(0, 2) * n.x + inverse(1, 2) * n.y + inverse(2, 2) * n.z};
    normal.normalize();
  }
}

TGxPickRegion::TGxPickRegion(const OlGeLineSeg3d& segment, const OlGePoint3d& eye, double aperture)
    : m_start(segment.startPoint()), m_end(segment.endPoint()), m_eye(eye), m_aperture(aperture) {
  // The aperture is taken to count at the start of the segment. A start in the eye gives no
  // distance to divide by.
  if (const double fromEye = m_start.distanceTo(eye); fromEye > 0) m_growth = aperture / fromEye;
}

std::optional<TGxPickRegion> TGxPickRegion::Of(const TGxPickQuery& selection, const OlGeMatrix3d& nodeToWorld) {
  const auto seenFromNode = [&](TGxPickRegion region) {
    // The cut is in world space like the region, so it must be set before both are transformed.
    region.m_cut = selection.Cut();
    return region.TransformedBy(nodeToWorld.inverse());
  };
  // An area pick needs no view; a ray without a view or without any depth gives no region.
  if (selection.IsAreaPick()) return seenFromNode(TGxPickRegion(*selection.Frustum()));
  if (!selection.PickedView()) return std::nullopt;

  const GRxWorldCamera& camera = selection.PickedView()->GetCamera();
  const TGxSelectionController& controller = *TGxSelectionController::Get();
  double nearZ, farZ;
  camera.GetDepthLimits(nearZ, farZ);
  double depth = controller.IsReplaying() ? controller.GetReplayCameraDepth() : std::abs(nearZ - farZ);
  if (depth == 0) return std::nullopt;
  OlGePoint3d start = selection.PickPoint();
  // With depth limits of -1 and -101 and a pick point 5 from the camera, this gives 101 + 5 = 106,
  // and the segment is twice as long.
  depth = std::max({depth, std::abs(nearZ), std::abs(farZ)}) + start.distanceTo(camera.GetPosition());  // it gets there
  const std::optional<OlGePoint3d> eye = selection.Eye();
  if (eye == start && nearZ < 0 && !controller.IsReplaying()) {
    const double ahead = selection.PickDirection().dotProduct(camera.GetViewDirection());
    // The near limit is measured along the view direction, so a slanting ray goes farther to reach
    // it: a limit of -2 and `ahead` of 0.5 move the start by 4.
    if (ahead > 0) start = start + selection.PickDirection() * (-nearZ / ahead);  // what stands nearer is not drawn
  }
  const OlGeLineSeg3d segment(start, start + selection.PickDirection() * (depth * 2));
  TGxPickRegion region(segment, eye.value_or(start), selection.Aperture());
  // Replaces what the constructor derived from the start, which may have moved away from the point
  // where the aperture counts.
  if (eye) region.m_growth = selection.ApertureGrowth();
  region.m_seesThroughCulled = selection.OnlyForemost() && !selection.Cut().mode;
  return seenFromNode(region);
}

TGxPickRegion TGxPickRegion::TransformedBy(const OlGeMatrix3d& matrix) const {
  TGxPickRegion region = *this;
  region.m_frustum.Transform(matrix);
  region.m_start = matrix * m_start;
  region.m_end = matrix * m_end;
  if (m_cut.mode) region.m_cut = m_cut.TransformedBy(matrix);
  // Only a ray has an aperture to measure; planes are carried over exactly by any matrix that can
  // be inverted.
  if (!m_isArea) region.MeasureBehind(matrix);
  return region;
}

// What undoes an uneven scale, as items of constant size do, leads back to an even frame.
void TGxPickRegion::MeasureBehind(const OlGeMatrix3d& matrix) {
  OlGeMatrix3d toHere = matrix;
  if (m_toMeasured || !OlGeStretchesEvenly(matrix)) {
    // Leads from the new coordinates back to the last even frame. Until the whole product is even
    // again, the eye and the aperture stay in that frame: a stretch of x by 2 leaves them there,
    // and a later one by 0.5 brings them here.
    m_toMeasured = m_toMeasured.value_or(OlGeMatrix3d()) * matrix.inverse();
    if (!OlGeStretchesEvenly(*m_toMeasured)) return;
    toHere = m_toMeasured->inverse();
    m_toMeasured.reset();
  }
  m_eye = toHere * m_eye;
  // The growth is a length per length, so an even scale leaves it as it is.
  m_aperture *= toHere.scale();
}

// The foot of the point on the segment, measured in the even frame. Such matrices keep ratios
// along a line, so the fraction also holds between m_start and m_end. A segment without length
// gives 0.
double TGxPickRegion::DepthOf(const OlGePoint3d& point) const {
  const OlGePoint3d start = Measured(m_start);
  const OlGeVector3d along = Measured(m_end) - start;
  const double length2 = along.dotProduct(along);
  return length2 > 0 ? std::clamp((Measured(point) - start).dotProduct(along) / length2, 0.0, 1.0) : 0;
}

bool TGxPickRegion::Take(double depth, const OlGePoint3d& point, Hit& hit) const {
  // Of equal depths the first hit stays, and a depth that is not a number is refused. A refused
  // point leaves the hit untouched.
  if (!(depth < hit.depth) || (m_cut.mode && m_cut.Takes(point))) return false;
  hit = {depth, point};
  return true;
}

// --- Boxes -----------------------------------------------------------------------------------------------------------

bool TGxPickRegion::MayMeet(const BBox& box) const {
  if (box.IsEmpty()) return false;
  if (m_isArea) {
    for (std::int32_t i = 0; i < m_frustum.Size(); ++i) {
      const auto& [point, normal] = m_frustum.At(i);
      // The corner that lies farthest inwards: if even that is outside, so is the whole box. For a
      // plane at x = 5 facing +x and a box from 1 to 4, it is x = 4, which is 1 short. A box
      // beside an edge of the frustum may still pass, which costs a closer test but loses no hit.
      const OlGePoint3d innermost{normal.x > 0 ? box.max.x : box.min.x, normal.y > 0 ? box.max.y : box.min.y,
                                  normal.z > 0 ? box.max.z : box.min.z};
      if ((innermost - point).dotProduct(normal) < 0) return false;
    }
    return true;
  }

  if (m_toMeasured) return MayMeetBehindScale(box);
  return OlGeLineMeetsBox(box, ApertureIn(box), m_start, m_end - m_start, 1);
}

// Apart, since it is rare, and the above is what searching an index costs.
bool TGxPickRegion::MayMeetBehindScale(const BBox& box) const {
  // The aperture is round only in the even frame, so the box and the segment are both taken there.
  const OlGePoint3d start = Measured(m_start);
  const BBox measured = box.TransformedBy(*m_toMeasured);
  return OlGeLineMeetsBox(measured, ApertureIn(measured), start, Measured(m_end) - start, 1);
}

// --- Points, segments, triangles -------------------------------------------------------------------------------------

bool TGxPickRegion::HitInFrustum(std::span<const OlGePoint3d> corners, Hit& hit) const {
  const std::span<const OlGePlane> cuts = m_cut.Planes();
  if (m_cut.mode != TGxCut::ByBoth) return HitBetween(corners, cuts, hit);
  // Under ByBoth a part remains if either plane alone keeps it. Clipping by both at once would
  // lose what only one of them keeps, so each has its own try.
  return HitBetween(corners, cuts.first(1), hit) || HitBetween(corners, cuts.last(1), hit);
}

// What remains of a polygon of up to three corners between the planes; its middle is the hit.
bool TGxPickRegion::HitBetween(std::span<const OlGePoint3d> corners, std::span<const OlGePlane> morePlanes,
                               Hit& hit) const {
  std::array<OlGePoint3d, 20> from, to;  // every plane adds at most two corners to what is as thin as a line
  std::size_t count = corners.size();
  std::copy(corners.begin(), corners.end(), from.begin());
  const auto keepsAny = [&](const OlGePoint3d& point, const OlGeVector3d& normal) {
    std::size_t kept = 0;
    // Goes round the polygon, keeps corners on or inside the plane and adds a point where an edge
    // crosses it. Heights of 3 and -1 put that point 3/4 of the way from a to b; the signs differ
    // there, so the divisor is not 0. A single point is its own neighbour and just stays or goes.
    for (std::size_t k = 0; k < count; ++k) {
      const OlGePoint3d& a = from[k];
      const OlGePoint3d& b = from[(k + 1) % count];
      const double heightA = (a - point).dotProduct(normal), heightB = (b - point).dotProduct(normal);
      if (heightA >= 0) to[kept++] = a;
      if ((heightA >= 0) != (heightB >= 0)) to[kept++] = a + (b - a) * (heightA / (heightA - heightB));
    }
    std::copy_n(to.begin(), count = kept, from.begin());
    return kept > 0;
  };
  for (std::int32_t i = 0; i < m_frustum.Size(); ++i)
    if (!keepsAny(m_frustum.At(i).point, m_frustum.At(i).normal)) return false;
  for (const OlGePlane& plane : morePlanes)
    if (!keepsAny(plane.origin(), plane.normal())) return false;
  OlGeVector3d sum;
  for (std::size_t k = 0; k < count; ++k) sum += from[k].asVector();
  // The mean of the corners lies within what remains, as that is convex. With a depth of 0, the
  // first area hit taken is not replaced by later ones.
  return Take(0, OlGePoint3d() + sum / static_cast<double>(count), hit);
}

bool TGxPickRegion::HitPoint(const OlGePoint3d& point, Hit& hit) const {
  if (m_isArea) return HitInFrustum({&point, 1}, hit);
  const double depth = DepthOf(point);
  const OlGePoint3d nearest = Measured(m_start + (m_end - m_start) * depth), measured = Measured(point);
  // The depth is clamped, so a point beyond either end is measured to that end. Take comes last,
  // so that a point outside the aperture cannot change the hit.
  return nearest.distanceTo(measured) <= ApertureAt(measured.distanceTo(m_eye)) && Take(depth, point, hit);
}

bool TGxPickRegion::HitSegment(const OlGePoint3d& a, const OlGePoint3d& b, Hit& hit) const {
  if (m_isArea) return HitInFrustum(std::array{a, b}, hit);

  // The point of a-b that is nearest to the pick's segment.
  const OlGePoint3d from = Measured(a), start = Measured(m_start);
  const OlGeVector3d u = Measured(b) - from, v = Measured(m_end) - start, w = from - start;
  const double uu = u.dotProduct(u), uv = u.dotProduct(v), vv = v.dotProduct(v);
  const double uw = u.dotProduct(w), vw = v.dotProduct(w);
  const double det = uu * vv - uv * uv;
  // For nearly parallel lines the determinant is mostly rounding, so the search starts from a. The
  // limit is relative to both lengths, and so does not depend on the model's size.
  double s = det > 1e-12 * uu * vv ? std::clamp((uv * vw - vv * uw) / det, 0.0, 1.0) : 0;
  const double t = vv > 0 ? std::clamp((uv * s + vw) / vv, 0.0, 1.0) : 0;
  // Clamping may have moved t, so s is worked out again for the t that counts. For a pick from (0,
  // 0, 0) to (10, 0, 0) and a stretch from (4, -1, 0) to (4, 3, 0), s is 0.25 and t is 0.4, which
  // meet at (4, 0, 0).
  if (uu > 0) s = std::clamp((uv * t - uw) / uu, 0.0, 1.0);
  return HitPoint(a + (b - a) * s, hit);
}

// Chooses among the stretches by rank, and only the chosen one competes by depth with the hit that
// was passed in.
template <class EndsOf>
bool TGxPickRegion::HitNearest(std::size_t segments, EndsOf endsOf, Hit& hit) const {
  // Of two stretches about as near to the ray, as the front and the back of a rim, the foremost counts. Less is better.
  constexpr double c_besideForDepth = 10;
  const auto rankOf = [&](const Hit& met) {
    const OlGePoint3d onRay = Measured(m_start + (m_end - m_start) * met.depth);
    // A stretch 0.1 beside the ray and 50 along it ranks 51; one 0.3 beside it and 45 along ranks
    // 48 and wins.
    return c_besideForDepth * onRay.distanceTo(Measured(met.point)) + onRay.distanceTo(Measured(m_start));
  };
  Hit nearest;
  double least = std::numeric_limits<double>::infinity();
  for (std::size_t i = 0; i < segments && !(m_isArea && nearest); ++i) {
    // Fresh for each stretch, or Take would refuse one that lies deeper but nearer to the ray.
    Hit met;
    const auto [a, b] = endsOf(i);
    if (!HitSegment(a, b, met)) continue;
    if (const double rank = rankOf(met); rank < least) nearest = met, least = rank;
  }
  if (!(nearest.depth < hit.depth)) return false;
  hit = nearest;
  return true;
}

bool TGxPickRegion::HitCurve(std::span<const GRxPoint3f> points, Hit& hit) const {
  // Without points, size() - 1 would wrap round to a huge count.
  return HitNearest(
      points.empty() ? 0 : points.size() - 1, [&](std::size_t i) { return std::pair(points[i], points[i + 1]); }, hit);
}

// Entries 2i and 2i + 1 are the ends of stretch i and must be indices into the points; an odd
// entry at the end is left out.
bool TGxPickRegion::HitCurve(std::span<const GRxPoint3f> points, std::span<const std::uint32_t> segments,
                             Hit& hit) const {
  return HitNearest(
      segments.size() / 2,
      [&](std::size_t i) { return std::pair(points[segments[2 * i]], points[segments[2 * i + 1]]); }, hit);
}

bool TGxPickRegion::HitTriangle(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c, Hit& hit,
                                std::int32_t culling) const {
  if (m_isArea) return HitInFrustum(std::array{a, b, c}, hit);

  // Solves for the hit as a + u * ab + v * ac, without an aperture, so the node's own coordinates
  // will do even if they are scaled unevenly.
  const OlGeVector3d along = m_end - m_start, ab = b - a, ac = c - a;
  const OlGeVector3d p = along.crossProduct(ac);
  const double det = ab.dotProduct(p);
  if (det == 0) return false;
  // A positive determinant means that the corners run counterclockwise as seen from the start, so
  // the front faces the pick.
  if (m_seesThroughCulled && culling == (det > 0 ? GRxCulling::HidesFrontFaces : GRxCulling::HidesBackFaces))
    return false;
  const OlGeVector3d offset = m_start - a;
  const double u = offset.dotProduct(p) / det;
  if (u < 0 || u > 1) return false;
  const OlGeVector3d q = offset.crossProduct(ab);
  const double v = along.dotProduct(q) / det;
  if (v < 0 || u + v > 1) return false;
  constexpr double c_edgeOn = 1e-10;  // nothing of it shows, and rounding would decide where it is hit
  // Compares squares relative to the lengths involved, so that neither a small triangle nor a long
  // segment passes for edge-on.
  if (det * det <= c_edgeOn * c_edgeOn * along.dotProduct(along) * ab.dotProduct(ab) * ac.dotProduct(ac)) return false;
  // For corners (0, 0, 0), (1, 0, 0), (0, 1, 0) and a segment from (0.25, 0.25, 1) to (0.25, 0.25,
  // -1), det is 2, u and v are 0.25, and the depth is 0.5.
  const double depth = ac.dotProduct(q) / det;
  return depth >= 0 && depth <= 1 && Take(depth, m_start + along * depth, hit);
}

bool TGxPickRegion::HitTriangleNear(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c, Hit& hit) const {
  // The edges add the aperture around the triangle, and the first edge that is met counts. Area
  // picks skip them, as clipping has already taken the edges into account.
  return HitTriangle(a, b, c, hit) ||
         (!m_isArea && (HitSegment(a, b, hit) || HitSegment(b, c, hit) || HitSegment(c, a, hit)));
}
