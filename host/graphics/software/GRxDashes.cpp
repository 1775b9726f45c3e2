#include "host/graphics/software/GRxDashes.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <vector>

namespace {

constexpr double c_turn = 2 * std::numbers::pi;

double Dot(const OlGeVector2d& a, const OlGeVector2d& b) { return a.x * b.x + a.y * b.y; }
double Cross(const OlGeVector2d& a, const OlGeVector2d& b) { return a.x * b.y - a.y * b.x; }
double Length(const OlGeVector2d& way) { return std::sqrt(Dot(way, way)); }

// Upwards, but a little aside: so just one corner of a nut is the highest, and no rounding decides.
constexpr OlGeVector2d c_up{-0.17, -0.985};
double Height(const OlGePoint2d& point) { return Dot(point - OlGePoint2d(), c_up); }

// A piece as one comes by it.
struct Step {
  GRxDashedPiece* piece;
  bool isBackwards;

  const OlGePoint2d& From() const { return isBackwards ? piece->to : piece->from; }
  const OlGePoint2d& To() const { return isBackwards ? piece->from : piece->to; }
  OlGeVector3d Way() const { return isBackwards ? -piece->way : piece->way; }
  OlGeVector2d Seen() const { return To() - From(); }
  double Length() const { return ::Length(Seen()); }
  double Start() const { return isBackwards ? piece->end : piece->start; }
  double End() const { return isBackwards ? piece->start : piece->end; }
  void Place(double start, double end) const {
    piece->start = isBackwards ? end : start;
    piece->end = isBackwards ? start : end;
  }
};
using Steps = std::span<const Step>;

double LengthOf(Steps steps) {
  double length = 0;
  for (const Step& step : steps) length += step.Length();
  return length;
}

bool IsClosed(Steps steps, double closely) { return Length(steps.back().To() - steps.front().From()) <= closely; }

bool IsClockwise(Steps ring) {
  const OlGePoint2d& start = ring.front().From();
  double area = 0;
  for (const Step& step : ring) area += Cross(step.From() - start, step.To() - start);
  return area > 0;
}

void TurnRound(std::vector<Step>& steps) {
  std::ranges::reverse(steps);
  for (Step& step : steps) step.isBackwards = !step.isBackwards;
}

// Pieces of a curve are about as long as each other. The more two differ, the less they need to turn: so the end of a
// shaft begins where its side does, though that is rounded.
bool IsCorner(const Step& one, const Step& next) {
  constexpr double c_ofCurve = 0.6;  // radians
  const OlGeVector3d in = one.Way(), out = next.Way();
  const double here = in.length(), there = out.length();
  const double most = c_ofCurve * std::min(here, there) / std::max(here, there);
  const double sine = in.crossProduct(out).length(), cosine = in.dotProduct(out);
  return sine > most * cosine && std::atan2(sine, cosine) > most;  // most turn by far less
}

// Along the straight line that they are. False: they are none.
bool PlaceOnStraight(Steps steps, double closely) {
  const OlGePoint2d& start = steps.front().From();
  const auto farthest = std::ranges::max_element(steps, {}, [&](const Step& s) { return Length(s.To() - start); });
  const OlGeVector2d way = farthest->To() - start;
  const double reach = Length(way), sign = Dot(way, c_up) < 0 ? -1 : 1;
  const OlGeVector2d along{way.x / reach * sign, way.y / reach * sign};
  if (!std::ranges::all_of(steps, [&](const Step& s) { return std::abs(Cross(s.To() - start, along)) <= closely; }))
    return false;
  const auto placeOf = [&](const OlGePoint2d& point) { return Dot(point - OlGePoint2d(), along); };
  for (const Step& step : steps) step.Place(placeOf(step.From()), placeOf(step.To()));
  return true;
}

// So many times longer, the pattern fits a closed line without a joint.
double FitOf(double length, double period) { return std::max(std::round(length / period), 1.0) * period / length; }

struct Circle {
  OlGePoint2d centre;
  double radius;
};

// The one that comes nearest to all points.
Circle CircleThrough(Steps steps) {
  OlGeVector2d sum;
  for (const Step& step : steps) sum.x += step.To().x, sum.y += step.To().y;
  const auto count = static_cast<double>(steps.size());
  const OlGePoint2d middle{sum.x / count, sum.y / count};
  double xx = 0, xy = 0, yy = 0, x = 0, y = 0;
  for (const Step& step : steps) {
    const OlGeVector2d out = step.To() - middle;
    const double square = Dot(out, out);
    xx += out.x * out.x, xy += out.x * out.y, yy += out.y * out.y;
    x += out.x * square / 2, y += out.y * square / 2;
  }
  const double area = xx * yy - xy * xy;
  const OlGeVector2d toCentre{(x * yy - y * xy) / area, (y * xx - x * xy) / area};
  return {middle + toCentre, std::sqrt(Dot(toCentre, toCentre) + (xx + yy) / count)};
}

// Around the circle of which they are a part, clockwise from its highest point. False: they are no such part.
bool PlaceOnCircle(Steps steps, double period, double closely) {
  if (steps.size() < 3) return false;
  const auto [centre, radius] = CircleThrough(steps);
  const auto isOnIt = [&](const Step& step) { return std::abs(Length(step.To() - centre) - radius) <= closely; };
  if (!std::isfinite(radius) || !std::ranges::all_of(steps, isOnIt)) return false;

  const double perTurn = c_turn * radius * FitOf(c_turn * radius, period);
  const auto turnOf = [&](const OlGePoint2d& point) {
    const OlGeVector2d out = point - centre;
    return std::atan2(Cross(c_up, out), Dot(c_up, out)) / c_turn;
  };
  double turn = turnOf(steps.front().From());
  for (const Step& step : steps) {
    const double next = turnOf(step.To()), end = next + std::round(turn - next);
    step.Place(turn * perTurn, end * perTurn);
    turn = end;
  }
  return true;
}

// How long the curve is for which the pieces of a ring stand, as far as their turns tell. Coarse and fine pieces must
// agree on how many dashes it has.
std::vector<double> LengthsOnRing(Steps ring) {
  std::vector<double> lengths(ring.size());
  std::ranges::transform(ring, lengths.begin(), &Step::Length);
  std::vector<double> longer(ring.size());
  for (std::size_t i = 0, before = ring.size() - 1; i < ring.size(); before = i++) {
    if (IsCorner(ring[before], ring[i])) continue;
    const double cosine = Dot(ring[before].Seen(), ring[i].Seen()) / (lengths[before] * lengths[i]);
    const double square = (1 - cosine) * (2 + (1 - cosine) / 3);  // of the turn, nearly
    longer[before] += square / 48, longer[i] += square / 48;
  }
  for (std::size_t i = 0; i < ring.size(); ++i) lengths[i] *= 1 + longer[i];
  return lengths;
}

// Clockwise all around, from the highest corner or point.
void PlaceOnRing(std::vector<Step> steps, double period) {
  if (!IsClockwise(steps)) TurnRound(steps);
  std::ranges::rotate(steps, std::ranges::max_element(steps, {}, [](const Step& s) { return Height(s.From()); }));
  const std::vector<double> lengths = LengthsOnRing(steps);
  const Step &before = steps.back(), &first = steps.front();
  double place = 0;
  if (!IsCorner(before, first)) {  // the curve is highest beside the point
    const double top = Height(first.From()), a = lengths.back(), b = lengths.front();
    const double lowerBefore = top - Height(before.From()), lowerAfter = top - Height(first.To());
    const double beside = (lowerBefore * b * b - lowerAfter * a * a) / (2 * (lowerAfter * a + lowerBefore * b));
    if (std::isfinite(beside)) place = -std::clamp(beside, -a, b);
  }
  const double fit = FitOf(std::accumulate(lengths.begin(), lengths.end(), 0.0), period);
  for (std::size_t i = 0; i < steps.size(); ++i) {
    steps[i].Place(place * fit, (place + lengths[i]) * fit);
    place += lengths[i];
  }
}

bool PlaceOnCurve(Steps side, double period, double closely) {
  if (!IsClosed(side, closely)) return PlaceOnCircle(side, period, closely);
  PlaceOnRing({side.begin(), side.end()}, period);
  return true;
}

// A line so short that it would vanish in a gap gets the middle of a dash.
void KeepInSight(Steps line, double period, double dash) {
  double low = line.front().Start(), high = low;
  for (const Step& step : line) low = std::min(low, step.End()), high = std::max(high, step.End());
  const double gap = period - dash, middle = (low + high) / 2;
  if (high - low >= 2 * gap || std::abs(std::remainder(middle - period / 2, period)) >= gap / 2) return;
  for (const Step& step : line) step.Place(step.Start() - middle, step.End() - middle);
}

// Sides that have no place of their own go on with the dashes beside them.
void GoOn(Steps steps, const std::vector<bool>& isPlaced, bool isRing) {
  const std::size_t count = steps.size(), begin = (std::ranges::find(isPlaced, true) - isPlaced.begin()) % count;
  const double first = steps[begin].Start(), ahead = steps[begin].End() < first ? -1 : 1;
  double place = first, way = ahead;
  for (std::size_t i = begin; i < (isRing ? begin + count : count); ++i) {
    const Step& step = steps[i % count];
    if (isPlaced[i % count]) way = step.End() < step.Start() ? -1 : 1;
    else step.Place(place, place + way * step.Length());
    place = step.End();
  }
  place = first;
  for (std::size_t i = isRing ? 0 : begin; i-- > 0; place = steps[i].Start())
    steps[i].Place(place - ahead * steps[i].Length(), place);
}

}  // namespace

