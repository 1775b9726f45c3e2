#pragma once

#include "host/runtime/RSeNotifier.h"
#include "host/scene/nodes/TGxSceneNode.h"

// Sent before a node's graphics change.
class TGxSceneNodeUpdateEvent : public RSeEvent {
 public:
  enum ECode : std::int32_t { GraphicsReplaced = 6 };
  TGxSceneNodeUpdateEvent(TGxSceneNode* node, std::int32_t code) : RSeEvent(RSeRef<TGxSceneNode>(node), code, true) {}
};

// Asks how many identical instances of the node there are: an observer that knows writes the number.
class TGxInstancingDetectEvent : public RSeEvent {
 public:
  enum ECode : std::int32_t { CountInstances = 4 };
  TGxInstancingDetectEvent(TGxSceneNode* node, std::int32_t code) : RSeEvent(RSeRef<TGxSceneNode>(node), code, true) {}

  std::int32_t GetCount() const { return m_count; }
  void SetCount(std::int32_t count) { m_count = count; }

 private:
  std::int32_t m_count = 0;
};
