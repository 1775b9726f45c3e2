#pragma once

#include "host/scene/nodes/TGxDisplayListNode.h"

#include <memory>

class CRTree;
class TGxGraphicsContext;
class TGxItemIndex;

// A display-list node for long lists: a spatial index of the leaves finds what a pick can meet, with or without a
// selector. Only picks bring the index up to date. Whoever changes items invalidates the node.
class TGxSpatialDLNode : public TGxDisplayListNode {
  RSE_CLASS(TGxSpatialDLNode)
 public:
  explicit TGxSpatialDLNode(bool = false);
  explicit TGxSpatialDLNode(const RSeStream* stream);
  TGxSpatialDLNode(const TGxSpatialDLNode& other);
  TGxSpatialDLNode& operator=(const TGxSpatialDLNode& other);
  ~TGxSpatialDLNode() override;

  void Invalidate(bool deep, std::int32_t code) override;
  void NotifyFilledByDraw();  // items came into being while it was drawn: what was drawn stays, box and index do not
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;
  void OnSelect(TGxSelectionContextBase* context, TGxDisplayList* list, TGxPrimAttrCtx* attributes) override;

  // What the two above come to while the index is in use. The tree is the node's own.
  virtual void OnRender(CRTree& index, TGxDisplayList* list, TGxRenderContext* context, TGxPrimAttrCtx* attributes);
  virtual void OnSelect(TGxSelectionContextBase* context, CRTree* index, TGxPrimAttrCtx* attributes);
  virtual void CheckSpatialDB(TGxGraphicsContext* context, TGxPrimAttrCtx* attributes);  // makes the index current

 protected:
  // Off: the list is walked from end to end. So it is while another list stands in for a draw.
  bool m_useSpatialIndex = true;

 private:
  TGxItemIndex& Index();

  std::unique_ptr<TGxItemIndex> m_index;  // null until needed
};
