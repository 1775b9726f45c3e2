#pragma once

#include <cstdint>

class TGxBodyDisplayList;
class TGxSceneContext;
class TGxSelection;
class TGxSelectionContextBase;

// Hands over what the pick meets of a body: within an area all that it holds, under a cursor the nearest, where an edge
// comes before the faces that it bounds.
void PickBody(TGxBodyDisplayList& list, TGxSelectionContextBase& pick);

// How far away a hit is, less for an edge: under the cursor it comes before the faces that it bounds.
double DepthOf(const TGxSelection& hit, const TGxSelectionContextBase& pick);

// At which priority the part's style shows the backs of faces too; 0 for one that does not.
std::int32_t PriorityOfBackFaces(const TGxSceneContext& occurrence);
