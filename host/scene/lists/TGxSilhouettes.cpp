#include "host/scene/lists/TGxSilhouettes.h"

#include "host/graphics/values/GRxCamera.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <span>
#include <utility>
#include <vector>

namespace {

// Equal even if they are no numbers; -0 is 0.
using Place = std::array<std::uint32_t, 3>;
Place PlaceOf(const GRxPoint3f& p) { return std::bit_cast<Place>(std::array{p.x + 0.0f, p.y + 0.0f, p.z + 0.0f}); }

// For every point the first one at the same place. Faces that meet have points of their own there.
std::vector<std::uint32_t> FirstAtSamePlace(GRxDrawTarget::Points points) {
  constexpr std::uint32_t c_free = ~0u;
  std::vector<std::uint32_t> table(std::bit_ceil(2 * points.size() + 1), c_free), first(points.size());
  const std::size_t mask = table.size() - 1;
  for (std::uint32_t i = 0; i < points.size(); ++i) {
    const Place place = PlaceOf(points[i]);
    std::uint64_t hash = 0;
    for (const std::uint32_t word : place) hash = std::rotl((hash ^ word) * 0x9e3779b97f4a7c15, 32);
    std::size_t slot = hash & mask;
    while (table[slot] != c_free && PlaceOf(points[table[slot]]) != place) slot = (slot + 1) & mask;
    if (table[slot] == c_free) table[slot] = i;
    first[i] = table[slot];
  }
  return first;
}

// Of each triangle, and of each point by the triangles around it.
enum EFacing : std::uint8_t { Neither = 0, Towards = 1, Away = 2, Both = Towards | Away };

// What hides a side near one of its ends, in pixels before it: what is nearest to the end, and, where that begins later
// on the way to the other one, as a share of this, what is there.
struct Cover {
  double atEnd = 0, begins = 0, there = 0;
};

// The model as a device shows it.
class Sight {
 public:
  explicit Sight(GRxDrawTarget& device)
      : m_isPerspective(device.GetCamera().GetProjectionType() == GRxCamera::Perspective),
        m_toEye(device.GetCamera().GetViewingMatrix() * device.GetModelingMatrix()),
        m_toModel(m_toEye.inverse()),
        m_eye(m_toModel * OlGePoint3d()),
        m_towardsViewer(m_toModel * OlGeVector3d::kZAxis),
        m_pixels(device.WorldToDevice(1.0, 1.0)) {}

  EFacing FacingOf(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c) const {
    constexpr double c_steps = 4 * std::numeric_limits<float>::epsilon();  // of the numbers in a point
    constexpr double c_edgeOn = 1e-5;  // the cosine of an angle to the view: what is seen from its edge is not seen
    const OlGeVector3d ab = b - a, ac = c - a, normal = ab.crossProduct(ac), toViewer = ToViewer(a);
    const double sides = ab.dotProduct(ab) + ac.dotProduct(ac), size = normal.dotProduct(normal),
                 farthest = a.asVector().dotProduct(a.asVector()) + sides, facing = normal.dotProduct(toViewer);
    if (size <= c_steps * c_steps * farthest * sides) return Neither;  // so thin that rounding decides
    const bool isSeen = facing > 0 && facing * facing > c_edgeOn * c_edgeOn * size * toViewer.dotProduct(toViewer);
    return isSeen ? Towards : Away;
  }

  double Distance(const OlGePoint3d& point) const {  // from the eye, less than 0 behind it; 1 without perspective
    return DistanceOf(m_toEye * point);
  }

  // A side at which one triangle faces the viewer and the other does not, each given by its third corner: whether the
  // latter lies behind the former.
  bool IsConvex(const OlGePoint3d& from, const OlGePoint3d& to, const OlGePoint3d& towards,
                const OlGePoint3d& away) const {
    const OlGeVector3d normal = (to - from).crossProduct(towards - from);
    return (normal.dotProduct(ToViewer(from)) >= 0) == (normal.dotProduct(away - from) < 0);
  }

  // The direction on the screen, of unit length; none where one point hides the other.
  OlGeVector3d Along(const OlGePoint3d& from, const OlGePoint3d& to) const {
    const OlGeVector3d way = Way(from, to);
    const double length = std::hypot(way.x, way.y);
    return length > 0 ? way / length : OlGeVector3d();
  }

