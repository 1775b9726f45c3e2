/*
 * Collects primitives and paints them in horizontal bands, on several threads if the estimated
 * work is worth it. Every band goes through the same list in the order of arrival, with the
 * painter of its thread, and no two bands share a row. Primitives that divide themselves or wait
 * for others go to a separate painter, which finishes after the collected ones.
 */
#include "host/graphics/software/GRxBands.h"

#include "host/graphics/software/GRxThreads.h"

#include <atomic>
#include <utility>

namespace {

// So much waits at most.
constexpr std::size_t c_mostPrimitives = 8192, c_mostPoints = 2'000'000;

// So many pixels are worth the start of a thread.
constexpr double c_pixelsOfThread = 500'000;

constexpr std::int32_t c_bandsOfThread = 2;  // some have less to do than others
constexpr std::int32_t c_leastRows = 32;     // of a band, or most things would lie in several

}  // namespace

void GRxBands::Paint(GRxFrame& frame, const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement) {
  const bool dividesItself = GRxPainter::DividesItself(primitive);
  // It is painted at once, so what came earlier must be in the frame before it.
  if (dividesItself) PaintWaiting(frame);
  if (dividesItself || GRxPainter::WaitsForOthers(primitive, *view))
    return m_undivided.Paint(frame, primitive, view, movement);
  m_waiting.emplace_back(primitive, view, movement);
  m_points += primitive.points.size();
  if (m_waiting.size() >= c_mostPrimitives || m_points >= c_mostPoints) PaintWaiting(frame);
}

void GRxBands::Finish(GRxFrame& frame) {
  try {
    PaintWaiting(frame);
    m_undivided.Finish(frame);
  } catch (...) {
    m_undivided = {};  // what waits there is of this frame
    throw;
  }
}

void GRxBands::PaintWaiting(GRxFrame& frame) {
  if (m_waiting.empty()) return;
  // Taken out first, so that after an exception nothing of this frame is left for the next.
  std::vector<Waiting> waiting = std::exchange(m_waiting, {});
  m_points = 0;
  m_painters.resize(GRxThreadCount());

  double work = 0;
  for (Waiting& one : waiting) {
    const auto [pixels, cost] = m_painters.front().WorkOf(frame, one.primitive, one.view, one.Movement());
    one.pixels = pixels;
    work += cost;
  }
  // Work of 1,600,000 with eight painters gives three threads and six bands; a frame of 100 rows
  // allows only three bands.
  const auto threads = static_cast<std::size_t>(std::min(work / c_pixelsOfThread, double(m_painters.size())));
  const std::int32_t bands = std::min(static_cast<std::int32_t>(threads) * c_bandsOfThread, frame.height / c_leastRows);
  if (threads < 2 || bands < 2) {
    PaintRows(frame, waiting, m_painters.front(), {});
  } else {
    std::atomic<std::int32_t> next = 0;
    GRxInParallel(threads, [&](std::size_t thread) {
      // A thread that is done early takes the next free band. The end of one band is computed just
      // as the start of the next, so rounding leaves no gap or overlap.
      for (std::int32_t i = next++; i < bands; i = next++)
        PaintRows(frame, waiting, m_painters[thread], {frame.height * i / bands, frame.height * (i + 1) / bands});
    });
  }
  waiting.clear();
  m_waiting = std::move(waiting);  // its memory serves the next ones
}

void GRxBands::PaintRows(GRxFrame& frame, const std::vector<Waiting>& waiting, GRxPainter& painter,
                         const GRxRows& rows) {
  for (const Waiting& one : waiting) {
    // Both ranges exclude their end: what ends at row 180 is left out of a band that starts there.
    if (one.pixels.top < rows.end && one.pixels.bottom > rows.first)
      painter.Paint(frame, one.primitive, one.view, one.Movement(), rows);
  }
}
