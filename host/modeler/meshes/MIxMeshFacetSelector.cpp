/*
 * Picks triangles with rays, one at a time or by brush strokes. Each ray goes through HitsOn,
 * which turns a missing body or mesh into an empty list. Dabs pile up in m_stroke, unsorted and
 * with repeats, until ApplyFaceSelection merges them into m_brushed, which has to stay sorted for
 * the set operations. Both lists hold triangle numbers, which mean something only for the body in
 * m_body.
 */
#include "host/modeler/meshes/MIxMeshFacetSelector.h"

#include "host/modeler/meshes/QMFacets.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"

#include <algorithm>
#include <iterator>

using QMM::Facets;

static Facets* FacetsOf(MIxBlendrixBody* body) {
  return body && body->GetMesh() ? &Facets::Of(*body->GetMesh()) : nullptr;
}

static std::vector<Facets::Hit> HitsOn(MIxBlendrixBody* body, const OlGePoint3d& from, const OlGeVector3d& direction) {
  Facets* facets = FacetsOf(body);
  return facets ? facets->Along(from, direction) : std::vector<Facets::Hit>();
}

void MIxMeshFacetSelector::BeginFacetSelection(const MIxFacetSelectorData& brush) {
  m_brush = brush;
  m_stroke.clear();
  m_brushed.clear();
}

void MIxMeshFacetSelector::ContinueFaceSelection(const OlGePoint3d& from, const OlGeVector3d& direction) {
  const std::vector<Facets::Hit> hits = HitsOn(m_body, from, direction);
  if (hits.empty()) return;
  // A hit proves that there is a body with a mesh, so the pointer is not null here.
  Facets& facets = *FacetsOf(m_body);
  const OlGePoint3d centre = from + direction * hits.front().distance;
  const std::vector<std::uint32_t> dab =
      facets.Spread({&hits.front().triangle, 1}, [&](std::uint32_t brushed, std::uint32_t next) {
        const auto [a, b, c] = facets.Corners(next);
        // Only the triangle's middle counts: corners (0,0), (3,0) and (0,3) give (1,1). A large
        // triangle that the brush merely touches fails the test.
        return centre.distanceTo(a + ((b - a) + (c - a)) / 3) <= m_brush.radius &&
               !facets.BendsMoreThan(m_brush.creaseAngle, brushed, next);
      });
  m_stroke.insert(m_stroke.end(), dab.begin(), dab.end());
}

void MIxMeshFacetSelector::ApplyFaceSelection(bool add) {
  // Dabs overlap, and the set operations need sorted input. With 2 5 brushed, a stroke of 5 3 5
  // becomes 3 5; adding it gives 2 3 5, taking it away leaves 2.
  std::ranges::sort(m_stroke);
  m_stroke.erase(std::unique(m_stroke.begin(), m_stroke.end()), m_stroke.end());
  std::vector<std::uint32_t> brushed;
  if (add) std::ranges::set_union(m_brushed, m_stroke, std::back_inserter(brushed));
  else std::ranges::set_difference(m_brushed, m_stroke, std::back_inserter(brushed));
  m_brushed = std::move(brushed);
  m_stroke.clear();
}

void MIxMeshFacetSelector::EndFaceSelection() { m_stroke.clear(); }

void MIxMeshFacetSelector::GetBrushedTriangles(std::vector<std::uint32_t>& triangles) { triangles = m_brushed; }

bool MIxMeshFacetSelector::DirectSelectFacet(const OlGePoint3d& from, const OlGeVector3d& direction,
                                             std::uint32_t& triangle) {
  const std::vector<Facets::Hit> hits = HitsOn(m_body, from, direction);
  // Without a hit the caller's number stays as it was.
  if (!hits.empty()) triangle = hits.front().triangle;
  return !hits.empty();
}

bool MIxMeshFacetSelector::DirectSelectFacets(const OlGePoint3d& from, const OlGeVector3d& direction,
                                              std::vector<std::uint32_t>& triangles) {
  triangles.clear();
  for (const Facets::Hit& hit : HitsOn(m_body, from, direction)) triangles.push_back(hit.triangle);
  return !triangles.empty();
}

void MIxMeshFacetSelector::ResetSelector(MIxBlendrixBody* body) {
  m_body = body;
  // The numbers belong to the former mesh. The brush itself is kept.
  m_stroke.clear();
  m_brushed.clear();
}
