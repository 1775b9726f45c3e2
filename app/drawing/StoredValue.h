#pragma once

#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeRowOf.h"

#include <algorithm>
#include <utility>

// In a struct: these members are what documents hold of it, in this order. One that comes later says so, and keeps its
// default where a document is older:
//
//   STORES(text, height, Since<1>(color))
//
// That is the version of every class that holds the struct, so take a number above those in use.
#define STORES(...)                       \
  template <class Act>                    \
  auto WithMembers(Act act) {             \
    return ActOnStored(act, __VA_ARGS__); \
  }

// One of them, at each step of a document.
template <class M, std::uint16_t Version = 0>
struct StoredMember {
  static constexpr std::uint16_t newest = std::max(Version, RSeNewestPart<M>());
  static constexpr bool refers = RSeIsFixed<M>;  // to objects

  M& member;

  void Save(RSeStream& stream) const { RSeCodec<M>::Save(member, stream); }
  void Load(RSeStream& stream, std::uint16_t stored) const {
    if (Version <= stored) RSeCodec<M>::Load(member, stream);
  }
  void Fix([[maybe_unused]] RSeMetaContext& context) const {
    if constexpr (refers) RSeCodec<M>::Fix(member, context);
  }
  void Clone([[maybe_unused]] RSeCloneCommander& commander) const {  // was copied, and refers to what the source does
    if constexpr (refers) RSeCodec<M>::Clone(M(member), member, commander);
  }
};
template <std::uint16_t Version, class M>
StoredMember<M, Version> Since(M& member) {
  return {member};
}

template <class M>
StoredMember<M> AsStored(M& member) {
  return {member};
}
template <class M, std::uint16_t Version>
StoredMember<M, Version> AsStored(StoredMember<M, Version>&& member) {
  return member;
}
template <class Act, class... M>
auto ActOnStored(Act act, M&&... member) {
  return act(AsStored(std::forward<M>(member))...);
}

// The same of a whole struct.
template <std::uint16_t Newest, bool Refers>
struct StoredSummary {
  static constexpr std::uint16_t newest = Newest;
  static constexpr bool refers = Refers;
};
struct SummarizeStored {
  template <class... Member>
  auto operator()(Member...) const {
    return StoredSummary<std::max({Member::newest...}), (Member::refers || ...)>();
  }
};

template <class V>
requires requires(V value) { value.WithMembers(SummarizeStored()); }
struct RSeCodec<V> : RSeCodecSteps {
  using Summary = decltype(std::declval<V>().WithMembers(SummarizeStored()));
  static constexpr std::uint16_t c_newestPart = Summary::newest;

  static void Save(const V& value, RSeStream& stream) {
    const_cast<V&>(value).WithMembers([&](auto... each) { (each.Save(stream), ...); });
  }
  static void Load(V& value, RSeStream& stream) {
    const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
    value.WithMembers([&](auto... each) { (each.Load(stream, stored), ...); });
  }
  static void Fix(V& value, RSeMetaContext& context) requires Summary::refers {
    value.WithMembers([&](auto... each) { (each.Fix(context), ...); });
  }
  static void Clone(const V& source, V& target, [[maybe_unused]] RSeCloneCommander& commander) {
    target = source;
    if constexpr (Summary::refers) target.WithMembers([&](auto... each) { (each.Clone(commander), ...); });
  }
};
