#pragma once

#include "host/graphics/targets/GRxDrawTargetStack.h"

// While it lives, what is drawn on the stack goes through that filter.
class GRxFiltered {
 public:
  GRxFiltered(GRxDrawTargetStack& targets, GRxDrawTargetSurrogate& filter) : m_targets(targets) {
    m_targets.Push(&filter);
  }
  ~GRxFiltered() { m_targets.Pop(); }
  GRxFiltered(const GRxFiltered&) = delete;
  GRxFiltered& operator=(const GRxFiltered&) = delete;

 private:
  GRxDrawTargetStack& m_targets;
};
