#pragma once

#include "host/scene/lists/TGxDisplayList.h"

class TGxDLContext;

// Walks a display list. At each call the item's attributes are in force in the context's attribute context.
class TGxDisplayListAction {
 public:
  virtual ~TGxDisplayListAction() = default;
  void Apply(TGxDisplayList* list, TGxDLContext* context);

 protected:
  virtual void OnItem(TGxDisplayListItem* leaf, TGxDLContext* context) = 0;
  virtual void OnEnter(TGxDisplayList*, TGxDLContext*) {}  // a nested list, not the one that the action is applied to
  virtual void OnLeave(TGxDisplayList*, TGxDLContext*) {}

 private:
  void Visit(TGxDisplayListItem& item, TGxDLContext& context, bool isNested);
};

// Makes a copy of a display list for repeated drawing. Lives on its caller's stack.
class TGxDisplayListOptimizer {
 public:
  explicit TGxDisplayListOptimizer(TGxDisplayList* source) : m_source(source) {}

  // A new list, never stored, which shares no item with the source and belongs to the caller. The numbers of passes
  // ask for nothing yet: callers pass arrays without an end mark, so they are not read.
  RSeRef<TGxDisplayList> Apply(const std::int32_t* passes);

 private:
  TGxDisplayList* m_source;
};
