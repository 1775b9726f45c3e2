#pragma once

#include "host/graphics/images/GRxPicture.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

class GRxImage;

// What a marker's number means while no style is set: a symbol around the point, in the colour in force.
struct GRxMarker {
  enum ESymbol : std::int32_t {
    Dot = 1,      // a grip
    Cross = 5,    // a work point
    Ring = 6,     // around a work point, or alone
    Square = 18,  // a vertex
  };
};

// Numbered small pictures that keep their size on the screen. Owned by the scene's marker style manager, or by whoever
// had the factory make it.
class GRxMarkerStyle {
 public:
  static constexpr std::int32_t c_size = 16;  // pixels of a side, whatever the picture has

  // How the application says what a resource looks like, before any style adds it. The pixels are taken as they are
  // now. A resource without a picture shows as a crossed box.
  static void Supply(std::int32_t resourceId, const GRxImage& picture);

  void Reset(void* = nullptr) { m_pictures.clear(); }  // before the first picture

  // Pictures count from 0 in the order of adding. The module may be null.
  std::int32_t AddImage(std::int32_t resourceId, void* module = nullptr);

  std::int32_t GetWidth() const { return c_size; }
  std::int32_t GetHeight() const { return c_size; }
  GRxPicture GetPicture(std::int32_t number) const;  // none for an unknown number

 private:
  std::vector<GRxPicture> m_pictures;
};

// Owns the scene's marker styles by number. Kept by the scene manager.
class GRxMarkerStyleManager {
 public:
  std::int32_t AddStyle(std::int32_t id);           // 1 when it is new: the caller resets and fills it
  GRxMarkerStyle* GetStyle(std::int32_t id) const;  // null when unknown

 private:
  std::map<std::int32_t, std::unique_ptr<GRxMarkerStyle>> m_styles;
};
