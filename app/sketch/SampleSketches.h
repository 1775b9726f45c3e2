#pragma once

#include "app/sketch/Sketch.h"

class Document;
class Part;

// Sketches for the scenes and the tests. They are made in the document's model, and nobody shows them yet.

// The profile of a bracket, 11 by 5.5, with every kind of curve and of dimension.
struct BracketSketch {
  explicit BracketSketch(Document& document, const OlGeMatrix3d& plane = {});

  Sketch& sketch;
  EntityRef nose;   // the point at (11, 2), where the slope ends
  EntityRef slope;  // from there to (7.5, 5.5)
  EntityRef slopeLength, hole, holeDiameter, relief, label, topIsLevel;
};

// Gives the part a block with a slanted face on which that profile fits, and answers the plane for it.
OlGeMatrix3d AddWedge(Document& document, Part& part);

// The axis of a pipe with three bends and a hose at its end.
struct PipeRoute {
  explicit PipeRoute(Document& document);

  SpaceSketch& sketch;
  EntityRef inlet;     // at the origin
  EntityRef firstRun;  // from there along x
  EntityRef firstLength, hose;
};

// The scan of a gasket, centred on the origin, and the curves traced over most of it.
struct TracedGasket {
  explicit TracedGasket(Document& document);

  Sketch& sketch;
  EntityRef picture;
};

// A four-bar linkage with a lever on it: a block made of blocks, each link with a pin block at both ends.
struct Linkage {
  explicit Linkage(Document& document);

  static OlGeMatrix3d LeverAt(double degrees);  // its place in the definition

  Sketch& definition;
  EntityRef lever;  // 3 long, at 30 degrees
};
