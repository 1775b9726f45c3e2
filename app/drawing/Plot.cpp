/*
 * Turns figures kept by layer into nested display lists, in the order of the layers and without
 * the empty ones. AddLayerList makes and appends a list, which the figure then fills.
 */
#include "app/drawing/Plot.h"

#include "annotations/sheet/WithheldItems.h"
#include "app/drafting/TextStyles.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDisplayList.h"

void Plot::AddTo(TGxDisplayList& list) const {
  for (const auto& [layer, figure] : m_figures)
    if (!figure.IsEmpty()) figure.AddTo(AddLayerList(list, layer), TextStylesOf(list));
}

TGxDisplayList& AddLayerList(TGxDisplayList& list, Layer layer) {
  auto* onLayer = RSe::New<TGxDisplayList>(&list);
  // Outside a drawing there is no style to push, and the list goes without one.
  if (const DrawingDirectory* drawing = DrawingDirectory::Of(&list))
    onLayer->PushAttribute(RSe::New<TGxLayerPrimAttr>(&list, drawing->Style(layer), 0, 1.0));
  list.Add(onLayer);
  if (layer != Layer::Construction) return *onLayer;

  auto* construction = RSe::New<TGxDisplayList>(&list);  // callouts look for it in nested lists only
  onLayer->Add(construction, SheetItemId::Construction);
  return *construction;
}
