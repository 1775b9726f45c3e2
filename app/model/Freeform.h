#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/modeler/bodies/TSxENTITY.h"
#include "host/runtime/RSeRef.h"

#include <span>

class MIxPartition;

// The shell of a computer mouse as a designer would model it: one half mirrored at the plane y = 0, open below, with a
// crease along each flank that fades out towards the front. About 12 long, 6.5 wide and 4 high.
TSxBODY MakeMouseShell(const RSeRef<MIxPartition>& partition);

// A smooth shell that a profile sweeps around z. Its points are a radius and a height each, from below.
MIxBODY MakeTurnedShell(const RSeRef<MIxPartition>& partition, std::span<const OlGePoint2d> profile,
                        const OlGeMatrix3d& placement);
