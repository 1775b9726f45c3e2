/*
 * Picks the level of detail that suits a view, fills it and merges it for drawing. TakeLevel or
 * ChooseLevel finds or makes a level in m_lods; Populate then has AddItems either facet the live
 * modeller entities through RunPopulateAction or subdivide the items of a coarser level, and
 * afterwards merges the result. While the body is active the modeller can supply triangles;
 * without it only existing levels and subdivided ones remain. The time limit travels in
 * m_interruptMode, which has to be Requested before a level is chosen, is settled for that level,
 * steers AddItems, and is handed back to the view at the end.
 */
#include "bodydl/solid/TGxBodyDLBuilder.h"

#include "bodydl/engine/FacetingRun.h"
#include "bodydl/engine/ViewTolerance.h"
#include "bodydl/solid/BodyDLCribbing.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDLFaceter.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxDebugPreferences.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/UTxUtil.h"

// Levels of detail: which one suits a view, and how it is filled.

namespace {

constexpr float c_memoryLimit = 0.75f;                 // share of the memory in use up to which bodies are subdivided
// Compared while the cost still has 64 bits, so that a huge estimate cannot wrap to a small one
// when it is narrowed for the memory check.
constexpr std::uint64_t c_greatestCribbing = 1 << 28;  // MiB
constexpr std::int32_t c_cribbedLevelAge = 100;        // frames that a subdivided level outlives its last use

// SetZSKInterruptMode copies these bits straight into m_interruptMode, so they have to fit in its
// eight bits and agree with MayInterrupt and TimerArmed there.
constexpr std::uint32_t c_timed = TGxGraphicsContext::MayInterruptFaceting | TGxGraphicsContext::FacetingTimerArmed;

// LastLevelIfWanted writes the first of these; the other two are read as switches, on for anything
// but 0.
enum EDebugNumber : std::int32_t { FacetRatioClass = 1, UsesLastLevel = 10, ChecksMemory = 12 };

// The share of memory taken if the extra came on top: 4000 used, 2000 reserved and 1000 extra of
// 8000 give 0.875. Each term becomes a float before the sum, so 32 bits cannot overflow. An
// unknown total of 0 counts as no use at all.
float MemoryUse(std::uint32_t extraMegabytes) {
  std::uint32_t used = 0, reserved = 0, total = 0;
  UTxUtil::GetMemoryStats(used, reserved, total);
  return total ? (static_cast<float>(used) + static_cast<float>(reserved) + static_cast<float>(extraMegabytes)) /
                     static_cast<float>(total)
               : 0;
}

}  // namespace

TGxBodyDLBuilder::TGxBodyDLBuilder(std::uint32_t aspects) : BodyDLEngine(aspects) {}
TGxBodyDLBuilder::TGxBodyDLBuilder(const RSeStream* stream) : RSeVMeta(stream), BodyDLEngine(0) {}
TGxBodyDLBuilder::~TGxBodyDLBuilder() = default;

// --- Choosing --------------------------------------------------------------------------------------------------------

bool TGxBodyDLBuilder::MayFacet(const TGxGraphicsContext& view) const { return m_refacetAtWill && view.GetOkToFacet(); }

namespace {

// A level that an earlier step of the draw chose. It is used up, also when an analysis has asked for more since.
std::int32_t TakeAttachedLevel(const TGxGraphicsContext& view) {
  if (!view.TestFlagAll(TGxGraphicsContext::LevelAttached)) return -1;
  auto* attached = dynamic_cast<TGxGCAttachedInt*>(view.GetAttachment(TGxGCAttachment::ChosenLevel));
  if (!attached) return -1;
  const std::int32_t level = attached->GetValue();
  attached->SetValue(-1);
  // Special handlers or a limit on facet length call for a level of their own, so -1 sends
  // TakeLevel on to ChooseLevel.
  return view.GetSpecialHandlerMask() || view.GetMaxFacetLength() > 0 ? -1 : level;
}

// For measuring: shows the last complete level, and tells how much coarser it is than what was asked for.
std::int32_t LastLevelIfWanted(std::int32_t level, const BodyLevelTable& levels, double tolerance) {
  const std::int32_t last = UTxUtil::GetDebugNumber(UsesLastLevel) ? levels.FindLastComplete() : -1;
  if (last < 0) return level;
  // Showing tolerance 0.006 where 0.002 was asked for gives ratio 3 and class 1; a level at least
  // as fine as the request gives -1.
  const double ratio = levels.SpecOf(last).tolerance / tolerance;
  const std::int32_t ratioClass = ratio <= 1    ? -1
                                  : ratio <= 2  ? 0
                                  : ratio <= 4  ? 1
                                  : ratio <= 9  ? 2
                                  : ratio <= 16 ? 3
                                                : 4;
  UTxUtil::SetDebugNumber(FacetRatioClass, ratioClass);
  return last;
}

}  // namespace

