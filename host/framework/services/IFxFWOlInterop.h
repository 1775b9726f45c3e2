#pragma once

#include "host/framework/model/IFxDocument.h"

class TGxSceneNode;

// Keeps track of the nodes that show embedded objects. A service of the process.
class IFxFWOlInterop : public IFxNamedInterface<UTxGuidForIFxFWOlInterop> {
 public:
  virtual void OnDestroy(TGxSceneNode* node) = 0;  // from the node's destructor
};
