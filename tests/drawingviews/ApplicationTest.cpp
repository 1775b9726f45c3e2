/*
 * Draws views of models on a sheet of paper into a software canvas, and judges them by the pixels,
 * by what a pick finds and by what is stored. The fixture registers a plate as the model "plate";
 * a test puts a ModelView of it on a Drawing, opens a Window on that and reads the picture back.
 * Places are in centimetres of paper, so the expected ones follow from the size of the plate, the
 * scale and the middle of the paper at (6, 4.5). Resetting the model leaves a drawing without it,
 * so a loop that goes on must emplace it again.
 */
#include "app/assembly/Workspace.h"
#include "app/drawing/Drawing.h"
#include "app/drawing/Printer.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ModelView.h"
#include "app/drawingviews/ViewPicks.h"
#include "app/glyphs/Placing.h"
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/model/Announce.h"
#include "app/model/Decal.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/model/Places.h"
#include "app/work/WorkGeometry.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/documents/FWxLightingStyle.h"
#include "host/graphics/images/GRxImage.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/Files.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/support/Settings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <functional>
#include <numbers>
#include <set>
#include <span>

namespace {

using sheet::ModelView;
using sheet::Projection;
using Pixels = std::vector<std::uint32_t>;

constexpr double c_pixels = 40;  // in a centimetre of paper
constexpr sheet::Paper c_paper{12, 9};
// The paper times the density: 12 * 40 = 480 and 9 * 40 = 360. Window::At relies on this, so
// paper, density and these two must change together.
constexpr std::int32_t c_width = 480, c_height = 360;

struct Kind {
  const char* name;
  bool isRaster, isShaded;
};
// Tests choose from these by position, as in c_kinds[2] for the shaded one that is not raster, so
// the order must stay.
constexpr Kind c_kinds[] = {
    {"precise", false, false}, {"raster", true, false}, {"shaded", false, true}, {"shaded raster", true, true}};

// Looks at the second byte alone, which is green whether red or blue comes first. The yellow of
// the plate has much green and black lines have none, so a face does not count as ink.
bool IsDark(std::uint32_t pixel) { return (pixel >> 8 & 0xFF) < 0x40; }

// Row by row, from the top.
Pixels PixelsOf(GRxSoftwareTarget& target) {
  const GRxFrame& picture = target.Picture();
  Pixels pixels;
  for (std::int32_t y = 0; y < c_height; ++y)
    for (std::int32_t x = 0; x < c_width; ++x) pixels.push_back(picture.colors[picture.At(x, y)]);
  return pixels;
}

// The whole paper.
struct Window {
  explicit Window(const Drawing& drawing) : view(canvas, 0, drawing) { view.Show(c_paper.Box()); }

  // Returns the member itself, which the next Draw overwrites. Whoever wants to compare two frames
  // must copy the first; a reference would compare the later picture with itself.
  const Pixels& Draw() {
    view.Draw();
    return pixels = PixelsOf(canvas.Target());
  }
  // Paper counts up from the bottom and rows count down from the top, hence the reversal: (6, 4.5)
  // is column 240 in row 359 - 180 = 179. It needs pixels from an earlier Draw, a place inside the
  // paper, since nothing checks the range, and a view that still shows exactly the paper.
  std::uint32_t At(double x, double y) const {
    return pixels[(c_height - 1 - std::int32_t(y * c_pixels)) * c_width + std::int32_t(x * c_pixels)];
  }
  // How many pixels are dark on a level way through that place, four to either side.
  int InkAcross(double x, double y) const {
    int count = 0;
    // The half puts the samples in the middles of pixels. Around x = 8, which is the border
    // between columns 319 and 320, they are columns 316 to 323, so a line two pixels wide that is
    // centred there counts 2.
    for (int i = -4; i < 4; ++i) count += IsDark(At(x + (i + 0.5) / c_pixels, y));
    return count;
  }

  // The view is constructed from the canvas, and members are initialized in the order of their
  // declaration, so the canvas must stay before it.
  Canvas canvas{1, 1, c_width, c_height};
  SheetView view;
  Pixels pixels;
};

// Walks the length of the first picture only, so the second must not be shorter. Pictures of equal
// canvases are.
std::size_t Differences(const Pixels& a, const Pixels& b) {
  std::size_t count = 0;
  for (std::size_t i = 0; i < a.size(); ++i) count += a[i] != b[i];
  return count;
}

// A plate of 4 by 3 by 2 with a hole of radius 0.5. Views have its middle in the middle of the paper.
class ViewsOfAModel : public SettingsTest {
 protected:
  ViewsOfAModel() {
    Part::SetHole(plate, 0.5);
    model.emplace(u"plate", document);
  }

  // The focus is the middle of the plate and the origin is where it comes to lie on paper. At
  // scale 1 the plate then covers x from 4 to 8 and, with its height of 2, y from 3.5 to 5.5; the
  // hole lies between 5.5 and 6.5.
  static Projection Front(const Kind& kind, double scale = 1) {
    return {.model = u"plate",
            .origin = {6, 4.5, 0},
            .focus = {2, 1.5, 1},
            .scale = scale,
            .isShaded = kind.isShaded,
            .isRaster = kind.isRaster};
  }
  // Seen from above, the plate covers x from 4 to 8 and y from 3 to 6 at scale 1, and the hole is
  // a circle of radius 0.5 around (6, 4.5).
  static Projection Top(const Kind& kind, double scale = 1) {
    Projection view = Front(kind, scale);
    view.from = OlGeVector3d::kZAxis, view.up = OlGeVector3d::kYAxis;
    return view;
  }

