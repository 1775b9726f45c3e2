/*
 * Passes facet picking and brushing on to a selector made for the owner, and answers fitting
 * requests, remembering the results of those of type Any. InitializeMeshFacetSelector has to come
 * first: without a selector the brush calls do nothing and the direct picks answer false. Fitting
 * does not need the selector.
 */
#include "modelnodes/mesh/TGxMeshSelectData.h"

#include "host/framework/services/IFxMeshUtil.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"

#include <algorithm>

// The owner stays, so InitializeMeshFacetSelector can make a new selector afterwards.
void TGxMeshSelectData::Destory() {
  m_selector.reset();
  m_fits.clear();
}

void TGxMeshSelectData::InitializeMeshFacetSelector() {
  if (!m_owner) return;
  // The first call only creates. If that gives null, the next call tries again.
  if (!m_selector) return m_selector.reset(m_owner->CreateFacetSelector());
  IFxMeshUtil* meshes = IFxMeshUtil::Find();
  MIxBlendrixBody* body = meshes ? meshes->GetMeshBody(m_owner) : nullptr;
  // The selector is kept while the body is the same. Without the mesh service body is null, which
  // also counts as a change if the selector had one.
  if (body != m_selector->GetBody()) m_selector->ResetSelector(body);
}

void TGxMeshSelectData::BeginFacetSelection(const MIxFacetSelectorData& brush) {
  if (m_selector) m_selector->BeginFacetSelection(brush);
}
void TGxMeshSelectData::ContinueFaceSelection(const OlGePoint3d& from, const OlGeVector3d& direction) {
  if (m_selector) m_selector->ContinueFaceSelection(from, direction);
}
void TGxMeshSelectData::ApplyFaceSelection(bool add) {
  if (m_selector) m_selector->ApplyFaceSelection(add);
}
void TGxMeshSelectData::EndFaceSelection() {
  if (m_selector) m_selector->EndFaceSelection();
}
void TGxMeshSelectData::GetBrushedTriangles(std::vector<std::uint32_t>& triangles) {
  // Without a selector the caller's list is not emptied.
  if (m_selector) m_selector->GetBrushedTriangles(triangles);
}

bool TGxMeshSelectData::DirectSelectTriangle(const OlGePoint3d& from, const OlGeVector3d& direction,
                                             std::uint32_t& triangle) {
  return m_selector && m_selector->DirectSelectFacet(from, direction, triangle);
}
bool TGxMeshSelectData::DirectSelectTriangles(const OlGePoint3d& from, const OlGeVector3d& direction,
                                              std::vector<std::uint32_t>& triangles) {
  return m_selector && m_selector->DirectSelectFacets(from, direction, triangles);
}

// --- Fitting ---------------------------------------------------------------------------------------------------------

const MIxMeshFittingData* TGxMeshSelectData::FindFit(std::vector<std::uint32_t> seeds) const {
  std::ranges::sort(seeds);
  // std::ranges::includes counts repeats, so 5, 5 would not be found in a fit with a single 5.
  seeds.erase(std::unique(seeds.begin(), seeds.end()), seeds.end());
  for (const MIxMeshFittingData& fit : m_fits) {
    std::vector<std::uint32_t> known = fit.seeds;
    std::ranges::sort(known);
    // Both lists must be sorted for this test. Seeds 7, 3 match a fit made from 9, 3, 7, but 3, 8
    // do not. The oldest match wins.
    if (fit.type == MIxMesh::Any && std::ranges::includes(known, seeds)) return &fit;
  }
  return nullptr;
}

bool TGxMeshSelectData::FittingMeshGeometry(MIxMesh::MeshFittingType type, const std::vector<std::uint32_t>& seeds,
                                            const OlGePoint3d& point, double tolerance, MIxMeshFittingData& fit) {
  // Must precede the lookup, as an empty set is included in every other and would match any
  // remembered fit.
  if (seeds.empty()) return false;
  if (const MIxMeshFittingData* known = type == MIxMesh::Any ? FindFit(seeds) : nullptr) {
    // Copied at once, because the pointer leads into m_fits. Point and tolerance play no part in
    // the match, so the caller gets those of the earlier fit.
    fit = *known;
    return true;
  }

  IFxMeshUtil* meshes = IFxMeshUtil::Find();
  if (!meshes || !m_owner) return false;
  const RSeRef<MIxPartition> partition = meshes->GetPartition(RSe::DatabaseOf(m_owner));
  if (!MIxMeshUtil::QuickfittingMeshGeometry(partition, type, seeds, point, tolerance, meshes->GetMeshBody(m_owner),
                                             fit))
    return false;
  // Fits of a specific type are answered but not remembered.
  if (type != MIxMesh::Any) return true;

  // FindFit compares these seeds, so they must be in place before the fit is stored.
  fit.seeds = seeds;
  fit.closestPoint = point;
  fit.tolerance = tolerance;
  m_fits.push_back(fit);
  MarkChanged();
  return true;
}
