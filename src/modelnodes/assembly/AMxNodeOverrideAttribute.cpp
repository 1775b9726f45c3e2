/*
 * Lets one occurrence in an assembly show another node in place of a body of its component. The
 * attribute refers to the replacing node; the replaced one is found through the occurrence, which
 * maps the id of the replacing body back to the original id. GetOccurrencePath uses that id to
 * extend the component's path down to the replaced body, and leaves the result with the base for
 * later calls. For older documents, LoadMigrate parks the stored reference in a packet, and
 * FixPtrsMigrate resolves it and hands it to m_node.
 */
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"

#include "framework/core/IsA.h"
#include "framework/core/Registry.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/model/AmRxOverrides.h"
#include "host/runtime/RSeMigration.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/DumpLines.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

template <>
struct RSeRow<AMxNodeOverrideAttribute> {
  using T = AMxNodeOverrideAttribute;
  using Parent = AMxOverrideAttributeBase;
  static constexpr UTxLiteralStr name = u"AMxNodeOverrideAttribute";
  static constexpr std::uint16_t version = 2;
  // m_isTransient is not among the fields, so it is not stored; the occurrence and the assembly
  // are left to the parent's row.
  static constexpr std::tuple fields{RSeField(&T::m_node).Followed()};
  static constexpr auto LoadMigrate = &T::LoadMigrate;
  static constexpr auto FixPtrsMigrate = &T::FixPtrsMigrate;
};
RSE_REGISTER(AMxNodeOverrideAttribute)

AMxNodeOverrideAttribute::AMxNodeOverrideAttribute(RSeRef<TGxSceneNode> node, RSeRef<AmRxOccurrenceOverride> occurrence,
                                                   RSeRef<AMxAssmNode> assembly, bool transient)
    : AMxOverrideAttributeBase(occurrence, assembly), m_node(UFRxIDedRef::Made, node), m_isTransient(transient) {}

RSeRef<TGxSceneNode> AMxNodeOverrideAttribute::GetOverrideNode(bool surrogate) const {
  TGxSceneNode* node = RSe::Cast<TGxSceneNode>(m_node.Target().GetTarget());
  // A surrogate is looked for only on request and only on a body node. In all other cases, also
  // when the body has none, the answer is the replacing node itself.
  const auto* body = surrogate ? RSe::Cast<PMxBodyNode>(node) : nullptr;
  return body && body->HasSurrogateNode() ? RSeRef<TGxSceneNode>(body->GetSurrogateNode()) : node;
}

void AMxNodeOverrideAttribute::SetOverrideNode(UFRxOccurrence* context, RSeRef<TGxSceneNode> node) {
  m_node.Target(context, node);
}

std::uint32_t AMxNodeOverrideAttribute::GetOriginalBodyNodeId() const {
  const auto* body = RSe::Cast<PMxBodyNode>(GetOverrideNode(false).GetTarget());
  // 0 means that there is no original: the replacing node is missing or not a body, or the
  // occurrence is gone.
  return body && m_occurrence.HasTarget() ? m_occurrence->FindOriginalNodeId(body->GetNodeId()) : 0;
}

// Null for a component whose bodies cannot be replaced.
static KWxComponentNode* AsOwnerOfBodies(TGxSceneNode& node) {
  // The cast alone would not do, since an AMxAssmNode is a KWxComponentNode too and has to be
  // turned away here.
  return IsA<PMxPartNode, KWxWeldbeadNode, KWxSimulationNode>(node) ? RSe::Cast<KWxComponentNode>(&node) : nullptr;
}