  // Each of these is built from those above it and destroyed before them, so the model goes before
  // the document that it views.
  Document document;
  Part part{document};
  PMxBodyNode& plate = part.Add(mix::make_box(document.Partition(), {4, 3, 2}), GRxColor(0.9f, 0.7f, 0.2f, 1));
  std::optional<ViewedModel> model;
};

TEST_F(ViewsOfAModel, StandWhereTheyBelongWithLinesOfOneWeightAtEveryScale) {
  for (const Kind& kind : c_kinds)
    for (const double scale : {0.5, 1.0, 2.0}) {
      SCOPED_TRACE(std::string(kind.name) + " at " + std::to_string(scale));
      Drawing drawing(c_paper);
      drawing.Add<ModelView>(Top(kind, scale));
      Window window(drawing);
      window.Draw();
      for (const double x : {-2.0, 2.0}) EXPECT_EQ(window.InkAcross(6 + x * scale, 4.5), 2);
      // Between the hole and the side at every scale: 1.2 lies between 0.5 and 2. For instance at
      // scale 0.5 it is 6.6, with the rim at 6.25 and the side at 7.
      EXPECT_EQ(window.InkAcross(6 + 1.2 * scale, 4.5), 0);
      // The corner at (1, 1) stays free of the plate, also at scale 2 where that begins at x = 2,
      // y = 1.5. So its pixel serves as the colour of bare paper, here and in the tests below.
      EXPECT_EQ(window.At(6 + 1.2 * scale, 4.5) != window.At(1, 1), kind.isShaded);
      EXPECT_EQ(window.At(6, 4.5), window.At(1, 1));  // through the hole
    }
}

// Wherever they lie in memory: in this order they add what is stored, so the same steps make the same document.
TEST_F(ViewsOfAModel, AreTakenInTheOrderInWhichTheyWereMade) {
  std::optional<ModelView> views[2];
  // The second element is made first, so the order of making is the reverse of the order of
  // addresses. A registry sorted by pointer would give the other answer.
  for (const int i : {1, 0}) views[i].emplace(Front(c_kinds[0]));
  EXPECT_EQ(ModelView::AllOf(u"plate"), (std::vector{&*views[1], &*views[0]}));
}

// For whoever receives the drawing without the model, too.
TEST_F(ViewsOfAModel, DashWhatIsHiddenOrLeaveItOut) {
  const auto inkedShareOfBore = [](Window& window) {
    window.Draw();
    int inked = 0;
    // At scale 2 the wall of the hole is at 6 + 0.5 * 2 = 7 and runs from y = 2.5 to 6.5. The 150
    // steps of one pixel go from 2.6 to about 6.3, so they stay clear of the outlines at both
    // ends, and the share of inked rows is that of the dashes.
    for (int i = 0; i < 150; ++i) inked += window.InkAcross(7, 2.6 + i / c_pixels) > 0;
    return inked / 150.0;
  };
  for (const Kind& kind : c_kinds) {
    // The round before has reset the model, and a view drawn without it could not follow the edit
    // below.
    model.emplace(u"plate", document);
    Drawing drawing(c_paper);
    ModelView& view = drawing.Add<ModelView>(Front(kind, 2));
    Window window(drawing);
    EXPECT_NEAR(inkedShareOfBore(window), 0.8, 0.1) << kind.name;
    // Loaded while the model is still open, but shown only after it is gone, so what is seen then
    // has to come from the drawing itself.
    const Drawing dashed(drawing.Save());
    view.Edit([](Projection& changed) { changed.showsHidden = false; });
    EXPECT_EQ(inkedShareOfBore(window), 0) << kind.name;
    const Drawing removed(drawing.Save());

    model.reset();
    Window withDashes(dashed), without(removed);
    EXPECT_NEAR(inkedShareOfBore(withDashes), 0.8, 0.1) << kind.name;
    EXPECT_EQ(inkedShareOfBore(without), 0) << kind.name;
  }
}

// A pin in its hole, through a cover. Each has a circle there, with a start of its own.
TEST_F(ViewsOfAModel, KeepTheGapsOfHiddenLinesThatLieOnEachOther) {
  // The turn of 2 radians about its axis gives the pin's circles another start than those of the
  // hole. Dashes counted from each start would fill each other's gaps, and the share of ink below
  // would come near 1.
  const OlGeMatrix3d turned = OlGeMatrix3d::rotation(2, OlGeVector3d::kZAxis);
  part.Add(mix::make_cone(document.Partition(), 0.5, 0.5, 2, At(2, 1.5, 0) * turned));
  part.Add(mix::make_box(document.Partition(), {4, 3, 0.5}, At(0, 0, 2)));
  for (const Kind& kind : c_kinds) {
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind, 4));
    Window window(drawing);
    window.Draw();
    double inked = 0;
    // 400 steps of pi / 200 go once round the circle, which has a radius of 0.5 * 4 = 2 on paper.
    // At scale 4 the outlines of the plate fall outside the paper, so nothing else is met.
    for (int i = 0; i < 400; ++i) {
      const double turn = i * std::numbers::pi / 200;
      bool isInked = false;
      // One pixel inwards and outwards as well, since a rounded place may miss a thin line by one.
      for (const double aside : {-1, 0, 1}) {
        const double radius = 2 + aside / c_pixels;
        isInked |= IsDark(window.At(6 + radius * std::cos(turn), 4.5 + radius * std::sin(turn)));
      }
      inked += isInked / 400.0;
    }
    EXPECT_NEAR(inked, 0.85, 0.1) << kind.name;
  }
}

// A sheet is moved with a time limit, as a model is.
TEST_F(ViewsOfAModel, AreWholeInAWindowWithoutTime) {
  preferences.SetRefacetingTimeout(1);
  Drawing drawing(c_paper);
  drawing.Add<ModelView>(Front(c_kinds[2]));
  const BBox withMargin({-1, -1, 0}, {13, 10, 0});  // so far away the lines of no stored level will do
  Window window(drawing);
  window.view.Show(withMargin);
  window.Draw();
  Part::SetHole(plate, 0.8);
  window.view.Context().SetFlag(TGxGraphicsContext::MayInterruptFaceting | TGxGraphicsContext::FacetingTimerArmed,
                                true);
  // This setting is static and outlasts the window, so it must be taken back before the other one
  // draws. That second window has no armed timer and gives the picture that the interrupted one
  // has to equal.
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(2);
  window.Draw();
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(-1);
  Window other(drawing);
  other.view.Show(withMargin);
  EXPECT_EQ(Differences(window.pixels, other.Draw()), 0u);
}

TEST_F(ViewsOfAModel, FollowAChangedHoleAndLookAsNewOnesDo) {
  for (const Kind& kind : c_kinds) {
    // The round before leaves a radius of 1, and the rim is to move from 6.5 to 7 for each kind.
    Part::SetHole(plate, 0.5);
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    Window window(drawing);
    window.Draw();
    EXPECT_GT(window.InkAcross(6.5, 4.5), 0) << kind.name;

    Part::SetHole(plate, 1);
    window.Draw();
    EXPECT_EQ(window.InkAcross(6.5, 4.5), 0) << kind.name;
    EXPECT_GT(window.InkAcross(7, 4.5), 0) << kind.name;
    Drawing fresh(c_paper);
    fresh.Add<ModelView>(Top(kind));
    // The old view is held against one made after the change, which shows up anything it has kept
    // of the former hole, not just at the two places above.
    EXPECT_EQ(Differences(Window(fresh).Draw(), window.pixels), 0u) << kind.name;
  }
}

// Beyond its shape: shaded views show it, and others stay as they are.
TEST_F(ViewsOfAModel, FollowWhatIsPutOnABodyOrTakenOff) {
  // Holds what was pushed last, so that the last edit can detach the role again. Decals are found
  // by their type instead, because there is one for each face.
  SmartPtr<TGxAttribute> added;
  const auto signOnTop = [&] {
    for (const MIxFACE& face : mix::get_all_faces(plate.GetModelerBody()))
      added = PushAttr<Decal>(plate, face, DrawSign(RSe::SegmentOf(&plate)),
                              Placed({0.8, 0.8, 2}, OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, 1), false);
    plate.Invalidate(false, TGxSceneNode::Rebuild);
  };
  const auto takeOff = [&] {
    while (const auto sign = FindAttr<Decal>(plate)) plate.DetachAttribute(sign);
    plate.Invalidate(false, TGxSceneNode::Rebuild);
  };
  // The edits build on each other in this order, and each "none" undoes the one before it. That
  // leaves the plate bare for the next kind.
  const std::pair<const char*, std::function<void()>> edits[] = {
      {"a decal", signOnTop},
      {"none", takeOff},
      {"a role", [&] { added = PushAttr<PMxPartRoleAttr>(plate, PMxPartRoleAttr::EnabledInactive); }},
      {"none", [&] { plate.DetachAttribute(added); }},
  };
  for (const Kind& kind : c_kinds) {
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    Window window(drawing);
    for (const auto& [what, edit] : edits) {
      const Pixels before = window.Draw();
      edit();
      // Both directions matter: a shaded view must change, and one of lines alone must not differ
      // by a single pixel.
      EXPECT_EQ(Differences(window.Draw(), before) > 0, kind.isShaded) << what << ", " << kind.name;
      Drawing fresh(c_paper);
      fresh.Add<ModelView>(Top(kind));
      EXPECT_EQ(Differences(Window(fresh).Draw(), window.pixels), 0u) << what << ", " << kind.name;
    }
  }
}

