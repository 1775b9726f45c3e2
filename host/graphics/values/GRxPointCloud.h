#pragma once

#include "host/geometry/OlGePoint3d.h"
#include "host/graphics/values/GRxColor.h"
#include "host/utility/WString.h"

#include <cstdint>

class ALVQuery;
class GRxDrawTarget;
class GRxGeometryResource;
class GRxPointCloud;
class ILVQueryObserver;
class TGxScenePath;

// Colours as points have them: opaque, and in bytes with the fractions cut off.
inline GRxColorBGRA32 PointColorBytes(const GRxColor& color) {
  const auto byte = [gdi = color.ToGdi()](int shift) { return static_cast<std::uint8_t>(gdi >> shift); };
  return {byte(16), byte(8), byte(0), 255};
}
inline std::uint32_t PointColor(const GRxColorBGRA32& color) {  // 0xAARRGGBB
  return 0xFF000000 | color.red << 16 | color.green << 8 | color.blue;
}

// How a cloud's points look. A value.
class GRxPointCloudStyle {
 public:
  enum EMode : std::int32_t { Normal = 1, Selection = 2 };
  enum EFlags : std::uint32_t { CropPreview = 1, ProjectFile = 16, Always = 128 };

  void setPointSize(std::int32_t smallest, std::int32_t largest, std::int32_t size) {
    m_smallest = smallest, m_largest = largest, m_size = size;
  }
  std::int32_t GetSmallestPointSize() const { return m_smallest; }  // in pixels
  std::int32_t GetLargestPointSize() const { return m_largest; }
  std::int32_t GetPointSize() const { return m_size; }  // in distances between neighbours
  std::int32_t GetMode() const { return m_mode; }
  void SetMode(std::int32_t mode) { m_mode = mode; }
  std::uint32_t GetFlags() const { return m_flags; }
  void SetFlags(std::uint32_t flags) { m_flags = flags; }
  const GRxColor& GetColor() const { return m_color; }
  void SetColor(const GRxColor& color) { m_color = color; }

 private:
  std::int32_t m_smallest = 1, m_largest = 4, m_size = 1;
  std::int32_t m_mode = Normal;
  std::uint32_t m_flags = Always;
  GRxColor m_color{0, 0, 0, 1};
};

// Told when a query that runs on another thread has more points.
class IQueryThreadObserver {
 public:
  virtual ~IQueryThreadObserver() = default;
  virtual ILVQueryObserver* GetQueryObserver() = 0;
  virtual void AddRef() = 0;
  virtual void Release() = 0;
};

// What a draw target needs to draw one cloud. Valid during that call.
class GRxPointCloudDrawParameters {
 public:
  virtual ~GRxPointCloudDrawParameters() = default;
  virtual ALVQuery* GetQuery() = 0;
  virtual GRxPointCloud* GetPointCloud() = 0;
  virtual IQueryThreadObserver* GetQueryThreadObserver() = 0;
  virtual GRxGeometryResource* GetGeometryResource() = 0;
  virtual bool IsSelectionPass() = 0;
  virtual TGxScenePath* GetScenePath() = 0;  // the same pointer for the same path while the cloud is open
};

// A cloud of scanned points as its node shows it. Counts its users itself, from 0.
class GRxPointCloud {
 public:
  virtual ~GRxPointCloud() = default;
  virtual ALVQuery* GetQuery() = 0;
  virtual GRxPointCloudStyle& GetStyle() = 0;
  virtual std::uint32_t GetScanHighlight(const char16_t* scan) = 0;
  virtual bool IsRegionSlotVisible(std::uint8_t slot) = 0;
  virtual bool IsRegionSlotHighlighted(std::uint8_t slot) = 0;
  virtual GRxColorBGRA32 GetRegionSlotColor(std::uint8_t slot) = 0;
  virtual const WString GetRegionSlotName(std::uint8_t slot) = 0;
  virtual GRxColorBGRA32* GetRegionColors() = 0;  // 64
  virtual OlGeVector3d GetClipCorner(std::uint32_t corner) = 0;
  virtual OlGeVector3d* GetClipCorners() = 0;  // 8
  virtual void AddRef() = 0;
  virtual void Release() = 0;
  virtual bool QueryBoolA() = 0;
  virtual bool QueryBoolB() = 0;
  virtual bool IsPreviewKeepOutside() = 0;
  virtual void GetSelectionColor(GRxColor& color) = 0;
  virtual std::uint32_t GetLevelOfDetail() = 0;  // 0 to 10
  virtual std::uint32_t GetPointBudget() = 0;
  virtual std::uint32_t GetNavigationLevel() = 0;  // 0 to 5
  virtual void SetLastRenderedPointCount(std::uint32_t count) = 0;

  // Draws the points of a query and answers their number. The point cloud engine enters it; null draws none.
  static inline std::uint32_t (*s_draw)(GRxDrawTarget&, GRxPointCloudDrawParameters&) = nullptr;
};
