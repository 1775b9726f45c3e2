#pragma once

#include "app/drafting/Figure.h"
#include "host/geometry/OlGeRegion.h"

// Parallel lines across a region, which stop at its holes. They are counted from the origin, so regions that are
// hatched alike continue each other. Nothing when the spacing is absurdly small for the region.
Figure Hatch(const OlGeRegion& region, double angle, double spacing);
