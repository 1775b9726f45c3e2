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

  // These tell views of the children that come and go, and nothing else: they never call Invalidate.
  virtual void AddChild(RSeRef<TGxSceneNode> child);
  void RemoveChild(RSeRef<TGxSceneNode> child);  // wherever it stands; destroys nothing
  void RemoveAllChildren();                      // and destroys them

  // Tells nobody, and adds no child twice. For a group that no view shows yet, or that is just being compiled.
  void AppendChildSilently(RSeRef<TGxSceneNode> child);
  void NotifyChildrenChanged();  // those that stay are as they were

  // The live list. Whoever changes it here announces that, or puts back what was taken out. Ask anew after a Destroy.
  std::vector<RSeRef<TGxSceneNode>>& GetChildren() { return m_leaving.empty() ? m_children : CloseGaps(); }
  const std::vector<RSeRef<TGxSceneNode>>& GetChildren() const {
    return const_cast<TGxGroupNode*>(this)->GetChildren();
  }

  // The first child with that id and NodeType(); kind 0 is any. Empty without one.
  RSeRef<TGxSceneNode> FindChildNode(std::uint32_t id, std::int32_t kind) const;

  ESceneRole SceneRole() const override { return ESceneRole::Group; }
  void Accept(TGxVisitor* visitor) override;
  BBox NetBoundingBox(TGxSceneContext* context) override;
  void FillInstanceScenePath(PassiveOccConstRange& occurrence, TGxScenePath& path) override;
  void FillNodeScenePath(std::uint32_t id, TGxScenePath& path) override;
  void Destroy(bool deep) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void AddToXML(TGxXMLContext* context) const override;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;

 private:
  friend class TGxSceneNode;
  void LetGo(const RSeRef<TGxSceneNode>& child);  // it is being destroyed
  std::vector<RSeRef<TGxSceneNode>>& CloseGaps();

  template <class Ask>
  void ExtendPath(TGxScenePath& path, Ask ask);
  void Link(const RSeRef<TGxSceneNode>& child);  // tells the child that it stands here
  void LinkChildren();

  void FixPtrs(RSeMetaContext& context);
  void SeedPtrs(RSeAddrMap& map, std::uint32_t count);
  UTxResult PostClone(TGxGroupNode* source, RSeCloneCommander* commander);

  std::vector<RSeRef<TGxSceneNode>> m_children;
  std::vector<RSeRef<TGxSceneNode>> m_leaving;  // still among them: a thousand that go cost one pass over the list
};
