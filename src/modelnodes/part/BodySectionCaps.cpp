/*
 * Draws bodies that section planes cut, and decides when their caps have to be made again.
 * DrawCutBody draws through a capper and, in a realization, notes in the capper info how the cuts
 * were seen at the level shown. IsSCAttrChanged later compares the present view with those notes,
 * so both have to use the same states and slots. RealizeSectionCaps and RealizeCappingMaterial
 * supply the capper context with matrix and material, and IsCutAway judges by a bounding box
 * alone.
 */
#include "modelnodes/part/BodySectionCaps.h"

#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "modelnodes/part/BodyLook.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxCompiledBodyAttribute.h"

using Realization = TGxRealizationContext;

namespace {

GRxSlicerCapper1Q1H3Q MakeCapper(const PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, const BodyLook& look,
                                 TGxRenderContext& render, const Realization* context) {
  // Surfaces enclose no volume to fill, and a shadow pass does without the filling too.
  const bool isClosed =
      node.GetType() != FBx::Surface && !render.GraphicsContext()->IsRenderStyleOn(TGxRenderStyle::ShadowPass);
  GRxSlicerCapper1Q1H3Q capper;
  // Role, plane offset and section view come from a realization only; a drawing for one frame does
  // without them.
  if (context) {
    capper.SetRole(context->ComponentRole());
    capper.PlaneOffset(context->CappingPlaneOffset());
  }
  PMxBodyNodeUtil::InitSlicerCapper(capper, inputs.GetSCAttr(), &render, look.colors.faceMaterial, isClosed,
                                    context ? inputs.GetSectionViewAttr() : nullptr);
  return capper;
}

// Which of two cuts the viewer looks onto.
struct SeenCuts {
  bool first, second;

  // Reads planes 0 and 1, so the capper must have two: DrawCutBody checks the count, and
  // IsSCAttrChanged leaves early for a single plane.
  SeenCuts(const GRxSlicerCapper& cuts, GRxDrawTarget* target)
      : first(GRxUtil::_CappingPlaneIsVisible(cuts.GetPlane(0), target)),
        second(GRxUtil::_CappingPlaneIsVisible(cuts.GetPlane(1), target)) {}

  // Only the first seen gives 5, only the second 6, neither 3. Both gives 0, which is also what is
  // noted for cuts without two planes and assumed for levels without a note.
  std::uint8_t State() const {  // as it is noted for each level of detail
    enum EState : std::uint8_t { Both = 0, None = 3, First = 5, Second = 6 };
    return first && second ? Both : first ? First : second ? Second : None;
  }
};

// Where the state of a level is noted; null for levels beyond those.
std::uint8_t* StateOfLevel(Realization& context, std::int32_t level) {
  // The states take up the tail of the capper info, one byte per level, so the number of levels
  // follows from the array's size.
  constexpr std::int32_t c_count = Realization::CapperInfoSize - Realization::StateOfLevels;
  return level >= 0 && level < c_count ? &context.GetCapperInfo()[Realization::StateOfLevels + level] : nullptr;
}

}  // namespace

void DrawCutBody(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, const BodyLook& look,
                 TGxRenderContext& render, Realization* context) {
  TGxGraphicsContext* view = render.GraphicsContext();
  GRxSlicerCapper1Q1H3Q capper = MakeCapper(node, inputs, look, render, context);
  const CuttingPass cutting(*view, context);
  node.GetBodyDL()->Draw(look.mask, view, view->GetPrimAttrCtx(), &capper);
  // What follows is bookkeeping for a later comparison, which a drawing for one frame doesn't
  // need.
  if (!context) return;
  context->GetCapperInfo()[Realization::CapState] = capper.GetCapState();
  // Asked after the draw, so the note belongs to the level that was really shown.
  if (std::uint8_t* state = StateOfLevel(*context, node.GetBodyDL()->GetBuilder()->GetShownLevel()))
    *state = capper.GetPlaneCount() == 2 ? SeenCuts(capper, view->GetDrawTarget()).State() : 0;
}

bool RealizeSectionCaps(PMxBodyNode& node, Realization& context) {
  TGxRenderContext& render = *context.GetRenderContext();
  constexpr std::uint8_t c_passes = TGxGraphicsContext::FirstCappingPass | TGxGraphicsContext::SecondCappingPass;
  // False means that no capping pass is running and nothing was done. In a capping pass the result
  // is true and the matrix is set, even if this body has no caps.
  if (!(render.GraphicsContext()->SectionState() & c_passes)) return false;
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(node, render);
  if (inputs->IsCapped() && node.GetType() != FBx::Surface)
    DrawCutBody(node, *inputs, BodyLook::InList(node, *inputs, context), render, &context);
  context.CapperContext()->ModelingMatrix(render.NetXform());
  return true;
}

