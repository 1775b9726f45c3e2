/*
 * Makes the scene nodes for the classes listed in SheetItems.def. The macro at the end registers
 * the content as a field and defines MakeNode(), which picks a NewNode() overload by item and node
 * class; the general template serves where no special one fits. A null result means that there is
 * nothing to show, and AddItem() and Remake() both test for it.
 */
#include "app/drawing/SheetItems.h"

#include "annotations/emblems/DimensionNodes.h"
#include "annotations/emblems/NoteNodes.h"
#include "annotations/emblems/SymbolNodes.h"
#include "annotations/emblems/TableNodes.h"
#include "annotations/sheet/DLxSectionViewCutterNode.h"
#include "annotations/sheet/DLxSheetInstanceNode.h"
#include "annotations/sheet/DLxViewNode.h"
#include "annotations/sheet/SketchRegionNodes.h"
#include "annotations/sheet/StructureNodes.h"
#include "app/drawing/FilledOutline.h"
#include "app/model/Features.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/runtime/RSeRow.h"

namespace {

template <class Node, class Item>
TGxSceneNode* NewNode(Item& item, Node*) {
  return RSe::New<Node>(&item, RSeRef<typename Item::Model>(&item));
}

// The top of a thin slab.
TGxSceneNode* NewNode(sheet::RegionFill& item, DLxSketchRegionFillNode*) {
  constexpr double c_thickness = 0.01;
  const DrawingDirectory* drawing = DrawingDirectory::Of(&item);
  if (!drawing) return nullptr;
  // Moved down by its thickness, the slab has its top at height 0, in the plane of its outline.
  const MIxBODY slab = mix::make_extrusion(drawing->Partition(), {FilledOutline(item.Get().outline), c_thickness},
                                           OlGeMatrix3d::translation({0, 0, -c_thickness}));
  return slab.IsNULL() ? nullptr : RSe::New<DLxSketchRegionFillNode>(&item, &item, slab, item.Get().color, false);
}

TGxSceneNode* NewNode(sheet::RegionHatch& item, DLxSketchRegionHatchNode*) {
  return RSe::New<DLxSketchRegionHatchNode>(&item, &item, GRxColor(0, 0, 0, 1));
}

TGxSceneNode* NewNode(sheet::RevisionSymbol& item, DLxRevisionTagSymbolNode*) {
  auto* node = RSe::New<DLxRevisionTagSymbolNode>(&item, Loading{});
  node->SetEmblem(&item);
  node->ReplaceDisplayList(RSe::New<TGxDisplayList>(node));
  // Comes last, when the emblem is set and there is an empty list for the hook to fill.
  node->Initialize(&item);
  return node;
}

TGxSceneNode* NewNode(sheet::FreeTable& item, DUxTableNode*) {
  auto* node = RSe::New<DUxTableNode>(&item);
  node->SetTableInstance(&item);
  node->Initialize(&item);
  return node;
}

}  // namespace

// The null pointer is not read: its type alone selects the overload, so special overloads must be
// declared above this point.
#define SHEET_ITEM(T, ModelClass, NodeClass, ContentClass)              \
  RSE_REGISTER_FIELDS(sheet::T, ModelClass, RSeField(&Self::m_content)) \
  TGxSceneNode* sheet::T::MakeNode() { return NewNode(*this, static_cast<NodeClass*>(nullptr)); }
#include "app/drawing/SheetItems.def"
