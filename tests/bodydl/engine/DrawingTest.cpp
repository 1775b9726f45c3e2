/*
 * Draws bodies into a recording target and checks what reaches it: triangles and lines by mask,
 * single entities, silhouettes, and picks. Drawn and LengthOfLines reduce the recorded calls to
 * counts and lengths, which can be worked out by hand for boxes and cylinders. The target keeps
 * collecting calls, so they are cleared before a new measurement. The later tests use Scene, which
 * runs whole frames through a scene walk, to check that a still view builds no further lists and
 * that an interrupted fill is finished later.
 */
#include "app/model/Freeform.h"
#include "app/model/Part.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "tests/support/BodyDL.h"
#include "tests/support/Settings.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

using DrawingTest = SettingsTest;

// How many triangles and lines a run of calls draws, lists included.
struct Drawn {
  std::size_t triangles = 0, segments = 0;
  explicit Drawn(const GRxRecordingTarget& target) {
    for (const GRxCall& call : target.calls)
      for (const GRxPrimitive& primitive : call.primitives) {
        // Without this, geometry would be counted once while its list is recorded and again when
        // the list is drawn.
        if (call.list) continue;  // shown when the list is drawn
        // An indexed primitive shares points between its triangles or lines, so its size comes
        // from the indices; the points are counted only where there are none.
        const std::size_t count = primitive.indices.empty() ? primitive.points.size() : primitive.indices.size();
        if (primitive.kind == GRxPrimitive::Triangles) triangles += count / 3;
        if (primitive.kind == GRxPrimitive::Lines) segments += count / 2;
        if (primitive.kind == GRxPrimitive::LineStrip) segments += count - 1;
      }
  }
};

TEST_F(DrawingTest, TheMaskSaysWhatIsDrawn) {
  ShownBody box;
  // Besides counting, this checks that attribute pushes and pops balance, since one left over
  // would carry into later drawing.
  const auto draw = [&](std::int32_t mask) {
    box.target.calls.clear();
    box.list.Draw(mask, &box.view, box.view.GetPrimAttrCtx(), nullptr);
    EXPECT_EQ(box.target.PushDepth(), 0);
    EXPECT_TRUE(box.list.IsConsistent());
    return Drawn(box.target);
  };
  // A box has six faces of two triangles and twelve edges of one segment.
  EXPECT_EQ(draw(BodyDrawMask::Faces).triangles, 12u);
  EXPECT_EQ(draw(BodyDrawMask::Faces).segments, 0u);
  EXPECT_EQ(draw(BodyDrawMask::Edges).segments, 12u);
  EXPECT_EQ(draw(BodyDrawMask::Faces | BodyDrawMask::Edges).triangles, 12u);
  EXPECT_EQ(draw(0).triangles, 0u);
}

TEST_F(DrawingTest, SingleEntitiesAreDrawnAndFilledWithoutTheRest) {
  ShownBody box;
  const MIxDualCurrency face(mix::get_all_faces(box.body).front(), MIxDualCurrency::c_anyType);
  const MIxDualCurrency edge(mix::get_all_edges(box.body).front(), MIxDualCurrency::c_anyType);
  // Mode 0 draws the entities themselves, while a mask such as Edges draws that part of them, so a
  // face then gives its four edges and no triangles.
  const auto draw = [&](std::initializer_list<MIxDualCurrency> identities, std::int32_t mode) {
    box.target.calls.clear();
    EXPECT_TRUE(box.list.Draw(std::vector(identities), &box.view, box.view.GetPrimAttrCtx(), mode));
    EXPECT_TRUE(box.list.IsConsistent());
    return Drawn(box.target);
  };
  EXPECT_EQ(draw({face}, 0).triangles, 2u);
  // Only 1 + 4 of the 18 faces and edges are filled, so drawing one entity does not fill the whole
  // level.
  EXPECT_EQ(box.ItemsAt(0), 5);  // the face and its edges
  EXPECT_EQ(draw({edge}, 0).segments, 1u);
  EXPECT_EQ(draw({face}, BodyDrawMask::Edges).segments, 4u);
  EXPECT_EQ(draw({face}, BodyDrawMask::Edges).triangles, 0u);
  box.list.InvalidateEntity(edge);
  EXPECT_EQ(draw({edge}, 0).segments, 1u) << "an edge that changed alone";

  // An identity that is not in the body. One such entry makes the whole call return false, even
  // next to a face that can be drawn.
  const MIxDualCurrency stranger(0, 4711);
  EXPECT_FALSE(box.list.DrawFace(stranger, &box.view, box.view.GetPrimAttrCtx()));
  EXPECT_FALSE(box.list.Draw(std::vector{face, stranger}, &box.view, box.view.GetPrimAttrCtx()));

  box.list.DeleteFace(mix::get_all_faces(box.body).front(), false);
  // Cleared by hand because the helper above expects the draw to succeed.
  box.target.calls.clear();
  EXPECT_FALSE(box.list.Draw(std::vector{face}, &box.view, box.view.GetPrimAttrCtx(), BodyDrawMask::Edges));
  EXPECT_EQ(Drawn(box.target).segments, 0u) << "of a face that is not there";
}