// Lines are dear, and so is rendering bodies.
TEST_F(ViewsOfAModel, DoNoMoreThanAChangeTakesAndThatOnceBeforeTheyAreSeen) {
  // Counts the events that reach it from the view, as a measure of how often its lines are made
  // anew.
  struct Counter : RSeObjectObserver {
    int updates = 0;
    bool OnEvent(const RSeEvent*) override { return ++updates; }
  } counter;
  const auto addAt = [&](double y) {  // in the colour of the part
    part.Add(mix::make_box(document.Partition(), {1, 1, 1}, OlGeMatrix3d::translation({5, y, 0})));
  };
  addAt(0);
  Drawing drawing(c_paper);
  ModelView& view = drawing.Add<ModelView>(Top(c_kinds[2]));
  Window window(drawing);
  ObserveChanges(&view, &counter);
  Canvas canvas(1, 1, 100, 100);
  CanvasView ofModel(canvas, 0, document.SceneRoot());
  // The cases run one after the other on the same part, so a later one starts from what the
  // earlier left: the glass is already red when it only turns transparent, and costs an update
  // since what lies behind it may now be seen.
  const struct {
    const char* what;
    std::function<void()> edit;
    bool isRendered;
    int updates;
  } cases[] = {
      {"its first frame", [] {}, true, 0},
      {"a window of the model",
       [&] {
         ofModel.From({1, -1, 1}).Draw();
       },
       false, 0},
      {"which is turned",
       [&] {
         ofModel.From({1, -1, -2}).Draw();
       },
       false, 0},
      {"a part that is faint", [&] { PushAttr<PMxPartRoleAttr>(part.Node(), PMxPartRoleAttr::EnabledInactive); }, false,
       0},
      {"a work plane", [&] { WorkGeometry(part.Node()).AddPlane(u"Seat", {}); }, false, 0},
      {"a colour",
       [&] {
         part.SetColor({1, 0, 0, 1});
       },
       true, 0},
      {"glass",
       [&] {
         part.SetColor({1, 0, 0, 0.5f});
       },
       true, 1},
      {"many edits",
       [&] {
         for (const double radius : {0.6, 0.7, 0.8}) Part::SetHole(plate, radius);
         addAt(2);
       },
       true, 1},
  };
  for (const auto& [what, edit, isRendered, updates] : cases) {
    counter.updates = 0;
    edit();
    // An edit by itself must cost nothing. The work waits for the frame, so three holes and a new
    // box together end in one update instead of four.
    EXPECT_EQ(counter.updates, 0) << what;
    // Serves as a mark: if it is still there after the frame, no bodies were rendered. It must be
    // set anew before each frame, since a rendering overwrites it.
    view.ViewNode()->SetDrawBodiesCase(DLxHLRViewNode::NoPass);
    window.Draw();
    EXPECT_EQ(counter.updates, updates) << what;
    EXPECT_EQ(view.ViewNode()->GetCurrentDrawBodiesCase() != DLxHLRViewNode::NoPass, isRendered) << what;
  }

  counter.updates = 0;
  Part::SetHole(plate, 1);
  // There was no frame since the hole changed, so the view has to catch up while the model goes.
  // Otherwise it would keep the rim at 6.8, from the radius of 0.8, and not have it at 7.
  model.reset();  // the last that the view hears of it
  EXPECT_EQ(counter.updates, 1);
  window.Draw();
  EXPECT_GT(window.InkAcross(7, 4.5), 0);
}

// As those that are made there, and with what is lit up.
TEST_F(ViewsOfAModel, KeepTheirLinesAndPictureWhenTheyAreShifted) {
  // At 40 pixels to a centimetre this is 52 pixels to the left and 30.8 up. The part of a pixel
  // matters, as a picture shifted by whole pixels alone could differ from a new one.
  const OlGeVector3d way(-1.3, 0.77, 0);
  std::vector<Projection> views{Top(c_kinds[3])};
  // The break takes x from 4.5 to 6.5 on paper. The left side of the plate at 4 stays where it is,
  // so the same place can be picked with and without a break.
  views[0].breakFrom = -1.5, views[0].breakTo = 0.5;
  for (const Kind& kind : c_kinds) views.push_back(Top(kind));
  for (const Projection& view : views) {
    SCOPED_TRACE(testing::Message() << "raster " << view.isRaster << ", shaded " << view.isShaded);
    const auto lightUp = [](Window& window, ViewHighlight& highlight, const OlGePoint3d& at) {
      highlight.Add(window.view.Pick(at));
      window.view.Walk().AddObserver(&highlight);
    };
    const OlGePoint3d side(4, 4, 0);
    Drawing drawing(c_paper);
    ModelView& item = drawing.Add<ModelView>(view);
    // Declared before the window that observes with it, so that it is destroyed after that window.
    ViewHighlight highlight(drawing.SceneRoot());
    Window window(drawing);
    window.Draw();
    lightUp(window, highlight, side);
    // The reference tells below whether this very item survived the edit. A view that made its
    // lines again, rather than shift them, could end with the same pixels and would go unnoticed.
    const RSeRef<TGxDisplayListItem> lines = item.ViewNode()->GetDisplayList()->GetItem(0);

    item.Edit([&](Projection& shifted) { shifted.origin = shifted.origin + way; });
    EXPECT_TRUE(lines.HasTarget());
    EXPECT_EQ(item.ViewNode()->IsCachedImageValid(), view.isRaster || view.isShaded);

    Drawing fresh(c_paper);
    // Takes the projection as it is after the edit, so the new view is made at the shifted place,
    // and the pick for its highlight has to move along.
    fresh.Add<ModelView>(item.Get());
    ViewHighlight ofFresh(fresh.SceneRoot());
    Window other(fresh);
    other.Draw();
    lightUp(other, ofFresh, side + way);
    EXPECT_EQ(Differences(window.Draw(), other.Draw()), 0u);
  }
}

TEST_F(ViewsOfAModel, ShowABodyThatIsAddedBeyondTheirBox) {
  for (const Kind& kind : c_kinds) {
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    Window window(drawing);
    window.Draw();
    // The box spans 5 to 6 in the model, which is 9 to 10 on paper, while the plate ends at 8. A
    // view that kept its former bounds would cut it off.
    PMxBodyNode& added = part.Add(mix::make_box(document.Partition(), {1, 3, 1}, OlGeMatrix3d::translation({5, 0, 0})));
    window.Draw();
    EXPECT_EQ(window.InkAcross(10, 4.5), 2) << kind.name;

    added.Destroy(false);
    window.Draw();
    EXPECT_EQ(window.InkAcross(10, 4.5), 0) << kind.name;
  }
}

