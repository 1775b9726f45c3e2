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

constexpr std::int32_t c_bandsOfThread = 2;  // some have less to do than others
constexpr std::int32_t c_leastRows = 32;     // of a band, or most things would lie in several
constexpr double c_farAside = 32;            // rows; lines that look farther are painted by one thread

}  // namespace

void GRxBands::Paint(GRxFrame& frame, const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement) {
  const bool dividesItself = GRxPainter::DividesItself(primitive);
  if (dividesItself) PaintWaiting(frame);
  if (dividesItself || GRxPainter::WaitsForOthers(primitive, *view))
    return m_undivided.Paint(frame, primitive, view, movement);
  m_waiting.emplace_back(primitive, view, movement);
  m_points += primitive.points.size();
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
  m_painters.resize(GRxThreadCount());
  const Work work = LookAt(frame, waiting);
  const auto aside = static_cast<std::int32_t>(std::min(work.aside, c_farAside));
  const std::int32_t bands =
      std::min(static_cast<std::int32_t>(m_painters.size()) * c_bandsOfThread, frame.height / c_leastRows);
  if (work.pixels < c_muchWork || aside == c_farAside || bands < 2) PaintRows(frame, waiting, m_painters.front(), {});
  else PaintBands(frame, waiting, bands, aside);
  waiting.clear();
  m_waiting = std::move(waiting);  // its memory serves the next ones
}

GRxBands::Work GRxBands::LookAt(const GRxFrame& frame, std::vector<Waiting>& waiting) {
  const std::size_t threads = waiting.size() < c_manyPrimitives ? 1 : m_painters.size();
  std::vector<Work> parts(threads);
  GRxInParallel(threads, [&](std::size_t thread) {
    Work work;
    for (std::size_t i = waiting.size() * thread / threads; i < waiting.size() * (thread + 1) / threads; ++i) {
      Waiting& one = waiting[i];
      const auto [pixels, aside] = m_painters[thread].ReachOf(frame, one.primitive, one.view, one.Movement());
      one.pixels = pixels;
      if (pixels.IsEmpty()) continue;
      work.aside = std::max(work.aside, aside);
      work.pixels += c_pixelsOfPoint * static_cast<double>(one.primitive.points.size()) +
                     static_cast<double>(pixels.Width()) * pixels.Height();
    }
    parts[thread] = work;
  });
  return std::accumulate(parts.begin(), parts.end(), Work(), [](const Work& a, const Work& b) {
    return Work{a.pixels + b.pixels, std::max(a.aside, b.aside)};
  });
}

void GRxBands::PaintBands(GRxFrame& frame, const std::vector<Waiting>& waiting, std::int32_t count,
                          std::int32_t aside) {
  const auto topOf = [&](std::int32_t band) { return frame.height * band / count; };

  // Where lines look at what neighbours paint, each band paints that too, for itself: in a strip, on what was there.
  std::vector<GRxFrame> borders(aside > 0 ? count + 1 : 0);
  for (std::int32_t i = 0; i < static_cast<std::int32_t>(borders.size()); ++i) {
    borders[i].BeStripOf(frame, topOf(i) - aside, topOf(i) + aside);
    borders[i].CopyRows(frame, 0, frame.height);
  }

  std::atomic<std::int32_t> next = 0;
  GRxInParallel(m_painters.size(), [&](std::size_t thread) {
    GRxFrame strip;
    for (std::int32_t i = next++; i < count; i = next++) {
      const std::int32_t top = topOf(i), bottom = topOf(i + 1);
      if (aside == 0) {
        PaintRows(frame, waiting, m_painters[thread], {top, bottom});
        continue;
      }
      strip.BeStripOf(frame, top - aside, bottom + aside);
      strip.CopyRows(borders[i], 0, frame.height);
      strip.CopyRows(borders[i + 1], 0, frame.height);
      strip.CopyRows(frame, top, bottom);
      PaintRows(strip, waiting, m_painters[thread], {top - aside, bottom + aside});
      frame.CopyRows(strip, top, bottom);
    }
  });
}

void GRxBands::PaintRows(GRxFrame& frame, const std::vector<Waiting>& waiting, GRxPainter& painter,
                         const GRxRows& rows) {
  for (const Waiting& one : waiting) {
    if (one.pixels.top < rows.end && one.pixels.bottom > rows.first)
      painter.Paint(frame, one.primitive, one.view, one.Movement(), rows);
  }
}