std::int32_t TGxBodyDLBuilder::FindSavedInstead(const BodyLevelSpec& spec) const {
  const bool prefersSaved = DisplayPreferences().GetDisableAutoRefaceting() || OnceBeenInterrupted();
  return prefersSaved ? m_lods.FindSuitableSavedLOD(spec) : -1;
}

// A level made for this view would stay empty.
bool TGxBodyDLBuilder::HasNoTimeToFill(const TGxGraphicsContext& view) const {
  // Matches the test in AddItems, which refuses to facet under a timer once faceting has been
  // interrupted. Subdividing has no timer, so the rule is limited to an active body.
  return m_isActive && OnceBeenInterrupted() && view.TestFlagAny(c_timed);
}

std::int32_t TGxBodyDLBuilder::ChooseLevel(TGxGraphicsContext& view) {
  const BodyLevelRequest request = RequestOf(view, view.GetDrawTarget()->GetModelingMatrix(), MayFacet(view));
  std::int32_t level = -1;
  if (!view.TestFlagAll(TGxGraphicsContext::FacetsToTheEnd)) {
    level = FindSavedInstead(request.spec);
    if (level < 0 && HasNoTimeToFill(view)) level = m_lods.FindStandIn(request);
  }
  if (level < 0) level = EnsureLevel(request);
  level = LastLevelIfWanted(level, m_lods, request.spec.tolerance);
  // Settled for the level chosen here, even if the next line answers with the finest complete one
  // instead.
  SetZSKInterruptMode(&view, level);
  return view.UseFinestCompleteLOD() ? GetFinestCompleteLOD() : level;
}

std::int32_t TGxBodyDLBuilder::TakeLevel(TGxGraphicsContext& view) {
  const std::int32_t level = TakeAttachedLevel(view);
  if (level < 0) return ChooseLevel(view);
  // ChooseLevel does this itself, but an attached level bypasses it. The mode would stay
  // Requested, which has no HasTimer bit (1 & 0xF0 is 0), and faceting would ignore the view's
  // time limit.
  SetZSKInterruptMode(&view, level);
  return level;
}

// Unlike ChooseLevel this calls neither MarkUsed nor SetZSKInterruptMode and leaves the debug
// ratio class alone. The finest complete level can be answered at once, since nothing has to be
// made first.
std::int32_t TGxBodyDLBuilder::QueryLevelOfDetail(TGxRealizationContext* context) const {
  const TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  const TGxGraphicsContext* view = render ? render->GraphicsContext() : nullptr;
  if (!view) return -1;
  const BodyLevelRequest request = RequestOf(*view, context->CurrentWorldTransform(), MayFacet(*view));
  if (view->UseFinestCompleteLOD()) return GetFinestCompleteLOD();
  if (const std::int32_t last = UTxUtil::GetDebugNumber(UsesLastLevel) ? m_lods.FindLastComplete() : -1; last >= 0)
    return last;
  const std::int32_t saved = FindSavedInstead(request.spec);
  return saved >= 0 ? saved : QueryLevel(request);
}

std::int32_t TGxBodyDLBuilder::FindSuitableSavedLOD(double tolerance, double maxFacetLength,
                                                    std::int32_t handlerMask) const {
  return m_lods.FindSuitableSavedLOD({tolerance, maxFacetLength, handlerMask});
}

