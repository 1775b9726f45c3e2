// What the nodes of work features get from the model: their place, size and look, and news of changes.
//
// The nodes call UpdateCache and UpdateDisplay while a view walks them or while they invalidate themselves, so those
// only set fields and items. Views are told in one place, Follow.

#include "app/model/Announce.h"
#include "app/model/EditTarget.h"
#include "app/work/WorkFeatures.h"
#include "app/work/WorkLooks.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "sketchnodes/work/KWxUCSNode.h"
#include "sketchnodes/work/KWxWorkaxisNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "sketchnodes/work/KWxWorkpointNode.h"
#include "sketchnodes/work/WorkMigration.h"

#include <concepts>

namespace {

using Component = RSeRef<RDxComponent>;
using List = RSeRef<TGxDisplayList>;

WorkFeature* FeatureOf(const KWxWorkplaneNode* node) { return WorkFeature::Of(node->GetPlane()); }
WorkFeature* FeatureOf(const KWxWorkaxisNode* node) { return WorkFeature::Of(node->GetLine()); }
WorkFeature* FeatureOf(const KWxWorkpointNode* node) { return WorkFeature::Of(node->GetPoint()); }
WorkFeature* FeatureOf(const KWxUCSNode* node) { return WorkFeature::Of(node->GetUCS()); }

BBox BoundsAround(const WorkFeature& feature) { return feature.Folder() ? feature.Folder()->Bounds() : BBox(); }

// How far a feature reaches in its own frame: beyond the bounds by a share of their size.
BBox Extent(const WorkFeature& feature, const BBox& bounds, double share) {
  if (!(bounds.Diagonal() > 0)) return {{-1, -1, -1}, {1, 1, 1}};
  const BBox own = bounds.TransformedBy(feature.Frame().inverse());
  const OlGeVector3d margin = OlGeVector3d(1, 1, 1) * (share * bounds.Diagonal());
  return {own.min - margin, own.max + margin};
}

// What the four hooks do alike. A node of a model object that is no WorkFeature stays as it was made or loaded.
template <class Node, class Model>
class Features : public Node::Extra {
 protected:
  static constexpr bool c_isSystem = std::same_as<Node, KWxUCSNode>;

  static RSeRef<Node> Build(Component component, FWxSceneDoc* document, RSeRef<Model> model) {
    Node* node = document ? RSe::New<Node>(document->GetSegment(), component, model) : nullptr;
    if (node) Follow(node);
    return node;
  }

  static void Cache(Node* node) {
    const WorkFeature* feature = FeatureOf(node);
    if (!feature) return;
    node->SetMatrix(feature->Frame());
    if constexpr (!c_isSystem) node->SetVisibilityCache(feature->IsVisible());
  }

  void InitializeData(Node* node) override {
    const WorkFeature* feature = FeatureOf(node);
    if (!feature) return;
    node->SetNodeId(feature->Id());
    if constexpr (!c_isSystem) {
      node->SetBaseGeometry(feature->Role() == WorkRole::OfOrigin);
      node->SetUCSGeometry(feature->Role() == WorkRole::OfSystem);
    }
  }

  // Loaded attributes may have forgotten that there is a colour of its own.
  void OnInitialize(Node* node, RSeRef<RSeIDed> model) override {
    const WorkFeature* feature = FeatureOf(node);
    if (!feature) return;
    ObserveChanges(model, node);
    if constexpr (!c_isSystem) Dress(*node, *feature);
  }
  void OnTerminate(Node* node, RSeRef<Model> model) override { RSeNotifier::EraseObserverOf(model, node); }
  void Erased(Node* node, void*) override { node->Destroy(true); }
  bool OnEvent(Node* node, const RSeEvent*) override {
    Follow(node);
    return true;
  }

  bool GetEditTargetScenePath(TGxScenePath& path) const override { return FindEditTarget(path); }

 private:
  static void Follow(Node* node) {
    const WorkFeature* feature = FeatureOf(node);
    if (!feature) return;
    if (const SmartPtr<KWxUserVisibilityAttr> visibility = FindAttr<KWxUserVisibilityAttr>(*node))
      KWxUserVisibilityAttr::Show(*visibility, feature->IsVisible(), KWxUserVisibilityAttr::c_hiddenFirmly);
    if constexpr (!c_isSystem) Dress(*node, *feature);
    node->Invalidate(false, TGxSceneNode::Geometry);
  }
};

template <class Node>
class HookOf;

template <>
class HookOf<KWxWorkplaneNode> : public Features<KWxWorkplaneNode, RDxPlane> {
  using Node = KWxWorkplaneNode;

  RSeRef<Node> BuildSceneNode(Component component, FWxSceneDoc* document, RSeRef<RDxPlane> plane, bool) override {
    return Build(component, document, plane);
  }
  void UpdateCache(Node* node, std::uint32_t, bool) override { Cache(node); }

  void UpdateDisplay(Component, RSeRef<RDxPlane> plane, Node* node, bool) const override {
    if (const WorkFeature* feature = FeatureOf(node)) ResizeDisplay(BoundsAround(*feature), plane, node);
  }

