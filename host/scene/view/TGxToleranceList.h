#pragma once

#include <cstdint>
#include <vector>

// Tolerances of levels of detail, in the order added: fractions of the body's diagonal.
class TGxToleranceList {
 public:
  void Clear() { m_tolerances.clear(); }
  void Add(double tolerance) { m_tolerances.push_back(tolerance); }
  std::int32_t Size() const { return static_cast<std::int32_t>(m_tolerances.size()); }
  double operator[](std::int32_t index) const { return m_tolerances[index]; }

  // For a body that fills the view, a small one and a far one. The finest comes first: closer views derive theirs from
  // it.
  void SetStandard() { m_tolerances = {0.0008, 0.005, 0.03}; }

  // The first entry that is at most `factor` times as large or small; -1 without one.
  std::int32_t FindApproximateEntry(double tolerance, double factor) const {
    for (std::int32_t i = 0; i < Size(); ++i) {
      if (m_tolerances[i] <= tolerance * factor && tolerance <= m_tolerances[i] * factor) return i;
    }
    return -1;
  }

 private:
  std::vector<double> m_tolerances;
};
