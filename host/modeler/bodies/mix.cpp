#include "host/modeler/bodies/mix.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/MIxShape.h"
#include "host/modeler/shapes/MIxPatchBorder.h"
#include "host/runtime/RSeSegment.h"

#include <algorithm>
#include <numbers>

namespace mix {

// Topology

bool is_BODY(const MIxENTITY& entity) { return MIxFound(entity).Is(MIxKind::Body); }
bool is_FACE(const MIxENTITY& entity) { return MIxFound(entity).Is(MIxKind::Face); }
bool is_EDGE(const MIxENTITY& entity) { return MIxFound(entity).Is(MIxKind::Edge); }
bool is_VERTEX(const MIxENTITY& entity) { return MIxFound(entity).Is(MIxKind::Vertex); }
bool is_COEDGE(const MIxENTITY& entity) { return MIxFound(entity).Is(MIxKind::Coedge); }

namespace {

template <class Handle>
std::vector<Handle> All(const MIxShape& shape, MIxKind kind, std::size_t count) {
  std::vector<Handle> handles;
  handles.reserve(count);
  for (std::size_t i = 0; i < count; ++i) handles.emplace_back(shape.HandleOf(kind, static_cast<std::int32_t>(i)));
  return handles;
}

// The few entities about one face, each once.
template <class Handle>
void AddOnce(std::vector<Handle>& handles, const MIxShape& shape, MIxKind kind, std::int32_t index) {
  const Handle handle(shape.HandleOf(kind, index));
  if (std::find(handles.begin(), handles.end(), handle) == handles.end()) handles.push_back(handle);
}

template <class F>
void ForEachCoedge(const MIxFound& face, F f) {
  for (const MIxShape::Loop& loop : face.Face()->loops)
    for (std::int32_t i = 0; i < loop.count; ++i) f(face.shape->coedges[loop.first + i]);
}

}  // namespace

std::vector<MIxFACE> get_all_faces(const MIxENTITY& entity) {
  const MIxFound found(entity);
  if (found.Is(MIxKind::Body)) return All<MIxFACE>(*found.shape, MIxKind::Face, found.shape->faces.size());
  if (found.Face()) return {MIxFACE(entity.Value())};
  return {};
}

std::vector<MIxEDGE> get_all_edges(const MIxENTITY& entity) {
  const MIxFound found(entity);
  if (found.Is(MIxKind::Body)) return All<MIxEDGE>(*found.shape, MIxKind::Edge, found.shape->edges.size());
  std::vector<MIxEDGE> edges;
  if (found.Face())
    ForEachCoedge(found,
                  [&](const MIxShape::Coedge& coedge) { AddOnce(edges, *found.shape, MIxKind::Edge, coedge.edge); });
  return edges;
}

std::vector<MIxVERTEX> get_all_vertices(const MIxENTITY& entity) {
  const MIxFound found(entity);
  if (found.Is(MIxKind::Body)) return All<MIxVERTEX>(*found.shape, MIxKind::Vertex, found.shape->vertices.size());
  std::vector<MIxVERTEX> vertices;
  if (found.Face())
    ForEachCoedge(found, [&](const MIxShape::Coedge& coedge) {
      const MIxShape::Edge& edge = found.shape->edges[coedge.edge];
      AddOnce(vertices, *found.shape, MIxKind::Vertex, coedge.reversed ? edge.end : edge.start);
    });
  return vertices;
}

MIxVERTEX get_start_vertex(const MIxEDGE& edge) {
  const MIxFound found(edge);
  return found.Edge() ? MIxVERTEX(found.shape->HandleOf(MIxKind::Vertex, found.Edge()->start)) : MIxVERTEX();
}

MIxVERTEX get_end_vertex(const MIxEDGE& edge) {
  const MIxFound found(edge);
  return found.Edge() ? MIxVERTEX(found.shape->HandleOf(MIxKind::Vertex, found.Edge()->end)) : MIxVERTEX();
}

OlGePoint3d get_position(const MIxVERTEX& vertex) {
  const MIxFound found(vertex);
  return found.Is(MIxKind::Vertex) ? found.shape->vertices[found.index] : OlGePoint3d();
}

MIxCOEDGE get_first_coedge(const MIxEDGE& edge) {
  const MIxFound found(edge);
  return found.Edge() ? MIxCOEDGE(found.shape->HandleOf(MIxKind::Coedge, found.Edge()->coedges[0])) : MIxCOEDGE();
}

MIxEDGE get_edge(const MIxCOEDGE& coedge) {
  const MIxFound found(coedge);
  if (!found.Is(MIxKind::Coedge)) return {};
  return MIxEDGE(found.shape->HandleOf(MIxKind::Edge, found.shape->coedges[found.index].edge));
}

MIxFACE get_face(const MIxCOEDGE& coedge) {
  const MIxFound found(coedge);
  if (!found.Is(MIxKind::Coedge)) return {};
  return MIxFACE(found.shape->HandleOf(MIxKind::Face, found.shape->coedges[found.index].face));
}

MIxENTITY find_owning_entity(const MIxENTITY& entity) {
  const MIxFound found(entity);
  return found ? MIxENTITY(found.shape->HandleOf(MIxKind::Body, 0)) : MIxENTITY();
}

MIxENTITY get_lump(const MIxBODY& body) {
  const MIxFound found(body);
  return found.Is(MIxKind::Body) && !found.shape->faces.empty() ? MIxENTITY(body) : MIxENTITY();
}

RSeRef<MIxPartition> PartitionOf(const MIxENTITY& entity) { return MIxPartition::Of(entity); }

RSeSegment* GetEntityRSeSegment(const MIxENTITY& entity) { return RSe::SegmentOf(MIxPartition::Of(entity)); }

void delete_entity(const MIxENTITY& entity) {
  if (const MIxFound found(entity); found) found.shape->Partition()->Delete(*found.shape);
}

void* get_attrib(const MIxENTITY& entity, std::int32_t attribute) {
  const MIxFound found(entity);
  if (!found) return nullptr;
  auto data = found.shape->attributes.find({static_cast<std::int32_t>(entity.Value()), attribute});
  return data == found.shape->attributes.end() ? nullptr : data->second;
}

void set_attrib(const MIxENTITY& entity, std::int32_t attribute, void* data) {
  if (const MIxFound found(entity); found)
    found.shape->attributes[{static_cast<std::int32_t>(entity.Value()), attribute}] = data;
}

// Kinds

namespace {

template <class Surface>
const Surface* SurfaceAs(const MIxFound& found, MIxSurface::EKind kind) {
  const MIxShape::Face* face = found.Face();
  return face && face->surface->Kind() == kind ? static_cast<const Surface*>(face->surface.get()) : nullptr;
}

const MIxPlane* PlaneOf(const MIxFound& found) { return SurfaceAs<MIxPlane>(found, MIxSurface::Plane); }
const MIxCone* ConeOf(const MIxFound& found) { return SurfaceAs<MIxCone>(found, MIxSurface::Cone); }
const MIxTorus* TorusOf(const MIxFound& found) { return SurfaceAs<MIxTorus>(found, MIxSurface::Torus); }

constexpr double c_strongHalfAngle = std::numbers::pi / 6;

bool HasCurve(const MIxEDGE& edge, std::int32_t type) {
  const MIxFound found(edge);
  return found.Edge() && found.Edge()->curve->type() == type;
}

}  // namespace

bool is_PlanarFace(const MIxFACE& face) { return PlaneOf(MIxFound(face)) != nullptr; }
bool is_CylindricalFace(const MIxFACE& face) {
  const MIxCone* cone = ConeOf(MIxFound(face));
  return cone && cone->HalfAngle() == 0;
}
bool is_StronglyConicalFace(const MIxFACE& face) {
  const MIxCone* cone = ConeOf(MIxFound(face));
  return cone && cone->HalfAngle() > c_strongHalfAngle;
}
bool is_ConicalFace(const MIxFACE& face) {
  const MIxCone* cone = ConeOf(MIxFound(face));
  return cone && cone->HalfAngle() > 0;
}
bool is_SphericalFace(const MIxFACE& face) {
  const MIxTorus* torus = TorusOf(MIxFound(face));
  return torus && torus->IsSphere();
}
bool is_ToroidalFace(const MIxFACE& face) {
  const MIxTorus* torus = TorusOf(MIxFound(face));
  return torus && !torus->IsSphere();
}
bool is_SplineFace(const MIxFACE& face) { return SurfaceAs<MIxSurface>(MIxFound(face), MIxSurface::Patch) != nullptr; }

bool is_CurveEdge(const MIxEDGE& edge) { return is_EDGE(edge); }
bool is_LinearEdge(const MIxEDGE& edge) { return HasCurve(edge, OlGeCurve3d::LineSeg); }
bool is_CircularEdge(const MIxEDGE& edge) { return HasCurve(edge, OlGeCurve3d::CircArc); }
bool is_EllipticalEdge(const MIxEDGE&) { return false; }  // no body has any
bool is_IntcurveEdge(const MIxEDGE& edge) { return HasCurve(edge, MIxPatchBorder::c_type); }

// Geometry

namespace {

const MIxSurface* SurfaceOf(const MIxFACE& face) {
  const MIxFound found(face);
  return found.Face() ? found.Face()->surface.get() : nullptr;
}
const MIxSurface* SurfaceOf(const MIxSURFACE& surface) { return SurfaceOf(surface.Face()); }

// Whether a closed polygon of edges, seen along the normal, winds round the point: crossings of a ray along x.
bool IsInsideLoops(const MIxFound& found, const MIxPlane& plane, const OlGePoint3d& point) {
  const OlGePoint2d p = plane.ParamOf(point);
  bool inside = false;
  ForEachCoedge(found, [&](const MIxShape::Coedge& coedge) {
    const MIxShape::Edge& edge = found.shape->edges[coedge.edge];
    if (edge.curve->type() == OlGeCurve3d::CircArc) {  // a full circle
      const auto& circle = static_cast<const OlGeCircArc3d&>(*edge.curve);
      if (point.distanceTo(circle.center()) < circle.radius()) inside = !inside;
      return;
    }
    const OlGePoint2d a = plane.ParamOf(found.shape->vertices[edge.start]);
    const OlGePoint2d b = plane.ParamOf(found.shape->vertices[edge.end]);
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) inside = !inside;
  });
  return inside;
}

}  // namespace

