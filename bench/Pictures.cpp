// What the software renderer costs.
#include "bench/Measure.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/GRxGeometryResource.h"

#include <cmath>

namespace {

// A wavy sheet that covers a picture of 1600 by 1000 pixels, five pixels a triangle.
void DrawTriangles(benchmark::State& state) {
  constexpr std::uint32_t c_columns = 500, c_rows = 320;
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> corners;
  for (std::uint32_t i = 0; i <= c_rows; ++i) {
    for (std::uint32_t j = 0; j <= c_columns; ++j) {
      const double x = 3.2 * j / c_columns - 1.6, y = 2.0 * i / c_rows - 1;
      points.emplace_back(OlGePoint3d(x, y, 0.1 * std::sin(9 * x)));
      normals.emplace_back(OlGeVector3d(-0.9 * std::cos(9 * x), 0, 1).normalize());
      const std::uint32_t here = i * (c_columns + 1) + j, below = here + c_columns + 1;
      if (i == c_rows || j == c_columns) continue;
      corners.insert(corners.end(), {here, here + 1, below, here + 1, below + 1, below});
    }
  }

  GRxDisplay display(CRect(0, 0, 1600, 1000));
  GRxSoftwareTarget target(&display);
  GRxWorldCamera camera(3.2, 2);
  camera.SetPositionTargetUpVector({0, 0, 5}, {}, {0, 1, 0});
  camera.SetDepthLimits(-1, -9);
  target.SetCamera(camera);
  target.SetMaterial(GRxMaterial(GRxColor(0.8f, 0.5f, 0.3f, 1)));
  GRxGeometryResource shared(std::make_shared<int>());
  std::int32_t canvas;
  {
    const GRxOpenList list(&target);
    canvas = list.Id();
    target.DrawIndexedMesh(points, corners, normals, {}, {}, 0, -1, &shared);
  }
  Time(state, 64e-3, 1, [&] {
    target.Clear(GRxBuffer::ColorAndDepth);
    target.DrawList(canvas);
  });
}
LINE("Drawing 320,000 shaded triangles of five pixels", DrawTriangles);

}  // namespace
