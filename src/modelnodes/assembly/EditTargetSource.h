#pragma once

#include "framework/core/Export.h"

class TGxScenePath;

// Second base of nodes whose place may depend on a positional state: their hook knows what is being edited, and with
// that whose state counts. Other nodes are moved only by overrides that belong to no state.
class KWTG_API EditTargetSource {
 public:
  // From the root of the active assembly down to the component that is edited. False: there is none.
  virtual bool GetEditTargetScenePath(TGxScenePath& path) const = 0;

 protected:
  ~EditTargetSource() = default;
};
