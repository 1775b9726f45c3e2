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

template <>
struct RSeRow<TGxDisplayListMesh> {
  using Parent = TGxDisplayListItem;
  static constexpr UTxLiteralStr name = u"TGxDisplayListMesh";
  static constexpr std::tuple fields{RSeField(&TGxDisplayListMesh::m_arrays), RSeField(&TGxDisplayListMesh::m_scaleU),
                                     RSeField(&TGxDisplayListMesh::m_scaleV),
                                     RSeField(&TGxDisplayListMesh::m_silhouettes).Named(u"Silhouettes"),
                                     RSeField(&TGxDisplayListMesh::m_ids)};
};
RSE_REGISTER(TGxDisplayListMesh)

template <>
struct RSeRow<TGxDisplayListEnhancedMesh> {
  using Parent = TGxDisplayListMesh;
  static constexpr UTxLiteralStr name = u"TGxDisplayListEnhancedMesh";
  static constexpr std::tuple fields{RSeField(&TGxDisplayListEnhancedMesh::m_curvatures),
                                     RSeField(&TGxDisplayListEnhancedMesh::m_edgeFlags),
                                     RSeField(&TGxDisplayListEnhancedMesh::m_edgeNormals)};
};
RSE_REGISTER(TGxDisplayListEnhancedMesh)

// --- Filling ---------------------------------------------------------------------------------------------------------

void TGxDisplayListMesh::SetCounts(std::int32_t points, std::int32_t indices, bool) {
  Arrays& arrays = m_arrays.Edit();
  if (points > 0) arrays.points.reserve(points), arrays.normals.reserve(points);
  if (indices > 0) arrays.connectivity.reserve(indices);
}

void TGxDisplayListMesh::AddPoint(const OlGePoint3d& point) { m_arrays.Edit().points.emplace_back(point); }
void TGxDisplayListMesh::AddNormal(const OlGeVector3d& normal) { m_arrays.Edit().normals.emplace_back(normal); }
void TGxDisplayListMesh::AddColor(const GRxColor& color) { m_arrays.Edit().colors.push_back(color); }
void TGxDisplayListMesh::AddConnectivity(std::uint32_t vertex) { m_arrays.Edit().connectivity.push_back(vertex); }
void TGxDisplayListMesh::AddPrimLen(std::int32_t length) { m_arrays.Edit().primLens.push_back(length); }

void TGxDisplayListMesh::AddTextureCoordinate(float u, float v, std::int32_t set) {
  if (set >= -c_transientSets) EditSet(set).push_back({u, v});
}

void TGxDisplayListMesh::ReplaceConnectivity(std::int32_t position, std::uint32_t vertex) {
  if (position >= 0 && static_cast<std::size_t>(position) < GetConnectivity().size())
    m_arrays.Edit().connectivity[position] = vertex;
}

void TGxDisplayListMesh::Trim() {
  Arrays& arrays = m_arrays.Edit();
  Arrays::ForEach(arrays, [](auto& array) { array.shrink_to_fit(); });
}

template <class E, class S>
static void Assign(std::vector<E>& to, std::span<const S> from) {
  to.clear();
  to.reserve(from.size());
  for (const S& value : from) to.emplace_back(value);
}

void TGxDisplayListMesh::SetPoints(std::span<const GRxPoint3f> points) { Assign(m_arrays.Edit().points, points); }
void TGxDisplayListMesh::SetPoints(std::span<const OlGePoint3d> points) { Assign(m_arrays.Edit().points, points); }
void TGxDisplayListMesh::SetNormals(std::span<const GRxVector3f> normals) { Assign(m_arrays.Edit().normals, normals); }
void TGxDisplayListMesh::SetNormals(std::span<const OlGeVector3d> normals) { Assign(m_arrays.Edit().normals, normals); }
void TGxDisplayListMesh::SetColors(std::span<const GRxColor> colors) { Assign(m_arrays.Edit().colors, colors); }
void TGxDisplayListMesh::SetConnectivity(std::span<const std::uint32_t> connectivity) {
  Assign(m_arrays.Edit().connectivity, connectivity);
}
void TGxDisplayListMesh::SetPrimLens(std::span<const std::int32_t> lengths) {
  Assign(m_arrays.Edit().primLens, lengths);
}

