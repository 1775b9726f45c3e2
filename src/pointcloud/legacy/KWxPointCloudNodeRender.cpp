/*
 * Draws the cloud in blocks of points. DoRender takes them from the cache of cropped points when
 * there is one, and otherwise from a live query that is narrowed by the current crop or the view.
 * Both ways end in Draw, which colors the points for a selection or a preview, packs them in place
 * and hands them to the draw target. Packing spoils the records, so whatever needs whole points
 * has to come before it. The live way also sets the counts from which the number of points to
 * fetch and the density are worked out.
 */
#include "host/graphics/values/GRxPointCloud.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "pointcloud/base/Saturated.h"
#include "pointcloud/base/ViewPixels.h"
#include "pointcloud/legacy/KWxPointCloudNode.h"
#include "pointcloud/legacy/PointCloudEngineScope.h"

#include <cstddef>
#include <cstring>

namespace {

// Draw targets take records without their last word. The points are spoilt.
const void* Compacted(std::span<CellPoint> points) {
  constexpr std::size_t c_drawnBytes = offsetof(CellPoint, region);
  auto* bytes = reinterpret_cast<std::byte*>(points.data());
  // The first record is already in place. Going upward, a record lands at or before its old
  // position and never on one that is still to be moved; old and new position can overlap, hence
  // memmove.
  for (std::size_t i = 1; i < points.size(); ++i) std::memmove(bytes + i * c_drawnBytes, &points[i], c_drawnBytes);
  return bytes;
}

}  // namespace

void KWxPointCloudNode::Render(TGxRenderContext* context) {
  // Comes before drawing, since DrawLive asks SourceFileName for the local copy that this may just
  // have made.
  CachedDataFileIfNecessary();
  DoRender(context);
}

void KWxPointCloudNode::DoRender(TGxRenderContext* context) {
  if (!context || !context->GraphicsContext()) return;
  context->GraphicsContext()->GetDrawTarget()->SetModelingMatrix(context->NetXform());
  const bool isSelected = IsSelectedAt(context->Path());
  if (IsCropped() && !m_croppedCachePath.empty()) DrawCached(*context, isSelected);
  else DrawLive(*context, isSelected);
}

void KWxPointCloudNode::DrawCached(TGxRenderContext& context, bool isSelected) {
  HostFile cache;
  if (!cache.Open(m_croppedCachePath)) return;
  std::vector<CellPoint> block(PointCloudEngineScope::c_smallChunk);
  // The cached points are already cropped and need no further test. If reads fill the block,
  // 12,000 records are drawn as 5,000, 5,000 and 2,000.
  while (const std::uint32_t bytes = cache.Read(block.data(), block.size() * sizeof(CellPoint)))
    Draw(context, std::span(block).first(bytes / sizeof(CellPoint)), isSelected);
}

void KWxPointCloudNode::DrawLive(TGxRenderContext& context, bool isSelected) {
  PointCloudEngineScope engine(SourceFileName(false), PointCloudEngineScope::c_largeChunk);
  const bool isCropped = IsCropped();
  OlGeVector3d offset = engine.DataOffset();
  if (!(isCropped ? StartCropQuery(engine)
                  : engine.StartQuery(GetClientWindowBBox(&context, offset), IsForceDensity())))
    return;

  const PointCloudEngineScope::Counts counts = engine.QueryCounts();
  // Must be set before the loop, because GetVisiblePointsRendering works out the number of points
  // to fetch from these two counts.
  m_firstCount = counts.first, m_secondCount = counts.second;
  m_renderedPoints = 0;
  for (auto chunk = engine.FirstChunk(GetVisiblePointsRendering()); !chunk.empty(); chunk = engine.NextChunk()) {
    // Counts the points as delivered, before crops erase any.
    m_renderedPoints += chunk.size();
    Draw(context, isCropped ? ErasePtsOutsideOfCrops(chunk, offset) : chunk, isSelected);
  }
}

// The current crop narrows the query; all crops then erase from what it delivers.
bool KWxPointCloudNode::StartCropQuery(PointCloudEngineScope& engine) {
  const KWxPointCloudCropFrustum current = GetCropBox(false);
  return current.IsEmpty() ? engine.StartWholeQuery() : engine.StartQuery(current, IsForceDensity());
}

std::uint64_t KWxPointCloudNode::GetVisiblePointsRendering() {
  const auto first = static_cast<double>(m_firstCount), second = static_cast<double>(m_secondCount);
  // While a crop is being placed or the cloud is selected, 1% of the second count is fetched, but
  // at least 500,000: a count of 80,000,000 gives 800,000.
  if (!m_previewBox.IsEmpty() || KWxPointCloudBaseNode::IsWholeSelected())
    return Saturated<std::uint64_t>(std::max(500'000.0, second * 0.01));
  if (m_forcesDensity)
    return m_density > 0 && m_density <= 1 ? Saturated<std::uint64_t>(second * m_density) : m_firstCount;
  // The budget is meant for the first count and is scaled up to the second. A budget of 1,500,000
  // with counts of 3,000,000 and 12,000,000 gives 6,000,000. With a first count of 0 the division
  // is avoided.
  return m_firstCount ? Saturated<std::uint64_t>(static_cast<double>(m_pointBudget) / first * second) : m_pointBudget;
}

void KWxPointCloudNode::Draw(TGxRenderContext& context, std::span<CellPoint> points, bool isSelected) {
  PaintSelected(points, isSelected);
  context.GraphicsContext()->GetDrawTarget()->DrawRawPointCloudBuffer(Compacted(points), points.size(),
                                                                      IsForceDensity() || IsCropped());
}

// All of a selected cloud; while a crop is being placed, what it would remove.
void KWxPointCloudNode::PaintSelected(std::span<CellPoint> points, bool isSelected) {
  KWxPointCloudCropFrustum preview = GetCropBox(true);
  const bool paintsAll = preview.IsEmpty();
  if (paintsAll && !(IsWholeSelected() && isSelected)) return;
  const std::uint32_t color = PointColor(PointColorBytes(SelectionColor()));
  // Preview and points are both in the local frame, so the test needs no offset.
  for (CellPoint& point : points)
    if (paintsAll || !preview.TestPoint(point.x, point.y, point.z)) point.color = color;
}

KWxPointCloudCropFrustum KWxPointCloudNode::GetClientWindowBBox(TGxRenderContext* context, OlGeVector3d& offset) {
  const TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  if (!view) return {};
  const CRect pixels = PixelsOf(*view);
  const auto at = [&](double x, double y, double depth) {
    return view->GetDrawTarget()->DeviceToWorld(OlGePoint2d{x, y}, depth);
  };
  // Device depth runs from 1 at the near end to 0 at the far end; swapping the two would turn the
  // box inside out.
  constexpr double c_close = 1.0, c_far = 0.0;
  KWxPointCloudCropFrustum box;
  box.TopRightClose(at(pixels.right, pixels.top, c_close)), box.TopRightFar(at(pixels.right, pixels.top, c_far));
  box.TopLeftClose(at(pixels.left, pixels.top, c_close)), box.TopLeftFar(at(pixels.left, pixels.top, c_far));
  box.BottomRightClose(at(pixels.right, pixels.bottom, c_close));
  box.BottomRightFar(at(pixels.right, pixels.bottom, c_far));
  box.BottomLeftClose(at(pixels.left, pixels.bottom, c_close)),
      box.BottomLeftFar(at(pixels.left, pixels.bottom, c_far));
  // The order matters: the inverse leads from the world to the local frame, and the offset, which
  // is measured there, then leads to the data frame.
  return box.TransformedBy(context->NetXform().inverse()).Translate(offset);
}
