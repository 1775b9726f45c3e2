/*
 * Builds each marker from strokes around its centre, measured in the symbol's own pixels and
 * scaled to the raster's. All points are copies of the centre, so they share its depth and colour.
 */
#include "host/graphics/software/GRxSymbols.h"

#include "host/graphics/images/GRxMarkerStyle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// The arms of the cross end at 6.5; the dot of diameter 7 reaches 3.5.
double GRxSymbolReach(std::int32_t symbol) {
  return symbol == GRxMarker::Cross || symbol == GRxMarker::Ring ? 6.5 : 3.5;
}

void GRxDrawSymbol(GRxRaster& raster, std::int32_t symbol, const GRxRasterVertex& centre, double scale) {
  const auto at = [&](double x, double y) {
    GRxRasterVertex point = centre;
    point.x += x * scale, point.y += y * scale;
    return point;
  };
  const auto stroke = [&](const GRxRasterVertex& from, const GRxRasterVertex& to, double width, bool isRound) {
    // Zero cuts the stroke off square right at its end points; c_uncut leaves the round ends
    // whole.
    const double beyond = isRound ? GRxRasterStroke::c_uncut : 0;
    return GRxRasterStroke{from, to, std::max(width * scale, 1.0), beyond, beyond};
  };
  // A stroke without length leaves just its round ends, which make a disc.
  const auto dot = [&](double diameter) { raster.Stroke(stroke(centre, centre, diameter, true), nullptr); };

  switch (symbol) {
    case GRxMarker::Dot:
      return dot(7);
    case GRxMarker::Square:
      return raster.Stroke(stroke(at(-2.5, 0), at(2.5, 0), 5, false), nullptr);
    case GRxMarker::Cross:
      raster.Stroke(stroke(at(-6.5, 0), at(6.5, 0), 1, false), nullptr);
      raster.Stroke(stroke(at(0, -6.5), at(0, 6.5), 1, false), nullptr);
      return dot(5);
    case GRxMarker::Ring: {
      constexpr int c_sides = 24;
      constexpr double c_radius = 5, c_step = 2 * std::numbers::pi / c_sides;
      const auto corner = [&](int i) { return at(c_radius * std::cos(i * c_step), c_radius * std::sin(i * c_step)); };
      const auto side = [&](int i) { return stroke(corner(i), corner(i + 1), 1.4, true); };
      for (int i = 0; i < c_sides; ++i) {
        // Side 0 follows side 23, as (0 + 23) % 24 = 23, so the joint that closes the ring is not
        // painted twice either.
        const GRxRasterStroke before = side((i + c_sides - 1) % c_sides);
        raster.Stroke(side(i), &before);
      }
      return dot(2.2);
    }
    default:
      return;
  }
}
