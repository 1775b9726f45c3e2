#pragma once

#include "app/view/CutHatching.h"
#include "app/view/FreeformOutlines.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <array>
#include <cstdint>

std::array<GRxLight, 2> StandardLamps();  // they move with the eye

// One picture with several views side by side. Panels count from 0, row by row.
class Canvas {
 public:
  // Of all that are made from now on. Pictures for people have smooth edges, show the outlines of round bodies, and
  // hatch cuts; tests and benchmarks do without.
  enum EFinish { Plain, Presentable };
  static void SetFinish(EFinish finish) { s_finish = finish; }
  static bool IsPresentable() { return s_finish == Presentable; }

  // Where the eye stands in all views that are aimed from now on. From very far away perspective ones show what
  // parallel ones do.
  enum EEye { AsAimed, Parallel, VeryFar };
  static void SetEye(EEye eye) { s_eye = eye; }
  static EEye Eye() { return s_eye; }

  explicit Canvas(std::int32_t columns, std::int32_t rows = 1, std::int32_t width = 480, std::int32_t height = 360);

  CRect Panel(std::int32_t number) const;
  void Caption(std::int32_t panel, const WString& text);  // along its lower edge
  bool Save(const WString& path) { return m_target.SaveImage(path); }
  GRxSoftwareTarget& Target() { return m_target; }
  GRxDisplay& Display() { return m_display; }

 private:
  static EFinish s_finish;
  static EEye s_eye;

  std::int32_t m_columns, m_width, m_height;
  GRxDisplay m_display;
  GRxSoftwareTarget m_target;
};

// Draws in front of what a panel shows, while it lives. In pixels, from the panel's lower left corner.
class CanvasOverlay {
 public:
  static constexpr GRxColor c_ink{0.2f, 0.2f, 0.25f, 1};

  CanvasOverlay(Canvas& canvas, std::int32_t panel);

  float Width() const { return static_cast<float>(m_panel.Width()); }
  float Height() const { return static_cast<float>(m_panel.Height()); }
  void Fill(float left, float bottom, float width, float height, const GRxColor& color);
  void Write(float x, float baseline, const WString& text, float height, bool isCentred = false);

 private:
  GRxSoftwareTarget& m_target;
  CRect m_panel;
  GRxPushedState m_state;
};

// A view of a scene in one panel of a canvas. It may draw several frames; each one starts from an empty panel.
class CanvasView {
 public:
  CanvasView(Canvas& canvas, std::int32_t panel, RSeRef<TGxSceneNode> root);
  ~CanvasView();  // its last frame stays in the panel

  // Shows the whole scene, or the box, seen from that direction.
  CanvasView& From(const OlGeVector3d& direction, const OlGeVector3d& up = OlGeVector3d::kZAxis);
  CanvasView& From(const OlGeVector3d& direction, const BBox& box, const OlGeVector3d& up = OlGeVector3d::kZAxis);
  CanvasView& Zoom(double factor, const OlGeVector2d& shift = {});  // the window moves by shares of its size
  CanvasView& AsOnScreen();  // as quickly as a window has to be: coarser, and by what a loaded part has stored
  CanvasView& Draw();
  CanvasView& Orbit(double radians);  // draws one frame of a turn around the up vector, as coarsely as speed demands

  HWND Window() const { return m_window; }  // its client rectangle is the panel
  TGxGraphicsContext& Context() { return m_context; }
  TGxSceneWalk& Walk() { return m_walk; }

 private:
  Canvas& m_canvas;
  CRect m_panel;
  HWND m_window;
  void* m_empty;  // the panel before the first frame; the target's
  TGxVisualStyle m_style;
  TGxGraphicsContext m_context;
  CutHatching m_hatching;
  FreeformOutlines m_outlines;
  TGxSceneWalk m_walk;
};
