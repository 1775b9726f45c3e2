/*
 * Turns the dimensions of machine parts into outlines to extrude and profiles to revolve, the
 * latter as pairs of radius and height. The Shape methods only compute points; the MakeBody
 * functions pass them to the modeller and, for bolts and nuts, then put threads on the cylinders.
 * Profiles go through Chamfered on the way, which needs them counter-clockwise.
 */
#include "app/model/MachineParts.h"

#include "host/framework/model/NMxThreadUtil.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/mix.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using Polygon = std::vector<OlGePoint2d>;
constexpr double c_pi = std::numbers::pi;

OlGePoint2d Polar(double radius, double angle) { return {radius * std::cos(angle), radius * std::sin(angle)}; }

std::vector<MIxHole> RingOfHoles(std::int32_t count, double circle, double hole) {
  std::vector<MIxHole> holes;
  // Circle and hole are diameters, halved here. The first hole lies on the x axis, and a count of
  // 0 gives none.
  for (std::int32_t i = 0; i < count; ++i) holes.push_back({Polar(circle / 2, 2 * c_pi * i / count), hole / 2});
  return holes;
}

// Breaks the square outer corners of a counter-clockwise profile, where its sides are long enough.
Polygon Chamfered(const Polygon& profile, double size) {
  Polygon chamfered;
  for (std::size_t i = 0, count = profile.size(); i < count; ++i) {
    const OlGePoint2d& corner = profile[i];
    const OlGeVector2d in = corner - profile[(i + count - 1) % count], out = profile[(i + 1) % count] - corner;
    const double before = std::hypot(in.x, in.y), after = std::hypot(out.x, out.y);
    // The cross product is both lengths times the sine of the turn, so this takes left turns of
    // about 82 to 98 degrees. Inner corners turn right and stay sharp. A repeated point has length
    // 0 and fails as well, which keeps the divisions below from dividing by 0.
    const bool isSquare = in.x * out.y - in.y * out.x > 0.99 * before * after;
    // Corners on the axis stay. A side may lose one size at each end, hence the 2.1. With size 1,
    // the corner (5, 0) between (0, 0) and (5, 10) becomes (4, 0) and (5, 1).
    if (size > 0 && corner.x > 0 && isSquare && std::min(before, after) > 2.1 * size) {
      chamfered.push_back({corner.x - in.x / before * size, corner.y - in.y / before * size});
      chamfered.push_back({corner.x + out.x / after * size, corner.y + out.y / after * size});
    } else {
      chamfered.push_back(corner);
    }
  }
  return chamfered;
}

// Bolts and nuts have the proportions of M8.
double PitchOf(double diameter) { return diameter * 1.25 / 8; }

Polygon HexagonFor(double diameter) {
  const double acrossFlats = diameter * 13 / 8;
  Polygon hexagon;
  // A hexagon's corners lie at its width across flats divided by the root of 3: diameter 8 gives
  // 13 across flats and corners at 7.51.
  for (int i = 0; i < 6; ++i) hexagon.push_back(Polar(acrossFlats / std::numbers::sqrt3, c_pi * i / 3));
  return hexagon;
}

// On the body's cylinder, downwards from that height.
MIxBODY Threaded(const MIxBODY& body, double diameter, const OlGeMatrix3d& place, double from) {
  for (const MIxFACE& face : mix::get_all_faces(body))
    if (mix::is_CylindricalFace(face))
      NMxThreadUtil::SetThreads(
          face,
          {{PitchOf(diameter), 1, place * OlGePoint3d(0, 0, from), place * -OlGeVector3d::kZAxis, {}, {}, true, true}});
  return body;
}

