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
  Float forward{};  // by so many depth priorities a face came nearer, c_mostForward at most
  Int isRound{};    // whether it stands for a surface that is

  static constexpr std::int32_t c_mostForward = 8;

  // How deep it is, where the mark runs, what a sample measures there, and what a depth priority does.
  struct Depths {
    Float sample, priority;
    float samplesOfPixel;  // of the device, each way
  };

  // What to add to a face's depth before it is compared with that of a mark, with some room for rounding. Marks lie on
  // a face that came forward as on one that did not. The facets of a round one may lie a pixel beside what they stand
  // for, which bends away from them: up to its outline by as much again as they are deeper, and somewhat more.
  static Float Between(const GRxAsideOf& face, const GRxAsideOf& mark, const Depths& depths) {
    const Float right = face.right * mark.right, down = face.down * mark.down, size = Size(right) + Size(down);
    const Float behind = Size(face.right) + Size(face.down) + depths.sample;  // by a sample, square to the face
    const Float ofFacet = behind * depths.samplesOfPixel, ofBend = size * c_bend;
    return right + down + behind * c_rounded + face.forward * depths.priority +
           (face.isRound != 0 ? (ofFacet > ofBend ? ofFacet : ofBend) : size / 64);
  }

  // The same for two marks. In one place the later one shows, but for a depth priority, however small the picture is.
  static Float BetweenMarks(const Depths& depths) {
    const Float rounded = depths.sample * c_rounded, half = depths.priority / 2;
    return rounded < half ? rounded : half;
  }

  // A frame keeps 14 bits of each of the first two numbers, three of the third, as 1.5, 2, 3, 4, 6 or 8, and one of the
  // last. All four are set for a mark.
  static Int IsMark(Int packed) { return (packed & c_last) == c_last; }
  static GRxAsideOf From(Int packed) {
    const auto number = [](Int bits) { return std::bit_cast<Float>(bits & ~c_lost); };
    const Int forward = packed >> 1 & c_last >> 1;
    return {number(packed), number(packed << 14),
            std::bit_cast<Float>(forward > 0 ? (forward + c_notForward) << 22 : Int{}), packed & 1};
  }
  Int Packed(bool isMark) const {
    const auto rounded = [](Float number) { return (std::bit_cast<Int>(number) + c_lost / 2) & ~c_lost; };
    const Int steps = ((std::bit_cast<Int>(forward) + ((1 << 22) - 1)) >> 22) - c_notForward;
    const Int last = (forward > 0 ? (steps > 0 ? steps : Int{} + 1) : Int{}) << 1 | isRound;
    return rounded(right) | (rounded(down) >> 14 & c_lost & ~c_last) | (isMark ? Int{} + c_last : last);
  }

 private:
  static Float Size(Float number) { return number < 0 ? -number : number; }

  static constexpr float c_rounded = 1.0f / 32;  // samples, as points of parts are that lie far from their origin
  static constexpr float c_bend = 1.25f;
  static constexpr std::int32_t c_last = 15, c_lost = (1 << 18) - 1;
  static constexpr std::int32_t c_notForward = 2 * 127;  // 1.5 is the least
};

using GRxAside = GRxAsideOf<float, std::int32_t>;
using GRxAside4 = GRxAsideOf<GRxFloat4, GRxInt4>;
