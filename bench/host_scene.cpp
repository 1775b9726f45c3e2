// How long a view of a large assembly takes: 10,000 instances on a grid, of one mesh of 10,000 triangles. The draw
// target records and replays but makes no pixels. CopyBody copies the arrays of one body: it tells machines apart.
#include "host/graphics/GRxStateTarget.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/TGxDisplayListBuilder.h"
#include "host/scene/TGxDisplayListMesh.h"
#include "host/scene/TGxDisplayListNode.h"
#include "host/scene/TGxGraphicsContext.h"
#include "host/scene/TGxInstanceNode.h"
#include "host/scene/TGxSceneWalk.h"
#include "host/scene/TGxSelectionContextBase.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

namespace {

// Builds a flat grid of instances that share one body node, and times what a TGxSceneWalk does
// with it. FirstFrame makes a new walk for each round; the other frame benchmarks keep one walk,
// run a first frame untimed, and then time the frame that follows a certain change, or none. The
// picks send a line through the grid by way of Select and check the number of hits. A walk holds
// pointers to the assembly's root and view, so the assembly is declared first and outlives it.
constexpr int c_side = 100;  // instances a row

// A sphere of radius 0.4, 100 by 50 quads.
struct Sphere {
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> indices;

  Sphere() {
    // 51 rows of 100 points, 5,100 in all, and 100 * 50 * 2 = 10,000 triangles. Rows have no
    // doubled point at the seam.
    constexpr std::uint32_t around = 100, down = 50;
    for (std::uint32_t i = 0; i <= down; ++i) {
      for (std::uint32_t j = 0; j < around; ++j) {
        const double polar = std::numbers::pi * i / down, turn = 2 * std::numbers::pi * j / around;
        const GRxVector3f normal{static_cast<float>(std::sin(polar) * std::cos(turn)),
                                 static_cast<float>(std::sin(polar) * std::sin(turn)),
                                 static_cast<float>(std::cos(polar))};
        normals.push_back(normal);
        points.push_back({0.4f * normal.x, 0.4f * normal.y, 0.4f * normal.z});
        // The last row closes the quads of the row before it and starts none.
        if (i == down) continue;
        // The remainder joins the last column to the first: for i = 0 and j = 99, a is 99 and b is
        // 0, which gives the triangles 99, 199, 0 and 0, 199, 100.
        const std::uint32_t a = i * around + j, b = i * around + (j + 1) % around;
        for (const std::uint32_t corner : {a, a + around, b, b, a + around, b + around}) indices.push_back(corner);
      }
    }
  }
};

struct Assembly {
  RSeDatabase database;
  // The order of the members matters: the segment comes from the database, the nodes are made in
  // the segment, and the view takes the address of the target.
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  TGxGroupNode* root = RSe::New<TGxGroupNode>(segment);
  TGxDisplayListNode* body = RSe::New<TGxDisplayListNode>(segment);
  std::vector<TGxInstanceNode*> instances;
  GRxStateTarget target;
  TGxGraphicsContext view{&target};

