#pragma once

#include "framework/core/Hook.h"
#include "framework/core/Observing.h"
#include "host/scene/nodes/TGxAttribute.h"
#include "host/scene/nodes/TGxInstanceNode.h"

class RDxRigidSetInstance2;
class SCxInstancePositionOverrideAttribute;
class SCxSketchNode;

// A block placed in a planar sketch, whose child it is. It shows the node of the block's definition, which all
// placements share and none owns. An override may move it in one occurrence alone.
class KWTG_API SCxRigidSetInstanceNode : public Observing<SCxRigidSetInstanceNode, TGxInstanceNode> {
  RSE_CLASS(SCxRigidSetInstanceNode)
 public:
  class Extra;

  SCxRigidSetInstanceNode() = default;
  SCxRigidSetInstanceNode(RSeRef<RDxRigidSetInstance2> instance, const OlGeMatrix3d& matrix);
  explicit SCxRigidSetInstanceNode(const RSeRef<SCxRigidSetInstanceNode>& other);  // shows the same, at its place
  explicit SCxRigidSetInstanceNode(const RSeStream* stream) : Observing(stream) {}
  SCxRigidSetInstanceNode(const SCxRigidSetInstanceNode&) = default;
  SCxRigidSetInstanceNode& operator=(const SCxRigidSetInstanceNode&) = default;
  ~SCxRigidSetInstanceNode() override;

  const RSeRef<RDxRigidSetInstance2>& GetSketchRigidInstance() const { return m_instance; }
  RSeRef<RDxRigidSetInstance2> GetLogical() const { return m_instance; }
  RSeRef<SCxSketchNode> GetParentSketchNode() const { return m_parentSketch; }
  void SetParentSketchNode(RSeRef<SCxSketchNode> parent) { m_parentSketch = parent; }

  void SetPosition(const OlGeMatrix3d& matrix);  // only stores, and only what differs by more than the tolerance

  void GetEditTargetSketchPath(TGxScenePath& path);  // stays as it is while no sketch is edited
  SmartPtr<SCxInstancePositionOverrideAttribute> GetOverrideAttributeFromContext(TGxSceneContext* context);

  void Accept(TGxVisitor* visitor) override;  // whatever its filter says
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;  // an overridden one holds until the next call
  bool IsMatrixContextSensitive() const override { return true; }
  void Destroy(bool) override { TGxInstanceNode::Destroy(false); }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override { return typeid(SCxRigidSetInstanceNode); }
  bool IsVisible(TGxSceneContext* context) override;
  ENodeType NodeType() const override { return RigidSetInstance; }

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;
  RSeRef<RDxRigidSetInstance2> Model() const { return m_instance; }

  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<RDxRigidSetInstance2> m_instance;
  OlGeMatrix3d m_overridden;
  RSeRef<SCxSketchNode> m_parentSketch;  // not stored: the sketch's node tells its children
  std::uint32_t m_nodeId = 0;
};

class KWTG_API SCxRigidSetInstanceNode::Extra
    : public HookChain<SCxRigidSetInstanceNode::Extra, SCxRigidSetInstanceNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void InitializeData(SCxRigidSetInstanceNode*) {}  // of a new node
  virtual void OnInitialize(SCxRigidSetInstanceNode*) {}
  virtual void OnTerminate(SCxRigidSetInstanceNode*) {}
  virtual bool OnEvent(SCxRigidSetInstanceNode*, const RSeEvent*) { return false; }
  virtual void Erased(SCxRigidSetInstanceNode*, void*) {}
  virtual bool IsVisible(SCxRigidSetInstanceNode*, TGxSceneContext*) { return true; }
  virtual void GetEditTargetSketchPath(SCxRigidSetInstanceNode*, TGxScenePath&) {}
};

// Moves the nested block at the end of its path. The transform leads from that block to the frame in which the owner,
// a block further up the path, is placed.
class KWTG_API SCxInstancePositionOverrideAttribute : public TGxOccSpecAttribute {
  RSE_CLASS(SCxInstancePositionOverrideAttribute)
 public:
  SCxInstancePositionOverrideAttribute(RSeRef<SCxRigidSetInstanceNode> owner, const OlGeMatrix3d& transform)
      : m_transform(transform), m_owner(owner) {}
  // Without the other's path and priority.
  SCxInstancePositionOverrideAttribute(const SCxInstancePositionOverrideAttribute& other)
      : SCxInstancePositionOverrideAttribute(other.m_owner, other.m_transform) {}
  explicit SCxInstancePositionOverrideAttribute(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  RSeRef<SCxRigidSetInstanceNode> GetOwnerInstance() const { return m_owner; }
  const OlGeMatrix3d& GetTransform() const { return m_transform; }
  void SetTransform(const OlGeMatrix3d& transform) { m_transform = transform; }

  void AddToDump(CStringArray& lines) override;
  std::uint32_t GetInclusionFilter() override { return c_lastNodeOnly; }

 private:
  OlGeMatrix3d m_transform;
  RSeRef<SCxRigidSetInstanceNode> m_owner;
};
