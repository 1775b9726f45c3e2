#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/solid/TGxBodyDLBuilder.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDLEntityMap.h"
#include "framework/core/Registry.h"
#include "host/framework/model/IFxDocument.h"
#include "host/framework/styles/FBxStylesManager.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/view/TGxDebugPreferences.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxToleranceList.h"

// What of a builder lives in documents: its lists, and the levels of detail that must be saved.

template <>
struct RSeRow<TGxBodyDLBuilder> {
  using Parent = RSeVMeta;
  using Embedded = std::tuple<TGxBodyDLLODSet>;
  using B = TGxBodyDLBuilder;
  static constexpr UTxLiteralStr name = u"TGxBodyDLBuilder";
  static constexpr std::uint16_t version = 2;
  static constexpr std::tuple fields{RSeField(&B::m_top),
                                     RSeField(&B::m_aspects).StoredAs(&B::StoredAspects),
                                     RSeField(&B::m_faces),
                                     RSeField(&B::m_edges),
                                     RSeField(&B::m_vertices),
                                     RSeField(&B::m_coalescedFaces).NotCloned(),
                                     RSeField(&B::m_coalescedEdges).NotCloned(),
                                     RSeField(&B::m_lods),
                                     RSeField(&B::m_storedScale),
                                     RSeField(&B::m_storedFactor)};
  static constexpr auto Load = &B::Load;
  static constexpr auto PostRestore = &B::PostRestore;
  static constexpr auto PostRestoreMigrate = &B::PostRestoreMigrate;
  static constexpr auto Clone = &B::Clone;
};
RSE_REGISTER(TGxBodyDLBuilder)

void TGxBodyDLBuilder::Load(RSeStream& stream) {
  m_storedScale = 0;
  m_isActive = false;
  m_passivationVersion = stream.GetMetaContext().GetMT()->Version();
}

namespace {

// Walks go by the ids of items, which are stored like anything else.
void CheckKinds(TGxDisplayList* list) {
  WalkBodyDL(list, [](TGxDisplayListItem& item, BodyItemId::EKind kind) {
    const bool isEntity = kind <= BodyItemId::Vertex;
    if (isEntity ? !RSe::Cast<TGxBodyDLEntity>(&item) : !RSe::Cast<TGxDisplayListLOD>(&item)) UTX_THROW_BAD_DATA();
  });
}

}  // namespace

// Entities and levels are there; what was not stored is made from them.
void TGxBodyDLBuilder::AfterRestore() {
  for (TGxDisplayList* list : {GetDisplayList(), GetFaceList(), GetEdgeList(), GetVertexList()}) CheckKinds(list);
  if (KnowsPlaces())
    ForEachEntity<TGxBodyDLEntity>(GetDisplayList(), [](TGxBodyDLEntity& entity) { entity.TakeIdForPlace(); });
  const std::uint32_t options = DisplayPreferences().GetFacetingOptions();
  EnsureShownLevel();
  TakeStock();
  BuildEntityMap();
  const bool hasIndex = HasSpatialDB() && m_entityMap && m_entityMap->Size();
  // A wrap that is not saved has the items of a level that is, and they were stored for both.
  ForEachEntity(GetDisplayList(), [this](BodyEntity& entity) {
    for (std::int32_t i = 0; Owns(entity) && i < entity.Size(); ++i)
      if (!m_lods.IsValid(i)) RemoveItemAt(entity, i);
  });
  CheckAllLevels();
  if ((!hasIndex && options & TGxDisplayPreferences::MendsMissingIndex) ||
      (!m_lods.HasValidCompleteLevel() && options & TGxDisplayPreferences::MendsIncompleteLevels))
    SetFixIncompleteLODs(true);
  InvalidateCoalesced();
}

UTxResult TGxBodyDLBuilder::PostRestore(RSeMetaContext&) {
  AfterRestore();
  DetectLODSegmentsInUse();
  return {};
}

