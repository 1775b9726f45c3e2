/*
 * Keeps the records of a body's levels of detail and decides which one is shown and at what
 * tolerance a new one is made; it makes no triangles itself. FindForView serves a view by trying
 * one search after another, and its -1 calls for a new level, for which MakeLevel picks tolerance
 * and slot. The searches share two helpers: FindAmong prefers finer levels to coarser ones,
 * FindNearest goes by distance alone. Levels are known by index, so AddLevel reuses freed slots
 * and leaves the others where they are.
 */
#include "bodydl/engine/BodyLevelTable.h"

#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/view/TGxDebugPreferences.h"
#include "host/scene/view/TGxDisplayPreferences.h"

#include <algorithm>
#include <limits>

namespace {

constexpr double c_maxCribRatio = 100;  // a source is coarser by less than this

}  // namespace

// --- Reading ---------------------------------------------------------------------------------------------------------

bool BodyLevelTable::GetSpec(std::int32_t level, BodyLevelSpec& spec) const {
  const BodyLevel* there = At(level);
  if (there) spec = there->spec;
  return there && there->isValid;
}

BodyLevelSpec BodyLevelTable::SpecOf(std::int32_t level) const {
  const BodyLevel* there = At(level);
  return there ? there->spec : BodyLevelSpec{.tolerance = m_rules->toleranceOutside};
}

bool BodyLevelTable::HasEnhancedLevel() const {
  return std::any_of(m_levels.begin(), m_levels.end(),
                     [](const BodyLevel& level) { return level.isValid && level.isComplete && level.isEnhanced; });
}

bool BodyLevelTable::HasSavedLevel() const {
  return std::any_of(m_levels.begin(), m_levels.end(),
                     [](const BodyLevel& level) { return level.isValid && level.isMustBeSaved; });
}

bool BodyLevelTable::HasBogusCribbedLevel() const {
  return std::any_of(m_levels.begin(), m_levels.end(),
                     [](const BodyLevel& level) { return level.isBogus && level.IsCribbed(); });
}

// --- Choosing --------------------------------------------------------------------------------------------------------

template <class Visit>
void BodyLevelTable::ForEachInOrder(Visit visit) const {
  // The order matters among equal tolerances: with three levels a solid body visits 2, 1, 0 and a
  // T-spline body 0, 1, 2.
  const std::int32_t count = GetNumLevels();
  for (std::int32_t i = 0; i < count; ++i) {
    const std::int32_t level = m_rules->lastLevelFirst ? count - 1 - i : i;
    if (m_levels[level].isValid) visit(level, m_levels[level]);
  }
}

bool BodyLevelTable::IsInWrapRange(const BodyLevelSpec& spec) {
  const double coarse = DisplayPreferences().GetMinIcosaWrapTolerance();
  return coarse > 0 && spec.tolerance >= coarse && !spec.handlerMask;
}

bool BodyLevelTable::BecomesWrap(const BodyLevel& level) const {
  // The strict comparison keeps a level from vouching for itself. A simplified one does not count,
  // as it shows a wrap and not the body's shape.
  return IsInWrapRange(level.spec) && std::ranges::any_of(m_levels, [&](const BodyLevel& other) {
           return other.isValid && other.isComplete && !other.isSimplified &&
                  other.spec.tolerance < level.spec.tolerance;
         });
}

bool BodyLevelTable::IsNear(const BodyLevelSpec& level, const BodyLevelSpec& request) {
  const auto [finer, coarser] = std::minmax(level.tolerance, request.tolerance);
  // The negation makes 0/0, which is not a number, count as not near. With a factor of 2,
  // tolerances 0.01 and 0.015 are near (1.5), 0.01 and 0.02 are not.
  if (!(coarser / finer < DisplayPreferences().GetLODSpacingFactor())) return false;
  // A limited request takes a limit as tight or tighter: 0.05 serves 0.1, not the reverse. An
  // unlimited request takes unlimited levels only.
  const bool sameLimit = request.maxFacetLength > 0
                             ? level.maxFacetLength > 0 && level.maxFacetLength <= request.maxFacetLength
                             : level.maxFacetLength <= 0;
  return sameLimit && level.HasHandlersOf(request);
}

