#pragma once

#include "host/scene/walk/TGxSceneViewObserver.h"

// Draws the silhouettes of the T-spline bodies right below a root. Their nodes, unlike those of solid bodies, do not
// follow the visual style in this.
class FreeformOutlines : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void OnRenderScene(TGxGraphicsContext* view) override;
};
