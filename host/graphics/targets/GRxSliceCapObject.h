#pragma once

#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxMaterial.h"

class GRxDrawTarget;
class GRxImage;

// What a slicer capper draws. Lives on the caller's stack for one draw.
class GRxSliceCapObject {
 public:
  virtual ~GRxSliceCapObject() = default;
  virtual void Draw(GRxDrawTarget* target) = 0;  // the sliced geometry
  virtual BBox GetBoundingBox() = 0;
  virtual GRxMaterial GetCapMaterial() { return GRxMaterial::notAMaterial; }
  virtual GRxImage* GetCapTexture() { return nullptr; }
  virtual bool IsTransparent() { return false; }
  virtual bool DrawsCapFaces() { return false; }
  virtual bool IsCappable() { return true; }
};
