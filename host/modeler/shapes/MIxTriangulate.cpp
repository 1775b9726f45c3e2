#include "host/modeler/shapes/MIxTriangulate.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Twice the area of a triangle, positive when it is counter-clockwise.
double Area(const OlGePoint2d& a, const OlGePoint2d& b, const OlGePoint2d& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Joins the holes to the outer loop by bridges, which makes one ring, and cuts off ears until nothing is left. Corners
// that are not convex are kept in a grid: only they can lie inside an ear.
class EarClipper {
 public:
  EarClipper(std::span<const OlGePoint2d> points, std::span<const std::int32_t> loopEnds,
             std::vector<std::int32_t>& triangles)
      : m_triangles(triangles) {
    m_nodes.reserve(points.size() + 2 * loopEnds.size());
    std::int32_t begin = 0;
    for (std::int32_t end : loopEnds) {
      for (std::int32_t i = begin; i < end; ++i)
        m_nodes.push_back({points[i], i, i == begin ? end - 1 : i - 1, i + 1 == end ? begin : i + 1});
      begin = end;
    }
    for (const OlGePoint2d& p : points) {
      m_min = {std::min(m_min.x, p.x), std::min(m_min.y, p.y)};
      m_max = {std::max(m_max.x, p.x), std::max(m_max.y, p.y)};
    }
    const double extent = std::max(m_max.x - m_min.x, m_max.y - m_min.y);
    m_flat = 1e-13 * extent * extent;
    JoinHoles(loopEnds);
  }

  void Clip() {
    FillGrid();
    m_left = static_cast<std::int32_t>(m_nodes.size());
    while (m_left > 2)
      if (!CutEars(true) && !CutEars(false)) Cut(LeastBadEar());  // only with loops that touch or cross
  }

 private:
  struct Node {
    OlGePoint2d at;
    std::int32_t point;
    std::int32_t previous, next;
    std::int32_t nextInCell = -1;
    bool blocks = false;     // not convex, and still there
    bool isWaiting = false;  // in the list of corners to look at
  };

  double AreaAt(std::int32_t b) const {
    const Node& node = m_nodes[b];
    return Area(m_nodes[node.previous].at, node.at, m_nodes[node.next].at);
  }

  // From left to right, each to what lies left of it.
  void JoinHoles(std::span<const std::int32_t> loopEnds) {
    std::vector<std::int32_t> leftmost;
    for (std::size_t hole = 1; hole < loopEnds.size(); ++hole) {
      std::int32_t best = loopEnds[hole - 1];
      for (std::int32_t i = best; i < loopEnds[hole]; ++i)
        if (m_nodes[i].at.x < m_nodes[best].at.x) best = i;
      if (loopEnds[hole - 1] < loopEnds[hole]) leftmost.push_back(best);
    }
    std::sort(leftmost.begin(), leftmost.end(),
              [&](std::int32_t a, std::int32_t b) { return m_nodes[a].at.x < m_nodes[b].at.x; });
    for (std::int32_t hole : leftmost) Bridge(VisibleFrom(m_nodes[hole].at), hole);
  }

  // A corner of the ring that can be seen from a point in the region: look to the left; what is hit there has a visible
  // end unless corners stand before it, and then the one nearest to the line of sight is visible.
  std::int32_t VisibleFrom(const OlGePoint2d& eye) const {
    double hit = -std::numeric_limits<double>::infinity();
    std::int32_t found = 0, node = 0;
    do {
      const Node& a = m_nodes[node];
      const Node& b = m_nodes[a.next];
      if (a.at.y >= eye.y && b.at.y <= eye.y && a.at.y != b.at.y) {
        const double x = a.at.x + (eye.y - a.at.y) * (b.at.x - a.at.x) / (b.at.y - a.at.y);
        if (x <= eye.x && x > hit) {
          hit = x;
          found = a.at.x < b.at.x ? node : a.next;
        }
      }
      node = a.next;
    } while (node != 0);

    const OlGePoint2d end = m_nodes[found].at, wall{hit, eye.y};
    double lowest = std::numeric_limits<double>::infinity();
    const std::int32_t start = found;
    node = start;
    do {
      const OlGePoint2d& p = m_nodes[node].at;
      if (p.x < eye.x && p.x >= end.x && IsIn(p, eye, end.y < eye.y ? wall : end, end.y < eye.y ? end : wall) &&
          OpensTowards(node, eye)) {
        const double slope = std::abs(p.y - eye.y) / (eye.x - p.x);
        if (slope < lowest || (slope == lowest && p.x > m_nodes[found].at.x)) lowest = slope, found = node;
      }
      node = m_nodes[node].next;
    } while (node != start);
    return found;
  }

  static bool IsIn(const OlGePoint2d& p, const OlGePoint2d& a, const OlGePoint2d& b, const OlGePoint2d& c) {
    return Area(a, b, p) >= 0 && Area(b, c, p) >= 0 && Area(c, a, p) >= 0;
  }

  bool OpensTowards(std::int32_t corner, const OlGePoint2d& to) const {
    const Node& node = m_nodes[corner];
    const bool leftOfFirst = Area(m_nodes[node.previous].at, node.at, to) >= 0;
    const bool leftOfSecond = Area(node.at, m_nodes[node.next].at, to) >= 0;
    return AreaAt(corner) > 0 ? leftOfFirst && leftOfSecond : leftOfFirst || leftOfSecond;
  }

  // Both ends of a bridge become two corners, one for each way across.
  void Bridge(std::int32_t outer, std::int32_t hole) {
    const auto outerAgain = static_cast<std::int32_t>(m_nodes.size()), holeAgain = outerAgain + 1;
    m_nodes.push_back(m_nodes[outer]);
    m_nodes.push_back(m_nodes[hole]);
    Link(outerAgain, m_nodes[outer].next);
    Link(m_nodes[hole].previous, holeAgain);
    Link(holeAgain, outerAgain);
    Link(outer, hole);
  }

  void Link(std::int32_t a, std::int32_t b) {
    m_nodes[a].next = b;
    m_nodes[b].previous = a;
  }

  // Goes through all corners, then through those that lost a neighbour. False when none was an ear.
  bool CutEars(bool strict) {
    m_strict = strict;
    const std::int32_t before = m_left;
    std::vector<std::int32_t> corners;
    corners.reserve(3 * m_left);
    const auto add = [&](std::int32_t corner) {
      if (!m_nodes[corner].isWaiting) corners.push_back(corner);
      m_nodes[corner].isWaiting = true;
    };
    for (std::int32_t i = 0; i < before; ++i, m_remaining = m_nodes[m_remaining].next) add(m_remaining);
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const std::int32_t ear = corners[i], previous = m_nodes[ear].previous, next = m_nodes[ear].next;
      m_nodes[ear].isWaiting = false;
      if (m_left < 3 || !IsEar(ear)) continue;
      Cut(ear);
      // The next corner waits for another round, or one corner would gather all triangles.
      if (i + 1 < corners.size() && corners[i + 1] == next) m_nodes[corners[++i]].isWaiting = false;
      add(previous);
      add(next);
    }
    return m_left < before;
  }

  void FillGrid() {
    std::int32_t blocking = 0;
    for (std::size_t i = 0; i < m_nodes.size(); ++i)
      blocking += m_nodes[i].blocks = AreaAt(static_cast<std::int32_t>(i)) <= m_flat;
    m_side = blocking ? std::clamp(static_cast<std::int32_t>(std::sqrt(blocking)), 1, 256) : 0;
    m_cells.assign(m_side * m_side, -1);
    for (std::size_t i = 0; i < m_nodes.size(); ++i) {
      if (!m_nodes[i].blocks) continue;
      std::int32_t& first = m_cells[Column(m_nodes[i].at.x) + m_side * Row(m_nodes[i].at.y)];
      m_nodes[i].nextInCell = first;
      first = static_cast<std::int32_t>(i);
    }
  }
  std::int32_t Column(double x) const { return Cell(x - m_min.x, m_max.x - m_min.x); }
  std::int32_t Row(double y) const { return Cell(y - m_min.y, m_max.y - m_min.y); }
  std::int32_t Cell(double offset, double extent) const {
    return extent > 0 ? std::clamp(static_cast<std::int32_t>(offset / extent * m_side), 0, m_side - 1) : 0;
  }

  bool IsEar(std::int32_t ear) const {
    if (m_nodes[ear].blocks) return false;
    if (m_side == 0) return true;
    const OlGePoint2d &a = m_nodes[m_nodes[ear].previous].at, &b = m_nodes[ear].at, &c = m_nodes[m_nodes[ear].next].at;
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [low, high] = std::minmax({a.y, b.y, c.y});
    // Corners on the border of the ear are in the way too, or a side would run through them.
    const double margin = m_strict ? -m_flat : m_flat;
    for (std::int32_t row = Row(low); row <= Row(high); ++row)
      for (std::int32_t column = Column(left); column <= Column(right); ++column)
        for (std::int32_t i = m_cells[column + m_side * row]; i >= 0; i = m_nodes[i].nextInCell) {
          const OlGePoint2d& p = m_nodes[i].at;
          if (!m_nodes[i].blocks || Area(a, b, p) < margin || Area(b, c, p) < margin || Area(c, a, p) < margin)
            continue;
          // At a corner of the ear lie also the other ends of bridges, and loops that touch there.
          const bool isInWay = p == a ? Enters(i, b, c) : p == b ? Enters(i, c, a) : p == c ? Enters(i, a, b) : true;
          if (isInWay) return false;
        }
    return true;
  }

  // Whether a side of this corner runs between the directions to two points, given counter-clockwise.
  bool Enters(std::int32_t corner, const OlGePoint2d& first, const OlGePoint2d& second) const {
    const Node& node = m_nodes[corner];
    const auto isBetween = [&](const OlGePoint2d& p) {
      return Area(node.at, first, p) > m_flat && Area(node.at, p, second) > m_flat;
    };
    return isBetween(m_nodes[node.previous].at) || isBetween(m_nodes[node.next].at);
  }

  void Cut(std::int32_t ear) {
    const std::int32_t a = m_nodes[ear].previous, c = m_nodes[ear].next;
    for (std::int32_t corner : {a, ear, c}) m_triangles.push_back(m_nodes[corner].point);
    m_nodes[ear].blocks = false;
    Link(a, c);
    for (std::int32_t corner : {a, c})
      if (m_nodes[corner].blocks) m_nodes[corner].blocks = AreaAt(corner) <= m_flat;
    m_remaining = c;
    --m_left;
  }

  std::int32_t LeastBadEar() const {
    std::int32_t best = m_remaining;
    for (std::int32_t i = m_nodes[best].next; i != m_remaining; i = m_nodes[i].next)
      if (AreaAt(i) > AreaAt(best)) best = i;
    return best;
  }

  std::vector<std::int32_t>& m_triangles;
  std::vector<Node> m_nodes;
  OlGePoint2d m_min{1e300, 1e300}, m_max{-1e300, -1e300};
  double m_flat;                      // areas up to this count as none
  std::int32_t m_side = 0;            // cells of the grid each way
  std::vector<std::int32_t> m_cells;  // first blocking corner in each
  std::int32_t m_left = 0;            // corners not cut off yet
  std::int32_t m_remaining = 0;       // one of them
  bool m_strict = true;
};

}  // namespace

void MIxTriangulate(std::span<const OlGePoint2d> points, std::span<const std::int32_t> loopEnds,
                    std::vector<std::int32_t>& triangles) {
  if (loopEnds.empty() || loopEnds[0] < 3) return;
  if (points.size() == 4 && loopEnds.size() == 1 && Area(points[0], points[1], points[2]) > 0 &&
      Area(points[0], points[2], points[3]) > 0) {
    triangles.insert(triangles.end(), {0, 1, 2, 0, 2, 3});
    return;
  }
  triangles.reserve(triangles.size() + 3 * (points.size() + 2 * loopEnds.size()));
  EarClipper(points, loopEnds, triangles).Clip();
}
