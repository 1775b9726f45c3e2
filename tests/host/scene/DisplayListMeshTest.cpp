/*
 * Checks display list meshes and polylines by what they answer and by what they draw. The merging
 * tests coalesce small pieces, let them share the merged arrays and then change one side to see
 * that the other keeps its values. The silhouette tests set a camera on a target before drawing,
 * since it decides which edges turn away, and then read the recorded line sets or look at the
 * pixels of a software picture. The last tests cover edge colours, packed vectors and indices that
 * lead to no usable point.
 */
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "tests/host/scene/Turned.h"
#include "tests/support/Colors.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <span>
#include <tuple>

namespace {

// Seen from above, the corners run counter-clockwise, which makes (0, 0, 1) the normal that Piece
// gives them.
const std::vector<GRxPoint3f> c_corners{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
const std::vector<std::uint32_t> c_triangle{0, 1, 2};

// Builds a new mesh at each call, so a test may change one piece and still compare it with
// another. The texture coordinates go into set 0, the default number.
TGxDisplayListMesh Piece(bool withNormals) {
  TGxDisplayListMesh mesh;
  mesh.SetPoints(c_corners);
  mesh.SetConnectivity(c_triangle);
  mesh.SetTextureCoordinates(std::vector<GRxTexCoord2>{{0, 0}, {1, 0}, {0, 1}});
  if (withNormals) mesh.SetNormals(std::vector<GRxVector3f>(3, GRxVector3f(0, 0, 1)));
  return mesh;
}

TEST(DisplayListMesh, MergesPiecesInStep) {
  TGxDisplayListMesh merged;
  // The flag is true for the first piece of a merge and false for those that follow, here and in
  // the sharing test.
  merged.CoalesceMesh(Piece(false), true);
  merged.CoalesceMesh(Piece(true), false);
  // The mesh is its own source here, so what it appends must not be read again as input: 2
  // triangles with 6 points become 4 with 12. Each piece's indices move up by the points already
  // there, which turns the second piece's 0, 1, 2 into 3, 4, 5.
  merged.CoalesceMesh(merged, false);
  EXPECT_EQ(merged.GetTriangleCount(), 4);
  EXPECT_EQ(merged.GetConnectivity().ToVector(), (std::vector<std::uint32_t>{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}));
  ASSERT_EQ(merged.GetNormals().size(), 12u);  // one a point, though the first piece had none
  // Point 2 is the last of the piece without normals and gets a zero vector to keep the arrays in
  // step. Point 3 is the first that brought its own.
  EXPECT_EQ(merged.GetNormals()[2], GRxVector3f());
  EXPECT_EQ(merged.GetNormals()[3], GRxVector3f(0, 0, 1));
  ASSERT_EQ(merged.GetSetCount(), 1);
  EXPECT_EQ(merged.GetTextureCoordinates()->size(), 12u);
}

// All that a mesh answers, as values.
auto Contents(const TGxDisplayListMesh& mesh) {
  // Copies the elements, so that two results compare by value whichever array they were read from,
  // and stay as they were when the mesh changes.
  const auto copy = [](auto array) { return std::vector(array.begin(), array.end()); };
  std::vector<std::vector<GRxTexCoord2>> sets;
  // Transient sets have negative numbers. With two of them and one ordinary set the loop visits
  // -2, -1 and 0, and each of these must yield a set to dereference.
  for (std::int32_t set = -mesh.GetTransientSetCount(); set < mesh.GetSetCount(); ++set)
    sets.push_back(copy(*mesh.GetTextureCoordinates(set)));
  return std::tuple(copy(mesh.GetPoints()), copy(mesh.GetNormals()), copy(mesh.GetColors()),
                    copy(mesh.GetConnectivity()), copy(mesh.GetPrimLens()), sets);
}

TEST(DisplayListMesh, APieceThatSharesTheMergedArraysReadsAsBefore) {
  using Mesh = TGxDisplayListMesh;
  // Static, because the lambdas below become plain function pointers and so cannot capture a
  // local.
  static const std::vector<GRxTexCoord2> places{{5, 5}, {6, 5}, {5, 6}};
  // Each change is made before the merge, and the flags tell whose points are then expected to lie
  // inside the merged array. A piece must read the same after sharing, so one whose own arrays
  // differ from its part of the merged ones has to keep them.
  const struct {
    const char* what;
    void (*change)(Mesh& first, Mesh& second);
    bool firstShares, secondShares;
  } cases[] = {
      {"alike", [](Mesh&, Mesh&) {}, true, true},
      {"both with a transient set",
       [](Mesh& a, Mesh& b) { a.SetTextureCoordinates(places, -2), b.SetTextureCoordinates(places, -2); }, true, true},
      {"one without normals", [](Mesh&, Mesh& b) { b.SetNormals(std::span<const GRxVector3f>()); }, true, false},
      {"one with a normal too many",
       [](Mesh& a, Mesh&) {
         // Four normals for three points: this piece's arrays no longer run in step.
         a.AddNormal({1, 0, 0});
       },
       false, true},
      {"one with colours",
       [](Mesh&, Mesh& b) {
         // It is the first piece, the one without colours, that is expected to keep its own
         // arrays. The coloured one shares.
         b.SetColors(std::vector<GRxColor>(3, {1, 0, 0, 1}));
       },
       false, true},
      {"one with a further set", [](Mesh&, Mesh& b) { b.SetTextureCoordinates(places, 1); }, true, false},
      {"one with lengths", [](Mesh& a, Mesh&) { a.AddPrimLen(3); }, false, true},
      {"a corner that leads nowhere", [](Mesh&, Mesh& b) { b.ReplaceConnectivity(1, ~0u); }, true, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Mesh first = Piece(true), second = Piece(true), merged;
    second.SetPoints(std::vector<GRxPoint3f>{{4, 0, 0}, {5, 0, 0}, {4, 1, 0}});
    c.change(first, second);
    // Copied before the merge, the twin shows what the second piece would hold if it had not
    // shared anything.
    Mesh twin = second;
    const auto before = std::pair(Contents(first), Contents(second));
    merged.CoalesceMesh(first, true);
    merged.CoalesceMesh(second, false);
    merged.ShareArraysWith(std::vector{&first, &second});
    // The merged points 0 to 2 came from the first piece and 3 to 5 from the second, so a sharing
    // piece starts at the address of point 0 or point 3.
    EXPECT_EQ(first.GetPoints().data() == &merged.GetPoints()[0], c.firstShares);
    EXPECT_EQ(second.GetPoints().data() == &merged.GetPoints()[3], c.secondShares);
    EXPECT_EQ(std::pair(Contents(first), Contents(second)), before);
    // The bounds must remain those of the piece. Taken over the whole merged array, the minimum
    // would be (0, 0, 0).
    EXPECT_EQ(second.BoundingBox().min, OlGePoint3d(4, 0, 0));

    // Neither sees what happens to the other.
    const auto whole = Contents(merged);
    // To grow, a sharing piece has to leave the merged array first. Otherwise the new point would
    // show up in the merged mesh or overwrite part of it.
    second.AddPoint({7, 7, 7}), twin.AddPoint({7, 7, 7});
    EXPECT_EQ(Contents(second), Contents(twin));
    EXPECT_EQ(Contents(merged), whole);
    // Emptying the merged mesh must not take the points away from a piece that still reads them.
    merged.SetPoints(std::span<const GRxPoint3f>());
    EXPECT_EQ(Contents(first), before.first);
  }
}

TEST(DisplayListPolyLine, ALineThatSharesTheMergedPointsChangesAlone) {
  TGxDisplayListPolyLine first, second;
  TGxDisplayListPolyLineSet merged;
  for (TGxDisplayListPolyLine* line : {&first, &second}) {
    for (const GRxPoint3f& corner : c_corners) line->AddPoint(corner);
    merged.AddPolyline(line->GetPoints());
  }
  merged.SharePointsWith(std::vector{&first, &second});
  // The first line put three points into the set, so the second one begins at index 3.
  EXPECT_EQ(second.GetPoints().data(), &merged.GetPoints()[3]);

  first.AddPoint({7, 7, 7});
  // The first line already has points of its own by now. This copy checks the next step, that a
  // line and its copy part as well when one of them grows.
  const TGxDisplayListPolyLine copy = first;
  first.AddPoint({8, 8, 8});
  EXPECT_EQ(copy.GetPoints().back(), GRxPoint3f(7, 7, 7));
  EXPECT_EQ(first.GetPoints()[1], c_corners[1]);
  merged.Clear();
  EXPECT_TRUE(std::ranges::equal(second.GetPoints(), c_corners));
}

TEST(DisplayListMesh, HasSetsOfTextureCoordinatesByNumber) {
  TGxDisplayListMesh mesh = Piece(true);
  EXPECT_FALSE(mesh.GetTextureCoordinates(1));
  EXPECT_FALSE(mesh.GetTextureCoordinates(-1));
  // Storing set -2 makes the transient count 2, so the number -1 is then in range too.
  mesh.SetTextureCoordinateSet(-2, std::vector<GRxTexCoord2>(3));
  EXPECT_EQ(mesh.GetTransientSetCount(), 2);
  EXPECT_EQ(mesh.GetTextureCoordinates(-2)->size(), 3u);
  // Lowering the count drops the sets with negative numbers and leaves set 0 alone.
  mesh.SetTransientSetCount(0);
  EXPECT_FALSE(mesh.GetTextureCoordinates(-2));
  EXPECT_EQ(mesh.GetSetCount(), 1);
}

// Ten thousand instances draw one mesh: the arrays are never copied, and a change leaves what was recorded alone.
TEST(DisplayListMesh, RenderListsShareItsArrays) {
  GRxRecordingTarget target;
  TGxGraphicsContext view(&target);
  TGxDisplayListMesh mesh = Piece(true);
  const GRxPoint3f* data = mesh.GetPoints().data();
  std::int32_t id;
  {
    // The inner scope closes the list before the test looks at what it recorded.
    const GRxOpenList list(&target);
    id = list.Id();
    mesh.Draw(&view, nullptr);
  }
  EXPECT_EQ(target.FindList(id)->at(0).points.data(), data);
  EXPECT_EQ(target.FindList(id)->at(0).texCoords.size(), 3u);
  // The recorded list still refers to the array with three points, so the mesh must move to a new
  // one before it adds a fourth. The changed address shows that it did.
  mesh.AddPoint({7, 7, 7});
  EXPECT_NE(mesh.GetPoints().data(), data);
  EXPECT_EQ(target.FindList(id)->at(0).points.size(), 3u);
  EXPECT_EQ(target.FindList(id)->at(0).points[1], GRxPoint3f(1, 0, 0));
  EXPECT_EQ(mesh.BoundingBox().max, OlGePoint3d(7, 7, 7));
}

// A flat roof over the ridge from (0, 0, 0.2) to (0, 4, 0.2): from above no edge turns away, from the side the ridge
// does. Its sides may have points of their own, as merged faces do, and may both be inside out.
TEST(DisplayListMesh, DrawsSilhouettesWhereItTurnsAwayAndBesideIt) {
  const GRxPoint3f left{-1, 0, 0}, front{0, 0, 0.2f}, back{0, 4, 0.2f}, right{1, 0, 0};
  // The scales 0.5, 0.5 and -2 have the determinant -0.5. The negative sign reverses the winding
  // of the triangles, and the unequal scales turn their normals.
  OlGeMatrix3d mirroring = OlGeMatrix3d::scaling(0.5);
  mirroring(2, 2) = -2;
  // The sides have normals along (-0.8, 0, 4) and (0.8, 0, 4). Both point up to an eye above, but
  // from an eye at x = 10 one faces it and the other does not, which makes the ridge a silhouette.
  // In the second roof the triangles have no index in common, so the ridge must be found by the
  // positions of its ends.
  const struct {
    std::vector<GRxPoint3f> points;
    std::vector<std::uint32_t> triangles;
    std::int32_t projection = GRxCamera::Parallel;
    OlGeMatrix3d place = {};
    float width = 1;
  } roofs[] = {
      {{left, front, back, right}, {0, 1, 2, 1, 3, 2}},
      {{left, front, back, front, right, back}, {0, 1, 2, 3, 4, 5}},
      {{left, front, back, right}, {0, 2, 1, 1, 2, 3}},
      {{left, front, back, right}, {0, 1, 2, 1, 3, 2}, GRxCamera::Perspective},
      {{left, front, back, right}, {0, 1, 2, 1, 3, 2}, GRxCamera::Perspective, mirroring, 8},
  };
  constexpr double c_aside = 0.25;  // pixels, however wide the line is
  for (const auto& roof : roofs) {
    SCOPED_TRACE(&roof - roofs);
    TGxDisplayListMesh mesh;
    mesh.SetPoints(roof.points);
    mesh.SetConnectivity(roof.triangles);
    // Faces are off and silhouettes on, so a line set is the one thing this mesh may draw.
    mesh.PushAttribute(new TGxMeshAspectsPrimAttr(false, true, 1));
    GRxRecordingTarget target;
    TGxGraphicsContext view(&target);
    target.SetModelingMatrix(roof.place);
    target.SetLineStyle(GRxLineStyle(GRxLineStyle::Solid, roof.width));
    for (const auto& [eye, edges] : {std::pair(OlGePoint3d(0, 0, 10), 0u), std::pair(OlGePoint3d(10, 0, 0), 1u)}) {
      GRxWorldCamera camera;
      camera.SetPositionTargetUpVector(eye, {0, 0, 0}, {0, 1, 0});
      camera.SetProjectionType(roof.projection);
      target.SetCamera(camera);
      // Calls pile up in the target, so those of the previous view have to go first.
      target.calls.clear();
      mesh.Draw(&view, nullptr);
      EXPECT_TRUE(target.Find("DrawIndexedMesh").empty());
      const auto lines = target.Find("DrawLineSet");
      ASSERT_EQ(lines.size(), edges);
      if (!edges) continue;
      const GRxPrimitive& ridge = lines[0]->primitives.at(0);
      ASSERT_EQ(ridge.points.size(), 2u);
      const auto pixelOf = [&](const GRxPoint3f& point) {
        return target.WorldToDevice(roof.place * OlGePoint3d(point));
      };
      // From this side, z runs across the picture. The point (0, 2, 0) lies in the base of the
      // roof, so the side of it on which the ridge appears is the way off the roof, also when the
      // roof is mirrored.
      const double middle = pixelOf({0, 2, 0}).x;
      for (const auto& [end, corner] : {std::pair(0, front), {1, back}}) {
        const OlGePoint2d was = pixelOf(corner), at = pixelOf(ridge.points[end]);
        EXPECT_NEAR((at.x - was.x) * (was.x > middle ? 1 : -1), c_aside, 0.01);  // away from the roof
        EXPECT_NEAR(at.y, was.y, 0.01);
      }
    }
  }
}

// What is drawn of two triangles on both sides of a line from point 1 to point 2, or of others: ends of segments.
std::vector<OlGePoint3d> SilhouettesOf(const std::vector<GRxPoint3f>& points, GRxRecordingTarget& target,
                                       const std::vector<std::uint32_t>& triangles = {0, 1, 2, 1, 3, 2}) {
  // Returns the segments as a flat list in which ends 2n and 2n + 1 belong together. The caller
  // must have set the camera of the target, and no line set at all gives an empty list.
  TGxDisplayListMesh mesh;
  mesh.SetPoints(points);
  mesh.SetConnectivity(triangles);
  mesh.PushAttribute(new TGxMeshAspectsPrimAttr(false, true, 1));
  TGxGraphicsContext view(&target);
  target.calls.clear();
  mesh.Draw(&view, nullptr);
  std::vector<OlGePoint3d> ends;
  for (const auto* call : target.Find("DrawLineSet"))
    for (const std::uint32_t end : call->primitives.at(0).indices)
      ends.emplace_back(call->primitives.at(0).points[end]);
  return ends;
}

// Finds where the first segment that crosses the height y does so. From y = -40 to y = 40, the
// height 2 lies at 42 / 80 = 0.525 of the way. A segment with both ends at one height cannot pass
// the test, so there is no division by zero.
OlGePoint3d PointAt(double y, const std::vector<OlGePoint3d>& ends) {
  for (std::size_t i = 1; i < ends.size(); i += 2)
    if (const OlGePoint3d& a = ends[i - 1], &b = ends[i]; (a.y <= y) != (b.y <= y))
      return a + (b - a) * ((y - a.y) / (b.y - a.y));
  // Without a crossing the result is no number, and that fails each EXPECT_NEAR it gets into.
  return {NAN, NAN, NAN};
}

// The ridge of a roof, from behind the eye into the distance.
TEST(DisplayListMesh, DrawsSilhouettesBesideWhatPassesTheEye) {
  // The ridge runs from y = -40 to y = 40 while the eye stands at y = 0, so in both directions of
  // view one of its ends lies behind the eye, where it has no place in the picture.
  for (const double ahead : {1.0, -1.0}) {
    GRxRecordingTarget target;
    GRxWorldCamera camera;
    camera.SetPositionTargetUpVector({3, 0, 0.1}, {3, ahead, 0.1}, {0, 0, 1});
    camera.SetProjectionType(GRxCamera::Perspective);
    camera.SetFieldOfView(-1, 1, -1, 1);
    target.SetCamera(camera);
    // The right side lies in the plane z + 0.2x = 0.2. For the eye at (3, 0, 0.1) the sum is 0.7,
    // so it faces the eye. The left side has z - 0.2x = 0.2, and there the eye gives -0.5, so it
    // turns away.
    const auto line = SilhouettesOf({{-1, -40, 0}, {0, -40, 0.2f}, {0, 40, 0.2f}, {1, -40, 0}}, target);
    for (const double away : {0.5, 2.0, 8.0}) {
      const OlGePoint2d near = target.WorldToDevice(OlGePoint3d(0, away * ahead, 0.2)),
                        far = target.WorldToDevice(OlGePoint3d(0, 2 * away * ahead, 0.2)),
                        above = target.WorldToDevice(OlGePoint3d(0, away * ahead, 0.3)),
                        at = target.WorldToDevice(PointAt(away * ahead, line));
      // A straight edge stays straight in perspective, so two points of the true ridge give its
      // height at the column where the drawn line was sampled. The ridge climbs 0.1 for 3 across
      // in the picture, so the gap measured upwards is nearly the one at right angles.
      const double ridge = near.y + (at.x - near.x) * (far.y - near.y) / (far.x - near.x);
      EXPECT_NEAR((at.y - ridge) * (above.y > near.y ? 1 : -1), 0.25, 0.02) << away * ahead;
    }
  }
}

// Seen from its side, as a post has it: a right angle is drawn where it is, unless what is seen beside it is narrower
// than the line itself.
TEST(DisplayListMesh, DrawsSilhouettesOfEdgesBesideThemWhereLittleIsSeen) {
  for (const auto& [size, aside] : {std::pair(2.0, 0.0), std::pair(100.0, 0.5)}) {  // of the view
    GRxRecordingTarget target;
    GRxWorldCamera camera;
    camera.SetPositionTargetUpVector({10, 2, 0}, {0, 2, 0}, {0, 1, 0});
    camera.SetFieldOfView(-size, size, -size, size);
    target.SetCamera(camera);
    // The normals (-4, 0, 0.8) and (0.8, 0, 4) stand at a right angle. From x = 10 the side that
    // faces the eye shows a strip just 0.2 wide: a twentieth of the view 4 across, but a
    // thousandth of the one 200 across, where the line has to step aside.
    const auto line = SilhouettesOf({{-0.2f, 0, -1}, {0, 0, 0}, {0, 4, 0}, {1, 0, -0.2f}}, target);
    const OlGePoint2d edge = target.WorldToDevice(OlGePoint3d(0, 2, 0)), at = target.WorldToDevice(PointAt(2, line));
    EXPECT_NEAR(std::abs(at.x - edge.x), aside, 0.01) << size;
  }
}

TEST(DisplayListMesh, DrawsTheSilhouetteOfABoxWhereItsFrontIs) {
  // The loops number the corners by x + 2y + 4z, counting 0 for -1 and 1 for 1. Corner 5 is (1,
  // -1, 1).
  std::vector<GRxPoint3f> corners;
  for (const float z : {-1.0f, 1.0f})
    for (const float y : {-1.0f, 1.0f})
      for (const float x : {-1.0f, 1.0f}) corners.emplace_back(x, y, z);
  const std::vector<std::uint32_t> box{0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                                       2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5};
  for (const OlGeVector3d& from : {OlGeVector3d(0, -1, 0), {1, 0, 0}, {0, 0, 1}, {0, 0, -1}}) {
    GRxRecordingTarget target;
    GRxWorldCamera camera;
    // The up vector must not be parallel to the view, so looks along z take y instead.
    camera.SetPositionTargetUpVector(OlGePoint3d() + from * 10, {},
                                     from.z != 0 ? OlGeVector3d(0, 1, 0) : OlGeVector3d(0, 0, 1));
    target.SetCamera(camera);
    const auto line = SilhouettesOf(corners, target, box);
    EXPECT_GE(line.size(), 8u);
    // The sides of the box are seen from their edges, so its front and its back have the same
    // outline. The product is 1 on the front and -1 on the back, which tells the two apart.
    for (const OlGePoint3d& end : line)
      EXPECT_NEAR(end.asVector().dotProduct(from), 1, 0.1) << from.x << from.y << from.z;
  }
}

TGxDisplayListMesh MeshOf(const Turned& thing) {
  TGxDisplayListMesh mesh;
  mesh.SetPoints(thing.points);
  mesh.SetConnectivity(thing.Indices());
  return mesh;
}

// The facets of a rod or a cone are up to 30 pixels wide, and turn by the eye: where one is seen from its edge, its
// near side lies as much before its far one, along which the silhouette runs.
TEST(DisplayListMesh, SilhouettesOfRoundThingsAreWholeAndLeaveNoBackgroundBesideThem) {
  const struct {
    const char* what;
    Turned::Profile profile;
    std::uint32_t sides;
    double rise;   // of the eye
    int from, to;  // rows in percent: what has no lids shows its inside beyond
  } things[] = {{"ball", Turned::Ball(30), 60, 0.8, 30, 70},
                {"rod", {{1, -1}, {1, 1}}, 24, 0, 20, 80},
                {"rod from above", {{0.5, -3}, {0.5, 3}}, 24, 1, 30, 70},
                {"cone", {{1, -1}, {0.1, 1}}, 24, 0, 20, 80}};
  for (const auto& thing : things) {
    TGxDisplayListMesh mesh = MeshOf({thing.profile, thing.sides});
    // The test keeps a reference of its own, because it switches the faces of the attribute after
    // the mesh has taken it.
    const SmartPtr<TGxMeshAspectsPrimAttr> aspects = new TGxMeshAspectsPrimAttr(true, true, 1);
    mesh.PushAttribute(aspects);

    for (const auto edges : {GRxSoftwareTarget::Hard, GRxSoftwareTarget::Smooth})
      for (const auto projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
        SCOPED_TRACE(testing::Message() << thing.what << ' ' << edges << ' ' << projection);
        constexpr std::int32_t c_side = 300;
        GRxDisplay display(CRect(0, 0, c_side, c_side));
        GRxSoftwareTarget target(&display, edges);
        target.answers.background = GRxColor(1, 1, 1, 1);
        target.SetColor(c_red);
        target.EnableLighting(false);
        TGxGraphicsContext view(&target);
        int bare = 0, between = 0;
        // With 24 sides a facet spans 2 pi / 24 = 0.262, so the steps up to 0.26 pass through one
        // of them. The ball with its 60 sides turns by about two and a half.
        for (double turn = 0; turn < 0.27; turn += 0.02) {  // by a facet
          GRxWorldCamera camera;
          camera.SetPositionTargetUpVector({7 * std::cos(turn), 7 * std::sin(turn), 7 * thing.rise}, {}, {0, 0, 1});
          camera.SetProjectionType(projection);
          camera.Fit({{-1, -1, -1}, {1, 1, 1}}, 1);
          target.SetCamera(camera);
          target.Clear(GRxBuffer::ColorAndDepth);
          // The faces come first and leave their depth behind. The second pass then adds black
          // lines that must hold their own against it.
          for (const bool faces : {true, false}) {  // then the silhouette
            aspects->SetFaces(faces);
            target.SetColor(faces ? c_red : GRxColor(0, 0, 0, 1));
            mesh.Draw(&view, nullptr);
          }
          const GRxFrame& picture = target.Picture();
          for (std::int32_t y = c_side * thing.from / 100; y < c_side * thing.to / 100; ++y)
            for (const int step : {1, -1}) {
              std::int32_t x = step > 0 ? 0 : c_side - 1;
              // Red is the lowest byte of a pixel and blue the third. White background has much of
              // both, the red body has no blue, and the black line has neither, so blue tells the
              // background and red the body.
              const auto red = [&](int ahead) { return picture.colors[picture.At(x + ahead * step, y)] & 255; };
              const auto blue = [&](int ahead) { return picture.colors[picture.At(x + ahead * step, y)] >> 16 & 255; };
              while (x > 2 - step * 3 && x < c_side - 3 - step * 3 && blue(0) > 230) x += step;
              // The search stops early enough for two more pixels to be read. If it is still on
              // background there, this row shows nothing from this end.
              if (blue(0) > 230) continue;
              // No dark pixel among the first three means that the body begins without its line.
              // Blue in the third one means that background shines through behind the line.
              bare += std::min({red(0), red(1), red(2)}) > 128;
              between += blue(2) > 25;
            }
        }
        // The ball alone gives 120 rows from two ends in 14 views, 3360 looks in all, of which
        // four may fail.
        EXPECT_LE(bare, 4);
        EXPECT_LE(between, 4);
      }
  }
}

TEST(DisplayListMesh, SilhouettesStayHiddenInAThinSleeve) {
  constexpr std::int32_t c_side = 300;
  // The radii differ by 0.01. At 300 pixels for 2 units that is 1.5 pixels, about as far as a line
  // set beside its edge or towards the eye could slip out.
  TGxDisplayListMesh rod = MeshOf({{{0.9, -0.6}, {0.9, 0.6}}, 24}),
                     sleeve = MeshOf({{{0.91, -0.9}, {0.91, 0.9}}, 24});  // thick as a pixel or two
  rod.PushAttribute(new TGxMeshAspectsPrimAttr(false, true, 1));

  GRxDisplay display(CRect(0, 0, c_side, c_side));
  GRxSoftwareTarget target(&display);
  target.answers.background = GRxColor(1, 1, 1, 1);
  target.EnableLighting(false);
  TGxGraphicsContext view(&target);
  std::int64_t dark = 0;
  for (double turn = 0; turn < 0.27; turn += 0.005) {  // by a facet
    GRxWorldCamera camera;
    camera.SetPositionTargetUpVector({7 * std::cos(turn), 7 * std::sin(turn), 0}, {}, {0, 0, 1});
    camera.SetFieldOfView(-1, 1, -1, 1);
    camera.SetDepthLimits(-5, -9);
    target.SetCamera(camera);
    target.Clear(GRxBuffer::ColorAndDepth);
    target.SetColor(c_red);
    // The sleeve has to be drawn first, since its depth is what hides the lines of the rod.
    sleeve.Draw(&view, nullptr);
    target.SetColor(GRxColor(0, 0, 0, 1));
    rod.Draw(&view, nullptr);
    // Opaque black is the colour of the rod's lines alone, so a single such pixel means that one
    // came through.
    dark += std::ranges::count(target.Picture().colors, 0xff000000);
  }
  EXPECT_EQ(dark, 0);
}

// A point on the line between two others, far from the origin: its numbers put it a step to one side.
TEST(DisplayListMesh, DrawsNoSilhouettesWhereRoundingTurnsATriangle) {
  constexpr float c_far = 20000;
  // Floats near 20000 are 1/512 apart, so the point between lies about 0.002 above the line from
  // left to right.
  const GRxPoint3f left(c_far - 2, c_far, 0), right(c_far + 2, c_far, 0),
      between(c_far, std::nextafter(c_far, 1e9f), 0), above(c_far, c_far + 3, 0), below(c_far, c_far - 3, 0);
  TGxDisplayListMesh flat;
  flat.SetPoints(std::vector{left, right, between, above, below});
  // That small step gives the thin triangle 0, 2, 1 a normal that points down while its three
  // neighbours point up. Taken at its word, it would be outlined as if it turned away.
  flat.SetConnectivity(std::vector<std::uint32_t>{0, 1, 3, 0, 2, 1, 0, 4, 2, 2, 4, 1});
  flat.PushAttribute(new TGxMeshAspectsPrimAttr(false, true, 1));
  GRxRecordingTarget target;
  TGxGraphicsContext view(&target);
  GRxWorldCamera camera;
  camera.SetPositionTargetUpVector({c_far, c_far, 10}, {c_far, c_far, 0}, {0, 1, 0});
  target.SetCamera(camera);
  flat.Draw(&view, nullptr);
  EXPECT_TRUE(target.Find("DrawLineSet").empty());
}

// A long roof, whose pieces come in any order and whose sides have points of their own.
TEST(DisplayListMesh, DrawsSilhouettesFromEndToEndAndLeavesSharpEdgesToThoseWhoDrawThem) {
  struct Case {
    bool isSharp, onlySmooth;
    std::size_t pieces;
  };
  // Each of the four pieces adds one segment of the ridge. A sharp ridge counts as well, unless
  // silhouettes are limited to smooth edges, and then nothing is left to draw.
  for (const Case& c : {Case{true, false, 4}, {false, true, 4}, {true, true, 0}}) {
    const GRxVector3f up(0, 0, 1), left = c.isSharp ? GRxVector3f(-0.7f, 0, 0.7f) : up,
                                   right = c.isSharp ? GRxVector3f(0.7f, 0, 0.7f) : up;
    std::vector<GRxPoint3f> points;
    std::vector<GRxVector3f> normals;
    std::vector<std::uint32_t> triangles;
    // The pieces start at 2, 0, 3 and 1, so their order in the mesh is not the order along the
    // ridge.
    for (const float y : {2.0f, 0.0f, 3.0f, 1.0f})
      for (const GRxPoint3f& point : {GRxPoint3f(-1, y, 0), GRxPoint3f(0, y, 1), GRxPoint3f(0, y + 1, 1),
                                      GRxPoint3f(0, y, 1), GRxPoint3f(1, y, 0), GRxPoint3f(0, y + 1, 1)}) {
        // The size is the index of the point about to be added, so it is read before the push. Of
        // the six points in a piece the first three belong to the left side.
        normals.push_back(points.size() % 6 < 3 ? left : right);
        triangles.push_back(static_cast<std::uint32_t>(points.size()));
        points.push_back(point);
      }
    TGxDisplayListMesh roof;
    roof.SetPoints(points);
    roof.SetNormals(normals);
    roof.SetConnectivity(triangles);
    auto* aspects = new TGxMeshAspectsPrimAttr(false, true, 1);
    aspects->SetOnlySmooth(c.onlySmooth);
    roof.PushAttribute(aspects);

    GRxRecordingTarget target;
    TGxGraphicsContext view(&target);
    GRxWorldCamera camera;
    camera.SetPositionTargetUpVector({10, 0, 0}, {0, 0, 0}, {0, 1, 0});
    target.SetCamera(camera);
    roof.Draw(&view, nullptr);
    const auto lines = target.Find("DrawLineSet");
    ASSERT_EQ(lines.size(), c.pieces ? 1u : 0u);
    if (!c.pieces) continue;
    const GRxPrimitive& ridge = lines[0]->primitives.at(0);
    ASSERT_EQ(ridge.indices.size(), 2 * c.pieces);
    // Each segment must begin where the one before ended, so the four form one line without gaps.
    for (std::size_t i = 2; i < ridge.indices.size(); i += 2)
      EXPECT_EQ(ridge.points[ridge.indices[i]], ridge.points[ridge.indices[i - 1]]);
  }
}

TEST(DisplayListIndexedMesh, HasSilhouettesInTheColourOfEdges) {
  TGxDisplayListIndexedMesh mesh;
  mesh.SetPoints(std::vector<GRxPoint3f>{{-1, 0, 0}, {0, 0, 1}, {0, 4, 1}, {1, 0, 0}});
  mesh.SetIndices(std::vector<std::uint32_t>{0, 1, 2, 1, 3, 2});
  mesh.SetEnableSilhouettes(true);
  const GRxColor red(1, 0, 0, 0.5f);
  mesh.PushAttribute(new TGxColorMaterialPrimAttr(GRxMaterial(red), 1));
  for (const bool standsOut : {false, true}) {
    GRxRecordingTarget target;
    TGxGraphicsContext view(&target);
    TGxVisualStyle style;
    style.UseContrastingColorForEdge(standsOut);
    view.SetVisualStyle(&style);
    view.SetRenderStyle(TGxRenderStyle::Silhouettes, true);
    GRxWorldCamera camera;
    camera.SetPositionTargetUpVector({10, 0, 0}, {0, 0, 0}, {0, 1, 0});
    target.SetCamera(camera);
    mesh.Draw(&view, nullptr);
    const auto lines = target.Find("DrawLineSet");
    ASSERT_EQ(lines.size(), 1u);
    // A contrasting colour replaces the red with black but keeps the opacity of 0.5.
    EXPECT_EQ(lines[0]->primitives.at(0).state->color, standsOut ? GRxColor(0, 0, 0, 0.5f) : red);
  }
}

TEST(DisplayListMesh, PackedVectorsComeBack) {
  // A fixed seed gives the same vectors in each run.
  std::mt19937 dice(7);
  std::uniform_real_distribution<float> number(-1, 1);
  // A zero vector has no direction to pack and must come back as zero, not as something that is no
  // number.
  EXPECT_EQ(TGxDisplayListEnhancedMesh::UnpackNormal(TGxDisplayListEnhancedMesh::PackNormal({})), GRxVector3f());
  EXPECT_EQ(TGxDisplayListEnhancedMesh::UnpackUV(TGxDisplayListEnhancedMesh::PackUV({})), GRxVector3f());
  for (int i = 0; i < 1000; ++i) {
    OlGeVector3d v(number(dice), number(dice), number(dice));
    // The dice fill a cube whose corners are sqrt(3) away, so longer vectors are cut back to
    // length 1. Shorter ones keep their length, which PackUV has to preserve.
    if (v.length() > 1) v.normalize();
    const OlGeVector3d uv = TGxDisplayListEnhancedMesh::UnpackUV(TGxDisplayListEnhancedMesh::PackUV(GRxVector3f(v)));
    for (const double error : {uv.x - v.x, uv.y - v.y, uv.z - v.z}) EXPECT_LE(std::abs(error), 0.001);
    v.normalize();
    const auto packed = TGxDisplayListEnhancedMesh::PackNormal(GRxVector3f(v));
    EXPECT_LE((OlGeVector3d(TGxDisplayListEnhancedMesh::UnpackNormal(packed)) - v).length(), 0.001);
  }
}

// Both come from files and scanners. An index that leads nowhere, or a point that is no number, costs its triangle.
TEST(DisplayListIndexedMesh, LeavesOutWhatItsPointsDoNotHold) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  constexpr float c_none = std::numeric_limits<float>::quiet_NaN(), c_far = std::numeric_limits<float>::infinity();
  auto* points = RSe::New<TGxCoordinateSet>(
      segment, std::vector<GRxPoint3f>{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {9, 9, 9}, {c_none, 0, 0}, {0, 0, c_far}});
  auto* indices =
      RSe::New<TGxCoordinateIndexSet>(segment, std::vector<std::uint32_t>{4, 0, 1, 0, 1, 2, 0, 3, 6, 3, 5, 0, 3});
  TGxDisplayListIndexedMesh mesh;
  GRxRecordingTarget target;
  TGxGraphicsContext view(&target);
  mesh.Draw(&view, nullptr);  // without any set
  EXPECT_TRUE(mesh.BoundingBox().IsEmpty());

  mesh.SetCoordinateSet(points);
  mesh.SetCoordinateIndexSet(indices);
  // Point 3 at (9, 9, 9) is used by broken triangles alone and must not widen the box.
  EXPECT_EQ(mesh.BoundingBox().max, OlGePoint3d(1, 1, 0));
  mesh.Draw(&view, nullptr);
  const GRxPrimitive& drawn = target.Find("DrawIndexedMesh").at(0)->primitives.at(0);
  // The points are drawn straight from the set's own array, without a copy. The indices are four
  // triples, without the thirteenth.
  EXPECT_EQ(drawn.points.data(), points->Get().data());
  EXPECT_EQ(drawn.indices.size(), 12u);
  // Point 0 is a corner of all four triangles, so its normal shows that the broken ones add
  // nothing to it.
  EXPECT_EQ(drawn.normals[0], GRxVector3f(0, 0, 1));
}

}  // namespace
