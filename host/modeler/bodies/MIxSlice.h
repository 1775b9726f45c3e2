#pragma once

#include "host/geometry/OlGePlane.h"
#include "host/modeler/bodies/MIxENTITY.h"

#include <array>
#include <vector>

// An application may define this itself, for a modeller of its own. It is seen although it hides its other names.
#pragma GCC visibility push(default)
namespace mix {

// Where a plane meets the faces of a body: chords within the tolerance, in no order. Those of a solid body close up,
// with exactly equal end points. What lies in the plane counts as behind it.
std::vector<std::array<OlGePoint3d, 2>> slice_body(const MIxBODY& body, const OlGePlane& plane, double tolerance);

}  // namespace mix
#pragma GCC visibility pop
