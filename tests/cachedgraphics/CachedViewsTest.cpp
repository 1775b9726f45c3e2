// Drawing views of an assembly that is open light-weight, beside those of its models.

#include "app/drawing/Drawing.h"
#include "app/drawing/Printer.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ModelView.h"
#include "app/drawingviews/ViewPicks.h"
#include "app/model/Announce.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "tests/cachedgraphics/OracleFixture.h"

#include <functional>
#include <set>

namespace {

// Compares drawing views of an assembly that is open from its cache with views of the same
// assembly taken from its models. The fixture saves a plate and two pins, opens them in two
// workspaces and gives each model a name, "cached" or "live", by which a Sheet finds it. The tests
// draw, print, pick and save through Sheets and hold the two results against each other, with a
// tolerance for curves. After an edit they mostly just draw or pick again, since the views must
// catch up by themselves. The list of files read shows whether the models were needed.
constexpr sheet::Paper c_paper{12, 9};

struct Kind {
  const char* name = "raster";
  bool isShaded = false, isBroken = false, isRaster = true;
};
constexpr Kind c_shaded{"shaded", true};
constexpr Kind c_kinds[] = {{}, c_shaded, {"broken", true, true}};

// The two views of a pair differ in nothing but the model's name, so their pictures can be
// compared pixel by pixel. The origin {6, 4.5} is the middle of the 12 by 9 paper.
sheet::Projection ViewOf(const WString& model, const Kind& kind) {
  sheet::Projection view{
      .model = model, .origin = {6, 4.5, 0}, .from = {1, -2, 1.2}, .focus = {3, 2, 1}, .scale = 1.25};
  view.isRaster = kind.isRaster, view.isShaded = kind.isShaded;
  if (kind.isBroken) view.breakFrom = -1.5, view.breakTo = -0.5;
  return view;
}

// A drilled plate and two pins on it, of which the assembly colours one.
class CachedViews : public testing::Test {
 protected:
  // The workspaces are members and so exist before this body runs, but they open the assembly only
  // after SaveAll has put it on disk.
  CachedViews() {
    CachedWorkspace author(folder.path);
    Document &base = author.New(u"plate.part"), &pin = author.New(u"pin.part");
    Part::SetHole(Part(base).Add(mix::make_box(base.Partition(), {6, 4, 1}), GRxColor(0.9f, 0.7f, 0.2f, 1)), 0.8);
    Part(pin).SetColor({0.2f, 0.4f, 0.9f, 1});
    // Both radii are 0.5, so it is a cylinder. With a height of 2 on a plate 1 thick, the pins end
    // at z = 3, where the tests pick them.
    Part(pin).Add(mix::make_cone(pin.Partition(), 0.5, 0.5, 2));
    Assembly assembly = author.NewAssembly(c_name);
    plate = assembly.Place(u"plate.part");
    moved = assembly.Place(u"pin.part", At(1, 1, 1));
    red = assembly.Place(u"pin.part", At(5, 3, 1));
    assembly.SetColor({red}, {0.9f, 0.1f, 0.1f, 1});
    EXPECT_TRUE(author.SaveAll());

    lightWeight = cached.OpenLightWeight(c_name);
    ofCached.emplace(u"cached", *cached.Open(c_name), lightWeight.get());
    ofLive.emplace(u"live", *live.Open(c_name));
  }

  // One drawing with one view and a canvas of its own. Members are built in the order in which
  // they are declared, and the highlight, the view and the window refer to the drawing, so it has
  // to stay first.
  struct Sheet {
    Sheet(const WString& model, const Kind& kind) : item(drawing.Add<sheet::ModelView>(ViewOf(model, kind))) { Open(); }
    explicit Sheet(const RSeBytes& stored) : drawing(stored), item(*drawing.Items<sheet::ModelView>().at(0)) { Open(); }
    void Open() {
      window.Show(c_paper.Box());
      window.Walk().AddObserver(&highlight);
    }
    Sight Look() {
      window.Draw();
      return {canvas.Target().Picture().colors, {}, {}};
    }
    Sight Print() { return {PrintedPage(drawing, 100).Target().Picture().colors, {}, {}}; }

