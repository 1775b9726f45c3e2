/*
 * Defines the kinds of 3D annotations and the composite that groups several of them. The kinds
 * share one pattern from the macro and leave filling and drawing to FilledByHook and their hooks;
 * free text also computes a box of its own. The composite has no such layer, so it forwards
 * picking, text styles and population to its hook itself.
 */
#include "annotations/spatial/AnnotationNodes.h"

#include "framework/core/Registry.h"
#include "host/scene/lists/TGxDLContext.h"

// The mask list is put in place before Initialize, so whatever initialisation calls finds it
// there. The stream constructor does neither step; PostRestore initialises a loaded node.
#define ANNOTATION(T, ParentClass)                                      \
  RSE_REGISTER_PLAIN(T, ParentClass)                                    \
  KWTG_HOOK(T, c_pExtra)                                                \
  T::T(RSeRef<DUx3DAnnotation> annotation) : FilledByHook(annotation) { \
    UseMaskList();                                                      \
    Initialize(annotation);                                             \
  }                                                                     \
  T::~T() { Terminate(); }

ANNOTATION(KWx3daChamferNoteNode, KWx3DNoteNode)
ANNOTATION(KWx3daHoleNoteNode, KWx3DNoteNode)
ANNOTATION(KWx3daThreadNoteNode, KWx3DNoteNode)
ANNOTATION(KWx3daAngDimNode, KWx3DDimensionNode)
ANNOTATION(KWx3daDiaDimNode, KWx3DDimensionNode)
ANNOTATION(KWx3daLinDimNode, KWx3DDimensionNode)
ANNOTATION(KWx3daRadDimNode, KWx3DDimensionNode)
ANNOTATION(KWx3daDatumIdNode, KWx3DSymbolNode)
ANNOTATION(KWx3daGDTNode, KWx3DSymbolNode)
ANNOTATION(KWx3daSurfTxtNode, KWx3DSymbolNode)
ANNOTATION(KWx3daLeaderTextNode, KWx3DSymbolNode)
ANNOTATION(KWx3daTextNode, KWx3DSymbolNode)

BBox KWx3daTextNode::OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) {
  const TGxDisplayList* list = m_displayList.GetTarget();
  if (!list) return {};
  TGxDLContext request(context ? context->GraphicsContext() : nullptr, attributes);
  BBox box;
  for (std::int32_t i = 0; i < list->Size(); ++i) {
    TGxDisplayListItem* item = list->GetItem(i).GetTarget();
    if (!item) continue;
    // Each item is asked, even one whose box is then dropped, because the asking itself has an
    // effect.
    const BBox asked = item->BoundingBox(&request);  // by which a view learns what is fixed to its window
    if (!item->FindAttribute(TGxPrimitiveAttrType::ScreenSpace)) box.Extend(asked);
  }
  const OlGeMatrix3d& net = context ? context->NetXform() : OlGeMatrix3d::kIdentity;
  // The items' boxes are in the list's coordinates, so the list's transform, if it has one, is
  // combined with the context's.
  return box.TransformedBy(list->GetTransform() ? net * *list->GetTransform() : net);
}

// --- Composite -------------------------------------------------------------------------------------------------------

RSE_REGISTER_PLAIN(KWx3daCompositeNode, KWx3DAnnotationNode)
KWTG_HOOK(KWx3daCompositeNode, c_pExtra)

KWx3daCompositeNode::KWx3daCompositeNode(RSeRef<DUx3DAnnotation> annotation) : KWx3DAnnotationNode(annotation) {
  Initialize(annotation);
}

KWx3daCompositeNode::~KWx3daCompositeNode() { Terminate(); }

void KWx3daCompositeNode::Select(TGxSelectionContextBase* context) {
  // The selector lasts for one pick: the hook sets it, the base picks with it, and the last line
  // clears it.
  c_pExtra->SetSelector(*this);
  TGxDisplayListNode::Select(context);
  SetSelector(nullptr);
}

void KWx3daCompositeNode::Invalidate(bool deep, std::int32_t code) {
  // Only marks the list as stale; nothing here fills it again until PopulateDL is called.
  m_isListValid = false;
  KWx3DAnnotationNode::Invalidate(deep, code);
}

void KWx3daCompositeNode::OnTranslateAttributes(TGxSceneContext*, TGxDLNodePrimAttrStack*) {
  c_pExtra->SetTextStyleManagerAttribute(*this);
}

void KWx3daCompositeNode::PopulateDL() {
  // Asks the hook each time, without looking at m_isListValid first.
  c_pExtra->PopulateDL(*this);
  m_isListValid = true;
}
