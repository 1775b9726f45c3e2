/*
 * Builds two sample assemblies out of parts that are computed from a few shared dimensions. The
 * constructors first make the part documents and the inner assemblies, then place them by name and
 * keep the ids that callers need later. Parts are modelled where they are easy to place: heights
 * in the gearbox count from the underside of the housing, and the hinge is laid out around the
 * axis of its pin. A changed dimension therefore moves the matching holes, seats and placements
 * together.
 */
#include "app/assembly/SampleAssemblies.h"

#include "app/assembly/SampleParts.h"
#include "app/model/Places.h"

#include <cmath>
#include <numbers>

namespace {

using std::numbers::pi;

// The profile is a rectangle of radius and height that is turned around the axis, which is why
// both diameters are halved. Ring(1, 2, 1.5) goes from radius 0.5 to 1 and is 1.5 high.
MIxRevolution Ring(double bore, double diameter, double length) {
  return {{{bore / 2, 0}, {diameter / 2, 0}, {diameter / 2, length}, {bore / 2, length}}};
}

}  // namespace

// --- The gearbox -----------------------------------------------------------------------------------------------------

namespace {

constexpr BallBearing c_bearing{.ballCount = 10};
constexpr SpurGear c_gear{.teeth = 32, .hole = 1.2};
constexpr Flange c_cap{.diameter = 7.4,
                       .thickness = 0.6,
                       .bore = 2.1,
                       .hub = 3.4,
                       .length = 1.2,
                       .boltCircle = 6,
                       .boltHole = 0.66,
                       .recess = 3.9};  // it holds the outer race alone
constexpr HexBolt c_bolt{.diameter = 0.6, .length = 1.8, .threadLength = 1.3};
// The shafts stand at x = -4 and x = 4. Holes, caps and bolts start from these values too, so they
// stay in line.
constexpr double c_shaftsAt[] = {-Gearbox::c_centreDistance / 2, Gearbox::c_centreDistance / 2};

void MakeHousing(Workspace& workspace) {
  constexpr double x = Gearbox::c_halfLength, y = Gearbox::c_halfWidth, c_wall = 0.7, c_rim = 1.6;
  MIxExtrusion foot{Octagon(x + c_rim, y + c_rim, 0.6), Gearbox::c_floor};
  MIxExtrusion lid{Octagon(x, y, Gearbox::c_corner), Gearbox::c_top - Gearbox::c_ceiling};
  for (const double shaft : c_shaftsAt) {
    // Foot and lid get a hole as wide as the bearing, so that the outer races sit in the plates.
    for (MIxExtrusion* plate : {&foot, &lid}) plate->holes.push_back({{shaft, 0}, c_bearing.diameter / 2});
    // Two holes at the end of the foot on this shaft's side: copysign gives x the sign of the
    // shaft, so the two passes make four holes, at x = ±9.6 and y = ±5.6. They are clear of the
    // wall because its corners are cut off there.
    for (const double side : {-1, 1}) foot.holes.push_back({{std::copysign(x + 0.2, shaft), side * (y + 0.2)}, 0.55});
    for (std::int32_t i = 0; i < c_cap.boltCount; ++i) {
      // The ring of holes begins at angle 0, 3 from the shaft. The bolts in Gearbox start at the
      // same point, so both have to change together.
      const double angle = 2 * pi * i / c_cap.boltCount, radius = c_cap.boltCircle / 2;
      lid.holes.push_back({{shaft + radius * std::cos(angle), radius * std::sin(angle)}, c_bolt.diameter / 2});
    }
  }
  MIxExtrusion wall{lid.outline,
                    Gearbox::c_ceiling - Gearbox::c_floor};  // along the outside, and back along the inside
  const std::vector<OlGePoint2d> inside = Octagon(x - c_wall, y - c_wall, Gearbox::c_corner - 0.4);
  // The inner points go in backwards, so that the outline runs out along the outside and returns
  // without crossing itself. Octagon starts and ends at the front, and its closing edge there is
  // not part of the wall: this leaves the opening, 13.6 wide.
  wall.outline.insert(wall.outline.end(), inside.rbegin(), inside.rend());

  NewPart(workspace, u"housing.part", c_paint)
      .With(foot)
      .With(wall, At(0, 0, Gearbox::c_floor))
      .With(lid, At(0, 0, Gearbox::c_ceiling));
}

// Fillet welds along the outside of the wall, which stop short of its corners.
std::vector<MIxBODY> MakeBeads(const RSeRef<MIxPartition>& partition) {
  constexpr double c_leg = 0.5, c_margin = 0.25;
  const std::vector<OlGePoint2d> wall = Octagon(Gearbox::c_halfLength, Gearbox::c_halfWidth, Gearbox::c_corner);
  std::vector<MIxBODY> beads;
  // Stops before the closing edge from the last point to the first, which is the open front. Eight
  // points give seven beads.
  for (std::size_t i = 0; i + 1 < wall.size(); ++i) {
    const double dx = wall[i].x - wall[i + 1].x, dy = wall[i].y - wall[i + 1].y;
    // Read from right to left: leave the margin free, lay the extrusion down, turn it along the
    // edge, and move it to the edge's end on the foot. One leg of the triangle then points outward
    // and the other up the wall. For the edge from (9.4, -2.8) to (9.4, 2.8) the angle is -90 + 90
    // = 0 degrees, so the first leg points along +x.
    const OlGeMatrix3d backAlongWall = At(wall[i + 1].x, wall[i + 1].y, Gearbox::c_floor) *
                                       OlGeMatrix3d::rotation(std::atan2(dy, dx) + pi / 2, OlGeVector3d::kZAxis) *
                                       OlGeMatrix3d::rotation(pi / 2, OlGeVector3d::kXAxis) * At(0, 0, c_margin);
    // The margin is taken off at both ends: an edge of 5.6 gets a bead of 5.1.
    const MIxExtrusion fillet{{{0, 0}, {c_leg, 0}, {0, c_leg}}, std::hypot(dx, dy) - 2 * c_margin};
    beads.push_back(MakeBody(partition, fillet, backAlongWall));
  }
  return beads;
}

void MakeBearing(Workspace& workspace) {
  NewPart bearing(workspace, u"bearing.part", c_steel);
  bearing.With(c_bearing.InnerRace()).With(c_bearing.OuterRace());
  const double radius = c_bearing.BallDiameter() / 2;
  for (const OlGePoint3d& ball : c_bearing.BallCentres())
    bearing.Add(mix::make_torus(bearing.partition, 0, radius, At(ball.x, ball.y, ball.z - radius)));
}

// Answers the id of the gear.
std::uint32_t MakeShaft(Workspace& workspace) {
  // Heights from the bottom of the shaft: the lower bearing reaches up to 1.4, the collar to 2.1,
  // and there the gear sits. The spacer fills what remains from the top of the gear to the ceiling
  // at 4.4, where the upper bearing begins.
  constexpr double c_collar = 0.7, c_seat = Gearbox::c_floor + c_collar, c_aboveGear = c_seat + c_gear.width;
  const Shaft shaft{{{c_bearing.bore, Gearbox::c_floor},
                     {3, c_collar},
                     {c_gear.bore, Gearbox::c_ceiling - c_seat},
                     {c_bearing.bore, 3},
                     {1.6, 2.2}}};
  NewPart(workspace, u"shaft.part", c_steel).With(shaft);
  NewPart(workspace, u"gear.part", c_brass).With(c_gear);
  NewPart(workspace, u"spacer.part", c_iron).With(Ring(c_gear.bore, 3, Gearbox::c_ceiling - c_aboveGear));
  MakeBearing(workspace);

  Assembly unit = workspace.NewAssembly(u"shaft.assembly");
  unit.Place(u"shaft.part");
  unit.Place(u"spacer.part", At(0, 0, c_aboveGear));
  // Two bearings, one at height 0 in the foot and one at 4.4 in the lid.
  unit.Repeat(u"bearing.part", {}, {Repetition::Row(2, {0, 0, Gearbox::c_ceiling})});
  // Both shafts show this same inner assembly, so the id alone does not tell their gears apart;
  // the id of the shaft has to come before it.
  return unit.Place(u"gear.part", At(0, 0, c_seat));
}

}  // namespace

