/*
 * Builds two sample parts with work features on them. Each constructor makes a body, finds the
 * faces it needs by scoring their geometry, and attaches planes, axes or a coordinate system. Grow
 * then resizes the body, which makes the attached features follow. The members depend on each
 * other in the order of their declaration: the body needs the part, and a flange its sizes too.
 */
#include "app/work/SampleWork.h"

#include "app/model/Document.h"
#include "host/modeler/bodies/mix.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double c_degree = std::numbers::pi / 180;

// The face of the body that gets the most points.
template <class Points>
FaceOfBody BestFace(PMxBodyNode& node, Points points) {
  // The first of equal faces wins. The body must have a face at all.
  return {node.GetBody(), std::ranges::max(mix::get_all_faces(node.GetModelerBody()), {}, points)};
}

// The side of the block, with the ramp towards x.
MIxExtrusion BlockShape(double back) { return {{{-back, 0}, {5, 0}, {5, 0.8}, {1, 3.2}, {-back, 3.2}}, 4}; }

}  // namespace

LaidOutFlange::LaidOutFlange(Document& document)
    : part(document), body(part.Add(MakeBody(document.Partition(), sizes))), work(part.Node()) {
  work.AddOrigin();
  // The origin's features start out hidden, because only ordinary ones are entered as visible.
  for (WorkFeature* feature : work.Features(WorkRole::OfOrigin)) feature->SetVisible(true);

  // An upward face at height 4 scores 4, an upright one 0, so the highest level face wins.
  const auto top = [](const MIxFACE& face) { return mix::plane_normal(face).z * mix::get_entity_box(face).max.z; };
  offset = work.AddPlane(u"Above the hub", BestFace(body, top), 2.2);
  // The turn is applied first, then the shift. This plane is on no face and stays put when the
  // flange grows.
  slanted = &work.AddPlane(
      u"Slanted", OlGeMatrix3d::translation({0, 5.4, 1}) * OlGeMatrix3d::rotation(65 * c_degree, OlGeVector3d::kXAxis));
  // Faces that run round the whole flange have their middle on its axis; a bolt hole's lies off to
  // the side.
  const auto furthestOut = [](const MIxFACE& face) { return mix::get_entity_box(face).Center().x; };
  throughHole = work.AddAxis(u"Bolt hole", BestFace(body, furthestOut));
  throughHole->SetColor({0.9f, 0.05f, 0.05f, 1});
  throughHole->SetDashed(true);
}

void LaidOutFlange::Grow() {
  sizes.diameter = 9.6, sizes.boltCircle = 7.6, sizes.length = 3.8;
  part.Resize(body, sizes.Shape());
}

RampedBlock::RampedBlock(Document& document)
    : part(document),
      body(part.Add(MakeBody(
          document.Partition(), BlockShape(2),
          OlGeMatrix3d::translation({0, 2, 0}) * OlGeMatrix3d::rotation(90 * c_degree, OlGeVector3d::kXAxis)))),
      work(part.Node()) {
  // Only a normal that leans in both x and z scores: the ramp's is about (0.51, 0, 0.86), which
  // gives 0.44, while faces square to an axis give 0.
  const auto slope = [](const MIxFACE& face) { return mix::plane_normal(face).x * mix::plane_normal(face).z; };
  ramp = BestFace(body, slope).face;
  const OlGeVector3d up = mix::plane_normal(ramp), &across = OlGeVector3d::kYAxis;
  // The origin lies on the ramp, which is 0.8 + 0.6 = 1.4 high at x = 4. The first axis is the
  // cross product of the other two, which keeps the system right-handed.
  system = &work.AddSystem(u"Ramp", OlGeMatrix3d().setCoordSystem({4, -1, 1.4}, across.crossProduct(up), across, up));
  work.AddOrigin();
  work.ShowCentreOfGravity(true);
}

// Moves the back from x = -2 to x = -6. The ramp stays where it is, but the centre of gravity
// shifts.
void RampedBlock::Grow() { part.Resize(body, BlockShape(6)); }
