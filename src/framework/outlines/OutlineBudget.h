#pragma once

#include <algorithm>
#include <cstdint>

// Bounds what it costs to draw or measure one outline with all that it shows, whatever the counts of its patterns are.
// Budgets nest: all on one thread spend from the outermost.
class OutlineBudget {
 public:
  static constexpr std::int64_t c_whole = 8'000'000;  // in points of lines
  static constexpr std::int64_t c_visit = 16;         // of an outline, an occurrence or a wire

  OutlineBudget();
  ~OutlineBudget();
  OutlineBudget(const OutlineBudget&) = delete;
  OutlineBudget& operator=(const OutlineBudget&) = delete;

  bool Spend(std::int64_t points = c_visit);  // false when nothing was left

  // Calls f with the numbers from first to last. Where the budget does not reach, with as many as it allows, evenly
  // spread, so that the picture still shows how far they go. The first tells what each of them costs.
  template <class F>
  void Spread(std::uint32_t first, std::uint32_t last, F f) {
    const std::int64_t before = Left();
    if (first > last || !Spend()) return;
    f(first);
    const std::int64_t distance = last - first, steps = std::min(distance, Affordable(before - Left()));
    for (std::int64_t i = 1; i <= steps && Spend(); ++i) f(static_cast<std::uint32_t>(first + distance * i / steps));
  }

 private:
  std::int64_t Left() const;
  std::int64_t Affordable(std::int64_t costOfOne) const;  // at least one, which may go beyond the budget
};
