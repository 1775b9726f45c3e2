#include "host/geometry/BBox.h"

void BBox::Set(const OlGePoint3d& a, const OlGePoint3d& b) {
  min = {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
  max = {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}

void BBox::Extend(const BBox& other) {
  if (other.IsEmpty()) return;
  if (IsEmpty()) *this = other;
  else Widen(other.min, other.max);
}

BBox BBox::TransformedBy(const OlGeMatrix3d& matrix) const {
  if (IsEmpty()) return *this;
  BBox box;
  for (int corner = 0; corner < 8; ++corner)
    box.Extend(matrix *
               OlGePoint3d(corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y, corner & 4 ? max.z : min.z));
  return box;
}
