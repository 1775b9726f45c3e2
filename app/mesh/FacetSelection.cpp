/*
 * Marks triangles of a scanned mesh, fits a plane to them and draws both over the scene. Click and
 * Brush go through Aim, which picks the mesh in the view, keeps its path and the point hit, and
 * returns a ray in the mesh's coordinates; Mark merges the triangles that the ray finds. FitPlane
 * works on those marks and the last point, so a click or a brush has to come first. OnRenderScene
 * reads this state and doesn't change it.
 */
#include "app/mesh/FacetSelection.h"

#include "app/mesh/MeshFolder.h"
#include "app/view/Canvas.h"
#include "host/modeler/meshes/MIxMeshFacetSelector.h"
#include "host/scene/lists/TGxSelection.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/view/FWxColorScheme.h"

#include <algorithm>
#include <array>
#include <iterator>

TGxMeshBodyNode* FacetSelection::Node() const { return RSe::Cast<TGxMeshBodyNode>(m_path.Top().GetTarget()); }

// The view knows what is hidden or cut away, and the selector does not: its ray starts just before the view's hit.
std::optional<FacetSelection::Ray> FacetSelection::Aim(CanvasView& view, const Place& place) {
  const std::vector<TGxSelectionContextBase::Hit> hits = PickAt(view, place);
  // Only the foremost hit counts. If something else lies before the mesh, there is no ray, and the
  // path and marks stay as they are.
  if (hits.empty() || !RSe::Cast<TGxMeshBodyNode>(hits.front().path.Top().GetTarget())) return {};
  // The exchange returns the former path. Triangle numbers mean something only within their own
  // mesh, so the marks go when the path changes.
  if (std::exchange(m_path, hits.front().path) != m_path) m_triangles.clear();

  TGxSelectionContextBase pick(&view.Context());
  AimAt(pick, place, 1);
  const OlGeVector3d along = pick.PickDirection();
  const OlGePoint3d hit = hits.front().selection->GetPoint();
  const OlGeMatrix3d toMesh = TGxDataUtil::LeafNetXform(m_path).inverse();
  m_lastPoint = toMesh * hit;
  // The start lies back from the hit by the aperture at that depth. Point and direction both go
  // through the inverse transform, as the selector works in the mesh's own coordinates.
  return Ray{toMesh * (hit - along * pick.ApertureAt(hit)), toMesh * along};
}

// The union needs both lists in ascending order and keeps a shared number once: {2, 5} and {5, 9}
// give {2, 5, 9}. The result is ascending too, ready for the next call. A fit made for the earlier
// marks no longer holds and is dropped.
void FacetSelection::Mark(const std::vector<std::uint32_t>& triangles) {
  std::vector<std::uint32_t> all;
  std::ranges::set_union(m_triangles, triangles, std::back_inserter(all));
  m_triangles = std::move(all);
  m_fit.reset();
}

bool FacetSelection::Click(CanvasView& view, const Place& place) {
  const std::optional<Ray> ray = Aim(view, place);
  std::uint32_t triangle = 0;
  // Node() can be used once there is a ray, because Aim returns one only for a path that ends at a
  // mesh body.
  if (!ray || !Node()->GetSelectedMeshIndex(ray->from, ray->direction, triangle)) return false;
  Mark({triangle});
  return true;
}

bool FacetSelection::Brush(CanvasView& view, const Place& place, double radius) {
  const std::optional<Ray> ray = Aim(view, place);
  std::vector<std::uint32_t> triangles;
  if (!ray || !Node()->GetSelectedMeshIndice({.radius = radius}, ray->from, ray->direction, triangles)) return false;
  Mark(triangles);
  return true;
}

