// How long a body's display list takes to fill a level: the walls of a thousand cylinders, of about fifty triangles
// each. "ratio" is to the modeller's bare tessellation of the same faces, which nobody takes. Memory that was used once
// stays with the program: what the system takes for new pages tells about the machine alone.
#include "bodydl/TGxBodyDisplayList.h"
#include "host/modeler/MIxFACET.h"
#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <chrono>

namespace {

const bool s_keepsMemory = mallopt(M_MMAP_THRESHOLD, 1 << 30) && mallopt(M_TRIM_THRESHOLD, 1 << 30);

struct Walls {
  static constexpr int c_count = 1000;
  MIxPartition partition;
  std::vector<MIxFACE> faces;
  TGxBodyDisplayList list;
  TGxBodyDLBuilder& builder = *list.GetBuilder();

  explicit Walls(bool needsTexture) {
    for (int i = 0; i < c_count; ++i) {
      const OlGeMatrix3d place = OlGeMatrix3d::translation({i % 32 * 3.0, i / 32 * 3.0, 0});
      faces.push_back(mix::get_all_faces(mix::make_cone(&partition, 1, 1, 2, place)).front());
      list.AddFace(faces.back(), nullptr, 0, needsTexture);
      for (const MIxEDGE& edge : mix::get_all_edges(faces.back())) list.AddEdge(edge, nullptr, 0, false);
    }
  }
};

struct Nobody : mix::MixTriMesh {
  bool OnCounts(std::int32_t, std::int32_t, std::int32_t) override { return true; }
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d&, const OlGeVector3d&, const OlGePoint2d&) override {
    return index;
  }
  void OnIndex(std::int32_t, std::int32_t, std::int32_t) override { ++indices; }
  void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
  void OnBeginFace(const MIxFACE&) override {}
  void OnEndFace() override {}
  std::int64_t indices = 0;
};

template <class Work>
double Seconds(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

enum What { Items, ItemsWithTexture, EnhancedItems, MergedItems };

void FillLevel(benchmark::State& state) {
  const auto what = static_cast<What>(state.range(0));
  Walls walls(what == ItemsWithTexture);
  TGxBodyDLFaceter& faceter = *walls.builder.GetFaceter();
  Nobody nobody;
  double filling = 0, bare = 0;
  for (auto _ : state) {
    const std::int32_t level = walls.builder.AddLevel({5.6e-5});
    walls.builder.GetLODs().At(level)->isEnhanced = what == EnhancedItems;
    const double seconds = Seconds([&] {
      if (what == MergedItems) return void(walls.builder.PopulateLevelOfDetail(level));
      faceter.SetLevel(level);
      faceter.BeginFaceting();
      faceter.FacetFaces(walls.faces);
      faceter.EndFaceting();
    });
    state.SetIterationTime(seconds);
    filling += seconds;
    walls.builder.DeleteLevel(level);
    bare += Seconds([&] { mix::MIxFACET(&nobody).compute(walls.faces); });  // as refined as before
  }
  state.counters["ratio"] = filling / bare;
  state.counters["triangles"] = static_cast<double>(nobody.indices) / 3 / Walls::c_count / state.iterations();
}

}  // namespace

BENCHMARK(FillLevel)->ArgName("what")->DenseRange(Items, MergedItems)->UseManualTime()->Unit(benchmark::kMillisecond);
