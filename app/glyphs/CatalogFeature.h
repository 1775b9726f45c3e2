#pragma once

#include "host/geometry/OlGePoint2d.h"
#include "modelnodes/part/CatalogNodes.h"

#include <vector>

class Part;

// A pocket from a catalog, as it shows while it is put on a part: its edges, seen through the body. Sizes are
// centimetres; its mouth lies on z = 0.
struct CatalogFeature {
  std::vector<OlGePoint2d> outline;
  double depth = 0;
  std::vector<OlGeMatrix3d> places = {OlGeMatrix3d()};  // of each pocket within the feature

  static CatalogFeature Slot(double length, double width, double depth);  // along x, round at both ends

  // The answer moves the whole; each of its children is one pocket, which can be switched off.
  PMxCatalogIntermediateNode& ShowOn(Part& part, const OlGeMatrix3d& place) const;
};
