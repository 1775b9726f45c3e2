/*
 * Finds the polyline of a shape nearest to a point, by joining segments into whole lines and
 * measuring the distance to each segment.
 */
#include "host/scene/retained/TGxCachedLines.h"

#include "host/scene/retained/TGxCacheShape.h"

#include <algorithm>
#include <limits>
#include <utility>

using Piece = TGxCacheShape::Piece;
using Line = std::vector<OlGePoint3d>;

template <class F>
static void ForEachLine(const Piece& piece, F f) {
  if (piece.kind == Piece::LineStrip) return f(Line(piece.points.begin(), piece.points.end()));
  if (piece.kind != Piece::Lines) return;
  const std::vector<std::uint32_t>& ends = piece.indices;
  for (std::size_t i = 0; i < ends.size();) {
    // Indices 0,1, 1,2, 5,6 give two lines: points 0,1,2, then 5,6, since 5 differs from the 2
    // before it.
    Line line{OlGePoint3d(piece.points[ends[i]])};
    do {
      line.emplace_back(piece.points[ends[i + 1]]);
      i += 2;
    } while (i < ends.size() && ends[i] == ends[i - 1]);
    f(std::move(line));
  }
}

static double Distance(const OlGePoint3d& point, const OlGePoint3d& from, const OlGePoint3d& to) {
  const OlGeVector3d way = to - from;
  // Zero for a segment without length; the distance is then that to its start, without dividing by
  // zero.
  const double square = way.dotProduct(way);
  return point.distanceTo(from +
                          way * (square > 0 ? std::clamp((point - from).dotProduct(way) / square, 0.0, 1.0) : 0));
}

Line TGxLineNearest(const TGxCacheShape& shape, const OlGePoint3d& point) {
  Line nearest;
  double least = std::numeric_limits<double>::infinity();
  for (const Piece& piece : shape.Pieces())
    ForEachLine(piece, [&](Line line) {
      const double before = least;
      for (std::size_t i = 1; i < line.size(); ++i) least = std::min(least, Distance(point, line[i - 1], line[i]));
      // Strictly less, so of two lines equally near the first one stays.
      if (least < before) nearest = std::move(line);
    });
  return nearest;
}
