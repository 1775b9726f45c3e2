// How long a view of a large assembly takes. Most goals are in still frames of the whole scene.
#include "app/work/WorkGeometry.h"
#include "bench/AssemblyScene.h"
#include "bench/Measure.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "host/framework/model/PartObjects.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "modelnodes/part/PMxPartNode.h"

#include <optional>
#include <random>

namespace {

constexpr int c_instances = SharedAssembly::c_instances, c_many = 100'000;

// They belong to the shared assembly's document. The other scenes place instances of them and so
// make no meshes of their own.
const std::vector<PMxPartNode*>& Parts() { return SharedAssembly::Get().grid.parts; }

// The goal is a multiple of a still frame of the shared scene. The work returns its own seconds,
// so it can prepare and clean up without being timed.
template <class Work>
void InStillFrames(benchmark::State& state, double goal, Work work) {
  GridView& whole = SharedAssembly::Get().view;
  CompareSeconds(state, goal, "a still frame", work, [&] {
    whole.Frame();  // it has the caches to itself
    return Seconds([&] { whole.Frame(); });
  });
}

// A new view for each call, made before the clock starts, so that nothing from an earlier frame
// helps this one.
double FirstFrameOf(const InstanceGrid& grid) {
  GridView view(grid.root, grid.side);
  return Seconds([&] { view.Frame(); });
}

// A scene of its own to change, drawn once.
struct Drawn : InstanceGrid {
  // The base is complete before the view is made, so root and side can be handed to it.
  explicit Drawn(int count = c_instances) : InstanceGrid(Parts(), count), view(root, side) { view.Frame(); }

  // How long the change and the next frame take, where a frame has just been drawn.
  template <class Change>
  double After(Change change) {
    // Not timed: it takes in what was done since the last frame, such as the undoing of the
    // previous change, which would otherwise be charged to this one.
    view.Frame();
    return Seconds([&] {
      change();
      view.Frame();
    });
  }