TEST_F(ViewsOfAModel, LookTheSameAfterSavingAndLoadingAndStillShowWithoutTheModel) {
  for (const Kind& kind : c_kinds) {
    SCOPED_TRACE(kind.name);
    model.emplace(u"plate", document);
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    Window window(drawing);
    const Pixels before = window.Draw();
    const RSeBytes stored = drawing.Save();
    // Saving must not disturb what an open window shows. The next line asks the same of a loaded
    // copy.
    EXPECT_EQ(Differences(window.Draw(), before), 0u);
    EXPECT_EQ(Differences(Window(Drawing(stored)).Draw(), before), 0u);

    model.reset();
    Drawing alone(stored);
    Window later(alone);
    later.Draw();
    EXPECT_GT(later.InkAcross(8, 4.5), 0);
    EXPECT_EQ(later.At(7.2, 4.5) != later.At(1, 1), kind.isShaded);

    // Without the model the scale is not taken over, only the place: the side goes from 8 to 9. It
    // is still there when the model is back, whereas a scale of 2 around the new middle at 7 would
    // put it at 11.
    alone.Items<ModelView>()[0]->Edit([](Projection& view) { view.origin.x += 1, view.scale = 2; });  // only moves
    later.Draw();
    EXPECT_GT(later.InkAcross(9, 4.5), 0);

    model.emplace(u"plate", document);
    later.Draw();
    EXPECT_EQ(later.InkAcross(9, 4.5), 2);
  }
}

// So who only looks has edited nothing, with or without the model.
TEST_F(ViewsOfAModel, AreStoredAlikeWhetherOrNotAnybodyHasLooked) {
  for (const Kind& kind : c_kinds) {
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    const RSeBytes stored = drawing.Save();
    for (const bool isModelOpen : {true, false}) {
      // The open model must come first in the list, as the second round takes it away. It is made
      // again after both rounds for the next kind.
      if (!isModelOpen) model.reset();
      Drawing opened(stored);
      // Compares two savings of the same loaded drawing, with nothing but a frame between them.
      const std::uint64_t before = Checksum(opened.Save());
      Window(opened).Draw();
      EXPECT_EQ(Checksum(opened.Save()), before) << kind.name << isModelOpen;
    }
    model.emplace(u"plate", document);
  }
}

// The hole has become larger when the drawing is saved.
TEST_F(ViewsOfAModel, AreStoredWithAPictureOfTheModelAsItIs) {
  struct Case {
    bool wasDrawn, isHidden, isSavedAgain;
  };
  // In turn: never drawn, drawn with the small hole, drawn and then hidden, and stored twice.
  // Precise views are left out by the subspan.
  for (const Case& c : {Case{false, false, false}, {true, false, false}, {true, true, false}, {false, false, true}})
    for (const Kind& kind : std::span(c_kinds).subspan(1)) {
      SCOPED_TRACE(testing::Message() << kind.name << c.wasDrawn << c.isHidden << c.isSavedAgain);
      Part::SetHole(plate, 0.5);
      model.emplace(u"plate", document);
      Drawing drawing(c_paper);
      TGxSceneNode& node = *drawing.Add<ModelView>(Top(kind)).Node();
      if (c.wasDrawn) Window(drawing).Draw();
      static_cast<DLxHLRViewNode&>(node).SetVisibility(!c.isHidden);
      Part::SetHole(plate, 1);
      RSeBytes stored = drawing.Save();
      // The drawing that is loaded in between is never shown, so its second saving has to carry a
      // current picture without any help from a window.
      if (c.isSavedAgain) stored = Drawing(stored).Save();

      model.reset();
      Drawing alone(stored);
      // One case was stored hidden, and what it shows is to be seen all the same.
      alone.Items<ModelView>()[0]->ViewNode()->SetVisibility(true);
      Window window(alone);
      window.Draw();
      EXPECT_GT(window.InkAcross(7, 4.5), 0);
      // Tells a current picture from an old one: 0.7 from the middle is inside the hole of radius
      // 1, but on the face if the radius were still 0.5.
      EXPECT_EQ(window.At(6.7, 4.5), window.At(1, 1));
      EXPECT_EQ(window.At(7.2, 4.5) != window.At(1, 1), kind.isShaded);
    }
}

// Whether or not anybody has looked since its last edit.
TEST_F(ViewsOfAModel, StayAsTheirModelWasLast) {
  for (const Kind& kind : c_kinds) {
    SCOPED_TRACE(kind.name);
    model.emplace(u"plate", document);
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    Window window(drawing);
    window.Draw();
    // Loaded before the box is added and without a window, so nothing but the model itself can
    // tell it of the change.
    const Drawing closedMeanwhile(drawing.Save());
    PMxBodyNode& added = part.Add(mix::make_box(document.Partition(), {1, 3, 2}, OlGeMatrix3d::translation({5, 0, 0})));
    model.reset();
    const Drawing loaded(drawing.Save());
    // Three ways to the same end: a drawing that was shown, one stored after the model went, and
    // one that merely was open. Each must have the sides of the plate at 4 and 8 and those of the
    // box at 9 and 10. The cast gives the list one pointer type.
    for (const Drawing* each : {&std::as_const(drawing), &loaded, &closedMeanwhile}) {
      Window shown(*each);
      shown.Draw();
      for (const double x : {4, 8, 9, 10}) EXPECT_GT(shown.InkAcross(x, 4.5), 0) << x;
      EXPECT_EQ(shown.At(9.5, 4.5) != shown.At(1, 1), kind.isShaded);
    }
    added.Destroy(false);
  }
}

// Beside a part that was modelled so.
TEST_F(ViewsOfAModel, ShowAPartThatIsRolledBackAsItWas) {
  Document other;
  const auto boxIn = [](Document& place, double width) { return mix::make_box(place.Partition(), {width, 3, 2}); };
  for (const Kind& kind : c_kinds) {
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    Window window(drawing);
    const Pixels now = window.Draw();
    const auto expectWidth = [&](double width) {
      // The picture to match comes from a real part, with a box of that width in the plate's
      // colour and without the hole. It is destroyed at the end, so the next width starts from an
      // empty document.
      PMxBodyNode& modelled = Part(other).Add(boxIn(other, width), GRxColor(0.9f, 0.7f, 0.2f, 1));
      const ViewedModel before(u"before", other);
      Projection view = Top(kind);
      view.model = u"before";
      Drawing fresh(c_paper);
      fresh.Add<ModelView>(view);
      EXPECT_EQ(Differences(window.Draw(), Window(fresh).Draw()), 0u) << kind.name << ", " << width;
      modelled.Destroy(false);
    };
    part.RollBack({{plate.GetNodeId(), boxIn(document, 3)}});
    expectWidth(3);
    // Puts other bodies in place of the first ones without rolling forward between, so the view
    // has to notice a change from one substitute to the next.
    part.Node().SetSurrogateBodyDL({{plate.GetNodeId(), boxIn(document, 5)}});
    expectWidth(5);
    part.RollForward();
    EXPECT_EQ(Differences(window.Draw(), now), 0u) << kind.name;
  }
}

