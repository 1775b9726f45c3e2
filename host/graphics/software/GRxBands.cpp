#include "host/graphics/software/GRxBands.h"

#include "host/graphics/software/GRxThreads.h"

#include <atomic>
#include <numeric>
#include <utility>

namespace {

// So much waits at most.
constexpr std::size_t c_mostPrimitives = 8192, c_mostPoints = 2'000'000;

// From here on several threads are worth their start: to find where primitives lie, and to paint them.
constexpr std::size_t c_manyPrimitives = 512;
constexpr double c_muchWork = 200'000, c_pixelsOfPoint = 5;

constexpr std::int32_t c_bandsOfThread = 4;  // some have less to do than others

}  // namespace

void GRxBands::Paint(GRxFrame& frame, const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement) {
  if (GRxPainter::WaitsForOthers(primitive, *view)) return m_undivided.Paint(frame, primitive, view, movement);
  if (GRxPainter::DividesItself(primitive)) {
    PaintWaiting(frame);
    return m_undivided.Paint(frame, primitive, view, movement);
  }
  const GRxDrawState& state = *primitive.state;
  const bool writesDepths = state.depthTest && state.depthModify;
  const bool looksAside = GRxPainter::LooksAside(primitive);
  if ((writesDepths && m_looksAside) || (looksAside && m_writesDepths)) PaintWaiting(frame);
  Waiting last{primitive, view, {}, {}};
  if (movement) last.movement = *movement;
  last.primitive.Keep();
  m_waiting.push_back(std::move(last));
  m_points += primitive.points.size();
  m_writesDepths |= writesDepths;
  m_looksAside |= looksAside;
  if (m_waiting.size() >= c_mostPrimitives || m_points >= c_mostPoints) PaintWaiting(frame);
}

void GRxBands::Finish(GRxFrame& frame) {
  PaintWaiting(frame);
  m_undivided.Finish(frame);
}

void GRxBands::PaintWaiting(GRxFrame& frame) {
  if (m_waiting.empty()) return;
  std::vector<Waiting> waiting = std::exchange(m_waiting, {});
  m_points = 0;
  m_writesDepths = m_looksAside = false;
  m_painters.resize(GRxThreadCount());
  const auto paint = [&](GRxPainter& painter, const GRxRows& rows) {
    for (const Waiting& one : waiting) {
      if (one.pixels.top < rows.end && one.pixels.bottom > rows.first)
        painter.Paint(frame, one.primitive, one.view, one.Movement(), rows);
    }
  };
  if (WorkOf(frame, waiting) < c_muchWork) {
    paint(m_painters.front(), {});
  } else {
    const auto bands = static_cast<std::int32_t>(m_painters.size()) * c_bandsOfThread;
    std::atomic<std::int32_t> next = 0;
    GRxInParallel(m_painters.size(), [&](std::size_t thread) {
      for (std::int32_t i = next++; i < bands; i = next++)
        paint(m_painters[thread], {frame.height * i / bands, frame.height * (i + 1) / bands});
    });
  }
  waiting.clear();
  m_waiting = std::move(waiting);  // its memory serves the next ones
}

double GRxBands::WorkOf(const GRxFrame& frame, std::vector<Waiting>& waiting) {
  const std::size_t threads = waiting.size() < c_manyPrimitives ? 1 : m_painters.size();
  std::vector<double> work(threads);
  GRxInParallel(threads, [&](std::size_t thread) {
    for (std::size_t i = waiting.size() * thread / threads; i < waiting.size() * (thread + 1) / threads; ++i) {
      Waiting& one = waiting[i];
      one.pixels = m_painters[thread].PixelsOf(frame, one.primitive, one.view, one.Movement());
      if (one.pixels.IsEmpty()) continue;
      work[thread] += c_pixelsOfPoint * static_cast<double>(one.primitive.points.size()) +
                      static_cast<double>(one.pixels.Width()) * one.pixels.Height();
    }
  });
  return std::accumulate(work.begin(), work.end(), 0.0);
}
