#pragma once

#include "host/framework/IFxDocument.h"

class TGxScenePath;

// What the application knows about assemblies, for the whole process. It may be missing.
class IFxAssemblyUtil : public IFxNamedInterface<UTxGuidForIFxAssemblyUtil, IFxStaticInterface> {
 public:
  // Where the live nodes of an occurrence stand that is shown by cached ones. False: there are none.
  virtual bool GetLivePath(const TGxScenePath& cached, TGxScenePath& live) const = 0;
};
