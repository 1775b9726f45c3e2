#pragma once

#include "host/geometry/OlGeRegion.h"

// The outline of a region, as a body can be made of it: counter-clockwise, without crossings, and of no more corners
// than the modeller takes. What outlines from elsewhere get wrong by a hair's breadth is left out. Empty when more than
// one area is left, or none. Centimetres on paper.
OlGeLoop FilledOutline(const OlGeLoop& outline);
