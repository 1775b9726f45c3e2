/*
 * Runs a part's node as the parent of its body, mesh, sketch and instance nodes: it finds them,
 * lists them and passes calls on to them. It keeps no list of its own, so each call walks the
 * current children. Searches by id or entity mostly go from the last child back, so that a later
 * child wins. For rolling back, a second part node serves as surrogate, and its bodies are paired
 * with those of this one. Work on body data goes to the hook c_pPartExtra.
 */
#include "modelnodes/part/PMxPartNode.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/PartObjects.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/view/TGxDumpUtil.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"
#include "modelnodes/mesh/TGxMeshGroupNode.h"
#include "modelnodes/part/AGxInstanceNode.h"
#include "modelnodes/part/AGxMultiBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"

template <>
struct RSeRow<PMxPartNode> {
  using T = PMxPartNode;
  using Parent = KWxComponentNode;
  using Embedded = std::tuple<GRxMaterial>;
  static constexpr UTxLiteralStr name = u"PMxPartNode";
  // The migration functions compare the stored number with 1 and with 3 to 5, so a number once
  // written has to keep its meaning.
  static constexpr std::uint16_t version = 8;
  // The surrogate reference and its flag are not listed here, so they are not among the stored
  // fields.
  static constexpr std::tuple fields{RSeField(&T::m_material).NotCloned()};
  static constexpr auto LoadMigrate = &T::LoadMigrate;
  static constexpr auto FixPtrsMigrate = &T::FixPtrsMigrate;
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
};
RSE_REGISTER(PMxPartNode)
KWTG_HOOK(PMxPartNode, c_pPartExtra)

PMxPartNode::PMxPartNode(RSeRef<RDxPart> part) : KWxComponentNode(part, false) {
  // The stack has to be there before the draw attribute is pushed onto it.
  SetAttributeStack(RSe::New<TGxAttributeStack>(this));
  PushAttr<PMxPartDrawAttr>(*this)->SetPriority(1);
}

PMxPartNode::PMxPartNode(RSeRef<PMxPartNode> source, const BodyDataMap& data, SetOfBodyRefs* bodies)
    : KWxComponentNode(source->GetLogicalComponent(), true) {
  // The surrogate gets a stack of its own, built from that of the source; if the source has none,
  // none is set here. The hook comes last, so the bodies are built below a node that already has
  // its attributes.
  if (const SmartPtr<TGxAttributeStack> stack = source->GetAttributeStack())
    SetAttributeStack(RSe::New<TGxAttributeStack>(this, *stack));
  c_pPartExtra->BuildBodyNodes(this, source, data, bodies);
}

RSeRef<RDxPart> PMxPartNode::GetPart() const { return RSeRef<RDxPart>(GetLogicalComponent()); }

void PMxPartNode::SetMaterial(const GRxMaterial& material) {
  m_material = material;
  // Reaches the bodies that are children now; one added later does not get the material from here.
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this)) body->SetMaterial(material);
}

void PMxPartNode::SetLogicalComponentInLoad() {
  const RSeSegment* segment = RSe::SegmentOf(this);
  // A component that is already set is kept. Otherwise only a node in the segment of this name
  // takes one from the document, and without the document service it stays empty.
  if (GetLogicalComponent().Value() || !segment || segment->Name() != u"PmGraphicsSegment") return;
  if (const auto* document = RSe::Service<IFxComponent>(this)) SetLogicalComponent(document->GetComponent());
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

void PMxPartNode::GetBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) {
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this)) nodes.push_back(body);
}

void PMxPartNode::GetModelerBodies(std::vector<MIxBODY>& bodies) {
  for (PMxBodyNode* node : ChildrenOf<PMxBodyNode>(*this)) {
    // Each node fills a vector of its own, so what the caller's vector already holds stays,
    // whatever the node does with its argument.
    std::vector<MIxBODY> own;
    node->GetModelerBodies(own);
    bodies.insert(bodies.end(), own.begin(), own.end());
  }
}

