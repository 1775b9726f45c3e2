#include "host/scene/view/TGxTextureStyleManager.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

GRxImage* TGxTextureStyle::GetImage(std::int32_t id) const {
  const auto found = m_images.find(id);
  return found == m_images.end() ? nullptr : found->second.Get();
}

std::int32_t TGxTextureStyle::Find(const GRxImage& image) const {
  const auto howItServes = [](const GRxImage& each) {
    return std::tuple(each.GetCoordinateModeU(), each.GetCoordinateModeV(), each.GetTextureMode(), each.GetTolerance(),
                      each.IsOn(), each.GetFlags());
  };
  for (const auto& [id, own] : m_images)
    if (howItServes(*own.Get()) == howItServes(image) && *own.Get() == image) return id;
  return -1;
}

std::int32_t TGxTextureStyle::AddImage(GRxImage* image) {
  if (!image) return -1;
  m_images.emplace(m_nextId, GRxHeldImage(image));  // held before there is a place for it, which may fail
  return m_nextId++;
}

std::int32_t TGxTextureStyle::LoadImage(const WString& file) {
  auto image = std::make_unique<GRxImage>();
  return image->LoadFile(file) ? AddImage(image.release()) : -1;
}

void TGxTextureStyle::RemoveImage(std::int32_t id, bool destroy) {
  auto slot = m_images.extract(id);
  if (slot && !destroy) slot.mapped().HandOver();
}

namespace {

struct Shade {
  double brightness, opacity;
};

// A grey picture that repeats; f(u, v) says what it is like where u and v run from 0 to 1.
template <class F>
GRxImage* MakePattern(std::int32_t width, std::int32_t height, F f) {
  auto* image = new GRxImage;
  image->SetSize(width, height);
  std::uint8_t* pixel = image->GetPixels();
  for (std::int32_t y = 0; y < height; ++y)
    for (std::int32_t x = 0; x < width; ++x, pixel += 4) {
      const Shade shade = f((x + 0.5) / width, (y + 0.5) / height);
      pixel[0] = pixel[1] = pixel[2] = static_cast<std::uint8_t>(255 * std::clamp(shade.brightness, 0.0, 1.0));
      pixel[3] = static_cast<std::uint8_t>(255 * std::clamp(shade.opacity, 0.0, 1.0));
    }
  return image;
}

// Across one turn of a thread, from crest to crest: light and shadow on the colour that the face has. One flank is
// turned to the light, the other away, and little of it reaches the root.
Shade ThreadShade(double u, double) {
  constexpr double c_flat = 0.06;  // half of the crest; the root is as wide
  const double depth = std::clamp((0.5 - std::abs(u - 0.5) - c_flat) / (0.5 - 2 * c_flat), 0.0, 1.0);
  const bool isFlat = depth == 0 || depth == 1;
  const double light = (isFlat ? 0 : u > 0.5 ? 0.45 : -0.3) - 0.5 * depth * depth;
  return {light > 0 ? 1.0 : 0.0, std::abs(light)};
}

// Ripples of a weld bead, one behind the other along v, each bent towards where the bead began. Left and right border
// fit together, for beads that close around themselves.
Shade BeadShade(double u, double v) {
  constexpr double c_ripples = 5, c_bend = 0.9;
  const double fromMiddle = (1 + std::cos(2 * std::numbers::pi * u)) / 2;
  const double way = c_ripples * v + c_bend * fromMiddle;
  const double ripple = way - std::floor(way);
  return {1 - 0.5 * (std::pow(ripple, 4) + std::pow(1 - ripple, 10)) - 0.2 * fromMiddle, 1};
}

}  // namespace

TGxTextureStyleManager::TGxTextureStyleManager() {
  AddStyle(Environment);
  TGxTextureStyle& builtIn = m_styles[BuiltIn];
  builtIn.AddImage(MakePattern(128, 1, ThreadShade));
  builtIn.AddImage(MakePattern(256, 256, BeadShade));
}

TGxTextureStyle* TGxTextureStyleManager::GetStyle(std::int32_t id) {
  auto found = m_styles.find(id);
  return found == m_styles.end() ? nullptr : &found->second;
}

std::int32_t TGxTextureStyleManager::AddStyle(std::int32_t id) { return m_styles.try_emplace(id).second; }
