#pragma once

#include "host/framework/model/IFxDocument.h"
#include "host/utility/WString.h"

#include <vector>

class DUx3DAnnotation;
class MIxDualCurrency;
class TGxScenePath;

// What a document knows about its annotations in the model.
class IFx3daUtils : public IFxNamedInterface<UTxGuidForIFx3daUtils> {
 public:
  virtual bool IsHiddenInPath(RSeRef<DUx3DAnnotation>, const TGxScenePath&) { return false; }

  // The faces whose tolerances are analysed, and whether those that none holds are to stand out.
  virtual void GetToleranceFaces(std::vector<MIxDualCurrency>& faces, bool& showUnheld) const = 0;
};

// What annotations are called in descriptions of a scene.
class IFxObjectNameKey : public IFxNamedInterface<UTxGuidForIFxObjectNameKey> {
 public:
  virtual WString GetKey(RSeRef<DUx3DAnnotation> annotation) = 0;
};
