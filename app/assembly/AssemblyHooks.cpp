// What the nodes of an assembly get from the model: their ids, what they show, and news of changes.

#include "app/assembly/Assembly.h"
#include "app/model/Announce.h"
#include "app/model/EditTarget.h"
#include "host/framework/services/IFxComponentInstanceUtil.h"
#include "host/runtime/RSeTransactions.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"

namespace {

class AssemblyNodes : public AMxAssmNode::Extra {
  void OnInitialize(AMxAssmNode* node, RSeRef<RSeIDed> model) override {
    auto* assembly = RSe::Cast<AssemblyModel>(model.GetTarget());
    if (RSeInterfaceSet* services = assembly ? RSe::InterfaceSet(node) : nullptr)
      services->Add(UTxGuidForIFxAssembly, assembly);
  }
} s_assemblyNodes;

class InstanceNodes : public AMxComponentInstanceNode::Extra {
  using Node = AMxComponentInstanceNode;
  static InstanceModel* ModelOf(const Node* node) {
    return RSe::Cast<InstanceModel>(node->ComponentInstance().GetTarget());
  }

  bool IsTessaly() const override { return true; }

  void InitializeData(Node* node) override {
    if (const InstanceModel* instance = ModelOf(node)) node->SetId(instance->Id());
    node->Initialize(node->ComponentInstance());
  }

  // A node of another document is not stored with the instance, nor is that document read now.
  void OnInitialize(Node* node) override {
    ObserveChanges(node->ComponentInstance(), node);
    const InstanceModel* instance = ModelOf(node);
    if (instance && instance->File() && !instance->IsSuppressed()) node->SetInstancedNode(instance->File()->Node());
  }

  // Undo puts the node back together with its model, and tells views: whoever hears of another may draw this one, or
  // ask where it stands. Others hear of it once all is back, and by then the model may have been moved in answer.
  bool OnEvent(Node* node, const RSeEvent*) override {
    const OlGeMatrix3d& place = node->Matrix(nullptr);
    if (!node->ComponentInstance().HasTarget() || node->ComponentInstance()->GetTransform() == place) return true;
    const auto swap = [node, other = place]() mutable {
      const OlGeMatrix3d now = node->Matrix(nullptr);
      node->SetMatrix(std::exchange(other, now));
      node->Watches().Tell({TGxNodeChange::Place});
    };
    const auto tell = [node] {
      if (node->ComponentInstance().HasTarget()) node->SetMatrix(node->ComponentInstance()->GetTransform());
      node->NotifyChanges(TGxSceneNode::Transform);
    };
    RSeTxnMgr::KeepValue(node, swap, &place, tell);
    node->SetPosition(node->ComponentInstance()->GetTransform());
    return true;
  }
  void Erased(Node* node, void*) override { node->Destroy(true); }

  std::uint32_t GetNodeId(const Node* node) const override { return node->GetId(); }
  bool GetEditTargetScenePath(TGxScenePath& path) const override { return FindEditTarget(path); }
} s_instanceNodes;

// Boxes are measured in the instance's own frame, where they are tightest.
class InstanceBoxes : public IFxComponentInstanceUtil, public RSeStaticInterface {
 public:
  InstanceBoxes() : RSeStaticInterface(UTxGuidForIFxComponentInstanceUtil) {}

  BBox GetBox(RSeRef<TGxSceneNode> node) const override {
    const auto* instance = RSe::Cast<TGxInstanceNode>(node.GetTarget());
    TGxSceneNode* component = instance ? instance->InstancedNode().GetTarget() : nullptr;
    if (auto* assembly = RSe::Cast<AMxAssmNode>(component); assembly && Assembly::HasModel(*assembly))
      return Assembly(*assembly).KnownBounds();
    return component ? component->NetBoundingBox(nullptr) : BBox();
  }
  OlGeMatrix3d GetMatrix(RSeRef<TGxSceneNode>) const override { return {}; }
} s_instanceBoxes;

class PatternNodes : public AMxComponentPatternNode::Extra {
  using Node = AMxComponentPatternNode;

  void InitializeData(Node* node) override { node->Initialize(node->ComponentPattern()); }
  void OnInitialize(Node* node) override { ObserveChanges(node->ComponentPattern(), node); }
  void Erased(Node* node, void*) override { node->Destroy(true); }
  std::uint32_t GetNodeId(Node* node) override {
    const auto* pattern = RSe::Cast<PatternModel>(node->ComponentPattern().GetTarget());
    return pattern ? pattern->Id() : 0;
  }
} s_patternNodes;

class ElementNodes : public AMxComponentPatternElementNode::Extra {
  using Node = AMxComponentPatternElementNode;

  void InitializeData(Node* node) override { node->Initialize(node->GetElement()); }
  void OnInitialize(Node* node) override { ObserveChanges(node->GetElement(), node); }
  void Erased(Node* node, void*) override { node->Destroy(true); }
  std::uint32_t GetElementId(Node* node) override {
    const auto* element = RSe::Cast<ElementModel>(node->GetElement().GetTarget());
    return element ? element->Id() : 0;
  }
} s_elementNodes;

}  // namespace
