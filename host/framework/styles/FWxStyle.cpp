/*
 * Holds what styles share: a stored name, an edit word that waits until UpdateDependents reports
 * it, and a use count that is kept in memory only.
 */
#include "host/framework/styles/FWxStyle.h"

#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(FWxStyle, RSeIDed, RSeField(&Self::m_name))

FWxStyle& FWxStyle::operator=(const FWxStyle& other) {
  m_name = other.m_name;
  return *this;
}

bool FWxStyle::operator==(const FWxStyle& other) const {
  // The class is compared too, so styles of different kinds differ even under the same name.
  return GetMeta() == other.GetMeta() && m_name == other.m_name;
}

void FWxStyle::UpdateDependents() {
  constexpr RSeEventSet c_allPostEvents = 0x2AAAAAAAAAAAAAAA;
  if (!m_editWord) return;
  FWxStyleEditEvent event(this, 0, m_editWord);
  RSeNotifier::NotifyOf(event, c_allPostEvents);
  // Clearing the word makes a second call without a new edit return early.
  MarkEdited(0);
}

void FWxStyle::GetReferencedStyles(std::vector<RSeRef<FWxStyle>>&, std::vector<WString>&) {}

WString FWxStyle::GetStylesCollectionName() { return FromUtf8(GetInternalStylesCollectionName()); }

void FWxStyle::IncrementUseCount(void*) { ++m_useCount; }
void FWxStyle::DecrementUseCount(void*, std::int32_t times) { m_useCount -= times; }