std::int32_t TGxBodyDLBuilder::LevelToShow(const TGxGraphicsContext& view, std::int32_t level) const {
  // A level that is complete but not merged, or merged but incomplete, does not count as ready.
  const bool isReady = m_lods.IsCoalesced(level) && m_lods.IsComplete(level);
  if (isReady || !view.TestFlagAll(TGxGraphicsContext::FinestSavedLevelWillDo)) return level;
  // Asks with tolerance 0, no limit on facet length and no special handler. If no saved level is
  // found, the chosen one is shown as far as it is filled.
  const std::int32_t saved = FindSuitableSavedLOD(0, -1, 0);
  return saved >= 0 ? saved : level;
}

// Writes `level` only when a saved one is found; on true the caller's value is untouched.
bool TGxBodyDLBuilder::NeedMakeFineLevel(const BodyLevelSpec& spec, std::int32_t& level) const {
  const std::int32_t saved = m_lods.FindSavedLevel(spec);
  if (saved >= 0) level = saved;
  return saved < 0;
}

// Without the modeller a wrap has the items of another level, or none.
static bool CanShowWrap(const BodyLevelTable& levels, std::int32_t wrap) {
  return levels.IsComplete(wrap) || levels.FindWrapSource(wrap) >= 0;
}

// Some of the body at least; -1 without any level.
static std::int32_t FullestLevel(const BodyDLEngine& body) {
  // Starting at -1 lets a valid but empty level win over none, while invalid ones never do. Ties
  // go to the lower index: counts of 0, 500, invalid, 500 give level 1.
  std::int32_t fullest = -1, most = -1;
  for (std::int32_t i = 0; i < body.Levels().GetNumLevels(); ++i) {
    const std::int32_t triangles = body.Levels().IsValid(i) ? body.NumberOfFacetsInLevel(i) : -1;
    if (triangles <= most) continue;
    fullest = i;
    most = triangles;
  }
  return fullest;
}

// Without the modeller the choices run from best to last resort: a wrap that can be shown, a level
// near the request that subdividing has filled or can fill, a new level to subdivide, the nearest
// of what exists, and finally the level with the most triangles.
std::int32_t TGxBodyDLBuilder::EnsureLevel(const BodyLevelRequest& request) {
  if (m_isActive) return EnsureForView(request);
  if (request.WantsWrap() && m_lods.HasValidCompleteLevel())
    if (const std::int32_t wrap = EnsureForView(request); CanShowWrap(m_lods, wrap)) return wrap;
  const bool maySubdivide = MaySubdivide();
  std::int32_t level = maySubdivide ? FindSubdivided(request) : -1;
  if (maySubdivide && level < 0) level = TryCribbing(request.spec);
  if (level < 0) level = FindPassive(request, maySubdivide);
  if (level < 0) level = FullestLevel(*this);
  m_lods.MarkUsed(level);
  return level;
}

std::int32_t TGxBodyDLBuilder::QueryLevel(const BodyLevelRequest& request) const {
  if (m_isActive) return m_lods.FindForView(request);
  // A negative answer is passed on as well: EnsureLevel would make the wrap at this point, which a
  // query must not do.
  if (request.WantsWrap() && m_lods.HasValidCompleteLevel())
    if (const std::int32_t wrap = m_lods.FindForView(request); wrap < 0 || CanShowWrap(m_lods, wrap)) return wrap;
  const bool maySubdivide = MaySubdivide();
  if (maySubdivide) {
    const std::int32_t level = FindSubdivided(request);
    if (level >= 0) return level;
    // EnsureLevel would try to make a subdivided level here, hence -1. Its cost is not estimated,
    // so the attempt may still be turned down for lack of memory.
    if (!m_lods.HasBogusCribbedLevel() && m_lods.FindCribSource(request.spec) >= 0) return -1;
  }
  return FindPassive(request, maySubdivide);
}

// Without the modeller: what there is.
std::int32_t TGxBodyDLBuilder::FindPassive(const BodyLevelRequest& request, bool maySubdivide) const {
  std::int32_t level = maySubdivide ? m_lods.FindNearestCribbedLevel(request.spec) : -1;
  if (level < 0) level = m_lods.FindLevel(request.spec, true, request.mayWrap, false);
  return level >= 0 ? level : m_lods.FindCompleteBogusLevel(request.spec, request.mayWrap);
}

// A level near the request that is filled, or can be without the modeller.
std::int32_t TGxBodyDLBuilder::FindSubdivided(const BodyLevelRequest& request) const {
  const std::int32_t level = m_lods.FindLevel(request.spec, false, request.mayWrap, true);
  return m_lods.IsComplete(level) || IsCribbedLevel(level) ? level : -1;
}

