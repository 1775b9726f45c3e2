/*
 * Takes stored members through the steps of a document, with a codec chosen by type at compile
 * time. Load has to read in the order in which Save writes, even codes that it drops. What it
 * reads as a reference is complete only after Fix. In a clone pass Seed names the owned objects
 * first, so that they have copies by the time Clone meets references to them. Containers pass each
 * step on to the codecs of their elements, which makes nested containers work as well.
 */
#pragma once

#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeMetaContext.h"
#include "host/runtime/RSeStream.h"

#include <algorithm>
#include <list>
#include <map>
#include <vector>

// How a stored member of type M goes through the steps of a document: one codec for each kind of member. Save and Load
// mirror each other. Fix, Seed, PostRestore and PostClone are there only for kinds that need them, as the concepts
// below tell.
struct RSeCodecSteps {
  // Containers hand this to ReadCount along with their count. A map adds up both parts: with
  // references as keys and vectors as values it is 4 + 8 = 12.
  static constexpr std::uint32_t c_leastBytes = 1;  // that one value takes in a document

  // Plain assignment, for values that point to nothing. Codecs with references or pointers hide it
  // with their own.
  template <class M>
  static void Clone(const M& source, M& target, RSeCloneCommander&) {
    target = source;
  }
};

// There is no general definition, so a member of a kind without a codec does not compile.
template <class M>
struct RSeCodec;

// A vector or map has a Fix only when something in it has one, so the answer carries through
// nesting: a vector of vectors of references is fixed, one of vectors of numbers is not. The
// concepts below work alike.
template <class M>
concept RSeIsFixed = requires(M& member, RSeMetaContext& context) {
  RSeCodec<M>::Fix(member, context);
};
template <class M>
concept RSeIsSeeded = requires(M& member, RSeAddrMap& map) {
  RSeCodec<M>::Seed(member, map);
};
template <class M>
concept RSeIsPostRestored = requires(M& member, RSeMetaContext& context) {
  RSeCodec<M>::PostRestore(member, context);
};
template <class M>
concept RSeIsPostCloned = requires(M& target, const M& source, RSeCloneCommander& commander) {
  RSeCodec<M>::PostClone(target, source, commander);
};

template <class M>
concept RSeStreamable =
    RSeIsPlainData<M> || std::is_same_v<M, bool> || std::is_same_v<M, WString> || std::is_same_v<M, UTxGUID>;

template <RSeStreamable M>
struct RSeCodec<M> : RSeCodecSteps {
  static constexpr std::uint32_t c_leastBytes = RSeIsPlainData<M> ? sizeof(M) : 1;

  static void Save(const M& value, RSeStream& stream) { stream.Write(value); }
  static void Load(M& value, RSeStream& stream) { stream.Read(value); }
};

template <class M>
requires std::is_enum_v<M>
struct RSeCodec<M> : RSeCodecSteps {
  using Number = std::underlying_type_t<M>;
  // Braces accept a number only for an enumeration with a fixed underlying type. A number without
  // an enumerator then survives loading and is written back unchanged.
  static_assert(
      requires(Number number) { M{number}; },
      "a stored enumeration names its underlying type, so as to hold any number");

  static void Save(const M& value, RSeStream& stream) { stream.Write(static_cast<Number>(value)); }
  static void Load(M& value, RSeStream& stream) {
    Number number;
    stream.Read(number);
    value = static_cast<M>(number);
  }
};

template <class T>
struct RSeCodec<RSeRef<T>> : RSeCodecSteps {
  static constexpr std::uint32_t c_leastBytes = 4;

  static void Save(const RSeRef<T>& ref, RSeStream& stream) { stream.Write(ref); }
  static void Load(RSeRef<T>& ref, RSeStream& stream) { stream.Read(ref); }
  // There is no Seed, as the reference does not own its target: a copy refers to the target's copy
  // if there is one, and otherwise shares the target.
  static void Fix(RSeRef<T>& ref, RSeMetaContext& context) { context.AddrVector().Fix(ref); }
  static void Clone(const RSeRef<T>& source, RSeRef<T>& target, RSeCloneCommander& commander) {
    commander.CloneRef(source, target);
  }
};

template <class T>
struct RSeCodec<RSeOwningRef<T>> : RSeCodecSteps {
  static constexpr std::uint32_t c_leastBytes = 4;