TEST_F(ViewsOfAModel, LeaveOutWhatHangsOnTheCursor) {
  Workspace workspace(u"unsaved");
  Document& cube = workspace.New(u"cube.part");
  Part(cube).Add(mix::make_box(cube.Partition(), {1, 1, 1}));
  Assembly top = workspace.NewAssembly(u"top.assembly");
  top.Place(u"cube.part");
  const ViewedModel assembly(u"top", *workspace.Find(u"top.assembly"));
  for (const Kind& kind : c_kinds) {
    Projection view = Top(kind);
    view.model = u"top";
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(view);
    Window window(drawing);
    const Pixels before = window.Draw();
    Placing placing(top, u"cube.part", OlGeMatrix3d::translation({2, 0, 0}));
    EXPECT_EQ(Differences(window.Draw(), before), 0u) << kind.name;
    // Dropping turns what hung on the cursor into a real occurrence, which must show. It is
    // deleted again so that the next kind starts with one cube.
    const std::uint32_t placed = placing.Drop();
    EXPECT_GT(Differences(window.Draw(), before), 0u) << kind.name;
    top.Delete(placed);
  }
}

TEST_F(ViewsOfAModel, CatchUpWithAModelThatChangedWhileTheirDrawingWasClosed) {
  for (const Kind& kind : c_kinds) {
    Part::SetHole(plate, 0.5);
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    const RSeBytes stored = drawing.Save();
    Part::SetHole(plate, 1);
    // The stored view still knows the small hole, and the one beside it follows the model. Equal
    // pictures mean that loading compares with the model and does not just trust what is stored.
    EXPECT_EQ(Differences(Window(Drawing(stored)).Draw(), Window(drawing).Draw()), 0u) << kind.name;
  }
}

TEST_F(ViewsOfAModel, KeepTheirPictureThroughAnExportWithoutTheModel) {
  Drawing drawing(c_paper);
  drawing.Add<ModelView>(Top(c_kinds[2]));
  Window(drawing).Draw();
  model.reset();
  Drawing alone(drawing.Save());
  const Pixels before = Window(alone).Draw();

  BBox box;
  WString message;
  // Without a model there is nothing to render, so the export must refuse. It must also leave the
  // stored picture alone, which the next line checks through another saving.
  EXPECT_FALSE(alone.Items<ModelView>()[0]->ViewNode()->CreateShadedImage({1, 1, 1, 1}, 50, u"none.png", box, message));
  EXPECT_EQ(Differences(Window(Drawing(alone.Save())).Draw(), before), 0u);
}

TEST_F(ViewsOfAModel, GiveGlassItsEdgesOnScreenAndOnPaperAndATintOnlyWhenShaded) {
  Document other;
  Part(other).Add(mix::make_box(other.Partition(), {4, 3, 2}), GRxColor(0.9f, 0.7f, 0.2f, 0.4f));
  model.emplace(u"plate", other);
  for (const Kind& kind : c_kinds) {
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    Window window(drawing);
    // The page wants dots per inch: 2.54 * 40 = 101.6 gives as many pixels as the window has, so
    // the same places can be looked up in both.
    const Pixels onScreen = window.Draw(), onPaper = PixelsOf(PrintedPage(drawing, 2.54 * c_pixels).Target());
    for (const Pixels& pixels : {onScreen, onPaper}) {
      window.pixels = pixels;
      EXPECT_GE(window.InkAcross(8, 4.5), kind.isShaded ? 1 : 2) << kind.name;  // glass may tint the inner half
      EXPECT_EQ(window.At(7.2, 4.5) != window.At(1, 1), kind.isShaded) << kind.name;
    }
  }
  // The fixture's model now views a document that is local to this test. It must go before that
  // does at the closing brace.
  model.reset();
}

TEST_F(ViewsOfAModel, ShowOccurrencesAsTheirAssemblyDoes) {
  Workspace workspace(u"unsaved");
  Document& cube = workspace.New(u"cube.part");
  const PMxBodyNode& body = Part(cube).Add(mix::make_box(cube.Partition(), {1, 1, 1}), GRxColor(0, 1, 0, 1));
  Assembly pair = workspace.NewAssembly(u"pair.assembly"), top = workspace.NewAssembly(u"top.assembly");
  const std::uint32_t left = pair.Place(u"cube.part");
  const std::uint32_t right = pair.Place(u"cube.part", OlGeMatrix3d::translation({2, 0, 0}));
  const std::uint32_t front = top.Place(u"pair.assembly");
  const std::uint32_t back = top.Place(u"pair.assembly", OlGeMatrix3d::translation({0, 2, 0}));
  top.SetColor({front, right}, {1, 0, 0, 1});
  top.SetColor({back}, {0, 0, 1, 1});
  top.SetHidden({back, left}, true);
  // The replacement belongs to the partition of the assembly and lies two below the cube it stands
  // for, so both can be told apart on paper: its middle is at (6, 2.5), that of the cube at (6,
  // 4.5).
  const MIxBODY replacing =
      mix::make_box(workspace.Find(u"top.assembly")->Partition(), {1, 1, 1}, OlGeMatrix3d::translation({0, -2, 0}));
  PMxBodyNode& replacingNode = *top.ReplaceBody({front, left}, body.GetNodeId(), replacing);
  const ViewedModel assembly(u"top", *workspace.Find(u"top.assembly"));

  for (const Kind& kind : {c_kinds[2], c_kinds[3]}) {
    Projection view = Top(kind);
    view.model = u"top", view.focus = {0.5, 0.5, 0};
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(view);
    Window window(drawing);
    window.Draw();
    const auto strongestAt = [&](double x, double y) {
      const std::uint32_t pixel = window.At(x, y);
      // Gives the shift of the strongest colour byte, which does not depend on how strong the
      // light is. Green is 8 in either byte order; red and blue are 0 and 16 or the reverse, so
      // they are compared as a set.
      return std::ranges::max({0, 8, 16}, {}, [&](int shift) { return pixel >> shift & 0xFF; });
    };
    EXPECT_EQ(strongestAt(6, 2.5), 8) << kind.name;
    EXPECT_EQ(window.At(6, 4.5), window.At(1, 1)) << kind.name;
    EXPECT_EQ(std::set({strongestAt(8, 4.5), strongestAt(8, 6.5)}), std::set({0, 16})) << kind.name;
    // Here would be the left cube of the pair at the back, which is hidden. The right one at (8,
    // 6.5) has the blue that was set on the whole pair.
    EXPECT_EQ(window.At(6, 6.5), window.At(1, 1)) << kind.name;

    replacingNode.SetInvisible(nullptr, false);  // so that the part's own shows
    window.Draw();
    EXPECT_EQ(window.At(6, 2.5), window.At(1, 1)) << kind.name;
    EXPECT_EQ(strongestAt(6, 4.5), 8) << kind.name;
    replacingNode.SetVisible(nullptr, false);
  }
}

