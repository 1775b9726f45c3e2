#pragma once

#include "framework/outlines/KWxComponentNode.h"
#include "host/framework/model/ModelObjects.h"

class AMxAssemblyFeatureOutline;
class AMxCachedGraphicsInstanceNode;
class AMxComponentInstanceNode;
class AMxConstraintGroupNode;
class RDxAssembly;
class RDxAssemblyFeature;
class RDxPassiveOccPath;

// Stands for an assembly document, whose scene it is the root of. Below it stand instances, patterns of them and the
// glyphs of constraints; on its attribute stack lie the overrides of single occurrences.
class KWTG_API AMxAssmNode : public KWxComponentNode {
  RSE_CLASS(AMxAssmNode)
 public:
  class Extra;

  AMxAssmNode() = default;
  explicit AMxAssmNode(RSeRef<RDxAssembly> assembly);
  explicit AMxAssmNode(const RSeStream* stream) : KWxComponentNode(stream) {}

  RSeRef<RDxAssembly> Logical() const;

  // --- What stands below it; empty without. Paths begin below this node ---------------------------------------------
  RSeRef<AMxComponentInstanceNode> GetInstanceNodeOf(std::uint32_t id);  // of its own, in patterns too
  // As far down as the ids lead, loading the sub-assemblies on the way. `withComponent`: one node further.
  TGxScenePath GetInstanceScenePath(const RDxPassiveOccPath& occurrence, bool withComponent);
  TGxScenePath GetNodeScenePath(std::uint32_t id) override;
  RSeRef<AMxConstraintGroupNode> GetConstraintGroupNode();

  // --- Its own bodies are those that replace bodies of its parts. `surrogate`: as they are while rolled back --------
  void GetBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) override;
  void GetModelerBodies(std::vector<MIxBODY>& bodies) override;
  RSeRef<PMxBodyNode> GetBodyNode(MIxENTITY entity, bool surrogate) override;
  RSeRef<PMxBodyNode> GetBodyNode(std::uint32_t id, bool surrogate) override;
  void GetSimulationBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes);
  void GetWeldBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes);

  // --- Features of the assembly -------------------------------------------------------------------------------------
  AMxAssemblyFeatureOutline* GetAssemblyFeatureOutline(PMxFeatureOutline* member);  // null without
  AMxAssemblyFeatureOutline* GetAssemblyFeatureOutline(RSeRef<RDxAssemblyFeature>) { return nullptr; }
  void InvalidateAssemblyFeatureOutline(RSeRef<RDxAssemblyFeature> feature);

  // --- Rolling back: the hook does it -------------------------------------------------------------------------------
  bool CreateRollBodyNodes(RSeSegment* segment, const BodyDataMap& data, SetOfBodyRefs* bodies,
                           RSeRef<KWxComponentNode>& result) override;
  bool DeleteRollBodyNodes(bool flag) override;
  bool ApplyRollToScene(RSeSegment* segment, RSeRef<KWxComponentNode> rolled, const RSeRef<RDxNode>& model,
                        TGxScenePath path, bool flag) override;
  bool ClearRollFromScene() override;

  // --- As a scene node ----------------------------------------------------------------------------------------------
  void Invalidate(bool deep, std::int32_t code) override;
  bool IsRoot() const override { return true; }
  void OnInitialize(RSeRef<RSeIDed> model) override;
  bool OnEvent(const RSeEvent* event) override;
  void AddToXML(TGxXMLContext* xml) const override;

 protected:
  void SetLogicalComponentInLoad() override;

 private:
  static HookHead<Extra> c_pExtra;

  void InitializeSpecific(RSeRef<RSeIDed> model);
  std::vector<PMxBodyNode*> OverrideBodies(bool surrogate) const;

  // The scene that shows the assembly from its cache. Nobody is told of either.
  RSeRef<AMxCachedGraphicsInstanceNode> DisconnectCachedGraphicsRoot();
  void ReconnectCachedGraphicsRoot(RSeRef<AMxCachedGraphicsInstanceNode> root);

  void BeforeSave(RSeStream& stream);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
};

class KWTG_API AMxAssmNode::Extra : public HookChain<AMxAssmNode::Extra, AMxAssmNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual bool OnEvent(AMxAssmNode*, const RSeEvent*) { return false; }
  virtual void OnInitialize(AMxAssmNode*, RSeRef<RSeIDed>) {}
  virtual void InvalidateAssemblyFeatureOutline(AMxAssmNode*, RSeRef<RDxAssemblyFeature>) {}
  virtual bool CreateRollBodyNodes(AMxAssmNode*, RSeSegment*, const BodyDataMap&, SetOfBodyRefs*,
                                   RSeRef<KWxComponentNode>&) {
    return false;
  }
  virtual bool DeleteRollBodyNodes(AMxAssmNode*, bool) { return false; }
  virtual bool ApplyRollToScene(AMxAssmNode*, RSeSegment*, RSeRef<KWxComponentNode>, const RSeRef<RDxNode>&,
                                TGxScenePath, bool) {
    return false;
  }
  virtual bool ClearRollFromScene(AMxAssmNode*) { return false; }
};
