/*
 * Divides one software-drawn picture into panels and lets views and overlays draw into them. A
 * view aims its camera with From, may narrow it with Zoom, and then has Draw walk the scene. The
 * views of a canvas share its target and display, so each frame sets viewport and window again.
 * Overlays come after the frame they label, since the next Draw puts the panel back as it was
 * before the view was made. The finish is read when canvases and views are built, the eye when a
 * view is aimed.
 */
#include "app/view/Canvas.h"

#include "host/graphics/images/GRxTextStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxLight.h"
#include "host/platform/CWnd.h"
#include "host/platform/System.h"
#include "host/utility/Held.h"

#include <array>

Canvas::EFinish Canvas::s_finish = Plain;
Canvas::EEye Canvas::s_eye = AsAimed;

// The target takes the display's address, so m_display has to stay declared ahead of it.
Canvas::Canvas(std::int32_t columns, std::int32_t rows, std::int32_t width, std::int32_t height)
    : m_columns(columns),
      m_width(width),
      m_height(height),
      m_display(CRect(0, 0, columns * width, rows * height)),
      m_target(&m_display, IsPresentable() ? GRxSoftwareTarget::Smooth : GRxSoftwareTarget::Hard) {
  m_target.Clear(GRxBuffer::ColorAndDepth);
}

// With 3 columns of 480 by 360, panel 4 starts at x 480, y 360. The number has to be below columns
// times rows, or the rectangle lies outside the picture.
CRect Canvas::Panel(std::int32_t number) const {
  CRect panel(0, 0, m_width, m_height);
  panel.Offset(number % m_columns * m_width, number / m_columns * m_height);
  return panel;
}

void Canvas::Caption(std::int32_t panel, const WString& text) {
  CanvasOverlay overlay(*this, panel);
  overlay.Fill(0, 0, overlay.Width(), 30, GRxColor(1, 1, 1, 1));
  overlay.Write(overlay.Width() / 2, 10, text, 14, true);
}

CanvasOverlay::CanvasOverlay(Canvas& canvas, std::int32_t panel)
    : m_target(canvas.Target()), m_panel(canvas.Panel(panel)), m_state(&m_target) {
  m_target.Finish();  // see-through faces, which come last, are in there first
  GRxWorldCamera pixels(2, 2);
  // Makes one unit one pixel, with the origin at the lower left.
  pixels.SetFieldOfView(0, Width(), 0, Height());
  m_target.SetViewport(m_panel);
  m_target.SetCamera(pixels);
  m_target.SetModelingMatrix({});
  m_target.EnableLighting(false);
  m_target.EnableDepthTest(false);
}

// Without a depth test later calls cover earlier ones, so a ground is filled before anything is
// written on it.
void CanvasOverlay::Fill(float left, float bottom, float width, float height, const GRxColor& color) {
  const float right = left + width, top = bottom + height;
  m_target.SetColor(color);
  m_target.DrawTriFan(
      std::array<GRxPoint3f, 4>{{{left, bottom, 0}, {right, bottom, 0}, {right, top, 0}, {left, top, 0}}});
}

void CanvasOverlay::Write(float x, float baseline, const WString& text, float height, bool isCentred) {
  GRxTextStyleTemplate style;
  style.height = height;
  const GRxTextStyle font(style);
  m_target.SetColor(c_ink);
  // A centred text starts half its width to the left: one 60 wide, centred at 240, begins at 210.
  m_target.DrawText({isCentred ? x - font.Width(text) / 2 : x, baseline, 0}, OlGeVector3d::kXAxis, OlGeVector3d::kYAxis,
                    text, font);
}

static GRxLight Lamp(const OlGeVector3d& towards, float strength, float ambient) {
  GRxLight lamp;
  lamp.space = GRxLight::Eye;
  // Callers name where the lamp stands; the light holds which way it shines.
  lamp.direction = -towards;
  lamp.diffuse = lamp.specular = {strength, strength, strength, 1};
  lamp.ambient = {ambient, ambient, ambient, 1};
  return lamp;
}

std::array<GRxLight, 2> StandardLamps() {
  return {Lamp({-0.5, 0.36, 0.79}, 0.68f, 0.34f),  // over the viewer's left shoulder
          Lamp({0.85, 0.3, 0.43}, 0.2f, 0)};       // lightens the shadows
}

// The walk is given the addresses of the context and the observers. It is declared after them, so
// it is destroyed first.
CanvasView::CanvasView(Canvas& canvas, std::int32_t panel, RSeRef<TGxSceneNode> root)
    : m_canvas(canvas),
      m_panel(canvas.Panel(panel)),
      m_window(AddWindow(m_panel)),
      m_empty(canvas.Target().Save(GRxBuffer::ColorAndDepth, m_panel)),
      m_context(&canvas.Target()),
      m_hatching(root),
      m_outlines(root),
      m_walk(root, &m_context) {
  m_canvas.Display().SetWindow(m_window);  // already for what is asked ahead of the first frame
  m_style.UseContrastingColorForEdge(true);
  m_style.SetHiddenLinePattern(0x0F0F);
  m_style.EnabledSilhouettes(Canvas::IsPresentable());
  m_context.SetVisualStyle(&m_style);
  if (Canvas::IsPresentable()) {
    m_context.SetDerivedDeviceTolerance(0.25);  // or chords show on small round bodies
    m_context.SetFlag(TGxGraphicsContext::FacetsToTheEnd, true);
    m_walk.AddObserver(&m_hatching);
    m_walk.AddObserver(&m_outlines);
  }
}

