/*
 * Checks that bodies whose tessellation ran out of time still show something, and become fine once
 * their view rests. Frame draws at a given tolerance and counts triangles, while HurriedFrame does
 * the same with the time limit forced to expire at once. The tests first measure a coarse frame,
 * then hurry, then draw without the forced limit and compare the counts. Torus bodies serve for
 * this because their triangle count grows with the precision asked for.
 */
#include "app/custom/ConstructionBodies.h"
#include "tests/modelnodes/OtherBodiesFixture.h"

namespace {

constexpr double c_coarse = 0.05, c_fine = 0.0003;

std::size_t Frame(RecordedView& view, double tolerance) {
  view.context.SetModelTolerance(tolerance);
  std::size_t triangles = 0;
  for (const GRxPrimitive& drawn : view.Frame(GRxPrimitive::Triangles)) triangles += drawn.indices.size() / 3;
  return triangles;
}

// A view that moves gives tessellation a time limit. Here that is over at once.
std::size_t HurriedFrame(RecordedView& view, double tolerance) {
  // The flags stay set on the view afterwards, so later calls of Frame may still be interrupted.
  view.context.SetFlag(TGxGraphicsContext::MayInterruptFaceting | TGxGraphicsContext::FacetingTimerArmed, true);
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(0);
  const std::size_t triangles = Frame(view, tolerance);
  // The forced timeout belongs to the modeler, not to the view. Without taking it back, the
  // resting frames that follow would run out of time too.
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(-1);
  return triangles;
}

void CutInHalf(Document& document) {
  // The section sits at the scene root, so it cuts the bodies of parts, clients and construction
  // alike.
  const auto section = PushAttr<TGxSceneSliceCapAttr>(*document.SceneRoot().GetTarget());
  section->SetPlane(0, OlGePlane({}, OlGeVector3d::kYAxis));
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
}

class OutOfTimeTest : public SettingsTest {
 protected:
  OutOfTimeTest() { preferences.SetRefacetingTimeout(1); }
};

TEST_F(OutOfTimeTest, EveryKindOfBodyIsRefinedOnceItsViewRests) {
  // The entries are plain function pointers, so the lambdas capture nothing and get the document
  // passed in.
  const struct {
    const char* kind;
    void (*show)(Document& document, const MIxBODY& body);
  } kinds[] = {
      {"of the part", [](Document& document, const MIxBODY& body) { Part(document).Add(body); }},
      {"of a client",
       [](Document& document, const MIxBODY& body) { PlaceCustomBody(document, HandOver(document, body)); }},
      {"construction", [](Document& document, const MIxBODY& body) { ConstructionBodies(document).Add(body); }}};
  const struct {
    const char* what;
    void (*run)(Document& document, RecordedView& view, std::size_t coarse);
  } hurries[] = {{"one frame", [](Document&, RecordedView& view,
                                  std::size_t coarse) { EXPECT_GE(HurriedFrame(view, c_fine), coarse); }},
                 {"coming nearer",
                  [](Document&, RecordedView& view, std::size_t coarse) {
                    // The tolerance shrinks from 0.00033 over 0.000315 to 0.0003, so each frame
                    // asks for a finer level while the one before may be unfinished. None may show
                    // less than the coarse frame did.
                    for (const double nearer : {1.1, 1.05, 1.0}) EXPECT_GE(HurriedFrame(view, nearer * c_fine), coarse);
                  }},
                 {"in a view that is closed then", [](Document& document, RecordedView&, std::size_t) {
                    // This view goes away with its refinement unfinished. The first view, which
                    // never hurried, must still get the fine level.
                    RecordedView other(document);
                    HurriedFrame(other, c_fine);
                  }}};
  for (const auto& kind : kinds)
    for (const bool isCut : {false, true})
      for (const auto& hurry : hurries) {
        SCOPED_TRACE(testing::Message() << kind.kind << (isCut ? ", cut, " : ", ") << hurry.what);
        Document document;
        kind.show(document, mix::make_torus(document.Partition(), 3, 1));
        if (isCut) CutInHalf(document);
        RecordedView view(document);
        const std::size_t coarse = Frame(view, c_coarse);
        hurry.run(document, view, coarse);
        // Refining may take several resting frames, so three go by before the fourth is measured.
        for (int i = 0; i < 3; ++i) Frame(view, c_fine);
        const std::size_t fine = Frame(view, c_fine);
        EXPECT_GT(fine, 2 * coarse);
        EXPECT_FALSE(view.HasRecorded());
        RecordedView newView(document);
        // A view that never hurried must come to the same count, so nothing of the interrupted
        // attempts is left in the shared levels.
        EXPECT_EQ(Frame(newView, c_fine), fine);
      }
}

// Its caps take calls of their own.
TEST_F(OutOfTimeTest, ASectionAsWireFrameIsRefinedToo) {
  struct WireFrame : RecordedView {
    explicit WireFrame(Document& document) : RecordedView(document) {
      context.SetRenderStyle(TGxRenderStyle::Faces | TGxRenderStyle::Shaded, false);
    }
    std::size_t Points(double tolerance) {
      context.SetModelTolerance(tolerance);
      std::size_t points = 0;
      // Without shaded faces there are lines to count rather than triangles, so the points of
      // every kind of primitive are added up.
      for (const GRxPrimitive& drawn : Frame()) points += drawn.points.size();
      return points;
    }
  };
  Document document;
  Part(document).Add(mix::make_torus(document.Partition(), 3, 1));
  CutInHalf(document);
  const std::size_t coarse = WireFrame(document).Points(c_coarse);
  WireFrame view(document);
  for (const double nearer : {1.1, 1.0}) HurriedFrame(view, nearer * c_fine);
  view.Points(c_fine);
  EXPECT_GT(view.Points(c_fine), 2 * coarse);
}

// An application draws its window once more when a turn ends, and then has no reason to.
TEST_F(OutOfTimeTest, TheFrameThatEndsATurnIsFine) {
  Document document;
  Part(document).Add(mix::make_torus(document.Partition(), 3, 1));
  RecordedView view(document);
  const std::size_t coarse = Frame(view, c_coarse);
  view.context.SetIsAnimating(true);
  HurriedFrame(view, c_fine);
  // Here the very next frame is measured, with no frames in between to catch up, since none would
  // follow in an application.
  view.context.SetIsAnimating(false);
  EXPECT_GT(Frame(view, c_fine), 2 * coarse);
}

// Nobody may fill a level for it now.
TEST_F(OutOfTimeTest, ANewViewThatMovesShowsAndPicksWhatThereIs) {
  for (const bool isEdited : {false, true})
    for (const double zoom : {1.0, 0.95}) {
      SCOPED_TRACE(testing::Message() << (isEdited ? "edited" : "as it was") << ", zoom " << zoom);
      ShownPart shown;
      Frame(shown.view, c_coarse);
      // The hole comes after the coarse frame, so the level filled by the first view no longer
      // fits the body.
      if (isEdited) Part::SetHole(shown.box, 0.5);

      RecordedView view(shown.document);
      double tolerance = c_fine;
      HurriedFrame(view, tolerance);  // it takes one to find out
      for (int i = 1; i < 4; ++i) {
        view.context.GetCamera().SetPositionTargetUpVector({10.0 + i, -16, 11}, {}, {0, 0, 1});
        // With a zoom of 0.95 the tolerance falls each time, to 0.000285, 0.000271 and 0.000257,
        // so a different level may be wanted in every frame; with 1.0 it stays. Twelve triangles
        // are what a plain box needs.
        EXPECT_GE(HurriedFrame(view, tolerance *= zoom), 12u);
        TGxSelectionContextBase pick(&view.context);
        pick.PickPoint({0.2, 0.2, 5});
        pick.PickDirection({0, 0, -1});
        pick.Aperture(0.001);
        // Picking follows the hurried frame directly, so it has to manage with whatever level that
        // frame could show.
        view.walk.Select(&pick);
        EXPECT_FALSE(pick.Hits().empty());
      }
    }
}

}  // namespace
