#include "host/graphics/software/GRxLayers.h"

#include <algorithm>
#include <bit>
#include <iterator>
#include <utility>

void GRxLayers::Begin(GRxFrame& frame, const CRect& pixels) {
  m_frame = &frame;
  m_isSecondRound = false;
  m_unsorted.clear();
  m_pixels = pixels;
  m_first = m_frame->At(0, pixels.top);
  const std::size_t count = m_frame->At(0, pixels.Height());
  m_behind.resize(count);
  m_reached.resize(count);
  for (std::int32_t y = 0; y < pixels.Height(); ++y) {
    const std::size_t first = m_frame->At(pixels.left, y), width = pixels.Width();
    std::copy_n(&m_frame->colors[m_first + first], width, &m_behind[first]);
    std::fill_n(&m_reached[first], width, std::numeric_limits<float>::infinity());
  }
}

void GRxLayers::GiveUp(std::size_t pixel, GRxInt4 mask) {
  const GRxFloat4 reached = Reached(pixel);
  if (GRxIsAny(mask & (reached != c_unsorted))) m_unsorted.push_back(pixel);
  SetReached(pixel, mask ? Splat(c_unsorted) : reached);
}

bool GRxLayers::BeginSecondRound() {
  if (m_unsorted.empty()) return false;
  m_isSecondRound = true;
  m_layers.clear();
  m_last.resize(m_reached.size());
  m_isUnsorted.assign(m_pixels.Height() * BitWords(), 0);
  for (const std::size_t first : m_unsorted) {
    const std::size_t y = (first - m_first) / m_frame->stride, x = (first - m_first) % m_frame->stride;
    for (std::size_t i = 0; i < 4; ++i) {
      m_last[first - m_first + i] = c_none;
      m_isUnsorted[y * BitWords() + (x + i) / 64] |= std::uint64_t{1} << (x + i) % 64;
    }
  }
  return true;
}

bool GRxLayers::Narrow(RECT& pixels) const {
  const std::int32_t first = pixels.left / 64, last = (pixels.right - 1) / 64;
  RECT found{pixels.right, pixels.bottom, pixels.left, pixels.top};
  for (std::int32_t y = pixels.top; y < pixels.bottom; ++y) {
    const std::uint64_t* const row = &m_isUnsorted[(y - m_pixels.top) * BitWords()];
    for (std::int32_t i = first; i <= last; ++i) {
      std::uint64_t bits = row[i];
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
  const auto packed = [](GRxFloat4 share) {
    return __builtin_convertvector(Clamped(share, 0, 1) * 65535.0f + 0.5f, GRxInt4);
  };
  const std::array colors{packed(red * opacity), packed(green * opacity), packed(blue * opacity), packed(opacity)};
  for (int i = 0; i < 4; ++i) {
    if (!mask[i]) continue;
    std::uint32_t& last = m_last[pixel - m_first + i];
    Layer& layer = m_layers.emplace_back(Layer{m_depth[i], m_reach[i], m_triangle, last, {}});
    for (int k = 0; k < 4; ++k) layer.color[k] = static_cast<std::uint16_t>(colors[k][i]);
    last = static_cast<std::uint32_t>(m_layers.size() - 1);
  }
}

void GRxLayers::EndSecondRound() {
  for (const std::size_t first : m_unsorted)
    for (std::size_t pixel = first; pixel < first + 4; ++pixel) Blend(pixel);
  constexpr std::size_t c_manyLayers = 100'000;  // more are seldom needed, and take much memory
  if (m_layers.capacity() > c_manyLayers) std::vector<Layer>().swap(m_layers);
}

void GRxLayers::Blend(std::size_t pixel) {
  m_sorted.clear();
  for (std::uint32_t next = std::exchange(m_last[pixel - m_first], c_none); next != c_none;) {
    const Layer& layer = m_layers[next];
    auto place = m_sorted.end();
    while (place != m_sorted.begin() && layer.IsOver(**std::prev(place))) --place;
    m_sorted.insert(place, &layer);
    next = layer.before;
  }
  if (m_sorted.empty()) return;

  // Rounded with each layer as in the first round, or one would see where the second begins.
  GRxFloat4 color = GRxUnpackColor(m_behind[pixel - m_first]) * 255.0f;
  for (auto layer = m_sorted.rbegin(); layer != m_sorted.rend(); ++layer) {
    const auto& [red, green, blue, opacity] = (*layer)->color;
    const GRxFloat4 own = __builtin_convertvector(GRxInt4{red, green, blue, opacity}, GRxFloat4) / 65535.0f;
    color = Clamped(color * (1 - own[3]) + own * 255.0f, 0, 255);
    color = __builtin_convertvector(__builtin_convertvector(color + 0.5f, GRxInt4), GRxFloat4);
  }
  m_frame->colors[pixel] = GRxPackColor(color / 255.0f);
}