TEST_F(DrawingTest, NothingHappensWithoutAContext) {
  ShownBody box;
  const MIxDualCurrency face(mix::get_all_faces(box.body).front(), MIxDualCurrency::c_anyType);
  box.list.DrawFaces(nullptr, nullptr);
  box.list.DrawFaces(&box.view, nullptr);
  EXPECT_FALSE(box.list.DrawFace(face, nullptr, nullptr));
  EXPECT_FALSE(box.list.Draw(std::span(&face, 1), &box.view, nullptr));
  EXPECT_EQ(TGxBodyDisplayList::ChooseCappingLevel(box.builder, nullptr), -1);
  // A refused call must not leave a level behind either.
  EXPECT_EQ(box.builder.GetLODs().GetNumLevels(), 0);
}

TEST_F(DrawingTest, SilhouettesAreWhereTheSurfaceTurnsAway) {
  ShownBody cylinder([](const auto& partition) { return mix::make_cone(partition, 1, 1, 2); });
  TGxPrimAttrCtx* attributes = cylinder.view.GetPrimAttrCtx();
  const MIxDualCurrency wall(mix::get_all_faces(cylinder.body).front(), MIxDualCurrency::c_anyType);
  EXPECT_TRUE(cylinder.list.DrawSilhouettes(wall, &cylinder.view, attributes));
  // The wall alone has just its two straight sides, from rim to rim.
  EXPECT_EQ(Drawn(cylinder.target).segments, 2u);

  cylinder.target.calls.clear();
  cylinder.list.Draw(BodyDrawMask::Silhouettes, &cylinder.view, attributes, nullptr);
  EXPECT_GT(Drawn(cylinder.target).segments, 10u);  // half of each rim too
  EXPECT_EQ(Drawn(cylinder.target).triangles, 0u);
}

TEST_F(DrawingTest, SilhouettesHaveTheColourOfTheEdgesWhateverThatOfTheFaces) {
  ShownBody cylinder([](const auto& partition) { return mix::make_cone(partition, 1, 1, 2); });
  const GRxColor red(1, 0, 0, 1);
  cylinder.list.SetEdgeColor(red, 0);
  cylinder.list.SetFaceColor({0, 0, 1, 1}, 100);
  // The unary plus makes the first entry an int like the result of the | in the second, so that
  // the list has one element type.
  for (const std::int32_t mask : {+BodyDrawMask::Silhouettes, BodyDrawMask::Silhouettes | BodyDrawMask::Edges}) {
    cylinder.target.calls.clear();
    cylinder.list.Draw(mask, &cylinder.view, cylinder.view.GetPrimAttrCtx(), nullptr);
    EXPECT_GT(Drawn(cylinder.target).segments, 0u);
    for (const GRxCall& call : cylinder.target.calls)
      for (const GRxPrimitive& lines : call.primitives) EXPECT_EQ(lines.state->color, red);
  }
}