// The race between its seat and the balls. The sides of its groove are tangents of a ball.
MIxRevolution Race(const BallBearing& bearing, double seat) {
  constexpr int c_sides = 5;
  constexpr double c_groove = 2 * c_pi / 3, c_step = c_groove / c_sides;
  // The track is the radius on which the balls' centres run, midway between the bore's and the
  // outer radius: 7.5 for 8 and 22. The groove is hollowed towards the seat, so inwards for the
  // inner race.
  const double track = (bearing.bore + bearing.diameter) / 4, towardsSeat = seat < track ? -1 : 1;
  Polygon groove;
  for (int i = 0; i <= c_sides; ++i) {
    // Five chords of 24 degrees cover 120. Their ends lie at the ball's radius divided by
    // cos(12°), about 1.022 times as far out, so that the middle of each chord touches the ball.
    const OlGePoint2d offset = Polar(bearing.BallDiameter() / 2 / std::cos(c_step / 2), i * c_step - c_groove / 2);
    groove.push_back({track + towardsSeat * offset.x, bearing.width / 2 + offset.y});
  }
  const double shoulder = groove.front().x;
  Polygon profile{{seat, 0}, {shoulder, 0}};
  profile.insert(profile.end(), groove.begin(), groove.end());
  profile.insert(profile.end(), {{shoulder, bearing.width}, {seat, bearing.width}});
  // The points run counter-clockwise for the inner race but clockwise for the outer one, whose
  // seat is on the other side, and Chamfered would find no outer corners there.
  if (MIxIsClockwise(profile)) std::ranges::reverse(profile);
  return {Chamfered(profile, 0.04 * bearing.width)};
}

}  // namespace

MIxExtrusion Bracket::Shape() const {
  // With tan(22.5°), the points (head, corner) and (corner, head) and their mirror images are
  // corners of a regular octagon around the bore.
  const double head = bore / 2 + wall, corner = head * std::tan(c_pi / 8), sole = -centreHeight;
  const double toe = footLength / 2, instep = sole + footHeight, ankle = head + wall * 2 / 3, relief = footHeight / 4;
  Polygon outline{{head - relief, sole + relief},
                  {head, sole},
                  {toe, sole},
                  {toe, instep},
                  {ankle, instep},
                  {head, corner},
                  {corner, head}};
  // Mirrors the right half from its last point back to its first, so that the outline goes on in
  // the same direction. The condition tests before it decrements, as the unsigned index cannot go
  // below 0.
  for (std::size_t i = outline.size(); i-- > 0;) outline.push_back({-outline[i].x, outline[i].y});
  return {.outline = outline,
          .height = width,
          .holes = {{{0, 0}, bore / 2}},
          .crossHoles = {{{-boltSpacing / 2, width / 2}, boltHole / 2}, {{boltSpacing / 2, width / 2}, boltHole / 2}}};
}

MIxRevolution Flange::Shape() const {
  Polygon profile{{bore / 2, 0},        {diameter / 2, 0}, {diameter / 2, thickness},
                  {hub / 2, thickness}, {hub / 2, length}, {bore / 2, length}};
  if (recess > bore) {
    // Cuts a step into the lower inner corner. Bore 10, recess 20 and depth 2 give (5, 2), (10,
    // 2), (10, 0) in place of (5, 0). A recess no wider than the bore is left out.
    profile.front().y = recessDepth;
    profile.insert(profile.begin() + 1, {{recess / 2, recessDepth}, {recess / 2, 0}});
  }
  return {Chamfered(profile, chamfer), RingOfHoles(boltCount, boltCircle, boltHole)};
}

double Shaft::StartOf(std::size_t step) const {
  double z = 0;
  // A step past the last counts as the end, so StartOf(steps.size()) is the whole length.
  for (std::size_t i = 0; i < std::min(step, steps.size()); ++i) z += steps[i].length;
  return z;
}

MIxRevolution Shaft::Shape() const {
  Polygon profile{{0, 0}};
  for (const Step& step : steps) {
    const OlGePoint2d start{step.diameter / 2, profile.back().y};
    // Neighbouring steps of the same diameter would repeat the point.
    if (start != profile.back()) profile.push_back(start);
    profile.push_back({start.x, start.y + step.length});
  }
  profile.push_back({0, profile.back().y});
  return {Chamfered(profile, chamfer)};
}

MIxRevolution Bush::Shape() const {
  const Polygon profile{
      {bore / 2, 0},          {collar / 2, 0},   {collar / 2, collarLength}, {diameter / 2, collarLength},
      {diameter / 2, length}, {bore / 2, length}};
  return {Chamfered(profile, chamfer)};
}