// The windows of the assembly show that as by itself meanwhile, without what the assembly makes of it.
TEST_F(ViewsOfAModel, AreNotAboutWhatIsEditedInPlace) {
  Workspace workspace(u"unsaved");
  Document& cube = workspace.New(u"cube.part");
  const PMxBodyNode& body = Part(cube).Add(mix::make_box(cube.Partition(), {1, 1, 1}));
  Assembly pair = workspace.NewAssembly(u"pair.assembly"), top = workspace.NewAssembly(u"top.assembly");
  const std::uint32_t inPair = pair.Place(u"cube.part");
  const std::uint32_t moved = top.Place(u"pair.assembly"), drilled = top.Place(u"cube.part");
  top.SetPosition({moved, inPair}, OlGeMatrix3d::translation({2, 1, 0}));
  Document& whole = *workspace.Find(u"top.assembly");
  top.ReplaceBody({drilled}, body.GetNodeId(), mix::make_box(whole.Partition(), {1, 2, 1}));

  for (const Kind& kind : c_kinds) {
    // Registers the model anew for each picture, so nothing is carried over from before the
    // activation. The return type is deduced as a value, so the pixels are copied before their
    // window is gone.
    const auto draw = [&] {
      const ViewedModel assembly(u"top", whole);
      Drawing drawing(c_paper);
      Projection view = Top(kind);
      view.model = u"top";
      drawing.Add<ModelView>(view);
      return Window(drawing).Draw();
    };
    const Pixels before = draw();
    // The first occurrence has a position and the second a body that only the assembly gives them.
    // These are what a view would lose if it took the state shown during editing in place.
    for (const std::uint32_t edited : {moved, drilled}) {
      top.Activate({edited});
      EXPECT_EQ(Differences(draw(), before), 0u) << kind.name;
    }
    top.Activate();
  }
}

TEST_F(ViewsOfAModel, DrawAMeshWhereTheyDrawBodiesAndFollowItsChanges) {
  Document scanned;
  const auto scanOf = [&](double length) {
    return ScanCasting(mix::make_box(scanned.Partition(), {length, 3, 2}), 0.5, 0);
  };
  TGxMeshBodyNode& mesh = MeshFolder(scanned).Import(scanOf(4));
  const ViewedModel scan(u"scan", scanned);
  for (const Kind& kind : {c_kinds[1], c_kinds[2], c_kinds[3]}) {
    SCOPED_TRACE(kind.name);
    Projection view = Top(kind);
    view.model = u"scan";
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(view);
    Window window(drawing);
    // The left side stays at 4 and the right goes from 8 to 10. Starting with 4 also undoes the
    // length that the kind before has left.
    for (const double length : {4.0, 6.0}) {
      ScanBodyOf(mesh)->SetScan(scanOf(length));
      window.Draw();
      // This holds for the unshaded raster view as well: unlike a body, a mesh shows its surface
      // there.
      EXPECT_NE(window.At(3.5 + length, 4.5), window.At(1, 1));
      EXPECT_EQ(window.At(4.5 + length, 4.5), window.At(1, 1));
      EXPECT_EQ(window.InkAcross(4 + length, 4.5), kind.isRaster ? 2 : 0);
    }
    EXPECT_EQ(window.view.Pick({7, 4.5, 0}).size(), kind.isRaster ? 1u : 0u);
  }
}

TEST_F(ViewsOfAModel, ABreakMovesTheRightPieceUp) {
  for (const Kind& kind : c_kinds) {
    Projection view = Top(kind, 2);
    view.breakFrom = -1.2, view.breakTo = 1;  // 4.4 on paper, of which the gap stays
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(view);
    Window window(drawing);
    window.Draw();
    // At scale 2 the plate goes from 2 to 10 and the break from 3.6 to 8. The right piece moves by
    // 4.4 less a gap of 0.4, so its end comes from 10 to 6.
    for (const double x : {2.0, 6.0}) EXPECT_EQ(window.InkAcross(x, 6), 2) << kind.name;
    // Where the hole and the right end were. The hole lies wholly inside the break, so no part of
    // its rim may be left.
    for (const double x : {5.0, 7.0, 10.0}) EXPECT_EQ(window.InkAcross(x, 4.5), 0) << kind.name;
    // The middle of the gap, which goes from 3.6 to 4.
    EXPECT_EQ(window.At(3.8, 6), window.At(1, 1)) << kind.name;

    const RSeBytes stored = drawing.Save();
    model.reset();
    Drawing loaded(stored);
    Window alone(loaded);
    alone.Draw();
    for (const double x : {2.0, 6.0}) EXPECT_GT(alone.InkAcross(x, 6), 0) << kind.name;
    EXPECT_EQ(alone.At(5.5, 6) != alone.At(1, 1), kind.isShaded) << kind.name;
    model.emplace(u"plate", document);
  }
}

// The plate, which is 4 wide, ends in the break or begins there, or lies beside it or in it.
TEST_F(ViewsOfAModel, ABreakAtAnEndOfTheModelLeavesTheRest) {
  constexpr struct {
    double breakFrom, breakTo, left, right;  // from the middle of the paper
  } cases[] = {{1, 5, -2, 1}, {-5, -1, -4.6, -1.6}, {3, 7, -2, 2}, {-7, -3, -5.6, -1.6}, {-3, 3, 0, 0}};
  for (const Kind& kind : c_kinds)
    for (const auto& [breakFrom, breakTo, left, right] : cases) {
      Projection view = Top(kind);
      view.breakFrom = breakFrom, view.breakTo = breakTo;
      Drawing drawing(c_paper);
      drawing.Add<ModelView>(view);
      Window window(drawing);
      window.Draw();
      // The places lie between the expected ends, not on them, and 5.6 is above the hole, which
      // ends at 5.
      for (const double x : {-5.2, -4.2, -3.2, -2.2, -1.8, -0.8, 0.2, 0.8, 1.2, 1.8, 2.2, 3.2, 4.2, 5.2})
        EXPECT_EQ(window.At(6 + x, 5.6) != window.At(1, 1), kind.isShaded && x > left && x < right)
            << kind.name << ", " << breakFrom << ", " << x;
    }
}

TEST_F(ViewsOfAModel, ABrokenViewOfNothingHasNoBreakLinesWhetherItsModelIsOpenOrNot) {
  // Takes the body away but leaves its node, so the model is open and has nothing to draw.
  delete plate.GetBody().GetTarget();
  const Drawing empty(c_paper);
  const Pixels paper = Window(empty).Draw();
  for (const Kind& kind : c_kinds) {
    model.emplace(u"plate", document);
    Projection view = Top(kind);
    view.breakFrom = -1, view.breakTo = 1;
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(view);
    Window window(drawing);
    EXPECT_EQ(Differences(window.Draw(), paper), 0u) << kind.name;

    const RSeBytes stored = drawing.Save();
    model.reset();
    Drawing loaded(stored);
    Window alone(loaded);
    EXPECT_EQ(Differences(alone.Draw(), paper), 0u) << kind.name;
  }
}

TEST_F(ViewsOfAModel, AnExportHasBothEndsOfABrokenView) {
  Projection view = Top(c_kinds[2]);
  view.breakFrom = -1, view.breakTo = 1;
  Drawing drawing(c_paper);
  const ScratchFolder folder;
  const WString path = folder.path + u"view.png";
  BBox box;
  WString message;
  ASSERT_TRUE(drawing.Add<ModelView>(view).ViewNode()->CreateShadedImage({1, 1, 1, 1}, 100, path, box, message));
  GRxImage image;
  ASSERT_TRUE(image.LoadFile(path));
  const auto isShown = [&](double x) {  // on paper, from the left side of the plate
    // The resolution of 100 is to the inch, hence the 2.54, and the picture begins a margin to the
    // left of the plate.
    const auto column = std::int32_t((x + Projection::c_margin) / 2.54 * 100);
    // The fourth byte of a pixel in the middle row, which is zero where nothing was drawn.
    return image.GetPixels()[4 * (image.GetHeight() / 2 * image.GetWidth() + column) + 3] != 0;
  };
  EXPECT_TRUE(isShown(0.5) && isShown(1.9));
  // The left piece goes from 0 to 1 and the right one from 1.4 to 2.4, so 1.2 is in the gap.
  EXPECT_FALSE(isShown(1.2));
}

