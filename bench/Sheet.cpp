// A crowded drawing sheet: 50,000 lines and 2,000 dimensions.

#include "annotations/sheet/DLxSketchNode.h"
#include "app/drawing/Drawing.h"
#include "app/drawing/SheetView.h"
#include "bench/AssemblyScene.h"
#include "bench/Measure.h"
#include "host/graphics/targets/GRxDrawTargetSurrogate.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/scene/lists/TGxDisplayListOptimizer.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/utility/Held.h"

#include <memory>
#include <random>

namespace {

constexpr int c_lines = 50'000, c_emblems = 2'000;

// Small squares, row by row. There are more rows for more lines, so they lie equally close.
sheet::Curves Squares(int lines) {
  // Four lines make a square, so 50,000 lines fill 100 rows and 500,000 fill 1,000. The count
  // should be a multiple of four, as the division drops a rest.
  constexpr int c_inARow = 125;
  sheet::Curves curves;
  for (int i = 0; i < lines / 4; ++i) {
    const OlGePoint3d corner(2 + 0.3 * (i % c_inARow), 1 + 0.28 * (i / c_inARow), 0);
    const std::vector<OlGePoint3d> around = Figure().Rectangle(corner, corner + OlGeVector3d(0.2, 0.2, 0)).lines[0];
    // Reads five points for four sides, so the outline has to end at the corner where it began.
    for (std::size_t side = 0; side < 4; ++side)
      curves.curves.push_back({Layer::Outline, {around[side], around[side + 1]}});
  }
  return curves;
}

// Every node of a sheet says what it is when it renders.
struct CountingTarget : GRxDrawTargetSurrogate {
  using GRxDrawTargetSurrogate::GRxDrawTargetSurrogate;
  // Counts and passes the call on, so the picture is the same as without the counter. BeginList
  // does likewise for lists that are recorded.
  void ApplyLogicalContext(GRxLogicalContext* context) override {
    ++renders;
    m_target->ApplyLogicalContext(context);
  }
  std::int32_t BeginList() override {
    ++lists;
    return m_target->BeginList();
  }
  int renders = 0, lists = 0;
};

// A frame goes from the walk through the view and the counting target to the painter. Each refers
// to the one declared before it, so the order of these members must stay.
struct CrowdedSheet {
  Drawing drawing;
  sheet::Sketch& sketch;
  GRxDisplay display{{0, 0, 1600, 1130}};
  GRxSoftwareTarget painter{&display};
  CountingTarget target{&painter};
  TGxGraphicsContext view{&target};
  TGxSceneWalk walk{drawing.SceneRoot(), &view};

