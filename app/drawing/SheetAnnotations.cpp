/*
 * Turns the stored content of dimensions, centre lines, symbols and notes into plots of lines and
 * text. A linear dimension projects its places onto its direction, Wording makes text of the
 * result, and a drafting function draws both, so a measured value is not stored but follows its
 * places at the next Draw(). The notes with stated sizes build one string instead and hand it to
 * Remark. Draw() is const and keeps nothing between calls.
 */
#include "app/drawing/SheetAnnotations.h"

#include <algorithm>
#include <limits>

namespace sheet {
namespace {

const DraftStyle& Style() { return c_sheetStyle; }

constexpr double c_millimetres = 10;  // in a centimetre

double LengthAlong(const OlGeVector3d& direction, const OlGePoint3d& from, const OlGePoint3d& to) {
  return std::abs((to - from).dotProduct(Unit(direction)));
}

// From the point across the direction, to the line through `place`.
OlGeVector3d Across(const OlGePoint3d& point, const OlGeVector3d& direction, const OlGePoint3d& place) {
  const OlGeVector3d left = LeftOf(Unit(direction));
  // `left` enters twice, so its own sign cancels out and the result points to the side where
  // `place` is: from (1, 0) along X with place (5, 3) it is (0, 3).
  return left * (place - point).dotProduct(left);
}

Plot OnCentreLayer(Figure lines) {
  Plot plot;
  plot.On(Layer::Centre) = std::move(lines);
  return plot;
}

WString Times(std::int32_t count) { return count > 1 ? NumberText(count) + u"\u00D7 " : WString(); }
WString Deep(double depth) { return depth > 0 ? u" \u21A7" + NumberText(depth) : WString(); }

}  // namespace

// --- Dimensions ------------------------------------------------------------------------------------------------------

DimensionText Wording::Of(const WString& value) const {
  DimensionText text(prefix + value + suffix);
  text.isExact = isExact;
  // Equal and opposite deviations become one ± behind the value and its suffix; unequal ones, such
  // as +0.2 and 0, are written separately. Two zeros fail both tests and add nothing.
  if (upper != -lower) text.upper = DeviationText(upper), text.lower = DeviationText(lower);
  else if (upper != 0) text.value += u" \u00B1" + NumberText(upper, 3);
  return text;
}

// The length is divided by the scale before the break's part is added, because that part is in
// model centimetres already: 2 on paper at scale 0.5 with 3 left out is (4 + 3) * 10 = 70. A scale
// of 0 or less counts as 1.
DimensionText Wording::OfLength(double onPaper, const WString& sign) const {
  return Of(sign + NumberText((onPaper / (scale > 0 ? scale : 1) + leftOut) * c_millimetres));
}

Plot Length::Draw() const {
  return LinearDimension(from, to, direction, place, wording.OfLength(LengthAlong(direction, from, to)), Style());
}

Plot Angle::Draw() const {
  const std::optional<Sector> sector = Sector::At(vertex, first, second, place);
  // Places that give no sector draw nothing. The text goes through Of() and not OfLength(),
  // because the scale of a view does not change an angle.
  return sector ? AngularDimension(*sector, place, wording.Of(AngleText(sector->sweep)), Style()) : Figure();
}

Plot Radius::Draw() const {
  const OlGePoint3d tip = centre + Heading(AngleOf(place - centre)) * radius;
  return RadialDimension(centre, tip, place, wording.OfLength(radius, u"R"), Style());
}

Plot Diameter::Draw() const {
  return DiameterDimension(centre, radius, place, wording.OfLength(2 * radius, u"\u2300"), Style());
}

DimensionText Stations::ValueOf(const OlGePoint3d& from, const OlGePoint3d& to) const {
  const auto at = [&](const OlGePoint3d& point) { return (point - points[0]).dotProduct(Unit(direction)); };
  const auto [low, high] = std::minmax({at(from), at(to)});
  Wording across = wording;
  // The break counts only within the span, ends included, and not between two stations at one
  // place, which stay 0. With the break at 4, 10 left out and scale 1, 3 to 5 gives (2 + 10) * 10
  // = 120, and 0 to 3 gives 30.
  if (low == high || breakAt < low || breakAt > high) across.leftOut = 0;
  return across.OfLength(high - low);
}

Plot Chain::Draw() const {
  std::vector<DimensionText> texts;
  for (std::size_t i = 1; i < points.size(); ++i) texts.push_back(ValueOf(points[i - 1], points[i]));
  return ChainDimension(points, direction, place, texts, Style());
}

Plot Baselines::Draw() const {
  const OlGeVector3d along = Unit(direction);
  Figure set;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const OlGeVector3d outwards = Unit(Across(points[0], direction, place)) * (2 * Style().font.height);
    // Slides `place` along the direction to the middle of this span and keeps its distance across.
    // The first dimension then lies on the line of `place`, and each further one two text heights
    // outside the last.
    const OlGePoint3d middle = place + along * (Midpoint(points[0], points[i]) - place).dotProduct(along);
    set.Add(LinearDimension(points[0], points[i], direction, middle + outwards * (i - 1.0),
                            ValueOf(points[0], points[i]), Style()));
  }
  return set;
}

