// The lights of a drawing view, and whether its picture was made under them.

#include "drawingviews/pictures/ViewLighting.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "host/cachedgraphics/UFRxInstance.h"
#include "host/framework/documents/FWxLightingStyle.h"
#include "host/framework/documents/FWxThumbnailUtil.h"
#include "host/framework/services/IFxDrawing.h"
#include "host/framework/services/IFxDrawingViews.h"
#include "host/scene/nodes/TGxModelLighting.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"

// Keeps the stored picture of a drawing view in step with the lights of its model. CheckLighting
// finds the model document through the view's instance, takes its default lighting style and sets
// up the lighting anew. It discards the picture when the style or the resulting lighting has
// changed. The realization context carries the state both ways, so its old change flags have to be
// read before they are reset.
FWxLightingStyle* DLxHLRViewNode::GetModelLightingStyle(FWxSceneDoc* model) const {
  return FWxLightingStyle::DefaultOf(model);
}

bool DLxHLRViewNode::SetupLightsFromModel(TGxGraphicsContext* graphics, GRxDrawTarget* target) {
  auto* drawings = RSe::StaticService<IFxDrawUtil>();
  FWxSceneDoc* model = drawings ? drawings->GetDocument(Logical()) : nullptr;
  if (model) FWxThumbnailUtil::SetupLightsForOfflineRendering(graphics, target, model);
  return model;
}

// The context holds the lighting that the picture was made under, and leaves with that of now.
void DLxHLRViewNode::CheckLighting(TGxRealizationContext& context) {
  if (IsDeferredUpdateDocument()) return;
  const bool onlyFills = context.LightingChanges() == TGxRealizationContext::Filled;
  context.LightingChanges(0);
  TGxModelLighting* known = context.ModelLighting();
  if (!known) return;

  const UFRxInstance* instance = c_pExtra->GetUFRxInstance(this);
  FWxSceneDoc* model = instance ? GetModelDoc(instance->Rep()) : nullptr;
  FWxLightingStyle* style = GetModelLightingStyle(model);
  if (!style) return context.LightingChanges(TGxRealizationContext::NotFound);

  TGxGraphicsContext* graphics = context.GetRenderContext()->GraphicsContext();
  if (style->GetId() != m_lightingStyleId && IsShaded(graphics)) DiscardImage();

  auto* options = RSe::Service<IFxDrawingOptions>(this);
  const bool noSpecular = options && !options->QueryLightingOption();
  // A Filled request starts from the known lighting and is not compared, so it does not discard
  // the picture here. Otherwise a blank lighting is set up and held against the known one.
  TGxModelLighting now = onlyFills ? *known : TGxModelLighting();
  bool lightMoved = false;
  context.LightingResult(SetupModelLighting(style, now, graphics, noSpecular, model, lightMoved));
  context.LightingChanges(onlyFills ? std::uint8_t{TGxRealizationContext::Filled} : LightingChanges(*known, now));
  if (!onlyFills && context.LightingChanges()) DiscardImage();
  *known = now;
}
