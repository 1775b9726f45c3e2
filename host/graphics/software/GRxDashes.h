#pragma once

#include "host/geometry/OlGePoint2d.h"
#include "host/geometry/OlGePoint3d.h"

#include <span>

// Where the dashes of a drawing view lie. There many lines lie on each other: the rims of a pin and of its hole, or the
// ends of all teeth of a gear. The dashes of one would fill the gaps of the other, so they go by where the line is seen
// and not by where it begins, which way it runs or how far.

struct GRxDashedPiece {  // of a line
  OlGePoint2d from, to;  // as seen, y down, around a place that stays on the model
  OlGeVector3d way;      // in space, where a tilted circle has no corners

  double start = 0, end = 0;  // where in the pattern its ends lie, which has the middle of a dash at 0
};

// All in one unit. The pattern begins anew after each period, with a dash of that length; what deviates from a straight
// line no more than closely is one.
void GRxPlaceDashes(std::span<GRxDashedPiece> line, double period, double dash, double closely);
