/*
 * Turns values into the packed bytes of a document and back. Writing appends to a growing block;
 * reading moves a position through borrowed bytes and stops at a limit, which class levels narrow
 * while they are at work. Objects go as numbers from the storage index, and the links in the
 * context note which were referred to or held. Reading yields only those numbers, so a later
 * fix-up has to put objects in their place.
 */
#include "host/runtime/RSeStream.h"

#include "host/runtime/RSeLayout.h"
#include "host/runtime/RSeMetaContext.h"
#include "host/runtime/RSeRefusal.h"
#include "host/runtime/RSeStorageIndex.h"

#include <cstdlib>
#include <new>
#include <utility>

RSeBytes::RSeBytes(std::span<const std::uint8_t> bytes) {
  if (!bytes.empty()) std::memcpy(Append(bytes.size()), bytes.data(), bytes.size());
}
RSeBytes::RSeBytes(RSeBytes&& other) noexcept
    : m_data(std::exchange(other.m_data, nullptr)),
      m_size(std::exchange(other.m_size, 0)),
      m_capacity(std::exchange(other.m_capacity, 0)) {}
// The old block goes to the other one, whose destructor frees it.
RSeBytes& RSeBytes::operator=(RSeBytes&& other) noexcept {
  std::swap(m_data, other.m_data);
  std::swap(m_size, other.m_size);
  std::swap(m_capacity, other.m_capacity);
  return *this;
}
RSeBytes::~RSeBytes() { std::free(m_data); }

// Large blocks move by their pages and are not copied.
void RSeBytes::Grow(std::size_t count) {
  // Growing by half keeps many small appends cheap. An empty block asked for 4 bytes gets 256;
  // when those are full, one more byte makes it 640.
  const std::size_t capacity = std::max<std::size_t>(m_size + count, m_capacity + m_capacity / 2 + 256);
  void* data = std::realloc(m_data, capacity);
  // The old block is still valid here and still owned, since realloc leaves it alone when it
  // fails.
  if (!data) throw std::bad_alloc();
  m_data = static_cast<std::uint8_t*>(data);
  m_capacity = capacity;
}

RSeStream::RSeStream(RSeMetaContext& context, RSeStorageIndex* index, RSeSegment* segment)
    : m_context(&context), m_index(index), m_segment(segment) {}

RSeStream::RSeStream(std::span<const std::uint8_t> bytes, RSeMetaContext& context, RSeStorageIndex* index,
                     RSeSegment* segment)
    : m_context(&context), m_index(index), m_segment(segment), m_input(bytes), m_limit(bytes.size()) {}

void RSeStream::Write(const WString& text) {
  const auto length = static_cast<std::uint32_t>(text.size());
  Write(length);
  Write(text.data(), length);
}
void RSeStream::Read(WString& text) {
  // The count is in UTF-16 units and is checked against the bytes left before any memory is taken
  // for it.
  text.resize(ReadCount(sizeof(char16_t)));
  Read(text.data(), static_cast<std::uint32_t>(text.size()));
}

void RSeStream::Write(const UTxGUID& guid) {
  Write(guid.data1);
  Write(guid.data2);
  Write(guid.data3);
  Write(guid.data4.data(), 8);
}
void RSeStream::Read(UTxGUID& guid) {
  Read(guid.data1);
  Read(guid.data2);
  Read(guid.data3);
  Read(guid.data4.data(), 8);
}

// A reference that is not loaded is written like a null one.
void RSeStream::Write(const RSeRefBase& ref) { _WriteHelper(ref.IsLoaded() ? ref.Target() : nullptr); }
void RSeStream::Read(RSeRefBase& ref) { ref = RSeRefBase::FromStoredIndex(ReadIndex()); }
void RSeStream::Write(const RSeRefBase* refs, std::uint32_t count) {
  for (std::uint32_t i = 0; i < count; ++i) Write(refs[i]);
}
void RSeStream::Read(RSeRefBase* refs, std::uint32_t count) {
  for (std::uint32_t i = 0; i < count; ++i) Read(refs[i]);
}

