/*
 * Finds the longest stretch of a matrix from the dot products of its transformed axes. Products
 * collects these on construction and leaves the origin out, so moving has no effect.
 * OlGeMostStretch() first asks whether all directions stretch alike, and only otherwise solves for
 * the largest eigenvalue, whose root is the answer.
 */
#include "host/geometry/OlGeStretch.h"

#include "host/geometry/OlGeMatrix3d.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double c_rounding = 1e-9;

// The products of what the matrix makes of the three axes. Its eigenvalues are the squares of the stretches.
struct Products {
  double xx, yy, zz, xy, yz, zx;

  explicit Products(const OlGeMatrix3d& matrix) {
    OlGePoint3d origin;
    OlGeVector3d x, y, z;
    matrix.getCoordSystem(origin, x, y, z);
    xx = x.dotProduct(x), yy = y.dotProduct(y), zz = z.dotProduct(z);
    xy = x.dotProduct(y), yz = y.dotProduct(z), zx = z.dotProduct(x);
  }

  bool AreEven() const {
    const auto isSmall = [this](double difference) { return std::abs(difference) <= c_rounding * xx; };
    return isSmall(yy - xx) && isSmall(zz - xx) && isSmall(xy) && isSmall(yz) && isSmall(zx);
  }

  // By the trigonometric solution for symmetric matrices.
  double LargestEigenvalue() const {
    const double mean = (xx + yy + zz) / 3, a = xx - mean, b = yy - mean, c = zz - mean;
    const double spread = std::sqrt((a * a + b * b + c * c + 2 * (xy * xy + yz * yz + zx * zx)) / 6);
    const double determinant = a * (b * c - yz * yz) - xy * (xy * c - yz * zx) + zx * (xy * yz - b * zx);
    // Rounding may push the quotient just past 1, where acos gives no number. The spread is 0 only
    // for even products, so AreEven() has to be asked first. Stretches of 2, 1 and 1 give mean 2,
    // spread 1, cosine 1 and thus the eigenvalue 4.
    const double cosine = std::clamp(determinant / (2 * spread * spread * spread), -1.0, 1.0);
    return mean + 2 * spread * std::cos(std::acos(cosine) / 3);
  }
};

}  // namespace

double OlGeMostStretch(const OlGeMatrix3d& matrix) {
  const Products products(matrix);
  if (!products.AreEven()) return std::sqrt(products.LargestEigenvalue());
  return std::abs(products.xx - 1) <= c_rounding ? 1 : std::sqrt(products.xx);
}

bool OlGeStretchesEvenly(const OlGeMatrix3d& matrix) { return Products(matrix).AreEven(); }