void GRxPlaceDashes(std::span<GRxDashedPiece> line, double period, double dash, double closely) {
  std::vector<Step> steps;
  for (GRxDashedPiece& piece : line)
    if (piece.from != piece.to) steps.push_back({&piece, false});
  if (steps.empty()) return;
  if (PlaceOnStraight(steps, closely)) return KeepInSight(steps, period, dash);

  const bool isRing = IsClosed(steps, closely);
  if (isRing ? !IsClockwise(steps) : Height(steps.front().From()) < Height(steps.back().To())) TurnRound(steps);
  const auto endOfSide = [&](std::size_t first) {
    std::size_t next = first + 1;
    while (next < steps.size() && !IsCorner(steps[next - 1], steps[next])) ++next;
    return next;
  };
  if (isRing && !IsCorner(steps.back(), steps.front())) std::ranges::rotate(steps, steps.begin() + endOfSide(0));

  std::vector<bool> isPlaced(steps.size());
  for (std::size_t first = 0, end; first < steps.size(); first = end) {
    end = endOfSide(first);
    const Steps side = std::span(steps).subspan(first, end - first);
    if (LengthOf(side) < period) continue;
    const bool hasPlace = PlaceOnStraight(side, closely) || PlaceOnCurve(side, period, closely);
    std::fill(isPlaced.begin() + first, isPlaced.begin() + end, hasPlace);
  }
  if (std::ranges::count(isPlaced, true) == 0) {
    // Bodies hand over the outline of a fine gear in several parts, which have no beginning in common.
    if (PlaceOnCircle(steps, period, period / 4)) return;
    if (isRing) return PlaceOnRing(steps, period);
  }
  GoOn(steps, isPlaced, isRing);
}
