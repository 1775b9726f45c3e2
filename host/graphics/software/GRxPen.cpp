#include "host/graphics/software/GRxPen.h"

#include "host/graphics/values/GRxLineStyle.h"

#include <algorithm>
#include <cmath>

namespace {

// In samples.
constexpr double c_widestLine = 2000;
constexpr double c_shortestDash = 0.9;
constexpr double c_leastPerDash = 2;  // with its gap; finer ones merge into a solid line

GRxRasterVertex Between(const GRxRasterVertex& a, const GRxRasterVertex& b, double share) {
  GRxRasterVertex result = a;
  result.x += (b.x - a.x) * share;
  result.y += (b.y - a.y) * share;
  result.z += (b.z - a.z) * share;
  result.u += (b.u - a.u) * static_cast<float>(share);
  result.normal += (b.normal - a.normal) * static_cast<float>(share);
  result.color += (b.color - a.color) * static_cast<float>(share);
  return result;
}

// Level or upright, but for less than the raster tells apart.
bool RunsAlongPixels(const GRxRasterVertex& from, const GRxRasterVertex& to) {
  constexpr double c_noDistance = 1.0 / 256;
  return (std::abs(to.x - from.x) < c_noDistance) != (std::abs(to.y - from.y) < c_noDistance);
}

}  // namespace

struct GRxPen::Segment {
  const GRxRasterVertex &from, &to;
  double length;    // as the dashes count
  double samples;   // its length on the screen
  double receding;  // how many times farther its end is than its start: in perspective far dashes are shorter

  // Between a length from its start and a share of it on the screen.
  double ShareAt(double along) const { return along * receding / (length - along + along * receding); }
  double LengthAt(double share) const { return length * share / (share + (1 - share) * receding); }

  // The shares between which it may show: a line can be far longer than the screen.
  std::pair<double, double> Within(const CRect& pixels, double margin) const {
    double start = 0, end = 1;
    const auto clip = [&](double first, double last, double low, double high) {
      const double one = (low - margin - first) / (last - first), other = (high + margin - first) / (last - first);
      start = std::max(start, std::min(one, other));
      end = std::min(end, std::max(one, other));
    };
    clip(from.x, to.x, pixels.left, pixels.right);
    clip(from.y, to.y, pixels.top, pixels.bottom);
    return {start, end};
  }
};

GRxPen::GRxPen(GRxRaster& raster, const GRxLineStyle& style, double samplesPerPixel, double samplesPerUnit)
    : m_raster(raster), m_style(style), m_samplesPerPixel(samplesPerPixel), m_samplesPerUnit(samplesPerUnit) {
  if (!style.dashes.empty()) UseDashes();
  else if (style.pattern == GRxLineStyle::Custom) UseBits();
}

// With an odd number of lengths, dashes and gaps change places in every other round.
void GRxPen::UseDashes() {
  const std::size_t count = m_style.dashes.size();
  for (std::size_t i = 0; i < count * (1 + count % 2); ++i) {
    const double start = m_period;
    m_period += std::abs(m_style.dashes[i % count] * m_style.scale);
    if (i % 2 == 0) m_dashes.push_back({start, m_period});
  }
  m_measuresTheModel = std::isnormal(m_period);
  if (!m_measuresTheModel) m_period = 0;
}

void GRxPen::UseBits() {
  constexpr int c_bits = 16;
  const double step = std::max<double>(m_style.factor, 1) * m_samplesPerPixel;
  for (int bit = 0; bit < c_bits; ++bit) {
    if (!(m_style.bits >> bit & 1)) continue;
    if (m_dashes.empty() || m_dashes.back().end != bit * step) m_dashes.push_back({bit * step, 0});
    m_dashes.back().end = (bit + 1) * step;
  }
  m_period = c_bits * step;
}

void GRxPen::Lift() {
  if (m_line.size() < 2 || !DrawFromEdge()) DrawLine();
  m_line.clear();
  m_phase = 0;
  m_last.reset();
}

void GRxPen::Draw(const GRxRasterVertex& from, const GRxRasterVertex& to, double length) {
  if (m_period == 0) return Ink({from, to, WidthAt(from)}, RunsAlongPixels(from, to));
  m_line.push_back({from, to, m_measuresTheModel ? length : std::hypot(to.x - from.x, to.y - from.y), true});
}

void GRxPen::Skip(double length) {
  if (m_measuresTheModel) m_line.push_back({{}, {}, length, false});
}

void GRxPen::DrawLine() {
  for (const auto& [from, to, length, isSeen] : m_line) {
    const double receding = m_measuresTheModel ? double{from.normal[3]} / to.normal[3] : 1;
    if (isSeen && length > 0) DrawDashes({from, to, length, std::hypot(to.x - from.x, to.y - from.y), receding});
    Advance(length);
  }
}

