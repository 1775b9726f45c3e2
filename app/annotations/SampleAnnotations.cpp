/*
 * Builds a flange and places annotations on it, some in level planes seen from above, the others
 * in an upright plane through the axis. The helper called on turns points in such a plane into
 * face numbers of the finished body, and the resulting Annotation goes to PartAnnotations::Add.
 * The body therefore has to exist before the first annotation is described.
 */
#include "app/annotations/SampleAnnotations.h"

#include "app/model/Document.h"
#include "app/model/Part.h"
#include "host/framework/model/NMxThreadUtil.h"

#include <numbers>

static OlGeMatrix3d Level(double z) { return OlGeMatrix3d::translation({0, 0, z}); }

static OlGePoint3d Polar(double radius, double degrees, const OlGePoint3d& centre = {}) {
  return centre + Heading(degrees * std::numbers::pi / 180) * radius;
}

// Members are initialized in the order of their declaration: sizes must come before body, which is
// made from it.
AnnotatedFlange::AnnotatedFlange(Document& document)
    : body(Part(document).Add(MakeBody(document.Partition(), sizes), Metal({0.72f, 0.75f, 0.78f, 1}))),
      annotations(document) {
  using A = Annotation;
  const RSeRef<RDxBody> model = body.GetBody();
  // Each point gives one face, in the same order, and -1 if it meets none. A point on an edge
  // belongs to two faces, so the search goes down by below along the plane's normal, onto the
  // round wall; pointedAt keeps the point on the edge.
  const auto on = [&](A::EKind kind, const OlGeMatrix3d& plane, const std::vector<OlGePoint3d>& points,
                      const OlGePoint3d& place, const WString& text = {}, double below = 0) {
    Annotation annotation{kind, model, plane, {}, points, place, text};
    for (const OlGePoint3d& point : points)
      annotation.faces.push_back(
          PartAnnotations::FaceAt(*model.GetTarget(), plane * (point - OlGeVector3d(0, 0, below))));
    return annotation;
  };

  // Seen from above. Round faces are pointed at on their upper edges, and looked for a little below.
  const OlGeMatrix3d disc = Level(sizes.thickness), mouth = Level(sizes.length);
  const double bore = sizes.bore / 2, hub = sizes.hub / 2, rim = sizes.diameter / 2, below = 0.3;
  const auto boltHole = [&](double degrees, double towards) {
    // The inner Polar finds the centre of the hole, the outer one a point on its edge:
    // boltHole(240, 200) is the hole at 240 degrees, touched on its side towards 200.
    return Polar(sizes.boltHole / 2, towards, Polar(sizes.boltCircle / 2, degrees));
  };
  boreDiameter = &annotations.Add(on(A::Diameter, mouth, {Polar(bore, 20)}, Polar(2.5, 20), u" H7", below));
  boreNote = &annotations.Add(on(A::HoleNote, mouth, {Polar(bore, 100)}, {-0.7, 3.9, 0}, u" THRU\nREAM", below));
  // The chamfer cuts off the top of the rim, so its upper edge lies lower than the disc by the
  // size of the chamfer.
  annotations.Add(on(A::Radius, Level(sizes.thickness - sizes.chamfer), {Polar(rim, -25)}, Polar(4.8, -25), {}, below));
  // The rim comes first because its axis is the vertex; the holes at 240 and 300 degrees then span
  // 60 degrees, with the value between them at 270.
  annotations.Add(
      on(A::Angular, disc, {Polar(rim, 0), boltHole(240, 0), boltHole(300, 0)}, Polar(4.4, 270), {}, below));
  KWx3DAnnotationNode& pattern = annotations.Add({.kind = A::Composite});
  annotations.Add(on(A::HoleNote, disc, {boltHole(240, 200)}, {-3.6, -3.1, 0}, u" THRU", below), &pattern);
  Annotation place = on(A::Position, disc, {boltHole(240, 200)}, {-6.2, -3.5, 0}, u"\u23000.2|A", below);
  // The hole note in the same composite points at the same hole and stands above this frame, so no
  // second leader is needed.
  place.hasLeader = false;
  position = &annotations.Add(place, &pattern);

  // Seen from the front, in the plane of the axis.
  const OlGeMatrix3d side = OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kXAxis);
  // With a chamfer of 0.2, flat is 0.22, just past the edge and on the flat face, and half is 0.1,
  // the middle of the cone.
  const double flat = sizes.chamfer + 0.02, half = sizes.chamfer / 2;
  const Annotation thread = on(A::ThreadNote, side, {{-hub, 1.9, 0}}, {-2.5, 3.3, 0}, u" - 6g");
  NMxThreadData fine;
  fine.pitch = 0.15;
  fine.valid = true;
  // The thread is set on the face before the note is added, so that the note can find it when it
  // is measured. The point must have met a face, or at(0) throws.
  NMxThreadUtil::SetThreads(thread.Faces().at(0), {fine});
  annotations.Add(thread);
  // Linear takes the distance between the two faces: heights 0 and length give the whole length,
  // and the next one, 0 and thickness, the disc alone.
  annotations.Add(on(A::Linear, side, {{flat - rim, 0, 0}, {flat - hub, sizes.length, 0}}, {-5.2, 1.2, 0}));
  annotations.Add(on(A::Linear, side, {{flat - rim, 0, 0}, {flat - rim, sizes.thickness, 0}}, {-4.4, 0.4, 0}));
  annotations.Add(on(A::ChamferNote, side, {{rim - half, sizes.thickness - half, 0}}, {4.1, 1.4, 0}));
  annotations.Add(on(A::Datum, side, {{-3.1, 0, 0}}, {-3.1, -0.9, 0}, u"A"));
  annotations.Add(on(A::Surface, side, {{-3.2, sizes.thickness, 0}}, {}, u"Ra 1.6"));
  annotations.Add(on(A::LeaderText, side, {{3.1, 0, 0}}, {2.5, -1.1, 0}, u"LAP THIS FACE"));
  annotations.Add(on(A::Weld, side, {{hub, sizes.thickness + 0.02, 0}}, {3, 3, 0}, u"a3"));

  annotations.Add({.kind = A::WindowText, .place = {0.02, 0.95, 0}, .text = u"FLANGE, C45\nTOLERANCES ISO 2768-mK"});
}
