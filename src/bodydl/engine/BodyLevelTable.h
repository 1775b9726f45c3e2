#pragma once

#include "framework/core/Export.h"

#include <cstdint>
#include <vector>

class RSeSegment;

// What a level of detail is made for. Lengths are fractions of the diagonal of the body's box.
struct BodyLevelSpec {
  double tolerance = 0.01;       // the largest distance between surface and triangles
  double maxFacetLength = 0;     // 0: no limit
  std::int32_t handlerMask = 0;  // special handlers that have treated the items, one bit each
  bool operator==(const BodyLevelSpec&) const = default;

  bool HasHandlersOf(const BodyLevelSpec& request) const {
    return (handlerMask & request.handlerMask) == request.handlerMask;
  }
};

// What a view asks of a body.
struct BodyLevelRequest {
  BodyLevelSpec spec;
  bool mayFacet;  // otherwise the levels that there are must do
  bool mayWrap;   // a coarse wrap is good enough when it is far away

  bool WantsWrap() const;
};

// One level of detail. The items themselves hang on the body's entities, at the level's index.
struct BodyLevel {
  BodyLevelSpec spec;
  bool isValid = false;             // otherwise a free slot
  bool isComplete = false;          // every entity has its item
  bool isMustBeSaved = false;       // stored with the document
  bool isCoalesced = false;         // the merged lists are current
  bool isBatched = false;           // they were merged batch by batch, and the items are slices of them
  bool isSimplified = false;        // it shows a coarse wrap of another level, whose items it has
  bool hasWraps = false;            // it does so for some faces at least: simple ones are merged as ever
  bool isBogus = false;             // a face could not be tessellated, or there was no memory for subdividing
  bool isEnhanced = false;          // the items carry what subdividing needs
  std::int32_t source = -1;         // a cribbed level: the coarser enhanced one whose items were subdivided
  std::int32_t lastUse = 0;         // frame in which it was last chosen
  std::uint32_t incFacetCount = 0;  // grows whenever items are added; never goes back, not even for a new level
  RSeSegment* segment = nullptr;    // of its own for the items of a saved level; null: none

  bool IsCribbed() const { return source >= 0; }
};

// The levels of detail of one body by index. An index keeps its meaning while the level is valid; -1 is no level. All
// that needs no display list is decided here. Plain data: the settings it asks are TGxDisplayPreferences.
class KWTG_API BodyLevelTable {
 public:
  // Where solid and T-spline bodies differ.
  struct Rules {
    bool lastLevelFirst;         // look-ups start at the last level; it wins among equals
    double toleranceOutside;     // answered for an index outside the table
    bool handlersKeepTolerance;  // a request with special handlers gets its tolerance exactly
    bool savesLevels;            // the first level is stored with the document
  };
  static constexpr Rules c_solid{true, 0.0, true, true};
  static constexpr Rules c_tSpline{false, 0.01, false, false};

  explicit BodyLevelTable(const Rules& rules) : m_rules(&rules) {}

  // --- Reading ------------------------------------------------------------------------------------------------------
  std::int32_t GetNumLevels() const { return static_cast<std::int32_t>(m_levels.size()); }
  const std::vector<BodyLevel>& Levels() const { return m_levels; }
  bool SavesLevels() const { return m_rules->savesLevels; }
  BodyLevel* At(std::int32_t level) {  // null outside
    return level >= 0 && level < GetNumLevels() ? &m_levels[level] : nullptr;
  }
  const BodyLevel* At(std::int32_t level) const { return const_cast<BodyLevelTable*>(this)->At(level); }

  // For an index outside: false, -2 for the source and -1 for the count.
  bool IsValid(std::int32_t level) const { return Is(level, &BodyLevel::isValid); }
  bool IsComplete(std::int32_t level) const { return Is(level, &BodyLevel::isComplete); }
  bool IsCoalesced(std::int32_t level) const { return Is(level, &BodyLevel::isCoalesced); }
  bool IsBatched(std::int32_t level) const { return Is(level, &BodyLevel::isBatched); }
  bool HasWraps(std::int32_t level) const { return Is(level, &BodyLevel::hasWraps); }
  bool IsEnhanced(std::int32_t level) const { return Is(level, &BodyLevel::isEnhanced); }
  bool IsMustBeSaved(std::int32_t level) const { return Is(level, &BodyLevel::isMustBeSaved); }
  std::int32_t GetSourceLOD(std::int32_t level) const { return At(level) ? At(level)->source : -2; }
  std::uint32_t GetIncFacetCount(std::int32_t level) const { return At(level) ? At(level)->incFacetCount : ~0u; }

  bool GetSpec(std::int32_t level, BodyLevelSpec& spec) const;  // copies what there is; true for a valid level
  BodyLevelSpec SpecOf(std::int32_t level) const;               // with the tolerance for outside

  bool HasValidCompleteLevel() const { return FindLastComplete() >= 0; }
  bool HasEnhancedLevel() const;  // to be subdivided
  bool HasSavedLevel() const;
  bool HasBogusCribbedLevel() const;

