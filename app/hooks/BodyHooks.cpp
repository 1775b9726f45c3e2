// What the body nodes of a part get from the model: their geometry, what a pick means, and news of changes.

#include "app/hooks/BodyHooks.h"

#include "app/hooks/BodyPicks.h"
#include "app/model/Announce.h"
#include "app/model/Decal.h"
#include "app/model/EditTarget.h"
#include "app/model/Part.h"
#include "bodydl/engine/PMxFaceProxy.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/model/ModelObjects.h"
#include "host/modeler/bodies/MIxEntityTag.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/part/BodySpecialHandlers.h"

namespace {

// One object serves all body nodes, so it keeps no state; what belongs to a node is stored in that
// node. PopulateBodyDL drives the geometry: it fetches the body or bodies and has AddBody enter
// their faces and edges in the display list.
class BodyNodes : public PMxBodyNode::Extra {
 public:
  BodyNodes() : Extra(true) {}

 private:
  // --- A node is made for a body ------------------------------------------------------------------------------------
  // Bodies are numbered by the modeller, in a way that outlives saving.
  std::uint32_t GetNodeId(RSeRef<RDxBody> body) override {
    return static_cast<std::uint32_t>(MIxDualCurrency(body->GetBody(), MIxDualCurrency::c_anyType).GetId());
  }
  void CtorInit(PMxBodyNode* node, RSeRef<RDxBody> body) override {
    // The node carries the number of its body, by which a proxy can later tell which body an
    // entity belongs to.
    node->SetNodeId(GetNodeId(body));
    if (IsOpen(body->GetBody())) node->SetTypeAndCullMode(FBx::Surface);
  }
  // Counts for each edge the faces that have it. In a closed box each of the 12 edges is met
  // twice, so it is not open; in a single rectangular sheet each of the 4 edges is met once, so it
  // is. A body without faces counts as closed.
  static bool IsOpen(const MIxBODY& body) {  // has an edge with a face on one side only
    std::map<MIxEDGE, int> faces;
    for (const MIxFACE& face : mix::get_all_faces(body))
      for (const MIxEDGE& edge : mix::get_all_edges(face)) ++faces[edge];
    return std::ranges::any_of(faces, [](const auto& edge) { return edge.second == 1; });
  }

  // From now on changes of the body arrive in OnEvent, and its end in Erased.
  void OnInitialize(PMxBodyNode* node, RSeRef<RSeIDed> body) override { ObserveChanges(body, node); }

  // --- Geometry -----------------------------------------------------------------------------------------------------
  void GetModelerBody(PMxBodyNode* node, RSeRef<RDxBody> body) override {
    if (!body.HasTarget()) return;
    node->SetStoredModelerBody(body->GetBody());
    // A node with one body gets it both as the single one and as a list of one, so that either way
    // of asking finds it.
    if (!node->IsMultiBody()) return node->SetStoredModelerBodies({body->GetBody()});
    std::vector<std::uint32_t> ids;
    node->GetNodeIds(ids);
    std::vector<MIxBODY> bodies;
    // Each id is looked up as a tag in the partition of the node's own body, so all bodies of the
    // node have to lie in that partition.
    for (const std::uint32_t id : ids)
      bodies.push_back(MIxEntityTag(mix::PartitionOf(body->GetBody()), static_cast<std::int32_t>(id)).GetEntity());
    node->SetStoredModelerBodies(bodies);
  }

  // Where a node shows several bodies, each entity says which one it belongs to. Null otherwise.
  static TGxDLModelProxy* ProxyOf(PMxBodyNode* node, const MIxENTITY& entity) {
    if (!node->IsMultiBody()) return nullptr;
    auto* proxy = RSe::New<PMxFaceProxy>(node, std::vector<NMxFeatureId>());
    proxy->SetBodyId(node->GetNodeId(mix::find_owning_entity(entity)));
    return proxy;
  }

  // A surface may have a body of the modeller alone, which only the node remembers.
  static MIxBODY BodyOf(PMxBodyNode& node) {
    std::vector<MIxBODY> bodies;
    node.GetStoredModelerBodies(bodies);
    // Steps in only when there is neither a model body nor a stored single one, but a list. Its
    // first body must be stored before GetModelerBody is asked below.
    if (!node.GetBody().Value() && node.GetStoredModelerBody().IsNULL() && !bodies.empty())
      node.SetStoredModelerBody(bodies.front());
    return node.GetModelerBody();
  }

