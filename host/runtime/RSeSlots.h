#pragma once

#include "host/runtime/RSeRef.h"

// Gives out the slots behind references and takes them back. For the runtime itself; everybody else uses RSeRef.
class RSeSlots {
 public:
  // References to the object read as deleted from now on, though it has not gone yet.
  static void CutOff(const RSeIDed& object);

  // Ends the references that were to load their targets on demand for the objects of a segment.
  static void EndDemands(const RSeSegment* users);

 private:
  friend class RSeIDed;
  friend class RSeRefBase;

  static RSeSlot* Take(std::uintptr_t target);
  static void GiveBack(RSeSlot* slot);
  static void End(RSeSlot* slot, RSeIDed* target);  // tells the observers, then gives it back
};
