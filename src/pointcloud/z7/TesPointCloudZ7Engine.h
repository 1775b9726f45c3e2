#pragma once

#include "host/graphics/values/GRxGeometryResource.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "pointcloud/z7/KWxPointCloudAttributes.h"
#include "pointcloud/z7/KWxPointCloudQueryThreadObserer.h"

#include <deque>
#include <map>

// The opened data of a KWxPointCloudZ7Node, with all that drawing and picking keep between frames. It lives outside of
// the document: its node holds it, and the history of transactions while undo or redo has taken it from the node.
//
// Visibility is known three times: as the user chose it, in the node; as render status, in the attributes; and in the
// SDK's query. The last two follow the first whenever the node's time stamp has changed.
class KWTG_API TesPointCloudZ7Engine {
 public:
  explicit TesPointCloudZ7Engine(RSeRef<KWxPointCloudZ7Node> node);
  ~TesPointCloudZ7Engine();
  TesPointCloudZ7Engine(const TesPointCloudZ7Engine&) = delete;
  TesPointCloudZ7Engine& operator=(const TesPointCloudZ7Engine&) = delete;

  RSeRef<KWxPointCloudZ7Node> Node() const { return m_node; }  // empty while it is detached
  void SetNode(RSeRef<KWxPointCloudZ7Node> node);

  ILVData& Data() const { return *m_data; }
  bool HasScans() const { return m_hasScans; }  // and so is open

  // Of the points that are visible and kept; empty without any. A slow disk takes a while to tell: windows do with
  // wider ones until then.
  BBox Extents() const { return m_areExtentsWide ? BoxOf(m_query->GetMeasuredExtents()) : m_extents; }
  const BBox& ExtentsForWindows() const { return m_extents; }
  bool TakeExtents();  // true when windows have others from now on

  // Null unless the data is open.
  ALVQuery* Query() const { return m_query.get(); }
  KWxPointCloudAttributes* Attributes() const { return m_attributes.get(); }
  KWxPointCloudQueryThreadObserer* Observer() const { return m_observer.get(); }
  GRxGeometryResource* GeometryResource() const { return m_geometry.get(); }

  void SyncWithNode();

  // Attributes and query together; false for one that is not known.
  std::optional<std::uint8_t> FindRegionSlot(const UTxGUID& region) const;
  bool SetRegionStatus(const UTxGUID& region, KWxPointCloudAttributes::ERegionStatus status);
  bool SetRegionRenderVisibility(const UTxGUID& region, bool visible);
  KWxPointCloudAttributes::ScanEntry* FindScanEntry(const UTxGUID& scan) const;
  bool SetScanRenderVisibility(const UTxGUID& scan, bool visible);

  TGxScenePath* FindOrAddScenePath(const TGxScenePath& path);  // its own copy, for as long as it lives
  std::map<std::int32_t, OlGePlane>& SegmentPlanes(const WString& scan) { return m_segmentPlanes[scan]; }

 private:
  struct Releases {
    void operator()(auto* counted) const { counted->Release(); }
  };
  template <class T>
  using Counted = std::unique_ptr<T, Releases>;

  void FillScanTable();
  void FillRegionTable();
  void HandOverCrops();
  void ReadExtents();
  static BBox BoxOf(const LVBox& box) { return box.isEmpty() ? BBox() : BBox(box.getMin(), box.getMax()); }

  RSeRef<KWxPointCloudZ7Node> m_node;
  LVAutoPtr<ILVData> m_data;
  LVAutoPtr<ALVQuery> m_query;
  Counted<KWxPointCloudAttributes> m_attributes;
  Counted<KWxPointCloudQueryThreadObserer> m_observer;
  std::unique_ptr<GRxGeometryResource> m_geometry;  // not in the node's segment, which may go first
  BBox m_extents;
  bool m_areExtentsWide = false;
  bool m_hasScans = false;
  std::map<WString, std::map<std::int32_t, OlGePlane>> m_segmentPlanes;  // by scan and segment
  UTxGUID m_dataTimeStamp;
  std::deque<TGxScenePath> m_scenePaths;
};
