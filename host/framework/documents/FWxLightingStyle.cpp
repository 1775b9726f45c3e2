/*
 * Describes how a lighting style and its lamps are stored, and finds, compares and reads such
 * styles. A lamp has a codec of its own that breaks it down into single values, while the style
 * lists its members as fields. DefaultOf reaches a style through the document's styles service,
 * the manager and the lighting collection.
 */
#include "host/framework/documents/FWxLightingStyle.h"

#include "host/framework/documents/FWxSceneDoc.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxFields.h"

template <>
struct RSeCodec<GRxLight> : RSeCodecSteps {
  // Saving and loading both run through this one list, which keeps their order the same. It gives
  // the space, then four components for each of three colours, twelve in all, then direction and
  // position. A change in the order or number here makes lamps that were stored before unreadable.
  template <class Light, class F>
  static void ForEachNumber(Light& light, F f) {
    f(light.space);
    for (auto* color : {&light.diffuse, &light.specular, &light.ambient})
      f(color->red), f(color->green), f(color->blue), f(color->alpha);
    f(light.direction);
    f(light.position);
  }
  static void Save(const GRxLight& light, RSeStream& stream) {
    ForEachNumber(light, [&](const auto& number) { stream.Write(number); });
  }
  static void Load(GRxLight& light, RSeStream& stream) {
    ForEachNumber(light, [&](auto& number) { stream.Read(number); });
  }
};

template <>
struct RSeRow<FWxLightingStyle> {
  using S = FWxLightingStyle;
  using Parent = FWxStyle;
  using Embedded = std::tuple<GRxColor>;
  static constexpr UTxLiteralStr name = u"FWxLightingStyle";
  static constexpr std::tuple fields{RSeField(&S::m_Id),
                                     RSeField(&S::m_lights),
                                     RSeField(&S::m_EnabledLights),
                                     RSeField(&S::m_LightScale),
                                     RSeField(&S::m_AmbientScale),
                                     RSeField(&S::m_ShadowMode),
                                     RSeField(&S::m_ShadowValue),
                                     RSeField(&S::m_ImageBased),
                                     RSeField(&S::m_IBLImageSource),
                                     RSeField(&S::m_Brightness),
                                     RSeField(&S::m_Rotation),
                                     RSeField(&S::m_EnvironmentDirection),
                                     RSeField(&S::m_EnvironmentValue),
                                     RSeField(&S::m_EnvironmentColor)};
};
RSE_REGISTER(FWxLightingStyle)

FWxLightingStyle* FWxLightingStyle::DefaultOf(FWxSceneDoc* document) {
  // Each step may come back null, and the next is then skipped, so a document without styles gives
  // null rather than a failure.
  const auto* styles = RSe::Find<IFxStyles>(FWx::InterfaceSet(document));
  const FBxStylesManager* manager = styles ? styles->GetStylesManager() : nullptr;
  const FWxStylesCollection* all = manager ? manager->GetCollection(FBxStylesManager::c_LightingCollection) : nullptr;
  return all ? RSe::Cast<FWxLightingStyle>(all->GetDefaultStyle()) : nullptr;
}

bool FWxLightingStyle::operator==(const FWxStyle& other) const {
  // The cast is unchecked and is reached only once the base comparison has returned true, so
  // telling other kinds of style apart rests on that comparison.
  return FWxStyle::operator==(other) && TGxSameFields(*this, static_cast<const FWxLightingStyle&>(other));
}

const char* FWxLightingStyle::GetInternalStylesCollectionName() { return FBxStylesManager::c_LightingCollection; }

bool FWxLightingStyle::GetLight(std::int32_t index, GRxLight& light) const {
  // Indices start at 0: with three lamps, 2 is the last and 3 gives false. On false the caller's
  // light keeps its old value.
  if (index < 0 || index >= GetNumLights()) return false;
  light = m_lights[static_cast<std::size_t>(index)];
  return true;
}
