/*
 * Checks the pictures that a shaded drawing view makes of its bodies: when one is made, kept,
 * drawn in place of the bodies, saved with the document or exported to a file. Most tests put a
 * red L into the view and look at the result in one of two ways. Render draws the view alone to
 * the fixture's recording target, whose primitives are then examined, while Frame walks a whole
 * document onto a software screen whose pixels are read. DLxCachedImageObj is tested with the same
 * L, and the last part repeats the theme for views whose bodies come from a retained scene.
 */
#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/DLxSheetInstanceNode.h"
#include "drawingviews/DLxCachedImageObj.h"
#include "framework/core/Children.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/services/IFxDrawing.h"
#include "host/graphics/images/GRxImage.h"
#include "host/platform/Files.h"
#include "host/scene/view/TGxSceneManager.h"
#include "tests/drawingviews/retained/RetainedDoubles.h"

namespace {

// From the top left corner.
GRxColor PixelOf(GRxImage& image, std::int32_t x, std::int32_t y) {
  // Rows are stored from the bottom up, hence the flip. In an image of 10 by 10 the pixel (2, 1)
  // lies in row 10 - 1 - 1 = 8, at byte 4 x (8 x 10 + 2) = 328. The coordinates are not checked,
  // so they must lie inside the image.
  const std::uint8_t* bytes = image.GetPixels() + 4 * ((image.GetHeight() - 1 - y) * image.GetWidth() + x);
  return {bytes[0] / 255.0f, bytes[1] / 255.0f, bytes[2] / 255.0f, bytes[3] / 255.0f};
}
// Limits instead of an exact colour, because a lit red face comes out darker than pure red.
bool IsRed(const GRxColor& color) { return color.red > 0.3f && color.green < 0.15f && color.blue < 0.15f; }

// A shaded view of a red L: its foot along the bottom, from pixel 200 to 280, its leg on the left, up to pixel 90.
template <class Base>
class ShadedL : public Base {
 protected:
  // The base depends on a template parameter, so its members are found only through this->. The
  // foot is 4 wide and 1 high, the leg 1 wide and 3 high, and both are 2 deep.
  ShadedL() {
    this->hook.isRaster = false, this->hook.isShaded = true;
    this->part.SetColor(c_red);
    this->Add(this->Box({4, 2, 1}));
    this->Add(this->Box({1, 2, 3}));
  }
  void Render() {
    // Making a picture may switch the process-wide font manager, so the one from before has to be
    // in place again afterwards, and no frame may be left open.
    const GRxFontManager* fonts = TGxSceneManager::Get()->GetFontManager();
    this->Balanced([&] { this->view.Render(&this->render); });
    EXPECT_FALSE(this->graphics.IsInFrame());
    EXPECT_EQ(TGxSceneManager::Get()->GetFontManager(), fonts);
  }
  // The first point is on the leg and the second on the foot. The third lies above the foot and
  // right of the leg, so it tells an L from a filled rectangle.
  static void ExpectL(GRxSoftwareTarget& screen) {
    EXPECT_TRUE(IsRed(screen.GetPixel(210, 100)) && IsRed(screen.GetPixel(270, 140)));
    EXPECT_EQ(screen.GetPixel(270, 100), c_white);
  }
};

class ViewPictures : public ShadedL<ViewTest> {
 protected:
  SheetWindow<GRxSoftwareTarget> screen;
  WString folder;

