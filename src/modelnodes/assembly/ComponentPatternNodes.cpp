/*
 * Gives the nodes of component patterns their stored form, their ids and their paths. A pattern
 * and its elements get their ids from a hook: Id() asks for one when it has none, and keeps the
 * answer. The hook's InitializeData runs first in the constructors, and again after loading, so
 * that it can prepare before it is asked. An instance holds no path; it builds one from its link
 * to the element and the element's link to the pattern.
 */
#include "modelnodes/assembly/ComponentPatternNodes.h"

#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "modelnodes/assembly/DumpLines.h"

template <>
struct RSeRow<AMxComponentPatternNode> {
  using T = AMxComponentPatternNode;
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"AMxComponentPatternNode";
  static constexpr std::uint16_t version = 2;
  // Streams of version 0 have neither parent nor id, and those of version 1 lack the id; it then
  // stays 0, and Id() asks the hook when it is first needed. The id is not cloned because
  // PostClone would otherwise find the source's id in place and ask for no new one.
  static constexpr std::tuple fields{RSeField(&T::m_pattern), RSeField(&T::m_parent).Since(1),
                                     RSeField(&T::m_id).Since(2).NotCloned()};
  static constexpr auto PostRestore = &T::PostRestore;
  static constexpr auto PostClone = &T::PostClone;
};
RSE_REGISTER(AMxComponentPatternNode)
KWTG_HOOK(AMxComponentPatternNode, c_pExtra)

template <>
struct RSeRow<AMxComponentPatternElementNode> {
  using T = AMxComponentPatternElementNode;
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"AMxComponentPatternElementNode";
  static constexpr std::uint16_t version = 1;
  // Here the id is cloned along with the rest, so a copy starts with the id of its source.
  static constexpr std::tuple fields{RSeField(&T::m_element), RSeField(&T::m_parent), RSeField(&T::m_id).Since(1)};
  static constexpr auto PostRestore = &T::PostRestore;
};
RSE_REGISTER(AMxComponentPatternElementNode)
KWTG_HOOK(AMxComponentPatternElementNode, c_pExtra)

RSE_REGISTER_FIELDS(AMxComponentPatternInstanceNode, AMxComponentInstanceNode, RSeField(&Self::m_element))
KWTG_HOOK(AMxComponentPatternInstanceNode, c_pExtra)

void PatternGroupNode::Accept(TGxVisitor* visitor) {
  // A visitor may come without a context, but it must not be null itself.
  if (TGxSceneContext* context = visitor->Context()) context->EnterGroup(this);
  TGxGroupNode::Accept(visitor);
}

// --- Patterns --------------------------------------------------------------------------------------------------------

AMxComponentPatternNode::AMxComponentPatternNode(RSeRef<RDxComponentPattern> pattern) : m_pattern(pattern) {
  c_pExtra->InitializeData(this);
  // AskForId is virtual, so this can be called only from here on: during the base class's
  // constructor the override would not yet be in reach. If the hook answers 0, the next call of
  // Id() asks again.
  InitializeNodeId();
}

// Called in this destructor rather than left to a base class, while the node's own members still
// exist.
AMxComponentPatternNode::~AMxComponentPatternNode() { Terminate(); }

std::uint32_t AMxComponentPatternNode::AskForId() { return c_pExtra->GetNodeId(this); }

UTxResult AMxComponentPatternNode::PostRestore(RSeMetaContext&) {
  // No id is asked for here: either the stream has brought one, or Id() will fetch it on demand.
  c_pExtra->InitializeData(this);
  return {};
}

UTxResult AMxComponentPatternNode::PostClone(AMxComponentPatternNode*, RSeCloneCommander*) {
  InitializeNodeId();
  return {};
}

void AMxComponentPatternNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Their elements --------------------------------------------------------------------------------------------------

AMxComponentPatternElementNode::AMxComponentPatternElementNode(RSeRef<AMxComponentPatternNode> parent,
                                                               RSeRef<RDxComponentPatternElement> element)
    : m_parent(parent), m_element(element) {
  // Parent and element are already set at this point, so the hook can reach both through the node.
  c_pExtra->InitializeData(this);
  InitializeElementId();
}

AMxComponentPatternElementNode::~AMxComponentPatternElementNode() { Terminate(); }

std::uint32_t AMxComponentPatternElementNode::AskForId() { return c_pExtra->GetElementId(this); }

UTxResult AMxComponentPatternElementNode::PostRestore(RSeMetaContext&) {
  c_pExtra->InitializeData(this);
  return {};
}

void AMxComponentPatternElementNode::AddToDump(CStringArray& lines) {
  TGxSceneNode::AddToDump(lines);
  DumpAddress(lines, u"Parent AMxComponentPatternNode", m_parent);
}

void AMxComponentPatternElementNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Their instances -------------------------------------------------------------------------------------------------

void AMxComponentPatternInstanceNode::AppendRelativePath(TGxScenePath& path) {
  // Both links are tested before the first push, so the path grows by three nodes or not at all:
  // one of length 1 becomes 4. For nested patterns only the nearest pattern and element are added,
  // not the outer ones.
  if (!m_element.HasTarget() || !m_element->GetParentNode().HasTarget()) return;
  path.Push(m_element->GetParentNode());
  path.Push(m_element);
  path.Push(this);
}

TGxScenePath AMxComponentPatternInstanceNode::RelativePath() {
  TGxScenePath path;
  AppendRelativePath(path);
  return path;
}

void AMxComponentPatternInstanceNode::AddToDump(CStringArray& lines) {
  TGxInstanceNode::AddToDump(lines);
  if (!m_element.HasTarget()) return;
  DumpAddress(lines, u"Parent AMxComponentPatternElementNode", m_element);
  DumpAddress(lines, u"Grandparent AMxComponentPatternNode", m_element->GetParentNode());
}

void AMxComponentPatternInstanceNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }
