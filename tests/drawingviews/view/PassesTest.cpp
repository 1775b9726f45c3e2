/*
 * Checks how the view draws its bodies: which passes run, in what order and with what state, first
 * from recorded primitives and then, in RasterPictures, from pixels. Passes turns the recorded
 * primitives into a string of letters, one kind of drawing to a letter, so a test can compare a
 * whole draw at once. What the view asks about its style, layers and reference data is answered by
 * hook, which the tests change before each draw. A view unit is 20 pixels, with x 0 at pixel 200
 * and z 0 at pixel 150 in the front view.
 */
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "tests/drawingviews/ViewFixture.h"

namespace {

using ViewPasses = ViewTest;

TEST_F(ViewPasses, FollowTheKindOfView) {
  Add(Box());
  struct Case {
    const char* name;
    std::function<void()> change;
    const char* passes;
    View::EDrawBodiesCase last;
  };
  // Each row changes the usual answers a little. The letters follow: f becomes F when the view is
  // shaded, h goes with the hidden layer and V with the visible one. The last column is the pass
  // that the view still names when the draw is over.
  const Case cases[] = {
      {"hidden lines", [] {}, "fhV", View::VisibleLinePass},
      {"removed", [&] { hook.style = DLxViewEnums::eHiddenLineRemoved; }, "fV", View::VisibleLinePass},
      {"shaded raster", [&] { hook.isShaded = true; }, "FhV", View::VisibleLinePass},
      {"no layers", [&] { hook.hiddenLayer = hook.visibleLayer = nullptr; }, "fbB", View::VisibleLinePass},
      {"hidden layer off", [&] { hook.hiddenLayer->Visible(false); }, "fV", View::VisibleLinePass},
      {"visible layer off", [&] { hook.visibleLayer->Visible(false); }, "fh", View::HiddenLinePass},
      {"a picture to be stored", [&] { graphics.SetFlag(TGxGraphicsContext::MakesUnshadedImage, true); }, "fhV",
       View::VisibleLinePass},
      {"printing lines", [&] { graphics.SetFlag(TGxGraphicsContext::Printing, true); }, "", View::NoPass},
      {"printing pictures",
       [&] { graphics.SetFlag(TGxGraphicsContext::Printing, true), graphics.SetDrawingPrintPass(PrintViews2, false); },
       "fhV", View::VisibleLinePass},
      {"only shaded", [&] { hook.isRaster = false, hook.isShaded = true; }, "F", View::AllBodiesPass},
      {"with the bodies' own edges", [&] { hook.isRaster = false, hook.isShaded = hook.drawsOwnLines = true; }, "FV",
       View::AllBodiesPass},
  };
  const ViewAnswers usual = hook;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    hook = usual;
    // Restoring hook brings back the pointers to the layers, which one row sets to null, but not
    // the state of the layers themselves. Their visibility is therefore reset separately, and only
    // after the pointers are back.
    hook.hiddenLayer->Visible(true), hook.visibleLayer->Visible(true);
    // All print passes start switched on. With Printing set nothing is drawn in that state; the
    // bodies come back once PrintViews2 is switched off.
    graphics.SetFlag(~0u, false), graphics.SetDrawingPrintPass(~0u, true);
    c.change();
    DrawBodies();
    EXPECT_EQ(Passes(), c.passes);
    EXPECT_EQ(view.GetCurrentDrawBodiesCase(), c.last);
  }
}

TEST_F(ViewPasses, LeaveSilhouettesToTheLinePasses) {
  Add(part.Add(mix::make_cone(model.Partition(), 2, 2, 4)));
  DrawBodies();
  // The two equal radii make a cylinder, whose outline depends on the direction of view. It adds
  // no letter of its own to what a box gives.
  EXPECT_EQ(Passes(), "fhV");
}

TEST_F(ViewPasses, DrawAMeshAfterItsEdgesWereAskedFor) {
  TGxMeshBodyNode& mesh = MeshFolder(model).Import(ScanCasting(mix::make_box(model.Partition(), {3, 2, 1}), 0.5, 0));
  Add(mesh, {1, 0, 0});
  LookFrom({5, -10, 4});
  // This reference keeps the list alive while the mesh is without it, so that it can be given back
  // below.
  const RSeRef<TGxDisplayList> edges = mesh.GetEdgeDL();
  mesh.SetEdgeDL({});
  // A mesh that ignores its edges must not be reported as lacking them, so the count stays at 0
  // until the flag is cleared.
  mesh.IgnoreEdge(true);
  DrawBodies();
  EXPECT_EQ(bodyHook.meshesWithoutEdges, 0);
  mesh.IgnoreEdge(false);
  DrawBodies();
  EXPECT_GT(bodyHook.meshesWithoutEdges, 0);
  mesh.SetEdgeDL(edges);
  DrawBodies();
  EXPECT_EQ(Passes(), "FhV") << "a mesh has no blank faces";
  EXPECT_EQ(Drawn().front().state->modelingMatrix.translation(), OlGeVector3d(1, 0, 0));
}