// Adds up the drawn lines, reading the indices in pairs: 0 and 1, then 2 and 3. It does not look
// at the kind of primitive, so the mask must not ask for faces, whose indices would be summed as
// lines.
double LengthOfLines(ShownBody& body, std::int32_t mask) {
  body.target.calls.clear();
  body.list.Draw(mask, &body.view, body.view.GetPrimAttrCtx(), nullptr);
  double length = 0;
  for (const GRxCall& call : body.target.calls)
    for (const GRxPrimitive& lines : call.primitives)
      for (std::size_t i = 1; i < lines.indices.size(); i += 2)
        length += OlGePoint3d(lines.points[lines.indices[i - 1]]).distanceTo(lines.points[lines.indices[i]]);
  return length;
}

TEST_F(DrawingTest, WithoutEdgesABodyIsOutlinedAllAround) {
  const auto box = [](const auto& partition) { return mix::make_box(partition, {3, 2, 1}); };
  const auto cylinder = [](const auto& partition) { return mix::make_cone(partition, 1, 1, 3); };
  const auto expectOutline = [](auto make, double tolerance, double length) {
    SCOPED_TRACE(tolerance);
    ShownBody body(make);
    body.view.SetModelTolerance(tolerance);
    EXPECT_NEAR(LengthOfLines(body, BodyDrawMask::Silhouettes), length, 0.05 * length);
  };
  // Three faces of the box are in view, so the outline runs along two edges of every length: 2 *
  // (3 + 2 + 1) = 12.
  expectOutline(box, 0.02, 12);
  // The expected length is the two sides of height 3 and half of each rim, together one full
  // circle of radius 1: 6 + 6.28 = 12.28.
  for (const double tolerance : {0.02, 0.0005})  // the rims of the finer one have more points than are merged
    expectOutline(cylinder, tolerance, 2 * 3 + 2 * std::numbers::pi);

  ShownBody bare(box);  // in a view that shows edges too
  // With its edges gone the body has nothing to draw for the Edges bit, so the full outline is
  // still due although the mask asks for both.
  for (const MIxEDGE& edge : mix::get_all_edges(bare.body)) bare.list.DeleteEdge(edge, false);
  EXPECT_NEAR(LengthOfLines(bare, BodyDrawMask::Silhouettes | BodyDrawMask::Edges), 12, 0.6);
}

TEST_F(DrawingTest, BesideEdgesABodyIsOutlinedWhereItIsRound) {
  // Has to come before any body is filled. The last part of this test takes the normals from the
  // mesh of one face and must not touch the others.
  preferences.SetMeshCoalesceOptions(0);  // each face has a mesh of its own
  // Returns what silhouettes add to the edges. The sides of a cylinder count here, but its rims do
  // not, as they are edges already.
  const auto besideEdges = [](ShownBody& body) {
    return LengthOfLines(body, BodyDrawMask::Edges | BodyDrawMask::Silhouettes) -
           LengthOfLines(body, BodyDrawMask::Edges);
  };

  // Seen from the front, both outlines of a tube run along edges of its eight patches.
  ShownBody tube([](const auto& partition) {
    return MakeTurnedShell(partition, std::array<OlGePoint2d, 2>{{{1, 0}, {1, 3}}}, {});
  });
  tube.view.GetCamera().SetPositionTargetUpVector({0, -20, 1}, {0, 0, 1}, {0, 0, 1});
  // The target has a camera of its own, which has to follow that of the view.
  tube.target.SetCamera(tube.view.GetCamera());
  EXPECT_NEAR(besideEdges(tube), 2 * 3, 0.1);

  ShownBody column([](const auto& partition) {
    MIxExtrusion shape{.height = 3};
    // Sixty corners, six degrees apart, make a prism that looks almost round but has only flat
    // faces. The expected difference is exactly 0, since not one line may be added.
    for (int i = 0; i < 60; ++i)
      shape.outline.push_back({std::cos(i * std::numbers::pi / 30), std::sin(i * std::numbers::pi / 30)});
    return mix::make_extrusion(partition, shape);
  });
  EXPECT_EQ(besideEdges(column), 0) << "flat faces have only edges, however blunt";

  ShownBody cylinder([](const auto& partition) { return mix::make_cone(partition, 1, 1, 3); });
  EXPECT_NEAR(besideEdges(cylinder), 2 * 3, 0.1);
  const MIxFACE bottom = mix::get_all_faces(cylinder.body)[1];
  // Prepare fills the level and returns its index, so the mesh exists before it is changed in
  // place.
  auto& mesh = dynamic_cast<TGxDisplayListMesh&>(*cylinder.Entity(bottom)->ItemAt(cylinder.Prepare()));
  mesh.SetNormals(std::span<const GRxVector3f>());
  // Only the bottom has lost its normals, so only its half rim of length pi is added to the two
  // sides: 6 + 3.14 = 9.14.
  EXPECT_NEAR(besideEdges(cylinder), 2 * 3 + std::numbers::pi, 0.2) << "without normals no edge is sharp";
}

