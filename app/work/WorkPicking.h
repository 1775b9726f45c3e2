#pragma once

#include "app/view/Picking.h"
#include "host/scene/nodes/TGxScenePath.h"

#include <optional>
#include <vector>

class WorkFeature;

// One occurrence of a work feature.
struct WorkHit {
  RSeRef<RSeIDed> model;  // as its proxy names it
  TGxScenePath path;      // down to its node

  WorkFeature* Feature() const;  // null when it has gone
};

// What the eye sees there: a triad before everything, else what lies foremost. None when that is a body.
std::optional<WorkHit> PickWorkFeature(CanvasView& view, const Place& place);

// The work features that are selected in a view, and the one under its cursor. They are drawn once more on top of the
// picture, with their names, and the selected ones with their grips. Nothing of it is in the document.
class WorkSelection : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void Hover(const std::optional<WorkHit>& hit) { m_hovered = hit; }
  void Add(const WorkHit& hit) { m_selected.push_back(hit); }
  void Clear() { m_selected.clear(); }

  void OnRenderScene(TGxGraphicsContext* view) override;

 private:
  std::optional<WorkHit> m_hovered;
  std::vector<WorkHit> m_selected;
};
