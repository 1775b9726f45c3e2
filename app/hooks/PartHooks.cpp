// What part nodes get from the model: changes of several bodies at once, and the part as it was at an earlier feature.

#include "app/hooks/BodyHooks.h"
#include "app/model/Announce.h"
#include "app/model/Part.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

namespace {

class PartNodes : public PMxPartNode::Extra {
  void Invalidate(PMxPartNode* part, const InvalidatedFaceDataMap& changes) override {
    for (const auto& [id, faces] : changes)
      if (const RSeRef<PMxBodyNode> body = part->GetBodyNode(id, false); body.HasTarget())
        RenewFaces(*body.GetTarget(), faces);
  }

  // --- Rolling back -------------------------------------------------------------------------------------------------
  // A second part node stands in for the part, in the part's own scene only. It shows the earlier bodies in the way
  // that the live ones are shown, and whatever else there is in the part.
  bool CreateRollBodyNodes(PMxPartNode* part, RSeSegment* segment, const BodyDataMap& bodies, SetOfBodyRefs* made,
                           RSeRef<KWxComponentNode>& result) override {
    const RSeRef<PMxPartNode> rolled = RSe::New<PMxPartNode>(segment, part, bodies, made);
    part->SetSurrogateNode(rolled);
    result = rolled;
    return true;
  }

  void BuildBodyNodes(PMxPartNode* rolled, RSeRef<PMxPartNode> part, const BodyDataMap& bodies,
                      SetOfBodyRefs*) override {
    ShareAttributes(part, *rolled);
    for (const auto& [id, body] : bodies) {
      const RSeRef<PMxBodyNode> live = part->GetBodyNode(id, false);
      if (!live.HasTarget()) continue;
      auto* node = RSe::New<PMxBodyNode>(rolled, rolled, live, body, live->GetSubType());
      ShareAttributes(live, *node);
      rolled->AddChild(node);
    }
    for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*part.GetTarget())) {
      if (!RSe::Cast<PMxBodyNode>(child) && !SCxSketchNode::IsForCachedScenes(child)) rolled->AddChild(child);
    }
  }

  // What is switched meanwhile holds for both.
  template <class Node>
  static void ShareAttributes(const RSeRef<Node>& live, Node& rolled) {
    rolled.SetAttributeStack(live->GetAttributeStack());
    ObserveChanges(live, &rolled);
  }

  void SetSurrogateBodyDL(PMxPartNode* part, const BodyDataMap& bodies) override {
    for (PMxBodyNode* live : ChildrenOf<PMxBodyNode>(*part)) {
      const auto body = bodies.find(live->GetNodeId());
      if (live->HasSurrogateNode() && body != bodies.end()) live->GetSurrogateNode()->SetSurrogateBodyDL(body->second);
    }
  }

  bool ApplyRollToScene(PMxPartNode* part, RSeSegment*, RSeRef<KWxComponentNode> rolled, const RSeRef<RDxNode>&,
                        TGxScenePath, bool) override {
    const RSeRef<TGxGroupNode> around = part->GetParent();
    if (!around.HasTarget()) return false;
    around->AddChild(rolled);
    auto* hidden = RSe::New<KWxBodyVisibilityAttr>(part, c_aboveTheUsers, false);
    hidden->PersistentPath().LocalPath().Push(around);
    hidden->PersistentPath().LocalPath().Push(part);
    around->AttachAttribute(hidden);
    return true;
  }

  bool ClearRollFromScene(PMxPartNode* part) override {
    TGxGroupNode* around = part->GetParent().GetTarget();
    const SmartPtr<KWxBodyVisibilityAttr> hidden = around ? FindAttr<KWxBodyVisibilityAttr>(*around) : nullptr;
    if (!hidden) return false;
    around->DetachAttribute(hidden);
    if (part->HasSurrogateNode()) around->RemoveChild(part->GetSurrogateNode());
    return true;
  }

  bool DeleteRollBodyNodes(PMxPartNode* part, bool) override {
    const RSeRef<PMxPartNode> rolled = part->GetSurrogateNode();
    part->ClearSurrogateNode();
    if (!rolled.HasTarget()) return false;
    for (const RSeRef<TGxSceneNode>& child : std::vector(rolled->GetChildren()))
      if (const auto* body = RSe::Cast<PMxBodyNode>(child.GetTarget()); !(body && body->IsSurrogate()))
        rolled->RemoveChild(child);
    rolled->Destroy(true);
    return true;
  }

  static constexpr std::int32_t c_aboveTheUsers = 2;  // priority of an attribute
} s_partNodes;

}  // namespace
