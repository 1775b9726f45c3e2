#pragma once

#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

#include <optional>
#include <vector>

class CanvasView;

using SketchHit = TGxSelectionContextBase::Hit;

// The items of a sketch all lie at one depth. Under a cursor a point goes before everything else, then what is nearest
// to the cursor; in a rectangle every entity counts, once.
class SketchSelector : public TGxDisplayListSelector {
 public:
  SmartPtr<TGxSelection> Test(TGxDisplayList* list, TGxSelectionContextBase* pick, const TGxScenePath& path,
                              std::int32_t pickState) override;
  void OnMet(TGxDisplayListItem& leaf, const OlGePoint3d& point) override;

 private:
  std::vector<TGxSelection> m_met;
};

// What of all sketches in the view lies under a cursor that is over that point of the world, by the same rule; pictures
// come last. Bodies hide nothing.
std::optional<SketchHit> PickInSketches(CanvasView& view, const OlGePoint3d& under);

// The point, curve, constraint, text or picture that was picked; for a dimension in space, its FeatureDimension.
RSeRef<RSeIDed> ModelOf(const SketchHit& hit);

// What is selected in the sketches of a view: drawn once more on top of its picture, in the colour of selections.
class SketchSelection : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void Add(const std::optional<SketchHit>& hit);
  void Clear() { m_selected.clear(); }
  void OnRenderScene(TGxGraphicsContext* view) override;

 private:
  struct Selected {
    TGxScenePath path;
    RSeRef<TGxDisplayListItem> item;  // that has the proxy, and outlives changes of its entity; empty for a picture
  };
  std::vector<Selected> m_selected;
};
