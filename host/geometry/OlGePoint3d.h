/*
 * Vectors and points in space with their arithmetic and comparisons. The two are separate types so
 * that a matrix can move points while it only turns and scales vectors: subtracting points gives a
 * vector, and adding a vector to a point gives a point. Lengths, distances and equality all come
 * down to dotProduct, and the comparisons then apply the vector or the point tolerance.
 */
#pragma once

#include "host/geometry/OlGeTol.h"

#include <cmath>

// Only declared, because the matrix header includes this one.
struct OlGeMatrix3d;

// == and != of points and vectors compare within OlGeContext::gTol.
struct OlGeVector3d {
  double x = 0, y = 0, z = 0;

  constexpr OlGeVector3d() = default;
  constexpr OlGeVector3d(double x, double y, double z) : x(x), y(y), z(z) {}
  static const OlGeVector3d kXAxis, kYAxis, kZAxis;

  constexpr OlGeVector3d operator+(const OlGeVector3d& v) const { return {x + v.x, y + v.y, z + v.z}; }
  constexpr OlGeVector3d operator-(const OlGeVector3d& v) const { return {x - v.x, y - v.y, z - v.z}; }
  constexpr OlGeVector3d operator-() const { return {-x, -y, -z}; }
  constexpr OlGeVector3d operator*(double s) const { return {x * s, y * s, z * s}; }
  constexpr OlGeVector3d operator/(double s) const { return {x / s, y / s, z / s}; }
  friend constexpr OlGeVector3d operator*(double s, const OlGeVector3d& v) { return v * s; }
  // The sum is complete before it is assigned, so a vector may be added to itself.
  OlGeVector3d& operator+=(const OlGeVector3d& v) { return *this = *this + v; }
  OlGeVector3d& operator-=(const OlGeVector3d& v) { return *this = *this - v; }
  OlGeVector3d& operator*=(double s) { return *this = *this * s; }

  constexpr double dotProduct(const OlGeVector3d& v) const { return x * v.x + y * v.y + z * v.z; }
  // Right-handed: x cross y is z, and swapping the factors flips the sign. The length is that of
  // both vectors multiplied by the sine between them.
  constexpr OlGeVector3d crossProduct(const OlGeVector3d& v) const {
    return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
  }
  double length() const { return std::sqrt(dotProduct(*this)); }

  // The limit itself still counts as zero. The default tolerance is read from gTol at each call.
  bool isZeroLength(const OlGeTol& tol = OlGeContext::gTol) const { return length() <= tol.equalVector(); }
  bool isEqualTo(const OlGeVector3d& v, const OlGeTol& tol = OlGeContext::gTol) const {
    return (*this - v).length() <= tol.equalVector();
  }
  // Equality within a tolerance is not transitive: a may equal b and b equal c while a and c
  // differ. It does not suit hashing or sorted keys.
  bool operator==(const OlGeVector3d& v) const { return isEqualTo(v); }
  bool isParallelTo(const OlGeVector3d& v, const OlGeTol& tol = OlGeContext::gTol) const;  // either way round
  bool isPerpendicularTo(const OlGeVector3d& v, const OlGeTol& tol = OlGeContext::gTol) const;

  // A zero vector stays as it is.
  OlGeVector3d& normalize(const OlGeTol& tol = OlGeContext::gTol);

  // Without the matrix's translation.
  OlGeVector3d& transformBy(const OlGeMatrix3d& matrix);

  // The rotation about the axis that turns this vector onto the other. A zero axis means "choose one"; a zero vector
  // on either side gives the identity.
  OlGeMatrix3d rotateTo(const OlGeVector3d& to, const OlGeVector3d& axis) const;
};

// Defined after the struct, since a type is incomplete inside its own body and cannot hold a
// constexpr object of itself there.
inline constexpr OlGeVector3d OlGeVector3d::kXAxis{1, 0, 0};
inline constexpr OlGeVector3d OlGeVector3d::kYAxis{0, 1, 0};
inline constexpr OlGeVector3d OlGeVector3d::kZAxis{0, 0, 1};

struct OlGePoint3d {
  double x = 0, y = 0, z = 0;

  constexpr OlGePoint3d() = default;
  constexpr OlGePoint3d(double x, double y, double z) : x(x), y(y), z(z) {}
  static const OlGePoint3d kOrigin;

  constexpr OlGeVector3d operator-(const OlGePoint3d& p) const { return {x - p.x, y - p.y, z - p.z}; }
  constexpr OlGePoint3d operator+(const OlGeVector3d& v) const { return {x + v.x, y + v.y, z + v.z}; }
  constexpr OlGePoint3d operator-(const OlGeVector3d& v) const { return {x - v.x, y - v.y, z - v.z}; }
  // The offset from the world's origin. Transforming the result leaves out the translation, unlike
  // transforming the point.
  constexpr OlGeVector3d asVector() const { return {x, y, z}; }
  void Set(double newX, double newY, double newZ) { *this = {newX, newY, newZ}; }

  double distanceTo(const OlGePoint3d& p) const { return (*this - p).length(); }
  bool isEqualTo(const OlGePoint3d& p, const OlGeTol& tol = OlGeContext::gTol) const {
    // The point tolerance, not the vector tolerance that comparing the two as vectors would use.
    return distanceTo(p) <= tol.equalPoint();
  }
  bool operator==(const OlGePoint3d& p) const { return isEqualTo(p); }

  // Defined inline in OlGeMatrix3d.h, which callers must include. It applies the translation and,
  // for a projection, the division by w.
  OlGePoint3d& transformBy(const OlGeMatrix3d& matrix);
};

inline constexpr OlGePoint3d OlGePoint3d::kOrigin{};
