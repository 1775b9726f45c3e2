#pragma once

#include "host/runtime/RSeMetaType.h"

// A class that a lower folder has to tell from others but cannot include. Nothing is of it while it is not registered.
class ClassByName {
 public:
  explicit ClassByName(const WString& name) : m_type(RSeMetaType::Get(name)) {}

  // The object is of that class, or of one derived from it.
  bool operator()(const RSeVMeta& object) const { return m_type && m_type->IsMetaBaseOf(object.GetMeta()); }

 private:
  const RSeMetaType* m_type;
};
