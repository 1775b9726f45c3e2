/*
 * Answers what nodes ask of the scene around them, and readies a draw target for drawing at one
 * occurrence. The main path is EnterOccurrence: it moves a context to the occurrence, sets the
 * modeling matrix and, where a section applies, lets CutThrough fit the cut to the node before the
 * planes reach the target. InitSlicerCapper gives a capper its planes in the same world space.
 */
#include "host/scene/nodes/TGxDataUtil.h"

#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"

#include <algorithm>
#include <array>

std::int32_t TGxDataUtil::s_frameCounter = 0;

TGxSceneManager* TGxDataUtil::GetSceneManager() { return TGxSceneManager::Get(); }

TGxSceneTagMap* TGxDataUtil::GetSceneTagMap() { return &TGxSceneTagMap::Get(); }

GRxGraphicsFactory* TGxDataUtil::GetGraphicsFactory() { return GetSceneManager()->GetGraphicsFactory(); }

TGxGraphicsContext* TGxDataUtil::GetGlobalGraphicsContext() {
  static auto* context = new TGxGraphicsContext;  // nodes may go after it
  return context;
}

bool TGxDataUtil::IsBBoxFinite(const BBox& box) {
  // The comparison is strict, so a side at c_far itself already fails, as an infinite one does.
  const std::array<double, 6> sides{box.min.x, box.min.y, box.min.z, box.max.x, box.max.y, box.max.z};
  return !box.IsEmpty() && std::all_of(sides.begin(), sides.end(), [](double side) {
    return std::abs(side) < BBox::c_far;  // false for what is no number, too
  });
}

OlGeMatrix3d TGxDataUtil::LeafNetXform(const TGxScenePath& path) {
  TGxSceneContext context;
  context.Path(path);
  return context.NetXform();
}

// Most faces are level in the node's own frame, where its box ends with them.
TGxCut TGxDataUtil::CutThrough(const TGxCut& cut, const BBox& box, const TGxSceneContext& occurrence) {
  // Only a box that the rough test finds cut is worth the finer look in the node's own frame.
  if (box.IsEmpty() || cut.SortRoughly(box) != TGxCut::Cut) return cut.Through(box);
  TGxSceneNode& node = *occurrence.Path().Top().GetTarget();
  TGxSceneContext alone(occurrence.GraphicsContext());
  alone.Push(&node);
  const BBox own = node.BoundingBox(&alone);
  // The node's box already has its own transform in it, so that is taken out here. With parents P
  // and node matrix M the net transform is P*M, the lone context gives M, and P*M*inverse(M)
  // leaves P.
  const OlGeMatrix3d place = occurrence.NetXform() * alone.NetXform().inverse();

  // Where the node shows the body of another one, that box says nothing.
  constexpr double c_rounding = 1 + 1e-9;
  const BBox placed = own.TransformedBy(place);
  // If the given box sticks out of the node's own, their union has a longer diagonal. With a
  // placed diagonal of 10, a union of up to 10.00000001 passes as rounding, while one of 11 sends
  // the cut through the given box.
  BBox both = placed;
  both.Extend(box);
  return both.Diagonal() <= placed.Diagonal() * c_rounding ? cut.Through(own, place) : cut.Through(box);
}

bool TGxDataUtil::EnterOccurrence(const TGxScenePath& path, TGxGraphicsContext& view, bool isCut) {
  TGxSceneContext occurrence(&view);
  return EnterOccurrence(path, occurrence, isCut);
}

bool TGxDataUtil::EnterOccurrence(const TGxScenePath& path, TGxSceneContext& occurrence, bool isCut) {
  // Both refusals leave the target untouched. After the second one the context already stands at
  // the path.
  if (!path.LeadsToItsEnd()) return false;
  occurrence.MoveTo(path);
  if (!occurrence.IsNodeShown()) return false;

  GRxDrawTarget& target = *occurrence.GraphicsContext()->GetDrawTarget();
  target.SetModelingMatrix(occurrence.NetXform());
  const TGxSceneSliceCapAttr* section =
      isCut && !path.Top()->IsSlicingIgnored() ? occurrence.SliceAttribute() : nullptr;
  if (!section) return true;
  const TGxCut cut = CutThrough(section->CutInWorld(&occurrence), path.Top()->BoundingBox(&occurrence), occurrence);
  target.AddSlicingPlanes(cut.Planes(), cut.mode == TGxCut::ByBoth);
  return true;
}

void TGxDataUtil::InitSlicerCapper(GRxSlicerCapper1Q1H3Q& capper, TGxSceneSliceCapAttr* attribute,
                                   TGxRenderContext* context, const GRxMaterial& cap, bool capping,
                                   TGxSectionViewAttr* sectionView) {
  // Mode 0 means no slicing. The section view lends its mode only: planes come from the attribute
  // alone, and without one the capper gets a count of 0.
  std::int32_t mode = attribute ? attribute->GetSlicingMode() : 0;
  if (!mode && sectionView) mode = sectionView->GetSlicingMode();

  const OlGeMatrix3d modelToWorld = context ? context->NetXform() : OlGeMatrix3d::kIdentity;
  std::array<OlGePlane, 2> planes;
  if (attribute) planes = attribute->CutInWorld(context).planes;
  capper.SetPlanes(mode, {planes.data(), attribute ? planes.size() : 0}, modelToWorld);
  capper.SetCapMaterial(cap);
  capper.Reset(capping);
}

void TGxDataUtil::RenderSketch(TGxDisplayListNode* node, TGxRenderContext* context) {
  // The qualified name skips virtual dispatch for Render alone. The OnRender that it reaches is
  // still the node's own.
  if (node) node->TGxDisplayListNode::Render(context);
}
