#pragma once

// How far points and vectors may lie apart and still count as equal.
class OlGeTol {
 public:
  constexpr OlGeTol(double equalPoint, double equalVector) : m_equalPoint(equalPoint), m_equalVector(equalVector) {}

  constexpr double equalPoint() const { return m_equalPoint; }
  constexpr double equalVector() const { return m_equalVector; }

 private:
  double m_equalPoint;
  double m_equalVector;
};

// Points allow for geometry that went through single precision; vectors are tight, so that the cross product of
// two short chords does not count as zero.
struct OlGeContext {
  [[gnu::visibility("default")]] static inline constinit OlGeTol gTol{1e-6, 1e-10};  // one for all libraries
};
