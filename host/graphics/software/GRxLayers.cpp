/*
 * Blends see-through layers into a band of a frame. Begin() saves the colours behind them, and the
 * first round gives up pixels whose layers come out of order. For these BeginSecondRound() picks
 * some rows, Keep() gathers their layers in linked lists from the farthest to the nearest, and
 * EndSecondRound() blends each list over the saved colours. Between those two the caller must
 * paint all triangles again, and repeat this until BeginSecondRound() returns false.
 */
#include "host/graphics/software/GRxLayers.h"

#include <algorithm>
#include <bit>

void GRxLayers::Begin(GRxFrame& frame, const CRect& pixels) {
  m_frame = &frame;
  m_isSecondRound = false;
  m_unsorted.clear();
  m_layers.clear();
  m_band = m_pixels = pixels;
  m_first = m_frame->At(0, pixels.top);
  // The arrays hold whole rows from column 0 on, so the index of a pixel in the frame less m_first
  // is its index here.
  const std::size_t count = m_frame->At(0, pixels.Height());
  m_behind.resize(count);
  m_reached.resize(count);
  m_last.resize(count);
  m_farthest.resize(count);
  m_light.resize(count);
  for (std::int32_t y = 0; y < pixels.Height(); ++y) {
    const std::size_t first = m_frame->At(pixels.left, y), width = pixels.Width();
    std::copy_n(&m_frame->colors[m_first + first], width, &m_behind[first]);
    std::fill_n(&m_reached[first], width, std::numeric_limits<float>::infinity());
  }
}

void GRxLayers::GiveUp(std::size_t pixel, GRxInt4 mask) {
  const GRxFloat4 reached = At(m_reached, pixel);
  // No depth is less than minus infinity, so a pixel once given up takes nothing more in the first
  // round. Four pixels are noted again only if another of them fails.
  if (GRxIsAny(mask & (reached != c_unsorted))) m_unsorted.push_back(pixel);
  Set(m_reached, pixel, mask ? Splat(c_unsorted) : reached);
}

bool GRxLayers::BeginSecondRound() {
  if (m_unsorted.empty()) return false;
  if (!m_isSecondRound) MarkUnsorted();
  m_layers.clear();
  bool isAny = false;
  // Passes over rows in which no pixel was given up, and makes the lists ready only for pixels
  // that need them.
  while (!isAny && m_pixels.bottom < m_band.bottom) {
    m_pixels.top = m_pixels.bottom;
    m_pixels.bottom = std::min(m_pixels.top + m_rows, m_band.bottom);
    ForEachUnsorted([&](std::size_t pixel) {
      m_last[pixel - m_first] = c_none, m_farthest[pixel - m_first] = -1, m_light[pixel - m_first] = 1;
      isAny = true;
    });
  }
  return isAny;
}

void GRxLayers::MarkUnsorted() {
  m_isSecondRound = true;
  // An empty range at the top of the band, from where BeginSecondRound() moves on.
  m_pixels.bottom = m_pixels.top;
  m_isUnsorted.assign(m_band.Height() * BitWords(), 0);
  for (const std::size_t first : m_unsorted) {
    const auto y = static_cast<std::int32_t>(first / m_frame->stride),
               x = static_cast<std::int32_t>(first % m_frame->stride);
    for (std::int32_t i = x; i < std::min(x + 4, m_band.right); ++i) {
      // Perhaps only some of the four were given up. Where they were noted twice, the same bit is
      // just set again.
      if (m_reached[m_frame->At(i, y) - m_first] == c_unsorted)
        m_isUnsorted[BitsOf(y) + i / 64] |= std::uint64_t{1} << i % 64;
    }
  }
}

template <class F>
void GRxLayers::ForEachUnsorted(F f) const {
  for (std::int32_t y = m_pixels.top; y < m_pixels.bottom; ++y) {
    for (std::size_t i = 0; i < BitWords(); ++i) {
      // Each step clears the lowest bit: 0b1010 gives pixels 1 and 3 of the word.
      for (std::uint64_t bits = m_isUnsorted[BitsOf(y) + i]; bits != 0; bits &= bits - 1)
        f(m_frame->At(static_cast<std::int32_t>(i * 64) + std::countr_zero(bits), y));
    }
  }
}

void GRxLayers::StartWithFewerRows() {
  // Half of at least two rows, so it is not 0. With the bottom back at the top, EndSecondRound()
  // blends nothing and the next BeginSecondRound() takes the same rows up again.
  m_rows = m_pixels.Height() / 2;
  m_pixels.bottom = m_pixels.top;  // what else comes is in vain
}

