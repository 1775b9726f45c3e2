#pragma once

#include "app/view/Picking.h"
#include "host/modeler/meshes/MIxMeshFittingData.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"

#include <optional>

// The triangles that the user has marked on one occurrence of a mesh, and the plane that fits them: drawn on top of a
// view that has this among its observers.
class FacetSelection : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  // Both add to what is marked on the same mesh, and start anew on another. False where no mesh lies foremost.
  bool Click(CanvasView& view, const Place& place);
  bool Brush(CanvasView& view, const Place& place, double radius);

  // False when they do not lie in one plane, within the tolerance.
  bool FitPlane(double tolerance);

  const std::vector<std::uint32_t>& Triangles() const { return m_triangles; }  // sorted
  const std::optional<MIxMeshFittingData>& Fit() const { return m_fit; }       // in the frame of the mesh

  void OnRenderScene(TGxGraphicsContext* view) override;

 private:
  struct Ray {
    OlGePoint3d from;
    OlGeVector3d direction;
  };
  std::optional<Ray> Aim(CanvasView& view, const Place& place);
  void Mark(const std::vector<std::uint32_t>& triangles);
  TGxMeshBodyNode* Node() const;  // null without one

  TGxScenePath m_path;
  OlGePoint3d m_lastPoint;
  std::vector<std::uint32_t> m_triangles;
  std::optional<MIxMeshFittingData> m_fit;
};
