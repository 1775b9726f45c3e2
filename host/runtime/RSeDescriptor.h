#pragma once

#include "host/runtime/RSeAuxData.h"
#include "host/runtime/RSeCodec.h"
#include "host/runtime/RSeNew.h"

#include <tuple>
#include <utility>

// How RSeRow.h turns into working descriptors. Nobody else needs to look here.

template <class T>
struct RSeRow;

// One stored member of a class, as its row lists it.
template <class C, class M>
struct RSeField {
  using Codec = RSeCodec<M>;

  M C::*member;
  std::uint16_t since = 0;  // the version that first stored it; older documents leave its default
  bool cloned = true;
  const char16_t* name = nullptr;  // in dumps and XML; null: not shown

  explicit constexpr RSeField(M C::*m) : member(m) {}
  constexpr RSeField Since(std::uint16_t version) const { return With(&RSeField::since, version); }
  constexpr RSeField NotCloned() const { return With(&RSeField::cloned, false); }
  constexpr RSeField Named(const char16_t* shown) const { return With(&RSeField::name, shown); }

 private:
  template <class V>
  constexpr RSeField With(V RSeField::*part, V value) const {
    RSeField changed = *this;
    changed.*part = value;
    return changed;
  }
};

// What the row of T says, with the defaults filled in.
template <class T>
struct RSeRowOf {
  using Row = RSeRow<T>;
  using Parent = typename Row::Parent;  // void for roots and plain values

  static constexpr bool hasParent = !std::is_void_v<Parent>;
  static constexpr bool isObject = std::is_base_of_v<RSeVMeta, T>;
  static constexpr bool transient = requires { requires Row::transient; };
  static constexpr bool abstract = std::is_abstract_v<T> || requires { requires Row::abstract; };
  static constexpr bool storesNothing = requires { requires Row::storesNothing; };
  static constexpr bool clonesNothing = requires { requires Row::clonesNothing; };
  static constexpr bool passesBaseResult = requires { requires Row::passesBaseResult; };
  static constexpr bool hasFields = requires { Row::fields; };
  static constexpr bool saysWhatItStores = transient || storesNothing || hasFields || requires { Row::Save; }
  || requires { requires Row::basePartOnly; }
  || requires { requires Row::isRoot; };

  static constexpr std::uint16_t Version() {
    if constexpr (requires { Row::version; }) return Row::version;
    else return 0;
  }
  static constexpr std::uint32_t Flags() {
    if constexpr (requires { Row::flags; }) return Row::flags;
    else
      return RSeMetaType::Always | (std::is_base_of_v<RSeIDed, T> ? RSeMetaType::Identity : 0u) |
             (transient ? 0u : RSeMetaType::Persistent) | (abstract && !transient ? RSeMetaType::Abstract : 0u);
  }
  static constexpr UTxGUID Guid() {
    if constexpr (requires { Row::guid; }) return Row::guid;
    else return UTxGUID::FromName(Row::name);
  }
  static std::vector<RSeMetaType*> EmbeddedTypes() {
    if constexpr (requires { typename Row::Embedded; })
      return []<class... E>(std::tuple<E...>*) {
        return std::vector{&RSeMeta<E>::Init()...};
      }(static_cast<typename Row::Embedded*>(nullptr));
    else return {};
  }
  static RSeMetaType* ParentType() {
    if constexpr (hasParent) return &RSeMeta<Parent>::Init();
    else return nullptr;
  }
  template <class F>
  static void ForEachField(F f) {
    if constexpr (hasFields)
      std::apply(
          [&]<class... C, class... M>(const RSeField<C, M>&... field) {
            static_assert((isOwn<C> && ...), "the row lists a field of the parent");
            (f(field), ...);
          },
          Row::fields);
  }

