#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"

#include <array>

// The common border of two patches: a cubic through four control points.
class MIxPatchBorder : public OlGeCurve3d {
 public:
  static constexpr std::int32_t c_type = 9;  // never stored

  // What decides how many steps a patch takes each way: it and its four borders. A border takes those of the finer of
  // its two patches.
  struct Measure {
    double bend = 0;    // largest second derivative
    double turn = 0;    // in degrees from one end to the other
    double length = 0;  // of the control polygon

    void Include(const Measure& other);
    std::int32_t StepsFor(double chordTolerance, double maxAngleDegrees, double maxLength) const;
  };

  explicit MIxPatchBorder(const std::array<OlGePoint3d, 4>& controls) : m_controls(controls) {}

  const std::array<OlGePoint3d, 4>& Controls() const { return m_controls; }
  Measure OwnMeasure() const;
  BBox Box() const;

  // Of the patch that runs with the border, or against it.
  const Measure& MeasureBeside(bool against) const { return m_beside[against]; }
  void SetMeasureBeside(bool against, const Measure& measure) { m_beside[against] = measure; }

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
  Measure m_beside[2];
  bool m_isUneven = false;
};