TEST_F(ViewPasses, GiveLinesTheWidthOfTheirLayerAndBodiesTheirBand) {
  Add(Box());
  DrawBodies();
  for (const GRxPrimitive& primitive : Drawn()) {
    EXPECT_EQ(primitive.state->nearest, 0.21);
    if (primitive.kind == GRxPrimitive::Triangles) continue;
    // Hidden lines are told apart by their depth function: Farther passes only what lies behind
    // something. They take the width 2 of one layer, the others the width 3 of the other.
    EXPECT_EQ(primitive.state->lineStyle.width, primitive.state->depthFunction == GRxDepthFunction::Farther ? 2 : 3);
    EXPECT_FALSE(primitive.state->depthModify);
  }
}

TEST_F(ViewPasses, TreatReferenceBodiesAsTheViewSays) {
  Add(Box());
  Add(Box(), {1, 3, 1}, DLxViewEnums::ReferenceBody);
  struct Case {
    DLxViewEnums::EViewReferenceDataState state;
    bool isSeparate;
    const char* passes;
  };
  // Treated as the model, the reference body adds a second hV; in its own style it adds rR
  // instead, and retained data counts as the model here. When it is separate, the model's FhV is
  // finished before the f of the reference body begins. When it is not shown, only FhV is left.
  for (const Case& c : {Case{DLxViewEnums::ReferenceDataAsModel, false, "FfhVhV"},
                        {DLxViewEnums::ReferenceDataInOwnStyle, false, "FfhVrR"},
                        {DLxViewEnums::RetainedReferenceDataInOwnStyle, false, "FfhVhV"},
                        {DLxViewEnums::ReferenceDataInOwnStyle, true, "FhVSCfrRL"},
                        {DLxViewEnums::ReferenceDataNotShown, true, "FhV"}}) {
    hook.isShaded = true, hook.references = c.state, hook.isSeparate = c.isSeparate;
    DrawBodies();
    EXPECT_EQ(Passes(), c.passes) << c.state;
  }
}

TEST_F(ViewPasses, DrawWhatCanBeSeenThroughLastAndOnlyWhenThereIsSome) {
  hook.isShaded = true;
  Add(Box({1, 1, 1}, 0.5f), {0, -2, 0}, DLxViewEnums::ReferenceBody);
  Add(Box());
  hook.references = DLxViewEnums::ReferenceDataNotShown;
  DrawBodies();
  // Looks for the call instead of a letter, since a transparent pass may run without drawing
  // anything, as the next step shows.
  EXPECT_TRUE(target.Find("SetBlendedTransparency").empty());

  graphics.SetRenderStyle(TGxRenderStyle::TransparentContent, true);  // as an analysis leaves it
  DrawBodies();
  EXPECT_EQ(view.GetCurrentDrawBodiesCase(), View::TransparentPass);
  EXPECT_EQ(Passes(), "FhV") << "a reference body that is not shown is not seen through either";

  graphics.SetRenderStyle(TGxRenderStyle::TransparentContent, false);
  Add(Box({1, 1, 1}, 0.5f), {0, -2, 0});
  DrawBodies();
  EXPECT_EQ(Passes(), "FhVT");
  // What can be seen through leaves the depth buffer alone, so it does not hide what lies behind
  // it.
  EXPECT_FALSE(Drawn().back().state->depthModify);
  EXPECT_EQ(view.GetPrevDrawBodiesCase(), View::VisibleLinePass);
}