  void ResizeDisplay(const BBox& bounds, RSeRef<RDxPlane>, Node* node) const override {
    constexpr double c_margin = 0.08;
    const WorkFeature* feature = FeatureOf(node);
    if (!feature) return;
    const BBox extent = Extent(*feature, bounds, c_margin);
    node->SetLowerLeft({extent.min.x, extent.min.y, 0});
    node->SetUpperRight({extent.max.x, extent.max.y, 0});
    Node::UpdateBox(node->GetLowerLeft(), node->GetUpperRight(), node->GetDisplayList(), feature->Name());
  }
};

template <>
class HookOf<KWxWorkaxisNode> : public Features<KWxWorkaxisNode, RDxLine3> {
  using Node = KWxWorkaxisNode;

  RSeRef<Node> BuildSceneNode(Component component, FWxSceneDoc* document, RSeRef<RDxLine3> line, bool) override {
    return Build(component, document, line);
  }
  void UpdateCache(Node* node, std::uint32_t) override { Cache(node); }

  // The node is not yet known by its line, so the proxy does not find the list by itself.
  void BuildDisplayList(List list, Component component, RSeRef<RDxLine3> line, Node* node) override {
    if (!FeatureOf(node)) return;
    const SmartPtr<KWxWorkaxisProxy> proxy = RSe::New<KWxWorkaxisProxy>(list, component, line);
    proxy->SetDisplayListItem(list);
    Node::BuildDisplayList(list, {-1, 0, 0}, {1, 0, 0}, proxy, false);
  }

  void UpdateDisplay(List list, Component component, RSeRef<RDxLine3> line, Node* node) override {
    AutoResize(list, component, line, node);
  }
  void AutoResize(List, Component, RSeRef<RDxLine3> line, Node* node) override {
    if (const WorkFeature* feature = FeatureOf(node)) ResizeDisplay(BoundsAround(*feature), line, node);
  }

  void ResizeDisplay(BBox bounds, RSeRef<RDxLine3>, Node* node) override {
    constexpr double c_margin = 0.16;  // further than the planes that it lies in
    const WorkFeature* feature = FeatureOf(node);
    if (!feature) return;
    const BBox extent = Extent(*feature, bounds, c_margin);
    node->SetDisplayBoundary({extent.min.x, 0, 0}, {extent.max.x, 0, 0});
  }
};

template <>
class HookOf<KWxWorkpointNode> : public Features<KWxWorkpointNode, RDxPoint3> {
  using Node = KWxWorkpointNode;

  RSeRef<Node> BuildSceneNode(Component component, FWxSceneDoc* document, RSeRef<RDxPoint3> point, bool) override {
    return Build(component, document, point);
  }
  void UpdateCache(Node* node, std::uint32_t) override { Cache(node); }
};

template <>
class HookOf<KWxUCSNode> : public Features<KWxUCSNode, RDxUCS> {
  using Node = KWxUCSNode;

  RSeRef<Node> BuildSceneNode(Component component, FWxSceneDoc* document, RSeRef<RDxUCS> system, const OlGeMatrix3d&,
                              bool) override {
    return Build(component, document, system);
  }
  void UpdateCache(Node* node, std::uint32_t) override { Cache(node); }

  // The letters of a loaded triad name their font by a number that held in the process which saved them.
  void OnInitialize(Node* node, RSeRef<RSeIDed> system) override {
    Features::OnInitialize(node, system);
    const List list = node->GetDisplayList();
    if (!FeatureOf(node) || !list.HasTarget() || list->Size() == 0) return;
    list->RemoveAll(true);
    list->SetAttributes(nullptr);
    node->BuildDisplayList({}, list, true, node->GetComponent(), node->GetUCS());
  }
};

#define WORK_FEATURE(Kind, Node, ...) HookOf<Node> s_hookOf##Kind;
#include "framework/attributes/WorkFeatures.def"
HookOf<KWxUCSNode> s_hookOfSystem;

// In the oldest documents only the nodes knew what the user had hidden. Now the model does.
class VisibilityMigrator : public RSeSegmentMigrator {
 public:
  VisibilityMigrator() : RSeSegmentMigrator(u"KWxWorkGeometryVisibilityMigrator") {}

 private:
  using Listed = KWxWorkGeometryVisibilityMigrationContext;

  RSeSegmentMigrationContext* AllocateContext(RSeSegment* segment) override { return new Listed(segment); }

  void Migrate(RSeSegmentMigrationContext* context) override {
    const auto& listed = static_cast<const Listed&>(*context);
    TellModel(listed, listed.Workplanes(), &Listed::GetWorkplane);
    TellModel(listed, listed.Workaxes(), &Listed::GetWorkaxis);
    TellModel(listed, listed.Workpoints(), &Listed::GetWorkpoint);
  }

  template <class Node>
  static void TellModel(const Listed& listed, std::uint32_t count,
                        bool (Listed::*get)(std::uint32_t, RSeRef<Node>&, bool&) const) {
    for (std::uint32_t i = 0; i < count; ++i) {
      RSeRef<Node> node;
      bool visible;
      WorkFeature* feature = (listed.*get)(i, node, visible) ? FeatureOf(node.GetTarget()) : nullptr;
      if (feature) feature->SetVisible(visible);
    }
  }
} s_visibilityMigrator;

}  // namespace