const TGxScenePath* AMxNodeOverrideAttribute::GetOccurrencePath() {
  // A valid path is reused without checking it against the present nodes.
  if (const TGxScenePath* known = KnownPath(); known->IsValid()) return known;
  if (GetUFRxOccurrence() && !GetUFRxOccurrence()->HasScenePath()) return nullptr;
  // The path returned here is not a valid one, so callers must test IsValid as well as null.
  if (!m_occurrence.HasTarget()) return KnownPath();

  TGxScenePath path = FindComponentPath();
  const RSeRef<TGxSceneNode> replacing = GetOverrideNode(false);
  KWxComponentNode* component = path.IsValid() ? AsOwnerOfBodies(*path.Top().GetTarget()) : nullptr;
  if (!component || !replacing.HasTarget()) return nullptr;

  // If the replacing body has id 12 and the occurrence maps 12 to 5, the component is asked for
  // its body 5.
  const std::uint32_t replacedId = m_occurrence->FindOriginalNodeId(replacing->GetNodeId());
  // With false it is the body itself that ends the path, not its surrogate. If the component has
  // no such body, no path is set.
  if (const RSeRef<PMxBodyNode> replaced = component->GetBodyNode(replacedId, false); replaced.HasTarget()) {
    path.Push(replaced);
    SetPendingPath(path);
  }
  return KnownPath();
}

// --- What older documents hold: a plain reference to the node, and in version 0 the fields of today's base after it --

namespace {

// Carries the reference from LoadMigrate to FixPtrsMigrate, which finds it again by the attribute
// it was made for.
class AMxNodeOverrideAttributePacket : public RSeMigrationPacket {
 public:
  using RSeMigrationPacket::RSeMigrationPacket;
  RSeRef<TGxSceneNode> node;
};

}  // namespace

void AMxNodeOverrideAttribute::LoadMigrate(RSeStream& stream) {
  // Gives a loaded attribute the same setting that the constructor gives a new one.
  m_node.SetValidTargets(UFRxIDedRef::Made);
  stream.Read((new AMxNodeOverrideAttributePacket(this))->node);  // a load that fails leaves it to the runtime
  // From version 1 on these two belong to the base's own stored part; reading them here would take
  // in what follows.
  if (stream.GetMetaContext().GetMT()->Version() > 0) return;
  stream.Read(m_occurrence);
  stream.Read(m_assembly);
}

void AMxNodeOverrideAttribute::FixPtrsMigrate(RSeMetaContext& context) {
  // The unique_ptr takes the packet over, so it is deleted when this method ends.
  const std::unique_ptr<AMxNodeOverrideAttributePacket> packet(
      RSeMigrationPacket::RSeMigrationPacketManager::Get().Find<AMxNodeOverrideAttributePacket>(this));
  if (packet) {
    // Makes this reference a followed one, as the row declares for m_node. It is held just for
    // this block, so the two fixes below it are not affected.
    const Held following = context.Links().Following();
    // The reference must be resolved before m_node takes it as its target.
    context.AddrVector().Fix(packet->node);
    m_node.Target(packet->node);
  }
  context.AddrVector().Fix(m_occurrence);
  context.AddrVector().Fix(m_assembly);
}

// --- Dumps -----------------------------------------------------------------------------------------------------------

void AMxNodeOverrideAttribute::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  AMxOverrideAttributeBase::Dump_Children(kind, name, children);
  if (kind == AllChildren) children.push_back(&m_node);
}

void AMxNodeOverrideAttribute::Dump_Attributes(RSeDumpAttrs& attrs) {
  AMxOverrideAttributeBase::Dump_Attributes(attrs);
  attrs.AddAttr(u"Transient", m_isTransient);
}

void AMxNodeOverrideAttribute::AddToDump(CStringArray& lines) {
  // Calls an ancestor beyond the direct parent, so lines that AMxOverrideAttributeBase might add
  // are left out.
  TGxOccSpecAttribute::AddToDump(lines);
  // The two differ only when the body has a surrogate, so comparing them serves as the flag below.
  const RSeRef<TGxSceneNode> node = GetOverrideNode(false), shown = GetOverrideNode(true);
  DumpAddress(lines, u"Node Override", node);
  if (!node.HasTarget()) return;
  lines.Add(u"Surrogate Flag");
  lines.Add(shown != node ? u"Yes" : u"No");
  DumpAddress(lines, u"Node Override Surrogate", shown != node ? shown : nullptr);
}
