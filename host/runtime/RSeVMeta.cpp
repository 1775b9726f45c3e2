/*
 * Registers the three root classes of the runtime, none of which lists stored fields here, and
 * adds an object's class name to a dump.
 */
#include "host/runtime/RSeVMeta.h"

#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<RSeVMeta> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"RSeVMeta";
  static constexpr bool isRoot = true;
};
RSE_REGISTER(RSeVMeta)

template <>
struct RSeRow<RSeIDed> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"RSeIDed";
  static constexpr bool isRoot = true;
};
RSE_REGISTER(RSeIDed)

template <>
struct RSeRow<RSeCountedObj> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"RSeCountedObj";
  static constexpr bool isRoot = true;
};
RSE_REGISTER(RSeCountedObj)

void RSeVMeta::Dump_Name(std::list<WString>& names) {
  // GetMeta is virtual, so a derived object adds the name of its own class.
  IDumpObj::Dump_Name(names);
  names.push_back(GetMeta()->Name());
}
