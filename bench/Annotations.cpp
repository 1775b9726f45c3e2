/*
 * Measures what annotations cost in time and memory. A plate covered with leader texts is built
 * and drawn once by its constructor; the benchmarks then time that whole construction, or set a
 * pick against a redraw of the finished plate. Memory is measured on bare nodes without a plate.
 */
#include "annotations/spatial/AnnotationNodes.h"
#include "app/annotations/PartAnnotations.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "bench/AssemblyScene.h"
#include "bench/Measure.h"
#include "host/runtime/RSeNew.h"

namespace {

// A plate with rows of leader texts on its top face.
struct AnnotatedPlate {
  static constexpr int c_columns = 50;
  static constexpr double c_pitch = 4, c_rowPitch = 1;

  explicit AnnotatedPlate(int count) {
    // The division is in whole rows, so the count must be at least 50. For 8,000 the plate is 200
    // by 160 by 1.
    const OlGeVector3d size(c_columns * c_pitch, count / c_columns * c_rowPitch, 1);
    const RSeRef<RDxBody> body = Part(document).Add(mix::make_box(document.Partition(), size)).GetBody();
    const OlGeMatrix3d top = OlGeMatrix3d::translation({0, 0, size.z});
    const std::int32_t face = PartAnnotations::FaceAt(*body.GetTarget(), {1, 1, size.z});
    PartAnnotations annotations(document);
    for (int i = 0; i < count; ++i) {
      // In the plane of the top face: number 123 is in column 23 of row 2, at (92, 2, 0).
      const OlGePoint3d tip(i % c_columns * c_pitch, i / c_columns * c_rowPitch, 0);
      annotations.Add(
          {Annotation::LeaderText, body, top, {face}, {tip}, tip + OlGeVector3d(0.8, 0.5, 0), u"SPOT FACE"});
    }
    view.From({0, -0.3, 1});
    Draw();
  }
  void Draw() {
    view.Draw();
    canvas.Target().Finish();
  }

  Document document;
  Canvas canvas{1, 1, 1280, 960};
  // Declared last, as it is built from the canvas and the document.
  CanvasView view{canvas, 0, document.SceneRoot()};
};

void MakeAndDraw(benchmark::State& state) {
  const auto seconds = [](int count) {
    // Held outside the timed part, so that taking the plate down is not counted.
    std::unique_ptr<AnnotatedPlate> plate;
    return Seconds([&] { plate = std::make_unique<AnnotatedPlate>(count); });
  };
  // Four times as many may take five times as long, which leaves little room for growth beyond the
  // linear.
  CompareSeconds(
      state, 5, "2,000", [&] { return seconds(8000); }, [&] { return seconds(2000); });
}
LINE("Making and drawing 8,000 annotations", MakeAndDraw);

void EmptyAnnotation(benchmark::State& state) {
  constexpr int count = 4000;
  Document document;
  const std::size_t before = BytesInUse();
  for (int i = 0; i < count; ++i) RSe::New<KWx3daLinDimNode>(document.Graphics(), RSeRef<DUx3DAnnotation>());
  const double bytes = static_cast<double>(BytesInUse() - before) / count;
  // The loop has to run and be given a time, though the result is the memory measured before it.
  for (auto _ : state) state.SetIterationTime(1);
  Report(state, bytes / 1024, "KB", 6);
}
LINE("Memory of an empty annotation", EmptyAnnotation);

void HoverOverAnnotations(benchmark::State& state) {
  AnnotatedPlate plate(8000);
  Compare(
      state, 0.05, "drawing them",
      [&] {
        benchmark::DoNotOptimize(PickAt(plate.view, {0.5, 0.5}));
      },
      [&] { plate.Draw(); });
}
LINE("Hovering over 8,000 annotations", HoverOverAnnotations);

}  // namespace