Gearbox::Gearbox(Workspace& workspace) : assembly(workspace.NewAssembly(c_name)) {
  MakeHousing(workspace);
  gear = MakeShaft(workspace);
  NewPart(workspace, u"cap.part", c_iron).With(c_cap);
  NewPart(workspace, u"bolt.part", c_steel).With(c_bolt);

  // Half of the angle between two teeth, 5.625 degrees for 32 teeth. With an even number of teeth,
  // two equal gears turned alike would meet tooth against tooth; this turns a gap of the second
  // towards a tooth of the first.
  const OlGeMatrix3d halfATooth = OlGeMatrix3d::rotation(pi / c_gear.teeth, OlGeVector3d::kZAxis);
  const Repetition onBoth = Repetition::Row(2, {c_centreDistance, 0, 0});
  housing = assembly.Place(u"housing.part");
  shafts[0] = assembly.Place(u"shaft.assembly", At(c_shaftsAt[0], 0, 0));
  shafts[1] = assembly.Place(u"shaft.assembly", At(c_shaftsAt[1], 0, 0) * halfATooth);
  caps = assembly.Repeat(u"cap.part", At(c_shaftsAt[0], 0, c_top), {onBoth});
  // The first bolt is at x = -4 + 3 = -1, on top of the cap at 6.4. The ring goes around the first
  // shaft, and the row repeats it at the second.
  bolts = assembly.Repeat(u"bolt.part", At(c_shaftsAt[0] + c_cap.boltCircle / 2, 0, c_top + c_cap.thickness),
                          {onBoth, Repetition::Ring(c_cap.boltCount, OlGeVector3d::kZAxis, {c_shaftsAt[0], 0, 0})});
  // The beads are made in the partition of this assembly's own document, since Weld refuses bodies
  // from another database.
  weld = assembly.Weld(MakeBeads(workspace.Find(c_name)->Partition()));
  oil = assembly.AddVirtual(u"Gear oil", {0, -c_halfWidth, c_floor});
}

