/*
 * Evaluates a cubic Bézier curve and works out how finely to divide it. The step count of the
 * border does not come from its own shape but from the measures set for the patches on both sides,
 * which must be there before segmentsFor is called. Taking the larger of each value gives both
 * patches the same division along the border.
 */
#include "host/modeler/shapes/MIxPatchBorder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

void MIxPatchBorder::Measure::Include(const Measure& other) {
  bend = std::max(bend, other.bend);
  turn = std::max(turn, other.turn);
  length = std::max(length, other.length);
}

std::int32_t MIxPatchBorder::Measure::StepsFor(double chordTolerance, double maxAngleDegrees, double maxLength) const {
  constexpr double c_most = 256;  // a patch is the square of it
  double steps = 1;
  // A chord over one of n steps strays by at most bend / (8 n²), solved here for n: bend 8 and
  // tolerance 0.01 give 10 steps. A limit of zero or less is ignored.
  if (chordTolerance > 0) steps = std::max(steps, std::sqrt(bend / (8 * chordTolerance)));
  if (maxAngleDegrees > 0) steps = std::max(steps, turn / maxAngleDegrees);
  if (maxLength > 0) steps = std::max(steps, length / maxLength);
  // The small deduction keeps a rounding error from turning 10 steps into 11.
  return static_cast<std::int32_t>(std::ceil(std::min(steps, c_most) - 1e-9));
}

MIxPatchBorder::Measure MIxPatchBorder::OwnMeasure() const {
  Measure own;
  OlGeVector3d previous;
  for (int i = 0; i < 3; ++i) {
    const OlGeVector3d leg = m_controls[i + 1] - m_controls[i];
    own.length += leg.length();
    if (i > 0) {
      // The second derivative runs linearly between its two end values, so the larger of those is
      // the maximum.
      own.bend = std::max(own.bend, 6 * (leg - previous).length());
      own.turn += std::atan2(previous.crossProduct(leg).length(), previous.dotProduct(leg)) * 180 / std::numbers::pi;
    }
    previous = leg;
  }
  return own;
}

BBox MIxPatchBorder::Box() const {
  // Between the points of a polygon the curve bulges by no more than an eighth of its second derivative there.
  constexpr int c_steps = 4;
  // With four steps this is bend / 128.
  const double bulge = OwnMeasure().bend / (8 * c_steps * c_steps);
  const OlGeVector3d margin(bulge, bulge, bulge);
  BBox box;
  for (int i = 0; i <= c_steps; ++i) {
    const OlGePoint3d point = evalPoint(double(i) / c_steps);
    box.Extend(BBox(point - margin, point + margin));
  }
  return box;
}

void MIxPatchBorder::transformBy(const OlGeMatrix3d& matrix) {
  for (OlGePoint3d& control : m_controls) control.transformBy(matrix);
}

OlGePoint3d MIxPatchBorder::evalPoint(double t) const {
  const double s = 1 - t;
  const OlGeVector3d sum = m_controls[0].asVector() * (s * s * s) + m_controls[1].asVector() * (3 * s * s * t) +
                           m_controls[2].asVector() * (3 * s * t * t) + m_controls[3].asVector() * (t * t * t);
  return OlGePoint3d() + sum;
}

std::int32_t MIxPatchBorder::segmentsFor(double chordTolerance, double maxAngleDegrees, double maxLength) const {
  Measure both = m_beside[0];
  both.Include(m_beside[1]);
  return both.StepsFor(chordTolerance, maxAngleDegrees, maxLength);
}
