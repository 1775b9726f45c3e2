#pragma once

#include "host/scene/lists/TGxPickQuery.h"
#include "host/scene/lists/TGxSelection.h"
#include "host/scene/nodes/TGxSceneContext.h"

// The context of a pick: what is asked, where in the scene it stands, and what it has found.
class TGxSelectionContextBase : public TGxSceneContext, public TGxPickQuery {
 public:
  using TGxSceneContext::TGxSceneContext;

  TGxGraphicsContext* PickedView() const override { return GraphicsContext(); }
  TGxSelectionContextBase* SelectionContext() override { return this; }

  // What nodes hand over, in the order found, each with the occurrence it belongs to.
  struct Hit {
    SmartPtr<TGxSelection> selection;
    TGxScenePath path;
  };
  void TakeHit(SmartPtr<TGxSelection> selection) {
    if (selection) m_hits.push_back({selection, Path()});
  }
  const std::vector<Hit>& Hits() const { return m_hits; }

 private:
  std::vector<Hit> m_hits;
};
