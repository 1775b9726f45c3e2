#pragma once

#include "host/framework/model/IFxDocument.h"

class RSeSolidEntityWrapper;

// For whoever keeps data of its own beside the modeller's entities. A static service that need not be there.
class IFxXLayerUtil : public IFxNamedInterface<UTxGuidForIFxXLayerUtil, IFxStaticInterface> {
 public:
  virtual void OnDelete(RSeSolidEntityWrapper* wrapper) = 0;  // it and its entity go right afterwards
};
