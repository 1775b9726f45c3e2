/*
 * Builds 4 x 4 transforms and multiplies, inverts and compares them. Rotation, mirroring and
 * scaling work out where the three axes land and hand them to setCoordSystem, which writes them as
 * columns. A centre stays fixed because the translation makes up for what the axes alone would do
 * to it. Product and inverse are gathered in local matrices, so a result may be assigned back to
 * an operand. A zero axis or a singular matrix yields the identity instead of an error.
 */
#include "host/geometry/OlGeMatrix3d.h"

#include "host/geometry/OlGePlane.h"

#include <algorithm>

OlGeMatrix3d OlGeMatrix3d::translation(const OlGeVector3d& offset) { return OlGeMatrix3d().setTranslation(offset); }

OlGeMatrix3d OlGeMatrix3d::rotation(double radians, const OlGeVector3d& axis, const OlGePoint3d& centre) {
  if (axis.isZeroLength()) return {};
  const OlGeVector3d a = axis / axis.length();
  const double c = std::cos(radians), s = std::sin(radians);
  // Rodrigues' formula: the part along the axis stays, the rest turns, counter-clockwise when the
  // axis points at the viewer.
  const OlGeVector3d part = a * (1 - c);
  OlGeMatrix3d turn;
  turn.setCoordSystem({}, OlGeVector3d(c, a.z * s, -a.y * s) + part * a.x,
                      OlGeVector3d(-a.z * s, c, a.x * s) + part * a.y, OlGeVector3d(a.y * s, -a.x * s, c) + part * a.z);
  // A quarter turn about z at centre (1, 0, 0) takes the centre to (0, 1, 0), so the translation
  // becomes (1, -1, 0) and brings it back.
  return turn.setTranslation(centre - turn * centre);
}

OlGeMatrix3d OlGeMatrix3d::mirroring(const OlGePlane& plane) {
  const OlGeVector3d& n = plane.normal();
  OlGeMatrix3d mirror;
  // The first argument is the mirror image of the world's origin. For the plane z = 3 its signed
  // distance is -3, so it lands at z = 6.
  return mirror.setCoordSystem(OlGePoint3d() - n * (2 * plane.signedDistanceTo({})),
                               OlGeVector3d::kXAxis - n * (2 * n.x), OlGeVector3d::kYAxis - n * (2 * n.y),
                               OlGeVector3d::kZAxis - n * (2 * n.z));
}

OlGeMatrix3d OlGeMatrix3d::scaling(double factor, const OlGePoint3d& centre) {
  OlGeMatrix3d scale;
  return scale.setCoordSystem(centre + centre.asVector() * -factor, OlGeVector3d::kXAxis * factor,
                              OlGeVector3d::kYAxis * factor, OlGeVector3d::kZAxis * factor);
}

OlGeMatrix3d OlGeMatrix3d::operator*(const OlGeMatrix3d& right) const {
  OlGeMatrix3d product;
  const auto& r = right.entry;
  for (int row = 0; row < 4; ++row) {
    const auto& l = entry[row];
    // Starting from 0.0 turns a sum of nothing but negative zeros into plain zero, so the stored
    // form has one zero only.
    const auto at = [&](int i) { return 0.0 + l[0] * r[0][i] + l[1] * r[1][i] + l[2] * r[2][i] + l[3] * r[3][i]; };
    const double sums[] = {at(0), at(1), at(2), at(3)};  // all before any is written, so that they go side by side
    std::copy_n(sums, 4, product.entry[row]);
  }
  return product;
}

// Gauss-Jordan with the largest pivot of each column. The last row of an affine matrix is never mixed into the others'
// axes, so it comes out exactly as it went in.
OlGeMatrix3d OlGeMatrix3d::inverse() const {
  OlGeMatrix3d left = *this, right;
  for (int column = 0; column < 4; ++column) {
    // Below this a pivot is what rounding left of a zero. The translation tells nothing about it.
    double noise = 0;
    // Taken from the untouched matrix, since left changes with each round. A column whose largest
    // entry is 1000 gets a limit of 1e-11.
    for (int row = 0; row < 4 && column < 3; ++row) noise = std::max(noise, 1e-14 * std::abs(entry[row][column]));

    int best = column;
    for (int row = column + 1; row < 4; ++row)
      if (std::abs(left(row, column)) > std::abs(left(best, column))) best = row;
    const double pivot = left(best, column);
    // Written as a negation so that a NaN pivot also ends here.
    if (!(std::abs(pivot) > noise)) return {};
    std::swap(left.entry[best], left.entry[column]);
    std::swap(right.entry[best], right.entry[column]);

    for (int i = 0; i < 4; ++i) {
      left(column, i) /= pivot;
      right(column, i) /= pivot;
    }
    for (int row = 0; row < 4; ++row) {
      // A copy, because the loop below clears this very entry on its way along the row.
      const double factor = left(row, column);
      if (row == column || factor == 0) continue;
      for (int i = 0; i < 4; ++i) {
        left(row, i) -= factor * left(column, i);
        right(row, i) -= factor * right(column, i);
      }
    }
  }
  return right;
}

// Never negative, so a mirroring gives 1 and not -1.
double OlGeMatrix3d::scale() const { return OlGeVector3d(entry[0][0], entry[1][0], entry[2][0]).length(); }

// The negated comparison makes a NaN entry unequal to everything, itself included.
bool OlGeMatrix3d::isEqualTo(const OlGeMatrix3d& other, const OlGeTol& tol) const {
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column)
      if (!(std::abs(entry[row][column] - other.entry[row][column]) <=
            (column == 3 ? tol.equalPoint() : tol.equalVector())))
        return false;
  return true;
}

OlGeMatrix3d& OlGeMatrix3d::setCoordSystem(const OlGePoint3d& origin, const OlGeVector3d& x, const OlGeVector3d& y,
                                           const OlGeVector3d& z) {
  // Overwrites the whole matrix, the last row too. The axes may have any length and need not be
  // perpendicular.
  return *this = {{{x.x, y.x, z.x, origin.x}, {x.y, y.y, z.y, origin.y}, {x.z, y.z, z.z, origin.z}, {0, 0, 0, 1}}};
}

void OlGeMatrix3d::getCoordSystem(OlGePoint3d& origin, OlGeVector3d& x, OlGeVector3d& y, OlGeVector3d& z) const {
  const auto column = [this](int i) { return OlGeVector3d(entry[0][i], entry[1][i], entry[2][i]); };
  x = column(0);
  y = column(1);
  z = column(2);
  origin = OlGePoint3d() + column(3);
}

OlGeMatrix3d& OlGeMatrix3d::setTranslation(const OlGeVector3d& offset) {
  entry[0][3] = offset.x;
  entry[1][3] = offset.y;
  entry[2][3] = offset.z;
  return *this;
}
