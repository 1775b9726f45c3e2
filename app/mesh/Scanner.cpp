#include "app/mesh/Scanner.h"

#include "host/framework/IFxMeshUtil.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/modeler/MIxFACET.h"
#include "host/modeler/mix.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Takes the triangles of all faces, each with points of its own.
class Collector : public mix::MixTriMesh {
 public:
  Scan scan;

  void OnBeginFace(const MIxFACE&) override { m_first = static_cast<std::uint32_t>(scan.points.size()); }
  bool OnCounts(std::int32_t, std::int32_t, std::int32_t) override { return true; }
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d&, const OlGePoint2d&) override {
    scan.points.emplace_back(point);
    return index;
  }
  void OnIndex(std::int32_t, std::int32_t, std::int32_t point) override {
    scan.triangles.push_back(m_first + static_cast<std::uint32_t>(point));
  }
  void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
  void OnEndFace() override {}

 private:
  std::uint32_t m_first = 0;
};

// How far a point has moved as the casting cooled; at most 1 along each axis.
OlGeVector3d WarpAt(const OlGePoint3d& p) {
  return {std::sin(0.5 * p.y + 0.3 * p.z + 0.4) * std::cos(0.3 * p.x), std::sin(0.7 * p.x + 0.5) * std::cos(0.4 * p.z),
          std::cos(0.55 * p.x - 0.8) * std::cos(0.45 * p.y + 0.3)};
}

}  // namespace

Scan ScanCasting(const MIxBODY& body, double pitch, double warp) {
  Collector collector;
  mix::MIxFACET faceter(&collector);
  faceter.set_refinement(body, pitch / 20, 15, 0, pitch, true);
  faceter.compute(mix::get_all_faces(body));
  Scan scan = std::move(collector.scan);
  FWxMeshUtil::Get().RemoveDuplicateVertices(scan.points, scan.triangles, IFxMeshUtil::c_usualDecimals);

  for (std::size_t i = 0; i < scan.triangles.size(); i += 3) {
    const OlGePoint3d a = scan.points[scan.triangles[i]];
    const OlGeVector3d ab = OlGePoint3d(scan.points[scan.triangles[i + 1]]) - a;
    const OlGeVector3d ac = OlGePoint3d(scan.points[scan.triangles[i + 2]]) - a;
    scan.colors.push_back(DeviationColor(WarpAt(a + (ab + ac) / 3).dotProduct(ab.crossProduct(ac).normalize())));
  }
  for (GRxPoint3f& point : scan.points) point = GRxPoint3f(OlGePoint3d(point) + WarpAt(point) * warp);
  return scan;
}

GRxColor DeviationColor(double share) {
  GRxColor color{0, 0, 0, 1};
  const auto hue = static_cast<float>((1 - std::clamp(share, -1.0, 1.0)) / 3);
  GRxUtil::HLStoRGB(hue, 0.55f, 0.8f, color.red, color.green, color.blue);
  return color;
}

Scan ScanSheet(double width, double depth, double bulge, std::uint32_t steps) {
  const std::uint32_t row = steps + 1;
  const auto placeOf = [&](std::uint32_t point) {
    return GRxTexCoord2{static_cast<float>(point % row) / static_cast<float>(steps),
                        static_cast<float>(point / row) / static_cast<float>(steps)};
  };
  Scan scan;
  for (std::uint32_t point = 0; point < row * row; ++point) {
    const auto [u, v] = placeOf(point);
    const double height = bulge * std::sin(std::numbers::pi * u) * (0.7 + 0.3 * std::sin(std::numbers::pi * v));
    scan.points.emplace_back(OlGePoint3d(width * u, depth * v, height));
    if (point % row == steps || point / row == steps) continue;
    for (const std::uint32_t step : {0u, 1u, row + 1, 0u, row + 1, row}) {
      scan.triangles.push_back(point + step);
      scan.texCoords.push_back(placeOf(point + step));
    }
  }
  return scan;
}
