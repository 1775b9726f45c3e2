#pragma once

#include "cachedgraphics/update/KWxCachedGraphicsUpdateHandler.h"

// Updates a cached part: its bodies with their overrides, its colour, and the blocks placed in its sketches.
class KWTG_API PMxCachedGraphicsUpdateHandler : public KWxCachedGraphicsUpdateHandler {
 public:
  PMxCachedGraphicsUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                 const UFRxPassiveOccPath& path, bool full, bool appliesBodyOverrides,
                                 bool appliesDesignView);

 protected:
  bool ResolveLiveNode() override;
  bool PrepareComponent() override;
  bool Finish() override;
  bool CollectChanges() override { return CollectMetadata(); }
  bool CollectMetadata() override;
  void RefreshNodes() override;
  bool NeedsFullGraphics() override;
  bool ApplySketchInstances() override;
  void RemoveStaleSketchInstances() override;
  void RefreshBodyNode(const Node& cached, const Node& live) override;

 private:
  // By paths of ids that alternate: a sketch, a block placed in it, that block's sketch ...
  using SketchInstances = std::map<UFRxPassiveOccPath, CGx::SketchBundle>;

  WString SketchKey(const UFRxPassiveOccPath& inPart) const;
  void LinkSketchInstance(const UFRxPassiveOccPath& inPart, const CGx::SketchBundle& instance);
  void RemoveStaleBlocksAlong(const UFRxPassiveOccPath& inPart);

  WString m_key;  // of the component node
  bool m_wasDeferred = false;
  bool m_appliesBodyOverrides, m_appliesDesignView;
  SketchInstances m_oldSketches, m_newSketches;
};

// Updates the cached weld beads of an assembly, which have neither overrides nor sketches.
class KWTG_API KWxCachedGraphicsWeldUpdateHandler : public PMxCachedGraphicsUpdateHandler {
 public:
  KWxCachedGraphicsWeldUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                     const UFRxPassiveOccPath& path, bool full)
      : PMxCachedGraphicsUpdateHandler(node, component, path, full, false, false) {}

 protected:
  bool ResolveLiveNode() override;
  bool CollectChanges() override { return true; }
};
