/*
 * Holds attributes in order of pushing and picks among them by class or by kind. Mark and
 * PopToMark bracket a step down and back up. Marks are sizes of the list, so a change elsewhere
 * than at its end must adjust them. The look-ups for a single winner share Best, which weighs
 * priority and order.
 */
#include "host/scene/nodes/TGxAttributeStack.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <algorithm>

RSE_REGISTER_FIELDS(TGxAttributeStack, RSeCountedObj, RSeField(&Self::m_attributes).WithoutGaps())

void TGxAttributeStack::Push(const Attribute& attribute) {
  if (attribute) m_attributes.push_back(attribute);
}

void TGxAttributeStack::Remove(const TGxAttribute* attribute) {
  auto found =
      std::find_if(m_attributes.begin(), m_attributes.end(), [&](const Attribute& a) { return a.get() == attribute; });
  if (found == m_attributes.end()) return;
  const auto position = static_cast<std::size_t>(found - m_attributes.begin());
  // With A, B, C and a mark at 2, removing A moves the mark to 1, so that PopToMark still keeps B.
  // Removing C, at position 2, leaves the mark as it is.
  for (std::size_t& mark : m_marks)
    if (mark > position) --mark;
  m_attributes.erase(found);
}

void TGxAttributeStack::Clear() {
  m_attributes.clear();
  // A mark left over would make PopToMark grow the list with null pointers, which the look-ups
  // dereference.
  m_marks.clear();
}

void TGxAttributeStack::PopToMark() {
  if (m_marks.empty()) return;
  m_attributes.resize(m_marks.back());
  m_marks.pop_back();
}

SmartPtr<TGxAttribute> TGxAttributeStack::Find(const std::type_info& type) const {
  return Best([&](const TGxAttribute& attribute) { return TGxIsSameType(attribute.GetTypeId(), type); });
}

bool TGxAttributeStack::FindAll(const std::type_info& type, std::vector<Attribute>& found) const {
  found.clear();
  std::copy_if(m_attributes.begin(), m_attributes.end(), std::back_inserter(found),
               [&](const Attribute& attribute) { return TGxIsSameType(attribute->GetTypeId(), type); });
  return !found.empty();
}

SmartPtr<TGxSceneVisibilityAttr> TGxAttributeStack::FindVisibilityAttr() const {
  return RSe::Cast<TGxSceneVisibilityAttr>(
      Best([](const TGxAttribute& attribute) { return attribute.IsVisibilityAttr(); }));
}

SmartPtr<TGxSceneSelectabilityAttr> TGxAttributeStack::FindSelectabilityAttr() const {
  const RSeMetaType* type = RSeMeta<TGxSceneSelectabilityAttr>::Get();
  return RSe::Cast<TGxSceneSelectabilityAttr>(
      Best([&](const TGxAttribute& attribute) { return type->IsMetaBaseOf(attribute.GetMeta()); }));
}

SmartPtr<TGxEditTargetAttr> TGxAttributeStack::FindEditTargetAttr() const { return Find<TGxEditTargetAttr>(); }
