#pragma once

#include <limits>

// The number without its fraction, or the nearest that the type holds; 0 for what is no number.
template <class Whole>
Whole Saturated(double number) {
  using Limits = std::numeric_limits<Whole>;
  if (number >= static_cast<double>(Limits::max())) return Limits::max();
  if (number <= static_cast<double>(Limits::min())) return Limits::min();
  return number == number ? static_cast<Whole>(number) : 0;
}
