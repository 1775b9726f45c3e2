#pragma once

#include "host/graphics/values/GRxDevice.h"
#include "host/platform/CWnd.h"
#include "host/scene/view/TGxGraphicsContext.h"

// The pixels that a view fills: its window or, without one, the viewport of its draw target.
inline CRect PixelsOf(const TGxGraphicsContext& view) {
  const GRxDisplay* display = view.GetDisplay();
  const HWND window = display ? display->GetWindow() : nullptr;
  return window ? GetClientRect(window) : view.GetDrawTarget()->GetViewport();
}