  static void Save(const RSeOwningRef<T>& ref, RSeStream& stream) {
    // The guard has a name so that it lasts until the end of the function and spans the write; a
    // temporary would be gone before it.
    const Held following = stream.GetMetaContext().Links().Following();
    stream.Write(ref);
  }
  static void Load(RSeOwningRef<T>& ref, RSeStream& stream) {
    RSeRef<T> stored;
    stream.Read(stored);
    ref.Reset(stored);
  }
  static void Fix(RSeOwningRef<T>& ref, RSeMetaContext& context) {
    const Held following = context.Links().Following();
    // The work is done on a plain reference: it is fixed first, claimed second, as the claim is
    // made on the fixed target, and only then put back into the member.
    RSeRef<T> target = ref;
    context.AddrVector().Fix(target);
    context.AddrVector().ClaimEnd(target);
    ref.Reset(target);
  }
  // With the target entered as owned, its copy exists before anything is cloned, so CloneRef finds
  // it instead of sharing the source's object.
  static void Seed(RSeOwningRef<T>& ref, RSeAddrMap& map) { map.Add(ref.GetTarget()); }
  static void Clone(const RSeOwningRef<T>& source, RSeOwningRef<T>& target, RSeCloneCommander& commander) {
    RSeRef<T> copy;
    commander.CloneRef(source, copy);
    target.Reset(copy);
  }
};

template <class T>
struct RSeCodec<SmartPtr<T>> : RSeCodecSteps {
  static constexpr std::uint32_t c_leastBytes = 4;

  static void Save(const SmartPtr<T>& pointer, RSeStream& stream) { stream.Write(pointer); }
  static void Load(SmartPtr<T>& pointer, RSeStream& stream) { stream.Read(pointer); }
  static void Fix(SmartPtr<T>& pointer, RSeMetaContext& context) { context.AddrVector().Fix(pointer); }
  static void Clone(const SmartPtr<T>& source, SmartPtr<T>& target, RSeCloneCommander& commander) {
    // ClonePtr gives one copy for each source, so two pointers that share an object share its copy
    // as well.
    target = commander.ClonePtr(source.get());
  }
};

template <class T>
struct RSeCodec<RSeOwned<T>> : RSeCodecSteps {
  static constexpr std::uint32_t c_leastBytes = 4;

  static void Save(const RSeOwned<T>& pointer, RSeStream& stream) { stream.Write(pointer); }
  static void Load(RSeOwned<T>& pointer, RSeStream& stream) { stream.Read(pointer); }
  static void Fix(RSeOwned<T>& pointer, RSeMetaContext& context) { context.AddrVector().Own(pointer); }
  static void Seed(RSeOwned<T>& pointer, RSeAddrMap& map) { map.Add(pointer.get()); }
  static void Clone(const RSeOwned<T>& source, RSeOwned<T>& target, RSeCloneCommander& commander) {
    target.reset(commander.ClonePtr(source.get()));
  }
};

// A member with a descriptor of its own, stored inside its owner behind its type code.
template <RSeHasMeta T>
requires(!RSeStreamable<T>) struct RSeCodec<T> {
  static constexpr std::uint32_t c_leastBytes = 8;

  static void Save(const T& member, RSeStream& stream) {
    RSeMetaType* type = RSeMeta<T>::Get();
    stream.WriteType(type);
    type->_Save(const_cast<T*>(&member), stream);
  }
  static void Load(T& member, RSeStream& stream) { LoadType(stream)->_Load(&member, stream); }
  // The class of a member is no other than its own: one derived from it would be too large.
  static RSeMetaType* LoadType(RSeStream& stream) {
    RSeMetaType* type = Stored(stream.GetMetaContext());
    stream.ReadType(type);
    // The class is compared through CurrentInst, but the descriptor that was read is returned as
    // it is, so that Load reads the member with the one that the document names.
    if (type->CurrentInst() != RSeMeta<T>::Get()) UTX_THROW_BAD_DATA();
    return type;
  }
  // Fix and PostRestore belong to loading and take the descriptor that the context holds for this
  // class. Seeding and cloning work without a document and take the class's own.
  static void Fix(T& member, RSeMetaContext& context) { Stored(context)->_vFixPtrs(&member, context); }
  static UTxResult PostRestore(T& member, RSeMetaContext& context) {
    return Stored(context)->_vPostRestore(&member, context);
  }
  static void Seed(T& member, RSeAddrMap& map) { RSeMeta<T>::Get()->SeedPtrs(&member, map, 1); }
  static void Clone(const T& source, T& target, RSeCloneCommander& commander) {
    RSeCloneCommander::Check(RSeMeta<T>::Get()->_Clone(&source, &target, &commander));
  }
  static void PostClone(T& target, const T& source, RSeCloneCommander& commander) {
    RSeCloneCommander::Check(RSeMeta<T>::Get()->_PostClone(&target, const_cast<T*>(&source), &commander));
  }

 private:
  static RSeMetaType* Stored(RSeMetaContext& context) { return context.GetEmbeddedMT(RSeMeta<T>::Get()); }
};

