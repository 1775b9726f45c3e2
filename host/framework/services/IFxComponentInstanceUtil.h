#pragma once

#include "host/framework/model/IFxDocument.h"
#include "host/geometry/BBox.h"

class TGxSceneNode;

// What the application knows about placed components, for the whole process. It may be missing.
class IFxComponentInstanceUtil : public IFxNamedInterface<UTxGuidForIFxComponentInstanceUtil, IFxStaticInterface> {
 public:
  // Around what an instance node shows; may be empty. The inverse of the matrix carries it into that node's frame.
  virtual BBox GetBox(RSeRef<TGxSceneNode> instance) const = 0;
  virtual OlGeMatrix3d GetMatrix(RSeRef<TGxSceneNode> instance) const = 0;
};