// Such as a thread, whether or not something else can be seen through.
TEST_F(ViewPasses, DrawWhatBlendsOnAnOpaqueBodyOnce) {
  hook.isShaded = true;
  PMxBodyNode& bolt = part.Add(mix::make_cone(model.Partition(), 1, 1, 3));
  NMxThreadUtil::SetThreads(mix::get_all_faces(bolt.GetModelerBody()).front(), {{0.3, 0, {}, {}, {}, {}, true, true}});
  // The threads were set on the modeler's face and not through the node, so the node is told to
  // rebuild what it draws.
  bolt.Invalidate(false, TGxSceneNode::Rebuild);
  Add(bolt);
  const auto blending = [&] {
    DrawBodies();
    return std::ranges::count(Drawn(), 'T', LetterOf);
  };
  EXPECT_EQ(blending(), 1);
  Add(Box({1, 1, 1}, 0.5f), {0, -2, 0});
  // The second one is the box; the thread is still drawn once, though there are now two reasons
  // for the transparent pass to run.
  EXPECT_EQ(blending(), 2);
}

TEST_F(ViewPasses, LeaveEverythingAsItWasWithNothingToDraw) {
  DrawBodies();
  EXPECT_TRUE(Drawn().empty());

  PMxBodyNode& body = Box();
  Add(body);
  window.Show(100, 0);
  DrawBodies();
  EXPECT_TRUE(Drawn().empty()) << "out of sight";

  window.Show(0, 0);
  // The view still lists the destroyed body, so the draw has to pass over an entry without a live
  // node.
  body.Destroy(true);
  DrawBodies();
  EXPECT_TRUE(Drawn().empty());
  view.DeleteBodies();
  view.ClearPersistentShadedModelBBox();
  // The view now claims content while it has no bodies and a cached scale of 0, and the draw must
  // still end without a primitive.
  view.SetViewFlag(View::HasContent);
  view.SetCachedScale(0);
  DrawBodies();
  EXPECT_TRUE(Drawn().empty());
}

TEST_F(ViewPasses, PassOverBodiesBesideTheWindowWhoseLinesDoNotReachIt) {
  const GRxLineStyle narrow{GRxLineStyle::DrawingSolid, 3}, wide = GRxLineStyle::Drafting(GRxLineStyle::Continuous, 4);
  window.Show(40, 0);  // begins at an x of 10 in the model
  struct Case {
    double pixelsAside;
    const GRxLineStyle& lines;
    const char* passes;
  };
  // The limit depends on the lines. With narrow ones a body 31 pixels aside is still drawn and one
  // at 33 is dropped; with wide ones the lines at 33 are drawn without the faces, as only they can
  // reach the window, and at 73 nothing is.
  for (const Case& c : {Case{31, narrow, "fhV"}, {33, narrow, ""}, {33, wide, "hV"}, {73, wide, ""}}) {
    hook.hiddenLayer->LineStyle(c.lines), hook.visibleLayer->LineStyle(c.lines);
    view.DeleteBodies();
    view.ClearPersistentShadedModelBBox();
    Add(Box({4, 2, 3}), {10, 0, 0});
    // The box is 4 wide, so its right side lies at 10 - pixelsAside / 20: for 31 pixels that is
    // 8.45, with the window beginning at 10.
    Add(Box({4, 2, 3}), {6 - c.pixelsAside / 20, 0, 0});
    DrawBodies();
    std::string passes;
    for (const GRxPrimitive& primitive : Drawn())
      if (primitive.bounds.TransformedBy(primitive.state->modelingMatrix).max.x < 10) passes += LetterOf(primitive);
    EXPECT_EQ(passes, c.passes) << c.pixelsAside;
  }
}

TEST_F(ViewPasses, ShowABodyWhereItHasMovedSinceTheirFirstDraw) {
  const auto from = [](double x) {
    return MIxExtrusion{.outline = {{x, 0}, {x + 1, 0}, {x + 1, 1}, {x, 1}}, .height = 1};
  };
  Add(Box({24, 1, 1}));
  PMxBodyNode& cube = part.Add(mix::make_extrusion(model.Partition(), from(0)));
  Add(cube);
  window.Show(40, 0);  // begins at an x of 10 in the model
  const auto cubes = [&] {
    DrawBodies();
    // Tells the cube, which is 1 wide, from the box, which is 24 wide and keeps something in the
    // window throughout.
    return std::ranges::count_if(Drawn(), [](const GRxPrimitive& p) { return p.bounds.max.x - p.bounds.min.x < 1.5; });
  };
  EXPECT_EQ(cubes(), 0);
  // Moves the cube from 0..1 to 14..15, past the window's beginning at 10. Bounds kept from the
  // first draw would still leave it out.
  ASSERT_TRUE(part.Resize(cube, from(14)));
  EXPECT_GT(cubes(), 0);
  ASSERT_TRUE(part.Resize(cube, from(0)));
  EXPECT_EQ(cubes(), 0);
}

