#pragma once

#include "host/graphics/values/GRxFloat4.h"

#include <bit>
#include <cstdint>
#include <limits>

// How far behind a round face marks show, in samples square to it: as a rule, and where it or they are coarse.
struct GRxRoomBehindRound {
  float usual = 1, ofCoarse = 1;
};

// What a pixel keeps beside a depth, so that a face hides just what lies behind it.
//
// A face is a plane: two numbers tell how its depth changes with a pixel to the right and one down. A mark, which is a
// line, a dot or a text, mostly runs beside the middle of its pixel: the same two tell how far to the right and down.
// So where the mark runs, the plane is deeper than in the middle by the sum of their products. There the two are
// compared, whichever comes first.
template <class Float, class Int>  // of a pixel, or of four
struct GRxAsideOf {
  Float right{}, down{};
  Float forward{};  // by so many depth priorities a face came nearer, c_mostForward at most
  Int bend{};       // of what it stands for; c_coarse where it lies farther beside that than usual

  static constexpr std::int32_t c_mostForward = 8;
  static constexpr std::int32_t c_straight = 0, c_round = 1, c_coarse = 2;

  // How deep it is, where the mark runs, what a sample measures there, and what a depth priority does.
  struct Depths {
    Float sample, priority;
    GRxRoomBehindRound room;
  };

  // What to add to a face's depth before it is compared with that of a mark, with some room for rounding. Marks lie on
  // a face that came forward as on one that did not. The facets of a round one and the pieces of a line lie a little
  // beside what they stand for. And that bends away from a facet: up to its outline by as much again as this is deeper,
  // and somewhat more.
  static Float Between(const GRxAsideOf& face, const GRxAsideOf& mark, const Depths& depths) {
    const Float right = face.right * mark.right, down = face.down * mark.down, size = Size(right) + Size(down);
    const Float behind = Size(face.right) + Size(face.down) + depths.sample;  // by a sample, square to it, at most;
    const Float squares = face.right * face.right + face.down * face.down + depths.sample * depths.sample;  // truly
    const Float beside = ((face.bend | mark.bend) & c_coarse) != 0 ? behind * depths.room.ofCoarse
                                                                   : SquareRoot(squares) * depths.room.usual;
    const Float ofFacet = beside + size / 2, ofBend = size * c_bend;
    return right + down + behind * c_rounded + face.forward * depths.priority +
           (face.bend != 0 ? (ofFacet > ofBend ? ofFacet : ofBend) : size / 64);
  }

  // The same for two marks. In one place the later one shows, but for a depth priority, however small the picture is.
  static Float BetweenMarks(const Depths& depths) {
    const Float rounded = depths.sample * c_rounded, half = depths.priority / 2;
    return rounded < half ? rounded : half;
  }

  // A frame keeps 14 bits of each of the first two numbers, two of the third, as 2, 4 or 8, and two of the bend. The
  // last two are set for a mark, which has its bend in place of the third number.
  static Int IsMark(Int packed) { return (packed & c_mark) == c_mark; }
  static GRxAsideOf From(Int packed) {
    const auto number = [](Int bits) { return std::bit_cast<Float>(bits & ~c_lost); };
    const Int bend = packed & c_mark, forward = packed >> 2 & c_mark;
    return {number(packed), number(packed << 14),
            std::bit_cast<Float>(forward > 0 ? (forward + c_notForward) << 23 : Int{}),
            bend == c_mark ? forward : bend};
  }
  Int Packed(bool isMark) const {
    const auto rounded = [](Float number) { return (std::bit_cast<Int>(number) + c_lost / 2) & ~c_lost; };
    const Int steps = ((std::bit_cast<Int>(forward) + ((1 << 23) - 1)) >> 23) - c_notForward;
    const Int last = (forward > 0 ? (steps > 0 ? steps : Int{} + 1) : Int{}) << 2 | bend;
    return rounded(right) | (rounded(down) >> 14 & c_lost & ~c_last) | (isMark ? bend << 2 | c_mark : last);
  }

 private:
  static Float Size(Float number) { return std::bit_cast<Float>(std::bit_cast<Int>(number) & ~c_sign); }

  static constexpr float c_rounded = 1.0f / 32;  // samples, as points of parts are that lie far from their origin
  static constexpr float c_bend = 1.25f;
  static constexpr std::int32_t c_last = 15, c_mark = 3, c_lost = (1 << 18) - 1;
  static constexpr std::int32_t c_sign = std::numeric_limits<std::int32_t>::min();
  static constexpr std::int32_t c_notForward = 127;  // the exponent of 1
};

using GRxAside = GRxAsideOf<float, std::int32_t>;
using GRxAside4 = GRxAsideOf<GRxFloat4, GRxInt4>;
