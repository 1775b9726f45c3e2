#include "app/drawingviews/SectionHatching.h"

#include "app/drafting/Hatching.h"
#include "app/drawingviews/PreciseLines.h"
#include "host/geometry/OlGeBoxTree.h"
#include "host/geometry/OlGeSide2d.h"
#include "host/modeler/meshes/MIxCut.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numbers>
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
  double ToTheLeft(const OlGePoint2d& p) const {  // how far, times the length
    return (to.x - from.x) * (p.y - from.y) - (to.y - from.y) * (p.x - from.x);
  }
  bool Parts(const Side& other) const { return (ToTheLeft(other.from) > 0) != (ToTheLeft(other.to) > 0); }
  bool HasEndOn(const Side& other, double tolerance) const {
    return DistanceToSide(from, other.from, other.to) < tolerance ||
           DistanceToSide(to, other.from, other.to) < tolerance;
  }
  bool Meets(const Side& other, double tolerance) const {
    return (Parts(other) && other.Parts(*this)) || HasEndOn(other, tolerance) || other.HasEndOn(*this, tolerance);
  }
};

void AddSides(std::vector<Side>& sides, std::size_t face, const OlGeLoop& loop) {
  for (std::size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++)
    sides.push_back({face, loop[last], loop[i]});
}

// How often the loop goes around the point, counter-clockwise.
int TurnsAround(const OlGePoint2d& p, const OlGeLoop& loop) {
  int turns = 0;
  for (std::size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++) {
    const Side side{0, loop[last], loop[i]};
    const bool startsBelow = side.from.y <= p.y, endsBelow = side.to.y <= p.y;
    if (startsBelow && !endsBelow) turns += side.ToTheLeft(p) > 0;
    if (!startsBelow && endsBelow) turns -= side.ToTheLeft(p) < 0;
  }
  return turns;
}

// Calls visit(one, other) for pairs of different faces whose boxes are as near to each other as distanceOf(one) says.
template <class Piece, class Distance, class Visit>
void ForEachPair(const std::vector<Piece>& pieces, Distance distanceOf, Visit visit) {
  std::vector<BBox> boxes;
  for (const Piece& piece : pieces) boxes.push_back(piece.Box());
  const OlGeBoxTree tree(pieces.size(), [&](std::uint32_t i) { return boxes[i]; });
  for (std::size_t one = 0; one < pieces.size(); ++one) {
    const BBox& near = boxes[one];
    const double distance = distanceOf(pieces[one]);
    const auto isNear = [&](const BBox& box) {
      return box.min.x - distance < near.max.x && near.min.x < box.max.x + distance &&
             box.min.y - distance < near.max.y && near.min.y < box.max.y + distance;
    };
    tree.ForEachReached(isNear, [&](std::uint32_t i) {  // which answers for several at once
      if (pieces[i].face != pieces[one].face && isNear(boxes[i])) visit(pieces[one], pieces[i]);
    });
  }
}

constexpr auto c_overlapping = [](const Loop&) { return 0; };

using FaceSets = std::vector<std::set<std::size_t>>;  // some other faces for each face

// Those whose borders meet its own, within the reach of both.
FaceSets FacesThatMeet(const std::vector<Side>& sides, std::span<const double> reachOfFaces) {
  FaceSets found(reachOfFaces.size());
  const auto reachOf = [&](const Side& side) { return reachOfFaces[side.face]; };
  ForEachPair(sides, reachOf, [&](const Side& one, const Side& other) {
    if (other.face < one.face && !found[one.face].contains(other.face) &&
        one.Meets(other, std::min(reachOf(one), reachOf(other)))) {
      found[one.face].insert(other.face);
      found[other.face].insert(one.face);
    }
  });
  return found;
}

// Those that have material where it has some, and perhaps others that touch it. Layers around each other share none.
FaceSets FacesWithCommonMaterial(const std::vector<Loop>& loops, std::size_t count, double tolerance) {
  std::vector<Side> sides;
  for (const Loop& loop : loops) AddSides(sides, loop.face, loop.points);
  FaceSets found = FacesThatMeet(sides, std::vector(count, tolerance));

  std::vector<std::map<std::size_t, int>> turns(loops.size());  // of each face around the loop's first point
  ForEachPair(loops, c_overlapping, [&](const Loop& one, const Loop& other) {
    turns[&one - loops.data()][other.face] += TurnsAround(one.points.front(), other.points);
  });
  for (std::size_t i = 0; i < loops.size(); ++i)
    for (const auto& [face, count] : turns[i])
      if (count > 0) found[loops[i].face].insert(face), found[face].insert(loops[i].face);
  return found;
}

