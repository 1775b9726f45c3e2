// What large sketches cost.
#include "app/model/Document.h"
#include "app/sketch/SketchNodes.h"
#include "app/sketch/SketchPicking.h"
#include "app/view/Canvas.h"
#include "bench/Measure.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeTransactions.h"

#include <cmath>
#include <stdexcept>

namespace {

// A perforated sheet: each cell of 2 by 2 has three lines and an arc around a circle; every tenth is dimensioned.
class LargeSketch {
 public:
  explicit LargeSketch(int curves) : m_cells(curves / 5), m_columns(static_cast<int>(std::sqrt(m_cells))) {
    for (int i = 0; i < m_cells; ++i) AddCell(i);
    Show(m_sketch, *m_document.SceneRoot().GetTarget());
    m_view.From(OlGeVector3d::kZAxis, OlGeVector3d::kYAxis).Draw().Draw();
  }

  // Cells then are equally large on the screen, however many there are.
  void ZoomToCellsOf(double pixels) { m_view.Zoom(pixels * m_columns / c_height).Draw(); }

  void Draw() {
    m_view.Draw();
    m_canvas.Target().Finish();
  }

  void PickAround() {
    for (int i = 0; i < 200; ++i)
      if (!Pick(Corner(i * 7919 % m_cells) + OlGeVector3d(0.7, 0, 0))) throw std::logic_error("a line was missed");
  }

  // As a mouse does it: the point moves, the sketch is drawn, and what lies under the cursor is found for snapping.
  void Drag() {
    const OlGePoint3d to = Corner(0) - OlGeVector3d(0.01, 0.01, 0) * (++m_steps % 50);
    RSeTxnMgr::Begin();
    m_sketch.Move(m_sketch.Entities().front(), to);
    RSeTxnMgr::Commit();
    Draw();
    if (!Pick(to)) throw std::logic_error("the dragged point was missed");
  }

 private:
  static constexpr std::int32_t c_height = 1000;

  OlGePoint3d Corner(int cell) const { return {2.0 * (cell % m_columns), 2.0 * (cell / m_columns), 0}; }
  bool Pick(const OlGePoint3d& point) { return PickInSketches(m_view, point).has_value(); }

  void AddCell(int cell) {
    const auto point = [&](double x, double y) { return m_sketch.Point(Corner(cell) + OlGeVector3d(x, y, 0)); };
    const EntityRef a = point(0, 0), b = point(1.4, 0), c = point(1.4, 0.7), d = point(0, 0.7),
                    centre = point(0.7, 0.7);
    m_sketch.Line(a, b), m_sketch.Line(b, c), m_sketch.Arc(centre, c, d), m_sketch.Line(d, a);
    const EntityRef hole = m_sketch.Circle(centre, 0.3);
    if (cell % 10) return;
    m_sketch.Dimension<RDxDistance2>({a, b}, Corner(cell) + OlGeVector3d(0.7, -0.4, 0));
    m_sketch.Dimension<RDxDiameter2>({hole}, Corner(cell) + OlGeVector3d(1.5, 1.5, 0));
  }

  int m_cells, m_columns, m_steps = 0;
  Document m_document;
  Sketch& m_sketch = *RSe::New<Sketch>(m_document.Model(), OlGeMatrix3d(), 0.2);
  Canvas m_canvas{1, 1, 1600, c_height};
  CanvasView m_view{m_canvas, 0, m_document.SceneRoot()};
};

void PickInSketch(benchmark::State& state) {
  LargeSketch large(10'000), small(1'000);
  large.ZoomToCellsOf(60);
  small.ZoomToCellsOf(60);
  Compare(
      state, 3, "among 1,000", [&] { large.PickAround(); }, [&] { small.PickAround(); });
}
LINE("200 picks among 10,000 curves and 400 dimensions", PickInSketch);

void DragInSketch(benchmark::State& state) {
  LargeSketch dragged(10'000), still(10'000);
  Compare(
      state, 2, "drawing it", [&] { dragged.Drag(); }, [&] { still.Draw(); });
}
LINE("A step of a drag in that sketch, drawn and picked", DragInSketch);

}  // namespace
