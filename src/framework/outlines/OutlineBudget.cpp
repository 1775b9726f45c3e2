/*
 * Keeps one allowance per thread, refilled by the outermost budget and shared by nested ones.
 */
#include "framework/outlines/OutlineBudget.h"

namespace {

constinit thread_local std::int32_t t_budgets = 0;
constinit thread_local std::int64_t t_left = 0;

}  // namespace

OutlineBudget::OutlineBudget() {
  if (t_budgets++ == 0) t_left = c_whole;
}

OutlineBudget::~OutlineBudget() { --t_budgets; }

bool OutlineBudget::Spend(std::int64_t points) {
  // With 10 left, spending 16 succeeds and leaves -6; only the next call fails.
  if (t_left <= 0) return false;
  t_left -= points;
  return true;
}

std::int64_t OutlineBudget::Left() const { return t_left; }

std::int64_t OutlineBudget::Affordable(std::int64_t costOfOne) const {
  return std::max<std::int64_t>(t_left / costOfOne, 1);
}