RSeRef<PMxBodyNode> PMxPartNode::GetBodyNode(MIxENTITY entity, bool) {
  // An entity without an owning body ends the search here, before any node is asked about a null
  // body.
  const MIxBODY body = mix::find_owning_entity(entity);
  if (body.IsNULL()) return {};
  for (PMxBodyNode* node : ChildrenOf<PMxBodyNode>(*this) | std::views::reverse)
    if (node->Shows(body)) return node;
  return {};
}

RSeRef<PMxBodyNode> PMxPartNode::GetBodyNode(std::uint32_t id, bool) {
  // If two children show id 7, the later one is returned.
  for (PMxBodyNode* node : ChildrenOf<PMxBodyNode>(*this) | std::views::reverse)
    if (node->Shows(id)) return node;
  return {};
}

RSeRef<PMxBodyNode> PMxPartNode::GetSurrogateBodyNode(const MIxENTITY& entity) {
  const MIxBODY body = mix::find_owning_entity(entity);
  if (body.IsNULL()) return {};
  // Goes through the surrogates of this part's own bodies, not through the children of
  // m_surrogateNode. A surrogate body that was paired with no own body is therefore not found.
  for (PMxBodyNode* node : ChildrenOf<PMxBodyNode>(*this) | std::views::reverse) {
    const RSeRef<PMxBodyNode> surrogate = node->GetSurrogateNode();
    if (surrogate.HasTarget() && surrogate->Shows(body)) return surrogate;
  }
  return {};
}

// Solids are taken whatever their use. With otherTypes, a body of another type is taken too if its
// use is Normal.
void PMxPartNode::GetSolidBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes, bool otherTypes) {
  for (PMxBodyNode* node : ChildrenOf<PMxBodyNode>(*this) | std::views::reverse)
    if (node->GetType() == FBx::Solid || (otherTypes && node->GetUse() == FBx::Normal)) nodes.push_back(node);
}

void PMxPartNode::GetSolidModelerBodies(std::vector<MIxBODY>& bodies) {
  std::vector<RSeRef<PMxBodyNode>> nodes;
  GetSolidBodyNodes(nodes, true);
  // Nodes whose modeler body is null are left out, so the result can be shorter than the list of
  // nodes.
  for (const RSeRef<PMxBodyNode>& node : nodes)
    if (const MIxBODY& body = node->GetModelerBody(); !body.IsNULL()) bodies.push_back(body);
}

bool PMxPartNode::HasModelerBody() {
  std::vector<MIxBODY> bodies;
  GetModelerBodies(bodies);
  // Null bodies do not count: a list of two null bodies gives false, as an empty one does.
  return std::ranges::any_of(bodies, [](const MIxBODY& body) { return !body.IsNULL(); });
}

bool PMxPartNode::IsBaseFeature() {
  std::vector<MIxBODY> bodies;
  GetSolidModelerBodies(bodies);
  // A single body without a lump still counts as nothing. Two bodies give false even if neither
  // has a lump, since the lump is looked at only when there is exactly one.
  return bodies.empty() || (bodies.size() == 1 && mix::get_lump(bodies.front()).IsNULL());
}

// --- Other nodes -----------------------------------------------------------------------------------------------------

// The last folder first; within one, in order.
static std::vector<RSeRef<TGxMeshFeatureNode>> MeshFeaturesOf(const PMxPartNode& part) {
  std::vector<RSeRef<TGxMeshFeatureNode>> features;
  // GetFeatureNodes has to append; if it replaced the contents, only the features of the last
  // group visited would remain.
  for (TGxMeshGroupNode* group : ChildrenOf<TGxMeshGroupNode>(part) | std::views::reverse)
    group->GetFeatureNodes(features);
  return features;
}

template <class Node>
static RSeRef<Node> FirstWithId(const std::vector<RSeRef<Node>>& nodes, std::uint32_t id) {
  // Empty references are passed over before the id is read. With duplicate ids the first in the
  // vector wins, so the order in which the caller fills it decides.
  for (const RSeRef<Node>& node : nodes)
    if (node.GetTarget() && node->GetNodeId() == id) return node;
  return {};
}

