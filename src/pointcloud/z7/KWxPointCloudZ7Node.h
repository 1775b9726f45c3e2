#pragma once

#include "host/platform/CWnd.h"
#include "host/runtime/RSeAllocator.h"
#include "host/utility/UTxGUID.h"
#include "pointcloud/base/PointCloudNode.h"

#include <map>
#include <memory>

class ILVPointDataBuffer;
class TesPointCloudZ7Engine;
struct LVIntersectionPixel;

// A point cloud that the reality-capture SDK reads: a project of scans and regions, or one scan. The first operation
// that needs the data opens it, in an engine object that stays; the graphics library draws from there, and a thread of
// the SDK brings in finer points meanwhile.
//
// All crops are kept in the local frame. After changing them the application calls UpdateDataTimeStamp.
class KWTG_API KWxPointCloudZ7Node : public PointCloudNode<KWxPointCloudZ7Node> {
  RSE_CLASS(KWxPointCloudZ7Node)
 public:
  class Extra;

  KWxPointCloudZ7Node(RSeRef<KWxComponentNode> component, const WString& fileName);  // transient: of no model object
  KWxPointCloudZ7Node(RSeRef<KWxComponentNode> component, RSeRef<RDxPointCloudHolder> holder);
  explicit KWxPointCloudZ7Node(const RSeStream* stream);
  KWxPointCloudZ7Node(const KWxPointCloudZ7Node&) = delete;
  KWxPointCloudZ7Node& operator=(const KWxPointCloudZ7Node&) = delete;
  ~KWxPointCloudZ7Node() override;

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  bool Has2DComponent() const override { return true; }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

  // --- The data ------------------------------------------------------------------------------------------------------
  BBox BBoxOfPointCloud() override;  // of what is visible and kept; the unit cube without any points
  BBox GetOriginalExtents() override { return KWxPointCloudZ7Node::BBoxOfPointCloud(); }
  double Density() override;
  using PointCloudNode::Density;
  double GetTotalPoints() override;
  double GetUnitsToFeetConversionFactor() override;
  bool IsLVSMissing() override;
  virtual std::uint32_t GetLastRenderedPointCount();
  virtual bool IsOpened();
  virtual bool isFutureFormat();  // written by a newer version
  bool IsIndividualScan();        // no project
  const WString& SourceFileName(bool);

  // The engine object is open or not for its whole life: a file that turns up later is read once it has been freed.
  TesPointCloudZ7Engine* GetPointCloudZ7Engine();  // never null
  void FreePointCloudZ7Engine();
  void FreePointCloudZ7EngineInBulletin();  // so that undo brings it back; not of a transient node
  void UpdateDataTimeStamp();
  void RealizeScanViews();

  // --- How much is drawn ---------------------------------------------------------------------------------------------
  std::uint32_t GetLODReduction() const { return m_lodReduction; }  // from 0 to 10, which is the finest
  void SetLODReduction(std::uint32_t reduction) { m_lodReduction = reduction; }
  std::uint32_t GetMaxLoadedPoints() const { return m_maxLoadedPoints; }
  void SetMaxLoadedPoints(std::uint32_t points) { m_maxLoadedPoints = points; }

  // --- Regions and scans ---------------------------------------------------------------------------------------------
  // False for one that is not known. What is set as a render status is not stored. The null GUID names the region of
  // the points that are in none.
  std::int32_t GetRegionCount();
  bool GetRegionInfo(std::int32_t index, UTxGUID& guid, WString& name);
  bool GetRegionColor(const UTxGUID& region, GRxColor& color);
  bool IsRegionVisible(const UTxGUID& region, bool& visible);
  bool SetRegionVisible(const UTxGUID& region, bool visible);
  bool SetRegionVisibleRenderStatus(const UTxGUID& region, bool visible);  // and ends its highlight
  bool SetRegionHighlightRenderStatus(const UTxGUID& region);

  std::int32_t getScanCount();
  bool GetScanInfo(std::int32_t index, UTxGUID& guid, WString& name);
  bool GetScanFullFileName(const UTxGUID& scan, WString& path);
  bool GetScanOrigin(const UTxGUID& scan, OlGePoint3d& origin);
  bool IsScanVisible(const UTxGUID& scan, bool& visible);
  bool SetScanVisible(const UTxGUID& scan, bool visible);
  bool SetScanVisibleRenderStatus(const UTxGUID& scan, bool visible);  // and ends its highlight
  bool SetScanHighlightRenderStatus(const UTxGUID& scan, bool highlight);

