#pragma once

#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/view/TGxPrimAttrStack.h"

// What is pushed on the item's own stack during its life is taken off at its end. Makes the stack where there is none.
class MarkedAttributes {
 public:
  explicit MarkedAttributes(TGxDisplayListItem& item) : m_stack(item.GetAttributes(true)) { m_stack->Mark(); }
  ~MarkedAttributes() { m_stack->Pop(); }
  MarkedAttributes(const MarkedAttributes&) = delete;
  MarkedAttributes& operator=(const MarkedAttributes&) = delete;

 private:
  SmartPtr<TGxPrimAttrStack> m_stack;
};
