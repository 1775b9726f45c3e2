/*
 * Composes the symbols of technical drawings from lines, circles, fills and texts, with sizes
 * taken from the text height and gaps of the style. The functions that take a leader place the
 * symbol at its last point and let its last stretch decide the side or edge at which the two meet.
 * Frames and weld lines start at that point, while balloons and datum targets are centred on it
 * and have the leader cut back to their outline. Nothing is kept between calls.
 */
#include "app/drafting/Symbols.h"

#include <algorithm>
#include <array>
#include <numbers>

namespace {

// A single point or a last stretch that is exactly vertical counts as heading right.
bool HeadsLeft(const LeaderPoints& leader) {
  return leader.size() > 1 && leader.back().x < leader[leader.size() - 2].x;
}

// Without its last so much.
Figure Shortened(LeaderPoints leader, double by, const DraftStyle& style) {
  if (leader.size() < 2) return {};
  const OlGeVector3d last = leader.back() - leader[leader.size() - 2];
  // A last stretch that is no longer than the cut goes altogether. If that leaves one point,
  // LeaderLine draws nothing, not even the head.
  if (last.length() > by) leader.back() = leader.back() - Unit(last) * by;
  else leader.pop_back();
  return LeaderLine(leader, style);
}

// On a reference line along x through the origin, one unit wide and high.
Figure WeldSign(WeldSeam::EShape shape) {
  switch (shape) {
    case WeldSeam::Fillet:
      return Figure().Polyline({{0, 0, 0}, {0, 1, 0}, {1, 0, 0}});
    case WeldSeam::SquareButt:
      return Figure().Line({0.25, 0, 0}, {0.25, 1, 0}).Line({0.75, 0, 0}, {0.75, 1, 0});
    case WeldSeam::SingleV:
      return Figure().Polyline({{0, 1, 0}, {0.5, 0, 0}, {1, 1, 0}});
    case WeldSeam::Bevel:
      return Figure().Polyline({{0.1, 1, 0}, {0.1, 0, 0}, {1, 1, 0}});
    case WeldSeam::Plug:
      return Figure().Polyline({{0, 0, 0}, {0, 0.6, 0}, {1, 0.6, 0}, {1, 0, 0}});
    case WeldSeam::Spot:
      return Figure().Circle({0.5, 0.5, 0}, 0.5);
  }
  return {};
}

// Size, sign and length, from `start` along a line, on which they stand or from which they hang.
Figure SeamOn(const OlGePoint3d& start, bool hangs, const WeldSeam& seam, const DraftStyle& style) {
  const double sign = style.font.height * 1.25, gap = style.textGap;
  // The sign begins where the size text ends, plus a gap; an empty size still leaves that gap.
  const OlGePoint3d at = start + OlGeVector3d(style.TextWidth(seam.size) + gap, 0, 0);
  // Text places are baselines: hanging text goes down by its own height as well, so that its top,
  // not its foot, is one gap from the line.
  const OlGeVector3d toBaseline(0, hangs ? -gap - style.font.height : gap, 0);
  Figure figure = WeldSign(seam.shape);
  // Scales the unit sign to its place. Only y is mirrored when it hangs, so a fillet keeps its
  // upright side on the left either way.
  for (std::vector<OlGePoint3d>& line : figure.lines)
    for (OlGePoint3d& point : line) point = at + OlGeVector3d(point.x, hangs ? -point.y : point.y, 0) * sign;
  return figure.Text(seam.size, start + toBaseline, style.font)
      .Text(seam.length, at + toBaseline + OlGeVector3d(sign + gap, 0, 0), style.font);
}

Figure DashedLine(const OlGePoint3d& from, const OlGePoint3d& to) {
  constexpr int c_dashes = 6;
  // A dash fills 0.7 of a period, so the sixth ends after 5 + 0.7 = 5.7 periods. Dividing by 6 -
  // 0.3 makes that end fall exactly on `to`.
  const OlGeVector3d period = (to - from) / (c_dashes - 0.3);
  Figure line;
  for (int i = 0; i < c_dashes; ++i) line.Line(from + period * i, from + period * (i + 0.7));
  return line;
}

}  // namespace

