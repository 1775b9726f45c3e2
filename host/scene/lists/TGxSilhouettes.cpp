#include "host/scene/lists/TGxSilhouettes.h"

#include "host/graphics/values/GRxCamera.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <array>
#include <bit>
#include <vector>

// For every point the first one at the same place. Faces that meet have points of their own there.
static std::vector<std::uint32_t> FirstAtSamePlace(GRxDrawTarget::Points points) {
  struct Place {
    std::array<std::uint32_t, 3> bits;  // have an order even if they are no numbers
    std::uint32_t index;
    auto operator<=>(const Place&) const = default;
  };
  const auto bits = [](float value) { return std::bit_cast<std::uint32_t>(value + 0.0f); };  // -0 is 0
  std::vector<Place> places;
  places.reserve(points.size());
  for (const GRxPoint3f& p : points)
    places.push_back({{bits(p.x), bits(p.y), bits(p.z)}, static_cast<std::uint32_t>(places.size())});
  std::sort(places.begin(), places.end());

  std::vector<std::uint32_t> first(points.size());
  for (std::size_t i = 0; i < places.size(); ++i)
    first[places[i].index] =
        i > 0 && places[i].bits == places[i - 1].bits ? first[places[i - 1].index] : places[i].index;
  return first;
}

static bool DrawsFacesOfDrawingView(const TGxGraphicsContext& view) {
  return view.IsRenderStyleOn(TGxRenderStyle::Style20000000) &&
         view.IsRenderStyleOn(TGxRenderStyle::EdgesAndSilhouettes) && !view.IsRenderStyleOn(TGxRenderStyle::Edges);
}

void TGxDrawSilhouettes(const TGxGraphicsContext& view, GRxDrawTarget::Points points,
                        GRxDrawTarget::Indices triangles) {
  if (DrawsFacesOfDrawingView(view)) return;
  constexpr double c_straight = 1e-5;  // the sine of a corner without area
  struct Edge {
    std::uint32_t a, b;  // a < b
    bool facesViewer;
    auto operator<=>(const Edge&) const = default;
  };
  GRxDrawTarget* device = view.GetDrawTarget();  // through a filter, camera and matrix need not belong together
  while (device->GetTarget()) device = device->GetTarget();
  const OlGeMatrix3d toModel = (device->GetCamera().GetViewingMatrix() * device->GetModelingMatrix()).inverse();
  const bool isPerspective = device->GetCamera().GetProjectionType() == GRxCamera::Perspective;
  const OlGePoint3d eye = toModel * OlGePoint3d();
  const OlGeVector3d towardsViewer = toModel * OlGeVector3d(0, 0, 1);

  const std::vector<std::uint32_t> same = FirstAtSamePlace(points);
  std::vector<Edge> edges;
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const std::uint32_t a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
    if (std::max({a, b, c}) >= points.size()) continue;
    const OlGePoint3d corner = points[a];
    const OlGeVector3d ab = OlGePoint3d(points[b]) - corner, ac = OlGePoint3d(points[c]) - corner;
    const OlGeVector3d normal = ab.crossProduct(ac);
    if (normal.length() <= c_straight * ab.length() * ac.length()) continue;  // it faces wherever rounding has it
    const bool facesViewer = normal.dotProduct(isPerspective ? eye - corner : towardsViewer) >= 0;
    for (const auto& [from, to] : {std::pair(same[a], same[b]), {same[b], same[c]}, {same[c], same[a]}})
      edges.push_back({std::min(from, to), std::max(from, to), facesViewer});
  }
  std::sort(edges.begin(), edges.end());

  std::vector<std::uint32_t> segments;
  for (std::size_t i = 1; i < edges.size(); ++i)
    if (edges[i - 1].a == edges[i].a && edges[i - 1].b == edges[i].b &&
        edges[i - 1].facesViewer != edges[i].facesViewer)
      segments.push_back(edges[i].a), segments.push_back(edges[i].b);
  if (!segments.empty()) view.GetDrawTarget()->DrawLineSet(points, segments);
}
