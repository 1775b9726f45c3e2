#include "cachedgraphics/base/CachedBodyLook.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/mesh/MeshLooks.h"

namespace {

using Inputs = PMxCompiledBodyAttribute;
using Piece = TGxCacheShape::Piece;

constexpr std::int32_t c_ownOfPart = 1;  // no colour that a part gives its faces has a higher priority

GRxColor OwnLineColor(const TGxCacheShape& shape) {
  for (const Piece& piece : shape.Pieces())
    if (piece.kind == Piece::Lines || piece.kind == Piece::LineStrip) return piece.style.material.GetColor();
  return {0, 0, 0, 1};
}

bool IsRecolored(const Inputs& inputs, const TGxSceneNode* part) {
  const PMxPartDrawAttr* draw = inputs.GetDrawAttr();
  return draw && draw->GetPartMaterial().HasTarget() && !(part && FindAttr<PMxPartDrawAttr>(*part).get() == draw);
}

bool IsFaded(const Inputs& inputs) {
  return inputs.GetTransparencyAttr() ||
         (!inputs.IsActivePart() && TGxDisplayPreferences::GetDisplayPreferences()->EnableInactiveComponentShaded());
}

bool HasOneEdgeColor(const TGxGraphicsContext& view) {
  const TGxVisualStyle* style = view.GetVisualStyle();
  return style && !style->UsePartColorForEdge() && !style->UseContrastingColorForEdge();
}

// Lists have silhouettes only where the visual style asks for them.
BodyLook LookInList(const BodyKind& kind, const Inputs& inputs, TGxRenderContext& render) {
  const GCRenderStyleSetter asInAnyList(render.GraphicsContext(), TGxRenderStyle::Silhouettes, false);
  return PartBodyLook::InList(kind, inputs, TGxRealizationContext(&render));
}

}  // namespace

TGxCacheLook LookOfCachedBody(const TGxCacheShape& shape, const BodyKind& kind, const TGxSceneNode* owner,
                              TGxRenderContext& render) {
  TGxGraphicsContext& view = *render.GraphicsContext();
  const SmartPtr<Inputs> inputs = Inputs::Of(render);
  const bool isInList = view.IsRenderStyleOn(TGxRenderStyle::RecordingList);
  const BodyLook live = isInList ? LookInList(kind, *inputs, render) : PartBodyLook::InView(kind, *inputs, view);

  TGxCacheLook look;
  look.hasFaces = live.HasFaces();
  look.hasLines = live.mask & BodyDrawMask::Edges;
  look.hasSilhouettes = live.mask & BodyDrawMask::Silhouettes;
  look.onlyHides = live.onlyHides;
  look.addsHiddenLines = live.addsHiddenLines;
  look.dashes = live.dashes;
  if (HasDashedHiddenLines(view)) look.hiddenDashes = view.GetVisualStyle()->GetHiddenLinePattern();

  const bool isRecolored = IsRecolored(*inputs, owner);
  look.coversAllFaces = live.colors.facePriority > c_ownOfPart;
  if (isRecolored) look.material = live.colors.faceMaterial;
  else if (IsFaded(*inputs) || live.onlyHides) look.opacity = live.colors.faceMaterial.GetTransparency();

  if (isRecolored || !inputs->IsActivePart() || (!isInList && HasOneEdgeColor(view))) {
    look.lineColor = live.colors.edgeColor;
  } else if (inputs->GetTransparencyAttr()) {
    look.lineColor = OwnLineColor(shape);
    look.lineColor->alpha = live.colors.edgeColor.alpha;
  }
  return look;
}

TGxCacheLook LookOfCachedMesh(TGxCacheLook look, const TGxSceneNode* part, const TGxRenderContext& render) {
  const SmartPtr<Inputs> inputs = Inputs::Of(render);
  if (const PMxPartDrawAttr* draw = inputs->GetDrawAttr()) {
    const FaceMatAndEdgeCol colors = ColorsOfMeshBody(*draw, inputs->GetRoleAttr());
    if (IsRecolored(*inputs, part) || inputs->GetRole() == PMxPartRoleAttr::Background)
      look.material = colors.faceMaterial;
    else if (IsFaded(*inputs)) look.opacity = colors.faceMaterial.GetTransparency();
  }
  if (KWxBodyTransparencyAttr* own = inputs->GetTransparencyAttr()) look.opacity = own->GetTransparency();
  return look;
}

CapColors CapColorsOf(const TGxCacheShape& shape, const TGxCacheLook& look, const TGxGraphicsContext& view) {
  CapColors colors{look.material.value_or(shape.MainMaterial()), look.lineColor.value_or(OwnLineColor(shape))};
  if (look.opacity) colors.faces.SetTransparency(*look.opacity);
  if (look.onlyHides) {
    const GRxColor black{0, 0, 0, 1};
    colors.faces = GRxMaterial(black);
    colors.faces.SetColor(black, GRxMaterial::Ambient);
    colors.faces.SetColor(black, GRxMaterial::Specular);
    colors.faces.SetColor(view.GetDrawTarget()->GetBackgroundColor(), GRxMaterial::Emissive);
  }
  return colors;
}
