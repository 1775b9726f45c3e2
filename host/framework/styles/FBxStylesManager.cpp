/*
 * Keeps styles in named collections and finds them by searching in order through references,
 * passing over those whose target is gone. A collection made here enters the manager at once,
 * while a restored one enters itself from PostRestore by way of the IFxStyles service.
 */
#include "host/framework/styles/FBxStylesManager.h"

#include "host/framework/model/IFxDocument.h"
#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<FWxStylesCollection> {
  using Parent = RSeIDed;
  using C = FWxStylesCollection;
  static constexpr UTxLiteralStr name = u"FWxStylesCollection";
  static constexpr std::tuple fields{RSeField(&C::m_internalName), RSeField(&C::m_default), RSeField(&C::m_styles)};
  static constexpr auto PostRestore = &C::PostRestore;
};
RSE_REGISTER(FWxStylesCollection)

void FWxStylesCollection::AddStyle(FWxStyle* style) {
  // Removing first keeps a style from standing here twice. A style added again moves to the end
  // and, if it was the default, is the default no longer.
  RemoveStyle(style);
  m_styles.push_back(style);
}

void FWxStylesCollection::RemoveStyle(FWxStyle* style) {
  std::erase(m_styles, RSeRef(style));
  if (m_default == RSeRef(style)) m_default = {};
}

FWxStyle* FWxStylesCollection::GetDefaultStyle() const {
  // A default whose target is gone counts as unset, and the first style still present stands in
  // for it.
  if (FWxStyle* style = m_default.GetTarget()) return style;
  for (const RSeRef<FWxStyle>& style : m_styles)
    if (style.HasTarget()) return style.GetTarget();
  return nullptr;
}

FWxStyle* FWxStylesCollection::GetStyleByName(const WString& name, std::int32_t) const {
  for (const RSeRef<FWxStyle>& ref : m_styles)
    if (FWxStyle* style = ref.GetTarget(); style && style->GetStyleName() == name) return style;
  return nullptr;
}

UTxResult FWxStylesCollection::PostRestore(RSeMetaContext&) {
  const auto* styles = RSe::Service<IFxStyles>(this);
  // Without the service or its manager the collection stays unlisted, and the restore still
  // succeeds.
  if (FBxStylesManager* manager = styles ? styles->GetStylesManager() : nullptr) manager->AddCollection(this);
  return {};
}

FWxStylesCollection* FBxStylesManager::GetCollection(const char* internalName) const {
  const WString name = FromUtf8(internalName);
  for (const RSeRef<FWxStylesCollection>& ref : m_collections)
    if (FWxStylesCollection* collection = ref.GetTarget(); collection && collection->InternalName() == name)
      return collection;
  return nullptr;
}

FWxStylesCollection* FBxStylesManager::MakeCollection(const char* internalName, RSeSegment* segment) {
  auto* collection = RSe::New<FWxStylesCollection>(segment, internalName);
  AddCollection(collection);
  return collection;
}
