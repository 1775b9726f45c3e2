/*
 * Makes a triangle mesh from plain lists of coordinates and indices and keeps it for the body.
 * InitializeMesh drops unusable triangles, then lets points that nearly coincide be merged.
 * SetMesh keeps the rule the rest depends on: m_mesh is either null or has triangles.
 */
#include "host/modeler/QMTxBlendrixBody.h"

#include "host/geometry/BBox.h"
#include "host/modeler/QMMesh.h"

#include <algorithm>
#include <cmath>

QMTxBlendrixBody::QMTxBlendrixBody(QMTxBlendrixContext* context) : m_context(context) {}
QMTxBlendrixBody::~QMTxBlendrixBody() = default;

void QMTxBlendrixBody::InitializeMesh(std::span<const float> values, std::span<const std::uint32_t> indices) {
  constexpr double c_equal = 1e-6;  // of the box's diagonal

  auto mesh = std::make_unique<QMM::MESH>();
  mesh->points.reserve(values.size() / 3);
  for (std::size_t i = 0; i + 2 < values.size(); i += 3)
    mesh->points.push_back({values[i], values[i + 1], values[i + 2]});
  // One index out of range or one point that is not finite costs the whole triangle.
  const auto isUsable = [&](std::uint32_t index) {
    return index < mesh->points.size() && std::isfinite(mesh->points[index].asVector().length());
  };
  mesh->triangles.reserve(indices.size());
  for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
    if (std::all_of(&indices[i], &indices[i] + 3, isUsable))
      mesh->triangles.insert(mesh->triangles.end(), &indices[i], &indices[i] + 3);

  // Only points in use count, so a stray one cannot inflate the size and with it the merging
  // distance. A diagonal of 200 gives 0.0002.
  BBox box;
  for (std::uint32_t index : mesh->triangles) box.Extend(mesh->points[index]);
  mesh->size = box.Diagonal();
  for (OlGePoint3d& point : mesh->points)
    if (!std::isfinite(point.asVector().length())) point = box.min;  // no triangle has it
  // Without any extent there is no distance to merge by; the cleared list then makes SetMesh store
  // null.
  if (mesh->size > 0) QMM::ReplacePoints(*mesh, QMM::FindEqualPoints(mesh->points, c_equal * mesh->size));
  else mesh->triangles.clear();
  SetMesh(std::move(mesh));
}

void QMTxBlendrixBody::SetMesh(std::unique_ptr<QMM::MESH> mesh) {
  m_mesh = mesh && !mesh->triangles.empty() ? std::move(mesh) : nullptr;
}

void QMTxBlendrixBody::InvalidateMesh() { m_mesh.reset(); }

std::int32_t QMTxBlendrixBody::GetTriangleCount() const {
  return m_mesh ? static_cast<std::int32_t>(m_mesh->triangles.size() / 3) : 0;
}
