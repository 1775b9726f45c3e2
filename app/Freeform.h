#pragma once

#include "host/modeler/TSxENTITY.h"
#include "host/runtime/RSeRef.h"

class MIxPartition;

// The shell of a computer mouse as a designer would model it: one half mirrored at the plane y = 0, open below, with a
// crease along each flank that fades out towards the front. About 12 long, 6.5 wide and 4 high.
TSxBODY MakeMouseShell(const RSeRef<MIxPartition>& partition);
