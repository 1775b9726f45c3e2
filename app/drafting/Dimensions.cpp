/*
 * Lays out linear, chained, angular, radial and diameter dimensions as figures of lines,
 * arrowheads and lettering. The layouts work in lengths along one axis, straight or an arc, and
 * put the wanted place of the value on it. Span then settles where value, arrows and line ends go,
 * for straight lines and arcs alike; radial dimensions work that out themselves. Room is reserved
 * by DimensionText::Width and filled by DimensionText::Above, so the two have to agree.
 */
#include "app/drafting/Dimensions.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr double c_pi = std::numbers::pi;
constexpr double c_deviationSize = 0.7;  // of the value's height
// Lengths, and sines, up to this count as zero. Tests read !(x > c_nothing), which treats NaN as
// nothing too.
constexpr double c_nothing = 1e-9;

GRxTextStyleTemplate DeviationFont(const DraftStyle& style) {
  GRxTextStyleTemplate font = style.font;
  font.height *= static_cast<float>(c_deviationSize);
  return font;
}

bool HasRoomForArrows(double length, const DraftStyle& style) { return length >= 2.5 * style.arrowLength; }
double TailOf(const DraftStyle& style) { return 1.8 * style.arrowLength; }  // of an arrow outside

// How a dimension line is divided, in lengths along it. What is measured runs from 0 to its length.
struct Span {
  double from, to;  // of the line
  double text;      // the middle of the value
  bool arrowsAreInside;

  // With length 5, arrows 3 long, a value 10 wide and a gap of 1, the arrows turn outside with
  // tails of 5.4. A value wanted at 2 would need 12, so it goes past the nearer end, to -(5 + 1 +
  // 3) = -9, and the line runs from -14 to 10.4 to stay under it.
  Span(double length, double wantedText, double textWidth, const DraftStyle& style) : text(wantedText) {
    arrowsAreInside = HasRoomForArrows(length, style);
    const double tail = arrowsAreInside ? 0 : TailOf(style);
    const double half = textWidth / 2, clear = half + style.textGap;
    // The value never stands across an extension line, nor above an arrow outside.
    const double outside = clear + (arrowsAreInside ? 0 : style.arrowLength);
    // The test for room also keeps the bounds in the order std::clamp requires.
    if (text >= 0 && text <= length && 2 * clear <= length) text = std::clamp(text, clear, length - clear);
    else if (text < length / 2) text = std::min(text, -outside);
    else text = std::max(text, length + outside);
    from = std::min(-tail, text - half);
    to = std::max(length + tail, text + half);
  }
};

// From where the geometry ends to a little beyond the dimension line, all measured from the origin along the direction.
Figure ExtensionLine(const OlGePoint3d& origin, const OlGeVector3d& direction, const Sector::Reach& geometry,
                     double dimensionLine, const DraftStyle& style) {
  const auto between = [&](double from, double to) {
    return Figure().Line(origin + direction * from, origin + direction * to);
  };
  // A dimension line within the reach of the geometry, or within the gap beside it, gets no
  // extension line.
  if (dimensionLine > geometry.farthest + style.originGap)
    return between(geometry.farthest + style.originGap, dimensionLine + style.overshoot);
  if (dimensionLine < geometry.nearest - style.originGap)
    return between(geometry.nearest - style.originGap, dimensionLine - style.overshoot);
  return {};
}

// Line, arrows and value between two points.
Figure DimensionLine(const OlGePoint3d& start, const OlGePoint3d& end, const OlGePoint3d& place,
                     const DimensionText& text, const DraftStyle& style) {
  const OlGeVector3d along = Unit(end - start);
  const Span span(start.distanceTo(end), (place - start).dotProduct(along), text.Width(style), style);
  // Where the arrow at the end points: forward from inside the line, back towards the start from
  // outside. The other arrow mirrors it.
  const OlGeVector3d arriving = span.arrowsAreInside ? along : -along;
  return Figure()
      .Line(start + along * span.from, start + along * span.to)
      .Add(Arrowhead(start, -arriving, style))
      .Add(Arrowhead(end, arriving, style))
      .Add(text.Above(start + along * span.text, along, style));
}

Sector::Reach ReachOf(const Sector::Line& line, const OlGePoint3d& vertex, double angle) {
  // Signed distances: a line that runs through the vertex to the other side gives a negative
  // `nearest`, such as {-2, 5}.
  const double a = (line.from - vertex).dotProduct(Heading(angle)), b = (line.to - vertex).dotProduct(Heading(angle));
  return {std::min(a, b), std::max(a, b)};
}

}  // namespace