template <class Suits>
std::int32_t BodyLevelTable::FindAmong(double wanted, Suits suits) const {
  std::int32_t coarser = -1, finer = -1;
  double coarserTolerance = 100000, finerTolerance = 0;
  ForEachInOrder([&](std::int32_t index, const BodyLevel& level) {
    if (!suits(level)) return;
    // One that matches exactly counts as coarser, a second one as finer.
    const double tolerance = level.spec.tolerance;
    if (tolerance >= wanted && tolerance < coarserTolerance) {
      coarser = index;
      coarserTolerance = tolerance;
    } else if (tolerance <= wanted && tolerance > finerTolerance) {
      finer = index;
      finerTolerance = tolerance;
    }
  });
  // A finer level wins however far it lies from the request: 0.01 among 0.02, 0.008 and 0.004
  // gives 0.008, among 0.02 and 0.05 it gives 0.02.
  return finer >= 0 ? finer : coarser;
}

std::int32_t BodyLevelTable::FindLevel(const BodyLevelSpec& request, bool completeRequired, bool simplifiedAllowed,
                                       bool spacingTest) const {
  bool sawBogus = false;
  const std::int32_t found = FindAmong(request.tolerance, [&](const BodyLevel& level) {
    if (completeRequired && !level.isComplete) return false;
    if (!simplifiedAllowed && IsWrap(level)) return false;
    if (spacingTest && !IsNear(level.spec, request)) return false;
    sawBogus |= level.isBogus;
    return !level.isBogus;
  });
  // A new level near the request would turn out bogus again, so one farther off is taken. The
  // second call has the spacing test off and cannot repeat itself.
  return found < 0 && sawBogus && spacingTest ? FindLevel(request, completeRequired, simplifiedAllowed, false) : found;
}

std::int32_t BodyLevelTable::FindCompleteBogusLevel(const BodyLevelSpec& request, bool simplifiedAllowed) const {
  return FindAmong(request.tolerance, [&](const BodyLevel& level) {
    return level.isBogus && level.isComplete && (simplifiedAllowed || !IsWrap(level));
  });
}

bool BodyLevelRequest::WantsWrap() const { return mayWrap && BodyLevelTable::IsInWrapRange(spec); }

std::int32_t BodyLevelTable::FindForView(const BodyLevelRequest& request) const {
  // FindSimplifiedLOD asks for the range alone, so the answer may be a level that is not yet
  // filled or merged.
  if (request.WantsWrap()) return FindSimplifiedLOD();
  const BodyLevelSpec& spec = request.spec;
  const bool wouldBecomeWrap = IsInWrapRange(spec);  // a new level, which the view then may not show
  // With mayFacet an incomplete level will do here, as it can still be filled. Without it,
  // nearness is given up before completeness.
  std::int32_t level = FindLevel(spec, !request.mayFacet, request.mayWrap, true);
  if (level < 0 && !request.mayFacet) level = FindLevel(spec, true, request.mayWrap, false);
  // wouldBecomeWrap holds here only with mayWrap off, as the other case has returned above. A new
  // level could turn into a wrap, so an existing one is taken at any distance.
  if (level < 0 && (!request.mayFacet || wouldBecomeWrap)) level = FindLevel(spec, false, request.mayWrap, false);
  if (level < 0) level = FindSavedLevel(spec, request.mayWrap);
  if (level < 0) level = FindBogusLevel(spec, request.mayWrap);
  return level < 0 && wouldBecomeWrap ? FindCompleteBogusLevel(spec, false) : level;
}

std::int32_t BodyLevelTable::FindBogusLevel(const BodyLevelSpec& request, bool simplifiedAllowed) const {
  std::int32_t found = -1;
  ForEachInOrder([&](std::int32_t index, const BodyLevel& level) {
    const bool suits = level.isBogus && IsNear(level.spec, request) && (simplifiedAllowed || !IsWrap(level));
    if (found < 0 && suits) found = index;
  });
  return found;
}

std::int32_t BodyLevelTable::FindSavedLevel(const BodyLevelSpec& request, bool simplifiedAllowed) const {
  const BodyLevel *finest = nullptr, *coarsest = nullptr, *next = nullptr;  // next: the finest coarser than asked for
  ForEachInOrder([&](std::int32_t, const BodyLevel& level) {
    if (!level.isComplete || !level.isMustBeSaved || (!simplifiedAllowed && IsWrap(level))) return;
    const double tolerance = level.spec.tolerance;
    if (!finest || tolerance < finest->spec.tolerance) finest = &level;
    if (!coarsest || tolerance > coarsest->spec.tolerance) coarsest = &level;
    if (tolerance > request.tolerance && (!next || tolerance < next->spec.tolerance)) next = &level;
  });
  if (!finest) return -1;

  // Without a saved level coarser than the request the coarsest serves. Otherwise the middle
  // between the finest and next decides: for 0.001 and 0.01 it is 0.0055, so a request of 0.004
  // gets the finest and one of 0.006 gets next.
  const BodyLevel* chosen = nullptr;
  if (!next) chosen = coarsest;
  else if (request.tolerance < finest->spec.tolerance) return -1;
  else chosen = 2 * request.tolerance > next->spec.tolerance + finest->spec.tolerance ? next : finest;
  // Handlers are asked of the chosen level alone: when it lacks one, no other saved level is
  // tried.
  return chosen->spec.HasHandlersOf(request) ? static_cast<std::int32_t>(chosen - m_levels.data()) : -1;
}

