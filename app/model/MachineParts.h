#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/modeler/shapes/MIxProfile.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <vector>

class MIxPartition;

// Everyday parts, each one body. Sizes are centimetres, round ones diameters. Unless it says otherwise, a part stands
// on z = 0 with its axis along z. Unchanged they fit each other: the bush in the bracket; bush, gear and flange on the
// shaft.
//
//   PMxBodyNode& node = part.Add(MakeBody(document.Partition(), Flange{.boltCount = 4}, place));
//   part.Resize(node, Flange{.boltCount = 4, .boltHole = 0.9}.Shape());

// Carries a bore above two feet. Those stand on y = -centreHeight, and are bolted down along y.
struct Bracket {
  double bore = 2.6, wall = 0.9, centreHeight = 4, width = 1.8;
  double footLength = 10, footHeight = 1, boltSpacing = 8, boltHole = 0.9;

  MIxExtrusion Shape() const;
};

// A disc with a ring of bolt holes, the first on the x axis, and a hub on top.
struct Flange {
  double diameter = 7, thickness = 0.8, bore = 1.6, hub = 3, length = 2.4, chamfer = 0.1;
  std::int32_t boltCount = 6;
  double boltCircle = 5.2, boltHole = 0.66;
  double recess = 0, recessDepth = 0.1;  // around the bore, in the underside; 0: none

  MIxRevolution Shape() const;
};

// Outer corners are chamfered where the step is high enough.
struct Shaft {
  struct Step {
    double diameter, length;
  };
  std::vector<Step> steps = {{2, 2.4}, {3, 0.6}, {2.4, 1.6}, {2, 3.4}, {1.6, 2.4}};
  double chamfer = 0.1;

  double StartOf(std::size_t step) const;  // its z; of the step after the last, the whole length
  MIxRevolution Shape() const;
};

// A plain bearing, with a collar at its lower end.
struct Bush {
  double bore = 2, diameter = 2.6, length = 2.1, collar = 3.2, collarLength = 0.3, chamfer = 0.06;

  MIxRevolution Shape() const;
};

// The underside of its head lies on z = 0, and the shank hangs down from there.
struct HexBolt {
  double diameter = 0.8, length = 2.5, threadLength = 1.8;

  double HeadHeight() const { return 0.66 * diameter; }
  MIxExtrusion Shape() const;  // standing on its head
};

struct HexNut {
  double diameter = 0.8;  // of its bolt

  double Height() const { return 0.85 * diameter; }
  MIxExtrusion Shape() const;
};

// The first tooth is on the x axis. Two gears of one module mesh where their pitch circles touch.
struct SpurGear {
  double module = 0.25;
  std::int32_t teeth = 26;
  double width = 1.6, bore = 2.4;
  std::int32_t holeCount = 6;  // that make it lighter, half way between bore and teeth
  double hole = 0.8;

  double PitchDiameter() const { return module * teeth; }
  MIxExtrusion Shape() const;
};

// Several bodies: two grooved races and the balls between them, the first on the x axis.
struct BallBearing {
  double bore = 2, diameter = 4.7, width = 1.4;
  std::int32_t ballCount = 8;

  double BallDiameter() const { return 0.3 * (diameter - bore); }
  MIxRevolution InnerRace() const;
  MIxRevolution OuterRace() const;
  std::vector<OlGePoint3d> BallCentres() const;
};

// Null for sizes that do not go together. Bolts and nuts get their threads.
MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const MIxExtrusion& shape, const OlGeMatrix3d& place = {});
MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const MIxRevolution& shape, const OlGeMatrix3d& place = {});
MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const HexBolt& bolt, const OlGeMatrix3d& place = {});
MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const HexNut& nut, const OlGeMatrix3d& place = {});
template <class MachinePart>
MIxBODY MakeBody(const RSeRef<MIxPartition>& partition, const MachinePart& part, const OlGeMatrix3d& place = {}) {
  return MakeBody(partition, part.Shape(), place);
}
