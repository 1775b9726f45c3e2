/*
 * Draws and picks triangles or segments given by shared arrays of points, indices, colours and
 * texture coordinates. Boxes, drawing and picking start with Derive, which views the arrays, cuts
 * off an incomplete facet and computes the box, and is redone when an array has been replaced.
 * Shading is added to that result by the first draw of triangles. DrawFacets and ColorsFor read
 * m_derived without a check, so Derive must have succeeded before they run.
 */
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxShading.h"
#include "host/scene/lists/TGxSilhouettes.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

RSE_REGISTER_FIELDS(TGxCoordinateSet, RSeCountedObj, RSeField(&Self::m_arrays))
RSE_REGISTER_FIELDS(TGxCoordinateIndexSet, RSeCountedObj, RSeField(&Self::m_arrays))
RSE_REGISTER_FIELDS(TGxColorSet, RSeCountedObj, RSeField(&Self::m_arrays))
RSE_REGISTER_FIELDS(TGxTextureCoordinateSet, RSeCountedObj, RSeField(&Self::m_arrays))

RSE_REGISTER_FIELDS(TGxDisplayListIndexedMesh, TGxDisplayListItem, RSeField(&Self::m_coordinates),
                    RSeField(&Self::m_indices), RSeField(&Self::m_colors), RSeField(&Self::m_texCoords),
                    RSeField(&Self::m_style).Named(u"Style"), RSeField(&Self::m_colorBinding).Named(u"Color binding"),
                    RSeField(&Self::m_silhouettes).Named(u"Silhouettes"))

// --- The sets --------------------------------------------------------------------------------------------------------

void TGxDisplayListIndexedMesh::SetPoints(std::span<const GRxPoint3f> points) {
  // A new set replaces the old one instead of being written into it, so other items that use the
  // old set keep their points.
  m_coordinates = RSe::New<TGxCoordinateSet>(this, points);
}

void TGxDisplayListIndexedMesh::SetIndices(std::span<const std::uint32_t> indices) {
  m_indices = RSe::New<TGxCoordinateIndexSet>(this, indices);
}

void TGxDisplayListIndexedMesh::SetColors(std::span<const GRxColor> colors) {
  m_colors = RSe::New<TGxColorSet>(this, colors);
}

void TGxDisplayListIndexedMesh::SetTextureCoordinates(std::span<const GRxTexCoord2> coordinates) {
  m_texCoords = RSe::New<TGxTextureCoordinateSet>(this, coordinates);
}

bool TGxDisplayListIndexedMesh::HasFacetColors() const {
  // Multiplying keeps the test exact. Four colours fit 12 triangle indices, but not 13 or 14,
  // where dividing would drop the remainder.
  return m_colors && m_indices && m_colors->Get().size() * Corners() == m_indices->Get().size();
}

bool TGxDisplayListIndexedMesh::HasPointColors() const {
  // Any binding but PerFacet counts as per point. With 4 points and 12 indices, 4 colours are
  // taken for those of facets (4 * 3 = 12), while 5 colours pass as point colours (15 is not 12,
  // and 5 >= 4).
  return m_colorBinding != PerFacet && m_colors && m_coordinates && m_colors->Size() >= m_coordinates->Size() &&
         !HasFacetColors();
}

// --- What follows from them ------------------------------------------------------------------------------------------

// Made anew when they change. Render lists keep it, and with it the arrays.
struct TGxDisplayListIndexedMesh::Derived {
  using Owners = std::array<std::shared_ptr<const void>, 3>;
  Owners owners;  // of points, indices and texture coordinates: while they are held here, a change makes new ones
  GRxDrawTarget::Points points;
  GRxDrawTarget::Indices indices;  // of complete facets
  BBox box;
  std::optional<TGxShading> shading;  // from the first draw of triangles on
  TGxPickRuns runs;

  // Scanners mark what they have not seen by points that are no numbers.
  bool IsWhole(std::span<const std::uint32_t> facet) const {
    // The index is checked first, so no point is read beyond the end. One NaN or infinite
    // coordinate makes the sum non-finite, so a single test covers all three.
    return std::ranges::all_of(facet, [this](std::uint32_t index) {
      return index < points.size() && std::isfinite(points[index].x + points[index].y + points[index].z);
    });
  }
};

