#pragma once

#include "host/modeler/MIxDualCurrency.h"
#include "host/scene/TGxSceneViewObserver.h"
#include "host/scene/TGxSelectionContextBase.h"

class GRxWorldCamera;
class TGxBodyDisplayList;
class View;

// A place in a view, from (0, 0) at its lower left corner to (1, 1).
struct Place {
  double x, y;
};
OlGePoint3d WindowPoint(const GRxWorldCamera& camera, const Place& place);  // on the plane of the camera's target

// Under a cursor; the aperture is in pixels.
void AimAt(TGxSelectionContextBase& pick, const Place& place, double aperture);

// Hands over what the pick meets of a body: within an area all that it holds, under a cursor the nearest, where an edge
// comes before the faces that it bounds.
void PickBody(TGxBodyDisplayList& list, TGxSelectionContextBase& pick);

// What lies foremost there, of all bodies; empty when nothing does.
std::vector<TGxSelectionContextBase::Hit> PickAt(View& view, const Place& place);

// The face or edge that was picked.
MIxDualCurrency IdentityOf(const TGxSelection& hit);

// What is selected in a view: drawn once more on top of its picture, in the colour of selections.
class Selection : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void Add(const std::vector<TGxSelectionContextBase::Hit>& hits) {
    m_hits.insert(m_hits.end(), hits.begin(), hits.end());
  }
  void Clear() { m_hits.clear(); }
  void OnRenderScene(TGxGraphicsContext* view) override;

 private:
  std::vector<TGxSelectionContextBase::Hit> m_hits;
};
