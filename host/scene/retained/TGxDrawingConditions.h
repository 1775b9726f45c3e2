#pragma once

#include "host/geometry/OlGeMatrix3d.h"

#include <cstdint>

class TGxRealizationContext;

// What a drawing view asks its retained node about: whether what is retained holds, or needs an update, under this.
// The node tells them apart by their class.
class TGxDrawingCondition {
 public:
  virtual ~TGxDrawingCondition() = default;
};

// The manner in which the view is shown.
class TGxDrawingSimpleCondition : public TGxDrawingCondition {
 public:
  TGxDrawingSimpleCondition(bool shaded, bool raster, bool removesHiddenLines)
      : isShaded(shaded), isRaster(raster), removesHiddenLines(removesHiddenLines) {}
  explicit TGxDrawingSimpleCondition(const TGxRealizationContext* context);  // as the view has copied it in

  bool isShaded, isRaster, removesHiddenLines;
};

// That, and where and which way up.
class TGxDrawingComplexCondition : public TGxDrawingSimpleCondition {
 public:
  TGxDrawingComplexCondition(bool shaded, bool raster, bool removesHiddenLines, const OlGeMatrix3d& placement,
                             const OlGeVector3d& up)
      : TGxDrawingSimpleCondition(shaded, raster, removesHiddenLines), placement(placement), up(up) {}

  OlGeMatrix3d placement;
  OlGeVector3d up;
};

// The node was marked for an update.
class TGxDrawingFlaggedCondition : public TGxDrawingCondition {};

class TGxDrawingNestedViewCheckingCondition : public TGxDrawingCondition {
 public:
  mutable bool isFound = false;  // the node's answer: it holds a nested view
};

// The lines in the view's own display list have changed.
class TGxDisplayLineDirtyCondition : public TGxDrawingCondition {
 public:
  explicit TGxDisplayLineDirtyCondition(std::int32_t kind) : kind(kind) {}

  std::int32_t kind;
};

// The node can draw the identities of its bodies in place of their colours.
class TGxDrawingIDBufferCondition : public TGxDrawingCondition {};