RSeRef<TGxMeshGroupNode> PMxPartNode::GetMeshGroupNode(std::uint32_t id) {
  std::vector<RSeRef<TGxMeshGroupNode>> groups;
  // Filled from the last child back, so that FirstWithId returns the last group with this id.
  for (TGxMeshGroupNode* group : ChildrenOf<TGxMeshGroupNode>(*this) | std::views::reverse) groups.push_back(group);
  return FirstWithId(groups, id);
}

RSeRef<TGxMeshFeatureNode> PMxPartNode::GetMeshFeatureNode(std::uint32_t id) {
  return FirstWithId(MeshFeaturesOf(*this), id);
}

RSeRef<TGxMeshBodyNode> PMxPartNode::GetMeshBodyNode(std::uint32_t id) {
  std::vector<RSeRef<TGxMeshBodyNode>> bodies;
  GetMeshBodyNodes(bodies);
  return FirstWithId(bodies, id);
}

void PMxPartNode::GetMeshBodyNodes(std::vector<RSeRef<TGxMeshBodyNode>>& nodes) {
  // Appends feature by feature in the order of MeshFeaturesOf, which also decides which body
  // GetMeshBodyNode finds for a duplicate id.
  for (const RSeRef<TGxMeshFeatureNode>& feature : MeshFeaturesOf(*this)) feature->GetBodyNodes(nodes);
}

TGxScenePath PMxPartNode::GetNodeScenePath(std::uint32_t id) {
  TGxScenePath path;
  // The kind is tested along with the id, so a child of another kind with the same number is not
  // taken. The path holds just the node found, without this part, and is empty if there is none.
  const RSeRef<TGxSceneNode> node = FindChild<TGxSceneNode>(*this, [&](const TGxSceneNode& child) {
    const ENodeType kind = child.NodeType();
    return child.GetNodeId() == id && (IsWorkFeature(kind) || kind == PlanarSketch || kind == Sketch3D);
  });
  if (node.HasTarget()) path.Push(node);
  return path;
}

RSeRef<AGxInstanceNode> PMxPartNode::GetEEInstanceNode() { return FindChild<AGxInstanceNode>(*this); }

// --- For all bodies --------------------------------------------------------------------------------------------------

void PMxPartNode::Invalidate(bool deep, std::int32_t code) {
  // The base class sees every code, but only Rebuild goes on to the bodies and meshes, and a
  // surrogate never passes it on. For other codes nothing is invalidated on the children from
  // here.
  KWxComponentNode::Invalidate(deep, code);
  if (IsSurrogate() || code != Rebuild) return;
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this)) body->Invalidate(deep, code);
  std::vector<RSeRef<TGxMeshBodyNode>> meshes;
  GetMeshBodyNodes(meshes);
  for (const RSeRef<TGxMeshBodyNode>& mesh : meshes) mesh->Invalidate(deep, code);
}

void PMxPartNode::Invalidate(const InvalidatedFaceDataMap& faces) { c_pPartExtra->Invalidate(this, faces); }

void PMxPartNode::DrawFaces(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this))
    if (body->IsVisible() && !body->IsConsumed()) body->DrawFaces(graphics, attributes);
}

void PMxPartNode::DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this))
    if (body->IsVisible() && !body->IsConsumed()) body->DrawEdges(graphics, attributes);
}

bool PMxPartNode::ActivatedEntitiesAreOK() {
  // An inactive part is fine without its bodies being asked; in an active one the first body that
  // is not ends the loop.
  if (!IsActive()) return true;
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this))
    if (!body->ActivatedEntitiesAreOK()) return false;
  return true;
}

static std::vector<RSeRef<AGxMultiBodyNode>> MultiBodyNodesOf(const RSeRef<AGxInstanceNode>& instance) {
  std::vector<RSeRef<AGxMultiBodyNode>> nodes;
  // Without an instance node the list is empty, so callers can loop over it without a test.
  if (instance.HasTarget()) instance->GetMultiBodyNodes(nodes);
  return nodes;
}

void PMxPartNode::ReFacetBeforeSaving() {
  // The part's own bodies come first, because the return below leaves the function when there is
  // no loaded instance and must not skip them.
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this)) body->ReFacetBeforeSaving();
  const RSeRef<AGxInstanceNode> instance = GetEEInstanceNode();
  if (!instance.HasTarget() || !instance->InstancedNode().IsLoaded()) return;  // what was never read has not changed
  for (const RSeRef<AGxMultiBodyNode>& node : MultiBodyNodesOf(instance)) node->ReFacetBeforeSaving();
}

