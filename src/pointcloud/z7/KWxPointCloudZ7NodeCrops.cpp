// The node's crops as the SDK's filters, and the points that are asked for under them.

#include "pointcloud/z7/KWxPointCloudZ7Node.h"
#include "pointcloud/z7/TesPointCloudZ7Engine.h"

namespace {

// Collects the identifiers of the scans that pass the test, in index order. The walk ends at the
// first index for which the data gives null, so no count is needed.
template <class Test>
std::vector<WString> ScansThat(const ILVData& data, Test test) {
  std::vector<WString> scans;
  for (std::int32_t i = 0; const LVScanInfo* scan = data.getScanInfo(i); ++i)
    if (test(*scan)) scans.push_back(scan->id);
  return scans;
}

}  // namespace

void KWxPointCloudZ7Node::SetCropBox(KWxPointCloudCropFrustum box, bool preview) {
  // Brings the box into the local frame in which crops are kept. If the node's transform shifts by
  // 10 along x, a box at x = 12 is kept at x = 2. The box is a copy, so the caller's stays as it
  // was.
  box.TransformedBy(m_transform.inverse());
  if (!preview) return AddCrop(box);
  // Kept even when there are no scans to show; DrawPass sets the corners again from it.
  m_previewBox = box;
  if (const Engine engine = EngineWithScans()) engine->Attributes()->SetClipCorners(box);
}

// Appends pointers to the node's own crops, which stay valid only while the crop list is not
// changed. An empty crop box is left out, so it restricts nothing.
void KWxPointCloudZ7Node::ConvertFustumsToVector(Frustums& crops) {
  for (KWxPointCloudCropFrustum& crop : m_cropList) crops.push_back(&crop);
  if (!m_cropBox.IsEmpty()) crops.push_back(&m_cropBox);
}

// Combines the answers of all crops. One removal decides at once, and a partial answer is not
// overwritten by a later full one: partial then keep gives partial, partial then remove gives
// remove. Without crops everything is kept.
PointCloudFilterResult KWxPointCloudZ7Node::checkVoxel(const double* low, const double* high) {
  Frustums crops;
  ConvertFustumsToVector(crops);
  PointCloudFilterResult result = ePCFilterKeepAll;
  for (KWxPointCloudCropFrustum* crop : crops) {
    const PointCloudFilterResult own = crop->checkVoxel(low, high);
    if (own == ePCFilterRemoveAll) return own;
    if (own == ePCFilterPartial) result = own;
  }
  return result;
}

ALVSpatialFilter* KWxPointCloudZ7Node::transformFilter(const double* rowMajor) {
  Frustums crops;
  ConvertFustumsToVector(crops);
  // With no crops the set stays empty, but the caller still gets a filter of its own.
  auto* filter = new LVMultiSpatialFilter(LVMultiSpatialFilter::KeptByAll);
  for (KWxPointCloudCropFrustum* crop : crops) filter->addFilter(crop->transformFilter(rowMajor));
  return filter;
}

ALVSpatialFilter* KWxPointCloudZ7Node::CreateSpatialFilterByFrustum(KWxPointCloudCropFrustum& frustum, bool withEnds,
                                                                    bool withCrops) {
  Frustums crops;
  // Without the crops only the given frustum restricts the points; its ends count only if the
  // caller asks for them, while those of the crops always do.
  if (withCrops) ConvertFustumsToVector(crops);
  auto* filter = new LVMultiSpatialFilter(LVMultiSpatialFilter::KeptByAll);
  for (KWxPointCloudCropFrustum* crop : crops) filter->addFilter(crop->ConvertToSpatialFilter(true));
  filter->addFilter(frustum.ConvertToSpatialFilter(withEnds));
  return filter;
}

bool KWxPointCloudZ7Node::ComputeBoxImpl(KWxPointCloudCropFrustum& frustum, double& minValue, double& maxValue,
                                         OlGePoint3d& minPoint, OlGePoint3d& maxPoint, ToolPlane& plane) {
  constexpr std::uint64_t c_mostPoints = 1'000'000;
  const Engine engine = EngineWithScans();
  if (!engine) return false;
  const LVFilterPtr filter(CreateSpatialFilterByFrustum(frustum, false, true));
  const std::vector<WString> scans = ScansThat(engine->Data(), [&](const LVScanInfo& scan) {
    const KWxPointCloudAttributes::ScanEntry* entry = engine->Attributes()->FindScanEntry(scan.id);
    // Goes by the render status in the attributes; a scan that has no entry there counts as shown.
    return !entry || entry->visible;
  });
  ILVPointDataBuffer* buffer = nullptr;
  if (!engine->Data().getPointDataByPercentage(scans, buffer, 1.0, filter.get(), c_mostPoints) || !buffer) return false;

  Extremes extremes{minValue, maxValue, minPoint, maxPoint, plane};
  if (const LVIPointCloudData* data = buffer->GetPointCloudData())
    for (const OlGePoint3d point : data->points) extremes.Add(point);
  // Released only after the loop, which reads the points out of the buffer.
  buffer->release();
  return extremes.hasPoints;
}

bool KWxPointCloudZ7Node::GetPointsBySpatialFilter(ALVSpatialFilter* filter, ILVPointDataBuffer*& buffer,
                                                   const char16_t* scan, double precision, std::uint64_t maxPoints) {
  const Engine engine = EngineWithScans();
  if (!engine) return false;
  // A scan that is named is used whether it is visible or not; only the choice for null looks at
  // visibility, as the data has it.
  const std::vector<WString> scans =
      scan ? std::vector<WString>{scan}
           : ScansThat(engine->Data(), [](const LVScanInfo& info) { return info.visible; });
  ILVPointDataBuffer* found = nullptr;
  if (!engine->Data().getPointDataByPrecision(scans, found, precision, filter, maxPoints) || !found) return false;
  // The former buffer is released only once the new one is there, so after a failure the caller
  // still has the old points.
  if (buffer) buffer->release();
  buffer = found;
  return true;
}