// --- Values ----------------------------------------------------------------------------------------------------------

WString NumberText(double number, int decimals) {
  const double size = std::abs(number);
  if (size < 0.1) decimals = std::max(decimals, size < 0.01 ? 4 : 3);
  const WString pattern = u"%." + Format(u"%d", decimals) + u"f";
  WString text = Format(pattern.c_str(), number);
  // Zeros go only behind a decimal point, or 100 without decimals would become 1.
  if (text.find(u'.') != WString::npos) {
    text.erase(text.find_last_not_of(u'0') + 1);
    if (text.back() == u'.') text.pop_back();
  }
  // A tiny negative number rounds to -0.0000, which the trimming leaves as -0.
  return text == u"-0" ? u"0" : text;
}

WString RadiusText(double radius) { return u"R" + NumberText(radius); }
WString DiameterText(double diameter) { return u"\u2300" + NumberText(diameter); }
WString ArcLengthText(double length) { return u"\u2312" + NumberText(length); }
WString AngleText(double radians) { return NumberText(radians * 180 / c_pi, 1) + u"\u00B0"; }

WString DeviationText(double deviation) {
  const WString text = NumberText(deviation, 3);
  // The rounded text decides as well: 0.02 gives +0.02, but 0.00001 rounds to 0 and gets no sign.
  return deviation > 0 && text != u"0" ? u"+" + text : text;
}

double DimensionText::Width(const DraftStyle& style) const {
  const GRxTextStyle small(DeviationFont(style));
  const double deviations = std::max(small.Width(upper), small.Width(lower));
  // A gap before the deviations, and one at either end for the frame, just as Above() spaces them.
  return style.TextWidth(value) + (deviations > 0 ? style.textGap + deviations : 0) + (isExact ? 2 * style.textGap : 0);
}

Figure DimensionText::Above(const OlGePoint3d& middle, const OlGeVector3d& direction, const DraftStyle& style) const {
  // `up` turns round with the text, so the value may stand on the other side than
  // LeftOf(direction). AngularDimension has to reckon with that.
  const OlGeVector3d along = Readable(Unit(direction)), up = LeftOf(along);
  const double width = Width(style), margin = isExact ? style.textGap : 0;
  const OlGePoint3d corner = middle - along * (width / 2) + up * style.lift;
  const OlGePoint3d origin = corner + (along + up) * margin;
  const OlGePoint3d behind = origin + along * (style.TextWidth(value) + style.textGap);
  const GRxTextStyleTemplate small = DeviationFont(style);

  Figure figure;
  figure.Text(value, origin, style.font, Figure::c_lowerLeft, along);
  figure.Text(lower, behind, small, Figure::c_lowerLeft, along);
  // For a value 5 high the deviations are 3.5 high, and the upper baseline lies 4.55 up.
  figure.Text(upper, behind + up * (small.height * 1.3), small, Figure::c_lowerLeft, along);
  if (isExact) {
    const OlGeVector3d across = along * width, high = up * (style.font.height + 2 * margin);
    figure.Polygon({corner, corner + across, corner + across + high, corner + high});
  }
  return figure;
}

// --- Lengths ---------------------------------------------------------------------------------------------------------

Figure LinearDimension(const OlGePoint3d& a, const OlGePoint3d& b, const OlGeVector3d& direction,
                       const OlGePoint3d& place, const DimensionText& text, const DraftStyle& style) {
  const OlGeVector3d along = Unit(direction), across = LeftOf(along);
  if (!(std::abs((b - a).dotProduct(along)) > c_nothing)) return {};
  // Moving each point across by its distance puts both on the line through `place`. For (0, 0) and
  // (30, 40), measured along x with `place` at (15, 60), these are 60 and 20: the line runs from
  // (0, 60) to (30, 60) and measures 30.
  const double fromA = (place - a).dotProduct(across), fromB = (place - b).dotProduct(across);
  return DimensionLine(a + across * fromA, b + across * fromB, place, text, style)
      .Add(ExtensionLine(a, across, {}, fromA, style))
      .Add(ExtensionLine(b, across, {}, fromB, style));
}

