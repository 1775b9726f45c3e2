#pragma once

#include "cachedgraphics/base/BuilderLink.h"
#include "framework/core/Hook.h"
#include "host/cachedgraphics/UFRxLWNotification.h"
#include "host/runtime/RSeAuxData.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/utility/UFRxPassiveOccPath.h"
#include "modelnodes/assembly/AMxTransientInstanceNode.h"

class AMxCachedGraphicsComponentNode;
class AMxCachedGraphicsInstanceNode;
class FWxSceneDoc;
class KWxCachedGraphicsComponentNode;
class PMxCachedGraphicsPartNode;
class RSeEvent;
class UFRxDocument;

// Through it the light-weight model tells a cached instance what happens to its occurrence.
class KWTG_API AMxCachedGraphicsSceneReactor : public UFRxLWReactor {
 public:
  AMxCachedGraphicsSceneReactor(UFRxInstance* instance, UFRxLWCachedNotificationRecord* record)
      : UFRxLWReactor(instance, record) {}
  void SetNode(AMxCachedGraphicsInstanceNode* node) { m_node = node; }

  bool OnChange() override;
  void OnPreDeactivate() override;
  bool IsSuppressed() override;
  UFRxInstance* Target() const override;  // one that was dropped is found again by the node's path

 private:
  AMxCachedGraphicsInstanceNode* m_node = nullptr;
};

// One occurrence in a cached scene: it places a cached part or assembly node that is its alone, and knows whether that
// is up to date. Never stored.
class KWTG_API AMxCachedGraphicsInstanceNode : public TGxInstanceNode, public CachedBoxSource {
  RSE_CLASS(AMxCachedGraphicsInstanceNode)
 public:
  class Extra;
  static HookHead<Extra> c_pExtra;  // called by the application, never by the node

  // Each may be null or empty.
  AMxCachedGraphicsInstanceNode(UFRxInstance* instance, UFRxLWCachedNotificationRecord* record,
                                RSeRef<TGxSceneNode> instanced);
  ~AMxCachedGraphicsInstanceNode() override;  // leaves its builder's map

  void SetBuilder(KWxCachedGraphicsSceneBuilder* builder);
  AMxCachedGraphicsSceneReactor* GetReactor() { return &m_reactor; }
  std::uint32_t GetId() const { return m_id; }
  const UFRxPassiveOccPath& PassivePath() const { return m_path; }  // from the root, whose own is empty
  void PassivePath(const UFRxPassiveOccPath& path) { m_path = path; }
  UFRxInstance* GetUFRxInstanceByPassivePath() const;
  // For which the instanced node was made; the instance may have come to place another. Null without.
  const UFRxDocument* ShownDocument() const { return m_shownDocument; }
  void ShownDocument(const UFRxDocument* document) { m_shownDocument = document; }
  RSeAuxDataPtr GetCachedAuxData() const { return m_auxData; }
  void SetCachedAuxData(RSeAuxDataPtr data) { m_auxData = std::move(data); }

  // Null when the instanced node is of another class.
  KWxCachedGraphicsComponentNode* InstancedComponent() const;
  AMxCachedGraphicsComponentNode* InstancedAssembly() const;
  PMxCachedGraphicsPartNode* InstancedPart() const;
  // With all below it. A component takes the key along that it shares with this node: the caller registers it again.
  void DestroyInstancedNode();

  void SetPosition(const OlGeMatrix3d& matrix);  // tells views, if it is another
  void SetBoundingBox(const BBox&) {}

  bool IsEdited() const { return m_isEdited; }  // since its last update
  void SetEdited(bool edited) { m_isEdited = edited; }
  bool IsUnresolved() const { return TestSceneFlag(c_unresolved); }  // its document is missing, or it is suppressed
  void SetUnresolvedStatus(bool unresolved) { SetSceneFlag(c_unresolved, unresolved); }
  bool IsPositionOutOfDate() const { return TestSceneFlag(c_positionOutOfDate); }  // an override has gone
  void SetPositionOutOfDate(bool outOfDate) { SetSceneFlag(c_positionOutOfDate, outOfDate); }
  bool IsSuppressed() const { return TestSceneFlag(c_suppressed); }
  void SetSuppressed(bool suppressed) { SetSceneFlag(c_suppressed, suppressed); }

  // From the reactor.
  using TGxInstanceNode::RespondToChange;
  bool RespondToChange();
  void OnPreInstanceDeactivate();

  // Its share of a refresh, which comes to the instances below afterwards.
  bool Update(KWxCachedGraphicsSceneBuilder* builder);
  bool ResolveInstance(KWxCachedGraphicsSceneBuilder* builder);  // shows it, if its document can be had by now

  // Hand the overrides of an instanced assembly to the builder; take over those that concern this occurrence
  // (CachedOverrides.cpp).
  void CollectBodyOverrides(KWxCachedGraphicsSceneBuilder* builder);
  void CollectPositionOverrides(KWxCachedGraphicsSceneBuilder* builder);
  bool UpdatePositionOverrides(KWxCachedGraphicsSceneBuilder* builder);

