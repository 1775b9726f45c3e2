#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

#include <map>
#include <span>
#include <string>
#include <vector>

class MIxPartition;

// What a view has to show, found by sending rays at formulas. It knows no triangles, and nothing of how views are made.
struct ExactSolid {
  enum EKind { Box, Cylinder, Sphere };

  EKind kind;
  OlGeVector3d size;  // a box's, from its origin; else x is the radius and z a cylinder's height. All stand on z = 0
  OlGeMatrix3d place = {};
  double hole = 0;  // the radius of one down through the middle of a box

  MIxBODY Make(const RSeRef<MIxPartition>& partition) const;  // the same for the modeller
};

struct ExactScene {
  std::string name;
  std::vector<ExactSolid> solids;
};
std::vector<ExactScene> ExactScenes();  // none reaches farther than 5 from the origin

// From the model into the eye's frame. Twenty, of which the first six look along the axes.
std::vector<OlGeMatrix3d> ExactDirections();

struct ExactSample {
  OlGePoint2d point;  // as the eye sees it
  bool isHidden;
  bool isNearChange;  // of a silhouette that enters a solid: that of facets lies a little nearer or farther
};
using ExactCurve = std::vector<ExactSample>;

// All edges and silhouettes, without those that are seen as a point. What is nearer than `cutAt` is not there.
std::vector<ExactCurve> ExactCurves(std::span<const ExactSolid> solids, const OlGeMatrix3d& toEye, double spacing,
                                    double cutAt = 1e9);
bool IsInsideExactly(const ExactSolid& solid, const OlGePoint3d& point);

// Straight strokes on paper.
class Ink {
 public:
  void Add(const OlGePoint2d& a, const OlGePoint2d& b);
  bool IsNear(const OlGePoint2d& point, double reach) const;  // which is at most 0.1

 private:
  static constexpr double c_cell = 0.25;
  std::map<std::pair<long, long>, std::vector<std::pair<OlGePoint2d, OlGePoint2d>>> m_cells;
};

Ink VisibleInk(std::span<const ExactCurve> curves);  // up to the first sample that is surely hidden
