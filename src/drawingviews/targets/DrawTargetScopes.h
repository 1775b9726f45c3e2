#pragma once

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"
#include "host/graphics/targets/GRxFiltered.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <utility>

// A filter that stands on top of a stack for as long as it lives.
template <class Filter>
class StackedFilter {
 public:
  template <class... A>
  explicit StackedFilter(GRxDrawTargetStack& stack, A&&... arguments)
      : m_filter(std::forward<A>(arguments)...), m_filtered(stack, m_filter) {}

  Filter* get() { return &m_filter; }
  Filter* operator->() { return &m_filter; }

 private:
  Filter m_filter;
  GRxFiltered m_filtered;
};

// Brackets what is drawn while it lives with two of the numbers that stand in for contexts (GRxContextCode).
class ContextCodeBracket {
 public:
  ContextCodeBracket(GRxDrawTarget& target, std::int32_t opening, std::int32_t closing)
      : m_target(target), m_closing(closing) {
    m_target.ApplyLogicalContext(opening);
  }
  ~ContextCodeBracket() { m_target.ApplyLogicalContext(m_closing); }
  ContextCodeBracket(const ContextCodeBracket&) = delete;
  ContextCodeBracket& operator=(const ContextCodeBracket&) = delete;

 private:
  GRxDrawTarget& m_target;
  std::int32_t m_closing;
};

// Gives a view its camera back.
class KeptCamera {
 public:
  explicit KeptCamera(TGxGraphicsContext& view) : m_view(view), m_camera(view.GetCamera()) {}
  ~KeptCamera() { m_view.GetCamera() = m_camera; }
  KeptCamera(const KeptCamera&) = delete;
  KeptCamera& operator=(const KeptCamera&) = delete;

  const GRxWorldCamera& Camera() const { return m_camera; }

 private:
  TGxGraphicsContext& m_view;
  GRxWorldCamera m_camera;
};

// Gives a view these of its render styles back, each as it was.
class KeptRenderStyles {
 public:
  KeptRenderStyles(TGxGraphicsContext& view, std::uint32_t styles)
      : m_view(view), m_styles(styles), m_wereOn(view.RenderStyles() & styles) {}
  ~KeptRenderStyles() {
    m_view.SetRenderStyle(m_styles, false);
    m_view.SetRenderStyle(m_wereOn, true);
  }
  KeptRenderStyles(const KeptRenderStyles&) = delete;
  KeptRenderStyles& operator=(const KeptRenderStyles&) = delete;

  bool WasOn(std::uint32_t style) const { return m_wereOn & style; }

 private:
  TGxGraphicsContext& m_view;
  std::uint32_t m_styles, m_wereOn;
};

// Sees what the camera sees, of things that are given in its eye's coordinates.
inline GRxWorldCamera AtOrigin(GRxWorldCamera camera) {
  camera.SetPositionTargetUpVector({}, {0, 0, -camera.GetDistance()}, OlGeVector3d::kYAxis);
  return camera;
}
