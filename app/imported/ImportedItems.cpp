/*
 * Turns imported graphics into display lists and makes the scene nodes of the items that hold
 * them. Linework does the basic work: Of copies a figure's lines and labels into a form that can
 * be stored, and Fill makes a figure of them again, which Inserts repeats for each place.
 * Caterpillar stores no lines and works out its arcs when drawn. Show switches an entity's
 * visibility through an attribute of its node.
 */
#include "app/imported/ImportedItems.h"

#include "annotations/imported/KWxOrlaEntityNode.h"
#include "annotations/imported/KWxOrlaEntityProxy.h"
#include "annotations/imported/OrlaAttributes.h"
#include "annotations/imported/RecoveredNodes.h"
#include "annotations/imported/SheetGraphicsNodes.h"
#include "app/drafting/TextStyles.h"
#include "app/model/Features.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// A new row in IMPORTED_ITEMS is registered here by itself, but it still needs a MakeNode below.
#define REGISTER_ITEM(T, ModelClass, ContentClass) \
  RSE_REGISTER_FIELDS(imported::T, ModelClass, RSeField(&Self::m_content))
IMPORTED_ITEMS(REGISTER_ITEM)

namespace imported {

// --- Content ---------------------------------------------------------------------------------------------------------

Linework Linework::Of(const Figure& figure, const GRxColor& color, double width) {
  Linework work{.lines = figure.lines, .color = color, .width = width};
  // Of a label's font only the height is kept. Fill takes the font from DraftStyle for that
  // height.
  for (const Figure::Label& label : figure.labels)
    work.texts.push_back({label.text, label.origin, label.direction, label.font.height});
  return work;
}

void Linework::Fill(TGxDisplayList& list) const {
  Figure figure;
  figure.lines = lines;
  for (const Text& text : texts)
    figure.labels.push_back({text.text, text.origin, text.direction, DraftStyle(text.height).font});

  // Colour and pen are pushed onto this inner list, so they don't affect what else the caller's
  // list holds.
  auto* styled = RSe::New<TGxDisplayList>(&list);
  const GRxLineStyle pen = GRxLineStyle::Drafting(GRxLineStyle::Continuous, width);
  styled->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(&list, color, 0));
  styled->PushAttribute(RSe::New<TGxLineStylePrimAttr>(&list, pen, 0));
  figure.AddTo(*styled, TextStylesOf(list));
  list.Add(styled);
}

void Inserts::Fill(TGxDisplayList& list) const {
  // Each place gets its own list, proxy and copy of the block's lines. All proxies carry the same
  // handle.
  for (const OlGeMatrix3d& place : places) {
    auto* insert = RSe::New<TGxDisplayList>(&list);
    const SmartPtr<TGxDLModelProxy> proxy = RSe::New<KWxOrlaEntityProxy>(&list, handle);
    proxy->SetDisplayListItem(insert);
    insert->SetModelProxy(proxy);
    insert->SetTransform(place);
    block.Fill(*insert);
    list.Add(insert);
  }
}

Plot Caterpillar::Draw() const {
  constexpr double c_mostArcs = 10000;
  const OlGeVector3d seam = to - from;
  // Arcs follow each other at about half the width. A seam of 3 with a width of 0.5 gives 12 arcs
  // of radius 0.25, centred 0.25 apart from 0 to 2.75, so the last one reaches 3. A very short
  // seam still gets one.
  const double arcs = std::max(std::floor(2 * seam.length() / width), 1.0);  // the last one ends with the seam
  Figure marks;
  // Beyond the limit nothing is drawn at all, rather than a part. This also catches a width of
  // zero, where the quotient is infinite or not a number.
  for (int i = 0; arcs <= c_mostArcs && i < arcs; ++i)
    marks.Arc(from + seam * (i / arcs), width / 2, AngleOf(seam) - std::numbers::pi / 2, std::numbers::pi);
  return marks;
}

// --- Nodes -----------------------------------------------------------------------------------------------------------

TGxSceneNode* OrlaEntity::MakeNode() {
  const auto type = DrawingDirectory::Of(this) ? KWxOrlaEntityNode::OnSheet : KWxOrlaEntityNode::InModel;
  return RSe::New<KWxOrlaEntityNode>(this, RSeRef<RSeIDed>(this), type);
}

TGxSceneNode* Underlay::MakeNode() { return RSe::New<DLxRecoveredOrlaUnderlayNode>(this, RSeRef<Model>(this)); }
TGxSceneNode* Sketch3d::MakeNode() { return RSe::New<DLxRecovered3dSketchNode>(this, RSeRef<Model>(this)); }
TGxSceneNode* Weld::MakeNode() { return RSe::New<DLxAnnoWeldInstanceNode>(this, RSeRef<Model>(this)); }
TGxSceneNode* Captured::MakeNode() { return RSe::New<DLxCapturedGraphicsNode>(this, RSeRef<Model>(this)); }

void Show(const OrlaEntity& entity, bool visible) {
  auto* node = RSe::Cast<KWxOrlaEntityNode>(entity.Node());
  if (!node) return;
  // Makes sure that there is an attribute to find, even at the first switch.
  node->SetUpNodeVisibilityAttribute();
  if (const SmartPtr<KWxOrlaNodeVisAttribute> attribute = FindAttr<KWxOrlaNodeVisAttribute>(*node)) {
    attribute->SetVisibility(visible);
    node->NotifyAttributeChanged(*attribute);
  }
}

}  // namespace imported
