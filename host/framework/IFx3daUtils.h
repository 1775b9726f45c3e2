#pragma once

#include "host/framework/IFxDocument.h"

#include <vector>

class MIxDualCurrency;

// What a document knows about its annotations in the model.
class IFx3daUtils : public IFxNamedInterface<UTxGuidForIFx3daUtils> {
 public:
  // The faces whose tolerances are analysed, and whether those that none holds are to stand out.
  virtual void GetToleranceFaces(std::vector<MIxDualCurrency>& faces, bool& showUnheld) const = 0;
};
