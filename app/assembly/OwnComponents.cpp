/*
 * Gives an assembly components that have no document, by making both the model objects and the
 * nodes that show them. Weld and AddSimulation first check the bodies, then get an instance from
 * AddComponent and pass its id to AddBodies, which fills it and announces the change. AddVirtual
 * has no bodies and hangs a glyph under its node instead. The ids answered are those of the
 * instances in the assembly; 0 stands for refused bodies.
 */
#include "app/assembly/OwnComponents.h"

#include "app/assembly/Assembly.h"
#include "app/hooks/GlyphPicks.h"
#include "app/model/Announce.h"
#include "app/model/Features.h"
#include "app/model/Icons.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeRow.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/glyphs/KWxVirtualComponentGlyphNode.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <utility>

RSE_REGISTER_FIELDS(OwnInstanceModel, InstanceModel, RSeField(&Self::m_component), RSeField(&Self::m_bodies))
RSE_REGISTER_FIELDS(VirtualComponent, RDxVirtualComponent, RSeField(&Self::m_name))

RDxBody* OwnInstanceModel::AddBody(const MIxBODY& modelerBody) {
  // The instance owns the new body through m_bodies, and the pointer answered is only for use:
  // AddBodies hands it to the node that displays the body.
  auto* body = RSe::New<RDxBody>(this);
  body->SetBody(modelerBody);
  m_bodies.emplace_back(body);
  return body;
}

namespace {

// The last step for weld beads, simulations and virtual components alike: a node for the instance,
// at the place the instance model holds, is linked to the component's node and put under the root
// of the assembly.
template <class InstanceNode>
std::uint32_t Show(AMxAssmNode& root, InstanceModel& instance, KWxComponentNode* component) {
  auto* node = RSe::New<InstanceNode>(&root, &instance, nullptr, instance.GetTransform());
  node->SetInstancedNode(component);
  root.AddChild(node);
  return instance.Id();
}

// One without bodies so far.
template <class Component, class ComponentNode, class InstanceNode>
std::uint32_t AddComponent(const Assembly& assembly, const GRxColor& color) {
  AssemblyModel& model = assembly.Model();
  auto* component = RSe::New<Component>(&model);
  auto* node = RSe::New<ComponentNode>(&assembly.Node(), component);
  // The colour is kept on the component's node, where AddBodies reads it again for each body,
  // including bodies that are added in a later call.
  FindAttr<PMxPartDrawAttr>(*node)->SetPartMaterial(model.StyleOf(color));
  return Show<InstanceNode>(assembly.Node(), model.Add<OwnInstanceModel>(component, OlGeMatrix3d()), node);
}

// An empty list is refused as well, since all_of alone would accept it. The bodies have to lie in
// the same database as the assembly's model, because the instance there is going to own them;
// IsNULL is asked first so that no partition is looked up for a null body.
bool AreBodiesOf(const AssemblyModel& model, const std::vector<MIxBODY>& bodies) {
  return !bodies.empty() && std::ranges::all_of(bodies, [&](const MIxBODY& body) {
    return !body.IsNULL() && RSe::DatabaseOf(MIxPartition::Of(body)) == RSe::DatabaseOf(&model);
  });
}

std::uint32_t AddBodies(const Assembly& assembly, std::uint32_t id, const std::vector<MIxBODY>& bodies,
                        PMxBodyNode::EBodySubType kind) {
  // The id must belong to an OwnInstanceModel and also be shown by a node. Both are looked up
  // before the loop, so a failure leaves no bodies behind.
  auto* instance = RSe::Cast<OwnInstanceModel>(assembly.Model().Find(id));
  const AMxComponentInstanceNode* shown = assembly.NodeOf(id);
  KWxComponentNode* node = shown ? shown->GetComponentNode().GetTarget() : nullptr;
  if (!instance || !node) return 0;
  for (const MIxBODY& body : bodies) {
    auto* bodyNode = RSe::New<PMxBodyNode>(node, nullptr, instance->AddBody(body), true, kind);
    bodyNode->SetColor(FindAttr<PMxPartDrawAttr>(*node)->GetPartMaterial());  // a cached weld takes only its beads'
    node->AddChild(bodyNode);
  }
  // Announced once, after the loop, so that listeners meet the whole set of bodies and not a part
  // of it.
  assembly.Model().Announce({AssemblyChange::Structure});
  AnnounceChange(&assembly.Model());
  return id;
}

class VirtualGlyphs : public KWxVirtualComponentGlyphNode::Extra {
  using Node = KWxVirtualComponentGlyphNode;

  std::int32_t ImageID(Node*, TGxRenderContext*) override {
    // The exchange lets the icon be supplied on the first request only, however many glyphs are
    // drawn, as they share this one object.
    if (!std::exchange(m_hasIcon, true)) SupplyIcon(Node::c_images[0], u"V", {0.55f, 0.25f, 0.7f, 1});
    return 0;
  }
  void OnSelected(Node*, TGxSelectionContextBase* pick, const OlGePoint3d&) override { PickGlyph(*pick); }

  bool m_hasIcon = false;
} s_virtualGlyphs;

}  // namespace

std::uint32_t Assembly::Weld(const std::vector<MIxBODY>& beads) {
  constexpr GRxColor c_weldMetal{0.78f, 0.72f, 0.62f, 1};
  // Checked before AddComponent, so that refused beads do not leave an empty weld component in the
  // assembly.
  if (!AreBodiesOf(Model(), beads)) return 0;
  // An assembly keeps its beads in one weld instance. The first call creates it, and later calls
  // find its node and add to it, so they answer the same id.
  const RSeRef<KWxWeldbeadInstanceNode> welds = FindChild<KWxWeldbeadInstanceNode>(Node());
  const std::uint32_t id =
      welds.HasTarget() ? welds->GetId()
                        : AddComponent<RDxWeldbead, KWxWeldbeadNode, KWxWeldbeadInstanceNode>(*this, c_weldMetal);
  return AddBodies(*this, id, beads, PMxBodyNode::Weldment);
}

std::uint32_t Assembly::AddSimulation(const std::vector<MIxBODY>& bodies, const GRxColor& color) {
  if (!AreBodiesOf(Model(), bodies)) return 0;
  // Unlike Weld, this makes a new component on each call, so two simulations can have different
  // colours and ids.
  const std::uint32_t id = AddComponent<RDxSimulation, KWxSimulationNode, KWxSimulationInstanceNode>(*this, color);
  return AddBodies(*this, id, bodies, PMxBodyNode::Simulation);
}

std::uint32_t Assembly::AddVirtual(const WString& name, const OlGePoint3d& at) {
  auto* component = RSe::New<VirtualComponent>(m_model, name);
  // The instance carries the position, as a pure translation, so the glyph below needs no place of
  // its own.
  InstanceModel& instance = Model().Add<OwnInstanceModel>(component, OlGeMatrix3d::translation(at.asVector()));
  auto* node = RSe::New<KWxVirtualComponentNode>(m_node, component);
  node->AddChild(RSe::New<KWxVirtualComponentGlyphNode>(m_node));
  return Show<AMxComponentInstanceNode>(Node(), instance, node);
}