void RealizeCappingMaterial(PMxBodyNode& node, Realization& context) {
  TGxRenderContext& render = *context.GetRenderContext();
  TGxGraphicsContext* view = render.GraphicsContext();
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(node, render);
  if (node.GetType() == FBx::Surface || !inputs->IsCapped()) {
    // A body without caps clears the capper, if there is one, so that planes set earlier don't act
    // on it.
    if (GRxSlicerCapper* capper = context.CapperContext()->SlicerCapper()) capper->Reset(0);
    return;
  }
  node.GetBodyDL()->GetBuilder()->CleanupCachedQMTSourceMesh();
  const CuttingPass cutting(*view, &context);
  // Faces are drawn without a capper here; the cut comes from the pass that is held around the
  // draw.
  node.GetBodyDL()->Draw(BodyDrawMask::Faces, view, view->GetPrimAttrCtx(), nullptr);
  // Taken from the same InList look that RealizeSectionCaps draws with, so caps and body agree in
  // colour.
  context.CapperContext()->SetCapperMaterial(BodyLook::InList(node, *inputs, context).colors.faceMaterial);
}

// --- When caps have to be made again ---------------------------------------------------------------------------------

bool IsSCAttrChanged(PMxBodyNode& node, Realization& context) {
  TGxRenderContext& render = *context.GetRenderContext();
  std::uint8_t* info = context.GetCapperInfo();
  // After the first call, work goes on only while the two-plane test is wanted; this is the cheap
  // way out for other bodies.
  if (info[Realization::Initialised] && !info[Realization::TwoPlaneTest]) return false;
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(node, render);
  const bool isCut = inputs->IsSliced() && node.GetType() != FBx::Surface;
  // Sets the mark and keeps its old value, which tells the first call from later ones further
  // down.
  const bool wasInitialised = std::exchange(info[Realization::Initialised], true);
  if (!isCut || inputs->GetSCAttr()->GetSlicingMode() == TGxSceneSliceCapAttr::OnePlane) {
    info[Realization::TwoPlaneTest] = false;
    return false;
  }

  // Made only for its planes, hence no material and no closing of the body.
  GRxSlicerCapper1Q1H3Q cuts;
  PMxBodyNodeUtil::InitSlicerCapper(cuts, inputs->GetSCAttr(), &render, {}, false, nullptr);
  const SeenCuts seen(cuts, render.GraphicsContext()->GetDrawTarget());
  // Compared before the notes are overwritten in the next lines.
  const bool isOther =
      seen.first != info[Realization::FirstPlaneVisible] || seen.second != info[Realization::SecondPlaneVisible];
  info[Realization::FirstPlaneVisible] = seen.first;
  info[Realization::SecondPlaneVisible] = seen.second;
  if (!wasInitialised) {
    const BBox box = node.GetBodyDL()->GetBoundingBox();
    // Only a box that one of the planes passes through is tested again. If neither does, this
    // first call still returns true, and later ones end at the top.
    info[Realization::TwoPlaneTest] = GRxUtil::TestExtentVsPlane(box, cuts.GetPlane(0)) == 0 ||
                                      GRxUtil::TestExtentVsPlane(box, cuts.GetPlane(1)) == 0;
    return true;
  }
  const std::uint8_t* noted = StateOfLevel(context, context.GetActiveLOD());
  // A level may have been drawn under another view than the last one checked, so its own note
  // counts too: noted 5 and now both seen, state 0, means new caps.
  return isOther || seen.State() != (noted ? *noted : 0);
}

// A box that a plane passes through is not behind it. One that is behind plane 0 but crosses plane
// 1 goes under CutByEither and stays under CutByBoth; an unknown mode keeps the body.
bool IsCutAway(const TGxSceneSliceCapAttr& section, const BBox& worldBox) {
  const auto isBehind = [&](std::int32_t plane) {
    return GRxUtil::TestExtentVsPlane(worldBox, section.GetPlane(plane)) < 0;
  };
  switch (section.GetSlicingMode()) {
    case TGxSceneSliceCapAttr::OnePlane:
      return isBehind(0);
    case TGxSceneSliceCapAttr::CutByEither:
      return isBehind(0) || isBehind(1);
    case TGxSceneSliceCapAttr::CutByBoth:
      return isBehind(0) && isBehind(1);
    default:
      return false;
  }
}
