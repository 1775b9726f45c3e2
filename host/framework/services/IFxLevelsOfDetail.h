#pragma once

#include "host/framework/model/IFxDocument.h"

class TGxToleranceList;

// Which levels of detail a document stores of its bodies.
class IFxLevelsOfDetail : public IFxNamedInterface<UTxGuidForIFxLevelsOfDetail> {
 public:
  virtual void GetTolerances(TGxToleranceList& tolerances) const = 0;
};
