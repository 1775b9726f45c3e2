#include "app/hooks/BodyPicks.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <limits>

double DepthOf(const TGxSelection& hit, const TGxSelectionContextBase& pick) {
  const auto* entity = RSe::Cast<TGxBodyDLEntity>(hit.GetItem().GetTarget());
  const double depth = (hit.GetPoint() - pick.PickPoint()).dotProduct(pick.PickDirection());
  const auto* cached = dynamic_cast<const TGxCachedSelection*>(&hit);
  const bool isEdge = entity ? entity->IsEdge() : cached && cached->IsEdge();
  return isEdge ? depth - 2 * pick.ApertureAt(hit.GetPoint()) : depth;
}

std::int32_t PriorityOfBackFaces(const TGxSceneContext& occurrence) {
  const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(&occurrence);
  const FWxRenderingStyle* style = look ? look->GetPartMaterial().GetTarget() : nullptr;
  return style && style->IsShowBackFaces() ? look->GetPriority().value : 0;
}

// In the look of the part, as far as a pick depends on it.
static void SelectInLook(TGxBodyDisplayList& list, TGxSelectionContextBase& pick, TGxDisplayListSelector& selector) {
  const std::int32_t priority = PriorityOfBackFaces(pick);
  if (!priority) return list.Select(&pick, &selector);
  TGxFaceCullingPrimAttr bothSides(priority);
  TGxPrimAttrCtx::Scope scope(*pick.GraphicsContext()->GetPrimAttrCtx(), nullptr);
  scope.Apply(bothSides);
  list.Select(&pick, &selector);
}

void PickBody(TGxBodyDisplayList& list, TGxSelectionContextBase& pick) {
  TGxDisplayListSelector selector;
  SelectInLook(list, pick, selector);
  SmartPtr<TGxSelection> nearest;
  double depthOfNearest = std::numeric_limits<double>::infinity();
  for (const TGxSelection& hit : selector.Hits()) {
    const SmartPtr<TGxSelection> found = new TGxSelection(hit.GetItem(), pick.NetXform() * hit.GetPoint());
    if (pick.IsAreaPick()) pick.TakeHit(found);
    else if (const double depth = DepthOf(*found, pick); depth < depthOfNearest)
      nearest = found, depthOfNearest = depth;
  }
  pick.TakeHit(nearest);
}