  GridView view;
};

// --- Frames ----------------------------------------------------------------------------------------------------------

void MakeInstances(benchmark::State& state) {
  // An empty holder, so that the grid itself is constructed within the timed part.
  const auto none = [] { return std::make_unique<std::optional<InstanceGrid>>(); };
  TimeOnNew(state, 4e-3, none, [&](std::optional<InstanceGrid>& grid) { grid.emplace(Parts(), c_instances); });
}
LINE("10,000 instances of 100 parts: making them, without the parts' meshes", MakeInstances);

void FirstFrame(benchmark::State& state) {
  const InstanceGrid& grid = SharedAssembly::Get().grid;
  TimeOnNew(
      state, 10.5e-3, [&] { return std::make_unique<GridView>(grid.root, grid.side); },
      [&](GridView& view) { view.Frame(); });
}
LINE("- their first frame", FirstFrame);

void StillFrame(benchmark::State& state) {
  GridView& view = SharedAssembly::Get().view;
  Time(state, 0.5e-3, 20, [&] { view.Frame(); });
}
LINE("- a still frame", StillFrame);

// --- The camera ------------------------------------------------------------------------------------------------------

constexpr double c_all = 0, c_half = 80, c_dozen = 2.6;  // how wide a window shows so many

void Turned(benchmark::State& state, double goal, int count, double width, GRxCamera::EProjection projection) {
  Drawn scene(count);
  // Called for the whole grid too, since the projection has to be set. The width is then the one
  // the view's constructor uses: 180 pitches for a side of 100.
  scene.view.Look(width == c_all ? 1.8 * scene.side * InstanceGrid::c_pitch : width, projection);
  InStillFrames(state, goal, [&] { return scene.After([&] { scene.view.Turn(); }); });
}
void TurnedParallel(benchmark::State& state) { Turned(state, 2, c_instances, c_all, GRxCamera::Parallel); }
void TurnedHalf(benchmark::State& state) { Turned(state, 2, c_instances, c_half, GRxCamera::Parallel); }
void TurnedPerspective(benchmark::State& state) { Turned(state, 4, c_instances, c_all, GRxCamera::Perspective); }
void TurnedNear(benchmark::State& state) { Turned(state, 0.1, c_instances, c_dozen, GRxCamera::Parallel); }
// Ten times the instances under the same goal as with 10,000: those out of view should cost next
// to nothing.
void TurnedNearMany(benchmark::State& state) { Turned(state, 0.1, c_many, c_dozen, GRxCamera::Parallel); }
LINE("- the camera turned", TurnedParallel);
LINE("- - with half of them in view", TurnedHalf);
LINE("- - in perspective", TurnedPerspective);
LINE("- - with a dozen in view", TurnedNear);
LINE("- - with a dozen of 100,000 in view", TurnedNearMany);

void Triangles(benchmark::State& state, double width, double goal) {
  Drawn scene;
  if (width != c_all) scene.view.Look(width);
  scene.view.Turn();
  std::size_t triangles = 0;
  for (auto _ : state) {
    // Each pass draws the same frame again, so the count of the last one stands for all.
    triangles = scene.view.TrianglesOfFrame();
    state.SetIterationTime(1);
  }
  Report(state, static_cast<double>(triangles) / 1e6, "million", goal);
}
void TrianglesOfAll(benchmark::State& state) { Triangles(state, c_all, 200); }
void TrianglesOfADozen(benchmark::State& state) { Triangles(state, c_dozen, 0.4); }
LINE("- triangles that reach the target", TrianglesOfAll);
LINE("- - with a dozen in view", TrianglesOfADozen);

// --- Changes ---------------------------------------------------------------------------------------------------------

SmartPtr<TGxOccSpecAttribute> For(TGxInstanceNode* instance, TGxOccSpecAttribute* attribute) {
  attribute->PersistentPath().LocalPath().Push(instance);
  attribute->SetPriority(1);
  return attribute;
}
SmartPtr<TGxOccSpecAttribute> Hidden(TGxInstanceNode* instance) {
  return For(instance, new TGxSceneVisibilityAttr(false));
}
SmartPtr<TGxOccSpecAttribute> Coloured(TGxInstanceNode* instance) {
  // Made at the first call and shared by all later ones, so that colouring 500 instances does not
  // also measure the making of 500 styles.
  static const RSeRef<FWxRenderingStyle> style =
      RSe::New<FWxRenderingStyle>(SharedAssembly::Get().document.Model(), u"Marked");
  return For(instance, new PMxPartDrawAttr(style, style));
}

void AttachAThousand(InstanceGrid& grid) {
  // Odd turns hide and even ones colour, 500 of each. Any does not come round within a thousand
  // steps of 10,000, so they all go to different instances.
  for (int i = 0; i < 1000; ++i) grid.root->AttachAttribute((i % 2 ? Hidden : Coloured)(grid.instances[grid.Any()]));
}

// Each is taken back, but for the move, so that the scene stays what it is.
double Move(Drawn& scene) {
  AMxComponentInstanceNode* moved = scene.instances[scene.Any()];
  // The lift stands on the left and so goes along the assembly's z, however the instance is
  // turned. It is worked out before the clock starts.
  const OlGeMatrix3d place = OlGeMatrix3d::translation({0, 0, 0.001}) * moved->Matrix(nullptr);
  return scene.After([&] { Assembly(*scene.root).Move(moved->GetId(), place); });
}
double Attach(Drawn& scene, const SmartPtr<TGxOccSpecAttribute>& attribute) {
  const double seconds = scene.After([&] { scene.root->AttachAttribute(attribute); });
  // After the timing. The frame with which the next After begins takes in the detaching.
  scene.root->DetachAttribute(attribute);
  return seconds;
}
double Hide(Drawn& scene) { return Attach(scene, Hidden(scene.instances[scene.Any()])); }
double Colour(Drawn& scene) { return Attach(scene, Coloured(scene.instances[scene.Any()])); }
double Add(Drawn& scene) {
  TGxInstanceNode* added = nullptr;
  const double seconds = scene.After([&] { added = scene.Add(scene.Any()); });
  // Add does not enter the new node in the list of instances, so destroying it leaves no dangling
  // pointer there.
  added->Destroy(false);
  return seconds;
}
double Delete(Drawn& scene) {
  const int number = scene.Any();
  TGxInstanceNode* doomed = scene.instances[number];
  const double seconds = scene.After([&] { doomed->Destroy(false); });
  // A new instance with the same place and part takes over the slot. Without it a later Any could
  // lead to the destroyed node.
  scene.instances[number] = scene.Add(number);
  return seconds;
}

// The change is a template argument, so one body serves all kinds. A move in a scene without
// attributes has the tighter goal of 1.2 still frames; the others have 3.
template <double (*change)(Drawn&), bool hasAThousand>
void Changed(benchmark::State& state) {
  Drawn scene;
  // The scene has been drawn without them by now. The untimed frame in After takes them in before
  // the first change is measured.
  if (hasAThousand) AttachAThousand(scene);
  InStillFrames(state, change == Move && !hasAThousand ? 1.2 : 3, [&] { return change(scene); });
}
// Named here because the comma between template arguments would split the argument of a macro.
constexpr auto OneMoved = Changed<Move, false>, OneHidden = Changed<Hide, false>, OneColoured = Changed<Colour, false>,
               OneAdded = Changed<Add, false>, OneDeleted = Changed<Delete, false>, OneMoreHidden = Changed<Hide, true>,
               OneMoreColoured = Changed<Colour, true>, OneMoreAdded = Changed<Add, true>,
               OneMoreDeleted = Changed<Delete, true>;
LINE("- one moved", OneMoved);
LINE("- one hidden by its path", OneHidden);
LINE("- one coloured by its path", OneColoured);
LINE("- one added", OneAdded);
LINE("- one deleted", OneDeleted);

void FirstFrameWithAttributes(benchmark::State& state) {
  const InstanceGrid plain(Parts(), c_instances);
  InstanceGrid marked(Parts(), c_instances);
  AttachAThousand(marked);
  // Both grids have the same parts and places and get a new view for each measurement, so the
  // attributes on the root make the difference.
  CompareSeconds(
      state, 2, "without", [&] { return FirstFrameOf(marked); }, [&] { return FirstFrameOf(plain); });
}
LINE("- with 500 hidden and 500 coloured by path: the first frame", FirstFrameWithAttributes);
LINE("- - one more hidden", OneMoreHidden);
LINE("- - one more coloured", OneMoreColoured);
LINE("- - one added", OneMoreAdded);
LINE("- - one deleted", OneMoreDeleted);

void DeletedElsewhere(benchmark::State& state) {
  Drawn scene;
  Document other;
  InStillFrames(state, 1.1, [&] {
    // Made before the clock starts, in a document that the drawn scene has no part in. The goal of
    // 1.1 lets its deletion cost hardly more than a still frame.
    auto* stranger = RSe::New<TGxGroupNode>(other.Graphics());
    return scene.After([&] { stranger->Destroy(false); });
  });
}
LINE("- a node of another document deleted", DeletedElsewhere);

void TenthDeleted(benchmark::State& state) {
  const InstanceGrid grid(Parts(), c_many);
  const auto deleteTenth = [] {
    // A new scene for each measurement, as these deletions are not made good.
    Drawn scene(c_many);
    return scene.After([&] {
      // The list keeps its pointers to destroyed nodes. This holds because 10,000 steps of Any
      // among 100,000 instances do not meet the same one twice.
      for (int i = 0; i < c_many / 10; ++i) scene.instances[scene.Any()]->Destroy(false);
    });
  };
  CompareSeconds(state, 3, "their first frame", deleteTenth, [&] { return FirstFrameOf(grid); });
}
LINE("- a tenth of 100,000 deleted", TenthDeleted)->Iterations(3);

// --- Sections --------------------------------------------------------------------------------------------------------

SmartPtr<TGxSceneSliceCapAttr> AttachSection(TGxGroupNode& root) {
  const SmartPtr<TGxSceneSliceCapAttr> section = new TGxSceneSliceCapAttr;
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  // Planes are given relative to this node, so rows can be counted in the grid's own coordinates.
  section->SetReferenceNode(&root);
  root.AttachAttribute(section);
  return section;
}

// The row is in pitches and may lie between two: the middles of the bodies are at whole numbers,
// so 79.5 is the gap between rows 79 and 80.
void KeepUpTo(TGxSceneSliceCapAttr& section, double row) {
  section.SetPlane(0, {{0, row * InstanceGrid::c_pitch, 0}, -OlGeVector3d::kYAxis});
}

void PlaneBetween(benchmark::State& state) {
  Drawn scene;
  const SmartPtr<TGxSceneSliceCapAttr> section = AttachSection(*scene.root);
  // Beyond the last row, which is side - 1, so that the section begins with nothing cut off.
  KeepUpTo(*section, scene.side);
  int step = 0;
  // Goes from 80.5 up to 98.5, a row at a time, then back to 79.5. The step grows with each call,
  // so no two frames in a row have the same plane.
  InStillFrames(state, 10, [&] { return scene.After([&] { KeepUpTo(*section, 79.5 + ++step % 20); }); });
}
LINE("- a section plane dragged from gap to gap", PlaneBetween);

void PlaneThrough(benchmark::State& state) {
  constexpr int c_row = 90;
  Drawn scene;
  auto* row = RSe::New<TGxGroupNode>(scene.root);
  // The row's group holds the very instances that the whole grid has at 9,000 to 9,099, so both
  // sides of the comparison cut the same bodies.
  for (int i = 0; i < scene.side; ++i) row->AddChild(scene.instances[c_row * scene.side + i]);
  GridView rowView(row, scene.side);
  const auto dragging = [](TGxGroupNode& root, GridView& view) {
    // Each closure has its own section and its own step, so the two drags do not disturb one
    // another.
    return [section = AttachSection(root), &view, step = 0]() mutable {
      // From 90.01 to 90.09 and back to 90: close to the middles of the bodies, so that the plane
      // keeps cutting all of them.
      KeepUpTo(*section, c_row + ++step % 10 / 100.0);
      return Seconds([&] { view.Frame(); });
    };
  };
  CompareSeconds(state, 1.5, "cutting those alone", dragging(*scene.root, scene.view), dragging(*row, rowView));
}
LINE("- - through a row of 100", PlaneThrough);

// --- Hidden nodes ----------------------------------------------------------------------------------------------------

// The same bodies in parts that have twelve hidden nodes beside them: seven of the origin, and the centre of gravity
// with its four.
struct WithHiddenNodes {
  WithHiddenNodes() {
    for (PMxPartNode* plain : Parts()) {
      auto* part = parts.emplace_back(RSe::New<PMxPartNode>(document.Graphics(), RSe::New<RDxPart>(document.Model())));
      // The body's node is borrowed from the shared part, so both scenes draw the same mesh.
      part->AddChild(plain->GetChildren().front());
      WorkGeometry(*part).AddOrigin();
    }
    grid.emplace(parts, c_instances);
  }
  ~WithHiddenNodes() {
    // Runs before the members are destroyed: the borrowed nodes have to leave these parts before
    // this document goes, as the shared assembly still uses them.
    for (PMxPartNode* part : parts) part->RemoveChild(part->GetChildren().front());
  }

