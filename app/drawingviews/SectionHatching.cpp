#include "app/drawingviews/SectionHatching.h"

#include "app/drafting/Hatching.h"
#include "app/drawingviews/PreciseLines.h"
#include "host/geometry/OlGeBoxTree.h"
#include "host/geometry/OlGeSide2d.h"

#include <iterator>
#include <set>
#include <span>
#include <utility>
#include <vector>

namespace {

struct Loop {
  std::size_t face;
  OlGeLoop points;

  BBox Box() const {
    BBox box;
    for (const OlGePoint2d& point : points) box.Extend({point.x, point.y, 0});
    return box;
  }
};

struct Side {
  std::size_t face;
  OlGePoint2d from, to;

  BBox Box() const { return {{from.x, from.y, 0}, {to.x, to.y, 0}}; }
  bool HasEndOn(const Side& other, double tolerance) const {
    return DistanceToSide(from, other.from, other.to) < tolerance ||
           DistanceToSide(to, other.from, other.to) < tolerance;
  }
};

// Calls visit(one, other) for pairs of different faces whose boxes are as near to each other.
template <class Piece, class Visit>
void ForEachPair(const std::vector<Piece>& pieces, double distance, Visit visit) {
  std::vector<BBox> boxes;
  for (const Piece& piece : pieces) boxes.push_back(piece.Box());
  const OlGeBoxTree tree(pieces.size(), [&](std::uint32_t i) { return boxes[i]; });
  for (std::size_t one = 0; one < pieces.size(); ++one) {
    const BBox& near = boxes[one];
    const auto isNear = [&](const BBox& box) {
      return box.min.x - distance < near.max.x && near.min.x < box.max.x + distance &&
             box.min.y - distance < near.max.y && near.min.y < box.max.y + distance;
    };
    tree.ForEachReached(isNear, [&](std::uint32_t i) {  // which answers for several at once
      if (pieces[i].face != pieces[one].face && isNear(boxes[i])) visit(pieces[one], pieces[i]);
    });
  }
}

// What of each cut face no later one covers. Loops have the material to their left: turned round they take it away.
std::vector<OlGeRegion> HatchedRegions(const PreciseLines& section, double scale) {
  std::vector<Loop> loops;
  std::size_t count = 0;
  for (const auto* faces : {&section.cutFaces, &section.wholeFaces})
    for (const PreciseLines::CutFace& face : *faces) {
      for (OlGeLoop loop : face.loops) {
        for (OlGePoint2d& point : loop) point = {point.x * scale, point.y * scale};
        loops.push_back({count, std::move(loop)});
      }
      ++count;
    }

  const std::size_t cutCount = section.cutFaces.size();
  std::vector<std::set<const Loop*>> inFront(cutCount);
  ForEachPair(loops, 0, [&](const Loop& one, const Loop& other) {
    if (one.face < cutCount && one.face < other.face) inFront[one.face].insert(&other);
  });
  std::vector<OlGeRegion> regions;
  auto own = loops.begin();
  for (std::size_t face = 0; face < cutCount; ++face) {
    std::vector<OlGeLoop> all;
    for (; own != loops.end() && own->face == face; ++own) all.push_back(own->points);
    for (const Loop* other : inFront[face]) all.emplace_back(other->points.rbegin(), other->points.rend());
    regions.emplace_back(all, OlGeRegion::Positive);
  }
  return regions;
}

// A number for each, as low as can be while those that touch have different ones.
std::vector<std::size_t> NumbersOfNeighbours(std::span<const OlGeRegion> regions, double tolerance) {
  std::vector<Side> sides;
  for (std::size_t face = 0; face < regions.size(); ++face)
    for (const OlGeLoop& loop : regions[face].Loops())
      for (std::size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++)
        sides.push_back({face, loop[last], loop[i]});

  std::vector<std::set<std::size_t>> neighbours(regions.size());  // of each those before it
  ForEachPair(sides, tolerance, [&](const Side& one, const Side& other) {
    std::set<std::size_t>& found = neighbours[one.face];
    if (other.face < one.face && !found.contains(other.face) &&
        (one.HasEndOn(other, tolerance) || other.HasEndOn(one, tolerance)))
      found.insert(other.face);
  });
  std::vector<std::size_t> numbers;
  for (const std::set<std::size_t>& found : neighbours) {
    std::set<std::size_t> taken;
    for (const std::size_t face : found) taken.insert(numbers[face]);
    std::size_t number = 0;
    while (taken.contains(number)) ++number;
    numbers.push_back(number);
  }
  return numbers;
}

// Numbers differ in direction or spacing.
Figure Hatched(const OlGeRegion& region, std::size_t number) {
  constexpr double c_spacings[] = {0.25, 0.15, 0.2};
  std::vector<OlGeVector2d> sides;
  for (const OlGeLoop& loop : region.Loops())
    for (std::size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++) sides.push_back(loop[i] - loop[last]);
  return Hatch(region, AngleOfHatching(sides, number), c_spacings[number / 2 % std::size(c_spacings)]);
}

}  // namespace

Figure HatchingOf(const PreciseLines& section, double scale, double tolerance) {
  const std::vector<OlGeRegion> regions = HatchedRegions(section, scale);
  const std::vector<std::size_t> numbers = NumbersOfNeighbours(regions, tolerance);
  Figure hatching;
  for (std::size_t i = 0; i < regions.size(); ++i) hatching.Add(Hatched(regions[i], numbers[i]));
  return hatching;
}
