#pragma once

#include "host/graphics/images/GRxPicture.h"
#include "host/graphics/values/GRxFloat4.h"

#include <array>
#include <memory>

class GRxSmallerPictures;

// Texels, and how a triangle's pixels reach them.
struct GRxRasterTexture {
  enum EAddress : std::int32_t { Clamp = 0, Repeat = 1, NothingOutside = 2, Reflection = 3, Normal = 5 };

  GRxPicture picture;
  std::shared_ptr<const GRxSmallerPictures> smaller;  // of this picture
  std::int32_t addressU = Repeat, addressV = Repeat;
  bool replaces = false;  // the lit colour, else multiplies it
  float tolerance = 0;    // texels whose alpha is not above it are not drawn
  std::array<GRxFloat4, 2> matrix{GRxFloat4{1, 0, 0, 0}, GRxFloat4{0, 1, 0, 0}};  // from an address to u and v
  std::array<GRxFloat4, 3> toModel{};  // rows that turn a normal in eye space into one in model space

  static bool UsesNormals(std::int32_t addressU) { return addressU == Reflection || addressU == Normal; }

  // What addresses the texture: the mesh's coordinates, or what the normal makes of the ray from the eye. Both vectors
  // are in eye space, of any length, last 0.
  GRxFloat4 Address(float u, float v, GRxFloat4 normal, GRxFloat4 ray) const;

  // Changes a pixel's colour; false where nothing is drawn. The coordinates' change to the pixels on the right and
  // below tells how many texels the pixel covers: all of them count.
  bool Apply(GRxFloat4 address, GRxFloat4 toRight, GRxFloat4 toBelow, GRxFloat4& color) const;

 private:
  const GRxPicture& SeenWith(float columns, float rows) const;
};
