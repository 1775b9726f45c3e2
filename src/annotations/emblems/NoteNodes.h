#pragma once

#include "annotations/emblems/EmblemFamily.h"

// The notes of a drawing.

KWTG_EMBLEM(DLxGeneralNoteNode, ThinNode, DLxGeneralNote, DLxEmblemNode);
KWTG_EMBLEM(DLxHoleNoteNode, ThinNode, DLxHoleNoteInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxThreadNoteNode, ThinNode, DLxThreadNoteInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxChamferNoteNode, TypedNode, DLxChamferNoteInstance, DLxEmblemNode);

// The construction items (SheetItemId) in its nested lists show on the screen only.
class KWTG_API DLxCallOutNode : public TypedNode<DLxCallOutNode, DLxCallOutInstance, DLxEmblemNode> {
  KWTG_THIN_NODE(DLxCallOutNode)

  void Render(TGxRenderContext* context) override;
};
KWTG_SET_UP_HOOK(DLxCallOutNode);

// Notes on sheet metal. Where the hook says UseSelector, they are picked through the node's selector or not at all.

class KWTG_API DLxBendNoteNode : public TypedNode<DLxBendNoteNode, DLxBendNoteInstance, DLxEmblemNode> {
  KWTG_THIN_NODE(DLxBendNoteNode)

  void Select(TGxSelectionContextBase* context) override;
};

class KWTG_API DLxBendNoteNode::Extra
    : public SetUpHook<DLxBendNoteNode, DLxBendNoteNode::Extra, DLxBendNoteNode::c_pExtra> {
 public:
  using SetUpHook::SetUpHook;

  virtual bool UseSelector() { return false; }
};

class KWTG_API DLxPunchNoteNode : public TypedNode<DLxPunchNoteNode, DLxPunchNoteInstance, DLxEmblemNode> {
  KWTG_THIN_NODE(DLxPunchNoteNode)

  void Select(TGxSelectionContextBase* context) override;
};

class KWTG_API DLxPunchNoteNode::Extra
    : public SetUpHook<DLxPunchNoteNode, DLxPunchNoteNode::Extra, DLxPunchNoteNode::c_pExtra> {
 public:
  using SetUpHook::SetUpHook;

  virtual bool UseSelector() { return false; }
};
