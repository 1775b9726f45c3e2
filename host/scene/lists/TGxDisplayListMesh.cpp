/*
 * Fills, merges, draws and picks indexed triangle meshes, and packs vectors for the enhanced kind.
 * Writers go through m_arrays.Edit(), readers get views of the same arrays, which copies and
 * merged pieces may share, so a view must not be kept across a change. Merging has a fixed order:
 * CoalesceMesh appends the pieces one after another, then ShareArraysWith makes them slices of the
 * result. Whole arrays have a box, runs of triangles and a resource that serve picking and
 * drawing; a slice goes without, so OnQualify walks its triangles one by one.
 */
#include "host/scene/lists/TGxDisplayListMesh.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxEnhancedMeshUtils.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxSilhouettes.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <array>
#include <cmath>

// m_transientSets is not registered, in keeping with the rule that sets below 0 are made anew and
// not stored.
RSE_REGISTER_FIELDS(TGxDisplayListMesh, TGxDisplayListItem, RSeField(&Self::m_arrays), RSeField(&Self::m_scaleU),
                    RSeField(&Self::m_scaleV), RSeField(&Self::m_silhouettes).Named(u"Silhouettes"),
                    RSeField(&Self::m_ids))

RSE_REGISTER_FIELDS(TGxDisplayListEnhancedMesh, TGxDisplayListMesh, RSeField(&Self::m_curvatures),
                    RSeField(&Self::m_edgeFlags), RSeField(&Self::m_edgeNormals))

// --- Filling ---------------------------------------------------------------------------------------------------------

void TGxDisplayListMesh::SetCounts(std::int32_t points, std::int32_t indices, bool) {
  TGxMeshArrays::Block& arrays = m_arrays.Edit();
  // A negative count would turn into a huge size in reserve, hence the tests.
  if (points > 0) arrays.points.reserve(points), arrays.normals.reserve(points);
  if (indices > 0) arrays.connectivity.reserve(indices);
}

void TGxDisplayListMesh::AddPoint(const OlGePoint3d& point) { m_arrays.Edit().points.emplace_back(point); }
void TGxDisplayListMesh::AddNormal(const OlGeVector3d& normal) { m_arrays.Edit().normals.emplace_back(normal); }
void TGxDisplayListMesh::AddColor(const GRxColor& color) { EditExtras().colors.push_back(color); }
void TGxDisplayListMesh::AddConnectivity(std::uint32_t vertex) { m_arrays.Edit().connectivity.push_back(vertex); }
void TGxDisplayListMesh::AddPrimLen(std::int32_t length) { EditExtras().primLens.push_back(length); }

void TGxDisplayListMesh::AddTextureCoordinate(float u, float v, std::int32_t set) {
  if (set >= -c_transientSets) EditSet(set).push_back({u, v});
}

void TGxDisplayListMesh::ReplaceConnectivity(std::int32_t position, std::uint32_t vertex) {
  // The range is checked on the read-only view, so a bad position neither writes nor makes Edit
  // separate arrays that are shared with a copy.
  if (position >= 0 && static_cast<std::size_t>(position) < GetConnectivity().size())
    m_arrays.Edit().connectivity[position] = vertex;
}

void TGxDisplayListMesh::Trim() {
  m_arrays.Trim();
  if (m_ids.IsEdited()) m_ids.Edit().shrink_to_fit();
}

template <class E, class S>
static void Assign(std::vector<E>& to, std::span<const S> from) {
  // A new vector replaces the old one, so the capacity of a longer earlier array is not kept.
  to = std::vector<E>(from.begin(), from.end());
}

void TGxDisplayListMesh::SetPoints(std::span<const GRxPoint3f> points) { Assign(m_arrays.Edit().points, points); }
void TGxDisplayListMesh::SetPoints(std::span<const OlGePoint3d> points) { Assign(m_arrays.Edit().points, points); }
void TGxDisplayListMesh::SetNormals(std::span<const GRxVector3f> normals) { Assign(m_arrays.Edit().normals, normals); }
void TGxDisplayListMesh::SetNormals(std::span<const OlGeVector3d> normals) { Assign(m_arrays.Edit().normals, normals); }
void TGxDisplayListMesh::SetColors(std::span<const GRxColor> colors) { Assign(EditExtras().colors, colors); }
void TGxDisplayListMesh::SetConnectivity(std::span<const std::uint32_t> connectivity) {
  Assign(m_arrays.Edit().connectivity, connectivity);
}