    // Takes a point of the model into the eye's coordinates, back over the break, then by scale
    // and origin onto the paper. Seen at (2, 1) and without a shift, it lands at 6 + 2 * 1.25 =
    // 8.5 and 4.5 + 1 * 1.25 = 5.75.
    OlGePoint3d OnSheet(const OlGePoint3d& inModel) const {
      const sheet::Projection& view = item.Get();
      const OlGePoint3d seen = view.ToEye() * inModel;
      // What lies beyond the break has moved up to close the gap, and what lies before it has
      // stayed.
      const double shift = seen.x > view.breakTo ? view.ShiftOfBreak() : 0;
      return view.origin + OlGeVector3d(seen.x - shift, seen.y, 0) * view.scale;
    }
    // Highlights it in place of what was. Answers its occurrence; none unless it is of that class.
    template <class Picked>
    InstanceIds PickAt(const OlGePoint3d& inModel) {
      const auto hits = window.Pick(OnSheet(inModel));
      highlight.Clear();
      highlight.Add(hits);
      // All hits are highlighted, but only the first is judged. If an edge comes first where a
      // body is asked for, the cast gives null and the answer is empty, which fails a check that
      // names an occurrence.
      const Picked* picked = hits.empty() ? nullptr : dynamic_cast<const Picked*>(&*hits[0].selection);
      return picked ? picked->Occurrence() : InstanceIds();
    }

    Drawing drawing{c_paper};
    ViewHighlight highlight{drawing.SceneRoot()};
    sheet::ModelView& item;
    Canvas canvas{1, 1, 480, 360};
    SheetView window{canvas, 0, drawing};
  };

  // The second class is for edges, which a cached view may answer with a class of its own. What
  // the highlight changes is compared, not the whole pictures, so differences along curves do not
  // count by themselves.
  template <class OfCached, class OfLive = OfCached>
  static void ExpectSamePick(Sheet& shown, Sheet& wanted, const OlGePoint3d& at, const InstanceIds& occurrence) {
    SCOPED_TRACE(testing::Message() << at.x << ", " << at.y << ", " << at.z);
    // An earlier pick would otherwise be in the plain pictures already and cancel out of the
    // comparison.
    shown.highlight.Clear(), wanted.highlight.Clear();
    const Sight plain = shown.Look(), plainLive = wanted.Look();
    EXPECT_EQ(shown.PickAt<OfCached>(at), occurrence);
    EXPECT_EQ(wanted.PickAt<OfLive>(at), occurrence);

    const Sight marked = shown.Look(), markedLive = wanted.Look();
    std::ptrdiff_t inBoth = 0, inOne = 0;
    for (std::size_t i = 0; i < plain.pixels.size(); ++i) {
      const bool here = marked.pixels[i] != plain.pixels[i], there = markedLive.pixels[i] != plainLive.pixels[i];
      // Changed in both and to the same colour. A pixel that changes to different colours counts
      // in neither sum.
      inBoth += here && there && marked.pixels[i] == markedLive.pixels[i];
      inOne += here != there;
    }
    EXPECT_GT(inBoth, 200);
    // With 400 common pixels, fewer than 50 may be marked in one view alone.
    EXPECT_LT(inOne, inBoth / 8);
  }

  static constexpr const char16_t* c_name = u"pinned.assembly";
  // Serves both ways: equal pictures stay below it, and an edit must change more than this to
  // count as seen.
  static constexpr std::ptrdiff_t c_alongCurves = 250;  // pixels, for the two are faceted differently

