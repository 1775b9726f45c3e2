/*
 * Draws, measures and picks a mesh whose points, indices and optional colors stand in separate
 * sets. The normals, the box and the picking go through ForEachPrimitive, so they agree on which
 * segments or triangles count. Drawing hands the arrays to the draw target as they are, with a
 * Drawn from Prepare that holds them and the normals. Without points or indices nothing is drawn
 * or hit.
 */
#include "host/scene/TGxDisplayListIndexedMesh.h"

#include "host/graphics/GRxDrawTarget.h"
#include "host/scene/TGxDLSelectionContext.h"
#include "host/scene/TGxFields.h"
#include "host/scene/TGxGraphicsContext.h"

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

// What the item draws, kept as long as the sets are what they were: render lists share it.
struct TGxDisplayListIndexedMesh::Drawn {
  std::shared_ptr<const void> points, indices, colors;  // as long as they are held here the sets change into new ones
  std::vector<GRxVector3f> normals;                     // of the vertices, for triangles
};

// Calls f with the points and the two or three indices of each primitive. Incomplete ones at the
// end are left out, and so is a primitive with an index outside the points, so f may use the
// indices unchecked.
template <class F>
void TGxDisplayListIndexedMesh::ForEachPrimitive(F f) const {
  const TGxCoordinateSet* coordinates = GetCoordinateSet();
  const TGxCoordinateIndexSet* indexSet = GetCoordinateIndexSet();
  if (!coordinates || !indexSet) return;
  const std::vector<std::uint32_t>& indices = indexSet->Get();
  const std::size_t corners = IsLines() ? 2 : 3, points = coordinates->Get().size();
  for (std::size_t i = 0; i + corners <= indices.size(); i += corners) {
    const std::span primitive(&indices[i], corners);
    if (std::all_of(primitive.begin(), primitive.end(), [points](std::uint32_t index) { return index < points; }))
      f(coordinates->Get(), primitive);
  }
}

// Needs both the coordinate and the index set, which OnDraw checks first; only the colors may be
// missing.
std::shared_ptr<const TGxDisplayListIndexedMesh::Drawn> TGxDisplayListIndexedMesh::Prepare() const {
  const TGxColorSet* colors = GetColorSet();
  Drawn now{GetCoordinateSet()->Owner(), GetCoordinateIndexSet()->Owner(), colors ? colors->Owner() : nullptr, {}};
  // Comparing addresses is enough: the old Drawn still holds its arrays, so a changed set has a
  // new one and no address can be used again.
  if (m_drawn && m_drawn->points == now.points && m_drawn->indices == now.indices && m_drawn->colors == now.colors)
    return m_drawn;

  if (!IsLines()) {
    std::vector<OlGeVector3d> sums(GetCoordinateSet()->Get().size());
    ForEachPrimitive([&](const std::vector<GRxPoint3f>& points, std::span<const std::uint32_t> corner) {
      const OlGePoint3d a = points[corner[0]], b = points[corner[1]], c = points[corner[2]];
      // The length is twice the area, so large triangles weigh more in the sum: legs of 2 and 3 at
      // a right angle give 6, legs of 1 and 1 give 1.
      const OlGeVector3d normal = (b - a).crossProduct(c - a);  // as long as the triangle is large
      for (const std::uint32_t vertex : corner) sums[vertex] += normal;
    });
    now.normals.reserve(sums.size());
    // One normal for each point, in the same order, so the mesh's indices serve for both. The zero
    // tolerance lets the very short sums of tiny triangles be normalized, too.
    for (OlGeVector3d& sum : sums) now.normals.emplace_back(sum.normalize(OlGeTol(0, 0)));
  }
  return m_drawn = std::make_shared<const Drawn>(std::move(now));
}

void TGxDisplayListIndexedMesh::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx*) {
  if (!GetCoordinateSet() || !GetCoordinateIndexSet()) return;
  const std::vector<GRxPoint3f>& points = GetCoordinateSet()->Get();
  const std::vector<std::uint32_t>& all = GetCoordinateIndexSet()->Get();
  // Cuts off an incomplete last primitive: of 8 indices, triangles use 6 and lines all 8.
  const std::span whole = std::span(all).first(all.size() - all.size() % (IsLines() ? 2 : 3));
  if (points.empty() || whole.empty()) return;

  const std::shared_ptr<const Drawn> drawn = Prepare();
  // Hands the shared Drawn on with the draw call, so the arrays can outlive a later change of the
  // sets.
  GRxGeometryResource resource(drawn);
  GRxDrawTarget& target = *graphics->GetDrawTarget();
  const GRxDrawTarget::Colors colors =
      GetColorSet() ? GRxDrawTarget::Colors(GetColorSet()->Get()) : GRxDrawTarget::Colors();
  if (m_style == Segments) target.DrawLineSet(points, whole, {}, colors, {}, 0, -1, &resource);
  else if (m_style == LineMesh) target.DrawLineMesh(points, whole, {}, colors, {}, 0, -1, &resource);
  else target.DrawIndexedMesh(points, whole, drawn->normals, colors, {}, 0, -1, &resource);
}

// Points that no complete primitive uses do not widen the box.
BBox TGxDisplayListIndexedMesh::ComputeBox(TGxDLContext*) {
  BBox box;
  ForEachPrimitive([&](const std::vector<GRxPoint3f>& points, std::span<const std::uint32_t> corners) {
    for (const std::uint32_t vertex : corners) box.Extend(OlGePoint3d(points[vertex]));
  });
  return box;
}

bool TGxDisplayListIndexedMesh::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  const TGxPickRegion& region = context->Region();
  // A cheap test that spares the walk through the primitives when the pick is nowhere near the
  // points.
  if (!GetCoordinateSet() || !region.MayMeet(GetCoordinateSet()->Box())) return false;
  // The same Hit goes through the tests of all primitives, so the walk does not end at the first
  // one met. The caller's point is written only when something was hit.
  TGxPickRegion::Hit nearest;
  ForEachPrimitive([&](const std::vector<GRxPoint3f>& p, std::span<const std::uint32_t> corner) {
    if (corner.size() == 2) region.HitSegment(p[corner[0]], p[corner[1]], nearest);
    else region.HitTriangle(p[corner[0]], p[corner[1]], p[corner[2]], nearest);
  });
  if (nearest) hit = nearest.point;
  return static_cast<bool>(nearest);
}

void TGxDisplayListIndexedMesh::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  TGxFieldsToDump(*this, lines);
}
