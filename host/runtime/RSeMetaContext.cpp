#include "host/runtime/RSeMetaContext.h"

#include "host/runtime/RSeSegment.h"

void RSeAddrVector::Reset(std::uint32_t count) {
  m_entries.assign(std::size_t{count} + 1, {});
  m_links = {};
}

void RSeAddrVector::Set(std::uint32_t index, RSeVMeta* object) {
  if (index >= m_entries.size()) m_entries.resize(std::size_t{index} + 1);
  m_entries[index].object = object;
}

RSeVMeta* RSeAddrVector::At(std::uint32_t index) const {
  if (m_entries.size() == 1) return nullptr;
  if (index >= m_entries.size()) UTX_THROW_BAD_DATA();
  return m_entries[index].object;
}

RSeVMeta* RSeAddrVector::Find(std::uint32_t index, const RSeMetaType* expected) const {
  RSeVMeta* object = At(index);
  if (object && !expected->IsMetaBaseOf(object->GetMeta())) UTX_THROW_BAD_DATA();
  return object;
}

RSeVMeta* RSeAddrVector::Refer(std::uint32_t index, const RSeMetaType* expected) {
  m_links.AddReferred(index);
  return Find(index, expected);
}

RSeVMeta* RSeAddrVector::Use(std::uint32_t index, const RSeMetaType* expected, EUse use) {
  RSeVMeta* object = Find(index, expected);
  if (!object) return nullptr;
  Entry& entry = m_entries[index];
  if (entry.use != Free && (entry.use != Shared || use != Shared)) UTX_THROW_BAD_DATA();
  if (use == Owned && entry.mayBeEnded) UTX_THROW_BAD_DATA();
  entry.use = use;
  RSePlacement* placement = object->Placement();
  if (use != Shared && placement) placement->owner = RSePlacement::Claimed;
  return object;
}

void RSeAddrVector::Claim(const RSeVMeta& object) {
  Use(object.Placement()->storedIndex, object.GetMeta(), OwnedByReference);
}

void RSeAddrVector::ClaimEnd(const RSeRefBase& ref) {
  const RSePlacement* placement = ref.IsLoaded() ? ref.Target()->Placement() : nullptr;
  if (!placement || placement->storedIndex >= m_entries.size()) return;
  Entry& entry = m_entries[placement->storedIndex];
  if (entry.use == Owned) UTX_THROW_BAD_DATA();
  entry.mayBeEnded = true;
}

void RSeAddrVector::HoldCounted() {
  for (Entry& entry : m_entries) {
    entry.isHeld = entry.object && RSeMeta<RSeCountedObj>::Get()->IsMetaBaseOf(entry.object->GetMeta());
    if (entry.isHeld) static_cast<RSeCountedObj*>(entry.object)->AddRef();
  }
}

void RSeAddrVector::ReleaseCounted() {
  for (Entry& entry : m_entries) {
    if (!std::exchange(entry.isHeld, false) || !entry.object) continue;
    auto* counted = static_cast<RSeCountedObj*>(entry.object);
    if (entry.use == Shared) counted->Release();
    else --counted->m_count;
  }
}
