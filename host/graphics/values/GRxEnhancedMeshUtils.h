#pragma once

#include "host/graphics/values/GRxPoint3f.h"

#include <cstdint>
#include <span>
#include <vector>

// Finer meshes from coarse ones that know how their surface runs, without asking the modeller. Every edge becomes n
// segments, which bend like the surface; 0 and 1 copy. A face and the polyline along its border get the same points to
// the last bit, whichever way each of them runs, so no gap shows.
struct GRxEnhancedMeshUtils {
  // Each triangle becomes n * n. Points shared before are shared after. Per triangle edge (corners 0-1, 1-2, 2-0) one
  // bit of the flags, the most significant first, tells whether it lies on the border of the face; each such edge has
  // two edge normals, one an end, by which the polyline there bends. All other edges bend by the normals of their
  // points, when `smooth`. Without flags all edges are straight. Normals and texture coordinates may be empty.
  static void SubdivideAllTriangles(std::int32_t n, bool, bool smooth, std::span<const std::uint32_t> connectivity,
                                    std::span<const GRxPoint3f> points, std::span<const GRxVector3f> normals,
                                    std::span<const GRxVector3f> edgeNormals, std::span<const std::uint32_t> edgeFlags,
                                    std::span<const GRxVector3f> curvatures, std::span<const GRxTexCoord2> texCoords,
                                    std::vector<std::uint32_t>& newConnectivity, std::vector<GRxPoint3f>& newPoints,
                                    std::vector<GRxVector3f>& newNormals, std::vector<GRxTexCoord2>& newTexCoords);

  // A polyline with the direction at each point in which its curve is bent, either way round; 0 where it is straight.
  static void SubdivideAllEdges(std::int32_t n, std::span<const GRxPoint3f> points,
                                std::span<const GRxVector3f> directions, std::vector<GRxPoint3f>& newPoints);

  // A unit vector in 32 bits, within 0.0001; 0 stays 0. The opposite vector packs to the exact opposite.
  static std::uint32_t PackDirection(const GRxVector3f& direction);
  static GRxVector3f UnpackDirection(std::uint32_t packed);
};