// What of each cut face no later one covers. Loops have the material to their left: turned round they take it away.
std::vector<OlGeRegion> HatchedRegions(const PreciseLines& section, double scale, double tolerance) {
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
  const FaceSets overlapping = FacesWithCommonMaterial(loops, count, tolerance);
  std::vector<std::set<const Loop*>> inFront(cutCount);
  ForEachPair(loops, c_overlapping, [&](const Loop& one, const Loop& other) {
    if (one.face < cutCount && one.face < other.face && overlapping[one.face].contains(other.face))
      inFront[one.face].insert(&other);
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

// On paper. Patterns differ in direction or spacing, and still do where some are ruled more closely.
constexpr double c_spacings[] = {0.25, 0.15, 0.2};
constexpr std::size_t c_patterns = 2 * std::size(c_spacings);

// Small parts would look like holes unless some lines cross them. Their size is the mean of all directions, so those
// around an axis are ruled alike.
Figure Hatched(const OlGeRegion& region, std::size_t number, double reach) {
  constexpr double c_leastLines = 2.1, c_leastSpacing = 0.06;  // two lines; any closer they are black
  std::vector<OlGeVector2d> sides;
  double size = 0;  // of the largest piece
  for (const OlGeLoop& loop : region.Loops()) {
    double border = 0;
    for (std::size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++) {
      sides.push_back(loop[i] - loop[last]);
      border += std::hypot(sides.back().x, sides.back().y);
    }
    size = std::max(size, border / std::numbers::pi);
  }
  double spacing = c_spacings[number / 2 % std::size(c_spacings)];
  while (size < c_leastLines * spacing && spacing / 2 > c_leastSpacing) spacing /= 2;
  return Hatch(region, AngleOfHatching(sides, number), spacing, reach);
}

// How far a part may stand from another and still pass for one with it: less than it is thick, or a third one has room
// between them. It is the same at every scale, so that details are hatched like their sections.
double MostPlay(const OlGeRegion& region, double scale) {
  constexpr double c_most = 0.107;  // in the model; a gap of 0.1 is usual, and rounding would decide about it
  double area = 0, border = 0;
  for (const OlGeLoop& loop : region.Loops()) {
    area += MIxAreaOf(loop);
    for (std::size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++)
      border += std::hypot(loop[i].x - loop[last].x, loop[i].y - loop[last].y);
  }
  return border > 0 ? std::min(c_most * scale, area / border) : 0;
}

// A number for each, as low as can be while those that touch have different ones. So have those with a little play, as
// long as there are patterns left.
std::vector<std::size_t> NumbersOfNeighbours(std::span<const OlGeRegion> regions, double scale, double tolerance) {
  std::vector<Side> sides;
  std::vector<double> play;
  for (std::size_t face = 0; face < regions.size(); ++face) {
    for (const OlGeLoop& loop : regions[face].Loops()) AddSides(sides, face, loop);
    play.push_back(MostPlay(regions[face], scale));
  }
  const FaceSets touching = FacesThatMeet(sides, std::vector(regions.size(), tolerance)),
                 near = FacesThatMeet(sides, play);

  std::vector<std::size_t> numbers;
  const auto lowestBeside = [&](const std::set<std::size_t>& faces) {
    std::set<std::size_t> taken;
    for (const std::size_t face : faces)
      if (face < numbers.size()) taken.insert(numbers[face]);
    std::size_t number = 0;
    while (taken.contains(number)) ++number;
    return number;
  };
  for (std::size_t face = 0; face < regions.size(); ++face) {
    std::set<std::size_t> neighbours = near[face];
    neighbours.insert(touching[face].begin(), touching[face].end());
    const std::size_t number = lowestBeside(neighbours);
    // The last pattern is for what touches many others.
    numbers.push_back(number + 1 < c_patterns ? number : lowestBeside(touching[face]));
  }
  return numbers;
}

}  // namespace

Figure HatchingOf(const PreciseLines& section, double scale, double tolerance, double reach) {
  const std::vector<OlGeRegion> regions = HatchedRegions(section, scale, tolerance);
  const std::vector<std::size_t> numbers = NumbersOfNeighbours(regions, scale, tolerance);
  Figure hatching;
  for (std::size_t i = 0; i < regions.size(); ++i) hatching.Add(Hatched(regions[i], numbers[i], reach));
  return hatching;
}
