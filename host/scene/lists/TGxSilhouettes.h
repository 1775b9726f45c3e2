#pragma once

#include "host/graphics/targets/GRxDrawTarget.h"

// The sides of triangles at which their surface turns away from the target's viewer. Copies of a point count as one.
void TGxDrawSilhouettes(GRxDrawTarget& target, GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles);
