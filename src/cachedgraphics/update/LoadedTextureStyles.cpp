/*
 * Loads the images that a rendering style names into the one texture style kept for parts, and
 * writes the numbers they get back into the rendering style. Loaded decides for each image whether
 * its number still holds or its file has to be read. The set of styles seen so far ends repeated
 * calls early.
 */
#include "cachedgraphics/update/LoadedTextureStyles.h"

#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "host/utility/UTx.h"

#include <unordered_set>

namespace {

using Style = FWxRenderingStyle;

std::unordered_set<RSeRef<Style>> m_loadedTextureStyles;

TGxTextureStyleManager& Manager() { return *TGxSceneManager::Get()->GetTextureStyleManager(); }

TGxTextureStyle* EnsureTexturesOfParts() {
  constexpr std::int32_t c_facility = 75;
  constexpr std::uint32_t c_name = 11408;
  constexpr TGxTextureStyle::Settings c_forParts{3, 1, 0, 0};
  // Settings and text resource are given once, when the style is added; later calls return here.
  if (TGxTextureStyle* textures = Manager().GetStyle(TGxTextureStyleManager::Parts)) return textures;
  if (Manager().AddStyle(TGxTextureStyleManager::Parts) != 1) return nullptr;
  TGxTextureStyle* textures = Manager().GetStyle(TGxTextureStyleManager::Parts);
  textures->SetUp(c_forParts);
  textures->SetTextResource(UTx::GetFacilityHInst(c_facility), c_name);
  return textures;
}

// The number that an image has from now on. `isTrusted`: one that it has got is not looked up.
std::int32_t Loaded(std::int32_t id, const WString& file, bool isTrusted = false) {
  constexpr std::int32_t c_toBeLoaded = -1, c_none = 0;
  // 0 and -5 come back unchanged; -1 and positive numbers go on.
  if (id <= c_none && id != c_toBeLoaded) return id;
  const TGxTextureStyle* known = Manager().GetStyle(TGxTextureStyleManager::Parts);
  // Without a texture style for parts even a trusted 12 does not hold, and its file is loaded
  // again.
  if (id > c_none && known && (isTrusted || known->GetImage(id))) return id;
  if (file.empty()) return c_none;
  TGxTextureStyle* textures = EnsureTexturesOfParts();
  return textures ? textures->LoadImage(file) : id;
}

}  // namespace

void LoadTextureImages(const RSeRef<FWxRenderingStyle>& reference) {
  Style* style = reference.GetTarget();
  // The style is entered before its images are loaded, so one whose loading fails is not tried
  // again until the set is cleared.
  if (!style || !m_loadedTextureStyles.insert(reference).second) return;
  style->SetTextureSessionID(Loaded(style->GetTextureSessionID(), style->GetTextureFileName()));
  style->SetReflectiomMapSessionID(
      Loaded(style->GetReflectiomMapSessionID(), style->GetReflectionImageFilename(), true));
  style->SetBumpTextureSessionID(Loaded(style->GetBumpTextureSessionID(), style->GetBumpMapImageFile()));
  style->SetCutoutMaskSessionID(Loaded(style->GetCutoutMaskSessionID(), style->GetCutoutImageFileName()));
}

void ClearLoadedTextureStyles() { m_loadedTextureStyles.clear(); }
