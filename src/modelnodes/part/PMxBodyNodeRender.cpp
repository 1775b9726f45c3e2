// Drawing a body node at once, and picking in it.

#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Held.h"
#include "framework/outlines/PMxBodyOutline.h"
#include "host/runtime/RSeInterfaces.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "modelnodes/part/BodyDrawing.h"
#include "modelnodes/part/BodyLook.h"
#include "modelnodes/part/ModelAttributes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxCompiledBodyAttribute.h"

// Whether a body throws a shadow is up to the user, for surfaces and for what can be seen through.
static bool HasShadow(const PMxBodyNode& node, const BodyLook& look) {
  const TGxDisplayPreferences& preferences = *TGxDisplayPreferences::GetDisplayPreferences();
  if (node.IsConstructionSurface() && !node.IsShrinkWrap() &&
      !preferences.GetShadowOption(TGxDisplayPreferences::SurfaceBodyShadow))
    return false;
  const bool isThere = (look.HasFaces() && look.colors.faceMaterial.GetTransparency() > 0) ||
                       (look.mask & BodyDrawMask::Edges && look.colors.edgeColor.alpha > 0);
  return isThere || preferences.GetShadowOption(TGxDisplayPreferences::TransparentBodyShadow);
}

void PMxBodyNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext& view = *context->GraphicsContext();
  m_bodyDL.GetBuilder()->SetAspect(BodyDLEngine::CoalescedItemsAspect, true);
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(*this, *context);
  const bool mayHandOver = !(context->GetStatistics()->flags & TGxRenderStatistics::IgnoresOverrides);
  if (PMxBodyNode* other = mayHandOver ? inputs->ShownInsteadOf(*this) : nullptr) return other->Render(context);

  ++context->GetStatistics()->drawnBodies;
  PopulateWhenNeeded();
  const BodyLook look = BodyLook::InView(*this, *inputs, view);
  if (view.IsRenderStyleOn(TGxRenderStyle::ShadowPass) && !HasShadow(*this, look)) return;

  const bool isSilhouette = look.mask & BodyDrawMask::Silhouettes && !look.HasFaces() &&
                            !view.IsRenderStyleOn(TGxRenderStyle::EdgesAndSilhouettes);
  const bool isSolid = look.HasOpaqueFaces() && !inputs->IsSliced() && !isSilhouette;
  const GCRenderStyleSetter opaque(&view, TGxRenderStyle::OpaqueFaces, isSolid);
  DrawBody(*this, *inputs, look, *context, nullptr);
}

std::int32_t PMxBodyNode::GetDrawHints(TGxRenderContext* context) {
  constexpr std::int32_t c_every = -1, c_overridden = 16;
  if (!context || !(context->GetStatistics()->flags & TGxRenderStatistics::WantsDrawHints)) return c_every;
  PMxBodyNode* other = PMxCompiledBodyAttribute::Of(*this, *context)->ShownInsteadOf(*this);
  if (!other || RSe::InterfaceSet(other) == RSe::InterfaceSet(context->Path().Root())) return c_every;
  std::vector<SmartPtr<TGxAttribute>> overrides;
  context->AttributeStack()->FindAll(typeid(AMxNodeOverrideAttribute), overrides);
  const bool isKnown = std::ranges::any_of(overrides, [&](const SmartPtr<TGxAttribute>& attribute) {
    return static_cast<const AMxNodeOverrideAttribute&>(*attribute).GetOverrideNode(false) == other;
  });
  return isKnown ? c_overridden : c_every;
}

void PMxBodyNode::DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  if (ShouldDrawBodyOutline() && m_outline) m_outline->Draw(graphics, {});
  else m_bodyDL.DrawEdges(graphics, attributes);
}

// Lines that are drawn by themselves, to be highlighted, follow the faces as they are.
template <class Draw>
static bool AsTheyAre(TGxBodyDisplayList& list, Draw draw) {
  const std::uint32_t options = TGxDisplayPreferences::GetDisplayPreferences()->GetFacetingOptions();
  const bool mayRefacet = options & TGxDisplayPreferences::EdgesLeaveRefaceting && list.GetRefacetAtWill();
  const Held refaceting(list.GetRefacetAtWill(), mayRefacet, [&](bool may) { list.SetRefacetAtWill(may); });
  draw();
  return true;
}

bool PMxBodyNode::DrawEdges(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  std::vector<MIxDualCurrency> edges;
  GetEdgeList(face, edges);
  return AsTheyAre(m_bodyDL, [&] { m_bodyDL.Draw(edges, graphics, attributes); });
}

bool PMxBodyNode::DrawSilhouettes(const MIxDualCurrency& face, TGxGraphicsContext* graphics,
                                  TGxPrimAttrCtx* attributes) {
  return AsTheyAre(m_bodyDL, [&] { m_bodyDL.DrawSilhouettes(face, graphics, attributes); });
}

void PMxBodyNode::Select(TGxSelectionContextBase* context) {
  if (PMxBodyNode* other = PMxCompiledBodyAttribute::Of(*this, *context)->ShownInsteadOf(*this))
    return other->Select(context);
  c_pExtra->Select(this, context);
}

BBox PMxBodyNode::BoundingBox(TGxSceneContext* context) {
  if (context)
    if (PMxBodyNode* other = PMxCompiledBodyAttribute::Of(*this, *context)->ShownInsteadOf(*this))
      return other->BoundingBox(context);
  PopulateWhenNeeded();
  const BBox box = m_bodyDL.GetBoundingBox();
  if (!context) return box;
  context->VolumeOfInterest(box);
  return box.TransformedBy(context->NetXform());
}
