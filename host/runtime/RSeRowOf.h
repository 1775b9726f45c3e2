#pragma once

#include "host/runtime/RSeCodec.h"
#include "host/runtime/RSeDescriptor.h"
#include "host/runtime/RSeNew.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <functional>
#include <iterator>
#include <tuple>
#include <utility>

// How a registration row turns into what descriptors work with. Nobody else needs to look here.

template <class T>
struct RSeRow;

// Members that can have a range: numbers, enumerations and vectors of them.
template <class M>
inline constexpr bool RSeIsNumeric = std::is_arithmetic_v<M> || std::is_enum_v<M>;
template <class E, class A>
inline constexpr bool RSeIsNumeric<std::vector<E, A>> = std::is_arithmetic_v<E> || std::is_enum_v<E>;

// Members that list objects, of which the document may hold some and not others.
template <class M>
inline constexpr bool RSeIsObjectList = false;
template <class T, class A>
inline constexpr bool RSeIsObjectList<std::vector<RSeRef<T>, A>> = true;
template <class T, class A>
inline constexpr bool RSeIsObjectList<std::vector<SmartPtr<T>, A>> = true;

// Members that refer to objects without owning any.
template <class M>
inline constexpr bool RSeIsReferring = std::is_base_of_v<RSeRefBase, M>;
template <class T, class A>
inline constexpr bool RSeIsReferring<std::vector<RSeRef<T>, A>> = true;

// Since which version of its class a member is stored as it is now: 0, unless the codec of a value in it says
// otherwise.
template <class M>
constexpr std::uint16_t RSeNewestPart() {
  if constexpr (requires { RSeCodec<M>::c_newestPart; }) return RSeCodec<M>::c_newestPart;
  else if constexpr (requires { typename M::value_type; }) return RSeNewestPart<typename M::value_type>();
  else return 0;
}

// One stored member of a class, as its row lists it.
template <class C, class M>
struct RSeField {
  using Codec = RSeCodec<M>;

  M C::*member;
  M (C::*stored)() const = nullptr;  // answers what is stored of it; null: the whole value
  std::uint16_t since = 0;           // the version that first stored it; older documents leave its default
  bool cloned = true;
  bool clonedAlong = false;
  const char16_t* name = nullptr;  // in dumps and XML; null: not shown
  RSeFollow follow = RSeFollow::Never;
  bool hasGaps = true;
  bool hasRange = false;
  double least = 0, most = 0;

  explicit constexpr RSeField(M C::*m) : member(m) {}
  constexpr RSeField Since(std::uint16_t version) const { return With(&RSeField::since, version); }
  constexpr RSeField NotCloned() const { return With(&RSeField::cloned, false); }
  constexpr RSeField Named(const char16_t* shown) const { return With(&RSeField::name, shown); }
  constexpr RSeField StoredAs(M (C::*answer)() const) const { return With(&RSeField::stored, answer); }

  // A clone gets targets of its own, for a class that decides by itself who ends them. What is owned needs no word.
  constexpr RSeField ClonedAlong() const requires RSeIsReferring<M> { return With(&RSeField::clonedAlong, true); }

  // Walks go on through its references, so they may form no circle (RSeLinks.h). What is owned or shared needs no word.
  constexpr RSeField Followed(RSeFollow how = RSeFollow::Always) const requires RSeIsFixed<M> {
    return With(&RSeField::follow, how);
  }

  // Entries without an object are no entries: the list leaves out what is not saved with it, not loaded or not copied.
  constexpr RSeField WithoutGaps() const requires RSeIsObjectList<M> { return With(&RSeField::hasGaps, false); }

  // Nothing outside is saved or loaded, nor what is no number. For whatever reaches a loop, an index or a cast.
  template <class Least, class Most>
  constexpr RSeField Within(Least from, Most to) const requires RSeIsNumeric<M> {
    return With(&RSeField::hasRange, true)
        .With(&RSeField::least, static_cast<double>(from))
        .With(&RSeField::most, static_cast<double>(to));
  }
  constexpr RSeField Finite() const requires RSeIsNumeric<M> { return Within(-DBL_MAX, DBL_MAX); }

