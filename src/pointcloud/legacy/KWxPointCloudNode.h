#pragma once

#include "host/pointcloud/cells/OlPointFile.h"
#include "pointcloud/base/PointCloudNode.h"

#include <span>

class HostFile;
class PointCloudEngineScope;

// A point cloud that the older engine reads. It keeps nothing open: each operation opens the file for itself, and each
// frame streams its points from there or, once it is cropped, from a cache file of what the crops left.
//
// The engine's data frame is the local frame plus the cloud's offset. Crops are kept in the data frame, the preview in
// the local one.
class KWTG_API KWxPointCloudNode : public PointCloudNode<KWxPointCloudNode> {
  RSE_CLASS(KWxPointCloudNode)
 public:
  class Extra;

  KWxPointCloudNode(RSeRef<KWxComponentNode> component, const WString& fileName);  // stands for no model object
  KWxPointCloudNode(RSeRef<KWxComponentNode> component, RSeRef<RDxPointCloudHolder> holder);
  explicit KWxPointCloudNode(const RSeStream* stream) : PointCloudNode(stream) {}
  KWxPointCloudNode(const KWxPointCloudNode&) = default;
  KWxPointCloudNode& operator=(const KWxPointCloudNode&) = default;
  ~KWxPointCloudNode() override;

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  bool Has2DComponent() const override { return !m_forcesDensity; }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;
  void SetVisibility(bool visible);

  // The unit cube when the file does not open.
  BBox BBoxOfPointCloud() override;
  BBox GetOriginalExtents() override;
  double GetTotalPoints() override;
  double GetUnitsToFeetConversionFactor() override;
  OlGeVector3d GetPointCloudDataOffset();

  // A cache that was produced before goes on being drawn until the next one is.
  void SetCropBox(KWxPointCloudCropFrustum box, bool preview) override;
  bool ProduceCroppedCache() override;  // false: the node is drawn from its source
  const WString& CroppedCachePath() const { return m_croppedCachePath; }

  // A forced density is the share of the whole cloud that is drawn, in place of the budget for what is in view.
  double Density() override;
  void Density(double density) override { m_density = density; }
  void SetForceDensity(bool force) override { m_forcesDensity = force; }
  bool IsForceDensity() const override { return m_forcesDensity; }

  const WString& SourceFileName(bool raw);  // unless raw, the local copy when there is one
  void CachedDataFileIfNecessary();         // makes that copy, if the engine wants one

  // What the view shows, in the local frame moved by the offset.
  KWxPointCloudCropFrustum GetClientWindowBBox(TGxRenderContext* context, OlGeVector3d& offset);

 protected:
  bool ComputeBoxImpl(KWxPointCloudCropFrustum& frustum, double& minValue, double& maxValue, OlGePoint3d& minPoint,
                      OlGePoint3d& maxPoint, ToolPlane& plane) override;

 private:
  friend PointCloudNode;
  friend Observing;
  static HookHead<Extra> c_pExtra;

  void Init(bool fresh);
  void UpdateCachedData();
  WString& LocalCopyPath();
  std::optional<BBox> Extents(bool afterCrops);  // none when the file does not open; empty where no points are left
  BBox BoxOfPoints(const TGxSceneContext*) { return Extents(true).value_or(BBox()); }

  void DoRender(TGxRenderContext* context);
  void DrawCached(TGxRenderContext& context, bool isSelected);
  void DrawLive(TGxRenderContext& context, bool isSelected);
  void Draw(TGxRenderContext& context, std::span<CellPoint> points, bool isSelected);
  void PaintSelected(std::span<CellPoint> points, bool isSelected);
  std::uint64_t GetVisiblePointsRendering();

  bool StartCropQuery(PointCloudEngineScope& engine);
  // Answers those that are left. The offset is that of their data.
  std::span<CellPoint> ErasePtsOutsideOfCrops(std::span<CellPoint> points, const OlGeVector3d& offset);
  bool WriteCroppedPoints(HostFile& cache);

  void Load(RSeStream& stream);
  void LoadMigrate(RSeStream& stream);
  void FixPtrsMigrate(RSeMetaContext& context);
  std::uint64_t StoredSecondCount() const { return IsCropped() ? m_secondCount : 0; }
  std::uint64_t StoredFirstCount() const { return IsCropped() ? m_firstCount : 0; }

  double m_density = 0;
  OlGePoint3d m_reservedPoint;  // only stored
  bool m_forcesDensity = false;
  std::uint64_t m_secondCount = 0, m_firstCount = 0;  // of the last query, which a view narrows unless crops do
  std::uint64_t m_pointBudget = 2'000'000;            // unless Init sets it
  std::uint64_t m_renderedPoints = 0;
  WString m_localCopyPath, m_croppedCachePath;  // empty without
  WString m_copiedSource;                       // that the local copy is of
};

class KWTG_API KWxPointCloudNode::Extra
    : public PointCloudHook<KWxPointCloudNode, KWxPointCloudNode::Extra, KWxPointCloudNode::c_pExtra> {
 public:
  virtual std::uint32_t GetFilterTypes(TGxSelectionContextBase*) { return 0; }  // bits of EPointCloudFilterType
  virtual void CleanFilter(KWxPointCloudNode*) {}
  virtual bool IsSelected(const TGxScenePath&) { return false; }
};
