/*
 * Links items with the scene nodes that show them, in both directions, and brings a node up to
 * date after its item has changed. ShownBy() goes from node to item and Node() from item to node;
 * both go through the same set of node classes, so a class added to one belongs in the other.
 * Refresh() relies on Node() to find what it must fill, place and redraw.
 */
#include "app/drawing/SheetItem.h"

#include "annotations/emblems/TableNodes.h"
#include "annotations/imported/KWxOrlaEntityNode.h"
#include "annotations/imported/RecoveredNodes.h"
#include "annotations/imported/SheetGraphicsNodes.h"
#include "annotations/sheet/SketchRegionNodes.h"
#include "app/drawing/SheetItems.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeNotifier.h"
#include "host/scene/nodes/TGxSceneTagMap.h"

SheetItem* SheetItem::ShownBy(TGxSceneNode& node) {
  if (auto* structure = RSe::Cast<DLxAnnotationInstanceNode>(&node)) return Of(structure->Logical());
  if (auto* emblem = RSe::Cast<DUxEmblemNode>(&node)) return Of(emblem->Logical());
  if (auto* fill = RSe::Cast<DLxSketchRegionFillNode>(&node)) return Of(fill->GetRegion());
  if (auto* entity = RSe::Cast<KWxOrlaEntityNode>(&node)) return Of(entity->Logical());
  if (auto* underlay = RSe::Cast<DLxRecoveredOrlaUnderlayNode>(&node)) return Of(underlay->Logical());
  if (auto* sketch = RSe::Cast<DLxRecovered3dSketchNode>(&node)) return Of(sketch->Logical());
  if (auto* weld = RSe::Cast<DLxAnnoWeldInstanceNode>(&node)) return Of(weld->GetLogical());
  if (auto* captured = RSe::Cast<DLxCapturedGraphicsNode>(&node)) return Of(captured->Logical());
  auto* table = RSe::Cast<DUxTableNode>(&node);
  return table ? Of(table->GetTableInstance()) : nullptr;
}

TGxSceneNode* SheetItem::Node() const {
  // The tag map is asked by model, so the dynamic_cast crosses from SheetItem to the object's
  // other base. The first family with a node for it decides.
  for (const std::type_info* family :
       {&typeid(DUxEmblemNode), &typeid(DLxAnnotationInstanceNode), &typeid(DLxSketchRegionFillNode),
        &typeid(DUxTableNode), &typeid(KWxOrlaEntityNode), &typeid(DLxRecoveredOrlaUnderlayNode),
        &typeid(DLxRecovered3dSketchNode), &typeid(DLxAnnoWeldInstanceNode), &typeid(DLxCapturedGraphicsNode)})
    if (auto* node = TGxSceneTagMap::Get().GetScene(dynamic_cast<const RSeIDed*>(this), *family).GetTarget())
      return node;
  return nullptr;
}

// Its node is made of a body, so it is replaced. An outline that gives none leaves the former.
static void Remake(sheet::RegionFill& fill) {
  auto* former = RSe::Cast<DLxSketchRegionFillNode>(fill.Node());
  TGxGroupNode* parent = former ? former->GetParent().GetTarget() : nullptr;
  // The new node is made first, so that a null leaves the former in place. The body is fetched
  // while the former node still exists, and deleted only after that node has been destroyed.
  TGxSceneNode* made = parent ? fill.MakeNode() : nullptr;
  if (!made) return;
  const MIxBODY body = former->GetBodyDL()->GetBody();
  former->Destroy(false);
  if (!body.IsNULL()) mix::delete_entity(body);
  parent->AddChild(made);
}

static void Move(TGxSceneNode& node, const OlGeMatrix3d& place) {
  if (auto* structure = RSe::Cast<DLxAnnotationInstanceNode>(&node)) structure->SetTransform(place);
  else if (auto* underlay = RSe::Cast<DLxRecoveredOrlaUnderlayNode>(&node)) underlay->SetTransform(place);
  else if (auto* sketch = RSe::Cast<DLxRecovered3dSketchNode>(&node)) sketch->SetTransform(place);
}

void SheetItem::Refresh() {
  if (auto* fill = dynamic_cast<sheet::RegionFill*>(this)) Remake(*fill);
  // Node() is asked after Remake(), which may have destroyed the former node and put another in
  // its place.
  auto* node = RSe::Cast<TGxDisplayListNode>(Node());
  if (node && node->GetDisplayList().HasTarget()) {
    // Fill() adds to what the list holds, so without this the old drawing would stay beside the
    // new one.
    node->ClearDisplayList();
    Fill(*node->GetDisplayList().GetTarget());
    if (Place()) Move(*node, *Place());
    node->Invalidate(false, TGxSceneNode::Rebuild);
  }
  // Sent even when nothing shows the item, and last, so that observers find the node already up to
  // date.
  RSeEvent changed(dynamic_cast<RSeIDed*>(this), RSeEvent::ObjectChanged, false);
  RSeNotifier::NotifyOf(changed);
}
