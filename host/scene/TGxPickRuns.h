#pragma once

#include "host/scene/TGxPickRegion.h"

#include <vector>

// Boxes around short runs of a mesh's indices, so that a pick looks at a few triangles of a large mesh. Neighbours in a
// mesh mostly are neighbours in space. Made at the first pick; whoever changes the mesh starts anew.
class TGxPickRuns {
 public:
  // Calls f(indices) for each run that the region may meet. Indices beyond the points are the caller's business.
  template <class F>
  void ForEachReached(const TGxPickRegion& region, std::span<const GRxPoint3f> points,
                      std::span<const std::uint32_t> indices, F f) {
    if (indices.size() <= c_run) return f(indices);
    if (m_boxes.empty()) Make(points, indices);
    for (std::size_t i = 0; i < m_boxes.size(); ++i)
      if (region.MayMeet(m_boxes[i])) f(indices.subspan(i * c_run, std::min(c_run, indices.size() - i * c_run)));
  }

 private:
  static constexpr std::size_t c_run = 192;  // 64 triangles or 96 segments

  void Make(std::span<const GRxPoint3f> points, std::span<const std::uint32_t> indices) {
    m_boxes.resize((indices.size() + c_run - 1) / c_run);
    for (std::size_t i = 0; i < indices.size(); ++i)
      if (indices[i] < points.size()) m_boxes[i / c_run].Extend(OlGePoint3d(points[indices[i]]));
  }

  std::vector<BBox> m_boxes;
};