template <class Suits>
std::int32_t BodyLevelTable::FindNearest(double tolerance, Suits suits) const {
  std::int32_t nearest = -1;
  double distance = 1e50;
  for (std::int32_t i = 0; i < GetNumLevels(); ++i) {
    const BodyLevel& level = m_levels[i];
    // A difference, not a ratio as in IsNear: for 0.01 a level of 0.001 (away 0.009) beats one of
    // 0.02 (away 0.01). Among equals the lowest index wins, whatever lastLevelFirst says.
    const double away = std::abs(tolerance - level.spec.tolerance);
    if (!level.isValid || away >= distance || !suits(level)) continue;
    nearest = i;
    distance = away;
  }
  return nearest;
}

std::int32_t BodyLevelTable::FindSuitableSavedLOD(const BodyLevelSpec& request) const {
  if (request.maxFacetLength > 0 || request.handlerMask) return -1;
  // An incomplete saved level takes part too: when it is nearest the answer is -1, even if a
  // complete one lies farther off. IsComplete also turns down the -1 of an empty table.
  const std::int32_t nearest = FindNearest(request.tolerance, [](const BodyLevel& level) {
    return !level.isBogus && (level.isMustBeSaved || level.isComplete);
  });
  return IsComplete(nearest) ? nearest : -1;
}

std::int32_t BodyLevelTable::FindStandIn(const BodyLevelRequest& request) const {
  const BodyLevelSpec& spec = request.spec;
  if (spec.maxFacetLength > 0 || spec.handlerMask) return -1;
  for (const bool isBogus : {false, true}) {
    const std::int32_t complete = FindNearest(spec.tolerance, [&](const BodyLevel& level) {
      return level.isComplete && level.isBogus == isBogus && (request.mayWrap || !IsWrap(level));
    });
    if (complete >= 0) return complete;
  }
  // mayWrap is not asked here: a saved wrap that the loop passed over can still be the answer, as
  // can an incomplete level.
  return FindNearest(spec.tolerance, [](const BodyLevel& level) { return level.isMustBeSaved; });
}

std::int32_t BodyLevelTable::FindSimplifiedLOD() const {
  for (std::int32_t i = 0; i < GetNumLevels(); ++i)
    if (m_levels[i].isValid && IsInWrapRange(m_levels[i].spec)) return i;
  return -1;
}

// The last complete one. With a saved wrap its items are saved too.
std::int32_t BodyLevelTable::FindWrapSource(std::int32_t level) const {
  if (!BecomesWrap(level)) return -1;
  // The level may itself be complete and stand last, so it has to be passed over as its own
  // source.
  for (std::int32_t i = GetNumLevels() - 1; i >= 0; --i)
    if (i != level && IsValid(i) && IsComplete(i) && (IsMustBeSaved(i) || !IsMustBeSaved(level))) return i;
  return -1;
}

std::int32_t BodyLevelTable::FindLastComplete() const {
  for (std::int32_t i = GetNumLevels() - 1; i >= 0; --i)
    if (m_levels[i].isValid && m_levels[i].isComplete) return i;
  return -1;
}

std::int32_t BodyLevelTable::GetFinestCompleteLOD() const {
  std::int32_t finest = 0;
  double tolerance = std::numeric_limits<double>::max();
  for (std::int32_t i = 0; i < GetNumLevels(); ++i) {
    const BodyLevel& level = m_levels[i];
    if (!level.isValid || !level.isComplete || level.spec.tolerance >= tolerance) continue;
    finest = i;
    tolerance = level.spec.tolerance;
  }
  return finest;
}

std::int32_t BodyLevelTable::FindCribSource(const BodyLevelSpec& request) const {
  for (std::int32_t i = 0; i < GetNumLevels(); ++i) {
    const BodyLevel& level = m_levels[i];
    // For a request of 0.001 the source lies above 0.001 and below 0.1. The first such level wins,
    // not the closest.
    if (level.isValid && level.isComplete && level.isEnhanced && level.spec.tolerance > request.tolerance &&
        level.spec.tolerance < c_maxCribRatio * request.tolerance)
      return i;
  }
  return -1;
}

