#include "host/scene/nodes/TGxCompiledAttribute.h"

#include "host/platform/CStringArray.h"
#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<TGxCompiledAttribute> {
  using Parent = RSeCountedObj;
  static constexpr UTxLiteralStr name = u"TGxCompiledAttribute";
  static constexpr bool transient = true;
};
RSE_REGISTER(TGxCompiledAttribute)

template <>
struct RSeRow<TGxCompiledPrimAttribute> {
  using Parent = TGxCompiledAttribute;
  static constexpr UTxLiteralStr name = u"TGxCompiledPrimAttribute";
  static constexpr bool transient = true;
};
RSE_REGISTER(TGxCompiledPrimAttribute)

void TGxCompiledAttribute::AddToDump(CStringArray& lines) { lines.Add(GetMeta()->Name()); }