TEST_F(ViewsOfAModel, ASectionThatMeetsNothingStillHasItsLabel) {
  Projection cut = Front(c_kinds[0]);
  // The plate is only 3 deep, so a cut at 5 passes behind it.
  cut.isSection = true, cut.label = u"A", cut.focus.y = 5;
  Drawing drawing(c_paper);
  drawing.Add<ModelView>(cut);
  Window window(drawing);
  window.Draw();
  EXPECT_GT(std::ranges::count_if(window.pixels, IsDark), 0);
}

TEST_F(ViewsOfAModel, ASectionLeavesAWholeBodyUncutAndTakesOneAwayThatStandsBeforeIt) {
  const auto addAt = [&](double x, double y) {
    part.Add(mix::make_box(document.Partition(), {1, 1, 1}, OlGeMatrix3d::translation({x, y, 2.5})));
  };
  addAt(0.5, 1);
  addAt(2.5, 0);
  // The boxes were just added, and the list of bodies must have them before they are taken from it
  // by index.
  model->CatchUp();
  Projection cut = Front(c_kinds[0]);
  cut.isSection = true, cut.wholeBodies = {model->Bodies()[1], model->Bodies()[2]};
  Drawing drawing(c_paper);
  drawing.Add<ModelView>(cut);
  Window window(drawing);
  window.Draw();
  EXPECT_GT(window.InkAcross(4.5, 6.5), 0);
  // The first three places are inside the uncut box, where hatching would show. The other two are
  // the sides of the box from y = 0 to 1, which lies before the cut at 1.5 and must go although it
  // is named as whole.
  for (const double x : {4.8, 5.0, 5.2, 6.5, 7.5}) EXPECT_EQ(window.InkAcross(x, 6.5), 0) << x;
}

TEST_F(ViewsOfAModel, ASectionHatchesTheMaterialAndADetailEndsAtItsCircle) {
  Projection cut = Front(c_kinds[0], 2);
  cut.isSection = true;
  Drawing drawing(c_paper);
  ModelView& view = drawing.Add<ModelView>(cut);
  Window window(drawing);
  // Two runs of eight pixels side by side cover 0.4 cm without a gap, so a slanting hatch line is
  // not missed between them.
  const auto inkAt = [&](double x) { return window.InkAcross(x - 0.1, 4.6) + window.InkAcross(x + 0.1, 4.6); };
  window.Draw();
  EXPECT_GT(inkAt(7.5), 0);
  EXPECT_GT(inkAt(9.5), 0);
  EXPECT_EQ(inkAt(6), 0);
  EXPECT_GE(window.InkAcross(7, 4.5), 2);  // the wall of the hole is seen now

  // The radius is measured in the model: at scale 2 it is 2 on paper, so the circle reaches to 8.
  // That keeps 7.5 and drops 9.5.
  view.Edit([](Projection& changed) { changed.detailRadius = 1; });
  window.Draw();
  EXPECT_GT(inkAt(7.5), 0);
  EXPECT_EQ(inkAt(9.5), 0);
}

// Two of three bodies stand beside its circle. The third reaches into it, and touches one of them.
TEST_F(ViewsOfAModel, ADetailShowsWhatTheWholeViewHasThere) {
  // On paper they begin at x = 1, 7.4 and 6.4, all with their lower side at y = 6. The corner at
  // (6.4, 6) is about 1.55 from the middle and inside the circle of 2; the one at (7.4, 6) is
  // about 2.05 away and outside.
  for (const double x : {-3.0, 3.4, 2.4}) part.Add(mix::make_box(document.Partition(), {1, 1, 1}, At(x, 1, 2.5)));
  for (const bool isSection : {false, true}) {
    Projection view = Front(c_kinds[0]);
    view.isSection = isSection, view.showsHidden = false;
    const auto draw = [&](double detailRadius) {
      view.detailRadius = detailRadius;
      Drawing drawing(c_paper);
      drawing.Add<ModelView>(view);
      return Window(drawing).Draw();
    };
    const Pixels whole = draw(0), detail = draw(2);
    int differences = 0, dark = 0;
    for (std::size_t i = 0; i < whole.size(); ++i) {
      const double x = (i % c_width + 0.5) / c_pixels, y = (c_height - i / c_width - 0.5) / c_pixels;
      // Stays within the circle by a tenth, so that its own line is not counted as a difference.
      if (std::hypot(x - 6, y - 4.5) > 1.9) continue;
      differences += whole[i] != detail[i], dark += IsDark(whole[i]);
    }
    EXPECT_EQ(differences, 0) << isSection;
    // Guards against two pictures that agree because both are empty there.
    EXPECT_GT(dark, 100) << isSection;
  }
}

TEST_F(ViewsOfAModel, ADetailHatchesABeamHoweverLongItIs) {
  part.Add(mix::make_box(document.Partition(), {3000, 3, 1}, At(-10, 0, 5)));
  Projection view = Front(c_kinds[0], 20);
  // The circle has a radius of 0.1 * 20 = 2 on paper, while the beam is 20 high there. Its
  // outlines are far outside, so ink at the places below can only be hatching.
  view.focus.z = 5.5, view.isSection = true, view.detailRadius = 0.1;
  Drawing drawing(c_paper);
  drawing.Add<ModelView>(view);
  Window window(drawing);
  int ink = 0;
  window.Draw();
  for (const double x : {5.0, 5.5, 6.0, 6.5, 7.0}) ink += window.InkAcross(x, 4.5) + window.InkAcross(x, 4.2);
  EXPECT_GT(ink, 4);
}

// One of these rings is cut, too.
TEST_F(ViewsOfAModel, ADetailOfASectionTakesNoLongerForWhatStandsBeside) {
  for (const double y : {1.5, 50.0}) part.Add(mix::make_torus(document.Partition(), 9, 3, At(40, y)));
  Projection view = Front(c_kinds[0]);
  view.isSection = true, view.showsHidden = false;
  const auto timeToDraw = [&] {
    const std::clock_t start = std::clock();
    // No window is needed: adding the view already makes its lines. The drawing is gone at the end
    // of the statement, which counts too.
    Drawing(c_paper).Add<ModelView>(view);
    return std::clock() - start;
  };
  const std::clock_t whole = timeToDraw();
  view.scale = 20, view.detailRadius = 0.1;
  // The limit is relative to the whole view on the same machine, in processor time, so it does not
  // depend on how fast that machine is.
  EXPECT_LT(timeToDraw(), 2 * whole);
}