TGxDisplayListIndexedMesh::Derived* TGxDisplayListIndexedMesh::Derive() const {
  if (!m_coordinates || !m_indices) return nullptr;
  Derived::Owners owners{m_coordinates->Owner(), m_indices->Owner(), m_texCoords ? m_texCoords->Owner() : nullptr};
  // Shared pointers compare by address, so this asks whether the arrays are the same objects,
  // without looking at their contents.
  if (m_derived && m_derived->owners == owners) return m_derived.get();

  // A new object is made rather than the old one refilled, because a resource from an earlier draw
  // may still hold the old one and the spans in it.
  m_derived = std::make_shared<Derived>();
  Derived& derived = *m_derived;
  derived.owners = std::move(owners);
  derived.points = m_coordinates->Get();
  // Integer division drops the rest: 8 triangle indices give 8 / 3 * 3 = 6, which is two facets.
  derived.indices = std::span(m_indices->Get()).first(m_indices->Get().size() / Corners() * Corners());
  // The box grows by the corners of whole facets. Points that no facet uses do not widen it, and
  // without a whole facet it stays empty, which makes OnDraw return early.
  for (std::size_t i = 0; i < derived.indices.size(); i += Corners())
    if (const std::span facet = derived.indices.subspan(i, Corners()); derived.IsWhole(facet))
      for (const std::uint32_t point : facet) derived.box.Extend(OlGePoint3d(derived.points[point]));
  return &derived;
}

// Derive runs first and refreshes m_derived, which is read right after it.
BBox TGxDisplayListIndexedMesh::ComputeBox(TGxDLContext*) { return Derive() ? m_derived->box : BBox(); }

// --- Drawing ---------------------------------------------------------------------------------------------------------

// They look like the edges of bodies, which have the colour in force.
static void DrawSilhouettes(const TGxGraphicsContext& view, TGxPrimAttrCtx& attributes, GRxDrawTarget::Points points,
                            GRxDrawTarget::Indices triangles) {
  GRxDrawTarget* target = view.GetDrawTarget();
  auto* inForce = RSe::Cast<TGxColorMaterialPrimAttr>(attributes.Find(TGxPrimitiveAttrType::ColorMaterial));
  // The colour must be taken before the line below puts a new one into the target. Without a
  // material in force it is the target's own.
  const GRxColor color = view.LineColor(inForce ? inForce->GetColor() : target->GetColor());
  const GRxPushedState state(target);
  TGxColorMaterialPrimAttr(color, 0).ToTarget(*target, attributes);
  TGxDrawSilhouettes(view, points, triangles);
}

void TGxDisplayListIndexedMesh::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  // This call also brings m_derived up to date for the rest of the drawing.
  if (!Derive() || m_derived->box.IsEmpty()) return;
  GRxDrawTarget& target = *graphics->GetDrawTarget();
  const auto* aspects = RSe::Cast<TGxMeshAspectsPrimAttr>(attributes->Find(TGxPrimitiveAttrType::MeshAspects));
  if (IsLines()) {
    // Lines count as edges and triangles as faces. Without mesh aspects in force both are drawn.
    if (!aspects || aspects->GetEdges()) DrawFacets(target);
    return;
  }
  if (!aspects || aspects->GetFaces()) DrawFacets(target);
  if (m_silhouettes && (aspects ? aspects->GetEdges() : graphics->IsRenderStyleOn(TGxRenderStyle::Silhouettes)))
    DrawSilhouettes(*graphics, *attributes, m_derived->points, m_derived->indices);
}

