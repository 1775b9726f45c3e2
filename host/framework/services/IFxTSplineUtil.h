#pragma once

#include "host/framework/model/IFxDocument.h"

// What the application knows about T-spline bodies, for the whole process. It may be missing.
class IFxTSplineUtil : public IFxNamedInterface<UTxGuidForIFxTSplineUtil, IFxStaticInterface> {
 public:
  virtual float GetTranslucencyFactor() const = 0;  // the opacity of see-through bodies is multiplied by it
};
