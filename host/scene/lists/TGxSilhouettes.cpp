#include "host/scene/lists/TGxSilhouettes.h"

#include "host/graphics/values/GRxCamera.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <array>
#include <bit>
#include <numeric>
#include <vector>

// For every point the first one at the same place. Faces that meet have points of their own there.
static std::vector<std::uint32_t> FirstAtSamePlace(GRxDrawTarget::Points points) {
  constexpr std::uint32_t c_free = ~0u;
  const auto bitsOf = [](const GRxPoint3f& p) {  // are equal even if they are no numbers; -0 is 0
    return std::bit_cast<std::array<std::uint32_t, 3>>(std::array{p.x + 0.0f, p.y + 0.0f, p.z + 0.0f});
  };
  std::vector<std::uint32_t> table(std::bit_ceil(2 * points.size() + 1), c_free), first(points.size());
  const std::size_t mask = table.size() - 1;
  for (std::uint32_t i = 0; i < points.size(); ++i) {
    const auto bits = bitsOf(points[i]);
    std::uint64_t hash = 0;
    for (const std::uint32_t word : bits) hash = std::rotl((hash ^ word) * 0x9e3779b97f4a7c15, 32);
    std::size_t slot = hash & mask;
    while (table[slot] != c_free && bitsOf(points[table[slot]]) != bits) slot = (slot + 1) & mask;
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

static bool DrawsFacesOfDrawingView(const TGxGraphicsContext& view) {
  return view.IsRenderStyleOn(TGxRenderStyle::Style20000000) &&
         view.IsRenderStyleOn(TGxRenderStyle::EdgesAndSilhouettes) && !view.IsRenderStyleOn(TGxRenderStyle::Edges);
}

void TGxDrawSilhouettes(const TGxGraphicsContext& view, GRxDrawTarget::Points points,
                        GRxDrawTarget::Indices triangles) {
  if (DrawsFacesOfDrawingView(view)) return;
  GRxDrawTarget* device = view.GetDrawTarget();  // through a filter, camera and matrix need not belong together
  while (device->GetTarget()) device = device->GetTarget();
  const std::vector<EFacing> facings = FacingsOf(*device, points, triangles);
  const std::vector<std::uint32_t> same = FirstAtSamePlace(points);
  const auto forEachSide = [&](auto f) {
    for (std::size_t i = 0; i < facings.size(); ++i) {
      if (facings[i] == Neither) continue;
      const std::uint32_t a = same[triangles[3 * i]], b = same[triangles[3 * i + 1]], c = same[triangles[3 * i + 2]];
      f(a, b, facings[i]), f(b, c, facings[i]), f(c, a, facings[i]);
    }
  };

  // Only the few sides between points that face both ways have to be matched.
  struct Side {
    std::uint32_t a, b;  // a < b
    EFacing facing;
    auto operator<=>(const Side&) const = default;
  };
  std::vector<std::uint8_t> around(points.size(), Neither);
  std::vector<Side> sides;
  forEachSide([&](std::uint32_t from, std::uint32_t, EFacing facing) { around[from] |= facing; });
  forEachSide([&](std::uint32_t from, std::uint32_t to, EFacing facing) {
    if ((around[from] & around[to]) == Both) sides.push_back({std::min(from, to), std::max(from, to), facing});
  });
  std::sort(sides.begin(), sides.end());

  std::vector<GRxPoint3f> ends;  // of their own: a render list copies what it is handed
  for (std::size_t i = 1; i < sides.size(); ++i)
    if (sides[i - 1].a == sides[i].a && sides[i - 1].b == sides[i].b && sides[i - 1].facing != sides[i].facing)
      ends.push_back(points[sides[i].a]), ends.push_back(points[sides[i].b]);
  std::vector<std::uint32_t> segments(ends.size());
  std::iota(segments.begin(), segments.end(), 0u);
  if (!ends.empty()) view.GetDrawTarget()->DrawLineSet(ends, segments);
}
