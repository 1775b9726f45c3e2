#pragma once

#include "app/drafting/Figure.h"
#include "host/framework/model/AnnotationObjects.h"

#include <cstdint>
#include <vector>

// What is said about the faces of a body, in a plane of the model. Sizes are never kept: they are measured.
struct Annotation {
  RSE_VALUE_CLASS(Annotation)
 public:
  // With the faces that each needs.
  enum EKind : std::int32_t {
    Linear,       // two parallel flat ones
    Diameter,     // a round one, seen along its axis
    Radius,       // the same
    Angular,      // three round ones, seen along their axes: the vertex first
    Datum,        // any; the text is its letter
    Position,     // a hole, which is tinted; the text is the zone and the datums, parted by '|'
    Surface,      // any; the text is the requirement
    HoleNote,     // a hole; those of the same size are counted
    ThreadNote,   // a threaded one
    ChamferNote,  // a conical one
    LeaderText,   // any
    Weld,         // any; the text is the size of the fillet
    WindowText,   // none; the place is in shares of the window
    Composite,    // none
  };

  EKind kind = LeaderText;
  RSeRef<RDxBody> body = {};
  OlGeMatrix3d plane = {};                  // its xy plane, in the part
  std::vector<std::int32_t> faces = {};     // in the body's order
  std::vector<OlGePoint3d> pointedAt = {};  // in the plane: where the user has pointed at each face
  OlGePoint3d place = {};                   // in the plane: of the value or symbol
  WString text = {};
  bool hasLeader = true;  // of a position; else the size of the hole stands above it

  std::vector<MIxFACE> Faces() const;  // empty when one is missing
};

// What the body has to say to an annotation. While that stays the same, so does its figure.
struct Measurement {
  struct Touch {
    OlGePoint3d point;  // of the face, nearest to where it was pointed at
    OlGeVector3d outwards;
    OlGePoint3d centre;  // of a round face
    bool operator==(const Touch&) const = default;
  };

  std::vector<Touch> touches;  // in the annotation's plane
  WString value;
  bool operator==(const Measurement&) const = default;
};

Measurement Measure(const Annotation& annotation);

// In the plane; what is fixed to the window in pixels. Empty for an annotation that has lost its faces.
Figure LayOut(const Annotation& annotation, const Measurement& measured);

// The model objects that hold one.
class AnnotationModel : public DUx3DAnnotation {
  RSE_CLASS(AnnotationModel)
 public:
  explicit AnnotationModel(Annotation annotation) : content(std::move(annotation)) {}
  explicit AnnotationModel(const RSeStream* stream) : DUx3DAnnotation(stream) {}

  Annotation content;
};

class WeldSymbolModel : public DUxWeldFeatureSymConstraint {
  RSE_CLASS(WeldSymbolModel)
 public:
  explicit WeldSymbolModel(Annotation annotation) : content(std::move(annotation)) {}
  explicit WeldSymbolModel(const RSeStream* stream) : DUxWeldFeatureSymConstraint(stream) {}

  Annotation content;
};

const Annotation* ContentOf(const RSeRef<DUx3DAnnotation>& model);  // null for that of another application