MIxExtrusion HexBolt::Shape() const {
  // The tip is broken by 0.7 of the pitch, 0.875 for diameter 8.
  const double radius = diameter / 2, chamfer = 0.7 * PitchOf(diameter);
  return {.outline = HexagonFor(diameter),
          .height = HeadHeight(),
          .stud = {{radius, 0}, {radius, length - chamfer}, {radius - chamfer, length}, {0, length}}};
}

MIxExtrusion HexNut::Shape() const { return {HexagonFor(diameter), Height(), {{{0, 0}, diameter / 2}}}; }

// A flank is two chords of its involute, which meet on the pitch circle.
MIxExtrusion SpurGear::Shape() const {
  constexpr double c_pressureAngle = c_pi / 9;
  const double pitch = PitchDiameter() / 2, base = pitch * std::cos(c_pressureAngle);
  const double root = pitch - 1.25 * module, tip = pitch + module;
  const auto involute = [](double angle) { return std::tan(angle) - angle; };
  const auto halfTooth = [&](double radius) {
    // Half the tooth's angle at that radius. On the pitch circle the two involutes cancel and a
    // quarter of the tooth spacing is left, 4.5 degrees for 20 teeth. Inside the base circle there
    // is no involute; the limit of 1 keeps acos defined and the angle constant there.
    return c_pi / 2 / teeth + involute(c_pressureAngle) - involute(std::acos(std::min(base / radius, 1.0)));
  };
  Polygon outline;
  for (std::int32_t tooth = 0; tooth < teeth; ++tooth) {
    const double middle = 2 * c_pi * tooth / teeth;
    // Up one flank and down the other, so that the outline runs counter-clockwise and a straight
    // line along the root leads to the next tooth.
    for (const double radius : {root, pitch, tip}) outline.push_back(Polar(radius, middle - halfTooth(radius)));
    for (const double radius : {tip, pitch, root}) outline.push_back(Polar(radius, middle + halfTooth(radius)));
  }
  // As a diameter, root + bore / 2 puts the holes midway between the bore and the root circle.
  std::vector<MIxHole> holes = RingOfHoles(holeCount, root + bore / 2, hole);
  holes.insert(holes.begin(), {{0, 0}, bore / 2});
  return {outline, width, holes};
}

MIxRevolution BallBearing::InnerRace() const { return Race(*this, bore / 2); }
MIxRevolution BallBearing::OuterRace() const { return Race(*this, diameter / 2); }

std::vector<OlGePoint3d> BallBearing::BallCentres() const {
  std::vector<OlGePoint3d> centres;
  // Only the centres are used. This diameter is twice the track in Race, so the balls sit in the
  // grooves.
  for (const MIxHole& ball : RingOfHoles(ballCount, (bore + diameter) / 2, BallDiameter()))
    centres.push_back({ball.centre.x, ball.centre.y, width / 2});
  return centres;
}

MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const MIxExtrusion& shape, const OlGeMatrix3d& place) {
  return mix::make_extrusion(partition, shape, place);
}

MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const MIxRevolution& shape, const OlGeMatrix3d& place) {
  return mix::make_revolution(partition, shape, place);
}

MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const HexBolt& bolt, const OlGeMatrix3d& place) {
  OlGeMatrix3d headUp;
  // Turns the bolt over: the extrusion starts at the top of the head and runs down, so the
  // underside of the head lies at z = 0 of the place and the stud below it. Flipping y along with
  // z keeps the system right-handed.
  headUp.setCoordSystem({0, 0, bolt.HeadHeight()}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1});
  // The thread begins where the plain shank ends: length 30 with 20 of thread starts at -10 and
  // runs down to the tip.
  return Threaded(MakeBody(partition, bolt.Shape(), place * headUp), bolt.diameter, place,
                  bolt.threadLength - bolt.length);
}

MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const HexNut& nut, const OlGeMatrix3d& place) {
  // A nut is threaded from its top face downwards.
  return Threaded(MakeBody(partition, nut.Shape(), place), nut.diameter, place, nut.Height());
}
