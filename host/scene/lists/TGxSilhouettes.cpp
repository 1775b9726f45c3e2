#include "host/scene/lists/TGxSilhouettes.h"

#include "host/graphics/values/GRxCamera.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <array>
#include <bit>
#include <vector>

// Equal even if they are no numbers; -0 is 0.
using Place = std::array<std::uint32_t, 3>;
static Place PlaceOf(const GRxPoint3f& p) {
  return std::bit_cast<Place>(std::array{p.x + 0.0f, p.y + 0.0f, p.z + 0.0f});
}

// For every point the first one at the same place. Faces that meet have points of their own there.
static std::vector<std::uint32_t> FirstAtSamePlace(GRxDrawTarget::Points points) {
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

// How the triangles face the viewer of a device.
static std::vector<EFacing> FacingsOf(GRxDrawTarget& device, GRxDrawTarget::Points points,
                                      GRxDrawTarget::Indices triangles) {
  constexpr double c_straight = 1e-10;  // the squared sine of a corner without area
  const OlGeMatrix3d toModel = (device.GetCamera().GetViewingMatrix() * device.GetModelingMatrix()).inverse();
  const bool isPerspective = device.GetCamera().GetProjectionType() == GRxCamera::Perspective;
  const OlGePoint3d eye = toModel * OlGePoint3d();
  const OlGeVector3d towardsViewer = toModel * OlGeVector3d(0, 0, 1);

  std::vector<EFacing> facings(triangles.size() / 3, Neither);
  for (std::size_t i = 0; i < facings.size(); ++i) {
    const std::uint32_t a = triangles[3 * i], b = triangles[3 * i + 1], c = triangles[3 * i + 2];
    if (std::max({a, b, c}) >= points.size()) continue;
    const OlGePoint3d corner = points[a];
    const OlGeVector3d ab = OlGePoint3d(points[b]) - corner, ac = OlGePoint3d(points[c]) - corner;
    const OlGeVector3d normal = ab.crossProduct(ac);
    if (normal.dotProduct(normal) <= c_straight * ab.dotProduct(ab) * ac.dotProduct(ac))
      continue;  // as rounding has it
    facings[i] = normal.dotProduct(isPerspective ? eye - corner : towardsViewer) >= 0 ? Towards : Away;
  }
  return facings;
}

using Piece = std::array<std::uint32_t, 2>;  // from point to point

// Each piece begins where the one before it ended, as far as they meet: then dashes run on. Where a line starts depends
// on its places alone, so that copies of a mesh have the same dashes.
static std::vector<Piece> EndToEnd(const std::vector<Piece>& pieces, GRxDrawTarget::Points points) {
  struct End {
    Place here, there;
    Piece piece;
    std::size_t number;
    auto operator<=>(const End&) const = default;
  };
  std::vector<End> ends;
  for (std::size_t i = 0; i < pieces.size(); ++i)
    for (const auto& [from, to] : {pieces[i], Piece{pieces[i][1], pieces[i][0]}})
      ends.push_back({PlaceOf(points[from]), PlaceOf(points[to]), {from, to}, i});
  std::ranges::sort(ends);
  const auto endsAt = [&](const Place& place) { return std::ranges::equal_range(ends, place, {}, &End::here); };

  std::vector<Piece> line;
  std::vector<bool> isTaken(pieces.size());
  const auto takeFrom = [&](Place place) {
    for (;;) {
      const auto here = endsAt(place);
      const auto next = std::ranges::find_if(here, [&](const End& end) { return !isTaken[end.number]; });
      if (next == here.end()) return;
      isTaken[next->number] = true;
      line.push_back(next->piece);
      place = next->there;
    }
  };
  const auto follow = [&](const End& end) {
    if (!isTaken[end.number]) takeFrom(end.here);
  };
  for (auto end = ends.begin(), next = end; end != ends.end(); end = next) {
    next = std::find_if(end, ends.end(), [&](const End& other) { return other.here != end->here; });
    if ((next - end) % 2) std::for_each(end, next, follow);
  }
  std::ranges::for_each(ends, follow);  // what is left are rings
  return line;
}

static bool DrawsFacesOfDrawingView(const TGxGraphicsContext& view) {
  return view.IsRenderStyleOn(TGxRenderStyle::Style20000000) &&
         view.IsRenderStyleOn(TGxRenderStyle::EdgesAndSilhouettes) && !view.IsRenderStyleOn(TGxRenderStyle::Edges);
}

// The normals of faces that go on smoothly agree better than to ten degrees.
static bool Bends(const GRxVector3f& one, const GRxVector3f& other) {
  constexpr double c_smooth = 0.985;  // its cosine
  const OlGeVector3d a(one), b(other);
  return a.dotProduct(b) < c_smooth * a.length() * b.length();
}

void TGxDrawSilhouettes(const TGxGraphicsContext& view, GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles,
                        GRxDrawTarget::Normals normals) {
  if (DrawsFacesOfDrawingView(view)) return;
  GRxDrawTarget* device = view.GetDrawTarget();  // through a filter, camera and matrix need not belong together
  while (device->GetTarget()) device = device->GetTarget();
  const std::vector<EFacing> facings = FacingsOf(*device, points, triangles);
  const std::vector<std::uint32_t> same = FirstAtSamePlace(points);
  const auto forEachSide = [&](auto f) {
    for (std::size_t i = 0; i < facings.size(); ++i) {
      if (facings[i] == Neither) continue;
      const std::uint32_t a = triangles[3 * i], b = triangles[3 * i + 1], c = triangles[3 * i + 2];
      f(a, b, facings[i]), f(b, c, facings[i]), f(c, a, facings[i]);
    }
  };

  // Only the few sides between points that face both ways have to be matched.
  struct Side {
    Piece piece;  // the lower point first
    EFacing facing;
    Piece own;  // the triangle's copies of these points
    auto operator<=>(const Side&) const = default;
  };
  std::vector<std::uint8_t> around(points.size(), Neither);
  std::vector<Side> sides;
  forEachSide([&](std::uint32_t from, std::uint32_t, EFacing facing) { around[same[from]] |= facing; });
  forEachSide([&](std::uint32_t from, std::uint32_t to, EFacing facing) {
    if ((around[same[from]] & around[same[to]]) != Both) return;
    if (same[from] > same[to]) std::swap(from, to);
    sides.push_back({{same[from], same[to]}, facing, {from, to}});
  });
  std::sort(sides.begin(), sides.end());

  // At a cone's tip the surface bends, but not all along the line that leads there.
  const auto isSharp = [&](const Piece& one, const Piece& other) {
    return normals.size() == points.size() && Bends(normals[one[0]], normals[other[0]]) &&
           Bends(normals[one[1]], normals[other[1]]);
  };
  std::vector<Piece> pieces;
  for (std::size_t i = 1; i < sides.size(); ++i)
    if (const Side& one = sides[i - 1], &other = sides[i];
        one.piece == other.piece && one.facing != other.facing && !isSharp(one.own, other.own))
      pieces.push_back(one.piece);

  std::vector<GRxPoint3f> ends;  // of their own: a render list copies what it is handed
  std::vector<std::uint32_t> segments;
  for (const Piece& piece : EndToEnd(pieces, points))
    for (const std::uint32_t point : piece) {
      segments.push_back(static_cast<std::uint32_t>(ends.size()));
      ends.push_back(points[point]);
    }
  if (!ends.empty()) view.GetDrawTarget()->DrawLineSet(ends, segments);
}