// --- Texture coordinates ---------------------------------------------------------------------------------------------

std::vector<GRxTexCoord2>& TGxDisplayListMesh::EditSet(std::int32_t set) {
  TGxMeshArrays::Extras& arrays = EditExtras();
  // Set -1 lies in slot 0, set -2 in slot 1. The count only grows here: writing -2 first makes it
  // 2, and -1 then exists too. Callers have already turned away sets that have no slot.
  if (set < 0) {
    m_transientSets = std::max(m_transientSets, -set);
    return arrays.transientTexCoords[-set - 1];
  }
  // Gaps become empty sets: with one set present, writing set 3 resizes to 4, and sets 1 and 2
  // exist without coordinates.
  if (set >= GetSetCount()) arrays.texCoords.resize(static_cast<std::size_t>(set) + 1);
  return arrays.texCoords[set];
}

void TGxDisplayListMesh::SetTextureCoordinates(std::span<const GRxTexCoord2> coordinates, std::int32_t set) {
  if (set >= -c_transientSets) EditSet(set).assign(coordinates.begin(), coordinates.end());
}

std::optional<std::span<const GRxTexCoord2>> TGxDisplayListMesh::GetTextureCoordinates(std::int32_t set) const {
  if (set < -m_transientSets || set >= GetSetCount()) return std::nullopt;
  return m_arrays.TexCoords(set);
}

void TGxDisplayListMesh::SetTransientSetCount(std::int32_t count) {
  count = std::clamp(count, 0, c_transientSets);
  // Only a lower count clears anything. With a count of 1, slot 1, which is set -2, is emptied and
  // cannot show old coordinates when the count goes up again.
  if (count < m_transientSets)
    for (std::int32_t i = count; i < c_transientSets; ++i) EditExtras().transientTexCoords[i].clear();
  m_transientSets = count;
}

// --- Merging ---------------------------------------------------------------------------------------------------------

void TGxDisplayListMesh::CoalesceMesh(const TGxDisplayListMesh& piece, bool first) {
  // This must be settled before Append, which is told the number of transient sets. Later pieces
  // are appended under what the first one brought, whatever their own counts and scales.
  if (first) {
    if (GetSetCount() != piece.GetSetCount()) EditExtras().texCoords.resize(piece.GetSetCount());
    m_transientSets = piece.m_transientSets;
    piece.GetTextureCoordinateScales(m_scaleU, m_scaleV);
  }
  m_arrays.Append(piece.m_arrays, m_transientSets);
}

void TGxDisplayListMesh::ShareArraysWith(std::span<TGxDisplayListMesh* const> pieces) const {
  std::uint32_t point = 0, index = 0;
  for (TGxDisplayListMesh* piece : pieces) {
    // The offsets rest on the order of appending: after a piece of 4 points and 6 indices at (0,
    // 0), the next begins at (4, 6). A piece left out would make the later ones read the wrong
    // part.
    piece->m_arrays.BecomeSliceOf(m_arrays, point, index);
    point += static_cast<std::uint32_t>(piece->GetPoints().size());
    index += static_cast<std::uint32_t>(piece->GetConnectivity().size());
  }
}

void TGxDisplayListMesh::AddIds(const GRxDisplayListMeshIds& ids, bool) { m_ids.Edit().push_back(ids); }

// --- Drawing, box, picking -------------------------------------------------------------------------------------------

