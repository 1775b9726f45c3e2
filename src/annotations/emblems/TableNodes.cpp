/*
 * Registers the emblem tables and implements the table that is no emblem. That one leaves its
 * set-up and tear-down to its hook, whose defaults do nothing, and itself only draws and measures.
 */
#include "annotations/emblems/TableNodes.h"

#include "annotations/emblems/EmblemDrawing.h"
#include "framework/core/Registry.h"

KWTG_REGISTER_THIN_EMBLEM(DLxTableNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLxHoleTableNode, DLxTableNode)
KWTG_REGISTER_THIN_EMBLEM(DLxRevisionTableNode, DLxTableNode)

RSE_REGISTER_FIELDS(DUxTableNode, TGxDisplayListNode, RSeField(&Self::m_table))
KWTG_HOOK(DUxTableNode, c_pExtra)

DUxTableNode::~DUxTableNode() { Terminate(); }

void DUxTableNode::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }

void DUxTableNode::OnTerminate() { c_pExtra->OnTerminate(this, m_table); }

const std::type_info& DUxTableNode::GetTypeId() const { return typeid(DUxTableNode); }

void DUxTableNode::Render(TGxRenderContext* context) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  // Must come before the style test, which uses the graphics context. RenderInFront then calls the
  // base class's Render by name, so this method is not entered again.
  if (!graphics) return;
  if (graphics->IsRenderStyleOn(TGxRenderStyle::Faces) || !graphics->GetDrawTarget()->DrawShadedOK())
    RenderInFront(*this, *context, 0.1f);
}

BBox DUxTableNode::OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) {
  // A box from (1, 2, 3) to (4, 5, 6) becomes (1, 2, 0) to (4, 5, 0).
  return BoxOnSheet(TGxDisplayListNode::OnBoundingBox(context, attributes));
}
