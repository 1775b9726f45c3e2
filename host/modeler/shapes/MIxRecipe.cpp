/*
 * Checks, stores and restores the description of a body. Save and Load both go through
 * VisitOwnFields, so each kind's fields are written and read in one order; changing that order
 * changes what is stored. Load reads the kind first, as the rest depends on it, and ends with
 * IsPossible.
 */
#include "host/modeler/shapes/MIxRecipe.h"

#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeStream.h"

#include <algorithm>
#include <cmath>

template <>
inline constexpr bool RSeIsPlainData<MIxHole> = true;  // x, y, radius

namespace {

bool IsNear(const OlGePoint3d& p) {
  constexpr double c_largest = MIxRecipe::c_largest;
  return std::abs(p.x) < c_largest && std::abs(p.y) < c_largest && std::abs(p.z) < c_largest;
}

bool IsRigid(const OlGeMatrix3d& matrix) {
  OlGePoint3d origin;
  OlGeVector3d x, y, z;
  matrix.getCoordSystem(origin, x, y, z);
  const OlGeTol tolerance(0, 1e-6);
  // The cross product refuses a mirrored placement: with z turned over, x cross y still gives the
  // old z.
  return IsNear(origin) && std::abs(x.length() - 1) < 1e-6 && std::abs(y.length() - 1) < 1e-6 &&
         x.crossProduct(y).isEqualTo(z, tolerance) && matrix(3, 0) == 0 && matrix(3, 1) == 0 && matrix(3, 2) == 0 &&
         matrix(3, 3) == 1;
}

template <class T>
void SaveField(const std::vector<T>& list, RSeStream& stream) {
  // The count goes first, so that LoadField can size the list before it reads.
  stream.Write(static_cast<std::uint32_t>(list.size()));
  stream.Write(list.data(), static_cast<std::uint32_t>(list.size()));
}
void SaveField(double number, RSeStream& stream) { stream.Write(number); }

template <class T>
void LoadField(std::vector<T>& list, RSeStream& stream) {
  list.resize(stream.ReadCount(sizeof(T)));
  stream.Read(list.data(), static_cast<std::uint32_t>(list.size()));
}
void LoadField(double& number, RSeStream& stream) { stream.Read(number); }

// What is stored of some kinds alone.
template <class Recipe, class Visit>
void VisitOwnFields(Recipe& recipe, Visit visit) {
  auto& extrusion = recipe.extrusion;
  if (recipe.kind == MIxRecipe::Quads) visit(recipe.points, recipe.corners, recipe.edgeFlags);
  if (recipe.kind == MIxRecipe::Extrusion)
    visit(extrusion.outline, extrusion.height, extrusion.holes, extrusion.crossHoles, extrusion.stud);
  if (recipe.kind == MIxRecipe::Revolution) visit(recipe.revolution.profile, recipe.revolution.holes);
}

}  // namespace

bool MIxRecipe::IsPossible() const {
  if (!IsRigid(placement) || (holeRadius != 0 && kind != Box)) return false;
  switch (kind) {
    case Empty:
      return true;
    case Box:
      // The hole must leave some wall: in a box of 10 by 6 its radius has to stay just under 3.
      return std::all_of(sizes, sizes + 3, IsLength) &&
             (holeRadius == 0 || (IsLength(holeRadius) && 2 * holeRadius < std::min(sizes[0], sizes[1]) - c_smallest));
    case Cone:
      return std::all_of(sizes, sizes + 3, IsLength);
    case Torus:
      // A ring radius of 0 makes a sphere. Otherwise the ring must exceed the tube, or the tube
      // would reach the axis: 5 and 5 is refused.
      return IsLength(sizes[1]) && (sizes[0] == 0 || (IsLength(sizes[0]) && sizes[0] > sizes[1] + c_smallest));
    case Quads:
      // Empty lists are ruled out first, since max_element would return an end that must not be
      // read.
      return !corners.empty() && corners.size() % 4 == 0 && std::all_of(points.begin(), points.end(), IsNear) &&
             *std::max_element(corners.begin(), corners.end()) < points.size();
    case Extrusion:
      return extrusion.IsPossible();
    case Revolution:
      return revolution.IsPossible();
  }
  return false;
}

void MIxRecipe::Save(RSeStream& stream) const {
  stream.Write(std::int32_t{kind});
  stream.Write(sizes, 3);
  stream.Write(holeRadius);
  stream.Write(placement);
  VisitOwnFields(*this, [&](const auto&... fields) { (SaveField(fields, stream), ...); });
}

void MIxRecipe::Load(RSeStream& stream) {
  std::int32_t number;
  stream.Read(number);
  // Checked before the cast, because the kind decides which fields are read next.
  if (number < Empty || number > Revolution) UTX_THROW_BAD_DATA();
  kind = static_cast<EKind>(number);
  stream.Read(sizes, 3);
  stream.Read(holeRadius);
  stream.Read(placement);
  VisitOwnFields(*this, [&](auto&... fields) { (LoadField(fields, stream), ...); });
  // By now the fields are overwritten, so after a throw the recipe holds what was read.
  if (!IsPossible()) UTX_THROW_BAD_DATA();
}
