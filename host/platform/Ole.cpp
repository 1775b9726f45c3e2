/*
 * Keeps streams, storages and strings in memory behind COM interfaces. An object starts with one
 * user, its creator, and deletes itself when the last one releases it. AddViewObject puts objects
 * into a root storage by name, OpenStorage makes a new storage around the one it finds, and
 * OleLoad asks that object for an interface. Storages do not count the view objects, which
 * therefore have to outlive them.
 */
#include "host/platform/Ole.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <map>
#include <vector>

namespace {

// The three operations that every object here shares.
template <class Interface, const IID& id>
class Counted : public Interface {
 public:
  HRESULT QueryInterface(const IID& wanted, void** object) override {
    if (!object) return E_POINTER;
    const bool known = wanted == id || wanted == IID_IUnknown;
    *object = known ? static_cast<Interface*>(this) : nullptr;
    // The caller gets a user of its own and has to release it.
    if (known) AddRef();
    return known ? S_OK : E_NOINTERFACE;
  }
  std::uint32_t AddRef() override { return ++m_users; }
  std::uint32_t Release() override {
    // Kept in a local, because the object may be gone by the time the answer is given.
    const std::uint32_t left = --m_users;
    if (!left) delete this;
    return left;
  }

 protected:
  virtual ~Counted() = default;

 private:
  std::atomic<std::uint32_t> m_users{1};
};

class MemoryStream : public Counted<IStream, IID_IStream> {
 public:
  HRESULT Read(void* bytes, std::uint32_t size, std::uint32_t* read) override {
    // Seek and SetSize can leave the position behind the end. With 10 bytes and position 12 this
    // gives 10 - 10 = 0, where a plain difference would wrap.
    const std::uint64_t left = m_bytes.size() - std::min<std::uint64_t>(m_position, m_bytes.size());
    const auto count = static_cast<std::uint32_t>(std::min<std::uint64_t>(size, left));
    if (count) std::memcpy(bytes, &m_bytes[m_position], count);
    m_position += count;
    if (read) *read = count;
    return S_OK;
  }
  HRESULT Write(const void* bytes, std::uint32_t size, std::uint32_t* written) override {
    if (written) *written = 0;
    // Added in 64 bits, so the sum cannot wrap; a write that is too long stores nothing.
    if (m_position + size > c_longest) return E_FAIL;
    if (size) {
      // Writing behind the end fills the gap with zeros: 10 bytes, position 12 and size 4 make 16
      // bytes, with 10 and 11 zero. Inside, the length stays.
      m_bytes.resize(std::max<std::uint64_t>(m_bytes.size(), m_position + size));
      std::memcpy(&m_bytes[m_position], bytes, size);
    }
    m_position += size;
    if (written) *written = size;
    return S_OK;
  }
  HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* position) override {
    const std::uint64_t from = origin == Start ? 0 : origin == Current ? m_position : m_bytes.size();
    // The clamp keeps the sum from overflowing.
    const auto target =
        static_cast<std::int64_t>(from) + std::clamp<std::int64_t>(move, -std::int64_t{c_longest}, c_longest);
    // An unknown origin was counted from the end above and is turned away here, before the
    // position changes.
    if (origin > End || target < 0 || target > c_longest) return E_FAIL;
    m_position = static_cast<std::uint64_t>(target);
    if (position) *position = m_position;
    return S_OK;
  }
  HRESULT SetSize(std::uint64_t size) override {
    if (size > c_longest) return E_FAIL;
    m_bytes.resize(size);
    return S_OK;
  }

 private:
  static constexpr std::uint32_t c_longest = INT32_MAX;
  std::vector<std::uint8_t> m_bytes;
  std::uint64_t m_position = 0;
};

class Storage : public Counted<IStorage, IID_IStorage> {
 public:
  explicit Storage(IViewObject* object) : m_object(object) {}

  HRESULT OpenStorage(const WString& name, IStorage*, std::uint32_t, void*, std::uint32_t,
                      IStorage** storage) override {
    if (!storage) return E_POINTER;
    const auto found = m_inside.find(name);
    *storage = found == m_inside.end() ? nullptr : new Storage(found->second);
    return *storage ? S_OK : E_FAIL;
  }
  IViewObject* Object() const { return m_object; }
  void Enter(const WString& name, IViewObject* object) {
    // A name that is there already gets the new object; null takes the name out.
    if (object) m_inside[name] = object;
    else m_inside.erase(name);
  }

 private:
  IViewObject* m_object;
  std::map<WString, IViewObject*> m_inside;  // by the name of their storage; not owned
};

}  // namespace

BSTR SysAllocString(const char16_t* text) {
  if (!text) return nullptr;
  const std::size_t size = UTxLiteralStr(text).size() + 1;
  // copy_n answers the end of the copy, so taking the size off leads back to its start. For "ab"
  // the size is 3, with the closing zero.
  return std::copy_n(text, size, new char16_t[size]) - size;
}

void SysFreeString(BSTR text) { delete[] text; }

HRESULT CreateStreamOnHGlobal(void*, bool, IStream** stream) {
  if (!stream) return E_POINTER;
  *stream = new MemoryStream;
  return S_OK;
}

IStorage* CreateRootStorage() { return new Storage(nullptr); }

void AddViewObject(IStorage* root, const WString& storageName, IViewObject* object) {
  if (auto* known = dynamic_cast<Storage*>(root)) known->Enter(storageName, object);
}

HRESULT OleLoad(IStorage* storage, const IID& id, void*, void** object) {
  if (!object) return E_POINTER;
  *object = nullptr;
  const auto* known = dynamic_cast<Storage*>(storage);
  return known && known->Object() ? known->Object()->QueryInterface(id, object) : E_FAIL;
}