// --- Subdivided levels -----------------------------------------------------------------------------------------------

bool TGxBodyDLBuilder::CanCribWithinMemory() const {
  // The option or the debug number is what permits subdividing at all: with neither set the answer
  // is false, however much memory is free.
  const bool isWanted = DisplayPreferences().GetFacetingOptions() & TGxDisplayPreferences::ChecksCribbingMemory ||
                        UTxUtil::GetDebugNumber(ChecksMemory);
  return isWanted && !WouldExceedMemoryLimit(c_memoryLimit, 0);
}

bool TGxBodyDLBuilder::WouldExceedMemoryLimit(float limit, std::uint32_t megabytes) {
  return MemoryUse(megabytes) > limit;
}

// A new level to be filled from a coarser one. When there is no memory for it, a slot remains that ends further
// attempts until subdivided levels are dropped.
std::int32_t TGxBodyDLBuilder::TryCribbing(const BodyLevelSpec& spec) {
  const std::int32_t source = m_lods.HasBogusCribbedLevel() ? -1 : m_lods.FindCribSource(spec);
  if (source < 0) return -1;
  // The slot comes before the estimate because CribbingOf works from a level index and reads the
  // source stored in it. Setting the source is also what makes IsCribbedLevel true for the level.
  const std::int32_t level = MakeLevel(spec);
  m_lods.At(level)->source = source;

  const std::uint64_t copies =
      GetQVRSupport() == GRxQVRSupport::Retained ? 2 : 1;  // the graphics system keeps one of its own
  // The shift turns bytes into whole MiB, rounded down: 3221225472 gives 3072, and 6144 where the
  // graphics system keeps a second copy.
  const std::uint64_t megabytes = (CostOfCribbing(GetDisplayList(), CribbingOf(level)) >> 20) * copies;
  if (megabytes <= c_greatestCribbing && !WouldExceedMemoryLimit(c_memoryLimit, static_cast<std::uint32_t>(megabytes)))
    return level;
  // The slot is no longer valid, so it cannot be chosen as a filled level, but its bogus mark
  // makes the test at the top return early on later calls.
  m_lods.ClearValid(level);
  m_lods.SetBogus(level, true);
  return -1;
}

Cribbing TGxBodyDLBuilder::CribbingOf(std::int32_t level) const {
  const std::int32_t source = m_lods.GetSourceLOD(level);
  // The last value is how much finer the level gets: tolerance 0.002 from a source of 0.008 gives
  // 0.25. The level must have a source.
  return {level, source, GetToleranceForLevel(level) / GetToleranceForLevel(source)};
}

// Asks `drops` only about valid subdivided levels. The index simply moves on after a deletion, so
// this relies on DeleteLevel leaving the other levels at their indices.
template <class Drops>
void TGxBodyDLBuilder::DropCribbedLevels(Drops drops) {
  bool any = false;
  for (std::int32_t i = 0; i < m_lods.GetNumLevels(); ++i) {
    if (!m_lods.IsValid(i) || !IsCribbedLevel(i) || !drops(i)) continue;
    DeleteLevel(i);
    any = true;
  }
  // Only a level that really went makes room for a new attempt by TryCribbing. The slot of a
  // refused attempt is not valid, so the loop passes over it.
  if (any) m_lods.ClearBogusCribbedLevel();
}

void TGxBodyDLBuilder::DeleteCribbedLODs() {
  DropCribbedLevels([](std::int32_t) { return true; });
}

void TGxBodyDLBuilder::DeleteOldCribbedLODs(TGxRealizationContext* context) {
  const std::int32_t now = TGxDataUtil::GetFrameCounter();
  DropCribbedLevels([&](std::int32_t level) {
    // Unsigned subtraction survives a wrap of the frame counter: last use at 2147483647 and now at
    // -2147483639 give an age of 10. Age 100 is kept, 101 is dropped.
    const auto age = static_cast<std::uint32_t>(now) - static_cast<std::uint32_t>(m_lods.At(level)->lastUse);
    if (static_cast<std::int32_t>(age) <= c_cribbedLevelAge) return false;
    if (context) context->GetDeletedLODs().push_back(level);
    return true;
  });
}

