#pragma once

#include "host/platform/CDC.h"
#include "host/utility/UTxGUID.h"

#include <cstdint>

using HRESULT = std::int32_t;  // not negative: success
using IID = UTxGUID;
using CLSID = UTxGUID;

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002);
inline constexpr HRESULT E_POINTER = static_cast<HRESULT>(0x80004003);
inline constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005);

// Texts that whoever receives them frees.
using BSTR = char16_t*;
BSTR SysAllocString(const char16_t* text);  // null for null
void SysFreeString(BSTR text);

// An object that counts its users; interfaces put their operations behind these three.
struct IUnknown {
  virtual HRESULT QueryInterface(const IID& id, void** object) = 0;
  virtual std::uint32_t AddRef() = 0;
  virtual std::uint32_t Release() = 0;

 protected:
  ~IUnknown() = default;
};
inline constexpr IID IID_IUnknown{0x00000000, 0, 0, {0xc0, 0, 0, 0, 0, 0, 0, 0x46}};
inline constexpr IID IID_IStream{0x0000000c, 0, 0, {0xc0, 0, 0, 0, 0, 0, 0, 0x46}};
inline constexpr IID IID_IStorage{0x0000000b, 0, 0, {0xc0, 0, 0, 0, 0, 0, 0, 0x46}};
inline constexpr IID IID_IViewObject{0x0000010d, 0, 0, {0xc0, 0, 0, 0, 0, 0, 0, 0x46}};

struct IStream : IUnknown {
  enum EOrigin : std::uint32_t { Start = 0, Current = 1, End = 2 };

  virtual HRESULT Read(void* bytes, std::uint32_t size, std::uint32_t* read) = 0;
  virtual HRESULT Write(const void* bytes, std::uint32_t size, std::uint32_t* written) = 0;
  virtual HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* position) = 0;
  virtual HRESULT SetSize(std::uint64_t size) = 0;

 protected:
  ~IStream() = default;
};

// Bytes in memory that go with the last user.
HRESULT CreateStreamOnHGlobal(void* memory, bool deleteOnRelease, IStream** stream);

// The compound file of a document: named storages, each of an embedded object.
struct IStorage : IUnknown {
  virtual HRESULT OpenStorage(const WString& name, IStorage* priority, std::uint32_t mode, void* exclude, std::uint32_t,
                              IStorage** storage) = 0;

 protected:
  ~IStorage() = default;
};

// The root storage. In it are the storages that view objects were entered for.
IStorage* CreateRootStorage();

// An embedded object that can draw itself.
struct IViewObject : IUnknown {
  virtual HRESULT Draw(std::uint32_t aspect, std::int32_t index, void* aspectData, void* device, HDC attributes,
                       HDC output, const RECT* bounds, const RECT* windowBounds, void* mayGoOn, std::uintptr_t) = 0;

 protected:
  ~IViewObject() = default;
};

// Has the root's storage of that name hold the object, which stays the caller's; null empties it.
void AddViewObject(IStorage* root, const WString& storageName, IViewObject* object);

// The object of a storage, as the interface asked for.
HRESULT OleLoad(IStorage* storage, const IID& id, void* clientSite, void** object);
