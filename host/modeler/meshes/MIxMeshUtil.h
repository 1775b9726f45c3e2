#pragma once

#include "host/geometry/OlGePoint3d.h"
#include "host/runtime/RSeRef.h"

#include <span>
#include <vector>

class MIxBlendrixBody;
class MIxPartition;
class QMTxBlendrixBody;
class QMTxBlendrixContext;
struct MIxMeshFittingData;
namespace QMM {
struct CONTEXT;
struct MESH;
}  // namespace QMM

namespace MIxMesh {
enum MeshFittingType : std::int32_t { Any = 0, Plane = 1 };
}

// Work on meshes. Every operation may run on several threads at once, each with a context of its own.
class MIxMeshUtil {
 public:
  // Cuts a closed mesh with the polygon's plane and fills the cut, inside the polygon only: convex, counter-clockwise
  // about the normal. The caller deletes the result, which is empty when the plane misses. False and no result when it
  // fails; `fallback` is set when the mesh is not closed there, so that only the graphics system can cap it.
  // That never happens to a scan: what closes of its cut is filled, and all of it has an outline.
  static bool CrossSection(QMTxBlendrixBody* source, QMTxBlendrixBody*& result, QMTxBlendrixContext* context,
                           const OlGeVector3d& normal, std::span<const OlGePoint3d> polygon, bool& fallback);

  // Three coordinates a point, three indices a triangle; every point is used.
  static bool GetMeshData(QMM::MESH* mesh, std::vector<float>& values, std::vector<std::uint32_t>& triangles);

  // The border of what a cut gave: two indices a segment, in closed loops unless a scan was cut. The last segment ends
  // where the first begins.
  static bool GetMeshOutlines(QMM::CONTEXT* context, QMM::MESH* mesh, std::vector<float>& values,
                              std::vector<std::uint32_t>& segments);

  // Joins the borders of faces that no longer meet exactly.
  static void CloseCracks(QMTxBlendrixBody& body);

  // The surface in which the seed triangles lie, within the tolerance, with all around them that does; false when there
  // is none. Planes are the only kind so far. Unlike the others, for one thread at a time on each mesh.
  static bool QuickfittingMeshGeometry(const RSeRef<MIxPartition>& partition, MIxMesh::MeshFittingType type,
                                       std::span<const std::uint32_t> seeds, const OlGePoint3d& point, double tolerance,
                                       MIxBlendrixBody* body, MIxMeshFittingData& out);
};