// A pick straight down through a point of the box from (0, 0, 0) to (3, 2, 1).
std::vector<MIxDualCurrency> PickDown(ShownBody& box, double x, double y) {
  TGxSelectionContextBase pick(&box.view);
  // The ray starts above the top at z = 2 and below it passes through the bottom too, so a pick
  // well inside the outline finds two faces.
  pick.PickPoint({x, y, 5});
  pick.PickDirection({0, 0, -1});
  // Wide enough that a pick at y = 0.02 also catches the edges at y = 0, and narrow enough that
  // one at (1, 1) catches no edge.
  pick.Aperture(0.05);
  TGxDisplayListSelector selector;
  box.list.Select(&pick, &selector);
  std::vector<MIxDualCurrency> found;
  for (const TGxSelection& hit : selector.Hits())
    found.push_back(static_cast<TGxBodyDLEntity*>(hit.GetItem().GetTarget())->GetEntity());
  return found;
}

TEST_F(DrawingTest, PicksNameFacesAndEdgesAndMakeNoFinerLevel) {
  ShownBody box;
  // Fills the one level that the picks have to make do with, before faceting is turned off.
  box.Prepare();
  box.view.SetOkToFacet(false);
  box.view.SetModelTolerance(1e-4);                                 // a finer level would be due
  const std::vector<MIxFACE> faces = mix::get_all_faces(box.body);  // bottom and top come first
  const auto isThere = [](const std::vector<MIxDualCurrency>& found, const MIxENTITY& entity) {
    return std::ranges::find(found, MIxDualCurrency(entity, MIxDualCurrency::c_anyType)) != found.end();
  };
  const std::vector<MIxDualCurrency> inside = PickDown(box, 1, 1), atEdge = PickDown(box, 1, 0.02);
  EXPECT_EQ(inside.size(), 2u);
  EXPECT_TRUE(isThere(inside, faces[0]) && isThere(inside, faces[1]));
  EXPECT_EQ(atEdge.size(), 4u);  // and the two edges at y = 0
  EXPECT_TRUE(PickDown(box, -1, 1).empty());

  // The pick itself has to fill the face again, as no drawing comes between. The level count
  // afterwards shows that this went into the present level and not a new one.
  box.list.InvalidateEntity({faces[1], MIxDualCurrency::c_anyType});
  EXPECT_TRUE(isThere(PickDown(box, 1, 1), faces[1])) << "an edit needs no frame to be picked";
  EXPECT_TRUE(box.builder.IsLODComplete(0));
  EXPECT_EQ(box.builder.Levels().GetNumLevels(), 1);
}

// The body in a scene that is drawn frame by frame.
struct Scene {
  // Members are built in this order and the later ones use the earlier: the part needs the
  // document, the target the display, the view the target, and the walk both document and view.
  // Keep the order when adding to them.
  Document document;
  Part part{document};
  GRxDisplay display{{0, 0, 400, 300}};
  GRxRecordingTarget target{&display};
  TGxGraphicsContext view{&target};
  PMxBodyNode* node;
  TGxSceneWalk walk{document.SceneRoot(), &view};

  explicit Scene(bool isPlate = false) {
    const RSeRef<MIxPartition> partition = document.Partition();
    const MIxBODY body = isPlate ? mix::make_box(partition, {2, 2, 1}) : mix::make_cone(partition, 1, 1, 2);
    mix::set_hole(body, 0.5);  // of a box only
    node = &part.Add(body);
    view.GetCamera().SetPositionTargetUpVector({10, -16, 11}, {}, {0, 0, 1});
    // Fit comes after the direction is set. Its ratio matches the 400 by 300 display.
    view.GetCamera().Fit(node->BoundingBox(nullptr), 4.0 / 3);
  }
  TGxBodyDLBuilder& Builder() { return *node->GetBodyDL()->GetBuilder(); }

