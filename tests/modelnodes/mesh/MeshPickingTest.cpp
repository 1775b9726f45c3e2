/*
 * Sends rays, brushes and clicks at the cube and at scans, and checks the triangle numbers that
 * come back, the planes fitted to them and the marks drawn over them. Numbers follow the order of
 * the scan, so the cube's bottom is 0 and 1 and its top 2 and 3. The earlier tests ask the body or
 * the toolkit directly, while the last two go through a canvas and FacetSelection.
 */
#include "app/mesh/FacetSelection.h"
#include "app/mesh/Scanner.h"
#include "app/model/MachineParts.h"
#include "app/view/Canvas.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/modeler/meshes/MIxMeshFacetSelector.h"
#include "host/modeler/meshes/QMMesh.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "tests/modelnodes/mesh/MeshFixture.h"

namespace {

using Numbers = std::vector<std::uint32_t>;
const OlGeVector3d c_down{0, 0, -1};

TEST_F(MeshTest, RaysFindTrianglesByTheNumbersThatTheyAreDrawnWith) {
  Numbers hit;
  EXPECT_TRUE(cube.GetHitMeshIndice({1.5, 0.5, 9}, c_down, hit));
  // Nearest first: triangle 2 of the top, then 1 of the bottom.
  EXPECT_EQ(hit, (Numbers{2, 1}));

  Scan sheet = ScanSheet(20, 20, 1, 20);
  // Breaks both triangles of square 0, one by an index out of range and one by a repeated corner.
  // The others must keep their numbers: square 45 is hit at (5.2, 2.7) and gives 91.
  sheet.triangles[0] = 9999;
  sheet.triangles[4] = sheet.triangles[3];
  ScanBodyOf(cube)->SetScan(sheet);
  std::uint32_t triangle = 0;
  for (std::uint32_t square = 1; square < 400; ++square) {
    ASSERT_TRUE(cube.GetSelectedMeshIndex({square % 20 + 0.2, square / 20 + 0.7, 9}, c_down, triangle));
    ASSERT_EQ(triangle, 2 * square + 1);
  }
  EXPECT_TRUE(cube.GetSelectedMeshIndex({5, 5, 9}, c_down, triangle));  // through a point
  EXPECT_FALSE(cube.GetSelectedMeshIndex({0.5, 0.2, 9}, c_down, triangle));
  EXPECT_FALSE(cube.GetSelectedMeshIndex({5, 5, -9}, c_down, triangle));
}

TEST_F(MeshTest, ABrushEndsAtItsRadiusAndAtSharpEdges) {
  Numbers brushed;
  EXPECT_TRUE(cube.GetSelectedMeshIndice({.radius = 9}, {1.5, 0.5, 9}, c_down, brushed));
  EXPECT_EQ(brushed, (Numbers{2, 3}));
  // The diagonal is about 0.71 from the hit, so this radius stays within triangle 2, while 9
  // reached across it to 3 and ended at the cube's edges.
  cube.GetSelectedMeshIndice({.radius = 0.5}, {1.5, 0.5, 9}, c_down, brushed);
  EXPECT_EQ(brushed, Numbers{2});

  MIxMeshFacetSelector selector(&ScanBodyOf(cube)->ForToolkit());
  selector.BeginFacetSelection({.radius = 9});
  selector.ContinueFaceSelection({1, 0.5, 9}, c_down);
  selector.ContinueFaceSelection({1, 0.5, -9}, -c_down);
  // Adds the strokes over top and bottom; the stroke applied with false takes the top away again.
  selector.ApplyFaceSelection(true);
  selector.ContinueFaceSelection({1, 0.5, 9}, c_down);
  selector.ApplyFaceSelection(false);
  selector.GetBrushedTriangles(brushed);
  EXPECT_EQ(brushed, (Numbers{0, 1}));
}

TEST_F(MeshTest, OnlyFitsOfTypeAnyAreKeptAndOnlyUntilUndo) {
  MIxMeshFittingData fit;
  EXPECT_FALSE(cube.FittingMeshGeometry(MIxMesh::Any, {}, {}, 0.1, fit));
  EXPECT_FALSE(cube.FittingMeshGeometry(MIxMesh::Any, {2, 4}, {}, 0.1, fit));  // around a corner
  EXPECT_FALSE(cube.FittingMeshGeometry(MIxMesh::Any, {12}, {}, 0.1, fit));
  ASSERT_TRUE(cube.FittingMeshGeometry(MIxMesh::Any, {3, 2}, {}, 0.1, fit));
  EXPECT_NEAR(fit.plane.signedDistanceTo({7, 8, 3}), 1, 1e-9);
  ASSERT_TRUE(cube.FittingMeshGeometry(MIxMesh::Plane, {4}, {1, 5, 1}, 0.1, fit));
  EXPECT_EQ(fit.triangles, (Numbers{4, 5}));
  EXPECT_EQ(fit.closestPoint, OlGePoint3d(1, 0, 1));

  // From here a fit can succeed just by being remembered. Triangle 2 belongs to an earlier fit of
  // type Any, and the tolerance of 0.1 instead of 5 shows that the old result is returned.
  // Triangle 4 was fitted as a Plane, which is not kept.
  RSe::StaticInterfaceSet()->Remove(UTxGuidForIFxMeshUtil);  // nothing can be computed
  EXPECT_TRUE(cube.FittingMeshGeometry(MIxMesh::Any, {2}, {}, 5, fit));
  EXPECT_EQ(fit.tolerance, 0.1);
  EXPECT_FALSE(cube.FittingMeshGeometry(MIxMesh::Any, {4}, {}, 0.1, fit));
  EXPECT_FALSE(cube.FittingMeshGeometry(MIxMesh::Plane, {2}, {}, 0.1, fit));
  Numbers hit;
  EXPECT_FALSE(cube.GetHitMeshIndice({1, 1, 9}, c_down, hit));
  // Even an empty transaction, once aborted, drops the remembered fit.
  RSeTxnMgr::Begin();
  RSeTxnMgr::Abort();
  EXPECT_FALSE(cube.FittingMeshGeometry(MIxMesh::Any, {2}, {}, 5, fit));
  RSe::StaticInterfaceSet()->Add(UTxGuidForIFxMeshUtil, &FWxMeshUtil::Get());
  EXPECT_TRUE(cube.GetHitMeshIndice({1, 1, 9}, c_down, hit));

  const TGxMeshBodyNode::Extra makesNoData;
  cube.SetSelectData(nullptr);
  EXPECT_FALSE(cube.GetSelectedMeshIndice({}, {1, 1, 9}, c_down, hit));
  EXPECT_FALSE(cube.FittingMeshGeometry(MIxMesh::Any, {2}, {}, 5, fit));
}

TEST_F(MeshTest, AScannedCastingIsClosedAndAPlaneFitsItsWarpedFace) {
  ScanBodyOf(cube)->SetScan(ScanCasting(MakeBody(document.Partition(), Bracket{}), 0.6, 0.02));
  EXPECT_TRUE(QMM::FindOpenPoints(*ScanBodyOf(cube)->ForToolkit().GetMesh()).empty());
  Numbers seeds;
  cube.GetSelectedMeshIndice({.radius = 0.6}, {0, -2.5, 9}, c_down, seeds);
  MIxMeshFittingData fit;
  ASSERT_TRUE(cube.FittingMeshGeometry(MIxMesh::Plane, seeds, {}, 0.05, fit));
  EXPECT_GT(fit.plane.normal().z, 0.9999);
  EXPECT_NEAR(fit.closestPoint.z, Bracket().width, 0.02);
  EXPECT_GT(fit.triangles.size(), 10 * seeds.size());
  // The face is warped, so triangles that fit within 0.05 fail at 0.001.
  EXPECT_FALSE(cube.FittingMeshGeometry(MIxMesh::Plane, fit.triangles, {}, 0.001, fit));
}

// One by one a million would take seconds.
TEST_F(MeshTest, MarkedTrianglesAreDrawnTogether) {
  ScanBodyOf(cube)->SetScan(ScanSheet(20, 20, 1, 20));
  Canvas canvas(1, 1, 40, 40);
  CanvasView shown(canvas, 0, document.SceneRoot());
  shown.From({0, 0, 1}, OlGeVector3d::kYAxis).Draw();
  FacetSelection selection(document.SceneRoot());
  ASSERT_TRUE(selection.Brush(shown, {0.5, 0.5}, 50));
  EXPECT_EQ(selection.Triangles().size(), 800u);
  view.target.calls.clear();
  selection.OnRenderScene(&view.context);
  std::size_t triangles = 0, lines = 0;
  for (const GRxCall& call : view.target.calls) {
    for (const GRxPrimitive& drawn : call.primitives)
      (drawn.kind == GRxPrimitive::Triangles ? triangles : lines) += drawn.indices.size();
    EXPECT_LE(call.primitives.size(), 1u);
  }
  // Three corners to a triangle, and three edges of two ends each; neighbours do not share their
  // edges.
  EXPECT_EQ(triangles, 3 * 800u);
  EXPECT_EQ(lines, 6 * 800u);
}

TEST_F(MeshTest, AClickOnACutInstanceMarksWhatIsSeen) {
  const auto section = CutAt(0);
  // The instance lifts the cube to between 10 and 12, and this plane keeps what lies below 11. The
  // click therefore passes through the missing top and lands on the bottom.
  section->SetPlane(0, OlGePlane({0, 0, 11}, c_down));
  auto* moved = RSe::New<TGxInstanceNode>(document.Graphics(), OlGeMatrix3d::translation({5, 0, 10}), &part.Node());
  Canvas canvas(1, 1, 40, 40);
  CanvasView shown(canvas, 0, moved);
  shown.From({0, 0, 1}, OlGeVector3d::kYAxis).Draw();
  FacetSelection selection(moved);
  EXPECT_TRUE(selection.Click(shown, {0.7, 0.4}));
  EXPECT_EQ(selection.Triangles(), Numbers{1});  // the top is cut away

  shown.Walk().AddObserver(&selection);
  const auto draws = [&](double height) {
    section->SetPlane(0, OlGePlane({0, 0, height}, c_down));
    shown.Draw();
    // Compares a pixel where the cube appears with the background in the corner. A cut at 9 leaves
    // nothing of the cube or its marks.
    return canvas.Target().GetPixel(28, 23) != canvas.Target().GetPixel(0, 0);
  };
  EXPECT_TRUE(draws(11));
  EXPECT_FALSE(draws(9));
}

}  // namespace
