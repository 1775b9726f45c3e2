#pragma once

#include "host/scene/walk/TGxSceneViewObserver.h"

// Rules the caps of the solids below a root: the library's caps are plain, and would pass for faces. There are four
// patterns, leaning either way, widely or closely ruled. They go round in the order of the scene, so solids that touch
// may have the same.
class CutHatching : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void OnRenderScene(TGxGraphicsContext* view) override;
};
