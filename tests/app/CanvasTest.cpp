/*
 * Builds small documents of solid bodies, draws them through a CanvasView and checks the pixels in
 * the canvas, what PickAt returns, or both. Document, part, canvas and view are set up in that
 * order, then the camera is aimed and the view drawn before a pixel is read or a pick is made.
 * Highlights are tested by adding a Selection to the view's Walk as an observer and drawing again,
 * section cuts and analyses by attributes pushed onto the part's node. Colours are compared with
 * one another or with wide bounds, so the tests do not depend on exact shades.
 */
#include "app/view/Canvas.h"

#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/model/Places.h"
#include "app/view/Picking.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/geometry/BBox.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/support/OldPart.h"

#include <gtest/gtest.h>

namespace {

// Wherever it lies: far outside the box that is looked at too, and in a parallel view behind the eye.
TEST(CanvasView, WhatIsForemostHidesWhatIsBehindItAndIsPicked) {
  // Both numbers are the undersides of plates one unit thick, so the upper plate in the first case
  // reaches from -30 to -29. The box given to the view below spans only -1 to 1 in depth, so none
  // of the plates lies in it.
  constexpr struct {
    GRxCamera::EProjection projection;
    double upper, lower;
  } cases[] = {{GRxCamera::Parallel, -30, -40},    {GRxCamera::Parallel, -12000, -15000},
               {GRxCamera::Parallel, 40, 30},      {GRxCamera::Parallel, 15000, 12000},
               {GRxCamera::Perspective, -30, -40}, {GRxCamera::Perspective, -100, -130},
               {GRxCamera::Perspective, 12, 9}};
  for (const auto& [projection, upper, lower] : cases) {
    SCOPED_TRACE(testing::Message() << projection << ' ' << upper);
    Document document;
    Part part(document);
    Canvas canvas(1, 1, 60, 60);
    CanvasView view(canvas, 0, document.SceneRoot());
    GRxWorldCamera& camera = view.Context().GetCamera();
    camera.SetProjectionType(projection);
    view.From(OlGeVector3d::kZAxis, {{-4, -4, -1}, {4, 4, 1}}, OlGeVector3d::kYAxis);
    // The limits are noted before any body exists, to be compared at the end with those after
    // drawing and picking.
    double nearest, farthest;
    camera.GetDepthLimits(nearest, farthest);

    part.Add(mix::make_box(document.Partition(), {8, 8, 1}, At(-4, -4, upper)), {1, 0, 0, 1});
    part.Add(mix::make_box(document.Partition(), {8, 8, 1}, At(-4, -4, lower)), {0, 1, 0, 1});
    // This blue plate has its top 0.01 below the eye and would fill the window if it were drawn.
    // It contains no red, so the colour check would fail, and the pick would give its height
    // instead of that of the red plate.
    if (projection == GRxCamera::Perspective)  // too near to be seen
      part.Add(mix::make_box(document.Partition(), {8, 8, 0.01}, At(-4, -4, camera.GetPosition().z - 0.02)),
               {0, 0, 1, 1});
    view.Draw();
    const GRxColor shown = canvas.Target().GetPixel(30, 30);
    // Lighting may change the shade of the red plate, so the ratio of red to green is tested. The
    // green plate behind it would turn the ratio round.
    EXPECT_GT(shown.red, 2 * shown.green);
    const auto picked = PickAt(view, {0.5, 0.5});
    ASSERT_EQ(picked.size(), 1u);
    // The point must lie on the top of the upper plate: for upper = -30 that is -29, while the
    // lower plate would give -39.
    EXPECT_NEAR(picked[0].selection->GetPoint().z, upper + 1, 1e-6);

    double nearestNow, farthestNow;
    camera.GetDepthLimits(nearestNow, farthestNow);
    EXPECT_EQ(nearestNow, nearest);
    EXPECT_EQ(farthestNow, farthest);
  }
}

// A cube on a floor that reaches below the eye. With a near target hidden edges would show, with a far one the floor
// would be cut open.
TEST(CanvasView, LooksTheSameHoweverFarAheadThePerspectiveTargetIs) {
  Document document;
  Part part(document);
  part.Add(mix::make_box(document.Partition(), {2, 2, 2}, At(-1, -1)));
  part.Add(mix::make_box(document.Partition(), {40, 40, 1}, At(-20, -20, -1)));
  Canvas canvas(1, 1, 200, 150);
  CanvasView view(canvas, 0, document.SceneRoot());
  // Draws the same view for a target at any distance. The eye and the direction stay, and the
  // field grows with the distance: 1.2 wide at 1 and 0.012 wide at 0.01 are the same pyramid. So
  // the pictures may differ only through how depth is handled.
  const auto picture = [&](double distance) {
    const OlGePoint3d eye(3, -12, 2);
    GRxWorldCamera& camera = view.Context().GetCamera();
    camera.SetProjectionType(GRxCamera::Perspective);
    camera.SetPositionTargetUpVector(eye, eye + OlGeVector3d(-0.25, 1, -0.1).normalize() * distance,
                                     OlGeVector3d::kZAxis);
    camera.SetFieldOfView(-0.6 * distance, 0.6 * distance, -0.45 * distance, 0.45 * distance);
    // The limits are a thin slice around the target, for 12 from 10.8 to 13.2 ahead of the eye,
    // for 0.01 from 0.009 to 0.011. If they were taken literally, cube and floor would vanish or
    // be cut with most targets.
    camera.SetDepthLimits(-0.9 * distance, -1.1 * distance);
    view.Draw();
    return canvas.Target().Picture().colors;
  };
  const std::vector<std::uint32_t> wanted = picture(12);
  for (const double distance : {0.01, 0.3, 100.0}) {
    const std::vector<std::uint32_t> seen = picture(distance);
    std::ptrdiff_t others = 0;
    for (std::size_t i = 0; i < seen.size(); ++i) others += seen[i] != wanted[i];
    // Fewer than 20 of the 30000 pixels may differ, which leaves room for rounding along edges but
    // not for a hidden edge that shows or a hole in the floor.
    EXPECT_LT(others, 20) << distance;
  }
}

// A plate whose left edge goes up through the middle of the window, ever further away and as much larger.
TEST(CanvasView, AClickTakesAnEdgeWithinFourPixelsAtEveryDistance) {
  for (const double distance : {0.2, 1.0, 20.0, 100.0}) {
    SCOPED_TRACE(distance);
    Document document;
    Part part(document);
    // Width, height and distance grow together, so the plate looks equally large each time. It
    // starts at x = 0, straight ahead of the eye, and reaches equally far up and down: at distance
    // 20 it is 100 wide and 200 high.
    part.Add(mix::make_box(document.Partition(), {5 * distance, 0.01, 10 * distance}, At(0, distance, -5 * distance)));
    Canvas canvas(1, 1, 400, 400);
    CanvasView view(canvas, 0, document.SceneRoot());
    GRxWorldCamera& camera = view.Context().GetCamera();
    camera.SetProjectionType(GRxCamera::Perspective);
    camera.SetPositionTargetUpVector({}, {0, 1, 0}, OlGeVector3d::kZAxis);
    // The field is one unit wide at distance 1, so a pixel covers 1/400 there and 1/4 at distance
    // 100. A reach measured in model units could not suit both.
    camera.SetFieldOfView(-0.5, 0.5, -0.5, 0.5);
    camera.SetDepthLimits(-0.01, -10);
    view.Draw();
    // Turns an offset from the edge in pixels into a place in the window, which runs from 0 to 1:
    // 3 pixels give 0.5075. The result is the type of the first hit, or -1 if nothing is hit.
    const auto picked = [&](double pixelsRight) {
      const auto hits = PickAt(view, {0.5 + pixelsRight / 400, 0.5});
      return hits.empty() ? -1 : IdentityOf(*hits[0].selection).Type();
    };
    // Left of the edge there is only empty space, and right of it the plate's face. Five pixels
    // away the edge must therefore give way to nothing on one side and to the face on the other,
    // while three pixels away it wins on both.
    EXPECT_EQ(picked(-5), -1);
    EXPECT_EQ(picked(-3), static_cast<std::int32_t>(MIxKind::Edge));
    EXPECT_EQ(picked(3), static_cast<std::int32_t>(MIxKind::Edge));
    EXPECT_EQ(picked(5), static_cast<std::int32_t>(MIxKind::Face));
  }
}

// The rims of a chamfered bore, three pixels apart.
TEST(CanvasView, AClickTakesTheEdgeThatItIsOnAndNotItsNeighbour) {
  Document document;
  Part part(document);
  MIxRevolution tube;
  // Pairs of radius and height. The chamfer runs from radius 0.6 at height 0.97 to radius 0.63 at
  // height 1, which makes the two rims 0.03 apart when seen from above.
  tube.profile = {{0.6, 0}, {1.6, 0}, {1.6, 1}, {0.63, 1}, {0.6, 0.97}};
  part.Add(mix::make_revolution(document.Partition(), tube));
  Canvas canvas(1, 1, 400, 400);
  CanvasView view(canvas, 0, document.SceneRoot());
  GRxWorldCamera& camera = view.Context().GetCamera();
  for (const auto projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    camera.SetProjectionType(projection);
    camera.SetPositionTargetUpVector({0, 0, 21}, {0, 0, 1}, OlGeVector3d::kYAxis);
    // Four units across 400 pixels make 100 pixels a unit at the target, so the rims are three
    // pixels apart. In perspective this holds too, as the target lies at height 1. A click on one
    // rim is thus within four pixels of the other, and the nearer one has to win.
    camera.SetFieldOfView(-2, 2, -2, 2);
    camera.SetDepthLimits(-1, -40);
    view.Draw();
    // Goes round each rim in 63 steps and clicks exactly on it, so that the choice is tested in
    // every direction across the pixel grid.
    for (const auto& [radius, height] : {std::pair(0.6, 0.97), std::pair(0.63, 1.0)})
      for (double angle = 0.01; angle < 6.28; angle += 0.1) {
        const OlGePoint3d on(radius * std::cos(angle), radius * std::sin(angle), height);
        const auto hits = PickAt(view, PlaceOf(camera, on));
        ASSERT_EQ(hits.size(), 1u);
        const MIxDualCurrency met = IdentityOf(*hits[0].selection);
        EXPECT_EQ(met.Type(), static_cast<std::int32_t>(MIxKind::Edge));
        // The rims are circles around the z axis, so the largest x of an edge's box is its radius.
        // The tolerance of 0.005 is far below the 0.03 between the rims and tells which of them
        // was taken.
        EXPECT_NEAR(mix::get_entity_box(met.GetEntity()).max.x, radius, 0.005) << projection << ' ' << angle;
      }
  }
}

// Of a rib under a sheet that is five pixels thick.
TEST(CanvasView, AClickTakesAnEdgeBehindAThinSheetOnlyWhereThatCanBeSeenThrough) {
  // The expected kind depends on whether the sheet hides what is under it. Being cut somewhere
  // else does not make metal transparent, whereas a low opacity or a style without faces lets the
  // edge through.
  const struct {
    const char* what;
    bool hasFaces, isCut;
    float opacity;
    MIxKind taken;
  } cases[] = {{"metal", true, false, 1, MIxKind::Face},
               {"metal, cut elsewhere", true, true, 1, MIxKind::Face},
               {"glass", true, false, 0.4f, MIxKind::Edge},
               {"wires", false, false, 1, MIxKind::Edge}};
  for (const auto& [what, hasFaces, isCut, opacity, taken] : cases) {
    Document document;
    Part part(document);
    part.Add(mix::make_box(document.Partition(), {4, 4, 0.05}, At(-2, -2)), {0.5f, 0.6f, 0.7f, opacity});
    // The top of the rib touches the underside of the sheet at height 0, and one of its long edges
    // runs along x = 0 from y = -1.5 to 1.5. The sheet's upper side is just 0.05 above that edge,
    // so a generous tolerance in depth would let the edge win through metal.
    part.Add(mix::make_box(document.Partition(), {0.5, 3, 1}, At(0, -1.5, -1)));
    const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
    section->SetSlicingMode(isCut ? TGxSceneSliceCapAttr::OnePlane : TGxSceneSliceCapAttr::Off);
    // The plane stands at x = -1, so the sheet is still whole at x = 0, where the click goes.
    section->SetPlane(0, OlGePlane({-1, 0, 0}, OlGeVector3d::kXAxis));
    Canvas canvas(1, 1, 400, 400);
    CanvasView view(canvas, 0, document.SceneRoot());
    view.From(OlGeVector3d::kZAxis, OlGeVector3d::kYAxis);
    view.Context().GetCamera().SetFieldOfView(-2, 2, -2, 2);
    view.Context().SetRenderStyle(TGxRenderStyle::Faces, hasFaces);
    view.Draw();
    // The place is computed from a point on the rib's hidden edge, so the click meets the edge
    // exactly and only the sheet above can keep it from being taken.
    const auto hits = PickAt(view, PlaceOf(view.Context().GetCamera(), {0, 0.3, 0}));
    ASSERT_EQ(hits.size(), 1u);
    EXPECT_EQ(IdentityOf(*hits[0].selection).Type(), static_cast<std::int32_t>(taken)) << what;
  }
}

// The camera stands in the origin, and its target so far away in a window that is four times as wide.
class WideView {
 public:
  // The order of these members matters: they are built from top to bottom, the part and the view
  // need the document, and the view needs the canvas.
  Document document;
  Part part{document};
  Canvas canvas{1, 1, 400, 400};
  CanvasView view{canvas, 0, document.SceneRoot()};

