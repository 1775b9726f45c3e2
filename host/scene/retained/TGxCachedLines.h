#pragma once

#include "host/geometry/OlGePoint3d.h"

#include <vector>

class TGxCacheShape;

// The whole line of a shape that passes nearest to the point, in the shape's frame; empty when it has none. A cache
// names no edges, but each has points of its own: one is a run of segments of which each begins where the last ends.
std::vector<OlGePoint3d> TGxLineNearest(const TGxCacheShape& shape, const OlGePoint3d& point);
