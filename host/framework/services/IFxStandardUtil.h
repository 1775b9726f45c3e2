#pragma once

#include "host/framework/model/IFxDocument.h"

class TGxTextStyleManager;

// The drafting standard of a document.
class IFxStandardUtil : public IFxNamedInterface<UTxGuidForIFxStandardUtil> {
 public:
  // Where the texts of that object find their styles; may be null. The manager stays the document's.
  virtual TGxTextStyleManager* GetTextStyleManager(RSeRef<RSeIDed> owner) = 0;
};
