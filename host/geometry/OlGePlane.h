#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePoint2d.h"

#include <cstdint>
#include <span>
#include <vector>

class OlGeLine3d;

// An infinite plane: origin and unit normal; the xy plane by default.
class OlGePlane {
 public:
  OlGePlane() = default;
  OlGePlane(const OlGePoint3d& origin, const OlGeVector3d& normal) { set(origin, normal); }

  void set(const OlGePoint3d& origin, const OlGeVector3d& normal);
  const OlGePoint3d& origin() const { return m_origin; }
  const OlGeVector3d& normal() const { return m_normal; }

  // Unit axes with u x v = normal. They follow from the normal alone, so two planes of one normal agree, and are
  // parallel to the world's axes where the normal is.
  void getCoordSystem(OlGePoint3d& origin, OlGeVector3d& u, OlGeVector3d& v) const;

  double signedDistanceTo(const OlGePoint3d& point) const { return (point - m_origin).dotProduct(m_normal); }
  OlGePoint3d closestPointTo(const OlGePoint3d& point) const { return point - m_normal * signedDistanceTo(point); }
  OlGePlane& transformBy(const OlGeMatrix3d& matrix);

  // Both answer false when parallel.
  bool intersectWith(const OlGePlane& plane, OlGeLine3d& line) const;
  bool intersectWith(const OlGeLine3d& line, OlGePoint3d& point) const;

 private:
  OlGePoint3d m_origin;
  OlGeVector3d m_normal = OlGeVector3d::kZAxis;
};

// A parallelogram from an origin and two edges.
class OlGeBoundedPlane {
 public:
  OlGeBoundedPlane() = default;
  OlGeBoundedPlane(const OlGePoint3d& origin, const OlGeVector3d& edge1, const OlGeVector3d& edge2) {
    set(origin, edge1, edge2);
  }

  void set(const OlGePoint3d& origin, const OlGeVector3d& edge1, const OlGeVector3d& edge2);
  const OlGePoint3d& origin() const { return m_origin; }

  // False for a line that is parallel or passes outside.
  bool intersectWith(const OlGeLine3d& line, OlGePoint3d& point, const OlGeTol& tol = OlGeContext::gTol) const;

 private:
  OlGePoint3d m_origin;
  OlGeVector3d m_edge1, m_edge2;
};
