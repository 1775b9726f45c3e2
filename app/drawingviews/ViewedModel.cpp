/*
 * Keeps a flat list of the solids and meshes that one open document shows, and tells the drawing
 * views of that document what to do when the list has changed. Collect walks the scene with
 * BodyCollector and then sets a News to watch what was visited. The watchers merely raise flags;
 * CatchUp reads them later, collects again and compares the former list with the new one, to
 * choose between an update, a redraw and nothing. The open models stand in one static list, where
 * Named looks them up. CatchUp needs the News of an earlier Collect, which the constructor
 * provides.
 */
#include "app/drawingviews/ViewedModel.h"

#include "app/cached/CachedAssembly.h"
#include "app/drawingviews/ModelView.h"
#include "app/model/Announce.h"
#include "app/model/Document.h"
#include "app/model/EditTarget.h"
#include "app/model/NodeWatch.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/utility/FirstFailure.h"
#include "modelnodes/assembly/AMxTransientInstanceNode.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <deque>
#include <unordered_set>
#include <utility>

using sheet::ModelView;

namespace {

std::vector<ViewedModel*>& OpenModels() {
  static std::vector<ViewedModel*> models;
  return models;
}

// What the node shows; null unless that is a solid or a mesh.
RSeIDed* ModelOf(TGxSceneNode* node) {
  if (const auto* solid = RSe::Cast<PMxBodyNode>(node)) return solid->GetBody().GetTarget();
  const auto* mesh = RSe::Cast<TGxMeshBodyNode>(node);
  return mesh && mesh->IsVisible() ? mesh->GetMeshBody().GetTarget() : nullptr;
}

bool IsBody(TGxSceneNode& node) {
  // A cached node is judged by its type alone, since ModelOf knows nothing but the live classes.
  if (!node.IsCachedNode()) return ModelOf(&node) != nullptr;
  return node.NodeType() == TGxSceneNode::Body || node.NodeType() == TGxSceneNode::MeshBody;
}

// A cached scene hangs beside the live instances: this takes the bodies of one of the two.
class BodyCollector : public TGxVisitor {
 public:
  explicit BodyCollector(bool takesCached) : m_takesCached(takesCached) {}

  std::vector<ViewedModel::Body> bodies;
  std::unordered_set<TGxSceneNode*> visited;

  TGxSceneContext* Context() override { return &m_context; }
  using TGxVisitor::Visit;
  void Visit(RSeRef<TGxSceneNode> node) override {
    // This comes before the test for visibility, so that a hidden node is watched too and can
    // raise a flag when it is shown again.
    visited.insert(node.GetTarget());
    if (GoesBelow() && node->IsCachedNode() == m_takesCached && IsBody(*node.GetTarget())) Take(*node.GetTarget());
  }
  std::int32_t VisitorType() override { return Bounding; }
  bool GoesBelow() override { return !m_context.HidesAllBelow(); }
  void VisitBelow(const RSeRef<TGxSceneNode>& node) override {
    // Nothing below a transient instance is collected or watched, so a component that is still
    // being placed adds no lines to a drawing.
    const bool isOnCursor = RSe::Cast<AMxTransientInstanceNode>(node.GetTarget());
    if (!isOnCursor) TGxVisitor::VisitBelow(node);
  }

 private:
  // A body that an assembly puts in another's place stands in no part, and takes the colour of that one.
  void Take(TGxSceneNode& node) {
    auto* body = RSe::Cast<PMxBodyNode>(&node);
    if (PMxBodyNode* replacing = body ? body->GetOverrideBodyNode(&m_context) : nullptr)
      visited.insert(replacing);  // to be watched, hidden or not
    PMxBodyNode* other = body ? body->ShownInstead(m_context) : nullptr;
    // The solid is that of the node shown, while id, occurrence and place stay those of the node
    // visited. So a body keeps its name in the drawings when another is shown instead of it.
    TGxSceneNode* shown = other ? other : &node;
    auto* solid = RSe::Cast<PMxBodyNode>(shown);
    const auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(&node);
    const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(&m_context);
    // Tells whether the look in force is the very attribute that the owner carries. If it is, the
    // colour is the body's or its part's own and colorOfOccurrence stays empty; a look found
    // elsewhere on the path counts as given by an assembly. A body shown in another's place fails
    // this test on purpose and so keeps the colour.
    const auto isOf = [&](const TGxSceneNode* owner) {
      return !other && owner && FindAttr<PMxPartDrawAttr>(*owner).get() == look.get();
    };
    const RSeRef<FWxRenderingStyle> color = look ? look->GetPartMaterial() : nullptr;
    bodies.push_back({.node = shown,
                      .live = leaf ? leaf->ShownFullGfxNode() : shown,
                      .solid = solid ? solid->GetModelerBody() : MIxBODY(),
                      .id = node.GetNodeId(),
                      .occurrence = OccurrenceAlong(m_context.Path()),
                      .place = m_context.NetXform(),
                      .colorOfOccurrence = isOf(&node) || isOf(node.GetParent().GetTarget()) ? nullptr : color,
                      .material = color.HasTarget() ? color->GetRenderAttributes() : GRxMaterial()});
  }

  bool m_takesCached;
  TGxSceneContext m_context{nullptr};
};

}  // namespace

