#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

#include <deque>
#include <functional>
#include <vector>

class AMxAssmNode;
class KWxComponentNode;
class PMxBodyNode;
class UFRxOccurrence;

// The content of a component is what it shows by itself: bodies, sketches, work geometry, its weld beads, and so on,
// but not the components that it places.

// A cached leaf finds its live node by an id, among the children of the component. So whatever has none gets one that
// is free, and the definitions of sketch blocks are hung below the component, where they do not show.
void MakeContentFindable(KWxComponentNode& component);

// A body of a part, for which an assembly shows one of its own in one occurrence.
struct ReplacedBody {
  UFRxOccurrence* occurrence;  // until the assembly is edited
  std::uint32_t id;
  RSeRef<PMxBodyNode> by;
};
std::vector<ReplacedBody> ReplacedBodiesOf(const AMxAssmNode& assembly);  // loads nothing

// Notices when the content of a component changes, whichever command does it.
class ContentWatch {
 public:
  // `onNews` is called, in the middle of a change, when TakeChange is worth asking.
  ContentWatch(KWxComponentNode& component, std::function<void()> onNews);

  bool TakeChange();  // since the last call

 private:
  class NodeWatch final : public TGxNodeWatch {
   public:
    NodeWatch(ContentWatch& owner, TGxSceneNode& node, bool isContent);
    ~NodeWatch();

   private:
    void OnNodeChanged(const TGxNodeChange& change) override;
    void OnNodeGone() override;

    ContentWatch& m_owner;
    TGxSceneNode* m_node;
    bool m_isContent;  // else the node of an assembly, most of whose changes are about its instances
  };

  bool Follow();  // true when the content is made of other nodes than before

  RSeRef<KWxComponentNode> m_component;
  std::function<void()> m_onNews;
  std::vector<RSeRef<TGxSceneNode>> m_content;
  std::deque<NodeWatch> m_watches;
  bool m_hasChanged = false;
};
