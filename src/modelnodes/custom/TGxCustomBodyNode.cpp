/*
 * Shows a modeller body, or some of its faces, through a display list of its own while holding a
 * counted reference to the body. The constructors keep one order: Share takes and counts the
 * reference, a populating step fills m_bodyDL, and ShowBothSides puts an attribute on the faces.
 * Loaded and copied nodes become counted in PostRestore and PostClone instead. What may be picked
 * is kept in attribute stacks, on the whole list and on single entities, and not in members of the
 * node.
 */
#include "modelnodes/custom/TGxCustomBodyNode.h"

#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "modelnodes/custom/TGxCustomBodyRef.h"

template <>
struct RSeRow<TGxCustomBodyNode> {
  using T = TGxCustomBodyNode;
  using Parent = TGxSceneNode;
  using Embedded = std::tuple<TGxBodyDisplayList>;
  static constexpr UTxLiteralStr name = u"TGxCustomBodyNode";
  static constexpr std::uint16_t version = 3;
  // m_isCounted and m_style are not among the stored fields. The node id is not cloned, so a copy
  // gets its id from the reference through Share.
  static constexpr std::tuple fields{RSeField(&T::m_reference),
                                     RSeField(&T::m_bodyDL),
                                     RSeField(&T::m_DisplaySilhouettes),
                                     RSeField(&T::m_AllowSlicing).Since(2),
                                     RSeField(&T::m_styleName).Since(2),
                                     RSeField(&T::m_TransparentInInactiveMode).Since(2),
                                     RSeField(&T::m_nodeId).Since(3).NotCloned()};
  static constexpr auto BeforeSave = &T::BeforeSave;
  static constexpr auto PostRestore = &T::PostRestore;
  static constexpr auto PostClone = &T::PostClone;
};
RSE_REGISTER(TGxCustomBodyNode)
KWTG_HOOK(TGxCustomBodyNode, c_pCustomBodyGraphicsExtra)

// Known by its name, with nothing left to mend.
static void LeaveAsItIs(TGxCustomBodyNode&) {}
static Migrator<TGxCustomBodyNode, LeaveAsItIs> s_formerCustomBodyNodes(u"TGxCustomBodyNodeMigrator");

// --- Making one ------------------------------------------------------------------------------------------------------

TGxCustomBodyNode::TGxCustomBodyNode(const MIxBODY& body, std::uint32_t nodeId)
    : m_DisplaySilhouettes(true), m_nodeId(nodeId) {
  Share(RSe::New<TGxCustomBodyRef>(this, body, nodeId));
  // A virtual call from a constructor does not reach a derived class, and the qualified name makes
  // that plain: an override of PopulateBodyDL is not used here.
  TGxCustomBodyNode::PopulateBodyDL(body);
  ShowBothSides();
}

TGxCustomBodyNode::TGxCustomBodyNode(const std::vector<MIxFACE>& faces, std::uint32_t nodeId)
    : m_DisplaySilhouettes(true), m_nodeId(nodeId) {
  // An empty vector has no front to ask for its owner. Such a node stays without a reference, and
  // GetBody then returns a default MIxBODY.
  if (!faces.empty()) Share(RSe::New<TGxCustomBodyRef>(this, MIxBODY(mix::find_owning_entity(faces.front())), nodeId));
  PopulateBodyDLFromFaces(faces);
  ShowBothSides();
}

TGxCustomBodyNode::TGxCustomBodyNode(TGxCustomBodyRef* reference) : m_DisplaySilhouettes(true) {
  // No id was given, so m_nodeId is still 0 and Share takes over the one of the reference.
  Share(reference);
  TGxCustomBodyNode::PopulateBodyDL(GetBody());
  ShowBothSides();
}

TGxCustomBodyNode::TGxCustomBodyNode(TGxCustomBodyRef* reference, const std::vector<MIxFACE>& faces)
    : m_DisplaySilhouettes(true) {
  Share(reference);
  PopulateBodyDLFromFaces(faces);
  ShowBothSides();
}

TGxCustomBodyNode::~TGxCustomBodyNode() {
  // Gives back the one count that this node holds. A node that was never counted, such as one
  // whose loading stopped before PostRestore, must not lower the count for the others.
  if (m_isCounted && m_reference.HasTarget()) m_reference->DecRef();
}

