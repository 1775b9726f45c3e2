#pragma once

#include "host/graphics/images/GRxSmallerPictures.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <vector>

class GRxImageFilter;
class GRxLightRoom;
struct GRxColor;
struct HostBitmap;
using HBITMAP = HostBitmap*;

// A picture, and how it serves as a texture. Pixels are red, green, blue, alpha bytes, the bottom row first. Made by
// the graphics factory; it lives while its provider, or a texture style that it is added to, holds it.
class GRxImage {
 public:
  // All pixels 0. False, and no change, for a size that is not positive or too large.
  bool SetSize(std::int32_t width, std::int32_t height);
  std::int32_t GetWidth() const { return m_width; }
  std::int32_t GetHeight() const { return m_height; }
  std::uint8_t* GetPixels();  // to read and write; null without pixels
  bool IsValid() const { return m_content != nullptr; }
  void Clear();

  // The pixels as they are now. They stay so: who changes the image later changes a copy.
  using Pixels = std::vector<std::uint8_t>;
  std::shared_ptr<const Pixels> SharedPixels() const { return {m_content, m_content ? &m_content->pixels : nullptr}; }
  std::shared_ptr<const GRxSmallerPictures> SharedSmallerPictures() const {
    return {m_content, m_content ? &m_content->smaller : nullptr};
  }

  // The same picture; how it serves as a texture does not count.
  bool operator==(const GRxImage& other) const;

  // Fill what SetSize made.
  void Fill(GRxImageFilter& filter);
  void Fill(const GRxLightRoom& room);

  // Bring size and pixels along. When they fail the picture is what it was. The key colour, as GRxColor::ToGdi gives
  // it, becomes see-through, and everything else opaque.
  bool FillFromBitmap(HBITMAP bitmap, std::uint32_t keyColor, std::int32_t = 0);
  bool LoadFile(const WString& path, std::int32_t = 0, std::int32_t = 0, std::int32_t = 0);  // PNG or JPEG
  bool LoadBytes(std::span<const std::uint8_t> bytes);

  // The file that the picture is from; empty for any other.
  const WString& GetSource() const { return m_source; }

  // Makes this colour see-through, which it stays under its alpha, and everything else opaque.
  void SetTransparentColor(const GRxColor& color);

  // Texels whose alpha is not above it are not drawn.
  void SetTolerance(float tolerance) { m_tolerance = tolerance; }
  float GetTolerance() const { return m_tolerance; }
  void SetOn(bool on) { m_on = on; }
  bool IsOn() const { return m_on; }

  // What addresses the texture.
  enum ECoordinates : std::int32_t {
    Clamped = 0,
    Repeated = 1,
    NothingOutside = 2,
    SphereMap = 3,  // of the reflected eye ray
    CubeMap = 4,
    Normals = 5,  // in model space
  };
  void SetCoordinateMode(std::int32_t u, std::int32_t v) { m_modeU = u, m_modeV = v; }
  std::int32_t GetCoordinateModeU() const { return m_modeU; }
  std::int32_t GetCoordinateModeV() const { return m_modeV; }
  bool IsCubeTexture() const { return false; }

  enum ETextureMode : std::int32_t { Modulate = 1, Replace = 3 };  // the lit colour
  void SetTextureMode(std::int32_t mode) { m_textureMode = mode; }
  std::int32_t GetTextureMode() const { return m_textureMode; }
  void SetFlags(bool first, bool second) { m_flags = {first, second}; }
  std::pair<bool, bool> GetFlags() const { return m_flags; }

  // Who generated it last.
  std::int32_t GetStamp() const { return m_stamp; }
  void SetStamp(std::int32_t stamp) { m_stamp = stamp; }

 private:
  friend class GRxHeldImage;
  struct Holds {  // on this very object, not on its copies
    std::int32_t count = 0;
    bool wasShared = false;

    Holds() = default;
    Holds(const Holds&) {}
    Holds& operator=(const Holds&) { return *this; }
  };

  struct Content {
    explicit Content(Pixels all) : pixels(std::move(all)) {}
    Pixels pixels;
    GRxSmallerPictures smaller;              // of these pixels
    std::optional<std::size_t> fingerprint;  // of them as they are first compared
  };

  void Take(std::int32_t width, std::int32_t height, Pixels pixels, WString source = {});
  std::size_t Fingerprint() const;
  void Filled();
  void MakeTransparent(std::uint32_t keyColor);

  std::int32_t m_width = 0, m_height = 0;
  std::shared_ptr<Content> m_content;  // null, or with pixels
  WString m_source;
  float m_tolerance = 0;
  bool m_on = false;
  std::int32_t m_modeU = Repeated, m_modeV = Repeated;
  std::int32_t m_textureMode = Modulate;
  std::pair<bool, bool> m_flags;
  std::int32_t m_stamp = 0;
  Holds m_holds;
};

// Fills the pixels of an image that has its size.
class GRxImageFilter {
 public:
  virtual ~GRxImageFilter() = default;
  virtual void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) = 0;  // row after row
};