  Assembly() {
    const Sphere sphere;
    TGxDisplayListBuilder::GenItemMesh(body->GetDisplayList(), sphere.points, sphere.indices, sphere.normals);
    for (int i = 0; i < c_side * c_side; ++i) {
      // The integer division is meant: instance 250 stands at (50, 2). Spheres of radius 0.4 at a
      // distance of 1 leave gaps of 0.2, which the picks rely on.
      const OlGeVector3d place(i % c_side, i / c_side, 0);
      instances.push_back(RSe::New<TGxInstanceNode>(segment, OlGeMatrix3d::translation(place), body));
      root->AddChild(instances.back());
    }
    // Looks straight down on the middle of the grid. 60 to either side covers -10 to 110, so the
    // whole grid is in view.
    view.GetCamera().SetPositionTargetUpVector({50, 50, 10}, {50, 50, 0}, OlGeVector3d::kYAxis);
    view.GetCamera().SetFieldOfView(-60, 60, -60, 60);
    view.GetCamera().SetDepthLimits(0, -20);
  }
};

void FirstFrame(benchmark::State& state) {
  Assembly assembly;
  for (auto _ : state) {
    auto walk = std::make_unique<TGxSceneWalk>(assembly.root, &assembly.view);
    walk->Frame();
    // Taking the walk down is not part of a first frame.
    state.PauseTiming();
    walk = nullptr;
    state.ResumeTiming();
  }
}

void UnchangedFrame(benchmark::State& state) {
  Assembly assembly;
  TGxSceneWalk walk(assembly.root, &assembly.view);
  walk.Frame();
  for (auto _ : state) walk.Frame();
}

void FrameAfterOneMoved(benchmark::State& state) {
  Assembly assembly;
  TGxSceneWalk walk(assembly.root, &assembly.view);
  walk.Frame();
  std::size_t i = 0;
  for (auto _ : state) {
    // 7919 shares no factor with 10,000, so each instance gets its turn before one comes again, in
    // scattered order: 0, 7919, 5838, 3757.
    TGxInstanceNode* moved = assembly.instances[i++ * 7919 % assembly.instances.size()];
    moved->SetMatrix(OlGeMatrix3d::translation({0, 0, 0.01}) * moved->Matrix(nullptr));
    moved->NotifyChanges(TGxSceneNode::Transform);
    walk.Frame();
  }
}

void FrameAfterOneAdded(benchmark::State& state) {
  Assembly assembly;
  TGxSceneWalk walk(assembly.root, &assembly.view);
  walk.Frame();
  for (auto _ : state) {
    // Nothing is taken away again, so the scene grows by one instance per round and later frames
    // have more to walk.
    assembly.root->AddChild(RSe::New<TGxInstanceNode>(assembly.segment, assembly.body));
    walk.Frame();
  }
}

// Every node is compiled again, since any of them may have known the one that went.
void FrameAfterOneDeleted(benchmark::State& state) {
  Assembly assembly;
  TGxSceneWalk walk(assembly.root, &assembly.view);
  walk.Frame();
  for (auto _ : state) {
    state.PauseTiming();
    auto* added = RSe::New<TGxInstanceNode>(assembly.segment, assembly.body);
    assembly.root->AddChild(added);
    // Lets the walk get to know the new node, or its deletion would leave the walk nothing to
    // forget. The deletion itself is untimed too; what counts is the frame after it, with the
    // scene back at its old size.
    walk.Frame();
    added->Destroy(false);
    state.ResumeTiming();
    walk.Frame();
  }
}

void FrameAfterCameraMoved(benchmark::State& state) {
  Assembly assembly;
  TGxSceneWalk walk(assembly.root, &assembly.view);
  walk.Frame();
  double width = 60;
  for (auto _ : state) {
    // A little wider each time, so that no two frames have the same camera: 60 becomes about 66.3
    // after 1,000 rounds. As it never narrows, the grid stays in view.
    width *= 1.0001;
    assembly.view.GetCamera().SetFieldOfView(-width, width, -width, width);
    walk.Frame();
  }
}

void PickAt(benchmark::State& state, double offset, std::size_t hits) {
  Assembly assembly;
  TGxSceneWalk walk(assembly.root, &assembly.view);
  int i = 0;
  for (auto _ : state) {
    TGxSelectionContextBase pick(&assembly.view);
    // Goes through 99 by 99 cells, so there are instances on all sides of the point. An offset of
    // 0.5 is 0.71 from the nearest centres, outside their radius of 0.4; an offset of 0.1 is 0.14
    // from one centre and over 0.9 from the others.
    pick.PickPoint({i % 99 + offset, i / 99 % 99 + offset, 10});
    walk.Select(&pick);
    // A pick that finds the wrong thing is reported as an error, not as a good time.
    if (pick.Hits().size() != hits) state.SkipWithError("wrong number of hits");
    ++i;
  }
}
void PickThatMisses(benchmark::State& state) { PickAt(state, 0.5, 0); }
void PickThatHits(benchmark::State& state) { PickAt(state, 0.1, 1); }

void CopyBody(benchmark::State& state) {
  const Sphere sphere;
  for (auto _ : state) {
    // Copies 5,100 points, as many normals and 30,000 indices, with the allocation of the three
    // arrays.
    Sphere copy = sphere;
    benchmark::DoNotOptimize(copy);
  }
}

BENCHMARK(CopyBody)->Unit(benchmark::kMicrosecond);
BENCHMARK(FirstFrame)->Unit(benchmark::kMillisecond);
BENCHMARK(UnchangedFrame)->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameAfterOneMoved)->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameAfterOneAdded)->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameAfterOneDeleted)->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameAfterCameraMoved)->Unit(benchmark::kMillisecond);
BENCHMARK(PickThatMisses)->Unit(benchmark::kNanosecond);
BENCHMARK(PickThatHits)->Unit(benchmark::kNanosecond);

}  // namespace