// --- Texture coordinates ---------------------------------------------------------------------------------------------

std::vector<GRxTexCoord2>& TGxDisplayListMesh::EditSet(std::int32_t set) {
  Arrays& arrays = m_arrays.Edit();
  if (set < 0) {
    m_transientSets = std::max(m_transientSets, -set);
    return arrays.transientTexCoords[-set - 1];
  }
  if (set >= GetSetCount()) arrays.texCoords.resize(static_cast<std::size_t>(set) + 1);
  return arrays.texCoords[set];
}

void TGxDisplayListMesh::SetTextureCoordinates(std::span<const GRxTexCoord2> coordinates, std::int32_t set) {
  if (set >= -c_transientSets) EditSet(set).assign(coordinates.begin(), coordinates.end());
}

const std::vector<GRxTexCoord2>* TGxDisplayListMesh::GetTextureCoordinates(std::int32_t set) const {
  if (set < -m_transientSets || set >= GetSetCount()) return nullptr;
  return set < 0 ? &m_arrays->transientTexCoords[-set - 1] : &m_arrays->texCoords[set];
}

void TGxDisplayListMesh::SetTransientSetCount(std::int32_t count) {
  count = std::clamp(count, 0, c_transientSets);
  if (count < m_transientSets)
    for (std::int32_t i = count; i < c_transientSets; ++i) m_arrays.Edit().transientTexCoords[i].clear();
  m_transientSets = count;
}

// --- Merging ---------------------------------------------------------------------------------------------------------

// Keeps an array in step with the points: one entry each, or none at all.
template <class E>
static void Append(std::vector<E>& merged, std::size_t mergedPoints, const std::vector<E>& piece,
                   std::size_t piecePoints) {
  if (merged.empty() && piece.empty()) return;
  merged.resize(mergedPoints);
  merged.insert(merged.end(), piece.begin(), piece.end());
  merged.resize(mergedPoints + piecePoints);
}

void TGxDisplayListMesh::CoalesceMesh(const TGxDisplayListMesh& piece, bool first) {
  const TGxSharedArrays<Arrays> source = piece.m_arrays;  // holds them, also when a mesh is merged into itself
  Arrays& merged = m_arrays.Edit();
  const std::size_t before = merged.points.size(), added = source->points.size();

  merged.points.insert(merged.points.end(), source->points.begin(), source->points.end());
  Append(merged.normals, before, source->normals, added);
  Append(merged.colors, before, source->colors, added);
  merged.primLens.insert(merged.primLens.end(), source->primLens.begin(), source->primLens.end());
  merged.connectivity.reserve(merged.connectivity.size() + source->connectivity.size());
  for (const std::uint32_t vertex : source->connectivity)
    merged.connectivity.push_back(vertex + static_cast<std::uint32_t>(before));

  if (first) {
    merged.texCoords.resize(source->texCoords.size());
    m_transientSets = piece.m_transientSets;
    piece.GetTextureCoordinateScales(m_scaleU, m_scaleV);
  }
  const std::vector<GRxTexCoord2> none;
  for (std::size_t set = 0; set < merged.texCoords.size(); ++set)
    Append(merged.texCoords[set], before, set < source->texCoords.size() ? source->texCoords[set] : none, added);
  for (std::int32_t set = 0; set < m_transientSets; ++set)
    Append(merged.transientTexCoords[set], before, source->transientTexCoords[set], added);
}

void TGxDisplayListMesh::AddIds(const GRxDisplayListMeshIds& ids, bool) { m_ids.push_back(ids); }

// --- Drawing, box, picking -------------------------------------------------------------------------------------------

