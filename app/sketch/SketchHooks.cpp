// What the nodes of planar and 3D sketches get from the model.
#include "app/sketch/SketchNodes.h"

#include "app/drafting/TextStyles.h"
#include "app/sketch/SketchChildren.h"
#include "app/sketch/SketchDimensions.h"
#include "app/sketch/SketchItems.h"
#include "app/sketch/SketchPicking.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "sketchnodes/sketch/DimensionItems.h"
#include "sketchnodes/sketch/S3xSketch3dNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"

#include <map>
#include <unordered_map>
#include <unordered_set>

namespace {

// What both hooks do alike.
template <class Node>
class Sketches : public Node::Extra {
 protected:
  // The complement of an empty set asks for all events; the search event of SketchNodeSearch would
  // not reach an observer that waits just for changes.
  void OnInitialize(Node* node, RSeRef<RSeIDed> sketch) override {
    if (As<SketchContent>(sketch)) RSeNotifier::NotifyOnEventTo(sketch, ~RSeEventSet(), node);
  }

  void OnTerminate(Node* node, RSeRef<RSeIDed> sketch) override { RSeNotifier::EraseObserverOf(sketch, node); }
  void Erased(Node* node, void*) override { node->Destroy(true); }
  // One selector serves all nodes of this hook, so it must not keep anything that belongs to a
  // single node.
  void SetSelector(Node* node) override { node->SetSelector(&m_selector); }
  bool IsSketchActive(Node* node) override { return EditedSketch::Is(*node); }

  // Also before each save: whoever loads the document finds dimensions that were never drawn.
  void UpdateSketchCache(Node* node, RSeRef<RSeIDed> sketch) override {
    const auto* content = As<SketchContent>(sketch);
    if (!content) return;
    node->SetVisibilityCache(content->IsVisible());
    LayOutDimensions(*node);
  }

  bool OnEvent(Node* node, const RSeEvent* event) override {
    // A change without entities concerns the sketch as a whole, such as its visibility; one with
    // entities concerns their items. What is neither a change nor a drawn dimension may be a
    // search, and false tells that the event was not handled.
    const auto* changed = dynamic_cast<const SketchChangedEvent*>(event);
    if (changed && changed->Entities().empty()) FollowSketch(*node, event->Subject());
    else if (changed) FollowEntities(*node, changed->Entities());
    else if (dynamic_cast<const DimensionDrawnEvent*>(event)) node->NotifyFilledByDraw();
    else return SketchNodeSearch::Answer(*node, event);
    return true;
  }

 private:
  virtual void FollowEntities(Node& node, const std::vector<EntityRef>& entities) = 0;

  // Lays out the dimensions that are still invalid. Those that LayOutWithoutView leaves for their
  // next draw stay invalid and do not count as a change, and the node is told once at the end, not
  // for each item.
  static void LayOutDimensions(Node& node) {
    RSeRef<TGxDisplayList> constraints;
    if (!node.GetConstraintsDL(constraints)) return;
    bool isChanged = false;
    for (std::int32_t i = 0; i < constraints->Size(); ++i) {
      auto* dimension = As<KWxBaseStateDimensionItem>(constraints->GetItem(i));
      if (!dimension || dimension->IsValid()) continue;
      LayOutWithoutView(*dimension);
      isChanged |= dimension->IsValid();
    }
    if (isChanged) node.NotifyFilledByDraw();
  }

  // Its items stay as they are.
  void FollowSketch(Node& node, RSeRef<RSeIDed> sketch) {
    // The cache is set first, because the attribute is then switched by what the cache says. If
    // the sketch is gone, the last known visibility stays.
    if (const auto* content = As<SketchContent>(sketch)) node.SetVisibilityCache(content->IsVisible());
    if (const auto visibility = FindAttr<KWxUserVisibilityAttr>(node))
      KWxUserVisibilityAttr::Show(*visibility, node.GetVisibilityCache());
    node.NotifyChanges(Node::Transform);
  }

  SketchSelector m_selector;
};

// Planar nodes update late: FollowEntities just notes what changed, UpdateNodes works it off when
// the node is brought up to date, and a full build makes the notes needless.
class PlanarSketches : public Sketches<SCxSketchNode> {
  void OnInitialize(SCxSketchNode* node, RSeRef<RSeIDed> sketch) override {
    Sketches::OnInitialize(node, sketch);
    if (!As<Sketch>(sketch)) return;
    FindUnmappedItems(*node);
    // The notes are kept in memory only, while the flag is saved with the node. A flag without
    // notes therefore calls for a full rebuild; with notes, the update can go on as planned.
    if (!node->GetIncrementalUpdate() || m_changed.contains(node)) return;
    node->SetIncrementalUpdate(false);  // it was saved with an update due, and nobody knows of what
    node->Invalidate(false, SCxSketchNode::Rebuild);
  }

  void OnTerminate(SCxSketchNode* node, RSeRef<RSeIDed> sketch) override {
    // The map is keyed by address, so a node made later in the same place would inherit these
    // changes.
    m_changed.erase(node);
    Sketches::OnTerminate(node, sketch);
  }

