/*
 * Owns the style managers and the image load helper, and keeps font managers as a stack of plain
 * pointers.
 */
#include "host/scene/TGxSceneManager.h"

#include "host/graphics/GRxImageUtils.h"
#include "host/graphics/GRxMarkerStyle.h"
#include "host/scene/TGxTextStyleManager.h"
#include "host/scene/TGxTextureStyleManager.h"

TGxSceneManager::TGxSceneManager()
    : m_textStyles(std::make_unique<TGxTextStyleManager>()),
      m_textureStyles(std::make_unique<TGxTextureStyleManager>()),
      m_markerStyles(std::make_unique<GRxMarkerStyleManager>()),
      m_imageLoadHelper(std::make_unique<GRxImageLoadHelper>()) {}

TGxSceneManager::~TGxSceneManager() = default;

GRxFontManager* TGxSceneManager::PopFontManager() {
  // An empty stack gives null; otherwise the newest entry is returned and taken off.
  if (m_fonts.empty()) return nullptr;
  GRxFontManager* fonts = m_fonts.back();
  m_fonts.pop_back();
  return fonts;
}
