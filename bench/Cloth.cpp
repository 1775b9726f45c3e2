/*
 * Builds a wavy sheet as a grid of quads: 21 by 11 points, with heights from a sine and a cosine,
 * and four corner indices for each of the 200 cells.
 */
#include "bench/Cloth.h"

#include "host/modeler/bodies/MIxMake.h"

#include <cmath>

MIxBODY MakeCloth(const RSeRef<MIxPartition>& partition, int number) {
  constexpr std::uint32_t c_columns = 20, c_rows = 10;
  std::vector<OlGePoint3d> points;
  std::vector<std::uint32_t> corners;
  for (std::uint32_t y = 0; y <= c_rows; ++y) {
    for (std::uint32_t x = 0; x <= c_columns; ++x) {
      const double height = 0.0105 * std::sin(1.3 * x + 0.06 * number) * std::cos(1.1 * y);
      points.push_back({1.0 * x / c_columns, 0.5 * y / c_rows, height});
      const std::uint32_t here = y * (c_columns + 1) + x;
      // The last column and row have points but start no quad.
      if (x == c_columns || y == c_rows) continue;
      corners.insert(corners.end(), {here, here + 1, here + c_columns + 2, here + c_columns + 1});
    }
  }
  return mix::make_quads(partition, points, corners);
}
