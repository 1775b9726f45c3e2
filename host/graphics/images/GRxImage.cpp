/*
 * Keeps the pixels in a Content that copies of an image, and whoever asked for SharedPixels, hold
 * together. Changes in place go through GetPixels, which first gives this image a Content of its
 * own, so the others keep what they had and the smaller pictures and fingerprint begin anew. The
 * loaders read into separate buffers and call Take only once that has worked; it replaces size,
 * pixels and source together. Both Take and the fills end in Filled, which switches the texture
 * on.
 */
#include "host/graphics/images/GRxImage.h"

#include "host/graphics/images/GRxLightRoom.h"
#include "host/graphics/values/GRxColor.h"
#include "host/platform/CDC.h"
#include "host/platform/ImageFile.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <string_view>

bool GRxImage::SetSize(std::int32_t width, std::int32_t height) {
  constexpr std::int64_t c_mostPixels = 1 << 28;
  // The product is taken in 64 bits, since 65536 by 65536 would wrap to 0 in 32 and pass. The
  // limit of 2^28 pixels comes to 1 GiB.
  if (width <= 0 || height <= 0 || std::int64_t{width} * height > c_mostPixels) return false;
  m_content = std::make_shared<Content>(Pixels(std::size_t{4} * width * height));
  m_width = width;
  m_height = height;
  m_source.clear();
  return true;
}

// Ask again before each round of changes: a pointer from before the image was copied or shared
// would write into what the others see, and would leave an old fingerprint standing.
std::uint8_t* GRxImage::GetPixels() {
  if (!m_content) return nullptr;
  // As they may change now, they begin without smaller copies. Without memory for that they stay where they are.
  if (m_content.use_count() > 1) m_content = std::make_shared<Content>(m_content->pixels);
  else m_content = std::make_shared<Content>(std::move(m_content->pixels));
  return m_content->pixels.data();
}

void GRxImage::Clear() {
  m_content.reset();
  m_width = m_height = 0;
  m_source.clear();
}

// Needs pixels. The result is kept in the Content, so copies that share it hash the bytes once
// between them.
std::size_t GRxImage::Fingerprint() const {
  std::optional<std::size_t>& known = m_content->fingerprint;
  const Pixels& pixels = m_content->pixels;
  if (!known) known = std::hash<std::string_view>()({reinterpret_cast<const char*>(pixels.data()), pixels.size()});
  return *known;
}

// Many pictures may begin alike, as do pages of text.
bool GRxImage::operator==(const GRxImage& other) const {
  if (m_width != other.m_width || m_height != other.m_height) return false;
  // Two images without pixels are equal by their null pointers, before Fingerprint would follow
  // them. Equal fingerprints prove nothing by themselves, so the bytes decide.
  return m_content == other.m_content ||
         (Fingerprint() == other.Fingerprint() && m_content->pixels == other.m_content->pixels);
}

void GRxImage::Take(std::int32_t width, std::int32_t height, Pixels pixels, WString source) {
  m_content = std::make_shared<Content>(std::move(pixels));
  m_width = width;
  m_height = height;
  m_source = std::move(source);
  Filled();
}

void GRxImage::Filled() {
  SetOn(true);
  // As a share of 255 this is 2.55, so pixels made see-through with alpha 0 are not drawn and
  // opaque ones are.
  SetTolerance(0.01f);
}

void GRxImage::Fill(GRxImageFilter& filter) {
  if (!IsValid()) return;
  filter.Apply(reinterpret_cast<std::uint32_t*>(GetPixels()), m_width, m_height);
  Filled();
}

// The direction that a polished sphere mirrors to the viewer at a place of its picture, which runs from 0 to 1 both
// ways. Beyond its outline that of the nearest point there.
static OlGeVector3d MirroredAt(double u, double v) {
  OlGeVector3d normal(2 * u - 1, 2 * v - 1, 0);
  const double rim = normal.length();
  if (rim > 1) normal *= 1 / rim;
  else normal.z = std::sqrt(1 - rim * rim);
  // Mirrors the direction to the viewer, the z axis, about the normal. At u 0.8, v 0.5 the normal
  // is (0.6, 0, 0.8) and the result (0.96, 0, 0.28). On the outline and beyond it normal.z is 0,
  // which gives the direction straight away from the viewer.
  return normal * (2 * normal.z) - OlGeVector3d::kZAxis;
}

