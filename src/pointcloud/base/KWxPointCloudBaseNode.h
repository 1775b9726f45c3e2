#pragma once

#include "host/scene/nodes/TGxSceneNode.h"
#include "host/utility/UTxResult.h"
#include "pointcloud/base/KWxPointCloudCropFrustum.h"

#include <optional>
#include <utility>

struct GRxColor;
class KWxComponentNode;
class RDxPointCloudHolder;

// The signed value of a point is a x + b y + c z + d.
struct ToolPlane {
  double a = 0, b = 0, c = 0, d = 0;
  double Value(const OlGePoint3d& point) const { return a * point.x + b * point.y + c * point.z + d; }
};

// What the nodes of both point-cloud engines share: the source file, its place in the model, the crops and what is
// selected. It draws and picks nothing itself.
//
// Points are drawn in the local frame, under the node's transform. Boxes come from the application in the model frame;
// the derived node decides in which frame it keeps them.
class KWTG_API KWxPointCloudBaseNode : public TGxSceneNode {
  RSE_CLASS(KWxPointCloudBaseNode)
 public:
  // What a selection is of; also the bits of what a pick asks for.
  enum EPointCloudFilterType : std::int32_t {
    ePCFilterNone = 0,
    ePCFilterPoint = 1,
    ePCFilterPlane = 2,
    ePCFilterWhole = 4,
  };

  struct KWTG_API CountedSel {
    virtual ~CountedSel() = default;
    CountedSel() = default;
    CountedSel(const CountedSel&) = default;
    CountedSel& operator=(const CountedSel&) = default;

    std::uint32_t count = 0;
  };

  // None of them initialises the node.
  KWxPointCloudBaseNode() = default;
  KWxPointCloudBaseNode(RSeRef<KWxComponentNode> component, const WString& fileName);
  KWxPointCloudBaseNode(RSeRef<KWxComponentNode> component, RSeRef<RDxPointCloudHolder> holder);
  explicit KWxPointCloudBaseNode(const RSeStream* stream) : TGxSceneNode(stream) {}

  void Render(TGxRenderContext*) override {}
  void Select(TGxSelectionContextBase*) override {}
  BBox BoundingBox(TGxSceneContext*) override { return {}; }
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  ENodeType NodeType() const override { return PointCloud; }

  // Counts one selection more; ePCFilterNone counts one less and, with `clean`, cleans the filter after the last.
  virtual void SetSelType(EPointCloudFilterType type, bool clean);
  virtual void RestoreSelStatus();
  virtual std::int32_t IsWholeSelected() { return m_wholeSelections.count > 0; }

  virtual void SetTransform(const OlGeMatrix3d&) {}
  virtual void SetTransformWithoutNotifyChange(const OlGeMatrix3d&) {}
  virtual BBox BBoxOfPointCloud() { return {}; }  // both in the local frame
  virtual BBox GetOriginalExtents() { return {}; }
  virtual RSeRef<RDxPointCloudHolder> GetPointCloudHolder() { return m_holder; }
  virtual RSeRef<KWxComponentNode> GetCompNode() { return m_component; }
  virtual bool IsVisible() { return false; }
  using TGxSceneNode::IsVisible;

  // Changing crops tells nobody: afterwards the application invalidates the node, for its box.
  virtual KWxPointCloudCropFrustum GetCropBox(bool preview) { return preview ? m_previewBox : m_cropBox; }
  virtual bool IsCropped() const;
  // Fits a box to the points above and below the rectangle of the tool's x and y axes. False when there are none.
  virtual bool ComputeBox(const OlGeMatrix3d& tool, const OlGeMatrix3d&, OlGeMatrix3d& box);
  virtual void ClearCrop();  // all but the preview
  virtual void SetCropBox(KWxPointCloudCropFrustum, bool /*preview*/) {}
  virtual bool ProduceCroppedCache() { return true; }

