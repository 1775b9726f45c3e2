#include "cachedgraphics/base/CachedBodyLook.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/mesh/MeshLooks.h"

#include <algorithm>
#include <optional>

namespace {

using Inputs = PMxCompiledBodyAttribute;
using Piece = TGxCacheShape::Piece;

constexpr std::int32_t c_ownOfPart = 1;  // no colour that a part gives its faces has a higher priority

GRxColor OwnLineColor(const TGxCacheShape& shape) {
  for (const Piece& piece : shape.Pieces())
    if (piece.kind == Piece::Lines || piece.kind == Piece::LineStrip) return piece.style.material.GetColor();
  return {0, 0, 0, 1};
}

// Recorded or not.
bool IsPassOfDrawingView(const TGxGraphicsContext& view) {
  return view.IsRenderStyleOn(TGxRenderStyle::EdgesAndSilhouettes);
}

// What is in force for a leaf. How opaque its part makes it is worked into the shape, but counts in another colour too.
// Drawing views heed no fading.
class InputsOfLeaf : public Inputs {
 public:
  InputsOfLeaf(const TGxCacheLeaf& leaf, const TGxRenderContext& render) : Inputs(*Inputs::Of(render)) {
    const float opacity = leaf.shape->MainMaterial().GetTransparency();
    const bool isFaded = leaf.bodyFlags & TGxCacheLeaf::c_isFaded;
    if (isFaded ? leaf.bodyFlags & TGxCacheLeaf::c_isOpaque : opacity >= 1) SetOpacityAttr(&m_opaque);
    if (!isFaded || IsPassOfDrawingView(*render.GraphicsContext())) return;
    KWxBodyTransparencyAttr* above = GetTransparencyAttr();
    if (!above || above->GetPriority().value <= leaf.FadePriority())
      SetTransparencyAttr(&m_faded.emplace(leaf.FadePriority(), opacity));
  }
  InputsOfLeaf(const InputsOfLeaf&) = delete;

 private:
  KWxOpacityAttr m_opaque;
  std::optional<KWxBodyTransparencyAttr> m_faded;
};

bool IsRecolored(const Inputs& inputs, const TGxSceneNode* part) {
  const PMxPartDrawAttr* draw = inputs.GetDrawAttr();
  return draw && draw->GetPartMaterial().HasTarget() && !(part && FindAttr<PMxPartDrawAttr>(*part).get() == draw);
}

BodyLook LookByRules(const BodyKind& kind, const Inputs& inputs, TGxRenderContext& render) {
  TGxGraphicsContext& view = *render.GraphicsContext();
  if (IsPassOfDrawingView(view) || !view.IsRenderStyleOn(TGxRenderStyle::RecordingList))
    return PartBodyLook::InView(kind, inputs, view);
  const GCRenderStyleSetter asInAnyList(&view, TGxRenderStyle::Silhouettes, false);
  return PartBodyLook::InList(kind, inputs, TGxRealizationContext(&render));
}

// Edges take their colour from the body's and from the view, so the rules are given the style that the part had.
BodyLook LookInOwnColor(const TGxCacheShape& shape, const BodyKind& kind, const Inputs& inputs,
                        TGxRenderContext& render) {
  FWxRenderingStyle style{WString()};
  style.SetRenderAttributes(shape.MainMaterial());
  PMxPartDrawAttr draw;
  if (shape.MainMaterial() != GRxMaterial()) draw.SetPartMaterial(&style);
  if (inputs.GetDrawAttr()) draw.SetDrawMode(inputs.GetDrawAttr()->GetDrawMode());
  const Inputs own(&draw, inputs.GetRoleAttr(), inputs.GetSCAttr(), {}, inputs.GetOpacityAttr(), nullptr, nullptr,
                   inputs.GetTransparencyAttr(), true, nullptr, nullptr);
  return LookByRules(kind, own, render);
}

}  // namespace

TGxCacheLook LookOfCachedBody(const TGxCacheLeaf& leaf, const BodyKind& kind, const TGxSceneNode* owner,
                              TGxRenderContext& render) {
  const TGxGraphicsContext& view = *render.GraphicsContext();
  const TGxCacheShape& shape = *leaf.shape;
  const InputsOfLeaf inputs(leaf, render);
  const bool isRecolored = IsRecolored(inputs, owner);
  const BodyLook live = isRecolored ? LookByRules(kind, inputs, render) : LookInOwnColor(shape, kind, inputs, render);

  TGxCacheLook look;
  look.hasFaces = live.HasFaces();
  look.hasLines = live.mask & BodyDrawMask::Edges;
  look.hasSilhouettes = live.mask & BodyDrawMask::Silhouettes;
  look.onlyHides = live.onlyHides;
  look.addsHiddenLines = live.addsHiddenLines;
  look.hasCaps = kind.type != FBx::Surface;
  look.dashes = live.dashes;
  if (HasDashedHiddenLines(view)) look.hiddenDashes = view.GetVisualStyle()->GetHiddenLinePattern();
  look.material = live.colors.faceMaterial;
  look.coversAllFaces = live.colors.facePriority > c_ownOfPart;
  look.lineColor = live.colors.edgeColor;
  // Older caches do not tell what is faded, but it was recorded so, edges and all. Drawing views, and inactive
  // components, draw the edges of glass like any others.
  if (!inputs.GetTransparencyAttr() && inputs.IsActivePart() && !isRecolored && !live.onlyHides &&
      !IsPassOfDrawingView(view))
    look.lineColor->alpha = std::min(look.lineColor->alpha, OwnLineColor(shape).alpha);
  return look;
}

TGxCacheLook LookOfCachedMesh(const TGxCacheLeaf& leaf, const TGxSceneNode* part, const TGxRenderContext& render) {
  TGxCacheLook look = TGxCacheLook::OfMeshIn(*render.GraphicsContext());
  const InputsOfLeaf inputs(leaf, render);
  look.material = leaf.shape->MainMaterial();
  if (const PMxPartDrawAttr* draw = inputs.GetDrawAttr()) {
    const GRxMaterial material = ColorsOfMeshBody(*draw, inputs.GetRoleAttr()).faceMaterial;
    if (IsRecolored(inputs, part) || inputs.GetRole() == PMxPartRoleAttr::Background) look.material = material;
    else if (!inputs.IsActivePart() && DisplayPreferences().EnableInactiveComponentShaded())
      look.material->SetTransparency(material.GetTransparency());
  }
  if (KWxBodyTransparencyAttr* own = inputs.GetTransparencyAttr())
    look.material->SetTransparency(own->GetTransparency());
  if (inputs.IsSliced()) look.hasLines = false;  // under a section a mesh has the outline of its cut alone
  return look;
}

// For faces that are there for what lies behind them, where the depth cannot be drawn alone.
static GRxMaterial Unseen(const TGxGraphicsContext& view) {
  const GRxColor black{0, 0, 0, 1};
  GRxMaterial material(black);
  material.SetColor(black, GRxMaterial::Ambient);
  material.SetColor(black, GRxMaterial::Specular);
  material.SetColor(view.GetDrawTarget()->GetBackgroundColor(), GRxMaterial::Emissive);
  return material;
}

CapColors CapColorsOf(const TGxCacheShape& shape, const TGxCacheLook& look, const TGxGraphicsContext& view) {
  const FaceMatAndEdgeCol body{look.material.value_or(shape.MainMaterial()),
                               look.lineColor.value_or(OwnLineColor(shape))};
  CapColors caps = CapColorsOf(body);
  if (look.onlyHides) caps.faces = Unseen(view);
  return caps;
}