// --- Filling ---------------------------------------------------------------------------------------------------------

bool TGxBodyDLBuilder::PopulateLevelOfDetail(TGxGraphicsContext* view, std::int32_t level) {
  // Passing null takes away the view's influence: nothing is culled, saved levels do not count as
  // enough, and a level that runs out of time is scrubbed instead of deleted.
  return Populate(view && FillsForView(*view) ? view : nullptr, level);
}

bool TGxBodyDLBuilder::PopulateLevelOfDetail(std::int32_t level) { return Populate(nullptr, level); }

// True tells the caller that what can be shown has changed. Simplifying gets the first try; after
// that the level must exist.
bool TGxBodyDLBuilder::Populate(const TGxGraphicsContext* view, std::int32_t level) {
  if (TryPopulatingBySimplifying(level)) return true;
  const BodyLevel* there = m_lods.At(level);
  if (!there) return false;
  // A view that makes do with saved levels has nothing subdivided; the modeller fills the level if it is at hand.
  const bool takesSaved = view && view->TestFlagAll(TGxGraphicsContext::FinestSavedLevelWillDo);
  const bool subdivides = IsFilledBySubdividing(level) && !takesSaved;
  const bool mayAdd = subdivides ? !IsOutOfView(view) : m_isActive;
  // A merged level is finished when it is complete or nothing may be added. One that is not merged
  // goes on even if nothing can be added, so that the items it has get merged.
  if (there->isCoalesced && (there->isComplete || !mayAdd)) return false;

  bool isOutOfTime = false;
  const bool added = mayAdd && !there->isComplete && AddItems(GetDisplayList(), level, subdivides, isOutOfTime);
  if (isOutOfTime && view) {
    // Has to be read before DeleteLevel, which takes the level's state with it.
    const bool isNews = !m_lods.IsCoalesced(level);  // the view has nothing of it, and has to look again
    DeleteLevel(level);
    if (isNews) m_lods.FacetsAdded(level);
    return isNews;
  }
  // With nobody looking the level itself stays, and the steps below still check and merge it.
  if (isOutOfTime) ScrubLevel(level);
  // Entities that were filled alone may not be merged yet.
  if (!added && m_lods.IsCoalesced(level) && !CheckCompleteness(level)) return false;
  // The condition above skips this check when items were added or the level was not merged yet, so
  // it is made here for those cases, ahead of the merge.
  CheckCompleteness(level);
  BuildCoalescedDLs(level);
  m_lods.FacetsAdded(level);
  return true;
}

// The cast is unchecked: the entity must be a TGxBodyDLEntity. Null is allowed and does nothing.
void TGxBodyDLBuilder::PopulateEntity(BodyEntity* entity, std::int32_t level) {
  PopulateLevelOfDetail(static_cast<TGxBodyDLEntity*>(entity), level, false);
}

void TGxBodyDLBuilder::PopulateLevelOfDetail(TGxBodyDLEntity* entity, std::int32_t level, bool skipCoalesce) {
  if (!entity || !m_lods.At(level) || TryPopulatingBySimplifying(level)) return;
  const bool isIncremental = TGxDebugPreferences::IncrementalFacetingEnabled();
  // With incremental faceting the entity's own item decides, so one entity can be filled in a
  // level that is otherwise incomplete. Without it only the completeness of the whole level
  // counts.
  const bool isFilled = isIncremental ? entity->ItemAt(level) != nullptr : m_lods.IsComplete(level);
  if (isFilled || !(m_isActive || IsCribbedLevel(level))) return;
  bool isOutOfTime = false;
  AddItems(entity, level, IsFilledBySubdividing(level), isOutOfTime);
  // Takes away what the interrupted run may have left, so the test below sees no item and the
  // entity can be filled again later.
  if (isOutOfTime) entity->RemoveAt(level, true);
  if (!isIncremental || !entity->ItemAt(level)) return;
  CheckCompleteness(level);
  // A caller that fills several entities can skip the merge for each and do it once at the end;
  // completeness is kept up to date either way.
  if (!skipCoalesce) BuildCoalescedDLs(level);
  m_lods.FacetsAdded(level);
}

