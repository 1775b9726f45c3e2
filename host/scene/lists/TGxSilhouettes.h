#pragma once

#include "host/graphics/targets/GRxDrawTarget.h"

class TGxGraphicsContext;

// The sides of triangles at which their surface turns away from the viewer, in lines that are as long as can be. Copies
// of a point count as one. With normals, which are one a point, sharp edges are left out: they are drawn by themselves.
// Nothing in the pass in which a drawing view draws its faces.
void TGxDrawSilhouettes(const TGxGraphicsContext& view, GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles,
                        GRxDrawTarget::Normals normals = {});
