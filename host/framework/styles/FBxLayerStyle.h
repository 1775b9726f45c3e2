#pragma once

#include "host/framework/styles/FBxStyleRef.h"
#include "host/graphics/values/GRxColor.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/scene/view/TGxPrimitiveAttr.h"
#include "host/scene/view/TGxValue.h"

// A layer of a drawing: what lies on it is shown or hidden together.
class FBxLayerStyle : public FWxStyle {
  RSE_CLASS(FBxLayerStyle)
 public:
  using FWxStyle::FWxStyle;

  bool operator==(const FWxStyle& other) const override;

  TGX_BOTH(GRxColor, Color, 0, 0, 0, 1)
  TGX_BOTH(GRxLineStyle, LineStyle)
  TGX_BOTH(bool, Visible, true)
};

// The layer that an item lies on. It gives the item what no colour or line style attribute in force says.
class TGxLayerPrimAttr : public TGxPrimitiveAttr {
  RSE_CLASS(TGxLayerPrimAttr)
 public:
  TGxLayerPrimAttr(const RSeRef<FBxLayerStyle>& style, std::int32_t priority, double scale)
      : TGxPrimitiveAttr(priority), m_style(style), m_scale(scale) {}
  explicit TGxLayerPrimAttr(const RSeStream* stream) : TGxPrimitiveAttr(stream) {}

  RSeRef<FBxLayerStyle> GetStyle() const { return m_style; }  // may be empty
  void SetStyle(const RSeRef<FBxLayerStyle>& style) { m_style = style; }
  bool IsVisible() const;  // as the layer is; without one too

  void OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  void OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  std::int32_t GetPrimitiveType() override { return TGxPrimitiveAttrType::Layer; }
  bool ShowsItem() const override { return IsVisible(); }
  bool operator==(TGxPrimitiveAttr& other) override;

 private:
  FBxStyleRef<FBxLayerStyle> m_style;
  double m_scale = 1;  // of the layer's line pattern
};
