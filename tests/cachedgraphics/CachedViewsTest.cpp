// Drawing views of an assembly that is open light-weight, beside those of its models.

#include "app/drawing/Drawing.h"
#include "app/drawing/Printer.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ModelView.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "host/scene/retained/TGxRenderDataUtil.h"
#include "host/scene/walk/TGxSceneViewObserver.h"
#include "tests/cachedgraphics/OracleFixture.h"

namespace {

constexpr sheet::Paper c_paper{12, 9};

struct Kind {
  const char* name = "raster";
  bool isShaded = false, isBroken = false, isRaster = true;
};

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
  CachedViews() {
    CachedWorkspace author(folder.path);
    Document &plate = author.New(u"plate.part"), &pin = author.New(u"pin.part");
    Part::SetHole(Part(plate).Add(mix::make_box(plate.Partition(), {6, 4, 1}), GRxColor(0.9f, 0.7f, 0.2f, 1)), 0.8);
    Part(pin).SetColor({0.2f, 0.4f, 0.9f, 1});
    Part(pin).Add(mix::make_cone(pin.Partition(), 0.5, 0.5, 2));
    Assembly assembly = author.NewAssembly(c_name);
    assembly.Place(u"plate.part");
    moved = assembly.Place(u"pin.part", At(1, 1, 1));
    assembly.SetColor({assembly.Place(u"pin.part", At(5, 3, 1))}, {0.9f, 0.1f, 0.1f, 1});
    EXPECT_TRUE(author.SaveAll());

    lightWeight = cached.OpenLightWeight(c_name);
    ofCached.emplace(u"cached", *cached.Open(c_name), lightWeight.get());
    ofLive.emplace(u"live", *live.Open(c_name));
  }

  struct Sheet {
    Sheet(const WString& model, const Kind& kind) : item(drawing.Add<sheet::ModelView>(ViewOf(model, kind))) {
      window.Show(c_paper.Box());
    }
    Sight Look() {
      window.Draw();
      return {canvas.Target().Picture().colors, {}, {}};
    }
    Sight Print() { return {PrintedPage(drawing, 100).Target().Picture().colors, {}, {}}; }

    Drawing drawing{c_paper};
    sheet::ModelView& item;
    Canvas canvas{1, 1, 480, 360};
    SheetView window{canvas, 0, drawing};
  };

  static constexpr const char16_t* c_name = u"pinned.assembly";
  static constexpr std::ptrdiff_t c_alongCurves = 250;  // pixels, for the two are faceted differently

  TestFolder folder;
  std::uint32_t moved;
  CachedWorkspace cached{folder.path};
  Workspace live{folder.path};
  std::unique_ptr<CachedAssembly> lightWeight;
  std::optional<ViewedModel> ofCached, ofLive;
};

TEST_F(CachedViews, ShowWhatTheModelsShowWithoutReadingThem) {
  double x = 1;
  for (const Kind& kind : {Kind{}, Kind{"shaded", true}, Kind{"broken", true, true}}) {
    SCOPED_TRACE(kind.name);
    Sheet shown(u"cached", kind), wanted(u"live", kind);
    EXPECT_LT(shown.Print().PixelsOtherThan(wanted.Print()), c_alongCurves);
    const Sight before = shown.Look();
    EXPECT_LT(before.PixelsOtherThan(wanted.Look()), c_alongCurves);

    const OlGeMatrix3d place = At(x += 1.3, 0.6, 1);
    lightWeight->Edit().Move(moved, place);
    live.OpenAssembly(c_name)->Move(moved, place);
    ofCached->Reread();
    ofLive->Reread();
    EXPECT_LT(shown.Look().PixelsOtherThan(wanted.Look()), c_alongCurves);
    EXPECT_GT(shown.Look().PixelsOtherThan(before), c_alongCurves);
  }
  EXPECT_EQ(cached.FilesRead(), std::vector<WString>{c_name});
}

TEST_F(CachedViews, ReadTheModelsForPreciseLines) {
  Sheet raster(u"cached", {});
  const Sight before = raster.Look();
  const Kind precise{.isRaster = false};
  Sheet shown(u"cached", precise), wanted(u"live", precise);
  EXPECT_EQ(ofCached->Bodies().size(), 3u);
  EXPECT_EQ(shown.Look().PixelsOtherThan(wanted.Look()), 0);
  EXPECT_LT(raster.Look().PixelsOtherThan(before), c_alongCurves);
}

TEST_F(CachedViews, HighlightABodyThroughTheBridge) {
  TGxSpatialDBBridge bridge;
  TGxRenderDataUtil::s_bridgeOf = [&](IFxDocument&) { return &bridge; };
  Sheet shown(u"cached", {}), wanted(u"live", {});
  const auto highlighted = [](Sheet& sheet) {
    const Sight plain = sheet.Look();
    struct Highlight : TGxSceneViewObserver {
      explicit Highlight(Sheet& sheet)
          : TGxSceneViewObserver(sheet.drawing.SceneRoot()), node(*sheet.item.ViewNode()) {}
      void OnRenderScene(TGxGraphicsContext* view) override {
        node.DrawBodies(view, view->GetPrimAttrCtx(), {node.GetFaceList().at(1)}, {}, false);
      }
      DLxHLRViewNode& node;
    } highlight(sheet);
    sheet.window.Walk().AddObserver(&highlight);
    const std::vector<std::uint32_t> pixels = sheet.Look().pixels;
    sheet.window.Walk().RemoveObserver(&highlight);
    BBox changed;
    for (std::size_t i = 0; i < pixels.size(); ++i)
      if (pixels[i] != plain.pixels[i]) changed.Extend(OlGePoint3d(double(i % 480), double(i / 480), 0));
    return changed;
  };
  const BBox ofBridge = highlighted(shown), ofBody = highlighted(wanted);
  TGxRenderDataUtil::s_bridgeOf = {};
  ASSERT_FALSE(ofBody.IsEmpty());
  EXPECT_LT(ofBridge.min.distanceTo(ofBody.min), 4);
  EXPECT_LT(ofBridge.max.distanceTo(ofBody.max), 4);
}

}  // namespace
