#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/modeler/shapes/MIxProfile.h"
#include "host/runtime/RSeRef.h"

#include <span>
#include <vector>

class MIxPartition;
struct MIxRecipe;

// Making and changing bodies. Placements are rigid. Sizes that no body can have give null.
namespace mix {

// From the origin to its size. Faces: bottom, top, then the sides at y = 0, x = size, y = size, x = 0.
MIxBODY make_box(const RSeRef<MIxPartition>& partition, const OlGeVector3d& size, const OlGeMatrix3d& placement = {});

// On the origin along z. Equal radii make a cylinder. Faces: side, bottom, top.
MIxBODY make_cone(const RSeRef<MIxPartition>& partition, double bottomRadius, double topRadius, double height,
                  const OlGeMatrix3d& placement = {});

// Standing on the origin, its axis along z. A ring radius of 0 makes a sphere.
MIxBODY make_torus(const RSeRef<MIxPartition>& partition, double ringRadius, double tubeRadius,
                   const OlGeMatrix3d& placement = {});

// A freeform surface inside a cage of quads, four corners each, counter-clockwise seen from outside: a smooth patch for
// each quad. Also a T-spline body.
MIxBODY make_quads(const RSeRef<MIxPartition>& partition, std::span<const OlGePoint3d> points,
                   std::span<const std::uint32_t> corners, const OlGeMatrix3d& placement = {});

// A polygon that runs clockwise is turned round, from the same first corner.
MIxBODY make_extrusion(const RSeRef<MIxPartition>& partition, MIxExtrusion extrusion,
                       const OlGeMatrix3d& placement = {});
MIxBODY make_revolution(const RSeRef<MIxPartition>& partition, MIxRevolution revolution,
                        const OlGeMatrix3d& placement = {});

MIxBODY make_empty(const RSeRef<MIxPartition>& partition);

// The faces of a body after a change, and what became of them. Deleted ones keep their old handles.
struct FaceChanges {
  std::vector<MIxFACE> all, deleted, modified, added;
};

// Drills a round hole down through the middle of a box, resizes it or, with radius 0, fills it. No changes when the
// body is no box or the hole does not fit.
FaceChanges set_hole(const MIxBODY& box, double radius);

// Gives a body other sizes, in its place; every entity keeps its id. No changes when there is no such body, or when it
// would not have the same faces, joined in the same way.
FaceChanges resize(const MIxBODY& body, MIxExtrusion extrusion);
FaceChanges resize(const MIxBODY& body, MIxRevolution revolution);
FaceChanges resize(const MIxBODY& body, MIxRecipe former);

MIxRecipe get_recipe(const MIxBODY& body);  // by which it gets today's sizes back; that of an empty one without a body

}  // namespace mix
