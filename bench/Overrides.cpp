// What it costs to show one occurrence elsewhere, in an assembly as the application makes it.
#include "app/assembly/Workspace.h"
#include "bench/AssemblyScene.h"
#include "bench/Cloth.h"
#include "bench/Measure.h"

namespace {

constexpr int c_side = 100, c_parts = 10;

OlGeMatrix3d InRow(int column, double height = 0) {
  return OlGeMatrix3d::translation({InstanceGrid::c_pitch * column, 0, height});
}

// One sub-assembly, a row of components, repeated by a pattern. Nothing is written to files.
struct Rows {
  Rows() {
    // The hundred components of a row share ten parts: number 37 shows 7.part.
    const auto nameOf = [](int number) { return Format(u"%d.part", number % c_parts); };
    for (int i = 0; i < c_parts; ++i) {
      Document& part = workspace.New(nameOf(i));
      Part(part).Add(MakeCloth(part.Partition(), i));
    }
    Assembly row = workspace.NewAssembly(u"row.assembly");
    for (int i = 0; i < c_side; ++i) columns.push_back(row.Place(nameOf(i), InRow(i)));
    rows = all.InstancesOf(all.Repeat(u"row.assembly", {}, {Repetition::Row(c_side, {0, InstanceGrid::c_pitch, 0})}));
    all.Activate();
  }

  // The workspace has to come first, as the initialiser of the next member uses it.
  Workspace workspace{u""};
  Assembly all = workspace.NewAssembly(u"all.assembly");
  InstanceIds rows, columns;
};

void DragStep(benchmark::State& state, Rows& scene, const InstanceIds& occurrence) {
  GridView view(&scene.all.Node(), c_side);
  // Taken before the drag begins. Each step sets the height from this start and not from the last
  // position, so no error adds up.
  const OlGeMatrix3d start = scene.all.PathOf(occurrence).Top()->Matrix(nullptr);
  Assembly::Drag drag(scene.all, occurrence);
  double height = 0;
  const auto step = [&] {
    // The height grows with each call, so no step repeats the position before it.
    drag.MoveTo(OlGeMatrix3d::translation({0, 0, height += 0.001}) * start);
    view.Frame();
  };
  // A step includes a frame of its own, so a goal of 3 leaves two frames' time for the move. The
  // still frame is drawn in the same view after a step has drawn its change, so nothing is new in
  // it.
  Compare(state, 3, "a still frame", step, [&] { view.Frame(); });
}

void DragOne(benchmark::State& state) {
  Rows scene;
  // The path goes from the outside in: the row's instance, then the component within it. DragRow
  // gives the row alone.
  DragStep(state, scene, {scene.rows[47], scene.columns[11]});
}
LINE("100 sub-assemblies of 100 components: a step of dragging one component", DragOne);

void DragRow(benchmark::State& state) {
  Rows scene;
  DragStep(state, scene, {scene.rows[47]});
}
LINE("- of dragging a whole sub-assembly", DragRow);

void DragAmongOverrides(benchmark::State& state) {
  Rows scene;
  const UTxGUID raised = scene.all.Model().AddPositionalState(u"Raised");
  scene.all.SetPositionalState(raised);
  // Steps of 10 through 10,000 places make 1,000 overrides, ten in each row, at columns 0, 10 up
  // to 90. The dragged component in column 11 is not one of them.
  for (int i = 0; i < c_side * c_side; i += 10)
    scene.all.SetPosition({scene.rows[i / c_side], scene.columns[i % c_side]}, InRow(i % c_side, 0.5), raised);
  DragStep(state, scene, {scene.rows[47], scene.columns[11]});
}
LINE("- of dragging one while a positional state moves 1,000", DragAmongOverrides);

}  // namespace
