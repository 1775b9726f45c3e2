/*
 * Measures the lines that CutHatching draws on the faces of a cut. A test cuts its document with
 * Cut and sets up a RecordedView; LinesIn then renders a frame, runs the hatching on its own and
 * brings the recorded strips into the world, and Hatched adds up their lengths. Two such results
 * are set side by side, for instance of a scaled part and of one modelled at that size. Where
 * lengths or counts are compared, a minimum is demanded as well, so that two empty results do not
 * pass as equal. One test compares processor time instead.
 */
#include "app/view/CutHatching.h"

#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/rtree/CRTreeTraverser.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/utility/Held.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"

#include <ctime>

namespace {

class CutHatchingTest : public MachineTest {
 protected:
  // Cut through its middle, which the camera sees.
  static void Cut(Document& document, double y) {
    const auto section = PushAttr<TGxSceneSliceCapAttr>(*document.SceneRoot().GetTarget());
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    section->SetPlane(0, OlGePlane({0, y, 0}, OlGeVector3d::kYAxis));
  }

  // In the world.
  static std::vector<OlGeLineSeg3d> LinesIn(RecordedView& view, Document& document) {
    // The frame comes first and its calls are cleared before OnRenderScene, or the drawing of the
    // model itself would be counted along with the hatching.
    view.Frame();
    const GRxPushedState state(&view.target);
    view.target.SetCamera(view.context.GetCamera());
    view.target.calls.clear();
    CutHatching(document.SceneRoot()).OnRenderScene(&view.context);
    std::vector<OlGeLineSeg3d> lines;
    for (const GRxCall* line : view.target.Find("DrawLineStrip")) {
      const std::span points = line->primitives.at(0).points;
      // The points of a strip are those of the part it belongs to. Without the recorded modelling
      // matrix, the hatching of a part placed at 100 times its size would be measured in the
      // part's own units.
      const OlGeMatrix3d& place = line->state->modelingMatrix;
      lines.emplace_back(place * OlGePoint3d(points[0]), place * OlGePoint3d(points[1]));
    }
    return lines;
  }

  static double Hatched(RecordedView& view, Document& document) {
    // A sum of lengths stays the same when a line is drawn in several pieces, which a number of
    // lines would not.
    double length = 0;
    for (const OlGeLineSeg3d& line : LinesIn(view, document)) length += line.startPoint().distanceTo(line.endPoint());
    return length;
  }
};

TEST_F(CutHatchingTest, IsTheSameInAPartThatIsPlacedLargerAndInOneThatWasModelledSo) {
  for (const OlGeVector3d& size : {OlGeVector3d(100, 100, 100), {0.01, 0.01, 0.01}, {6, 1, 1}, {1, 1, 0.2}}) {
    SCOPED_TRACE(testing::Message() << size.x << ' ' << size.z);
    Document modelled;
    Part(modelled).Add(mix::make_box(modelled.Partition(), size));
    // x and z are enough to give the four assemblies different names: "100 100", "0.01 0.01", "6
    // 1" and "1 0.2".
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
      // The window grows with the distance of the target, which keeps the angle of view: 1 to
      // either side at 5 and 0.1 at 0.5 are both a slope of 0.2. As eye and sight stay put too,
      // the picture does not change.
      camera.SetFieldOfView(-distance / 5, distance / 5, -distance / 5, distance / 5);
      camera.SetDepthLimits(-0.1, -10);
      return Hatched(view, cubeDocument);
    };
    const double wanted = hatched(5);
    EXPECT_GT(wanted, 5);
    EXPECT_NEAR(hatched(0.5), wanted, 0.001 * wanted);
  }
}

