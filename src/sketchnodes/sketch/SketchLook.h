#pragma once

#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"

#include <span>
#include <vector>

class KWxOccGraphicsAttribute;
class TGxDisplayList;
class TGxDisplayListItem;
class TGxPrimAttrStack;

// What is done to the list of a planar sketch while one of its occurrences is drawn. Nothing of it stays.

// While it lives, the reference names a see-through list that holds the sketch's. There is one such list in the
// process, so sketches are drawn one at a time.
class FadedSketch {
 public:
  explicit FadedSketch(RSeOwningRef<TGxDisplayList>& drawn);
  ~FadedSketch();
  FadedSketch(const FadedSketch&) = delete;
  FadedSketch& operator=(const FadedSketch&) = delete;

 private:
  RSeOwningRef<TGxDisplayList>& m_drawn;
  RSeRef<TGxDisplayList> m_own;
};

// While it lives, the list has the colour and line style that the attributes impose, the innermost first.
class ImposedLook {
 public:
  ImposedLook(TGxDisplayList& list, std::span<const SmartPtr<KWxOccGraphicsAttribute>> outermostFirst);

 private:
  // An item's stack, marked until this goes; one that was made for it goes too.
  class Marked {
   public:
    explicit Marked(TGxDisplayListItem& item);
    Marked(Marked&&) = default;
    ~Marked();

    TGxPrimAttrStack* operator->() const { return m_stack.get(); }

   private:
    RSeRef<TGxDisplayListItem> m_item;
    bool m_hadStack;
    SmartPtr<TGxPrimAttrStack> m_stack;
  };

  void DimItems(TGxDisplayList& list);

  std::vector<Marked> m_marked;
};
