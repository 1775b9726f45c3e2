#pragma once

#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"
#include "host/utility/UTxGUID.h"
#include "host/utility/UTxResult.h"

#include <cstdint>
#include <cstring>
#include <iterator>
#include <span>
#include <type_traits>
#include <vector>

struct RSeLayout;
class RSeMetaContext;
class RSeSegment;
class RSeStorageIndex;

// A block of bytes that grows without copying what it holds where the system can help it.
class RSeBytes {
 public:
  RSeBytes() = default;
  explicit RSeBytes(std::span<const std::uint8_t> bytes);
  RSeBytes(RSeBytes&& other) noexcept;
  RSeBytes& operator=(RSeBytes&& other) noexcept;
  ~RSeBytes();

  std::uint8_t* data() { return m_data; }
  const std::uint8_t* data() const { return m_data; }
  std::size_t size() const { return m_size; }
  std::uint8_t& operator[](std::size_t i) { return m_data[i]; }
  operator std::span<const std::uint8_t>() const { return {m_data, m_size}; }

  // Room for so many more bytes, whose content is undefined.
  std::uint8_t* Append(std::size_t count) {
    if (m_capacity - m_size < count) Grow(count);
    std::uint8_t* room = m_data + m_size;
    m_size += count;
    return room;
  }

 private:
  void Grow(std::size_t count);

  std::uint8_t* m_data = nullptr;
  std::size_t m_size = 0;
  std::size_t m_capacity = 0;
};

// Values that are stored as their bytes. Arrays of them move as one block. Libraries add their own plain structs.
template <class T>
inline constexpr bool RSeIsPlainData = std::is_arithmetic_v<T> && !std::is_same_v<T, bool>;

// Walks values that lie packed among bytes, aligned or not.
template <class T>
class RSePacked {
 public:
  using iterator_category = std::random_access_iterator_tag;
  using value_type = T;
  using difference_type = std::ptrdiff_t;
  using pointer = const T*;
  using reference = T;

  explicit RSePacked(const std::uint8_t* bytes) : m_bytes(bytes) {}
  T operator*() const {
    T value;
    std::memcpy(&value, m_bytes, sizeof(T));
    return value;
  }
  RSePacked& operator++() {
    m_bytes += sizeof(T);
    return *this;
  }
  RSePacked& operator--() { return *this += -1; }
  RSePacked& operator+=(std::ptrdiff_t count) {
    m_bytes += count * static_cast<std::ptrdiff_t>(sizeof(T));
    return *this;
  }
  friend RSePacked operator+(RSePacked it, std::ptrdiff_t count) { return it += count; }
  friend std::ptrdiff_t operator-(RSePacked a, RSePacked b) { return (a.m_bytes - b.m_bytes) / sizeof(T); }
  bool operator==(const RSePacked&) const = default;

 private:
  const std::uint8_t* m_bytes;
};

using RSeTypeCode = std::uint32_t;

// The bytes of a document, written or read. Reading past the end, or past the part that belongs to the class level
// at work, throws UTxException.
class RSeStream {
 public:
  static constexpr RSeTypeCode c_genericType = 0x10000000;

  // For writing. The context and the index of objects belong to whoever drives the pass.
  RSeStream(RSeMetaContext& context, RSeStorageIndex* index = nullptr, RSeSegment* segment = nullptr);
  // For reading.
  RSeStream(std::span<const std::uint8_t> bytes, RSeMetaContext& context, RSeStorageIndex* index = nullptr,
            RSeSegment* segment = nullptr);

  RSeMetaContext& GetMetaContext() { return *m_context; }
  // Of the object at work; null outside of documents.
  RSeSegment* GetSegment() { return m_segment; }
  void SetSegment(RSeSegment* segment) { m_segment = segment; }

  template <class T>
  requires RSeIsPlainData<T>
  void Write(const T& value) { std::memcpy(m_bytes.Append(sizeof(T)), &value, sizeof(T)); }
  template <class T>
  requires RSeIsPlainData<T>
  void Read(T& value) { std::memcpy(&value, Take(sizeof(T)), sizeof(T)); }
  template <class T>
  requires RSeIsPlainData<T>
  void Write(const T* values, std::uint32_t count) {
    if (count) std::memcpy(m_bytes.Append(sizeof(T) * count), values, sizeof(T) * count);
  }
  template <class T>
  requires RSeIsPlainData<T>
  void Read(T* values, std::uint32_t count) {
    if (count) std::memcpy(values, Take(sizeof(T) * count), sizeof(T) * count);
  }
  // The same into a vector, whose memory is written only once.
  template <class T, class A>
  requires RSeIsPlainData<T>
  void Read(std::vector<T, A>& values, std::uint32_t count) {
    const RSePacked<T> first(Take(sizeof(T) * count));
    values.assign(first, first + count);
  }
  void Write(bool value) { Write(static_cast<std::uint8_t>(value)); }
  void Read(bool& value) {
    std::uint8_t byte;
    Read(byte);
    value = byte != 0;
  }
  void Write(const WString& text);
  void Read(WString& text);
  void Write(const UTxGUID& guid);
  void Read(UTxGUID& guid);