  void Save(const M& value, RSeStream& stream) const {
    if constexpr (RSeIsFixed<M>) {
      const Held following = stream.GetMetaContext().Links().Following(follow);
      if constexpr (RSeIsObjectList<M>) {
        const auto isStored = [&](const auto& entry) { return stream.Stores(entry); };
        if (!hasGaps && !std::ranges::all_of(value, isStored)) {
          M stored;
          std::ranges::copy_if(value, std::back_inserter(stored), isStored);
          return Codec::Save(stored, stream);
        }
      }
      Codec::Save(value, stream);
    } else {
      Codec::Save(value, stream);
    }
  }

  void Seed([[maybe_unused]] M& value, [[maybe_unused]] RSeAddrMap& map) const {
    if constexpr (RSeIsSeeded<M>) {
      if (cloned) Codec::Seed(value, map);
    } else if constexpr (RSeIsReferring<M>) {
      if (clonedAlong) ForEachRef(value, [&](const RSeRefBase& ref) { map.Add(ref.Target()); });
    }
  }

  void Fix(M& value, RSeMetaContext& context) const requires RSeIsFixed<M> {
    const Held following = context.Links().Following(follow);
    Codec::Fix(value, context);
    if constexpr (RSeIsReferring<M>)
      if (clonedAlong) ForEachRef(value, [&](const RSeRefBase& ref) { context.AddrVector().ClaimEnd(ref); });
    CloseGaps(value);
  }

  void CloseGaps([[maybe_unused]] M& value) const {
    if constexpr (RSeIsObjectList<M>)
      if (!hasGaps) std::erase_if(value, [](const auto& entry) { return IsGap(entry); });
  }

  void CheckRange([[maybe_unused]] const M& value, [[maybe_unused]] RSeStream& stream) const {
    if constexpr (std::is_scalar_v<M> && RSeIsNumeric<M>) {
      if (hasRange) stream.RequireWithin(static_cast<double>(value), least, most);
    } else if constexpr (RSeIsNumeric<M>) {
      if (hasRange)
        for (const auto element : value) stream.RequireWithin(static_cast<double>(element), least, most);
    }
  }

 private:
  template <class F>
  static void ForEachRef(const M& value, F f) {
    if constexpr (std::is_base_of_v<RSeRefBase, M>) f(value);
    else std::ranges::for_each(value, f);
  }

  static bool IsGap(const RSeRefBase& ref) { return !ref.HasTarget(); }
  template <class T>
  static bool IsGap(const SmartPtr<T>& pointer) {
    return !pointer;
  }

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
  static constexpr bool loadsWhatItSaves = !requires { Row::Save; }
  || requires { Row::Load; };

