/*
 * Looks after one occurrence of an assembly: it finds the model behind it, hands updates to the
 * scene updater, and walks its children to delete, move, resolve or invalidate them. Instances and
 * assemblies call each other in turn, so most walks descend through an instance into the assembly
 * that it shows, and some through plain groups as well. The pointer to the model's rep is only
 * remembered: invalidation clears it, and the next request fetches it again from the instance.
 */
#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"

#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/CachedSceneUpdater.h"
#include "framework/core/IsA.h"
#include "framework/core/Registry.h"
#include "host/cachedgraphics/UFRxDocument.h"

#include <algorithm>

RSE_REGISTER_TRANSIENT(AMxCachedGraphicsComponentNode, KWxCachedGraphicsComponentNode)

namespace {

using Assembly = AMxCachedGraphicsComponentNode;
using Instance = AMxCachedGraphicsInstanceNode;

// The last answer for the children of a group, as they are now. False without any, and for a node that is no group.
template <class Ask>
bool AskChildren(const RSeRef<TGxSceneNode>& node, Ask ask) {
  // The loop runs over a copy of the child list, since asking may destroy a child and so change
  // the group's own list.
  bool answer = false;
  if (const auto* group = RSe::Cast<TGxGroupNode>(node.GetTarget()))
    for (const RSeRef<TGxSceneNode>& child : std::vector(group->GetChildren())) answer = ask(child);
  return answer;
}

}  // namespace

Assembly::AMxCachedGraphicsComponentNode(std::uint32_t options, UFRxRep* rep)
    : KWxCachedGraphicsComponentNode(options), m_rep(rep) {}

Assembly::AMxCachedGraphicsComponentNode(const WString& fileName, std::uint32_t options, UFRxRep* rep)
    : KWxCachedGraphicsComponentNode(fileName, options), m_rep(rep) {}

RSeRef<Instance> Assembly::GetCachedGraphicsInstanceNode(const UFRxPassiveOccPath& path) {
  return RSe::Cast<Instance>(GetNodeAtOccPath(path).GetTarget());
}

RSeRef<KWxCachedGraphicsComponentNode> Assembly::GetCachedGraphicsComponentNode(const UFRxPassiveOccPath& path) {
  const Instance* instance = GetCachedGraphicsInstanceNode(path).GetTarget();
  return instance ? instance->InstancedComponent() : nullptr;
}

// Patterns are also indexed by node id, so that finding one needs no search through all children.
void Assembly::AddChild(RSeRef<TGxSceneNode> child) {
  KWxCachedGraphicsComponentNode::AddChild(child);
  if (auto* pattern = RSe::Cast<AMxCachedGraphicsPatternNode>(child.GetTarget())) m_patterns.Note(*pattern);
}

// A rep that is found is remembered until it is set anew or invalidated. A failed search is not,
// so the next call tries again.
UFRxRep* Assembly::GetUFRxRep() {
  if (m_rep) return m_rep;
  const Instance* node = CachedInstance();
  if (const UFRxInstance* instance = node ? node->GetUFRxInstance() : nullptr) m_rep = instance->Rep();
  return m_rep;
}

bool Assembly::Update(bool full) {
  Instance* instance = CachedInstance();
  const UFRxRep* rep = instance ? GetUFRxRep() : nullptr;
  if (!rep || !rep->Component()) return false;
  if (!IsRoot()) {
    // The comparison has to precede the assignment. When a substitute appears, false against true
    // sets m_forceDelete; the next update compares true with true and clears it. As this stands
    // before the check of the document, the flag is refreshed even when the update is then
    // refused.
    m_forceDelete = m_isSubstitute != rep->IsSubstituteRep();
    m_isSubstitute = rep->IsSubstituteRep();
  }
  if (!rep->Document() || rep->Document()->Type() != UFRxDocument::Assembly) return false;
  return CachedSceneUpdater::Get().UpdateAssembly({this, rep->Component(), instance->PassivePath(), full},
                                                  instance->Matrix(nullptr));
}

