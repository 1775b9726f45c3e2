/*
 * Times how views of a model are drawn on a sheet, both as precise lines and as raster pictures.
 * Most benchmarks build their bodies first and then compare one piece of work with a related one,
 * such as fewer bodies, another direction or a whole new drawing. Drawings refer to a model by the
 * name that ViewedModel gives its document, so that object has to exist before a view is added.
 */
#include "app/drawing/Drawing.h"
#include "app/drawing/SheetSource.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ModelView.h"
#include "app/drawingviews/PreciseLines.h"
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "bench/Measure.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/core/Children.h"
#include "host/modeler/bodies/MIxMake.h"

namespace {

const OlGeVector3d c_from(1, -1.3, 0.8);

// Twelve shafts side by side, each with a flange and a bush: they hide each other, and touch.
struct Shafts {
  Shafts() {
    for (int i = 0; i < 12; ++i) {
      // Four columns and three rows, 8 apart and centred on the origin: shaft 5 stands at (-4, 0).
      // The three bodies of a shaft differ in z alone.
      const auto at = [&](double z) {
        return OlGeMatrix3d::translation({8.0 * (i % 4) - 12, 8.0 * (i / 4) - 8, z - 5});
      };
      for (const MIxBODY& body :
           {MakeBody(document.Partition(), Shaft(), at(0)), MakeBody(document.Partition(), Bush(), at(5)),
            MakeBody(document.Partition(), Flange(), at(8))}) {
        part.Add(body);
        bodies.push_back({body, sheet::Projection{.from = c_from}.ToEye()});
      }
    }
  }

  Document document;
  Part part{document};
  std::vector<PreciseLines::Body> bodies;
};

struct RasterView : Shafts {
  // The first draw renders the view, so that later frames start from a finished picture.
  RasterView() { window.Draw(); }

  ViewedModel model{u"shafts", document};
  Drawing drawing;
  DLxHLRViewNode& node =
      *drawing.Add<sheet::ModelView>({.model = u"shafts", .origin = {21, 15, 0}, .from = c_from, .isRaster = true})
           .ViewNode();
  Canvas canvas{1, 1, 1420, 1010};
  SheetView window{canvas, 0, drawing};
};

// Chords of a sixteenth of the tolerance are a quarter as long.
void FinerLines(benchmark::State& state) {
  constexpr double c_coarse = 0.002, c_fine = c_coarse / 16;
  const Shafts shafts;
  const auto triangles = [&](double tolerance) {
    return PreciseLines(shafts.bodies, {.tolerance = tolerance}).triangleCount;
  };
  // The square root of 16 gives four times the chords; 3.8 leaves room for counts that do not
  // divide evenly.
  if (double(triangles(c_fine)) < 3.8 * double(triangles(c_coarse))) return state.SkipWithError("too few triangles");
  Compare(
      state, 6, "a quarter of them", [&] { triangles(c_fine); }, [&] { triangles(c_coarse); });
}
LINE("Precise lines of 36 bodies with four times the triangles", FinerLines);

constexpr int c_many = 200;

// Side by side, each with its own body.
struct Flanges {
  Flanges() {
    for (int i = 0; i < c_many; ++i)
      nodes.push_back(&part.Add(
          MakeBody(document.Partition(), Flange(), OlGeMatrix3d::translation({i % 20 * 8.0, i / 20 * 8.0, 0}))));
  }
  // Needs a Flanges alive, since the model is referred to by name. The drawing is a temporary, so
  // making and dropping it are both timed, and the two sides differ in isSection alone.
  static void DrawFromAbove(bool isSection) {
    Drawing().Add<sheet::ModelView>({.model = u"flanges",
                                     .from = OlGeVector3d::kZAxis,
                                     .up = OlGeVector3d::kYAxis,
                                     .focus = {0, 0, 0.4},
                                     .scale = 0.1,
                                     .isSection = isSection});
  }

