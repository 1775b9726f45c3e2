#pragma once

#include "host/graphics/values/GRxPointCloud.h"
#include "host/pointcloud/capture/ALVQuery.h"
#include "pointcloud/z7/KWxPointCloudSpatialFilter.h"

#include <array>

class KWxPointCloudCropFrustum;
class TGxGraphicsContext;

// What the graphics library asks while it draws a cloud: the style, how each region and scan shows, the box of a crop
// that is being placed, and how many points. Counted; the engine object fills it.
class KWTG_API KWxPointCloudAttributes final : public GRxPointCloud {
 public:
  static constexpr std::uint32_t c_regionSlots = 64;
  enum ERegionStatus : std::uint8_t { Hidden = 0, Highlighted = 128, Visible = 255 };  // the alpha of its colour

  struct ScanEntry {
    WString id;
    std::uint32_t highlight = 0;
    bool visible = false;
  };

  KWxPointCloudAttributes(ALVQuery* query, RSeRef<KWxPointCloudZ7Node> node);
  ~KWxPointCloudAttributes() override;

  // Slots and corners that there are not are hidden, nameless and zero.
  ALVQuery* GetQuery() override { return m_query.get(); }
  GRxPointCloudStyle& GetStyle() override;
  std::uint32_t GetScanHighlight(const char16_t* scan) override;
  bool IsRegionSlotVisible(std::uint8_t slot) override { return StatusOf(slot) != Hidden; }
  bool IsRegionSlotHighlighted(std::uint8_t slot) override { return StatusOf(slot) == Highlighted; }
  GRxColorBGRA32 GetRegionSlotColor(std::uint8_t slot) override;  // that of slot 0 is the colour of selections
  const WString GetRegionSlotName(std::uint8_t slot) override;
  GRxColorBGRA32* GetRegionColors() override { return m_regionColors.data(); }
  OlGeVector3d GetClipCorner(std::uint32_t corner) override;
  OlGeVector3d* GetClipCorners() override { return m_clipCorners.data(); }
  void AddRef() override { ++m_count; }
  void Release() override;
  bool QueryBoolA() override { return false; }
  bool QueryBoolB() override { return true; }
  bool IsPreviewKeepOutside() override;
  void GetSelectionColor(GRxColor& color) override;
  std::uint32_t GetLevelOfDetail() override;  // 0 is the finest
  std::uint32_t GetPointBudget() override;
  std::uint32_t GetNavigationLevel() override { return m_navigationLevel; }
  void SetLastRenderedPointCount(std::uint32_t count) override { m_lastRenderedCount = count; }

  std::uint32_t GetLastRenderedPointCount() const { return m_lastRenderedCount; }
  void SetStyle(const GRxPointCloudStyle& style) { m_style = style; }
  void SetNavigationLevel(const TGxGraphicsContext* view);       // by how fast it draws while it moves
  void SetClipCorners(const KWxPointCloudCropFrustum& preview);  // those of the data's extents when it is empty
  ALVSpatialFilter* SpatialFilter() { return &m_filter; }

  // Identifiers are compared without case.
  ScanEntry* FindScanEntry(UTxLiteralStr id);  // null without
  void SetScanEntry(const ScanEntry& entry);
  std::optional<std::uint8_t> FindRegionSlot(UTxLiteralStr id) const;
  void SetRegionSlot(std::uint32_t slot, const WString& id, GRxColorBGRA32 color, bool visible);
  void SetRegionStatus(std::uint8_t slot, ERegionStatus status) { m_regionColors.at(slot).alpha = status; }

 private:
  std::uint8_t StatusOf(std::uint8_t slot) const { return slot < c_regionSlots ? m_regionColors[slot].alpha : 0; }

  LVAutoPtr<ALVQuery> m_query;
  RSeRef<KWxPointCloudZ7Node> m_node;
  GRxPointCloudStyle m_style;
  std::vector<ScanEntry> m_scans;
  std::array<WString, c_regionSlots> m_regionIds;
  std::array<GRxColorBGRA32, c_regionSlots> m_regionColors;
  std::array<OlGeVector3d, 8> m_clipCorners;  // once around one end of a box, then around the other
  std::array<OlGePoint3d, 8> m_extentsCorners;
  KWxPointCloudSpatialFilter m_filter;
  std::int32_t m_count = 0;
  std::uint32_t m_navigationLevel = 0;
  std::uint32_t m_lastRenderedCount = 0;
};
