#pragma once

#include "pointcloud/z7/PlaneExtractHelper.h"

class TesPointCloudZ7Engine;

// Looks for planes in a cube around the picked point, among what the crops have left of its scan.
class KWTG_API PlaneExtractHelperZ7 : public PlaneExtractHelper {
 public:
  PlaneExtractHelperZ7(KWxPointCloudZ7Node& node, const Z7PickContext& pick)
      : PlaneExtractHelper(pick, c_minimumPlanePoints), m_node(node) {}
  ~PlaneExtractHelperZ7() override;

  LVIPointCloudData* GetPointData() override;

 private:
  static constexpr std::uint64_t c_minimumPlanePoints = 30;

  KWxPointCloudZ7Node& m_node;
  ILVPointDataBuffer* m_buffer = nullptr;  // owned
};

// Takes the plane of the segment under a pixel, where the SDK has divided the scan into segments. A plane is fitted
// once, and kept by the engine object.
class KWTG_API PlaneExtractHelperZ7Segmentation {
 public:
  PlaneExtractHelperZ7Segmentation(TesPointCloudZ7Engine& engine, const Z7PickContext& pick,
                                   const LVIntersectionPixel& pixel)
      : m_engine(engine), m_pick(pick), m_pixel(pixel) {}
  PlaneExtractHelperZ7Segmentation(const PlaneExtractHelperZ7Segmentation&) = delete;
  PlaneExtractHelperZ7Segmentation& operator=(const PlaneExtractHelperZ7Segmentation&) = delete;
  virtual ~PlaneExtractHelperZ7Segmentation();

  // The segment's extent in the local frame. The SDK does not tell it, and without it nothing is extracted.
  void SetSegmentBox(const LVBox& box) { m_segmentBox = box; }

  virtual bool Extract();
  ExtractedPlane& Result() { return m_result; }

 private:
  bool FindPlane();
  bool PassesPick() const;

  TesPointCloudZ7Engine& m_engine;
  const Z7PickContext& m_pick;
  const LVIntersectionPixel& m_pixel;
  LVBox m_segmentBox;
  std::uint32_t m_segment = 0xFFFFFFFF;
  ExtractedPlane m_result;
  ALVRefObject* m_segmentPoints = nullptr;  // counted
};
