#pragma once

#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxColor.h"

#include <cstdint>

class GRxDrawTarget;
class OlGePlane;

// Colours that follow from others, and planes that cut what is drawn.
struct GRxUtil {
  // A colour between the two, for what shall stand back: its share of the screen's is `fade` at least, and of the
  // first, whose alpha it keeps, `most` at most.
  static GRxColor MakeRelatedColor(const GRxColor& color, const GRxColor& screen, double, double fade, double most);

  // The colour itself; with `contrasting` black on a bright screen and white on a dark one.
  static GRxColor MakePreferenceRelatedColor(const GRxColor& color, const GRxColor& screenAverage, bool contrasting,
                                             std::int32_t renderingMode);

  // Hue runs round a circle from 0 to 1; any other number is wrapped.
  static void HLStoRGB(float hue, float lightness, float saturation, float& red, float& green, float& blue);

  // 0 when the plane cuts the box, -1 when all of it lies on the negative side, which is cut away, else 1. As in
  // TGxCut, one that it only touches is not cut.
  static std::int32_t TestExtentVsPlane(const BBox& box, const OlGePlane& plane);
  static constexpr std::int32_t c_somePositive = 0x4;
  static std::int32_t TestExtentVsPlane2(const BBox& box, const OlGePlane& plane);  // c_somePositive or 0

  // Whether the viewer looks onto the cut that a plane makes.
  static bool _CappingPlaneIsVisible(const OlGePlane& plane, GRxDrawTarget* target);

  // Moves the plane along its normal by the size of that many pixels in the world.
  static void OffsetPlane(OlGePlane& plane, double pixels, GRxDrawTarget* target);
};