std::int32_t BodyLevelTable::FindNearestCribbedLevel(const BodyLevelSpec& request) const {
  std::int32_t nearest = -1;
  double tolerance = std::numeric_limits<double>::max();
  for (std::int32_t i = 0; i < GetNumLevels(); ++i) {
    const BodyLevel& level = m_levels[i];
    if (!level.isValid || level.isBogus || !level.IsCribbed()) continue;
    if (level.spec.tolerance <= request.tolerance || level.spec.tolerance >= tolerance) continue;
    nearest = i;
    tolerance = level.spec.tolerance;
  }
  return nearest;
}

double BodyLevelTable::GetIthSmallest(std::int32_t i, std::int32_t& level) const {
  level = -1;
  if (i < 0 || i >= GetNumLevels()) return 0;
  double tolerance = -501;
  // Each round takes the smallest tolerance above that of the round before, so equal ones count
  // once. With 0.01, 0.001 and 0.01, i = 0 gives 0.001 at level 1, i = 1 gives 0.01 at level 0,
  // and i = 2 gives 0 and -1.
  for (std::int32_t rank = 0; rank <= i; ++rank) {
    const double above = tolerance;
    level = -1;
    tolerance = 500000;
    for (std::int32_t j = 0; j < GetNumLevels(); ++j) {
      const double candidate = m_levels[j].spec.tolerance;
      if (!m_levels[j].isValid || candidate <= above || candidate >= tolerance) continue;
      level = j;
      tolerance = candidate;
    }
    if (level < 0) return 0;
  }
  return tolerance;
}

// --- Changing --------------------------------------------------------------------------------------------------------

std::int32_t BodyLevelTable::AddLevel(const BodyLevelSpec& spec, bool mustBeSaved) {
  auto slot = std::find_if(m_levels.begin(), m_levels.end(), [](const BodyLevel& level) { return !level.isValid; });
  // Growing may move the table: pointers got from At do not outlive this call, indexes do.
  if (slot == m_levels.end()) slot = m_levels.emplace(slot);
  // Views that know the count of the level before this one must not take the new one for it.
  const std::uint32_t facetCount = slot->incFacetCount;
  *slot = {};
  slot->spec = spec;
  slot->isValid = true;
  slot->isMustBeSaved = m_rules->savesLevels && (mustBeSaved || TGxDebugPreferences::SaveAllLODs());
  slot->incFacetCount = facetCount;
  return static_cast<std::int32_t>(slot - m_levels.begin());
}

std::int32_t BodyLevelTable::MakeLevel(BodyLevelSpec spec) {
  const bool isExact = spec.maxFacetLength != 0 || (m_rules->handlersKeepTolerance && spec.handlerMask);
  if (!isExact) spec.tolerance = AdjustToleranceRequest(spec.tolerance);
  // HasSavedLevel counts valid levels only, so once a solid body's saved level is given up, the
  // next one made is saved instead.
  return AddLevel(spec, !HasSavedLevel());
}

// Beyond the levels that there are, a new one keeps at least two steps away.
double BodyLevelTable::AdjustToleranceRequest(double tolerance) const {
  double finest = 1e50, coarsest = -1e50;
  for (const BodyLevel& level : m_levels) {
    if (!level.isValid) continue;
    finest = std::min(finest, level.spec.tolerance);
    coarsest = std::max(coarsest, level.spec.tolerance);
  }
  // The start values stay crossed only without a valid level; then the request stands as it is.
  if (finest > coarsest) return tolerance;
  const double spacing = DisplayPreferences().GetLODSpacingFactor();
  // With a factor of 2 and levels from 0.01 to 0.04, a request of 0.05 becomes 0.16 and one of 0.2
  // stays; below, 0.005 becomes 0.0025.
  if (tolerance > coarsest) return std::max(tolerance, coarsest * spacing * spacing);
  if (tolerance < finest) return std::min(tolerance, finest / (spacing * spacing));
  return tolerance;
}

void BodyLevelTable::MarkUsed(std::int32_t level) { Set(level, &BodyLevel::lastUse, TGxDataUtil::GetFrameCounter()); }

void BodyLevelTable::ClearAllComplete() {
  for (BodyLevel& level : m_levels) level.isComplete = false;
}

void BodyLevelTable::ClearAllCoalesced() {
  for (BodyLevel& level : m_levels) level.isCoalesced = false;
}

void BodyLevelTable::ClearBogusCribbedLevel() {
  auto bogus = std::find_if(m_levels.begin(), m_levels.end(),
                            [](const BodyLevel& level) { return level.isBogus && level.IsCribbed(); });
  // isBogus has to go as well: neither this search nor HasBogusCribbedLevel asks isValid, so they
  // would find the freed slot again.
  if (bogus != m_levels.end()) bogus->isValid = bogus->isBogus = false;
}