  void PopulateBodyDL(PMxBodyNode* node) override {
    const MIxBODY body = BodyOf(*node);
    node->GetBodyDL()->SetBody(body);
    if (body.IsNULL()) return;  // what was loaded stays
    node->Activate();
    // AddBody enters the edges of each face again, so pairs from an earlier run must go first.
    node->FaceEdges().Clear();
    // The single body is the default; only a node with several has the list filled from what it
    // stores.
    std::vector<MIxBODY> bodies{body};
    if (node->IsMultiBody()) node->GetModelerBodies(bodies);
    for (const MIxBODY& each : bodies) AddBody(node, each);
  }

  // An edge between two faces enters the map once under each of them, but the display list once
  // only, since the second loop runs over the edges of the body.
  void AddBody(PMxBodyNode* node, const MIxBODY& body) {
    for (const MIxFACE& face : mix::get_all_faces(body)) {
      PopulateBodyDLFace(node, face);
      PopulateFaceEdgeMap(node, face);
    }
    for (const MIxEDGE& edge : mix::get_all_edges(body)) PopulateBodyDLEdge(node, edge);
  }

  // A mask with the slot as the number of its bit: slot 3 would give 8.
  static constexpr std::uint32_t c_alongBead = 1 << WeldBeadSpecialHandler::c_slot;
  void PopulateBodyDLFace(PMxBodyNode* node, const MIxFACE& face) override {
    const bool isWeldBead = node->GetSubType() == PMxBodyNode::Weldment;
    node->GetBodyDL()->AddFace(face, ProxyOf(node, face), 0, isWeldBead);
    // The item can only be looked up after AddFace has made it. For faces that are not of a weld
    // bead the lookup is skipped.
    if (auto* bead = isWeldBead ? node->GetBodyDL()->GetEntityItem({face, MIxDualCurrency::c_anyType}) : nullptr)
      bead->SetSpecialHandlers(c_alongBead);
    PMxBodyNode::ProcessThreadData(face, *node->GetBodyDL());
    Decal::PutAllOn(*node, face, *node->GetBodyDL());
  }
  void PopulateBodyDLEdge(PMxBodyNode* node, const MIxEDGE& edge) override {
    node->GetBodyDL()->AddEdge(edge, ProxyOf(node, edge), 0, true);
  }
  void PopulateFaceEdgeMap(PMxBodyNode* node, const MIxFACE& face) override {
    for (const MIxEDGE& edge : mix::get_all_edges(face)) node->FaceEdges().Add(face, edge);
  }

  // --- Changes of the model -----------------------------------------------------------------------------------------
  bool OnEvent(PMxBodyNode* node, const RSeEvent* event) override {
    // A change that names its faces renews just those; any other event rebuilds the whole node.
    if (const auto* change = dynamic_cast<const BodyChangedEvent*>(event)) RenewFaces(*node, change->Faces());
    else node->Invalidate(false, TGxSceneNode::Rebuild);
    return true;
  }
  void Erased(PMxBodyNode* node, void*) override {
    // Read before Destroy, since the node cannot be asked afterwards. The part may be gone as
    // well, hence the check.
    const RSeRef part = node->GetPartNode();
    node->Destroy(false);
    if (part.HasTarget()) AnnounceChange(part->GetLogicalComponent());  // for all who measure it
  }

  bool SetOpaque(PMxBodyNode* node, bool opaque) override {
    // False tells the caller that nothing changed.
    if (node->IsOpaque() == opaque) return false;
    // An attribute that is already there is altered, so that no second one piles up on the node.
    if (const SmartPtr<KWxOpacityAttr> opacity = FindAttr<KWxOpacityAttr>(*node)) opacity->SetOpaque(opaque);
    else PushAttr<KWxOpacityAttr>(*node, opaque);
    return true;
  }

  bool GetEditTargetScenePath(TGxScenePath& path) override {
    // A local path, so that the caller's stays as it was when the answer is false.
    TGxScenePath edited;
    if (!FindEditTarget(edited) || edited.Size() == 1) return false;  // nothing is edited in place
    path = edited;
    return true;
  }

  void Select(PMxBodyNode* node, TGxSelectionContextBase* pick) override { PickBody(*node->GetBodyDL(), *pick); }
} s_bodyNodes;

}  // namespace

void RenewFaces(PMxBodyNode& node, const mix::FaceChanges& faces) {
  std::vector<MIxFACE> all = faces.all;
  // The change lists the faces of one body only, but the node needs all that it shows. With bodies
  // of 6 and 5 faces, a change of the first hands on 11 as all, while deleted, modified and added
  // stay those of the first.
  if (node.IsMultiBody()) {
    std::vector<MIxBODY> bodies;
    node.GetModelerBodies(bodies);
    all.clear();
    for (const MIxBODY& body : bodies) {
      const std::vector<MIxFACE> own = mix::get_all_faces(body);
      all.insert(all.end(), own.begin(), own.end());
    }
  }
  node.Invalidate(all, faces.deleted, faces.modified, faces.added);
}
