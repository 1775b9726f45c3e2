#pragma once

#include "app/custom/OtherBodies.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/FWxColorScheme.h"
#include "tests/modelnodes/mesh/MeshFixture.h"

// A part that is still empty.
class OtherBodiesTest : public SettingsTest {
 protected:
  Document document;
  Part part{document};

  // Of side 2, from that x on.
  MIxBODY Cube(double x = 0) {
    return mix::make_box(document.Partition(), {2, 2, 2}, OlGeMatrix3d::translation({x, 0, 0}));
  }
  void Refresh() { document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance); }

  // Leaves the upper half of a cube.
  SmartPtr<TGxSceneSliceCapAttr> CutInHalf() {
    const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    section->SetPlane(0, OlGePlane({0, 0, 1}, OlGeVector3d::kZAxis));
    return section;
  }

  static double ShownArea(RecordedView& view) {
    double area = 0;
    for (const GRxPrimitive& drawn : view.Frame(GRxPrimitive::Triangles)) area += AreaOf(drawn);
    return area;
  }
  static double ShownArea(Document& shown) {
    RecordedView view(shown);
    return ShownArea(view);
  }

  // From below, where a cut shows: the triangles that lie in the plane.
  double CapArea() {
    RecordedView view(document);
    view.context.GetCamera().SetPositionTargetUpVector({10, -16, -11}, {}, {0, 0, 1});
    view.context.GetCamera().Fit(view.walk.Bounds(), 4.0 / 3);
    double area = 0;
    for (const GRxPrimitive& drawn : view.Frame(GRxPrimitive::Triangles))
      if (std::ranges::all_of(drawn.points, [](const GRxPoint3f& p) { return std::abs(OlGePoint3d(p).z - 1) < 0.05; }))
        area += AreaOf(drawn);
    return area;
  }

  // The height at which a ray upwards through the first cube meets something; -1 without.
  static double PickedHeight(RecordedView& view) {
    view.Frame();
    TGxSelectionContextBase pick(&view.context);
    pick.PickPoint({1.1, 0.8, -5});
    pick.PickDirection(OlGeVector3d::kZAxis);
    pick.Aperture(0.01);
    view.walk.Select(&pick);
    return pick.Hits().empty() ? -1 : pick.Hits().front().selection->GetPoint().z;
  }
};
