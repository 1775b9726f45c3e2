/*
 * Builds sample sketches by code: a dimensioned bracket, a pipe route in space, a gasket traced
 * over a scan, and a linkage made of nested blocks, with a wedge that offers a slanted sketch
 * plane. The sketches are created in the document's model, and the sample objects keep references
 * to them and to some of their entities. Curves share their end points, which is what holds an
 * outline together. Coordinates are chosen so that the constraints already hold as drawn, so a
 * point that is moved has to be checked against the constraints and dimensions that use it.
 */
#include "app/sketch/SampleSketches.h"

#include "app/drafting/Figure.h"
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "host/graphics/images/GRxImage.h"
#include "host/runtime/RSeNew.h"

#include <algorithm>
#include <numbers>

namespace {

using Tie = SketchConstraint;
constexpr double c_degree = std::numbers::pi / 180;

// Points by their two coordinates.
auto PointsIn(Sketch& sketch) {
  // Holds the sketch by reference, so the function must not outlive it.
  return [&sketch](double x, double y) { return sketch.Point({x, y, 0}); };
}

OlGeMatrix3d Placed(const OlGePoint3d& at, double radians) {
  // The turn comes first and is about the figure's own origin; the move then takes that origin to
  // the given place.
  return OlGeMatrix3d::translation(at.asVector()) * OlGeMatrix3d::rotation(radians, OlGeVector3d::kZAxis);
}

// Two half circles about centres on one level, and the lines between them.
struct Slot {
  Slot(Sketch& sketch, double left, double right, double y, double radius) {
    const auto point = PointsIn(sketch);
    // Anticlockwise from the lower left. With centres at 5.8 and 8.8 on level 1.3 and radius 0.5
    // these are (5.8, 0.8), (8.8, 0.8), (8.8, 1.8) and (5.8, 1.8).
    const EntityRef a = point(left, y - radius), b = point(right, y - radius);
    const EntityRef c = point(right, y + radius), d = point(left, y + radius);
    leftCentre = point(left, y), rightCentre = point(right, y);
    lower = sketch.Line(a, b), upper = sketch.Line(c, d);
    // Arcs run anticlockwise from the first end to the second: down round the left side and up
    // round the right. With the ends swapped they would bulge into the slot.
    leftEnd = sketch.Arc(leftCentre, d, a), rightEnd = sketch.Arc(rightCentre, b, c);
    axis = sketch.ConstructionLine(leftCentre, rightCentre);
  }

  EntityRef leftCentre, rightCentre, lower, upper, leftEnd, rightEnd, axis;
};

}  // namespace

// --- The bracket -----------------------------------------------------------------------------------------------------

