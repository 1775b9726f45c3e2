// What documents and their objects cost. CopyPoints copies the points of the mesh that is saved and loaded into fresh
// memory; HeapObject is one object made and deleted on the plain heap. The others compare with these.
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeRow.h"

#include <benchmark/benchmark.h>

// Times the saving, loading, making and class check of stored objects, using a small class that
// holds points and a reference to another of its kind. Its row names the two fields, and the
// registration makes the class known. SaveMesh and LoadMesh put the weight on one object with a
// great many points, ManyObjects on many objects without points, so the cost of the data and that
// of the objects can be told apart.
class Mesh : public RSeIDed {
  RSE_CLASS(Mesh)
 public:
  Mesh() = default;
  explicit Mesh(const RSeStream* stream) : RSeIDed(stream) {}

  std::vector<OlGePoint3d> points;
  RSeRef<Mesh> next;
};

template <>
struct RSeRow<Mesh> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"Mesh";
  static constexpr std::tuple fields{RSeField(&Mesh::points), RSeField(&Mesh::next)};
};
RSE_REGISTER(Mesh)

namespace {

constexpr std::size_t c_points = 10'000'000;

std::vector<OlGePoint3d> Points() {
  std::vector<OlGePoint3d> points(c_points);
  for (std::size_t i = 0; i < c_points; ++i) points[i] = OlGePoint3d(i, 2.0 * i, 3.0 * i);
  return points;
}

// The points come as a temporary, so they are moved into the mesh and not copied a second time.
void FillWithMesh(RSeDatabase& database) { RSe::New<Mesh>(database.CreateSegment(u"Graphics"))->points = Points(); }

void CopyPoints(benchmark::State& state) {
  const std::vector<OlGePoint3d> points = Points();
  // The temporary lives until the end of the statement, so allocating and freeing it count as
  // well.
  for (auto _ : state) benchmark::DoNotOptimize(std::vector<OlGePoint3d>(points).data());
}
BENCHMARK(CopyPoints)->Unit(benchmark::kMillisecond);

void SaveMesh(benchmark::State& state) {
  RSeDatabase database;
  FillWithMesh(database);
  for (auto _ : state) benchmark::DoNotOptimize(database.Save().data());
}
BENCHMARK(SaveMesh)->Unit(benchmark::kMillisecond);

void LoadMesh(benchmark::State& state) {
  RSeDatabase saved;
  FillWithMesh(saved);
  const RSeBytes bytes = saved.Save();
  // The loop needs the bytes alone; the first mesh need not take up memory beside the loaded ones.
  saved.Clear();
  for (auto _ : state) {
    // Made anew in each round, so its destruction is timed along with the loading.
    RSeDatabase database;
    database.Restore(bytes);
  }
}
BENCHMARK(LoadMesh)->Unit(benchmark::kMillisecond);

void HeapObject(benchmark::State& state) {
  for (auto _ : state) {
    auto* mesh = new Mesh;
    benchmark::DoNotOptimize(mesh);
    delete mesh;
  }
}
BENCHMARK(HeapObject);

void PlacedObject(benchmark::State& state) {
  RSeSegment segment(nullptr, u"");
  for (auto _ : state) {
    auto* mesh = RSe::New<Mesh>(&segment);
    benchmark::DoNotOptimize(mesh);
    // Deleted before the next one is made, as in HeapObject, so the two loops differ in where the
    // object is placed.
    delete mesh;
  }
}
BENCHMARK(PlacedObject);

// A hundred thousand small objects that refer to each other, all in all.
void ManyObjects(benchmark::State& state) {
  constexpr int c_objects = 100'000;
  for (auto _ : state) {
    RSeDatabase saved, database;
    RSeSegment* segment = saved.CreateSegment(u"Graphics");
    RSeRef<Mesh> last;
    for (int i = 0; i < c_objects; ++i) {
      auto* mesh = RSe::New<Mesh>(segment);
      // Makes a chain: the third object refers to the second, the second to the first, and the
      // first to nothing. The reference in last goes before the databases do, as it was declared
      // after them.
      mesh->next = last;
      last = mesh;
    }
    database.Restore(saved.Save());
  }
  state.SetItemsProcessed(state.iterations() * c_objects);
}
BENCHMARK(ManyObjects)->Unit(benchmark::kMillisecond);

void AskForTheClass(benchmark::State& state) {
  Mesh mesh;
  RSeVMeta* object = &mesh;
  for (auto _ : state) {
    // Hides from the compiler what the pointer refers to, so that the class really is asked for in
    // each round.
    benchmark::DoNotOptimize(object);
    benchmark::DoNotOptimize(RSeMeta<RSeIDed>::Get()->IsMetaBaseOf(object->GetMeta()));
  }
}
BENCHMARK(AskForTheClass);

}  // namespace
