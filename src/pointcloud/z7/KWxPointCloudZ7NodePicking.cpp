/*
 * Answers a pick on the cloud: the view's camera becomes the SDK's projection, the query is asked
 * for pixels in a small square at the cursor, and the best of them leads to a plane, a point or
 * both. A wanted whole cloud is tried first and ends the pick when hit. Planes come from the
 * scan's segment or, failing that, from the points around the pick, both measured by one
 * Z7PickContext.
 */
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/UTx.h"
#include "pointcloud/base/Saturated.h"
#include "pointcloud/base/ViewPixels.h"
#include "pointcloud/z7/KWxPointCloudZ7Node.h"
#include "pointcloud/z7/PlaneExtractHelperZ7.h"
#include "pointcloud/z7/TesPointCloudZ7Engine.h"

#include <algorithm>
#include <bit>
#include <tuple>

namespace {

// Column by column, as fromColumnMajor reads it: value 6 is row 2 of column 1.
std::array<double, 16> ColumnsOf(const OlGeMatrix3d& matrix) {
  std::array<double, 16> values;
  for (int i = 0; i < 16; ++i) values[i] = matrix(i % 4, i / 4);
  return values;
}

// Our eye looks down its z axis, the SDK's up.
LVCameraProjection ProjectionOf(const TGxSelectionContextBase& context) {
  const TGxGraphicsContext& view = *context.GraphicsContext();
  OlGeMatrix3d projection = view.GetCamera().GetProjectionMatrix();
  OlGeMatrix3d toEye = view.GetCamera().GetViewingMatrix() * context.NetXform();
  // Column 2 of one and row 2 of the other change sign together, so their product stays the same.
  for (int i = 0; i < 4; ++i) projection(i, 2) = -projection(i, 2), toEye(2, i) = -toEye(2, i);

  const CRect pixels = PixelsOf(view);
  return {LVTransform::fromColumnMajor(ColumnsOf(toEye).data()),
          LVProjection::fromColumnMajor(ColumnsOf(projection).data()),
          pixels.Width(),
          pixels.Height(),
          pixels.left,
          pixels.top};
}

// The nearest. At equal depths one in the cursor's row or column wins, and the bytes decide what is left.
const LVIntersectionPixel& BestPixel(const LVBuffer<LVIntersectionPixel>& pixels, std::int32_t x, std::int32_t y) {
  // Needs at least one pixel, as the iterator is dereferenced. For a cursor at (10, 10), a pixel
  // at (10, 13) gives 0 and beats one at (11, 11), which gives 1.
  return *std::ranges::min_element(pixels, {}, [&](const LVIntersectionPixel& pixel) {
    const std::int32_t product = (pixel.x - x) * (pixel.y - y);
    return std::tuple(pixel.depth, product * product, std::bit_cast<std::array<std::int8_t, sizeof pixel>>(pixel));
  });
}

}  // namespace

void KWxPointCloudZ7Node::Select(TGxSelectionContextBase* context) {
  const std::uint32_t wanted = WantedBy(context);
  const Engine engine = wanted && context->GraphicsContext() ? EngineWithScans() : nullptr;
  if (!engine) return;
  double x, y;
  context->PickPosition(x, y);
  const double radius = std::clamp(context->PixelAperture(), 0.0, 4.0);
  const LVCameraProjection projection = ProjectionOf(*context);
  const auto whole = Saturated<std::int32_t>;
  const auto pickSquare = [&](double before, std::int32_t side, LVBuffer<LVIntersectionPixel>* pixels) {
    return engine->Query()->PickPoints(projection, whole(x - before), whole(y - before), side, side, pixels);
  };

  // Without a buffer only the hit counts. A radius of 4 asks for 8 by 8 pixels, from 4 before the
  // cursor.
  if (wanted & ePCFilterWhole && pickSquare(radius, 2 * whole(radius), nullptr))
    return c_pExtra->SelectWhole(this, context);
  if (!(wanted & (ePCFilterPoint | ePCFilterPlane))) return;

  // With a radius of 4, planes look at a square of 4 pixels and points alone at one of 8.
  const std::int32_t side = whole(wanted & ePCFilterPlane ? radius : 2 * radius);
  LVBuffer<LVIntersectionPixel> pixels;
  if (!pickSquare(side / 2, side, &pixels) || pixels.empty()) return;
  const LVIntersectionPixel& best = BestPixel(pixels, whole(x), whole(y));
  // Only an unknown scan stops here; when no plane is found, the point is still reported.
  if (wanted & ePCFilterPlane && !PickPlanes(context, *engine, best)) return;
  if (wanted & ePCFilterPoint) ReportPoint(context, best.point);
}

// False when the pixel is of no known scan. The Shift key passes over the scan's segments.
bool KWxPointCloudZ7Node::PickPlanes(TGxSelectionContextBase* context, TesPointCloudZ7Engine& engine,
                                     const LVIntersectionPixel& pixel) {
  const LVScanInfo* scan = engine.Data().getScanInfo(pixel.scanIndex);
  if (!scan) return false;
  const OlGePoint3d point = pixel.point;
  Z7PickContext pick(this, context, &point);
  // Set before the extractors run, since both ask for the points or segments of this scan.
  pick.scan = scan->id;
  const auto report = [&](ExtractedPlane& found) {
    found.FaceViewer(pick);
    c_pExtra->SelectPlane(this, context, found.plane, found.point, found.extent);
  };

  PlaneExtractHelperZ7Segmentation segment(engine, pick, pixel);
  if (!UTxSharedUtil::IsKeyPressed(UTxSharedUtil::c_shiftKey) && segment.Extract()) report(segment.Result());
  else if (PlaneExtractHelperZ7 extraction(*this, pick); extraction.Extract())
    std::ranges::for_each(extraction.Candidates(), report);
  return true;
}
