#pragma once

#include "framework/core/NotCopied.h"
#include "framework/core/Observing.h"
#include "host/runtime/RSeMigration.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/view/TGxValue.h"
#include "modelnodes/assembly/EditTargetSource.h"

class AMxDOFNode;
class KWxComponentNode;
class RDxComponentInstance;

// Places one component in an assembly: shows the component's node, which the hook sets and all its instances share.
// Stands below the assembly's node, and owns the glyph of its degrees of freedom.
class KWTG_API AMxComponentInstanceNode : public Observing<AMxComponentInstanceNode, TGxInstanceNode>,
                                          public EditTargetSource {
  RSE_CLASS(AMxComponentInstanceNode)
 public:
  class Extra;

  AMxComponentInstanceNode() = default;
  // Its maker calls Initialize with the instance: only then does the hook set what is shown.
  AMxComponentInstanceNode(RSeRef<RDxComponentInstance> instance, RSeRef<AMxDOFNode> freedom,
                           const OlGeMatrix3d& matrix);
  explicit AMxComponentInstanceNode(const RSeStream* stream) : Observing(stream) {}
  AMxComponentInstanceNode(const AMxComponentInstanceNode&) = default;  // names the same glyph, without owning it
  AMxComponentInstanceNode& operator=(const AMxComponentInstanceNode&) = default;
  ~AMxComponentInstanceNode() override;

  RSeRef<RDxComponentInstance> ComponentInstance() const { return m_instance; }
  RSeRef<AMxDOFNode> GetDOFNode() const { return m_freedom; }
  RSeRef<KWxComponentNode> GetComponentNode() const;  // loads it; empty for a gap

  // What occurrence paths call this instance. For the hook to set.
  std::uint32_t GetId() const { return m_id; }
  void SetId(std::uint32_t id) { m_id = id; }

  // --- Where it stands ----------------------------------------------------------------------------------------------
  void SetPosition(const OlGeMatrix3d& matrix);  // undo leaves it, unless RSeTxnMgr::KeepValue says how to go back
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;  // a position override in the context wins
  bool IsMatrixContextSensitive() const override { return true; }
  bool GetEditTargetScenePath(TGxScenePath& path) const override;

  // --- The box of its component, in its own frame. It is stored, so it is known while the component is not loaded ---
  const BBox& CompBoundingBox() const { return m_box; }
  void SetCompBoundingBox(const BBox& box);  // an empty one becomes the origin
  void UpdateBoundingBox();                  // asks the application, when the box is out of date
  void RespondToChange(UFRxNotificationField* change, UFRxNotificationField*) override;

  // --- As a scene node ----------------------------------------------------------------------------------------------
  void Render(TGxRenderContext*) override { UpdateBoundingBox(); }
  void Select(TGxSelectionContextBase*) override {}
  std::uint32_t GetNodeId() const override;
  void FillInstanceScenePath(PassiveOccConstRange& ids, TGxScenePath& path) override;
  void FillNodeScenePath(std::uint32_t id, TGxScenePath& path) override;
  RSeRef<RSeIDed> GetLaterObjectForUFRxMigration() override { return m_instance; }
  const std::type_info& GetTypeId() const override { return typeid(AMxComponentInstanceNode); }
  void Dump_Name(std::list<WString>& names) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToXML(TGxXMLContext* xml) const override;

  // Marks of the hook, shown in dumps.
  TGX_IS(bool, Observing, false)
  TGX_IS(bool, Destroy, false)

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  RSeRef<RDxComponentInstance> Model() const { return m_instance; }
  void ClearCompBoundingBox() { m_box = {}; }

  void Load(RSeStream& stream);
  void LoadMigrate(RSeStream& stream);
  void FixPtrs(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(AMxComponentInstanceNode* target, RSeCloneCommander* commander);

  RSeRef<RDxComponentInstance> m_instance;
  RSeRef<AMxDOFNode> m_freedom;
  NotCopied<RSeRef<AMxDOFNode>> m_ownedFreedom;
  std::uint32_t m_id = 0;
  bool m_isBoxInvalid = false;
  BBox m_box;
};

class KWTG_API AMxComponentInstanceNode::Extra
    : public HookChain<AMxComponentInstanceNode::Extra, AMxComponentInstanceNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }           // only then are boxes of components asked for
  virtual void InitializeData(AMxComponentInstanceNode*) {}  // it is being made, and not initialised yet
  virtual void OnInitialize(AMxComponentInstanceNode*) {}
  virtual void OnTerminate(AMxComponentInstanceNode*) {}
  virtual bool OnEvent(AMxComponentInstanceNode*, const RSeEvent*) { return false; }
  virtual void Erased(AMxComponentInstanceNode*, void*) {}
  virtual bool GetEditTargetScenePath(TGxScenePath&) const { return false; }
  virtual std::uint32_t GetNodeId(const AMxComponentInstanceNode*) const { return 0; }
};

// The node id that an instance node once stored, on its way to the application's "KWxCacheNodeIdMigrator".
class KWTG_API AMxComponentInstanceNodeIdPacket : public RSeMigrationPacket {
 public:
  AMxComponentInstanceNodeIdPacket(const AMxComponentInstanceNode* node, std::uint32_t nodeId)
      : RSeMigrationPacket(node), m_nodeId(nodeId) {}

  std::uint32_t NodeId() const { return m_nodeId; }

 private:
  std::uint32_t m_nodeId;
};
