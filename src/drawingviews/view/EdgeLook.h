#pragma once

#include "host/framework/styles/FBxLayerStyle.h"

// How a drawing view shows one kind of edges: as their layer says, or without one thin and blue.
struct EdgeLook {
  explicit EdgeLook(const RSeRef<FBxLayerStyle>& layer) {
    if (!layer.GetTarget()) return;
    color = layer->Color();
    style = layer->LineStyle();
    isShown = layer->Visible();
  }

  GRxColor color{0, 0, 1, 1};
  GRxLineStyle style{GRxLineStyle::DrawingSolid, 1};
  bool isShown = true;
};