// A circle seen from its edge comes back over itself, and the dashes of one half would fill the gaps of the other. So
// in such a line they go by the place on the screen. In a closed one the first dash is in its middle, so that smaller
// and larger circles around one axis agree. False: the line is no such one.
bool GRxPen::DrawFromEdge() {
  const GRxRasterVertex& start = m_line.front().from;
  const auto distance = [&](const GRxRasterVertex& p) {
    return std::sqrt((p.x - start.x) * (p.x - start.x) + (p.y - start.y) * (p.y - start.y));
  };
  const auto farthest = std::ranges::max_element(m_line, {}, [&](const Piece& piece) { return distance(piece.to); });
  const GRxRasterVertex& end = farthest->to;
  const double reach = distance(end), right = (end.x - start.x) / reach, down = (end.y - start.y) / reach;
  const auto along = [&](const GRxRasterVertex& p) { return (p.x - start.x) * right + (p.y - start.y) * down; };
  const auto aside = [&](const GRxRasterVertex& p) { return (p.y - start.y) * right - (p.x - start.x) * down; };

  const double closely = WidthAt(start) / 2;
  double low = 0, way = 0;
  for (const auto& [from, to, length, isSeen] : m_line) {
    if (!isSeen || !(std::abs(aside(to)) <= closely)) return false;
    low = std::min(low, along(to));
    way += std::abs(along(to) - along(from));
  }
  if (way < reach - low + closely) return false;  // it does not come back

  const double lengthPerSample = m_measuresTheModel ? 1 / (m_samplesPerUnit * start.normal[3]) : 1;
  const bool isClosed = distance(m_line.back().to) < closely;
  const Dash first = m_dashes.empty() ? Dash{} : m_dashes.front();
  const double atStart = isClosed ? (first.start + first.end - (low + reach) * lengthPerSample) / 2 : 0;
  for (const Piece& piece : m_line) {
    const bool goesBack = along(piece.to) < along(piece.from);
    const GRxRasterVertex &from = goesBack ? piece.to : piece.from, &to = goesBack ? piece.from : piece.to;
    const double samples = along(to) - along(from);
    const double phase = atStart + along(from) * lengthPerSample;
    m_phase = phase - std::floor(phase / m_period) * m_period;
    if (samples > 0) DrawDashes({from, to, samples * lengthPerSample, samples, 1});
  }
  return true;
}

void GRxPen::Advance(double length) { m_phase = std::isfinite(length) ? std::fmod(m_phase + length, m_period) : 0; }

// No line is thinner than a sample, or it would vanish.
double GRxPen::WidthAt(const GRxRasterVertex& point) const {
  const double width = m_style.width * (m_style.definition ? m_samplesPerUnit * point.normal[3] : m_samplesPerPixel);
  return width > 1 ? std::min(width, c_widestLine) : 1;
}

void GRxPen::DrawDashes(const Segment& segment) {
  const double width = WidthAt(segment.from);
  const bool runsAlongPixels = RunsAlongPixels(segment.from, segment.to);
  const auto [firstShare, lastShare] = segment.Within(m_raster.Pixels(), width + 1);
  if (!(firstShare < lastShare)) return;
  const double first = segment.LengthAt(firstShare), last = segment.LengthAt(lastShare);
  const double samplesPerLength = segment.samples * (lastShare - firstShare) / (last - first);
  if (!(m_period * samplesPerLength >= static_cast<double>(m_dashes.size()) * c_leastPerDash)) {
    return Ink({segment.from, segment.to, width}, runsAlongPixels);
  }

  const auto at = [&](double along) { return Between(segment.from, segment.to, segment.ShareAt(along)); };
  const double firstPeriod = first - std::fmod(m_phase + first, m_period);
  for (double round = 0; round < (last - first) / m_period + 1; ++round) {
    for (const Dash& dash : m_dashes) {
      const double start = firstPeriod + round * m_period + dash.start, end = start + (dash.end - dash.start);
      if (start >= last) return;
      if (end <= first && start < first) continue;

      // A dash ends square, but is round where it goes on around a corner. One that could be missed is a dot.
      GRxRasterStroke stroke{at(std::max(start, first)), at(std::min(end, last)), width,
                             std::max(first - start, 0.0) * samplesPerLength,
                             std::max(end - last, 0.0) * samplesPerLength};
      if ((end - start) * samplesPerLength < c_shortestDash) stroke = {stroke.from, stroke.from, width};
      Ink(stroke, runsAlongPixels);
    }
  }
}

void GRxPen::Ink(GRxRasterStroke stroke, bool runsAlongPixels) {
  if (stroke.width == 1 && !m_raster.IsSmooth()) {
    const bool isDot = stroke.from.x == stroke.to.x && stroke.from.y == stroke.to.y;
    return isDot ? m_raster.Square(stroke.from, 1) : m_raster.Line(stroke.from, stroke.to);
  }
  // With hard edges a level line would show its fraction of a pixel in its whole length or not at all, by where it
  // lies.
  if (runsAlongPixels && !m_raster.IsSmooth()) stroke.width = std::round(stroke.width);
  m_raster.Stroke(stroke, m_last ? &*m_last : nullptr);
  m_last = stroke;
}
