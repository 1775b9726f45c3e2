#pragma once

#include "app/drawing/Drawing.h"

// A welded flange with a bush, on an empty A3 sheet: front view, section and detail, dimensioned for the workshop.
void DrawFlange(Drawing& drawing);

// One annotation of each class on an empty A3 sheet, each in a draft view that is labelled with its node's class.
void DrawAllSymbols(Drawing& drawing);
