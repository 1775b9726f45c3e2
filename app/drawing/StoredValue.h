#pragma once

#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeRowOf.h"

#include <algorithm>
#include <tuple>
#include <utility>

// In a struct: these members are what documents hold of it, in this order. One that comes later says so, and keeps its
// default where a document is older:
//
//   STORES(text, height, Since<1>(color))
//
// That is the version of every class that holds the struct, so take a number above those in use.
#define STORES(...) \
  auto Members() { return StoredMembers(__VA_ARGS__); }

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
template <class... M>
auto StoredMembers(M&&... member) {
  return std::tuple(AsStored(std::forward<M>(member))...);
}

template <class V>
requires requires(V value) { value.Members(); }
struct RSeCodec<V> : RSeCodecSteps {
  static constexpr std::uint16_t c_newestPart =
      []<class... M, std::uint16_t... Version>(const std::tuple<StoredMember<M, Version>...>*) {
        return std::max({Version..., RSeNewestPart<M>()...});
      }(static_cast<decltype(std::declval<V>().Members())*>(nullptr));

  static void Save(const V& value, RSeStream& stream) {
    Each(const_cast<V&>(value), [&]<class M>(M& member, std::uint16_t) { RSeCodec<M>::Save(member, stream); });
  }
  static void Load(V& value, RSeStream& stream) {
    const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
    Each(value, [&]<class M>(M& member, std::uint16_t since) {
      if (since <= stored) RSeCodec<M>::Load(member, stream);
    });
  }
  static void Fix(V& value, RSeMetaContext& context) {
    Each(value, [&]<class M>([[maybe_unused]] M& member, std::uint16_t) {
      if constexpr (RSeIsFixed<M>) RSeCodec<M>::Fix(member, context);
    });
  }
  static void Clone(const V& source, V& target, RSeCloneCommander& commander) {
    target = source;
    Each(target, [&]<class M>([[maybe_unused]] M& member, std::uint16_t) {
      if constexpr (RSeIsFixed<M>) RSeCodec<M>::Clone(M(member), member, commander);
    });
  }

 private:
  template <class F>
  static void Each(V& value, F f) {
    const auto each = [&]<class... M, std::uint16_t... Version>(StoredMember<M, Version>... stored) {
      (f(stored.member, Version), ...);
    };
    std::apply(each, value.Members());
  }
};
