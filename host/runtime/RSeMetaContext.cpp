#include "host/runtime/RSeMetaContext.h"

#include "host/runtime/RSeSegment.h"

void RSeAddrVector::Reset(std::uint32_t count) {
  m_entries.assign(std::size_t{count} + 1, {});
  m_holds.clear();
  m_blank = false;
}

void RSeAddrVector::Set(std::uint32_t index, RSeVMeta* object) {
  if (index >= m_entries.size()) m_entries.resize(std::size_t{index} + 1);
  m_entries[index].object = object;
}

RSeVMeta* RSeAddrVector::At(std::uint32_t index) const {
  if (m_blank || m_entries.size() == 1) return nullptr;
  if (index >= m_entries.size()) UTX_THROW_BAD_DATA();
  return m_entries[index].object;
}

RSeVMeta* RSeAddrVector::Find(std::uint32_t index, const RSeMetaType* expected) const {
  RSeVMeta* object = At(index);
  if (object && !expected->IsMetaBaseOf(object->GetMeta())) UTX_THROW_BAD_DATA();
  return object;
}

RSeVMeta* RSeAddrVector::Use(std::uint32_t index, const RSeMetaType* expected, EUse use) {
  RSeVMeta* object = Find(index, expected);
  if (!object) return nullptr;
  EUse& current = m_entries[index].use;
  if (current != Free && (current != Shared || use != Shared)) UTX_THROW_BAD_DATA();
  current = use;
  RSePlacement* placement = object->Placement();
  if (use == Owned && placement) placement->owner = RSePlacement::Claimed;
  m_holds.push_back({m_holder, index});
  return object;
}
RSeVMeta* RSeAddrVector::Claim(std::uint32_t index, const RSeMetaType* expected) { return Use(index, expected, Owned); }
RSeVMeta* RSeAddrVector::Share(std::uint32_t index, const RSeMetaType* expected) {
  return Use(index, expected, Shared);
}

bool RSeAddrVector::IsRestored(const RSeVMeta* object) {
  const RSePlacement* placement = object ? object->Placement() : nullptr;
  return placement && placement->storedIndex && placement->Object() == object;
}

// Takes away, again and again, the objects that nobody holds any more. What never comes free is a circle.
void RSeAddrVector::CheckHolders() const {
  constexpr std::uint32_t c_deepest = 2000;  // destructors go down such a chain by recursion
  std::vector<std::uint32_t> holders(m_entries.size()), firstHold(m_entries.size() + 1);
  for (const Hold& hold : m_holds) {
    ++holders[hold.held];
    ++firstHold[hold.holder + 1];
  }
  for (std::size_t i = 1; i < firstHold.size(); ++i) firstHold[i] += firstHold[i - 1];
  std::vector<std::uint32_t> held(m_holds.size());
  for (auto next = firstHold; const Hold& hold : m_holds) held[next[hold.holder]++] = hold.held;

  std::vector<std::uint32_t> free;
  for (std::uint32_t i = 0; i < holders.size(); ++i)
    if (!holders[i]) free.push_back(i);
  std::uint32_t depth = 0;
  std::size_t taken = 0;
  for (std::vector<std::uint32_t> next; !free.empty(); free.swap(next), next.clear(), ++depth)
    for (std::uint32_t holder : free) {
      ++taken;
      for (std::uint32_t i = firstHold[holder]; i < firstHold[holder + 1]; ++i)
        if (--holders[held[i]] == 0) next.push_back(held[i]);
    }
  if (taken < holders.size() || depth > c_deepest) UTX_THROW_BAD_DATA();
}
