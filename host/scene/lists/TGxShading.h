#pragma once

#include "host/graphics/targets/GRxDrawTarget.h"

#include <vector>

// What it takes to shade bare triangles. Their surface is smooth, but for sharp edges and tips. A point on these, or on
// a seam of the texture, becomes several vertices. Triangles keep their numbers, also those with an index beyond the
// points.
struct TGxShading {
  // Texture coordinates come one for each index; fewer are none.
  TGxShading(GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles, GRxDrawTarget::TexCoords ofCorners);

  // Both empty where no point was divided, so that the given ones serve.
  std::vector<GRxPoint3f> vertices;
  std::vector<std::uint32_t> indices;

  // One for each vertex; the second may be empty.
  std::vector<GRxVector3f> normals;
  std::vector<GRxTexCoord2> texCoords;
};
