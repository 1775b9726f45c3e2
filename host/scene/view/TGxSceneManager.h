#pragma once

#include "host/graphics/images/GRxGraphicsFactory.h"

#include <cstdint>
#include <memory>
#include <vector>

class GRxFontManager;
struct GRxImageLoadHelper;
class GRxMarkerStyleManager;
class TGxTextStyleManager;
class TGxTextureStyleManager;

// What all scenes of the process share. One instance, never destroyed; owns all it
// answers unless said otherwise.
class TGxSceneManager {
 public:
  static TGxSceneManager* Get();

  TGxSceneManager();
  ~TGxSceneManager();

  GRxGraphicsFactory* GetGraphicsFactory() { return &m_factory; }
  TGxTextStyleManager* GetTextStyleManager() const { return m_textStyles.get(); }
  TGxTextureStyleManager* GetTextureStyleManager() const { return m_textureStyles.get(); }
  GRxMarkerStyleManager* GetMarkerStyleManager() const { return m_markerStyles.get(); }
  GRxImageLoadHelper* GetImageLoadHelper() const { return m_imageLoadHelper.get(); }

  // The fonts in use, the last pushed first. Takes them over; whoever pops deletes. Null without any.
  void PushFontManager(GRxFontManager* fonts) { m_fonts.push_back(fonts); }
  GRxFontManager* PopFontManager();
  GRxFontManager* GetFontManager() const { return m_fonts.empty() ? nullptr : m_fonts.back(); }

 private:
  GRxGraphicsFactory m_factory;
  std::unique_ptr<TGxTextStyleManager> m_textStyles;
  std::unique_ptr<TGxTextureStyleManager> m_textureStyles;
  std::unique_ptr<GRxMarkerStyleManager> m_markerStyles;
  std::unique_ptr<GRxImageLoadHelper> m_imageLoadHelper;
  std::vector<GRxFontManager*> m_fonts;
};
