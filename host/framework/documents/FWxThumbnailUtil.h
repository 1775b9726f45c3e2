#pragma once

#include "host/utility/WString.h"

class FWxSceneDoc;
class GRxDrawTarget;
class TGxGraphicsContext;

// What pictures need that are made without a window.
struct FWxThumbnailUtil {
  // The lamps of the document's lighting style. Without one the target keeps its light from the eye.
  static void SetupLightsForOfflineRendering(TGxGraphicsContext*, GRxDrawTarget* target, FWxSceneDoc* document);

  // What shiny things mirror in them. Our draw targets mirror nothing.
  struct Environment {
    bool isBuiltIn = true;
    WString path;
  };
  static void SetGlobalEnvTextureMap(bool isBuiltIn, const WString& path) { GlobalEnvironment() = {isBuiltIn, path}; }
  static Environment& GlobalEnvironment();
};