void PMxPartNode::PrepareForProgramaticSave() {
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this)) body->PrepareForProgramaticSave();
  for (const RSeRef<AGxMultiBodyNode>& node : MultiBodyNodesOf(GetEEInstanceNode())) node->PrepareForProgramaticSave();
}

void PMxPartNode::SetMustBeSavedTolerances(const TGxToleranceList& tolerances) {
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this)) body->SetMustBeSavedTolerances(tolerances);
  for (const RSeRef<AGxMultiBodyNode>& node : MultiBodyNodesOf(GetEEInstanceNode()))
    node->SetMustBeSavedTolerances(tolerances);
}

// --- Rolling back ----------------------------------------------------------------------------------------------------

void PMxPartNode::SetSurrogateNode(const RSeRef<PMxPartNode>& surrogate) {
  // An empty reference means clearing, so below this line the surrogate has a target.
  if (!surrogate.HasTarget()) return ClearSurrogateNode();
  m_surrogateNode = surrogate;
  m_hasSurrogate = true;
  // Pairs by id, from the surrogate's side. With surrogate bodies 3 and 5 and own bodies 3 and 4,
  // body 3 is paired and 5 is passed over, as GetBodyNode finds nothing for it.
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*surrogate.GetTarget()))
    if (const RSeRef<PMxBodyNode> own = GetBodyNode(body->GetNodeId(), false); own.HasTarget())
      own->SetSurrogateNode(body);
}

void PMxPartNode::ClearSurrogateNode() {
  // Every body is told, paired or not. The reference and the flag are reset together, since
  // HasSurrogateNode reads only the flag.
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*this)) body->ClearSurrogateNode();
  m_surrogateNode = {};
  m_hasSurrogate = false;
}

void PMxPartNode::SetSurrogateBodyDL(const BodyDataMap& data) { c_pPartExtra->SetSurrogateBodyDL(this, data); }

bool PMxPartNode::CreateRollBodyNodes(RSeSegment* segment, const BodyDataMap& data, SetOfBodyRefs* bodies,
                                      RSeRef<KWxComponentNode>& result) {
  // The default in Extra returns false and leaves result as it was, so the return value has to be
  // tested before result is used.
  return c_pPartExtra->CreateRollBodyNodes(this, segment, data, bodies, result);
}
bool PMxPartNode::DeleteRollBodyNodes(bool flag) { return c_pPartExtra->DeleteRollBodyNodes(this, flag); }
bool PMxPartNode::ApplyRollToScene(RSeSegment* segment, RSeRef<KWxComponentNode> rolled, const RSeRef<RDxNode>& model,
                                   TGxScenePath path, bool flag) {
  return c_pPartExtra->ApplyRollToScene(this, segment, rolled, model, std::move(path), flag);
}
bool PMxPartNode::ClearRollFromScene() { return c_pPartExtra->ClearRollFromScene(this); }

// --- As a scene node -------------------------------------------------------------------------------------------------

void PMxPartNode::AddChild(RSeRef<TGxSceneNode> child) {
  KWxComponentNode::AddChild(child);
  // While a surrogate is set, the same child goes below it too, not a copy. Children added before
  // that are not passed on here.
  if (m_surrogateNode.HasTarget()) m_surrogateNode->AddChild(child);
}

void PMxPartNode::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  KWxComponentNode::Dump_Children(kind, name, children);
  // The surrogate is not among the children, so it is added by hand, and only to a dump of all of
  // them.
  if (kind == AllChildren && m_surrogateNode.HasTarget()) children.push_back(m_surrogateNode.GetTarget());
}

void PMxPartNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpLevel(this, attrs);
  TGxDumpUtil::Dump(attrs, u"Material", m_material);
  attrs.AddAttr(u"HasSurrogatePartNode", m_hasSurrogate);
}

void PMxPartNode::AddToDump(CStringArray& lines) { c_pPartExtra->AddToDump(this, lines); }
void PMxPartNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }
