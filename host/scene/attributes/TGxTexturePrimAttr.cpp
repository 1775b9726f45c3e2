/*
 * Puts a texture on the draw target for as long as its attribute is in force. The attribute keeps
 * only a style number and an image number; the image is looked up through the scene manager's
 * texture styles at each use, so either may be missing by then. OnApply pushes state that
 * OnUnApply pops, so the two must be called in pairs. The dynamic kind makes its image on the
 * first OnApply, and its destructor takes it out of the style again, so one image number must
 * never belong to two objects.
 */
#include "host/scene/attributes/TGxTexturePrimAttr.h"

#include "host/graphics/images/GRxImage.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"

RSE_REGISTER_FIELDS(TGxTexturePrimAttr, TGxPrimitiveAttr,
                    RSeField(&Self::m_textureId).Named(u"Texture").StoredAs(&Self::LastingTextureID),
                    RSeField(&Self::m_styleId).Named(u"Style"), RSeField(&Self::m_transform),
                    RSeField(&Self::m_texCoordSet).Named(u"Coordinate set"))

template <>
struct RSeCodec<TGxDecalMappingData> : RSeCodecSteps {
  static void Save(const TGxDecalMappingData& data, RSeStream& stream) {
    stream.Write(data.isFlat);
    stream.Write(data.placement);
    ForEachNumber(data, [&](double number) { stream.Write(number); });
  }
  static void Load(TGxDecalMappingData& data, RSeStream& stream) {
    stream.Read(data.isFlat);
    stream.Read(data.placement);
    ForEachNumber(data, [&](double& number) { stream.Read(number); });
  }

 private:
  // Save and Load both walk the numbers through here, so their order cannot drift apart: both
  // origins, both sizes, then the two factors, ten doubles in all. This is not the order of the
  // struct's members, and changing it makes stored data unreadable.
  template <class D, class F>
  static void ForEachNumber(D& d, F f) {
    for (auto* pair : {&d.origin, &d.secondOrigin}) f(pair->x), f(pair->y);
    for (auto* pair : {&d.size, &d.secondSize}) f(pair->x), f(pair->y);
    f(d.firstFactor), f(d.secondFactor);
  }
};

RSE_REGISTER_FIELDS(TGxDecalTexturePrimAttr, TGxTexturePrimAttr, RSeField(&Self::m_mapping))

template <>
struct RSeRow<TGxDynamicTexturePrimAttr> {
  using Parent = TGxTexturePrimAttr;
  static constexpr UTxLiteralStr name = u"TGxDynamicTexturePrimAttr";
  static constexpr bool basePartOnly = true;
  static constexpr auto Load = &TGxDynamicTexturePrimAttr::Load;
  static constexpr auto Clone = &TGxDynamicTexturePrimAttr::Clone;
};
RSE_REGISTER(TGxDynamicTexturePrimAttr)

static TGxTextureStyle* Style(std::int32_t id) {
  return TGxSceneManager::Get()->GetTextureStyleManager()->GetStyle(id);
}

TGxTexturePrimAttr::TGxTexturePrimAttr(std::int32_t textureId, std::int32_t styleId, const OlGeMatrix3d* transform,
                                       std::int32_t priority)
    : TGxPrimitiveAttr(priority), m_textureId(textureId), m_styleId(styleId) {
  if (transform) m_transform = *transform;
}

// Other images are numbered anew in each session.
std::int32_t TGxTexturePrimAttr::LastingTextureID() const {
  return m_styleId == TGxTextureStyleManager::BuiltIn ? m_textureId : -1;
}

GRxImage* TGxTexturePrimAttr::GetImage() {
  const TGxTextureStyle* style = Style(m_styleId);
  return style ? style->GetImage(GetTextureID()) : nullptr;
}

void TGxTexturePrimAttr::OnApply(GRxDrawTarget* target, TGxPrimAttrCtx*) {
  // The push comes before the image is looked up, so that the pop in OnUnApply has its match even
  // without an image. In that case texturing is switched off, and a texture from further out does
  // not show on the item.
  target->Push(GRxState::Texture | GRxState::TextureMatrix);
  GRxImage* image = GetImage();
  target->EnableTexture(image != nullptr, image, false);
  if (!image) return;
  target->SetTextureMatrix(m_transform);
  target->SetTextureCoordinateSet(m_texCoordSet);
}

void TGxTexturePrimAttr::OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx*) { target->Pop(); }

void TGxTexturePrimAttr::AddToDump(CStringArray& lines) {
  TGxPrimitiveAttr::AddToDump(lines);
  TGxFieldsToDump(*this, lines);
}

bool TGxTexturePrimAttr::operator==(TGxPrimitiveAttr& other) {
  return TGxPrimitiveAttr::operator==(other) && TGxSameFields(*this, static_cast<TGxTexturePrimAttr&>(other));
}

std::size_t TGxTexturePrimAttr::Hash() {
  // Matrix and coordinate set are left out, so attributes that differ only there share a hash.
  // Style 2 with texture 5 gives 67; with texture -1 the unsigned sum wraps round to 61.
  return static_cast<std::size_t>(m_styleId) * 31 + static_cast<std::size_t>(m_textureId);
}

std::int32_t TGxTexturePrimAttr::AddTextureImage(GRxImage* image) {
  TGxTextureStyle* style = Style(m_styleId);
  // The new number is only returned, not taken over: this attribute shows the image only after
  // SetTextureID.
  return style ? style->AddImage(image) : -1;
}

TGxDynamicTexturePrimAttr::TGxDynamicTexturePrimAttr(std::int32_t styleId, std::int32_t texCoordSet,
                                                     const OlGeMatrix3d* transform, std::int32_t priority)
    : TGxTexturePrimAttr(-1, styleId, transform, priority) {
  SetTexCoordSet(texCoordSet);
}

TGxDynamicTexturePrimAttr::TGxDynamicTexturePrimAttr(const TGxDynamicTexturePrimAttr& other)
    : TGxTexturePrimAttr(other) {
  // The base copied the other's image number. If it stayed, both destructors would remove the same
  // image.
  ForgetImage();
}

TGxDynamicTexturePrimAttr::~TGxDynamicTexturePrimAttr() {
  // The style is looked up only when there is an image to remove, and it may itself be gone.
  if (TGxTextureStyle* style = HasImage() ? Style(GetStyleId()) : nullptr)
    style->RemoveImage(TGxTexturePrimAttr::GetTextureID());
}

void TGxDynamicTexturePrimAttr::OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  // This has to come first, since the base looks the image up by the number that Generate sets.
  if (!m_isGenerated) Generate();
  TGxTexturePrimAttr::OnApply(target, context);
}

void TGxDynamicTexturePrimAttr::Generate() {
  // Set even when the style is missing, so a failed attempt is not repeated at each draw but only
  // after Invalidate.
  m_isGenerated = true;
  TGxTextureStyle* style = Style(GetStyleId());
  if (!style) return;
  if (!HasImage()) SetTextureID(style->AddImage(TGxSceneManager::Get()->GetGraphicsFactory()->CreateImage()));
  FillTexture(style->GetImage(TGxTexturePrimAttr::GetTextureID()));
}

// The image's number holds for this process and this object alone, though the base copies it, and used to store it.
void TGxDynamicTexturePrimAttr::Load(RSeStream&) { ForgetImage(); }
// Only the target forgets the number; this object keeps its image, and the target makes another
// when first drawn.
UTxResult TGxDynamicTexturePrimAttr::Clone(TGxDynamicTexturePrimAttr* target, RSeCloneCommander*) {
  target->ForgetImage();
  return {};
}
