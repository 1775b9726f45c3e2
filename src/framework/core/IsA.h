#pragma once

#include "host/runtime/RSeMetaType.h"

// The object is of one of these classes, or derived from one. A declaration of the class is enough, so a lower folder
// can tell the nodes of a higher one from others without including it.
template <class... T>
bool IsA(const RSeVMeta& object) {
  return (RSeMeta<T>::Get()->IsMetaBaseOf(object.GetMeta()) || ...);
}
