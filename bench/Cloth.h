#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

class MIxPartition;

// The body that views are measured with: a wavy cloth of 200 faces, a unit wide and half as deep, in the plane of x and
// y. At the finest level that views ask for it has some 10,000 triangles. Each number gives another one.
MIxBODY MakeCloth(const RSeRef<MIxPartition>& partition, int number = 0);
constexpr double c_fineTolerance = 1e-5;
