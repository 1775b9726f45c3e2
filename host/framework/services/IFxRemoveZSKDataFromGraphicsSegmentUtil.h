#pragma once

#include "host/framework/model/IFxDocument.h"

class RSeIDed;

// Offered by the library, for the whole process: old documents have data of the modeller among their graphics.
class IFxRemoveZSKDataFromGraphicsSegmentUtil
    : public IFxNamedInterface<UTxGuidForIFxRemoveZSKDataFromGraphicsSegmentUtil, IFxStaticInterface> {
 public:
  // While the segment is restored. The object is deleted when the segment's migrators run.
  virtual void QueueForRemoval(RSeSegment* segment, RSeRef<RSeIDed> object) = 0;
};
