/*
 * Draws a body's display list in a given look and puts the list's own colours back afterwards.
 * BodyLookInForce sets colours, rendering style and line style for as long as it lives, and
 * DrawBody then issues one to three draws within that time. HiddenSides tells code that draws
 * faces apart from the body which sides to cull. The guards depend on the order in which their
 * members are built and destroyed, so moving a field changes what is undone when.
 */
#include "modelnodes/body/BodyDrawing.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"

#include <utility>

static constexpr std::int32_t c_weldTexturePriority = 5;

static GRxLineStyle Dashed(std::uint16_t pattern, float width) {
  GRxLineStyle style(GRxLineStyle::Custom, width);
  style.SetCustomPattern(1, pattern);
  return style;
}

OwnColorKept::OwnColorKept(SmartPtr<TGxPrimAttrStack> ofList, LastColor& last)
    : m_stack(std::move(ofList)), m_last(last) {
  if (!m_stack) return;
  m_color = RSe::Cast<TGxColorMaterialPrimAttr>(m_stack->Find(TGxPrimitiveAttrType::ColorMaterial).get());
  // Kept as a copy, because the attribute in the list is itself changed while the other colour is
  // in force. If there is none, a default one is pushed to take that colour.
  if (m_color) m_own = *m_color;
  else m_stack->Push(m_color = RSe::New<TGxColorMaterialPrimAttr>(nullptr, GRxMaterial(), 0));
}

// A group that is not drawn gets a null stack, on which constructor and destructor both return
// early, so its colour is not touched.
OwnColorKept::OwnColorKept(TGxBodyDisplayList& body, std::int32_t group, bool isDrawn)
    : OwnColorKept(isDrawn ? body.GetAttributes(group, true) : nullptr, body.GetBuilder()->LastColorOf(group)) {}

OwnColorKept::~OwnColorKept() {
  if (!m_stack) return;
  // Written back into the same object, so the stack's pointer to it stays right.
  if (m_own) {
    *m_color = *m_own;
  } else {
    // The list came without a colour and must leave without one. The attribute is handed to
    // LastColor, where it outlives this guard.
    m_stack->Remove(m_color.get());
    m_last.Set(m_color);
  }
}

// m_faces and m_edges are built first, before SetFaces and SetEdgeColor change the colours they
// keep, and are therefore destroyed last, after the attribute scope has ended.
BodyLookInForce::BodyLookInForce(const BodyLook& look, TGxBodyDisplayList& list, TGxRenderContext& render)
    : m_faces(list, BodyGroup::Faces, look.HasFaces()),
      m_edges(list, BodyGroup::Edges, look.HasLines()),
      m_target(*render.GraphicsContext()->GetDrawTarget()),
      m_isOpaque(look.HasOpaqueFaces() || m_target.GetTransparencyType() == GRxTransparency::DrawsOpaque),
      m_style(look.colors.renderingStyle, look.colors.facePriority),
      m_bothSides(look.colors.facePriority),
      m_weldTexture(TGxTextureStyleManager::WeldBead, TGxTextureStyleManager::BuiltIn, nullptr, c_weldTexturePriority),
      m_attributes(*render.GraphicsContext()->GetPrimAttrCtx(), &m_target) {
  m_target.SetModelingMatrix(render.NetXform());
  m_target.SetMaterial(GRxMaterial());
  render.GraphicsContext()->GetPrimAttrCtx()->ClearGRBodyLOD();
  // The destructor closes the content under the same stored flag, so the pair still matches if the
  // target's transparency type changes in between.
  if (m_isOpaque) m_target.ApplyLogicalContext(GRxOpensContent);
  if (look.HasFaces()) SetFaces(look, list);
  if (look.HasLines()) list.SetEdgeColor(look.colors.edgeColor, 0);
  if (look.HasLineStyle()) SetLineStyle(look);
}

BodyLookInForce::~BodyLookInForce() {
  // Reset by hand, because as a member it would go only after this body has run, when the content
  // is already closed. The line style was pushed inside the content and has to be popped inside
  // it.
  m_lineStyle.reset();
  if (m_isOpaque) m_target.ApplyLogicalContext(GRxClosesContent);
}

void BodyLookInForce::SetFaces(const BodyLook& look, TGxBodyDisplayList& list) {
  list.SetFaceMaterial(look.colors.faceMaterial, look.colors.facePriority);
  if (look.hasWeldTexture) m_attributes.Apply(m_weldTexture);
  if (!look.colors.renderingStyle) return;
  m_style.SetEnableTextureScaling(!look.isWeldment);
  m_attributes.Apply(m_style);
  if (look.colors.renderingStyle->IsShowBackFaces()) m_attributes.Apply(m_bothSides);
}

void BodyLookInForce::SetLineStyle(const BodyLook& look) {
  // For a weldment the depth priority is saved as well, since a wire weld raises it below. The
  // state stays pushed until the destructor resets it.
  m_lineStyle.emplace(&m_target, GRxState::LineStyle | (look.isWeldment ? GRxState::DepthPriority : 0u));
  m_target.SetLineStyle(look.dashes ? Dashed(*look.dashes, look.lineWidth)
                                    : GRxLineStyle(GRxLineStyle::Solid, look.lineWidth));
  if (look.isWireWeld) m_target.SetDepthPriority(1);
}

// What lies behind the faces that are there already, in the pattern that the visual style has for it.
static void ShowWhatIsHidden(const TGxGraphicsContext& view, GRxDrawTarget& target) {
  target.SetDepthFunction(GRxDepthFunction::Farther);
  // Hidden lines must not write depth, or the visible lines that follow would be tested against
  // them and not just against the faces.
  target.EnableDepthModify(false);
  if (HasDashedHiddenLines(view)) target.SetLineStyle(Dashed(view.GetVisualStyle()->GetHiddenLinePattern(), 1));
}

std::int32_t HiddenSides(TGxBodyDisplayList& list, const TGxSceneContext& occurrence, bool hasSeeThroughCaps) {
  const SmartPtr<TGxPrimAttrStack> faces = list.GetAttributes(BodyGroup::Faces, false);
  const SmartPtr<TGxPrimitiveAttr> own = faces ? faces->Find(TGxPrimitiveAttrType::FaceCulling) : nullptr;
  if (!own) return GRxCulling::Off;
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(occurrence);
  const PMxPartDrawAttr* look = inputs->GetDrawAttr();
  const FWxRenderingStyle* style = look ? look->GetPartMaterial().GetTarget() : nullptr;
  // The part's style has to outrank the list's own culling: priority 3 against 2 shows both sides,
  // while 2 against 2 goes on to the section test and may keep the culling.
  if (style && style->IsShowBackFaces() && look->GetPriority().value > own->GetPriority()) return GRxCulling::Off;
  const TGxSceneSliceCapAttr* section = inputs->IsCapped() ? inputs->GetSCAttr() : nullptr;
  // See-through caps are tested before the cut is worked out, so with them the section is not
  // computed at all. Otherwise any mode but 0 counts as laying the inside open.
  const bool isOpen = section && !hasSeeThroughCaps &&
                      section->CutInWorld(&occurrence).Through(list.GetBoundingBox(), occurrence.NetXform()).mode;
  return isOpen ? GRxCulling::Off : static_cast<TGxFaceCullingPrimAttr&>(*own).GetMode();
}

void DrawBody(TGxBodyDisplayList& list, const BodyLook& look, TGxGraphicsContext& view, BodyCut* cut) {
  const auto draw = [&](std::int32_t mask) {
    if (cut) cut->Draw(list, mask);
    else list.Draw(mask, &view, view.GetPrimAttrCtx(), nullptr);
  };
  if (!look.onlyHides && !look.addsHiddenLines) return draw(look.mask);

  GRxDrawTarget* target = view.GetDrawTarget();
  if (look.HasFaces()) {
    // Popped at the end of this block, so that faces sent to depth only do not keep the lines
    // after them from showing.
    const GRxPushedState state(target);
    if (look.onlyHides) target->SetDrawTo(GRxDrawTo::DepthOnly);
    draw(BodyDrawMask::Faces);
  }
  // With faces and edges in the mask and both flags set there are three draws: faces into depth,
  // edges behind them, then edges in front. With faces alone it ends here after one draw.
  const std::int32_t lines = look.mask & ~BodyDrawMask::Faces;
  if (!lines) return;
  if (look.addsHiddenLines) {
    const GRxPushedState hidden(target);
    ShowWhatIsHidden(view, *target);
    draw(lines);
  }
  draw(lines);
}
