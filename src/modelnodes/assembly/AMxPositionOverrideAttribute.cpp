/*
 * Decides which matrix places an occurrence of a node when several overrides speak of it.
 * GetPositionOverrideAttributeFromContext collects the overrides of the context, drops those that
 * end at another node or that EditTarget does not admit, and keeps the one that RankOf puts
 * highest. An override takes its matrix, state and node id from the model, or, for a drag, carries
 * a matrix and a path of its own. Paths from the model are searched for in GetOccurrencePath and
 * then kept, so that method must be asked before a path is used, and it may answer null.
 */
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/framework/model/AmRxOverrides.h"
#include "host/framework/services/IFxAssembly.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/DumpLines.h"
#include "modelnodes/assembly/EditTargetSource.h"

#include <ranges>
#include <utility>

RSE_REGISTER_FIELDS(AMxPositionOverrideAttribute, AMxOverrideAttributeBase, RSeField(&Self::m_position))

AMxPositionOverrideAttribute::AMxPositionOverrideAttribute(const TGxScenePath& path, const OlGeMatrix3d& matrix)
    : m_transientMatrix(matrix) {
  // The path has to be given here: without an occurrence and an assembly, FindComponentPath would
  // have nothing to start from.
  SetTransient(true);
  SetPendingPath(path);
  if (RSePlacement* place = Placement()) place->storage = RSe::Transient;
}

bool AMxPositionOverrideAttribute::IsValid() const {
  // An override made from a path and a matrix has no model to lose. Any other needs all three
  // links, even when it is marked transient: with its position there but its occurrence gone, it
  // is invalid.
  return HasNoModel() || (m_assembly.HasTarget() && m_occurrence.HasTarget() && m_position.HasTarget());
}

const UTxGUID& AMxPositionOverrideAttribute::GetPRId() const {
  // Static because a reference is returned, which must outlive the call. A drag without a model
  // gets this id, and so is not tied to one state.
  static constexpr UTxGUID c_everyState;
  return m_position.HasTarget() ? m_position->GetPRId() : c_everyState;
}

const OlGeMatrix3d& AMxPositionOverrideAttribute::GetOverrideMatrix() const {
  // The attribute's own matrix counts only while no position is set.
  return m_position.HasTarget() ? m_position->GetMatrix() : m_transientMatrix;
}

// A way that ends at the sub-assembly itself is that of a component which is missing there, and may come back.
const TGxScenePath* AMxPositionOverrideAttribute::GetOccurrencePath() {
  const TGxScenePath* known = KnownPath();
  const bool mayBeMissing = m_position.HasTarget() && RSe::Cast<AMxAssmNode>(known->Top().GetTarget());
  // A path that ends at a sub-assembly is therefore searched for again at every call, while one
  // that ends at the node itself is reused until it is no longer valid.
  if (known->IsValid() && !mayBeMissing) return known;
  // Without a position there is no node id to search by, so a drag whose path has become invalid
  // gets no other.
  if (GetUFRxOccurrence() || !m_position.HasTarget()) return nullptr;
  TGxScenePath path = FindComponentPath();
  if (!path.IsValid()) return nullptr;
  // Made relative to the assembly's node, since the paths given for drags begin below that node
  // too, and Admits and RankOf compare both kinds.
  path.MakeRelativeTo(m_assembly);

  // The node id belongs to the sub-assembly, so the way is joined from two pieces: from the
  // assembly down to the sub-assembly, and from there to the node with that id. If the second
  // piece is empty, the path still ends at the sub-assembly, which is the case that mayBeMissing
  // recognises above.
  if (auto* subAssembly = RSe::Cast<AMxAssmNode>(path.Top().GetTarget())) {
    path.Append(subAssembly->GetNodeScenePath(m_position->GetNodeId()));
    SetPendingPath(path);
  }
  return KnownPath();
}

// --- Which of several counts -----------------------------------------------------------------------------------------

namespace {

// What the user edits decides whose positional state is in force: that of the edited assembly within it, and that of
// the root everywhere else.
class EditTarget {
 public:
  EditTarget(const TGxSceneContext& context, const TGxSceneNode* node) {
    if (const auto* source = dynamic_cast<const EditTargetSource*>(node)) source->GetEditTargetScenePath(m_path);
    const TGxScenePath path = PathInDocument(context.Path());
    // The context has to be deeper than what is edited. With an edited path of two nodes, a
    // context of three nodes within it is ruled by the second node; a context that stands at that
    // second node itself has two, and is ruled by the root.
    m_holdsContext = path.HasSameRootPath(m_path) && path.Size() > m_path.Size();
    m_ruling = m_holdsContext ? m_path.Top() : m_path.Root();
    // When the ruling node offers no such service, m_state keeps its default, and of the overrides
    // only those that hold in all states can pass Admits.
    if (const auto* assembly = RSe::Service<IFxAssembly>(m_ruling)) m_state = assembly->GetPositionalState();
  }

