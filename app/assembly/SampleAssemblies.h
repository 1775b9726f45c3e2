#pragma once

#include "app/assembly/Workspace.h"

// Assemblies to look at and to test with. Each makes its documents in the workspace; sizes are centimetres.

// "gearbox.assembly": two equal shafts, each with its gear and two ball bearings, stand upright in a welded housing
// that is open at the front. A cap is bolted on top of each.
struct Gearbox {
  static constexpr const char16_t* c_name = u"gearbox.assembly";
  static constexpr double c_centreDistance = 8;
  static constexpr double c_floor = 1.4, c_ceiling = 4.4, c_top = 5.8;  // heights in the housing, which stands on z = 0
  static constexpr double c_halfLength = 9.4, c_halfWidth = 5.4, c_corner = 2.6;  // of its wall, outside

  explicit Gearbox(Workspace& workspace);

  Assembly assembly;
  std::uint32_t housing, shafts[2];
  std::uint32_t caps, bolts;  // patterns: a row, and a row of rings
  std::uint32_t weld, oil;    // the beads at the foot of the wall, and a virtual component
  std::uint32_t gear;         // within "shaft.assembly"
};

// "hinges.assembly": one hinge three times, and two equal plates. Nothing is overridden yet.
struct Hinges {
  static constexpr const char16_t* c_name = u"hinges.assembly";
  static constexpr OlGeVector3d c_plateSize{9, 6, 0.8};
  static OlGeMatrix3d OpenedBy(double degrees);  // the place of the moving leaf in its hinge

  explicit Hinges(Workspace& workspace);

  // A hole that is made in the assembly, through one of its plates.
  PMxBodyNode& Drill(std::uint32_t plate, double radius);

  Assembly assembly;
  std::uint32_t hinges[3], plates[2];
  std::uint32_t movingLeaf;  // within "hinge.assembly"

 private:
  Workspace& m_workspace;
  std::uint32_t m_plateBody;
};
