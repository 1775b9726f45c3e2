#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"

class DLxBodyDisplayList;
class DLxHLRViewNode;

// Gathers the model bodies of a drawing view, or its reference bodies, in one display list, through which they are
// drawn and picked. They stay the view's, which owns this node too. Never stored.
class KWTG_API DLxHLRRasterNode : public TGxSpatialDLNode {
  RSE_CLASS(DLxHLRRasterNode)
 public:
  DLxHLRRasterNode(RSeRef<DLxHLRViewNode> parent, std::int32_t kind) : m_parent(parent), m_kind(kind) {}

  std::int32_t GetKind() const { return m_kind; }
  void AddBody(RSeRef<DLxBodyDisplayList> body, std::int32_t kind);
  void RemoveAll();
  bool IsPopulated() const { return m_isPopulated; }

  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;  // in the model's space, wherever the context stands
  void Invalidate(bool, std::int32_t) override { m_isBoxValid = false; }
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;
  BBox OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) override;

  // As the view's new content in its retained scene: drawingviews/retained/.
  void OnRender(CRTree& index, TGxDisplayList* list, TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;

 private:
  RSeRef<DLxHLRViewNode> m_parent;
  std::int32_t m_kind;
  bool m_isPopulated = false;
  bool m_isBoxValid = false;
  BBox m_box;
};
