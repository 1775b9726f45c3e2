#pragma once

#include "host/framework/styles/FBxStyleRef.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/view/TGxPrimitiveAttr.h"

// The rendering style that surfaces are drawn in. Their material is set beside it; receivers that know the style take
// its pictures from here.
class PMxColorStylePrimAttr : public TGxPrimitiveAttr {
  RSE_CLASS(PMxColorStylePrimAttr)
 public:
  PMxColorStylePrimAttr(FWxRenderingStyle* style, std::int32_t priority) : TGxPrimitiveAttr(priority), m_style(style) {}
  explicit PMxColorStylePrimAttr(const RSeStream* stream) : TGxPrimitiveAttr(stream) {}

  RSeRef<FWxRenderingStyle> GetColorStyle() const { return m_style; }  // may be empty
  void SetColorStyle(const RSeRef<FWxRenderingStyle>& style) { m_style = style; }
  void SetEnableTextureScaling(bool enable) { m_scalesTextures = enable; }

  std::int32_t GetPrimitiveType() override { return TGxPrimitiveAttrType::ColorStyle; }
  bool operator==(TGxPrimitiveAttr& other) override;
  std::size_t Hash() override;

 private:
  FBxStyleRef<FWxRenderingStyle> m_style;
  bool m_scalesTextures = true;
};