  // The one across it. On the screen both triangles lie to one side, and this leads to the other.
  OlGeVector3d AwayFrom(const OlGePoint3d& from, const OlGePoint3d& to, const OlGePoint3d& towards,
                        const OlGePoint3d& away) const {
    const OlGeVector3d along = Along(from, to), left(-along.y, along.x, 0);
    return left.dotProduct(Along(from, towards) + Along(from, away)) > 0 ? -left : left;
  }

  // How wide a triangle at this side, given by its third corner, is on the screen, in pixels.
  double WidthBeside(const OlGePoint3d& from, const OlGePoint3d& to, const OlGePoint3d& corner) const {
    const double distance = Distance(from);
    return Along(from, to).crossProduct(Way(from, corner)).length() / (distance * distance) * m_pixels;
  }

  // A round surface hides such a side of itself where its facet towards the viewer is seen from the edge, and so lies
  // within the line: as far as the near side of that facet runs before it. Told from either end. Each triangle is given
  // by its third corner: the facet is as wide beside it as that tells, and at the other end as the facet behind it is.
  std::array<Cover, 2> CoversOf(const OlGePoint3d& from, const OlGePoint3d& to, const OlGePoint3d& towards,
                                const OlGePoint3d& away, double widthOnScreen) const {
    constexpr double c_within = 0.6;  // pixels, in its middle: with more, lines would show through a thin sleeve
    const auto isAtStart = [&](const OlGePoint3d& corner) { return (corner - from).length() < (corner - to).length(); };
    const bool isFirst = isAtStart(towards);
    const OlGePoint3d &end = isFirst ? from : to, &other = isFirst ? to : from;
    const double width = (towards - end).length(), there = isAtStart(away) == isFirst ? 0 : (away - other).length();
    const double narrows = width > 0 ? there / width : 0;
    if (widthOnScreen * (1 + narrows) / 2 > c_within) return {};
    const OlGePoint3d last = other + (towards - end) * narrows;
    const Seen side{m_toEye * end, m_toEye * other}, near{m_toEye * towards, m_toEye * last};
    const OlGeVector3d along = Along(end, other);
    std::array covers{CoverOf(side, near, along), CoverOf({side[1], side[0]}, {near[1], near[0]}, along)};
    if (!isFirst) std::ranges::reverse(covers);
    return covers;
  }

  // So many pixels deeper, and aside. Behind the eye it is the other way round: so a line that passes the eye is aside
  // where one sees it.
  GRxPoint3f Beside(const OlGePoint3d& point, const OlGeVector3d& aside, double deeper) const {
    if (!(m_pixels > 0)) return GRxPoint3f(point);
    const OlGePoint3d there = point + m_toModel * (RayTo(m_toEye * point) * (deeper / m_pixels));
    return GRxPoint3f(there + m_toModel * (aside * (Distance(there) / m_pixels)));
  }

 private:
  OlGeVector3d ToViewer(const OlGePoint3d& point) const { return m_isPerspective ? m_eye - point : m_towardsViewer; }
  OlGeVector3d RayTo(const OlGePoint3d& seen) const {  // as the eye has it, of any length
    return m_isPerspective ? seen.asVector() : -OlGeVector3d::kZAxis;
  }

  // The way on the screen, as it begins, times the square of the distance.
  OlGeVector3d Way(const OlGePoint3d& from, const OlGePoint3d& to) const {
    const OlGeVector3d across = (m_toEye * (to - from)).crossProduct(RayTo(m_toEye * from));
    return {across.y, -across.x, 0};
  }

  double DistanceOf(const OlGePoint3d& seen) const { return m_isPerspective ? -seen.z : 1; }

  using Seen = std::array<OlGePoint3d, 2>;  // a straight piece, as the eye has it
  static OlGePoint3d At(const Seen& piece, double share) { return piece[0] + (piece[1] - piece[0]) * share; }

  // Where a piece that runs in this direction on the screen passes a point, as a share of its way.
  double ShareAt(const Seen& piece, const OlGePoint3d& point, const OlGeVector3d& along) const {
    const auto ahead = [&](const OlGePoint3d& seen) {
      return along.dotProduct(seen.asVector() * DistanceOf(point) - point.asVector() * DistanceOf(seen));
    };
    const double begin = ahead(piece[0]), way = ahead(piece[1]) - begin;
    return way != 0 ? -begin / way : 0;
  }

