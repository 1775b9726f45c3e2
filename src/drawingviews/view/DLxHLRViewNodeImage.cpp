// The picture that a drawing view keeps. So far it keeps none: views are drawn straight onto their sheet.

#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/graphics/targets/GRxOffScreen.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

bool DLxHLRViewNode::IsCachedImageValid() const {
  const TGxPersistentImage* image = m_cachedImage.GetTarget();
  if (!image || !image->HasImage() || IsEmptyBBox(m_persistentShadedModelBBox)) return false;
  return image->IsValid() || IsViewFlagOn(ImageIsValid);
}

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::_OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes, bool,
                                                        const BBox&) {
  if (!IsShaded(context->GraphicsContext()) && !IsRasterView()) TGxSpatialDLNode::OnRender(context, attributes);
  else DoRender(context, attributes, true, {}, false, {}, {}, true, true, -1);
  return nullptr;
}

void DLxHLRViewNode::_OnRenderForDisplayList(TGxRenderContext*, TGxPrimAttrCtx*) {}
void DLxHLRViewNode::GenerateImageCache(TGxRenderContext*, TGxPrimAttrCtx*, const BBox&) {}
void DLxHLRViewNode::GenerateImageCacheViaRetainedNode(TGxRealizationContext*, bool) {}
void DLxHLRViewNode::CheckLighting(TGxRealizationContext&) {}