void TGxDisplayListMesh::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  const Arrays& arrays = *m_arrays;
  if (arrays.points.empty()) return;
  GRxDrawTarget& target = *graphics->GetDrawTarget();

  const auto* aspects = dynamic_cast<TGxMeshAspectsPrimAttr*>(attributes->Find(TGxPrimitiveAttrType::MeshAspects));
  if (aspects && !aspects->GetFaces()) {
    if (aspects->GetEdges() && m_silhouettes) TGxDrawSilhouettes(*graphics, arrays.points, arrays.connectivity);
    return;
  }
  GRxGeometryResource resource = m_arrays.Resource();
  const auto* texCoords = GetTextureCoordinates(target.GetTextureCoordinateSet());
  target.DrawIndexedMesh(arrays.points, arrays.connectivity, arrays.normals, arrays.colors,
                         texCoords ? GRxDrawTarget::TexCoords(*texCoords) : GRxDrawTarget::TexCoords(), 0, -1,
                         &resource);
}

template <class F>
void TGxDisplayListMesh::ForEachTriangle(std::span<const std::uint32_t> connectivity, F f) const {
  const std::size_t points = m_arrays->points.size();
  for (std::size_t i = 0; i + 2 < connectivity.size(); i += 3) {
    const std::uint32_t a = connectivity[i], b = connectivity[i + 1], c = connectivity[i + 2];
    if (a < points && b < points && c < points) f(a, b, c);
  }
}

BBox TGxDisplayListMesh::ComputeBox(TGxDLContext*) { return m_arrays.Box(m_arrays->points); }

bool TGxDisplayListMesh::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  const TGxPickRegion& region = context->Region();
  if (!region.MayMeet(m_arrays.Box(m_arrays->points))) return false;
  const auto& points = m_arrays->points;
  TGxPickRegion::Hit nearest;
  m_arrays.Runs().ForEachReached(region, points, GetConnectivity(), 3, [&](std::span<const std::uint32_t> run) {
    ForEachTriangle(run, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
      region.HitTriangle(points[a], points[b], points[c], nearest);
    });
  });
  if (nearest) hit = nearest.point;
  return static_cast<bool>(nearest);
}

bool TGxDisplayListMesh::GetNormalAt(const OlGePoint3d& point, GRxVector3f& normal) const {
  const auto& points = m_arrays->points;
  const std::size_t count = std::min(points.size(), m_arrays->normals.size());
  if (!count) return false;
  const auto distance = [&](const GRxPoint3f& p) {
    return (OlGePoint3d(p) - point).dotProduct(OlGePoint3d(p) - point);
  };
  const auto nearest = std::min_element(points.begin(), points.begin() + static_cast<std::ptrdiff_t>(count),
                                        [&](const auto& a, const auto& b) { return distance(a) < distance(b); });
  normal = m_arrays->normals[nearest - points.begin()];
  return true;
}

void TGxDisplayListMesh::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  TGxFieldsToDump(*this, lines);
  lines.Add(u"Triangles");
  lines.Add(TGxText(GetTriangleCount()));
}

void TGxDisplayListMesh::ReleaseCachedGeometry(GRxGeometryResourceList* resources) {
  m_hasCachedGeometry = false;
  TGxDisplayListItem::ReleaseCachedGeometry(resources);
}

void TGxDisplayListMeshAction::Apply(const TGxDisplayListMesh& mesh) {
  mesh.ForEachTriangle(mesh.GetConnectivity(),
                       [this](std::uint32_t a, std::uint32_t b, std::uint32_t c) { OnTriangle(a, b, c); });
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
static constexpr std::uint32_t c_middle = (c_half * c_steps + c_half) * c_steps + c_half;

std::uint32_t TGxDisplayListEnhancedMesh::PackUV(const GRxVector3f& vector) {
  const auto step = [](float value) {
    return static_cast<std::uint32_t>(std::lround((std::clamp(value, -1.0f, 1.0f) + 1) * c_half));
  };
  return (step(vector.x) * c_steps + step(vector.y)) * c_steps + step(vector.z) - c_middle;
}

GRxVector3f TGxDisplayListEnhancedMesh::UnpackUV(std::uint32_t packed) {
  const std::uint32_t cell = packed + c_middle;
  const auto value = [](std::uint32_t step) { return static_cast<float>(step) / c_half - 1; };
  return {value(cell / c_steps / c_steps), value(cell / c_steps % c_steps), value(cell % c_steps)};
}
