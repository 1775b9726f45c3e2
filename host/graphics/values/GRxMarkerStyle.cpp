#include "host/graphics/values/GRxMarkerStyle.h"

namespace {

// A square of the size of all pictures, framed in black, whose colour tells which resource it is.
GRxMarkerStyle::Picture MakePicture(std::int32_t resourceId) {
  constexpr std::int32_t c_size = GRxMarkerStyle::c_size;
  // The multiplication spreads neighbouring numbers over the upper bits, from which the three
  // colour bytes are taken; the same number gives the same colour.
  const std::uint32_t hash = static_cast<std::uint32_t>(resourceId) * 0x9e3779b1u;
  std::vector<std::uint8_t> pixels;
  pixels.reserve(4 * c_size * c_size);
  for (std::int32_t y = 0; y < c_size; ++y) {
    for (std::int32_t x = 0; x < c_size; ++x) {
      const bool frame = x == 0 || y == 0 || x == c_size - 1 || y == c_size - 1;
      // The inside runs from 64 to 64 + 255 * 3 / 4 = 255, so it can't be as black as the frame.
      for (int shift : {8, 16, 24}) pixels.push_back(frame ? 0 : 64 + (hash >> shift & 0xff) * 3 / 4);
      pixels.push_back(255);
    }
  }
  return std::make_shared<const std::vector<std::uint8_t>>(std::move(pixels));
}

}  // namespace

std::int32_t GRxMarkerStyle::AddImage(std::int32_t resourceId, void*) {
  m_pictures.push_back(MakePicture(resourceId));
  return static_cast<std::int32_t>(m_pictures.size()) - 1;
}

GRxMarkerStyle::Picture GRxMarkerStyle::GetPicture(std::int32_t number) const {
  return number >= 0 && number < static_cast<std::int32_t>(m_pictures.size()) ? m_pictures[number] : nullptr;
}

std::int32_t GRxMarkerStyleManager::AddStyle(std::int32_t id) {
  // The lookup itself inserts a null for an unknown id, and that null is how a new style is told
  // from an old one.
  std::unique_ptr<GRxMarkerStyle>& style = m_styles[id];
  if (style) return 0;
  style = std::make_unique<GRxMarkerStyle>();
  return 1;
}

GRxMarkerStyle* GRxMarkerStyleManager::GetStyle(std::int32_t id) const {
  const auto found = m_styles.find(id);
  return found == m_styles.end() ? nullptr : found->second.get();
}