  explicit CrowdedSheet(int lines = c_lines) : sketch(drawing.Add<sheet::Sketch>(Squares(lines))) {
    for (int i = 0; i < c_emblems; ++i) {
      // Forty to a row, so 2,000 dimensions make 50 rows, laid over the same area as the squares.
      const OlGePoint3d from(2 + 0.95 * (i % 40), 1 + 0.55 * (i / 40), 0);
      drawing.Add<sheet::LinDim>(
          {.from = from, .to = from + OlGeVector3d(0.9, 0, 0), .place = from + OlGeVector3d(0.45, 0.1, 0)});
    }
    LookAtSheet(view, drawing.Paper().Box(), 1600.0 / 1130);
    // The first frame is drawn here, so the benchmarks begin with a sheet that has been shown
    // once.
    Frame();
  }
  void Frame() {
    // The counts start anew with each frame, so after a loop they tell about its last frame only.
    target.renders = target.lists = 0;
    painter.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
  }
  TGxDisplayList* Lines() const { return static_cast<DLxSketchNode*>(sketch.Node())->GetDisplayList().GetTarget(); }
};

// Callers keep the result in a local made before the sheet, so that it covers the sheet's first
// frame and outlives the sheet.
auto Retaining() {
  TGxDisplayPreferences* preferences = TGxDisplayPreferences::GetDisplayPreferences();
  return Held(preferences->GetUse2DRetained(), true, [=](bool on) { preferences->SetUse2DRetained(on); });
}

// The pointer takes over the new list and deletes it at the end of the caller's scope.
std::unique_ptr<TGxDisplayList> CopyOf(TGxDisplayList* list) {
  return std::unique_ptr<TGxDisplayList>(TGxDisplayListOptimizer(list).Apply(nullptr).GetTarget());
}

void StillSheet(benchmark::State& state) {
  const auto retaining = Retaining();
  CrowdedSheet crowded;
  for (auto _ : state) crowded.Frame(), state.SetIterationTime(1);
  // The goal is 0: no node may render again when nothing has changed.
  Report(state, crowded.target.renders, "renders", 0);
}
LINE("A retained sheet of 50,000 lines and 2,000 dimensions: a still frame", StillSheet);

void EditedSheet(benchmark::State& state) {
  const auto retaining = Retaining();
  CrowdedSheet crowded;
  sheet::LinDim& dimension = *crowded.drawing.Items<sheet::LinDim>()[c_emblems / 2];
  for (auto _ : state) {
    // The dimension moves on in each round, so each edit is a real change. The goal of one list
    // means that only this dimension is recorded anew.
    dimension.Edit([](sheet::Length& length) { length.place.y += 0.01; });
    crowded.Frame();
    state.SetIterationTime(1);
  }
  Report(state, crowded.target.lists, "lists", 1);
}
LINE("- after one dimension was edited", EditedSheet);

void MemoryOfCopy(benchmark::State& state) {
  Drawing drawing;
  const sheet::Curves curves = Squares(c_lines);
  auto* source = RSe::New<TGxDisplayList>(drawing.Segment());
  // Read when the list exists but is still empty, so that the later difference is its content
  // alone.
  const std::size_t empty = BytesInUse();
  curves.Fill(*source);
  const std::size_t filled = BytesInUse();
  const auto copy = CopyOf(source);
  // The copy is still held here and counts in full. If the content took 8 MB and the copy takes 1
  // MB, the share is 12.5 %.
  const double share = 100.0 * static_cast<double>(BytesInUse() - filled) / static_cast<double>(filled - empty);
  for (auto _ : state) state.SetIterationTime(1);
  Report(state, share, "%", 25);
}
LINE("- the optimised copy of its lines: memory, of the source's", MemoryOfCopy);

void DrawingTheCopy(benchmark::State& state) {
  CrowdedSheet crowded;
  const auto copy = CopyOf(crowded.Lines());
  // The lists are drawn below without the walk, so the painter is given the camera directly.
  crowded.painter.SetCamera(crowded.view.GetCamera());
  // A goal of 1 means that the copy may not be slower to draw than its source.
  Compare(
      state, 1, "the source", [&] { copy->Draw(&crowded.view, nullptr); },
      [&] { crowded.Lines()->Draw(&crowded.view, nullptr); });
}
LINE("- - drawing it", DrawingTheCopy);

void PickingOnASheet(benchmark::State& state) {
  // Both sheets have the same 2,000 dimensions and differ only in their lines.
  CrowdedSheet few, many(10 * c_lines);
  const auto pickIn = [](CrowdedSheet& crowded) {
    // The generator starts from the same seed at each call, so both sheets are picked at the same
    // thousand places in every round. The shares keep these away from the outer tenth of the
    // picture.
    std::mt19937 random(20);
    std::uniform_real_distribution share(0.1, 0.9);
    for (int i = 0; i < 1000; ++i) {
      TGxSelectionContextBase pick(&crowded.view);
      AimAt(pick, {share(random), share(random)}, 3);
      crowded.walk.Select(&pick);
      // Uses the result, so that the compiler cannot drop it.
      benchmark::DoNotOptimize(pick.Hits().size());
    }
  };
  Compare(
      state, 3, "among 50,000", [&] { pickIn(many); }, [&] { pickIn(few); });
}
LINE("- 1,000 picks among 500,000 lines", PickingOnASheet);

}  // namespace
