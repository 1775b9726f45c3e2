#pragma once

#include "host/scene/nodes/TGxAttribute.h"

#include <concepts>

class TGxEditTargetAttr;
class TGxSceneSelectabilityAttr;
class TGxSceneVisibilityAttr;

// The attributes of one node, or those gathered on the way down to an occurrence. Iterates in the order of pushing;
// whoever removes while iterating walks a copy.
//
// Of several attributes that a look-up could answer the highest priority wins, and the last pushed among equals.
class TGxAttributeStack : public RSeCountedObj {
  RSE_CLASS(TGxAttributeStack)
 public:
  using Attribute = SmartPtr<TGxAttribute>;

  TGxAttributeStack() = default;
  explicit TGxAttributeStack(const RSeStream* stream) : RSeCountedObj(stream) {}

  void Push(const Attribute& attribute);  // null is left out
  void Remove(const TGxAttribute* attribute);
  void Clear();

  // Back to the last mark, the mark included; marks nest. Without a mark nothing happens.
  void Mark() { m_marks.push_back(m_attributes.size()); }
  void PopToMark();

  bool Empty() const { return m_attributes.empty(); }
  std::size_t Size() const { return m_attributes.size(); }
  auto begin() const { return m_attributes.begin(); }
  auto end() const { return m_attributes.end(); }

  // Exactly that class, as GetTypeId answers it; derived classes do not count.
  Attribute Find(const std::type_info& type) const;
  template <std::derived_from<TGxAttribute> T>
  SmartPtr<T> Find() const {
    return dynamic_cast<T*>(Best([](const TGxAttribute& a) { return TGxIsSameType(a.GetTypeId(), typeid(T)); }));
  }
  // All of that class, in order of pushing; false when there are none.
  bool FindAll(const std::type_info& type, std::vector<Attribute>& found) const;

  // By what the attribute is, derived classes included.
  SmartPtr<TGxSceneVisibilityAttr> FindVisibilityAttr() const;
  SmartPtr<TGxSceneSelectabilityAttr> FindSelectabilityAttr() const;
  SmartPtr<TGxEditTargetAttr> FindEditTargetAttr() const;

 private:
  template <class Accepts>
  TGxAttribute* Best(Accepts accepts) const {
    TGxAttribute* best = nullptr;
    for (const Attribute& attribute : m_attributes)
      if (accepts(*attribute) && (!best || attribute->GetPriority().value >= best->GetPriority().value))
        best = attribute.get();
    return best;
  }

  std::vector<Attribute> m_attributes;
  std::vector<std::size_t> m_marks;
};
