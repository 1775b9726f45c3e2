#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

#include <functional>
#include <utility>

// Hears what a window would hear of one node, for as long as both live. `onNews` is called in the middle of a change:
// it takes note.
class NodeWatch final : public TGxNodeWatch {
 public:
  NodeWatch(TGxSceneNode& node, std::function<void()> onNews) : m_node(&node), m_onNews(std::move(onNews)) {
    node.Watches().Add(*this);
  }
  ~NodeWatch() {
    if (m_node) m_node->Watches().Remove(*this);
  }

 private:
  // Boxes and levels of detail change by being looked at.
  void OnNodeChanged(const TGxNodeChange& change) override {
    if (change.kind != TGxNodeChange::Box && change.kind != TGxNodeChange::LevelsDropped) m_onNews();
  }
  void OnNodeGone() override {
    m_node = nullptr;
    m_onNews();
  }

  TGxSceneNode* m_node;
  std::function<void()> m_onNews;
};
