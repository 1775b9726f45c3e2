#pragma once

#include "host/scene/view/TGxPrimAttrStack.h"

#include <utility>

// What is pushed on a stack while this lives is taken off at its end.
class TGxMarkedStack {
 public:
  explicit TGxMarkedStack(SmartPtr<TGxPrimAttrStack> stack) : m_stack(std::move(stack)) {  // may be null
    if (m_stack) m_stack->Mark();
  }
  TGxMarkedStack(TGxMarkedStack&&) = default;
  ~TGxMarkedStack() {
    if (m_stack) m_stack->Pop();
  }

  void Push(SmartPtr<TGxPrimitiveAttr> attribute) const {
    if (m_stack) m_stack->Push(std::move(attribute));
  }

 private:
  SmartPtr<TGxPrimAttrStack> m_stack;
};
