#pragma once

#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/view/TGxMarkedStack.h"

// What is pushed on an item while this lives is taken off at its end, with the stack that was made for it where the
// item had none: no document shall keep that.
class TGxMarkedItem : public TGxMarkedStack {
 public:
  explicit TGxMarkedItem(TGxDisplayListItem& item) : TGxMarkedItem(item, !item.GetAttributes()) {}
  TGxMarkedItem(TGxMarkedItem&& other)
      : TGxMarkedStack(std::move(other)), m_withoutOwn(std::exchange(other.m_withoutOwn, nullptr)) {}
  ~TGxMarkedItem() {
    if (m_withoutOwn.HasTarget()) m_withoutOwn->SetAttributes(nullptr);
  }

 private:
  TGxMarkedItem(TGxDisplayListItem& item, bool hasNone)
      : TGxMarkedStack(item.GetAttributes(true)), m_withoutOwn(hasNone ? &item : nullptr) {}

  RSeRef<TGxDisplayListItem> m_withoutOwn;
};
