#include "app/drawingviews/ViewedModel.h"

#include "app/cached/CachedAssembly.h"
#include "app/drawingviews/ModelView.h"
#include "app/model/Announce.h"
#include "app/model/Document.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <deque>
#include <unordered_set>
#include <utility>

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
    visited.insert(node.GetTarget());
    if (GoesBelow() && node->IsCachedNode() == m_takesCached && IsBody(*node.GetTarget())) Take(*node.GetTarget());
  }
  std::int32_t VisitorType() override { return Bounding; }
  bool GoesBelow() override { return !m_context.HidesAllBelow(); }

 private:
  // A body that an assembly puts in another's place stands in no part, and takes the colour of that one.
  void Take(TGxSceneNode& node) {
    auto* body = RSe::Cast<PMxBodyNode>(&node);
    PMxBodyNode* replacing = body ? body->GetOverrideBodyNode(&m_context) : nullptr;
    const bool isReplaced = replacing && replacing != body && replacing->IsVisible();
    TGxSceneNode* shown = isReplaced ? replacing : &node;
    const auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(&node);
    const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(&m_context);
    const auto isOf = [&](const TGxSceneNode* owner) {
      return !isReplaced && owner && FindAttr<PMxPartDrawAttr>(*owner).get() == look.get();
    };
    const RSeRef<FWxRenderingStyle> color = look ? look->GetPartMaterial() : nullptr;
    bodies.push_back({.node = shown,
                      .live = leaf ? leaf->ShownFullGfxNode() : shown,
                      .id = node.GetNodeId(),
                      .occurrence = OccurrenceAlong(m_context.Path()),
                      .place = m_context.NetXform(),
                      .colorOfOccurrence = isOf(&node) || isOf(node.GetParent().GetTarget()) ? nullptr : color,
                      .material = color.HasTarget() ? color->GetRenderAttributes() : GRxMaterial()});
  }

  bool m_takesCached;
  TGxSceneContext m_context{nullptr};
};

class BodyObserver : public RSeObjectObserver {
 public:
  BodyObserver(RSeIDed* body, const WString& model) : m_model(model) { ObserveChanges(body, this); }
  bool OnEvent(const RSeEvent*) override {
    sheet::ModelView::UpdateAllOf(m_model);
    return true;
  }

 private:
  WString m_model;
};

}  // namespace

// Hears of these nodes what a window would.
class ViewedModel::SceneWatch {
 public:
  explicit SceneWatch(const std::unordered_set<TGxSceneNode*>& nodes) {
    for (TGxSceneNode* node : nodes) m_watches.emplace_back(*node, hasNews);
  }

  bool hasNews = false;

 private:
  class Watch final : public TGxNodeWatch {
   public:
    Watch(TGxSceneNode& node, bool& hasNews) : m_node(&node), m_hasNews(hasNews) { node.Watches().Add(*this); }
    ~Watch() {
      if (m_node) m_node->Watches().Remove(*this);
    }

   private:
    // Boxes and levels of detail change by being looked at.
    void OnNodeChanged(const TGxNodeChange& change) override {
      if (change.kind != TGxNodeChange::Box && change.kind != TGxNodeChange::LevelsDropped) m_hasNews = true;
    }
    void OnNodeGone() override { m_node = nullptr, m_hasNews = true; }

    TGxSceneNode* m_node;
    bool& m_hasNews;
  };

  std::deque<Watch> m_watches;
};

ViewedModel::ViewedModel(const WString& name, Document& document, CachedAssembly* lightWeight)
    : m_name(name), m_document(document), m_cached(lightWeight && lightWeight->IsFromCache() ? lightWeight : nullptr) {
  OpenModels().push_back(this);
  if (m_cached) m_cached->BringUpToDate();
  Show(Collect());
}

ViewedModel::~ViewedModel() { std::erase(OpenModels(), this); }

ViewedModel* ViewedModel::Named(const WString& name) {
  const auto found = std::ranges::find(OpenModels(), name, &ViewedModel::m_name);
  return found == OpenModels().end() ? nullptr : *found;
}

void ViewedModel::NeedSolids() {
  if (std::exchange(m_cached, nullptr)) Show(Collect());
}

// Most news of a scene is of no concern to drawings, and precise lines are dear.
void ViewedModel::CatchUp() {
  if (m_cached) m_cached->BringUpToDate();
  if (!m_watch->hasNews) return;
  if (std::vector<Body> bodies = Collect(); bodies != m_bodies) Show(std::move(bodies));
}

std::vector<ViewedModel::Body> ViewedModel::Collect() {
  RSeRef<TGxSceneNode> scene = m_document.SceneRoot();
  if (m_cached) scene = KwTgCachedGraphicsUtil::GetCachedGraphicsSceneRoot(m_document.SceneRoot());
  BodyCollector collector(m_cached != nullptr);
  collector.VisitBelow(scene);
  m_watch = std::make_unique<SceneWatch>(collector.visited);
  return std::move(collector.bodies);
}

void ViewedModel::Show(std::vector<Body> bodies) {
  m_bodies = std::move(bodies);
  std::unordered_set<RSeIDed*> observed;
  m_observers.clear();
  for (const Body& body : m_bodies)
    if (RSeIDed* model = ModelOf(body.live.GetTarget()); model && observed.insert(model).second)
      m_observers.push_back(std::make_unique<BodyObserver>(model, m_name));
  sheet::ModelView::UpdateAllOf(m_name);
}
