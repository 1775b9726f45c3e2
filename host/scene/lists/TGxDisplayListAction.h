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