namespace {

// Values that stand beyond a dimension line, in as few rows as keep them apart.
class OuterValues {
 public:
  OuterValues(const OlGeVector3d& along, bool isAbove, const std::vector<DimensionText>& texts, const DraftStyle& style)
      : m_along(Readable(along)), m_isAbove(isAbove), m_style(style) {
    // One pitch serves all rows: the highest that any text reaches above its line, with lift,
    // deviations and frame. The texts are read only here, but the style is kept by reference and
    // has to outlive the object.
    for (const DimensionText& text : texts)
      m_pitch = std::max(m_pitch, text.Above({}, OlGeVector3d::kXAxis, style).Box().max.y);
  }

  Figure Add(const DimensionText& text, const OlGePoint3d& middle) {
    // Half a gap on either side keeps neighbours a full gap apart. Values 10 wide with a gap of 1,
    // centred at 0, 8 and 16, take rows 0, 1 and 0.
    const double at = (middle - OlGePoint3d()).dotProduct(m_along), half = (text.Width(m_style) + m_style.textGap) / 2;
    std::size_t row = 0;
    while (row < m_rows.size() && at - half < m_rows[row].to && at + half > m_rows[row].from) ++row;
    // With every row taken here, the value joins the last one and may overlap.
    if (row == c_mostRows) --row;
    if (row == m_rows.size()) m_rows.push_back({at - half, at + half});
    m_rows[row] = {std::min(m_rows[row].from, at - half), std::max(m_rows[row].to, at + half)};
    const double out = static_cast<double>(row + 1) * m_pitch;
    // Text stands above its middle on both sides of the line. Below, overshoot and lift are added
    // so that its top stays clear of the ends of the extension lines.
    const double up = m_isAbove ? out : -out - m_style.overshoot - m_style.lift;
    return text.Above(middle + LeftOf(m_along) * up, m_along, m_style);
  }

 private:
  static constexpr std::size_t c_mostRows = 10;  // more of them nobody can tell apart

  struct Row {
    double from, to;  // that are taken
  };

  OlGeVector3d m_along;
  bool m_isAbove;
  const DraftStyle& m_style;
  double m_pitch = 0;
  std::vector<Row> m_rows;
};

}  // namespace

Figure ChainDimension(const std::vector<OlGePoint3d>& stations, const OlGeVector3d& direction, const OlGePoint3d& place,
                      const std::vector<DimensionText>& texts, const DraftStyle& style) {
  // texts[i] belongs to the step from stations[i] to the next, so there must be at least one fewer
  // than stations. A step of no length draws nothing but still takes up its index.
  if (stations.size() < 2) return {};
  const OlGeVector3d along = Unit(direction), across = LeftOf(along);
  const auto onLine = [&](std::size_t i) { return stations[i] + across * (place - stations[i]).dotProduct(across); };
  const auto lengthOf = [&](std::size_t step) { return onLine(step).distanceTo(onLine(step + 1)); };
  const bool isAbove = (place - stations[0]).dotProduct(LeftOf(Readable(along))) >= 0;
  OuterValues outer(along, isAbove, texts, style);

  Figure chain;
  for (std::size_t step = 0; step + 1 < stations.size(); ++step) {
    const OlGePoint3d start = onLine(step), end = onLine(step + 1), middle = Midpoint(start, end);
    const double length = lengthOf(step);
    if (!(length > c_nothing)) continue;
    const bool hasArrows = HasRoomForArrows(length, style);
    // The same room that Span asks for, so LinearDimension leaves the value in the middle.
    if (hasArrows && texts[step].Width(style) + 2 * style.textGap <= length) {
      chain.Add(LinearDimension(stations[step], stations[step + 1], along, middle, texts[step], style));
      continue;
    }
    chain.Line(start, end).Add(outer.Add(texts[step], middle));
    if (hasArrows) chain.Add(Arrowhead(start, start - end, style)).Add(Arrowhead(end, end - start, style));
    for (const std::size_t i : {step, step + 1})
      chain.Add(ExtensionLine(stations[i], across, {}, (place - stations[i]).dotProduct(across), style));
  }

  // Between narrow steps there is no arrow yet, nor at the ends of the chain beside one.
  DraftStyle dot = style;
  dot.head = DraftStyle::Dot;
  const auto isNarrow = [&](std::size_t step) { return !HasRoomForArrows(lengthOf(step), style); };
  // With arrows 3 long, steps of 20, 5, 5 and 20 give one dot, at the third station; its
  // neighbours have arrows from the long steps.
  for (std::size_t i = 1; i + 1 < stations.size(); ++i)
    if (isNarrow(i - 1) && isNarrow(i)) chain.Add(Arrowhead(onLine(i), along, dot));
  const std::size_t last = stations.size() - 1;
  // The lower index of each pair is also that of the step between them.
  for (const auto& [end, next] : {std::pair(std::size_t{0}, std::size_t{1}), {last, last - 1}}) {
    const OlGeVector3d inwards = onLine(next) - onLine(end);
    if (!isNarrow(std::min(end, next)) || !(inwards.length() > c_nothing)) continue;
    chain.Add(Arrowhead(onLine(end), inwards, style)).Line(onLine(end) - Unit(inwards) * TailOf(style), onLine(end));
  }
  return chain;
}

