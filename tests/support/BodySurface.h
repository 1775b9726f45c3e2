/*
 * Takes the triangles and edge lines that a display list holds for one level of a body and checks
 * them against the exact geometry. Show builds the body in a tilted place, and the constructor of
 * BodySurface copies the items of the chosen level. The checks then work on these copies: one
 * compares lines with triangle sides, the other measures the distance to the true surface.
 */
#pragma once

#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "tests/host/modeler/FacetedBody.h"
#include "tests/support/BodyDL.h"

#include <set>

// Tilted, so that nothing comes out exact by luck.
inline ShownBody Show(const SampleBody& sample) {
  const OlGeMatrix3d place =
      OlGeMatrix3d::translation({2, -3, 5}) * OlGeMatrix3d::rotation(0.7, OlGeVector3d(1, 2, 3).normalize());
  // ShownBody cannot be copied, so it is constructed directly in the caller's object.
  return ShownBody([&](const auto& partition) { return sample.make(partition, place); });
}

// The items of one level of a body, as geometry to be checked.
class BodySurface {
 public:
  std::vector<FacetedFace> faces;
  std::vector<std::pair<MIxEDGE, std::vector<GRxPoint3f>>> lines;

  // The level must have been filled before, for instance by ShownBody::Prepare. Entities without
  // an item at this level fail both casts and are skipped.
  BodySurface(const ShownBody& shown, std::int32_t level) {
    ForEachEntity<TGxBodyDLEntity>(shown.builder.GetDisplayList(), [&](TGxBodyDLEntity& entity) {
      const MIxENTITY live = entity.GetEntity().GetEntity();
      if (const auto* line = dynamic_cast<TGxDisplayListPolyLine*>(entity.ItemAt(level)))
        lines.emplace_back(MIxEDGE(live), std::vector(line->GetPoints().begin(), line->GetPoints().end()));
      const auto* mesh = dynamic_cast<TGxDisplayListMesh*>(entity.ItemAt(level));
      if (!mesh) return;
      FacetedFace& face = faces.emplace_back();
      face.face = MIxFACE(live);
      face.points.assign(mesh->GetPoints().begin(), mesh->GetPoints().end());
      face.normals.assign(mesh->GetNormals().begin(), mesh->GetNormals().end());
      face.indices.assign(mesh->GetConnectivity().begin(), mesh->GetConnectivity().end());
      if (const auto places = mesh->GetTextureCoordinates())
        for (const GRxTexCoord2& place : *places) face.uvs.push_back({place.u, place.v});
    });
  }

  // Calls `visit(face, corners)` for each triangle.
  template <class Visit>
  void ForEachTriangle(Visit visit) const {
    // Three indices make a triangle. Adding 2 to the index, not subtracting it from the size,
    // keeps an empty face from wrapping around.
    for (const FacetedFace& face : faces)
      for (std::size_t i = 0; i + 2 < face.indices.size(); i += 3) visit(face, &face.indices[i]);
  }

  // Each piece of a line is a side of a triangle.
  bool LinesLieOnFaces() const {
    // Sides keep their direction. Neighbouring triangles of like orientation run along a common
    // side in opposite ways, so a line matches in either direction there.
    std::set<std::array<float, 6>> sides;
    ForEachTriangle([&](const FacetedFace& face, const std::int32_t* corners) {
      for (int k = 0; k < 3; ++k) {
        const GRxPoint3f a(face.points[corners[k]]), b(face.points[corners[(k + 1) % 3]]);
        sides.insert({a.x, a.y, a.z, b.x, b.y, b.z});
      }
    });
    for (const auto& [edge, points] : lines)
      for (std::size_t i = 1; i < points.size(); ++i) {
        const GRxPoint3f &a = points[i - 1], &b = points[i];
        // The comparison is exact, so lines and triangles must share the very same points.
        if (!sides.contains({a.x, a.y, a.z, b.x, b.y, b.z})) return false;
      }
    return true;
  }

  // How far the middles of the triangles and of their sides lie from the true surface.
  double Deviation() const {
    double most = 0;
    ForEachTriangle([&](const FacetedFace& face, const std::int32_t* corners) {
      const OlGeVector3d a = face.points[corners[0]].asVector(), b = face.points[corners[1]].asVector(),
                         c = face.points[corners[2]].asVector();
      // Corners are not measured; flat triangles stray from a curved surface between them.
      for (const OlGeVector3d& middle : {(a + b) / 2, (b + c) / 2, (c + a) / 2, (a + b + c) / 3}) {
        const OlGePoint3d point = OlGePoint3d() + middle;
        const OlGePoint2d uv = mix::param_surface(mix::get_surface_equation(face.face), point);
        most = std::max(most, point.distanceTo(mix::face_position(face.face, uv)));
      }
    });
    return most;
  }
};
