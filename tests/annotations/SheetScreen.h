/*
 * Shows a drawing on a canvas so that tests can compare whole frames or ask for the colour at a
 * place.
 */
#pragma once

#include "app/drawing/SheetView.h"
#include "app/view/Canvas.h"

#include <vector>

// A drawing in a window of its own.
struct SheetScreen {
  explicit SheetScreen(const Drawing& drawing, std::int32_t width = 640, std::int32_t height = 455)
      : canvas(1, 1, width, height), view(canvas, 0, drawing) {}
  std::vector<std::uint32_t> Frame() {
    view.Draw();
    return canvas.Target().Picture().colors;
  }
  GRxColor ColorAt(const OlGePoint3d& place) {
    // The place is projected with the view's camera; the canvas comes first below because the view
    // is built on it.
    canvas.Target().SetCamera(view.Context().GetCamera());
    const OlGePoint2d pixel = canvas.Target().WorldToDevice(place);
    return canvas.Target().GetPixel(static_cast<std::int32_t>(pixel.x), static_cast<std::int32_t>(pixel.y));
  }

  Canvas canvas;
  SheetView view;
};