// --- Geometric tolerances --------------------------------------------------------------------------------------------

Figure ToleranceFrame(const LeaderPoints& leader, const std::vector<WString>& cells, const DraftStyle& style) {
  if (leader.empty()) return {};
  const double height = 2 * style.font.height;
  // Holds one edge more than there are cells: cell i lies between edges[i] and edges[i + 1]. A
  // cell is at least as wide as it is high, so a lone letter gets a square.
  std::vector<double> edges{0};
  for (const WString& cell : cells)
    edges.push_back(edges.back() + std::max(height, style.TextWidth(cell) + 2 * style.textGap));
  // When the leader heads left, the frame is moved back by its whole width, so that the leader
  // meets its right edge.
  const OlGePoint3d left = leader.back() - OlGeVector3d(HeadsLeft(leader) ? edges.back() : 0, 0, 0);
  // `up` counts half heights from the middle of the row: -1 is the lower edge, 1 the upper one.
  const auto at = [&](double along, double up) { return left + OlGeVector3d(along, up * height / 2, 0); };

  Figure frame = LeaderLine(leader, style).Rectangle(at(0, -1), at(edges.back(), 1));
  for (std::size_t i = 0; i < cells.size(); ++i) {
    if (i > 0) frame.Line(at(edges[i], -1), at(edges[i], 1));
    frame.Text(cells[i], at((edges[i] + edges[i + 1]) / 2, 0), style.font, Figure::c_centre);
  }
  return frame;
}

Figure DatumSymbol(const OlGePoint3d& foot, const OlGePoint3d& box, const WString& letter, const DraftStyle& style) {
  // Without a distance between the two there is no direction for the triangle to point in.
  if (foot == box) return {};
  const double half = style.font.height;
  const OlGeVector3d away = Unit(box - foot), aside = LeftOf(away) * (half / 2), corner(half, half, 0);
  // The box stays level whatever the direction, so its centre must lie farther off on a slant for
  // its border to pass through `box`. For a direction of (0.6, 0.8) the distance is half / 0.8 =
  // 1.25 halves, which puts the centre 0.75 across and exactly one half up.
  const OlGePoint3d centre = box + away * (half / std::max(std::abs(away.x), std::abs(away.y)));
  // The triangle is as wide as `half` and 0.866 times as high, which makes its sides equal.
  return Figure()
      .Fill(std::array{foot + aside, foot - aside, foot + away * (half * 0.866)})
      .Line(foot, box)
      .Rectangle(centre - corner, centre + corner)
      .Text(letter, centre, style.font, Figure::c_centre);
}

Figure DatumTargetSymbol(const LeaderPoints& leader, const WString& area, const WString& name,
                         const DraftStyle& style) {
  if (leader.empty()) return {};
  const double height = style.font.height, radius = 2 * height;
  const OlGePoint3d centre = leader.back();
  const OlGeVector3d across(radius, 0, 0), up(0, 0.8 * height, 0), arm = Heading(std::numbers::pi / 4) * (0.6 * height);
  // The leader's head is dropped on a copy, so the caller's style stays as it is.
  DraftStyle headless = style;
  headless.head = DraftStyle::NoHead;
  Figure symbol = Shortened(leader, radius, headless).Circle(centre, radius).Line(centre - across, centre + across);
  // The cross marks the leader's first point, so a symbol without a leader line gets none.
  if (leader.size() > 1 && area.empty())
    for (const OlGeVector3d& half : {arm, LeftOf(arm)}) symbol.Line(leader[0] - half, leader[0] + half);
  return symbol.Text(area, centre + up, style.font, Figure::c_centre)
      .Text(name, centre - up, style.font, Figure::c_centre);
}

