/*
 * Makes the style managers that all scenes share when they are first asked for, and keeps the
 * fonts as a stack.
 */
#include "host/scene/view/TGxSceneManager.h"

#include "host/graphics/images/GRxImageUtils.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/scene/view/TGxTextStyleManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"

TGxSceneManager* TGxSceneManager::Get() {
  static auto* manager = new TGxSceneManager;  // nodes and styles may go after it
  return manager;
}

TGxSceneManager::TGxSceneManager()
    : m_textStyles(std::make_unique<TGxTextStyleManager>()),
      m_textureStyles(std::make_unique<TGxTextureStyleManager>()),
      m_markerStyles(std::make_unique<GRxMarkerStyleManager>()),
      m_imageLoadHelper(std::make_unique<GRxImageLoadHelper>()) {
  // Runs after the initializer list, so the text styles exist by now.
  m_textStyles->AddStyle(TGxTextStyleManager::c_workPlaneLabel, {.height = 1});
}

// Defaulted here because unique_ptr needs the complete types to delete them, and the header only
// declares them.
TGxSceneManager::~TGxSceneManager() = default;

GRxFontManager* TGxSceneManager::PopFontManager() {
  if (m_fonts.empty()) return nullptr;
  GRxFontManager* fonts = m_fonts.back();
  m_fonts.pop_back();
  return fonts;
}
