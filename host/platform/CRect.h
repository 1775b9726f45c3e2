/*
 * Describes points, sizes and rectangles in whole pixels. CRect adds the arithmetic to the plain
 * RECT, and its constructor from four numbers sends each through Whole, so results of Offset,
 * Normalize and Intersect pass there too.
 */
#pragma once

#include <algorithm>
#include <cstdint>

struct POINT {
  std::int32_t x = 0, y = 0;
  constexpr bool operator==(const POINT&) const = default;
};

struct SIZE {
  std::int32_t cx = 0, cy = 0;
  constexpr bool operator==(const SIZE&) const = default;
};

struct RECT {
  std::int32_t left = 0, top = 0, right = 0, bottom = 0;
  constexpr bool operator==(const RECT&) const = default;
};

// A rectangle of pixels; right and bottom lie outside.
struct CRect : RECT {
  constexpr CRect() = default;
  constexpr CRect(const RECT& rect) : RECT(rect) {}

  // Fractions are cut off.
  template <class L, class T, class R, class B>
  constexpr CRect(L l, T t, R r, B b) : RECT{Whole(l), Whole(t), Whole(r), Whole(b)} {}

  constexpr std::int32_t Width() const { return right - left; }
  constexpr std::int32_t Height() const { return bottom - top; }
  constexpr bool IsEmpty() const { return right <= left || bottom <= top; }
  constexpr bool operator==(const CRect&) const = default;

  constexpr void Offset(std::int32_t x, std::int32_t y) { *this = CRect(left + x, top + y, right + x, bottom + y); }

  // Swaps sides that stand in the wrong order.
  constexpr void Normalize() {
    *this = CRect(std::min(left, right), std::min(top, bottom), std::max(left, right), std::max(top, bottom));
  }

  // What both have in common; all zero when that is nothing.
  constexpr CRect Intersect(const CRect& other) const {
    // For sides 0 to 10 and 20 to 30 this gives left 20 and right 10, which IsEmpty recognises.
    // Rectangles that only touch have nothing in common either.
    const CRect common(std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                       std::min(bottom, other.bottom));
    return common.IsEmpty() ? CRect() : common;
  }

 private:
  template <class N>
  static constexpr std::int32_t Whole(N number) {
    const auto value = static_cast<double>(number);
    // Only NaN differs from itself, and it becomes 0. The clamp must come before the cast, which
    // is undefined for values that do not fit.
    return value != value ? 0 : static_cast<std::int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
  }
};
