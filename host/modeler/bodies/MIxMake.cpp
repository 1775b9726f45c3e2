/*
 * Makes bodies from recipes and changes them in place, telling which faces a change touched. Each
 * maker fills in a recipe and hands it to Make, where the partition checks, numbers and owns the
 * shape, and the caller gets a handle. A change finds the shape behind a handle, makes a second
 * one from the new recipe and lets the partition's Change put it in the place of the first, so
 * that handles stay good. A refused change gives an empty FaceChanges and leaves the body as it
 * was.
 */
#include "host/modeler/bodies/MIxMake.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/MIxShape.h"
#include "host/modeler/bodies/mix.h"
#include "host/modeler/shapes/MIxPatchBorder.h"

#include <algorithm>
#include <array>

namespace mix {
namespace {

// Add answers null when the recipe gives no good shape or the ids run out. That and an empty
// partition reference both end in a null handle.
MIxBODY Make(const RSeRef<MIxPartition>& partition, MIxRecipe recipe) {
  const MIxShape* shape = partition.GetTarget() ? partition->Add(std::move(recipe)) : nullptr;
  return shape ? MIxBODY(shape->HandleOf(MIxKind::Body, 0)) : MIxBODY();
}

void MakeCounterClockwise(std::vector<OlGePoint2d>& polygon) {
  // Corners A B C D become A D C B: the first stays, so that side numbers still count from the
  // same corner.
  if (MIxIsClockwise(polygon)) std::reverse(polygon.begin() + 1, polygon.end());
}

// The outline is turned before a shape is made of it, for making and resizing alike: side i
// becomes a numbered face, and both must number the sides the same way.
MIxRecipe RecipeOf(MIxExtrusion extrusion, const OlGeMatrix3d& placement = {}) {
  MakeCounterClockwise(extrusion.outline);
  return {.kind = MIxRecipe::Extrusion, .placement = placement, .extrusion = std::move(extrusion)};
}

MIxRecipe RecipeOf(MIxRevolution revolution, const OlGeMatrix3d& placement = {}) {
  MakeCounterClockwise(revolution.profile);
  return {.kind = MIxRecipe::Revolution, .placement = placement, .revolution = std::move(revolution)};
}

bool AreJoinedAlike(const MIxShape& a, const MIxShape& b) {
  const auto joinsTheSame = [](const MIxShape::Edge& one, const MIxShape::Edge& other) {
    return one.start == other.start && one.end == other.end;
  };
  // Ids follow from the position in these lists, so equal lists mean that each id still names the
  // same thing. An outline with one more corner already fails at the number of faces.
  return a.faces.size() == b.faces.size() && std::ranges::equal(a.edges, b.edges, joinsTheSame) &&
         a.vertices.size() == b.vertices.size() && a.coedges == b.coedges;
}

// Lines, circles and cubics are told by their ends and two points between them.
bool HaveSameCurve(const MIxShape::Edge& a, const MIxShape::Edge& b) {
  // The distance must be exactly 0, as any shift moves the points of the mesh. The steps count
  // too: the same circle in more steps has other points.
  return a.fewestSteps == b.fewestSteps && std::ranges::all_of(std::array{0.0, 0.25, 0.5, 1.0}, [&](double t) {
           return a.curve->evalPoint(t).distanceTo(b.curve->evalPoint(t)) == 0;
         });
}

// Of balls and rings, which have no edges: two points tell both radii.
bool HaveSameSurface(const MIxShape::Face& a, const MIxShape::Face& b) {
  return std::ranges::all_of(std::array{OlGePoint2d(0, 0), OlGePoint2d(1, 1)}, [&](const OlGePoint2d& uv) {
    return a.surface->At(uv).position.distanceTo(b.surface->At(uv).position) == 0;
  });
}

// Also those that stay as they are, but whose edges take other steps from now on.
std::vector<MIxFACE> FacesThatDiffer(const MIxShape& before, const MIxShape& after) {
  // Indexes both shapes with the same numbers, so AreJoinedAlike must have held. Faces with loops
  // are judged by their edges alone, further down.
  std::vector<bool> differs(before.faces.size());
  for (std::size_t i = 0; i < differs.size(); ++i)
    differs[i] = before.faces[i].loops.empty() && !HaveSameSurface(before.faces[i], after.faces[i]);
  for (const MIxShape::Coedge& coedge : before.coedges) {
    const MIxShape::Edge &was = before.edges[coedge.edge], &is = after.edges[coedge.edge];
    // An edge takes its steps from its leader. A circle that stays as it is gets other points when
    // the larger circle it follows changes.
    if (!HaveSameCurve(was, is) || !HaveSameCurve(before.edges[was.leader], after.edges[is.leader]) ||
        before.EdgeFlags(coedge.edge) != after.EdgeFlags(coedge.edge))
      differs[coedge.face] = true;
  }
  // A freeform border takes the steps of the finer of its two faces, and their normals lean towards each other there.
  const std::vector<bool> ownDiffers = differs;
  // Reads the copy and writes the original, so that a change spreads to direct neighbours and no
  // further. With patches 0, 1, 2 in a row and only 0 changed, 1 is marked and 2 is not.
  for (const MIxShape::Edge& edge : before.edges) {
    if (edge.curve->type() != MIxPatchBorder::c_type || edge.coedges[1] < 0) continue;
    const std::int32_t a = before.coedges[edge.coedges[0]].face, b = before.coedges[edge.coedges[1]].face;
    if (ownDiffers[a] || ownDiffers[b]) differs[a] = differs[b] = true;
  }
  // Handles of the old shape will do, since Change passes its block starts on to the new one.
  std::vector<MIxFACE> faces;
  for (std::int32_t i = 0; i < std::ssize(differs); ++i)
    if (differs[i]) faces.emplace_back(before.HandleOf(MIxKind::Face, i));
  return faces;
}

FaceChanges Resize(const MIxBODY& body, MIxRecipe recipe) {
  const MIxFound found(body);
  if (!found.Is(MIxKind::Body) || found.shape->Recipe().kind != recipe.kind) return {};
  MIxShape& shape = *found.shape;
  // A resize does not move the body: whatever placement came with the recipe gives way to the
  // present one.
  recipe.placement = shape.Recipe().placement;
  MIxShape resized(shape.Partition(), std::move(recipe));
  if (!resized.IsGood()) return {};
  // Quads are only counted by the constructor, and the comparisons below need their edges and
  // faces. For other kinds this does nothing.
  resized.Build();
  if (!AreJoinedAlike(shape, resized)) return {};

  FaceChanges changes;
  // The lists are filled while the old shape still exists, as Change overwrites it.
  changes.all = get_all_faces(body);
  changes.modified = FacesThatDiffer(shape, resized);
  return shape.Partition()->Change(shape, std::move(resized)) ? changes : FaceChanges();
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
  // Points and corners are copied into the recipe, so the spans need to last for this call only.
  return Make(partition, {.kind = MIxRecipe::Quads,
                          .placement = placement,
                          .points = {points.begin(), points.end()},
                          .corners = {corners.begin(), corners.end()}});
}

MIxBODY make_extrusion(const RSeRef<MIxPartition>& partition, MIxExtrusion extrusion, const OlGeMatrix3d& placement) {
  return Make(partition, RecipeOf(std::move(extrusion), placement));
}

MIxBODY make_revolution(const RSeRef<MIxPartition>& partition, MIxRevolution revolution,
                        const OlGeMatrix3d& placement) {
  return Make(partition, RecipeOf(std::move(revolution), placement));
}

MIxBODY make_empty(const RSeRef<MIxPartition>& partition) { return Make(partition, {.kind = MIxRecipe::Empty}); }

FaceChanges set_hole(const MIxBODY& box, double radius) {
  const MIxFound found(box);
  if (!found.Is(MIxKind::Body) || found.shape->Recipe().kind != MIxRecipe::Box) return {};
  MIxShape& shape = *found.shape;
  // A box has faces 0 to 5, so its hole is face 6, the first of the second block. For a new hole
  // this must be called after Change, which gives that block its ids.
  const auto hole = [&] { return MIxFACE(shape.HandleOf(MIxKind::Face, 6)); };

  FaceChanges changes;
  const bool had = shape.Recipe().holeRadius > 0;
  if (had && radius == 0) changes.deleted.push_back(hole());
  MIxRecipe recipe = shape.Recipe();
  // With the same radius as before, nothing is rebuilt and the answer holds just the list of all
  // faces.
  if (recipe.holeRadius != radius) {
    recipe.holeRadius = radius;
    if (!shape.Partition()->Change(shape, {shape.Partition(), std::move(recipe)})) return {};
    // Bottom and top carry the circles of the hole; the four sides keep their edges.
    for (std::int32_t i = 0; i < 2; ++i) changes.modified.emplace_back(shape.HandleOf(MIxKind::Face, i));
    if (radius > 0) (had ? changes.modified : changes.added).push_back(hole());
  }
  changes.all = get_all_faces(box);
  return changes;
}

FaceChanges resize(const MIxBODY& body, MIxExtrusion extrusion) { return Resize(body, RecipeOf(std::move(extrusion))); }
FaceChanges resize(const MIxBODY& body, MIxRevolution revolution) {
  return Resize(body, RecipeOf(std::move(revolution)));
}
// Goes past RecipeOf, so its polygons are taken as they run. A former box recipe cannot bring back
// or remove a hole: 7 faces against 6 are not joined alike.
FaceChanges resize(const MIxBODY& body, MIxRecipe former) { return Resize(body, std::move(former)); }

MIxRecipe get_recipe(const MIxBODY& body) {
  const MIxFound found(body);
  return found.Is(MIxKind::Body) ? found.shape->Recipe() : MIxRecipe();
}

}  // namespace mix