bool GRxLayers::Narrow(RECT& pixels) const {
  const std::int32_t first = pixels.left / 64, last = (pixels.right - 1) / 64;
  RECT found{pixels.right, pixels.bottom, pixels.left, pixels.top};
  for (std::int32_t y = pixels.top; y < pixels.bottom; ++y) {
    const std::uint64_t* const row = &m_isUnsorted[BitsOf(y)];
    for (std::int32_t i = first; i <= last; ++i) {
      std::uint64_t bits = row[i];
      // Drops the columns outside: a left of 70 clears bits 0 to 5 of word 1, and a right of 130
      // leaves bits 0 and 1 of word 2.
      if (i == first) bits &= ~std::uint64_t{0} << pixels.left % 64;
      if (i == last) bits &= ~std::uint64_t{0} >> (63 - (pixels.right - 1) % 64);
      if (bits == 0) continue;
      found = {std::min(found.left, i * 64 + std::countr_zero(bits)), std::min(found.top, y),
               std::max(found.right, i * 64 + 64 - std::countl_zero(bits)), y + 1};
    }
  }
  pixels = found;
  return found.left < found.right;
}

void GRxLayers::Keep(std::size_t pixel, GRxInt4 mask, GRxFloat4 red, GRxFloat4 green, GRxFloat4 blue,
                     GRxFloat4 opacity) {
  opacity = Clamped(opacity, 0, 1);
  const GRxFloat4 light = At(m_light, pixel), farthest = At(m_farthest, pixel);
  // Ten layers that each hide half leave 0.00098 of the light. That is below c_leastLight, so
  // Take() then refuses what lies behind them all.
  Set(m_light, pixel, mask ? light * (1 - opacity) : light);
  Set(m_farthest, pixel, (mask & (m_depth > farthest)) ? m_depth : farthest);

  const auto packed = [](GRxFloat4 share) {
    return __builtin_convertvector(Clamped(share, 0, 1) * 65535.0f + 0.5f, GRxInt4);
  };
  const std::array colors{packed(red * opacity), packed(green * opacity), packed(blue * opacity), packed(opacity)};
  for (int i = 0; i < 4; ++i) {
    if (!mask[i]) continue;
    Layer layer{m_depth[i], m_reach[i], m_triangle, c_none, {}};
    for (int k = 0; k < 4; ++k) layer.color[k] = static_cast<std::uint16_t>(colors[k][i]);
    // Goes from the farthest layer towards the nearer ones while the new one is over them. Between
    // depths 0.9 and 0.5 one of 0.7 usually stops at the second and is put before it.
    std::uint32_t* place = &m_last[pixel - m_first + i];
    while (*place != c_none && layer.IsOver(m_layers[*place])) place = &m_layers[*place].next;
    layer.next = *place;
    *place = static_cast<std::uint32_t>(m_layers.size());
    // Comes last, as place may point into m_layers, which can move when it grows.
    m_layers.push_back(layer);
  }
}

void GRxLayers::EndSecondRound() {
  if (m_pixels.IsEmpty()) return;
  ForEachUnsorted([&](std::size_t pixel) { Blend(pixel); });
  // Aims at a quarter of c_manyLayers: if 16 rows took 100,000 layers, the next turn gets 7. With
  // 0 rows BeginSecondRound() would not get on, hence at least 1.
  const std::size_t rows = m_pixels.Height() * (c_manyLayers / 4) / (m_layers.size() + 1);
  m_rows = std::max(static_cast<std::int32_t>(rows), 1);
}

void GRxLayers::Blend(std::size_t pixel) {
  // Rounded with each layer as in the first round, or one would see where the second begins.
  GRxFloat4 color = GRxUnpackColor(m_behind[pixel - m_first]) * 255.0f;
  // The colours were multiplied by their opacity in Keep(), so only what lies behind is still to
  // be weakened.
  for (std::uint32_t next = m_last[pixel - m_first]; next != c_none; next = m_layers[next].next) {
    const auto& [red, green, blue, opacity] = m_layers[next].color;
    const GRxFloat4 own = __builtin_convertvector(GRxInt4{red, green, blue, opacity}, GRxFloat4) / 65535.0f;
    color = Clamped(color * (1 - own[3]) + own * 255.0f, 0, 255);
    color = __builtin_convertvector(__builtin_convertvector(color + 0.5f, GRxInt4), GRxFloat4);
  }
  m_frame->colors[pixel] = GRxPackColor(color / 255.0f);
}