  // Members are destroyed in reverse, so the grid goes before the document whose parts it shows.
  Document document;
  std::vector<PMxPartNode*> parts;
  std::optional<InstanceGrid> grid;
};

void FirstFrameWithHiddenNodes(benchmark::State& state) {
  const WithHiddenNodes scene;
  const InstanceGrid plain(Parts(), c_instances);
  CompareSeconds(
      state, 1.5, "without", [&] { return FirstFrameOf(*scene.grid); }, [&] { return FirstFrameOf(plain); });
}
LINE("- with twelve hidden nodes in each part: the first frame", FirstFrameWithHiddenNodes);

void MemoryWithHiddenNodes(benchmark::State& state) {
  const auto bytesOfView = [](const InstanceGrid& grid) {
    const std::size_t before = BytesInUse();
    GridView view(grid.root, grid.side);
    view.Frame();
    // Taken while the view is alive. The grid existed before the first reading and is not counted.
    return static_cast<double>(BytesInUse() - before);
  };
  const WithHiddenNodes scene;
  for (auto _ : state) state.SetIterationTime(1);
  // The goal is measured as well: if the view without hidden nodes takes 40 MB, it is 60.
  Report(state, bytesOfView(*scene.grid) / 1e6, "MB", 1.5 * bytesOfView(SharedAssembly::Get().grid) / 1e6);
}
LINE("- - the view's memory, of 1.5 times that without", MemoryWithHiddenNodes);

// --- Picking ---------------------------------------------------------------------------------------------------------

// At random points of the bodies, or of the gaps between the rows.
void Pick(benchmark::State& state, double goalSeconds, bool hits) {
  SharedAssembly& assembly = SharedAssembly::Get();
  // Seeded by default, so that each run picks the same points.
  std::mt19937 random;
  std::uniform_real_distribution<double> share(0.01, 0.99);
  std::vector<OlGePoint3d> points(c_instances);
  for (OlGePoint3d& point : points) {
    // The points are worked out beforehand, so that neither the random numbers nor the matrices
    // are timed.
    const OlGeMatrix3d place = assembly.grid.PlaceOf(assembly.grid.Any());
    // A body measures 1 by 0.5 in its own coordinates, hence the halved y, and the share keeps
    // away from its edges. A miss starts from the body's middle and goes half a pitch across, to
    // midway between two rows.
    point = hits ? place * OlGePoint3d(share(random), share(random) / 2, 0)
                 : place * OlGePoint3d(0.5, 0.25, 0) + OlGeVector3d(share(random), InstanceGrid::c_pitch / 2, 0);
  }
  std::size_t i = 0;
  bool isRight = true;
  // The number of hits is compared with a bool, so a hit must strike exactly one body and a miss
  // none. The index wraps round when the points run out.
  Time(state, goalSeconds, 1000, [&] { isRight &= assembly.view.Pick(points[i++ % points.size()]) == hits; });
  if (!isRight) state.SkipWithError("wrong hits");
}
void PickThatMisses(benchmark::State& state) { Pick(state, 1e-6, false); }
void PickThatHits(benchmark::State& state) { Pick(state, 8e-6, true); }
LINE("- a ray that misses all", PickThatMisses);
LINE("- a ray that hits one", PickThatHits);

// Clicks between the feet of the viewer and almost the horizon. The further away, the more of the model lies within
// four pixels.
void PickAlongTheRows(benchmark::State& state) {
  Drawn scene;
  TGxGraphicsContext& view = scene.view.Context();
  GRxWorldCamera& camera = view.GetCamera();
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetPositionTargetUpVector({60, -1, 1.5}, {60, 1, 1.5}, OlGeVector3d::kZAxis);
  camera.SetFieldOfView(-1, 1, -1, 1);
  camera.SetDepthLimits(-0.01, -300);
  std::mt19937 random;
  // The middle of the window is at 500 and the camera looks level, so rays from 550 on go
  // downwards, to the rows.
  std::uniform_real_distribution<double> across(100, 900), down(550, 950);
  std::size_t hits = 0;
  Time(state, 40e-6, 1000, [&] {
    const GRxCamera::Ray ray = camera.GetRayThrough(across(random), down(random), CRect(0, 0, 1000, 1000));
    TGxSelectionContextBase pick(&view);
    pick.PickPoint(ray.origin);
    pick.PickDirection(ray.direction);
    // The field is 2 wide over 1,000 pixels, which makes a pixel 0.002 and four of them 0.008.
    pick.Aperture(4 * 0.002);
    pick.OnlyForemost(true);
    scene.view.Walk().Select(&pick);
    hits += pick.Hits().size();
  });
  // Picks that find nothing would be fast and meet the goal without having measured anything.
  if (hits == 0) state.SkipWithError("no hits");
}
LINE("- - in perspective, along the rows", PickAlongTheRows);

// --- Documents -------------------------------------------------------------------------------------------------------

// With the levels of detail that are stored, as the application sees to: a part without them is filled anew on loading.
Document& ReadyToSave() {
  for (PMxPartNode* part : Parts()) part->ReFacetBeforeSaving();
  return SharedAssembly::Get().document;
}

// Within the 1 by 0.5 of the body of one fixed instance, so that picks after loading know what to
// expect.
OlGePoint3d PointOnABody() { return SharedAssembly::Get().grid.PlaceOf(4711) * OlGePoint3d(0.33, 0.21, 0); }

void SaveAssembly(benchmark::State& state) {
  Document& document = ReadyToSave();
  Time(state, 0.15, 1, [&] { benchmark::DoNotOptimize(document.Save().data()); });
}
LINE("- saving all", SaveAssembly);

void LoadAssembly(benchmark::State& state) {
  // Saved once, before any timing. The holder below starts empty, so the timed part is the
  // construction from these bytes.
  const RSeBytes stored = ReadyToSave().Save();
  TimeOnNew(
      state, 0.15, [] { return std::make_unique<std::optional<Document>>(); },
      [&](std::optional<Document>& document) { document.emplace(stored); });
}
LINE("- loading all", LoadAssembly);

void FirstPick(benchmark::State& state) {
  const RSeBytes stored = ReadyToSave().Save();
  TimeOnNew(
      state, 0.1, [&] { return std::make_unique<Document>(stored); },
      [&](Document& document) {
        // Loading belongs to the untimed setup, while making the view is timed along with the
        // pick. Exactly one hit is expected.
        if (GridView(document.SceneRoot(), SharedAssembly::Get().grid.side).Pick(PointOnABody()) != 1)
          state.SkipWithError("no hit");
      });
}
LINE("- the first pick after loading", FirstPick);

void Memory(benchmark::State& state) {
  const RSeBytes stored = ReadyToSave().Save();
  const auto bytesHeld = [&] {
    const std::size_t before = BytesInUse();
    Document document(stored);
    GridView view(document.SceneRoot(), SharedAssembly::Get().grid.side);
    view.Frame();
    view.Pick(PointOnABody());
    // Worked out before the view and the document are destroyed. Room that the pools reuse does
    // not show in the heap's growth, so the objects in them are counted apart.
    return BytesInUse() - before + PooledBytes(document);
  };
  bytesHeld();  // the pools have room from now on
  for (auto _ : state) state.SetIterationTime(1);
  Report(state, static_cast<double>(bytesHeld()) / 1e6, "MB", 75);
}
LINE("- memory, loaded, drawn and picked", Memory);

}  // namespace
