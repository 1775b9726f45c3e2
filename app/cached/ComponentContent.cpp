/*
 * Readies the scene nodes of a component to be found by id, and lists the bodies that an assembly
 * shows in place of a part's own. For the first, the content of the component is fetched once,
 * clashes among its ids are settled, and the sketches that its blocks instance are hung below it,
 * hidden. The second reads the attributes of an assembly node and changes nothing.
 */
#include "app/cached/ComponentContent.h"

#include "app/assembly/ContentWatch.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

namespace {

// The ids of bodies are the modeller's, and overrides rely on them. Those of an assembly's own nodes lie among the ids
// of its instances. Where two meet, the cached scene would take one node for the other.
void GiveIds(const std::vector<RSeRef<TGxSceneNode>>& content) {
  constexpr std::uint32_t c_firstFree = 0x40000000;
  // Zero counts as taken from the start, so a node that still has id 0 fails the insert below and
  // gets a new one.
  std::unordered_set<std::uint32_t> taken{0};
  std::vector<TGxSceneNode*> nameless;
  // Bodies go first, so in a clash it is the other node that changes its id, wherever it stands in
  // the content.
  for (const RSeRef<TGxSceneNode>& node : content)
    if (node->NodeType() == TGxSceneNode::Body) taken.insert(node->GetNodeId());
  for (const RSeRef<TGxSceneNode>& node : content)
    if (const auto kind = node->NodeType(); kind != TGxSceneNode::Plain && kind != TGxSceneNode::Body)
      if (!taken.insert(node->GetNodeId()).second) nameless.push_back(node.GetTarget());

  std::uint32_t id = c_firstFree;
  // If a body has 0x40000000 already, the first nameless node gets 0x40000001 and the search for
  // the next one starts at 0x40000002.
  for (TGxSceneNode* node : nameless) {
    while (taken.contains(id)) ++id;
    node->SetNodeId(id++);
  }
}

void HangDefinition(SCxSketchNode& definition, KWxComponentNode& component) {
  // Several blocks may share one definition, so from the second block on there is nothing left to
  // do.
  if (definition.GetParent().HasTarget()) return;
  auto* hidden = RSe::New<TGxSceneVisibilityAttr>(&component, false);
  hidden->PersistentPath().LocalPath().Push(&component);
  hidden->PersistentPath().LocalPath().Push(&definition);
  hidden->SetPriority(std::numeric_limits<std::int32_t>::max());
  component.AttachAttribute(hidden);
  component.TGxGroupNode::AddChild(&definition);  // and not to what stands in for a part that is rolled back
  // LeafRecorder::LeavesOf passes over children with this flag. The definition is then recorded
  // through its blocks, not once more by itself.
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
    // With false a body that is not in memory is not fetched, and its override is left out of the
    // result.
    if (const RSeRef<PMxBodyNode> body(replacing->GetOverrideNode(false)); body.HasTarget())
      replaced.push_back({replacing->GetUFRxOccurrence(), replacing->GetOriginalBodyNodeId(), body});
  }
  return replaced;
}
