#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

class GRxSlicerCapper;

// Rules the caps of one body, in the colour and the modeling matrix of the view's target. Bodies that touch are told
// apart by their numbers: odd and even ones lean against each other, and every second pair is ruled more closely.
void HatchCuts(TGxGraphicsContext& view, const MIxBODY& body, const GRxSlicerCapper& cuts, std::int32_t number);

// Does so for the bodies below a root: the library's caps are plain, and would pass for faces.
class CutHatching : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void OnRenderScene(TGxGraphicsContext* view) override;
};
