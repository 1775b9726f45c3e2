#pragma once

#include "annotations/sheet/OptimizedList.h"
#include "framework/core/Observing.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"
#include "modelnodes/assembly/EditTargetSource.h"

// Shows one imported Orla entity, on a sheet or in a model. The hook fills its list. It cannot be cloned.
class KWTG_API KWxOrlaEntityNode : public Observing<KWxOrlaEntityNode, TGxSpatialDLNode>, public EditTargetSource {
  RSE_CLASS(KWxOrlaEntityNode)
 public:
  class Extra;
  enum EOrlaNodeType : std::int32_t { None = 0, OnSheet = 1, InModel = 2 };

  KWxOrlaEntityNode(const RSeRef<RSeIDed>& entity, EOrlaNodeType type);
  explicit KWxOrlaEntityNode(const RSeStream* stream) : Observing(stream) {}
  ~KWxOrlaEntityNode() override;

  RSeRef<RSeIDed> Logical() const { return m_logical; }
  EOrlaNodeType GetOrlaNodeType() const { return m_eNodeType; }
  RSeRef<TGxDisplayList> GetOptimizedDL() const { return m_optimizedDL.Get(); }

  // The place that the list has in it already, which a position override therefore takes out. Moves nothing.
  void SetTransform(const OlGeMatrix3d& transform) { m_transform = transform; }

  void SetUpNodeVisibilityAttribute();
  bool GetEditTargetScenePath(TGxScenePath& path) const override;

  void Render(TGxRenderContext* context) override;
  void FillNodeScenePath(std::uint32_t id, TGxScenePath& path) override;
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  void Invalidate(bool deep, std::int32_t code) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;
  const std::type_info& GetTypeId() const override { return typeid(KWxOrlaEntityNode); }
  bool IsVisible(TGxSceneContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  ENodeType NodeType() const override { return OrlaEntity; }
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

  // On a sheet it is in the node's own frame: nothing above may move such a node.
  BBox OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) override;

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  void DrawOptimized(TGxRenderContext* context);
  void DrawOwnList(TGxRenderContext* context);
  void DrawByType(TGxRenderContext* context);

  void Load(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(KWxOrlaEntityNode* clone, RSeCloneCommander* commander);

  RSeRef<RSeIDed> m_logical;
  OptimizedList m_optimizedDL;
  BBox m_bbox;
  bool m_bBoxValid = false;  // on a sheet only
  EOrlaNodeType m_eNodeType = None;
  OlGeMatrix3d m_transform;
  std::uint32_t m_nodeId = 0;
  OlGeMatrix3d m_overridden;  // what Matrix last answered under an override
};

class KWTG_API KWxOrlaEntityNode::Extra
    : public HookChain<KWxOrlaEntityNode::Extra, KWxOrlaEntityNode::c_pExtra, true> {
 public:
  using HookChain::HookChain;

  virtual void SetSelector(KWxOrlaEntityNode*) {}
  virtual void OnInitialize(KWxOrlaEntityNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxOrlaEntityNode*) {}
  virtual void AddToScene(KWxOrlaEntityNode*, RSeRef<RSeIDed>) {}
  virtual bool IsTessaly() const { return false; }
  virtual void SetUpAttributes(KWxOrlaEntityNode*, const RSeRef<RSeIDed>&) {}
  // Gives all items the fonts of the drawing, or of the model.
  virtual void TranslateAttributes(KWxOrlaEntityNode* node, TGxSceneContext* context, TGxDLNodePrimAttrStack* stack);
  virtual bool OnEvent(KWxOrlaEntityNode*, const RSeEvent*) { return false; }
  virtual void Erased(KWxOrlaEntityNode*, void*) {}
  virtual void SetUpNodeVisibilityAttribute(KWxOrlaEntityNode*, const RSeRef<RSeIDed>&) {}
  virtual void InitializeData(KWxOrlaEntityNode*) {}
  virtual bool GetEditTargetScenePath(const KWxOrlaEntityNode*, TGxScenePath&) { return false; }
  virtual void UpdateCache(KWxOrlaEntityNode*, std::uint32_t) {}
};
