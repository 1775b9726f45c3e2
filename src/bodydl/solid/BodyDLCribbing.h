#pragma once

#include "framework/core/Export.h"

#include <cstdint>

class TGxDisplayListItem;

// A level made from the items of a coarser enhanced level, by subdividing them: the body need not be at hand.
struct KWTG_API Cribbing {
  std::int32_t level;
  std::int32_t source;
  double toleranceRatio;  // of the level's tolerance to the source's

  std::int32_t Subdivisions() const;  // of every edge of a triangle: 1 to 10
};

// Fills what is missing at the level, in the whole display list or for one entity. True when there is something new.
KWTG_API bool Crib(TGxDisplayListItem* item, const Cribbing& cribbing);

// How many bytes that would take.
KWTG_API std::uint64_t CostOfCribbing(TGxDisplayListItem* item, const Cribbing& cribbing);