  // Aims and draws at once, so a test can pick right after it. The field is four times as wide as
  // the target is far, which puts the window's sides about 63 degrees off the line of sight. At
  // distance 1 a unit takes 100 pixels. The up vector must not be parallel to the direction; the
  // tests here look along y.
  void Look(const OlGeVector3d& ahead, double distance) {
    GRxWorldCamera& camera = view.Context().GetCamera();
    camera.SetProjectionType(GRxCamera::Perspective);
    camera.SetPositionTargetUpVector({}, OlGePoint3d() + ahead * distance, {0, 1, 1});
    camera.SetFieldOfView(-2 * distance, 2 * distance, -2 * distance, 2 * distance);
    camera.SetDepthLimits(-0.01, -100);
    view.Draw();
  }
};

TEST(CanvasView, AClickFarAsideTakesEdgesNoFartherAwayThanElsewhere) {
  const double edge = std::sqrt(3);  // 60 degrees off the line of sight
  WideView wide;
  wide.part.Add(mix::make_box(wide.document.Partition(), {5, 0.001, 10}, At(edge, 1, -5)));
  wide.Look(OlGeVector3d::kYAxis, 1);
  // Clicks to the left of the plate's left edge, where there is nothing else to hit, so any hit is
  // due to the reach of the edge. The edge itself is at 0.5 + 1.732 / 4 = 0.933 of the window.
  const auto isTaken = [&](int pixelsBeside) {
    return !PickAt(wide.view, {0.5 + edge / 4 - pixelsBeside / 400.0, 0.5}).empty();
  };
  EXPECT_TRUE(isTaken(3));
  // At 60 degrees a pixel spans a quarter of the angle that it spans in the middle. A reach kept
  // as the angle of four middle pixels would be 16 pixels wide here and would wrongly take the
  // edge from 9.
  EXPECT_FALSE(isTaken(9));
}

// The eye is in a solid, of which it sees nothing unless the style shows back faces.
TEST(CanvasView, AClickTakesTheFacesThatAreSeenFromInside) {
  WideView wide;
  // The eye in the origin is at the centre of this cube, and the red one starts four units ahead.
  // Looking along y, the eye meets the inside of the first and then the outside of the second.
  PMxBodyNode& around = wide.part.Add(mix::make_box(wide.document.Partition(), {2, 2, 2}, At(-1, -1, -1)));
  PMxBodyNode& beyond = wide.part.Add(mix::make_box(wide.document.Partition(), {2, 2, 2}, At(-1, 4, -1)), {1, 0, 0, 1});
  // Checks that picture and pick agree on the body: the middle pixel is red exactly when the red
  // cube is expected, and the one hit must lead to the node of the same body.
  const auto expectSeenAndPicked = [&](PMxBodyNode& body) {
    wide.Look(OlGeVector3d::kYAxis, 1);
    const GRxColor seen = wide.canvas.Target().GetPixel(200, 200);
    EXPECT_EQ(seen.red > 2 * seen.green, &body == &beyond);
    const auto hits = PickAt(wide.view, {0.5, 0.5});
    ASSERT_EQ(hits.size(), 1u);
    EXPECT_EQ(hits[0].path.Top().GetTarget(), &body);
  };
  expectSeenAndPicked(beyond);
  const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(wide.part.Node());
  look->GetPartMaterial()->SetShowBackFaces(true);
  look->SetPriority(2);
  // The material was changed in place, so the node is told that its appearance is different before
  // the next Look draws it.
  wide.part.Node().Invalidate(true, TGxSceneNode::Appearance);
  expectSeenAndPicked(around);
}

// The eye is in the wall of a drilled block, and a click beside the pin in the hole goes through the wall's near side,
// as long as the block hides the backs of its faces.
TEST(CanvasView, ASelectedOrAnalysedFaceShowsTheSidesThatItsBodyShows) {
  WideView wide;
  // The block reaches from y = -0.2 to 3.8, which leaves the eye 0.2 behind its front. The pin is
  // centred at y = 1.8, the middle of the block, and appears about six pixels to each side of the
  // window's centre.
  PMxBodyNode& block = wide.part.Add(mix::make_box(wide.document.Partition(), {4, 4, 4}, At(-2, -0.2, -2)));
  Part::SetHole(block, 1.6);
  wide.part.Add(mix::make_box(wide.document.Partition(), {0.2, 0.2, 4}, At(-0.1, 1.7, -2)), {1, 0, 0, 1});
  const auto section = PushAttr<TGxSceneSliceCapAttr>(wide.part.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(wide.part.Node());
  look->SetPriority(2);
  const RSeRef<TGxAnalysisStyle> draft =
      RSe::New<TGxDraftAnalysisStyle>(wide.document.Graphics(), u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr);

  // A plane at -9 lies below the block, which ends at -2, and removes nothing; one at -1.5 takes
  // off the lowest half unit. The last flag tells whether the near side of the bore, seen from
  // within the wall, changes colour in front of the pin.
  const struct {
    const char* what;
    double sectionAt;
    bool isStyleTwoSided, isInnerSideLit;
  } cases[] = {{"whole", -9, false, false}, {"cut", -1.5, false, true}, {"in a style for both sides", -9, true, true}};
  for (const auto& [what, sectionAt, isStyleTwoSided, isInnerSideLit] : cases) {
    SCOPED_TRACE(what);
    section->SetPlane(0, OlGePlane({0, 0, sectionAt}, OlGeVector3d::kZAxis));
    look->GetPartMaterial()->SetShowBackFaces(isStyleTwoSided);
    wide.part.Node().Invalidate(true, TGxSceneNode::Appearance);
    wide.Look(OlGeVector3d::kYAxis, 1);
    const auto colorAt = [&](std::int32_t x) { return wide.canvas.Target().GetPixel(x, 200); };
    // Colours without any highlight, for both comparisons below. Column 200 looks at the pin and
    // column 230 past it, to the far side of the bore.
    const GRxColor pin = colorAt(200), beside = colorAt(230);
    // Draws again with whatever is attached at that moment. The far side of the bore must change
    // in each case, the near side only where the body shows its back faces too.
    const auto expectLikeTheBody = [&] {
      wide.view.Draw();
      EXPECT_NE(colorAt(230), beside);
      EXPECT_EQ(colorAt(200) != pin, isInnerSideLit);
    };
    // The pick is made before the selection or the analysis is in the scene, and the same face
    // then serves for both.
    const auto picked = PickAt(wide.view, {230 / 400.0, 0.5});
    Selection selection(wide.document.SceneRoot());
    selection.Add(picked);
    wide.view.Walk().AddObserver(&selection);
    expectLikeTheBody();
    // The selection is taken out before the analysis goes in, so that each is judged alone, and
    // before it goes out of scope at the end of the case.
    wide.view.Walk().RemoveObserver(&selection);

    const TGxAnalysisSetup::Faces bore{IdentityOf(*picked.at(0).selection)};
    const auto analysis = PushAttr<TGxAnalysisStyleAttribute>(wide.part.Node(), draft, nullptr, bore);
    wide.part.Node().Invalidate(true, TGxSceneNode::Appearance);
    expectLikeTheBody();
    // The next case takes its plain colours anew and must not find this analysis still in the
    // scene.
    wide.part.Node().DetachAttribute(analysis);
  }
}

// Of a wireframe and of glass it lies in plain sight from both sides, but a sheet of metal covers it, however thin.
TEST(CanvasView, ASelectedFaceIsLitUpFromBehindWhereItsBodyCanBeSeenThrough) {
  using Style = TGxRenderStyle;
  constexpr std::uint32_t c_shaded = Style::Faces | Style::Shaded | Style::Edges;
  // Opacity and thickness are varied apart: glass lets the light through although it is 4 thick,
  // and metal does not although it is only 0.001 thick.
  const struct {
    const char* what;
    std::uint32_t styles;
    float opacity;
    double thickness;
    bool isLitFromBehind;
  } cases[] = {{"wireframe", Style::Edges, 1, 4, true},
               {"glass", c_shaded, 0.4f, 4, true},
               {"smoked glass", c_shaded, 0.9f, 4, true},
               {"sheet", c_shaded, 1, 1e-3, false}};
  for (const auto& [what, styles, opacity, thickness, isLitFromBehind] : cases) {
    SCOPED_TRACE(what);
    Document document;
    Part part(document);
    part.Add(mix::make_box(document.Partition(), {4, thickness, 4}, At(-2, 0, -2)), {0.5f, 0.6f, 0.7f, opacity});
    Canvas canvas(1, 1, 60, 60);
    CanvasView view(canvas, 0, document.SceneRoot());
    // All style bits are cleared first, so that the view shows nothing but what the case asks for.
    view.Context().SetRenderStyle(~0u, false);
    view.Context().SetRenderStyle(styles, true);
    view.From(-OlGeVector3d::kYAxis).Draw();
    Selection selection(document.SceneRoot());
    // Seen from the side of negative y, the middle of the window meets the face at y = 0. This
    // face stays selected while the view moves to the other side and into the body.
    selection.Add(PickAt(view, {0.5, 0.5}));
    // Compares the middle pixel without and with the selection, both freshly drawn from the
    // current camera. The observer is removed again, so a later call starts from the plain
    // picture.
    const auto isLit = [&] {
      view.Draw();
      const GRxColor plain = canvas.Target().GetPixel(30, 30);
      view.Walk().AddObserver(&selection);
      view.Draw();
      view.Walk().RemoveObserver(&selection);
      return canvas.Target().GetPixel(30, 30) != plain;
    };
    EXPECT_TRUE(isLit());
    view.From(OlGeVector3d::kYAxis);
    EXPECT_EQ(isLit(), isLitFromBehind);

    GRxWorldCamera& camera = view.Context().GetCamera();  // in the body, where it would cover the picture
    camera.SetProjectionType(GRxCamera::Perspective);
    // The eye is halfway through the thickness and looks back at the selected face. In the sheet
    // that face is 0.0005 away, still beyond the near limit of 0.0001, so it is not the limit that
    // keeps it dark.
    camera.SetPositionTargetUpVector({0, thickness / 2, 0}, {0, thickness / 2 - 1, 0}, OlGeVector3d::kZAxis);
    camera.SetFieldOfView(-0.5, 0.5, -0.5, 0.5);
    camera.SetDepthLimits(-1e-4, -10);
    EXPECT_FALSE(isLit());
  }
}

// A face and an edge, in the session that made the body and in a later one. The oldest documents number both otherwise.
TEST(CanvasView, WhatIsSelectedStaysLitUpWhileItsBodyChanges) {
  // Only the side at x = width moves when the block is resized; the other three sides and the
  // height of 8 stay.
  const auto block = [](double width) {
    return MIxExtrusion{.outline = {{-4, -4}, {width, -4}, {width, 4}, {-4, 4}}, .height = 8};
  };
  OldDocument made;
  made.part.Add(MakeBody(made.document.Partition(), block(4)));
  // This copy is saved before the two Store calls below and the oldest one after them, so the two
  // are read from different contents. Swapping the steps would make them alike.
  Document loaded(made.part.Save());
  made.StorePlaces();
  made.StoreBody(5);
  Document oldest(made.part.Save());
  for (Document* document : {&made.document, &loaded, &oldest}) {
    // The window shows about ten units, so the first place meets the middle of the top face, and
    // the second, 0.4 of the window away from it, the edge 4 units from the middle.
    for (const Place& place : {Place{0.5, 0.5}, Place{0.5, 0.9}}) {
      Part part(*document);
      PMxBodyNode& body = *ChildrenOf<PMxBodyNode>(part.Node()).back();
      Canvas canvas(1, 1, 100, 100);
      CanvasView view(canvas, 0, document->SceneRoot());
      view.From(OlGeVector3d::kZAxis, {{-5, -5, 0}, {5, 5, 8}}, OlGeVector3d::kYAxis).Draw();
      Selection selection(document->SceneRoot());
      selection.Add(PickAt(view, place));
      const auto picture = [&] { return view.Draw(), canvas.Target().Picture().colors; };
      // The selection is made once and must follow the body through a wider, a narrower and the
      // first shape. Ending at 4 also hands the block to the second place as the first one found
      // it.
      for (const double width : {4.0, 4.5, 3.5, 4.0}) {
        ASSERT_TRUE(part.Resize(body, block(width)));
        // Resizing alone changes the picture, so the plain one is drawn anew for each width and
        // the difference can come only from the selection.
        const auto plain = picture();
        view.Walk().AddObserver(&selection);
        EXPECT_FALSE(picture() == plain) << width;
        view.Walk().RemoveObserver(&selection);
      }
    }
  }
}

// Also when the section comes after the selection. The left half is cut away, in the window's left half.
TEST(CanvasView, ASelectedFaceIsCutAsItsBodyIs) {
  Document document;
  Part part(document);
  part.Add(mix::make_box(document.Partition(), {4, 4, 1}, At(-2, -2)), {1, 0, 0, 1});
  const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
  section->SetPlane(0, OlGePlane({}, OlGeVector3d::kXAxis));
  Canvas canvas(1, 1, 60, 60);
  CanvasView view(canvas, 0, document.SceneRoot());
  view.From(OlGeVector3d::kZAxis, OlGeVector3d::kYAxis).Draw();
  Selection selection(document.SceneRoot());
  // The click lands in the left half, which is cut away later, but it selects the whole top face,
  // whose right half has to stay lit.
  selection.Add(PickAt(view, {0.3, 0.5}));
  view.Walk().AddObserver(&selection);
  // The section is switched on in the second pass, when the selection is already being observed.
  // Pixel (0, 0) shows the background: the left half must match it when cut, so neither the body
  // nor its highlight may remain there.
  for (const bool isCut : {false, true}) {
    section->SetSlicingMode(isCut ? TGxSceneSliceCapAttr::OnePlane : TGxSceneSliceCapAttr::Off);
    part.Node().Invalidate(true, TGxSceneNode::Appearance);
    view.Draw();
    const GRxColor left = canvas.Target().GetPixel(20, 30), right = canvas.Target().GetPixel(40, 30);
    EXPECT_EQ(left == canvas.Target().GetPixel(0, 0), isCut);
    EXPECT_LT(right.red, 0.9f);  // lit up
  }
}

// Of a box whose left half is cut away, as seen from above.
TEST(CanvasView, AnAnalysisOfOneFaceIsCutAndStaysOnIt) {
  Document document;
  Part part(document);
  PMxBodyNode& box = part.Add(mix::make_box(document.Partition(), {4, 4, 4}, At(-2, -2)), {1, 0, 0, 1});
  const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({}, OlGeVector3d::kXAxis));
  Canvas canvas(1, 1, 60, 60);
  CanvasView view(canvas, 0, document.SceneRoot());
  view.From(OlGeVector3d::kZAxis, OlGeVector3d::kYAxis).Draw();
  const auto colorAt = [&](std::int32_t x) { return canvas.Target().GetPixel(x, 30); };
  // Both colours are taken with the section in place but without an analysis. The left one shows
  // where the box is cut away.
  const GRxColor left = colorAt(20), right = colorAt(40);

  const RSeRef<TGxAnalysisStyle> draft =
      RSe::New<TGxDraftAnalysisStyle>(document.Graphics(), u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr);
  for (const MIxFACE& face : mix::get_all_faces(box.GetModelerBody())) {
    const TGxAnalysisSetup::Faces analysed{{face, MIxDualCurrency::c_anyType}};
    const auto analysis = PushAttr<TGxAnalysisStyleAttribute>(part.Node(), draft, nullptr, analysed);
    part.Node().Invalidate(true, TGxSceneNode::Appearance);
    view.Draw();
    EXPECT_EQ(colorAt(20), left);
    // Seen from above, only the top face can change the picture. It lies at height 4, so its box
    // starts above 3, while the bottom and the four sides start at 0 and must leave the right half
    // as it was.
    EXPECT_EQ(colorAt(40) != right, mix::get_entity_box(face).min.z > 3);
    // Without this the analysis of the top face would still colour the picture when the next face
    // is tested.
    part.Node().DetachAttribute(analysis);
  }
}

}  // namespace
