#pragma once

#include "host/framework/model/IFxDocument.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/UTxResult.h"

class RSeMetaContext;
class RSeMetaType;
class TGxDisplayList;

// Finds the body for a drawing's body list that still names it the way the oldest documents did.
class IFxDLx1999MigrateUtil : public IFxNamedInterface<UTxGuidForIFxDLx1999MigrateUtil, IFxStaticInterface> {
 public:
  virtual void Load(TGxDisplayList* list, RSeRef<RSeIDed> old, RSeMetaType* type) = 0;  // still a stored index
  virtual UTxResult FixPtrs(TGxDisplayList* list, RSeMetaContext& context, RSeMetaType* type) = 0;
};
