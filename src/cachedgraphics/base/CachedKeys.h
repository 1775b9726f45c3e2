#pragma once

#include "host/utility/UFRxPassiveOccPath.h"

#include <cstdint>

// The keys under which the nodes of a cached scene are registered.
//
//   "0"          the root occurrence
//   "4:17"       any other: the key of its path
//   "4:17_5"     sketch 5 of that occurrence
//   "4:17_5:2"   rigid set 2 of that sketch, and "4:17_5:2:9" the sketch that it places
struct CachedKey {
  static constexpr const char16_t* Root = u"0";
  static constexpr const char16_t* BeforeLeaf = u"_";
  static constexpr const char16_t* BeforeId = u":";
};

inline void AppendOccIdKey(WString& key, std::uint32_t id, bool withPrefix, const char16_t* prefix) {
  if (withPrefix && prefix) key += prefix;
  key += Below({}, id).MakePassiveKey();
}
