#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/software/GRxRaster.h"
#include "host/graphics/targets/GRxDrawState.h"

#include <array>
#include <cstddef>
#include <vector>

// How a model comes to the screen.
struct GRxProjection {
  struct Corner {  // of the model, with all it carries
    OlGePoint3d point;
    GRxFloat4 normal{}, color{};
    float u = 0, v = 0;
  };
  static Corner CornerOf(const GRxPrimitive& primitive, std::size_t point, GRxFloat4 color);

  double Distance(const OlGePoint3d& point) const;      // from the eye; 1 without perspective
  GRxRasterVertex Project(const Corner& corner) const;  // last of its normal is 0 before the near plane

  // All points of a primitive, in their own colours or the paint's.
  void ProjectPoints(const GRxPrimitive& primitive, const GRxRasterPaint& paint,
                     std::vector<GRxRasterVertex>& vertices) const;

  // What the near plane leaves of a triangle; answers how many corners that has.
  int Cut(const std::array<Corner, 3>& triangle, std::array<GRxRasterVertex, 4>& rest) const;

  OlGeMatrix3d modelToDevice;                 // which counts in samples
  GRxFloat4 normalX{}, normalY{}, normalZ{};  // columns that turn normals of the model into the eye's
  bool isPerspective = false;
  double nearest = 0;  // distance from the eye where the near plane cuts
};

// How much it hides, from 0 to 1. A sign has other meanings.
GRxFloat4 GRxWithOpacity(GRxFloat4 color, float opacity);

// Colours come exactly one a point; any other number are those of triangles or segments.
bool GRxHasPointColors(const GRxPrimitive& primitive);
GRxFloat4 GRxColorAt(const GRxPrimitive& primitive, std::size_t index, float opacity);
