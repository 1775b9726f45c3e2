/*
 * Cuts bodies by a plane, hands meshes out as plain arrays and closes cracks. CrossSection gets
 * the loops of the cut from MIxCut, clips them to a convex polygon and fills them into the mesh of
 * a new body; for a scan it clips the outline too. GetMeshOutlines later prefers such an outline
 * to the borders of the filled loops. CloseCracks works in place on the body's own mesh.
 */
#include "host/modeler/meshes/MIxMeshUtil.h"

#include "host/modeler/meshes/MIxCut.h"
#include "host/modeler/meshes/QMMesh.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"

#include <algorithm>
#include <numeric>

// Keeps what lies in a convex polygon of segments in its plane, two points each.
static void ClipSegments(std::vector<OlGePoint3d>& ends, std::span<const OlGePoint3d> polygon) {
  OlGeVector3d toInside;
  for (const OlGePoint3d& corner : polygon) toInside += (corner - polygon[0]) / static_cast<double>(polygon.size());
  for (std::size_t side = 0; side < polygon.size(); ++side) {
    const OlGeVector3d along = polygon[(side + 1) % polygon.size()] - polygon[side];
    // The part of the way to the polygon's middle that is square to the side, so the polygon may
    // run either way round. For a side from (0,0) to (2,0) and a middle of (1,1) it is (0,4). Its
    // length does not matter, since only signs and ratios are used.
    const OlGeVector3d inward = along.crossProduct(polygon[0] + toInside - polygon[side]).crossProduct(along);
    std::vector<OlGePoint3d> kept;
    for (std::size_t i = 0; i + 1 < ends.size(); i += 2) {
      OlGePoint3d a = ends[i], b = ends[i + 1];
      const double atA = (a - polygon[side]).dotProduct(inward), atB = (b - polygon[side]).dotProduct(inward);
      if (atA < 0 && atB < 0) continue;
      // The signs differ, so the divisor is not 0. With -1 at a and 3 at b, a moves a quarter of
      // the way to b.
      if (atA < 0 || atB < 0) (atA < 0 ? a : b) = a + (b - a) * (atA / (atA - atB));
      kept.insert(kept.end(), {a, b});
    }
    ends = std::move(kept);
  }
}

bool MIxMeshUtil::CrossSection(QMTxBlendrixBody* source, QMTxBlendrixBody*& result, QMTxBlendrixContext* context,
                               const OlGeVector3d& normal, std::span<const OlGePoint3d> polygon, bool& fallback) {
  result = nullptr;
  fallback = false;
  // The outputs are already reset, so bad input returns false without fallback. Only an open mesh
  // that is no scan sets it.
  if (!source || polygon.size() < 3 || !(normal.length() > 0)) return false;

  auto flat = std::make_unique<QMM::MESH>();
  if (const QMM::MESH* mesh = source->GetMesh()) {
    const OlGePlane plane(polygon.front(), normal);
    std::vector<MIxLoop> loops;
    if (mesh->isScan) {
      MIxIntersectScan(*mesh, plane, loops, flat->outline);
      ClipSegments(flat->outline, polygon);
    } else if (!MIxIntersect(*mesh, plane, loops)) {
      fallback = true;
      return false;
    }
    OlGePoint3d origin;
    OlGeVector3d u, v;
    plane.getCoordSystem(origin, u, v);
    MIxLoop limits;
    for (const OlGePoint3d& corner : polygon)
      limits.push_back({(corner - origin).dotProduct(u), (corner - origin).dotProduct(v)});
    // MIxClip keeps what is left of a line, so the limits must run counter-clockwise. Corners
    // (0,0), (0,1), (1,1) have an area of -0.5 and are reversed.
    if (MIxAreaOf(limits) < 0) std::reverse(limits.begin(), limits.end());
    for (std::size_t i = 0; i < limits.size(); ++i) MIxClip(loops, limits[i], limits[(i + 1) % limits.size()]);
    // MIxFill sets no size, yet tolerances such as those of CloseCracks are measured by it.
    flat->size = mesh->size;
    MIxFill(std::move(loops), plane, *flat);
  }
  // Created after the last step that can return false, so a failure leaves result null. A source
  // without a mesh gets here too and yields an empty one.
  result = new QMTxBlendrixBody(context);
  result->SetMesh(std::move(flat));
  return true;
}

namespace {

void CopyPoints(const std::vector<OlGePoint3d>& points, std::vector<float>& values) {
  values.clear();
  values.reserve(3 * points.size());
  for (const OlGePoint3d& p : points)
    for (double coordinate : {p.x, p.y, p.z}) values.push_back(static_cast<float>(coordinate));
}

}  // namespace

bool MIxMeshUtil::GetMeshData(QMM::MESH* mesh, std::vector<float>& values, std::vector<std::uint32_t>& triangles) {
  if (!mesh) return false;
  CopyPoints(mesh->points, values);
  triangles = mesh->triangles;
  return true;
}

bool MIxMeshUtil::GetMeshOutlines(QMM::CONTEXT*, QMM::MESH* mesh, std::vector<float>& values,
                                  std::vector<std::uint32_t>& segments) {
  if (mesh && !mesh->outline.empty()) {
    CopyPoints(mesh->outline, values);
    segments.resize(mesh->outline.size());
    std::iota(segments.begin(), segments.end(), 0);
    // The list ends with a pair that leads to point 0, as it does for loops below. Here that pair
    // has no length: four points give 0 1 2 3 0 0.
    segments.insert(segments.end(), {0, 0});
    return true;
  }
  if (!mesh || mesh->loopEnds.empty()) return false;
  CopyPoints(mesh->points, values);
  segments.clear();
  segments.reserve(2 * mesh->points.size());
  std::uint32_t first = 0;
  // The first loop's closing segment is held back to be the last. Loop ends 4 and 7 give 01 12 23,
  // 45 56 64, then 30.
  for (std::uint32_t end : mesh->loopEnds) {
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
    // Looked up anew each round, because the round before may have closed some. Points that are
    // not open are never moved.
    const std::vector<std::uint32_t> open = QMM::FindOpenPoints(*mesh);
    if (open.empty()) return;
    std::vector<OlGePoint3d> points;
    for (std::uint32_t index : open) points.push_back(mesh->points[index]);
    const std::vector<std::uint32_t> equal = QMM::FindEqualPoints(points, distance * mesh->size);
    std::vector<std::uint32_t> replacement(mesh->points.size());
    std::iota(replacement.begin(), replacement.end(), 0);
    // The equal points are numbered within the open ones, so both sides are mapped back to the
    // mesh. With open points 3 8 9 and equals 0 0 2, point 8 becomes 3 while 3 and 9 stay.
    for (std::size_t i = 0; i < open.size(); ++i) replacement[open[i]] = open[equal[i]];
    QMM::ReplacePoints(*mesh, replacement);
  }
}
