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
enum MeshFittingType : std::int32_t { Any = 0 };
}

// Work on meshes. Every operation may run on several threads at once, each with a context of its own.
class MIxMeshUtil {
 public:
  // Cuts a closed mesh with the polygon's plane and fills the cut, inside the polygon only: convex, counter-clockwise
  // about the normal. The caller deletes the result, which is empty when the plane misses. False and no result when it
  // fails; `fallback` is set when the mesh is not closed there, so that only the graphics system can cap it.
  static bool CrossSection(QMTxBlendrixBody* source, QMTxBlendrixBody*& result, QMTxBlendrixContext* context,
                           const OlGeVector3d& normal, std::span<const OlGePoint3d> polygon, bool& fallback);

  // Three coordinates a point, three indices a triangle; every point is used.
  static bool GetMeshData(QMM::MESH* mesh, std::vector<float>& values, std::vector<std::uint32_t>& triangles);

  // The border of what a cut gave: closed loops, two indices a segment. The last segment ends where the first begins.
  static bool GetMeshOutlines(QMM::CONTEXT* context, QMM::MESH* mesh, std::vector<float>& values,
                              std::vector<std::uint32_t>& segments);

  // Joins the borders of faces that no longer meet exactly.
  static void CloseCracks(QMTxBlendrixBody& body);

  // The surface that fits the mesh around the seed triangles; false when none does.
  static bool QuickfittingMeshGeometry(const RSeRef<MIxPartition>& partition, MIxMesh::MeshFittingType type,
                                       std::span<const std::uint32_t> seeds, const OlGePoint3d& point, double tolerance,
                                       MIxBlendrixBody* body, MIxMeshFittingData& out);
  using FittingAnswer = bool (*)(MIxMesh::MeshFittingType type, std::span<const std::uint32_t> seeds,
                                 MIxMeshFittingData& out);
  static void SetFittingAnswer(FittingAnswer answer);  // null: nothing ever fits
};
