/*
 * Makes a work feature's display list on first need and then draws, colours and measures it,
 * leaving the details to the workglyph helpers. RenderPlane and ColorPlane both start with
 * EnsureBuilt, so whichever of them a view calls first triggers Build. PlacedBox only transforms
 * the box it is given and builds nothing.
 */
#include "sketchnodes/work/WorkGlyphNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/nodes/FilledOnce.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "sketchnodes/work/WorkGlyphs.h"

using namespace workglyph;

void WorkGlyphNode::EnsureBuilt(TGxSceneContext* context) {
  // Without a display list m_flags is not touched, so a later call can still build.
  if (m_displayList.HasTarget()) PopulateOnce(m_flags, c_built, [&] { Build(context); });
}

void WorkGlyphNode::StandInFront(std::int32_t depth, std::int32_t priority) {
  PushAttr<KWxUserVisibilityAttr>(*this);
  PushInFront(*m_displayList.GetTarget());
  Push<TGxDepthPriorityPrimAttr>(*m_displayList.GetTarget(), depth, priority);
}

void WorkGlyphNode::RenderPlane(TGxRenderContext* context) {
  EnsureBuilt(context);
  const TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  // A missing context or view counts as not filled.
  const bool isFilled = view && view->IsRenderStyleOn(TGxRenderStyle::Faces);
  DrawPlane(m_displayList, context, isFilled, [&] { TGxDisplayListNode::Render(context); });
}

void WorkGlyphNode::ColorPlane(TGxSceneContext* context, TGxDLNodePrimAttrStack& stack, std::int32_t front,
                               std::int32_t back) {
  EnsureBuilt(context);  // views ask for the colours before they first draw
  auto* fill = ItemAt<TGxDisplayListMesh>(m_displayList, Fill);
  if (fill && context && context->AttributeStack()) ColorPlaneByScheme(stack, fill, front, back);
}

BBox WorkGlyphNode::PlacedBox(const BBox& box, TGxSceneContext* context) const {
  // The context's net transform wins. The list's own transform counts only without a context, and
  // without either the box comes back unchanged.
  if (context) return box.TransformedBy(context->NetXform());
  const OlGeMatrix3d* transform = m_displayList.HasTarget() ? m_displayList->GetTransform() : nullptr;
  return transform ? box.TransformedBy(*transform) : box;
}
