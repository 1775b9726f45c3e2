/*
 * Declares a glyph with a fixed set of pictures that leaves its reaction to a pick and the choice
 * of picture to a hook chain, whose base ignores picks and chooses 0.
 */
#pragma once

#include "framework/nodes/KWxGlyphNode.h"

// Marks where a component without a shape has been put.
class KWTG_API KWxVirtualComponentGlyphNode : public KWxGlyphNode {
  RSE_CLASS(KWxVirtualComponentGlyphNode)
 public:
  class Extra;
  // LoadImages adds them in this order, so changing it changes which picture a number from ImageID
  // stands for. Counted from 0, the default 0 is 23574.
  static constexpr std::int32_t c_images[] = {23574, 23576, 23572, 23575, 23577, 23573};  // resources, by number

  explicit KWxVirtualComponentGlyphNode(OlGePoint3d location = {}) : KWxGlyphNode(location) {}
  explicit KWxVirtualComponentGlyphNode(const RSeStream* stream) : KWxGlyphNode(stream) {}

  void OnSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) override;
  void LoadImages(GRxMarkerStyle* style) override;
  std::int32_t ImageID(TGxRenderContext* context) override;

 private:
  static HookHead<Extra> c_pExtra;
};

class KWTG_API KWxVirtualComponentGlyphNode::Extra
    : public HookChain<KWxVirtualComponentGlyphNode::Extra, KWxVirtualComponentGlyphNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void OnSelected(KWxVirtualComponentGlyphNode*, TGxSelectionContextBase*, const OlGePoint3d&) {}
  virtual std::int32_t ImageID(KWxVirtualComponentGlyphNode*, TGxRenderContext*) { return 0; }
};
