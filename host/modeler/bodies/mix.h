#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

#include <vector>

class MIxPartition;
class RSeSegment;

// An application may define these itself, for a modeller of its own. They are seen although it hides its other names.
#pragma GCC visibility push(default)

// The surface of a face, as long as there is the face.
class MIxSURFACE {
 public:
  MIxSURFACE() = default;
  explicit MIxSURFACE(const MIxFACE& face) : m_face(face) {}
  const MIxFACE& Face() const { return m_face; }

 private:
  MIxFACE m_face;
};

// Questions about entities. A handle that is null, of another kind, or whose entity is gone answers false, null, empty
// or zero. Lists come in the body's own order, which is also that of a loaded body.
namespace mix {

// Topology

bool is_BODY(const MIxENTITY& entity);
bool is_FACE(const MIxENTITY& entity);
bool is_EDGE(const MIxENTITY& entity);
bool is_VERTEX(const MIxENTITY& entity);
bool is_COEDGE(const MIxENTITY& entity);

// Of a body or of one face, each once.
std::vector<MIxFACE> get_all_faces(const MIxENTITY& entity);
std::vector<MIxEDGE> get_all_edges(const MIxENTITY& entity);
std::vector<MIxVERTEX> get_all_vertices(const MIxENTITY& entity);

MIxVERTEX get_start_vertex(const MIxEDGE& edge);
MIxVERTEX get_end_vertex(const MIxEDGE& edge);  // that of the start for a circle
OlGePoint3d get_position(const MIxVERTEX& vertex);

MIxCOEDGE get_first_coedge(const MIxEDGE& edge);
MIxEDGE get_edge(const MIxCOEDGE& coedge);
MIxFACE get_face(const MIxCOEDGE& coedge);

MIxENTITY find_owning_entity(const MIxENTITY& entity);  // the body; a body answers itself
MIxENTITY get_lump(const MIxBODY& body);                // null for a body without faces
RSeRef<MIxPartition> PartitionOf(const MIxENTITY& entity);
RSeSegment* GetEntityRSeSegment(const MIxENTITY& entity);
void delete_entity(const MIxENTITY& entity);  // the whole body that it belongs to

// Application data on an entity; not owned.
enum EAttribute : std::int32_t { ATTRIB_MIX_RenderData = 1 };
void* get_attrib(const MIxENTITY& entity, std::int32_t attribute);
void set_attrib(const MIxENTITY& entity, std::int32_t attribute, void* data);

// Kinds. Cones with a half-angle above 30 degrees are strongly conical as well.

bool is_PlanarFace(const MIxFACE& face);
bool is_CylindricalFace(const MIxFACE& face);
bool is_StronglyConicalFace(const MIxFACE& face);
bool is_ConicalFace(const MIxFACE& face);
bool is_SphericalFace(const MIxFACE& face);
bool is_ToroidalFace(const MIxFACE& face);
bool is_SplineFace(const MIxFACE& face);

bool is_CurveEdge(const MIxEDGE& edge);  // has geometry
bool is_LinearEdge(const MIxEDGE& edge);
bool is_CircularEdge(const MIxEDGE& edge);
bool is_EllipticalEdge(const MIxEDGE& edge);
bool is_IntcurveEdge(const MIxEDGE& edge);

// Geometry
//
// Parameters: of a plane lengths; of a cylinder or cone the way along the axis from 0 to 1 and the angle about it; of a
// sphere longitude and latitude; of a torus the angles about the axis and about the tube; of a patch 0 to 1 each.

MIxSURFACE get_surface_equation(const MIxFACE& face);
void eval_surface(const MIxSURFACE& surface, const OlGePoint2d& uv, OlGeVector3d& du, OlGeVector3d& dv);
OlGePoint2d param_surface(const MIxSURFACE& surface, const OlGePoint3d& point);  // of the nearest surface point
bool is_surface_left_handed(const MIxSURFACE& surface);                          // du x dv against its own normal

// The principal curvatures, the greater first, and its direction. Above 0 the surface bends away from its own normal.
void surface_curvature(const MIxSURFACE& surface, const OlGePoint2d& uv, OlGeVector3d& direction1, double& curvature1,
                       double& curvature2);

OlGePoint3d face_position(const MIxFACE& face, const OlGePoint2d& uv);
OlGeVector3d face_normal(const MIxFACE& face, const OlGePoint2d& uv);       // out of the material
bool is_ReverseFace(const MIxFACE& face);                                   // against the surface's own normal
std::int32_t point_in_face(const OlGePoint3d& point, const MIxFACE& face);  // 1 inside
OlGeVector3d plane_normal(const MIxFACE& face);                             // out of the material; zero when not planar
bool get_face_axis(const MIxFACE& face, OlGePoint3d& point, OlGeVector3d& direction);
OlGeVector3d get_def_cone(const MIxSURFACE& surface);  // from the axis to the base circle

OlGeVector3d edge_start_direction(const MIxEDGE& edge, void* = nullptr);  // both along the edge, of length 1
OlGeVector3d edge_end_direction(const MIxEDGE& edge);

BBox get_entity_box(const MIxENTITY& entity);
constexpr double get_resabs() { return 1e-6; }  // lengths below count as 0

}  // namespace mix

// Unrolls a surface for a picture laid on it; the caller deletes it.
class MIxFlatMap {
 public:
  virtual ~MIxFlatMap() = default;
  virtual void Map(double u, double v, double& outU, double& outV) = 0;
};

namespace mix {

// Cylinders and cones have one. Answers 0; no map means the planar projection.
std::int32_t MIxCreateFlatMap(const MIxSURFACE& surface, bool reversed, const OlGePoint2d& point1,
                              const OlGeVector2d& vector1, const OlGeMatrix3d& placement, const OlGePoint2d& point2,
                              const OlGeVector2d& vector2, double, double, const RSeRef<MIxPartition>& partition, bool,
                              MIxFlatMap*& out);

}  // namespace mix

#pragma GCC visibility pop