// The marks in front of stored containers. Readers do not check them.
struct RSeContainerTag {
  static constexpr std::uint32_t Vector = 0x30000002;
  static constexpr std::uint32_t ReferenceList = 0x30000003;
  static constexpr std::uint32_t Map = 0x30000006;
  static constexpr std::uint32_t MultiMap = 0x30000007;
};

// What elements of a container are announced as: their class when they are embedded objects, a vector, or the
// generic type.
template <class E>
struct RSeElementCode {
  // This must agree with the condition on the codec for embedded members: a type that the stream
  // can write by itself counts as a value, even if it has a descriptor.
  static constexpr bool c_embedded = RSeHasMeta<E> && !RSeStreamable<E>;

  static void Save(RSeStream& stream) {
    if constexpr (c_embedded) stream.WriteType(RSeMeta<E>::Get());
    else stream.Write(RSeStream::c_genericType);
  }
  // The stored class of the elements, null when they are no embedded objects.
  static RSeMetaType* Load(RSeStream& stream) {
    if constexpr (c_embedded) {
      return RSeCodec<E>::LoadType(stream);
    } else {
      RSeTypeCode code;
      // The code is read only to get past it; whatever it says is accepted.
      stream.Read(code);
      return nullptr;
    }
  }
};
template <class E, class A>
struct RSeElementCode<std::vector<E, A>> {
  static void Save(RSeStream& stream) { stream.Write(RSeContainerTag::Vector); }
  // The element type here only selects the branch that reads a single code and drops it. Each
  // inner vector announces its own elements.
  static RSeMetaType* Load(RSeStream& stream) { return RSeElementCode<std::uint8_t>::Load(stream); }
};

// Elements of a container: their class was announced once for all, so embedded objects go without a code of their own.
template <class E>
struct RSeElement : RSeCodec<E> {
  static void Save(const E& element, RSeStream& stream) {
    if constexpr (RSeElementCode<E>::c_embedded) RSeMeta<E>::Get()->_Save(const_cast<E*>(&element), stream);
    else RSeCodec<E>::Save(element, stream);
  }
  static void Load(E& element, RSeStream& stream, RSeMetaType* type) {
    if constexpr (RSeElementCode<E>::c_embedded) type->_Load(&element, stream);
    else RSeCodec<E>::Load(element, stream);
  }
};
// The general form asks for c_embedded, which the element code of a vector does not have. Saving
// comes from the codec, so that each inner vector is written with its own tag and count, and the
// outer type is of no use to it.
template <class E, class A>
struct RSeElement<std::vector<E, A>> : RSeCodec<std::vector<E, A>> {
  static void Load(std::vector<E, A>& element, RSeStream& stream, RSeMetaType*) {
    RSeCodec<std::vector<E, A>>::Load(element, stream);
  }
};

// Tag, count and, when there are any: the room that readers may reserve, element code, elements.
template <class E, class A>
struct RSeCodec<std::vector<E, A>> {
  using Vector = std::vector<E, A>;
  static constexpr std::uint32_t c_leastBytes = 8;

