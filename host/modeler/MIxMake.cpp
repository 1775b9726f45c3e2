/*
 * Makes bodies from recipes and changes the hole of a box. The make functions fill in a recipe and
 * share one path, which adds it to the partition and returns the handle of the resulting body.
 * Changing a hole goes the other way: from the handle back to its shape, whose recipe is copied,
 * altered and given to the partition.
 */
#include "host/modeler/MIxMake.h"

#include "host/modeler/MIxPartition.h"
#include "host/modeler/MIxShape.h"
#include "host/modeler/mix.h"

namespace mix {
namespace {

MIxBODY Make(const RSeRef<MIxPartition>& partition, MIxRecipe recipe) {
  // A null partition or a recipe that gives no shape ends in a null handle.
  const MIxShape* shape = partition.GetTarget() ? partition->Add(std::move(recipe)) : nullptr;
  return shape ? MIxBODY(shape->HandleOf(MIxKind::Body, 0)) : MIxBODY();
}

}  // namespace

MIxBODY make_box(const RSeRef<MIxPartition>& partition, const OlGeVector3d& size, const OlGeMatrix3d& placement) {
  return Make(partition, {.kind = MIxRecipe::Box, .sizes = {size.x, size.y, size.z}, .placement = placement});
}

MIxBODY make_cone(const RSeRef<MIxPartition>& partition, double bottomRadius, double topRadius, double height,
                  const OlGeMatrix3d& placement) {
  return Make(partition, {.kind = MIxRecipe::Cone, .sizes = {bottomRadius, topRadius, height}, .placement = placement});
}

MIxBODY make_torus(const RSeRef<MIxPartition>& partition, double ringRadius, double tubeRadius,
                   const OlGeMatrix3d& placement) {
  return Make(partition, {.kind = MIxRecipe::Torus, .sizes = {ringRadius, tubeRadius}, .placement = placement});
}

MIxBODY make_quads(const RSeRef<MIxPartition>& partition, std::span<const OlGePoint3d> points,
                   std::span<const std::uint32_t> corners, const OlGeMatrix3d& placement) {
  return Make(partition, {.kind = MIxRecipe::Quads,
                          .placement = placement,
                          .points = {points.begin(), points.end()},
                          .corners = {corners.begin(), corners.end()}});
}

MIxBODY make_empty(const RSeRef<MIxPartition>& partition) { return Make(partition, {.kind = MIxRecipe::Empty}); }

FaceChanges set_hole(const MIxBODY& box, double radius) {
  const MIxFound found(box);
  if (!found.Is(MIxKind::Body) || found.shape->Recipe().kind != MIxRecipe::Box) return {};
  MIxShape& shape = *found.shape;
  const auto hole = [&] { return MIxFACE(shape.HandleOf(MIxKind::Face, 6)); };

  FaceChanges changes;
  const bool had = shape.Recipe().holeRadius > 0;
  // Taken before the change, while the recipe still has the hole.
  if (had && radius == 0) changes.deleted.push_back(hole());
  MIxRecipe recipe = shape.Recipe();
  if (recipe.holeRadius != radius) {
    recipe.holeRadius = radius;
    if (!shape.Partition()->Change(shape, std::move(recipe))) return {};
    // From radius 0 to 2, faces 0 and 1 are modified and face 6 is added; from 2 to 3, all three
    // are modified; from 3 to 0, faces 0 and 1 are modified and face 6 is deleted.
    for (std::int32_t i = 0; i < 2; ++i) changes.modified.emplace_back(shape.HandleOf(MIxKind::Face, i));
    if (radius > 0) (had ? changes.modified : changes.added).push_back(hole());
  }
  // Filled in even when the radius stays the same and nothing else is reported.
  changes.all = get_all_faces(box);
  return changes;
}

}  // namespace mix