UTxResult TGxBodyDLBuilder::PostRestoreMigrate(RSeMetaContext&) {
  AfterRestore();
  BuildCoalescedDLs();
  return {};
}

// The top list is copied by now. Levels are merged again when a view asks for them.
UTxResult TGxBodyDLBuilder::Clone(TGxBodyDLBuilder* target, RSeCloneCommander*) {
  target->m_isActive = m_isActive;
  target->m_passivationVersion = m_passivationVersion;
  target->m_refacetAtWill = m_refacetAtWill;
  target->SetFixIncompleteLODs(GetFixIncompleteLODs());
  target->m_lods.ClearAllCoalesced();
  target->TakeStock();
  target->BuildEntityMap();
  return {};
}

// --- Saved levels ----------------------------------------------------------------------------------------------------

namespace {

constexpr double c_sameTolerance = 1.1;             // up to this factor
constexpr double c_defaultTolerance = 0.011111111;  // of the one level that every body is saved with

bool DocumentWantsEnhancedMeshes(const RSeVMeta* object) {
  const RSeInterfaceSet* services = RSe::InterfaceSet(object);
  const auto* document = RSe::Find<IFxDocument>(services);
  const auto* styles = RSe::Find<IFxStyles>(services);
  return document && document->GetDocumentType() != IFxDocument::Drawing && styles && styles->GetStylesManager() &&
         styles->GetStylesManager()->GetUseEnhancedMeshes();
}

// Wraps would keep the items that they share with the level.
void DeleteWithWraps(TGxBodyDLBuilder& builder, std::int32_t level) {
  builder.InvalidateCoalesced();
  builder.DeleteLevel(level);
}

}  // namespace

void TGxBodyDLBuilder::GetTolerancesToBeSaved(TGxToleranceList& tolerances) const {
  tolerances.Clear();
  for (const BodyLevel& level : m_lods.Levels())
    if (level.isValid && level.isMustBeSaved) tolerances.Add(level.spec.tolerance);
}

// Levels that are wrongly saved, or not saved, go; those that are missing come, empty.
void TGxBodyDLBuilder::SetTolerancesToBeSaved(const TGxToleranceList& tolerances) {
  for (std::int32_t i = 0; i < m_lods.GetNumLevels(); ++i) {
    const bool isWanted = tolerances.FindApproximateEntry(GetToleranceForLevel(i), c_sameTolerance) >= 0;
    if (m_lods.IsValid(i) && m_lods.IsMustBeSaved(i) != isWanted) DeleteWithWraps(*this, i);
  }
  for (std::int32_t i = 0; i < tolerances.Size(); ++i) {
    BodyLevel* added = m_lods.At(AddMissingSavedLevel(tolerances[i], c_sameTolerance));
    if (added && i == 0) added->isEnhanced = DocumentWantsEnhancedMeshes(this);
  }
}

// The saved levels become exactly these; the others stay.
void TGxBodyDLBuilder::SetRequiredTolerances(const TGxToleranceList& tolerances) {
  for (std::int32_t i = 0; i < m_lods.GetNumLevels(); ++i) {
    const bool isRequired = tolerances.FindApproximateEntry(GetToleranceForLevel(i), 1) >= 0;
    if (m_lods.IsValid(i) && m_lods.IsMustBeSaved(i) && !isRequired) DeleteWithWraps(*this, i);
  }
  for (std::int32_t i = 0; i < tolerances.Size(); ++i) AddMissingSavedLevel(tolerances[i], 1);
}

// -1 when there is one within the factor.
std::int32_t TGxBodyDLBuilder::AddMissingSavedLevel(double tolerance, double factor) {
  TGxToleranceList present;
  GetTolerancesToBeSaved(present);
  return present.FindApproximateEntry(tolerance, factor) >= 0 ? -1 : AddLevel({.tolerance = tolerance}, true);
}

void TGxBodyDLBuilder::FillInRequiredDisplayLists() {
  ShowLevel(0);  // whichever was drawn last: each draw chooses again
  if (!m_isActive) return;
  const TGxToleranceList& required = TGxDebugPreferences::GetOverrideSavedLODs();
  if (required.Size()) SetRequiredTolerances(required);

  // A body that was never drawn is saved with an empty level.
  const std::int32_t count = m_lods.GetNumLevels();
  if (!m_lods.HasSavedLevel()) AddLevel({.tolerance = c_defaultTolerance}, true);
  for (std::int32_t i = 0; i < count; ++i)
    if (m_lods.IsValid(i) && m_lods.IsMustBeSaved(i)) PopulateLevelOfDetail(i);
  DropCostlyTwins(count);
}

// A coarser saved level that has about as many triangles as a finer one is not worth its place.
void TGxBodyDLBuilder::DropCostlyTwins(std::int32_t count) {
  const auto isSaved = [&](std::int32_t level) { return m_lods.IsValid(level) && m_lods.IsMustBeSaved(level); };
  for (std::int32_t i = 0; i < count; ++i) {
    std::int32_t finer, coarser;
    m_lods.GetIthSmallest(i, finer);
    if (!isSaved(finer) || !m_lods.IsComplete(finer)) continue;  // one that was just emptied stands in for no other
    for (std::int32_t j = i + 1; j < count; ++j) {
      m_lods.GetIthSmallest(j, coarser);
      if (isSaved(coarser) && SimilarCosts(finer, coarser)) MakeLevelUnsaved(coarser);
    }
  }
}

// --- Segments of levels ----------------------------------------------------------------------------------------------

void TGxBodyDLBuilder::CreateLODSegments() {
  for (std::int32_t i = 0; i < m_lods.GetNumLevels(); ++i)
    if (m_lods.IsValid(i)) m_lods.GetLevelSegment(i);
}

// After loading: a level lies where the items of the first face lie.
void TGxBodyDLBuilder::DetectLODSegmentsInUse() {
  if (!TGxDebugPreferences::GetUseMultiSeg()) return;
  TGxDisplayList* faces = GetFaceList();
  const auto* first = faces ? dynamic_cast<BodyEntity*>(faces->GetItem(0).GetTarget()) : nullptr;
  for (std::int32_t i = 0; first && i < m_lods.GetNumLevels(); ++i) {
    const TGxDisplayListItem* item = first->ItemAt(i);
    if (item && RSe::SegmentOf(item) != RSe::SegmentOf(this)) m_lods.At(i)->segment = RSe::SegmentOf(item);
  }
  CreateLODSegments();
}

namespace {

TGxDisplayListMesh* CopyTo(RSeSegment* segment, const TGxDisplayListMesh& mesh) {
  if (const auto* enhanced = RSe::Cast<TGxDisplayListEnhancedMesh>(&mesh))
    return RSe::New<TGxDisplayListEnhancedMesh>(segment, *enhanced);
  return RSe::New<TGxDisplayListMesh>(segment, mesh);
}

}  // namespace

void TGxBodyDLBuilder::ReallocateLODs() {
  if (!TGxDebugPreferences::GetUseMultiSeg()) return;
  CreateLODSegments();
  InvalidateCoalesced();  // they refer to what moves
  ForEachEntity(GetFaceList(), [&](BodyEntity& face) {
    for (std::int32_t i = 0; i < face.Size(); ++i) {
      const auto* mesh = RSe::Cast<TGxDisplayListMesh>(face.ItemAt(i));
      RSeSegment* segment = m_lods.GetLevelSegment(i);
      if (!mesh || !m_lods.IsMustBeSaved(i) || RSe::SegmentOf(mesh) == segment) continue;
      TGxDisplayListMesh* moved = CopyTo(segment, *mesh);
      RemoveItemAt(face, i);
      face.Add(i, moved, 0);
    }
  });
}
