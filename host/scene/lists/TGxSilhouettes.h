#pragma once

#include "host/graphics/targets/GRxDrawTarget.h"

class TGxGraphicsContext;

// The sides of triangles at which their surface turns away from the viewer. Copies of a point count as one. Nothing in
// the pass in which a drawing view draws its faces.
void TGxDrawSilhouettes(const TGxGraphicsContext& view, GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles);
