#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/scene/nodes/TGxGroupNode.h"

class DLxDrawing;
class DLxHLRViewNode;
class TGxCompiledSceneNode;
class TGxRetainedSceneNode;
class TGxSpatialDBBridge;

// A drawing view's tie to a graphics system that retains scenes: it holds the node that keeps the view's bodies there,
// and what that node was last told. Owned by the view; never stored. A copy shares what its source has made.
class KWTG_API DLxHLRRasterNode3D : public TGxGroupNode {
  RSE_CLASS(DLxHLRRasterNode3D)
 public:
  explicit DLxHLRRasterNode3D(RSeRef<DLxHLRViewNode> parent) : m_parent(parent) {}

  void SetParent(RSeRef<DLxHLRViewNode> parent) { m_parent = parent; }

  // --- The scene of a model that is shown from cached graphics -----------------------------------------------------

  RSeRef<TGxGroupNode> GetModelRoot() const { return m_modelRoot; }
  RSeRef<TGxGroupNode> InitializeModelRoot();    // makes one where there is none
  void SetModelRoot(RSeRef<TGxGroupNode> root);  // once one was made here, an empty one changes nothing
  void RemoveAllNodes();
  bool IsValid() const { return m_isValid; }
  void SetValid(bool valid) { m_isValid = valid; }

  void Render(TGxRenderContext*) override {}
  void Select(TGxSelectionContextBase*) override {}
  void RealizeNode(TGxRealizationContext*) override {}
  BBox BoundingBox(TGxSceneContext* context) override;  // only ever grows

  // --- The retained node -------------------------------------------------------------------------------------------

  enum ERetainMode : std::uint8_t {
    Enabled = 0x1,
    HoldsCamera = 0x2,
    CameraHasChanged = 0x4,
    DrawingOptionWasOn = 0x8,
    MatrixHasChanged = 0x10,
    RendersImage = 0x40,  // the view's picture comes from the retained node
  };
  bool IsRetainModeFlagOn(std::uint8_t mask) const { return m_retainMode & mask; }
  void SetRetainModeFlag(std::uint8_t mask, bool on);
  bool EnableRetainedNode() const { return IsRetainModeFlagOn(Enabled); }
  void EnableRetainedNode(bool on) { SetRetainModeFlag(Enabled, on); }
  bool HasRetainedCamera() const { return IsRetainModeFlagOn(HoldsCamera); }
  void HasRetainedCamera(bool has) { SetRetainModeFlag(HoldsCamera, has); }

  // What the node's access flags mean here.
  enum EStatus : std::uint8_t {
    ForcesRealization = 0x8,
    NeedsNoTest = 0x10,
    TracksBodies = 0x20,
    BodiesHaveChanged = 0x40,
    KeepsImage = 0x80,  // goes on to the retained node
  };

  bool CreateRetainedGraphcis(TGxSpatialDBBridge* bridge);
  bool RealizeRetainedGraphcis(RSeRef<DLxDrawing> drawing, TGxSpatialDBBridge* bridge, bool force,
                               TGxCompiledSceneNode* source, TGxRealizationContext* context);
  TGxRetainedSceneNode* GetRetainedSceneNode() const;                 // may be null
  TGxRetainedSceneNode* GetRetainedSceneNodeWithSpatialNode() const;  // null too while it is not enabled
  void DeleteRetainedNode();

  BBox GetRetainedNodeBBox() const;
  void SetRetainedNodeBBox(const BBox& box);
  void SetRetainedNodeCamera(const GRxWorldCamera& camera);
  bool GetRetainedNodeCamera(GRxWorldCamera& camera, OlGeMatrix3d* retainedMatrix, OlGeMatrix3d* modelToView) const;
  void SetModel2ViewMatrix(const OlGeMatrix3d& matrix);
  bool SyncRetainedNodeTransform(const OlGeMatrix3d& placement);  // true when that is news
  void UpdateSpatialDBNodeTransform(const OlGeMatrix3d& before, const OlGeMatrix3d& now);
  void UpdateSpatialDBNodeTransform(const GRxWorldCamera& camera);

 private:
  // A node that was made here, and goes with this one. Copies of it have none.
  class MadeHere {
   public:
    MadeHere() = default;
    MadeHere(const MadeHere&) {}
    MadeHere& operator=(const MadeHere&) { return *this; }
    ~MadeHere() { Reset({}); }
    void Reset(RSeRef<TGxSceneNode> node);

   private:
    RSeRef<TGxSceneNode> m_node;
  };

  RSeRef<DLxHLRViewNode> m_parent;
  bool m_isValid = false;
  bool m_hasMadeModelRoot = false;
  std::uint8_t m_retainMode = Enabled;
  BBox m_box;
  RSeRef<TGxGroupNode> m_modelRoot;
  RSeRef<TGxCompiledSceneNode> m_compiled;
  GRxWorldCamera m_camera{2.0, 2.0};
  OlGeMatrix3d m_modelToView;
  MadeHere m_ownCompiled, m_ownModelRoot;
};
