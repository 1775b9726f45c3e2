#pragma once

#include "host/runtime/RSeCodec.h"
#include "host/runtime/RSeGeometryData.h"

#include <tuple>

// In a struct: these members are what documents hold of it, in this order.
#define STORES(...) \
  auto Members() { return std::tie(__VA_ARGS__); }

template <class V>
requires requires(V value) { value.Members(); }
struct RSeCodec<V> : RSeCodecSteps {
  static void Save(const V& value, RSeStream& stream) {
    Each(const_cast<V&>(value), [&]<class M>(M& member) { RSeCodec<M>::Save(member, stream); });
  }
  static void Load(V& value, RSeStream& stream) {
    Each(value, [&]<class M>(M& member) { RSeCodec<M>::Load(member, stream); });
  }
  static void Fix(V& value, RSeMetaContext& context) {
    Each(value, [&]<class M>([[maybe_unused]] M& member) {
      if constexpr (RSeIsFixed<M>) RSeCodec<M>::Fix(member, context);
    });
  }
  static void Clone(const V& source, V& target, RSeCloneCommander& commander) {
    target = source;
    Each(target, [&]<class M>([[maybe_unused]] M& member) {
      if constexpr (RSeIsFixed<M>) RSeCodec<M>::Clone(M(member), member, commander);
    });
  }

 private:
  template <class F>
  static void Each(V& value, F f) {
    std::apply([&](auto&... member) { (f(member), ...); }, value.Members());
  }
};