// Of three boxes side by side, a piece of the picture shows the last one.
TEST_F(CutHatchingTest, OfAPieceOfAPictureIsThatOfTheWholeAndHasNoLinesBesideIt) {
  Document boxes;
  Part part(boxes);
  // In x the boxes reach from -6 to -2, from -2 to 2 and from 2 to 6. They share the same y and z,
  // so that a single plane cuts them all.
  for (const double x : {-6, -2, 2}) part.Add(mix::make_box(boxes.Partition(), {4, 4, 4}, At(x, 0, -2)));
  Cut(boxes, 2);
  for (const auto projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    SCOPED_TRACE(projection);
    RecordedView view(boxes);
    GRxWorldCamera& camera = view.context.GetCamera();
    camera.SetProjectionType(projection);
    camera.SetPositionTargetUpVector({3, -10, 1}, {0, 2, 0}, OlGeVector3d::kZAxis);
    const auto crossing = [&](const std::vector<OlGeLineSeg3d>& lines) {
      return std::ranges::count_if(lines, [&](const OlGeLineSeg3d& line) {
        const OlGePoint2d a = view.target.WorldToDevice(line.startPoint()),
                          b = view.target.WorldToDevice(line.endPoint());
        // Both ends are laid flat at z = 0, where the box lies, so that depth plays no part in
        // whether a line crosses this rectangle of pixels.
        return RayTraverserContext({{a.x, a.y, 0}, {b.x, b.y, 0}}, 0).IntersectsBox({{300, 100, 0}, {360, 140, 0}});
      });
    };
    camera.SetFieldOfView(-8, 8, -6, 6);
    const auto whole = LinesIn(view, boxes);
    const auto wanted = crossing(whole);
    EXPECT_GT(wanted, 10);

    // The piece keeps the scale of the whole. With 16 by 12 units on 400 by 300 pixels, a unit is
    // 25 pixels: x from 4 to 6.4 falls on (4 + 8) * 25 = 300 to 360, and y from 2 down to 0.4 on
    // (6 - 2) * 25 = 100 to 140.
    view.target.SetViewport({300, 100, 360, 140});
    camera.SetFieldOfView(4, 6.4, 0.4, 2);
    const auto lines = LinesIn(view, boxes);
    EXPECT_EQ(crossing(lines), wanted);
    EXPECT_LE(std::ssize(lines), wanted + 2);
  }
}

// The others of a row of rings stand beside the window, but reach behind the eye.
TEST_F(CutHatchingTest, TakesAsLongFromNearerAndWithOthersBesideTheWindow) {
  const auto timeToHatch = [](int rings, double distance) {
    Document row;
    Part part(row);
    for (int i = 0; i < rings; ++i) part.Add(mix::make_torus(row.Partition(), 3, 1.2, At(10 * i)));
    Cut(row, 0);
    RecordedView view(row);
    GRxWorldCamera& camera = view.context.GetCamera();
    camera.SetProjectionType(GRxCamera::Perspective);
    camera.SetPositionTargetUpVector({3, -distance, 1.2}, {3, 0, 1.2}, OlGeVector3d::kZAxis);
    camera.SetFieldOfView(-distance / 2, distance / 2, -distance / 2, distance / 2);
    // What the first frame has to prepare is done before the clock starts. std::clock counts
    // processor time, so that waiting is left out.
    view.Frame();
    const std::clock_t start = std::clock();
    CutHatching(row.SceneRoot()).OnRenderScene(&view.context);
    return std::clock() - start;
  };
  EXPECT_LT(timeToHatch(10, 0.01), 4 * timeToHatch(1, 0.1));
}

TEST_F(CutHatchingTest, OfAScanIsThatOfTheBodyAndTakesNoNewMeshForTheToolkit) {
  Document modelled, scanned;
  const MIxBODY block = mix::make_box(modelled.Partition(), {3, 2, 1});
  Part(modelled).Add(block);
  const Part part(scanned);
  MeshFolder(scanned).Import(ScanCasting(block, 0.1, 0));
  for (Document* document : {&modelled, &scanned}) Cut(*document, 1);
  RecordedView viewOfBody(modelled), view(scanned);
  const double wanted = Hatched(viewOfBody, modelled);
  EXPECT_GT(wanted, 10);
  EXPECT_NEAR(Hatched(view, scanned), wanted, 0.02 * wanted);

  // With no function to ask for a body's mesh, the scan must lose its hatching altogether. Any
  // line left would come from a mesh that the hatching had made by itself.
  const Held none(FWxMeshUtil::Get().model.meshBodyOf, nullptr);
  EXPECT_EQ(Hatched(view, scanned), 0) << "it makes one of its own";
}

}  // namespace
