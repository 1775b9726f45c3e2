#pragma once

#include "host/scene/walk/TGxSceneViewObserver.h"

// Rules the caps of the solids below a root: the library's caps are plain, and would pass for faces. Solids that touch
// are told apart by their numbers: odd and even ones lean against each other, and every second pair is ruled more
// closely.
class CutHatching : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void OnRenderScene(TGxGraphicsContext* view) override;
};