  Document document;
  Part part{document};
  std::vector<PMxBodyNode*> nodes;
  ViewedModel model{u"flanges", document};
};

void SectionThroughMany(benchmark::State& state) {
  const Flanges flanges;
  Compare(
      state, 3, "a view that leaves them whole", [] { Flanges::DrawFromAbove(true); },
      [] { Flanges::DrawFromAbove(false); });
}
LINE("A section through 200 bodies", SectionThroughMany);

void EditTenOfMany(benchmark::State& state) {
  Flanges flanges;
  const auto draw = [](Drawing& drawing) {
    for (const OlGeVector3d& from : {OlGeVector3d(0, -1, 0), OlGeVector3d(1, 0, 0), c_from})
      drawing.Add<sheet::ModelView>({.model = u"flanges", .from = from, .scale = 0.1});
  };
  Drawing drawing;
  draw(drawing);
  Flange changed;
  Compare(
      state, 2, "making the drawing",
      [&] {
        // Alternates between two sizes, since resizing to the same one would change nothing: after
        // 0.7 comes 0.66, then 0.7 again.
        changed.boltHole = changed.boltHole == 0.7 ? 0.66 : 0.7;
        for (int i = 0; i < 10; ++i) flanges.part.Resize(*flanges.nodes[i], changed.Shape());
        // Inside the timed part, so that updating the open drawing is counted along with the
        // edits.
        SheetSource::CatchUpAll();
      },
      [&] {
        Drawing other;
        draw(other);
      });
}
LINE("Ten of 200 bodies edited while a drawing of them is open", EditTenOfMany);

void RowFromItsEnd(benchmark::State& state) {
  Document document;
  const MIxBODY flange = MakeBody(document.Partition(), Flange());
  // The bodies are placed as the eye sees them, looking along z: steps of -3 put 200 equal
  // outlines behind each other, while steps of 8 in x lay them side by side.
  const auto drawRow = [&](const OlGeVector3d& step) {
    std::vector<PreciseLines::Body> row;
    for (int i = 0; i < c_many; ++i) row.push_back({flange, OlGeMatrix3d::translation(step * i)});
    PreciseLines(row, {});
  };
  Compare(
      state, 2, "the row from the side", [&] { drawRow({0, 0, -3}); }, [&] { drawRow({8, 0, 0}); });
}
LINE("Precise lines of a row of 200 bodies, seen from its end", RowFromItsEnd);

void ShiftedPlanks(benchmark::State& state) {
  Document document;
  const MIxBODY plank = mix::make_box(document.Partition(), {100, 10, 1});
  const auto draw = [&](int count) {
    std::vector<PreciseLines::Body> planks;
    // The last of 2,000 planks is shifted by 59.97, less than their length of 100, so each
    // overlaps all the others in the view and sticks out by 0.03 past the one before.
    for (int i = 0; i < count; ++i) planks.push_back({plank, OlGeMatrix3d::translation({0.03 * i, 0, -2.0 * i})});
    PreciseLines(planks, {});
  };
  Compare(
      state, 6, "a quarter of them", [&] { draw(2000); }, [&] { draw(500); });
}
LINE("Precise lines of 2,000 planks that lie shifted behind each other", ShiftedPlanks);

void StillSheet(benchmark::State& state) {
  RasterView view;
  double passes = 0;
  for (auto _ : state) {
    // Reset before each draw, so that another value afterwards tells that this draw has rendered
    // bodies. The sum counts such frames.
    view.node.SetDrawBodiesCase(DLxHLRViewNode::NoPass);
    state.SetIterationTime(Seconds([&] { view.window.Draw(); }));
    passes += view.node.GetCurrentDrawBodiesCase() != DLxHLRViewNode::NoPass;
  }
  Report(state, passes, "frames", 0);
}
LINE("Still frames of a raster view that render a body", StillSheet);

// Both render their bodies anew, at the same size on the screen.
void RedrawRasterView(benchmark::State& state) {
  RasterView view;
  const Shafts others;  // whose news are none to the sheet
  Canvas canvas(1, 1, 1420, 1010);
  CanvasView shaded(canvas, 0, others.document.SceneRoot());
  // This spreads 42.6 by 30.3 units over 1420 by 1010 pixels, about 33.3 pixels to a unit both
  // ways, so nothing is stretched.
  shaded.From(c_from).Context().GetCamera().SetFieldOfView(-21.3, 21.3, -15.15, 15.15);
  Compare(
      state, 4, "a shaded draw",
      [&] {
        view.node.SetDrawBodiesCase(DLxHLRViewNode::NoPass);
        // Without this notice the view would keep its picture, as in the still frames above, and
        // there would be no rendering to time.
        view.node.NotifyChanges(TGxSceneNode::Appearance);
        view.window.Draw();
        view.canvas.Target().Finish();
      },
      [&] {
        for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(others.part.Node()))
          body->NotifyChanges(TGxSceneNode::Appearance);
        shaded.Draw();
        canvas.Target().Finish();
      });
  // Reads what the last draw of the sheet has left, since each run resets it first.
  if (view.node.GetCurrentDrawBodiesCase() == DLxHLRViewNode::NoPass) state.SkipWithError("no body was rendered");
}
LINE("Redrawing a raster view of 36 bodies with hidden lines", RedrawRasterView);

}  // namespace
