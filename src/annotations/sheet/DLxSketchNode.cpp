/*
 * Draws a sketch, holding back its construction items when only the drawing is to show, and can
 * empty it of children.
 */
#include "annotations/sheet/DLxSketchNode.h"

#include "annotations/sheet/WithheldItems.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/scene/lists/TGxDisplayList.h"

RSE_REGISTER_FIELDS(DLxSketchNode, DLxAnnotationInstanceNode, RSeField(&Self::m_model))
KWTG_HOOK(DLxSketchNode, c_pExtra)

void DLxSketchNode::DestroyAllChildren() {
  // Takes the first child anew each time, because RemoveChild changes the list. The local
  // reference still names the child afterwards, so it can be destroyed; one without a target is
  // removed all the same, which lets the loop end.
  while (!GetChildren().empty()) {
    const RSeRef<TGxSceneNode> child = GetChildren().front();
    RemoveChild(child);
    if (child.HasTarget()) child->Destroy(true);
  }
}

void DLxSketchNode::Render(TGxRenderContext* context) {
  if (!IsVisible()) return;
  WithheldItems construction;
  if (ShowsOnlyTheDrawing(context) && m_displayList.HasTarget()) construction.TakeFrom(*m_displayList.GetTarget());
  // The items taken are held until the method returns, so they are missing while the own list is
  // drawn.
  if (construction.IsEmpty()) Thin::Render(context);
  else RenderOwnList(context);
}

void DLxSketchNode::RealizeNode(TGxRealizationContext* context) { Realize2D(*this, context); }
