#pragma once

#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

// The objects of a document by their stored index, while it is restored. Index 0 and objects that were not stored
// give null; an index beyond the table, or an object of another class than expected, throws UTxException. A blank
// vector gives null for everything: it clears the indices that a failed load has left in pointers.
class RSeAddrVector {
 public:
  void Reset(std::size_t count) {
    m_objects.assign(count + 1, nullptr), m_owned.assign(count + 1, false), m_blank = false;
  }
  void Blank() { m_blank = true; }
  void Set(std::uint32_t index, RSeVMeta* object);
  RSeVMeta* At(std::uint32_t index) const;

  // Values that are no stored index stay as they are.
  template <class T>
  void Fix(RSeRef<T>& ref) const {
    if (ref.IsStoredIndex()) ref = RSeRef<T>(AsTarget(Find(IndexOf(ref), RSeMeta<T>::Get())));
  }
  template <class T>
  void Fix(SmartPtr<T>& pointer) const {
    if (pointer.IsStoredIndex()) pointer = static_cast<T*>(Find(pointer.StoredIndex(), RSeMeta<T>::Get()));
  }
  // A raw pointer always holds an index, in its low 32 bits.
  template <class T>
  void Fix(T*& pointer) const {
    pointer = static_cast<T*>(Find(IndexOf(pointer), RSeMeta<T>::Get()));
  }

  // The same for the one owner of an object; a second claim to it throws.
  template <class T>
  void Own(RSeOwned<T>& pointer) {
    if (pointer.IsStoredIndex())
      pointer = RSeOwned<T>(static_cast<T*>(Claim(pointer.StoredIndex(), RSeMeta<T>::Get())));
  }
  template <class T>
  void Own(T*& pointer) {
    pointer = static_cast<T*>(Claim(IndexOf(pointer), RSeMeta<T>::Get()));
  }

 private:
  static std::uint32_t IndexOf(const RSeRefBase& ref) { return static_cast<std::uint32_t>(ref.Value() >> 1); }
  static std::uint32_t IndexOf(const void* pointer) {
    return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(pointer));
  }
  static const RSeIDed* AsTarget(RSeVMeta* object) { return static_cast<const RSeIDed*>(object); }
  RSeVMeta* Find(std::uint32_t index, const RSeMetaType* expected) const;
  RSeVMeta* Claim(std::uint32_t index, const RSeMetaType* expected);

  std::vector<RSeVMeta*> m_objects;
  std::vector<bool> m_owned;
  bool m_blank = true;
};

// What the steps of one save, restore or clone pass share.
class RSeMetaContext {
 public:
  // The class level at work; its version is the stored one, on which migrating steps branch.
  RSeMetaType* GetMT() const { return m_current; }

  // The next level up, in the version stored in this document. It may be another class than today's parent.
  RSeMetaType* GetBaseMT() const { return m_current ? AsStored(m_current->Parent()) : nullptr; }

  // The type of an embedded member in its stored version; the type itself when the document holds none.
  RSeMetaType* GetEmbeddedMT(const RSeMetaType* type) const { return AsStored(const_cast<RSeMetaType*>(type)); }

  RSeAddrVector& AddrVector() { return m_objects; }

  // Documents of an older version name here the descriptor that stands for a class.
  void SetStoredForm(const RSeMetaType* type, RSeMetaType* stored) { m_storedForms[type] = stored; }

  // Makes a class level the current one while it lives.
  class Level {
   public:
    Level(RSeMetaContext& context, RSeMetaType* type) : m_context(context), m_outer(context.m_current) {
      context.m_current = type;
    }
    ~Level() { m_context.m_current = m_outer; }
    Level(const Level&) = delete;
    Level& operator=(const Level&) = delete;

   private:
    RSeMetaContext& m_context;
    RSeMetaType* m_outer;
  };

 private:
  RSeMetaType* AsStored(RSeMetaType* type) const {
    if (m_storedForms.empty()) return type;
    auto found = m_storedForms.find(type);
    return found == m_storedForms.end() ? type : found->second;
  }

  RSeMetaType* m_current = nullptr;
  RSeAddrVector m_objects;
  std::unordered_map<const RSeMetaType*, RSeMetaType*> m_storedForms;
};
