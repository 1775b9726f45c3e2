#pragma once

#include "host/geometry/OlGeMatrix3d.h"

#include <cstdint>

// A curve over a parameter t from 0 to 1. Whoever holds a curve by pointer deletes it through the virtual destructor.
class OlGeCurve3d {
 public:
  // Stored with the curve, so never renumbered.
  enum EType : std::int32_t { Line = 1, LineSeg = 2, CircArc = 3, External = 54 };

  virtual ~OlGeCurve3d() = default;
  virtual std::int32_t type() const = 0;
  virtual OlGeCurve3d* copy() const = 0;
  virtual void transformBy(const OlGeMatrix3d& matrix) = 0;  // any affine matrix
  virtual OlGePoint3d evalPoint(double t) const = 0;

  // How many equal steps of t keep all three limits; a limit of 0 is none.
  virtual std::int32_t segmentsFor(double chordTolerance, double maxAngleDegrees, double maxLength) const = 0;
};

// What lines have in common: a point on them and a direction, not normalised.
class OlGeLinearEnt3d : public OlGeCurve3d {
 public:
  OlGeVector3d direction() const { return m_direction; }
  OlGePoint3d pointOnLine() const { return m_point; }
  void transformBy(const OlGeMatrix3d& matrix) override;
  OlGePoint3d evalPoint(double t) const override { return m_point + m_direction * t; }

 protected:
  OlGeLinearEnt3d(const OlGePoint3d& point, const OlGeVector3d& direction) : m_point(point), m_direction(direction) {}

  OlGePoint3d m_point;
  OlGeVector3d m_direction;
};

// An infinite line.
class OlGeLine3d : public OlGeLinearEnt3d {
 public:
  OlGeLine3d() : OlGeLinearEnt3d({}, OlGeVector3d::kXAxis) {}
  OlGeLine3d(const OlGePoint3d& point, const OlGeVector3d& direction) : OlGeLinearEnt3d(point, direction) {}
  OlGeLine3d(const OlGePoint3d& from, const OlGePoint3d& to) : OlGeLinearEnt3d(from, to - from) {}

  OlGePoint3d closestPointTo(const OlGePoint3d& point) const;
  double distanceTo(const OlGePoint3d& point) const { return closestPointTo(point).distanceTo(point); }

  // False when parallel, or farther apart than the tolerance.
  bool intersectWith(const OlGeLine3d& line, OlGePoint3d& point, const OlGeTol& tol = OlGeContext::gTol) const;

  std::int32_t type() const override { return Line; }
  OlGeCurve3d* copy() const override { return new OlGeLine3d(*this); }
  std::int32_t segmentsFor(double, double, double) const override { return 1; }
};

class OlGeLineSeg3d : public OlGeLinearEnt3d {
 public:
  OlGeLineSeg3d() : OlGeLinearEnt3d({}, {}) {}
  OlGeLineSeg3d(const OlGePoint3d& start, const OlGePoint3d& end) : OlGeLinearEnt3d(start, end - start) {}

  void set(const OlGePoint3d& start, const OlGePoint3d& end) { *this = OlGeLineSeg3d(start, end); }
  OlGePoint3d startPoint() const { return m_point; }
  OlGePoint3d endPoint() const { return m_point + m_direction; }

  std::int32_t type() const override { return LineSeg; }
  OlGeCurve3d* copy() const override { return new OlGeLineSeg3d(*this); }
  std::int32_t segmentsFor(double chordTolerance, double maxAngleDegrees, double maxLength) const override;
};

// An arc: centre + cos(angle) * u + sin(angle) * v. Two free axis vectors keep it closed under affine transforms.
class OlGeCircArc3d : public OlGeCurve3d {
 public:
  OlGeCircArc3d(const OlGePoint3d& centre, const OlGeVector3d& u, const OlGeVector3d& v, double startAngle,
                double endAngle)
      : m_centre(centre), m_u(u), m_v(v), m_startAngle(startAngle), m_endAngle(endAngle) {}

  // The arc from the first point over the second to the third, or the full circle through them. Points on one line
  // give radius 0 at the second.
  OlGeCircArc3d(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c, bool fullCircle = false);

  OlGePoint3d center() const { return m_centre; }
  OlGeVector3d axisU() const { return m_u; }
  OlGeVector3d axisV() const { return m_v; }
  double startAngle() const { return m_startAngle; }
  double endAngle() const { return m_endAngle; }
  double radius() const { return m_u.length(); }

  std::int32_t type() const override { return CircArc; }
  OlGeCurve3d* copy() const override { return new OlGeCircArc3d(*this); }
  void transformBy(const OlGeMatrix3d& matrix) override;
  OlGePoint3d evalPoint(double t) const override;
  std::int32_t segmentsFor(double chordTolerance, double maxAngleDegrees, double maxLength) const override;

 private:
  OlGePoint3d m_centre;
  OlGeVector3d m_u, m_v;
  double m_startAngle, m_endAngle;
};

// How many equal steps an arc of this radius and angle needs: at least 4 a turn; a limit of 0 is none.
std::int32_t ArcSegments(double radius, double angle, double chordTolerance, double maxAngleDegrees, double maxLength);

// A curve whose geometry lies elsewhere; old documents hold some.
class OlGeExternalCurve3d : public OlGeCurve3d {
 public:
  std::int32_t type() const override { return External; }
  OlGeCurve3d* copy() const override { return new OlGeExternalCurve3d(*this); }
  void transformBy(const OlGeMatrix3d&) override {}
  OlGePoint3d evalPoint(double) const override { return {}; }
  std::int32_t segmentsFor(double, double, double) const override { return 1; }
};
