#pragma once

#include "app/assembly/SampleAssemblies.h"

class Sketch;
class WorkFeature;

// "rig.assembly", a test rig with some of everything that a cache has to hold. On a bed with a sketch of blocks and
// with work geometry stand two gearboxes, each turned another way; a row of pads, one of them drilled in the assembly;
// a hinge that is held open; a scanned guard; and a probe of which a client draws the tip. One bolt is hidden, another
// one red. Sizes are centimetres.
struct TestRig {
  static constexpr const char16_t* c_name = u"rig.assembly";
  static constexpr const char16_t *c_bed = u"bed.part", *c_pad = u"pad.part";
  static constexpr OlGeVector3d c_padSize{4, 4, 1.2};
  static constexpr OlGeVector3d c_from{0.45, -1.3, 0.95};  // where it is seen best

  explicit TestRig(Workspace& workspace);

  // These open what they need, in any workspace of the same folder.
  static PMxBodyNode& PadBody(Workspace& workspace);
  static WorkFeature& Seat(Workspace& workspace);  // the work plane of the bed
  static Sketch& Layout(Workspace& workspace);     // and its sketch
  static void DrillInAssembly(Workspace& workspace, const InstanceIds& pad, double radius);

  std::uint32_t bed, gearboxes[2], hinge, guard, probe;
  std::uint32_t pads;  // a pattern
  InstanceIds eachPad;

  // Within their sub-assemblies.
  std::uint32_t movingLeaf, housing, shafts[2], gear, bolts;
  InstanceIds eachBolt;
};
