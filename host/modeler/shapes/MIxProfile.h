#pragma once

#include "host/geometry/OlGePoint2d.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Bodies that are drawn as a polygon. It runs counter-clockwise, closes by itself, and neither crosses nor touches
// itself. Holes keep clear of each other and of every face that they do not pierce. With more than 4096 corners, or 256
// holes of a kind, a body is not possible.

struct MIxHole {
  OlGePoint2d centre;
  double radius = 0;
};

// A polygon of x and y, raised from z = 0. Faces: bottom, top, one a side of the outline, one a hole, one a cross hole,
// one a side of the stud.
struct MIxExtrusion {
  std::vector<OlGePoint2d> outline = {};
  double height = 0;
  std::vector<MIxHole> holes = {};       // along z
  std::vector<MIxHole> crossHoles = {};  // along y, at an x and a z; each through one wall

  // What is turned about z on top of it, like the shank on a bolt's head: radius and height above the top face, from
  // that face to the axis.
  std::vector<OlGePoint2d> stud = {};

  bool IsPossible() const;
};

// A polygon of radius and z, turned about z. Only flat faces reach the axis: cones have no tips. Faces: one a side of
// the profile that does not lie on the axis, one a hole.
struct MIxRevolution {
  std::vector<OlGePoint2d> profile = {};
  std::vector<MIxHole> holes = {};  // along z; each through one wall

  bool IsPossible() const;
};

// Material between two level sides of a polygon. A side has the number of the corner where it begins.
struct MIxWall {
  std::int32_t lower, upper;
};

// What a hole meets that runs along the polygon's y, at that x. None unless it is one wall and nothing else.
std::optional<MIxWall> MIxWallAt(std::span<const OlGePoint2d> polygon, double x, double radius);

bool MIxIsLevel(const OlGePoint2d& a, const OlGePoint2d& b);  // at the same y, as far as the modeller tells
bool MIxIsClockwise(std::span<const OlGePoint2d> polygon);
