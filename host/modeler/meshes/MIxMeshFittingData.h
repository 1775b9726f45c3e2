#pragma once

#include "host/geometry/OlGePlane.h"
#include "host/modeler/meshes/MIxMeshUtil.h"
#include "host/runtime/RSeVMeta.h"

#include <cstdint>
#include <vector>

// A surface fitted to picked triangles of a mesh. Nothing of it is stored.
struct MIxMeshFittingData {
  RSE_VALUE_CLASS(MIxMeshFittingData)

  // What was asked for.
  MIxMesh::MeshFittingType type = MIxMesh::Any;
  std::vector<std::uint32_t> seeds;
  OlGePoint3d closestPoint;
  double tolerance = 0;

  // What was found.
  OlGePlane plane;                       // its normal points out of the mesh
  std::vector<std::uint32_t> triangles;  // the seeds, and all around them that lies in it; sorted
  double deviation = 0;                  // of the farthest of their corners
};