bool FacetSelection::FitPlane(double tolerance) {
  // The fitter writes into a fresh value made by emplace. A failure drops it again, so m_fit is
  // set only after success.
  if (!Node() || !Node()->FittingMeshGeometry(MIxMesh::Plane, m_triangles, m_lastPoint, tolerance, m_fit.emplace()))
    m_fit.reset();
  return m_fit.has_value();
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

namespace {

struct Facets {
  std::vector<GRxPoint3f> points;
  std::vector<std::uint32_t> triangles;
};

// As a mesh of their own. The scan may have changed since they were marked.
Facets FacetsOf(const std::vector<std::uint32_t>& triangles, const Scan& scan) {
  constexpr std::uint32_t c_unused = ~0u;
  Facets facets;
  // Maps a point's number in the scan to its number in the result, so shared corners are copied
  // once. Corners (7, 3, 9) and (3, 9, 4) give four points and the triangles (0, 1, 2) and (1, 2,
  // 3).
  std::vector<std::uint32_t> places(scan.points.size(), c_unused);
  for (const std::size_t triangle : triangles) {
    if (triangle >= scan.TriangleCount()) continue;
    const std::span corners = std::span(scan.triangles).subspan(3 * triangle, 3);
    // Tested for the whole triangle before any corner is used, since each corner is an index into
    // both places and the scan's points.
    if (std::ranges::max(corners) >= scan.points.size()) continue;
    for (const std::uint32_t corner : corners) {
      if (places[corner] == c_unused) {
        places[corner] = static_cast<std::uint32_t>(facets.points.size());
        facets.points.push_back(scan.points[corner]);
      }
      facets.triangles.push_back(places[corner]);
    }
  }
  return facets;
}

void DrawFacets(GRxDrawTarget& target, const Facets& facets, const GRxColor& color) {
  const std::vector<std::uint32_t>& corners = facets.triangles;
  std::vector<std::uint32_t> sides;
  // Three corners make three sides with two ends each, hence twice the number.
  sides.reserve(2 * corners.size());
  for (std::size_t i = 0; i < corners.size(); i += 3)
    sides.insert(sides.end(), {corners[i], corners[i + 1], corners[i + 1], corners[i + 2], corners[i + 2], corners[i]});
  target.SetFaceCulling(GRxCulling::Off);
  target.SetColor(color);
  target.DrawIndexedMesh(facets.points, corners);
  target.SetColor(GRxColor(color.red / 2, color.green / 2, color.blue / 2, 1));
  target.DrawLineSet(facets.points, sides);
}

// As a work plane, a little larger than what lies in it.
void DrawPlane(GRxDrawTarget& target, const OlGePlane& plane, const std::vector<GRxPoint3f>& covered,
               const FWxColorScheme& scheme) {
  const OlGeVector3d normal = plane.normal();
  // Picks an axis well away from the normal, as the cross product of parallel vectors is zero. For
  // the normal (0, 0, 1) this gives v = (0, 1, 0) and u = (1, 0, 0).
  const OlGeVector3d axis = std::abs(normal.x) < 0.7 ? OlGeVector3d::kXAxis : OlGeVector3d::kYAxis;
  const OlGeVector3d v = normal.crossProduct(axis).normalize(), u = v.crossProduct(normal);
  BBox extent;
  for (const GRxPoint3f& point : covered) {
    const OlGeVector3d fromOrigin = OlGePoint3d(point) - plane.origin();
    // Measured along u and v from the plane's origin, so x and y of the box are lengths within the
    // plane.
    extent.Extend({fromOrigin.dotProduct(u), fromOrigin.dotProduct(v), 0});
  }
  // A twentieth of the diagonal: 0.25 around an area of 3 by 4.
  const double margin = extent.Diagonal() / 20;
  const auto corner = [&](double x, double y) { return plane.origin() + u * x + v * y; };
  const OlGePoint3d a = corner(extent.min.x - margin, extent.min.y - margin);
  const OlGePoint3d b = corner(extent.max.x + margin, extent.min.y - margin);
  const OlGePoint3d c = corner(extent.max.x + margin, extent.max.y + margin);
  const OlGePoint3d d = corner(extent.min.x - margin, extent.max.y + margin);
  target.EnableDepthTest(false);  // the mesh runs through it
  target.SetColor(scheme.GetWorkPlaneEdgeColor());
  target.DrawLineStrip(std::array{a, b, c, d, a});
  target.EnableTransparency(true);
  target.SetColor(scheme.GetWorkPlaneColor());
  target.DrawTriangles(std::array{a, b, c, a, c, d});
}

}  // namespace

void FacetSelection::OnRenderScene(TGxGraphicsContext* view) {
  const ScanBody* body = Node() ? ScanBodyOf(*Node()) : nullptr;
  if (!body) return;
  const FWxColorScheme& scheme = CurrentScheme();
  GRxDrawTarget& target = *view->GetDrawTarget();
  const GRxPushedState state(&target);
  // Marks and fit are in the mesh's coordinates, so the occurrence has to be entered before they
  // are drawn.
  if (!TGxDataUtil::EnterOccurrence(m_path, *view, Node()->GetAllowSlicing())) return;
  target.EnableLighting(false);
  target.SetDepthPriority(1);
  DrawFacets(target, FacetsOf(m_triangles, body->GetScan()), scheme.GetPrimarySelectionColor());
  // The plane's size follows the triangles of the fit, which need not be the marked ones.
  if (m_fit) DrawPlane(target, m_fit->plane, FacetsOf(m_fit->triangles, body->GetScan()).points, scheme);
}
