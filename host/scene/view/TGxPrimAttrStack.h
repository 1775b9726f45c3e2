#pragma once

#include "host/scene/view/TGxPrimitiveAttr.h"

#include <vector>

// The attributes of one item, of one drawing pass, or of several lists that share the stack. Counted by its users.
class TGxPrimAttrStack : public RSeCountedObj {
  RSE_CLASS(TGxPrimAttrStack)
 public:
  TGxPrimAttrStack() = default;
  explicit TGxPrimAttrStack(const RSeStream* stream) : RSeCountedObj(stream) {}
  TGxPrimAttrStack(const TGxPrimAttrStack& other) = default;  // shares the attributes
  TGxPrimAttrStack& operator=(const TGxPrimAttrStack& other) = default;

  void Push(SmartPtr<TGxPrimitiveAttr> attribute);  // null is left out
  void Remove(TGxPrimitiveAttr* attribute);

  // Pop goes back to the last mark, which ends with it. Marks nest; without one Pop does nothing.
  void Mark();
  void Pop();

  bool IsEmpty() const { return m_attributes.empty(); }
  std::int32_t Size() const { return static_cast<std::int32_t>(m_attributes.size()); }
  const SmartPtr<TGxPrimitiveAttr>& At(std::int32_t index) const { return m_attributes[index]; }

  SmartPtr<TGxPrimitiveAttr> Find(std::int32_t type) const;  // the first of that type, or null
  bool Contains(std::uint32_t mask) const;                   // any whose type has its bit, 1 << type, in the mask

  // Brings all into force in order, or ends that. Calls nest strictly.
  void Apply(GRxDrawTarget* target, TGxPrimAttrCtx* context);
  void UnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context);

  virtual void AddToDump(CStringArray& lines);
  virtual void AddToXML(TGxXMLContext* xml) const;

 private:
  std::vector<SmartPtr<TGxPrimitiveAttr>> m_attributes;
  std::vector<std::uint32_t> m_marks;  // sizes to go back to
};
