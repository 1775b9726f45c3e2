#pragma once

#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <cstdint>

// One picture with several views side by side. Panels count from 0, row by row.
class Canvas {
 public:
  explicit Canvas(std::int32_t columns, std::int32_t rows = 1, std::int32_t width = 480, std::int32_t height = 360);

  CRect Panel(std::int32_t number) const;
  void Caption(std::int32_t panel, const WString& text);  // along its lower edge
  bool Save(const WString& path) { return m_target.SaveImage(path); }
  GRxSoftwareTarget& Target() { return m_target; }

 private:
  std::int32_t m_columns, m_width, m_height;
  GRxDisplay m_display;
  GRxSoftwareTarget m_target;
};

// A view of a scene in one panel of a canvas. It may draw several frames; each one starts from an empty panel.
class CanvasView {
 public:
  CanvasView(Canvas& canvas, std::int32_t panel, RSeRef<TGxSceneNode> root);

  // Shows the whole scene, or the box, seen from that direction.
  CanvasView& From(const OlGeVector3d& direction, const OlGeVector3d& up = OlGeVector3d::kZAxis);
  CanvasView& From(const OlGeVector3d& direction, const BBox& box, const OlGeVector3d& up = OlGeVector3d::kZAxis);
  CanvasView& Draw();

  TGxGraphicsContext& Context() { return m_context; }
  TGxSceneWalk& Walk() { return m_walk; }

 private:
  Canvas& m_canvas;
  CRect m_panel;
  void* m_empty;  // the panel before the first frame; the target's
  TGxVisualStyle m_style;
  TGxGraphicsContext m_context;
  TGxSceneWalk m_walk;
};