// --- Angles ----------------------------------------------------------------------------------------------------------

std::optional<Sector> Sector::Between(const Line& a, const Line& b, const OlGePoint3d& place) {
  const OlGeVector3d u = Unit(a.to - a.from), v = Unit(b.to - b.from);
  const double sine = u.crossProduct(v).z;
  if (!(std::abs(sine) > c_nothing)) return std::nullopt;
  const OlGePoint3d vertex = a.from + u * ((b.from - a.from).crossProduct(v).z / sine);

  // The place is a sum of the two directions: the signs of its shares tell the sides.
  const OlGeVector3d towards = place - vertex;
  // For lines along x and y that cross at the origin and `place` at (-3, 2), the shares are -3 and
  // 2. So side A is turned round to 180 degrees, and side B stays at 90.
  const double sideA = AngleOf(towards.crossProduct(v).z / sine < 0 ? -u : u);
  const double sideB = AngleOf(u.crossProduct(towards).z / sine < 0 ? -v : v);
  const Reach reachA = ReachOf(a, vertex, sideA), reachB = ReachOf(b, vertex, sideB);
  // The sector starts at the side that leaves less than half a turn to the other. The reaches swap
  // with the sides, as `first` belongs to `start`.
  if (SweepFrom(sideA, sideB) < c_pi) return Sector{vertex, sideA, SweepFrom(sideA, sideB), reachA, reachB};
  return Sector{vertex, sideB, SweepFrom(sideB, sideA), reachB, reachA};
}

std::optional<Sector> Sector::At(const OlGePoint3d& vertex, const OlGePoint3d& a, const OlGePoint3d& b,
                                 const OlGePoint3d& place) {
  if (a == vertex || b == vertex) return std::nullopt;
  const double sideA = AngleOf(a - vertex), sideB = AngleOf(b - vertex);
  const Reach reachA{vertex.distanceTo(a), vertex.distanceTo(a)}, reachB{vertex.distanceTo(b), vertex.distanceTo(b)};
  // Unlike in Between, the sweep may exceed half a turn: with sides at 0 and 90 degrees and
  // `place` at 200, it starts at 90 and sweeps 270.
  if (SweepFrom(sideA, AngleOf(place - vertex)) <= SweepFrom(sideA, sideB))
    return Sector{vertex, sideA, SweepFrom(sideA, sideB), reachA, reachB};
  return Sector{vertex, sideB, SweepFrom(sideB, sideA), reachB, reachA};
}

Sector Sector::OfArc(const OlGePoint3d& centre, double radius, double start, double sweep) {
  // Equal reaches let extension lines leave the arc's ends outwards or inwards.
  return {centre, start, sweep, {radius, radius}, {radius, radius}};
}

