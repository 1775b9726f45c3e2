#pragma once

#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/model/SketchObjects.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/SmartPtr.h"

#include <cstdint>
#include <vector>

class Sketch;

// What sketches are made of. Each entity is a model object of the class that the scene nodes know (RDxPoint2,
// RDxCurve3, RDxRadius2 ...) and one of the structures below, which planar and 3D sketches share. Lengths are
// centimetres, in the frame of the sketch. Nothing solves the constraints.

using EntityRef = RSeRef<RDxNode>;

// The object as one of these; null when it is gone or something else.
template <class Data>
Data* As(const RSeRefBase& entity) {
  return dynamic_cast<Data*>(entity.Target());
}

struct SketchEntity {
  EntityRef sketch;
  std::vector<EntityRef> on;     // what it is built on
  std::vector<EntityRef> users;  // what is built on it

  template <class Data>
  const Data* On(std::size_t index) const {
    return index < on.size() ? As<Data>(on[index]) : nullptr;
  }
};

struct SketchPoint : SketchEntity {
  OlGePoint3d at;
  bool isFree = false;  // nothing holds it yet, and arrows say so
};

struct SketchCurve : SketchEntity {
  enum EKind : std::int32_t {
    Line,     // on its two ends
    Arc,      // on centre, start and end; counter-clockwise about the normal
    Circle,   // on its centre
    Ellipse,  // on its centre and the end of its major axis; the radius is the minor one
    Spline,   // on the points that it passes
  };

  EKind kind = Line;
  double radius = 0;
  OlGeVector3d normal = OlGeVector3d::kZAxis;
  bool isConstruction = false;

  std::vector<OlGePoint3d> Points() const;     // that it is built on; none when one is gone, or too few
  std::vector<OlGeVector3d> Tangents() const;  // of a spline, at each of its points

  // Points along it; none when it has no length. Those of a spline are as close as its bends ask, or evenly as many
  // from each of the points that it is built on to the next.
  std::vector<OlGePoint3d> Sample(bool evenly = false) const;
};

// On the points and curves that it ties.
struct SketchConstraint : SketchEntity {
  enum EKind : std::int32_t { Coincident, Horizontal, Vertical, Parallel, Perpendicular, Tangent, Concentric, Equal };

  EKind kind = Coincident;
};

// How a dimension is laid out.
class DimensionState : public KWxDimensionStateBase {
  RSE_CLASS(DimensionState)
 public:
  using KWxDimensionStateBase::KWxDimensionStateBase;

  OlGePoint3d place;       // of the value
  OlGeVector3d direction;  // in which a directed distance is measured; in space, the side from which it is read
};

// What the item of a dimension in space refers to.
class FeatureDimension : public KWxFeatureDimensionStateAttr {
  RSE_CLASS(FeatureDimension)
 public:
  using KWxFeatureDimensionStateAttr::KWxFeatureDimensionStateAttr;

  EntityRef dimension;
};

// On what it measures.
struct SketchDimension : SketchEntity {
  RSeOwned<DimensionState> state;
  RSeOwned<FeatureDimension> feature;  // in space only
};

struct SketchText : SketchEntity {
  WString text;
  OlGePoint3d at;  // where its baseline begins
  double height = 0;
};

// From a file, or kept in the document.
struct SketchPicture : SketchEntity {
  WString file;
  RSeOwned<TGxPersistentImage> embedded;
  OlGeMatrix3d place;  // of its upper left corner
  double width = 0, height = 0;
};

// Another sketch, placed as one rigid piece.
struct SketchBlock : SketchEntity {
  RSeRef<Sketch> definition;
  OlGeMatrix3d place;
};