// A line to the value, which may stand aside of its point.
static Figure OrdinateLine(const OlGePoint3d& point, const OlGeVector3d& across, const OlGeVector3d& aside,
                           const WString& value) {
  const OlGeVector3d outwards = Unit(across), reading = Readable(outwards);
  const OlGePoint3d foot = point + outwards * Style().originGap, end = point + across + aside;
  Figure ordinate;
  if (aside.isZeroLength()) {
    ordinate.Line(foot, end);
  } else {
    const double reach = across.length(), last = std::min(reach / 4, Style().font.height / 2.0);
    // With a reach of 4 and a text height of 0.4, `last` is 0.2: straight to 3, slanting to 3.8,
    // straight to 4. On a short reach the first knee stays at a quarter of it.
    ordinate.Polyline({foot, point + outwards * std::max(reach / 4, reach - 5 * last), end - outwards * last, end});
  }
  return ordinate.Text(value, end + outwards * Style().textGap, Style().font,
                       reading == outwards ? Figure::c_left : Figure::c_right, reading);
}

Plot OneOrdinate::Draw() const {
  return OrdinateLine(to, Across(to, direction, place), {}, wording.OfLength(LengthAlong(direction, from, to)).value);
}

Plot Ordinates::Draw() const {
  const OlGeVector3d along = Unit(direction);
  const double pitch = Style().font.height + Style().textGap;
  std::vector<OlGePoint3d> inOrder = points;
  // Sorts a copy, since points[0] must stay the zero that ValueOf() measures from.
  std::ranges::stable_sort(inOrder, {}, [&](const OlGePoint3d& p) { return (p - points[0]).dotProduct(along); });
  Figure set;
  double next = -std::numeric_limits<double>::infinity();  // where there is room for a value
  for (const OlGePoint3d& point : inOrder) {
    // A value moves only as far as the one before it requires: offsets 0, 0.1 and 2 with a pitch
    // of 0.5 go to 0, 0.5 and 2. One that stays has an aside of exactly zero, so its line is drawn
    // straight.
    const double at = (point - points[0]).dotProduct(along), moved = std::max(at, next);
    set.Add(
        OrdinateLine(point, Across(point, direction, place), along * (moved - at), ValueOf(points[0], point).value));
    next = moved + pitch;
  }
  return set;
}

// --- Centres ---------------------------------------------------------------------------------------------------------

Plot Axis::Draw() const {
  const OlGeVector3d beyond = Unit(to - from) * Style().overshoot;
  return OnCentreLayer(Figure().Line(from - beyond, to + beyond));
}

Plot Cross::Draw() const { return CentreMark(centre, radius, Style()); }

Plot HoleCircle::Draw() const {
  if (holes.empty()) return {};
  // The first hole alone sets the radius; the others are taken to lie at the same distance.
  Plot plot = OnCentreLayer(Figure().Circle(centre, centre.distanceTo(holes.front())));
  for (const OlGePoint3d& hole : holes) {
    const OlGeVector3d half = Unit(hole - centre) * (holeRadius + Style().overshoot);
    plot.On(Layer::Annotation).Line(hole - half, hole + half);
  }
  return plot;
}

// --- Symbols and notes -----------------------------------------------------------------------------------------------

Plot Tag::Draw() const {
  DraftStyle style = Style();
  if (endsInside) style.head = DraftStyle::Dot;
  return BalloonSymbol(leader, text, shape, style);
}

Plot BoxedRemark::Draw() const {
  if (leader.empty()) return {};
  Plot plot = ToleranceFrame(leader, {text}, Style());
  plot.On(Layer::Construction).Circle(leader.front(), Style().font.height);
  return plot;
}

Plot ToleratedRemark::Draw() const {
  if (remark.leader.empty()) return {};
  Figure note = Leader(remark.leader, remark.text, Style());
  // The frame hangs below the last line of text, so a note without labels has no place for it and
  // is returned as it is.
  if (note.labels.empty()) return note;
  const OlGePoint3d lastLine = note.labels.back().origin;
  return note.Add(ToleranceFrame({lastLine - OlGeVector3d(0, 1.8 * Style().font.height, 0)}, cells, Style()));
}

Plot Drilling::Draw() const {
  // Reads in the order count, diameter, fit, depth. A count of 1, an empty fit and a depth of 0
  // leave no trace, not even a space.
  return Remark{leader, Times(count) + DiameterText(diameter) + (fit.empty() ? u"" : u" ") + fit + Deep(depth)}.Draw();
}

Plot Thread::Draw() const {
  return Remark{leader, u"M" + NumberText(diameter) + u"\u00D7" + NumberText(pitch) + (fit.empty() ? u"" : u"-") + fit}
      .Draw();
}

Plot Chamfer::Draw() const { return Remark{leader, NumberText(size) + u"\u00D7" + AngleText(angle)}.Draw(); }

Plot Bend::Draw() const {
  // The sign goes into the word, so the angle is written without it; 0 reads as up.
  return Remark{leader, (angle < 0 ? u"Down " : u"Up ") + AngleText(std::abs(angle)) + u" " + RadiusText(radius)}
      .Draw();
}

Plot Punch::Draw() const { return Remark{leader, tool + Deep(depth)}.Draw(); }

}  // namespace sheet
