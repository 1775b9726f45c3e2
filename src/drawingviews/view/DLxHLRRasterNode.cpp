/*
 * Puts a group of bodies into one display list by reference, and answers drawing, picking and
 * bounds through that list. AddBody fills it and RemoveAll empties it, while m_isPopulated tells
 * the owning view whether a refill is due. The box that OnBoundingBox computes is reused until
 * Invalidate is called.
 */
#include "drawingviews/view/DLxHLRRasterNode.h"

#include "drawingviews/view/DLxBodyDisplayList.h"
#include "framework/core/Registry.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

// Not under its base: who looks for nodes with a spatial list passes this one by.
RSE_REGISTER_TRANSIENT(DLxHLRRasterNode, TGxSceneNode)

void DLxHLRRasterNode::AddBody(RSeRef<DLxBodyDisplayList> body, std::int32_t kind) {
  if (!body.GetTarget() || !m_displayList.GetTarget()) return;
  // The id carries the body's kind, by which DLxHLRViewNode::HasBodyDL later tells bodies from
  // other items.
  body->SetId(static_cast<std::uint32_t>(kind));
  m_displayList->AddRemoteItem(body);
  // Reached only when a body really went in: a null body does not make the node count as filled.
  m_isPopulated = true;
}

void DLxHLRRasterNode::RemoveAll() {
  if (TGxDisplayList* list = m_displayList.GetTarget()) list->RemoveAll(false);
  m_isPopulated = false;
}

// The bodies hand their hits to the context themselves.
void DLxHLRRasterNode::Select(TGxSelectionContextBase* context) {
  if (!context || !m_displayList.GetTarget()) return;
  const OlGePoint3d& from = context->PickPoint();
  const TGxGraphicsContext* graphics = context->GraphicsContext();
  // The segment from the pick point along the pick direction serves as the ray. Without a graphics
  // context the attributes are null.
  TGxDLSelectionContext pick(context, graphics ? graphics->GetPrimAttrCtx() : nullptr,
                             OlGeLineSeg3d(from, from + context->PickDirection()), from, context->Aperture());
  OlGePoint3d unused;
  m_displayList->OnQualify(&pick, unused);
}

BBox DLxHLRRasterNode::BoundingBox(TGxSceneContext*) {
  TGxDLContext request(nullptr, nullptr);
  return m_box = m_displayList.GetTarget() ? m_displayList->BoundingBox(&request) : BBox();
}

BBox DLxHLRRasterNode::OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) {
  if (!m_isBoxValid) m_box = TGxSpatialDLNode::OnBoundingBox(context, attributes);
  m_isBoxValid = true;
  return m_box;
}

void DLxHLRRasterNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  TGxDisplayListNode::OnRender(context, attributes);  // past the index: it is no new content
}
