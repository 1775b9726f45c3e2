#pragma once

#include "framework/core/Observing.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"

class FWxSceneDoc;
class RDxClientFeature;
class RDxComponent;

// Holds the graphics that a client of the application made for one feature of a component: a custom graphics node for
// each client.
class KWTG_API KWxClientFeatureNode : public Observing<KWxClientFeatureNode, TGxClientGraphicsCollectionNode> {
  RSE_CLASS(KWxClientFeatureNode)
 public:
  class Extra;

  // Both may be empty. The node is visible to the user, and initialised.
  KWxClientFeatureNode(RSeRef<RDxComponent> component, RSeRef<RDxClientFeature> clientFeature);
  explicit KWxClientFeatureNode(const RSeStream* stream) : Observing(stream) {}
  ~KWxClientFeatureNode() override;

  // The application's node for the feature, with its graphics; empty without a hook that makes one.
  static RSeRef<KWxClientFeatureNode> BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                     RSeRef<RDxClientFeature> clientFeature, bool);

  const RSeRef<RDxClientFeature>& GetClientFeature() const { return m_clientFeature; }
  RSeRef<RDxComponent> GetComponent() const { return m_component; }

  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  bool Has2DComponent() const override { return true; }
  const std::type_info& GetTypeId() const override;
  bool PassesVisitFilter(TGxNodeVisitFilter*) override { return true; }
  ENodeType NodeType() const override { return ClientFeature; }

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  const RSeRef<RDxClientFeature>& Model() const { return m_clientFeature; }
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<RDxComponent> m_component;
  RSeRef<RDxClientFeature> m_clientFeature;
  std::uint32_t m_nodeId = 0;
};

class KWTG_API KWxClientFeatureNode::Extra
    : public HookChain<KWxClientFeatureNode::Extra, KWxClientFeatureNode::c_pExtra> {
 public:
  virtual void SetVisible(RSeRef<RDxClientFeature>) {}
  virtual void SetSelector(KWxClientFeatureNode*) {}
  virtual void OnInitialize(KWxClientFeatureNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxClientFeatureNode*, RSeRef<RDxClientFeature>) {}
  virtual bool OnEvent(KWxClientFeatureNode*, const RSeEvent*) { return false; }
  virtual void Erased(KWxClientFeatureNode*, void*) {}
  virtual void UpdateCache(KWxClientFeatureNode*, std::uint32_t) {}
  virtual bool IsTessaly() const { return false; }
  virtual RSeRef<KWxClientFeatureNode> BuildSceneNode(RSeRef<RDxComponent>, FWxSceneDoc*, RSeRef<RDxClientFeature>,
                                                      bool);
  virtual bool GetEditTargetScenePath(TGxScenePath&) const { return false; }
};
