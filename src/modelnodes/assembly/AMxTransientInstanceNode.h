#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "host/scene/walk/TGxOccurrenceTree.h"

#include <memory>

// What a preview knows of an AMxCachedGraphicsInstanceNode, which lies in a higher folder.
class KWTG_API CachedBoxSource {
 public:
  virtual void AcceptForBBox(TGxVisitor* visitor) = 0;

 protected:
  ~CachedBoxSource() = default;
};

// The occurrences of one preview, with a spatial database of their own.
class KWTG_API AMxTransientOccurrenceTree : public TGxOccurrenceTree {
  RSE_CLASS(AMxTransientOccurrenceTree)
 public:
  explicit AMxTransientOccurrenceTree(const RSeStream* stream) : TGxOccurrenceTree(stream) {}
  explicit AMxTransientOccurrenceTree(RSeRef<TGxOccurrenceTree> outer);

 private:
  std::unique_ptr<TGxSpatialDBBridge> m_ownBridge;
};

// Has nodes draw without a trace in the picture, so that they are ready for retained drawing. Each group is visited
// once.
class KWTG_API TGxDummyRenderVisitor : public TGxRenderVisitor {
 public:
  TGxDummyRenderVisitor(TGxRenderContext* context, GRxDrawTarget* target);
  TGxDummyRenderVisitor(const TGxDummyRenderVisitor&) = delete;
  ~TGxDummyRenderVisitor() override;

  using TGxRenderVisitor::Visit;
  void Visit(RSeRef<TGxGroupNode> node) override;
};

// Shows a preview, as of a component that is being placed; never stored. What it shows should be a group: it is asked
// to draw and pick by this node, and again by the walk.
class KWTG_API AMxTransientInstanceNode : public TGxInstanceNode {
  RSE_CLASS(AMxTransientInstanceNode)
 public:
  explicit AMxTransientInstanceNode(RSeRef<TGxSceneNode> node) : TGxInstanceNode(node) {}
  explicit AMxTransientInstanceNode(const RSeStream* stream) : TGxInstanceNode(stream) {}

  // The occurrence of the live scene whose retained graphics stand for the preview.
  void AssociatedInstance(RSeRef<TGxInstanceNode> instance, const TGxScenePath& path);
  RSeRef<TGxInstanceNode> AssociatedInstance() const { return m_associated; }
  const TGxScenePath& AssociatedPath() const { return m_associatedPath; }
  void ClearAssociation() { AssociatedInstance({}, {}); }
  bool IsAssociated() const { return m_associated.HasTarget() || !m_associatedPath.Empty(); }

  // The node destroys the tree that it names, built or given. A copy leaves that of its source alone.
  RSeRef<AMxTransientOccurrenceTree>& LocalOccurrenceTree() { return m_tree.ref; }
  void BuildLocalOccurrenceTree(TGxGraphicsContext* graphics, RSeRef<TGxOccurrenceTree> outer);  // unless it has one
  void ClearLocalOccurrenceTree() { m_tree.Clear(); }

  void ClearCachedBBox() { m_box = {}; }  // it is kept while the access flag CachesNetBox is on

  void Accept(TGxVisitor* visitor) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox NetBoundingBox(TGxSceneContext* context) override;

 private:
  void AcceptRetained(TGxVisitor& visitor);
  bool WantsDummyPass() const;
  void RunDummyPass(TGxVisitor& visitor);
  bool AcceptCachedBox(TGxVisitor& visitor);

  struct Tree {
    Tree() = default;
    Tree(const Tree& source) : ref(source.ref), shared(source.ref) {}
    Tree& operator=(const Tree& source);
    ~Tree() { Clear(); }
    void Clear();

    RSeRef<AMxTransientOccurrenceTree> ref;
    RSeRef<AMxTransientOccurrenceTree> shared;  // the source's
  };

  RSeRef<TGxInstanceNode> m_associated;
  TGxScenePath m_associatedPath;
  Tree m_tree;
  BBox m_box;
};
