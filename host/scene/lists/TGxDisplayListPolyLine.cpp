/*
 * Holds the points of lines, draws them and answers picks on them. A single line goes to the draw
 * target as a strip, while a set keeps the points of many lines in one array, with the start of
 * each line and an index pair per segment, so that one call draws them together. After a merge,
 * SharePointsWith lets the single lines read their points from the set's array. Picking works line
 * by line in both classes, after a test against the box.
 */
#include "host/scene/lists/TGxDisplayListPolyLine.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>

RSE_REGISTER_FIELDS(TGxDisplayListPolyLine, TGxDisplayListItem, RSeField(&Self::m_points))
RSE_REGISTER_FIELDS(TGxDisplayListEnhancedPolyline, TGxDisplayListPolyLine, RSeField(&Self::m_start).Named(u"Start"),
                    RSeField(&Self::m_end).Named(u"End"))

RSE_REGISTER_FIELDS(TGxDisplayListPolyLineSet, TGxDisplayListItem, RSeField(&Self::m_arrays), RSeField(&Self::m_ids))

static bool HitPolyline(const TGxPickRegion& region, std::span<const GRxPoint3f> points, TGxPickRegion::Hit& hit) {
  // One point makes no segment, so it is tested as a point and not as a curve.
  return points.size() == 1 ? region.HitPoint(points[0], hit) : region.HitCurve(points, hit);
}

// --- One line --------------------------------------------------------------------------------------------------------

template <class Point>
static TGxLinePoints CopyOf(std::span<const Point> points) {
  TGxLinePoints copy;
  std::ranges::transform(points, copy.Resize(points.size()).begin(), [](const Point& p) { return GRxPoint3f(p); });
  return copy;
}

// The copy is finished before it replaces m_points, so the span may point into this line's own
// points.
void TGxDisplayListPolyLine::SetPoints(std::span<const GRxPoint3f> points) { m_points = CopyOf(points); }
void TGxDisplayListPolyLine::SetPoints(std::span<const OlGePoint3d> points) { m_points = CopyOf(points); }
void TGxDisplayListPolyLine::Clear() { m_points = {}; }

void TGxDisplayListPolyLine::AddPoint(const OlGePoint3d& point) {
  // Of the points that Resize hands back, just the new last one is written, so this relies on the
  // earlier ones being kept.
  m_points.Resize(GetPoints().size() + 1).back() = GRxPoint3f(point);
}

void TGxDisplayListPolyLine::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx*) {
  if (GetPoints().size() < 2) return;
  GRxGeometryResource resource(m_points.Owner(), TGxBoxOf(GetPoints()));
  graphics->GetDrawTarget()->DrawLineStrip(GetPoints(), {}, {}, {}, {}, &resource);
}

BBox TGxDisplayListPolyLine::ComputeBox(TGxDLContext*) { return TGxBoxOf(GetPoints()); }

bool TGxDisplayListPolyLine::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  const TGxPickRegion& region = context->Region();
  TGxPickRegion::Hit nearest;
  // The box is asked first to spare the walk along the curve. On a miss hit keeps the caller's
  // value.
  if (!region.MayMeet(TGxBoxOf(GetPoints())) || !HitPolyline(region, GetPoints(), nearest)) return false;
  hit = nearest.point;
  return true;
}

void TGxDisplayListPolyLine::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  lines.Add(u"Points");
  lines.Add(TGxText(static_cast<std::int32_t>(GetPoints().size())));
}

// --- Many ------------------------------------------------------------------------------------------------------------

void TGxDisplayListPolyLineSet::SetCounts(std::int32_t points, std::int32_t polylines) {
  Arrays& arrays = m_arrays.Edit();
  // A line of n points has n - 1 segments of two indices: 10 points in 3 lines need 2 * 7 = 14.
  // The clamp keeps the difference from going below zero, which as a size_t would be a huge
  // number.
  if (points > 0)
    arrays.points.reserve(points), arrays.segments.reserve(2 * std::size_t(points - std::clamp(polylines, 0, points)));
  if (polylines > 0) arrays.starts.reserve(polylines), m_ids.reserve(polylines);
}

