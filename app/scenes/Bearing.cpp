/*
 * Builds a shaft with a pinion in two ball bearings, inside a housing bolted to a plate, and draws
 * it twice: with a see-through housing and with a quarter cut out. Heights are derived from a few
 * shared constants, with z = 0 where the housing meets the plate, so that neighbouring bodies
 * touch. While the bodies are added, those that a section may cut are noted in a list, which
 * CutOutQuarter goes through later.
 */
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

namespace {

constexpr GRxColor c_paint{0.3f, 0.54f, 0.8f, 1}, c_glass{0.3f, 0.54f, 0.8f, 0.3f}, c_iron{0.62f, 0.66f, 0.7f, 1};
constexpr GRxColor c_brass{0.88f, 0.68f, 0.32f, 1}, c_steel{0.8f, 0.82f, 0.85f, 1}, c_ball{0.92f, 0.45f, 0.25f, 1};

constexpr BallBearing c_bearing{.ballCount = 10};
constexpr double c_top = 5.2, c_upperSeat = c_top - c_bearing.width;  // of the housing, which stands on z = 0
constexpr double c_foot = 0.8, c_basePlate = 1.2, c_boltCircle = 4.1;
constexpr OlGePoint2d c_bolts[] = {{c_boltCircle, 0}, {0, c_boltCircle}, {-c_boltCircle, 0}, {0, -c_boltCircle}};

OlGeMatrix3d AtHeight(double z, const OlGePoint2d& place = {}) {
  return OlGeMatrix3d::translation({place.x, place.y, z});
}

std::vector<MIxHole> BoltHoles(double diameter) {
  std::vector<MIxHole> holes;
  // A hole takes a radius, hence the half.
  for (const OlGePoint2d& bolt : c_bolts) holes.push_back({bolt, diameter / 2});
  return holes;
}

// A pinion shaft in two ball bearings, in a housing that is bolted to a plate. Bodies touch but never overlap.
class BearingUnit : public Part {
 public:
  BearingUnit(Document& document, const GRxColor& housing) : Part(document), m_partition(document.Partition()) {
    AddPlate();
    AddHousing(housing);
    // The lower bearing starts at the foot of the housing, and the upper one ends level with its
    // top.
    for (const double z : {0.0, c_upperSeat}) AddBearing(z);
    AddShaft();
    // A bolt sits on the foot at 0.8 and is 0.8 + 1.2 = 2 long, so it ends at -1.2, level with the
    // underside of the plate.
    for (const OlGePoint2d& bolt : c_bolts)
      Add(MakeBody(m_partition, HexBolt{.length = c_foot + c_basePlate, .threadLength = 1.5}, AtHeight(c_foot, bolt)),
          Metal(c_steel));
  }

  // As on a drawing, what is round and solid stays whole: shaft, balls and bolts.
  void CutOutQuarter() {
    // Holds the plate, the housing and both outer races. Inner races, pinion and nut are not in it
    // and stay whole as well.
    for (PMxBodyNode* body : m_cut) {
      const auto section = PushAttr<TGxSceneSliceCapAttr>(*body);
      // Two planes through the axis bound the missing quarter, at positive x and negative y, which
      // is the side the scene looks from.
      section->SetSlicingMode(TGxSceneSliceCapAttr::CutByBoth);
      section->SetPlane(0, OlGePlane({}, OlGeVector3d::kYAxis));
      section->SetPlane(1, OlGePlane({}, -OlGeVector3d::kXAxis));
    }
  }

 private:
  void AddPlate() {
    constexpr double a = 5.3, b = 3.6;
    MIxExtrusion plate{
        {{a, -b}, {a, b}, {b, a}, {-b, a}, {-a, b}, {-a, -b}, {-b, -a}, {b, -a}}, c_basePlate, BoltHoles(0.8)};
    // Leaves room for the end of the shaft, which reaches down to -1 within a plate that ends at
    // -1.2.
    plate.holes.push_back({{0, 0}, 2});
    m_cut.push_back(&Add(MakeBody(m_partition, plate, AtHeight(-c_basePlate)), c_iron));
  }

