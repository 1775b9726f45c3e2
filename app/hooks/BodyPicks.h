#pragma once

#include "host/scene/nodes/TGxSelectionContextBase.h"

class TGxBodyDisplayList;

// A pick in a drawing's view of a model.
class PickInDrawing : public TGxSelectionContextBase {
 public:
  using TGxSelectionContextBase::TGxSelectionContextBase;

  bool showsHiddenEdges = false;  // then edges come before all faces
};

// Hands over what the pick meets of a body: within an area all that it holds, under a cursor the nearest, where an edge
// comes before the faces that it bounds.
void PickBody(TGxBodyDisplayList& list, TGxSelectionContextBase& pick);

// How far away a hit is, less for an edge: under the cursor it comes before the faces that it bounds.
double DepthOf(const TGxSelection& hit, const TGxSelectionContextBase& pick);
