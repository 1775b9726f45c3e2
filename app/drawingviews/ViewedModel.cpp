#include "app/drawingviews/ViewedModel.h"

#include "app/cached/CachedAssembly.h"
#include "app/drawingviews/ModelView.h"
#include "app/model/Document.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/runtime/RSeNotifier.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <set>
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

  TGxSceneContext* Context() override { return &m_context; }
  using TGxVisitor::Visit;
  void Visit(RSeRef<TGxSceneNode> node) override {
    if (GoesBelow() && node->IsCachedNode() == m_takesCached && IsBody(*node.GetTarget()))
      bodies.push_back({node, m_context.NetXform(), ColorOfOccurrence(*node.GetTarget())});
  }
  std::int32_t VisitorType() override { return Bounding; }
  bool GoesBelow() override { return !m_context.HidesAllBelow(); }

 private:
  RSeRef<FWxRenderingStyle> ColorOfOccurrence(const TGxSceneNode& body) const {
    const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(&m_context);
    const auto isOf = [&](const TGxSceneNode* node) {
      return node && FindAttr<PMxPartDrawAttr>(*node).get() == look.get();
    };
    return look && !isOf(&body) && !isOf(body.GetParent().GetTarget()) ? look->GetPartMaterial() : nullptr;
  }

  bool m_takesCached;
  TGxSceneContext m_context{nullptr};
};

class BodyObserver : public RSeOneObjectObserver {
 public:
  BodyObserver(RSeIDed* body, const WString& model)
      : RSeOneObjectObserver(body, c_changed, RSeNotifier::AtOnce, 0, nullptr), m_model(model) {}
  bool OnEvent(const RSeEvent*) override {
    sheet::ModelView::UpdateAllOf(m_model);
    return true;
  }

 private:
  static constexpr RSeEventSet c_changed = RSeEventSet{1} << (2 * RSeEvent::ObjectChanged + 1);
  WString m_model;
};

}  // namespace

ViewedModel::ViewedModel(const WString& name, Document& document, CachedAssembly* lightWeight)
    : m_name(name), m_document(document), m_cached(lightWeight && lightWeight->IsFromCache() ? lightWeight : nullptr) {
  OpenModels().push_back(this);
  Reread();
}

ViewedModel::~ViewedModel() { std::erase(OpenModels(), this); }

ViewedModel* ViewedModel::Named(const WString& name) {
  const auto found = std::ranges::find(OpenModels(), name, &ViewedModel::m_name);
  return found == OpenModels().end() ? nullptr : *found;
}

void ViewedModel::NeedSolids() {
  if (std::exchange(m_cached, nullptr)) Reread();
}

void ViewedModel::Reread() {
  RSeRef<TGxSceneNode> scene = m_document.SceneRoot();
  if (m_cached) {
    m_cached->BringUpToDate();
    scene = KwTgCachedGraphicsUtil::GetCachedGraphicsSceneRoot(m_document.SceneRoot());
  }
  BodyCollector collector(m_cached != nullptr);
  collector.VisitBelow(scene);
  m_bodies = std::move(collector.bodies);

  std::set<RSeIDed*> observed;
  m_observers.clear();
  for (const Body& body : m_bodies)
    if (RSeIDed* model = ModelOf(body.node.GetTarget()); model && observed.insert(model).second)
      m_observers.push_back(std::make_unique<BodyObserver>(model, m_name));
  sheet::ModelView::UpdateAllOf(m_name);
}