  void SetMatrix(SCxSketchNode* node) override {
    if (const auto* sketch = As<Sketch>(node->GetSketch())) node->SetMatrix(sketch->Plane());
  }

  void UpdateSketchCache(SCxSketchNode* node, RSeRef<RSeIDed> sketch) override {
    const bool isBeingMade = !FindAttr<KWxUserVisibilityAttr>(*node);  // that comes last
    // Changes of a hidden one have waited for somebody who looks.
    if (!isBeingMade) node->RebuildDisplayListIfNecessary(false, nullptr);
    // After the rebuild, since this lays out dimension items that the rebuild may just have added.
    Sketches::UpdateSketchCache(node, sketch);
    SetMatrix(node);
  }

  void SetUpTextStyleManager(SCxSketchNode* node, RSeRef<RDxPlanarSketch> sketch) override {
    // The check keeps a second call from adding another attribute.
    if (sketch.HasTarget() && !FindAttr<KWxTextStyleMgrAttribute>(*node))
      PushAttr<KWxTextStyleMgrAttribute>(*node, sketch);
  }

  // --- Items ---------------------------------------------------------------------------------------------------------

  void BuildDisplayList(SCxSketchNode* node, TGxGraphicsContext*) override {
    // The build below covers whatever was noted, so UpdateNodes must not apply it again.
    m_changed.erase(node);
    // Before the sketch is checked, so that the children of a former sketch go even when the node
    // has none now.
    DropStrayChildren(*node);
    const auto* sketch = As<Sketch>(node->GetSketch());
    if (!sketch) return;
    BuildItems(*node, *sketch);
    AddMissingChildren(*node, sketch->Entities());
  }

  // Items wait until somebody looks. Children cannot: the walk may have dealt with them by then.
  void FollowEntities(SCxSketchNode& node, const std::vector<EntityRef>& entities) override {
    // An entity that changes several times before the next update is noted each time; UpdateNodes
    // drops the repeats.
    std::vector<EntityRef>& changed = m_changed[&node];
    changed.insert(changed.end(), entities.begin(), entities.end());
    AddMissingChildren(node, entities);
    for (const EntityRef& entity : entities) RedrawHandles(node, RSeRef<RDxSpline2>(entity));
    node.SetIncrementalUpdate(true);
    node.Invalidate(false, SCxSketchNode::Geometry);
  }

  void UpdateNodes(SCxSketchNode* node) override {
    // Extracting takes the list out of the map in one step, so changes that are noted while the
    // items are updated start a new list and are not lost. Without notes there is nothing to do.
    if (const auto noted = m_changed.extract(node)) UpdateItems(*node, WithoutRepeats(noted.mapped()));
  }

  // Keeps the first of each and the order: a, b, a becomes a, b.
  static std::vector<EntityRef> WithoutRepeats(std::vector<EntityRef> entities) {
    std::unordered_set<EntityRef> met;
    std::erase_if(entities, [&](const EntityRef& entity) { return !met.insert(entity).second; });
    return entities;
  }

  // --- Spline handles ------------------------------------------------------------------------------------------------

  // At all its points, or at its two ends.
  void AddSplineHandlesToDisplayList(SCxSketchNode* node, RSeRef<RDxSpline2>& spline, bool all) override {
    const auto* curve = As<SketchCurve>(spline);
    for (std::size_t i = 0; curve && i < curve->on.size(); ++i) {
      const RSeRef<RDxPoint2> point(curve->on[i]);
      // With four points and `all` false, the indices 1 and 2 are skipped, 0 and 3 are not. Points
      // that already have a handle are passed over, so asking again adds none twice, and inner
      // handles from an earlier call stay.
      if ((!all && i > 0 && i + 1 < curve->on.size()) || node->LookUpHandle(point, spline).HasTarget()) continue;
      auto* handle = RSe::New<TGxDisplayListNode>(RSe::Unsaved(node));
      node->AddChild(handle);
      node->HandleMapSet(point, spline, handle);
    }
    // Draws the new handles, which are still empty, and the old ones alike.
    RedrawHandles(*node, spline);
  }

  void RemoveSplineHandlesFromDisplayList(SCxSketchNode* node) override { node->DestroyHandles(); }

  static void RedrawHandles(SCxSketchNode& node, RSeRef<RDxSpline2> spline) {
    // A deleted spline can no longer name its points, so its handles are found through the spline
    // alone.
    if (spline.IsTargetDeleted()) return node.DestroyHandlesOf(spline);
    const auto* curve = As<SketchCurve>(spline);
    for (std::size_t i = 0; curve && i < curve->on.size(); ++i)
      if (TGxDisplayListNode* handle = node.LookUpHandle(RSeRef<RDxPoint2>(curve->on[i]), spline).GetTarget()) {
        DrawSplineHandle(*handle->GetDisplayList().GetTarget(), *curve, i);
        handle->Invalidate(false, TGxSceneNode::Geometry);
      }
  }

