/*
 * Brings modeller bodies into a part through other nodes than its ordinary ones: custom bodies of
 * a client, sets of bodies drawn from one plane, and one node for several bodies. A custom body
 * takes two steps, as the reference from HandOver is what PlaceCustomBody builds its node on. A
 * BodySet keeps its set and plane node, and each body added to it joins that set. The extras at
 * the top answer picks on custom and set bodies from their display lists.
 */
#include "app/custom/OtherBodies.h"

#include "app/hooks/BodyPicks.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/view/TGxToleranceList.h"
#include "modelnodes/custom/TGxCustomBodyRef.h"

namespace {

class CustomBodyNodes : public TGxCustomBodyNode::Extra {
  // The list itself passes over entities that are marked as not selectable.
  void Select(TGxCustomBodyNode* node, TGxSelectionContextBase* pick) override {
    // One of the two is enough to go on. A node that cannot be selected as a whole may still have
    // faces or edges that can.
    if (node->GetSelectable() || node->GetChildrenAreSelectable()) PickBody(*node->GetBodyDL(), *pick);
  }
} s_customBodyNodes;

class BodySetNodes : public MBxBodyNode::Extra {
  void Select(MBxBodyNode* node, TGxSelectionContextBase* pick) override { PickBody(*node->GetBodyDL(), *pick); }
} s_bodySetNodes;

// The id is the modeller's, so a body has the same one whether it is handed over alone or with
// others.
std::uint32_t IdOf(const MIxBODY& body) {
  return static_cast<std::uint32_t>(MIxDualCurrency(body, MIxDualCurrency::c_anyType).GetId());
}

}  // namespace

TGxCustomBodyRef& HandOver(Document& document, const MIxBODY& body) {
  return *RSe::New<TGxCustomBodyRef>(document.Graphics(), body, IdOf(body));
}

// A loaded custom body never asks the modeller, so it is stored with what views at any distance need.
TGxCustomBodyNode& PlaceCustomBody(Document& document, TGxCustomBodyRef& body, const OlGeMatrix3d& place) {
  auto* node = RSe::New<TGxCustomBodyNode>(document.Graphics(), &body);
  TGxToleranceList stored;
  stored.SetStandard();
  node->GetBodyDL()->SetMustBeSavedTolerances(stored);
  // The place belongs to the instance node. The custom body node that is returned stands below it
  // and knows nothing of the place.
  Part(document).Node().AddChild(RSe::New<TGxInstanceNode>(document.Graphics(), place, node));
  return *node;
}

void AddRenderStyle(Document& document, const WString& name, const GRxMaterial& material) {
  FBxStylesManager& styles = *document.SceneDoc().GetStylesManager();
  FWxStylesCollection* all = styles.GetCollection(FBxStylesManager::c_RenderingCollection);
  // A document may have no collection of rendering styles yet. The first call makes it, and later
  // ones add to it.
  if (!all) all = styles.MakeCollection(FBxStylesManager::c_RenderingCollection, document.Model());
  auto* style = RSe::New<FWxRenderingStyle>(document.Model(), name);
  style->SetRenderAttributes(material);
  all->AddStyle(style);
}

// The plane node is built on the set, so m_set has to stay declared before m_plane: members are
// initialised in the order of their declaration.
BodySet::BodySet(Document& document, const OlGeMatrix3d& sketchPlane)
    : m_document(document),
      m_set(RSe::New<RDxBodySet>(document.Model())),
      m_plane(RSe::New<MBxSketchPlaneNode>(document.Graphics(), m_set, sketchPlane)) {
  Part(document).Node().AddChild(m_plane);
}

MBxBodyNode& BodySet::Add(const MIxBODY& modelerBody, bool isMember) {
  PMxPartNode& part = Part(m_document).Node();
  auto* body = RSe::New<RDxBody>(m_document.Model());
  body->SetBody(modelerBody);
  auto* node =
      RSe::New<MBxBodyNode>(m_document.Graphics(), &part, body, m_set, isMember ? MBxBodyNode::Member : 0, true);
  part.AddChild(node);
  return *node;
}

PMxBodyNode& AddSeveralBodies(Document& document, const std::vector<MIxBODY>& bodies) {
  // The first body makes the node as an ordinary one, and the list is laid over it afterwards. An
  // empty list would fail here, at front().
  PMxBodyNode& node = Part(document).Add(bodies.front());
  std::vector<std::uint32_t> ids;
  // Ids and bodies keep the same order and length, so ids[2] names bodies[2].
  for (const MIxBODY& body : bodies) ids.push_back(IdOf(body));
  node.SetMultiBodyFlag(true);
  node.SetNodeIds(ids);
  node.SetStoredModelerBody(bodies.front());
  node.SetStoredModelerBodies(bodies);
  // The rebuild comes last, when the flag, the ids and the stored bodies are all in place.
  node.Invalidate(false, TGxSceneNode::Rebuild);
  return node;
}