  void Accept(TGxVisitor* visitor) override;
  void AcceptForBBox(TGxVisitor* visitor) override;  // whatever the filter, and with the node pushed by the caller
  void Render(TGxRenderContext*) override {}
  void Select(TGxSelectionContextBase*) override {}
  BBox BoundingBox(TGxSceneContext*) override { return {}; }
  void FillInstanceScenePath(PassiveOccConstRange& occurrence, TGxScenePath& path) override;
  void Invalidate(bool deep, std::int32_t code) override;  // deep: the instanced node first
  UFRxInstance* GetUFRxInstance() const override { return m_reactor.Target(); }
  bool IsCachedNode() const override { return true; }
  void Dump_Name(std::list<WString>& names) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

  virtual bool OnEvent(const RSeEvent*) { return false; }
  virtual void Erased(void*) {}
  virtual void InvalidateLWRefs();
  virtual bool GenerateCachedBodyNodes();  // from the models, which are loaded, where no cache has them
  virtual bool TransferRecord(UFRxLWCachedNotificationRecord** record) { return m_reactor.TransferRecord(record); }

 protected:
  KWxCachedGraphicsSceneBuilder* Builder() const { return m_builder.Get(); }

 private:
  static constexpr std::uint32_t c_unresolved = 0x4, c_positionOutOfDate = 0x8, c_suppressed = 0x10;

  bool UpdateComponent(bool full);
  bool ShowDocument(KWxCachedGraphicsSceneBuilder& builder, FWxSceneDoc& document, bool fromCache);
  OlGeMatrix3d NetPosition(KWxCachedGraphicsSceneBuilder& builder) const;
  void Reregister(KWxCachedGraphicsSceneBuilder& builder);
  bool ApplyPositionOverrides(const KWxCachedGraphicsSceneBuilder& builder);
  bool HasDirtyChildInstanceAlongPath(KWxCachedGraphicsSceneBuilder* builder, const UFRxPassiveOccPath& path);

  BuilderLink m_builder;
  AMxCachedGraphicsSceneReactor m_reactor;
  UFRxPassiveOccPath m_path;
  std::uint32_t m_id = 0;
  bool m_isEdited = false;
  const UFRxDocument* m_shownDocument = nullptr;
  RSeAuxDataPtr m_auxData;
};

class KWTG_API AMxCachedGraphicsInstanceNode::Extra
    : public HookChain<AMxCachedGraphicsInstanceNode::Extra, AMxCachedGraphicsInstanceNode::c_pExtra> {
 public:
  virtual bool GetEditTargetScenePath(TGxScenePath&) const { return false; }
  virtual void InitializeData(AMxCachedGraphicsInstanceNode*) {}
  virtual void OnInitialize(AMxCachedGraphicsInstanceNode*) {}
  virtual void OnTerminate(AMxCachedGraphicsInstanceNode*) {}
  virtual bool OnEvent(AMxCachedGraphicsInstanceNode*, const RSeEvent*) { return false; }
  virtual void Erased(AMxCachedGraphicsInstanceNode*, void*) {}
  virtual bool IsTessaly() const { return false; }
};

// An occurrence that stands in an element of a pattern.
class KWTG_API AMxCachedGraphicsPatternInstanceNode : public AMxCachedGraphicsInstanceNode {
  RSE_CLASS(AMxCachedGraphicsPatternInstanceNode)
 public:
  using AMxCachedGraphicsInstanceNode::AMxCachedGraphicsInstanceNode;
  ENodeType NodeType() const override { return PatternInstance; }
};

// Places a KWxCachedGraphicsWeldBeadNode.
class KWTG_API KWxCachedGraphicsWeldBeadInstanceNode : public AMxCachedGraphicsInstanceNode {
  RSE_CLASS(KWxCachedGraphicsWeldBeadInstanceNode)
 public:
  using AMxCachedGraphicsInstanceNode::AMxCachedGraphicsInstanceNode;
  bool GenerateCachedBodyNodes() override;
};

// A rigid set in a cached sketch: it places another sketch. It is no occurrence, and has a key of its own.
class KWTG_API SCxCachedGraphicsSketchRigidInstanceNode : public AMxCachedGraphicsInstanceNode {
  RSE_CLASS(SCxCachedGraphicsSketchRigidInstanceNode)
 public:
  SCxCachedGraphicsSketchRigidInstanceNode() : AMxCachedGraphicsInstanceNode(nullptr, nullptr, {}) {}
  ~SCxCachedGraphicsSketchRigidInstanceNode() override;

  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  ENodeType NodeType() const override { return RigidSetInstance; }

  virtual WString PassivePathStr() { return m_key; }
  void PassivePathStr(const WString& key) { m_key = key; }

 private:
  std::uint32_t m_nodeId = 0;
  WString m_key;
};
