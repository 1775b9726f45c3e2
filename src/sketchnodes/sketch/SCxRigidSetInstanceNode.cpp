/*
 * Places an instance in a sketch, either where its stored matrix has it or where an attribute on
 * the scene path puts it. Matrix asks GetOverrideAttributeFromContext for the attribute that
 * holds, which depends on the sketch path being edited, and converts its transform from the space
 * around the owner instance to that of this node's parent. The stored matrix is not changed by
 * this.
 */
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/framework/model/SketchObjects.h"
#include "host/platform/CStringArray.h"
#include "host/scene/nodes/TGxVisitor.h"

#include <vector>

using Override = SCxInstancePositionOverrideAttribute;

template <>
struct RSeRow<SCxRigidSetInstanceNode> {
  using Parent = TGxInstanceNode;
  using N = SCxRigidSetInstanceNode;
  static constexpr UTxLiteralStr name = u"SCxRigidSetInstanceNode";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&N::m_instance).NotCloned(), RSeField(&N::m_nodeId).Since(1).NotCloned()};
  static constexpr auto PostRestore = &N::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(SCxRigidSetInstanceNode)
KWTG_HOOK(SCxRigidSetInstanceNode, c_pExtra)
RSE_REGISTER_FIELDS(SCxInstancePositionOverrideAttribute, TGxOccSpecAttribute, RSeField(&Override::m_owner).NotCloned(),
                    RSeField(&Override::m_transform))

SCxRigidSetInstanceNode::SCxRigidSetInstanceNode(RSeRef<RDxRigidSetInstance2> instance, const OlGeMatrix3d& matrix)
    : Observing(matrix), m_instance(instance) {
  c_pExtra->InitializeData(this);
  Initialize(m_instance);
}

// An empty other gives a node without an instance. The node id is not taken over.
SCxRigidSetInstanceNode::SCxRigidSetInstanceNode(const RSeRef<SCxRigidSetInstanceNode>& other) {
  if (other.HasTarget()) {
    SetMatrix(other->Matrix(nullptr));
    SetInstancedNode(other->InstancedNode());
    m_instance = other->m_instance;
  }
  c_pExtra->InitializeData(this);
  Initialize(m_instance);
}

SCxRigidSetInstanceNode::~SCxRigidSetInstanceNode() { Terminate(); }

UTxResult SCxRigidSetInstanceNode::PostRestoreMigrate(RSeMetaContext&) {
  Initialize(m_instance);
  QueueForNodeId(this, RSe::SegmentOf(m_instance));
  return {};
}

void SCxRigidSetInstanceNode::SetPosition(const OlGeMatrix3d& matrix) {
  if (matrix != Matrix(nullptr)) SetMatrix(matrix);
}

void SCxRigidSetInstanceNode::GetEditTargetSketchPath(TGxScenePath& path) {
  c_pExtra->GetEditTargetSketchPath(this, path);
}

bool SCxRigidSetInstanceNode::IsVisible(TGxSceneContext* context) { return c_pExtra->IsVisible(this, context); }

// Inside the block that is being edited everything stands where its definition has it.
static bool HoldsWhileEditing(Override& attribute, const TGxScenePath& here, const TGxScenePath& edited) {
  // An attribute without a path never holds. With A > B being edited, one whose path starts at B
  // is passed over, as B lies on the edited path; one that starts at C, ends at this node and
  // belongs to C holds.
  const TGxScenePath* path = attribute.GetOccurrencePath();
  return path && path->Top() == here.Top() && !edited.Contains(path->Root()) &&
         attribute.GetOwnerInstance() != edited.Top();
}

SmartPtr<Override> SCxRigidSetInstanceNode::GetOverrideAttributeFromContext(TGxSceneContext* context) {
  const std::vector<SmartPtr<Override>> overrides = FindAllAttrs<Override>(context);
  if (overrides.empty()) return nullptr;
  TGxScenePath edited;
  GetEditTargetSketchPath(edited);
  // While nothing is edited, the outermost attribute wins and no path is compared.
  if (!edited.IsValid()) return overrides.front();

  // The longest path wins, among equals the innermost attribute.
  SmartPtr<Override> winner;
  std::size_t longest = 0;
  for (auto next = overrides.rbegin(); next != overrides.rend(); ++next) {
    // The walk goes from the innermost outwards and takes only longer paths: of sizes 2, 3, 3 the
    // last one wins. HoldsWhileEditing has to be asked first, since it turns away the null paths
    // that Size() could not be called on.
    if (!HoldsWhileEditing(**next, context->Path(), edited) || (*next)->GetOccurrencePath()->Size() <= longest)
      continue;
    winner = *next;
    longest = winner->GetOccurrencePath()->Size();
  }
  return winner;
}

const OlGeMatrix3d& SCxRigidSetInstanceNode::Matrix(TGxSceneContext* context) {
  const OlGeMatrix3d& stored = TGxInstanceNode::Matrix(nullptr);
  const SmartPtr<Override> override = GetOverrideAttributeFromContext(context);
  if (!override) return stored;

  TGxScenePath path = context->Path();
  // The node itself is taken off, so that the product covers what lies above it and not the matrix
  // being worked out here.
  path.Pop();
  TGxSceneContext above(context->GraphicsContext());
  above.Path(path);
  const OlGeMatrix3d parentToWorld = above.NetXform();

  const RSeRef<SCxRigidSetInstanceNode> owner = override->GetOwnerInstance();
  // The loop below stops only at the owner, so the owner must be known to lie on the path.
  if (!owner.HasTarget() || !path.Contains(owner)) return stored;
  while (above.Path().Top() != owner) above.Pop();
  // The net transform down to the owner includes the owner's own matrix, which the inverse takes
  // out again. For shifts along one axis: owner net 7 and own 2 leave 5, an override of 8 makes 13
  // in the world, and below a parent at 10 the result is 3.
  const OlGeMatrix3d aroundOwnerToWorld = above.NetXform() * owner->Matrix(nullptr).inverse();
  // The result is returned by reference and so needs a member to live in. The next overridden call
  // on this node writes over it; copy it to keep it.
  return m_overridden = parentToWorld.inverse() * (aroundOwnerToWorld * override->GetTransform());
}

void SCxRigidSetInstanceNode::Accept(TGxVisitor* visitor) {
  // Lives until the end of the function, around both the visit of this node and that of the nodes
  // below.
  const TGxVisitedNode visited(visitor->Context(), this);
  visitor->Visit(RSeRef<TGxInstanceNode>(this));
  if (visitor->GoesBelow()) visitor->VisitBelow(InstancedNode());
}

void SCxRigidSetInstanceNode::AddToDump(CStringArray& lines) {
  TGxInstanceNode::AddToDump(lines);
  lines.Add(u"ParentSketchNode");
  // Only the low 32 bits are written: 0x12345abcd gives 2345abcd. An empty reference gives zeros.
  lines.Add(Format(u"%08lx", static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(m_parentSketch.Target()))));
}

void SCxRigidSetInstanceNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

void SCxInstancePositionOverrideAttribute::AddToDump(CStringArray& lines) {
  TGxOccSpecAttribute::AddToDump(lines);
  // Each row adds two lines, a label and its four numbers, which makes eight; only the first label
  // names the matrix.
  for (int row = 0; row < 4; ++row) {
    const double(&entry)[4] = m_transform.entry[row];
    lines.Add(row == 0 ? u"Override Matrix()" : u"..");
    lines.Add(Format(u"%f, %f, %f, %f", entry[0], entry[1], entry[2], entry[3]));
  }
}
