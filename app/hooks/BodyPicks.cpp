/*
 * Finds what a pick meets in the display list of a body. PickBody lets a selector gather the hits
 * and moves each by the net transform, so that it can be measured against the pick's ray. An area
 * pick takes them all; otherwise DepthOf ranks them and the nearest is handed over.
 */
#include "app/hooks/BodyPicks.h"

#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/body/BodyDrawing.h"

#include <limits>

// The depth is measured along the pick direction. An edge at 10 with an aperture of 0.1 counts as
// 9.8 and so beats its face at 10. Where hidden edges show, an edge at 50 counts as 0.00000005 and
// beats a face at 10, while edges keep their order among themselves.
double DepthOf(const TGxSelection& hit, const TGxSelectionContextBase& pick) {
  const auto* entity = RSe::Cast<TGxBodyDLEntity>(hit.GetItem().GetTarget());
  const double depth = (hit.GetPoint() - pick.PickPoint()).dotProduct(pick.PickDirection());
  const auto* cached = dynamic_cast<const TGxCachedSelection*>(&hit);
  const bool isEdge = entity ? entity->IsEdge() : cached && cached->IsEdge();
  if (!isEdge) return depth;
  constexpr double c_nextToTheEye = 1e-9;
  const auto* inDrawing = dynamic_cast<const PickInDrawing*>(&pick);
  const bool showsThroughFaces = inDrawing && inDrawing->showsHiddenEdges;
  return showsThroughFaces ? depth * c_nextToTheEye : depth - 2 * pick.ApertureAt(hit.GetPoint());
}

static void SelectWhatShows(TGxBodyDisplayList& list, TGxSelectionContextBase& pick, TGxDisplayListSelector& selector) {
  constexpr std::int32_t c_aboveTheBodys = 100;
  // Declared before the scope, so that it outlives the scope that applies it.
  TGxFaceCullingPrimAttr likeTheBody(HiddenSides(list, pick), c_aboveTheBodys);
  TGxPrimAttrCtx::Scope scope(*pick.GraphicsContext()->GetPrimAttrCtx(), nullptr);
  scope.Apply(likeTheBody);
  list.Select(&pick, &selector);
}

void PickBody(TGxBodyDisplayList& list, TGxSelectionContextBase& pick) {
  if (!pick.GraphicsContext()) return;  // nothing shows without a view
  TGxDisplayListSelector selector;
  SelectWhatShows(list, pick, selector);
  // Stays null for an area pick or without a hit, and reaches TakeHit like that.
  SmartPtr<TGxSelection> nearest;
  double depthOfNearest = std::numeric_limits<double>::infinity();
  for (const TGxSelection& hit : selector.Hits()) {
    const SmartPtr<TGxSelection> found = new TGxSelection(hit.GetItem(), pick.NetXform() * hit.GetPoint());
    // Of two hits at the same depth the first one stays.
    if (pick.IsAreaPick()) pick.TakeHit(found);
    else if (const double depth = DepthOf(*found, pick); depth < depthOfNearest)
      nearest = found, depthOfNearest = depth;
  }
  pick.TakeHit(nearest);
}
