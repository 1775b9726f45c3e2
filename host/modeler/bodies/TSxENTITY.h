#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/modeler/bodies/MIxENTITY.h"

#include <vector>

class TSxFACE;
class TSxEDGE;
class TSxVERTEX;

// An application may define these itself, for a modeller of its own. They are seen although it hides its other names.
#pragma GCC visibility push(default)

// Handles of T-spline bodies: the same entities as the modeller's, seen as a freeform mesh. They convert into each
// other and are null when the kind differs. The mode flags stand for the form of the surface; there is one form.
class TSxENTITY {
 public:
  TSxENTITY() = default;

  bool IsNULL() const { return m_entity.IsNULL(); }
  bool is_BODY() const;
  bool is_FACE() const;
  bool is_EDGE() const;
  bool operator==(const TSxENTITY&) const = default;

  // Together they are unique within a partition and make a map's key.
  std::int32_t GetEntityType() const;  // as MIxKind; -1 when there is no entity
  std::uint32_t GetEntityId() const { return static_cast<std::uint32_t>(m_entity.Value()); }
  const MIxENTITY& GetEntity() const { return m_entity; }

  BBox get_entity_box(bool mode, bool) const;

  // Of a body or of one face.
  std::vector<TSxFACE> get_all_faces() const;
  std::vector<TSxEDGE> get_all_edges() const;
  std::vector<TSxVERTEX> get_all_vertices() const;

 protected:
  TSxENTITY(const MIxENTITY& entity, MIxKind kind);

 private:
  MIxENTITY m_entity;
};

class TSxVERTEX : public TSxENTITY {
 public:
  TSxVERTEX() = default;
  TSxVERTEX(const TSxENTITY& entity) : TSxENTITY(entity.GetEntity(), MIxKind::Vertex) {}
  explicit TSxVERTEX(const MIxENTITY& entity) : TSxENTITY(entity, MIxKind::Vertex) {}
  OlGePoint3d get_position(bool mode) const;
};

class TSxEDGE : public TSxENTITY {
 public:
  // The surface breaks off along creases; the others are only marks.
  enum EFlags : std::uint32_t { Creased = 1, PartlyCreased = 2, OnSymmetryBorder = 4 };

  TSxEDGE() = default;
  TSxEDGE(const TSxENTITY& entity) : TSxENTITY(entity.GetEntity(), MIxKind::Edge) {}
  explicit TSxEDGE(const MIxENTITY& entity) : TSxENTITY(entity, MIxKind::Edge) {}

  // Several may hold.
  bool is_on_border() const;
  bool is_creased() const;
  bool is_partial_creased() const;
  bool is_on_symmetry_border() const;

  bool facet_edge(bool mode, double tolerance, std::vector<OlGePoint3d>& points) const;
};

// Tessellation gives one normal and uv a point and three indices a triangle; a uv holds the second principal curvature
// there and then the first. False when it fails, and the vectors may then be partly filled.
class TSxFACE : public TSxENTITY {
 public:
  TSxFACE() = default;
  TSxFACE(const TSxENTITY& entity) : TSxENTITY(entity.GetEntity(), MIxKind::Face) {}
  explicit TSxFACE(const MIxENTITY& entity) : TSxENTITY(entity, MIxKind::Face) {}

  bool facet_face(bool mode, double tolerance, std::vector<OlGePoint3d>& points, std::vector<OlGeVector3d>& normals,
                  std::vector<std::int32_t>& indices) const;
  bool facet_face(double tolerance, std::vector<OlGePoint3d>& points, std::vector<OlGeVector3d>& normals,
                  std::vector<OlGePoint2d>& uvs, std::vector<std::int32_t>& indices) const;
};

class TSxBODY : public TSxENTITY {
 public:
  TSxBODY() = default;
  TSxBODY(const MIxBODY& body) : TSxENTITY(body, MIxKind::Body) {}  // null when the body is no T-spline
  TSxBODY(const TSxENTITY& entity) : TSxENTITY(entity.GetEntity(), MIxKind::Body) {}

  bool facet_body(bool mode, double tolerance, std::vector<OlGePoint3d>& points, std::vector<OlGeVector3d>& normals,
                  std::vector<std::int32_t>& indices) const;
  bool facet_body(double tolerance, std::vector<OlGePoint3d>& points, std::vector<OlGeVector3d>& normals,
                  std::vector<OlGePoint2d>& uvs, std::vector<std::int32_t>& indices) const;
};

namespace mix {

// TSxEDGE::EFlags; stored with the body. A crease changes the surface around it. Each call makes the body anew: whoever
// flags many edges sets the `edgeFlags` of its `get_recipe`, and hands that to `resize`.
void set_edge_flags(const TSxEDGE& edge, std::uint32_t flags);

}  // namespace mix

#pragma GCC visibility pop
