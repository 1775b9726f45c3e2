/*
 * Ties the parts of a solid body's display list together and carries it through saving, restoring
 * and dumping. The constructors wire the builder to the spatial database, the entity map and the
 * faceter, all members of this object; the top list is either made new or comes from the stream.
 * SetBody empties the old content before it takes another body. For saving, the required levels
 * are filled just beforehand, by an observer or on request. Old documents are read in their former
 * layout, and their colour priorities are raised by a queued migration.
 */
#include "bodydl/solid/TGxBodyDisplayList.h"

#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/framework/styles/FBxLayerStyle.h"
#include "host/platform/CStringArray.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/view/TGxDebugPreferences.h"
#include "host/scene/view/TGxToleranceList.h"
#include "host/scene/view/TGxXMLContext.h"

#include <unordered_set>

template <>
struct RSeRow<TGxBodyDisplayList> {
  using Parent = RSeVMeta;
  using Embedded = std::tuple<TGxBodyDLBuilder>;
  static constexpr UTxLiteralStr name = u"TGxBodyDisplayList";
  static constexpr UTxGUID guid{0x27F6DF5A, 0x11D2, 0x36BD, {0x60, 0x00, 0xFE, 0x9A, 0xC5, 0x36, 0x1A, 0xB0}};
  static constexpr std::uint16_t version = 1;
  // The body and the filled flag are not among the fields, which is why the restoring constructor
  // sets the flag itself.
  static constexpr std::tuple fields{RSeField(&TGxBodyDisplayList::m_top), RSeField(&TGxBodyDisplayList::m_builder)};
  static constexpr auto LoadMigrate = &TGxBodyDisplayList::LoadMigrate;
  static constexpr auto PostRestoreMigrate = &TGxBodyDisplayList::PostRestoreMigrate;
};
RSE_REGISTER(TGxBodyDisplayList)

TGxBodyDisplayList::TGxBodyDisplayList() {
  Wire();
  m_top.reset(RSe::New<TGxDisplayList>(this));
  m_builder.SetDisplayList(m_top.get());
  ObserveSaving();
}

// No top list is made here, as it is a stored field. Counting as filled makes the next SetBody
// with a real body clear the restored content first.
TGxBodyDisplayList::TGxBodyDisplayList(const RSeStream* stream)
    : RSeVMeta(stream), m_builder(stream), m_isFilled(true) {
  Wire();
}

// The merged lists refer to items of the top list, so they go first.
TGxBodyDisplayList::~TGxBodyDisplayList() { m_builder.InvalidateCoalesced(); }

// Hands out addresses of members, so they hold only as long as this object stays where it is.
void TGxBodyDisplayList::Wire() {
  m_builder.SetSpatialDB(&m_spatialDB);
  m_builder.SetEntityMap(&m_entityMap);
  m_builder.SetFaceter(&m_faceter);
  m_faceter.SetBuilder(&m_builder);
}

namespace {

// Fills the levels that are saved with the document, just before that happens.
class DatabasePreSaveObserver : public RSeObjectObserver {
 public:
  explicit DatabasePreSaveObserver(TGxBodyDisplayList& list) : m_list(list) {}
  bool OnEvent(const RSeEvent* event) override {
    // The observer is registered for both phases of saving; the one after it is ignored, since
    // filling then would come too late.
    if (event->IsPre()) m_list.FillInRequiredDisplayLists();
    return false;
  }

 private:
  TGxBodyDisplayList& m_list;
};

}  // namespace

void TGxBodyDisplayList::ObserveSaving() {
  // Without multiple segments, or outside a database, nothing is observed and filling before a
  // save is left to the callers.
  RSeDatabase* database = TGxDebugPreferences::GetUseMultiSeg() ? RSe::DatabaseOf(this) : nullptr;
  if (!database) return;
  // Each event has two neighbouring bits. Were DatabaseSaved 4, the shift would be 8 and the set
  // would hold bits 8 and 9.
  constexpr RSeEventSet saving = 3 << 2 * RSeEvent::DatabaseSaved;  // both phases
  m_preSave = std::make_unique<DatabasePreSaveObserver>(*this);
  RSeNotifier::NotifyOnEventTo(database, saving, m_preSave.get());
}

void TGxBodyDisplayList::SetBody(const MIxBODY& body) {
  // Null upon null leaves everything as it is. Any other call starts afresh, even with the body
  // that is already set.
  if (m_body.IsNULL() && body.IsNULL()) return;
  m_builder.DirtyCachedQVRNodeAndSourceMesh();
  if (m_isFilled) ClearAll();
  m_body = body;
  // Has to come after ClearAll, which resets the flag.
  m_isFilled = !body.IsNULL();
}

void TGxBodyDisplayList::ClearAll() {
  m_builder.ClearAll();
  m_builder.CheckActivate();  // no entity is left that would have to be bound
  m_isFilled = false;
}

void TGxBodyDisplayList::SetFaceLayer(const RSeRef<FBxLayerStyle>& layer, std::int32_t priority) {
  const SmartPtr<TGxPrimAttrStack> faces = GetAttributes(BodyGroup::Faces, true);
  if (!faces) return;  // restored without lists
  // An existing layer attribute is changed in place, so repeated calls leave one attribute and do
  // not pile up.
  if (const auto found = faces->Find(TGxPrimitiveAttrType::Layer)) {
    static_cast<TGxLayerPrimAttr&>(*found).SetStyle(layer);
    found->SetPriority(priority);
  } else {
    faces->Push(RSe::New<TGxLayerPrimAttr>(faces.get(), layer, priority, 1.0));
  }
}

