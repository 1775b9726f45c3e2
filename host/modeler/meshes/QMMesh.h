#pragma once

#include "host/geometry/OlGePoint3d.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace QMM {

class Facets;

// What lies nearer counts as the same place. Of a mesh's diagonal: about the sixth digit, where measured and imported
// coordinates end.
inline constexpr double c_samePlace = 1e-6;

// Triangles that share their points; every point is used. A flat mesh also knows its border: its points are then those
// of its loops, one after the other.
struct MESH {
  std::vector<OlGePoint3d> points;
  std::vector<std::uint32_t> triangles;
  std::vector<std::uint32_t> loopEnds;
  double size = 0;  // diagonal of its box

  // A scan may be open anywhere, and have unused points. Its triangles keep the numbers that they came with: those
  // without area or points are (0, 0, 0).
  bool isScan = false;
  std::vector<OlGePoint3d> outline;  // of a cut through a scan, whether it closes or not; two points a segment
  std::shared_ptr<Facets> facets;    // null until somebody searches it, and after a change
};

// For each point the first one that lies within the distance of it, mostly itself.
std::vector<std::uint32_t> FindEqualPoints(std::span<const OlGePoint3d> points, double distance);

// Puts the named point in place of each, then drops triangles that have lost their area and points without triangles.
void ReplacePoints(MESH& mesh, std::span<const std::uint32_t> replacement);

// Points of sides at which a triangle has no neighbour, whichever way that turns.
std::vector<std::uint32_t> FindOpenPoints(const MESH& mesh);

}  // namespace QMM
