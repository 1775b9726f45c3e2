#pragma once

#include "app/drafting/Figure.h"
#include "host/geometry/OlGeRegion.h"

#include <cstddef>
#include <span>

// 45 degrees, unless much of the border runs that way: it would pass for lines of the pattern. Even numbers lean to the
// right and odd ones to the left.
double AngleOfHatching(std::span<const OlGeVector2d> sidesOfBorder, std::size_t number);

// Parallel lines across a region, which stop at its holes. They are counted from the origin, so regions that are
// hatched alike continue each other. Those farther away than `reach` are left out. Nothing when the spacing is absurdly
// small for the region.
Figure Hatch(const OlGeRegion& region, double angle, double spacing, double reach = BBox::c_far);
