#pragma once

#include "drawingviews/targets/DrawTargetScopes.h"
#include "framework/core/Export.h"
#include "host/graphics/values/GRxColor.h"

// How the line passes of a drawing view make the edges of bodies look like those of a drawing. The bodies draw as they
// always do; these change what reaches the device. Each lives on the stack for one pass.

// Whatever colour and line style are set through it, its own arrive.
class KWTG_API ForcedLineDrawTarget : public GRxDrawTargetSurrogate {
 public:
  ForcedLineDrawTarget(const GRxColor& color, const GRxLineStyle& style) : m_color(color), m_style(style) {}

  void SetLineStyle(const GRxLineStyle&) override { GRxDrawTargetSurrogate::SetLineStyle(m_style); }
  void SetColor(const GRxColor&) override { GRxDrawTargetSurrogate::SetColor(m_color); }

  // Puts the colour that it stands for in place of GRxColor::specialColor2. Needs the device, so the target.
  void ResolveForegroundColor();

 private:
  GRxColor m_color;
  GRxLineStyle m_style;
};

class KWTG_API TGxVisibleLineDrawTargetEX : public ForcedLineDrawTarget {
 public:
  using ForcedLineDrawTarget::ForcedLineDrawTarget;
};

// What is to win among visible lines is to lose among hidden ones, and markers are never hidden.
class KWTG_API TGxHiddenLineDrawTargetEX : public ForcedLineDrawTarget {
 public:
  using ForcedLineDrawTarget::ForcedLineDrawTarget;

  void SetDepthPriority(std::int32_t priority) override { ForcedLineDrawTarget::SetDepthPriority(-priority); }
  void DrawMarker3D(const OlGePoint3d&, std::int32_t, float, bool) override {}
};

template <class Inner, class Filter, GRxDepthFunction::EFunction Passes>
class LineStrategy : public GRxStackedDrawStrategy {
 public:
  LineStrategy(GRxDrawTargetStack& stack, const GRxColor& color, const GRxLineStyle& style)
      : GRxStackedDrawStrategy(stack),
        m_inner(stack.Top()),
        m_filter(stack, color, style),
        m_depth(m_filter.get(), GRxState::Depth) {
    m_filter->ResolveForegroundColor();
    m_filter->EnableDepthTest(true);
    m_filter->SetDepthFunction(Passes);
  }

 private:
  Inner m_inner;
  StackedFilter<Filter> m_filter;
  GRxPushedState m_depth;
};

// Only lines that faces hide are drawn.
class KWTG_API TGxDimmedHiddenLineStrategyEX
    : public LineStrategy<GRxHiddenLineStrategy, TGxHiddenLineDrawTargetEX, GRxDepthFunction::Farther> {
 public:
  using LineStrategy::LineStrategy;
};

// Only the others.
class KWTG_API TGxVisibleLineStrategyEX
    : public LineStrategy<GRxVisibleLineStrategy, TGxVisibleLineDrawTargetEX, GRxDepthFunction::NearerOrEqual> {
 public:
  using LineStrategy::LineStrategy;
};

// Takes what is drawn into the coordinates of the eye.
class KWTG_API TGxDrawingHSLSDrawTargetEX : public GRxDrawTargetSurrogate {
 public:
  explicit TGxDrawingHSLSDrawTargetEX(const OlGeMatrix3d& viewing = {}) : m_viewing(viewing) {}

  void SetModelingMatrix(const OlGeMatrix3d& matrix) override;
  OlGeMatrix3d GetModelingMatrix() override;

 private:
  OlGeMatrix3d m_viewing;
};

// For line styles that are measured in the model: the device gets the geometry as the eye sees it and a camera at the
// origin, so that no dash is foreshortened.
class KWTG_API TGxDrawingHSLSStrategyEX : public GRxStackedDrawStrategy {
 public:
  TGxDrawingHSLSStrategyEX(GRxDrawTargetStack& stack, TGxGraphicsContext* view);

 private:
  StackedFilter<TGxDrawingHSLSDrawTargetEX> m_filter;
  GRxPushedState m_state;
  KeptCamera m_camera;
};