  // The SDK writes a GUID with underscores for its hyphens. The size counts the closing zero.
  static bool Z7Guid2UTxGuid(const char16_t* text, UTxGUID& guid);
  static bool UTxGuid2Z7Guid(const UTxGUID& guid, char16_t* buffer, std::uint32_t size);

  // --- Crops ---------------------------------------------------------------------------------------------------------
  void SetCropBox(KWxPointCloudCropFrustum box, bool preview) override;
  bool IsSpatialFilterEnabled() const { return GetTotalCropCount() > 0; }
  PointCloudFilterResult checkVoxel(const double* low, const double* high);
  ALVSpatialFilter* transformFilter(const double* rowMajor);  // all crops, moved; the caller's

 protected:
  void Init(bool transient);
  bool ComputeBoxImpl(KWxPointCloudCropFrustum& frustum, double& minValue, double& maxValue, OlGePoint3d& minPoint,
                      OlGePoint3d& maxPoint, ToolPlane& plane) override;

 private:
  friend PointCloudNode;
  friend Observing;
  friend class KWxPointCloudAttributes;
  friend class KWxPointCloudQueryThreadObserer;
  friend class PlaneExtractHelperZ7;
  friend class TesPointCloudZ7Engine;
  static HookHead<Extra> c_pExtra;

  using Visibilities = std::map<UTxGUID, bool>;
  using Frustums = std::vector<KWxPointCloudCropFrustum*, RSeAllocator<KWxPointCloudCropFrustum*>>;
  using Engine = std::shared_ptr<TesPointCloudZ7Engine>;

  // Null unless it has scans to show. Whoever calls the hook meanwhile holds it, since the hook may free it.
  Engine EngineWithScans();
  BBox BoxOfPoints(const TGxSceneContext* asker);  // empty where none are visible and kept
  UTxGUID& GetDataTimeStamp() { return m_dataTimeStamp; }

  void RenderPointCloud(TGxRenderContext* context);
  void RenderSelection(TGxRenderContext* context);
  Engine DrawPass(TGxRenderContext& context, bool isSelectionPass);

  // What the user chose replaces `visible`; false when there is no choice.
  bool GetRegionOverrideVisibility(const char16_t* id, bool& visible) const;
  bool GetScanOverrideVisibility(const char16_t* id, bool& visible) const;
  void InitDefaultRegionScanVisibility();
  void SyncAllRegionScanVisibility();
  void SyncAllRegionVisiblity();
  void SyncAllScanVisiblity();
  bool ShowScansAsChosen();  // false without any

  void ConvertFustumsToVector(Frustums& crops);
  ALVSpatialFilter* CreateSpatialFilterByFrustum(KWxPointCloudCropFrustum& frustum, bool withEnds, bool withCrops);
  // Of the one scan or, with null, of those that the project shows. The buffer takes the place of the former one.
  bool GetPointsBySpatialFilter(ALVSpatialFilter* filter, ILVPointDataBuffer*& buffer, const char16_t* scan,
                                double precision, std::uint64_t maxPoints);
  bool PickPlanes(TGxSelectionContextBase* context, TesPointCloudZ7Engine& engine, const LVIntersectionPixel& pixel);

  void Load(RSeStream& stream);
  void LoadMigrate(RSeStream& stream);

  Engine m_engine;  // follows undo and redo
  bool m_isTransient = false;
  UTxGUID m_dataTimeStamp = UTxGUID::New();
  Visibilities m_regionVisibilities, m_scanVisibilities;
  std::uint32_t m_lodReduction = 0;
  std::uint32_t m_maxLoadedPoints = 0;
};

class KWTG_API KWxPointCloudZ7Node::Extra
    : public PointCloudHook<KWxPointCloudZ7Node, KWxPointCloudZ7Node::Extra, KWxPointCloudZ7Node::c_pExtra> {
 public:
  virtual void CleanFilter(KWxPointCloudZ7Node*) {}
  virtual bool IsSelected(const TGxScenePath&) { return false; }
  virtual std::uint32_t GetFilterTypes(TGxSelectionContextBase*) { return 0; }  // bits of EPointCloudFilterType
  // On the SDK's thread: the window in which a cloud was drawn last would now show more of it. Only takes a note, and
  // throws nothing: closing the document waits for it, so it must need no lock that the closing thread holds.
  virtual void InvalidateView(HWND, bool, bool /*transient*/) {}
  virtual bool IsIndividualScan(KWxPointCloudZ7Node*, RSeRef<RSeIDed>) { return false; }
};