BracketSketch::BracketSketch(Document& document, const OlGeMatrix3d& plane)
    : sketch(*RSe::New<Sketch>(document.Model(), plane, 0.3)) {
  const auto point = PointsIn(sketch);
  // The outline goes anticlockwise from the heel at the origin. The bore is the centre of the
  // rounded corner: both the shoulder and the back are 2 away from it.
  const EntityRef heel = point(0, 0), reliefStart = point(0.9, 0), reliefEnd = point(4.1, 0), toe = point(11, 0);
  const EntityRef ridge = point(7.5, 5.5), shoulder = point(2, 5.5), back = point(0, 3.5), bore = point(2, 3.5);
  nose = point(11, 2);
  const EntityRef foot = sketch.Line(heel, reliefStart), sole = sketch.Line(reliefEnd, toe);
  // Begins and ends on points of the foot and the sole, so the relief closes the gap between these
  // two lines.
  relief = sketch.Spline({reliefStart, point(1.7, 0.9), sketch.Point({3, 0.75, 0}, true), reliefEnd});
  const EntityRef front = sketch.Line(toe, nose);
  slope = sketch.Line(nose, ridge);
  const EntityRef top = sketch.Line(ridge, shoulder), round = sketch.Arc(bore, shoulder, back);
  const EntityRef rear = sketch.Line(back, heel);

  hole = sketch.Circle(bore, 1);
  const Slot slot(sketch, 5.8, 8.8, 1.3, 0.5);
  const EntityRef window = point(6.3, 3.5), oval = sketch.Ellipse(window, point(8, 3.5), 0.8);
  // This line and the next are the legs of the three-point angle below, with the bore as its
  // vertex. The first is level and the second falls 2.2 over 3.8, which makes about 30 degrees.
  sketch.ConstructionLine(bore, window);
  sketch.ConstructionLine(bore, slot.leftCentre);
  label = sketch.Text(u"BR-104", {0.9, 1.5, 0}, 0.42);

  topIsLevel = sketch.Constrain(Tie::Horizontal, {top});
  sketch.Constrain(Tie::Perpendicular, {front, sole});
  sketch.Constrain(Tie::Vertical, {rear});
  sketch.Constrain(Tie::Tangent, {round, rear});
  // Hole and corner already share the bore as their centre; the constraint states it as well.
  sketch.Constrain(Tie::Concentric, {hole, round});
  sketch.Constrain(Tie::Parallel, {slot.upper, top});
  sketch.Constrain(Tie::Equal, {slot.leftEnd, slot.rightEnd});
  sketch.Constrain(Tie::Coincident, {reliefStart, foot});
  sketch.Constrain(Tie::Coincident, {reliefEnd, sole});

  sketch.Dimension<RDxDirectedDistance2>({heel, toe}, {5.5, -1.7, 0});
  sketch.Dimension<RDxDirectedDistance2>({toe, nose}, {12, 1, 0}, OlGeVector3d::kYAxis);
  sketch.Dimension<RDxDistance2>({slot.leftCentre, slot.rightCentre}, {7.3, -0.85, 0});
  slopeLength = sketch.Dimension<RDxDistance2>({nose, ridge}, {11.1, 5.6, 0});
  sketch.Dimension<RDxOffsetDistance2>({foot, bore}, {-1, 1.75, 0});
  sketch.Dimension<RDxOffsetDistance2>({sole, slot.axis}, {4.45, 0.65, 0});
  sketch.Dimension<RDxAngle2>({top, slope}, {9.3, 4.75, 0});
  sketch.Dimension<RDxAngle3Points2>({slot.leftCentre, bore, window}, {4.45, 2.84, 0});
  sketch.Dimension<RDxArcLength2>({round}, {-0.45, 6.35, 0});
  holeDiameter = sketch.Dimension<RDxDiameter2>({hole}, {2.2, 3.8, 0});
  sketch.Dimension<RDxRadius2>({slot.rightEnd}, {9.6, 0.75, 0});
  sketch.Dimension<RDxMajorRadius2>({oval}, {7, 3.5, 0});
  sketch.Dimension<RDxMinorRadius2>({oval}, {6.3, 4.9, 0});
}

OlGeMatrix3d AddWedge(Document& document, Part& part) {
  constexpr double c_slant = 40 * c_degree, c_face = 9.8, c_step = 1.6, c_length = 15.8, c_margin = 2.4;
  // The unit vector up the slope, about (0, 0.766, 0.643).
  const OlGeVector3d up(0, std::cos(c_slant), std::sin(c_slant));
  // The slanted face is 9.8 long and starts at height 1.6, so it covers a depth of about 7.51 and
  // ends at a height of about 7.90.
  const double depth = c_face * up.y, height = c_step + c_face * up.z;
  const MIxExtrusion wedge{{{0, 0}, {depth + 1.5, 0}, {depth + 1.5, height}, {depth, height}, {0, c_step}}, c_length};
  // Takes the profile's x to y, its y to z, and the extrusion to x.
  const OlGeMatrix3d alongX =
      OlGeMatrix3d().setCoordSystem({}, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis, OlGeVector3d::kXAxis);
  part.Add(MakeBody(document.Partition(), wedge, alongX), GRxColor(0.84f, 0.85f, 0.87f, 1));
  // The frame lies in the slanted face: x along the wedge, y up the slope and z out of the
  // material. Its origin is 2.4 in from the side and 2.2 up the face, at about (2.4, 1.69, 3.01).
  return OlGeMatrix3d().setCoordSystem(OlGePoint3d(c_margin, 0, c_step) + up * 2.2, OlGeVector3d::kXAxis, up,
                                       OlGeVector3d::kXAxis.crossProduct(up));
}

