#include "host/graphics/software/GRxPen.h"

#include "host/graphics/values/GRxLineStyle.h"

#include <algorithm>
#include <cmath>

namespace {

// In samples.
constexpr double c_widestLine = 1e9;
constexpr double c_wide = 100;
constexpr double c_shortestDash = 0.9;
constexpr double c_leastPerDash = 2;  // with its gap; finer ones merge into a solid line

constexpr double c_leastLength = 1e-9;  // of a segment that shows, in periods

GRxRasterVertex Between(const GRxRasterVertex& a, const GRxRasterVertex& b, double share) {
  GRxRasterVertex result = a;
  result.x += (b.x - a.x) * share;
  result.y += (b.y - a.y) * share;
  result.z += (b.z - a.z) * share;
  result.normal += (b.normal - a.normal) * static_cast<float>(share);
  result.color += (b.color - a.color) * static_cast<float>(share);
  return result;
}

GRxRasterStroke PartOf(const GRxRasterStroke& line, double start, double end) {  // between these shares
  const auto width = [&](double share) { return line.width + (line.widthAtEnd - line.width) * share; };
  return {.from = Between(line.from, line.to, start),
          .to = Between(line.from, line.to, end),
          .width = width(start),
          .widthAtEnd = width(end)};
}

// The shares between which it may show: a line can be far longer than the picture, and before the eye far wider.
std::pair<double, double> SharesWithin(const CRect& pixels, const GRxRasterStroke& line) {
  double start = 0, end = 1;
  const auto keepPositive = [&](double first, double last) {
    if (!(first > 0)) start = last > 0 ? std::max(start, first / (first - last)) : 1;
    else if (!(last > 0)) end = std::min(end, first / (first - last));
  };
  const double margin = line.width + 1, marginAtEnd = line.widthAtEnd + 1;
  keepPositive(line.from.x + margin - pixels.left, line.to.x + marginAtEnd - pixels.left);
  keepPositive(pixels.right + margin - line.from.x, pixels.right + marginAtEnd - line.to.x);
  keepPositive(line.from.y + margin - pixels.top, line.to.y + marginAtEnd - pixels.top);
  keepPositive(pixels.bottom + margin - line.from.y, pixels.bottom + marginAtEnd - line.to.y);
  return {start, end};
}

// The shares beside which its pixels lie. Others may only show a round end.
std::pair<double, double> SharesBeside(const CRect& pixels, const GRxRasterVertex& from, const GRxRasterVertex& to) {
  const double x = to.x - from.x, y = to.y - from.y, square = x * x + y * y, margin = 1 / std::sqrt(square);
  const auto [left, right] = std::minmax({(pixels.left - from.x) * x, (pixels.right - from.x) * x});
  const auto [top, bottom] = std::minmax({(pixels.top - from.y) * y, (pixels.bottom - from.y) * y});
  const double first = (left + top) / square - margin, last = (right + bottom) / square + margin;
  return {std::clamp(first, 0.0, 1.0), std::clamp(last, 0.0, 1.0)};
}

// Level lines meet each row of pixels alike, and those at 45 degrees or with slopes like 1 : 2 do so with slanted rows,
// which lie closer. So far apart; 0: a line that crosses them all.
double RowsApart(const GRxRasterVertex& from, const GRxRasterVertex& to) {
  constexpr double c_noDistance = 1.0 / 256;  // the raster tells no less apart
  constexpr int c_longest = 3;                // farther on, rows lie so close that they don't matter
  const double x = to.x - from.x, y = to.y - from.y, longer = std::max(std::abs(x), std::abs(y));
  if (longer < c_noDistance) return 0;
  for (int pixels = 1; pixels <= c_longest; ++pixels) {
    const double right = std::round(x / longer * pixels), down = std::round(y / longer * pixels);
    if (std::abs(x * down - y * right) < c_noDistance) return 1 / std::hypot(right, down);
  }
  return 0;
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
  if (m_origin && m_measuresTheModel && !m_line.empty()) DrawByPlace(*m_origin);
  else if (m_line.size() < 2 || !DrawFromEdge()) DrawLine();
  m_line.clear();
  m_phase = 0;
  m_last.reset();
}

void GRxPen::Draw(const GRxRasterVertex& from, const GRxRasterVertex& to, double length, const OlGeVector3d& way) {
  if (m_period == 0) return DrawSolid(from, to);
  m_line.push_back({from, to, m_measuresTheModel ? length : std::hypot(to.x - from.x, to.y - from.y), way, true});
}

void GRxPen::Skip(double length) {
  if (m_measuresTheModel) m_line.push_back({{}, {}, length, {}, false});
}

void GRxPen::DrawLine() {
  for (const auto& [from, to, length, way, isSeen] : m_line) {
    const double receding = m_measuresTheModel ? double{from.normal[3]} / to.normal[3] : 1;
    const double samples = std::hypot(to.x - from.x, to.y - from.y);
    // Straight into the distance a line may show without having any length across the view.
    const double counted = std::max(length, samples > 0 ? m_period * c_leastLength : 0);
    if (isSeen && counted > 0) DrawDashes({from, to, counted, samples, receding});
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

  const double closely = std::max(WidthAt(start), 1.0) / 2;
  double low = 0, length = 0;
  for (const Piece& piece : m_line) {
    if (!piece.isSeen || !(std::abs(aside(piece.to)) <= closely)) return false;
    low = std::min(low, along(piece.to));
    length += std::abs(along(piece.to) - along(piece.from));
  }
  if (length < reach - low + closely) return false;  // it does not come back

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

void GRxPen::DrawByPlace(const OlGePoint2d& origin) {
  const auto placeOf = [&](const GRxRasterVertex& vertex) {
    return OlGePoint2d{(vertex.x - origin.x) / m_samplesPerUnit, (vertex.y - origin.y) / m_samplesPerUnit};
  };
  m_pieces.clear();
  for (const Piece& piece : m_line) m_pieces.push_back({placeOf(piece.from), placeOf(piece.to), piece.way});
  const Dash& first = m_dashes.front();
  const double closely = std::max(std::abs(m_style.width) / 2.0, m_period / 1000);
  GRxPlaceDashes(m_pieces, m_period, first.end - first.start, closely);
  for (std::size_t i = 0; i < m_pieces.size(); ++i) {
    const auto [start, end] = std::minmax({m_pieces[i].start, m_pieces[i].end});
    const bool isBackwards = m_pieces[i].end < m_pieces[i].start;
    const GRxRasterVertex &from = isBackwards ? m_line[i].to : m_line[i].from,
                          &to = isBackwards ? m_line[i].from : m_line[i].to;
    const double phase = (first.start + first.end) / 2 + start;
    m_phase = phase - std::floor(phase / m_period) * m_period;
    const double samples = std::hypot(to.x - from.x, to.y - from.y);
    if (samples > 0) DrawDashes({from, to, std::max(end - start, m_period * c_leastLength), samples, 1});
  }
}

void GRxPen::Advance(double length) { m_phase = std::isfinite(length) ? std::fmod(m_phase + length, m_period) : 0; }

double GRxPen::WidthAt(const GRxRasterVertex& point) const {
  const double width = m_style.width * (m_style.definition ? m_samplesPerUnit * point.normal[3] : m_samplesPerPixel);
  return width > 0 ? std::min(width, c_widestLine) : 0;
}

// One that gets narrower with the distance does so until it is a sample wide.
void GRxPen::DrawSolid(const GRxRasterVertex& from, const GRxRasterVertex& to) {
  const double width = WidthAt(from), widthAtEnd = WidthAt(to);
  if (width == widthAtEnd) return Ink({from, to, width}, from, to);
  const GRxRasterStroke line{.from = from, .to = to, .width = width, .widthAtEnd = widthAtEnd};
  const auto [start, end] = SharesWithin(m_raster.Pixels(), line);
  if (!(start < end)) return;
  const double thin = std::clamp((1 - width) / (widthAtEnd - width), start, end);
  if (start < thin) Ink(PartOf(line, start, thin), from, to);
  if (thin < end) Ink(PartOf(line, thin, end), from, to);
}

void GRxPen::DrawDashes(const Segment& segment) {
  const GRxRasterVertex &from = segment.from, &to = segment.to;
  const GRxRasterStroke line{.from = from, .to = to, .width = WidthAt(from), .widthAtEnd = WidthAt(to)};
  const auto [firstShare, lastShare] = SharesWithin(m_raster.Pixels(), line);
  if (!(firstShare < lastShare)) return;
  const double first = segment.LengthAt(firstShare), last = segment.LengthAt(lastShare);
  const double samplesPerLength = segment.samples * (lastShare - firstShare) / (last - first);
  if (!(m_period * samplesPerLength >= static_cast<double>(m_dashes.size()) * c_leastPerDash))
    return DrawSolid(from, to);

  const double right = to.x - from.x, down = to.y - from.y;
  const double way = std::hypot(right, down);  // longer than the samples where dashes go by the place
  const double shortestDash = c_shortestDash / samplesPerLength;
  const double firstPeriod = first - std::fmod(m_phase + first, m_period);
  const auto roundAt = [&](double share) { return std::floor((segment.LengthAt(share) - firstPeriod) / m_period); };
  const auto [nearShare, farShare] = SharesBeside(m_raster.Pixels(), from, to);
  const double lastRound = roundAt(farShare) + 1;  // dots reach into the next one
  for (double round = std::max(roundAt(nearShare) - 1, 0.0); round <= lastRound; ++round) {
    for (std::size_t i = 0; i < m_dashes.size(); ++i) {
      const Dash& dash = m_dashes[i];
      const double start = firstPeriod + round * m_period + dash.start, end = start + (dash.end - dash.start);
      if (start >= last) return;
      if (end <= first && start < first) continue;

      // A dash ends square, but is round where it goes on around a corner. One that could be missed is a dot.
      GRxRasterStroke stroke =
          PartOf(line, segment.ShareAt(std::max(start, first)), segment.ShareAt(std::min(end, last)));
      stroke.beforeStart = std::max(first - start, 0.0) * samplesPerLength;
      stroke.afterEnd = std::max(end - last, 0.0) * samplesPerLength;
      const bool isDot = end - start < shortestDash;
      if (isDot) stroke = DotAt(segment, start, i, stroke, shortestDash);
      if (isDot || stroke.width > c_wide) stroke.right = right / way, stroke.down = down / way;
      Ink(stroke, from, to);
    }
  }
}

// In a thick line a dot may be wider than the gaps beside it. Then it ends where a dash begins, or halfway to another
// dot, or each pixel would be painted many times.
GRxRasterStroke GRxPen::DotAt(const Segment& segment, double place, std::size_t dash, const GRxRasterStroke& there,
                              double shortestDash) const {
  const std::size_t last = m_dashes.size() - 1;
  const Dash &dot = m_dashes[dash], &before = m_dashes[dash > 0 ? dash - 1 : last],
             &after = m_dashes[dash < last ? dash + 1 : 0];
  const auto reachTo = [&](const Dash& other, double away) {
    const double next = place + away;
    if (!(next > 0 && next < segment.length)) return GRxRasterStroke::c_uncut;  // around a corner
    const double way = std::abs(segment.ShareAt(next) - segment.ShareAt(place)) * segment.samples;
    return (other.end - other.start < shortestDash ? way / 2 : way) + 1;
  };
  return {.from = there.from,
          .to = there.from,
          .width = there.width,
          .beforeStart = reachTo(before, before.end - dot.start - (dash > 0 ? 0 : m_period)),
          .afterEnd = reachTo(after, after.start - dot.start + (dash < last ? 0 : m_period))};
}

// A part of the line between these points.
void GRxPen::Ink(GRxRasterStroke part, const GRxRasterVertex& from, const GRxRasterVertex& to) {
  for (double* width : {&part.width, &part.widthAtEnd}) *width = std::max(*width, 1.0);  // or it would vanish
  if (!m_raster.IsSmooth()) {
    if (part.width == 1 && part.widthAtEnd == 1) {
      const bool isDot = part.from.x == part.to.x && part.from.y == part.to.y;
      return isDot ? m_raster.Square(part.from, 1) : m_raster.Line(part.from, part.to);
    }
    // With hard edges a line along rows of pixels would show its fraction of a row in its whole length or not at all,
    // by where it lies.
    if (const double apart = RowsApart(from, to); apart > 0)
      for (double* width : {&part.width, &part.widthAtEnd}) *width = std::max(std::round(*width / apart), 1.0) * apart;
  }
  m_raster.Stroke(part, m_last ? &*m_last : nullptr);
  m_last = part;
}
