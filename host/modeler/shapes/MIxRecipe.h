#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/modeler/shapes/MIxProfile.h"

#include <cstdint>
#include <vector>

class RSeStream;

// All that a body is made from, and all that is stored of it.
struct MIxRecipe {
  enum EKind : std::int32_t { Empty, Box, Cone, Torus, Quads, Extrusion, Revolution };  // stored

  static constexpr double c_smallest = 1e-6, c_largest = 1e9;
  static bool IsLength(double size) { return size > c_smallest && size < c_largest; }  // false for NaN

  EKind kind = Empty;
  double sizes[3] = {};  // box: x, y, z; cone: bottom radius, top radius, height; torus: ring radius, tube radius
  double holeRadius = 0;
  OlGeMatrix3d placement = {};
  std::vector<OlGePoint3d> points = {};       // of quads
  std::vector<std::uint32_t> corners = {};    // of quads, four each
  std::vector<std::uint32_t> edgeFlags = {};  // of quads, one an edge, none while all are 0
  MIxExtrusion extrusion = {};
  MIxRevolution revolution = {};

  // Whether there is such a body, as far as the numbers alone tell.
  bool IsPossible() const;

  void Save(RSeStream& stream) const;
  void Load(RSeStream& stream);  // throws when impossible
};
