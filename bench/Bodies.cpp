// What views ask of one body.
#include "bench/Cloth.h"
#include "bench/Measure.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "host/modeler/MIxFACET.h"
#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <cmath>

namespace {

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

// The walls of a thousand cylinders. The bare tessellation keeps the refinement that the level has asked for.
void FillLevel(benchmark::State& state) {
  MIxPartition partition;
  TGxBodyDisplayList list;
  std::vector<MIxFACE> faces;
  for (int i = 0; i < 1000; ++i) {
    const OlGeMatrix3d place = OlGeMatrix3d::translation({i % 32 * 3.0, i / 32 * 3.0, 0});
    faces.push_back(mix::get_all_faces(mix::make_cone(&partition, 1, 1, 2, place)).front());
    list.AddFace(faces.back(), nullptr, 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(faces.back())) list.AddEdge(edge, nullptr, 0, false);
  }
  TGxBodyDLBuilder& builder = *list.GetBuilder();
  std::int32_t level = -1;
  Nobody nobody;
  const auto fill = [&] {
    builder.DeleteLevel(level);
    level = builder.AddLevel({5.6e-5});
    builder.PopulateLevelOfDetail(level);
  };
  fill();
  mix::MIxFACET(&nobody).compute(faces);
  if (nobody.indices < 3 * 45'000 || nobody.indices > 3 * 60'000) return state.SkipWithError("other triangles");
  Compare(state, 3, "bare tessellation", fill, [&] { mix::MIxFACET(&nobody).compute(faces); });
}
LINE("Filling a level of 1,000 cylinders of 50 triangles", FillLevel);

struct SeenCloth {
  MIxPartition partition;
  TGxBodyDLNode node{MakeCloth(&partition)};
  TGxBodyDLBuilder& builder = *node.GetBodyDL()->GetBuilder();
  TGxGraphicsContext view;

  SeenCloth() {
    view.GetCamera().SetPositionTargetUpVector({0.5, 0.25, 1}, {0.5, 0.25, 0}, OlGeVector3d::kYAxis);
    view.GetCamera().SetDepthLimits(-0.1, -2);
    for (const double tolerance : {0.05, 0.005, c_fineTolerance}) {  // as if it had come nearer
      view.SetModelTolerance(tolerance);
      builder.PopulateLevelOfDetail(&view, builder.EnsureLevelOfDetail(&view));
    }
  }
};

void ChooseLevel(benchmark::State& state) {
  SeenCloth cloth;
  Time(state, 0.1e-6, 10'000, [&] { benchmark::DoNotOptimize(cloth.builder.EnsureLevelOfDetail(&cloth.view)); });
}
LINE("Choosing the level for a view", ChooseLevel);

void PickFace(benchmark::State& state) {
  SeenCloth cloth;
  cloth.view.SetOkToFacet(false);
  TGxSelectionContextBase pick(&cloth.view);
  int picks = 0, hits = 0;
  Time(state, 5e-6, 1000, [&] {
    ++picks;
    pick.PickPoint({0.05 + std::fmod(picks * 0.037, 0.9), 0.05 + std::fmod(picks * 0.023, 0.4), 1});
    TGxDisplayListSelector selector;
    cloth.node.GetBodyDL()->Select(&pick, &selector);
    hits += !selector.Hits().empty();
  });
  if (hits != picks) state.SkipWithError("missed the face");
}
LINE("Finding the face under a ray, of 200 with 10,000 triangles", PickFace);

}  // namespace
