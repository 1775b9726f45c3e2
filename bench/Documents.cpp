// What documents and their objects cost.
#include "bench/Measure.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeRow.h"

#include <numeric>

// An object with nothing of its own but a long array, so that saving or loading it is nearly all
// bytes.
class BenchMesh : public RSeIDed {
  RSE_CLASS(BenchMesh)
 public:
  BenchMesh() = default;
  explicit BenchMesh(const RSeStream* stream) : RSeIDed(stream) {}

  std::vector<OlGePoint3d> points;
};

template <>
struct RSeRow<BenchMesh> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"BenchMesh";
  static constexpr std::tuple fields{RSeField(&BenchMesh::points)};
};
RSE_REGISTER(BenchMesh)

namespace {

std::vector<OlGePoint3d> Points() {
  std::vector<OlGePoint3d> points(10'000'000);
  for (std::size_t i = 0; i < points.size(); ++i) points[i] = OlGePoint3d(i, 2.0 * i, 3.0 * i);
  return points;
}

void Copy(const std::vector<OlGePoint3d>& points) {
  const std::vector<OlGePoint3d> copy(points);
  // Keeps the copy from being optimised away, as nothing else reads it.
  benchmark::DoNotOptimize(copy.data());
}

void SaveMesh(benchmark::State& state) {
  RSeDatabase database;
  auto* mesh = RSe::New<BenchMesh>(database.CreateSegment(u"Graphics"));
  mesh->points = Points();
  // The saved bytes are freed in each run, as the copy is, so both sides pay for allocating and
  // releasing.
  Compare(
      state, 1.5, "copying its bytes", [&] { benchmark::DoNotOptimize(database.Save().data()); },
      [&] { Copy(mesh->points); });
}
LINE("Saving a mesh of ten million points", SaveMesh);

void LoadMesh(benchmark::State& state) {
  RSeBytes bytes;
  {
    // Ends with its block, so only the bytes are left of it when loading is timed.
    RSeDatabase saved;
    RSe::New<BenchMesh>(saved.CreateSegment(u"Graphics"))->points = Points();
    bytes = saved.Save();
  }
  const auto load = [&] {
    // A new database for each run, whose release is timed as well.
    RSeDatabase database;
    database.Restore(bytes);
  };
  const std::vector<OlGePoint3d> points = Points();
  Compare(state, 1.5, "copying its bytes", load, [&] { Copy(points); });
}
LINE("Loading a mesh of ten million points", LoadMesh);

// A thousand objects, so that both work out of the fast memory.
void ResolveReferences(benchmark::State& state) {
  RSeSegment segment(nullptr, u"");
  std::vector<BenchMesh*> pointers(1000);
  for (BenchMesh*& pointer : pointers) pointer = RSe::New<BenchMesh>(&segment);
  // Declared after the segment that the objects are made in, so the references go first.
  const std::vector<RSeRef<BenchMesh>> references(pointers.begin(), pointers.end());
  // The same code for both kinds, so that the difference is in how each gets at its object. A
  // thousand rounds over a thousand targets make the million.
  const auto follow = [](const auto& targets) {
    for (int i = 0; i < 1000; ++i) {
      for (const auto& target : targets) benchmark::DoNotOptimize(target->points.data());
    }
  };
  Compare(
      state, 3, "following as many pointers", [&] { follow(references); }, [&] { follow(pointers); });
}
LINE("Following a million references", ResolveReferences);

}  // namespace
