#pragma once

#include "host/runtime/RSeVMeta.h"
#include "host/utility/UTxGUID.h"
#include "host/utility/UTxResult.h"

#include <array>
#include <cstdint>
#include <vector>

class RSeAddrMap;
class RSeCloneCommander;
class RSeMetaContext;
class RSeSegment;

// The descriptor of one runtime class: what it is called, what it derives from, and how its objects are made, stored,
// restored and copied. It serves a class below RSeVMeta as well as a plain value that is stored inside other objects.
class RSeMetaType {
 public:
  // Documents hold these numbers.
  enum EFlags : std::uint32_t {
    Always = 0x08,
    Identity = 0x10,
    MigrationCopy = 0x40,
    Persistent = 0x0F00,
    Abstract = 0x8000,
  };
  using LoadHook = void (*)(void* object, RSeStream& stream);
  using FixPtrsHook = void (*)(void* object, RSeMetaContext& context);
  using PostRestoreHook = UTxResult (*)(void* object, RSeMetaContext& context);

  RSeMetaType(UTxLiteralStr name, std::uint32_t size, const UTxGUID& library, const UTxGUID& cls, std::uint16_t version,
              std::uint32_t flags, RSeMetaType* parent, std::uint16_t embeddedCount, std::uint16_t baseCount,
              bool module);
  RSeMetaType(const RSeMetaType& source, std::uint16_t typeCount);  // for migration copies
  RSeMetaType(const RSeMetaType&) = delete;
  RSeMetaType& operator=(const RSeMetaType&) = delete;

  static RSeMetaType* Get(const WString& name);
  static RSeMetaType* Get(const UTxGUID& cls);
  static const std::vector<RSeMetaType*>& All();  // in order of registration

  // True for the class itself and all below it in the chain of parents; a migration copy counts as its class.
  bool IsMetaBaseOf(const RSeMetaType* type) const { return type && type->m_lineage[m_depth] == m_lineage[m_depth]; }

  const WString& Name() const { return m_name; }
  std::uint32_t Size() const { return m_size; }
  const UTxGUID& Library() const { return m_library; }
  const UTxGUID& Class() const { return m_class; }
  std::uint16_t Version() const { return m_version; }
  void SetVersion(std::uint16_t version) { m_version = version; }
  std::uint32_t Flags() const { return m_flags; }
  void SetFlags(std::uint32_t flags) { m_flags = flags; }
  bool IsPersistent() const { return (m_flags & Persistent) == Persistent; }
  bool IsMigrationCopy() const { return m_flags & MigrationCopy; }

  // The parent first, when there is one, then the embedded types in order of declaration.
  const std::vector<RSeMetaType*>& ContainedTypes() const { return m_contained; }
  RSeMetaType* Parent() const { return m_hasParent ? m_contained.front() : nullptr; }
  void AddEmbedded(RSeMetaType* type) { m_contained.push_back(type); }
  // Of a migration copy, whose class had another parent then. The class keeps its place in the lineage.
  void SetParent(RSeMetaType* parent);

  // A class outside the lineage that older documents may name as the parent.
  const WString& FormerParent() const { return m_formerParent; }
  void SetFormerParent(UTxLiteralStr name) { m_formerParent = name; }

  // Below RSeVMeta; otherwise a plain value that lives inside objects.
  bool IsObject() const { return m_lineage.front()->m_isRoot; }

  // The three root classes have nothing to store, copy or fix, not even a length.
  bool IsRoot() const { return m_isRoot; }
  void SetRoot() { m_isRoot = true; }

  // The highest class above this one that is no root, as that of all nodes. Counted objects are all of one family.
  const RSeMetaType* Family() const;

  void SetHooks(LoadHook load, FixPtrsHook fixPtrs, PostRestoreHook postRestore);

  // The last step of creation: from now on the runtime finds the class. Throws when the name or the identifier is
  // taken.
  void Register();
  void Unregister();

