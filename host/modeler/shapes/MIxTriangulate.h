#pragma once

#include "host/geometry/OlGePoint2d.h"

#include <cstdint>
#include <span>
#include <vector>

// Fills a flat region with triangles, counter-clockwise, and appends them as indices into the points. The points are
// those of its loops, one after the other; `loopEnds` says where each loop ends. The first loop is the outer one,
// counter-clockwise, the others are holes, clockwise. Every side of a loop is a side of exactly one triangle, also
// where neighbouring sides lie on one line.
void MIxTriangulate(std::span<const OlGePoint2d> points, std::span<const std::int32_t> loopEnds,
                    std::vector<std::int32_t>& triangles);
