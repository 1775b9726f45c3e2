#pragma once

#include "host/scene/lists/TGxMarkedItem.h"

#include <span>
#include <vector>

class KWxOccGraphicsAttribute;
class TGxDisplayList;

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
  void DimItems(TGxDisplayList& list);

  std::vector<TGxMarkedItem> m_marked;
};
