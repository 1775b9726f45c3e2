/*
 * Builds the nodes of components that lie in the assembly itself, enters them in the class
 * registry and finds the body nodes under them. Body queries walk the children anew at each call,
 * so no list has to be kept in step when a child comes or goes. Simulation instances also settle
 * who owns the node they show: FixPtrs and PostClone note a shared one, which OwnsSimulation then
 * keeps out of Destroy and the destructor.
 */
#include "modelnodes/assembly/OwnComponentNodes.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/part/PMxBodyNode.h"

// The plain form names a class and its base; a row adds constants and functions to that. FixPtrs
// and PostClone are not virtual, so the row is what makes them known to the runtime.
RSE_REGISTER_PLAIN(KWxWeldbeadNode, KWxComponentNode)
RSE_REGISTER_PLAIN(KWxSimulationNode, KWxComponentNode)
RSE_REGISTER_ROW(KWxVirtualComponentNode, KWxComponentNode, static constexpr bool basePartOnly = true;
                 static constexpr bool passesBaseResult = true)
RSE_REGISTER_PLAIN(KWxWeldbeadInstanceNode, AMxComponentInstanceNode)
RSE_REGISTER_ROW(KWxSimulationInstanceNode, AMxComponentInstanceNode, static constexpr bool basePartOnly = true;
                 static constexpr auto FixPtrs = &KWxSimulationInstanceNode::FixPtrs;
                 static constexpr auto PostClone = &KWxSimulationInstanceNode::PostClone)
KWTG_HOOK(KWxWeldbeadNode, c_pExtra)
KWTG_HOOK(KWxSimulationNode, c_pExtra)
KWTG_HOOK(KWxVirtualComponentNode, c_pExtra)
KWTG_HOOK(KWxWeldbeadInstanceNode, c_pExtra)
KWTG_HOOK(KWxSimulationInstanceNode, c_pExtra)

OwnComponentNode::OwnComponentNode(RSeRef<RDxComponent> component) : KWxComponentNode(component, false) {
  // The stack comes first, since the attribute is pushed onto it. A node read from a stream goes
  // through the other constructor, which makes neither.
  SetAttributeStack(RSe::New<TGxAttributeStack>(this));
  PushAttr<PMxPartDrawAttr>(*this)->SetPriority(1);
}

void OwnBodiesNode::GetBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) {
  for (PMxBodyNode* node : ChildrenOf<PMxBodyNode>(*this)) nodes.push_back(node);
}

void OwnBodiesNode::GetModelerBodies(std::vector<MIxBODY>& bodies) {
  for (PMxBodyNode* node : ChildrenOf<PMxBodyNode>(*this)) bodies.push_back(node->GetModelerBody());
}

RSeRef<PMxBodyNode> OwnBodiesNode::GetBodyNode(MIxENTITY entity, bool) {
  const MIxBODY body = mix::find_owning_entity(entity);
  // Children may have a null body, and one of those could compare equal to a null result here and
  // be returned for an entity that no body owns.
  if (body.IsNULL()) return {};
  // Backwards: if children A and C of A, B, C show the body, C is returned.
  for (PMxBodyNode* node : ChildrenOf<PMxBodyNode>(*this) | std::views::reverse)
    if (node->GetModelerBody() == body) return node;
  return {};
}

RSeRef<PMxBodyNode> OwnBodiesNode::GetBodyNode(std::uint32_t bodyId, bool) {
  return FindChild<PMxBodyNode>(*this, [bodyId](const PMxBodyNode& node) { return node.GetNodeId() == bodyId; });
}

KWxWeldbeadNode::KWxWeldbeadNode(RSeRef<RDxWeldbead> bead) : OwnBodiesNode(bead) {}
void KWxWeldbeadNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

KWxSimulationNode::KWxSimulationNode(RSeRef<RDxSimulation> simulation) : OwnBodiesNode(simulation) {}
void KWxSimulationNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

KWxVirtualComponentNode::KWxVirtualComponentNode(RSeRef<RDxVirtualComponent> component) : OwnComponentNode(component) {}
void KWxVirtualComponentNode::Erased(void* subject) { c_pExtra->Erased(this, subject); }

// --- Instances -------------------------------------------------------------------------------------------------------

KWxWeldbeadInstanceNode::KWxWeldbeadInstanceNode(RSeRef<RDxComponentInstance> instance, RSeRef<AMxDOFNode> freedom,
                                                 const OlGeMatrix3d& matrix)
    : OwnInstanceNode(instance, freedom, matrix) {
  c_pExtra->CtorInit(this);
}

void KWxWeldbeadInstanceNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

KWxSimulationInstanceNode::KWxSimulationInstanceNode(RSeRef<RDxComponentInstance> instance, RSeRef<AMxDOFNode> freedom,
                                                     const OlGeMatrix3d& matrix)
    : OwnInstanceNode(instance, freedom, matrix) {
  c_pExtra->CtorInit(this);
}

KWxSimulationInstanceNode::~KWxSimulationInstanceNode() {
  // A node that is not loaded does not count as owned, so nothing is fetched just to be deleted.
  if (OwnsSimulation()) delete GetComponentNode().GetTarget();
}

// The base spares what was ever shared, and the bodies with it.
void KWxSimulationInstanceNode::Destroy(bool deep) {
  // Comes before the base has its turn with the reference. A shallow call skips it, as does a node
  // that belongs to another instance.
  if (deep && OwnsSimulation()) InstancedNode()->Destroy(true);
  OwnInstanceNode::Destroy(deep);
}

// Of those that show a node its owner is there first, also when all of them come from a document.
void KWxSimulationInstanceNode::FixPtrs(RSeMetaContext&) {
  if (SharesInstancedNode()) m_sharedNode = InstancedNode();
}

UTxResult KWxSimulationInstanceNode::PostClone(KWxSimulationInstanceNode*, RSeCloneCommander*) {
  // A clone that still points at the original's node records it, and OwnsSimulation becomes false
  // for the clone. With a node of its own it records nothing and stays the owner.
  if (SharesInstancedNode()) m_sharedNode = InstancedNode();
  return {};
}

void KWxSimulationInstanceNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }
