/*
 * Stores, clones and dumps the table of detail levels of a solid body, and picks the segment in
 * which a level's items are placed. The table works with plain level structs; these are wrapped in
 * registered classes when they are written or dumped, and cut back to plain ones on loading. A
 * level is known by its position in the table, so Save and Load keep positions even where a level
 * itself is not kept. Segments are looked up on demand and remembered in the level, but neither
 * stored nor cloned.
 */
#include "bodydl/solid/TGxBodyDLLODSet.h"

#include "framework/core/Registry.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/view/TGxDebugPreferences.h"

// A spec is stored inside its level as the registered class.
template <>
struct RSeCodec<BodyLevelSpec> : RSeCodecSteps {
  using Stored = RSeCodec<TGxBodyLODSpec>;
  static void Save(const BodyLevelSpec& spec, RSeStream& stream) { Stored::Save(TGxBodyLODSpec(spec), stream); }
  static void Load(BodyLevelSpec& spec, RSeStream& stream) {
    TGxBodyLODSpec stored;
    Stored::Load(stored, stream);
    // Takes over only the BodyLevelSpec part; the registered wrapper ends with this function.
    spec = stored;
  }
};

template <>
struct RSeRow<TGxBodyLODSpec> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"TGxBodyLODSpec";
  // Version 0 holds the tolerance alone, version 1 adds maxFacetLength and version 2 handlerMask.
  // A further field needs a higher version and its own Since, or existing documents would be
  // misread.
  static constexpr std::uint16_t version = 2;
  static constexpr std::tuple fields{RSeField(&TGxBodyLODSpec::tolerance),
                                     RSeField(&TGxBodyLODSpec::maxFacetLength).Since(1),
                                     RSeField(&TGxBodyLODSpec::handlerMask).Since(2)};
};
RSE_REGISTER(TGxBodyLODSpec)

template <>
struct RSeRow<TGxBodyLODEntry> {
  using Parent = RSeVMeta;
  using Embedded = std::tuple<TGxBodyLODSpec>;
  static constexpr UTxLiteralStr name = u"TGxBodyLODEntry";
  static constexpr std::uint16_t version = 1;
  // The remaining members, such as isCoalesced, isBogus, source and lastUse, appear in dumps but
  // are not written.
  static constexpr std::tuple fields{RSeField(&TGxBodyLODEntry::spec), RSeField(&TGxBodyLODEntry::isValid),
                                     RSeField(&TGxBodyLODEntry::isComplete), RSeField(&TGxBodyLODEntry::isMustBeSaved),
                                     RSeField(&TGxBodyLODEntry::isEnhanced).Since(1)};
};
RSE_REGISTER(TGxBodyLODEntry)

template <>
struct RSeRow<TGxBodyDLLODSet> {
  using Parent = RSeVMeta;
  using Embedded = std::tuple<TGxBodyLODEntry>;
  static constexpr UTxLiteralStr name = u"TGxBodyDLLODSet";
  static constexpr auto Save = &TGxBodyDLLODSet::Save;
  static constexpr auto Load = &TGxBodyDLLODSet::Load;
  static constexpr auto Clone = &TGxBodyDLLODSet::Clone;
};
RSE_REGISTER(TGxBodyDLLODSet)

void TGxBodyLODEntry::Dump_Attributes(RSeDumpAttrs& attrs) {
  RSeVMeta::Dump_Attributes(attrs);
  attrs.AddAttr(u"Valid", isValid);
  attrs.AddAttr(u"Complete", isComplete);
  attrs.AddAttr(u"MustBeSaved", isMustBeSaved);
  attrs.AddAttr(u"Coalesced", isCoalesced);
  attrs.AddAttr(u"Bogus", isBogus);
  attrs.AddAttr(u"Enhanced", isEnhanced);
  attrs.AddAttr(u"Source LOD", source);
  attrs.AddAttr(u"Used Count", lastUse);
  attrs.AddAttr(u"Inc Facet Count", static_cast<std::int32_t>(incFacetCount));
  attrs.AddAttr(u"Fractional Tolerance", spec.tolerance, 3);
  attrs.AddAttr(u"Fractional Max Facet Length", spec.maxFacetLength, 3);
}

void TGxBodyDLLODSet::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  RSeVMeta::Dump_Children(kind, name, children);
  // Each entry is a fresh copy on the heap that the set does not keep; Dump_IsTemporary tells the
  // dump so.
  for (const BodyLevel& level : m_levels) children.push_back(new TGxBodyLODEntry(level));
}

// --- Storage ---------------------------------------------------------------------------------------------------------

using StoredLevels = std::vector<TGxBodyLODEntry>;

// Other levels are a matter of who has looked: they are stored as free slots, and not at all behind the last saved one.
void TGxBodyDLLODSet::Save(RSeStream& stream) {
  StoredLevels stored;
  // With levels 0 and 2 unsaved and level 1 saved, a free slot and level 1 are written and level 2
  // is dropped. The free slot in front is needed, or level 1 would come back as level 0.
  for (const BodyLevel& level : m_levels)
    stored.emplace_back(level.isValid && level.isMustBeSaved ? level : BodyLevel());
  while (!stored.empty() && !stored.back().isValid) stored.pop_back();
  RSeCodec<StoredLevels>::Save(stored, stream);
}

void TGxBodyDLLODSet::Load(RSeStream& stream) {
  StoredLevels stored;
  RSeCodec<StoredLevels>::Load(stored, stream);
  // Replaces the whole table and keeps just the BodyLevel part of each entry.
  m_levels.assign(stored.begin(), stored.end());
  for (BodyLevel& level : m_levels)
    if (!level.isMustBeSaved) level.isValid = level.isComplete = false;  // its items were not stored
}

UTxResult TGxBodyDLLODSet::Clone(TGxBodyDLLODSet* target, RSeCloneCommander*) {
  target->m_levels = m_levels;
  // The remembered segment was named after the owner of the source's segment. The copy may lie
  // elsewhere, so GetLevelSegment has to find its own.
  for (BodyLevel& level : target->m_levels) level.segment = nullptr;
  return {};
}

// --- Saved levels ----------------------------------------------------------------------------------------------------

namespace {

// Beside the segment that the set lies in; null when that has no owner to name it after.
RSeSegment* MakeLevelSegment(RSeSegment* base, std::int32_t level) {
  RSeDatabase* database = RSe::DatabaseOf(base);
  if (!database || base->OwnerName().empty()) return nullptr;
  // An owner named Body and level 2 give Body_LOD_seg_2. The name is the only link to the segment,
  // so changing the pattern would cut existing documents off from theirs.
  const WString name = base->OwnerName() + Format(u"_LOD_seg_%d", level);
  RSeSegment* segment = database->FindSegment(name);
  if (!segment) return database->CreateSegment(name);
  // A segment found by name may not be loaded yet; it has to be in memory before items are placed
  // in it.
  if (!segment->IsReady()) database->BringIntoMemory(segment);
  return segment;
}

}  // namespace

RSeSegment* TGxBodyDLLODSet::GetLevelSegment(std::int32_t level) {
  RSeSegment* own = RSe::SegmentOf(this);
  BodyLevel* there = At(level);
  if (!there) return own;
  // The preference matters only until a segment is remembered; after that the level keeps using
  // it. When none could be made, the set's own segment is the answer and the next call tries
  // again.
  if (!there->segment && there->isMustBeSaved && TGxDebugPreferences::GetUseMultiSeg())
    there->segment = MakeLevelSegment(own, level);
  return there->segment ? there->segment : own;
}
