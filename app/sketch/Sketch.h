#pragma once

#include "app/sketch/SketchEntities.h"
#include "host/runtime/RSeNotifier.h"

#include <vector>

// What can be done in a planar and in a 3D sketch. Entities lie in the sketch's segment. Whoever observes the sketch is
// told of each change, and so is whoever observes an entity. Within a transaction, moving and hiding can be undone.
class SketchContent {
 public:
  virtual ~SketchContent() = default;

  const std::vector<EntityRef>& Entities() const { return m_entities; }  // each after what it is built on

  EntityRef Point(const OlGePoint3d& at, bool isFree = false);
  EntityRef Line(EntityRef from, EntityRef to);
  EntityRef ConstructionLine(EntityRef from, EntityRef to);
  EntityRef Arc(EntityRef centre, EntityRef from, EntityRef to, const OlGeVector3d& normal = OlGeVector3d::kZAxis);
  EntityRef Circle(EntityRef centre, double radius);
  EntityRef Ellipse(EntityRef centre, EntityRef majorEnd, double minorRadius);
  EntityRef Spline(std::vector<EntityRef> points);
  EntityRef Constrain(SketchConstraint::EKind kind, std::vector<EntityRef> geometry);

  // A point, a text, or the value of a dimension.
  void Move(EntityRef entity, const OlGePoint3d& to);
  void SetRadius(EntityRef circle, double radius);
  void Erase(EntityRef entity);  // for good, with all that is built on it

  bool IsVisible() const { return m_isVisible; }
  void SetVisible(bool visible);
  double TextHeight() const { return m_textHeight; }  // of dimensions

 protected:
  explicit SketchContent(double textHeight) : m_textHeight(textHeight) {}

  virtual RDxNode& Self() = 0;

  template <class Model, class Data>
  EntityRef Add(Data data, std::vector<EntityRef> on = {});
  template <class Planar, class InSpace, class Data>
  EntityRef AddEither(Data data, std::vector<EntityRef> on = {});
  EntityRef AddCurve(SketchCurve curve, std::vector<EntityRef> on);
  SketchDimension NewDimension(const OlGePoint3d& place, const OlGeVector3d& direction);

  std::vector<EntityRef> m_entities;
  bool m_isVisible = true;
  double m_textHeight;
};

class Sketch : public RDxPlanarSketch, public SketchContent {
  RSE_CLASS(Sketch)
 public:
  explicit Sketch(const OlGeMatrix3d& plane = {}, double textHeight = 0.35)
      : SketchContent(textHeight), m_plane(plane) {}
  explicit Sketch(const RSeStream* stream) : RDxPlanarSketch(stream), SketchContent(1) {}

  const OlGeMatrix3d& Plane() const { return m_plane; }  // from the sketch's xy plane to the part
  void SetPlane(const OlGeMatrix3d& plane);

  // Kind                                     on
  // RDxDistance2, RDxDirectedDistance2       two points
  // RDxOffsetDistance2                       a line, and a point or a parallel line
  // RDxAngle2                                two lines
  // RDxAngle3Points2                         three points, the vertex in the middle
  // RDxArcLength2, RDxRadius2, RDxDiameter2  an arc; the last two also a circle
  // RDxMajorRadius2, RDxMinorRadius2         an ellipse
  template <class Kind>
  EntityRef Dimension(std::vector<EntityRef> on, const OlGePoint3d& place,
                      const OlGeVector3d& direction = OlGeVector3d::kXAxis);

  EntityRef Text(const WString& text, const OlGePoint3d& at, double height);
  EntityRef Picture(SketchPicture picture);
  EntityRef Block(Sketch& definition, const OlGeMatrix3d& place);  // empty when the sketch would contain itself
  void Place(EntityRef blockOrPicture, const OlGeMatrix3d& place);

  bool Contains(const Sketch& other) const;  // as itself, or through blocks

 private:
  RDxNode& Self() override { return *this; }

  OlGeMatrix3d m_plane;
};

class SpaceSketch : public RDxSketch3d, public SketchContent {
  RSE_CLASS(SpaceSketch)
 public:
  explicit SpaceSketch(double textHeight = 0.35) : SketchContent(textHeight) {}
  explicit SpaceSketch(const RSeStream* stream) : RDxSketch3d(stream), SketchContent(1) {}

  // Between two points, between two lines or of an arc, in the plane that these span with the place.
  EntityRef Dimension(std::vector<EntityRef> on, const OlGePoint3d& place, const OlGeVector3d& readFrom);

 private:
  RDxNode& Self() override { return *this; }
};

// Sent to those who observe a sketch.
class SketchChangedEvent : public RSeEvent {
 public:
  SketchChangedEvent(EntityRef sketch, std::vector<EntityRef> entities)
      : RSeEvent(sketch, ObjectChanged, false), m_entities(std::move(entities)) {}

  // That are new, look different or were deleted. None: it is the sketch that was moved, hidden or shown.
  const std::vector<EntityRef>& Entities() const { return m_entities; }

 private:
  std::vector<EntityRef> m_entities;
};