  // A reference is written as its target's index and read back as one; the fix-up turns it into a reference again.
  void Write(const RSeRefBase& ref);
  void Read(RSeRefBase& ref);
  void Write(const RSeRefBase* refs, std::uint32_t count);
  void Read(RSeRefBase* refs, std::uint32_t count);

  // Whether the document that is written holds the object. References to others are stored as empty ones.
  bool Stores(const RSeVMeta* object) const;
  bool Stores(const RSeRefBase& ref) const { return ref.IsLoaded() && Stores(ref.Target()); }
  std::uint32_t PlaceOf(const RSeRefBase& ref) const;  // among all that was placed in the document that is written
  template <class T>
  bool Stores(const SmartPtr<T>& pointer) const {
    return Stores(pointer.get());
  }

  // Pointers to objects that are stored on their own; the fix-up must follow. First those that hold nothing.
  void _WriteHelper(const RSeVMeta* object);
  void Read(void*& index);
  template <class T>
  void Write(const SmartPtr<T>& pointer) {
    WriteHeld(pointer.get());
  }
  template <class T>
  void Read(SmartPtr<T>& pointer) {
    pointer = SmartPtr<T>::FromStoredIndex(ReadHeld());
  }
  template <class T>
  void Write(const RSeOwned<T>& pointer) {
    WriteHeld(pointer.get());
  }
  template <class T>
  void Read(RSeOwned<T>& pointer) {
    pointer = RSeOwned<T>::FromStoredIndex(ReadHeld());
  }

  // What must hold of stored data. Saving and loading ask alike, so that nothing is saved that would not load: both
  // throw RSeRefusal, which names the class at work and the flaw ("has no height").
  void Require(bool holds, const char* flaw) {
    if (!holds) Refuse(flaw);
  }
  void RequireWithin(double value, double least, double most) {
    Require(value >= least && value <= most, "holds a number that is out of range");
  }

  // The code of a class in this document. Reading takes the class expected there and gives back the one stored, in
  // its stored version; a class that does not derive from the expected one throws. It may be a derived class, so only
  // objects made by it may be loaded with it: members go through RSeCodec.
  void WriteType(const RSeMetaType* type);
  void ReadType(RSeMetaType*& type);

  // A stored count of things that take at least so many bytes each; throws when the rest cannot hold them.
  std::uint32_t ReadCount(std::uint32_t bytesEach = 1);

  std::size_t Position() const { return m_position; }  // of reading
  void MoveTo(std::size_t position);                   // within what may be read now
  void SkipLevel();                                    // a whole class level
  std::size_t Remaining() const { return m_limit - m_position; }
  const RSeBytes& Bytes() const { return m_bytes; }  // what was written
  RSeBytes TakeBytes() { return std::move(m_bytes); }

 private:
  friend class RSeDatabase;
  friend class RSeMetaType;

  // Each class level is stored behind its length, 64 bits, filled in when it ends.
  std::size_t BeginLevel();
  void EndLevel(std::size_t start);

  // Keeps reading to one class level while it lives, then skips what is left of it.
  class Part {
   public:
    explicit Part(RSeStream& stream);
    ~Part();

   private:
    RSeStream& m_stream;
    std::size_t m_outerLimit;
  };

  void Refuse(const char* flaw) const;
  std::uint32_t WriteIndex(const RSeVMeta* object);
  std::uint32_t ReadIndex();
  void WriteHeld(const RSeVMeta* object);
  std::uint32_t ReadHeld();
  const std::uint8_t* Take(std::size_t count) {
    if (Remaining() < count) UTX_THROW_BAD_DATA();
    const std::uint8_t* bytes = m_input.data() + m_position;
    m_position += count;
    return bytes;
  }

  RSeMetaContext* m_context;
  RSeStorageIndex* m_index;
  RSeSegment* m_segment;
  RSeBytes m_bytes;                       // written
  std::span<const std::uint8_t> m_input;  // read
  std::size_t m_position = 0;
  std::size_t m_limit = 0;
  RSeLayout* m_layout = nullptr;  // filled by a save that checks nothing
};