  virtual double Density() { return 1.0; }  // the share of the points that was drawn
  virtual void Density(double) {}
  virtual void SetForceDensity(bool) {}
  virtual bool IsForceDensity() const { return false; }
  virtual double GetTotalPoints() { return 1.0; }
  virtual double GetUnitsToFeetConversionFactor() { return 0.0; }
  virtual bool IsLVSMissing() { return false; }  // a scan of the project is

  // Stored. Where the file was found instead, and whether it is missing today, hold for this session. True: the points
  // come from another file than before.
  bool SetSourceFileName(const WString& fileName, const WString& foundAs = {}) {
    m_attachedFileName = fileName;
    const WString& source = foundAs.empty() ? fileName : foundAs;
    return std::exchange(m_sourceFileName, source) != source;
  }
  WString StoredFileName() const { return m_attachedFileName.empty() ? m_sourceFileName : m_attachedFileName; }
  void SetSourceMissing(bool missing) { m_isSourceMissing = missing, m_isMissingToday.reset(); }
  void SetMissingToday(bool missing) { m_isMissingToday = missing; }
  bool IsSourceMissing() const { return m_isMissingToday.value_or(m_isSourceMissing); }

  OlGePoint3d SelectedPt() const { return m_selectedPoint; }  // picked last; in the local frame
  void SelectedPt(OlGePoint3d point) { m_selectedPoint = point; }

  // The earlier crops, oldest first, then the current one unless it is empty.
  std::int32_t GetTotalCropCount() const;
  bool GetCropFrustum(std::int32_t index, KWxPointCloudCropFrustum& crop) const;

 protected:
  virtual void CleanFilter() {}
  // Of the points in the frustum that survive the crops, those with the least and the greatest value on the plane; all
  // in the local frame. False when there are none.
  virtual bool ComputeBoxImpl(KWxPointCloudCropFrustum& /*frustum*/, double& /*minValue*/, double& /*maxValue*/,
                              OlGePoint3d& /*minPoint*/, OlGePoint3d& /*maxPoint*/, ToolPlane&) {
    return false;
  }

  // What the crops leave of the box between two corners, which are in their frame.
  BBox CalcBoundingBoxAfterCrop(OlGePoint3d& low, OlGePoint3d& high);
  // What lies within so many pixels of the cursor, in the local frame moved by the offset.
  KWxPointCloudCropFrustum GetCursorHoverBox(TGxSelectionContextBase* context, std::int32_t radius,
                                             OlGeVector3d offset);

  // --- For the nodes of both engines ---------------------------------------------------------------------------------
  // The running answer of ComputeBoxImpl.
  struct Extremes {
    double &minValue, &maxValue;
    OlGePoint3d &minPoint, &maxPoint;
    const ToolPlane& plane;
    bool hasPoints = false;

    void Add(const OlGePoint3d& point);  // passes over (0, 0, 0), which is no point
  };

  void PushVisibilityAttr();
  void ResetPlacement();  // as of a node that stands for no model object
  void AddCrop(const KWxPointCloudCropFrustum& crop);
  bool DoesSourceExist() const;
  void LoadCrops(RSeStream& stream);
  static const GRxColor& SelectionColor();

  RSeRef<RDxPointCloudHolder> m_holder;
  RSeRef<KWxComponentNode> m_component;
  OlGeMatrix3d m_transform;
  WString m_sourceFileName;
  bool m_isSourceMissing = false;
  std::uint32_t m_nodeId = 0;
  KWxPointCloudCropFrustum m_cropBox;
  std::vector<KWxPointCloudCropFrustum> m_cropList;
  KWxPointCloudCropFrustum m_previewBox;  // of a crop that is being placed

 private:
  void SaveCrops(RSeStream& stream);
  UTxResult CloneCrops(KWxPointCloudBaseNode* target, RSeCloneCommander* commander);

  WString m_attachedFileName;  // empty until the application has named the source
  std::optional<bool> m_isMissingToday;
  CountedSel m_wholeSelections, m_pointSelections, m_planeSelections;
  OlGePoint3d m_selectedPoint;
};