// True says that an instance was dealt with, not that it was destroyed: one whose path is in
// `kept` stays and answers true as well.
bool Assembly::DeleteInstance(RSeRef<TGxSceneNode> node, const std::vector<UFRxPassiveOccPath>& kept) {
  auto* instance = RSe::Cast<Instance>(node.GetTarget());
  if (!instance) return AskChildren(node, [&](const auto& child) { return DeleteInstance(child, kept); });
  if (std::ranges::find(kept, instance->PassivePath()) == kept.end()) instance->Destroy(true);
  return true;
}

// The position comes from the model's occurrence. An instance that stands there already is neither
// notified nor invalidated.
bool Assembly::TransformInstance(RSeRef<TGxSceneNode> node) {
  auto* instance = RSe::Cast<Instance>(node.GetTarget());
  if (!instance) return AskChildren(node, [&](const auto& child) { return TransformInstance(child); });
  const OlGeMatrix3d position = KWxCachedGraphicsSceneBuilder::GetTransform(instance->GetUFRxInstance());
  if (position != instance->Matrix(nullptr)) {
    instance->SetPosition(position);
    instance->Invalidate(false, Transform);
  }
  return true;
}

// The boxes are changed in place, so the effect adds up: a second call with the same matrix moves
// them once more. Nested assemblies get the same matrix, without the positions of the instances in
// between.
bool Assembly::ResetCachedBodyTransforms(const OlGeMatrix3d& matrix) {
  for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*this)) {
    if (IsA<PMxCachedGraphicsBodyNode, KWxCachedGraphicsMeshBodyNode>(*child)) {
      auto* body = static_cast<TGxCachedGraphicsSceneNode*>(child);
      body->SetBoundingBox(body->BoundingBox(nullptr).TransformedBy(matrix));
    } else if (const auto* instance = RSe::Cast<Instance>(child)) {
      if (Assembly* assembly = instance->InstancedAssembly()) assembly->ResetCachedBodyTransforms(matrix);
    }
  }
  return true;
}

bool Assembly::ResolveInstances(KWxCachedGraphicsSceneBuilder* builder) {
  for (std::size_t i = 0; i < GetChildren().size(); ++i) {  // children may come meanwhile
    auto* instance = RSe::Cast<Instance>(GetChildren()[i].GetTarget());
    if (!instance) continue;
    // Only an instance that shows nothing yet is resolved here. One that shows an assembly passes
    // the request down, and one that shows a part is left alone.
    if (!instance->InstancedNode().HasTarget()) instance->ResolveInstance(builder);
    else if (Assembly* assembly = instance->InstancedAssembly()) assembly->ResolveInstances(builder);
  }
  return true;
}

// The walk does not stop at the first change, as every child has to let go of its model; the node
// is then marked dirty once at most.
void Assembly::InvalidateLWRefs() {
  SetUFRxRep(nullptr);
  bool hasChanged = false;
  for (const RSeRef<TGxSceneNode>& child : LastToFirst(*this)) hasChanged |= InvalidateLWRefs(child);
  if (hasChanged) MarkDirty();
}

bool Assembly::InvalidateLWRefs(RSeRef<TGxSceneNode> child) { return InvalidateLWRefsBelow(child.GetTarget()); }

// An instance counts as changed without further test. Recursion stays in this static function, so
// an override of the virtual one sees only the direct children.
bool Assembly::InvalidateLWRefsBelow(TGxSceneNode* node) {
  if (auto* instance = RSe::Cast<Instance>(node)) {
    instance->InvalidateLWRefs();
    return true;
  }
  auto* group = RSe::Cast<TGxGroupNode>(node);
  if (!group) return DropFullGraphics(node);

  bool hasChanged = false;
  for (const RSeRef<TGxSceneNode>& child : LastToFirst(*group)) hasChanged |= InvalidateLWRefsBelow(child.GetTarget());
  // The children come first, since they may leave the sketch empty. The call stands left of the ||
  // so that it is made even when a child has changed already.
  return DropEmptySketch(*group) || hasChanged;
}

// The rep is listed only when all children are asked for.
void Assembly::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  KWxCachedGraphicsComponentNode::Dump_Children(kind, name, children);
  if (kind == AllChildren && m_rep) children.push_back(m_rep);
}

void Assembly::Dump_Attributes(RSeDumpAttrs& attrs) {
  KWxCachedGraphicsComponentNode::Dump_Attributes(attrs);
  DumpOverrides(attrs);
}
