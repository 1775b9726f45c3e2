/*
 * Checks what drawings look like on screen and on paper, mostly by rendering them and comparing
 * whole arrays of pixels. A SheetScreen is built on a Drawing, Frame() renders it and returns the
 * pixels, and the tests ask ColorAt and Pick after a frame. Instead of stored reference images,
 * the expected picture comes from the same renderer by another route: before the edit or print,
 * from a saved and reloaded copy, or from a simpler outline. Printing is tested through
 * PrintedPage, or through PrintPasses on a scene walk. The tests of hatching, dimension wording
 * and lettering work on geometry alone and need no pixels.
 */
#include "annotations/emblems/TableNodes.h"
#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/DLxSketchNode.h"
#include "annotations/sheet/DLxViewNode.h"
#include "annotations/sheet/WithheldItems.h"
#include "app/drafting/Hatching.h"
#include "app/drawing/Printer.h"
#include "app/drawing/SampleDrawings.h"
#include "app/drawing/SheetView.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "tests/annotations/SheetFixture.h"
#include "tests/annotations/SheetScreen.h"
#include "tests/support/AnotherProcess.h"
#include "tests/support/Colors.h"

#include <ctime>
#include <set>

namespace {

using PicturePixels = std::vector<std::uint32_t>;
using namespace sheet;

// With 2D graphics retained, and without.
class PictureTest : public SheetTest, public testing::WithParamInterface<bool> {
 protected:
  // Set in the constructor, so the preference already holds when a test body builds its first
  // screen.
  PictureTest() { preferences.SetUse2DRetained(GetParam()); }
};
INSTANTIATE_TEST_SUITE_P(Retained, PictureTest, testing::Bool());

TEST_P(PictureTest, EveryEditShowsInTheNextFrameAsInADrawingThatWasNeverShown) {
  // The edits pile up on one drawing, so their order counts: Outline must be hidden by one edit
  // before showing it can change the picture in the next.
  const std::function<void(Drawing&)> edits[] = {
      [](Drawing& d) { d.Items<LinDim>()[0]->Edit([](Length& rim) { rim.place.x -= 1; }); },
      [](Drawing& d) { d.Items<Sketch>()[0]->Edit([](Curves& front) { front.curves.erase(front.curves.begin()); }); },
      [](Drawing& d) { d.ShowLayer(Layer::Outline, false); },
      [](Drawing& d) { d.ShowLayer(Layer::Outline, true); },
      [](Drawing& d) { d.Items<DraftView>()[2]->Edit([](ViewFrame& detail) { detail.origin.y -= 4; }); },
      [](Drawing& d) { d.Items<RegionHatch>()[0]->Edit([](HatchedArea& bush) { bush.spacing = 0.5; }); },
      [](Drawing& d) { d.Items<RegionFill>()[0]->Edit([](FilledArea& weld) { weld.outline[1].x += 1; }); },
      [](Drawing& d) { d.Items<RegionFill>()[2]->Edit([](FilledArea& weld) {
                         weld.color = {1, 0, 0, 1};
                       }); },
      [](Drawing& d) { d.Items<Sheet>()[0]->Edit([](Paper& paper) { paper.width -= 0.3; }); },
      [](Drawing& d) { d.Items<Weld>()[0]->Node()->Destroy(false); }};
  DrawFlange(drawing);
  SheetScreen screen(drawing);
  PicturePixels before = screen.Frame();
  for (const auto& edit : edits) {
    // A repeated frame without an edit must not differ. It also means that each edit meets a scene
    // that has already been shown at least twice.
    EXPECT_TRUE(screen.Frame() == before) << "from optimised copies";
    edit(drawing);
    const PicturePixels after = screen.Frame();
    // The loop variable is a reference into the array, so the difference of the addresses is the
    // index of the edit: a failure with 2 is the hiding of Outline.
    EXPECT_FALSE(after == before) << &edit - edits;

    const Drawing loaded(drawing.Save());
    SheetScreen fresh(loaded);
    // Only the contents are compared, so the new view borrows the camera. One edit makes the paper
    // 0.3 narrower, and a view that framed it differently would shift every pixel.
    fresh.view.Context().GetCamera() = screen.view.Context().GetCamera();
    EXPECT_TRUE(after == fresh.Frame()) << &edit - edits;
    before = after;
  }
}

TEST_P(PictureTest, PrintingLeavesNoTraceOnTheScreen) {
  for (const auto draw : {DrawFlange, DrawAllSymbols}) {
    Drawing shownFirst, printedFirst;
    draw(shownFirst), draw(printedFirst);
    SheetScreen screen(shownFirst), other(printedFirst);
    const PicturePixels plain = screen.Frame();
    // The first screen has shown a frame before it prints, the other prints before its first
    // frame. Both must then show the picture taken before any printing.
    for (SheetScreen* each : {&screen, &other}) {
      PrintPasses(each->view.Walk(), each->view.Context());
      EXPECT_TRUE(each->Frame() == plain);
      // The second frame catches state that printing left behind and that only takes effect once a
      // frame has been drawn.
      EXPECT_TRUE(each->Frame() == plain);
    }
  }
}

TEST_P(PictureTest, DimensionsCoverLinesAndLinesCoverFillsInAnyOrder) {
  const GRxColor red(1, 0, 0, 1), blue(0, 0, 1, 1);
  // Has to start in ascending order: next_permutation reports found until it wraps round to the
  // sorted order, so the loop covers all six orders.
  std::array order{0, 1, 2};
  do {
    Drawing layered({4, 3});
    layered.Directory().Style(Layer::Annotation)->Color(blue);
    for (const int kind : order) {
      if (kind == 0) layered.Add<RegionFill>({{{0.5, 0.5}, {3.5, 0.5}, {3.5, 2.5}, {0.5, 2.5}}, red});
      if (kind == 1) layered.Add<Sketch>(Curves().Add(Layer::Outline, Figure().Line(P(2, 0), P(2, 3))));
      if (kind == 2) layered.Add<LinDim>({.from = P(1, 2), .to = P(3, 2), .place = P(1, 1)});
    }
    SheetScreen screen(layered);
    screen.Frame();
    // The three places peel off one layer each. At (2, 1) dimension line, outline and fill all
    // meet, at (2, 2.2) only outline and fill, and at (2.5, 2.2) there is only the fill.
    EXPECT_EQ(screen.ColorAt(P(2, 1)), blue);
    EXPECT_EQ(screen.ColorAt(P(2, 2.2)), c_black);
    EXPECT_EQ(screen.ColorAt(P(2.5, 2.2)), red);
    // Picking must agree with the colours. Kinds were added in the sequence of order, so the
    // position of a kind there is its index among the children: with 2, 0, 1 the fill, kind 0, is
    // child 1.
    for (const auto& [place, picked] : {std::pair{P(2, 1), 2}, {P(2, 2.2), 1}, {P(2.5, 2.2), 0}})
      EXPECT_EQ(screen.view.Pick(place).at(0).path.Top(),
                layered.SheetNode().GetChildren()[std::ranges::find(order, picked) - order.begin()]);
  } while (std::ranges::next_permutation(order).found);
}

// With all nodes highlighted, no other ink is left.
TEST_P(PictureTest, AHighlightCoversItsWholeNodeAndLeavesNoTrace) {
  DrawAllSymbols(drawing);
  // Makes sure that a filled area is among the nodes to be covered, not just lines and lettering.
  drawing.Add<RegionFill>({{{38, 2}, {40, 2}, {40, 4}}});
  SheetScreen screen(drawing);
  const PicturePixels plain = screen.Frame();
  for (TGxSceneNode* node : drawing.Nodes()) {
    // Highlighting takes the path to a node, not the node itself. A new context for each node
    // keeps the path of one out of the next.
    TGxSceneContext context;
    Enter(context, *node);
    screen.view.Highlight().Add(context.Path());
  }
  const PicturePixels highlighted = screen.Frame();
  // Any ink that shows through, or an edge pixel blended from two colours, would be a fourth value
  // in the set.
  EXPECT_EQ(std::set(highlighted.begin(), highlighted.end()).size(), 3u) << "screen, paper and highlight";
  screen.view.Highlight().Clear();
  EXPECT_TRUE(screen.Frame() == plain);
}

class DrawingTest : public SheetTest {
 protected:
  // With a border at 5, which looks like the other line at 10.
  template <class View>
  void HighlightBorderOf(bool isHiddenBefore, bool isEditedMeanwhile) {
    // Static because a local class cannot use automatic variables of the function around it, and
    // the hook below has to hand this item out.
    static RSeRef<TGxDisplayListItem> border;
    struct : View::Extra {
      bool IsTessaly() const override { return true; }
      RSeRef<TGxDisplayListItem> GetBorderDisplay(View*) override { return border; }
    } hook;
    auto& view = Bare<View>();
    // The loop leaves border pointing to the second line, at y = 5, so that is the one the hook
    // returns. The line at y = 10 remains an ordinary item of the same colour and length.
    for (const double y : {10.0, 5.0}) {
      border = New<TGxDisplayListLine>(P(5, y), P(30, y));
      border->PushAttribute(New<TGxColorMaterialPrimAttr>(c_red, 0));
      view.GetDisplayList()->AddFront(border);
    }
    // Here the line starts out invisible, so the highlight has to bring it up and later take it
    // away again.
    if (isHiddenBefore) DLxDisplayListUtils::SetItemVisibility(border, false, 1, true);

    SheetScreen screen(drawing);
    screen.Frame();
    view.DrawViewBorder(&graphics, true, true);
    // Invalidating the geometry between highlight and frame must not change the outcome checked
    // below.
    if (isEditedMeanwhile) view.Invalidate(false, TGxSceneNode::Geometry);
    screen.Frame();
    // Compares two truth values: the border has to be red for DLxDraftViewNode and must not be red
    // for DLxViewNode.
    EXPECT_EQ(screen.ColorAt(P(20, 5)) == c_red, (std::is_same_v<View, DLxDraftViewNode>)) << "stays on a draft view";
    view.DrawViewBorder(&graphics, false, false);
    // This window is opened after the highlight has ended and never showed it. Both windows must
    // lack the line at 5 and still have the one at 10, so hiding the wrong item or both items
    // fails.
    SheetScreen another(drawing);
    for (SheetScreen* each : {&screen, &another}) {
      each->Frame();
      EXPECT_FALSE(each->ColorAt(P(20, 5)) == c_red);
      EXPECT_TRUE(each->ColorAt(P(20, 10)) == c_red);
    }
    // The calls of one test share the drawing of the fixture, and a view left behind would put its
    // lines into the picture of the next call.
    view.Destroy(true);
  }
};

TEST_F(DrawingTest, TheBorderOfAViewGoesWithItsHighlightInEveryWindowAndAlone) {
  HighlightBorderOf<DLxDraftViewNode>(true, true);
  HighlightBorderOf<DLxDraftViewNode>(true, false);
  HighlightBorderOf<DLxDraftViewNode>(false, false);
  HighlightBorderOf<DLxViewNode>(false, false);
}

TEST_F(DrawingTest, TheCatalogueHasEveryClassOfEmblemAndEachIsPickedOnItsLines) {
  DrawAllSymbols(drawing);
  std::set<const RSeMetaType*> missing{RSeMeta<DUxTableNode>::Get()};
  // Tables are entered by hand above, the other classes by descent. Asking about the parent leaves
  // DLxEmblemNode itself out. A newly added emblem class therefore fails here until the catalogue
  // shows it.
  for (const RSeMetaType* type : RSeMetaType::All())
    if (RSeMeta<DLxEmblemNode>::Get()->IsMetaBaseOf(type->Parent())) missing.insert(type);
  SheetScreen screen(drawing);
  screen.Frame();
  for (const DraftView* cell : drawing.Items<DraftView>()) {
    // The emblem has to be the last child of its cell. Its first drawn point, moved by the
    // modelling matrix to its place on the sheet, is sure to lie on its ink and serves as the
    // place to pick.
    TGxSceneNode* node = Inside(*cell).GetChildren().back().GetTarget();
    const GRxPrimitive first = Render(*node).at(0);
    const auto hits = screen.view.Pick(first.state->modelingMatrix * OlGePoint3d(first.points[0]));
    // A class counts as found only if its node is the topmost hit. Those left over are reported
    // one by one, by name.
    if (!hits.empty() && hits[0].path.Top().GetTarget() == node) missing.erase(node->GetMeta());
  }
  for (const RSeMetaType* type : missing) ADD_FAILURE() << ToUtf8(type->Name());
}

TEST_F(DrawingTest, AFreeTableCanBeEditedAfterLoading) {
  drawing.Add<FreeTable>({.rows = {{u"a"}}});
  const Drawing loaded(drawing.Save());
  // The edit has to reach the node that is drawn, not just the cells, which is why the box of the
  // node is measured.
  loaded.Items<FreeTable>().at(0)->Edit([](Cells& cells) { cells.width = 9; });
  EXPECT_EQ(BoxOf(*loaded.Nodes().back()).max.x, 9);
}

TEST_F(DrawingTest, APrintIsTrueToSizeAndHasOnlyTheDrawingOnIt) {
  Drawing small({12, 3});
  small.Add<Sketch>(Curves()
                        .Add(Layer::Outline, Figure().Line(P(1, 0.5), P(1, 2.5)))
                        .Add(Layer::Annotation, Figure().Line(P(11, 0.5), P(11, 2.5)))
                        .Add(Layer::Construction, Figure().Line(P(6, 0), P(6, 3))));
  small.Add<GeneralNote>({P(3, 0.3), u"H"});
  PrintedPage page(small);
  // Gives the box around all dots that are not white. Each dot counts as a square of side 1, so a
  // line three dots wide measures 3 and not 2.
  const auto inked = [&](const CRect& part) {
    BBox box;
    for (std::int32_t y = part.top; y < part.bottom; ++y)
      for (std::int32_t x = part.left; x < part.right; ++x)
        if (page.Target().GetPixel(x, y) != c_white) box.Extend(BBox(P(x, y), P(x + 1, y + 1)));
    return box;
  };
  // The page is cut into strips that hold one thing each. At 300 dots per inch, x = 1 cm is dot
  // 118, the letter at 3 cm starts near dot 354 and the line at 11 cm is dot 1299.
  const std::int32_t height = page.Dots().Height();
  const BBox wide = inked({0, 0, 200, height}), letter = inked({200, 0, 500, height}),
             narrow = inked({500, 0, page.Dots().Width(), height});
  const double millimetre = 300 / 25.4;
  // The lines are 10 cm apart, which is 100 * 300 / 25.4 = 1181 dots.
  EXPECT_NEAR(narrow.Center().x - wide.Center().x, 1181, 1);
  EXPECT_NEAR(wide.max.x - wide.min.x, 0.5 * millimetre, 1);
  // Also proves that the construction line is not printed: at 6 cm it would be near dot 709, in
  // the same strip, and stretch this box from 3 dots to almost 600.
  EXPECT_NEAR(narrow.max.x - narrow.min.x, 0.25 * millimetre, 1);
  EXPECT_NEAR(letter.max.y - letter.min.y, 3.5 * millimetre, 1.5);
}

// As files have them: with the first point again at the end, clockwise, crossed by a hair, or with thousands of points.
TEST_F(DrawingTest, RegionsAreFilledHoweverTheirOutlinesWereMade) {
  const auto filledWith = [](const OlGeLoop& outline) {
    Drawing sheet({4, 3});
    sheet.Add<RegionFill>({outline, {1, 0, 0, 1}});
    return SheetScreen(sheet).Frame();
  };
  const PicturePixels expected = filledWith({{1, 1}, {3, 1}, {3, 2}});
  // Three points on one line enclose nothing, so this is the picture of an empty sheet. Without
  // this check the comparisons below would also pass if no outline were filled at all.
  EXPECT_FALSE(expected == filledWith({{0, 0}, {1, 1}, {2, 2}})) << "nothing to fill";
  EXPECT_TRUE(expected == filledWith({{1, 1}, {3, 1}, {3, 2}, {1, 1}}));
  EXPECT_TRUE(expected == filledWith({{3, 2}, {3, 1}, {1, 1}}));
  // The step from 1 + 1e-7 down to 1 - 1e-7 cuts through the bottom side at y = 1, so the outline
  // crosses itself by far less than a pixel.
  EXPECT_TRUE(expected == filledWith({{1, 1}, {3, 1}, {3, 2}, {1 + 2e-7, 1 + 1e-7}, {1 + 2e-7, 1 - 1e-7}}));
  OlGeLoop rough{{1, 1}};
  // Replaces the right side by 10,001 points from (3, 1) to (3, 2), with every odd one 1e-5
  // further right: a fine zigzag that must not show.
  for (int i = 0; i <= 10'000; ++i) rough.push_back({3 + i % 2 * 1e-5, 1 + i * 1e-4});
  EXPECT_TRUE(expected == filledWith(rough));
}

TEST_F(DrawingTest, VeryLargePaperIsPrintedToItsEndWithCoarserDots) {
  Drawing sheet({118.9, 1});
  sheet.Add<Sketch>(Curves().Add(Layer::Outline, Figure().Line(P(115, 0), P(115, 1))));
  PrintedPage page(sheet, 600);
  // Measured with the resolution that the page reports, not with the 600 asked for, since the
  // printer may lower it for paper of this size.
  EXPECT_NEAR(page.Dots().Width() / page.DotsPerCentimetre(), 118.9, 0.1);
  // The line at 115 of 118.9 shows that the far end was really drawn and not merely allotted.
  EXPECT_NE(page.Target().GetPixel(std::lround(115 * page.DotsPerCentimetre()), page.Dots().Height() / 2), c_white);
}

TEST_F(DrawingTest, AHiddenSheetBoundaryIsStillHiddenAfterPrinting) {
  // The boundary can be hidden through the layer it lies on or as a single item, and printing has
  // to respect both.
  for (const bool isHiddenByLayer : {true, false}) {
    Drawing sheet;
    const auto boundary = sheet.SheetNode().GetDisplayList()->FindItem(SheetItemId::Boundary);
    if (isHiddenByLayer) {
      boundary->PushAttribute(RSe::New<TGxLayerPrimAttr>(boundary, sheet.Directory().Style(Layer::Outline), 1, 1.0));
      sheet.ShowLayer(Layer::Outline, false);
    } else {
      DLxDisplayListUtils::SetItemVisibility(boundary, false, 1, true);
    }
    const PicturePixels before = SheetScreen(sheet).Frame();
    PrintedPage(sheet, 20);
    // Saving and loading carries along whatever printing may have changed in the display list, so
    // a lasting change shows up here.
    EXPECT_TRUE(SheetScreen(Drawing(sheet.Save())).Frame() == before) << isHiddenByLayer;
  }
}

// It took eighty times as long.
TEST_F(DrawingTest, ConstructionLinesDoNotHoldUpThePrinter) {
  const auto timeToPrint = [&](std::uint32_t idOfEachOther) {
    constexpr int c_lines = 40'000;
    auto& sketch = Bare<DLxSketchNode>();
    // With the id of construction lines, 20,000 of the 40,000 lines have it and no two neighbours
    // are alike. With 0 all are plain, which gives the time to compare with.
    for (int i = 0; i < c_lines; ++i) AddLine(sketch.GetDisplayList(), 20.0 * i / c_lines, i % 2 ? idOfEachOther : 0);
    // Only the printing is timed, not the making or destroying of the lines.
    const std::clock_t start = std::clock();
    PrintedPage(drawing, 20);
    const std::clock_t end = std::clock();
    sketch.Destroy(true);
    return end - start;
  };
  const std::clock_t plain = timeToPrint(0);
  // A ratio of two runs on the same machine, so the limit does not depend on how fast it is.
  EXPECT_LT(timeToPrint(SheetItemId::Construction), 6 * plain);
}

TEST_F(DrawingTest, EachPassPrintsItsOwnClassesOnly) {
  DrawFlange(drawing);
  LookAtSheet(graphics, drawing.Paper().Box(), 4.0 / 3);
  TGxSceneWalk walk(drawing.SceneRoot(), &graphics);
  using Names = std::set<std::string>;
  // Each entry has a mask of passes and the names of the contexts that draw something in them. The
  // first joins five passes in which nothing of the flange may appear.
  const std::pair<std::uint32_t, Names> passes[] = {
      {PrintViews1 | PrintViews2 | PrintPass4 | PrintImages1 | PrintImages2, {}},
      {PrintRegionFills, {"Sketch"}},
      {PrintRegionHatches, {"Annotation"}},
      {PrintStructureNodes, {"Annotation", "Border", "DraftView", "Sketch", "Title"}},
      {PrintEmblems, {"Dimension"}},
      {PrintCrossHatches, {"Hatch"}}};
  for (const auto& [pass, expected] : passes) {
    std::vector<std::pair<std::size_t, std::string>> applied;  // at which call
    // Notes how many calls came before the context, which is the index of the first call after it.
    // The calls are cleared for each pass, so that these indices start at 0.
    target.onContext = [&](GRxLogicalContext& c) { applied.emplace_back(target.calls.size(), ToUtf8(c.GetName())); };
    target.calls.clear();
    PrintPasses(walk, graphics, pass);
    Names drawn;
    // Looks through the calls from there to the next UnApplyLogicalContext. A context that was
    // applied but drew no primitives is not counted.
    for (const auto& [call, name] : applied)
      for (std::size_t i = call; target.calls.at(i).operation != "UnApplyLogicalContext"; ++i)
        if (!target.calls[i].primitives.empty()) drawn.insert(name);
    EXPECT_EQ(drawn, expected) << pass;
  }
}

TEST(SavedSheet, ShowsTheSameInAnotherProcess) {
  // The same test plays both parts. In the process that was handed a document it compares and
  // returns, which also keeps that process from starting another one.
  if (const auto handed = HandedOver::Take()) {
    Drawing loaded(handed->document);
    SheetScreen screen(loaded);
    EXPECT_TRUE(handed->Shows(screen.Frame()));
    EXPECT_EQ(loaded.Save().size(), handed->document.size());
    return;
  }
  Drawing drawing;
  DrawFlange(drawing);
  const PicturePixels picture = SheetScreen(drawing).Frame();
  HandedOver::RunAgainWith(drawing.Save(), picture);
}

// --- Drafting --------------------------------------------------------------------------------------------------------

TEST(HatchingTest, CoversARegionEvenlyAndStopsAtItsHoles) {
  // The hole runs clockwise, against the sense of the outer loop.
  const OlGeLoop loops[] = {{{0, 0}, {8, 0}, {8, 8}, {0, 8}}, {{2, 2}, {2, 6}, {6, 6}, {6, 2}}};
  const OlGeRegion region(loops, OlGeRegion::Positive);
  for (const double angle : {0.0, std::numbers::pi / 4, 2.0}) {  // along the sides, through the corners, neither
    double length = 0;
    for (const auto& line : Hatch(region, angle, 0.125).lines) {
      length += line[0].distanceTo(line[1]);
      for (const double share : {0.1, 0.3, 0.5, 0.7, 0.9}) {
        const OlGePoint3d point = line[0] + (line[1] - line[0]) * share;
        // The larger of the two distances from the centre (4, 4) is 2 at the hole and 4 at the
        // outer side, hence 3 give or take 1. A point in the hole such as (4, 3) gives 1 and
        // fails.
        EXPECT_NEAR(std::max(std::abs(point.x - 4), std::abs(point.y - 4)), 3, 1 + 1e-6);
      }
    }
    // Each line stands for a strip as wide as the spacing, so total length times spacing
    // approaches the area, 48. Gaps or doubled lines would change the sum.
    EXPECT_NEAR(length * 0.125, 64 - 16, 1);
  }
  // Without a distance between lines there is nothing to draw, and the call still has to return.
  EXPECT_TRUE(Hatch(region, 1, 0).IsEmpty());
}

TEST(HatchingTest, CrossesTheWallsOfItsRegion) {
  const auto angleIn = [](double turned, double chamfer, std::size_t number) {  // a long bar with chamfered corners
    const OlGeVector2d sides[] = {{std::cos(turned), std::sin(turned)},
                                  {-std::cos(turned), -std::sin(turned)},
                                  {chamfer, chamfer},
                                  {-chamfer, chamfer},
                                  {-chamfer, -chamfer},
                                  {chamfer, -chamfer}};
    return AngleOfHatching(sides, number) * 180 / std::numbers::pi;
  };
  // The chamfers lie at exactly 45 and 135 degrees, but are only 0.07 long beside sides of 1, so
  // they must not turn the hatching away.
  EXPECT_NEAR(angleIn(0, 0.05, 0), 45, 1e-9);
  EXPECT_NEAR(angleIn(0, 0.05, 1), 135, 1e-9);
  for (const std::size_t number : {0, 1})
    for (double degrees = 0; degrees < 360; degrees += 5) {
      const double turned = degrees * std::numbers::pi / 180;
      // A chamfer of 0 adds four sides without length, which must do no harm. The sine is 0 for
      // parallel as for opposite directions, and 0.25 keeps the lines at least 14 degrees off the
      // long sides.
      const double between = angleIn(turned, 0, number) * std::numbers::pi / 180 - turned;
      EXPECT_GT(std::abs(std::sin(between)), 0.25) << degrees;
    }

  std::vector<OlGeVector2d> coarseCircle;  // which gets more sides when one comes nearer
  for (int side = 0; side < 12; ++side)
    coarseCircle.push_back({std::cos(side * std::numbers::pi / 6), std::sin(side * std::numbers::pi / 6)});
  // The sides are 30 degrees apart, and 45 lies midway between two of them, so no turn would help.
  EXPECT_NEAR(AngleOfHatching(coarseCircle, 0), std::numbers::pi / 4, 1e-9);

  // One of its three walls would run along lines at 45 degrees.
  const OlGeVector2d cover[] = {{4, 4}, {8, 0}, {4, -4}, {-1, -1}, {-3.4, 3.4}, {-7.2, 0}, {-3.4, -3.4}, {-1, 1}};
  // 30 degrees stays 15 away from the walls at 45 and 30 away from the level ones.
  EXPECT_NEAR(AngleOfHatching(cover, 0), std::numbers::pi / 6, 1e-9);
}

TEST(DimensionWordingTest, ValuesAreMillimetresOfThePartWithTheirTolerance) {
  // Every label ends in a bar, so the expected text also shows how many there are: equal
  // tolerances join the value in one label, unequal ones make three, the lower before the upper.
  const std::pair<Wording, WString> cases[] = {{{}, u"36|"},
                                               {{.scale = 2}, u"18|"},
                                               {{.prefix = u"M", .suffix = u"x2"}, u"M36x2|"},
                                               {{.upper = 0.1, .lower = -0.1}, u"36 \u00B10.1|"},
                                               {{.upper = 0.2}, u"36|0|+0.2|"}};
  for (const auto& [wording, expected] : cases) {
    // The points are 3.6 cm apart along x, hence 36. The slanted distance would be 37.4.
    Plot plot = Length{.from = P(0, 0), .to = P(3.6, 1), .place = P(2, 2), .wording = wording}.Draw();
    WString written;
    for (const Figure::Label& label : plot.On(Layer::Annotation).labels) written += label.text + u"|";
    EXPECT_EQ(written, expected);
  }
}

TEST_F(DrawingTest, NoLetteringOfTheSamplesIsCrossedByALineOrByOtherLettering) {
  for (const auto draw : {DrawFlange, DrawAllSymbols}) {
    Drawing sample;
    draw(sample);
    std::vector<std::pair<BBox, WString>> texts;
    std::vector<OlGePoint3d> ink;
    for (TGxSceneNode* node : sample.Nodes())
      for (const GRxPrimitive& drawn : Render(*node)) {
        // Gives the i-th corner in sheet coordinates, through the index list if the primitive has
        // one, so that the code below need not tell the two cases apart.
        const auto at = [&](std::size_t i) {
          return drawn.state->modelingMatrix * OlGePoint3d(drawn.points[drawn.indices.empty() ? i : drawn.indices[i]]);
        };
        const std::size_t count = drawn.indices.empty() ? drawn.points.size() : drawn.indices.size();
        if (drawn.kind == GRxPrimitive::Text) {
          const Figure::Label label{drawn.writing->text, at(0), drawn.state->modelingMatrix * drawn.writing->direction,
                                    drawn.writing->style};
          // The product is zero only if the text runs along an axis. Slanted text is left out, as
          // its upright box would take in empty corners and report false hits.
          const bool isSquare = std::abs(label.direction.x * label.direction.y) < 1e-6;  // its box is no larger than it
          if (isSquare) texts.emplace_back(label.Box(), label.text);
        } else if (drawn.kind != GRxPrimitive::Triangles) {
          // Lines come as separate pairs of points, so the step is 2. In the other kinds each
          // point continues from the one before.
          for (std::size_t i = 1; i < count; i += drawn.kind == GRxPrimitive::Lines ? 2 : 1)
            for (double along = 0; along < at(i - 1).distanceTo(at(i)); along += 0.15)
              ink.push_back(at(i - 1) + Unit(at(i) - at(i - 1)) * along);
        }
      }
    for (const auto& [box, text] : texts) {
      // Boxes that merely touch do not meet, because all four comparisons are strict.
      const auto meets = [&, own = box](const BBox& other) {
        return other.min.x < own.max.x && own.min.x < other.max.x && other.min.y < own.max.y && own.min.y < other.max.y;
      };
      // Each text meets its own box, so a count of 1 means that no other is in the way.
      EXPECT_EQ(std::ranges::count_if(texts, meets, &std::pair<BBox, WString>::first), 1) << ToUtf8(text);
      EXPECT_TRUE(std::ranges::none_of(ink, [&](const OlGePoint3d& dot) { return meets({dot, dot}); })) << ToUtf8(text);
    }
  }
}

}  // namespace
