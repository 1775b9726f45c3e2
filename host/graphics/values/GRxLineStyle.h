#pragma once

#include "host/runtime/RSeVMeta.h"

#include <cstdint>
#include <span>
#include <vector>

// How lines are drawn. A value; other objects store it inside themselves.
class GRxLineStyle {
  RSE_VALUE_CLASS(GRxLineStyle)
 public:
  enum EPattern : std::uint16_t { Custom = 0, Solid = 1, DrawingSolid = 3 };

  enum EDraftingType { Continuous, Dashed, Chain, DoubleChain };

  GRxLineStyle() = default;
  GRxLineStyle(std::int32_t pattern, float width) : pattern(static_cast<std::uint16_t>(pattern)), width(width) {}

  // A line of a technical drawing. Its width is in model units, and its dashes grow with it as in ISO 128.
  static GRxLineStyle Drafting(EDraftingType type, double width);

  // Sixteen bits, the lowest first, each `factor` pixels long.
  void SetCustomPattern(std::uint16_t newFactor, std::uint16_t newBits);
  void SetLineDefinition(std::uint16_t newDefinition) { definition = newDefinition; }
  void SetDashPattern(std::span<const double> lengths) { dashes.assign(lengths.begin(), lengths.end()); }
  void SetScale(float newScale) { scale = newScale; }

  bool operator==(const GRxLineStyle&) const = default;

  std::uint16_t pattern = Solid;  // Solid also means "nothing to apply"
  float width = 1;                // in pixels; in model units when `definition` is not 0
  std::uint16_t factor = 0;
  std::uint16_t bits = 0;
  std::uint32_t definition = 0;  // 0: on the screen; other: a line in eye space, whose dashes are never foreshortened
  // Dash, gap, dash, gap... along a whole polyline; a dash of 0 is a dot. They take the place of the pattern. Like the
  // width they are measured after the modeling matrix, so a scaled drawing keeps its lines.
  std::vector<double> dashes;
  float spare1 = 0;  // the spares are only stored
  float scale = 1;   // of the dashes
  float spare2 = 0;
  bool spare3 = false;
};
