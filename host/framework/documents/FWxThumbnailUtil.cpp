/*
 * Puts the enabled lights of a document's style on a draw target, and keeps one environment
 * setting for the process.
 */
#include "host/framework/documents/FWxThumbnailUtil.h"

#include "host/framework/documents/FWxLightingStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"

void FWxThumbnailUtil::SetupLightsForOfflineRendering(TGxGraphicsContext*, GRxDrawTarget* target,
                                                      FWxSceneDoc* document) {
  const FWxLightingStyle* style = target ? FWxLightingStyle::DefaultOf(document) : nullptr;
  GRxLight light;
  // GetLight ends the loop by answering false; a disabled light is only skipped.
  for (std::int32_t i = 0; style && style->GetLight(i, light); ++i)
    if (style->IsLightEnabled(i)) target->AddLight(light);
}

FWxThumbnailUtil::Environment& FWxThumbnailUtil::GlobalEnvironment() {
  // Never deleted, so it can still be used while other statics are destroyed.
  static auto& environment = *new Environment;
  return environment;
}
