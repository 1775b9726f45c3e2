#pragma once

#include "framework/core/Export.h"
#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"

class TGxGraphicsContext;

// How fine a view wants to see a body: the tolerance that a level of detail should have, as a fraction of the diagonal
// of the body's box. With perspective, bodies far away may be coarser; one that is placed larger than it was modelled
// is seen as finely as others of that size.
KWTG_API double FractionalTolerance(const TGxGraphicsContext& view, const BBox& body, const OlGeMatrix3d& modelToWorld);

// The finest facets that a view can ask for under the user's settings, as fractions of the diagonal. Finer ones show
// nothing new, and a document could ask for millions on each face.
KWTG_API double FinestTolerance();
KWTG_API double FinestFacetLength();
KWTG_API double LimitFacetLength(double length);  // 0: no limit. The user may want a shorter one.

// What a view sees, roughly: the surroundings of a segment, in the space of the model.
struct ViewRay {
  OlGeLineSeg3d segment;
  double radius = 0;
};
KWTG_API ViewRay ComputeViewRay(const TGxGraphicsContext& view, const OlGeMatrix3d& modelToWorld);
KWTG_API bool RayMeetsBox(const ViewRay& ray, const BBox& box);
