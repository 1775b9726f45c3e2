#include "app/drawing/SheetItem.h"

#include "annotations/emblems/TableNodes.h"
#include "annotations/sheet/SketchRegionNodes.h"
#include "host/runtime/RSeNotifier.h"
#include "host/scene/nodes/TGxSceneTagMap.h"

SheetItem* SheetItem::ShownBy(TGxSceneNode& node) {
  if (auto* structure = RSe::Cast<DLxAnnotationInstanceNode>(&node)) return Of(structure->Logical());
  if (auto* emblem = RSe::Cast<DUxEmblemNode>(&node)) return Of(emblem->Logical());
  if (auto* fill = RSe::Cast<DLxSketchRegionFillNode>(&node)) return Of(fill->GetRegion());
  auto* table = RSe::Cast<DUxTableNode>(&node);
  return table ? Of(table->GetTableInstance()) : nullptr;
}

TGxSceneNode* SheetItem::Node() const {
  for (const std::type_info* family : {&typeid(DUxEmblemNode), &typeid(DLxAnnotationInstanceNode),
                                       &typeid(DLxSketchRegionFillNode), &typeid(DUxTableNode)})
    if (auto* node = TGxSceneTagMap::Get().GetScene(dynamic_cast<const RSeIDed*>(this), *family).GetTarget())
      return node;
  return nullptr;
}

void SheetItem::Refresh() {
  auto* node = RSe::Cast<TGxDisplayListNode>(Node());
  if (node && node->GetDisplayList().HasTarget()) {
    node->ClearDisplayList();
    Fill(*node->GetDisplayList().GetTarget());
    if (auto* structure = Place() ? RSe::Cast<DLxAnnotationInstanceNode>(node) : nullptr)
      structure->SetTransform(*Place());
    node->Invalidate(false, TGxSceneNode::Rebuild);
  }
  RSeEvent changed(dynamic_cast<RSeIDed*>(this), RSeEvent::ObjectChanged, false);
  RSeNotifier::NotifyOf(changed);
}
