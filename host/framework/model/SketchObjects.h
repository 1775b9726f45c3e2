/*
 * Defines the sketch classes from a list that ModelObjects.cpp expands again to register them, and
 * adds by hand two types that carry an enum.
 */
#pragma once

#include "host/framework/model/ModelObjects.h"

// Sketches, their geometry and constraints.
#define SKETCH_OBJECTS(X)                 \
  X(RDxPlanarSketch, RDxNode)             \
  X(RDxSketch3d, RDxNode)                 \
  X(RDxPicture, RDxNode)                  \
  X(RDxRigidSetInstance2, RDxNode)        \
  X(RDxString, RDxNode)                   \
  X(RDxGeometry2, RDxNode)                \
  X(RDxPoint2, RDxGeometry2)              \
  X(RDxCurve2, RDxGeometry2)              \
  X(RDxSpline2, RDxCurve2)                \
  X(RDxGeometry3, RDxNode)                \
  X(RDxPoint3, RDxGeometry3)              \
  X(RDxLine3, RDxGeometry3)               \
  X(RDxCurve3, RDxGeometry3)              \
  X(RDxPlane, RDxGeometry3)               \
  X(RDxConstraint2, RDxNode)              \
  X(RDxDistance2, RDxConstraint2)         \
  X(RDxDirectedDistance2, RDxConstraint2) \
  X(RDxOffsetDistance2, RDxConstraint2)   \
  X(RDxAngle2, RDxConstraint2)            \
  X(RDxAngle3Points2, RDxConstraint2)     \
  X(RDxArcLength2, RDxConstraint2)        \
  X(RDxDiameter2, RDxConstraint2)         \
  X(RDxRadius2, RDxConstraint2)           \
  X(RDxMajorRadius2, RDxConstraint2)      \
  X(RDxMinorRadius2, RDxConstraint2)      \
  X(KWxDimensionStateBase, RSeIDed)       \
  X(KWxFeatureDimensionStateAttr, RSeIDed)
SKETCH_OBJECTS(MODEL_CLASS)

class RDxConstraint3 : public RDxNode {
  // Written out because MODEL_CLASS leaves no room for a nested type. It is therefore not in the
  // list, and ModelObjects.cpp registers it by a separate line.
  RSE_CLASS(RDxConstraint3)
 public:
  // With a fixed underlying type the enum can hold every 32-bit value although it names none, so a
  // stored number survives unchanged.
  enum Constraint3Type : std::int32_t {};  // stored by nodes, never looked into

  RDxConstraint3() = default;
  explicit RDxConstraint3(const RSeStream* stream) : RDxNode(stream) {}
};

// RDxConstraint2 itself comes from the list and cannot hold the enum, so this struct does.
struct RDxConstraint2Type {
  enum Constraint2Type : std::int32_t {};  // as above
};