TEST_F(ViewPasses, RunOnceForEachTile) {
  Add(Box());
  struct Case {
    std::int32_t tiles;
    bool deviceTiles;
    const char* passes;
    std::size_t begun;
  };
  target.answers.tileExtent = {30, 40, 130, 140};
  // When the device makes the tiles itself, the view draws once and begins none, whatever their
  // number. Without device tiles it repeats all passes for each tile, and with no tiles it draws
  // nothing.
  for (const Case& c : {Case{2, false, "CfhVCfhV", 2}, {2, true, "fhV", 0}, {0, false, "", 0}}) {
    target.answers.numberOfTiles = c.tiles;
    window.display.SetTiledOutput(c.deviceTiles);
    window.display.SetKind(GRxDevice::PushesViews);
    DrawBodies({}, true, {21.01, 15.99, 0}, {24.01, 18.99, 0});
    EXPECT_EQ(Passes(), c.passes);
    EXPECT_EQ(target.Find("BeginTile").size(), c.begun);
    EXPECT_EQ(target.Find("EndTile").size(), c.begun);
    if (c.tiles) {
      // At ten pixels to the unit the corners lie at 210.1 and 240.1 across, and at 110.1 and
      // 140.1 down from 300, which gives (210, 110, 240, 140). With device tiles the corner of the
      // tile extent, (30, 40), is added.
      EXPECT_EQ(Drawn().back().view->clipRegion, c.deviceTiles ? CRect(240, 150, 270, 180) : CRect(210, 110, 240, 140));
    }
  }
}

TEST_F(ViewPasses, DrawTheOwnListAloneWhenAsked) {
  Add(Box());
  Line(1);
  for (const bool isOverlay : {false, true}) {
    hook.isOverlay = isOverlay;
    // The two flags before the index are the reverse of those for an ordinary render, which leaves
    // the box out and draws only the line of the view's own list.
    Balanced([&] { view.DoRender(&render, graphics.GetPrimAttrCtx(), true, {}, false, {}, {}, false, true, -1); });
    ASSERT_EQ(Drawn().size(), 1u);
    EXPECT_EQ(Drawn()[0].state->depthPriority, isOverlay ? 5 : 0);
  }
}

TEST_F(ViewPasses, DoNotRunForAHiddenView) {
  Add(Box());
  hook.isShown = false;
  Balanced([&] { view.Render(&render); });
  EXPECT_TRUE(Drawn().empty());
  // Set back so that the second check rests on the view's own visibility alone.
  hook.isShown = true;
  view.SetVisibility(false);
  Balanced([&] { view.OnRender(&render, graphics.GetPrimAttrCtx()); });
  EXPECT_TRUE(Drawn().empty());
}

// --- In pixels -------------------------------------------------------------------------------------------------------

class RasterPictures : public ViewTest {
 protected:
  SheetWindow<GRxSoftwareTarget> screen;
  // Walks the whole scene, so a frame passes through the view as it would on screen and not by a
  // direct call.
  TGxSceneWalk walk{drawing.SceneRoot(), &screen.graphics};

  void Frame() {
    screen.target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
  }
  GRxColor At(std::int32_t x, std::int32_t y) { return screen.target.GetPixel(x, y); }
};

TEST_F(RasterPictures, ShowABoxOnTheSheetWithWhatItHidesInEitherOrder) {
  PMxBodyNode &large = Box(), &small = Box({2, 1, 1});
  for (const bool largeFirst : {true, false}) {
    view.DeleteBodies();
    if (largeFirst) Add(large);
    Add(small, {3, 3, 1});  // behind the large one, and half of it beside
    if (!largeFirst) Add(large);
    view.Invalidate(true, TGxSceneNode::Rebuild);
    Frame();
    EXPECT_EQ(At(200, 120), c_black);
    EXPECT_EQ(At(240, 90), c_black);
    EXPECT_EQ(At(230, 120), c_white);
    // The small box covers 260 to 300 across and 110 to 130 down, and the large one ends at 280.
    // Its left side and the top at 270 are therefore hidden and red, while the top at 290 and the
    // right side at 300 are in the open and black.
    EXPECT_EQ(At(260, 120), c_red);
    EXPECT_EQ(At(270, 110), c_red);
    EXPECT_EQ(At(290, 110), c_black);
    EXPECT_EQ(At(300, 120), c_black);
  }
}