void TGxCustomBodyNode::Share(TGxCustomBodyRef* reference) {
  if (!reference) return;
  m_reference = reference;
  // Matched by the single DecRef in the destructor, so Share may run only once for a node.
  reference->IncRef();
  m_isCounted = true;
  // Has to follow the assignment of m_reference, which the id is read from.
  InitializeNodeId();
}

void TGxCustomBodyNode::ShowBothSides() {
  GetAttributes(BodyGroup::Faces, true)->Push(RSe::New<TGxFaceCullingPrimAttr>(this, 0, 1));
}

void TGxCustomBodyNode::InitializeNodeId() {
  // An id of 0 means none, so an id that the client gave is kept.
  if (!m_nodeId && m_reference.HasTarget()) m_nodeId = m_reference->GetNodeId();
}

void TGxCustomBodyNode::BeforeSave(RSeStream&) { m_bodyDL.FillForGood(); }

UTxResult TGxCustomBodyNode::PostRestore(RSeMetaContext&) {
  // Calling Share here would count the node a second time.
  m_isCounted = true;  // the stored count has it
  return {};
}

UTxResult TGxCustomBodyNode::PostClone(TGxCustomBodyNode*, RSeCloneCommander*) {
  // The copy already points to the reference but is not yet counted by it. Share sets the same
  // target again, adds the count and fills in the id.
  Share(m_reference.GetTarget());
  return {};
}

// --- What it shows ---------------------------------------------------------------------------------------------------

MIxBODY TGxCustomBodyNode::GetBody() const { return m_reference.HasTarget() ? m_reference->GetBody() : MIxBODY(); }

void TGxCustomBodyNode::PopulateBodyDL(const MIxBODY& body) {
  m_bodyDL.SetBody(body);
  // Faces, edges and vertices are each asked of the whole body at once, so there is no test for
  // shared ones as in PopulateBodyDLFromFaces.
  for (const MIxFACE& face : mix::get_all_faces(body)) m_bodyDL.AddFace(face, nullptr, 0, true);
  for (const MIxEDGE& edge : mix::get_all_edges(body)) m_bodyDL.AddEdge(edge, nullptr, 0, true);
  for (const MIxVERTEX& vertex : mix::get_all_vertices(body)) m_bodyDL.AddVertex(vertex, nullptr, 0, true);
}

void TGxCustomBodyNode::PopulateBodyDLFromFaces(const std::vector<MIxFACE>& faces) {
  const auto isNew = [&](const MIxENTITY& entity) {
    return !m_bodyDL.GetEntityItem({entity, MIxDualCurrency::c_anyType});
  };
  for (const MIxFACE& face : faces) {
    // Faces are added without the isNew test, so the caller should list each face once.
    m_bodyDL.AddFace(face, nullptr, 0, true);
    // Neighbouring faces share edges and vertices, which must enter the list once. Two faces of
    // four edges each that meet in one edge give 4 + 3 = 7 edges, because the second face finds
    // the common one already there.
    for (const MIxEDGE& edge : mix::get_all_edges(face))
      if (isNew(edge)) m_bodyDL.AddEdge(edge, nullptr, 0, true);
    for (const MIxVERTEX& vertex : mix::get_all_vertices(face))
      if (isNew(vertex)) m_bodyDL.AddVertex(vertex, nullptr, 0, true);
  }
}

static void Append(TGxDisplayList* list, std::vector<TGxBodyDLEntity*>& entities) {
  // The pointers refer to entities of the list itself, so they are of use only as long as those
  // entities exist.
  ForEachEntity<TGxBodyDLEntity>(list, [&](TGxBodyDLEntity& entity) { entities.push_back(&entity); });
}

void TGxCustomBodyNode::GetFaces(std::vector<TGxBodyDLEntity*>& faces) {
  Append(m_bodyDL.GetBuilder()->GetFaceList(), faces);
}

void TGxCustomBodyNode::GetEdges(std::vector<TGxBodyDLEntity*>& edges) {
  Append(m_bodyDL.GetBuilder()->GetEdgeList(), edges);
}

void TGxCustomBodyNode::GetVertices(std::vector<TGxBodyDLEntity*>& vertices) {
  Append(m_bodyDL.GetBuilder()->GetVertexList(), vertices);
}

