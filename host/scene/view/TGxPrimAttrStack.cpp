/*
 * Holds an ordered list of attributes and the marks to which Pop cuts it back. Applying hands the
 * whole list to a TGxPrimAttrCtx, which decides the winners; the stack itself looks at no
 * priorities. Push keeps nulls out, as the searches and the output dereference the elements
 * unchecked.
 */
#include "host/scene/view/TGxPrimAttrStack.h"

#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <algorithm>

RSE_REGISTER_FIELDS(TGxPrimAttrStack, RSeCountedObj, RSeField(&Self::m_attributes).WithoutGaps())

void TGxPrimAttrStack::Push(SmartPtr<TGxPrimitiveAttr> attribute) {
  if (attribute) m_attributes.push_back(std::move(attribute));
}

void TGxPrimAttrStack::Remove(TGxPrimitiveAttr* attribute) {
  // Backwards, so that erasing moves only elements already looked at; every occurrence goes.
  for (std::size_t i = m_attributes.size(); i-- > 0;) {
    if (m_attributes[i].get() != attribute) continue;
    m_attributes.erase(m_attributes.begin() + static_cast<std::ptrdiff_t>(i));
    // Marks are sizes: with A, B, C and a mark of 2, removing A makes it 1, so Pop still keeps B;
    // removing C leaves it at 2.
    for (std::uint32_t& mark : m_marks)
      if (mark > i) --mark;
  }
}

void TGxPrimAttrStack::Mark() { m_marks.push_back(static_cast<std::uint32_t>(m_attributes.size())); }

void TGxPrimAttrStack::Pop() {
  if (m_marks.empty()) return;
  // Only ever cuts: growing would add null pointers.
  if (m_attributes.size() > m_marks.back()) m_attributes.resize(m_marks.back());
  m_marks.pop_back();
}

SmartPtr<TGxPrimitiveAttr> TGxPrimAttrStack::Find(std::int32_t type) const {
  auto found = std::find_if(m_attributes.begin(), m_attributes.end(),
                            [type](const auto& attribute) { return attribute->GetPrimitiveType() == type; });
  return found == m_attributes.end() ? nullptr : *found;
}

bool TGxPrimAttrStack::Contains(std::uint32_t mask) const {
  return std::any_of(m_attributes.begin(), m_attributes.end(),
                     [mask](const auto& attribute) { return mask >> attribute->GetPrimitiveType() & 1; });
}

void TGxPrimAttrStack::Apply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  if (context) context->EnterStack(*this, target);
}

void TGxPrimAttrStack::UnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  if (context) context->LeaveStack(*this, target);
}

void TGxPrimAttrStack::AddToDump(CStringArray& lines) {
  lines.Add(GetMeta()->Name());
  for (const auto& attribute : m_attributes) attribute->AddToDump(lines);
}

void TGxPrimAttrStack::AddToXML(TGxXMLContext* xml) const {
  const auto level = xml->Level(u"attrs", u"TGxPrimAttrStack");
  for (const auto& attribute : m_attributes) attribute->AddToXML(xml);
}
