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

template <class M, std::uint16_t Version = 0>
struct StoredMember {
  M& member;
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

// What is known of a struct from its members' types.
template <std::uint16_t Newest, bool Refers>
struct StoredTraits {
  static constexpr std::uint16_t newest = Newest;  // version of a member
  static constexpr bool refers = Refers;           // to objects
};
struct ToStoredTraits {
  template <class... M, std::uint16_t... Version>
  auto operator()(StoredMember<M, Version>...) const {
    return StoredTraits<std::max({Version..., RSeNewestPart<M>()...}), (RSeIsFixed<M> || ...)>();
  }
};

template <class V>
requires requires(V value) { value.WithMembers(ToStoredTraits()); }
struct RSeCodec<V> : RSeCodecSteps {
  using Traits = decltype(std::declval<V>().WithMembers(ToStoredTraits()));
  static constexpr std::uint16_t c_newestPart = Traits::newest;

  static void Save(const V& value, RSeStream& stream) {
    const_cast<V&>(value).WithMembers([&]<class... M, std::uint16_t... Version>(StoredMember<M, Version>... stored) {
      (RSeCodec<M>::Save(stored.member, stream), ...);
    });
  }
  static void Load(V& value, RSeStream& stream) {
    const std::uint16_t version = stream.GetMetaContext().GetMT()->Version();
    value.WithMembers([&]<class... M, std::uint16_t... Version>(StoredMember<M, Version>... stored) {
      ((Version <= version ? RSeCodec<M>::Load(stored.member, stream) : void()), ...);
    });
  }
  static void Fix(V& value, RSeMetaContext& context) requires Traits::refers {
    value.WithMembers([&]<class... M, std::uint16_t... Version>(StoredMember<M, Version>... stored) {
      (FixMember(stored.member, context), ...);
    });
  }
  static void Clone(const V& source, V& target, [[maybe_unused]] RSeCloneCommander& commander) {
    target = source;
    if constexpr (Traits::refers)
      target.WithMembers([&]<class... M, std::uint16_t... Version>(StoredMember<M, Version>... stored) {
        (CloneMember(stored.member, commander), ...);
      });
  }

 private:
  template <class M>
  static void FixMember([[maybe_unused]] M& member, [[maybe_unused]] RSeMetaContext& context) {
    if constexpr (RSeIsFixed<M>) RSeCodec<M>::Fix(member, context);
  }
  template <class M>
  static void CloneMember([[maybe_unused]] M& member, [[maybe_unused]] RSeCloneCommander& commander) {
    if constexpr (RSeIsFixed<M>) RSeCodec<M>::Clone(M(member), member, commander);
  }
};