void RSeStream::_WriteHelper(const RSeVMeta* object) { m_context->Links().AddReferred(WriteIndex(object)); }
void RSeStream::Read(void*& index) { index = reinterpret_cast<void*>(std::uintptr_t{ReadIndex()}); }

void RSeStream::WriteHeld(const RSeVMeta* object) { m_context->Links().AddHeld(WriteIndex(object)); }
// Loading notes the holding too, as saving does; plain references are noted only when saving.
std::uint32_t RSeStream::ReadHeld() {
  const std::uint32_t index = ReadIndex();
  m_context->Links().AddHeld(index);
  return index;
}

bool RSeStream::Stores(const RSeVMeta* object) const { return m_index && m_index->IsStored(object); }
std::uint32_t RSeStream::PlaceOf(const RSeRefBase& ref) const {
  return m_index && ref.IsLoaded() ? m_index->PlaceOf(ref.Target()) : 0;
}

std::uint32_t RSeStream::WriteIndex(const RSeVMeta* object) {
  const std::uint32_t index = m_index ? m_index->IndexOf(object) : 0;
  // Must come before the write, so that the size is still the offset at which the index will lie.
  if (m_layout) m_layout->references.push_back({m_bytes.size(), m_context->Links().Holder(), index});
  Write(index);
  return index;
}
std::uint32_t RSeStream::ReadIndex() {
  std::uint32_t index;
  Read(index);
  return index;
}

void RSeStream::Refuse(const char* flaw) const {
  // With a layout to fill, flaws are let pass and the save goes on.
  if (!m_layout) throw RSeRefusal(m_input.empty() ? RSeRefusal::Saving : RSeRefusal::Loading, m_context->GetMT(), flaw);
}

void RSeStream::WriteType(const RSeMetaType* type) {
  const bool isGeneric = !m_index || type == _GetMeta(static_cast<const void*>(nullptr));
  Write(isGeneric ? c_genericType : m_index->CodeOf(type));
}
void RSeStream::ReadType(RSeMetaType*& type) {
  RSeTypeCode code;
  Read(code);
  // The caller's expected class stays as it is.
  if (code == c_genericType) return;
  RSeMetaType* stored = m_index ? m_index->ClassOf(code) : nullptr;
  if (!type->IsMetaBaseOf(stored)) UTX_THROW_BAD_DATA();
  type = stored;
}

std::uint32_t RSeStream::ReadCount(std::uint32_t bytesEach) {
  std::uint32_t count;
  Read(count);
  // Multiplied in 64 bits, as 0x80000000 items of 2 bytes would come to 0 in 32.
  if (std::uint64_t{count} * bytesEach > Remaining()) UTX_THROW_BAD_DATA();
  return count;
}

void RSeStream::MoveTo(std::size_t position) {
  if (position > m_limit) UTX_THROW_BAD_DATA();
  m_position = position;
}

void RSeStream::SkipLevel() { const Part skipped(*this); }

std::size_t RSeStream::BeginLevel() {
  // Holds the place of the length. The start is returned as an offset, because the block may move
  // as it grows.
  Write(std::uint64_t{0});
  return m_bytes.size();
}
void RSeStream::EndLevel(std::size_t start) {
  const std::uint64_t length = m_bytes.size() - start;
  if (m_layout) m_layout->levels.push_back({start, m_bytes.size()});
  // A level begun at offset 100 starts at 108; if it ends at 128, the length 20 is put at 100.
  std::memcpy(m_bytes.data() + start - sizeof(length), &length, sizeof(length));
}

RSeStream::Part::Part(RSeStream& stream) : m_stream(stream), m_outerLimit(stream.m_limit) {
  std::uint64_t length;
  stream.Read(length);
  // An inner level can't reach beyond the outer one.
  if (length > stream.Remaining()) UTX_THROW_BAD_DATA();
  stream.m_limit = stream.m_position + length;
}
// Goes to the level's end however much of it was read, then restores the outer limit.
RSeStream::Part::~Part() { m_stream.m_position = std::exchange(m_stream.m_limit, m_outerLimit); }