Figure AngularDimension(const Sector& sector, const OlGePoint3d& place, const DimensionText& text,
                        const DraftStyle& style) {
  const double radius = sector.vertex.distanceTo(place), length = radius * sector.sweep;
  // This also rules out a radius of zero, by which angleAt divides.
  if (!(length > c_nothing)) return {};
  const auto angleAt = [&](double along) { return sector.start + along / radius; };
  const auto pointAt = [&](double along) { return sector.vertex + Heading(angleAt(along)) * radius; };

  // A place outside counts from the nearer side.
  const double middle = sector.start + sector.sweep / 2;
  // Counted from opposite the middle, less half a turn, the sweep becomes a signed angle. For a
  // sector from 0 to 90 degrees and `place` at 350 it is 125 - 180 = -55, so the value is wanted
  // 10 degrees before the start, not 260 past the end.
  const double wanted = length / 2 + radius * (SweepFrom(middle - c_pi, AngleOf(place - sector.vertex)) - c_pi);
  Span span(length, wanted, text.Width(style), style);

  // A value that stands inside the arc lies on a chord, and takes a wider angle there.
  const auto standsInside = [&] {
    // On the lower half of a circle, readable text has its top towards the centre. The answer
    // follows `span` as it is at the time of the call.
    const OlGeVector3d outwards = Heading(angleAt(span.text));
    return LeftOf(Readable(LeftOf(outwards))).dotProduct(outwards) < 0;
  };
  // How far a chord as long as the value lies from the centre: 40 for radius 50 and width 60. A
  // value wider than the circle gives 0.
  const double half = text.Width(style) / 2, chord = std::sqrt(std::max(radius * radius - half * half, 0.0));
  if (standsInside()) {
    // The top corners lie nearest the centre and take the widest angle. If the text reaches 8 up,
    // top is 32, and the value takes 2 * 50 * atan2(30, 32), about 75 along the arc instead of 60.
    const double top = chord - text.Above({}, OlGeVector3d::kXAxis, style).Box().max.y;
    span = Span(length, wanted, 2 * radius * std::atan2(half, top), style);
  }
  // Asked again, since the wider span may have moved the value to where it stands outside.
  const double sag = standsInside() ? radius - chord : 0;
  const OlGeVector3d outwards = Heading(angleAt(span.text)), tangent = LeftOf(outwards);

  // Arrows lie on chords too, or they would stick out of a small arc.
  const double back = span.arrowsAreInside ? style.arrowLength : -style.arrowLength;
  return Figure()
      .Arc(sector.vertex, radius, angleAt(span.from), (span.to - span.from) / radius)
      .Add(Arrowhead(pointAt(0), pointAt(0) - pointAt(back), style))
      .Add(Arrowhead(pointAt(length), pointAt(length) - pointAt(length - back), style))
      .Add(ExtensionLine(sector.vertex, Heading(sector.start), sector.first, radius, style))
      .Add(ExtensionLine(sector.vertex, Heading(sector.start + sector.sweep), sector.second, radius, style))
      .Add(text.Above(pointAt(span.text) - outwards * sag, tangent, style));
}

// --- Radii and diameters ---------------------------------------------------------------------------------------------

Figure RadialDimension(const OlGePoint3d& centre, const OlGePoint3d& tip, const OlGePoint3d& place,
                       const DimensionText& text, const DraftStyle& style) {
  const double radius = centre.distanceTo(tip);
  if (!(radius > c_nothing)) return {};
  const OlGeVector3d outwards = (tip - centre) / radius;
  const double half = text.Width(style) / 2, clear = half + style.arrowLength + style.textGap;
  const double wanted = (place - centre).dotProduct(outwards);
  const bool isInside = wanted < radius;
  // With radius 20, a value 10 wide, an arrow of 3 and a gap of 1, the middle keeps 9 from the
  // tip: wanted at 15 it moves to 11, wanted at 25 to 29.
  const double middle = isInside ? std::min(wanted, radius - clear) : std::max(wanted, radius + clear);
  // Inside, the line reaches at least to the centre, and past it when the value does.
  const double end = isInside ? std::min(0.0, middle - half) : middle + half;
  return Figure()
      .Line(tip, centre + outwards * end)
      .Add(Arrowhead(tip, isInside ? outwards : -outwards, style))
      .Add(text.Above(centre + outwards * middle, outwards, style));
}

Figure RadialDimension(const Sector& arc, const OlGePoint3d& place, const DimensionText& text,
                       const DraftStyle& style) {
  const double radius = arc.Radius(), angle = AngleOf(place - arc.vertex);
  Figure figure = RadialDimension(arc.vertex, arc.vertex + Heading(angle) * radius, place, text, style);
  // An empty figure means a radius of nothing, by which the next line would divide.
  if (figure.IsEmpty() || SweepFrom(arc.start, angle) <= arc.sweep) return figure;
  const double end = arc.start + arc.sweep, beyond = style.overshoot / radius;
  // The shorter way from an end of the arc to the tip is drawn. For an arc from 0 to 90 degrees
  // and `place` at 120 they are 30 and 240, so it carries on from 90.
  const double onwards = SweepFrom(end, angle), backwards = SweepFrom(angle, arc.start);
  return onwards < backwards ? figure.Arc(arc.vertex, radius, end, onwards + beyond)
                             : figure.Arc(arc.vertex, radius, arc.start, -backwards - beyond);
}

Figure DiameterDimension(const OlGePoint3d& centre, double radius, const OlGePoint3d& place, const DimensionText& text,
                         const DraftStyle& style) {
  if (!(radius > c_nothing)) return {};
  // The line ends on the side of `place`, so a value outside the circle stands beyond that end.
  const OlGeVector3d towards = Heading(AngleOf(place - centre)) * radius;
  return DimensionLine(centre - towards, centre + towards, place, text, style);
}