void TGxDisplayListMesh::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  if (GetPoints().empty()) return;
  const auto* aspects = RSe::Cast<TGxMeshAspectsPrimAttr>(attributes->Find(TGxPrimitiveAttrType::MeshAspects));
  // Faces win over edges: without the attribute, or with faces on, only the triangles are drawn.
  // Silhouettes need faces off and edges on.
  if (!aspects || aspects->GetFaces()) return DrawFaces(*graphics->GetDrawTarget());
  std::vector<std::uint32_t> room;
  if (!aspects->GetEdges() || !m_silhouettes) return;
  TGxDrawSilhouettes(*graphics, GetPoints(), GetConnectivity().AsSpan(room),
                     aspects->GetOnlySmooth() ? GetNormals() : GRxDrawTarget::Normals());
}

// A slice is small and seldom drawn by itself, so render lists copy it.
void TGxDisplayListMesh::DrawFaces(GRxDrawTarget& target) const {
  GRxGeometryResource resource = m_arrays.Whole() ? m_arrays.Whole()->Resource() : GRxGeometryResource();
  const auto texCoords = GetTextureCoordinates(target.GetTextureCoordinateSet());
  std::vector<std::uint32_t> room;
  target.DrawIndexedMesh(GetPoints(), GetConnectivity().AsSpan(room), GetNormals(), GetColors(),
                         texCoords.value_or(GRxDrawTarget::TexCoords()), 0, -1, &resource);
}

// Calls f(a, b, c) for the triangles whose corners are all below the count.
template <class F>
static void ForEachTriangle(const TGxConnectivity& corners, std::size_t points, F f) {
  // An incomplete last triangle is passed over: of 8 indices the last 2 are ignored.
  for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
    const std::uint32_t a = corners[i], b = corners[i + 1], c = corners[i + 2];
    if (a < points && b < points && c < points) f(a, b, c);
  }
}

BBox TGxDisplayListMesh::ComputeBox(TGxDLContext*) { return m_arrays.Box(); }

namespace {

// Spares a ray most triangles of a slice, which has neither box nor tree: those whose corners all lie on one side of a
// plane through the ray.
class RaySieve {
 public:
  static constexpr std::size_t c_mostPoints = 256;

  RaySieve(const OlGeLineSeg3d& ray, std::span<const GRxPoint3f> points) {
    const OlGePoint3d start = ray.startPoint();
    const OlGeVector3d along = ray.endPoint() - start;
    // Crossing with an axis parallel to the ray would give zero, hence the choice: a ray along x
    // takes the z axis, one along z the x axis. Across and up become the normals of two planes
    // that contain the ray.
    OlGeVector3d across =
        along.crossProduct(std::abs(along.x) > std::abs(along.z) ? OlGeVector3d::kZAxis : OlGeVector3d::kXAxis);
    OlGeVector3d up = along.crossProduct(across);
    across.normalize(), up.normalize();
    for (std::size_t i = 0; i < points.size(); ++i) {
      const OlGeVector3d offset = OlGePoint3d(points[i]) - start;
      const double x = offset.dotProduct(across), y = offset.dotProduct(up);
      // The tolerance grows with the distance from the start. A point within it gets no bit for
      // that plane, so rounding cannot rule out a triangle that touches the ray.
      const double rounding = 1e-12 * (std::abs(offset.x) + std::abs(offset.y) + std::abs(offset.z));
      m_sides[i] = (x > rounding) | (x < -rounding) << 1 | (y > rounding) << 2 | (y < -rounding) << 3;
    }
  }
  bool MayHit(std::uint32_t a, std::uint32_t b, std::uint32_t c) const {
    // A bit common to all corners means one side. Sides 5, 1 and 9 share bit 1 and are skipped; 1,
    // 2 and 4 share none and go on to the exact test, which may still miss.
    return !(m_sides[a] & m_sides[b] & m_sides[c]);
  }

 private:
  std::array<std::uint8_t, c_mostPoints> m_sides;
};

}  // namespace

static std::int32_t CullingIn(const TGxPrimAttrCtx& attributes) {
  const auto* culling = RSe::Cast<TGxFaceCullingPrimAttr>(attributes.Find(TGxPrimitiveAttrType::FaceCulling));
  return culling ? culling->GetMode() : GRxCulling::Off;
}

