#pragma once

#include "host/geometry/OlGePlane.h"
#include "host/geometry/OlGeRegion.h"

#include <cstdint>
#include <span>
#include <vector>

namespace QMM {
struct MESH;
}

// The steps of a cut through a closed mesh. Regions are given by loops in the plane's own coordinates, with the region
// to their left.
using MIxLoop = OlGeLoop;

// Where the body goes on through the plane: faces that lie in it are no cut. Narrow cracks are bridged. False when the
// mesh is open there.
bool MIxIntersect(const QMM::MESH& mesh, const OlGePlane& plane, std::vector<MIxLoop>& loops);

// The same for a mesh that may be open. The loops are those that close and hold nothing that does not; the outline is
// all of the cut, two points a segment.
void MIxIntersectScan(const QMM::MESH& mesh, const OlGePlane& plane, std::vector<MIxLoop>& loops,
                      std::vector<OlGePoint3d>& outline);

// What lies to the left of the line from a to b.
void MIxClip(std::vector<MIxLoop>& loops, const OlGePoint2d& a, const OlGePoint2d& b);

// Triangles and border of what the loops wind around counter-clockwise, however they touch, cross or overlap.
void MIxFill(std::span<const MIxLoop> loops, const OlGePlane& plane, QMM::MESH& flat);

double MIxAreaOf(const MIxLoop& loop);  // negative for a hole