  // What the row names is the class's own, or comes from a template base of it: never the parent's, which is dealt with
  // by itself.
  template <class C>
  static constexpr bool isOwn = std::is_same_v<C, T> || !std::is_base_of_v<C, Parent>;
  template <class C, class R, class... A>
  static constexpr bool IsOwn(R (C::*)(A...)) {
    return isOwn<C>;
  }
  template <class C, class R, class... A>
  static constexpr bool IsOwn(R (C::*)(A...) const) {
    return isOwn<C>;
  }
};

// Calls the member function that the row names for a step, if it names one, and answers what it answers.
#define RSE_RUN_STEP(Step, object, ...)                         \
  if constexpr (requires { Row::Step; }) {                      \
    static_assert(Of::IsOwn(Row::Step), "the parent's " #Step); \
    return (static_cast<T*>(object)->*Row::Step)(__VA_ARGS__);  \
  }

template <class T>
class RSeDescriptor final : public std::conditional_t<RSeRowOf<T>::transient, RSeTransientMetaType, RSeMetaType> {
  using Of = RSeRowOf<T>;
  using Row = typename Of::Row;
  using Base = std::conditional_t<Of::transient, RSeTransientMetaType, RSeMetaType>;
  static_assert(Of::saysWhatItStores,
                "the row names neither fields nor Save; a class with nothing of its own says basePartOnly");
  static_assert(
      !requires { Row::Save; } || requires { Row::Load; }, "the row names Save but not Load");

 public:
  explicit RSeDescriptor(const UTxGUID& library) requires(!Of::transient)
      : Base(Row::name, sizeof(T), library, Of::Guid(), Of::Version(), Of::Flags(), Of::ParentType(), 0, Of::hasParent,
             true) {
    this->SetHooks(&LoadObject, &FixObject, &PostRestoreObject);
    if constexpr (requires { Row::isRoot; }) this->SetRoot();
    if constexpr (requires { Row::formerParent; }) this->SetFormerParent(Row::formerParent);
    for (RSeMetaType* type : Of::EmbeddedTypes()) this->AddEmbedded(type);
    this->Register();
  }
  explicit RSeDescriptor(const UTxGUID&) requires(Of::transient)
      : Base(Row::name, sizeof(T), Of::Flags(), Of::ParentType(), 0, Of::hasParent, true) {
    this->Register();
  }

  RSeMetaType* CurrentInst() override { return RSeMeta<T>::Get(); }

  RSeMetaType* MigrateInst(std::uint16_t storedVersion, std::uint16_t typeCount) override {
    if constexpr (Of::transient) return nullptr;
    else return new RSeDescriptor(*this, storedVersion, typeCount);
  }

  void* Construct(RSeSegment* segment) override {
    if constexpr (Of::abstract || Of::transient) return nullptr;
    else if constexpr (Of::isObject) return new (CurrentInst(), segment) T(Loading{});
    else return new T();
  }

  void* Construct(RSeSegment* segment, std::uint32_t count) override {
    if constexpr (Of::abstract || Of::transient || !Of::isObject) {
      return nullptr;
    } else {
      void* block = RSe::PlaceBlock(count, CurrentInst(), segment);
      for (std::uint32_t i = count; block && i-- > 0;) ::new (static_cast<T*>(block) + i) T(Loading{});
      return block;
    }
  }

  void SeedPtrs(void* object, RSeAddrMap& map, std::uint32_t count) override {
    if constexpr (Of::hasParent) RSeMeta<typename Of::Parent>::Get()->SeedPtrs(object, map, count);
    Of::ForEachField([&]<class F>(const F& field) {
      if (field.cloned) F::Codec::Seed(Member(object, field), map);
    });
    RSE_RUN_STEP(SeedPtrs, object, map, count)
  }

  void Save(void* object, RSeStream& stream) override {
    if constexpr (!Of::transient && !Of::storesNothing) {
      if (RSeMetaType* base = stream.GetMetaContext().GetBaseMT()) base->_Save(object, stream);
      Of::ForEachField([&]<class F>(const F& field) { F::Codec::Save(Member(object, field), stream); });
      RSE_RUN_STEP(Save, object, stream)
    }
  }

  void SetObAuxData(void* object, RSeAuxData* data) override {
    if constexpr (Of::isObject) static_cast<T*>(object)->SetAuxData(data);
  }
  RSeAuxData* GetObAuxData(void* object) override {
    if constexpr (Of::isObject) return static_cast<T*>(object)->GetAuxData();
    else return nullptr;
  }

  UTxResult Clone(const void* source, void* target, RSeCloneCommander* commander) override {
    if constexpr (!Of::transient && !Of::clonesNothing) {
      if (RSeMetaType* base = commander->GetMetaContext().GetBaseMT()) base->_Clone(source, target, commander);
      void* from = const_cast<void*>(source);
      Of::ForEachField([&]<class F>(const F& field) {
        if (field.cloned) F::Codec::Clone(Member(from, field), Member(target, field), *commander);
      });
      RSE_RUN_STEP(Clone, from, static_cast<T*>(target), commander)
    }
    return {};
  }

  UTxResult PostClone(void* target, void* source, RSeCloneCommander* commander) override {
    if constexpr (!Of::transient && !Of::clonesNothing) {
      if (RSeMetaType* base = commander->GetMetaContext().GetBaseMT()) base->_PostClone(target, source, commander);
      RSE_RUN_STEP(PostClone, target, static_cast<T*>(source), commander)
    }
    return {};
  }

  void FixPtrsAuxData(void* object, RSeMetaContext& context) override {
    if (RSeAuxData* data = GetObAuxData(object)) data->FixPtrs(context);
  }

 private:
  RSeDescriptor(const RSeDescriptor& current, std::uint16_t storedVersion, std::uint16_t typeCount)
      : Base(current, typeCount) {
    this->SetVersion(storedVersion);
    this->SetFlags(current.Flags() | RSeMetaType::MigrationCopy);
  }

  static void LoadObject(void* object, RSeStream& stream) {
    if constexpr (!Of::storesNothing) {
      RSeMetaContext& context = stream.GetMetaContext();
      const std::uint16_t stored = context.GetMT()->Version();
      if (RSeMetaType* base = context.GetBaseMT()) base->_Load(object, stream);
      if (stored > Of::Version()) return;
      if (stored < Of::Version()) {
        RSE_RUN_STEP(LoadMigrate, object, stream)
      }
      Of::ForEachField([&]<class F>(const F& field) {
        if (field.since <= stored) F::Codec::Load(Member(object, field), stream);
      });
      RSE_RUN_STEP(Load, object, stream)
    }
  }

  static void FixObject(void* object, RSeMetaContext& context) {
    if constexpr (!Of::storesNothing) {
      if (RSeMetaType* base = context.GetBaseMT()) base->_vFixPtrs(object, context);
      Of::ForEachField([&]<class F>(const F& field) { F::Codec::Fix(Member(object, field), context); });
      if (context.GetMT()->IsMigrationCopy()) {
        RSE_RUN_STEP(FixPtrsMigrate, object, context)
      }
      RSE_RUN_STEP(FixPtrs, object, context)
    }
  }

  static UTxResult PostRestoreObject(void* object, RSeMetaContext& context) {
    if constexpr (!Of::storesNothing) {
      RSeMetaType* base = context.GetBaseMT();
      const UTxResult result = base ? base->_vPostRestore(object, context) : UTxResult();
      if (Of::passesBaseResult && result.IsError()) return result;
      Of::ForEachField([&]<class F>(const F& field) { F::Codec::PostRestore(Member(object, field), context); });
      if (context.GetMT()->IsMigrationCopy()) {
        RSE_RUN_STEP(PostRestoreMigrate, object, context)
      }
      RSE_RUN_STEP(PostRestore, object, context)
    }
    return {};
  }

  template <class C, class M>
  static M& Member(void* object, const RSeField<C, M>& field) {
    return static_cast<T*>(object)->*field.member;
  }
};

#undef RSE_RUN_STEP