void TGxDisplayListPolyLineSet::AddPolyline(std::span<const GRxPoint3f> points) {
  Arrays& arrays = m_arrays.Edit();
  // Indices count through the points of the whole set. With 3 points present, a line of 3 more
  // starts at 3 and adds the pairs 3-4 and 4-5; no pair 2-3 ties it to the line before. An empty
  // line records its start alone, and AddPoint can then fill it.
  const auto start = static_cast<std::uint32_t>(arrays.points.size());
  arrays.starts.push_back(start);
  arrays.points.insert(arrays.points.end(), points.begin(), points.end());
  for (std::uint32_t i = start + 1; i < arrays.points.size(); ++i)
    arrays.segments.push_back(i - 1), arrays.segments.push_back(i);
}

void TGxDisplayListPolyLineSet::AddPoint(const OlGePoint3d& point) {
  Arrays& arrays = m_arrays.Edit();
  const auto next = static_cast<std::uint32_t>(arrays.points.size());
  if (arrays.starts.empty()) arrays.starts.push_back(next);
  // The first point of a line gets no segment, since there is nothing in the same line to join it
  // to.
  if (next > arrays.starts.back()) arrays.segments.push_back(next - 1), arrays.segments.push_back(next);
  arrays.points.emplace_back(point);
}

void TGxDisplayListPolyLineSet::Clear() {
  m_arrays = {};
  m_ids.clear();
}

void TGxDisplayListPolyLineSet::Trim() {
  Arrays::ForEach(m_arrays.Edit(), [](auto& array) { array.shrink_to_fit(); });
  m_ids.shrink_to_fit();
}

void TGxDisplayListPolyLineSet::SharePointsWith(std::span<TGxDisplayListPolyLine* const> lines) const {
  const std::shared_ptr<const void> owner = m_arrays.Owner();
  std::int32_t index = 0;
  // The lines must come in the order in which they were added, and none may be null. The shared
  // owner keeps the array alive for them. A line beyond the last polyline would get an empty span
  // and lose its points.
  for (TGxDisplayListPolyLine* line : lines) line->m_points = {owner, GetPolyline(index++)};
}

std::span<const GRxPoint3f> TGxDisplayListPolyLineSet::GetPolyline(std::int32_t index) const {
  if (index < 0 || index >= Size()) return {};
  const std::size_t count = GetPoints().size();
  const std::size_t start = std::min<std::size_t>(m_arrays->starts[index], count);
  // A line ends where the next begins, the last one at the end of the points. Starts 0, 3, 3 with
  // 5 points give lines of 3, 0 and 2 points. Cutting both ends to the count keeps the span inside
  // the array even if the starts do not fit the points.
  const std::size_t end = index + 1 < Size() ? std::min<std::size_t>(m_arrays->starts[index + 1], count) : count;
  return std::span(GetPoints()).subspan(start, end > start ? end - start : 0);
}

void TGxDisplayListPolyLineSet::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx*) {
  if (m_arrays->segments.empty()) return;
  GRxGeometryResource resource = m_arrays.Resource();
  graphics->GetDrawTarget()->DrawLineSet(m_arrays->points, m_arrays->segments, {}, {}, {}, 0, -1, &resource);
}

BBox TGxDisplayListPolyLineSet::ComputeBox(TGxDLContext*) { return m_arrays.Box(); }

bool TGxDisplayListPolyLineSet::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  const TGxPickRegion& region = context->Region();
  if (!region.MayMeet(m_arrays.Box())) return false;
  TGxPickRegion::Hit nearest;
  // One nearest is handed through the lines, so the results of the single calls are not needed.
  for (std::int32_t i = 0; i < Size(); ++i) HitPolyline(region, GetPolyline(i), nearest);
  if (nearest) hit = nearest.point;
  return static_cast<bool>(nearest);
}

void TGxDisplayListPolyLineSet::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  lines.Add(u"Polylines");
  lines.Add(TGxText(Size()));
}
