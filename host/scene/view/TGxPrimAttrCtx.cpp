/*
 * Tracks which attributes are in force and which of each type wins. Enter and Leave work on one
 * nested list of entries; an entry remembers the winner it found, so leaving in reverse order
 * restores the former state without a search. Stacks, node attributes and single pushes all go
 * through this pair. Entries hold plain pointers, so attributes must live until they leave; only
 * Push keeps a reference.
 */
#include "host/scene/view/TGxPrimAttrCtx.h"

#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxPrimAttrStack.h"

#include <cassert>

void TGxPrimAttrCtx::Enter(TGxPrimitiveAttr* attribute, GRxDrawTarget* target) {
  const std::int32_t type = attribute->GetPrimitiveType();
  assert(type >= 0 && type < TGxPrimitiveAttrType::Count);
  std::uint32_t& winner = m_winners[type & c_typeMask];
  m_typesMet |= 1u << (type & c_typeMask);

  // At equal priority the inner one wins. Winners are entry numbers from 1: with A as entry 1 and
  // B of the same type and priority entered next, B stores 1 as outerWinner and the winner becomes
  // 2; leaving B puts 1 back.
  const bool wins = !winner || attribute->GetPriority() >= m_entries[winner - 1].attribute->GetPriority();
  const bool draws = target && (wins || attribute->CountsBeside(*m_entries[winner - 1].attribute));
  m_entries.push_back({attribute, winner, static_cast<std::uint8_t>(type & c_typeMask), draws});
  if (wins) winner = static_cast<std::uint32_t>(m_entries.size());
  // Comes last, so that an attribute that won is already what Find answers.
  if (draws) attribute->OnApply(target, this);
}

void TGxPrimAttrCtx::Leave(GRxDrawTarget* target) {
  if (m_entries.empty()) return;
  const Entry entry = m_entries.back();
  if (entry.draws && target) entry.attribute->OnUnApply(target, this);
  m_winners[entry.type] = entry.outerWinner;
  m_entries.pop_back();
}

void TGxPrimAttrCtx::Push(SmartPtr<TGxPrimitiveAttr> attribute) {
  if (!attribute) return;
  Enter(attribute.get(), nullptr);
  m_pushed.push_back(std::move(attribute));
}

void TGxPrimAttrCtx::Pop() {
  if (m_pushed.empty()) return;
  assert(m_entries.back().attribute == m_pushed.back().get());
  // The entry goes before the reference that may be keeping its attribute alive.
  Leave(nullptr);
  m_pushed.pop_back();
}

bool TGxPrimAttrCtx::IsVisible() const {
  const std::uint32_t visibility = m_winners[TGxPrimitiveAttrType::Visibility];
  const std::uint32_t layer = m_winners[TGxPrimitiveAttrType::Layer];
  if (!visibility && !layer) return true;
  // One of the two is 0, so the OR yields the other's entry number.
  if (!visibility || !layer) return m_entries[(visibility | layer) - 1].attribute->ShowsItem();

  // Both in force: the higher priority counts, among equals the inner one.
  const auto& [inner, outer] = std::minmax(visibility, layer, std::greater());
  // Entry numbers grow inwards, and std::greater makes minmax give the larger first: 3 and 5 make
  // inner 5 and outer 3.
  const TGxPrimitiveAttr& innerAttribute = *m_entries[inner - 1].attribute;
  const TGxPrimitiveAttr& outerAttribute = *m_entries[outer - 1].attribute;
  return (innerAttribute.GetPriority() >= outerAttribute.GetPriority() ? innerAttribute : outerAttribute).ShowsItem();
}

bool TGxPrimAttrCtx::IsInForce(const TGxPrimAttrStack* stack) const {
  for (const StackInForce& inForce : m_stacks)
    if (inForce.stack == stack) return true;
  return false;
}

void TGxPrimAttrCtx::EnterStack(const TGxPrimAttrStack& stack, GRxDrawTarget* target) {
  m_stacks.push_back({&stack, m_entries.size()});
  for (std::int32_t i = 0; i < stack.Size(); ++i) Enter(stack.At(i).get(), target);
}

void TGxPrimAttrCtx::LeaveStack([[maybe_unused]] const TGxPrimAttrStack& stack, GRxDrawTarget* target) {
  if (m_stacks.empty()) return;
  assert(m_stacks.back().stack == &stack);
  LeaveTo(m_stacks.back().depth, target);
  m_stacks.pop_back();
}

void TGxPrimAttrCtx::Scope::Apply(const TGxPrimAttrStack* stack) {
  // Lists can share a stack; entering it again inside itself would apply its attributes twice.
  if (stack && !stack->IsEmpty() && !m_context.IsInForce(stack)) m_context.EnterStack(*stack, m_target);
}

void TGxPrimAttrCtx::Scope::ApplyNodeAttributes(const RSeIDed& item) {
  if (m_context.m_nodeAttributes)
    m_context.m_nodeAttributes->ForEachOf(RSeRefBase(&item), [&](TGxPrimitiveAttr& attribute) { Apply(attribute); });
}

void TGxPrimAttrCtx::Scope::ApplyItem(const RSeIDed& item, const TGxPrimAttrStack* own, const OlGeMatrix3d* transform) {
  m_context.m_itemTransform = transform;
  // Node attributes go first, so at equal priority the item's own, entered later, win.
  ApplyNodeAttributes(item);
  Apply(own);
  m_context.m_itemTransform = nullptr;
}

TGxPrimAttrCtx::NodeScope::NodeScope(TGxPrimAttrCtx& context, GRxDrawTarget* target,
                                     const TGxDLNodePrimAttrStack* attributes)
    : m_context(context), m_outer(context.m_nodeAttributes), m_scope(context, target) {
  context.m_nodeAttributes = attributes;
  if (attributes) attributes->ForEachOf({}, [&](TGxPrimitiveAttr& attribute) { m_scope.Apply(attribute); });
}
