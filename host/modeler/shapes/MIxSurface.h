#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePoint2d.h"

#include <array>
#include <cstdint>

// What faces lie on. A surface answers two questions; normals, handedness and curvatures follow from the first.
class MIxSurface {
 public:
  enum EKind { Plane, Cone, Torus, Patch };  // a cylinder is a cone, a sphere a torus without a ring

  struct Point {
    OlGePoint3d position;
    OlGeVector3d du, dv, duu, duv, dvv;  // derivatives
  };
  struct Curvatures {
    OlGeVector3d direction1;
    double first, second;  // positive where the surface bends away from its own normal
  };

  virtual ~MIxSurface() = default;
  virtual EKind Kind() const = 0;
  virtual Point At(const OlGePoint2d& uv) const = 0;
  virtual OlGePoint2d ParamOf(const OlGePoint3d& point) const = 0;  // of the nearest surface point

  // Whether du x dv runs against the surface's own normal, which points away from axis, centre or tube.
  virtual bool IsLeftHanded() const { return false; }
  virtual void ExtendBox(BBox&) const {}  // by what reaches beyond the face's edges

  OlGeVector3d NormalAt(const OlGePoint2d& uv) const { return NormalAt(uv, At(uv)); }  // its own, of length 1
  OlGeVector3d NormalAt(const OlGePoint2d& uv, const Point& there) const;              // for a point already evaluated
  Curvatures CurvaturesAt(const OlGePoint2d& uv) const;

 private:
  OlGeVector3d NormalOf(const Point& point) const;  // zero at a pole
};

class MIxPlane : public MIxSurface {
 public:
  MIxPlane(const OlGePoint3d& origin, const OlGeVector3d& x, const OlGeVector3d& y)
      : m_origin(origin), m_x(x), m_y(y) {}

  EKind Kind() const override { return Plane; }
  Point At(const OlGePoint2d& uv) const override;
  OlGePoint2d ParamOf(const OlGePoint3d& point) const override;
  OlGeVector3d Normal() const { return m_x.crossProduct(m_y); }

 private:
  OlGePoint3d m_origin;
  OlGeVector3d m_x, m_y;
};

// Half the size of the box of a circle with these axes.
OlGeVector3d MIxReachOfCircle(const OlGeVector3d& u, const OlGeVector3d& v);

// A place for surfaces with an axis: z.
struct MIxFrame {
  OlGePoint3d origin;
  OlGeVector3d x, y, z;

  explicit MIxFrame(const OlGeMatrix3d& placement) { placement.getCoordSystem(origin, x, y, z); }
  OlGeVector3d Around(double angle) const { return x * std::cos(angle) + y * std::sin(angle); }
};

// A cylinder or cone between two circles. u runs from 0 to 1 along the axis, v is the angle about it.
class MIxCone : public MIxSurface {
 public:
  MIxCone(const MIxFrame& frame, double bottomRadius, double topRadius, double height)
      : m_frame(frame), m_radius(bottomRadius), m_growth(topRadius - bottomRadius), m_height(height) {}

  EKind Kind() const override { return Cone; }
  Point At(const OlGePoint2d& uv) const override;
  OlGePoint2d ParamOf(const OlGePoint3d& point) const override;
  bool IsLeftHanded() const override { return true; }

  const MIxFrame& Frame() const { return m_frame; }
  double Radius() const { return m_radius; }
  double Slant() const { return std::hypot(m_growth, m_height); }
  double HalfAngle() const { return std::atan2(std::abs(m_growth), m_height); }

 private:
  MIxFrame m_frame;
  double m_radius, m_growth, m_height;
};

// u is the angle about the axis, v about the tube; of a sphere longitude and latitude.
class MIxTorus : public MIxSurface {
 public:
  MIxTorus(const MIxFrame& frame, double ringRadius, double tubeRadius)
      : m_frame(frame), m_ring(ringRadius), m_tube(tubeRadius) {}

  EKind Kind() const override { return Torus; }
  Point At(const OlGePoint2d& uv) const override;
  OlGePoint2d ParamOf(const OlGePoint3d& point) const override;
  void ExtendBox(BBox& box) const override;

  const MIxFrame& Frame() const { return m_frame; }
  double RingRadius() const { return m_ring; }
  double TubeRadius() const { return m_tube; }
  bool IsSphere() const { return m_ring == 0; }

 private:
  MIxFrame m_frame;
  double m_ring, m_tube;
};

// A bicubic patch; u and v run from 0 to 1.
class MIxPatch : public MIxSurface {
 public:
  using Net = std::array<std::array<OlGePoint3d, 4>, 4>;  // control points, [along u][along v]

  explicit MIxPatch(const Net& net);

  EKind Kind() const override { return Patch; }
  Point At(const OlGePoint2d& uv) const override;
  OlGePoint2d ParamOf(const OlGePoint3d& point) const override;
  void ExtendBox(BBox& box) const override { box.Extend(m_box); }

  // How strongly it curves out of its tangent planes: a cell of the parameters of width h strays by no more than an
  // eighth of h squared times this.
  double Bend() const { return m_bend; }

 private:
  Net m_net;
  double m_bend = 0;
  BBox m_box;
};
