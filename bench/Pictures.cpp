// What the software renderer costs.
#include "bench/AssemblyScene.h"
#include "bench/Measure.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/GRxGeometryResource.h"

#include <chrono>
#include <cmath>
#include <numbers>

namespace {

// A picture of 1600 by 1000 pixels, seen along the z axis.
struct Window {
  GRxDisplay display{CRect(0, 0, 1600, 1000)};
  GRxSoftwareTarget target{&display};

  Window() {
    GRxWorldCamera camera(3.2, 2);
    camera.SetPositionTargetUpVector({0, 0, 5}, {}, {0, 1, 0});
    camera.SetDepthLimits(-1, -9);
    target.SetCamera(camera);
  }
};

// A sheet that is bent to a surface, as a render list. The surface answers a point and its normal for two numbers from
// 0 to 1.
template <class Surface>
std::int32_t Sheet(GRxSoftwareTarget& target, std::uint32_t columns, std::uint32_t rows, Surface surface) {
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> corners;
  for (std::uint32_t i = 0; i <= rows; ++i) {
    for (std::uint32_t j = 0; j <= columns; ++j) {
      const auto [point, normal] = surface(1.0 * j / columns, 1.0 * i / rows);
      points.emplace_back(point);
      normals.emplace_back(normal);
      const std::uint32_t here = i * (columns + 1) + j, below = here + columns + 1;
      if (i == rows || j == columns) continue;
      corners.insert(corners.end(), {here, here + 1, below, here + 1, below + 1, below});
    }
  }
  const GRxOpenList list(&target);
  target.DrawIndexedMesh(points, corners, normals);
  return list.Id();
}

// A wavy sheet that covers the picture, five pixels a triangle.
void DrawTriangles(benchmark::State& state) {
  Window window;
  window.target.SetMaterial(GRxMaterial(GRxColor(0.8f, 0.5f, 0.3f, 1)));
  const std::int32_t canvas = Sheet(window.target, 500, 320, [](double u, double v) {
    const double x = 3.2 * u - 1.6;
    return std::pair(OlGePoint3d(x, 2 * v - 1, 0.1 * std::sin(9 * x)),
                     OlGeVector3d(-0.9 * std::cos(9 * x), 0, 1).normalize());
  });
  Time(state, 64e-3, 1, [&] {
    window.target.Clear(GRxBuffer::ColorAndDepth);
    window.target.DrawList(canvas);
  });
}
LINE("Drawing 320,000 shaded triangles of five pixels", DrawTriangles);

// A thousand balls, each at the place that the function answers for its number.
template <class Place>
void CompareGlass(benchmark::State& state, double goal, Place place) {
  Window window;
  const auto ball = [&](float opacity) {
    window.target.SetMaterial(GRxMaterial(GRxColor(0.4f, 0.6f, 0.9f, opacity)));
    window.target.EnableTransparency(opacity < 1);
    return Sheet(window.target, 20, 10, [](double u, double v) {
      const double around = 2 * std::numbers::pi * u, down = std::numbers::pi * v;
      const OlGeVector3d normal(std::sin(down) * std::cos(around), std::sin(down) * std::sin(around), std::cos(down));
      return std::pair(OlGePoint3d() + normal * 0.1, normal);
    });
  };
  const auto draw = [&](std::int32_t list) {
    window.target.Clear(GRxBuffer::ColorAndDepth);
    for (int i = 0; i < 1000; ++i) window.target.DrawMovedList(list, place(i));
    window.target.Finish();
  };
  const std::int32_t glass = ball(0.3f), solid = ball(1);
  Compare(
      state, goal, "drawing them opaque", [&] { draw(glass); }, [&] { draw(solid); });
}

// They stand in ten rows, one behind the other.
void DrawGlass(benchmark::State& state) {
  CompareGlass(state, 3, [](int i) {
    const int column = i % 10, row = i / 10 % 10, layer = i / 100;
    return OlGeMatrix3d::translation({0.3 * column - 1.4 + 0.01 * layer, 0.18 * row - 0.8, 0.2 * layer - 1});
  });
}
LINE("Drawing 1,000 see-through balls", DrawGlass);

// They lie in one another, so that every pixel has to sort what it shows.
void DrawGlassHeap(benchmark::State& state) {
  CompareGlass(state, 20, [](int i) {
    const auto spread = [&](double step) { return 2 * std::fmod(i * step, 1) - 1; };
    OlGeMatrix3d place = OlGeMatrix3d::translation({1.4 * spread(0.8191), 0.8 * spread(0.6710), spread(0.5497)});
    for (int axis = 0; axis < 3; ++axis) place(axis, axis) = 2 + spread(0.3247 + 0.1 * axis);
    return place;
  });
}
LINE("Drawing 1,000 see-through balls in a heap", DrawGlassHeap);

// A board that covers the picture, with a photograph on it: so often that each pixel covers hundreds of its texels, and
// once, a part of it.
void DrawPhotographs(benchmark::State& state) {
  constexpr std::int32_t c_side = 2048;
  GRxImage photograph;
  photograph.SetSize(c_side, c_side);
  std::uint8_t* bytes = photograph.GetPixels();
  for (std::int32_t i = 0; i < 4 * c_side * c_side; ++i) bytes[i] = i % 4 == 3 ? 255 : i * 2654435761u >> 24;
  Window window;
  window.target.SetColor({1, 1, 1, 1});
  window.target.EnableTexture(true, &photograph, false);
  const auto draw = [&](float times) {
    const GRxPoint3f points[] = {{-1.6f, -1, 0}, {1.6f, -1, 0}, {1.6f, 1, 0}, {-1.6f, 1, 0}};
    const std::uint32_t corners[] = {0, 1, 2, 0, 2, 3};
    const GRxTexCoord2 places[] = {{0, 0}, {times, 0}, {times, times}, {0, times}};
    window.target.Clear(GRxBuffer::ColorAndDepth);
    window.target.DrawIndexedMesh(points, corners, {}, {}, places);
    window.target.Finish();
  };
  Compare(
      state, 4, "seeing it from near", [&] { draw(20); }, [&] { draw(0.2f); });
}
LINE("Drawing a photograph on a board, seen from afar", DrawPhotographs);

// Here time is what passes until the picture is there: all cores paint.
void TurnAssembly(benchmark::State& state, double goal, GRxSoftwareTarget::EEdges edges) {
  const InstanceGrid grid(SharedAssembly::Get().grid.parts, 3000);
  GRxDisplay display(CRect(0, 0, 1920, 1080));
  GRxSoftwareTarget target(&display, edges);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(grid.root, &view);
  view.GetCamera().Fit(walk.Bounds(), 1920.0 / 1080);
  double angle = 0;
  const auto frame = [&] {
    TurnCamera(view.GetCamera(), angle += 0.02);
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
    target.Picture();
  };
  CompareSeconds(
      state, goal, "its processor time",
      [&] {
        const auto start = std::chrono::steady_clock::now();
        frame();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
      },
      [&] { return Seconds(frame); });
}
void TurnHard(benchmark::State& state) { TurnAssembly(state, 0.3, GRxSoftwareTarget::Hard); }
void TurnSmooth(benchmark::State& state) { TurnAssembly(state, 0.3, GRxSoftwareTarget::Smooth); }
LINE("Turning 3,000 components at 1920 by 1080, time that passes", TurnHard);
LINE("- with smooth edges", TurnSmooth);

}  // namespace
