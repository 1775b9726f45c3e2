#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"

#include <array>

// The common border of two patches: a cubic through four control points.
class MIxPatchBorder : public OlGeCurve3d {
 public:
  static constexpr std::int32_t c_type = 9;  // never stored

  // What decides how many steps a border takes. All borders of a mesh share it, so that every patch is a regular grid.
  struct Measure {
    double bend = 0;    // largest second derivative
    double turn = 0;    // in degrees from one end to the other
    double length = 0;  // of the control polygon

    void Include(const Measure& other);
  };

  explicit MIxPatchBorder(const std::array<OlGePoint3d, 4>& controls) : m_controls(controls) {}

  const std::array<OlGePoint3d, 4>& Controls() const { return m_controls; }
  Measure OwnMeasure() const;
  BBox Box() const;
  void SetMeasure(const Measure& measure) { m_measure = measure; }

  // The tangent planes of the two patches differ a little along it, though they should not.
  bool IsUneven() const { return m_isUneven; }
  void SetUneven(bool uneven) { m_isUneven = uneven; }

  std::int32_t type() const override { return c_type; }
  OlGeCurve3d* copy() const override { return new MIxPatchBorder(*this); }
  void transformBy(const OlGeMatrix3d& matrix) override;
  OlGePoint3d evalPoint(double t) const override;
  std::int32_t segmentsFor(double chordTolerance, double maxAngleDegrees, double maxLength) const override;

 private:
  std::array<OlGePoint3d, 4> m_controls;
  Measure m_measure;
  bool m_isUneven = false;
};
