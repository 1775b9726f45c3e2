#pragma once

#include "host/graphics/software/GRxRaster.h"

// A built-in marker (GRxMarker) around a point, in that point's colour; an unknown one draws nothing. `scale` is the
// number of the raster's pixels to one of the symbol.
void GRxDrawSymbol(GRxRaster& raster, std::int32_t symbol, const GRxRasterVertex& centre, double scale);
double GRxSymbolReach(std::int32_t symbol);  // from its centre, in its own pixels
