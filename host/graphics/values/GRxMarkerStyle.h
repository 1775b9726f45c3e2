#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

// Numbered small pictures that keep their size on the screen. Owned by the scene's marker style manager, or by whoever
// had the factory make it.
class GRxMarkerStyle {
 public:
  static constexpr std::int32_t c_size = 16;  // pixels of a side

  void Reset(void* = nullptr) { m_pictures.clear(); }  // before the first picture

  // Pictures count from 0 in the order of adding. The module may be null.
  std::int32_t AddImage(std::int32_t resourceId, void* module = nullptr);

  std::int32_t GetWidth() const { return c_size; }
  std::int32_t GetHeight() const { return c_size; }

  // Red, green, blue, alpha bytes, the bottom row first. Shared: it may outlive the style. Null for an unknown number.
  using Picture = std::shared_ptr<const std::vector<std::uint8_t>>;
  Picture GetPicture(std::int32_t number) const;

 private:
  std::vector<Picture> m_pictures;
};

// Owns the scene's marker styles by number. Kept by the scene manager.
class GRxMarkerStyleManager {
 public:
  std::int32_t AddStyle(std::int32_t id);           // 1 when it is new: the caller resets and fills it
  GRxMarkerStyle* GetStyle(std::int32_t id) const;  // null when unknown

 private:
  std::map<std::int32_t, std::unique_ptr<GRxMarkerStyle>> m_styles;
};
