/*
 * Shows a set of modeller bodies in one multi-body node of a part. The constructor takes the
 * instance node that the part has, or else builds the multi-body node, a group around it and the
 * instance of that group. Adding, removing and showing then go through this instance. The extra at
 * the top fills the display list of the node from the faces and edges of a body, and picks against
 * the same list.
 */
#include "app/custom/ConstructionBodies.h"

#include "app/hooks/BodyPicks.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/model/PartObjects.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"

namespace {

class MultiBodyNodes : public AGxMultiBodyNode::Extra {
  void ClearDisplayList(AGxMultiBodyNode* node) override { node->GetBodyDL()->ClearAll(); }

  void PopulateBodyDL(AGxMultiBodyNode* node, MIxBODY body) override {
    for (const MIxFACE& face : mix::get_all_faces(body)) PopulateBodyDLFace(node, face);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) PopulateBodyDLEdge(node, edge);
  }
  void PopulateBodyDLFace(AGxMultiBodyNode* node, MIxFACE face) override {
    node->GetBodyDL()->AddFace(face, nullptr, 0, false);
  }
  void PopulateBodyDLEdge(AGxMultiBodyNode* node, MIxEDGE edge) override {
    node->GetBodyDL()->AddEdge(edge, nullptr, 0, true);
  }

  void Select(AGxMultiBodyNode* node, TGxSelectionContextBase* pick) override { PickBody(*node->GetBodyDL(), *pick); }
} s_multiBodyNodes;

}  // namespace

ConstructionBodies::ConstructionBodies(Document& document) : m_document(document) {
  PMxPartNode& part = Part(document).Node();
  m_instance = part.GetEEInstanceNode();
  // A part that has the instance already keeps it as it is, hidden or shown, since the code below
  // is not reached.
  if (m_instance.HasTarget()) return;

  // The multi-body node and the instance node are given the same collector.
  const RSeRef<EExCollector> collector = RSe::New<EExCollector>(document.Model());
  auto* node = RSe::New<AGxMultiBodyNode>(document.Graphics(), &part, collector);
  node->SetPartition(document.Partition());
  auto* group = RSe::New<TGxGroupNode>(document.Graphics());
  group->AddChild(node);
  m_instance = RSe::New<AGxInstanceNode>(document.Graphics(), &part, group, collector);
  // Show works through Instance(), so m_instance has to be set before this call.
  Show(true);
  part.AddChild(m_instance);
}

void ConstructionBodies::Add(const MIxBODY& body) {
  EExRef* known = nullptr;
  Node().GetEERef(body, known);
  // The pointer stays null for a body that is not in there. Adding one twice changes nothing and
  // asks for no rebuild.
  if (known) return;
  Node().InsertEERef(body, RSe::New<EExRef>(m_document.Graphics()));
  Node().Invalidate(false, TGxSceneNode::Rebuild);
}

void ConstructionBodies::Remove(const MIxBODY& body) {
  // What is deleted is the reference that Add made for the body, not the body.
  Node().RemoveEERef(body, [](EExRef* reference) { delete reference; });
  Node().Invalidate(false, TGxSceneNode::Rebuild);
}

void ConstructionBodies::Show(bool shown) {
  const SmartPtr<AGxVisibilityAttr> visibility = FindAttr<AGxVisibilityAttr>(Instance());
  if (!visibility) return;
  KWxUserVisibilityAttr::Show(*visibility, shown);
  Instance().Invalidate(true, TGxSceneNode::Appearance);
}