// --- The pipe --------------------------------------------------------------------------------------------------------

PipeRoute::PipeRoute(Document& document) : sketch(*RSe::New<SpaceSketch>(document.Model(), 0.42)) {
  constexpr double c_bend = 1.5;
  const OlGePoint3d corners[] = {{0, 0, 0}, {6, 0, 0}, {6, 0, 5}, {6, 7, 5}, {10, 7, 2}};
  const OlGeVector3d reader(0.5, -1, 0.7);
  std::vector<EntityRef> vertices, runs, bends;
  for (const OlGePoint3d& corner : corners) vertices.push_back(sketch.Point(corner));

  // The point where the next straight run starts; after each bend it moves on to the bend's end.
  EntityRef from = inlet = vertices.front();
  for (std::size_t i = 1; i + 1 < std::size(corners); ++i) {  // each a right angle
    // For the corner (6, 0, 0), in is +x and out is +z. The bend then starts at (4.5, 0, 0), ends
    // at (6, 0, 1.5) and has its centre at (4.5, 0, 1.5). This centre makes the arc tangent to
    // both runs only at a right angle, and a run between two bends has to be longer than 3.
    const OlGeVector3d in = Unit(corners[i] - corners[i - 1]), out = Unit(corners[i + 1] - corners[i]);
    const EntityRef start = sketch.Point(corners[i] - in * c_bend), end = sketch.Point(corners[i] + out * c_bend);
    runs.push_back(sketch.Line(from, start));
    // The cross product gives the arc's axis, so that it turns from the first run into the second
    // whatever plane they lie in.
    bends.push_back(sketch.Arc(sketch.Point(corners[i] + (out - in) * c_bend), start, end, in.crossProduct(out)));
    // The sharp corner stays as construction lines, so the corner point that the length dimensions
    // use remains joined to the pipe.
    sketch.ConstructionLine(start, vertices[i]);
    sketch.ConstructionLine(vertices[i], end);
    from = end;
  }
  firstRun = runs.front();
  const EntityRef last = sketch.Line(from, vertices.back());
  // Level through the fourth corner, as a leg for the angle dimension: the last run falls 3 over
  // 4, about 37 degrees.
  const EntityRef level = sketch.ConstructionLine(vertices[3], sketch.Point({11, 7, 5}));
  hose = sketch.Spline({vertices.back(), sketch.Point({11.3, 7, 0.7}), sketch.Point({12.3, 6.3, -0.9}),
                        sketch.Point({12.9, 5.2, -2.2})});

  sketch.Constrain(Tie::Perpendicular, {runs[0], runs[1]});
  sketch.Constrain(Tie::Tangent, {hose, last});
  firstLength = sketch.Dimension({vertices[0], vertices[1]}, {3, 0, -1.4}, reader);
  sketch.Dimension({vertices[1], vertices[2]}, {7.2, 0, 1.6}, reader);
  sketch.Dimension({vertices[2], vertices[3]}, {6, 3, 6.5}, reader);
  sketch.Dimension({vertices[3], vertices[4]}, {7.2, 7, 2.2}, reader);
  sketch.Dimension({bends[0]}, {4.8, 0, 1.2}, reader);
  sketch.Dimension({level, last}, {10.5, 7, 3.6}, reader);
}

// --- The gasket ------------------------------------------------------------------------------------------------------