bool TGxDisplayListMesh::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  const TGxPickRegion& region = context->Region();
  const std::int32_t culled = region.SeesThroughCulled() ? CullingIn(context->Attributes()) : GRxCulling::Off;
  const std::span points = GetPoints();
  const auto* whole = m_arrays.Whole();
  std::optional<RaySieve> sieve;
  // The sieve needs a single ray, so an area pick does without, and the limit on points is the
  // size of its fixed array.
  if (!whole && !region.IsArea() && points.size() <= RaySieve::c_mostPoints) sieve.emplace(region.Segment(), points);
  TGxPickRegion::Hit nearest;
  const auto ask = [&](const TGxConnectivity& corners) {
    ForEachTriangle(corners, points.size(), [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
      if (!sieve || sieve->MayHit(a, b, c)) region.HitTriangle(points[a], points[b], points[c], nearest, culled);
    });
  };
  if (!whole) ask(GetConnectivity());
  else if (region.MayMeet(whole->Box())) whole->Runs().ForEachReached(region, points, (*whole)->connectivity, 3, ask);
  // A miss leaves the caller's point as it was.
  if (nearest) hit = nearest.point;
  return static_cast<bool>(nearest);
}

bool TGxDisplayListMesh::GetNormalAt(const OlGePoint3d& point, GRxVector3f& normal) const {
  // Cut to the shorter of the two arrays, so that the index found among the points is valid for
  // the normals too. Of equally near vertices the first wins.
  const std::span points = GetPoints().first(std::min(GetPoints().size(), GetNormals().size()));
  if (points.empty()) return false;
  const auto nearest = std::ranges::min_element(
      points, {}, [&](const GRxPoint3f& p) { return (OlGePoint3d(p) - point).dotProduct(OlGePoint3d(p) - point); });
  normal = GetNormals()[static_cast<std::size_t>(nearest - points.begin())];
  return true;
}

void TGxDisplayListMesh::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  TGxFieldsToDump(*this, lines);
  lines.Add(u"Triangles");
  lines.Add(TGxText(GetTriangleCount()));
}

// --- Packed vectors --------------------------------------------------------------------------------------------------

// As subdivision packs directions, so that faces and edges made finer from them meet in the same points.
std::uint32_t TGxDisplayListEnhancedMesh::PackNormal(const GRxVector3f& normal) {
  return GRxEnhancedMeshUtils::PackDirection(normal);
}

GRxVector3f TGxDisplayListEnhancedMesh::UnpackNormal(std::uint32_t packed) {
  return GRxEnhancedMeshUtils::UnpackDirection(packed);
}

// A cube of 1625 steps a side, the most that 32 bits can count, numbered from its middle.
static constexpr std::uint32_t c_steps = 1625, c_half = c_steps / 2;
// The cell of the zero vector: (812 * 1625 + 812) * 1625 + 812 = 2145507812. Subtracting it makes
// zero pack to 0.
static constexpr std::uint32_t c_middle = (c_half * c_steps + c_half) * c_steps + c_half;

std::uint32_t TGxDisplayListEnhancedMesh::PackUV(const GRxVector3f& vector) {
  const auto step = [](float value) {
    return static_cast<std::uint32_t>(std::lround((std::clamp(value, -1.0f, 1.0f) + 1) * c_half));
  };
  // Cells below the middle wrap round as unsigned numbers, and the sum in UnpackUV wraps them
  // back. (0, 0, 1) has the steps 812, 812 and 1624 and packs to 812; unpacked, 1624 / 812 - 1
  // gives 1 again.
  return (step(vector.x) * c_steps + step(vector.y)) * c_steps + step(vector.z) - c_middle;
}

GRxVector3f TGxDisplayListEnhancedMesh::UnpackUV(std::uint32_t packed) {
  const std::uint32_t cell = packed + c_middle;
  const auto value = [](std::uint32_t step) { return static_cast<float>(step) / c_half - 1; };
  return {value(cell / c_steps / c_steps), value(cell / c_steps % c_steps), value(cell % c_steps)};
}