void GRxImage::Fill(const GRxLightRoom& room) {
  std::uint8_t* pixel = GetPixels();
  if (!pixel) return;
  const auto isLit = [&](double x, double y) { return room.Meets(MirroredAt(x / m_width, y / m_height)); };
  const auto litShare = [&](std::int32_t x, std::int32_t y) {
    constexpr std::int32_t c_samples = 4;  // in one direction
    std::int32_t lit = 0;
    for (std::int32_t i = 0; i < c_samples * c_samples; ++i)
      lit += isLit(x + (i % c_samples + 0.5) / c_samples, y + (i / c_samples + 0.5) / c_samples);
    return static_cast<double>(lit) / (c_samples * c_samples);
  };

  // Only texels on the border of a light, whose corners differ, need a closer look.
  std::vector<std::uint8_t> below(m_width + 1), above(m_width + 1);
  const auto fillCorners = [&](std::vector<std::uint8_t>& corners, std::int32_t y) {
    for (std::int32_t x = 0; x <= m_width; ++x) corners[x] = isLit(x, y);
  };
  // Neighbouring rows of texels share a row of corners: the swap makes the upper corners of one
  // row the lower ones of the next, so each corner is tested once.
  fillCorners(below, 0);
  for (std::int32_t y = 0; y < m_height; ++y, below.swap(above)) {
    fillCorners(above, y + 1);
    for (std::int32_t x = 0; x < m_width; ++x, pixel += 4) {
      const std::int32_t lit = below[x] + below[x + 1] + above[x] + above[x + 1];
      // With 0 or 4 lit corners the share is 0 or 1. Otherwise 16 samples decide: 6 lit ones give
      // 0.375, which is stored as 96.
      const double share = lit % 4 ? litShare(x, y) : lit / 4;
      std::fill_n(pixel, 3, static_cast<std::uint8_t>(std::lround(share * 255)));
      pixel[3] = 255;
    }
  }
  Filled();
}

bool GRxImage::FillFromBitmap(HBITMAP bitmap, std::uint32_t keyColor, std::int32_t) {
  // Built in a separate image, so that a bitmap of unusable size leaves this one as it was.
  GRxImage filled;
  if (!bitmap || !filled.SetSize(bitmap->width, bitmap->height)) return false;
  std::uint8_t* pixel = filled.GetPixels();
  for (std::int32_t y = 0; y < bitmap->height; ++y) {
    for (std::int32_t x = 0; x < bitmap->width; ++x, pixel += 4) {
      const std::uint8_t* from = bitmap->Pixel(x, y);
      // The bitmap has blue first and the image red, so the outer two bytes change places.
      pixel[0] = from[2];
      pixel[1] = from[1];
      pixel[2] = from[0];
    }
  }
  filled.MakeTransparent(keyColor);
  Take(bitmap->width, bitmap->height, std::move(filled.m_content->pixels));
  return true;
}

bool GRxImage::LoadFile(const WString& path, std::int32_t, std::int32_t, std::int32_t) {
  std::int32_t width, height;
  Pixels pixels;
  if (!ReadImageFile(path, width, height, pixels)) return false;
  Take(width, height, std::move(pixels), path);
  return true;
}

bool GRxImage::LoadBytes(std::span<const std::uint8_t> bytes) {
  std::int32_t width, height;
  Pixels pixels;
  if (!ReadImage(bytes, width, height, pixels)) return false;
  Take(width, height, std::move(pixels));
  return true;
}

void GRxImage::SetTransparentColor(const GRxColor& color) { MakeTransparent(color.ToGdi()); }

void GRxImage::MakeTransparent(std::uint32_t keyColor) {
  std::uint8_t* pixels = GetPixels();
  // Without pixels the size is 0 and the loop ends at once.
  const std::size_t size = pixels ? m_content->pixels.size() : 0;
  for (std::uint8_t* pixel = pixels; pixel != pixels + size; pixel += 4) {
    // Red is the lowest byte: red 255, green 128, blue 0 gives 33023. The old alpha takes no part
    // and is overwritten either way.
    const std::uint32_t color = pixel[0] | pixel[1] << 8 | pixel[2] << 16;
    pixel[3] = color == keyColor ? 0 : 255;
  }
}
