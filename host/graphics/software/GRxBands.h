#pragma once

#include "host/graphics/software/GRxPainter.h"

#include <vector>

// Has a picture painted by all cores. Primitives wait here until there are many or the picture is needed; then bands of
// its rows are painted side by side, where each pixel sees all primitives in their order.
class GRxBands {
 public:
  using View = std::shared_ptr<const GRxDrawView>;

  void Paint(GRxFrame& frame, const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement);
  void PaintWaiting(GRxFrame& frame);
  void Finish(GRxFrame& frame);  // also paints what lets something shine through

 private:
  struct Waiting : GRxPainter::Later {
    using Later::Later;
    CRect pixels;  // that it may change
  };

  static void PaintRows(GRxFrame& frame, const std::vector<Waiting>& waiting, GRxPainter& painter, const GRxRows& rows);

  std::vector<Waiting> m_waiting;
  std::size_t m_points = 0;  // of all these

  GRxPainter m_undivided;              // for what lets something shine through, and what is divided otherwise
  std::vector<GRxPainter> m_painters;  // one a thread
};