  // Runs one frame and returns its triangles. A tolerance of 0 leaves that of the view alone, so
  // Frame() without an argument is a still frame.
  std::size_t Frame(double tolerance = 0) {
    if (tolerance > 0) view.SetModelTolerance(tolerance);
    target.calls.clear();
    walk.Frame();
    EXPECT_EQ(target.PushDepth(), 0);
    EXPECT_TRUE(node->GetBodyDL()->IsConsistent());
    return Drawn(target).triangles;
  }
};

TEST_F(DrawingTest, EachViewGetsItsLevelAndStillFramesMakeNothing) {
  Scene scene;
  // The two frames run in this order, coarse first, because declarators in one declaration are
  // evaluated one after the other.
  const std::size_t coarse = scene.Frame(0.5), fine = scene.Frame(0.005);
  EXPECT_GT(fine, 3 * coarse);
  EXPECT_EQ(scene.Frame(0.5), coarse);
  const std::int32_t levels = scene.Builder().Levels().GetNumLevels();
  for (int i = 0; i < 100; ++i) {
    EXPECT_EQ(scene.Frame(), coarse);
    // No list may be recorded anew, as the level for 0.5 is already there. The level count below
    // catches a level that is made without being drawn.
    EXPECT_TRUE(scene.target.Find("BeginList").empty());
  }
  EXPECT_EQ(scene.Builder().Levels().GetNumLevels(), levels);
}

TEST_F(DrawingTest, AFaceThatFailsLeavesAHole) {
  Scene scene(true);
  mix::set_hole(scene.node->GetBodyDL()->GetBody(), 0);  // the wall of the hole is gone, and nobody tells the node
  const std::size_t rest = scene.Frame(0.05);
  // The six flat sides with two triangles each; the wall gives none.
  EXPECT_EQ(rest, 12u);
  const std::int32_t levels = scene.Builder().Levels().GetNumLevels();
  for (int i = 0; i < 100; ++i) {
    EXPECT_EQ(scene.Frame(), rest);
    // The failed face must not be tried again in every frame, nor lead to a new level, although
    // its level lacks it for good.
    EXPECT_TRUE(scene.target.Find("BeginList").empty());
  }
  EXPECT_EQ(scene.Builder().Levels().GetNumLevels(), levels);
}

TEST_F(DrawingTest, WhenTimeRunsOutTheCoarsePictureStaysUntilAnIdleFrame) {
  preferences.SetRefacetingTimeout(1);
  for (const bool hasSilhouettes : {false, true}) {  // with them a list holds for one camera only
    SCOPED_TRACE(hasSilhouettes);
    // Declared before the scene, so that it outlives the view that is given its address.
    TGxVisualStyle style;
    style.EnabledSilhouettes(hasSilhouettes);
    Scene scene;
    scene.view.SetVisualStyle(&style);
    const std::size_t coarse = scene.Frame(0.5);

    // Set only after the coarse frame, which has to be finished to serve as the picture that
    // stays.
    mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(1);
    scene.view.SetFlag(TGxGraphicsContext::MayInterruptFaceting | TGxGraphicsContext::FacetingTimerArmed, true);
    EXPECT_EQ(scene.Frame(0.001), coarse);  // finer than the saved levels, which are always made to the end
    // The tolerance differs slightly from the frame before, so this is not yet an idle frame and
    // the fill is not finished.
    EXPECT_EQ(scene.Frame(0.0011), coarse) << "the view still changes";
    // The first frame with an unchanged view completes the fine level. The frame after it must
    // find everything done, with no list or level added.
    EXPECT_GT(scene.Frame(), 3 * coarse);
    const std::int32_t levels = scene.Builder().Levels().GetNumLevels();
    scene.Frame();
    EXPECT_TRUE(scene.target.Find("BeginList").empty());
    EXPECT_EQ(scene.Builder().Levels().GetNumLevels(), levels);
  }
}

}  // namespace
