#pragma once

#include "host/pointcloud/cells/OlPointFile.h"

#include <cmath>
#include <functional>
#include <vector>

// What the sample scans are made of: painted surfaces, and a scanner that throws points at them.
namespace scanned {

using Color = std::uint32_t;                                      // 0xRRGGBB
using Paint = std::function<Color(double along, double across)>;  // at these distances on a surface

inline Paint Plain(Color color) {
  return [color](double, double) { return color; };
}

// Within a stripe of that width, of which there is one in each period.
inline bool InStripe(double place, double period, double width) { return std::fmod(place, period) < width; }
inline bool Between(double place, double low, double high) { return place >= low && place < high; }

// A rectangle, or a cylinder around its first edge.
struct Surface {
  OlGePoint3d origin;
  OlGeVector3d along, across;  // for a cylinder the second is its radius
  Paint paint;
  std::uint32_t region = 0;
  bool isRound = false;
};

// Its four sides and its top.
void AddBlock(std::vector<Surface>& all, const OlGePoint3d& corner, const OlGeVector3d& size, const Paint& paint,
              std::uint32_t region = 0);

// Evenly spread, each up to `noise` off its surface, and the same at each call.
std::vector<CellPoint> Sample(const std::vector<Surface>& surfaces, std::size_t count, double noise,
                              const std::function<bool(const OlGePoint3d&)>& isSeen = {});

}  // namespace scanned
