#pragma once

#include "app/sketch/SketchEntities.h"
#include "host/runtime/RSeNotifier.h"

class KWxBaseStateDimensionItem;
class TGxDisplayList;

// The item of the dimension's class, with its proxy, in the list's segment but not yet in the list. Its first draw
// fills it; values are millimetres. Null for what is no dimension.
KWxBaseStateDimensionItem* NewDimensionItem(EntityRef dimension, TGxDisplayList& list);

// Lays out a dimension that no view is drawing. One that an add-in lays out waits for its next draw: its hook may need
// the view.
void LayOutWithoutView(KWxBaseStateDimensionItem& item);

// Sent to those who observe a sketch when a draw has filled one of its dimensions: its box is another one now.
class DimensionDrawnEvent : public RSeEvent {
 public:
  explicit DimensionDrawnEvent(EntityRef sketch) : RSeEvent(sketch, ObjectChanged, false) {}
};