MIxSURFACE get_surface_equation(const MIxFACE& face) { return is_FACE(face) ? MIxSURFACE(face) : MIxSURFACE(); }

void eval_surface(const MIxSURFACE& surface, const OlGePoint2d& uv, OlGeVector3d& du, OlGeVector3d& dv) {
  du = dv = {};
  if (const MIxSurface* found = SurfaceOf(surface)) {
    const MIxSurface::Point point = found->At(uv);
    du = point.du;
    dv = point.dv;
  }
}

OlGePoint2d param_surface(const MIxSURFACE& surface, const OlGePoint3d& point) {
  const MIxSurface* found = SurfaceOf(surface);
  return found ? found->ParamOf(point) : OlGePoint2d();
}

bool is_surface_left_handed(const MIxSURFACE& surface) {
  const MIxSurface* found = SurfaceOf(surface);
  return found && found->IsLeftHanded();
}

void surface_curvature(const MIxSURFACE& surface, const OlGePoint2d& uv, OlGeVector3d& direction1, double& curvature1,
                       double& curvature2) {
  const MIxSurface* found = SurfaceOf(surface);
  const MIxSurface::Curvatures curvatures = found ? found->CurvaturesAt(uv) : MIxSurface::Curvatures{};
  direction1 = curvatures.direction1;
  curvature1 = curvatures.first;
  curvature2 = curvatures.second;
}