namespace {

constexpr double c_scanWidth = 11, c_scanHeight = 7;
constexpr double c_middle = 2.3, c_ear = 1, c_earsAt = 3.6, c_opening = 1.5, c_boltHole = 0.45;

// Along the tangent of the middle circle and the right ear, upper side.
OlGeVector3d FlankNormal() { return Heading(std::acos((c_middle - c_ear) / c_earsAt)); }

// Negative in the material.
double DistanceToGasket(double x, double y) {
  // The gasket is symmetric about both axes, so one quarter is enough.
  const OlGeVector3d p(std::abs(x), std::abs(y), 0), normal = FlankNormal();
  const double fromEar = (p - OlGeVector3d(c_earsAt, 0, 0)).length(), along = -LeftOf(normal).dotProduct(p);
  // Measured along the flank from the middle, the point belongs to the middle circle before 0, to
  // the ear after about 3.36, and to the straight flank between.
  const double outline = along < 0                     ? p.length() - c_middle
                         : along > c_earsAt * normal.y ? fromEar - c_ear
                                                       : p.dotProduct(normal) - c_middle;
  // The largest value wins, which cuts the holes out of the outline. At (0, 2) the outline gives
  // -0.3 and the opening -0.5, so the point is in the material; at the centre the opening gives
  // 1.5, so it is outside.
  return std::max({outline, c_opening - p.length(), c_boltHole - fromEar});
}

// Cork on squared paper.
class GasketScan : public GRxImageFilter {
  void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) override {
    // Taken from the width alone, so the image must have the proportions of the scan: 11 / 440 and
    // 7 / 280 are both 0.025.
    const double pixel = c_scanWidth / width;
    for (std::int32_t i = 0; i < width * height; ++i) {
      const double x = (i % width + 0.5) * pixel - c_scanWidth / 2, y = (i / width + 0.5) * pixel - c_scanHeight / 2;
      // Blends over one pixel to each side of the edge: 1 at a pixel inside, 0.5 on the edge, 0 at
      // a pixel outside.
      const double cover = std::clamp(0.5 - DistanceToGasket(x, y) / (2 * pixel), 0.0, 1.0);
      const bool isRuled =
          std::abs(std::remainder(x, 0.5)) < pixel * 0.6 || std::abs(std::remainder(y, 0.5)) < pixel * 0.6;
      // Noise made from the pixel's index alone, so the picture is the same on each run. The
      // products are meant to wrap at 32 bits; the top byte then scales the cork's brightness
      // between 0.9 and 1.
      const auto scrambled = static_cast<std::uint32_t>(i) * 0x9e3779b1u;
      const double grain = 0.9 + 0.1 * ((scrambled ^ scrambled >> 15) * 0x85ebca6bu >> 24) / 255;
      const auto channel = [&](double cork, double paper, double rule) {
        // The factors are at most 1, so the result fits in a byte and does not spill into the next
        // channel.
        return static_cast<std::uint32_t>(255 * (cover * cork * grain + (1 - cover) * (isRuled ? rule : paper)));
      };
      pixels[i] =
          channel(0.93, 1, 0.88) | channel(0.76, 0.99, 0.92) << 8 | channel(0.55, 0.95, 0.95) << 16 | 0xFF000000;
    }
  }
};

SketchPicture ScanGasket(RSeSegment* segment) {
  SketchPicture scan;
  scan.embedded.reset(RSe::New<TGxPersistentImage>(segment));
  GRxImage* image = scan.embedded->GetNewBlankImage();
  image->SetSize(440, 280);
  GasketScan gasket;
  // The filter is a local and has to be done with its work here; the image is marked valid once it
  // has its pixels.
  image->Fill(gasket);
  scan.embedded->SetValid(true);
  // The upper left corner, which puts the picture's middle at the origin, where the traced gasket
  // has its centre.
  scan.place = OlGeMatrix3d::translation({-c_scanWidth / 2, c_scanHeight / 2, 0});
  scan.width = c_scanWidth, scan.height = c_scanHeight;
  return scan;
}

}  // namespace

