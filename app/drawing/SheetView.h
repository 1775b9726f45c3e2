#pragma once

#include "app/view/Canvas.h"
#include "app/view/Picking.h"

class Drawing;

// Aims the view's camera straight down on a part of the sheet, which fits a picture of that width / height.
void LookAtSheet(TGxGraphicsContext& view, const BBox& part, double aspect);

// What is highlighted on a sheet: nodes, drawn whole once more on top of the picture.
class SheetHighlight : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void Add(const TGxScenePath& node) { m_nodes.push_back(node); }
  void Clear() { m_nodes.clear(); }
  void OnRenderScene(TGxGraphicsContext* view) override;  // not when it prints

 private:
  std::vector<TGxScenePath> m_nodes;
};

// Second base of a selection that was hit anywhere within, as a fill is: lines that cross it come first.
struct PickedArea {};

// A drawing on the screen, with its paper, in one panel of a canvas. At first it shows the whole sheet.
class SheetView : public CanvasView {
 public:
  SheetView(Canvas& canvas, std::int32_t panel, const Drawing& drawing);
  ~SheetView();

  SheetView& Show(const BBox& part);

  // What lies at that place of the sheet: an annotation before a line, a line before a fill. Empty when nothing does.
  std::vector<TGxSelectionContextBase::Hit> Pick(const OlGePoint3d& at);
  SheetHighlight& Highlight() { return m_highlight; }

 private:
  struct CatchingUp : TGxSceneViewObserver {
    using TGxSceneViewObserver::TGxSceneViewObserver;
    void OnPreRenderScene(TGxGraphicsContext*) override;
    void OnPrepareBoundingBox(TGxGraphicsContext* view) override { OnPreRenderScene(view); }
  };

  double m_aspect;
  CatchingUp m_catchingUp;
  SheetHighlight m_highlight;
  TGxVisualStyle m_sheetStyle;
};
