#pragma once

#include "host/modeler/MIxDualCurrency.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

class DLxBodyDisplayList;
class DLxHLRViewNode;

// An edge of the model, as picked in a raster view. Its item is the body's list, its point on the sheet. Never stored.
class ViewedEdge : public TGxSelection {
 public:
  ViewedEdge(RSeRef<DLxBodyDisplayList> body, const MIxDualCurrency& edge, const OlGePoint3d& onSheet, bool isMoved);

  // Hands the pick, which looks down on the sheet, the foremost edge under it.
  static void Pick(DLxHLRViewNode& view, TGxSelectionContextBase& pick);

  const MIxDualCurrency& Edge() const { return m_edge; }
  void Draw(TGxGraphicsContext& window) const;  // where its view shows it, in the look that is in force

 private:
  MIxDualCurrency m_edge;
  bool m_isMoved;  // in the right piece of a broken view
};

// Such edges, drawn once more on top of the sheet.
class EdgeHighlight : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void Add(const std::vector<TGxSelectionContextBase::Hit>& hits);  // passes over what is no edge
  void Clear() { m_edges.clear(); }
  void OnRenderScene(TGxGraphicsContext* window) override;

 private:
  std::vector<SmartPtr<ViewedEdge>> m_edges;
};