  Cover CoverOf(const Seen& side, const Seen& near, const OlGeVector3d& along) const {
    const auto before = [&](const OlGePoint3d& here, const OlGePoint3d& there) {
      const double nearer = m_isPerspective ? 1 - DistanceOf(there) / DistanceOf(here) : there.z - here.z;
      return nearer > 0 && !(m_isPerspective && nearer >= 1) ? nearer * m_pixels : 0;
    };
    const double atEnd = before(side[0], At(near, std::clamp(ShareAt(near, side[0], along), 0.0, 1.0)));
    const double begins = ShareAt(side, near[0], along);
    if (!(begins > 0 && begins < 1)) return {atEnd};
    return {atEnd, begins, before(At(side, begins), near[0])};
  }

  bool m_isPerspective;
  OlGeMatrix3d m_toEye, m_toModel;
  OlGePoint3d m_eye;
  OlGeVector3d m_towardsViewer;
  double m_pixels;  // in a unit at distance 1
};

std::vector<EFacing> FacingsOf(const Sight& sight, GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles) {
  std::vector<EFacing> facings(triangles.size() / 3, Neither);
  for (std::size_t i = 0; i < facings.size(); ++i) {
    const std::uint32_t a = triangles[3 * i], b = triangles[3 * i + 1], c = triangles[3 * i + 2];
    if (std::max({a, b, c}) < points.size()) facings[i] = sight.FacingOf(points[a], points[b], points[c]);
  }
  return facings;
}

using Piece = std::array<std::uint32_t, 2>;  // from point to point
struct Stretch {
  Piece piece{};
  OlGeVector3d away;  // from its surface, in pixels on the screen; none where it is drawn like an edge
  bool isConvex = false;
  std::array<Cover, 2> covers;  // told from either end
};

struct EndOfPiece {  // GCC 13 cannot sort what is declared within a function
  Place here, there;
  Piece piece;
  std::size_t number;
  auto operator<=>(const EndOfPiece&) const = default;
};

// Each piece begins where the one before it ended, as far as they meet: then dashes run on. Where a line starts depends
// on its places alone, so that copies of a mesh have the same dashes.
std::vector<Stretch> EndToEnd(const std::vector<Stretch>& pieces, GRxDrawTarget::Points points) {
  std::vector<EndOfPiece> ends;
  for (std::size_t i = 0; i < pieces.size(); ++i)
    for (const auto& [from, to] : {pieces[i].piece, Piece{pieces[i].piece[1], pieces[i].piece[0]}})
      ends.push_back({PlaceOf(points[from]), PlaceOf(points[to]), {from, to}, i});
  std::ranges::sort(ends);
  const auto endsAt = [&](const Place& place) { return std::ranges::equal_range(ends, place, {}, &EndOfPiece::here); };

  std::vector<Stretch> line;
  std::vector<bool> isTaken(pieces.size());
  const auto takeFrom = [&](Place place) {
    for (;;) {
      const auto here = endsAt(place);
      const auto next = std::ranges::find_if(here, [&](const EndOfPiece& end) { return !isTaken[end.number]; });
      if (next == here.end()) return;
      isTaken[next->number] = true;
      line.push_back(pieces[next->number]);
      if (std::exchange(line.back().piece, next->piece) != next->piece) std::ranges::reverse(line.back().covers);
      place = next->there;
    }
  };
  const auto follow = [&](const EndOfPiece& end) {
    if (!isTaken[end.number]) takeFrom(end.here);
  };
  for (auto end = ends.begin(), next = end; end != ends.end(); end = next) {
    next = std::find_if(end, ends.end(), [&](const EndOfPiece& other) { return other.here != end->here; });
    if ((next - end) % 2) std::for_each(end, next, follow);
  }
  std::ranges::for_each(ends, follow);  // what is left are rings
  return line;
}

bool DrawsFacesOfDrawingView(const TGxGraphicsContext& view) {
  return view.IsRenderStyleOn(TGxRenderStyle::Style20000000) &&
         view.IsRenderStyleOn(TGxRenderStyle::EdgesAndSilhouettes) && !view.IsRenderStyleOn(TGxRenderStyle::Edges);
}

// The normals of faces that go on smoothly agree better than to ten degrees.
bool Bends(const GRxVector3f& one, const GRxVector3f& other) {
  constexpr double c_smooth = 0.985;  // its cosine
  const OlGeVector3d a(one), b(other);
  return a.dotProduct(b) < c_smooth * a.length() * b.length();
}

// Whether two triangles at a side, each given by its third corner, meet as at an edge of the body. Round surfaces of so
// few triangles are coarse.
bool IsEdge(const OlGePoint3d& from, const OlGePoint3d& to, const OlGePoint3d& one, const OlGePoint3d& other) {
  constexpr double c_blunt = 0.8;  // the cosine of 37 degrees
  const OlGeVector3d side = to - from, a = side.crossProduct(one - from), b = (other - from).crossProduct(side);
  return a.dotProduct(b) < c_blunt * a.length() * b.length();
}

struct Corner {  // of a line
  OlGePoint3d point;
  OlGeVector3d aside;  // on the screen, in pixels
  double deeper;
};

// As far away from both. Flat lines choose a pixel in each column and steep ones in each row, so that is how it counts:
// at a right angle, some of the background would show between them and their surface.
OlGeVector3d Aside(const OlGeVector3d& one, const OlGeVector3d& other) {
  const auto step = [](const OlGeVector3d& away) {
    const bool isSteep = std::abs(away.x) > std::abs(away.y);
    return (isSteep ? OlGeVector3d(away.x, 0, 0) : OlGeVector3d(0, away.y, 0)).normalize() * away.length();
  };
  const OlGeVector3d here = step(one), there = step(other), along(-one.y, one.x, 0);
  const double turn = along.dotProduct(other);
  if (turn == 0) return here.isZeroLength() ? there : here;
  const double toCorner = (there - here).dotProduct(other) / turn;
  return here + along * std::clamp(toCorner, -1.0, 1.0);  // nearer at sharp corners
}

// Another body may end where the near side of a facet does, and hides the line there: as the plate around a flush pin.
// So the line comes forward in one step, where that side begins.
void StepForwardLater(std::vector<Corner>& line, const Cover& cover) {
  constexpr double c_behindOther = 2;  // pixels
  if (cover.begins == 0) return;
  Corner& end = line.front();
  const Corner next = line[1];
  end.deeper += cover.atEnd;
  const Corner step{end.point + (next.point - end.point) * cover.begins,
                    end.aside + (next.aside - end.aside) * cover.begins, end.deeper};
  line.insert(line.begin() + 1, 2, step);
  line[2].deeper -= std::max(cover.there - c_behindOther, 0.0);
}

// A little further in a round surface may be much nearer already, so the line lies beside it. Around a saddle it turns
// back now and then, along sides that lie behind their own surface: those follow the others. Where all do, as in a
// hole, it must not come forward as lines do, or the hole's rim would have a dot at either end.
std::vector<Corner> LineAlong(std::span<const Stretch> stretches, GRxDrawTarget::Points points) {
  constexpr double c_convex = -1, c_hollow = 2;
  const Stretch &first = stretches.front(), &last = stretches.back();
  const bool isRing = last.piece[1] == first.piece[0];
  std::vector<Corner> line;
  for (std::size_t i = 0; i <= stretches.size(); ++i) {
    const Stretch& one = i > 0 ? stretches[i - 1] : isRing ? last : first;
    const Stretch& other = i < stretches.size() ? stretches[i] : isRing ? first : last;
    const double hidden =
        std::max(i > 0 || isRing ? one.covers[1].atEnd : 0, i < stretches.size() || isRing ? other.covers[0].atEnd : 0);
    line.push_back({points[i > 0 ? one.piece[1] : first.piece[0]],
                    Aside((other.isConvex ? other : one).away, (one.isConvex ? one : other).away),
                    (one.isConvex || other.isConvex ? c_convex : c_hollow) - hidden});
  }
  if (isRing) return line;
  for (const Cover& cover : {first.covers[0], last.covers[1]}) {
    StepForwardLater(line, cover);
    std::ranges::reverse(line);
  }
  return line;
}

}  // namespace

