#pragma once

#include "host/graphics/values/GRxFloat4.h"

#include <bit>

// What a pixel keeps beside a depth, so that a face hides just what lies behind it.
//
// A face is a plane: two numbers tell how its depth changes with a pixel to the right and one down. A mark, which is a
// line, a dot or a text, mostly runs beside the middle of its pixel: the same two tell how far to the right and down.
// So where the mark runs, the plane is deeper than in the middle by the sum of their products. There the two are
// compared, whichever comes first.
template <class Float, class Int>  // of a pixel, or of four
struct GRxAsideOf {
  Float right{}, down{};
  Float room{};  // of a face: so far before what it shows it may lie. In pixels, as these are wide

  // What to add to a face's depth before it is compared with that of a mark, with some room for rounding. Round faces
  // bend away from their planes: up to their outline by as much again.
  static Float Between(const GRxAsideOf& face, const GRxAsideOf& mark, Float pixelDepth) {
    const Float right = face.right * mark.right, down = face.down * mark.down, size = Size(right) + Size(down);
    return right + down + (Size(face.right) + Size(face.down) + pixelDepth) * c_rounded +
           (face.room > 0 ? size + face.room * pixelDepth : size / 64);
  }
  static constexpr float c_rounded = 1.0f / 32;  // pixels, as points of parts are that lie far from their origin

  // A frame keeps 14 bits of each of the first two numbers, and of the room four: what lies between 1, 1.5, 2, 3, 4 and
  // so on is rounded up. All four are set for a mark.
  static Int IsMark(Int packed) { return (packed & c_last) == c_last; }
  static GRxAsideOf From(Int packed) {
    const auto number = [](Int bits) { return std::bit_cast<Float>(bits & ~c_lost); };
    const Int last = packed & c_last;
    return {number(packed), number(packed << 14), std::bit_cast<Float>(last > 0 ? (last + c_noRoom) << 22 : Int{})};
  }
  Int Packed(bool isMark) const {
    const auto rounded = [](Float number) { return (std::bit_cast<Int>(number) + c_lost / 2) & ~c_lost; };
    Int last = ((std::bit_cast<Int>(room) + ((1 << 22) - 1)) >> 22) - c_noRoom;
    last = last > 0 ? last : room > 0 ? Int{} + 1 : Int{};
    last = last < c_last ? last : Int{} + (c_last - 1);
    return rounded(right) | (rounded(down) >> 14 & c_lost & ~c_last) | (isMark ? Int{} + c_last : last);
  }

 private:
  static Float Size(Float number) { return number < 0 ? -number : number; }

  static constexpr std::int32_t c_last = 15, c_lost = (1 << 18) - 1;
  static constexpr std::int32_t c_noRoom = 2 * 125 - 1;  // a quarter of a pixel is the least
};

using GRxAside = GRxAsideOf<float, std::int32_t>;
using GRxAside4 = GRxAsideOf<GRxFloat4, GRxInt4>;