OlGePoint3d face_position(const MIxFACE& face, const OlGePoint2d& uv) {
  const MIxSurface* surface = SurfaceOf(face);
  return surface ? surface->At(uv).position : OlGePoint3d();
}

OlGeVector3d face_normal(const MIxFACE& face, const OlGePoint2d& uv) {
  const MIxFound found(face);
  if (!found.Face()) return {};
  const OlGeVector3d own = found.Face()->surface->NormalAt(uv);
  return found.Face()->reversed ? -own : own;
}

bool is_ReverseFace(const MIxFACE& face) {
  const MIxFound found(face);
  return found.Face() && found.Face()->reversed;
}

std::int32_t point_in_face(const OlGePoint3d& point, const MIxFACE& face) {
  const MIxFound found(face);
  if (!found.Face()) return 0;
  const MIxPlane* plane = PlaneOf(found);
  return !plane || IsInsideLoops(found, *plane, point);  // other faces cover their surface
}

OlGeVector3d plane_normal(const MIxFACE& face) {
  const MIxPlane* plane = PlaneOf(MIxFound(face));
  return plane ? plane->Normal() : OlGeVector3d();
}

bool get_face_axis(const MIxFACE& face, OlGePoint3d& point, OlGeVector3d& direction) {
  const MIxFound found(face);
  const MIxCone* cone = ConeOf(found);
  const MIxTorus* torus = TorusOf(found);
  if (!cone && !torus) return false;
  const MIxFrame& frame = cone ? cone->Frame() : torus->Frame();
  point = frame.origin;
  direction = frame.z;
  return true;
}

OlGeVector3d get_def_cone(const MIxSURFACE& surface) {
  const MIxCone* cone = ConeOf(MIxFound(surface.Face()));
  return cone ? cone->Frame().x * cone->Radius() : OlGeVector3d();
}

namespace {

OlGeVector3d DirectionAt(const MIxEDGE& edge, bool atEnd) {
  const MIxFound found(edge);
  if (!found.Edge()) return {};
  const OlGeCurve3d& curve = *found.Edge()->curve;
  switch (curve.type()) {
    case OlGeCurve3d::CircArc:
      return OlGeVector3d(static_cast<const OlGeCircArc3d&>(curve).axisV()).normalize();
    case MIxPatchBorder::c_type: {
      const auto& controls = static_cast<const MIxPatchBorder&>(curve).Controls();
      return (atEnd ? controls[3] - controls[2] : controls[1] - controls[0]).normalize();
    }
    default:
      return static_cast<const OlGeLineSeg3d&>(curve).direction().normalize();
  }
}

}  // namespace

OlGeVector3d edge_start_direction(const MIxEDGE& edge, void*) { return DirectionAt(edge, false); }
OlGeVector3d edge_end_direction(const MIxEDGE& edge) { return DirectionAt(edge, true); }

BBox get_entity_box(const MIxENTITY& entity) {
  const MIxFound found(entity);
  if (!found) return {};
  switch (found.kind) {
    case MIxKind::Body:
      return found.shape->box;
    case MIxKind::Face:
      return found.Face()->box;
    case MIxKind::Edge:
      return found.shape->BoxOf(*found.Edge());
    case MIxKind::Vertex:
      return BBox(found.shape->vertices[found.index], found.shape->vertices[found.index]);
    case MIxKind::Coedge:
      return found.shape->BoxOf(found.shape->edges[found.shape->coedges[found.index].edge]);
  }
  return {};
}

}  // namespace mix
