#pragma once

#include "app/model/NodeWatch.h"

#include <deque>
#include <functional>
#include <vector>

class KWxComponentNode;

// The content of a component is what it shows by itself: bodies, sketches, work geometry, its weld beads, and so on,
// but not the components that it places. Each node once, and after the one above it.
std::vector<RSeRef<TGxSceneNode>> ContentOf(const KWxComponentNode& component);

// Notices when the content of a component changes, whichever command does it.
class ContentWatch {
 public:
  using Preparation = std::function<void(KWxComponentNode&)>;

  // `onNews` is called, in the middle of a change, when TakeChange is worth asking; `prepare` when the content has come
  // to be other nodes, before they are watched.
  ContentWatch(KWxComponentNode& component, std::function<void()> onNews, Preparation prepare);

  bool TakeChange();  // since the last call

 private:
  bool Follow();  // true when the content is made of other nodes than before
  void Watch(TGxSceneNode& node, bool isContent);

  RSeRef<KWxComponentNode> m_component;
  std::function<void()> m_onNews;
  Preparation m_prepare;
  std::vector<RSeRef<TGxSceneNode>> m_content;
  std::deque<NodeWatch> m_watches;
  bool m_hasNews = false, m_hasChanged = false;
};