TracedGasket::TracedGasket(Document& document) : sketch(*RSe::New<Sketch>(document.Model(), OlGeMatrix3d(), 0.3)) {
  picture = sketch.Picture(ScanGasket(document.Model()));
  const auto point = PointsIn(sketch);
  const OlGeVector3d n = FlankNormal();
  const EntityRef centre = point(0, 0), left = point(-c_earsAt, 0), right = point(c_earsAt, 0);
  // The two arguments are signs that choose a quarter. Both functions give the points where a
  // flank touches its circle, for (1, 1) about (0.83, 2.14) on the middle circle and (3.96, 0.93)
  // on the ear.
  const auto onMiddle = [&](double x, double y) { return point(x * n.x * c_middle, y * n.y * c_middle); };
  const auto onEar = [&](double x, double y) { return point(x * (c_earsAt + n.x * c_ear), y * n.y * c_ear); };
  // In order along the outline, anticlockwise from the lower right flank, so that the two arcs run
  // the right way.
  const EntityRef a = onMiddle(1, -1), b = onEar(1, -1), c = onEar(1, 1), d = onMiddle(1, 1), e = onMiddle(-1, 1);
  sketch.Line(a, b);
  const EntityRef ear = sketch.Arc(right, b, c), flank = sketch.Line(c, d), crown = sketch.Arc(centre, d, e);
  sketch.Line(e, sketch.Point({-c_earsAt - n.x * c_ear, n.y * c_ear, 0}, true));
  const EntityRef opening = sketch.Circle(centre, c_opening);
  sketch.Circle(right, c_boltHole);
  sketch.ConstructionLine(left, right);
  sketch.Constrain(Tie::Tangent, {flank, crown});
  sketch.Dimension<RDxDistance2>({left, right}, {0, -3, 0});
  sketch.Dimension<RDxDiameter2>({opening}, {0.5, 0.5, 0});
  sketch.Dimension<RDxRadius2>({ear}, {4.7, 1.3, 0});
}

// --- The linkage -----------------------------------------------------------------------------------------------------

namespace {

constexpr OlGePoint3d c_crankPivot{0, 0, 0}, c_crankEnd{1.2, 2.2, 0}, c_joint{6.2, 4, 0}, c_rockerPivot{7, 0, 0};

Sketch& NewPin(RSeSegment* segment) {
  Sketch& pin = *RSe::New<Sketch>(segment);
  pin.Circle(pin.Point({}), 0.22);
  return pin;
}

// Along the x axis.
Sketch& NewLink(Sketch& pin, double length) {
  // Takes the pin in place of a segment, so the link is made beside it.
  Sketch& link = *RSe::New<Sketch>(&pin);
  // The object goes away at once, but the curves it drew stay in the sketch.
  Slot(link, 0, length, 0, 0.45);
  link.Block(pin, {});
  link.Block(pin, OlGeMatrix3d::translation({length, 0, 0}));
  return link;
}

Sketch& NewStand(RSeSegment* segment) {
  Sketch& stand = *RSe::New<Sketch>(segment);
  const auto point = PointsIn(stand);
  // The tip is at the origin, so placing the stand puts its tip on the pivot.
  const EntityRef apex = point(0, 0), left = point(-0.8, -1.2), right = point(0.8, -1.2);
  stand.Line(apex, left);
  stand.Line(left, right);
  stand.Line(right, apex);
  return stand;
}

}  // namespace

// The lever's first pin is at its own origin, so at any angle it stays on the joint.
OlGeMatrix3d Linkage::LeverAt(double degrees) { return Placed(c_joint, degrees * c_degree); }

Linkage::Linkage(Document& document) : definition(*RSe::New<Sketch>(document.Model())) {
  Sketch &pin = NewPin(document.Model()), &stand = NewStand(document.Model());
  // The first pair is spelled out to give the braces after it their type. A link is drawn from the
  // origin along x with the distance as its length, so Placed puts one pin on the start and the
  // other on the end: the crank from (0, 0) to (1.2, 2.2) is about 2.51 long and turned by about
  // 61 degrees. One pin sketch serves all the links.
  for (const auto& [from, to] : {std::pair(c_crankPivot, c_crankEnd), {c_crankEnd, c_joint}, {c_rockerPivot, c_joint}})
    definition.Block(NewLink(pin, from.distanceTo(to)), Placed(from, AngleOf(to - from)));
  lever = definition.Block(NewLink(pin, 3), LeverAt(30));
  definition.Block(stand, Placed(c_crankPivot, 0));
  definition.Block(stand, Placed(c_rockerPivot, 0));
}
