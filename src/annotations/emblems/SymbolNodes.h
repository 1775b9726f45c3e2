/*
 * Declares the nodes that show the symbols of a drawing, each tied to a model class and a hook of
 * its own. The ThinNode classes rely on the model object their base keeps, while the TypedNode
 * classes have an m_model as well. The hole tag and revision tag symbols build on the leader text
 * node and share its model class.
 */
#pragma once

#include "annotations/emblems/EmblemFamily.h"

// The symbols of a drawing.

KWTG_EMBLEM(DLxCenterDatumNode, ThinNode, DLxCenterDatumInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxCenterLineNode, ThinNode, DLxCenterLineInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxCenterMarkNode, ThinNode, DLxCenterMarkInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxCompositeAnnoNode, ThinNode, DLxCompositeAnno, DLxEmblemNode);

KWTG_EMBLEM(DLxBalloonSymNode, TypedNode, DLxBalloonSymInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxBendTagNode, TypedNode, DLxBendTagInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxDatumIdNode, TypedNode, DLxDatumIdInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxDatumTargetNode, TypedNode, DLxDatumTarget, DLxEmblemNode);
KWTG_EMBLEM(DLxGDTNode, TypedNode, DLxGDTInstance, DLxEmblemNode);
// DUxLogicalContext casts to this class. DLxRevisionTagSymbolNode does not derive from it, and so
// gets no revision tag interface there.
KWTG_EMBLEM(DLxRevisionTagNode, TypedNode, DLxRevisionTagInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxSurfTXTNode, TypedNode, DLxSurfTXTInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxWeldNode, TypedNode, DLxWeldInstance, DLxEmblemNode);

// Where a detail view ends.
class KWTG_API DLxDetailViewBoundaryNode
    : public TypedNode<DLxDetailViewBoundaryNode, DLxDetailViewBoundaryInstance, DLxEmblemNode> {
  KWTG_THIN_NODE(DLxDetailViewBoundaryNode)

  RSeRef<DLxDetailViewBoundaryInstance> Logical() const { return m_model; }
};
KWTG_SET_UP_HOOK(DLxDetailViewBoundaryNode);

// A text at the end of a leader, and two kinds of it.
KWTG_EMBLEM(DLxLeaderTextSymbolNode, TypedNode, DLxLeaderTextInstance, DLxEmblemNode);

// Written out because KWTG_EMBLEM has no room for a further method. The hook line that the macro
// would add must then follow the class by hand.
class KWTG_API DLxHoleTagSymbolNode
    : public ThinNode<DLxHoleTagSymbolNode, DLxLeaderTextInstance, DLxLeaderTextSymbolNode> {
  KWTG_THIN_NODE(DLxHoleTagSymbolNode)

  RSeRef<DLxHoleTag> Logical() const { return RSeRef<DLxHoleTag>(GetEmblem()); }
};
KWTG_SET_UP_HOOK(DLxHoleTagSymbolNode);

// Made by its descriptor only.
class KWTG_API DLxRevisionTagSymbolNode
    : public ThinNode<DLxRevisionTagSymbolNode, DLxLeaderTextInstance, DLxLeaderTextSymbolNode> {
  KWTG_HOOKED_NODE(DLxRevisionTagSymbolNode)
};
KWTG_SET_UP_HOOK(DLxRevisionTagSymbolNode);
