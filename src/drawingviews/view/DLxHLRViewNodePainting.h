#pragma once

#include "drawingviews/pictures/OffScreenDrawing.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "host/scene/nodes/TGxRenderContext.h"

#include <optional>

// One draw of a view: its own lines, its stored picture or its bodies. Lives as long as that takes.
class DLxHLRViewNode::Painting {
 public:
  Painting(DLxHLRViewNode& view, TGxRenderContext& render, TGxPrimAttrCtx* attributes)
      : m_view(view),
        m_render(render),
        m_graphics(*render.GraphicsContext()),
        m_target(*m_graphics.GetDrawTarget()),
        m_attributes(attributes) {}
  virtual ~Painting() = default;

  virtual void Show();                                         // on the sheet
  std::unique_ptr<GRxOffScreen> MakePicture(const BBox& box);  // beside it. Null when there is nothing to see

 protected:
  // The retained road does these in its own way (drawingviews/retained/RetainedPainting.cpp).
  virtual std::unique_ptr<GRxOffScreen> Draw(const BBox& box);
  virtual bool UsesImage();  // the stored picture stands in for the bodies
  virtual void DrawFromImage();
  virtual void DrawFromModel();

  std::unique_ptr<GRxOffScreen> DrawInFrame(const BBox& box);
  bool IsPrinting() const { return m_graphics.TestFlagAll(TGxGraphicsContext::Printing); }
  bool HasImage() const;                                                // to show
  bool IsShadedPicture() const { return m_isOffScreen && m_isShaded; }  // which the view's own lines stay out of

  DLxHLRViewNode& m_view;
  TGxRenderContext& m_render;
  TGxGraphicsContext& m_graphics;
  GRxDrawTarget& m_target;
  TGxPrimAttrCtx* m_attributes;

  bool m_forImage = false;
  bool m_isShaded = false;     // faces are drawn
  bool m_cannotShade = false;  // the device: it is handed a picture
  bool m_isOffScreen = false;  // for that, or for the view's own picture

 private:
  void DrawLines();
  std::unique_ptr<GRxOffScreen> DrawWithFaces(const BBox& box);
  void DrawFaces(bool fromImage);
  void BeginOffScreen(std::optional<OffScreenDrawing>& drawing, const BBox& box);
  double LineWeightScale(GRxOffScreen& picture);
  void LightPicture();
  void DrawZones();
  void DoRender(bool bodies, bool lines) {
    m_view.DoRender(&m_render, m_attributes, m_isShaded, {}, false, {}, {}, bodies, lines, -1);
  }

  CRect m_pixels;  // that were asked for
};
