#pragma once

class TGxBodyDisplayList;
class TGxSelection;
class TGxSelectionContextBase;

// Hands over what the pick meets of a body: within an area all that it holds, under a cursor the nearest, where an edge
// comes before the faces that it bounds.
void PickBody(TGxBodyDisplayList& list, TGxSelectionContextBase& pick);

// How far away a hit is, less for an edge: under the cursor it comes before the faces that it bounds.
double DepthOf(const TGxSelection& hit, const TGxSelectionContextBase& pick);