  // What a class does at each step; overridden by its descriptor (RSeRow.h). The base makes nothing, stores nothing
  // and answers success.
  virtual ~RSeMetaType();
  virtual RSeMetaType* CurrentInst() { return this; }
  virtual RSeMetaType* MigrateInst(std::uint16_t storedVersion, std::uint16_t typeCount);
  virtual void* Construct(RSeSegment* segment, std::uint32_t count);  // the first of `count` adjacent objects
  virtual void* Construct(RSeSegment* segment);
  virtual void SeedPtrs(void* object, RSeAddrMap& map, std::uint32_t count);
  virtual void Save(void* object, RSeStream& stream);
  virtual void SetObAuxData(void* object, RSeAuxData* data);
  virtual RSeAuxData* GetObAuxData(void* object);
  virtual UTxResult Clone(const void* source, void* target, RSeCloneCommander* commander);
  virtual UTxResult PostClone(void* target, void* source, RSeCloneCommander* commander);
  virtual void FixPtrsAuxData(void* object, RSeMetaContext& context);

  // How one class has the part of its base, or of a member, done. Each makes this descriptor the context's current
  // one for the call, so that GetBaseMT() inside it gives the next level up. Saving puts the length of the level
  // first; loading reads no further than that and skips what is left.
  void _Save(void* object, RSeStream& stream);
  void _Load(void* object, RSeStream& stream);
  void _vFixPtrs(void* object, RSeMetaContext& context);
  UTxResult _vPostRestore(void* object, RSeMetaContext& context);
  UTxResult _Clone(const void* source, void* target, RSeCloneCommander* commander);
  UTxResult _PostClone(void* target, void* source, RSeCloneCommander* commander);

 private:
  static constexpr std::size_t c_maxDepth = 24;

  WString m_name;
  std::uint32_t m_size;
  UTxGUID m_library, m_class;
  std::uint16_t m_version;
  std::uint32_t m_flags;
  bool m_hasParent;
  bool m_isRoot = false;
  bool m_registered = false;
  std::vector<RSeMetaType*> m_contained;
  WString m_formerParent;
  // From the root class down to this one, which stands at m_depth: makes IsMetaBaseOf one look-up.
  std::array<const RSeMetaType*, c_maxDepth> m_lineage{};
  std::size_t m_depth = 0;
  LoadHook m_load = nullptr;
  FixPtrsHook m_fixPtrs = nullptr;
  PostRestoreHook m_postRestore = nullptr;
};

// The descriptor of a class that is never stored and never copied.
class RSeTransientMetaType : public RSeMetaType {
 public:
  RSeTransientMetaType(UTxLiteralStr name, std::uint32_t size, std::uint32_t flags, RSeMetaType* parent,
                       std::uint16_t embeddedCount, std::uint16_t baseCount, bool module);
};

struct RSeClassRow;

// Keeps the descriptor of one class: makes and registers it when it is first asked for, those of its base and embedded
// types before it, and takes it out of the runtime with its module. Works in static initialisers and destructors of any
// order.
class RSeRegistration {
 public:
  constexpr RSeRegistration(const RSeClassRow& row, const UTxGUID& library) : m_row(row), m_library(library) {}
  ~RSeRegistration();
  RSeMetaType& Type() {
    RSeMetaType* type = m_type.load(std::memory_order_acquire);
    return type ? *type : Make();
  }

 private:
  RSeMetaType& Make();

  const RSeClassRow& m_row;
  UTxGUID m_library;
  std::atomic<RSeMetaType*> m_type{nullptr};
};

// The one descriptor of T. Defined by RSE_REGISTER in T's own source file, for the host's classes and the library's
// alike.
template <class T>
class __attribute__((visibility("default"))) RSeMeta {
 public:
  static RSeMetaType* Get() { return &c_theOnlyOne; }
  static RSeMetaType& c_theOnlyOne;  // set at load by T's source file
  static RSeRegistration c_registration;
};

template <class T>
concept RSeHasMeta = std::same_as<typename T::RSeClass, T>;

template <RSeHasMeta T>
RSeMetaType* _GetMeta(const T*) {
  return RSeMeta<T>::Get();
}
RSeMetaType* _GetMeta(const void*);  // the generic descriptor: untyped data in containers

namespace RSe {

// The object as a T, or null: the descriptors' test first, then C++'s, since one registered parent is not a C++ base.
template <class T>
T* Cast(RSeVMeta* object) {
  return object && RSeMeta<T>::Get()->IsMetaBaseOf(object->GetMeta()) ? dynamic_cast<T*>(object) : nullptr;
}
template <class T>
const T* Cast(const RSeVMeta* object) {
  return Cast<T>(const_cast<RSeVMeta*>(object));
}

}  // namespace RSe