  static void Save(const Vector& vector, RSeStream& stream) {
    const auto count = static_cast<std::uint32_t>(vector.size());
    stream.Write(RSeContainerTag::Vector);
    stream.Write(count);
    // An empty vector ends after tag and count, and Load stops at the same place. Three elements
    // are written as tag, 3, 3, code and the elements.
    if (!count) return;
    stream.Write(count);
    RSeElementCode<E>::Save(stream);
    if constexpr (RSeIsPlainData<E>) stream.Write(vector.data(), count);
    else
      for (const E& element : vector) RSeElement<E>::Save(element, stream);
  }
  static void Load(Vector& vector, RSeStream& stream) {
    vector.clear();
    std::uint32_t tag, capacity;
    stream.Read(tag);
    const std::uint32_t count = stream.ReadCount(RSeCodec<E>::c_leastBytes);
    if (!count) return;
    stream.Read(capacity);
    RSeMetaType* type = RSeElementCode<E>::Load(stream);
    // The stored capacity is only a hint and is kept between the count and twice the count: for 3
    // elements, 100 becomes 6 and 0 becomes 3. The doubling is done in std::size_t, as in 32 bits
    // a large count would wrap round and put the upper bound below the lower.
    vector.reserve(std::clamp<std::size_t>(capacity, count, 2 * std::size_t{count}));
    if constexpr (RSeIsPlainData<E>) {
      stream.Read(vector, count);
    } else {
      for (std::uint32_t i = 0; i < count; ++i) RSeElement<E>::Load(vector.emplace_back(), stream, type);
    }
  }
  static void Fix(Vector& vector, RSeMetaContext& context) requires RSeIsFixed<E> {
    for (E& element : vector) RSeCodec<E>::Fix(element, context);
  }
  static void Seed(Vector& vector, RSeAddrMap& map) requires RSeIsSeeded<E> {
    for (E& element : vector) RSeCodec<E>::Seed(element, map);
  }
  static UTxResult PostRestore(Vector& vector, RSeMetaContext& context) requires RSeIsPostRestored<E> {
    UTxResult first;
    for (E& element : vector) {
      const UTxResult result = RSeCodec<E>::PostRestore(element, context);
      // An error does not stop the loop, so the remaining elements are still restored. Of the
      // results ok, error A, error B the caller gets A; without an error it gets the last one.
      if (!first.IsError()) first = result;
    }
    return first;
  }
  static void Clone(const Vector& source, Vector& target, RSeCloneCommander& commander) {
    if constexpr (RSeStreamable<E>) {
      target = source;
    } else {
      target.clear();
      target.reserve(source.size());
      for (const E& element : source) RSeCodec<E>::Clone(element, target.emplace_back(), commander);
    }
  }
  // Pairs the elements by position and stops at the shorter vector, so differing lengths do no
  // harm.
  static void PostClone(Vector& target, const Vector& source,
                        RSeCloneCommander& commander) requires RSeIsPostCloned<E> {
    for (std::size_t i = 0; i < std::min(source.size(), target.size()); ++i)
      RSeCodec<E>::PostClone(target[i], source[i], commander);
  }
};

// Tag, count and, when there are any: element code, references.
template <class T, class A>
struct RSeCodec<std::list<RSeRef<T>, A>> : RSeCodecSteps {
  using List = std::list<RSeRef<T>, A>;
  static constexpr std::uint32_t c_leastBytes = 8;

  static void Save(const List& list, RSeStream& stream) {
    stream.Write(RSeContainerTag::ReferenceList);
    stream.Write(static_cast<std::uint32_t>(list.size()));
    if (list.empty()) return;
    stream.Write(RSeStream::c_genericType);
    // Unlike in a vector, no capacity is written between the count and the code.
    for (const RSeRef<T>& ref : list) stream.Write(ref);
  }
  static void Load(List& list, RSeStream& stream) {
    list.clear();
    std::uint32_t tag;
    stream.Read(tag);
    const std::uint32_t count = stream.ReadCount(sizeof(std::uint32_t));
    if (!count) return;
    RSeTypeCode code;
    stream.Read(code);
    for (std::uint32_t i = 0; i < count; ++i) stream.Read(list.emplace_back());
  }
  static void Fix(List& list, RSeMetaContext& context) {
    for (RSeRef<T>& ref : list) context.AddrVector().Fix(ref);
  }
  static void Clone(const List& source, List& target, RSeCloneCommander& commander) {
    target.clear();
    for (const RSeRef<T>& ref : source) commander.CloneRef(ref, target.emplace_back());
  }
};

// Tag, count and, when there are any: key code, value code, entries in key order. References among the keys sort by
// what is another number in each session: their entries are written in the order in which the document holds what they
// name, and the fix-up and cloning build the map anew; of equal keys the first entry stays.
template <class Map, std::uint32_t Tag>
struct RSeMapCodec : RSeCodecSteps {
  static constexpr std::uint32_t c_leastBytes = 8;
  using K = typename Map::key_type;
  using V = typename Map::mapped_type;