void TGxDisplayListIndexedMesh::DrawFacets(GRxDrawTarget& target) const {
  struct Kept {
    std::shared_ptr<const void> geometry, colorSet;
    std::vector<GRxColor> colors;
  };
  // The resource gets one owner for what the spans below point into: the derived geometry, the
  // colour array of the set, and the vector for colours that ColorsFor has to make. A local vector
  // would be gone when this method returns.
  const auto kept = std::make_shared<Kept>(m_derived, m_colors ? m_colors->Owner() : nullptr);
  GRxGeometryResource resource(kept, m_derived->box);
  GRxDrawTarget::Points points = m_derived->points;
  GRxDrawTarget::Indices indices = m_derived->indices;
  if (IsLines()) {
    const auto draw = m_style == Segments ? &GRxDrawTarget::DrawLineSet : &GRxDrawTarget::DrawLineMesh;
    return (target.*draw)(points, indices, {}, ColorsFor(points.size(), kept->colors), {}, 0, -1, &resource);
  }

  std::optional<TGxShading>& shading = m_derived->shading;
  // Built once for each Derived. New texture coordinates need no extra test, since their owner is
  // among those that Derive compares.
  if (!shading) shading.emplace(points, indices, m_texCoords ? m_texCoords->Get() : GRxDrawTarget::TexCoords());
  // Points and indices change over together, because the shading's indices count its own vertices.
  // This can also change the number of vertices, so the colours are asked for afterwards.
  if (!shading->vertices.empty()) points = shading->vertices, indices = shading->indices;
  target.DrawIndexedMesh(points, indices, shading->normals, ColorsFor(points.size(), kept->colors), shading->texCoords,
                         0, -1, &resource);
}

// Draw targets take exactly as many colours as there are vertices for theirs, and any other number for those of facets.
std::span<const GRxColor> TGxDisplayListIndexedMesh::ColorsFor(std::size_t vertices,
                                                               std::vector<GRxColor>& made) const {
  if (!m_colors) return {};
  const std::span<const GRxColor> colors = m_colors->Get();
  if (m_colorBinding == PerFacet) {
    // A count that happens to equal the number of vertices would be read as vertex colours.
    // Repeating the last colour avoids that and changes no facet: 4 colours for 4 vertices become
    // 5.
    if (colors.size() != vertices) return colors;
    made.assign(colors.begin(), colors.end());
    made.push_back(colors.back());
    return made;
  }

  if (!HasPointColors()) return {};
  const std::size_t points = m_derived->points.size();
  // Surplus colours are cut off, since the target wants the exact number.
  if (vertices == points) return colors.first(points);
  made.resize(vertices);
  // Position i means the same corner in both index arrays. If it holds 2 in the mesh and 9 in the
  // shading, vertex 9 gets the colour of point 2, so all vertices made from one point share its
  // colour.
  for (std::size_t i = 0; i < m_derived->indices.size(); ++i)
    if (const std::uint32_t vertex = m_derived->shading->indices[i]; vertex < vertices)
      made[vertex] = colors[m_derived->indices[i]];
  return made;
}

// --- Picking ---------------------------------------------------------------------------------------------------------

bool TGxDisplayListIndexedMesh::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  const TGxPickRegion& region = context->Region();
  Derived* derived = Derive();
  // The box is tested first, which spares the facets of items that the region cannot meet.
  if (!derived || !region.MayMeet(derived->box)) return false;

  const GRxDrawTarget::Points points = derived->points;
  // One hit is carried through all runs, so triangles of different runs compete with each other.
  TGxPickRegion::Hit nearest;
  if (IsLines()) derived->runs.HitCurves(region, points, derived->indices, nearest);
  else
    derived->runs.ForEachReached(region, points, derived->indices, 3, [&](std::span<const std::uint32_t> run) {
      // The runs are asked for with 3 indices to a facet, so they are stepped through by
      // triangles.
      for (std::size_t i = 0; i < run.size(); i += 3)
        if (derived->IsWhole(run.subspan(i, 3)))
          region.HitTriangle(points[run[i]], points[run[i + 1]], points[run[i + 2]], nearest);
    });
  // On a miss the caller's point stays as it was.
  if (nearest) hit = nearest.point;
  return static_cast<bool>(nearest);
}

void TGxDisplayListIndexedMesh::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  TGxFieldsToDump(*this, lines);
}