  static constexpr std::uint16_t Version() {
    if constexpr (requires { Row::version; }) return Row::version;
    else return OfFields().newest;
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
  static constexpr auto Embedded() {
    if constexpr (requires { typename Row::Embedded; })
      return []<class... E>(const std::tuple<E...>*) {
        return std::array<RSeRegistration*, sizeof...(E)>{&RSeMeta<E>::c_registration...};
      }(static_cast<const typename Row::Embedded*>(nullptr));
    else return std::array<RSeRegistration*, 0>{};
  }

  template <class F>
  static constexpr void ForEachField(F f) {
    if constexpr (hasFields) ForEachOf(f, std::make_index_sequence<std::tuple_size_v<decltype(Row::fields)>>());
  }
  template <class F, std::size_t... I>
  static constexpr void ForEachOf(F& f, std::index_sequence<I...>) {
    (f(std::get<I>(Row::fields)), ...);
  }

  // What holds for some field.
  struct FieldsSummary {
    std::uint16_t newest = 0;  // version
    bool seeded = false, fixed = false, postRestored = false, postCloned = false, ranged = false;
  };
  static constexpr FieldsSummary OfFields() {
    FieldsSummary all;
    ForEachField([&]<class C, class M>(const RSeField<C, M>& field) {
      static_assert(isOwn<C>, "the row lists a field of the parent");
      all.newest = std::max({all.newest, field.since, RSeNewestPart<M>()});
      all.seeded |= RSeIsSeeded<M> || field.clonedAlong;
      all.fixed |= RSeIsFixed<M>;
      all.postRestored |= RSeIsPostRestored<M>;
      all.postCloned |= RSeIsPostCloned<M>;
      all.ranged |= field.hasRange;
    });
    return all;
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
  template <class R, class... A>
  static constexpr bool IsOwn(R (*)(A...)) {
    return true;
  }
};

// The own part of T at each step: its fields, then the member function.
template <class T>
struct RSeOwnSteps {
  using Of = RSeRowOf<T>;
  using Row = typename Of::Row;

  static void Construct(void* room) {
    if constexpr (Of::isObject) ::new (room) T(Loading{});
    else ::new (room) T();
  }

  static void SeedPtrs(void* object, RSeAddrMap& map, [[maybe_unused]] std::uint32_t count) {
    Of::ForEachField([&](const auto& field) { field.Seed(Member(object, field), map); });
    if constexpr (requires { Row::SeedPtrs; }) Run<Row::SeedPtrs>(object, map, count);
  }

  static void BeforeSave(void* object, RSeStream& stream) { Run<Row::BeforeSave>(object, stream); }

  static void Save(void* object, RSeStream& stream) {
    Of::ForEachField([&](const auto& field) {
      if (field.stored) field.Save((static_cast<T*>(object)->*field.stored)(), stream);
      else field.Save(Member(object, field), stream);
    });
    CheckRanges(object, stream);
    if constexpr (requires { Row::Save; }) Run<Row::Save>(object, stream);
  }

  static void Load(void* object, RSeStream& stream, std::uint16_t stored) {
    if constexpr (requires { Row::LoadMigrate; })
      if (stored != Of::Version()) {
        Run<Row::LoadMigrate>(object, stream);
        return CheckRanges(object, stream);
      }
    Of::ForEachField([&]<class F>(const F& field) {
      if (field.since <= stored) F::Codec::Load(Member(object, field), stream);
    });
    CheckRanges(object, stream);
    if constexpr (requires { Row::Load; }) Run<Row::Load>(object, stream);
  }

  static void FixPtrs(void* object, RSeMetaContext& context) {
    Of::ForEachField([&]<class C, class M>(const RSeField<C, M>& field) {
      if constexpr (RSeIsFixed<M>) field.Fix(Member(object, field), context);
    });
    if constexpr (requires { Row::FixPtrsMigrate; })
      if (IsOlder(context)) return Run<Row::FixPtrsMigrate>(object, context);
    if constexpr (requires { Row::FixPtrs; }) Run<Row::FixPtrs>(object, context);
  }

  static UTxResult PostRestore(void* object, RSeMetaContext& context) {
    UTxResult ofMembers;
    Of::ForEachField([&]<class C, class M>(const RSeField<C, M>& field) {
      if constexpr (RSeIsPostRestored<M>) {
        const UTxResult result = RSeCodec<M>::PostRestore(Member(object, field), context);
        if (!ofMembers.IsError()) ofMembers = result;
      }
    });
    const UTxResult own = [&]() -> UTxResult {
      if constexpr (requires { Row::PostRestoreMigrate; })
        if (IsOlder(context)) return Run<Row::PostRestoreMigrate>(object, context);
      if constexpr (requires { Row::PostRestore; }) return Run<Row::PostRestore>(object, context);
      return {};
    }();
    return own.IsError() ? own : ofMembers;
  }

  static UTxResult Clone(void* source, void* target, RSeCloneCommander* commander) {
    Of::ForEachField([&]<class F>(const F& field) {
      if (!field.cloned) return;
      F::Codec::Clone(Member(source, field), Member(target, field), *commander);
      field.CloseGaps(Member(target, field));
    });
    if constexpr (requires { Row::Clone; }) return Run<Row::Clone>(source, static_cast<T*>(target), commander);
    return {};
  }

  static UTxResult PostClone(void* target, void* source, RSeCloneCommander* commander) {
    Of::ForEachField([&]<class C, class M>(const RSeField<C, M>& field) {
      if constexpr (RSeIsPostCloned<M>)
        if (field.cloned) RSeCodec<M>::PostClone(Member(target, field), Member(source, field), *commander);
    });
    if constexpr (requires { Row::PostClone; }) return Run<Row::PostClone>(target, static_cast<T*>(source), commander);
    return {};
  }

  static const RSeClassRow c_row;

 private:
  // Only steps for which T has something are instantiated.
  static constexpr RSeClassRow MakeRow() {
    static_assert(Of::saysWhatItStores,
                  "the row names neither fields nor Save; a class with nothing of its own says basePartOnly");
    static_assert(Of::loadsWhatItSaves, "the row names Save but not Load");
    static_assert(Of::OfFields().newest <= Of::Version(), "a field is newer than the row's version");
    RSeClassRow row{.name = Row::name, .size = sizeof(T), .flags = Of::Flags()};
    if constexpr (Of::hasParent) row.parent = &RSeMeta<typename Of::Parent>::c_registration;
    if constexpr (Of::transient) {
      row.isTransient = true;
    } else {
      row.guid = Of::Guid();
      row.version = Of::Version();
      row.embedded = c_embedded;
      if constexpr (requires { Row::formerParent; }) row.formerParent = Row::formerParent;
      row.isRoot = requires { requires Row::isRoot; };
      row.storesNothing = Of::storesNothing;
      row.clonesNothing = Of::clonesNothing;
      row.passesBaseResult = Of::passesBaseResult;
      row.judgesNewer = requires { requires Row::judgesNewer; };
      row.finishesNewer = requires { requires Row::finishesNewer; };
      row.readsNewerAsOldest = requires { requires Row::readsNewerAsOldest; };
      if constexpr (!Of::abstract) row.construct = &Construct;
      constexpr auto fields = Of::OfFields();
      if constexpr (fields.seeded || requires { Row::SeedPtrs; }) row.seedPtrs = &SeedPtrs;
      if constexpr (requires { Row::BeforeSave; }) row.beforeSave = &BeforeSave;
      if constexpr (Of::hasFields || requires { Row::Save; }) row.save = &Save;
      if constexpr (
          Of::hasFields || requires { Row::Load; } || requires { Row::LoadMigrate; })
        row.load = &Load;
      if constexpr (
          fields.fixed || requires { Row::FixPtrs; } || requires { Row::FixPtrsMigrate; })
        row.fixPtrs = &FixPtrs;
      if constexpr (
          fields.postRestored || requires { Row::PostRestore; } || requires { Row::PostRestoreMigrate; })
        row.postRestore = &PostRestore;
      if constexpr (Of::hasFields || requires { Row::Clone; }) row.clone = &Clone;
      if constexpr (fields.postCloned || requires { Row::PostClone; }) row.postClone = &PostClone;
    }
    return row;
  }

  // Calls what the row names for a step.
  template <auto Step, class... A>
  static auto Run(void* object, A&&... arguments) {
    static_assert(Of::IsOwn(Step), "the row names a step of the parent");
    return std::invoke(Step, static_cast<T*>(object), std::forward<A>(arguments)...);
  }

  static bool IsOlder(const RSeMetaContext& context) { return context.GetMT()->Version() < Of::Version(); }

  static void CheckRanges([[maybe_unused]] void* object, [[maybe_unused]] RSeStream& stream) {
    if constexpr (Of::OfFields().ranged)
      Of::ForEachField([&](const auto& field) { field.CheckRange(Member(object, field), stream); });
  }

  template <class C, class M>
  static M& Member(void* object, const RSeField<C, M>& field) {
    return static_cast<T*>(object)->*field.member;
  }

  static constexpr auto c_embedded = Of::Embedded();
};

template <class T>
constinit const RSeClassRow RSeOwnSteps<T>::c_row = MakeRow();