  // --- Choosing -----------------------------------------------------------------------------------------------------
  // The coarsest level that is finer than the request, else the finest of the others. With the spacing test only levels
  // count that lie near the request and were made under the same limits. Bogus levels are passed over.
  std::int32_t FindLevel(const BodyLevelSpec& request, bool completeRequired, bool simplifiedAllowed,
                         bool spacingTest) const;

  // With the modeller at hand: the level for a view; -1 when one must be made.
  std::int32_t FindForView(const BodyLevelRequest& request) const;

  // A bogus level near the request: making another would give the same.
  std::int32_t FindBogusLevel(const BodyLevelSpec& request, bool simplifiedAllowed) const;

  // The same choice among complete bogus levels, which show the rest of the body at least.
  std::int32_t FindCompleteBogusLevel(const BodyLevelSpec& request, bool simplifiedAllowed) const;

  // Among complete saved levels; -1 when the request needs a finer one.
  std::int32_t FindSavedLevel(const BodyLevelSpec& request, bool simplifiedAllowed = true) const;

  // The nearest saved or complete level, when that is complete.
  std::int32_t FindSuitableSavedLOD(const BodyLevelSpec& request) const;

  // When there is no time to fill another: the nearest complete level, else the nearest saved one.
  std::int32_t FindStandIn(const BodyLevelRequest& request) const;

  // So coarse that a wrap will do. What special handlers tell of the surface, a wrap has not.
  static bool IsInWrapRange(const BodyLevelSpec& spec);
  // Merging turns such a level into a wrap, as long as a finer one shows the body's shape.
  bool BecomesWrap(std::int32_t level) const { return At(level) && BecomesWrap(*At(level)); }
  std::int32_t FindSimplifiedLOD() const;                 // the first in that range
  std::int32_t FindWrapSource(std::int32_t level) const;  // whose items it takes over when it becomes a wrap

  std::int32_t FindLastComplete() const;      // valid, with the highest index
  std::int32_t GetFinestCompleteLOD() const;  // 0 without any
  std::int32_t FindCribSource(const BodyLevelSpec& request) const;
  std::int32_t FindNearestCribbedLevel(const BodyLevelSpec& request) const;

  // The i-th smallest tolerance of valid levels and the first level that has it; 0 and -1 when there are fewer.
  double GetIthSmallest(std::int32_t i, std::int32_t& level) const;

  // --- Changing -----------------------------------------------------------------------------------------------------
  // Takes a free slot. Whoever owns the items scrubs the slot afterwards.
  std::int32_t AddLevel(const BodyLevelSpec& spec, bool mustBeSaved = false);

  // With a tolerance that keeps levels apart; a solid body's first one is saved with the document.
  std::int32_t MakeLevel(BodyLevelSpec spec);
  double AdjustToleranceRequest(double tolerance) const;

  // Nothing for an index outside.
  void ClearValid(std::int32_t level) { Set(level, &BodyLevel::isValid, false); }
  void SetComplete(std::int32_t level, bool is) { Set(level, &BodyLevel::isComplete, is); }
  void SetCoalesced(std::int32_t level, bool is) { Set(level, &BodyLevel::isCoalesced, is); }
  void SetBatched(std::int32_t level, bool is) { Set(level, &BodyLevel::isBatched, is); }
  void SetSimplified(std::int32_t level, bool is) { Set(level, &BodyLevel::isSimplified, is); }
  void SetHasWraps(std::int32_t level, bool is) { Set(level, &BodyLevel::hasWraps, is); }
  void SetBogus(std::int32_t level, bool is) { Set(level, &BodyLevel::isBogus, is); }
  void SetIncFacetCount(std::int32_t level, std::uint32_t count) { Set(level, &BodyLevel::incFacetCount, count); }
  void FacetsAdded(std::int32_t level) { SetIncFacetCount(level, GetIncFacetCount(level) + 1); }
  void MarkUsed(std::int32_t level);  // in this frame

  void ClearAllComplete();        // an entity was added or lost its items
  void ClearAllCoalesced();       // the merged lists were dropped
  void ClearBogusCribbedLevel();  // the first one, so that subdividing is tried again

 protected:
  std::vector<BodyLevel> m_levels;

 private:
  template <class T>
  void Set(std::int32_t level, T BodyLevel::*part, T value) {
    if (BodyLevel* there = At(level)) there->*part = value;
  }
  bool Is(std::int32_t level, bool BodyLevel::*part) const { return At(level) && At(level)->*part; }
  bool BecomesWrap(const BodyLevel& level) const;
  bool IsWrap(const BodyLevel& level) const { return level.isSimplified || (!level.isCoalesced && BecomesWrap(level)); }
  static bool IsNear(const BodyLevelSpec& level, const BodyLevelSpec& request);
  template <class Visit>
  void ForEachInOrder(Visit visit) const;  // visit(index, level) for valid levels
  template <class Suits>
  std::int32_t FindAmong(double tolerance, Suits suits) const;  // suits(level): for valid levels, as the next
  template <class Suits>
  std::int32_t FindNearest(double tolerance, Suits suits) const;

  const Rules* m_rules;
};
