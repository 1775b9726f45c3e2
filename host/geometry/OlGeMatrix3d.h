#pragma once

#include "host/geometry/OlGePoint3d.h"

class OlGePlane;

// A 4 x 4 transform of column vectors: world = matrix * point, A * B applies B first, column 3 is the translation.
// The sixteen doubles row by row are also the stored and dumped form. Products and inverses of affine matrices keep
// entry[3][3] at exactly 1.0.
struct OlGeMatrix3d {
  double entry[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

  static const OlGeMatrix3d kIdentity;

  static OlGeMatrix3d translation(const OlGeVector3d& offset);
  static OlGeMatrix3d rotation(double radians, const OlGeVector3d& axis, const OlGePoint3d& centre = {});
  static OlGeMatrix3d mirroring(const OlGePlane& plane);
  static OlGeMatrix3d scaling(double factor, const OlGePoint3d& centre = {});

  constexpr double operator()(int row, int column) const { return entry[row][column]; }
  constexpr double& operator()(int row, int column) { return entry[row][column]; }

  OlGeMatrix3d operator*(const OlGeMatrix3d& right) const;
  OlGePoint3d operator*(const OlGePoint3d& point) const;  // divides by w where the matrix is a projection
  OlGeVector3d operator*(const OlGeVector3d& vector) const;

  // The identity for a singular matrix.
  OlGeMatrix3d inverse() const;

  // The uniform factor: the length of the first column.
  double scale() const;

  // Entry by entry, the translation within the point tolerance, the rest within the vector tolerance.
  bool isEqualTo(const OlGeMatrix3d& other, const OlGeTol& tol = OlGeContext::gTol) const;
  bool operator==(const OlGeMatrix3d& other) const { return isEqualTo(other); }

  OlGeMatrix3d& setCoordSystem(const OlGePoint3d& origin, const OlGeVector3d& x, const OlGeVector3d& y,
                               const OlGeVector3d& z);
  void getCoordSystem(OlGePoint3d& origin, OlGeVector3d& x, OlGeVector3d& y, OlGeVector3d& z) const;
  OlGeMatrix3d& setTranslation(const OlGeVector3d& offset);
  OlGeVector3d translation() const { return {entry[0][3], entry[1][3], entry[2][3]}; }
};

inline constexpr OlGeMatrix3d OlGeMatrix3d::kIdentity{};

// Inline, since all geometry passes through them.
inline OlGePoint3d OlGeMatrix3d::operator*(const OlGePoint3d& p) const {
  const auto along = [&](const double(&r)[4]) { return r[0] * p.x + r[1] * p.y + r[2] * p.z + r[3]; };
  const double w = along(entry[3]);
  const OlGePoint3d moved(along(entry[0]), along(entry[1]), along(entry[2]));
  return w == 1 || w == 0 ? moved : OlGePoint3d(moved.x / w, moved.y / w, moved.z / w);
}

inline OlGeVector3d OlGeMatrix3d::operator*(const OlGeVector3d& v) const {
  const auto along = [&](const double(&r)[4]) { return r[0] * v.x + r[1] * v.y + r[2] * v.z; };
  return {along(entry[0]), along(entry[1]), along(entry[2])};
}

inline OlGePoint3d& OlGePoint3d::transformBy(const OlGeMatrix3d& matrix) { return *this = matrix * *this; }
inline OlGeVector3d& OlGeVector3d::transformBy(const OlGeMatrix3d& matrix) { return *this = matrix * *this; }