SmartPtr<TGxPrimitiveAttr> TGxCustomBodyNode::FindAttribute(std::int32_t aspect,
                                                            TGxPrimitiveAttrType::EPrimitiveAttrType type) {
  // Nothing is created for a mere question: a missing stack gives null, just like a missing
  // attribute.
  const SmartPtr<TGxPrimAttrStack> stack = GetAttributes(aspect, false);
  return stack ? stack->Find(type) : nullptr;
}

// --- Picking ---------------------------------------------------------------------------------------------------------

namespace {

// One kind of switch on attribute stacks, which may be null. It is off where it is missing.
template <class Attribute, std::int32_t Type>
struct Switch {
  static bool IsOn(const SmartPtr<TGxPrimAttrStack>& stack) {
    // A missing stack, a missing attribute and an attribute of another class all end as null here,
    // and so read as off.
    const Attribute* found = stack ? RSe::Cast<Attribute>(stack->Find(Type).get()) : nullptr;
    return found && found->IsOn();
  }
  static void Set(const SmartPtr<TGxPrimAttrStack>& stack, bool on) {
    if (!stack) return;
    // An attribute that was already there may hold the other value, so it is set even though a new
    // one is pushed with the right one.
    if (const SmartPtr<Attribute> found = FindOrPush<Attribute>(*stack, Type, on, 1)) found->SetOn(on);
  }
};

using Selectable = Switch<TGxSelectablePrimAttr, TGxPrimitiveAttrType::Selectable>;
using ChildrenAreSelectable = Switch<TGxChildrenAreSelectablePrimAttr, TGxPrimitiveAttrType::ChildrenAreSelectable>;

}  // namespace

bool TGxCustomBodyNode::GetSelectable() { return Selectable::IsOn(GetAttributes(c_wholeList, false)); }
void TGxCustomBodyNode::SetSelectable(bool selectable) {
  Selectable::Set(GetAttributes(c_wholeList, true), selectable);
}

bool TGxCustomBodyNode::GetChildrenAreSelectable() {
  return ChildrenAreSelectable::IsOn(GetAttributes(c_wholeList, false));
}

void TGxCustomBodyNode::SetChildrenAreSelectable(bool selectable) {
  // The switch on the whole list is set first, then Selectable on each entity that the list
  // returns now. Entities added later do not get their own switch from this call.
  ChildrenAreSelectable::Set(GetAttributes(c_wholeList, true), selectable);
  std::vector<TGxBodyDLEntity*> entities;
  m_bodyDL.GetDLEntities(0, entities);
  for (TGxBodyDLEntity* entity : entities) SetChildSelectable(entity, selectable);
}

bool TGxCustomBodyNode::GetChildSelectable(TGxBodyDLEntity* entity) {
  return entity && Selectable::IsOn(entity->GetAttributes(false));
}

void TGxCustomBodyNode::SetChildSelectable(TGxBodyDLEntity* entity, bool selectable) {
  if (entity) Selectable::Set(entity->GetAttributes(true), selectable);
}

void TGxCustomBodyNode::Select(TGxSelectionContextBase* context) {
  // The switches above are not consulted here; picking is left to the hook, whose default does
  // nothing.
  if (context) c_pCustomBodyGraphicsExtra->Select(this, context);
}

BBox TGxCustomBodyNode::BoundingBox(TGxSceneContext* context) {
  // The list's box is in the node's own coordinates. With a context it is moved by the net
  // transform; without one it is returned as it is.
  const BBox box = m_bodyDL.GetBoundingBox();
  return context ? box.TransformedBy(context->NetXform()) : box;
}

// --- Descriptions ----------------------------------------------------------------------------------------------------

void TGxCustomBodyNode::AddToDump(CStringArray& lines) {
  TGxSceneNode::AddToDump(lines);
  m_bodyDL.AddToDump(lines);
}

// Those who read the XML know it by the name of the plainer node.
void TGxCustomBodyNode::AddToXML(TGxXMLContext* xml) const {
  // The base class and the display list write inside the callback, so that both land within this
  // one element.
  xml->Level(XmlName::Node, u"TGxBodyDLNode", [&] {
    TGxSceneNode::AddToXML(xml);
    m_bodyDL.AddToXML(xml);
  });
}