  // What is edited shows as it is by itself, whatever the assemblies around it make of it.
  bool Admits(const AMxPositionOverrideAttribute& position, const TGxScenePath& occurrence) const {
    // Paths begin below the assembly that owns the override. If A is edited within the root, an
    // override of the root for a part in A begins at A, which lies on the edited path, and is
    // dropped; one that A makes itself begins at the part, and stays.
    if (m_holdsContext && m_path.Contains(occurrence.Root())) return false;
    const UTxGUID& state = position.GetPRId();
    // The state's id alone is not enough: the override must also belong to the ruling assembly, so
    // a state of some other assembly has no effect here.
    return state.IsNull() || (position.GetAssemblyNode() == m_ruling && state == m_state);
  }

 private:
  TGxScenePath m_path;
  bool m_holdsContext = false;
  RSeRef<TGxSceneNode> m_ruling;
  UTxGUID m_state;
};

// The outermost assembly has the longest way down to the node, and the last word. Among its own, a drag and what holds
// in one state come before what holds in all.
auto RankOf(const AMxPositionOverrideAttribute& position, const TGxScenePath& occurrence) {
  // Pairs compare their first member first, so the flag only settles ties: (3, false) beats (2,
  // true), and (3, true) beats (3, false).
  return std::pair(occurrence.Size(), position.IsTransient() || !position.GetPRId().IsNull());
}

}  // namespace

bool GetPositionOverrideAttributeFromContext(TGxSceneContext* context, const RSeRef<TGxSceneNode>& node,
                                             SmartPtr<AMxPositionOverrideAttribute>& found) {
  using Position = AMxPositionOverrideAttribute;
  found = nullptr;
  // Tested before EditTarget is made, which would cost a cast and several path look-ups.
  if (!context || !context->AttributeInForce(typeid(Position))) return false;  // as for nearly all occurrences

  const EditTarget edited(*context, node.GetTarget());
  const std::vector<SmartPtr<Position>> positions = FindAllAttrs<Position>(context);
  // Starts at (0, false), which any path with at least one node exceeds.
  std::pair<std::size_t, bool> highest;
  // Going backwards and skipping equal ranks lets the later of two equals in the list win: if the
  // first and the fourth both have (2, true), the fourth is met first and the first cannot replace
  // it.
  for (const SmartPtr<Position>& position : positions | std::views::reverse) {
    const TGxScenePath* occurrence = position->IsValid() ? position->GetOccurrencePath() : nullptr;
    if (!occurrence || occurrence->Top() != node || !edited.Admits(*position, *occurrence)) continue;
    const auto rank = RankOf(*position, *occurrence);
    if (rank <= highest) continue;
    highest = rank;
    found = position;
  }
  return found != nullptr;
}

// --- Dumps -----------------------------------------------------------------------------------------------------------

void AMxPositionOverrideAttribute::Dump_Children(ChildrenType kind, const WString& name,
                                                 std::list<IDumpObj*>& children) {
  AMxOverrideAttributeBase::Dump_Children(kind, name, children);
  if (kind == AllChildren && m_position.HasTarget()) children.push_back(m_position.GetTarget());
}

void AMxPositionOverrideAttribute::Dump_Attributes(RSeDumpAttrs& attrs) {
  AMxOverrideAttributeBase::Dump_Attributes(attrs);
  attrs.AddAttr(u"PRId", GetPRId());
  const UFRxComponent* component = UFRx::ComponentOf(this);
  // The name is left out when there is no component or it knows none for this id, as may be so for
  // an override that holds in all states.
  if (WString name; component && component->GetStateName(GetPRId(), name)) attrs.AddAttr(u"PRName", name);
  attrs.AddAttr(u"TransPos", m_transientMatrix);
}

static void DumpRows(CStringArray& lines, const char16_t* label, const OlGeMatrix3d& matrix) {
  for (const auto& row : matrix.entry) {
    // The first row gets the label and each further row gets dots, so that the lines keep coming
    // in pairs of label and value.
    lines.Add(std::exchange(label, u".."));
    lines.Add(Format(u"%f, %f, %f, %f", row[0], row[1], row[2], row[3]));
  }
}

void AMxPositionOverrideAttribute::AddToDump(CStringArray& lines) {
  AMxOverrideAttributeBase::AddToDump(lines);
  // Has to return here, since the lines below read the model's objects, which this kind does not
  // have.
  if (HasNoModel()) return DumpRows(lines, u"Transient Override Matrix()", m_transientMatrix);

  DumpAddress(lines, u"Overrride Data", m_occurrence);
  if (!m_position.HasTarget() || !m_occurrence.HasTarget()) return;
  const UTxGUID& state = GetPRId();
  lines.Add(u"PRId");
  lines.Add(Format(u"(%08x, %08x, %08x, %08x)", state.Word(0), state.Word(1), state.Word(2), state.Word(3)));

  lines.Add(u"Type");
  lines.Add(WString(m_position->IsFlagOn(AmRxPositionOverride::OfPositionalView) ? u"PV" : u"IA") +
            (m_position->IsFlagOn(AmRxPositionOverride::Dragged) ? u" Drag (not deletable)" : u""));

  WString ids;
  // Instance ids 3 and 7 with node id 12 come out as "3, 7, [12]".
  for (const std::uint32_t id : m_occurrence->GetOccurrencePath().InstanceIds()) ids += Format(u"%d, ", id);
  lines.Add(u"Path, [Node Id]");
  lines.Add(ids + Format(u"[%d]", m_position->GetNodeId()));
  DumpRows(lines, u"Override Matrix()", IsTransient() ? m_transientMatrix : m_position->GetMatrix());
}
