// What a scan of a million triangles costs, against one of a thousand; and importing thousands of meshes.
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/model/Part.h"
#include "bench/AssemblyScene.h"
#include "bench/Measure.h"

#include <stdexcept>

namespace {

// With two triangles to a square these give 708 * 708 * 2 = 1,002,528 and 23 * 23 * 2 = 1,058.
constexpr std::uint32_t c_million = 708, c_thousand = 23;  // squares along a side
constexpr int c_times = 1000;

// A sheet with a colour for each triangle, which fills the view.
struct ShownScan {
  explicit ShownScan(std::uint32_t steps)
      : node(MeshFolder(document).Import(Colored(steps))), view(document.SceneRoot(), 1) {
    view.Frame();
  }
  static Scan Colored(std::uint32_t steps) {
    Scan scan = ScanSheet(1, 1, 0.1, steps);
    scan.texCoords = {};
    scan.colors.assign(scan.TriangleCount(), DeviationColor(0));
    return scan;
  }

  // All over the sheet.
  static OlGePoint3d Spot(int i) { return {0.05 + i * 37 % 101 / 112.0, 0.05 + i * 53 % 103 / 114.0, 0}; }

  // The order matters: the node is imported into the document, and the view is made on the
  // document's scene.
  Document document;
  TGxMeshBodyNode& node;
  GridView view;
};

// Built at the first call and kept until the program ends, so the benchmarks share it, its camera
// included. Callers ask for it inside the timed work, whose first round does not count, so
// building it is not measured.
ShownScan& Large() {
  static ShownScan scan(c_million);
  return scan;
}

template <class Work>
void AgainstAThousand(benchmark::State& state, double goal, Work work) {
  ShownScan small(c_thousand);
  const auto often = [&](ShownScan& scan) {
    for (int i = 0; i < c_times; ++i) work(scan, i);
  };
  Compare(
      state, goal, "1,000 triangles", [&] { often(Large()); }, [&] { often(small); });
}

void TurnedScan(benchmark::State& state) {
  AgainstAThousand(state, 2, [](ShownScan& scan, int) {
    scan.view.Turn();
    scan.view.Frame();
  });
}
LINE("A scan of a million triangles: 1,000 frames with the camera turned", TurnedScan);

void PicksOnScan(benchmark::State& state) {
  AgainstAThousand(state, 10, [](ShownScan& scan, int i) {
    // x repeats after 101 spots and y after 103, so the thousand spots all differ. A miss throws,
    // because a pick that finds nothing could look fast.
    if (!scan.view.Pick(ShownScan::Spot(i))) throw std::logic_error("the pick missed the scan");
  });
}
LINE("- 1,000 picks in the view", PicksOnScan);

void RaysOnScan(benchmark::State& state) {
  AgainstAThousand(state, 10, [](ShownScan& scan, int i) {
    std::uint32_t triangle = 0;
    // The ray starts one unit above the spot and a little aside, and runs back through it, so it
    // is slightly oblique.
    if (!scan.node.GetSelectedMeshIndex(ShownScan::Spot(i) + OlGeVector3d(0.01, 0.02, 1), {-0.01, -0.02, -1}, triangle))
      throw std::logic_error("the ray missed the scan");
  });
}
LINE("- 1,000 rays for a triangle", RaysOnScan);

void InstancesOfScan(benchmark::State& state) {
  const auto inUse = [] { return static_cast<double>(BytesInUse()); };
  double share = 0;
  for (auto _ : state) {
    const double before = inUse();
    ShownScan scan(c_million);
    const double withOne = inUse();
    const InstanceGrid grid({&Part(scan.document).Node()}, 100);
    GridView view(grid.root, grid.side);
    // 100 instances have 100,252,800 triangles and 99 have 99,250,272, so even one that is missing
    // shows.
    if (view.TrianglesOfFrame() < 100'000'000) throw std::logic_error("not all instances are drawn");
    // What the instances and their view add, over what the first scan took. If the scan took 80 MB
    // and they add 4 MB, the share is 0.05, reported as 5 %.
    share = (inUse() - withOne) / (withOne - before);
    // No time is measured here. A full second exceeds the library's default minimum of half a
    // second, so one round is enough.
    state.SetIterationTime(1);
  }
  Report(state, 100 * share, "%", 10);
}
LINE("- memory that 100 instances add", InstancesOfScan);

// As a plant comes from another program: each piece a mesh, of one triangle here.
void ImportMeshes(benchmark::State& state) {
  const auto import = [](int pieces) {
    Document document;
    MeshFolder folder(document);
    for (int i = 0; i < pieces; ++i) folder.Import({{{0, 0, 0}, {2, 0, 0}, {2, 2, 0}}, {0, 1, 2}});
  };
  Compare(
      state, 2, "1,000 ten times", [&] { import(10'000); },
      [&] {
        // Both sides import 10,000 meshes, but here no document holds more than 1,000. Cost in
        // proportion to the count gives a ratio near 1; cost that grows with its square would give
        // 10.
        for (int i = 0; i < 10; ++i) import(1000);
      });
}
LINE("Importing 10,000 meshes", ImportMeshes);

}  // namespace
