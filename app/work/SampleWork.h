#pragma once

#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/work/WorkGeometry.h"

// A flange with its origin shown, a plane above its hub, a slanted one, and a red dashed axis through a bolt hole.
struct LaidOutFlange {
  explicit LaidOutFlange(Document& document);
  void Grow();  // wider, with a longer hub

  Flange sizes;
  Part part;
  PMxBodyNode& body;
  WorkGeometry work;
  WorkPlane *offset, *slanted;
  WorkAxis* throughHole;
};

// A block with a ramp, a coordinate system on that, and its centre of gravity shown.
struct RampedBlock {
  explicit RampedBlock(Document& document);
  void Grow();  // longer behind the ramp

  Part part;
  PMxBodyNode& body;
  WorkGeometry work;
  MIxFACE ramp;
  CoordinateSystem* system;
};
