// How long a view of a large assembly takes: 10,000 instances on a grid, of 100 different parts. Each has a body of 200
// faces and 10,000 triangles. The draw target records and replays, but makes no pixels.
#include "app/model/Document.h"
#include "bench/Cloth.h"
#include "bench/Measure.h"
#include "host/framework/ModelObjects.h"
#include "host/graphics/targets/GRxStateTarget.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <malloc.h>

#include <memory>
#include <optional>

namespace {

constexpr int c_side = 100, c_instances = c_side * c_side, c_parts = 100;

OlGePoint3d PlaceOf(int instance) { return {1.1 * (instance % c_side), 0.6 * (instance / c_side), 0}; }

struct CanvasView {
  GRxStateTarget target;
  TGxGraphicsContext context{&target};
  TGxSceneWalk walk;

  explicit CanvasView(RSeRef<TGxSceneNode> root) : walk(root, &context) {
    context.SetModelTolerance(c_fineTolerance);
    context.GetCamera().SetPositionTargetUpVector({55, 30, 10}, {55, 30, 0}, OlGeVector3d::kYAxis);
    context.GetCamera().SetFieldOfView(-60, 60, -60, 60);
    context.GetCamera().SetDepthLimits(0, -20);
  }

  std::size_t Pick(const OlGePoint3d& at) {
    TGxSelectionContextBase pick(&context);
    pick.PickPoint({at.x, at.y, 10});
    walk.Select(&pick);
    return pick.Hits().size();
  }
};

PMxPartNode* MakePart(Document& document, int number) {
  auto* part = RSe::New<PMxPartNode>(document.Graphics(), RSe::New<RDxPart>(document.Model()));
  auto* body = RSe::New<RDxBody>(document.Model());
  body->SetBody(MakeCloth(document.Partition(), number));
  part->AddChild(RSe::New<PMxBodyNode>(document.Graphics(), part, body, true, PMxBodyNode::None));
  return part;
}

struct Assembly {
  Document document;
  std::vector<PMxPartNode*> parts;
  std::vector<TGxInstanceNode*> instances;
  std::optional<CanvasView> view;

  Assembly() {
    for (int i = 0; i < c_parts; ++i) parts.push_back(MakePart(document, i));
    instances = AddInstances(*document.SceneRoot().GetTarget(), document.Graphics());
    view.emplace(document.SceneRoot());
    view->walk.Frame();
  }
  std::vector<TGxInstanceNode*> AddInstances(TGxGroupNode& group, RSeSegment* segment) {
    std::vector<TGxInstanceNode*> added;
    for (int i = 0; i < c_instances; ++i) {
      const OlGeMatrix3d place = OlGeMatrix3d::translation(PlaceOf(i) - OlGePoint3d());
      added.push_back(RSe::New<TGxInstanceNode>(segment, place, parts[i % c_parts]));
      group.AddChild(added.back());
    }
    return added;
  }
};

std::unique_ptr<Assembly> s_assembly;  // made once, since that takes longest
Assembly& Shared() {
  if (!s_assembly) s_assembly = std::make_unique<Assembly>();
  return *s_assembly;
}

// --- Frames ----------------------------------------------------------------------------------------------------------

void MakeInstances(benchmark::State& state) {
  Assembly& assembly = Shared();
  const auto makeSegment = [] { return std::make_unique<RSeSegment>(nullptr, u""); };
  TimeOnNew(state, 4e-3, makeSegment,
            [&](RSeSegment& segment) { assembly.AddInstances(*RSe::New<TGxGroupNode>(&segment), &segment); });
}
LINE("10,000 instances of 100 parts: making them", MakeInstances);

void FirstFrame(benchmark::State& state) {
  const RSeRef<TGxSceneNode> root = Shared().document.SceneRoot();
  TimeOnNew(
      state, 4e-3, [&] { return std::make_unique<CanvasView>(root); }, [&](CanvasView& view) { view.walk.Frame(); });
}
LINE("- their first frame", FirstFrame);

void UnchangedFrame(benchmark::State& state) {
  TGxSceneWalk& walk = Shared().view->walk;
  Time(state, 0.5e-3, 20, [&] { walk.Frame(); });
}
LINE("- a frame in which nothing changed", UnchangedFrame);

void FrameAfterOneMoved(benchmark::State& state) {
  Assembly& assembly = Shared();
  TGxSceneWalk& walk = assembly.view->walk;
  std::size_t i = 0;
  const auto move = [&] {
    TGxInstanceNode* moved = assembly.instances[i++ * 7919 % c_instances];
    moved->SetMatrix(OlGeMatrix3d::translation({0, 0, 0.001}) * moved->Matrix(nullptr));
    moved->NotifyChanges(TGxSceneNode::Transform);
    walk.Frame();
  };
  Compare(state, 1.2, "the frame before", move, [&] { walk.Frame(); });
}
LINE("- a frame after one has moved", FrameAfterOneMoved);

// --- Picking ---------------------------------------------------------------------------------------------------------

void Pick(benchmark::State& state, double goalSeconds, const OlGeVector3d& offset, std::size_t hits) {
  CanvasView& view = *Shared().view;
  int i = 0;
  bool isRight = true;
  view.Pick(PlaceOf(0));
  Time(state, goalSeconds, 1000, [&] { isRight &= view.Pick(PlaceOf(i++ * 7919 % c_instances) + offset) == hits; });
  if (!isRight) state.SkipWithError("wrong hits");
}
void PickThatMisses(benchmark::State& state) { Pick(state, 1e-6, {1.05, 0.25, 0}, 0); }
void PickThatHits(benchmark::State& state) { Pick(state, 8e-6, {0.33, 0.21, 0}, 1); }
LINE("- a ray that misses all", PickThatMisses);
LINE("- a ray that hits one", PickThatHits);

// --- Documents -------------------------------------------------------------------------------------------------------

void SaveAssembly(benchmark::State& state) {
  Document& document = Shared().document;
  Time(state, 0.15, 1, [&] { benchmark::DoNotOptimize(document.Save().data()); });
}
LINE("- saving all", SaveAssembly);

void LoadAssembly(benchmark::State& state) {
  const RSeBytes stored = Shared().document.Save();
  TimeOnNew(
      state, 0.15, [] { return std::make_unique<std::optional<Document>>(); },
      [&](std::optional<Document>& document) { document.emplace(stored); });
}
LINE("- loading all", LoadAssembly);

void FirstPick(benchmark::State& state) {
  const RSeBytes stored = Shared().document.Save();
  TimeOnNew(
      state, 0.1, [&] { return std::make_unique<Document>(stored); },
      [&](Document& document) {
        if (CanvasView(document.SceneRoot()).Pick(PlaceOf(4711) + OlGeVector3d(0.33, 0.21, 0)) != 1)
          state.SkipWithError("no hit");
      });
}
LINE("- the first pick after loading", FirstPick);

std::size_t BytesInUse() {
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
}

void Memory(benchmark::State& state) {
  const RSeBytes stored = Shared().document.Save();
  std::size_t bytes = 0;
  for (auto _ : state) {
    const std::size_t before = BytesInUse();
    Document document(stored);
    CanvasView view(document.SceneRoot());
    view.walk.Frame();
    view.Pick(PlaceOf(4711));
    bytes = BytesInUse() - before;
    state.SetIterationTime(1);
  }
  Report(state, bytes / 1e6, "MB", 75);
}
LINE("- memory, loaded, drawn and picked", Memory);

}  // namespace
