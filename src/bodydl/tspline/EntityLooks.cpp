/*
 * Turns the state of a T-spline edge or vertex into attributes pushed onto its display list
 * entity: colour with line style for edges, colour alone for weighted vertices, visibility for
 * hidden entities. Colours are read from the current scheme at the moment of the call. Nothing is
 * taken off again, so marks pile up on an entity that is marked twice.
 */
#include "bodydl/tspline/EntityLooks.h"

#include "bodydl/engine/BodyEntity.h"
#include "host/modeler/bodies/TSxENTITY.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/FWxColorScheme.h"

namespace {

constexpr float c_lineWidth = 0.05f;

// The material's colour is the scheme's of today; the line style is tied to the scheme, which says how wide it is.
void Mark(BodyEntity& entity, const GRxColor& color, const GRxLineStyle& line, std::int32_t priority) {
  const GRxMaterial material(color);
  entity.PushAttribute(RSe::New<TGxColorSchemeColorMaterialPrimAttr>(&entity, material, 0, 0, 0, 0, priority));
  entity.PushAttribute(RSe::New<TGxColorSchemeLineStylePrimAttr>(&entity, line, FWxColorScheme::LineStyle, priority));
}

GRxColor WithAlpha(GRxColor color, float alpha) {
  color.alpha = alpha;
  return color;
}

}  // namespace

bool MarkEdge(BodyEntity& entity, const TSxEDGE& edge) {
  GRxLineStyle line(GRxLineStyle::Solid, c_lineWidth);
  line.SetLineDefinition(1);
  // The three tests are independent: an edge that is both border and creased gets two pairs of
  // attributes, both with priority 1.
  if (edge.is_on_border()) Mark(entity, CurrentScheme().GetTSplineEdgeColor(), line, 1);
  if (edge.is_creased()) Mark(entity, WithAlpha(CurrentScheme().GetTSplineCreaseColor(), 0.15f), line, 1);
  if (edge.is_partial_creased())
    Mark(entity, WithAlpha(CurrentScheme().GetTSplinePartialCreaseColor(), 0.35f), line, 1);
  return edge.is_on_border() || edge.is_creased() || edge.is_partial_creased();
}

void MarkSymmetry(BodyEntity& entity) {
  // Priority 10 sets this mark apart from the 1 that MarkEdge and Hide use.
  Mark(entity, CurrentScheme().GetTSplineSymmetryEdgeColor(), GRxLineStyle(GRxLineStyle::DrawingSolid, c_lineWidth),
       10);
}

void MarkWeight(BodyEntity& entity, double weight) {
  const GRxColor heavy = CurrentScheme().GetTSplineWeightVertexColor(),
                 light = CurrentScheme().GetTSplineLightVertexColor();
  // Weight 1 gives the heavy colour, 0 the light one. With weight 0.25 the lightness is 0.75, so a
  // red going from 0.8 to 0.4 becomes 0.5. Nothing is clamped, so the caller must keep to the
  // range.
  const float lightness = 1 - static_cast<float>(weight);
  const auto mix = [&](float from, float to) { return from + (to - from) * lightness; };
  const GRxColor color(mix(heavy.red, light.red), mix(heavy.green, light.green), mix(heavy.blue, light.blue),
                       mix(heavy.alpha, light.alpha));
  entity.PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(&entity, color, 1));
}

void Hide(BodyEntity& entity) { entity.PushAttribute(RSe::New<TGxVisibilityPrimAttr>(&entity, false, 1)); }
