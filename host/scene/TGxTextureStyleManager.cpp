/*
 * Keeps texture styles by id, each a list of images that it owns and that are addressed by their
 * index. The manager starts with one built-in style, whose two grey patterns are computed here.
 * Ids stay valid when an image is removed, because its slot is emptied and not erased.
 */
#include "host/scene/TGxTextureStyleManager.h"

#include <cmath>
#include <numbers>

GRxImage* TGxTextureStyle::GetImage(std::int32_t id) const {
  return id >= 0 && id < Size() ? m_images[static_cast<std::size_t>(id)].get() : nullptr;
}

std::int32_t TGxTextureStyle::AddImage(GRxImage* image) {
  // A null image takes no slot; -1 is also what LoadImage returns for a file that fails to load.
  if (!image) return -1;
  m_images.emplace_back(image);
  return Size() - 1;
}

std::int32_t TGxTextureStyle::LoadImage(const WString& file) {
  auto image = std::make_unique<GRxImage>();
  return image->LoadFile(file) ? AddImage(image.release()) : -1;
}

void TGxTextureStyle::RemoveImage(std::int32_t id, bool destroy) {
  // Covers ids out of range and slots emptied before. Without destroy, the image passes to whoever
  // still holds its pointer.
  if (!GetImage(id)) return;
  std::unique_ptr<GRxImage>& slot = m_images[static_cast<std::size_t>(id)];
  if (destroy) slot.reset();
  else static_cast<void>(slot.release());
}

// A grey picture of 64 x 64 that repeats; f(u, v) is its brightness from 0 to 1, u and v run from 0 to 1.
template <class F>
static GRxImage* MakePattern(F f) {
  static constexpr std::int32_t c_size = 64;
  auto* image = new GRxImage;
  image->SetSize(c_size, c_size);
  std::uint8_t* pixel = image->GetPixels();
  for (std::int32_t y = 0; y < c_size; ++y)
    for (std::int32_t x = 0; x < c_size; ++x, pixel += 4) {
      const double brightness = f(static_cast<double>(x) / c_size, static_cast<double>(y) / c_size);
      // A brightness above 1 would not fit the byte.
      pixel[0] = pixel[1] = pixel[2] = static_cast<std::uint8_t>(255 * brightness);
      pixel[3] = 255;
    }
  return image;
}

TGxTextureStyleManager::TGxTextureStyleManager() {
  static constexpr double c_turn = 2 * std::numbers::pi;
  TGxTextureStyle& builtIn = m_styles[BuiltIn];
  // Whole waves, 16 rows each, let the pattern repeat without a seam.
  builtIn.AddImage(MakePattern([](double, double v) { return 0.65 + 0.35 * std::cos(c_turn * 4 * v); }));
  builtIn.AddImage(MakePattern([](double u, double v) {  // ripples of a bead, bent towards where it began
    // The bend is one full turn at both v = 0 and v = 1, so the edges match here too.
    return 0.65 + 0.35 * std::cos(c_turn * (4 * u + (v - 0.5) * (v - 0.5) * 4));
  }));
}

TGxTextureStyle* TGxTextureStyleManager::GetStyle(std::int32_t id) {
  auto found = m_styles.find(id);
  return found == m_styles.end() ? nullptr : &found->second;
}

// Gives 1 for a new style and 0 if the id exists, whose style then stays as it was.
std::int32_t TGxTextureStyleManager::AddStyle(std::int32_t id) { return m_styles.try_emplace(id).second; }