// --- The hinges ------------------------------------------------------------------------------------------------------

namespace {

// The pin lies along y. A leaf has two knuckles, so that two equal leaves fit into each other.
constexpr double c_knuckle = 0.5, c_pin = 0.25, c_knuckleLength = 1.5, c_halfPin = 2 * c_knuckleLength;

// Turns z into +y, so that a shape which is modelled upward from 0 runs along the pin, beginning
// at y = `from`.
OlGeMatrix3d AlongPin(double from) { return At(0, from, 0) * OlGeMatrix3d::rotation(-pi / 2, OlGeVector3d::kXAxis); }

void MakeLeaf(Workspace& workspace) {
  constexpr double a = c_knuckleLength, b = c_halfPin, gap = c_knuckle + 0.08, c_width = 4.2, c_corner = 0.4;
  // The edge at the pin reaches x = 0 for y from -3 to -1.5 and from 0 to 1.5, where the knuckles
  // are, and steps back to 0.58 in between to clear the knuckles of the other leaf. The thickness,
  // 0.25, fills the height from the underside of the knuckle to the bore.
  const MIxExtrusion plate{{{0, -b},
                            {c_width - c_corner, -b},
                            {c_width, c_corner - b},
                            {c_width, b - c_corner},
                            {c_width - c_corner, b},
                            {gap, b},
                            {gap, a},
                            {0, a},
                            {0, 0},
                            {gap, 0},
                            {gap, -a},
                            {0, -a}},
                           c_knuckle - c_pin,
                           {{{3, -2}, 0.28}, {{2, -0.8}, 0.28}, {{2, 0.8}, 0.28}, {{3, 2}, 0.28}}};
  const MIxRevolution knuckle = Ring(2 * c_pin, 2 * c_knuckle, c_knuckleLength);
  NewPart(workspace, u"leaf.part", c_brass)
      .With(plate, At(0, 0, -c_knuckle))
      .With(knuckle, AlongPin(-b))
      .With(knuckle, AlongPin(0));
}

}  // namespace

OlGeMatrix3d Hinges::OpenedBy(double degrees) {
  // The half turn about x comes first and swaps y for -y, which brings the knuckles into the gaps
  // of the fixed leaf. The turn about the pin then opens it: at 0 degrees the leaves lie over each
  // other, at 90 the moving one stands upright, and at 180 both lie flat, side by side.
  return OlGeMatrix3d::rotation(-degrees * pi / 180, OlGeVector3d::kYAxis) *
         OlGeMatrix3d::rotation(pi, OlGeVector3d::kXAxis);
}

Hinges::Hinges(Workspace& workspace) : assembly(workspace.NewAssembly(c_name)), m_workspace(workspace) {
  constexpr double c_head = 0.25;
  MakeLeaf(workspace);
  // Begins at y = -3.25, so that the head of 0.25 ends where the knuckles begin. The shank is 6.1
  // long and sticks out 0.1 at the other end.
  NewPart(workspace, u"pin.part", c_steel)
      .With(Shaft{{{0.8, c_head}, {2 * c_pin, 2 * c_halfPin + 0.1}}, 0.05}, AlongPin(-c_halfPin - c_head));
  NewPart plate(workspace, u"plate.part", c_oak);
  // Drill needs this id to name the body it replaces within a placed plate.
  m_plateBody = plate.Add(mix::make_box(plate.partition, c_plateSize)).GetNodeId();

  Assembly hinge = workspace.NewAssembly(u"hinge.assembly");
  hinge.Place(u"leaf.part");
  hinge.Place(u"pin.part");
  movingLeaf = hinge.Place(u"leaf.part", OpenedBy(0));

  // Raised by the radius of a knuckle, so that the undersides of the fixed leaves lie at z = 0.
  for (std::int32_t i = 0; i < 3; ++i) hinges[i] = assembly.Place(u"hinge.assembly", At(8.5 * i, 0, c_knuckle));
  for (std::int32_t i = 0; i < 2; ++i) plates[i] = assembly.Place(u"plate.part", At(0.5 + 11 * i, -11.5, 0));
}

PMxBodyNode& Hinges::Drill(std::uint32_t plate, double radius) {
  // Starts from a whole plate each time, so a second call for the same plate does not add to the
  // first hole. The new body is made in the assembly's partition, not in that of the part, and
  // `plate` must be one of the ids in `plates`.
  const MIxBODY drilled = mix::make_box(m_workspace.Find(c_name)->Partition(), c_plateSize);
  mix::set_hole(drilled, radius);
  return *assembly.ReplaceBody({plate}, m_plateBody, drilled);
}
