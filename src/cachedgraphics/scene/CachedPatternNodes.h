#pragma once

#include "cachedgraphics/base/ChildrenById.h"
#include "framework/core/Export.h"

// The structure of a component pattern in a cached scene: a pattern holds its elements, and an element the instances
// and patterns that it repeats. A suppressed element is empty. Never stored.

class KWTG_API AMxCachedGraphicsPatternElementNode : public TGxGroupNode {
  RSE_CLASS(AMxCachedGraphicsPatternElementNode)
 public:
  bool IsCachedNode() const override { return true; }
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

  virtual std::uint32_t GetId() const { return m_id; }  // within its pattern; not the node id
  virtual void SetId(std::uint32_t id);
  virtual bool GenerateCachedBodyNodes();

 private:
  std::uint32_t m_id = 0;
};

class KWTG_API AMxCachedGraphicsPatternNode : public TGxGroupNode {
  RSE_CLASS(AMxCachedGraphicsPatternNode)
 public:
  // Among the children alone; null without. Neither takes longer for thousands of them.
  static AMxCachedGraphicsPatternNode* FindIn(TGxGroupNode& group, std::uint32_t id);
  AMxCachedGraphicsPatternElementNode* FindElement(std::uint32_t id) { return m_elements.Find(*this, id); }

  void AddChild(RSeRef<TGxSceneNode> child) override;
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override;
  bool IsCachedNode() const override { return true; }
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

  virtual bool GenerateCachedBodyNodes();

 private:
  friend AMxCachedGraphicsPatternElementNode;  // tells its id

  std::uint32_t m_nodeId = 0;
  ChildrenById<AMxCachedGraphicsPatternElementNode, &AMxCachedGraphicsPatternElementNode::GetId> m_elements;
};
