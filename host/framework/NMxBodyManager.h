#pragma once

#include "host/framework/IFxDocument.h"

class TGxSceneNode;

// Which feature made which bodies of a part, and which later feature used them up. A service of the application; the
// bodies of a document without one are all there to be seen.
class IFxBodyManagerUtil : public IFxNamedInterface<UTxGuidForIFxBodyManagerUtil> {
 public:
  virtual bool IsConsumed(RSeRef<TGxSceneNode> part, std::uint32_t bodyId) const = 0;
};
