#pragma once

#include "host/runtime/RSeLinks.h"
#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"
#include "host/utility/Held.h"

#include <cstdint>
#include <set>
#include <unordered_map>
#include <vector>

// The objects of a document by their stored index, while it is restored. Index 0 and objects that were not stored
// give null, and an empty vector gives null for everything. An index beyond it, an object of another class than
// expected and a second owner of one object throw UTxException.
class RSeAddrVector {
 public:
  void Reset(std::uint32_t count);
  void Set(std::uint32_t index, RSeVMeta* object);  // makes room where needed
  RSeVMeta* At(std::uint32_t index) const;
  std::uint32_t Count() const { return static_cast<std::uint32_t>(m_entries.size()) - 1; }

  // Values that are no stored index stay as they are.
  template <class T>
  void Fix(RSeRef<T>& ref) {
    if (ref.IsStoredIndex()) ref = RSeRef<T>::UncheckedCast(AsTarget(Refer(IndexOf(ref), RSeMeta<T>::Get())));
  }
  template <class T>
  void Fix(SmartPtr<T>& pointer) {
    if (pointer.IsStoredIndex()) pointer = static_cast<T*>(Use(pointer.StoredIndex(), RSeMeta<T>::Get(), Shared));
  }
  // A raw pointer always holds an index, in its low 32 bits. It keeps that when the restore fails, so it never owns.
  template <class T>
  void Fix(T*& pointer) {
    pointer = static_cast<T*>(Refer(IndexOf(pointer), RSeMeta<T>::Get()));
  }

  // The same for the one owner of an object.
  template <class T>
  void Own(RSeOwned<T>& pointer) {
    if (pointer.IsStoredIndex())
      pointer = RSeOwned<T>(static_cast<T*>(Use(pointer.StoredIndex(), RSeMeta<T>::Get(), Owned)));
  }
  // For an owner that holds a restored object by a reference, which is fixed already and followed.
  void Claim(const RSeVMeta& object);
  // For whoever ends what a fixed reference leads to. Several may do so, but none beside an RSeOwned, which would not
  // notice.
  void ClaimEnd(const RSeRefBase& ref);

  // Counted objects stay from the one call to the other, whoever lets go of them. Then those go that the document
  // shared and nobody wants any more.
  void HoldCounted();
  void ReleaseCounted();

  RSeLinks& Links() { return m_links; }

 private:
  enum EUse : std::uint8_t { Free, Owned, OwnedByReference, Shared };
  struct Entry {
    RSeVMeta* object = nullptr;
    EUse use = Free;
    bool isHeld = false;
    bool mayBeEnded = false;  // by others than its owner
  };

  static std::uint32_t IndexOf(const RSeRefBase& ref) { return static_cast<std::uint32_t>(ref.Value() >> 1); }
  static std::uint32_t IndexOf(const void* pointer) {
    return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(pointer));
  }
  static const RSeIDed* AsTarget(RSeVMeta* object) { return static_cast<const RSeIDed*>(object); }
  RSeVMeta* Find(std::uint32_t index, const RSeMetaType* expected) const;
  RSeVMeta* Refer(std::uint32_t index, const RSeMetaType* expected);
  RSeVMeta* Use(std::uint32_t index, const RSeMetaType* expected, EUse use);

  std::vector<Entry> m_entries = std::vector<Entry>(1);  // the first stands for "none"
  RSeLinks m_links;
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
  RSeLinks& Links() { return m_objects.Links(); }

  // Documents of an older version name here the descriptor that stands for a class.
  void SetStoredForm(const RSeMetaType* type, RSeMetaType* stored) { m_storedForms[type] = stored; }

  // That the current level holds what is unknown here.
  void NoteReducedLevel() { m_reducedClasses.insert(m_current->Name()); }
  const std::set<WString>& ReducedClasses() const { return m_reducedClasses; }

  // Makes a class level the current one while the answer lives.
  [[nodiscard]] auto Enter(RSeMetaType* type) { return Held(m_current, type); }

 private:
  RSeMetaType* AsStored(RSeMetaType* type) const {
    if (m_storedForms.empty()) return type;
    auto found = m_storedForms.find(type);
    return found == m_storedForms.end() ? type : found->second;
  }

  RSeMetaType* m_current = nullptr;
  RSeAddrVector m_objects;
  std::unordered_map<const RSeMetaType*, RSeMetaType*> m_storedForms;
  std::set<WString> m_reducedClasses;
};
