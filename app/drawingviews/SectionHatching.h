#pragma once

#include "app/drafting/Figure.h"

struct PreciseLines;

// On paper. Bodies that touch are told apart by direction or spacing, and so are those with a little play. Where bodies
// overlap, as a screw does the thread that it sits in, the later one is in front; those that the section leaves whole
// are before all and have no hatching. A detail only needs lines that come as near to the origin as its `reach`.
Figure HatchingOf(const PreciseLines& section, double scale, double tolerance, double reach = BBox::c_far);
