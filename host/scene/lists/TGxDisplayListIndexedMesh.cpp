#include "host/scene/lists/TGxDisplayListIndexedMesh.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>

template <>
struct RSeRow<TGxCoordinateSet> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"TGxCoordinateSet";
  static constexpr std::tuple fields{RSeField(&TGxCoordinateSet::m_arrays)};
};
RSE_REGISTER(TGxCoordinateSet)

template <>
struct RSeRow<TGxCoordinateIndexSet> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"TGxCoordinateIndexSet";
  static constexpr std::tuple fields{RSeField(&TGxCoordinateIndexSet::m_arrays)};
};
RSE_REGISTER(TGxCoordinateIndexSet)

template <>
struct RSeRow<TGxColorSet> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"TGxColorSet";
  static constexpr std::tuple fields{RSeField(&TGxColorSet::m_arrays)};
};
RSE_REGISTER(TGxColorSet)

template <>
struct RSeRow<TGxDisplayListIndexedMesh> {
  using Parent = TGxDisplayListItem;
  static constexpr UTxLiteralStr name = u"TGxDisplayListIndexedMesh";
  static constexpr std::tuple fields{RSeField(&TGxDisplayListIndexedMesh::m_coordinates),
                                     RSeField(&TGxDisplayListIndexedMesh::m_indices),
                                     RSeField(&TGxDisplayListIndexedMesh::m_colors),
                                     RSeField(&TGxDisplayListIndexedMesh::m_style).Named(u"Style"),
                                     RSeField(&TGxDisplayListIndexedMesh::m_colorBinding).Named(u"Color binding"),
                                     RSeField(&TGxDisplayListIndexedMesh::m_silhouettes).Named(u"Silhouettes")};
};
RSE_REGISTER(TGxDisplayListIndexedMesh)

// What follows from the sets, made anew when they change. Render lists keep it, and with it the arrays.
struct TGxDisplayListIndexedMesh::Derived {
  std::shared_ptr<const void> points, indices, colors;  // while they are held here, a change makes new ones
  BBox box;
  std::vector<GRxVector3f> normals;  // of the vertices, for triangles
  mutable TGxPickRuns runs;
};

template <class F>
void TGxDisplayListIndexedMesh::ForEachPrimitive(std::span<const std::uint32_t> indices, F f) const {
  const std::size_t points = GetCoordinateSet()->Get().size(), corners = IsLines() ? 2 : 3;
  for (std::size_t i = 0; i + corners <= indices.size(); i += corners) {
    const std::span primitive = indices.subspan(i, corners);
    if (std::all_of(primitive.begin(), primitive.end(), [points](std::uint32_t index) { return index < points; }))
      f(primitive);
  }
}

std::shared_ptr<const TGxDisplayListIndexedMesh::Derived> TGxDisplayListIndexedMesh::Derive() const {
  if (!GetCoordinateSet() || !GetCoordinateIndexSet()) return nullptr;
  const auto pointOwner = GetCoordinateSet()->Owner(), indexOwner = GetCoordinateIndexSet()->Owner();
  const auto colorOwner = GetColorSet() ? GetColorSet()->Owner() : nullptr;
  if (m_derived && m_derived->points == pointOwner && m_derived->indices == indexOwner &&
      m_derived->colors == colorOwner)
    return m_derived;

  const std::vector<GRxPoint3f>& points = GetCoordinateSet()->Get();
  BBox box;
  std::vector<OlGeVector3d> sums(IsLines() ? 0 : points.size());
  ForEachPrimitive(GetCoordinateIndexSet()->Get(), [&](std::span<const std::uint32_t> corners) {
    for (const std::uint32_t vertex : corners) box.Extend(OlGePoint3d(points[vertex]));
    if (sums.empty()) return;
    const OlGePoint3d a = points[corners[0]], b = points[corners[1]], c = points[corners[2]];
    const OlGeVector3d normal = (b - a).crossProduct(c - a);  // large triangles count more
    for (const std::uint32_t vertex : corners) sums[vertex] += normal;
  });
  std::vector<GRxVector3f> normals;
  normals.reserve(sums.size());
  for (OlGeVector3d& sum : sums) normals.emplace_back(sum.normalize(OlGeTol(0, 0)));
  return m_derived = std::make_shared<const Derived>(pointOwner, indexOwner, colorOwner, box, std::move(normals));
}

void TGxDisplayListIndexedMesh::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx*) {
  const std::shared_ptr<const Derived> derived = Derive();
  if (!derived || derived->box.IsEmpty()) return;
  const std::vector<GRxPoint3f>& points = GetCoordinateSet()->Get();
  const std::span all(GetCoordinateIndexSet()->Get());
  const std::span whole = all.first(all.size() - all.size() % (IsLines() ? 2 : 3));
  GRxDrawTarget::Colors colors;
  if (GetColorSet()) colors = GetColorSet()->Get();

  GRxGeometryResource resource(derived);
  GRxDrawTarget& target = *graphics->GetDrawTarget();
  if (m_style == Segments) target.DrawLineSet(points, whole, {}, colors, {}, 0, -1, &resource);
  else if (m_style == LineMesh) target.DrawLineMesh(points, whole, {}, colors, {}, 0, -1, &resource);
  else target.DrawIndexedMesh(points, whole, derived->normals, colors, {}, 0, -1, &resource);
}

BBox TGxDisplayListIndexedMesh::ComputeBox(TGxDLContext*) {
  const std::shared_ptr<const Derived> derived = Derive();
  return derived ? derived->box : BBox();
}

bool TGxDisplayListIndexedMesh::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  const TGxPickRegion& region = context->Region();
  const std::shared_ptr<const Derived> derived = Derive();
  if (!derived || !region.MayMeet(derived->box)) return false;

  const std::vector<GRxPoint3f>& points = GetCoordinateSet()->Get();
  TGxPickRegion::Hit nearest;
  const auto test = [&](std::span<const std::uint32_t> corners) {
    if (corners.size() == 2) region.HitSegment(points[corners[0]], points[corners[1]], nearest);
    else region.HitTriangle(points[corners[0]], points[corners[1]], points[corners[2]], nearest);
  };
  derived->runs.ForEachReached(region, points, GetCoordinateIndexSet()->Get(), IsLines() ? 2 : 3,
                               [&](std::span<const std::uint32_t> run) { ForEachPrimitive(run, test); });
  if (nearest) hit = nearest.point;
  return static_cast<bool>(nearest);
}

void TGxDisplayListIndexedMesh::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  TGxFieldsToDump(*this, lines);
}