void TGxDrawSilhouettes(const TGxGraphicsContext& view, GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles,
                        GRxDrawTarget::Normals normals) {
  if (DrawsFacesOfDrawingView(view)) return;
  GRxDrawTarget* device = view.GetDrawTarget();  // through a filter, camera and matrix need not belong together
  while (device->GetTarget()) device = device->GetTarget();
  const Sight sight(*device);
  const std::vector<EFacing> facings = FacingsOf(sight, points, triangles);
  const std::vector<std::uint32_t> same = FirstAtSamePlace(points);
  const auto forEachSide = [&](auto f) {
    for (std::size_t i = 0; i < facings.size(); ++i) {
      if (facings[i] == Neither) continue;
      const std::uint32_t a = triangles[3 * i], b = triangles[3 * i + 1], c = triangles[3 * i + 2];
      f(a, b, c, facings[i]), f(b, c, a, facings[i]), f(c, a, b, facings[i]);
    }
  };

  // Only the few sides between points that face both ways have to be matched.
  struct Side {
    Piece piece;  // the lower point first
    EFacing facing;
    Piece own;  // the triangle's copies of these points
    std::uint32_t opposite;
    auto operator<=>(const Side&) const = default;
  };
  std::vector<std::uint8_t> around(points.size(), Neither);
  std::vector<Side> sides;
  forEachSide([&](std::uint32_t from, std::uint32_t, std::uint32_t, EFacing facing) { around[same[from]] |= facing; });
  forEachSide([&](std::uint32_t from, std::uint32_t to, std::uint32_t opposite, EFacing facing) {
    if ((around[same[from]] & around[same[to]]) != Both) return;
    if (same[from] > same[to]) std::swap(from, to);
    sides.push_back({{same[from], same[to]}, facing, {from, to}, opposite});
  });
  std::sort(sides.begin(), sides.end());

  // At a cone's tip the surface bends, but not all along the line that leads there.
  const auto isSharp = [&](const Piece& one, const Piece& other) {
    return normals.size() == points.size() && Bends(normals[one[0]], normals[other[0]]) &&
           Bends(normals[one[1]], normals[other[1]]);
  };
  constexpr double c_tight = 0.25, c_clear = 0.5;
  constexpr double c_narrow = 1.5;  // pixels: such a face is hardly seen beside a line along it
  std::vector<Stretch> outline;
  for (std::size_t i = 1; i < sides.size(); ++i)
    if (const Side& one = sides[i - 1], &other = sides[i];
        one.piece == other.piece && one.facing != other.facing && !isSharp(one.own, other.own)) {
      const OlGePoint3d start = points[one.piece[0]], end = points[one.piece[1]];
      const OlGePoint3d towards = points[one.opposite], away = points[other.opposite];  // by the order of sides
      const bool startsNearer = sight.Distance(start) < sight.Distance(end);            // or even behind the eye
      const OlGePoint3d &from = startsNearer ? end : start, &to = startsNearer ? start : end;
      const bool isRound = !IsEdge(from, to, towards, away);
      const double width = sight.WidthBeside(from, to, towards);
      Stretch& stretch = outline.emplace_back();
      stretch.piece = one.piece;
      stretch.isConvex = sight.IsConvex(from, to, towards, away);
      if (isRound || width < c_narrow)
        stretch.away = sight.AwayFrom(from, to, towards, away) * (isRound ? c_tight : c_clear);
      if (isRound) stretch.covers = sight.CoversOf(start, end, towards, away, width);
    }
  outline = EndToEnd(outline, points);

  std::vector<GRxPoint3f> ends;  // of their own: a render list copies what it is handed
  std::vector<std::uint32_t> segments;
  for (std::size_t first = 0, next; first < outline.size(); first = next) {
    for (next = first + 1; next < outline.size() && outline[next].piece[0] == outline[next - 1].piece[1];) ++next;
    const auto begin = static_cast<std::uint32_t>(ends.size());
    for (const Corner& corner : LineAlong(std::span(outline).subspan(first, next - first), points))
      ends.push_back(sight.Beside(corner.point, corner.aside, corner.deeper));
    for (std::uint32_t end = begin + 1; end < ends.size(); ++end) segments.insert(segments.end(), {end - 1, end});
  }
  if (!ends.empty()) view.GetDrawTarget()->DrawLineSet(ends, segments);
}
