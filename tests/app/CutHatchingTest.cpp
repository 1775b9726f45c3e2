#include "app/view/CutHatching.h"

#include "framework/attributes/NodeAttributes.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"

namespace {

class CutHatchingTest : public MachineTest {
 protected:
  // Cut through its middle, which the camera sees.
  static void Cut(Document& document, double y) {
    const auto section = PushAttr<TGxSceneSliceCapAttr>(*document.SceneRoot().GetTarget());
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    section->SetPlane(0, OlGePlane({0, y, 0}, OlGeVector3d::kYAxis));
  }

  // The length of all lines, in the world.
  static double Hatched(RecordedView& view, Document& document) {
    view.Frame();
    const GRxPushedState state(&view.target);
    view.target.SetCamera(view.context.GetCamera());
    view.target.calls.clear();
    CutHatching(document.SceneRoot()).OnRenderScene(&view.context);
    double length = 0;
    for (const GRxCall* line : view.target.Find("DrawLineStrip")) {
      const std::span points = line->primitives.at(0).points;
      const OlGeMatrix3d& place = line->state->modelingMatrix;
      length += (place * OlGePoint3d(points[0])).distanceTo(place * OlGePoint3d(points[1]));
    }
    return length;
  }
};

TEST_F(CutHatchingTest, IsTheSameInAPartThatIsPlacedLargerAndInOneThatWasModelledSo) {
  for (const OlGeVector3d& size : {OlGeVector3d(100, 100, 100), {0.01, 0.01, 0.01}, {6, 1, 1}, {1, 1, 0.2}}) {
    SCOPED_TRACE(testing::Message() << size.x << ' ' << size.z);
    Document modelled;
    Part(modelled).Add(mix::make_box(modelled.Partition(), size));
    Document& placed = workspace.New(Format(u"%g %g.assembly", size.x, size.z));
    OlGeMatrix3d place;
    place(0, 0) = size.x, place(1, 1) = size.y, place(2, 2) = size.z;
    Assembly::In(placed).Place(u"cube.part", place);

    std::vector<double> lengths;
    for (Document* document : {&modelled, &placed}) {
      Cut(*document, size.y / 2);
      RecordedView view(*document);
      view.context.GetCamera().SetPositionTargetUpVector({0, -1, 0}, {}, OlGeVector3d::kZAxis);
      view.context.GetCamera().Fit(BBox({0, 0, 0}, OlGePoint3d() + size), 4.0 / 3);
      lengths.push_back(Hatched(view, *document));
    }
    EXPECT_GT(lengths[0], 5 * size.x);
    EXPECT_NEAR(lengths[1], lengths[0], 0.001 * lengths[0]);
  }
}

// Ever the same picture, whatever the distance of the camera's target in front of the cut.
TEST_F(CutHatchingTest, IsNoDenserWhenTheTargetOfAPerspectiveViewIsNearer) {
  Cut(cubeDocument, 0.5);
  for (const OlGeVector3d& ahead : {OlGeVector3d(0, 1, 0), OlGeVector3d(-1, 1, 0.3)}) {
    const OlGeVector3d sight = ahead / ahead.length();
    const auto hatched = [&](double distance) {
      RecordedView view(cubeDocument);
      GRxWorldCamera& camera = view.context.GetCamera();
      const OlGePoint3d eye = OlGePoint3d(0.5, 0.5, 0.5) - sight * 5;
      camera.SetProjectionType(GRxCamera::Perspective);
      camera.SetPositionTargetUpVector(eye, eye + sight * distance, OlGeVector3d::kZAxis);
      camera.SetFieldOfView(-distance / 5, distance / 5, -distance / 5, distance / 5);
      camera.SetDepthLimits(-0.1, -10);
      return Hatched(view, cubeDocument);
    };
    const double wanted = hatched(5);
    EXPECT_GT(wanted, 5);
    EXPECT_NEAR(hatched(0.5), wanted, 0.001 * wanted);
  }
}

}  // namespace
