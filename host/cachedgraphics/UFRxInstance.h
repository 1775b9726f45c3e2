#pragma once

#include "host/cachedgraphics/UFRxRef.h"
#include "host/scene/view/TGxValue.h"

// What the occurrence model knows of a component that is placed in an assembly.
class UFRxInstance : public UFRxRef {
 public:
  TGX_BOTH(std::uint32_t, Id, 0)
  TGX_BOTH(WString, Name)
};