  ScratchFolder folder;
  std::uint32_t plate, moved, red;
  CachedWorkspace cached{folder.path};
  Workspace live{folder.path};
  std::unique_ptr<CachedAssembly> lightWeight;
  // Declared last so that they go first, for ofCached was given a bare pointer to the assembly
  // that lightWeight owns.
  std::optional<ViewedModel> ofCached, ofLive;
};

TEST_F(CachedViews, ShowWhatTheModelsShowWithoutReadingThem) {
  // Kept across the kinds, because the moves stay in both sessions: the pin goes to 2.3, then 3.6,
  // then 4.9. Moved to the same place again, it would fail the check for a changed picture.
  double x = 1;
  for (const Kind& kind : c_kinds) {
    SCOPED_TRACE(kind.name);
    Sheet shown(u"cached", kind), wanted(u"live", kind);
    EXPECT_LT(shown.Print().PixelsOtherThan(wanted.Print()), c_alongCurves);
    const Sight before = shown.Look();
    EXPECT_LT(before.PixelsOtherThan(wanted.Look()), c_alongCurves);

    const OlGeMatrix3d place = At(x += 1.3, 0.6, 1);
    lightWeight->Edit().Move(moved, place);
    live.OpenAssembly(c_name)->Move(moved, place);
    EXPECT_LT(shown.Look().PixelsOtherThan(wanted.Look()), c_alongCurves);
    EXPECT_GT(shown.Look().PixelsOtherThan(before), c_alongCurves);
  }
  EXPECT_EQ(cached.FilesRead(), std::vector<WString>{c_name});
}

TEST_F(CachedViews, ShowGlassAsItsModelIsShown) {
  constexpr const char16_t *c_pane = u"pane.part", *c_window = u"window.assembly";
  {
    CachedWorkspace author(folder.path);
    Document& pane = author.New(c_pane);
    Part(pane).Add(mix::make_box(pane.Partition(), {4, 3, 1}), GRxColor(0.2f, 0.8f, 0.4f, 0.4f));
    author.NewAssembly(c_window).Place(c_pane);
    ASSERT_TRUE(author.SaveAll());
  }
  const std::unique_ptr<CachedAssembly> window = cached.OpenLightWeight(c_window);
  const ViewedModel cachedWindow(u"cached window", *cached.Open(c_window), window.get());
  const ViewedModel liveWindow(u"live window", *live.Open(c_window));
  for (const Kind& kind : c_kinds) {
    const Sight shown = Sheet(u"cached window", kind).Look(), wanted = Sheet(u"live window", kind).Look();
    // Tighter than c_alongCurves, since a box has no curves to be faceted differently.
    EXPECT_LT(shown.PixelsOtherThan(wanted), 50) << kind.name;
  }
}

// They heed no fading, by which a sheet may be opaque, too.
TEST_F(CachedViews, ShowFadedSheetsAsTheirModelsAreShown) {
  for (const float opacity : {0.4f, 1.f})
    for (const bool isOpaque : {false, true}) {
      SCOPED_TRACE(testing::Message() << opacity << (isOpaque ? ", made opaque" : ""));
      const ScratchFolder sheets;
      {
        CachedWorkspace author(sheets.path);
        Document& part = author.New(u"sheet.part");
        PMxBodyNode& surface = Part(part).Add(mix::make_box(part.Partition(), {4, 3, 1}));
        surface.SetType(FBx::Surface);
        surface.SetUse(FBx::Construction);
        surface.SetOpaque(isOpaque);
        // Pushed for an opacity of 1, too, so a full opacity that is stated is tried as well as a
        // partial one.
        PushAttr<KWxBodyTransparencyAttr>(surface, 0, opacity);
        author.NewAssembly(c_name).Place(u"sheet.part");
        ASSERT_TRUE(author.SaveAll());
      }
      CachedWorkspace fromCache(sheets.path);
      Workspace fromModels(sheets.path);
      const std::unique_ptr<CachedAssembly> assembly = fromCache.OpenLightWeight(c_name);
      const ViewedModel cachedSheet(u"cached sheet", *fromCache.Open(c_name), assembly.get());
      const ViewedModel liveSheet(u"live sheet", *fromModels.Open(c_name));
      const Sight shown = Sheet(u"cached sheet", c_shaded).Look(), wanted = Sheet(u"live sheet", c_shaded).Look();
      EXPECT_LT(shown.PixelsOtherThan(wanted), 50);
    }
}

TEST_F(CachedViews, ReadTheModelsForPreciseLines) {
  Sheet raster(u"cached", {});
  const Sight before = raster.Look();
  const Kind precise{.isRaster = false};
  Sheet shown(u"cached", precise), wanted(u"live", precise);
  EXPECT_EQ(ofCached->Bodies().size(), 3u);
  // No tolerance here: both views work out their lines from the models, so no facets come in
  // between.
  EXPECT_EQ(shown.Look().PixelsOtherThan(wanted.Look()), 0);
  EXPECT_LT(raster.Look().PixelsOtherThan(before), c_alongCurves);
}

// That the first of them needs the models is no news to the second.
TEST_F(CachedViews, WorkOutPreciseLinesOnceWhenTheirModelOpens) {
  struct Counter : RSeObjectObserver {
    int updates = 0;
    bool OnEvent(const RSeEvent*) override { return ++updates; }
  } counter;
  // The Sheets are made while their model is closed, so that opening it is what sets off the work.
  ofCached.reset();
  const Kind precise{.isRaster = false};
  // Built in place, without a copy or move, which matters because each window was given the
  // address of its own Sheet's highlight.
  Sheet sheets[] = {Sheet(u"cached", precise), Sheet(u"cached", precise)};
  for (Sheet& sheet : sheets) ObserveChanges(&sheet.item, &counter);
  ofCached.emplace(u"cached", *cached.Open(c_name), lightWeight.get());
  EXPECT_EQ(counter.updates, 2);
  EXPECT_EQ(sheets[1].Look().PixelsOtherThan(Sheet(u"live", precise).Look()), 0);
}

TEST_F(CachedViews, PickAndHighlightEdgesAndBodiesAsLiveOnesAre) {
  for (const Kind& kind : c_kinds) {
    SCOPED_TRACE(kind.name);
    Sheet shown(u"cached", kind), wanted(u"live", kind);
    ExpectSamePick<PickedBody>(shown, wanted, {5, 3, 3}, {red});
    ExpectSamePick<PickedBody>(shown, wanted, {1, 1, 3}, {moved});
    ExpectSamePick<PickedBody>(shown, wanted, {5, 0.7, 1}, {plate});  // on both sides of the break
    ExpectSamePick<PickedCachedEdge, PickedEdge>(shown, wanted, {5, 0, 1}, {plate});
    // On the rim, as 0.3 and 0.4 from the axis at {5, 3} make the radius of 0.5.
    ExpectSamePick<PickedCachedEdge, PickedEdge>(shown, wanted, {5.3, 2.6, 3}, {red});  // all of the rim
    EXPECT_TRUE(shown.window.Pick(shown.OnSheet({6, 0, -0.6})).empty());
  }
  EXPECT_EQ(cached.FilesRead(), std::vector<WString>{c_name});
}

TEST_F(CachedViews, FollowEditsUnasked) {
  const auto pinOf = [](Workspace& workspace) { return Part(*workspace.Open(u"pin.part")); };
  const auto drill = [](Workspace& workspace, double radius) {
    Part::SetHole(*FindChild<PMxBodyNode>(Part(*workspace.Open(u"plate.part")).Node()).GetTarget(), radius);
  };
  // filesRead is the total by then, not what the step itself reads: 1 for the assembly, 2 once
  // drilling opens the plate, 3 once the pin is opened. As the total does not fall again, the
  // order of the edits matters.
  struct Edit {
    const char* name;
    std::function<void(Workspace&, Assembly)> apply;
    std::size_t filesRead = 1;
  };
  const Edit edits[] = {
      {"hide", [&](Workspace&, Assembly a) { a.SetHidden({red}, true); }},
      {"show", [&](Workspace&, Assembly a) { a.SetHidden({red}, false); }},
      {"colour",
       [&](Workspace&, Assembly a) {
         a.SetColor({red}, {0.1f, 0.7f, 0.2f, 1});
       }},
      {"delete", [&](Workspace&, Assembly a) { a.Delete(red); }},
      {"drill", [&](Workspace& w, Assembly) { drill(w, 1.3); }, 2},
      {"drill again", [&](Workspace& w, Assembly) { drill(w, 0.4); }, 2},
      {"colour a part",
       [&](Workspace& w, Assembly) {
         pinOf(w).SetColor({0.8f, 0.2f, 0.8f, 1});
       },
       3},
      {"colour it again",
       [&](Workspace& w, Assembly) {
         pinOf(w).SetColor({0.1f, 0.8f, 0.8f, 1});
       },
       3},
      {"add a body",
       [&](Workspace& w, Assembly) {
         pinOf(w).Add(mix::make_box(w.Open(u"pin.part")->Partition(), {2, 1, 1}));
       },
       3},
      {"place", [&](Workspace&, Assembly a) { a.Place(u"pin.part", At(4, 2.5, 1)); }, 3},
  };
  Sheet shown(u"cached", c_shaded), wanted(u"live", c_shaded);
  for (const Edit& edit : edits) {
    SCOPED_TRACE(edit.name);
    const Sight before = shown.Look();
    edit.apply(cached, lightWeight->Edit());
    edit.apply(live, *live.OpenAssembly(c_name));
    const Sight after = shown.Look();
    EXPECT_LT(after.PixelsOtherThan(wanted.Look()), c_alongCurves);
    // More than twice the tolerance, 500 pixels, so a stale picture cannot pass as a changed one.
    EXPECT_GT(after.PixelsOtherThan(before), 2 * c_alongCurves);
    EXPECT_EQ(cached.FilesRead().size(), edit.filesRead);
  }

  // What is picked and highlighted is the plate as it is now.
  drill(cached, 1.5), drill(live, 1.5);
  ExpectSamePick<PickedBody>(shown, wanted, {5.5, 0.5, 1}, {plate});
  // The class of a live edge on both sides, since drilling has opened the plate in the cached
  // session as well.
  ExpectSamePick<PickedEdge>(shown, wanted, {5, 0, 1}, {plate});
}

TEST_F(CachedViews, CatchUpForPicksPrintsAndSavesToo) {
  Sheet shown(u"cached", c_shaded);
  shown.Look();
  const Sight printed = shown.Print();
  // There is no Look from here on, so the pick, the print and the save must each notice the edit
  // before it.
  lightWeight->Edit().Move(moved, At(5, 1, 1));
  EXPECT_EQ(shown.PickAt<PickedBody>({5, 1, 3}), InstanceIds{moved});
  lightWeight->Edit().Move(moved, At(1, 1, 1));
  // The pin is back where it stood for the first print, so not a pixel may differ. A print that
  // missed this move would show it at {5, 1, 1}.
  EXPECT_EQ(shown.Print().PixelsOtherThan(printed), 0);

  lightWeight->Edit().Delete(moved);
  const RSeBytes stored = shown.drawing.Save();
  // With the model closed, the loaded drawing can only show what was saved: the plate and the red
  // pin.
  ofCached.reset();
  EXPECT_EQ(Drawing(stored).Items<sheet::ModelView>().at(0)->ViewNode()->GetFaceList().size(), 2u);
}

TEST_F(CachedViews, StayAsTheyAreWhileNothingThatTheyShowChanges) {
  for (const WString model : {u"cached", u"live"}) {
    Sheet shown(model, c_shaded);
    // Loses its target if the view replaces its list, which is how the last check tells a rebuild.
    const RSeRef<DLxBodyDisplayList> first = shown.item.ViewNode()->GetFaceList().at(0);
    shown.Look();
    // The pin stands there already, so the assembly is edited but looks the same.
    lightWeight->Edit().Move(moved, At(1, 1, 1));
    live.OpenAssembly(c_name)->Move(moved, At(1, 1, 1));
    shown.Look();
    EXPECT_TRUE(first.HasTarget());
  }
}

TEST_F(CachedViews, WaitForACommandAndFollowWhatAWindowHasShownFirst) {
  Sheet shown(u"cached", c_shaded);
  Canvas canvas(1, 1, 64, 48);
  // A second window, on the assembly itself, which takes in the change before the drawing does.
  CanvasView window(canvas, 0, &lightWeight->Root());
  lightWeight->ShowIn(window.Walk(), window.Context());
  const Sight before = shown.Look();
  {
    Document& pin = *cached.Open(u"pin.part");
    const BusyDocument command(pin);
    Part(pin).Add(mix::make_box(pin.Partition(), {2, 1, 1}));
    EXPECT_EQ(shown.Look().PixelsOtherThan(before), 0);
  }
  window.Draw();
  // In the assembly the new box spans x 1 to 3, y 1 to 2 and z 1 to 2, so this point is on its
  // top, clear of the pin of radius 0.5 at {1, 1}.
  EXPECT_EQ(shown.PickAt<PickedBody>({2.5, 1.5, 2}), InstanceIds{moved});
}

TEST_F(CachedViews, ArePickedAndHighlightedAfterSavingAndLoading) {
  Sheet shown(u"cached", {});
  shown.Look();
  Sheet loaded(shown.drawing.Save()), wanted(u"live", {});
  ExpectSamePick<PickedBody>(shown, wanted, {5, 3, 3}, {red});
  ExpectSamePick<PickedBody>(loaded, wanted, {1, 1, 3}, {moved});
  EXPECT_EQ(cached.FilesRead(), std::vector<WString>{c_name});
}

TEST_F(CachedViews, KeepTheirPictureWhenTheAssemblyIsSavedBeforeTheDrawing) {
  Sheet shown(u"cached", c_shaded);
  const Sight before = shown.Look();
  ASSERT_TRUE(cached.SaveAll());
  const RSeBytes stored = shown.drawing.Save();
  ofCached.reset();
  // Counts the pixels unlike the first one, which is taken for the background.
  const auto inked = [](const Sight& sight) {
    return std::ranges::count_if(sight.pixels, [&](std::uint32_t pixel) { return pixel != sight.pixels[0]; });
  };
  EXPECT_GT(inked(Sheet(stored).Look()), 0.9 * inked(before));
}

// Sub-assemblies, patterns, a mesh and a body that the assembly has replaced.
TEST(CachedViewOfTheRig, NamesBodiesAsTheModelsDo) {
  const SavedRig& saved = SavedRig::Shared();
  CachedWorkspace cached(saved.folder.path);
  Workspace live(saved.folder.path);
  const std::unique_ptr<CachedAssembly> rig = cached.OpenLightWeight(TestRig::c_name);
  ViewedModel ofCached(u"cached", *cached.Open(TestRig::c_name), rig.get());
  ViewedModel ofLive(u"live", *live.Open(TestRig::c_name));
  // Sorted, so the order of the bodies does not matter, but a name that occurs twice must do so in
  // both models.
  const auto names = [](const ViewedModel& model) {
    return std::multiset<sheet::BodyName>(model.Bodies().begin(), model.Bodies().end());
  };
  const auto shows = [&](const InstanceIds& occurrence) {
    return std::ranges::count(ofCached.Bodies(), occurrence, &ViewedModel::Body::occurrence) > 0;
  };
  EXPECT_EQ(names(ofCached), names(ofLive));
  EXPECT_TRUE(shows({saved.ids.gearboxes[1], saved.ids.eachBolt[10]}));
  EXPECT_EQ(cached.FilesRead(), std::vector<WString>{TestRig::c_name});

  rig->Edit().Delete(saved.ids.gearboxes[0]);
  live.OpenAssembly(TestRig::c_name)->Delete(saved.ids.gearboxes[0]);
  // No Sheet draws or picks here, so the sources are told outright to catch up.
  SheetSource::CatchUpAll();
  EXPECT_EQ(names(ofCached), names(ofLive));
  EXPECT_FALSE(shows({saved.ids.gearboxes[0], saved.ids.housing}));
  for (const WString& name : cached.FilesRead()) EXPECT_FALSE(name.ends_with(u".part")) << ToUtf8(name);
}

}  // namespace
