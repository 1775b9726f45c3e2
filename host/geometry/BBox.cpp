/*
 * Sets, joins and transforms axis-aligned boxes. Extend and TransformedBy deal with empty boxes
 * first, since their reversed bounds are no coordinates to calculate with.
 */
#include "host/geometry/BBox.h"

void BBox::Set(const OlGePoint3d& a, const OlGePoint3d& b) {
  min = {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
  max = {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}

void BBox::Extend(const BBox& other) {
  if (other.IsEmpty()) return;
  // Copying rather than widening drops whatever y and z bounds an empty box may still hold, as x
  // alone makes it empty.
  if (IsEmpty()) *this = other;
  else Widen(other.min, other.max);
}

BBox BBox::TransformedBy(const OlGeMatrix3d& matrix) const {
  if (IsEmpty()) return *this;
  BBox box;
  if (matrix(3, 0) == 0 && matrix(3, 1) == 0 && matrix(3, 2) == 0 && matrix(3, 3) == 1) {
    // Without a projection each term of a coordinate has its least and its most by itself.
    const auto along = [&](const double(&row)[4], double& least, double& most) {
      const OlGeVector3d a(row[0] * min.x, row[1] * min.y, row[2] * min.z);
      const OlGeVector3d b(row[0] * max.x, row[1] * max.y, row[2] * max.z);
      // A negative factor swaps the ends: -2 on an x from 1 to 3 gives -2 and -6, so the least
      // comes from the maximum.
      least = std::min(a.x, b.x) + std::min(a.y, b.y) + std::min(a.z, b.z) + row[3];
      most = std::max(a.x, b.x) + std::max(a.y, b.y) + std::max(a.z, b.z) + row[3];
    };
    along(matrix.entry[0], box.min.x, box.max.x);
    along(matrix.entry[1], box.min.y, box.max.y);
    along(matrix.entry[2], box.min.z, box.max.z);
    return box;
  }
  // The bits of the number choose the corner: 5 takes the maximum x, the minimum y and the maximum
  // z.
  for (int corner = 0; corner < 8; ++corner)
    box.Extend(matrix *
               OlGePoint3d(corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y, corner & 4 ? max.z : min.z));
  return box;
}
