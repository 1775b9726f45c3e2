/*
 * Gathers the nodes that a component shows by itself and watches them, so that a change is noticed
 * at the nodes and not at the command that made it. A watch only raises flags and calls m_onNews.
 * The owner then calls TakeChange, where Follow gathers the content again and renews the watches
 * if it has come to be other nodes.
 */
#include "app/assembly/ContentWatch.h"

#include "framework/core/Children.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxTransientInstanceNode.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"
#include "modelnodes/assembly/OwnComponentNodes.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

static bool IsPlaced(const TGxSceneNode& node) {
  return node.IsCachedNode() || RSe::Cast<AMxComponentInstanceNode>(&node) ||
         RSe::Cast<AMxComponentPatternNode>(&node) || RSe::Cast<AMxTransientInstanceNode>(&node);
}

std::vector<RSeRef<TGxSceneNode>> ContentOf(const KWxComponentNode& component) {
  std::vector<RSeRef<TGxSceneNode>> content;
  std::unordered_set<const TGxSceneNode*> met;
  const auto meet = [&](const RSeRef<TGxSceneNode>& node) {
    if (node.IsLoaded() && met.insert(node.GetTarget()).second) content.push_back(node);
  };
  for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(component))
    if (const auto* weld = RSe::Cast<KWxWeldbeadInstanceNode>(child)) meet(weld->InstancedNode());
    else if (!IsPlaced(*child)) meet(child);
  // The list grows while it is walked, so the loop goes by index: push_back may move the elements.
  // A node that is reached twice is kept out by `met`, which also ends the walk if instances lead
  // back to each other.
  for (std::size_t next = 0; next < content.size(); ++next) {
    const TGxSceneNode* node = content[next].GetTarget();
    if (const auto* group = RSe::Cast<TGxGroupNode>(node)) std::ranges::for_each(group->GetChildren(), meet);
    if (const auto* instance = RSe::Cast<TGxInstanceNode>(node)) meet(instance->InstancedNode());
  }
  return content;
}

ContentWatch::ContentWatch(KWxComponentNode& component, std::function<void()> onNews, Preparation prepare)
    : m_component(&component), m_onNews(std::move(onNews)), m_prepare(std::move(prepare)) {
  Follow();
}

bool ContentWatch::TakeChange() {
  if (!std::exchange(m_hasNews, false)) return false;
  const bool hasOtherNodes = m_component.HasTarget() && Follow();
  // m_hasChanged stands on the left so that it is reset even when other nodes were found;
  // otherwise the next call could report the same change again.
  return std::exchange(m_hasChanged, false) || hasOtherNodes;
}

bool ContentWatch::Follow() {
  KWxComponentNode& component = *m_component.GetTarget();
  std::vector<RSeRef<TGxSceneNode>> content = ContentOf(component);
  // The component itself is watched even when it has no content, so m_watches is empty here only
  // on the first call, from the constructor.
  if (content == m_content && !m_watches.empty()) return false;
  m_watches.clear();
  m_prepare(component);
  // Gathered a second time, because m_prepare gets the component to modify and may leave it with
  // other nodes than those compared above.
  m_content = ContentOf(component);
  Watch(component, !RSe::Cast<AMxAssmNode>(&component));  // most changes of an assembly are about its instances
  for (const RSeRef<TGxSceneNode>& node : m_content) Watch(*node.GetTarget(), true);
  return true;
}

void ContentWatch::Watch(TGxSceneNode& node, bool isContent) {
  // Follow must not run in here: it clears m_watches, and with them the callback that is being
  // executed.
  m_watches.emplace_back(node, [this, isContent] {
    m_hasNews = true;
    m_hasChanged |= isContent;
    m_onNews();
  });
}
