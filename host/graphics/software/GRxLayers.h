#pragma once

#include "host/graphics/images/GRxFrame.h"
#include "host/graphics/values/GRxFloat4.h"

#include <array>
#include <cstdint>
#include <cstring>
#include <limits>
#include <vector>

// What lets something shine through, in a few rows of a frame: each pixel shows the nearer over the farther, and of
// what lies in one plane the later. It comes farthest first, as far as whole triangles have such an order, and is
// blended at once. A pixel in which that order proves wrong gets a second round, which keeps all its layers and then
// sorts them.
class GRxLayers {
 public:
  void Begin(GRxFrame& frame, const CRect& pixels);
  bool BeginSecondRound();  // with the same triangles; false: not needed
  void EndSecondRound();

  // What comes next. The later it was drawn, the higher the number.
  void SetTriangle(std::uint32_t number) { m_triangle = number; }

  // In the second round only some pixels count, and what is painted there goes to Keep().
  const CRect& Pixels() const { return m_pixels; }
  bool IsSecondRound() const { return m_isSecondRound; }
  bool Narrow(RECT& pixels) const;                                                       // to such; false: has none
  GRxInt4 AreUnsorted(std::size_t pixel) const { return Reached(pixel) == c_unsorted; }  // of four

  // Which of four pixels to paint. As far as the reach, the new layer covers what is there.
  GRxInt4 Take(std::size_t pixel, GRxInt4 mask, GRxFloat4 depth, GRxFloat4 reach) {
    if (m_isSecondRound) {
      m_depth = depth, m_reach = reach;
      return mask;
    }
    const GRxInt4 isNearer = mask & (depth < Reached(pixel)), isLate = mask ^ isNearer;
    if (GRxIsAny(isLate)) GiveUp(pixel, isLate);
    SetReached(pixel, isNearer ? reach : Reached(pixel));
    return isNearer;
  }

  // The colours of the four pixels taken last, and how much each hides.
  void Keep(std::size_t pixel, GRxInt4 mask, GRxFloat4 red, GRxFloat4 green, GRxFloat4 blue, GRxFloat4 opacity);

 private:
  static constexpr float c_unsorted = -std::numeric_limits<float>::infinity();
  static constexpr std::uint32_t c_none = ~0u;

  struct Layer {
    float depth, reach;
    std::uint32_t triangle;
    std::uint32_t before;                // the pixel's layer that came before
    std::array<std::uint16_t, 4> color;  // times the opacity, which is last: highlights are brighter than white

    bool IsOver(const Layer& other) const {
      return triangle > other.triangle ? reach <= other.depth : depth < other.reach;
    }
  };

  GRxFloat4 Reached(std::size_t pixel) const {
    GRxFloat4 reached;
    std::memcpy(&reached, &m_reached[pixel - m_first], sizeof reached);
    return reached;
  }
  void SetReached(std::size_t pixel, GRxFloat4 reached) {
    std::memcpy(&m_reached[pixel - m_first], &reached, sizeof reached);
  }
  void GiveUp(std::size_t pixel, GRxInt4 mask);
  std::size_t BitWords() const { return m_frame->stride / 64 + 1; }  // of a row
  void Blend(std::size_t pixel);

  GRxFrame* m_frame = nullptr;
  CRect m_pixels;
  std::size_t m_first = 0;  // pixel of the frame that the arrays below begin with
  bool m_isSecondRound = false;

  std::vector<std::uint32_t> m_behind;      // the frame's colours before the first round
  std::vector<float> m_reached;             // by the nearest layer so far
  std::vector<std::size_t> m_unsorted;      // the first of four pixels
  std::vector<std::uint64_t> m_isUnsorted;  // the same as bits, each row from a new number on

  std::uint32_t m_triangle = 0;
  GRxFloat4 m_depth{}, m_reach{};
  std::vector<Layer> m_layers;
  std::vector<std::uint32_t> m_last;   // layer of each pixel
  std::vector<const Layer*> m_sorted;  // those of one pixel, the nearest first
};
