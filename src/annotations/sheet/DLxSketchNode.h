#pragma once

#include "annotations/sheet/DLxAnnotationInstanceNode.h"
#include "annotations/sheet/ThinNode.h"

// A sketch of a drawing. Its construction items (SheetItemId) show on the screen only.
class KWTG_API DLxSketchNode : public TypedNode<DLxSketchNode, DLxSketchInstance, DLxAnnotationInstanceNode> {
  KWTG_THIN_NODE(DLxSketchNode)
  ~DLxSketchNode() override { Terminate(); }

  RSeRef<DLxSketchInstance> Logical() const { return m_model; }
  void SetSketch(RSeRef<DLxSketchInstance> sketch) { m_model = sketch; }
  void DestroyAllChildren();

  void Render(TGxRenderContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
};
KWTG_SET_UP_HOOK(DLxSketchNode);
