// What the software renderer costs, on a picture of 1600 by 1000 pixels. CopyPicture copies the colours and depths of
// such a picture; the others compare with it.
#include "host/graphics/GRxDevice.h"
#include "host/graphics/GRxGeometryResource.h"
#include "host/graphics/GRxSoftwareTarget.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

namespace {

// Three benchmarks draw and one copies plain memory as the yardstick. A drawing benchmark bends or
// assembles one Mesh, hands it to a Screen, which records it into one or more display lists, and
// then times Frame alone: a clear and a replay of the lists in the order of recording. Building
// and recording come before the timed loop, so they are not in the figures.
constexpr std::int32_t c_width = 1600, c_height = 1000;

struct Mesh {
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> triangles, edges;

  // A grid of quads, bent by a function from (u, v) in 0..1 to a normal and by it to a point.
  template <class Bend>
  Mesh(std::uint32_t columns, std::uint32_t rows, Bend bend) {
    // Both loops include their upper end, so u and v reach exactly 1 and there are (columns + 1) *
    // (rows + 1) points. Bend has to add one point per call, or the indices below refer to the
    // wrong ones.
    for (std::uint32_t i = 0; i <= rows; ++i) {
      for (std::uint32_t j = 0; j <= columns; ++j) bend(1.0 * j / columns, 1.0 * i / rows, *this);
    }
    for (std::uint32_t i = 0; i < rows; ++i) {
      for (std::uint32_t j = 0; j < columns; ++j) {
        // Corners of the quad in this row and the next. With 8 columns, i = 1 and j = 2 give a =
        // 11 and b = 20, hence the triangles 11, 20, 12 and 12, 20, 21.
        const std::uint32_t a = i * (columns + 1) + j, b = a + columns + 1;
        triangles.insert(triangles.end(), {a, b, a + 1, a + 1, b, b + 1});
      }
    }
  }

  void Add(const OlGeVector3d& point, const OlGeVector3d& normal) {
    points.emplace_back(OlGePoint3d() + point);
    normals.emplace_back(normal);
  }

  void Draw(GRxDrawTarget& target, GRxGeometryResource& resource) const {
    target.DrawIndexedMesh(points, triangles, normals, {}, {}, 0, -1, &resource);
    if (!edges.empty()) target.DrawLineSet(points, edges, {}, {}, {}, 0, -1, &resource);
  }
};

struct Screen {
  // Declared before the target, which keeps to its address while it is built and is destroyed
  // first.
  GRxDisplay display{CRect(0, 0, c_width, c_height)};
  GRxSoftwareTarget target{&display};
  GRxGeometryResource shared{std::make_shared<int>()};
  std::vector<std::int32_t> lists;

  Screen() {
    // 3.2 by 2 has the proportions of the 1600 by 1000 picture, so shapes are not stretched.
    GRxWorldCamera camera(3.2, 2);
    camera.SetPositionTargetUpVector({0, 0, 5}, {}, {0, 1, 0});
    camera.SetDepthLimits(-1, -9);
    target.SetCamera(camera);
    target.SetMaterial(GRxMaterial(GRxColor(0.8f, 0.5f, 0.3f, 1)));
  }

  void Record(const Mesh& mesh, const OlGeMatrix3d& place = {}) {
    // Set for the default place too, so that no matrix of an earlier Record is left over.
    target.SetModelingMatrix(place);
    const GRxOpenList list(&target);
    mesh.Draw(target, shared);
    lists.push_back(list.Id());
  }

  void Frame() {
    target.Clear(6);
    for (const std::int32_t list : lists) target.DrawList(list);
  }
};

void CopyPicture(benchmark::State& state) {
  const std::vector<std::uint64_t> picture(c_width * c_height);
  std::vector<std::uint64_t> copy(picture.size());
  for (auto _ : state) {
    std::copy(picture.begin(), picture.end(), copy.begin());
    // Nobody reads the copy; without this the compiler could drop the copying.
    benchmark::DoNotOptimize(copy.data());
  }
}
BENCHMARK(CopyPicture)->Unit(benchmark::kMillisecond);

// A million triangles of about a pixel, half of them hidden.
void TinyTriangles(benchmark::State& state) {
  // 1000 * 500 quads make the million triangles. The first and last columns meet in the same
  // places but have points of their own.
  const Mesh sphere(1000, 500, [](double u, double v, Mesh& mesh) {
    const double turn = 2 * std::numbers::pi * u, polar = std::numbers::pi * v;
    const OlGeVector3d normal(std::sin(polar) * std::cos(turn), std::cos(polar), std::sin(polar) * std::sin(turn));
    mesh.Add(normal * 0.95, normal);
  });
  Screen screen;
  screen.Record(sphere);
  for (auto _ : state) screen.Frame();
}
BENCHMARK(TinyTriangles)->Unit(benchmark::kMillisecond);

// Eight curved faces, each of which covers the picture, from back to front.
void LargeFaces(benchmark::State& state) {
  // 4 by 3 units, so the rim lies outside the picture. One face has 128 triangles, and the pixels
  // outweigh them.
  const Mesh wave(8, 8, [](double u, double v, Mesh& mesh) {
    mesh.Add({4 * u - 2, 3 * v - 1.5, 0.1 * std::sin(9 * u)}, {-0.5 * std::cos(9 * u), 0, 1});
  });
  Screen screen;
  // The camera stands at z = 5, so a face drawn later is nearer, from z = 0 up to 2.1, and none is
  // hidden by what was drawn before it.
  for (int i = 0; i < 8; ++i) screen.Record(wave, OlGeMatrix3d::translation({0, 0, 0.3 * i}));
  for (auto _ : state) screen.Frame();
}
BENCHMARK(LargeFaces)->Unit(benchmark::kMillisecond);

// 10,000 small boxes with their edges, each from a list of its own.
void Boxes(benchmark::State& state) {
  // Starts empty: bend is called once, with u and v from 0.0 / 0, and ignores them.
  Mesh box(0, 0, [](double, double, Mesh&) {});
  const OlGeVector3d axes[] = {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis};
  for (int side = 0; side < 6; ++side) {
    // Sides go in pairs along an axis, the odd one facing its positive way. Side 3 has the normal
    // +Y, u = Z and v = Y x Z = X. Since u x v is the normal for both signs, the corners run the
    // same way round seen from outside.
    const OlGeVector3d normal = axes[side / 2] * (side % 2 ? 1 : -1), u = axes[(side / 2 + 1) % 3],
                       v = normal.crossProduct(u);
    // The first of this side's four points. Sides share none, as a corner needs another normal on
    // each.
    const auto a = static_cast<std::uint32_t>(box.points.size());
    for (const auto& [x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}}) box.Add(normal + u * x + v * y, normal);
    box.triangles.insert(box.triangles.end(), {a, a + 1, a + 2, a, a + 2, a + 3});
    box.edges.insert(box.edges.end(), {a, a + 1, a + 1, a + 2});
  }
  Screen screen;
  const OlGeMatrix3d turned = OlGeMatrix3d::rotation(0.7, {1, 2, 0.5}) * OlGeMatrix3d::scaling(0.006);
  for (int i = 0; i < 10'000; ++i) {
    // A box is shrunk from 2 to 0.012 units and turned before it is moved. For i = 250 it goes to
    // column 50, row 2: x = 0, y = -0.864.
    screen.Record(box, OlGeMatrix3d::translation({0.03 * (i % 100) - 1.5, 0.018 * (i / 100) - 0.9, 0}) * turned);
  }
  for (auto _ : state) screen.Frame();
}
BENCHMARK(Boxes)->Unit(benchmark::kMillisecond);

}  // namespace
