/*
 * Changes how a planar sketch looks while one occurrence is drawn, and takes the change back when
 * the object goes. FadedSketch swaps the caller's list reference for a shared see-through list
 * that holds the sketch's own list. ImposedLook first merges the attributes into one, then pushes
 * the resulting colour and line style on the whole list. If only dimming is asked for, it goes
 * through the items instead, so that each keeps its hue.
 */
#include "sketchnodes/sketch/SketchLook.h"

#include "host/graphics/targets/GRxUtil.h"
#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/view/FWxColorScheme.h"
#include "sketchnodes/sketch/SketchAttributes.h"

#include <unordered_set>

namespace {

using Imposed = KWxOccGraphicsAttribute;

constexpr float c_fadedOpacity = 0.25f;
// The see-through override and the dimming of single items use 1; an imposed colour or line style
// uses 2.
constexpr std::int32_t c_aboveTheItem = 1, c_aboveTheDimming = 2;  // priorities

TGxDisplayList& SeeThroughList() {
  // Made at the first call and kept for the life of the process. The override is pushed only then,
  // so a fade merely adds and removes the sketch's list.
  static TGxDisplayList& list = []() -> TGxDisplayList& {
    auto* made = RSe::New<TGxDisplayList>(RSe::TransientSegment());
    made->PushAttribute(RSe::New<TGxTransparencyOverridePrimAttr>(made, c_fadedOpacity, false, c_aboveTheItem));
    return *made;
  }();
  return list;
}

// Colour and line style each come from the innermost attribute that has one.
void Merge(std::span<const SmartPtr<Imposed>> outermostFirst, Imposed& merged) {
  // The walk starts at the back, with the innermost attribute, and a colour once merged is not
  // replaced: with red outside and blue inside, blue is met first and red is passed over. Dimming
  // is different: one attribute anywhere in the span switches it on.
  for (auto next = outermostFirst.rbegin(); next != outermostFirst.rend(); ++next) {
    const Imposed& one = **next;
    if (one.InConstraintInferenceScope()) merged.EnableConstraintInferenceScope();
    if (one.IsColorOn() && !merged.IsColorOn()) merged.SetColor(one.GetColor());
    // The line aspects come as a group from one attribute. If the inner one has only LineWeight
    // (0x04), an outer LinePattern (0x02) is not added, because the merged flags already hold a
    // Line bit.
    if (one.Flags() & Imposed::Line && !(merged.Flags() & Imposed::Line))
      merged.SetLineStyle(one.GetLineStyle(), one.Flags() & Imposed::Line);
  }
}

SmartPtr<TGxPrimitiveAttr> Dimmed(const GRxColor& own, std::int32_t priority) {
  // Read at each call, so the mix follows the scheme that is current at the time of drawing.
  const GRxColor screen = CurrentScheme().GetScreenColor();
  const GRxColor color = GRxUtil::MakeRelatedColor(own, screen, 1.0, 0.65, 0.8);
  auto* attribute = RSe::New<TGxColorMaterialPrimAttr>(nullptr, color, priority);
  attribute->SetMaterial(GRxMaterial(color));
  return attribute;
}

// An imposed colour under dimming is dimmed here, once for the whole list, which is why the
// constructor does not call DimItems in that case.
SmartPtr<TGxPrimitiveAttr> ColorOf(const Imposed& merged) {
  if (merged.InConstraintInferenceScope()) return Dimmed(merged.GetColor(), c_aboveTheDimming);
  return RSe::New<TGxColorMaterialPrimAttr>(nullptr, merged.GetColor(), c_aboveTheDimming);
}

SmartPtr<TGxPrimitiveAttr> LineStyleOf(const Imposed& merged) {
  auto* attribute = RSe::New<TGxLineStylePrimAttr>(nullptr, merged.GetLineStyle(), c_aboveTheDimming);
  // The style is handed over whole, but only the flagged aspects count: flags 0x02 and 0x08 give
  // Pattern and Scale, and Weight stays out.
  attribute->SetAspects((merged.IsLineWeightOn() ? TGxLineStylePrimAttr::Weight : 0) |
                        (merged.IsLinePatternOn() ? TGxLineStylePrimAttr::Pattern : 0) |
                        (merged.IsLineScaleOn() ? TGxLineStylePrimAttr::Scale : 0));
  return attribute;
}

TGxColorMaterialPrimAttr* OwnColor(const TGxDisplayListItem& item) {
  return RSe::Cast<TGxColorMaterialPrimAttr>(item.FindAttribute(TGxPrimitiveAttrType::ColorMaterial).get());
}

// An item without a visibility attribute counts as shown.
bool IsHidden(const TGxDisplayListItem& item) {
  const SmartPtr<TGxPrimitiveAttr> visibility = item.FindAttribute(TGxPrimitiveAttrType::Visibility);
  return visibility && !visibility->ShowsItem();
}

}  // namespace

FadedSketch::FadedSketch(RSeOwningRef<TGxDisplayList>& drawn)
    : m_drawn(drawn), m_own(drawn.Exchange(&SeeThroughList())) {
  SeeThroughList().Add(m_own, 0);
}

FadedSketch::~FadedSketch() {
  // The reference gets the sketch's list back before the shared list lets go of it, so it is never
  // without a holder in between.
  m_drawn.Exchange(m_own);
  SeeThroughList().Remove(m_own, false);
}

ImposedLook::ImposedLook(TGxDisplayList& list, std::span<const SmartPtr<Imposed>> outermostFirst) {
  if (outermostFirst.empty()) return;
  Imposed merged;
  Merge(outermostFirst, merged);

  const TGxMarkedItem& whole = m_marked.emplace_back(list);
  if (merged.IsColorOn()) whole.Push(ColorOf(merged));
  if (merged.Flags() & Imposed::Line) whole.Push(LineStyleOf(merged));
  // DimItems adds to m_marked, which may move its elements, so the reference named whole must not
  // be used after this call.
  if (!merged.IsColorOn() && merged.InConstraintInferenceScope()) DimItems(list);
}

// Each keeps its own hue. Thousands of curves may share one stack, which is dimmed once.
void ImposedLook::DimItems(TGxDisplayList& list) {
  std::unordered_set<const TGxPrimAttrStack*> dimmed;
  for (std::int32_t i = 0; i < list.Size(); ++i) {
    TGxDisplayListItem* item = list.GetItem(i).GetTarget();
    if (!item || IsHidden(*item) || dimmed.contains(item->GetAttributes().get())) continue;
    // An item without a colour takes that of the list. If neither has one there is no hue to dim,
    // and the item is left as it is.
    TGxColorMaterialPrimAttr* color = OwnColor(*item) ? OwnColor(*item) : OwnColor(list);
    if (!color) continue;
    m_marked.emplace_back(*item).Push(Dimmed(color->GetColor(), c_aboveTheItem));
    dimmed.insert(item->GetAttributes().get());
  }
}
