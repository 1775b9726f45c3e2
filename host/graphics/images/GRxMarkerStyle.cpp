/*
 * Supplied pictures are kept by resource number for the whole program, and a style copies from
 * there what it adds, in order. A picture must therefore be supplied before a style adds it; a
 * later Supply changes only what is added afterwards. The manager creates styles by number and
 * owns them.
 */
#include "host/graphics/images/GRxMarkerStyle.h"

#include "host/graphics/images/GRxImage.h"

#include <algorithm>

namespace {

// Made at the first call, so it is ready even for a Supply that runs while other statics are being
// set up.
std::map<std::int32_t, GRxPicture>& Resources() {
  static std::map<std::int32_t, GRxPicture> resources;
  return resources;
}

GRxPicture CrossedBox() {
  constexpr std::int32_t c_size = GRxMarkerStyle::c_size, c_last = c_size - 1;
  std::vector<std::uint8_t> pixels;
  for (std::int32_t y = 0; y < c_size; ++y) {
    for (std::int32_t x = 0; x < c_size; ++x) {
      // Ink is the outer border and both diagonals: in 16 by 16, (3, 3) and (3, 12) are black and
      // (3, 5) is grey.
      const bool isInk = std::min(x, y) == 0 || std::max(x, y) == c_last || x == y || x + y == c_last;
      const std::uint8_t grey = isInk ? 0 : 220;
      pixels.insert(pixels.end(), {grey, grey, grey, 255});
    }
  }
  return {std::make_shared<const std::vector<std::uint8_t>>(std::move(pixels)), c_size, c_size};
}

}  // namespace

void GRxMarkerStyle::Supply(std::int32_t resourceId, const GRxImage& picture) {
  // An image without pixels is ignored and leaves an earlier picture in place.
  if (picture.IsValid()) Resources()[resourceId] = {picture.SharedPixels(), picture.GetWidth(), picture.GetHeight()};
}

std::int32_t GRxMarkerStyle::AddImage(std::int32_t resourceId, void*) {
  const auto found = Resources().find(resourceId);
  m_pictures.push_back(found == Resources().end() ? CrossedBox() : found->second);
  return static_cast<std::int32_t>(m_pictures.size()) - 1;
}

GRxPicture GRxMarkerStyle::GetPicture(std::int32_t number) const {
  return number >= 0 && number < static_cast<std::int32_t>(m_pictures.size()) ? m_pictures[number] : GRxPicture{};
}

std::int32_t GRxMarkerStyleManager::AddStyle(std::int32_t id) {
  // The lookup adds an empty entry for a new number, which is filled below. A known style keeps
  // its pictures, and 0 tells the caller not to fill it again.
  std::unique_ptr<GRxMarkerStyle>& style = m_styles[id];
  if (style) return 0;
  style = std::make_unique<GRxMarkerStyle>();
  return 1;
}

GRxMarkerStyle* GRxMarkerStyleManager::GetStyle(std::int32_t id) const {
  const auto found = m_styles.find(id);
  return found == m_styles.end() ? nullptr : found->second.get();
}