  static void Save(const Map& map, RSeStream& stream) {
    stream.Write(Tag);
    stream.Write(static_cast<std::uint32_t>(map.size()));
    if (map.empty()) return;
    RSeElementCode<K>::Save(stream);
    RSeElementCode<V>::Save(stream);
    const auto save = [&](const auto& entry) {
      RSeElement<K>::Save(entry.first, stream);
      RSeElement<V>::Save(entry.second, stream);
    };
    if constexpr (std::is_base_of_v<RSeRefBase, K>) {
      std::vector<const typename Map::value_type*> entries;
      for (const auto& entry : map) entries.push_back(&entry);
      // Only pointers are sorted, so the map itself stays as it is. The sort is stable and keeps
      // entries with equal keys in their order.
      std::ranges::stable_sort(entries, {}, [&](const auto* entry) { return stream.PlaceOf(entry->first); });
      for (const auto* entry : entries) save(*entry);
    } else {
      std::ranges::for_each(map, save);
    }
  }
  static void Load(Map& map, RSeStream& stream) {
    map.clear();
    std::uint32_t tag;
    stream.Read(tag);
    const std::uint32_t count = stream.ReadCount(RSeCodec<K>::c_leastBytes + RSeCodec<V>::c_leastBytes);
    if (!count) return;
    RSeMetaType* keyType = RSeElementCode<K>::Load(stream);
    RSeMetaType* valueType = RSeElementCode<V>::Load(stream);
    for (std::uint32_t i = 0; i < count; ++i) {
      K key{};
      V value{};
      RSeElement<K>::Load(key, stream, keyType);
      RSeElement<V>::Load(value, stream, valueType);
      // Entries mostly come in key order, where the hint makes inserting at the end cheap. It is
      // no more than a hint: an entry out of order still gets to its right place.
      map.emplace_hint(map.end(), std::move(key), std::move(value));
    }
  }
  static void Fix(Map& map, RSeMetaContext& context) requires(RSeIsFixed<K> || RSeIsFixed<V>) {
    // Comparison and allocator are taken over from the old map; nodes can only move between maps
    // whose allocators are equal.
    Map fixed(map.key_comp(), map.get_allocator());
    while (!map.empty()) {
      // A key inside a map is const, and changing it there would upset the order. Taken out with
      // its node it can be fixed, and the value is neither copied nor moved to another address.
      auto entry = map.extract(map.begin());
      if constexpr (RSeIsFixed<K>) RSeCodec<K>::Fix(entry.key(), context);
      if constexpr (RSeIsFixed<V>) RSeCodec<V>::Fix(entry.mapped(), context);
      // If two keys turn out equal after the fix-up, a map refuses the second node, which is then
      // destroyed along with its value. A multimap takes both.
      fixed.insert(std::move(entry));
    }
    map = std::move(fixed);
  }
  static void Seed(Map& map, RSeAddrMap& owned) requires RSeIsSeeded<V> {
    for (auto& [key, value] : map) RSeCodec<V>::Seed(value, owned);
  }
  static UTxResult PostRestore(Map& map, RSeMetaContext& context) requires RSeIsPostRestored<V> {
    UTxResult first;
    for (auto& [key, value] : map) {
      const UTxResult result = RSeCodec<V>::PostRestore(value, context);
      if (!first.IsError()) first = result;
    }
    return first;
  }
  static void Clone(const Map& source, Map& target, RSeCloneCommander& commander) {
    target.clear();
    for (const auto& [key, value] : source) {
      K keyCopy{};
      V valueCopy{};
      RSeCodec<K>::Clone(key, keyCopy, commander);
      RSeCodec<V>::Clone(value, valueCopy, commander);
      // The key is cloned before it goes in, as the copy may sort elsewhere than its source; hence
      // no hint at the end. If a map already has an equal key, the new value is dropped.
      target.emplace(std::move(keyCopy), std::move(valueCopy));
    }
  }
};
// Both kinds share all steps; they differ in the tag and in whether equal keys can stand side by
// side.
template <class K, class V, class C, class A>
struct RSeCodec<std::map<K, V, C, A>> : RSeMapCodec<std::map<K, V, C, A>, RSeContainerTag::Map> {};
template <class K, class V, class C, class A>
struct RSeCodec<std::multimap<K, V, C, A>> : RSeMapCodec<std::multimap<K, V, C, A>, RSeContainerTag::MultiMap> {};
