/*
 * Finds settings that belong to a whole drawing, starting from one of its objects, and draws or
 * hides single items. Where a service or document is missing, the lookups fall back to null, false
 * or the current colour scheme. DrawHilited uses them for the text styles, then draws the item
 * plainly or with depth test, material and colour filter changed for that one call.
 */
#include "annotations/sheet/DLxDisplayListUtils.h"

#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/SVxApp.h"
#include "host/framework/services/IFxDrawing.h"
#include "host/framework/services/IFxStandardUtil.h"
#include "host/graphics/targets/GRxFiltered.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/lists/TGxMarkedItem.h"
#include "host/scene/view/DLxHilitedDraw.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxTextStyleManager.h"

namespace {

TGxTextStyleManager* TextStylesInDrawing(const RSeRef<RSeIDed>& item) {
  // Outside a drawing document the answer is null, and DrawHilited then applies no text styles of
  // its own.
  const auto* document = RSe::Service<IFxDocument>(item);
  const bool isInDrawing = document && document->GetDocumentType() == IFxDocument::Drawing;
  return isInDrawing ? DLxDisplayListUtils::GetTextStyleManager(item) : nullptr;
}

}  // namespace

namespace DLxDisplayListUtils {

TGxTextStyleManager* GetTextStyleManager(RSeRef<RSeIDed> object) {
  if (auto* standard = RSe::Service<IFxStandardUtil>(object)) return standard->GetTextStyleManager(object);
  const RSeDatabase* database = RSe::DatabaseOf(object);
  // Without the service, the styles come from the object's own database, and only if the segment
  // is ready; a root of another type gives null.
  const RSeSegment* directory = database ? database->FindSegment(u"DlDirectorySegment") : nullptr;
  return directory && directory->IsReady(0) ? RSe::Cast<TGxTextStyleManager>(directory->Root(1).GetTarget()) : nullptr;
}

void DrawHilited(TGxGraphicsContext* graphics, RSeRef<TGxDisplayListItem> item, bool highlight, GRxColor* color,
                 bool nested) {
  if (!graphics || !item.HasTarget()) return;
  TGxPrimAttrCtx* attributes = graphics->GetPrimAttrCtx();
  // Declared before `scope`, so it outlives the scope in which it is applied.
  TGxTextStyleManagerPrimAttr fonts(TextStylesInDrawing(item), 1);
  TGxPrimAttrCtx::Scope scope(*attributes, nullptr);
  if (fonts.GetTextStyleManager()) scope.Apply(fonts);
  if (!highlight || !color) return item->Draw(graphics, attributes);

  const TGxMarkedItem marked(*item.GetTarget());
  // Pushed before the test is switched off, so that the state kept is the one the caller had.
  const GRxPushedState state(nested ? nullptr : graphics->GetDrawTarget(), GRxState::DepthTest);
  if (!nested) graphics->GetDrawTarget()->EnableDepthTest(false);
  marked.Push(RSe::New<TGxColorMaterialPrimAttr>(item, *color, 1));
  DLxHilitedDraw tint(*color);
  // Declared after `tint`, which it uses, and therefore gone before it.
  const GRxFiltered tinted(graphics->GetDrawTargetStack(), tint);
  item->Draw(graphics, attributes);
}

void SetItemVisibility(RSeRef<TGxDisplayListItem> item, bool visible, std::int32_t priority, bool reuse) {
  if (!item.HasTarget()) return;
  auto* own = RSe::Cast<TGxVisibilityPrimAttr>(item->FindAttribute(TGxPrimitiveAttrType::Visibility).get());
  // Take an item whose own attribute is on with priority 1, and a call with false and 3. With
  // `reuse` that attribute becomes off with priority 3; without it a further attribute is pushed,
  // and one more at each later call.
  if (!own || !reuse) return item->PushAttribute(RSe::New<TGxVisibilityPrimAttr>(item, visible, priority));
  own->SetOn(visible);
  own->SetPriority(priority);
}

GRxColor GetSheetBorderColor(RSeRef<RSeIDed>) { return CurrentScheme().Get2DSheetBorderColor(); }

GRxColor GetScreenColor(RSeRef<RSeIDed>) { return CurrentScheme().GetScreenColor(); }

GRxColor GetPreSelectionColor(RSeRef<RSeIDed> object) {
  FWxSceneDoc* document = SVxDocUtil::DocumentOf(object);
  return document ? document->GetPreSelectionSet()->GetColor() : CurrentScheme().GetPrimarySelectionColor();
}

bool QueryDrawingOption(RSeRef<RSeIDed> object) {
  auto* options = RSe::Service<IFxDrawingOptions>(object);
  return options && options->QueryDrawingOption();
}

// The object plays no part: the factor is 0.25 for all.
double GetCachedImageResolutionFactor(RSeRef<RSeIDed>) { return 0.25; }

}  // namespace DLxDisplayListUtils