TEST_F(ViewsOfAModel, ARasterViewAtHalfSizeFindsTheEdgeAndHighlightsItInPlace) {
  for (const bool isBroken : {false, true}) {
    Projection view = Top(c_kinds[1], 0.5);
    if (isBroken) view.breakFrom = -1.9, view.breakTo = -0.7;
    // In the broken case 1.2 is taken out, which is 0.6 on paper, and the gap keeps 0.4. The hole
    // lies to the right of the break, so its middle moves by 0.2 to 5.8.
    const double middle = 6 - view.ShiftOfBreak() * view.scale;
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(view);
    ViewHighlight highlight(drawing.SceneRoot());
    Window window(drawing);
    const Pixels plain = window.Draw();
    EXPECT_TRUE(window.view.Pick({middle, 4.5, 0}).empty());  // through the hole
    EXPECT_TRUE(dynamic_cast<PickedBody*>(&*window.view.Pick({middle + 0.6, 4.5, 0}).at(0).selection));

    const auto hits = window.view.Pick({middle + 0.25, 4.5, 0});
    ASSERT_EQ(hits.size(), 1u);
    const MIxEDGE rim = dynamic_cast<PickedEdge&>(*hits[0].selection).Edge().GetEntity();
    EXPECT_TRUE(mix::is_CircularEdge(rim));
    // Both rims fall on the same circle when seen from above. The nearer one has to win, at the
    // upper face of the plate at z = 2.
    EXPECT_NEAR(mix::get_entity_box(rim).min.z, 2, 1e-9);  // the upper one

    highlight.Add(hits);
    window.view.Walk().AddObserver(&highlight);
    EXPECT_GT(Differences(window.Draw(), plain), 100u);
    for (std::size_t i = 0; i < plain.size(); ++i) {
      if (plain[i] == window.pixels[i]) continue;
      // The way back from an index to paper, the reverse of Window::At, with the half for the
      // middle of the pixel.
      const double x = (i % c_width + 0.5) / c_pixels, y = (c_height - i / c_width - 0.5) / c_pixels;
      // Every changed pixel must lie near the rim, whose radius is 0.5 * 0.5 = 0.25 here. A
      // highlight left at the unshifted place of a broken view would fail this.
      ASSERT_NEAR(std::hypot(x - middle, y - 4.5), 0.25, 0.1) << isBroken;
    }
    window.view.Walk().RemoveObserver(&highlight);
  }
}

TEST_F(ViewsOfAModel, AnEdgeBehindABodyIsPickedWhileItIsDashed) {
  // The box stands behind the plate, from y = 4 on, and its left side comes to x = 6 - 2 + 0.5 =
  // 4.5. That is clear of the hole, so the plate hides it completely.
  part.Add(mix::make_box(document.Partition(), {1, 1, 1}, OlGeMatrix3d::translation({0.5, 4, 0.5})));
  for (const Kind& kind : {c_kinds[1], c_kinds[3]}) {
    SCOPED_TRACE(kind.name);
    Drawing drawing(c_paper);
    ModelView& view = drawing.Add<ModelView>(Front(kind));
    Window window(drawing);
    const auto isEdgePicked = [&] {
      const auto hits = window.view.Pick({4.5, 4.5, 0});
      return hits.size() == 1 && dynamic_cast<PickedEdge*>(&*hits[0].selection);
    };
    EXPECT_TRUE(isEdgePicked());
    // The edge can be lost in two ways, by the layer or by the view's own setting. The layer is
    // switched on again first, so that the second check fails for the setting alone.
    drawing.ShowLayer(Layer::Hidden, false);
    EXPECT_FALSE(isEdgePicked());
    drawing.ShowLayer(Layer::Hidden, true);
    view.Edit([](Projection& changed) { changed.showsHidden = false; });
    EXPECT_FALSE(isEdgePicked());
  }
}

TEST_F(ViewsOfAModel, ReferenceBodiesHideNothingAndHaveNarrowLines) {
  part.Add(
      mix::make_box(document.Partition(), {2, 2, 1}, OlGeMatrix3d::translation({3, 0.5, 3})));  // over the right side
  for (const Kind& kind : {c_kinds[0], c_kinds[1]}) {
    Projection view = Top(kind);
    view.showsHidden = false;
    Drawing drawing(c_paper);
    ModelView& item = drawing.Add<ModelView>(view);
    Window window(drawing);
    window.Draw();
    // The added box covers x from 7 to 9 above the plate, so it hides the side at 8 until it
    // becomes a reference body.
    EXPECT_EQ(window.InkAcross(8, 4.5), 0) << kind.name;

    item.Edit([&](Projection& changed) { changed.referenceBodies = {model->Bodies()[1]}; });
    window.Draw();
    EXPECT_EQ(window.InkAcross(8, 4.5), 2) << kind.name;
    std::set<int> widths;
    for (int i = 0; i < 60; ++i) widths.insert(window.InkAcross(9, 3.7 + i / c_pixels));
    // Along the right side of the box some rows have no ink and none has more than one pixel, so
    // the line is broken and half as wide as the others.
    EXPECT_EQ(widths, (std::set{0, 1})) << kind.name;

    // With the plate out of sight only the reference body remains, and it must not turn into an
    // ordinary one for that.
    plate.SetInvisible(nullptr, false);
    window.Draw();
    widths.clear();
    for (int i = 0; i < 60; ++i) widths.insert(window.InkAcross(9, 3.7 + i / c_pixels));
    EXPECT_EQ(widths, (std::set{0, 1})) << "the only one that is left, " << kind.name;
    plate.SetVisible(nullptr, false);
  }
}

TEST_F(ViewsOfAModel, APreciseViewIsPickedByItsLines) {
  Drawing drawing(c_paper);
  const ModelView& view = drawing.Add<ModelView>(Top(c_kinds[0]));
  Window window(drawing);
  window.Draw();
  EXPECT_TRUE(window.view.Pick({7.2, 4.5, 0}).empty());
  const auto hits = window.view.Pick({8, 4.5, 0});
  ASSERT_EQ(hits.size(), 1u);
  // The path must begin at the view's own node, so that a pick leads back to the view it belongs
  // to.
  EXPECT_EQ(hits[0].path.Top().GetTarget(), view.Node());
}

TEST_F(ViewsOfAModel, ADrawingKeepsItsLampsWhenItIsSaved) {
  Drawing drawing(c_paper);
  Drawing loaded(drawing.Save());
  const FWxLightingStyle* lighting = FWxLightingStyle::DefaultOf(&loaded.SceneDoc());
  ASSERT_TRUE(lighting);
  EXPECT_EQ(lighting->GetNumLights(), std::ssize(StandardLamps()));
}

TEST_F(ViewsOfAModel, PrintAsTheyAreSeen) {
  for (const Kind& kind : c_kinds) {
    Drawing drawing(c_paper);
    drawing.Add<ModelView>(Top(kind));
    Window window(drawing);
    window.Draw();
    // Read before the pixels of the page take the place of those of the window. Afterwards the
    // helpers work on the page.
    const std::uint32_t face = window.At(7.2, 4.5);
    window.pixels = PixelsOf(PrintedPage(drawing, 2.54 * c_pixels).Target());
    EXPECT_EQ(window.InkAcross(8, 4.5), 2) << kind.name;
    EXPECT_EQ(window.At(7.2, 4.5), kind.isShaded ? face : window.At(1, 1)) << kind.name;
  }
}

}  // namespace