  void AddHousing(const GRxColor& color) {
    // Radii, except for the last, which is a height. The shoulder stands 0.3 inwards between the
    // two seats and keeps the outer races apart. Bolt holes reach from 3.65 to 4.55, between the
    // wall with its slope, 3.3, and the rim, 5.
    constexpr double seat = c_bearing.diameter / 2, shoulder = seat - 0.3, wall = 3.1, rim = 5,
                     lowerSeat = c_bearing.width;
    const MIxRevolution housing{{{seat, 0},
                                 {rim, 0},
                                 {rim, c_foot - 0.1},
                                 {rim - 0.1, c_foot},
                                 {wall + 0.2, c_foot},
                                 {wall, c_foot + 0.2},
                                 {wall, c_top - 0.2},
                                 {wall - 0.2, c_top},
                                 {seat, c_top},
                                 {seat, c_upperSeat},
                                 {shoulder, c_upperSeat},
                                 {shoulder, lowerSeat},
                                 {seat, lowerSeat}},
                                BoltHoles(0.9)};
    m_cut.push_back(&Add(MakeBody(m_partition, housing), color));
  }

  void AddBearing(double z) {
    Add(MakeBody(m_partition, c_bearing.InnerRace(), AtHeight(z)), Metal(c_steel));
    m_cut.push_back(&Add(MakeBody(m_partition, c_bearing.OuterRace(), AtHeight(z)), Metal(c_steel)));
    const double radius = c_bearing.BallDiameter() / 2;
    // A torus with a major radius of 0 is a sphere. It stands on its origin, so it is lowered by
    // its radius to bring its centre to the ball's.
    for (const OlGePoint3d& ball : c_bearing.BallCentres())
      Add(mix::make_torus(m_partition, 0, radius, AtHeight(z + ball.z - radius, {ball.x, ball.y})), Metal(c_ball));
  }

  void AddShaft() {
    constexpr double c_below = 1, c_thread = 1.2;
    constexpr SpurGear c_pinion{.module = 0.2, .teeth = 16, .width = 1, .bore = 1.5, .holeCount = 0};
    // Sections of diameter and length, from below: lower bearing, the thicker part between the
    // bearings, upper bearing, pinion, thread. The thicker part fills the gap between the inner
    // races.
    const Shaft shaft{{{c_bearing.bore, c_below + c_bearing.width},
                       {2.5, c_upperSeat - c_bearing.width},
                       {c_bearing.bore, c_bearing.width + 1.4},
                       {c_pinion.bore, c_pinion.width},
                       {c_thread, 1.5}}};
    // Starts are measured from the lower end of the shaft, which lies at -1. The width of the
    // bearings cancels out: the pinion starts at 5.2 + 1.4 = 6.6 and the nut at 7.6.
    const double pinion = shaft.StartOf(3) - c_below, nut = shaft.StartOf(4) - c_below;
    const MIxBODY body = MakeBody(m_partition, shaft, AtHeight(-c_below));
    // Finds the thread by height, in the unit's coordinates because the body is already placed.
    // The last section has its middle at 7.6 + 1.5 / 2 = 8.35, the pinion's seat only at 7.1.
    for (const MIxFACE& face : mix::get_all_faces(body))
      if (mix::is_CylindricalFace(face) && mix::get_entity_box(face).Center().z > nut)
        NMxThreadUtil::SetThreads(face, {{0.175, 1, {0, 0, nut}, OlGeVector3d::kZAxis, {}, {}, true, true}});
    Add(body, Metal(c_steel));
    Add(MakeBody(m_partition, c_pinion, AtHeight(pinion)), Metal(c_brass));
    Add(MakeBody(m_partition, HexNut{c_thread}, AtHeight(nut)), Metal(c_steel));
  }

  RSeRef<MIxPartition> m_partition;
  std::vector<PMxBodyNode*> m_cut;  // what a section goes through
};

}  // namespace

SCENE(bearing, "a pinion shaft in its ball bearings, behind a see-through housing and cut open") {
  Canvas canvas(2, 1, 760, 780);
  std::size_t bodies = 0;
  for (const bool isCut : {false, true}) {
    // A new document for each panel, so that the section and the paint of one don't show in the
    // other. The picture stays in the canvas.
    Document document;
    BearingUnit unit(document, isCut ? c_paint : c_glass);
    if (isCut) unit.CutOutQuarter();
    CanvasView(canvas, isCut, document.SceneRoot()).From({0.9, -1.3, 0.85}).Zoom(1.4, {0, -0.04}).Draw();
    // Both units have the same bodies: plate, housing, two bearings of 2 races and 10 balls,
    // shaft, pinion, nut and 4 bolts, 33 in all.
    bodies = unit.Node().GetChildren().size();
  }
  pictures.Save(canvas, u"bearing", std::to_string(bodies) + " bodies");
}
