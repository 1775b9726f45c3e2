#pragma once

#include "host/scene/lists/TGxDisplayList.h"

// Makes a copy of a display list that draws the same, but is smaller and quicker: neighbouring lines with id 0 and
// equal attributes become one set. Nested lists and items with ids stay what they are. Lives on its caller's stack.
class TGxDisplayListOptimizer {
 public:
  explicit TGxDisplayListOptimizer(TGxDisplayList* source) : m_source(source) {}

  // A new list, never stored, which belongs to the caller. It shares no item with the source, but may share attributes.
  // There is one way to optimise, so the numbers of passes, which end with 0, are not read.
  RSeRef<TGxDisplayList> Apply(const std::int32_t* passes);

 private:
  TGxDisplayList* m_source;
};