void TGxBodyDisplayList::FillInRequiredDisplayLists() {
  // Levels are reallocated first, so that the filling works on the current set.
  m_builder.ReallocateLODs();
  m_builder.FillInRequiredDisplayLists();
}

void TGxBodyDisplayList::FillForGood() {
  TGxToleranceList saved;
  GetMustBeSavedTolerances(saved);
  // Tolerances that were set before are kept. The standard ones step in only for an empty list,
  // and must be stored before the filling.
  if (!saved.Size()) {
    saved.SetStandard();
    SetMustBeSavedTolerances(saved);
  }
  FillInRequiredDisplayLists();
}

// --- Old documents ---------------------------------------------------------------------------------------------------

namespace {

constexpr UTxLiteralStr c_colorMigrator = u"KWxMigrateFaceEdgeColorAttrPriorityMigrator";

// Colours of single entities once had the priority that those of whole bodies have now. Entities may share a stack.
void RaiseColorPriorities(TGxDisplayList& top) {
  // Remembers attributes already raised. One of priority 1 that two entities share becomes 2;
  // without the set the second visit would make it 3. The insertion stands last in the condition,
  // so only colours of priority 1 or more get in.
  std::unordered_set<const TGxPrimitiveAttr*> raised;
  ForEachEntity(&top, [&](BodyEntity& entity) {
    const SmartPtr<TGxPrimAttrStack> stack = entity.GetAttributes();
    for (std::int32_t i = 0; stack && i < stack->Size(); ++i) {
      TGxPrimitiveAttr& attribute = *stack->At(i);
      if (attribute.GetPrimitiveType() == TGxPrimitiveAttrType::ColorMaterial && attribute.GetPriority() >= 1 &&
          raised.insert(&attribute).second)
        attribute.SetPriority(attribute.GetPriority() + 1);
    }
  });
}
const Migrator<TGxDisplayList, RaiseColorPriorities> s_colorMigrator(c_colorMigrator);

}  // namespace

void TGxBodyDisplayList::LoadMigrate(RSeStream& stream) {
  RSeCodec<decltype(m_top)>::Load(m_top, stream);
  RSeRef<TGxDisplayList> coalesced[2];  // the builder has them
  // The old layout has two merged lists between the top list and the builder. They are read to
  // move the stream on to the builder's data, and then dropped.
  for (RSeRef<TGxDisplayList>& list : coalesced) stream.Read(list);
  RSeCodec<TGxBodyDLBuilder>::Load(m_builder, stream);
}

UTxResult TGxBodyDisplayList::PostRestoreMigrate(RSeMetaContext&) {
  RSeSegment* segment = RSe::SegmentOf(m_top.get());
  const RSeDatabase* database = RSe::DatabaseOf(segment);
  // The name must be the one the migrator was registered under. Documents without the old
  // priorities are not queued, as raising them again would shift their colours.
  if (database && database->HasOldColorPriorities()) QueueForMigration(m_top.get(), segment, c_colorMigrator, true);
  return {};
}

// --- Dumps -----------------------------------------------------------------------------------------------------------

void TGxBodyDisplayList::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  RSeVMeta::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  if (m_top) {
    auto* heading = new RSeTempDumpObj(u"[DisplayList]");
    heading->Add(m_top.get());
    children.push_back(heading);
  }
  children.push_back(&m_builder.GetLODs());
}

void TGxBodyDisplayList::AddToDump(CStringArray& lines) {
  // Labels and values alternate, one line each, so a new entry needs both.
  lines.Add(u"size");
  lines.Add(Format(u"%d bytes", static_cast<std::int32_t>(GetMeta()->Size())));
  m_builder.AddLevelsToDump(lines);
  lines.Add(u"IsActive");
  lines.Add(m_builder.IsActive() ? u"true" : u"false");
  lines.Add(u"Entity type check");
  lines.Add(m_builder.EntityTypesAreOK() ? u"ok" : u"#### FAILED! ####");
  lines.Add(u"To add:");
  lines.Add(u"Solid BODY info, spatial DB info");
}

void TGxBodyDisplayList::AddToXML(TGxXMLContext* xml) const {
  const auto element = xml->Level(u"bodydl", u"TGxBodyDisplayList");
  // The merged lists may be absent, as may the top list; null ones are skipped.
  for (const TGxDisplayList* list : {m_top.get(), m_builder.GetCoalescedFaceDL(), m_builder.GetCoalescedEdgeDL()})
    if (list) list->AddToXML(xml);
}

bool TGxBodyDisplayList::IsConsistent() const {
  bool isSound = m_builder.IsConsistent() && m_entityMap.IsConsistent();
  // Checks one direction: each entity in the top list must be found in the map. A map entry
  // without an entity in the list is not noticed by this loop.
  ForEachEntity<TGxBodyDLEntity>(m_top.get(), [&](TGxBodyDLEntity& entity) {
    isSound = isSound && m_entityMap.Find(entity.GetEntity());  // one of the entities with that identity
  });
  return isSound;
}