// This needs the target, so the canvas has to outlive its views.
CanvasView::~CanvasView() { m_canvas.Target().Restore(m_empty, 0); }  // nothing of it, but that frees it

CanvasView& CanvasView::From(const OlGeVector3d& direction, const OlGeVector3d& up) {
  return From(direction, m_walk.Bounds(), up);
}

// Lengthens the line of sight without turning it: from 10 away the step back is 999,990, which
// puts the eye 1,000,000 from the target. The caller has fitted the camera in parallel projection,
// and rays from so far are nearly parallel too.
static void StepFarBack(GRxWorldCamera& camera) {
  constexpr double c_farther = 1e5;  // times
  const OlGeVector3d back = (camera.GetPosition() - camera.GetTarget()) * (c_farther - 1);
  double nearZ, farZ;
  camera.GetDepthLimits(nearZ, farZ);
  camera.SetPositionTargetUpVector(camera.GetPosition() + back, camera.GetTarget(), camera.GetUpVector());
  camera.SetDepthLimits(nearZ - back.length(), farZ - back.length());
  camera.SetProjectionType(GRxCamera::Perspective);
}

CanvasView& CanvasView::From(const OlGeVector3d& direction, const BBox& box, const OlGeVector3d& up) {
  const OlGePoint3d centre = box.Center();
  GRxWorldCamera& camera = m_context.GetCamera();
  // The direction points from the box to the eye, so the camera looks against it.
  camera.SetPositionTargetUpVector(centre + direction, centre, up);
  if (Canvas::Eye() != Canvas::AsAimed) camera.SetProjectionType(GRxCamera::Parallel);
  camera.Fit(box, double(m_panel.Width()) / m_panel.Height());
  double left, right, bottom, top;  // some air, at the bottom for the caption
  camera.GetFieldOfView(left, right, bottom, top);
  // Twice 0.06 across and once 0.12 down enlarge both sizes by 1.12, which keeps the panel's
  // proportions: 100 by 75 becomes 112 by 84.
  const double aside = (right - left) * 0.06, below = (top - bottom) * 0.12;
  camera.SetFieldOfView(left - aside, right + aside, bottom - below, top);
  if (Canvas::Eye() == Canvas::VeryFar) StepFarBack(camera);
  return *this;
}

// Starts from the present field, so calls add up, and a later From fits afresh. The shift counts
// in the new size: -50 to 50 with factor 2 and shift 0.5 becomes 50 wide around 25, so 0 to 50.
CanvasView& CanvasView::Zoom(double factor, const OlGeVector2d& shift) {
  double left, right, bottom, top;
  m_context.GetCamera().GetFieldOfView(left, right, bottom, top);
  const double width = (right - left) / factor, height = (top - bottom) / factor;
  const double x = (left + right) / 2 + shift.x * width, y = (bottom + top) / 2 + shift.y * height;
  m_context.GetCamera().SetFieldOfView(x - width / 2, x + width / 2, y - height / 2, y + height / 2);
  return *this;
}

// Overrides the finer settings the constructor makes for presentable pictures; hatching and
// outlines stay.
CanvasView& CanvasView::AsOnScreen() {
  m_context.SetDerivedDeviceTolerance(1);
  m_context.SetFlag(TGxGraphicsContext::FacetsToTheEnd, false);
  return *this;
}

CanvasView& CanvasView::Draw() {
  m_canvas.Target().Restore(m_empty, GRxBuffer::ColorAndDepth);  // which ends it
  // Saved again before anything is drawn, or the next frame would have no empty panel to start
  // from.
  m_empty = m_canvas.Target().Save(GRxBuffer::ColorAndDepth, m_panel);
  m_canvas.Target().SetViewport(m_panel);  // for good: picks look at the panel too
  m_canvas.Display().SetWindow(m_window);
  GRxPushedState state(&m_canvas.Target());
  // Added inside the pushed state, so that they go with it and do not pile up from frame to frame.
  for (const GRxLight& lamp : StandardLamps()) m_canvas.Target().AddLight(lamp);
  const std::uint32_t start = GetTickCount();
  m_walk.Frame();
  // The unsigned difference stays right when the tick count wraps: from 0xFFFFFFF0 to 0x10 makes
  // 32 milliseconds.
  m_context.SetLastDrawTime(static_cast<std::int32_t>(GetTickCount() - start));
  return *this;
}

CanvasView& CanvasView::Orbit(double radians) {
  GRxWorldCamera& camera = m_context.GetCamera();
  const OlGeMatrix3d turn = OlGeMatrix3d::rotation(radians, camera.GetUpVector(), camera.GetTarget());
  camera.SetPositionTargetUpVector(turn * camera.GetPosition(), camera.GetTarget(), camera.GetUpVector());
  // Lasts until Draw has returned, then puts back the earlier setting, so that a plain Draw
  // afterwards is not taken for part of a movement.
  const Held moving(m_context.GetIsAnimating(), true, [&](bool on) { m_context.SetIsAnimating(on); });
  return Draw();
}
