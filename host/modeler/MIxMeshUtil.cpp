/*
 * Cuts meshes into flat sections, copies points and indices into plain arrays, joins open borders
 * and passes fitting requests to an installed function. A section is worked out in the plane's own
 * two coordinates: the mesh gives loops, the polygon's edges clip them, and filling turns what is
 * left into triangles. The fitting function is the one state that calls share here.
 */
#include "host/modeler/MIxMeshUtil.h"

#include "host/modeler/MIxCut.h"
#include "host/modeler/MIxMeshFacetSelector.h"
#include "host/modeler/QMMesh.h"
#include "host/modeler/QMTxBlendrixBody.h"
#include "host/runtime/RSeRow.h"

#include <algorithm>
#include <atomic>
#include <numeric>

template <>
struct RSeRow<MIxMeshFittingData> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"MIxMeshFittingData";
  static constexpr bool storesNothing = true;
};
RSE_REGISTER_VALUE(MIxMeshFittingData)

bool MIxMeshUtil::CrossSection(QMTxBlendrixBody* source, QMTxBlendrixBody*& result, QMTxBlendrixContext* context,
                               const OlGeVector3d& normal, std::span<const OlGePoint3d> polygon, bool& fallback) {
  result = nullptr;
  fallback = false;
  // The length test is a negation so that a length that is not a number is refused too.
  if (!source || polygon.size() < 3 || !(normal.length() > 0)) return false;

  // Stays empty when the source has no mesh, which still counts as success.
  auto flat = std::make_unique<QMM::MESH>();
  if (const QMM::MESH* mesh = source->GetMesh()) {
    const OlGePlane plane(polygon.front(), normal);
    std::vector<MIxLoop> loops;
    if (!MIxIntersect(*mesh, plane, loops)) {
      fallback = true;
      return false;
    }
    OlGePoint3d origin;
    OlGeVector3d u, v;
    plane.getCoordSystem(origin, u, v);
    MIxLoop limits;
    for (const OlGePoint3d& corner : polygon)
      limits.push_back({(corner - origin).dotProduct(u), (corner - origin).dotProduct(v)});
    // The polygon can come out clockwise in u and v; turning it round gives the clipping one
    // direction whatever the axes.
    if (MIxAreaOf(limits) < 0) std::reverse(limits.begin(), limits.end());
    for (std::size_t i = 0; i < limits.size(); ++i) MIxClip(loops, limits[i], limits[(i + 1) % limits.size()]);
    flat->size = mesh->size;
    MIxFill(std::move(loops), plane, *flat);
  }
  result = new QMTxBlendrixBody(context);
  result->SetMesh(std::move(flat));
  return true;
}

namespace {

void CopyPoints(const QMM::MESH& mesh, std::vector<float>& values) {
  values.clear();
  values.reserve(3 * mesh.points.size());
  for (const OlGePoint3d& p : mesh.points)
    for (double coordinate : {p.x, p.y, p.z}) values.push_back(static_cast<float>(coordinate));
}

}  // namespace

bool MIxMeshUtil::GetMeshData(QMM::MESH* mesh, std::vector<float>& values, std::vector<std::uint32_t>& triangles) {
  if (!mesh) return false;
  CopyPoints(*mesh, values);
  triangles = mesh->triangles;
  return true;
}

bool MIxMeshUtil::GetMeshOutlines(QMM::CONTEXT*, QMM::MESH* mesh, std::vector<float>& values,
                                  std::vector<std::uint32_t>& segments) {
  if (!mesh || mesh->loopEnds.empty()) return false;
  CopyPoints(*mesh, values);
  segments.clear();
  segments.reserve(2 * mesh->points.size());
  std::uint32_t first = 0;
  for (std::uint32_t end : mesh->loopEnds) {
    // With loop ends 4 and 7 this gives 0-1, 1-2, 2-3, then 4-5, 5-6 and the closing 6-4; the
    // first loop's own closing segment, 3-0, is held back to the end.
    for (std::uint32_t i = first; i + 1 < end; ++i) segments.insert(segments.end(), {i, i + 1});
    if (first > 0) segments.insert(segments.end(), {end - 1, first});
    first = end;
  }
  segments.insert(segments.end(), {mesh->loopEnds.front() - 1, 0});
  return true;
}

void MIxMeshUtil::CloseCracks(QMTxBlendrixBody& body) {
  QMM::MESH* mesh = body.GetMesh();
  if (!mesh) return;
  // Narrow cracks first: what closes at a small distance must not collapse at a large one. Of the box's diagonal.
  for (double distance : {1e-5, 1e-4, 1e-3}) {
    // Searched anew in each pass, since the one before may have joined some of them.
    const std::vector<std::uint32_t> open = QMM::FindOpenPoints(*mesh);
    if (open.empty()) return;
    std::vector<OlGePoint3d> points;
    for (std::uint32_t index : open) points.push_back(mesh->points[index]);
    const std::vector<std::uint32_t> equal = QMM::FindEqualPoints(points, distance * mesh->size);
    std::vector<std::uint32_t> replacement(mesh->points.size());
    std::iota(replacement.begin(), replacement.end(), 0);
    // The matches are positions in the open list, so both sides go through it to reach the mesh's
    // points: with open points 4 and 9 and matches 0 and 0, point 9 becomes 4.
    for (std::size_t i = 0; i < open.size(); ++i) replacement[open[i]] = open[equal[i]];
    QMM::ReplacePoints(*mesh, replacement);
  }
}

namespace {

std::atomic<MIxMeshUtil::FittingAnswer> s_fittingAnswer = nullptr;

}  // namespace

bool MIxMeshUtil::QuickfittingMeshGeometry(const RSeRef<MIxPartition>&, MIxMesh::MeshFittingType type,
                                           std::span<const std::uint32_t> seeds, const OlGePoint3d&, double,
                                           MIxBlendrixBody*, MIxMeshFittingData& out) {
  // Read once, so that the test and the call see the same function even if another thread replaces
  // it in between.
  const FittingAnswer answer = s_fittingAnswer;
  return answer && answer(type, seeds, out);
}

void MIxMeshUtil::SetFittingAnswer(FittingAnswer answer) { s_fittingAnswer = answer; }