// --- Surfaces and welds ----------------------------------------------------------------------------------------------

Figure SurfaceSymbol(const OlGePoint3d& tip, const OlGeVector3d& outwards, SurfaceProcess process,
                     const WString& requirement, const DraftStyle& style) {
  // `right` is a quarter turn clockwise from `up`, so the whole symbol turns with the surface.
  const OlGeVector3d up = Unit(outwards), right = -LeftOf(up);
  // The legs lean 30 degrees from the upright. The short one ends at `low`, the long one at
  // `high`, where the bar for the requirement begins.
  const double low = 1.4 * style.font.height, high = 3 * style.font.height, slant = std::tan(std::numbers::pi / 6);
  const auto at = [&](double along, double above) { return tip + right * along + up * above; };
  const double bar = requirement.empty() ? 0 : style.TextWidth(requirement) + 1.5 * style.textGap;

  Figure symbol;
  symbol.Polyline({at(-low * slant, low), tip, at(high * slant, high)});
  symbol.Line(at(high * slant, high), at(high * slant + bar, high));
  if (process == SurfaceProcess::Machined) symbol.Line(at(-low * slant, low), at(low * slant, low));
  // With the bar at `low` the legs would form a triangle of equal sides. A circle at two thirds of
  // its height with a third as radius touches both legs and reaches that level.
  if (process == SurfaceProcess::NotMachined) symbol.Circle(at(0, low * 2 / 3), low / 3);
  return symbol.Text(requirement, at(high * slant + bar / 2, high - style.textGap - style.font.height / 2), style.font,
                     Figure::c_centre, Readable(right));
}

Figure GeneralSurfaceSymbol(const OlGePoint3d& tip, SurfaceProcess process, const WString& requirement,
                            const DraftStyle& style) {
  constexpr double c_bend = std::numbers::pi / 6;  // of half a bracket
  Figure bare = SurfaceSymbol({}, OlGeVector3d::kYAxis, SurfaceProcess::Any, {}, style);
  const BBox box = bare.Box();
  // Each bracket is an arc of 60 degrees. Its half height is radius * sin(30 degrees) = middle +
  // gap, so its ends reach one gap above and below the bare symbol.
  const double gap = style.textGap, middle = box.max.y / 2, radius = (middle + gap) / std::sin(c_bend);
  // Places the arc centres so that the ends of the brackets stand one gap outside the box, and
  // their middles bulge farther out.
  const double inwards = radius * std::cos(c_bend) - gap;
  bare.Arc({box.min.x + inwards, middle, 0}, radius, std::numbers::pi - c_bend, 2 * c_bend)
      .Arc({box.max.x - inwards, middle, 0}, radius, -c_bend, 2 * c_bend);

  Figure symbol = SurfaceSymbol(tip, OlGeVector3d::kYAxis, process, requirement, style);
  // Both boxes are measured after drawing, the bare one with its brackets. The shift leaves two
  // gaps between the symbols and brings their tips level.
  const OlGeVector3d behind(symbol.Box().max.x + 2 * gap - bare.Box().min.x, tip.y, 0);
  return symbol.Add(bare.TransformBy(OlGeMatrix3d::translation(behind)));
}

