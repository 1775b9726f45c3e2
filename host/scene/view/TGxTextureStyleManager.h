#pragma once

#include "host/graphics/images/GRxHeldImage.h"
#include "host/graphics/images/GRxImage.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

// The images of one kind of texture, by number. Numbers count from 1 and are never used again.
class TGxTextureStyle {
 public:
  GRxImage* GetImage(std::int32_t id) const;       // null when unknown, and for -1
  std::int32_t Find(const GRxImage& image) const;  // the first with the same picture that serves alike; -1: none

  // Takes the image over, or shares it with its provider. Answers its number; -1 for null.
  std::int32_t AddImage(GRxImage* image);
  std::int32_t LoadImage(const WString& file);             // -1 when the file cannot be read
  void RemoveImage(std::int32_t id, bool destroy = true);  // not destroyed: the caller takes it back
  std::int32_t Size() const { return m_nextId; }           // slots, some of them empty

  // Tells the graphics system how to treat the images. Only it knows what the four values mean.
  using Settings = std::array<std::int32_t, 4>;
  static constexpr Settings c_forAnalysis{1, 1, 1, 0};
  static constexpr Settings c_forClientColors{1, 0, 1, 0};
  void SetUp(const Settings& settings) { m_setUp = settings; }
  const Settings& GetSetUp() const { return m_setUp; }
  void SetTextResource(void* module, std::uint32_t id) { m_module = module, m_textId = id; }
  std::uint32_t GetTextResource() const { return m_textId; }

  GRxImage* GetTexture() const { return m_texture; }  // an environment; null: none; not owned
  void SetTexture(GRxImage* texture) { m_texture = texture; }

 private:
  std::map<std::int32_t, GRxHeldImage> m_images;  // an empty slot takes no room
  std::int32_t m_nextId = 1;                      // slot 0 stays empty: no image
  Settings m_setUp{};
  void* m_module = nullptr;
  std::uint32_t m_textId = 0;
  GRxImage* m_texture = nullptr;
};

// Texture styles by number. One for all scenes.
class TGxTextureStyleManager {
 public:
  enum EStyle : std::int32_t {
    Analysis = 220,
    ClientGraphics = 860,
    Environment = 43000,  // and the textures of meshes
    BuiltIn = 43001,
    Parts = 43002
  };
  enum EBuiltInImage : std::int32_t { ScrewThread = 1, WeldBead = 2 };

  TGxTextureStyleManager();

  TGxTextureStyle* GetStyle(std::int32_t id);  // null when missing
  std::int32_t AddStyle(std::int32_t id);      // 1: newly made, for the caller to set up; 0: there already

 private:
  std::map<std::int32_t, TGxTextureStyle> m_styles;
};
