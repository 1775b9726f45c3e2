/*
 * Supplies the drawing state and the texture shared by analysis styles that colour a body through
 * an image. The generator fills the image with the help of the colour mapper, and the image lives
 * in the texture style for analysis, where this class knows it by m_textureId. Changing generator,
 * mapper or gradient only marks the texture invalid; GetTexture does the work at the next OnApply.
 * Each OnApply pushes state that OnUnApply must pop.
 */
#include "bodydl/analysis/TGxTexturedAnalysisStyle.h"

#include "bodydl/analysis/AnalysisClassId.h"
#include "framework/core/Registry.h"
#include "host/graphics/images/GRxGraphicsFactory.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"

#include <utility>

template <>
struct RSeRow<TGxTexturedAnalysisStyle> {
  using Parent = TGxAnalysisStyle;
  using Embedded = std::tuple<GRxMaterial>;
  static constexpr UTxLiteralStr name = u"TGxTexturedAnalysisStyle";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8999);
  static constexpr std::uint16_t version = 2;
  static constexpr std::tuple fields{
      RSeField(&TGxTexturedAnalysisStyle::m_generator), RSeField(&TGxTexturedAnalysisStyle::m_mapper),
      RSeField(&TGxTexturedAnalysisStyle::m_baseMaterial), RSeField(&TGxTexturedAnalysisStyle::m_flag).Since(1)};
  static constexpr auto PostRestoreMigrate = &TGxTexturedAnalysisStyle::PostRestoreMigrate;
};
RSE_REGISTER(TGxTexturedAnalysisStyle)

namespace {

// Where the textures of all analysis styles are. Null: nowhere.
TGxTextureStyle* Textures(bool create) {
  TGxTextureStyleManager* styles = TGxSceneManager::Get()->GetTextureStyleManager();
  // The texture style is created on first demand and set up only if it was really added. The
  // destructor passes false, so that it does not create one just to remove an image from it.
  if (create && !styles->GetStyle(TGxTextureStyleManager::Analysis) &&
      styles->AddStyle(TGxTextureStyleManager::Analysis) == 1)
    styles->GetStyle(TGxTextureStyleManager::Analysis)->SetUp(TGxTextureStyle::c_forAnalysis);
  return styles->GetStyle(TGxTextureStyleManager::Analysis);
}

// Counts up with each fill, so two fills never share a stamp.
std::int32_t s_lastStamp = 0;  // of all textures filled so far

}  // namespace

TGxTexturedAnalysisStyle::~TGxTexturedAnalysisStyle() {
  // Without an image the scene manager is not asked at all.
  if (TGxTextureStyle* textures = m_textureId == -1 ? nullptr : Textures(false)) textures->RemoveImage(m_textureId);
}

// Old styles take the glow of new ones.
UTxResult TGxTexturedAnalysisStyle::PostRestoreMigrate(RSeMetaContext&) {
  m_baseMaterial.SetColor(c_glow, GRxMaterial::Emissive);
  return {};
}

void TGxTexturedAnalysisStyle::SetTextureGenerator(TGxAnalysisTextureGenerator* generator) {
  m_generator.reset(generator);
  Invalidate();
}

void TGxTexturedAnalysisStyle::SetColorMapper(TGxAnalysisColorMapper* mapper) {
  m_mapper.reset(mapper);
  Invalidate();
}

// Zero bands stand for a continuous gradient, which is what IsGradient tests; false brings back 18
// bands. Mappers of other kinds, or none, are left as they are and the texture stays valid.
void TGxTexturedAnalysisStyle::SetGradient(bool gradient) {
  constexpr std::int32_t c_bands = 18;
  auto* hues = RSe::Cast<TGxStandardHueAnalysisColorMapper>(GetColorMapper());
  if (!hues) return;
  hues->SetNumBands(gradient ? 0 : c_bands);
  Invalidate();
}

template <class T>
static bool AreEqual(const T* a, const T* b) {
  return a == b || (a && b && a->IsEqual(*b));
}

bool TGxTexturedAnalysisStyle::operator==(TGxAnalysisStyle& other) {
  if (this == &other) return true;
  // The class is compared first: the cast below depends on it, and so do the casts in derived
  // styles that call this operator before their own.
  if (GetMeta() != other.GetMeta() || !TGxAnalysisStyle::operator==(other)) return false;
  const auto& same = static_cast<const TGxTexturedAnalysisStyle&>(other);
  return AreEqual(GetTextureGenerator(), same.GetTextureGenerator()) &&
         AreEqual(GetColorMapper(), same.GetColorMapper()) && m_flag == same.m_flag &&
         m_baseMaterial == same.m_baseMaterial;
}

GRxImage* TGxTexturedAnalysisStyle::GetTexture() {
  TGxTextureStyle* textures = Textures(true);
  if (!textures || !m_generator) return nullptr;
  GRxImage* image = textures->GetImage(m_textureId);
  // The image is reused only if nothing was changed in the style and its stamp is still the one
  // given here. If this style filled it as 5 and the image now carries 6, somebody else has filled
  // it since, and it is generated again.
  if (image && m_isTextureValid && image->GetStamp() == m_textureStamp) return image;

  // Made once; after Invalidate the image is found by its id and only refilled. The size comes
  // from the derived class through GetTextureSize.
  if (!image) {
    std::int32_t width, height;
    GetTextureSize(width, height);
    image = TGxDataUtil::GetGraphicsFactory()->CreateImage();
    m_textureId = textures->AddImage(image);
    image->SetSize(width, height);
    image->SetCoordinateMode(GRxImage::Clamped, GRxImage::Clamped);
    image->SetOn(true);
    image->SetTextureMode(GRxImage::Modulate);
    image->SetFlags(true, true);
  }
  m_isTextureValid = image->IsValid() && m_generator->Generate(*image, m_mapper.get());
  if (!m_isTextureValid) {
    // The exchange hands over the old id and leaves -1, so the next draw starts with a new image
    // and the destructor does not remove this one again.
    textures->RemoveImage(std::exchange(m_textureId, -1));
    return nullptr;
  }
  // The image and the style take the same stamp, which the check at the top compares next time.
  image->SetStamp(m_textureStamp = ++s_lastStamp);
  return image;
}

void TGxTexturedAnalysisStyle::OnApply(GRxDrawTarget* target) {
  constexpr float c_seeThrough = 0.66f;
  // Saves the states changed below, so that the single Pop in OnUnApply restores them together.
  target->Push(GRxState::Color | GRxState::Material | GRxState::Texture | GRxState::TextureMatrix |
               GRxState::Transparency);
  target->EnableTexture(true, GetTexture(), false);
  target->SetMaterial(m_baseMaterial);
  // A value of 0.5 turns transparency on, while 0.66 and above leave it off.
  target->EnableTransparency(m_baseMaterial.GetTransparency() < c_seeThrough);
}

void TGxTexturedAnalysisStyle::OnUnApply(GRxDrawTarget* target) { target->Pop(); }
