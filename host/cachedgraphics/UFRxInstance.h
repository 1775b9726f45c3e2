#pragma once

#include "host/cachedgraphics/UFRxRef.h"
#include "host/scene/view/TGxValue.h"

class UFRxRep;

// What the occurrence model knows of a component that is placed in an assembly.
class UFRxInstance : public UFRxRef {
 public:
  TGX_BOTH(std::uint32_t, Id, 0)
  TGX_BOTH(WString, Name)

  UFRxRep* Rep(std::int32_t /*loadOption*/ = 0) const { return m_rep; }  // of what is placed; null: unresolved
  void SetRep(UFRxRep* rep) { m_rep = rep; }

 private:
  UFRxRep* m_rep = nullptr;
};
