#pragma once

#include "cachedgraphics/update/KWxCachedGraphicsUpdateHandler.h"

// Updates a cached part: its bodies with their overrides, and its colour.
class KWTG_API PMxCachedGraphicsUpdateHandler : public KWxCachedGraphicsUpdateHandler {
 public:
  PMxCachedGraphicsUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                 const UFRxPassiveOccPath& path, bool full, bool appliesBodyOverrides,
                                 bool appliesDesignView);

 protected:
  bool ResolveLiveNode() override;
  bool PrepareComponent() override;
  bool Finish() override;
  void RefreshNodes() override;
  bool NeedsFullGraphics() override;
  void RefreshBodyNode(const Node& cached, const Node& live) override;

 private:
  WString m_key;  // of the component node
  bool m_wasDeferred = false;
  bool m_appliesBodyOverrides, m_appliesDesignView;
};

// Updates the cached weld beads of an assembly, which have neither overrides nor sketches.
class KWTG_API KWxCachedGraphicsWeldUpdateHandler : public PMxCachedGraphicsUpdateHandler {
 public:
  KWxCachedGraphicsWeldUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                     const UFRxPassiveOccPath& path, bool full)
      : PMxCachedGraphicsUpdateHandler(node, component, path, full, false, false) {}

 protected:
  bool ResolveLiveNode() override;
  bool HasSketches() const override { return false; }
};