// What an edit has taken out of the source too can only come from the modeller.
bool TGxBodyDLBuilder::IsFilledBySubdividing(std::int32_t level) const {
  // An active body subdivides only from a complete source and is faceted otherwise. Without the
  // modeller subdividing is the only way, however incomplete the source.
  return IsCribbedLevel(level) && (!m_isActive || m_lods.IsComplete(m_lods.GetSourceLOD(level)));
}

// Otherwise a level is filled as if nobody looked.
bool TGxBodyDLBuilder::FillsForView(const TGxGraphicsContext& view) const {
  // The comparison is exact: a modeling matrix with any other homogeneous element has the level
  // filled without regard to the view.
  return TGxDebugPreferences::IncrementalFacetingEnabled() && HasSpatialDB() &&
         view.GetDrawTarget()->GetModelingMatrix()(3, 3) == 1;
}

// Subdividing is for what a view sees.
bool TGxBodyDLBuilder::IsOutOfView(const TGxGraphicsContext* view) const {
  // Without a view nothing counts as out of sight, so a level filled for nobody in particular is
  // subdivided whole.
  if (!view || SuppressFrustumCulling() || view->TestFlagAll(TGxGraphicsContext::MakesUnshadedImage)) return false;
  return !RayMeetsBox(ComputeViewRay(*view, view->GetDrawTarget()->GetModelingMatrix()), GetBBox());
}

// True when there are new items. Only faceting may run out of time.
bool TGxBodyDLBuilder::AddItems(TGxDisplayListItem* item, std::int32_t level, bool subdivides, bool& isOutOfTime) {
  if (subdivides) return Crib(item, CribbingOf(level));

  const bool hasTimer = m_interruptMode & HasTimer;
  // After one interruption there is no second try under a timer, which would cost each draw the
  // full timeout again. SetForceRefaceting clears the memory of it.
  if (hasTimer && OnceBeenInterrupted()) return false;
  // Must stay in scope until IsTimeout has been read, as the limit is meant to cover the whole
  // populate run.
  const mix::zsk_timer_interrupt_enabler timer(hasTimer, DisplayPreferences().GetRefacetingTimeout(), true, false,
                                               false);
  // Leaves both bits set (16 | 32 is 48), so that ResetZSKInterruptMode gives the view both flags
  // back if the run finishes in time.
  if (timer.SuccessToEnable()) m_interruptMode = MayInterrupt | TimerArmed;
  const bool added = RunPopulateAction(item, level);
  isOutOfTime = timer.IsTimeout() || (m_faceter && m_faceter->HasRunOutOfTime());  // a modeller may have its own limit
  if (isOutOfTime) {
    // Drops MayInterrupt: ResetZSKInterruptMode then sets only the timer flag in the view, which
    // is how a time-out differs from a run that finished.
    m_interruptMode = TimerArmed;
    OnceBeenInterrupted(true);
  }
  // Items made before the time ran out do not count as added, since the callers discard them.
  return added && !isOutOfTime;
}

namespace {

// The faces of one partition are tessellated in one go.
struct PartitionFaces {
  RSeRef<MIxPartition> partition;
  std::vector<MIxFACE> faces;
};

// Groups keep the order in which their partitions first turn up: faces of partitions A, B, A give
// A with two faces and B with one. The search is linear in the number of partitions.
void Add(std::vector<PartitionFaces>& groups, const MIxFACE& face) {
  const RSeRef<MIxPartition> partition = mix::PartitionOf(face);
  auto group = std::find_if(groups.begin(), groups.end(),
                            [&](const PartitionFaces& other) { return other.partition == partition; });
  if (group == groups.end()) group = groups.insert(group, {partition, {}});
  group->faces.push_back(face);
}

}  // namespace

