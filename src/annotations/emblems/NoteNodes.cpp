/*
 * Registers the notes, and draws or picks those that differ from a plain emblem. A call-out holds
 * back nested construction items for some draws, and bend and punch notes ask their hooks before
 * they are picked.
 */
#include "annotations/emblems/NoteNodes.h"

#include "annotations/sheet/WithheldItems.h"
#include "framework/core/Registry.h"
#include "host/scene/lists/TGxDisplayList.h"

KWTG_REGISTER_THIN_EMBLEM(DLxGeneralNoteNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLxHoleNoteNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLxThreadNoteNode, DLxEmblemNode)
KWTG_REGISTER_TYPED_EMBLEM(DLxChamferNoteNode)
KWTG_REGISTER_TYPED_EMBLEM(DLxCallOutNode)
KWTG_REGISTER_TYPED_EMBLEM(DLxBendNoteNode)
KWTG_REGISTER_TYPED_EMBLEM(DLxPunchNoteNode)

void DLxCallOutNode::Render(TGxRenderContext* context) {
  if (!GetVisibility()) return;
  // Declared outside the loop so that it still holds the items while Thin::Render draws.
  WithheldItems construction;
  const TGxDisplayList* list = ShowsOnlyTheDrawing(context) ? m_displayList.GetTarget() : nullptr;
  for (std::int32_t i = 0; list && i < list->Size(); ++i)
    if (auto* nested = RSe::Cast<TGxDisplayList>(list->GetItem(i).GetTarget())) construction.TakeFrom(*nested);
  Thin::Render(context);
}

// A display-list node that has a selector picks through it: asks whether it accepts, has it test the list, and hands
// over the hit.
template <class Hook>
static void SelectNote(DUxEmblemNode& note, Hook& hook, TGxSelectionContextBase* context) {
  // With UseSelector false a visible note needs no selector. The call names the base class because
  // a virtual Select would come back here without end.
  if (note.GetVisibility() && (!hook->UseSelector() || note.GetSelector())) note.TGxDisplayListNode::Select(context);
}

void DLxBendNoteNode::Select(TGxSelectionContextBase* context) { SelectNote(*this, c_pExtra, context); }

void DLxPunchNoteNode::Select(TGxSelectionContextBase* context) { SelectNote(*this, c_pExtra, context); }
