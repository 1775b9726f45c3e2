#pragma once

#include "host/framework/model/IFxDocument.h"

// What an assembly document offers to everything in it.
class IFxAssembly : public IFxNamedInterface<UTxGuidForIFxAssembly> {
 public:
  virtual UTxGUID GetPositionalState() const = 0;  // the one in force; null: the components stand as they were placed
};
