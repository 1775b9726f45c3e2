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
// blended at once. Pixels in which that order proves wrong get a second round, some rows at a time: it takes the
// nearest first, sorts those layers that can be seen, and blends them in the end.
class GRxLayers {
 public:
  void Begin(GRxFrame& frame, const CRect& pixels);
  bool BeginSecondRound();  // of some rows, with all triangles again, the nearest first; false: none is left to do
  void EndSecondRound();

  // What comes next. The later it was drawn, the higher the number.
  void SetTriangle(std::uint32_t number) {
    m_triangle = number;
    if (m_layers.size() > c_manyLayers && m_pixels.Height() > 1) StartWithFewerRows();
  }

  // In the second round only some pixels count, and what is painted there goes to Keep().
  const CRect& Pixels() const { return m_pixels; }
  bool IsSecondRound() const { return m_isSecondRound; }
  bool Narrow(RECT& pixels) const;  // to such; false: has none
  GRxInt4 AreUnsorted(std::size_t pixel) const { return At(m_reached, pixel) == c_unsorted; }  // of four

  // Which of four pixels to paint. As far as the reach, the new layer covers what is there.
  GRxInt4 Take(std::size_t pixel, GRxInt4 mask, GRxFloat4 depth, GRxFloat4 reach) {
    if (m_isSecondRound) {
      m_depth = depth, m_reach = reach;
      return mask & ((At(m_light, pixel) >= c_leastLight) | (reach <= At(m_farthest, pixel)));
    }
    const GRxInt4 isNearer = mask & (depth < At(m_reached, pixel)), isLate = mask ^ isNearer;
    if (GRxIsAny(isLate)) GiveUp(pixel, isLate);
    Set(m_reached, pixel, isNearer ? reach : At(m_reached, pixel));
    return isNearer;
  }

  // The colours of the four pixels taken last, and how much each hides.
  void Keep(std::size_t pixel, GRxInt4 mask, GRxFloat4 red, GRxFloat4 green, GRxFloat4 blue, GRxFloat4 opacity);

 private:
  static constexpr float c_unsorted = -std::numeric_limits<float>::infinity();
  static constexpr float c_leastLight = 1e-3f;          // what lies behind layers that let less through can't be seen
  static constexpr std::size_t c_manyLayers = 200'000;  // at a time: more take much memory
  static constexpr std::uint32_t c_none = ~0u;

  struct Layer {
    float depth, reach;
    std::uint32_t triangle;
    std::uint32_t next;                  // nearer one of the same pixel
    std::array<std::uint16_t, 4> color;  // times the opacity, which is last: highlights are brighter than white

    bool IsOver(const Layer& other) const {
      return triangle > other.triangle ? reach <= other.depth : depth < other.reach;
    }
  };

  GRxFloat4 At(const std::vector<float>& values, std::size_t pixel) const {
    GRxFloat4 four;
    std::memcpy(&four, &values[pixel - m_first], sizeof four);
    return four;
  }
  void Set(std::vector<float>& values, std::size_t pixel, GRxFloat4 four) {
    std::memcpy(&values[pixel - m_first], &four, sizeof four);
  }

  void GiveUp(std::size_t pixel, GRxInt4 mask);
  void MarkUnsorted();
  template <class F>
  void ForEachUnsorted(F f) const;  // of the rows that are painted
  void StartWithFewerRows();
  void Blend(std::size_t pixel);

  std::size_t BitWords() const { return m_frame->stride / 64 + 1; }  // of a row
  std::size_t BitsOf(std::int32_t y) const { return (y - m_band.top) * BitWords(); }

  GRxFrame* m_frame = nullptr;
  CRect m_band, m_pixels;   // all, and those that are painted
  std::size_t m_first = 0;  // pixel of the frame that the arrays below begin with
  std::uint32_t m_triangle = 0;

  std::vector<std::uint32_t> m_behind;  // the frame's colours before the first round
  std::vector<float> m_reached;         // by the nearest layer so far
  std::vector<std::size_t> m_unsorted;  // the first of four pixels

  bool m_isSecondRound = false;
  std::int32_t m_rows = 100;                // at a time; follows from what the last ones took
  std::vector<std::uint64_t> m_isUnsorted;  // a bit a pixel, each row from a new number on
  GRxFloat4 m_depth{}, m_reach{};           // of the four pixels taken last
  std::vector<Layer> m_layers;
  std::vector<std::uint32_t> m_last;  // the farthest layer of each pixel,
  std::vector<float> m_farthest;      // its depth,
  std::vector<float> m_light;         // and what share comes through all layers
};
