#pragma once

#include "host/framework/model/IFxDocument.h"
#include "host/runtime/RSeRef.h"

class DLxViewInstance;
class FWxSceneDoc;
class GRxImage;

// What the pictures of drawing views ask the application. Services of the process; either may be missing.

class IFxDrawUtil : public IFxNamedInterface<UTxGuidForIFxDrawUtil, IFxStaticInterface> {
 public:
  virtual FWxSceneDoc* GetDocument(RSeRef<DLxViewInstance> view) = 0;  // of the model that it shows; may be null
};

// The surroundings that shiny things mirror in a document.
class IFxDrawingAnnoUtil : public IFxNamedInterface<UTxGuidForIFxDrawingAnnoUtil, IFxStaticInterface> {
 public:
  virtual void GetEnvironmentTexture(FWxSceneDoc* document, WString& path, bool& isBuiltIn) = 0;
  virtual GRxImage* GetEnvironmentImage(FWxSceneDoc* document) = 0;  // stays the application's
};
