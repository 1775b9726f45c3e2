/*
 * Registers both compiled attribute types with the runtime, and lists one in a dump by its type
 * name.
 */
#include "host/scene/nodes/TGxCompiledAttribute.h"

#include "host/platform/CStringArray.h"
#include "host/runtime/RSeRow.h"

RSE_REGISTER_TRANSIENT(TGxCompiledAttribute, RSeCountedObj)
RSE_REGISTER_TRANSIENT(TGxCompiledPrimAttribute, TGxCompiledAttribute)

void TGxCompiledAttribute::AddToDump(CStringArray& lines) { lines.Add(GetMeta()->Name()); }