  ViewPictures() { GetTempPath(folder); }
  void Frame(Document& document) {
    // Without clearing, pixels of an earlier frame could satisfy ExpectL, and old depths could
    // hide the new drawing.
    screen.target.Clear(GRxBuffer::ColorAndDepth);
    TGxSceneWalk(document.SceneRoot(), &screen.graphics).Frame();
  }
};

TEST_F(ViewPictures, StandInForAModelThatIsNotThere) {
  Frame(drawing);
  ExpectL(screen.target);
  EXPECT_TRUE(view.IsCachedImageValid());

  // The copy is made from what the drawing saves and has no model of its own behind it, so an L on
  // the screen must come from the saved picture.
  Document loaded(drawing.Save());
  const View::Extra viewer;
  FindChild<View>(*loaded.SceneRoot().GetTarget())->SetViewFlag(View::Shaded);
  Frame(loaded);
  ExpectL(screen.target);

  // Picture and box belong together: clearing the box makes the picture invalid as well.
  view.ClearPersistentShadedModelBBox();
  EXPECT_FALSE(view.IsCachedImageValid());
}

TEST_F(ViewPictures, GoToADeviceThatCannotShadeAndEndWithTheSheet) {
  screen.target.answers.drawShadedOK = false;
  screen.graphics.SetFlag(TGxGraphicsContext::Printing, true);
  // Only the pass PrintViews2 is switched off; the L must still reach the device in the passes
  // that are left.
  screen.graphics.SetDrawingPrintPass(PrintViews2, false);
  Frame(drawing);
  ExpectL(screen.target);
  EXPECT_FALSE(view.IsCachedImageValid()) << "printing makes none";

  // The view gets its new parent before it leaves the root, so it is at no time without one.
  RSe::New<DLxSheetInstanceNode>(drawing.Graphics(), RSe::New<DLxSheetInstance>(drawing.Model()))->AddChild(&view);
  drawing.SceneRoot()->RemoveChild(&view);
  view.SetTransform(OlGeMatrix3d::translation({36, 15, 0}));
  window.Show(10.01, 0.01);
  target.answers.drawShadedOK = false;
  // Only the right edge differs. The full picture is 344 - 254 = 90 pixels wide, and on the
  // default device it is cut at 299, after 45 of them. A device for black lines gets it whole.
  for (const auto& [kind, right] : {std::pair(GRxDevice::Default, 299), {GRxDevice::BlackLines, 344}}) {
    window.display.SetKind(kind);
    Render();
    EXPECT_EQ(Drawn().back().place, CRect(254, 85, right, 155));
  }
}

TEST_F(ViewPictures, OfARasterViewStayOnADeviceThatCannotShadeWhenItsLinesArePrinted) {
  hook.isRaster = true;
  screen.target.answers.drawShadedOK = false;
  screen.graphics.SetFlag(TGxGraphicsContext::Printing, true);
  // Frame is not used here because it clears the screen. The picture of the first pass has to
  // survive the second, which draws over the same pixels.
  for (const std::uint32_t pass : {PrintViews1, PrintViews2}) {
    // Switches off all passes first, as the call changes only the bits it is given.
    screen.graphics.SetDrawingPrintPass(~0u, false);
    screen.graphics.SetDrawingPrintPass(pass, true);
    TGxSceneWalk(drawing.SceneRoot(), &screen.graphics).Frame();
    ExpectL(screen.target);
  }
}

TEST_F(ViewPictures, HideWhatLiesBehindOpaqueBodiesThoughReferenceBodiesAreTreatedApart) {
  // With isSeparate the reference body takes a path of its own. The box of 0.4 stands behind the L
  // and must not show through it, whichever group is painted first.
  hook.isRaster = hook.isSeparate = true;
  Add(Box({4, 1, 3}, 0.4f), {0, 3, 0});
  Add(Box({1, 1, 1}), {6, 0, 0}, DLxViewEnums::ReferenceBody);
  GRxImage image;
  // A context without a window or target of its own is enough, since the picture goes into the
  // image passed in.
  TGxGraphicsContext nobodys;
  TGxRenderContext context(&nobodys);
  view.GenerateImageCache(&context, image, {}, view.GetPersistentShadedModelBBox());
  // The bodies reach from 0 to 7 at most, so an eighth of the width is about 0.875 at most and
  // still falls on the leg, which covers 0 to 1.
  EXPECT_TRUE(IsRed(PixelOf(image, image.GetWidth() / 8, image.GetHeight() / 2)));
}

TEST_F(ViewPictures, AreLeftForSavingWhereNoneCanBePainted) {
  struct Exporter : GRxStateTarget {
    using GRxStateTarget::GRxStateTarget;
    // Counts triangles only, three indices to each; lines and other primitives are let through
    // unseen.
    void Emit(const GRxPrimitive& drawn, const View&, const OlGeMatrix3d*) override {
      if (drawn.kind == GRxPrimitive::Triangles) triangles += drawn.indices.size() / 3;
    }
    std::size_t triangles = 0;
  };
  SheetWindow<Exporter> file;
  TGxSceneWalk(drawing.SceneRoot(), &file.graphics).Frame();
  // Two boxes of six faces with two triangles each make 24: the bodies themselves are written, not
  // a quad with a picture on it.
  EXPECT_EQ(file.target.triangles, 2 * 12u);
  EXPECT_FALSE(view.IsCachedImageValid());

  hook.isRaster = machine.server = true;
  screen.graphics.SetFlag(TGxGraphicsContext::Printing, true);  // all passes at once, so that of the lines, too
  Frame(drawing);
  EXPECT_FALSE(view.IsCachedImageValid());

  // An explicit call makes the picture even with machine.server still set, which kept the frame
  // above from doing so.
  view.RenewImageCache();
  ASSERT_TRUE(view.IsCachedImageValid());
  GRxImage& image = *view.GetCachedImage()->GetImage();
  EXPECT_TRUE(IsRed(PixelOf(image, image.GetWidth() / 8, image.GetHeight() / 2)));
}

TEST_F(ViewPictures, HaveFiftyDotsPerInchUpToALimit) {
  struct Case {
    double width, height;
    std::pair<std::int32_t, std::int32_t> pixels;
  };
  // Lengths are in centimetres and fractions of a pixel are dropped: 10 / 2.54 x 50 = 196.85 gives
  // 196. A width of 300 would need 5905 pixels and is held at 4096; the height shrinks with it,
  // 19.69 x 4096 / 5905 = 13.66, so 13. An empty box still gets one pixel.
  for (const Case& c : {Case{10, 5, {196, 98}}, {300, 1, {4096, 13}}, {0, 0, {1, 1}}}) {
    GRxImage image;
    Balanced([&] { view.GenerateImageCache(&render, image, {}, {{}, {c.width, c.height, 1}}); });
    EXPECT_EQ(std::pair(image.GetWidth(), image.GetHeight()), c.pixels);
  }
}

TEST_F(ViewPictures, AreShownInPlaceOfTheBodiesOnlyForAReason) {
  struct Options : IFxDrawingOptions {
    bool on = false;
    bool QueryDrawingOption() override { return on; }
    bool QueryLightingOption() override { return false; }
  } options;
  // The options are a local object, so they have to be taken out of the database again at the end
  // of the test.
  drawing.Database().Interfaces().Add(UTxGuidForIFxDrawingOptions, &options);
  Line(1);
  Render();
  struct Case {
    bool isRaster, isDead, option, isAnimating, fromImage;
  };
  // Dead models and the option count only for a view that is not raster, and animation only for
  // one that is. Each flag therefore appears with both kinds of view or with the kind where it
  // matters.
  for (const Case& c : {Case{false, false, false, false, false},
                        {false, true, false, false, true},
                        {false, false, true, false, true},
                        {false, false, false, true, false},
                        {true, false, true, false, false},
                        {true, false, false, true, true}}) {
    hook.isRaster = c.isRaster, hook.isDead = c.isDead, options.on = c.option;
    graphics.SetIsAnimating(c.isAnimating);
    Render();
    // A texture on the first primitive marks a picture; bodies have none.
    EXPECT_EQ(Drawn().front().state->texture != nullptr, c.fromImage);
    EXPECT_NE(Drawn().back().kind, GRxPrimitive::Triangles) << "the view's own line lies on top";
    // No case may start painting off screen. The Render before the loop comes first so that making
    // a picture is no part of what is compared.
    EXPECT_TRUE(target.Find("BeginOffScreen").empty());
  }
  // In the transparent pass the view adds nothing, neither the picture nor its line.
  graphics.SetRenderStyle(TGxRenderStyle::TransparentPass, true);
  Render();
  EXPECT_TRUE(Drawn().empty());
  drawing.Database().Interfaces().Remove(UTxGuidForIFxDrawingOptions);
}

TEST_F(ViewPictures, KeepTheFormerOneWhenNoNewOneCanBeMade) {
  Render();
  const BBox former = view.GetPersistentShadedModelBBox();
  // Makes the picture out of date and gives the view a larger body, so that a new picture is due
  // and the old one cannot pass for it.
  view.Invalidate(true, TGxSceneNode::Rebuild);
  view.ClearPersistentShadedModelBBox();
  Add(Box({9, 9, 9}));
  target.answers.drawShadedOK = false;
  // The field is only 0.04 by 0.03 wide, so each unit of the model would need an enormous number
  // of pixels. The target needs the same camera as the context.
  graphics.GetCamera().SetFieldOfView(20, 20.04, 15, 15.03);  // far too many pixels
  target.SetCamera(graphics.GetCamera());
  Render();
  // The former image stays but is marked invalid: there is something to show, and a later attempt
  // is still due.
  EXPECT_TRUE(view.GetCachedImage()->HasImage() && !view.IsCachedImageValid());

  // Saved before the view is asked for its box on the next line, because by then the view answers
  // the box of the enlarged model. The file must hold the former box, which fits the former image.
  Document loaded(drawing.Save());
  EXPECT_NE(view.GetPersistentShadedModelBBox().max, former.max) << "the next picture has a box of its own";
  const View::Extra viewer;
  EXPECT_EQ(FindChild<View>(*loaded.SceneRoot().GetTarget())->GetPersistentShadedModelBBox().max, former.max);
}

TEST_F(ViewPictures, APreciseViewDrawsItsLinesOnScreenAndInTheirPassButNoBorderOnPaper) {
  hook.isShaded = false;
  Line(1);
  hook.border = Line(2, DLxViewEnums::BorderItem);
  // Renders and counts line segments, two points to each. The border and the view's own line are
  // one segment each, so 1 means that one of them is left out.
  const auto segments = [&] {
    Render();
    std::size_t points = 0;
    for (const GRxPrimitive& primitive : Drawn()) points += primitive.points.size();
    return points / 2;
  };
  // The outcome must not depend on whether the border has a visibility entry of its own.
  for (const bool hasVisibility : {false, true}) {
    if (hasVisibility) DLxDisplayListUtils::SetItemVisibility(hook.border, true, 4, true);
    window.display.GetState()->output = true;
    EXPECT_EQ(segments(), 1u);
    window.display.GetState()->output = false;
    view.Invalidate(true, TGxSceneNode::Appearance);
    EXPECT_EQ(segments(), 2u);
  }
  // The printing flag alone does not drop the border: what decides is the state's output flag,
  // which is off here. With the pass PrintViews2 taken away not even the line is left.
  graphics.SetFlag(TGxGraphicsContext::Printing, true);
  EXPECT_EQ(segments(), 2u);
  graphics.SetDrawingPrintPass(PrintViews2, false);
  EXPECT_EQ(segments(), 0u);
}

TEST_F(ViewPictures, ABrokenViewIsDrawnByItsHook) {
  struct Pieces : ViewAnswers {
    std::int32_t DrawClipBrokenShadedZones(View* view, TGxRenderContext* context, TGxGraphicsContext*,
                                           TGxPrimAttrCtx* attributes, bool isShaded, bool, RSeRef<DLxBodyDisplayList>,
                                           RSeRef<TGxSceneNode>, const MIxDualCurrency&, OlGeCurve3d*,
                                           RSeRef<TGxOccurrenceTree>, TGxCachedRenderItem*,
                                           View::EDrawMethod) override {
      // Each piece is the whole view, moved and then cut to a window in sheet coordinates. The
      // first window ends at 23 and the second begins at 24, which leaves a gap of one unit.
      view->DoRender(context, attributes, isShaded, {}, true, {19, 10, 0}, {23, 25, 0}, true, false, 0);
      view->DoRender(context, attributes, isShaded, OlGeMatrix3d::translation({-1, 0, 0}), true, {24, 10, 0},
                     {30, 25, 0}, true, false, 1);
      return 0;
    }
  } broken;
  broken.isRaster = false, broken.isShaded = broken.hasZones = true;
  Frame(drawing);
  // The foot covers 20 to 28 on the sheet and 200 to 280 in pixels, so a unit has ten pixels. The
  // first piece ends at 230 and the second starts at 240. Moved left by one unit, the foot ends at
  // 270 instead of 280, so 235 and 270 are white.
  EXPECT_TRUE(IsRed(screen.target.GetPixel(225, 140)) && IsRed(screen.target.GetPixel(250, 140)));
  EXPECT_TRUE(screen.target.GetPixel(235, 140) == c_white && screen.target.GetPixel(270, 140) == c_white);

  target.answers.numberOfTiles = 2;
  Render();
  EXPECT_EQ(Passes(), "CFCF") << "each tile gets all pieces";
}

TEST_F(ViewPictures, AreExportedUprightAndInTheirColour) {
  BBox box;
  WString message;
  // The spelling in capitals checks that the format is found from the extension whatever its case.
  for (const WString name : {u"l.png", u"l.PNG", u"l.JPG"}) {
    ASSERT_TRUE(view.CreateShadedImage(c_white, 254, folder + name, box, message)) << ToUtf8(message);
    GRxImage image;
    ASSERT_TRUE(image.LoadFile(folder + name));
    DeleteFile(folder + name);
    // At 254 dots per inch a centimetre has 100 pixels. The L is 8 wide on the sheet and 900
    // pixels stand for 9, so there is a margin of a half on either side, which agrees with the box
    // ending at 8.5.
    EXPECT_NEAR(image.GetWidth(), 900, 1);
    EXPECT_TRUE(IsRed(PixelOf(image, 150, 150)) && IsRed(PixelOf(image, 750, 550)));
    EXPECT_GT(PixelOf(image, 750, 150).green, 0.95f);
    // The background is the same white in all files, but a PNG keeps it transparent, while a JPEG
    // has no alpha and reads back as opaque.
    EXPECT_EQ(PixelOf(image, 750, 150).alpha, name.ends_with(u"JPG") ? 1 : 0);
  }
  EXPECT_EQ(box.max.x, 8.5);
  // An export paints for the file only and leaves the view without a cached picture.
  EXPECT_FALSE(view.GetCachedImage().HasTarget());

  const auto failure = [&](const WString& path, std::int32_t resolution) {
    EXPECT_FALSE(view.CreateShadedImage(c_white, resolution, path, box, message));
    return message;
  };
  EXPECT_EQ(failure(folder + u"l.bmp", 10), u"Not supported file format");
  EXPECT_EQ(failure(folder + u"missing/l.png", 10), u"Save Image file failed!");
  // A resolution of 0 is refused with the message for sizes that are too large; there is no
  // separate one for it.
  EXPECT_EQ(failure(folder + u"l.png", 0), u"Requested size is too large!");
}

// --- Pictures of other things ----------------------------------------------------------------------------------------

TEST_F(ViewPictures, AnImageObjectShowsItsNodeAViewOrAFile) {
  TGxRenderContext context(&screen.graphics);
  context.Push(&view);
  DLxCachedImageObj object(&view);
  // The object is placed on the sheet, so the view's box has to be carried through the view's
  // matrix first.
  object.SetBoundingBox(view.GetPersistentShadedModelBBox().TransformedBy(view.Matrix(nullptr)));
  // Ends by dropping the picture, so each of the three sources starts from nothing and cannot pass
  // with the picture of the one before.
  const auto expectShown = [&] {
    screen.target.Clear(GRxBuffer::ColorAndDepth);
    object.DrawCachedImage(&context);
    ExpectL(screen.target);
    object.InvalidateCachedImage();
    EXPECT_FALSE(object.HasCachedImage());
  };
  EXPECT_TRUE(object.GenerateImageCache(&context));
  expectShown();

  object.GenerateImageCache(context, view, {}, view.GetPersistentShadedModelBBox());
  expectShown();

  BBox box;
  WString message;
  const WString file = folder + u"object.png";
  object.SetImageFile(file.c_str());
  // The file does not exist yet, and the object has to say so instead of falling back on its node.
  EXPECT_FALSE(object.GenerateImageCache(&context));
  view.CreateShadedImage(c_white, 50, file, box, message);
  EXPECT_TRUE(object.GenerateImageCache(&context));
  // Deleted before it is shown: the drawing must come from the loaded picture and not read the
  // file again.
  DeleteFile(file);
  expectShown();
}

TEST_F(ViewPictures, AnImageObjectHasNeitherTooFewPixelsNorTooManyAndCoversAtLeastOne) {
  struct Case {
    BBox box;
    std::int32_t width, height;
    // Serves as a switch, too: 0 means that no quad is drawn, as for the empty box, which still
    // gets an image of 256 by 256.
    double shownWidth;
  };
  DLxCachedImageObj object(nullptr);
  // The second row shows the usual density of 100 dots per inch: 25.41 / 2.54 x 100 = 1000.4, so
  // 1000. The third would be only 99 pixels high and gets 2560, and its width of 0 is shown as
  // 0.1. The last would need 15748 pixels and is held at 4095, with the height reduced along with
  // it.
  for (const Case& c : {Case{{}, 256, 256, 0},
                        {{{}, {25.41, 12.71, 0}}, 1000, 500, 25.41},
                        {{{}, {0, 2.52, 0}}, 25, 2560, 0.1},
                        {{{}, {400, 100.01, 0}}, 4095, 1024, 400}}) {
    object.SetBoundingBox(c.box);
    Balanced([&] { EXPECT_TRUE(object.GenerateImageCache(&render)); });
    Balanced([&] { object.DrawCachedImage(&render); });
    ASSERT_EQ(Drawn().size(), c.shownWidth ? 1u : 0u);
    if (Drawn().empty()) continue;
    const GRxPrimitive quad = Drawn()[0];
    EXPECT_EQ(std::pair(quad.state->texture->picture.width, quad.state->texture->picture.height),
              std::pair(c.width, c.height));
    EXPECT_NEAR(quad.points[1].x - quad.points[0].x, c.shownWidth, 1e-4);
  }
  object.InvalidateCachedImage();
}

// --- From the retained scene -----------------------------------------------------------------------------------------

using RetainedPictures = ShadedL<RetainedViewTest>;

TEST_F(RetainedPictures, AreMadeForANestedViewAtItsPlace) {
  // Retain empties the log, so the string compared below holds only what the realization does.
  RecordingRetainedNode& retained = Retain();
  ISpatialDBBridgeNode place;
  Realization context(&render);
  context.IsNestedViewNode(true);
  context.SetFlag(Realization::ImmediateEdit | Realization::NestedViewDrawsNothing, true);
  context.CurrentSpatialDBBridgeNode(&place);
  Balanced([&] { view.RealizeNode(&context); });
  EXPECT_EQ(log.Take(), "RenderPlaced Edit5");
  // The place is lent to the retained node for the painting only; a link left behind would point
  // to a local of this test.
  EXPECT_TRUE(view.IsCachedImageValid() && !retained.LinkedSpatialDBBridgeNode());
  EXPECT_TRUE(view.IsRetainedNodeStateOn(Child3D::RendersImage, true));
}

TEST_F(RetainedPictures, AreMadeAtOnceForADocumentWithoutWindow) {
  for (const bool hasWindow : {true, false}) {
    RecordingRetainedNode& retained = Retain();
    retained.isValid = false, retained.holdsNestedView = true;
    // The retained node passes for the position of the first view in a window. Without one nobody
    // will ask for the picture later, so it is rendered in the same call.
    drawing.SceneDoc().SetFirstViewPosition(hasWindow ? &retained : nullptr);
    Realization context(&render);
    context.SetFlag(Realization::MayRetain, true);
    Balanced([&] { view.RealizeNode(&context); });
    EXPECT_EQ(log.Take(), hasWindow ? "Realize" : "Realize RenderPlaced");
  }
}

TEST_F(RetainedPictures, OfAPreviewTurnTheRetainedScene) {
  RecordingRetainedNode& retained = Retain();
  child.SetRetainedNodeCamera(view.GetViewCamera());
  GRxImage image;
  // One radian about the y axis. The matrix must arrive in the retained node unchanged, as the
  // turn of edit 3, before the node is rendered.
  const OlGeMatrix3d turned = OlGeMatrix3d::rotation(1, OlGeVector3d::kYAxis);
  Balanced([&] { view.GenerateImageCache(&render, image, turned, view.GetPersistentShadedModelBBox()); });
  EXPECT_EQ(log.Take(), "Edit3Turn RenderPlaced");
  EXPECT_TRUE(image.IsValid() && retained.lastTurn->now == turned);

  RecordingCachedNode cached(log);
  // For a cached node the answer comes from the retained node's Inquire, which says opaque by
  // default. An ordinary box gets no such answer.
  EXPECT_TRUE(view.IsCachedNodeOpaque(&cached, &graphics));
  EXPECT_FALSE(view.IsCachedNodeOpaque(&Box(), &graphics));
}

TEST_F(RetainedPictures, OfABrokenViewArePrintedFromIt) {
  hook.hasZones = true;
  target.answers.drawShadedOK = false;
  // Printing matters here: outside it a view with broken zones does not use its retained node.
  graphics.SetFlag(TGxGraphicsContext::Printing, true);
  graphics.SetDrawingPrintPass(PrintViews2, false);
  Render();
  EXPECT_TRUE(log.Take().ends_with("Realize RenderPlaced"));
  EXPECT_TRUE(view.IsRetainedNodeStateOn(Child3D::RendersImage, true));
}

TEST_F(RetainedPictures, LeaveLabelAndBorderForLater) {
  hook.isShaded = false;
  // The two lines end at different x, 1 and 2, so the last check can tell which of them was drawn.
  Line(1), Line(2, DLxViewEnums::BorderItem);
  Realization context(&render);
  context.IsNestedViewNode(true);
  context.SetFlag(Realization::RetainedSceneStandsForView, true);
  Balanced([&] { view.RealizeNode(&context); });
  EXPECT_NE(target.Find("ApplyLogicalContext").back()->arguments.find("<IncrementalRealization>"), std::string::npos);

  // The context is used again and keeps its earlier flags. With an item id set, only that item is
  // drawn, here the border.
  context.SetFlag(Realization::NoCameraOnlyUpdate, true);
  context.ItemIDToRealize(DLxViewEnums::BorderItem);
  Balanced([&] { view.RealizeNode(&context); });
  ASSERT_EQ(Drawn().size(), 1u);
  EXPECT_EQ(Drawn()[0].points.back().x, 2);
}

}  // namespace
