#pragma once

#include "cachedgraphics/scene/KWxCachedGraphicsComponentNode.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"

class KWxCachedGraphicsSceneBuilder;
struct TGxCustomNodeIds;

// What mirrors the graphics of clients and the meshes below a cached part. The scene builder makes them all.
//
//   client feature - custom node - display list
//                                - container - custom body
//   mesh group - mesh feature - mesh body (CachedBodyNodes.h)

// Stands for the live group of the same id.
class KWTG_API CachedGroupNode : public KWxCachedGraphicsComponentNode {
 public:
  explicit CachedGroupNode(RSeRef<KWxCachedGraphicsComponentNode> owner) : m_owner(owner) {}

  RSeRef<KWxCachedGraphicsComponentNode> ComponentNode() const { return m_owner; }
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

 private:
  std::uint32_t m_nodeId = 0;
  RSeRef<KWxCachedGraphicsComponentNode> m_owner;
};

// Each of the three levels of client graphics follows its live group, and does nothing for a node that is no group.
// AddNodes mirrors the children that are new, DeleteNodes drops those that the group no longer has, Update makes the
// live leaves the full-graphics nodes of the cached ones. The ids lead to this node; the builder may be null.

class KWTG_API KWxCachedGraphicsClientFeatureNode : public CachedGroupNode {
  RSE_CLASS(KWxCachedGraphicsClientFeatureNode)
 public:
  using CachedGroupNode::CachedGroupNode;
  ENodeType NodeType() const override { return ClientFeature; }
  bool IsVisible(TGxSceneContext* context) override;  // not in the root, whose live node shows beside it

  void AddNodes(KWxCachedGraphicsSceneBuilder* builder, RSeRef<TGxSceneNode> live, TGxCustomNodeIds& ids);
  void DeleteNodes(RSeRef<TGxSceneNode> live);
  using CachedGroupNode::Update;
  void Update(RSeRef<TGxSceneNode> live);
};

class KWTG_API KWxCachedGraphicsCustomNode : public CachedGroupNode {
  RSE_CLASS(KWxCachedGraphicsCustomNode)
 public:
  using CachedGroupNode::CachedGroupNode;
  ENodeType NodeType() const override { return CustomGraphics; }

  // A live child without children of its own is a display list, any other a container.
  void AddNodes(KWxCachedGraphicsSceneBuilder* builder, RSeRef<TGxSceneNode> live, TGxCustomNodeIds& ids);
  void DeleteNodes(RSeRef<TGxSceneNode> live);
  using CachedGroupNode::Update;
  void Update(RSeRef<TGxSceneNode> live);
};

class KWTG_API KWxCachedGraphicsCustomGraphicsGroupDLContainerNode : public CachedGroupNode {
  RSE_CLASS(KWxCachedGraphicsCustomGraphicsGroupDLContainerNode)
 public:
  using CachedGroupNode::CachedGroupNode;
  ENodeType NodeType() const override { return CustomGraphicsGroup; }

  void AddNodes(KWxCachedGraphicsSceneBuilder* builder, RSeRef<TGxSceneNode> live, TGxCustomNodeIds& ids);
  void DeleteNodes(RSeRef<TGxSceneNode> live);
  using CachedGroupNode::Update;
  void Update(RSeRef<TGxSceneNode> live);
};

class KWTG_API KWxCachedGraphicsMeshGroupNode : public CachedGroupNode {
  RSE_CLASS(KWxCachedGraphicsMeshGroupNode)
 public:
  using CachedGroupNode::CachedGroupNode;
  ENodeType NodeType() const override { return MeshGroup; }
};

class KWTG_API KWxCachedGraphicsMeshFeatureNode : public CachedGroupNode {
  RSE_CLASS(KWxCachedGraphicsMeshFeatureNode)
 public:
  using CachedGroupNode::CachedGroupNode;
  ENodeType NodeType() const override { return MeshFeature; }
};

// --- Leaves ----------------------------------------------------------------------------------------------------------

// A cached leaf that knows the component node it belongs to.
class KWTG_API CachedLeafNode : public TGxCachedGraphicsSceneNode {
 public:
  explicit CachedLeafNode(RSeRef<KWxCachedGraphicsComponentNode> owner) : m_owner(owner) {}

  RSeRef<KWxCachedGraphicsComponentNode> ComponentNode() const { return m_owner; }

 protected:
  RSeRef<TGxInstanceNode> ObserverOfOwner() const;  // empty once the owner has gone

 private:
  RSeRef<KWxCachedGraphicsComponentNode> m_owner;
};

class KWTG_API KWxCachedGraphicsCustomBodyNode : public CachedLeafNode {
  RSE_CLASS(KWxCachedGraphicsCustomBodyNode)
 public:
  using CachedLeafNode::CachedLeafNode;
  ENodeType NodeType() const override { return CustomBody; }
  bool IsVisible(TGxSceneContext* context) override;  // in the windows that show its live group
};

class KWTG_API KWxCachedGraphicsCustomGraphicsGroupDLNode : public CachedLeafNode {
  RSE_CLASS(KWxCachedGraphicsCustomGraphicsGroupDLNode)
 public:
  using CachedLeafNode::CachedLeafNode;
  ENodeType NodeType() const override { return CustomGraphicsGroup; }

  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_transform; }
  void SetMatrix(const OlGeMatrix3d& matrix) override { m_transform = matrix; }  // only stores

 private:
  OlGeMatrix3d m_transform;
};
