/*
 * Checks, writes and reads the description a body is built from: a kind, three sizes, an optional
 * hole, a placement and, for quads, a cage of points. IsPossible decides whether the values can
 * describe a body. Load ends with that test, so what comes out of a stream meets the same limits
 * as any other recipe. Save and Load must keep the same order of fields.
 */
#include "host/modeler/MIxRecipe.h"

#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeStream.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double c_smallest = 1e-6, c_largest = 1e9;

bool IsLength(double size) { return size > c_smallest && size < c_largest; }  // false for NaN
bool IsNear(const OlGePoint3d& p) {
  return std::abs(p.x) < c_largest && std::abs(p.y) < c_largest && std::abs(p.z) < c_largest;
}

// Comparing x cross y with z turns away mirrored placements, where the product points the other
// way. The bottom row has to match exactly.
bool IsRigid(const OlGeMatrix3d& matrix) {
  OlGePoint3d origin;
  OlGeVector3d x, y, z;
  matrix.getCoordSystem(origin, x, y, z);
  const OlGeTol tolerance(0, 1e-6);
  return IsNear(origin) && std::abs(x.length() - 1) < 1e-6 && std::abs(y.length() - 1) < 1e-6 &&
         x.crossProduct(y).isEqualTo(z, tolerance) && matrix(3, 0) == 0 && matrix(3, 1) == 0 && matrix(3, 2) == 0 &&
         matrix(3, 3) == 1;
}

template <class T>
void SaveList(const std::vector<T>& list, RSeStream& stream) {
  stream.Write(static_cast<std::uint32_t>(list.size()));
  stream.Write(list.data(), static_cast<std::uint32_t>(list.size()));
}

template <class T>
void LoadList(std::vector<T>& list, RSeStream& stream) {
  list.resize(stream.ReadCount(sizeof(T)));
  stream.Read(list.data(), static_cast<std::uint32_t>(list.size()));
}

}  // namespace

bool MIxRecipe::IsPossible() const {
  if (!IsRigid(placement) || (holeRadius != 0 && kind != Box)) return false;
  switch (kind) {
    case Empty:
      return true;
    case Box:
      // The hole must leave a wall: a box 10 by 6 takes a radius only just under 3.
      return std::all_of(sizes, sizes + 3, IsLength) &&
             (holeRadius == 0 || (IsLength(holeRadius) && 2 * holeRadius < std::min(sizes[0], sizes[1]) - c_smallest));
    case Cone:
      // All three must be positive, so a cone has a circle at both ends and no tip.
      return std::all_of(sizes, sizes + 3, IsLength);
    case Torus:
      // A ring radius of 0 makes a sphere. Any other must exceed the tube radius, or the surface
      // would meet itself.
      return IsLength(sizes[1]) && (sizes[0] == 0 || (IsLength(sizes[0]) && sizes[0] > sizes[1] + c_smallest));
    case Quads:
      // The test for emptiness comes first because max_element of an empty list gives nothing to
      // dereference.
      return !corners.empty() && corners.size() % 4 == 0 && std::all_of(points.begin(), points.end(), IsNear) &&
             *std::max_element(corners.begin(), corners.end()) < points.size();
  }
  return false;
}

void MIxRecipe::Save(RSeStream& stream) const {
  stream.Write(std::int32_t{kind});
  stream.Write(sizes, 3);
  stream.Write(holeRadius);
  stream.Write(placement);
  if (kind != Quads) return;
  SaveList(points, stream);
  SaveList(corners, stream);
  SaveList(edgeFlags, stream);
}

void MIxRecipe::Load(RSeStream& stream) {
  std::int32_t number;
  stream.Read(number);
  // Tested before the cast, so that kind never holds a value outside the enumeration.
  if (number < Empty || number > Quads) UTX_THROW_BAD_DATA();
  kind = static_cast<EKind>(number);
  stream.Read(sizes, 3);
  stream.Read(holeRadius);
  stream.Read(placement);
  if (kind == Quads) {
    LoadList(points, stream);
    LoadList(corners, stream);
    LoadList(edgeFlags, stream);
  }
  if (!IsPossible()) UTX_THROW_BAD_DATA();
}
