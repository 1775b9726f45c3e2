#include "app/cached/ComponentContent.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/assembly/AMxTransientInstanceNode.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

#include <algorithm>
#include <limits>
#include <unordered_set>
#include <utility>

namespace {

bool IsPlaced(const TGxSceneNode& node) {
  return node.IsCachedNode() || RSe::Cast<AMxComponentInstanceNode>(&node) ||
         RSe::Cast<AMxComponentPatternNode>(&node) || RSe::Cast<AMxTransientInstanceNode>(&node);
}

// Each node once, and after the one above it.
std::vector<RSeRef<TGxSceneNode>> ContentOf(const KWxComponentNode& component) {
  std::vector<RSeRef<TGxSceneNode>> content;
  std::unordered_set<const TGxSceneNode*> met;
  const auto meet = [&](const RSeRef<TGxSceneNode>& node) {
    if (node.IsLoaded() && met.insert(node.GetTarget()).second) content.push_back(node);
  };
  for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(component))
    if (const auto* weld = RSe::Cast<KWxWeldbeadInstanceNode>(child)) meet(weld->InstancedNode());
    else if (!IsPlaced(*child)) meet(child);
  for (std::size_t next = 0; next < content.size(); ++next) {
    const TGxSceneNode* node = content[next].GetTarget();
    if (const auto* group = RSe::Cast<TGxGroupNode>(node)) std::ranges::for_each(group->GetChildren(), meet);
    if (const auto* instance = RSe::Cast<TGxInstanceNode>(node)) meet(instance->InstancedNode());
  }
  return content;
}

// The ids of bodies are the modeller's, and overrides rely on them. Those of an assembly's own nodes lie among the ids
// of its instances. Where two meet, the cached scene would take one node for the other.
void GiveIds(const std::vector<RSeRef<TGxSceneNode>>& content) {
  constexpr std::uint32_t c_firstFree = 0x40000000;
  std::unordered_set<std::uint32_t> taken{0};
  std::vector<TGxSceneNode*> nameless;
  for (const RSeRef<TGxSceneNode>& node : content)
    if (node->NodeType() == TGxSceneNode::Body) taken.insert(node->GetNodeId());
  for (const RSeRef<TGxSceneNode>& node : content)
    if (const auto kind = node->NodeType(); kind != TGxSceneNode::Plain && kind != TGxSceneNode::Body)
      if (!taken.insert(node->GetNodeId()).second) nameless.push_back(node.GetTarget());

  std::uint32_t id = c_firstFree;
  for (TGxSceneNode* node : nameless) {
    while (taken.contains(id)) ++id;
    node->SetNodeId(id++);
  }
}

void HangDefinition(SCxSketchNode& definition, KWxComponentNode& component) {
  if (definition.GetParent().HasTarget()) return;
  auto* hidden = RSe::New<TGxSceneVisibilityAttr>(&component, false);
  hidden->PersistentPath().LocalPath().Push(&component);
  hidden->PersistentPath().LocalPath().Push(&definition);
  hidden->SetPriority(std::numeric_limits<std::int32_t>::max());
  component.AttachAttribute(hidden);
  component.AddChild(&definition);
  definition.SetFlag(SCxSketchNode::ForCachedScenes);
}

}  // namespace

void MakeContentFindable(KWxComponentNode& component) {
  const std::vector<RSeRef<TGxSceneNode>> content = ContentOf(component);
  GiveIds(content);
  for (const RSeRef<TGxSceneNode>& node : content)
    if (const auto* block = RSe::Cast<TGxInstanceNode>(node.GetTarget()))
      if (auto* definition = RSe::Cast<SCxSketchNode>(block->InstancedNode().GetTarget()))
        HangDefinition(*definition, component);
}

std::vector<ReplacedBody> ReplacedBodiesOf(const AMxAssmNode& assembly) {
  std::vector<ReplacedBody> replaced;
  if (!assembly.Attributes()) return replaced;
  for (const SmartPtr<TGxAttribute>& attribute : *assembly.Attributes()) {
    const auto* replacing = RSe::Cast<AMxNodeOverrideAttribute>(attribute.get());
    if (!replacing || !replacing->GetUFRxOccurrence()) continue;
    if (const RSeRef<PMxBodyNode> body(replacing->GetOverrideNode(false)); body.HasTarget())
      replaced.push_back({replacing->GetUFRxOccurrence(), replacing->GetOriginalBodyNodeId(), body});
  }
  return replaced;
}

// --- Watching --------------------------------------------------------------------------------------------------------

ContentWatch::ContentWatch(KWxComponentNode& component, std::function<void()> onNews)
    : m_component(&component), m_onNews(std::move(onNews)) {
  Follow();
}

bool ContentWatch::TakeChange() {
  const bool hasOtherNodes = m_component.HasTarget() && Follow();
  return std::exchange(m_hasChanged, false) || hasOtherNodes;
}

bool ContentWatch::Follow() {
  KWxComponentNode& component = *m_component.GetTarget();
  std::vector<RSeRef<TGxSceneNode>> content = ContentOf(component);
  if (content == m_content && !m_watches.empty()) return false;
  m_watches.clear();
  MakeContentFindable(component);
  m_content = ContentOf(component);
  m_watches.emplace_back(*this, component, !RSe::Cast<AMxAssmNode>(&component));
  for (const RSeRef<TGxSceneNode>& node : m_content) m_watches.emplace_back(*this, *node.GetTarget(), true);
  return true;
}

ContentWatch::NodeWatch::NodeWatch(ContentWatch& owner, TGxSceneNode& node, bool isContent)
    : m_owner(owner), m_node(&node), m_isContent(isContent) {
  node.Watches().Add(*this);
}

ContentWatch::NodeWatch::~NodeWatch() {
  if (m_node) m_node->Watches().Remove(*this);
}

// Boxes and levels of detail change by being looked at.
void ContentWatch::NodeWatch::OnNodeChanged(const TGxNodeChange& change) {
  if (change.kind == TGxNodeChange::Box || change.kind == TGxNodeChange::LevelsDropped) return;
  m_owner.m_hasChanged |= m_isContent;
  m_owner.m_onNews();
}

void ContentWatch::NodeWatch::OnNodeGone() {
  m_node = nullptr;
  m_owner.m_onNews();
}
