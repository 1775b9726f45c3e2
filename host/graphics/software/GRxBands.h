#pragma once

#include "host/graphics/software/GRxPainter.h"

#include <optional>
#include <vector>

// Has a picture painted by all cores. Primitives wait here until there are many or the picture is needed; then bands of
// its rows are painted side by side, where each pixel sees all primitives in their order.
class GRxBands {
 public:
  using View = std::shared_ptr<const GRxDrawView>;

  void Paint(GRxFrame& frame, const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement);
  void Finish(GRxFrame& frame);  // paints all that waits, also what lets something shine through

 private:
  struct Waiting {
    GRxPrimitive primitive;
    View view;
    std::optional<OlGeMatrix3d> movement;
    CRect pixels;  // that it may change

    const OlGeMatrix3d* Movement() const { return movement ? &*movement : nullptr; }
  };

  void PaintWaiting(GRxFrame& frame);
  double WorkOf(const GRxFrame& frame, std::vector<Waiting>& waiting);  // in pixels; finds those of each

  std::vector<Waiting> m_waiting;
  std::size_t m_points = 0;                           // of all these
  bool m_writesDepths = false, m_looksAside = false;  // one of them

  GRxPainter m_undivided;              // for what lets something shine through, and what is divided otherwise
  std::vector<GRxPainter> m_painters;  // one a thread
};
