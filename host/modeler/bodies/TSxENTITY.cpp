#include "host/modeler/bodies/TSxENTITY.h"

#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/MIxTessellate.h"
#include "host/modeler/bodies/mix.h"

#include <algorithm>

TSxENTITY::TSxENTITY(const MIxENTITY& entity, MIxKind kind) {
  const MIxFound found(entity);
  if (found.Is(kind) && found.shape->Recipe().kind == MIxRecipe::Quads) m_entity = entity;
}

bool TSxENTITY::is_BODY() const { return mix::is_BODY(m_entity); }
bool TSxENTITY::is_FACE() const { return mix::is_FACE(m_entity); }
bool TSxENTITY::is_EDGE() const { return mix::is_EDGE(m_entity); }

std::int32_t TSxENTITY::GetEntityType() const {
  const MIxFound found(m_entity);
  return found ? static_cast<std::int32_t>(found.kind) : -1;
}

BBox TSxENTITY::get_entity_box(bool, bool) const { return mix::get_entity_box(m_entity); }

namespace {

template <class To, class From>
std::vector<To> Convert(const std::vector<From>& entities) {
  std::vector<To> converted;
  converted.reserve(entities.size());
  for (const From& entity : entities) converted.emplace_back(entity);
  return converted;
}

}  // namespace

std::vector<TSxFACE> TSxENTITY::get_all_faces() const { return Convert<TSxFACE>(mix::get_all_faces(m_entity)); }
std::vector<TSxEDGE> TSxENTITY::get_all_edges() const { return Convert<TSxEDGE>(mix::get_all_edges(m_entity)); }
std::vector<TSxVERTEX> TSxENTITY::get_all_vertices() const {
  return Convert<TSxVERTEX>(mix::get_all_vertices(m_entity));
}

OlGePoint3d TSxVERTEX::get_position(bool) const { return mix::get_position(GetEntity()); }

namespace {

bool HasFlag(const MIxENTITY& edge, std::uint32_t flag) {
  const MIxFound found(edge);
  return found.Edge() && (found.shape->EdgeFlags(found.index) & flag);
}

}  // namespace

bool TSxEDGE::is_on_border() const {
  const MIxFound found(GetEntity());
  return found.Edge() && found.Edge()->coedges[1] < 0;
}
bool TSxEDGE::is_creased() const { return HasFlag(GetEntity(), Creased); }
bool TSxEDGE::is_partial_creased() const { return HasFlag(GetEntity(), PartlyCreased); }
bool TSxEDGE::is_on_symmetry_border() const { return HasFlag(GetEntity(), OnSymmetryBorder); }

bool TSxEDGE::facet_edge(bool, double tolerance, std::vector<OlGePoint3d>& points) const {
  mix::tessellate_edge(GetEntity(), points, tolerance, 10000);
  return !points.empty();
}

namespace {

// All faces in one mesh, each with points of its own. `uvs` may be null.
bool FacetAll(const TSxENTITY& entity, double tolerance, std::vector<OlGePoint3d>& points,
              std::vector<OlGeVector3d>& normals, std::vector<OlGePoint2d>* uvs, std::vector<std::int32_t>& indices) {
  points.clear();
  normals.clear();
  indices.clear();
  if (uvs) uvs->clear();
  const std::vector<MIxFACE> faces = mix::get_all_faces(entity.GetEntity());
  MIxFaceMesh mesh;
  for (const MIxFACE& face : faces) {
    const MIxFound found(face);
    if (!MIxTessellate(*found.shape, *found.Face(), {.tolerance = std::max(tolerance, mix::get_resabs())}, mesh))
      return false;
    const auto first = static_cast<std::int32_t>(points.size());
    points.insert(points.end(), mesh.points.begin(), mesh.points.end());
    normals.insert(normals.end(), mesh.normals.begin(), mesh.normals.end());
    for (std::int32_t index : mesh.triangles) indices.push_back(first + index);
    if (!uvs) continue;
    for (const OlGePoint2d& uv : mesh.uvs) {
      const MIxSurface::Curvatures curvatures = found.Face()->surface->CurvaturesAt(uv);
      uvs->push_back({curvatures.second, curvatures.first});
    }
  }
  return !faces.empty();
}

}  // namespace

bool TSxFACE::facet_face(bool, double tolerance, std::vector<OlGePoint3d>& points, std::vector<OlGeVector3d>& normals,
                         std::vector<std::int32_t>& indices) const {
  return FacetAll(*this, tolerance, points, normals, nullptr, indices);
}
bool TSxFACE::facet_face(double tolerance, std::vector<OlGePoint3d>& points, std::vector<OlGeVector3d>& normals,
                         std::vector<OlGePoint2d>& uvs, std::vector<std::int32_t>& indices) const {
  return FacetAll(*this, tolerance, points, normals, &uvs, indices);
}
bool TSxBODY::facet_body(bool, double tolerance, std::vector<OlGePoint3d>& points, std::vector<OlGeVector3d>& normals,
                         std::vector<std::int32_t>& indices) const {
  return FacetAll(*this, tolerance, points, normals, nullptr, indices);
}
bool TSxBODY::facet_body(double tolerance, std::vector<OlGePoint3d>& points, std::vector<OlGeVector3d>& normals,
                         std::vector<OlGePoint2d>& uvs, std::vector<std::int32_t>& indices) const {
  return FacetAll(*this, tolerance, points, normals, &uvs, indices);
}

namespace mix {

void set_edge_flags(const TSxEDGE& edge, std::uint32_t flags) {
  const MIxFound found(edge.GetEntity());
  if (!found.Edge()) return;
  MIxRecipe recipe = found.shape->Recipe();
  recipe.edgeFlags.resize(found.shape->edges.size());
  recipe.edgeFlags[found.index] = flags;
  MIxPartition* partition = found.shape->Partition();
  partition->Change(*found.shape, {partition, std::move(recipe)});
}

}  // namespace mix
