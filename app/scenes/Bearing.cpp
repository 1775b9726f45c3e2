#include "app/model/Decal.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/NMxThreadUtil.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <numbers>

namespace {

constexpr GRxColor c_paint{0.24f, 0.47f, 0.72f, 1}, c_glass{0.24f, 0.47f, 0.72f, 0.3f};
constexpr GRxColor c_brass{0.88f, 0.68f, 0.32f, 1}, c_steel{0.72f, 0.75f, 0.78f, 1},
    c_ballColor{0.92f, 0.45f, 0.25f, 1};
constexpr OlGePoint3d c_axis{6, 4, 0};
constexpr double c_shaftRadius = 1, c_plateHeight = 1.2;

// A shaft in two ball bearings. Bodies touch but never overlap, so that each cut has one colour.
class Unit : public Part {
 public:
  Unit(Document& document, const GRxColor& housingColor) : Part(document), m_partition(document.Partition()) {
    SetHole(Add(mix::make_box(m_partition, {12, 8, c_plateHeight})), c_shaftRadius);
    const MIxBODY housing = mix::make_box(m_partition, {7, 7, 4}, OlGeMatrix3d::translation({2.5, 0.5, c_plateHeight}));
    PMxBodyNode& node = Add(housing, housingColor);
    SetHole(node, 2.6);
    const MIxFACE front = mix::get_all_faces(housing)[2];
    PushAttr<Decal>(node, front, DrawSign(document.Graphics()),
                    Placed({4.2, 0.5, 3.2}, OlGeVector3d::kXAxis, OlGeVector3d::kZAxis, 1.8), false);

    AddShaft(c_axis, c_shaftRadius, 8.5, 2.4, 0.4, c_brass);
    for (const double height : {2.0, 4.4}) AddBearing(height);
    for (const double x : {1.3, 10.7})
      for (const double y : {1.3, 6.7}) {
        Add(mix::make_cone(m_partition, 0.75, 0.75, 0.4, OlGeMatrix3d::translation({x, y, c_plateHeight})), c_steel);
        AddShaft({x, y, c_plateHeight + 0.4}, 0.4, 1.1, 0.9, 0.2, c_steel);
      }
  }

 private:
  // With a thread at its end.
  void AddShaft(const OlGePoint3d& foot, double radius, double height, double threaded, double pitch,
                const GRxColor& color) {
    const MIxBODY shaft =
        mix::make_cone(m_partition, radius, radius, height, OlGeMatrix3d::translation(foot.asVector()));
    const OlGePoint3d threadStart = foot + OlGeVector3d(0, 0, height - threaded);
    NMxThreadUtil::SetThreads(mix::get_all_faces(shaft).front(),
                              {{pitch, 1, threadStart, OlGeVector3d::kZAxis, {}, {}, true, true}});
    Add(shaft, color);
  }

  void AddBearing(double height) {
    constexpr double c_ballRadius = 0.42, c_ballsAround = 1.8, c_race = 0.25;
    constexpr int c_count = 8;
    const auto at = [&](double x, double y, double z) { return OlGeMatrix3d::translation({x, y, z}); };
    for (const double radius : {c_ballsAround - 0.55, c_ballsAround + 0.55})
      for (const double z : {height - 0.38, height + 0.38})
        Add(mix::make_torus(m_partition, radius, c_race, at(c_axis.x, c_axis.y, z - c_race)), c_steel);
    for (int i = 0; i < c_count; ++i) {
      const double angle = 2 * std::numbers::pi * i / c_count;
      Add(mix::make_torus(m_partition, 0, c_ballRadius,
                          at(c_axis.x + c_ballsAround * std::cos(angle), c_axis.y + c_ballsAround * std::sin(angle),
                             height - c_ballRadius)),
          c_ballColor);
    }
  }

  RSeRef<MIxPartition> m_partition;
};

}  // namespace

SCENE(bearing, "a shaft in its bearings, behind a see-through housing and cut open") {
  Canvas canvas(2, 1, 800, 640);
  const auto draw = [&](std::int32_t panel, const GRxColor& housing, std::int32_t slicing) {
    Document document;
    Unit unit(document, housing);
    const auto section = PushAttr<TGxSceneSliceCapAttr>(unit.Node());
    section->SetSlicingMode(slicing);
    section->SetPlane(0, OlGePlane(c_axis, OlGeVector3d::kYAxis));
    section->SetPlane(1, OlGePlane(c_axis, -OlGeVector3d::kXAxis));
    CanvasView(canvas, panel, document.SceneRoot()).From({0.8, -1.4, 0.9}).Draw();
  };
  draw(0, c_glass, TGxSceneSliceCapAttr::Off);
  draw(1, c_paint, TGxSceneSliceCapAttr::CutByBoth);
  pictures.Save(canvas, u"bearing", "35 bodies");
}
