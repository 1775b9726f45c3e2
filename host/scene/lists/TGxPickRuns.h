#pragma once

#include "host/graphics/values/GRxPoint3f.h"
#include "host/scene/lists/TGxPickRegion.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

// The triangles or segments of a mesh in short runs of neighbours, each with a box around it, so that a pick looks at a
// few of many. Sorted at the first pick; whoever changes the mesh starts anew.
class TGxPickRuns {
 public:
  // Calls f(indices) for each run that the region may meet. A piece has so many corners. Indices beyond the points are
  // the caller's business.
  template <class F>
  void ForEachReached(const TGxPickRegion& region, std::span<const GRxPoint3f> points,
                      std::span<const std::uint32_t> indices, std::size_t corners, F f) {
    if (indices.size() <= c_run * corners) return f(indices);
    if (m_boxes.empty()) Make(points, indices, corners);
    const std::span<const std::uint32_t> sorted = m_indices;
    const std::size_t run = c_run * corners;
    for (std::size_t i = 0; i < m_boxes.size(); ++i)
      if (region.MayMeet(m_boxes[i])) f(sorted.subspan(i * run, std::min(run, sorted.size() - i * run)));
  }

 private:
  static constexpr std::size_t c_run = 64;

  struct Piece {
    GRxPoint3f middle;
    std::uint32_t first;  // of its corners
  };

  void Make(std::span<const GRxPoint3f> points, std::span<const std::uint32_t> indices, std::size_t corners) {
    std::vector<Piece> pieces;
    for (std::size_t i = 0; i + corners <= indices.size(); i += corners) {
      Piece piece{{0, 0, 0}, static_cast<std::uint32_t>(i)};
      for (const std::uint32_t index : indices.subspan(i, corners)) {
        if (index >= points.size()) continue;
        piece.middle.x += points[index].x;
        piece.middle.y += points[index].y;
        piece.middle.z += points[index].z;
      }
      const float sum = piece.middle.x + piece.middle.y + piece.middle.z;
      if (std::isnan(sum)) piece.middle = {0, 0, 0};  // what is no number cannot be sorted
      pieces.push_back(piece);
    }
    Sort(pieces);
    m_indices.reserve(pieces.size() * corners);
    m_boxes.resize((pieces.size() + c_run - 1) / c_run);
    for (std::size_t i = 0; i < pieces.size(); ++i) {
      for (const std::uint32_t index : indices.subspan(pieces[i].first, corners)) {
        m_indices.push_back(index);
        if (index < points.size()) m_boxes[i / c_run].Extend(OlGePoint3d(points[index]));
      }
    }
  }

  // Halves the pieces where they are spread most, down to single runs.
  static void Sort(std::span<Piece> pieces) {
    if (pieces.size() <= c_run) return;
    BBox spread;
    for (const Piece& piece : pieces) spread.Extend(OlGePoint3d(piece.middle));
    const OlGeVector3d size = spread.max - spread.min;
    float GRxPoint3f::*axis = size.x >= size.y && size.x >= size.z ? &GRxPoint3f::x
                              : size.y >= size.z                   ? &GRxPoint3f::y
                                                                   : &GRxPoint3f::z;
    const std::size_t half = (pieces.size() / c_run + 1) / 2 * c_run;
    std::nth_element(pieces.begin(), pieces.begin() + half, pieces.end(),
                     [axis](const Piece& a, const Piece& b) { return a.middle.*axis < b.middle.*axis; });
    Sort(pieces.first(half));
    Sort(pieces.subspan(half));
  }

  std::vector<std::uint32_t> m_indices;  // in the order of the runs
  std::vector<BBox> m_boxes;
};