Figure WeldSymbol(const LeaderPoints& leader, const WeldSeam& seam, const DraftStyle& style) {
  if (leader.empty()) return {};
  const double height = style.font.height, margin = 1.2 * height;
  // The seam is laid out once at the origin just to learn its width; the line gets a margin at
  // either end of it.
  const double length = 2 * margin + SeamOn({}, false, seam, style).Box().max.x;
  const OlGeVector3d onwards(HeadsLeft(leader) ? -1 : 1, 0, 0), up = OlGeVector3d::kYAxis;
  const OlGePoint3d knee = leader.back(), end = knee + onwards * length;
  // Seams read from left to right, so on a line that leads left they start from its far end.
  const OlGePoint3d start = (onwards.x < 0 ? end : knee) + OlGeVector3d(margin, 0, 0);

  // What is on the arrow's side stands on the solid line. The dashed one is for the other side, unless both are alike.
  Figure symbol = LeaderLine(leader, style).Line(knee, end);
  const OlGeVector3d toDashed = up * (seam.sides == WeldSeam::BothSides ? 0 : -0.35 * height);
  if (seam.sides != WeldSeam::BothSides)
    symbol.Add(DashedLine(knee + toDashed + onwards * (0.8 * height), end + toDashed));
  if (seam.sides != WeldSeam::OtherSide) symbol.Add(SeamOn(start, false, seam, style));
  // For both sides toDashed is zero, so this seam hangs from the solid line, as a mirror image of
  // the one above.
  if (seam.sides != WeldSeam::ArrowSide) symbol.Add(SeamOn(start + toDashed, true, seam, style));

  if (seam.isAllAround) symbol.Circle(knee, height / 2);
  if (seam.isOnSite) {
    // The flag for site welds: a pole on the knee and a triangle at its top that points the way
    // the line leads.
    const OlGePoint3d top = knee + up * (2.4 * height);
    symbol.Line(knee, top).Fill(std::array{top, top - up * (0.8 * height), top + (onwards - up * 0.4) * height});
  }
  if (seam.process.empty()) return symbol;
  return symbol.Polyline({end + (onwards + up) * height, end, end + (onwards - up) * height})
      .Text(seam.process, end + onwards * height, style.font, onwards.x < 0 ? Figure::c_right : Figure::c_left);
}

// --- Balloons and tags -----------------------------------------------------------------------------------------------

Figure BalloonSymbol(const LeaderPoints& leader, const WString& text, BalloonShape shape, const DraftStyle& style) {
  if (leader.empty()) return {};
  const OlGePoint3d centre = leader.back();
  // Half the diagonal of the text, and a little more: a circle of this radius holds the lettering
  // whole.
  const double snug = std::hypot(style.TextWidth(text), style.font.height) / 2 + style.textGap / 2;
  const bool isTight = shape == BalloonShape::None || shape == BalloonShape::Triangle;
  // The lower limit gives short texts, such as item numbers of one digit, balloons of equal size.
  const double radius = isTight ? snug : std::max(snug, 1.15 * style.font.height);  // of the circle inside the shape
  const int sides = shape == BalloonShape::Square     ? 4
                    : shape == BalloonShape::Triangle ? 3
                    : shape == BalloonShape::Hexagon  ? 6
                                                      : 0;

  // Each polygon stands on one of its sides; the leader ends on the first that it meets.
  Figure balloon;
  const OlGeVector3d back = leader.size() > 1 ? Unit(leader[leader.size() - 2] - centre) : OlGeVector3d::kXAxis;
  // The outline lies at radius / facing from the centre, where facing is the largest cosine
  // between the leader and a side's normal. It cannot fall below 0.5, which a triangle has at its
  // corners; a circle has 1 throughout. A square met at 45 degrees gives 0.707, so the leader
  // stops at 1.414 radii, on the corner.
  double facing = sides ? 0.5 : 1;
  std::vector<OlGePoint3d> corners;
  for (int i = 0; i < sides; ++i) {
    const double normal = -std::numbers::pi / 2 + 2 * std::numbers::pi * i / sides;
    facing = std::max(facing, Heading(normal).dotProduct(back));
    // Corners lie between two normals, at radius / cos(pi / sides): twice the radius for a
    // triangle.
    corners.push_back(centre +
                      Heading(normal + std::numbers::pi / sides) * (radius / std::cos(std::numbers::pi / sides)));
  }
  if (shape == BalloonShape::Circle) balloon.Circle(centre, radius);
  return balloon.Polygon(corners)
      .Add(Shortened(leader, radius / facing, style))
      .Text(text, centre, style.font, Figure::c_centre);
}