TEST_F(RasterPictures, DoNotShiftWhenPartOfTheViewIsOutsideTheWindow) {
  Add(Box());
  // Moves the window by 240 pixels across and 120 down, so the box's right side at 280 falls on 40
  // and its bottom at 150 on 30. The white pixels four further out would catch a shift.
  screen.Show(24, -12);  // the left half and the top are cut off
  Frame();
  EXPECT_EQ(At(40, 10), c_black);
  EXPECT_EQ(At(20, 30), c_black);
  EXPECT_EQ(At(20, 10), c_white);
  EXPECT_EQ(At(44, 10), c_white);
  EXPECT_EQ(At(20, 34), c_white);
}

TEST_F(RasterPictures, ShowTheOutlineOfARoundBodyWhateverTheLinesAreMeasuredIn) {
  Add(part.Add(mix::make_cone(model.Partition(), 2, 2, 4)));
  LookFrom({3, -10, 0});
  hook.style = DLxViewEnums::eHiddenLineRemoved;
  for (const GRxLineStyle& style : {GRxLineStyle(3, 3), GRxLineStyle::Drafting(GRxLineStyle::Continuous, 0.15)}) {
    hook.visibleLayer->LineStyle(style);
    view.Invalidate(true, TGxSceneNode::Appearance);
    Frame();
    for (std::int32_t x = 150; x < 250; ++x) {
      // The radius of 2 puts the outline 40 pixels to either side of 200. Adding 0.5 measures from
      // the middle of the pixel, so 159, 160, 239 and 240 must be black; those up to 3 away are
      // left open, as the two styles differ in width.
      const double fromOutline = std::abs(std::abs(x + 0.5 - 200) - 40);
      if (fromOutline < 0.6) {
        EXPECT_EQ(At(x, 110), c_black) << x << " " << style.definition;
      } else if (fromOutline > 3) {
        EXPECT_EQ(At(x, 110), c_white) << x << " " << style.definition;
      }
    }
  }
}

TEST_F(RasterPictures, MoveAndClipThePieceOfABrokenView) {
  Add(Box());
  TGxRenderContext context(&screen.graphics);
  context.Push(&view);
  screen.target.Clear(GRxBuffer::ColorAndDepth);
  view.DoRender(&context, screen.graphics.GetPrimAttrCtx(), true, OlGeMatrix3d::translation({-1, 0, 0}), true,
                {23, 10, 0}, {30, 25, 0}, true, false, 1);
  // The piece moves by one view unit, 20 pixels, so the right side goes from 280 to 260. The clip
  // begins at 23 on the sheet, pixel 230, which cuts off the top edge at 220 but not at 240.
  EXPECT_EQ(At(260, 120), c_black);
  EXPECT_EQ(At(280, 120), c_white);
  EXPECT_EQ(At(240, 90), c_black);
  EXPECT_EQ(At(220, 90), c_white);

  EXPECT_EQ(view.GetCachedBrokenZone(), nullptr);
  hook.hasZones = true;
  // The index is the last argument given to DoRender above, so the view remembers it after the
  // draw.
  EXPECT_EQ(view.GetCachedBrokenZone()->zoneIndex, 1);
  EXPECT_EQ(view.GetCachedBrokenZone()->first, (OlGePoint2d{19.5, 14.5}));
}

TEST_F(RasterPictures, StayTheSameAfterSavingAndCostNoBodyWhileNothingChanges) {
  Add(Box());
  Add(Box({1, 1, 1}), {1, 3, 1}, DLxViewEnums::SeparatelyBoundedBody);
  Frame();
  const std::vector<std::uint32_t> before = screen.target.Picture().colors;

  // Serves as a mark: any pass would overwrite it, so finding it after the frame shows that the
  // bodies were not drawn again.
  view.SetDrawBodiesCase(View::NoPass);
  Frame();
  EXPECT_EQ(view.GetCurrentDrawBodiesCase(), View::NoPass);
  EXPECT_EQ(screen.target.Picture().colors, before);

  drawing.Save();
  // Without this the frame could reuse what it had, and the picture would say nothing about the
  // state after saving.
  view.Invalidate(true, TGxSceneNode::Appearance);
  Frame();
  EXPECT_EQ(screen.target.Picture().colors, before);
  EXPECT_EQ(view.GetFaceList()[1]->GetKind(), DLxViewEnums::SeparatelyBoundedBody);
}

}  // namespace
