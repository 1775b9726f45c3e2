#pragma once

#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

class GRxWorldCamera;
class CanvasView;
class PMxBodyNode;

// A place in a view, from (0, 0) at its lower left corner to (1, 1).
struct Place {
  double x, y;
};
OlGePoint3d WindowPoint(const GRxWorldCamera& camera, const Place& place);  // on the plane of the camera's target
Place PlaceOf(const GRxWorldCamera& camera, const OlGePoint3d& point);      // where it is seen

// Under a cursor; the aperture is in pixels.
void AimAt(TGxSelectionContextBase& pick, const Place& place, double aperture);

// Asks what the view shows there.
void Pick(CanvasView& view, const Place& place, double aperture, TGxSelectionContextBase& pick);

// What lies foremost there, of all bodies and annotations; empty when nothing does. Of edges within four pixels those
// that show come before faces, and the one nearest to the cursor before the others.
std::vector<TGxSelectionContextBase::Hit> PickAt(CanvasView& view, const Place& place);

// The face or edge that was picked.
MIxDualCurrency IdentityOf(const TGxSelection& hit);

// The faces and edges that are selected in a view: drawn once more on top of its picture, in the colour of selections.
// They stay selected while their bodies change.
class Selection : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void Add(const std::vector<TGxSelectionContextBase::Hit>& hits);
  void Clear() { m_selected.clear(); }
  void OnRenderScene(TGxGraphicsContext* view) override;

 private:
  struct Selected {
    TGxSelectionContextBase::Hit hit;
    MIxDualCurrency entity;    // once the hit's item is gone, as whenever the body is filled anew
    RSeRef<PMxBodyNode> body;  // that showed it: one that an assembly has changed numbers its faces anew
  };
  std::vector<Selected> m_selected;
};