// Facets what has no item at the level yet. Faces come first: they bring the lines of their edges along, which then
// meet the triangles exactly.
bool TGxBodyDLBuilder::RunPopulateAction(TGxDisplayListItem* item, std::int32_t level) {
  if (!m_faceter) return false;
  const FacetingRun run(*m_faceter, level);
  bool added = false;
  std::vector<PartitionFaces> groups;
  // This pass only collects, so no item is made while the list is being walked and each partition
  // is complete before it is tessellated.
  ForEachToFill<TGxBodyDLEntity>(item, level, [&](TGxBodyDLEntity& entity) {
    if (entity.IsFace() && !entity.ItemAt(level)) Add(groups, entity.GetEntity().GetEntity());
  });
  for (const PartitionFaces& group : groups) added |= m_faceter->FacetFaces(group.faces);

  // The item test is made only now, after the faces, so edges that got their lines from a face are
  // left alone. Whatever is neither face nor edge is treated as a vertex.
  ForEachToFill<TGxBodyDLEntity>(item, level, [&](TGxBodyDLEntity& entity) {
    if (entity.IsFace() || entity.ItemAt(level)) return;
    const MIxENTITY live = entity.GetEntity().GetEntity();
    added |= entity.IsEdge() ? m_faceter->FacetEdge(live, entity.IsFaceted())
                             : m_faceter->FacetVertex(live, entity.IsFaceted());
  });
  return added;
}

// --- Time limit ------------------------------------------------------------------------------------------------------

void TGxBodyDLBuilder::SetZSKInterruptMode(const TGxGraphicsContext* view, std::int32_t level) {
  // Works once per request: the first level chosen settles the mode, and later calls change
  // nothing until UsingZSKInterruptMode asks again.
  if (m_interruptMode != Requested) return;
  // Stands for the early returns below, where there is no view or a saved level is to be finished
  // without a limit.
  m_interruptMode = Off;
  if (!view) return;
  if (view->TestFlagAll(TGxGraphicsContext::FacetsToTheEnd)) {
    m_interruptMode = FacetsToTheEnd;
    return;
  }
  // Saved levels are made to the end, but for a second one when the first can be shown.
  const bool hasFirst = level == 1 && m_lods.IsValid(0) && m_lods.IsComplete(0);
  // With level 0 complete, a saved level 1 may be interrupted because there is something to show;
  // a saved level 0 or 2 may not.
  if (m_lods.IsMustBeSaved(level) && !hasFirst) return;
  if (m_forceRefaceting) {
    // Forced has no bit in HasTimer (4 & 0xF0 is 0), so AddItems runs without a time limit.
    m_interruptMode = Forced;
    return;
  }
  m_interruptMode = static_cast<std::uint8_t>(view->Flags() & c_timed);
}

void TGxBodyDLBuilder::ResetZSKInterruptMode(TGxGraphicsContext* view) {
  // The mode goes back to Off even without a view, so that no limit leaks into the next fill.
  // Flags are only set in the view, never cleared.
  const std::uint8_t mode = std::exchange(m_interruptMode, std::uint8_t{Off});
  if (!view || !(mode & TimerArmed)) return;
  view->SetFlag(TGxGraphicsContext::FacetingTimerArmed, true);
  if (mode & MayInterrupt) view->SetFlag(TGxGraphicsContext::MayInterruptFaceting, true);
}

// --- Settings --------------------------------------------------------------------------------------------------------

void TGxBodyDLBuilder::SetRefacetAtWill(bool refacet) {
  m_refacetAtWill = refacet || DisplayPreferences().GetFacetingOptions() & TGxDisplayPreferences::AlwaysRefacets;
}

void TGxBodyDLBuilder::SetForceRefaceting(bool force) {
  m_forceRefaceting = force;
  // A remembered interruption would make FindSavedInstead prefer saved levels and stop AddItems
  // under a timer. Passing false does not bring it back.
  if (force) OnceBeenInterrupted(false);
}

std::int32_t TGxBodyDLBuilder::SetSpecialHandler(std::int32_t slot, TGxBodyDLSpecialHandler* handler) {
  if (slot == -1) slot = GetAvailableSpecialHandler();
  // Checked after the search for a free slot, so Set is reached only with 0 to c_count - 1. A
  // negative slot is returned as it is and nothing is stored.
  if (slot >= SpecialHandlerSlots<TGxBodyDLSpecialHandler>::c_count) return -1;
  if (slot >= 0) m_handlers.Set(slot, handler);
  return slot;
}

// Items of saved levels are saved with them.
RSe::Owner TGxBodyDLBuilder::PlaceOfItems(std::int32_t level) {
  return m_lods.IsMustBeSaved(level) ? RSe::Owner(m_lods.GetLevelSegment(level)) : TransientPlace();
}
