#pragma once

#include "host/geometry/OlGeBoxTree.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/scene/lists/TGxPickRegion.h"

#include <span>

// The triangles or segments of a mesh in boxes of neighbours, so that a pick looks at a few of many. Sorted at the
// first pick; whoever changes the mesh starts anew.
class TGxPickRuns {
 public:
  // Calls f(indices) for runs of pieces, among them all that the region meets. A piece has so many corners. Indices
  // beyond the points are the caller's business.
  template <class F>
  void ForEachReached(const TGxPickRegion& region, std::span<const GRxPoint3f> points,
                      std::span<const std::uint32_t> indices, std::size_t corners, F f) {
    if (indices.size() <= c_few * corners) return f(indices);
    const auto piece = [&](std::uint32_t number) { return indices.subspan(number * corners, corners); };
    if (m_tree.IsEmpty())
      m_tree = OlGeBoxTree(indices.size() / corners, [&](std::uint32_t number) {
        BBox box;
        for (const std::uint32_t index : piece(number))
          if (index < points.size()) box.Extend(OlGePoint3d(points[index]));
        return box;
      });
    const TGxPickRegion reach = corners == 3 && !region.IsArea() ? Narrowed(region) : region;
    m_tree.ForEachReached([&](const BBox& box) { return reach.MayMeet(box); },
                          [&](std::uint32_t number) { f(piece(number)); });
  }

  // Segments make up curves: each begins where the last has ended. The foremost curve counts, where it is hit.
  bool HitCurves(const TGxPickRegion& region, std::span<const GRxPoint3f> points,
                 std::span<const std::uint32_t> segments, TGxPickRegion::Hit& hit);

 private:
  static constexpr std::size_t c_few = 64;

  // Triangles are hit by the ray itself, and thousands may lie within the aperture. A little is left for rounding.
  static TGxPickRegion Narrowed(const TGxPickRegion& region) {
    return {region.Segment(), region.Segment().startPoint(), region.Aperture() / 1000};
  }

  OlGeBoxTree m_tree;
};
