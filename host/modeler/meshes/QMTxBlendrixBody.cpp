/*
 * Turns raw coordinates and indices into the mesh that a body owns. Both ways in weld copies of
 * points first; a plain mesh is then renumbered without its gaps, while a scan keeps each
 * triangle's number and may be turned to face outwards. Everything ends in SetMesh, which stores
 * null for a mesh with nothing in it, so users test the pointer before they read.
 */
#include "host/modeler/meshes/QMTxBlendrixBody.h"

#include "host/geometry/BBox.h"
#include "host/modeler/meshes/QMMesh.h"

#include <algorithm>
#include <cmath>
#include <numeric>

QMTxBlendrixBody::QMTxBlendrixBody(QMTxBlendrixContext* context) : m_context(context) {}
// Stands here because the header only declares QMM::MESH, and deleting it takes the full type.
QMTxBlendrixBody::~QMTxBlendrixBody() = default;

// As a scan: one point in place of its copies, and every triangle in its place.
static std::unique_ptr<QMM::MESH> Weld(std::span<const float> values, std::span<const std::uint32_t> indices) {
  auto mesh = std::make_unique<QMM::MESH>();
  mesh->points.reserve(values.size() / 3);
  for (std::size_t i = 0; i + 2 < values.size(); i += 3)
    mesh->points.push_back({values[i], values[i + 1], values[i + 2]});
  const auto isUsable = [&](std::uint32_t index) {
    return index < mesh->points.size() && std::isfinite(mesh->points[index].asVector().length());
  };
  const auto forEachUsable = [&](auto f) {
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
      if (std::ranges::all_of(indices.subspan(i, 3), isUsable)) f(i);
  };

  // Only points of usable triangles count: a stray one far away would inflate the size and with it
  // the welding distance.
  BBox box;
  forEachUsable([&](std::size_t i) {
    for (const std::uint32_t index : indices.subspan(i, 3)) box.Extend(mesh->points[index]);
  });
  mesh->size = box.Diagonal();
  // Written as a negation so that NaN is refused as well as zero.
  if (!(mesh->size > 0)) return nullptr;

  // The distance follows the size: a diagonal of 2000 welds what lies within 0.002.
  const std::vector<std::uint32_t> equal = QMM::FindEqualPoints(mesh->points, QMM::c_samePlace * mesh->size);
  // Fills with zeros, so each triangle skipped below is left as (0, 0, 0) at its own number. Ten
  // indices make nine; the odd one is ignored.
  mesh->triangles.resize(indices.size() / 3 * 3);
  forEachUsable([&](std::size_t i) {
    const std::uint32_t a = equal[indices[i]], b = equal[indices[i + 1]], c = equal[indices[i + 2]];
    if (a != b && b != c && c != a) mesh->triangles[i] = a, mesh->triangles[i + 1] = b, mesh->triangles[i + 2] = c;
  });
  // VolumeOf measures from the first point, used or not, and a NaN there would spoil its sum.
  for (OlGePoint3d& point : mesh->points)
    if (!std::isfinite(point.asVector().length())) point = box.min;  // no triangle with an area has it
  return mesh;
}

void QMTxBlendrixBody::InitializeMesh(std::span<const float> values, std::span<const std::uint32_t> indices) {
  std::unique_ptr<QMM::MESH> mesh = Weld(values, indices);
  if (mesh) {
    std::vector<std::uint32_t> same(mesh->points.size());
    std::iota(same.begin(), same.end(), 0);
    QMM::ReplacePoints(*mesh, same);  // drops what has no area
  }
  SetMesh(std::move(mesh));
}

// Of a closed mesh; negative when its triangles face inwards.
static double VolumeOf(const QMM::MESH& mesh) {
  // Adds up signed tetrahedra between the first point and each triangle, each six times too large
  // until the end. Collapsed triangles add nothing.
  double volume = 0;
  const auto at = [&](std::size_t i) { return mesh.points[mesh.triangles[i]] - mesh.points.front(); };
  for (std::size_t i = 0; i + 2 < mesh.triangles.size(); i += 3)
    volume += at(i).dotProduct(at(i + 1).crossProduct(at(i + 2)));
  return volume / 6;
}

// A cut closes what lies behind the triangles. An open mesh stays as it is: it may be the wall of a bore.
static void TurnOutwards(QMM::MESH& mesh) {
  // The volume comes first because it is cheap; the search for open points sorts every side.
  // Swapping two corners reverses a triangle without changing its number.
  if (!(VolumeOf(mesh) < 0) || !QMM::FindOpenPoints(mesh).empty()) return;
  for (std::size_t i = 0; i + 2 < mesh.triangles.size(); i += 3)
    std::swap(mesh.triangles[i + 1], mesh.triangles[i + 2]);
}

void QMTxBlendrixBody::InitializeScan(std::span<const float> values, std::span<const std::uint32_t> indices) {
  SetMesh(Weld(values, indices));
  if (!m_mesh) return;
  m_mesh->isScan = true;
  TurnOutwards(*m_mesh);
}

void QMTxBlendrixBody::SetMesh(std::unique_ptr<QMM::MESH> mesh) {
  // An outline alone is enough to keep a mesh, since a cut through a scan may close nowhere.
  m_mesh = mesh && !(mesh->triangles.empty() && mesh->outline.empty()) ? std::move(mesh) : nullptr;
}

void QMTxBlendrixBody::InvalidateMesh() { m_mesh.reset(); }

std::int32_t QMTxBlendrixBody::GetTriangleCount() const {
  // For a scan this includes the collapsed triangles.
  return m_mesh ? static_cast<std::int32_t>(m_mesh->triangles.size() / 3) : 0;
}
