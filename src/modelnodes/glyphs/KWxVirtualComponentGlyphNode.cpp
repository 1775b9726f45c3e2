/*
 * Passes picks and the choice of picture on to the hook chain, and adds the pictures of c_images
 * to the marker style one by one, in the order of that array.
 */
#include "modelnodes/glyphs/KWxVirtualComponentGlyphNode.h"

#include "framework/core/Registry.h"
#include "host/graphics/images/GRxMarkerStyle.h"

RSE_REGISTER_PLAIN(KWxVirtualComponentGlyphNode, KWxGlyphNode)
KWTG_HOOK(KWxVirtualComponentGlyphNode, c_pExtra)

void KWxVirtualComponentGlyphNode::OnSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) {
  c_pExtra->OnSelected(this, context, point);
}

void KWxVirtualComponentGlyphNode::LoadImages(GRxMarkerStyle* style) {
  for (const std::int32_t resource : c_images) style->AddImage(resource);
}

std::int32_t KWxVirtualComponentGlyphNode::ImageID(TGxRenderContext* context) {
  return c_pExtra->ImageID(this, context);
}