  // Of each node, since its last update.
  std::unordered_map<const SCxSketchNode*, std::vector<EntityRef>> m_changed;
} s_planarSketches;

// Nodes of 3D sketches update their items at once. Their spline handles are not child nodes but
// lists within the node's own list, so each rebuild has to add them again.
class SpaceSketches : public Sketches<S3xSketch3dNode> {
  // Shared by all handles, so that they can be found and removed without knowing their splines.
  static constexpr std::uint32_t c_handleId = 3;

  void OnInitialize(S3xSketch3dNode* node, RSeRef<RSeIDed> sketch) override {
    Sketches::OnInitialize(node, sketch);
    if (As<SpaceSketch>(sketch)) FindUnmappedItems(*node);
  }

  void OnTerminate(S3xSketch3dNode* node, RSeRef<RSeIDed> sketch) override {
    // As for planar nodes, an entry left behind would pass to a later node at the same address.
    m_withHandles.erase(node);
    Sketches::OnTerminate(node, sketch);
  }

  // This node does not ask for text styles, so its list names them.
  void BuildDisplayList(S3xSketch3dNode* node, TGxGraphicsContext*) override {
    const auto* sketch = As<SpaceSketch>(node->GetSketch3d());
    TGxDisplayList* list = node->GetDisplayList().GetTarget();
    if (!sketch || !list) return;
    // The handles follow the items. The kept references are replaced with the new lists, as
    // RedrawHandles would otherwise draw into those of the former build.
    BuildItems(*node, *sketch);
    list->PushAttribute(RSe::New<TGxTextStyleManagerPrimAttr>(list, &TextStylesOf(*list), 0));
    if (const auto splines = m_withHandles.find(node); splines != m_withHandles.end())
      for (auto& [spline, handles] : splines->second) handles = AddHandles(*list, spline);
  }

  void FollowEntities(S3xSketch3dNode& node, const std::vector<EntityRef>& entities) override {
    // Without whole maps the items of the changed entities cannot be told, so the list is built
    // anew, handles included.
    if (!node.AreMapsWhole()) return node.Invalidate(false, S3xSketch3dNode::Rebuild);
    UpdateItems(node, entities);
    if (const auto splines = m_withHandles.find(&node); splines != m_withHandles.end())
      for (const EntityRef& entity : entities)
        if (const auto spline = splines->second.find(entity); spline != splines->second.end())
          RedrawHandles(entity, spline->second);
    node.Invalidate(false, S3xSketch3dNode::Geometry);
  }

  void AddSplineHandlesToDisplayList(S3xSketch3dNode* node, RSeRef<RDxGeometry3>& spline) override {
    TGxDisplayList* list = node->GetDisplayList().GetTarget();
    if (!list) return;
    // A spline that is already noted has its handles, and a second set would lie on top of them.
    // Without a list nothing is noted either.
    const auto [entry, isNew] = m_withHandles[node].try_emplace(spline);
    if (!isNew) return;
    entry->second = AddHandles(*list, spline);
    node->Invalidate(false, S3xSketch3dNode::Geometry);
  }

  void RemoveSplineHandlesFromDisplayList(S3xSketch3dNode* node) override {
    // Forgotten first, or the next build would bring the handles back. The loop then removes one
    // handle at a time until none with the shared id is left.
    m_withHandles.erase(node);
    TGxDisplayList* list = node->GetDisplayList().GetTarget();
    while (list && list->FindItem(c_handleId).HasTarget()) list->Remove(c_handleId, true);
    node->Invalidate(false, S3xSketch3dNode::Geometry);
  }

  using Handles = std::vector<RSeRef<TGxDisplayList>>;  // one at each point

  // The handle at index i belongs to point i of the spline; RedrawHandles relies on that order. A
  // spline that is gone gets none.
  static Handles AddHandles(TGxDisplayList& list, EntityRef spline) {
    const auto* curve = As<SketchCurve>(spline);
    Handles handles;
    for (std::size_t i = 0; curve && i < curve->on.size(); ++i) {
      auto* handle = RSe::New<TGxDisplayList>(RSe::Unsaved(&list));
      DrawSplineHandle(*handle, *curve, i);
      list.Add(handle, c_handleId);
      handles.push_back(handle);
    }
    return handles;
  }

  // When the spline is gone, its handles are emptied but stay in the list until they are removed
  // or the list is rebuilt.
  static void RedrawHandles(EntityRef spline, const Handles& handles) {
    const auto* curve = As<SketchCurve>(spline);
    for (std::size_t i = 0; i < handles.size(); ++i)
      if (curve) DrawSplineHandle(*handles[i].GetTarget(), *curve, i);
      else handles[i]->RemoveAll(true);
  }

  // The splines of each node that show their handles.
  std::unordered_map<const S3xSketch3dNode*, std::map<EntityRef, Handles>> m_withHandles;
} s_spaceSketches;

}  // namespace
