/*
 * Draws, measures and picks a set of cached leaf shapes as one node, without the live nodes they
 * were taken from. Items and matrices are only collected as they come in; Placed works out where
 * each shape stands when drawing, picking or the box first needs it. The box doubles as the mark
 * that the places are up to date, so whatever changes an item or a matrix must reset it.
 */
#include "host/scene/retained/TGxCachedGraphicsPreviewSceneNode.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/view/TGxGraphicsContext.h"

RSE_REGISTER_TRANSIENT(TGxCachedGraphicsPreviewSceneNode, TGxSceneNode)

void TGxCachedGraphicsPreviewSceneNode::AddItem(const TGxCacheItem& item) {
  if (!item.leaf->shape || !item.leaf->isVisible) return;
  // Without a "_" the search gives npos, and substr then takes the whole key.
  UFRxPassiveOccPath occurrence(item.key.substr(0, item.key.find(u'_')));
  if (occurrence.Back() == 0) occurrence.PopBack();
  m_shown.push_back({std::move(occurrence), item.leaf});
  m_box.reset();
}

void TGxCachedGraphicsPreviewSceneNode::ApplyTransform(const UFRxPassiveOccPath& path, const OlGeMatrix3d& matrix) {
  m_transforms[path] = matrix;
  m_box.reset();
}

void TGxCachedGraphicsPreviewSceneNode::ResetBoxIfNecessary() { NotifyChanges(Geometry); }

const std::vector<TGxCachedGraphicsPreviewSceneNode::Shown>& TGxCachedGraphicsPreviewSceneNode::Placed() {
  if (m_box) return m_shown;
  m_box.emplace();
  for (Shown& shown : m_shown) {
    shown.place = shown.leaf->matrix;
    // Goes from the full path up to the empty one, each matrix found being applied outside those
    // before it. For path 3, 5 the place is M() * M(3) * M(3, 5) * the leaf's matrix, and
    // beginnings without a matrix add nothing.
    for (UFRxPassiveOccPath path = shown.occurrence;; path.PopBack()) {
      if (const auto given = m_transforms.find(path); given != m_transforms.end())
        shown.place = given->second * shown.place;
      if (path.InstanceIds().empty()) break;
    }
    m_box->Extend(shown.leaf->shape->Box().TransformedBy(shown.place));
  }
  return m_shown;
}

BBox TGxCachedGraphicsPreviewSceneNode::BoundingBox(TGxSceneContext* context) {
  Placed();
  return context ? m_box->TransformedBy(context->NetXform()) : *m_box;
}

// Edges have the colour of their body, unless the view wants them to stand out.
static TGxCacheLook LookOf(const TGxCacheLeaf& leaf, const TGxGraphicsContext& view) {
  if (!TGxCacheLeaf::IsBody(leaf.kind)) return {};
  if (leaf.kind == TGxSceneNode::MeshBody) return TGxCacheLook::OfMeshIn(view);
  TGxCacheLook look = TGxCacheLook::OfBodyIn(view);
  const GRxMaterial& material = leaf.shape->MainMaterial();
  if (leaf.kind != TGxSceneNode::Body) return look;
  // A main material equal to the default one counts as no colour, and black is handed to the view
  // instead.
  const GRxColor own = material == GRxMaterial() ? GRxColor(0, 0, 0, 1) : material.GetColor();
  look.lineColor = view.LineColor(own);
  return look;
}

void TGxCachedGraphicsPreviewSceneNode::Render(TGxRenderContext* context) {
  if (!context || !context->GraphicsContext() || context->Path().Top().GetTarget() != this) return;
  TGxGraphicsContext& view = *context->GraphicsContext();
  const GRxPushedState state(view.GetDrawTarget());
  for (const Shown& shown : Placed()) {
    view.GetDrawTarget()->SetModelingMatrix(context->NetXform() * shown.place);
    shown.leaf->shape->Draw(view, LookOf(*shown.leaf, view));
  }
}

// One list serves every place that the node is dragged to, and without silhouettes every camera.
void TGxCachedGraphicsPreviewSceneNode::RealizeNode(TGxRealizationContext* context) {
  const TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  if (!render || !render->GraphicsContext()) return;
  TGxSceneNode::RealizeNode(context);
  context->SetActiveLOD(0);
  context->IsLODNode(!TGxCacheLook::OfBodyIn(*render->GraphicsContext()).hasSilhouettes);
  context->IsActiveLODComplete(true);
  context->SuitsOtherPlaces(true);
}

void TGxCachedGraphicsPreviewSceneNode::Select(TGxSelectionContextBase* context) {
  if (!context || context->Path().Top().GetTarget() != this) return;
  const std::optional<TGxPickRegion> region = TGxPickRegion::Of(*context, context->NetXform());
  if (!region) return;
  TGxCacheShape::Hits hits;
  for (const Shown& shown : Placed()) {
    const TGxCacheShape& shape = *shown.leaf->shape;
    // An empty box can rule nothing out, so such a shape is picked in full.
    if (shape.Box().IsEmpty() || region->MayMeet(shape.Box().TransformedBy(shown.place)))
      shape.Pick(*region, hits, &shown.place);
  }
  // Handed over once, after the last shape: the hits hold the nearest of all shapes, not of each.
  hits.HandTo(*context, true);
}