// What has changed since the bodies were collected. Most news of a scene is of no concern to drawings.
class ViewedModel::News {
 public:
  News(const std::unordered_set<TGxSceneNode*>& nodes, const std::vector<Body>& bodies) {
    // A change at a body node counts as one of looks, at any other node as one of the scene.
    for (TGxSceneNode* node : nodes)
      m_nodes.emplace_back(*node, [&hasNews = IsBody(*node) ? ofLooks : ofScene] { hasNews = true; });
    std::unordered_set<RSeIDed*> shapes;
    // Occurrences of one part share their shape, which is observed once: ten instances of a bolt
    // need one observer. A cached body with no live node has no shape to observe.
    for (const Body& body : bodies)
      if (RSeIDed* shape = ModelOf(body.live.GetTarget()); shape && shapes.insert(shape).second)
        m_shapes.emplace_back(shape, ofShapes);
  }

  // The watchers write to these through references, so a News has to stay where it was
  // constructed.
  bool ofScene = false, ofLooks = false, ofShapes = false;

 private:
  class ShapeObserver : public RSeObjectObserver {
   public:
    ShapeObserver(RSeIDed* shape, bool& hasNews) : m_hasNews(hasNews) { ObserveChanges(shape, this); }
    bool OnEvent(const RSeEvent*) override { return m_hasNews = true; }

   private:
    bool& m_hasNews;
  };

  // A deque leaves its elements in place as it grows. The observers register their own address,
  // which a growing vector would make stale.
  std::deque<NodeWatch> m_nodes;
  std::deque<ShapeObserver> m_shapes;
};

// Whoever hears that one has changed may delete others.
template <class Visit>
void ViewedModel::ForEachView(Visit visit) const {
  const std::vector<ModelView*> views = ModelView::AllOf(m_name);
  // A view that fails does not keep the others from being visited; the failure is thrown once the
  // loop is done.
  FirstFailure failure;
  for (const RSeRef<ModelView>& view : std::vector<RSeRef<ModelView>>(views.begin(), views.end()))
    if (view.HasTarget()) failure.Catch([&] { visit(*view.GetTarget()); });
  failure.Throw();
}

ViewedModel::ViewedModel(const WString& name, Document& document, CachedAssembly* lightWeight)
    : m_name(name), m_document(document), m_cached(lightWeight && lightWeight->IsFromCache() ? lightWeight : nullptr) {
  const RSeFailuresDropped dropped;
  // Entered before the views update, so that Named already finds this model while they work.
  OpenModels().push_back(this);
  if (m_cached) m_cached->BringUpToDate();
  Collect();
  ForEachView([](ModelView& view) { view.Update(); });
}

// Its views are left with the lines and the pictures of what was there last.
ViewedModel::~ViewedModel() {
  const RSeFailuresDropped dropped;
  // The last edits have to reach the views while the model is still listed and its bodies are at
  // hand; after the erase below, Named no longer finds it.
  CatchUp();
  ForEachView([](const ModelView& view) {
    if (DLxHLRViewNode* node = view.ViewNode()) node->RenewImageCache();
  });
  std::erase(OpenModels(), this);
}

ViewedModel* ViewedModel::Named(const WString& name) {
  const auto found = std::ranges::find(OpenModels(), name, &ViewedModel::m_name);
  return found == OpenModels().end() ? nullptr : *found;
}

// Precise views ask for this whenever they work out their lines, so only others can have shown cached bodies.
void ViewedModel::NeedSolids() {
  // Collect picks its scene by m_cached, so this is cleared first. A second call finds null and
  // does nothing.
  if (!std::exchange(m_cached, nullptr)) return;
  Collect();
  ForEachView([](ModelView& view) {
    if (view.Get().IsRaster()) view.Update();
  });
}

// Precise lines are dear: a colour changes none, unless a shaded view sees through it.
void ViewedModel::CatchUp() {
  if (m_cached) m_cached->BringUpToDate();
  // These are copies, because Collect replaces m_news and its flags with it.
  const auto [ofScene, ofLooks, ofShapes] = std::tuple(m_news->ofScene, m_news->ofLooks, m_news->ofShapes);
  if (!ofScene && !ofLooks && !ofShapes) return;
  const std::vector<Body> former = std::exchange(m_bodies, {});
  Collect();
  // Moving an instance changes its place, so every view is updated. Going from one opaque colour
  // to another changes neither Outlined nor IsClear, so shaded and raster views are redrawn and
  // the others left alone. ofShapes is asked as well, since a mesh that changes in place can leave
  // the compared fields equal.
  const bool areOutlinesNew = ofShapes || !std::ranges::equal(former, m_bodies, {}, &Body::Outlined, &Body::Outlined);
  const bool isGlassNew = !std::ranges::equal(former, m_bodies, {}, &Body::IsClear, &Body::IsClear);
  const bool areLooksNew = ofLooks || former != m_bodies;
  ForEachView([&](ModelView& view) {
    const sheet::Projection& shown = view.Get();
    if (areOutlinesNew || (isGlassNew && shown.IsShaded() && !shown.IsRaster())) view.Update();
    else if (areLooksNew && (shown.IsShaded() || shown.IsRaster())) view.Redraw();
  });
}

void ViewedModel::Collect() {
  const EditTargetSetAside whole;
  RSeRef<TGxSceneNode> scene = m_document.SceneRoot();
  if (m_cached) scene = KwTgCachedGraphicsUtil::GetCachedGraphicsSceneRoot(m_document.SceneRoot());
  BodyCollector collector(m_cached != nullptr);
  collector.VisitBelow(scene);
  m_bodies = std::move(collector.bodies);
  // Replaced last: the new flags start lowered, and what was raised before this walk is settled by
  // the new list.
  m_news = std::make_unique<News>(collector.visited, m_bodies);
}
