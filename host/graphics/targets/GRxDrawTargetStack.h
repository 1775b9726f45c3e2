#pragma once

#include "host/graphics/targets/GRxDrawTarget.h"

#include <vector>

class GRxDrawTargetSurrogate;

// The filters in force, each wrapped around the one before, with the real target at the bottom. Owned by the graphics
// context, whose draw target is the top. Owns nothing: filters live on their user's stack.
class GRxDrawTargetStack {
 public:
  explicit GRxDrawTargetStack(GRxDrawTarget* bottom) : m_bottom(bottom) {}

  GRxDrawTarget* Top() const;
  void Push(GRxDrawTargetSurrogate* filter);  // makes it wrap the old top
  void Pop();                                 // the bottom stays

 private:
  GRxDrawTarget* m_bottom;
  std::vector<GRxDrawTargetSurrogate*> m_filters;
};

// Base of what pushes a filter on a stack for one pass and takes it off again when it goes.
class GRxStackedDrawStrategy {
 public:
  explicit GRxStackedDrawStrategy(GRxDrawTargetStack& stack) : m_stack(stack) {}
  GRxStackedDrawStrategy(const GRxStackedDrawStrategy&) = delete;
  GRxStackedDrawStrategy& operator=(const GRxStackedDrawStrategy&) = delete;
  virtual ~GRxStackedDrawStrategy() = default;

 protected:
  GRxDrawTargetStack& m_stack;
};

// Lines that faces hide, for as long as it lives. No line writes depth: hidden ones would overwrite the faces' depths,
// and the visible pass would then show them too.
class GRxHiddenLineStrategy {
 public:
  explicit GRxHiddenLineStrategy(GRxDrawTarget* target);

 private:
  GRxPushedState m_pushed;
};

// Lines that no face hides, for as long as it lives.
class GRxVisibleLineStrategy {
 public:
  explicit GRxVisibleLineStrategy(GRxDrawTarget* target);

 private:
  GRxPushedState m_pushed;
};
