#pragma once

#include "host/modeler/bodies/MIxShape.h"

// One face in triangles. Border points come first, edge by edge. Points with two places on the surface (the seam of a
// cylinder) or none of their own (the pole of a sphere) are there several times.
struct MIxFaceMesh {
  struct Border {
    std::int32_t edge;
    std::int32_t a, first, last, b;  // see MixTriMesh::OnEdge
  };

  std::vector<OlGePoint3d> points;
  std::vector<OlGeVector3d> normals;  // out of the material
  std::vector<OlGePoint2d> uvs;
  std::vector<std::int32_t> triangles;  // counter-clockwise seen from outside
  std::vector<Border> borders;

  void Clear();
};

// Replaces the mesh. False, with an empty mesh, when a limit is not finite.
bool MIxTessellate(const MIxShape& shape, const MIxShape::Face& face, const mix::Refinement& refinement,
                   MIxFaceMesh& mesh);

// How many equal steps an edge takes; the same for both its faces. Points along it are the same every time, and those
// at its ends are exactly its vertices.
std::int32_t MIxStepsOf(const MIxShape& shape, const MIxShape::Edge& edge, const mix::Refinement& refinement);
OlGePoint3d MIxPointAt(const MIxShape& shape, const MIxShape::Edge& edge, std::int32_t step, std::int32_t steps);
