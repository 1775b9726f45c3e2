#pragma once

#include "host/platform/CStringArray.h"
#include "host/runtime/RSeRef.h"

// A label and the address of an object, as two lines of a dump.
inline void DumpAddress(CStringArray& lines, const WString& label, const RSeRefBase& object) {
  lines.Add(label);
  lines.Add(Format(u"%08lx", static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(object.Target()))));
}
