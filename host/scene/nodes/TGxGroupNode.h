#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

class RSeAddrMap;
class RSeCloneCommander;
class RSeMetaContext;
class UTxResult;

// A node with ordered children. These belong to their segment, not to the group, and may stand in other groups too.
// Children that were deleted are passed over everywhere.
class TGxGroupNode : public TGxSceneNode {
  RSE_CLASS(TGxGroupNode)
 public:
  explicit TGxGroupNode(bool = false) {}
  explicit TGxGroupNode(const RSeStream* stream) : TGxSceneNode(stream) {}
  TGxGroupNode(const TGxGroupNode& other);  // shows the same children
  TGxGroupNode& operator=(const TGxGroupNode& other);

  virtual void AddChild(RSeRef<TGxSceneNode> child);
  void RemoveChild(RSeRef<TGxSceneNode> child);  // wherever it stands; destroys nothing
  void RemoveAllChildren();                      // and destroys them

  // The live list. Whoever changes it here announces it by Invalidate, or puts back what was taken out.
  std::vector<RSeRef<TGxSceneNode>>& GetChildren() { return m_children; }
  const std::vector<RSeRef<TGxSceneNode>>& GetChildren() const { return m_children; }

  // The first child with that id and NodeType(); kind 0 is any. Empty without one.
  RSeRef<TGxSceneNode> FindChildNode(std::uint32_t id, std::int32_t kind) const;

  void Accept(TGxVisitor* visitor) override;
  BBox NetBoundingBox(TGxSceneContext* context) override;
  void FillInstanceScenePath(PassiveOccConstRange& occurrence, TGxScenePath& path) override;
  void FillNodeScenePath(std::uint32_t id, TGxScenePath& path) override;
  void Destroy(bool deep) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void AddToXML(TGxXMLContext* context) const override;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;

 private:
  template <class Ask>
  void ExtendPath(TGxScenePath& path, Ask ask);
  void Link(const RSeRef<TGxSceneNode>& child);  // tells the child that it stands here
  void LinkChildren();

  void FixPtrs(RSeMetaContext& context);
  void SeedPtrs(RSeAddrMap& map, std::uint32_t count);
  UTxResult PostClone(TGxGroupNode* source, RSeCloneCommander* commander);

  std::vector<RSeRef<TGxSceneNode>> m_children;
};
