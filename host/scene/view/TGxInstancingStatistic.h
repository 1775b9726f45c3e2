#pragma once

#include "host/scene/view/TGxValue.h"

#include <cstdint>
#include <map>

class TGxSceneNode;

// How many identical instances there are of the nodes that were found to have many. Held by whoever asks for it.
class TGxInstancingStatistic {
 public:
  TGX_BOTH(std::int32_t, Threshold, 5)  // more than that are many

  void InstancedNodeCount(std::int32_t count, TGxSceneNode* node) { m_counts[node] = count; }
  const std::map<const TGxSceneNode*, std::int32_t>& Counts() const { return m_counts; }

 private:
  std::map<const TGxSceneNode*, std::int32_t> m_counts;
};
