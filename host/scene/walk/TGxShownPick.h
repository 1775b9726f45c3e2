#pragma once

class TGxGraphicsContext;
class TGxSelectionContextBase;
class TGxShownSet;

// Has the occurrences picked that the pick may meet: by their boxes, the nearest first, and then those whose box does
// not say where they are.
void PickShown(TGxShownSet& shown, TGxGraphicsContext& view, TGxSelectionContextBase& pick);
