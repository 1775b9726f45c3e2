/*
 * Lists what rendering styles store, copies them under a new name and compares them. Comparison
 * climbs the class chain: FWxStyle checks the class and the name, then the fields of
 * FWxSilvaneStyleBase and those of FWxRenderingStyle are compared in turn.
 */
#include "host/framework/styles/FWxRenderingStyle.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxFields.h"

RSE_REGISTER_FIELDS(FWxSilvaneStyleBase, FWxStyle, RSeField(&Self::m_SilvaneAssetGUID))

template <>
struct RSeRow<FWxRenderingStyle> {
  using Parent = FWxSilvaneStyleBase;
  using Embedded = std::tuple<GRxMaterial, GRxColor>;
  using S = FWxRenderingStyle;
  static constexpr UTxLiteralStr name = u"FWxRenderingStyle";
  // The four session IDs are left out, because they mean something only within the running
  // session.
  static constexpr std::tuple fields{RSeField(&S::m_material),
                                     RSeField(&S::m_ShowBackFaces),
                                     RSeField(&S::m_Refraction),
                                     RSeField(&S::m_Category),
                                     RSeField(&S::m_TextureFileName),
                                     RSeField(&S::m_IsTextureMasked),
                                     RSeField(&S::m_TextureOpacity),
                                     RSeField(&S::m_TextureScale),
                                     RSeField(&S::m_TextureRotation),
                                     RSeField(&S::m_TextureMask),
                                     RSeField(&S::m_ReflectionImageFilename),
                                     RSeField(&S::m_CutoutImageFileName),
                                     RSeField(&S::m_CutoutImageInverted),
                                     RSeField(&S::m_CutoutMaskScale),
                                     RSeField(&S::m_CutoutMaskRotation),
                                     RSeField(&S::m_BumpMapImageFile),
                                     RSeField(&S::m_BumpMapAmount),
                                     RSeField(&S::m_BumpMapScale),
                                     RSeField(&S::m_BumpMapRotation)};
};
RSE_REGISTER(FWxRenderingStyle)

RSeRef<FWxRenderingStyle> FWxRenderingStyle::CreateStyle(RSeSegment* segment, const WString& name, std::uint32_t,
                                                         RSeRef<FWxRenderingStyle> source) {
  // A source hands over its values through the copy constructor; without one the new style has the
  // default values.
  auto* copy = source.HasTarget() ? RSe::New<FWxRenderingStyle>(segment, *source.GetTarget())
                                  : RSe::New<FWxRenderingStyle>(segment, name);
  // The copy constructor took over the source's name as well, so the wanted name must be set
  // afterwards. The use count and the edit word were not copied: the new style starts with no uses
  // and no edits.
  if (copy) copy->SetStyleName(name);
  return copy;
}

bool FWxRenderingStyle::operator==(const FWxStyle& other) const {
  // A style of another class gives null here, which ends the chain below before any field is read.
  const auto* style = RSe::Cast<FWxRenderingStyle>(&other);
  return style && FWxStyle::operator==(other) && TGxSameFields<FWxSilvaneStyleBase>(*this, *style) &&
         TGxSameFields(*this, *style);
}
