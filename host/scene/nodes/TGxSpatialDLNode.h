#pragma once

#include "host/scene/nodes/TGxDisplayListNode.h"

#include <memory>

class CRTree;
class TGxDisplayListItem;
class TGxGraphicsContext;

// The same for long lists: a spatial index of the items finds what a pick can meet.
class TGxSpatialDLNode : public TGxDisplayListNode {
  RSE_CLASS(TGxSpatialDLNode)
 public:
  explicit TGxSpatialDLNode(bool = false);
  explicit TGxSpatialDLNode(const RSeStream* stream);
  TGxSpatialDLNode(const TGxSpatialDLNode& other);
  TGxSpatialDLNode& operator=(const TGxSpatialDLNode& other);
  ~TGxSpatialDLNode() override;

  void Invalidate(bool deep, std::int32_t code) override;
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;
  void OnSelect(TGxSelectionContextBase* context, TGxDisplayList* list, TGxPrimAttrCtx* attributes) override;

  virtual void OnRender(CRTree& index, TGxDisplayList* list, TGxRenderContext* context, TGxPrimAttrCtx* attributes);
  virtual void OnSelect(TGxSelectionContextBase* context, CRTree* index, TGxPrimAttrCtx* attributes);
  virtual void CheckSpatialDB(TGxGraphicsContext* context, TGxPrimAttrCtx* attributes);  // makes the index current

 protected:
  // Off: the list is walked from end to end. So it is while another list stands in for a draw.
  bool m_useSpatialIndex = true;

 private:
  bool IsIndexCurrent(const TGxDisplayList* list) const;

  std::unique_ptr<CRTree> m_index;                    // null until needed
  std::vector<RSeRef<TGxDisplayListItem>> m_indexed;  // what it was made of; items may die without notice
  bool m_indexHoldsAll = false;                       // false: some items have no lasting box
};
