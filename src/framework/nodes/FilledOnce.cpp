/*
 * Helps with glyphs that are filled on demand: it puts a list's stored transform back after a
 * fill, adds arrowheads and measures a single anchor point.
 */
#include "framework/nodes/FilledOnce.h"

#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxSceneContext.h"

StoredPlaceKept::StoredPlaceKept(const TGxDisplayListNode& node) : m_node(node) {
  if (const TGxDisplayList* list = node.GetDisplayList().GetTarget()) m_place = list->StoredTransform();
}

StoredPlaceKept::~StoredPlaceKept() {
  // The list is looked up again, since the fill may have made or replaced it. If there was none
  // before, the empty place is what gets stored.
  if (TGxDisplayList* list = m_node.GetDisplayList().GetTarget()) list->SetStoredTransform(m_place);
}

void AddArrowhead(RSeRef<TGxDisplayList> list, const OlGePoint3d& tip, const OlGeVector3d& direction, double length,
                  double radius) {
  if (!list.HasTarget()) return;
  // The negated length puts the base behind the tip: tip at x = 10, direction +x and length 3 give
  // a base at x = 7.
  list->Add(RSe::New<TGxDisplayListCone>(list.GetTarget(), tip, direction, 0.0f, static_cast<float>(-length),
                                         static_cast<float>(radius)));
}

BBox AnchorBox(const TGxDisplayListNode& node, const TGxSceneContext* context) {
  const TGxDisplayList* list = node.GetDisplayList().GetTarget();
  OlGePoint3d anchor;
  if (list && list->GetTransform()) anchor = *list->GetTransform() * anchor;
  if (context) anchor = context->NetXform() * anchor;
  return {anchor, anchor};
}
