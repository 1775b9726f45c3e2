/*
 * Holds the occurrence model of documents: a component owns the instances placed in it, and an
 * instance refers to a rep, whose document leads to the next component down. Resolve follows that
 * chain to turn a path of ids into instances, while suppression is kept by path in the rep that is
 * asked. A new stamp, or a new rep for an instance that is being watched, is reported to the
 * notification manager. RepOf and ComponentOf start from a database object and find a record only
 * after Describe has added it.
 */
#include "host/cachedgraphics/UFRxDocument.h"

#include "host/cachedgraphics/UFRxLWNotification.h"
#include "host/runtime/RSeDatabase.h"

#include <algorithm>
#include <utility>

// Describe adds the record under this id and RepOf looks it up by the same one.
static constexpr UTxGUID c_record = UTxGUID::FromName(u"UFRxDocument");

// --- Components ------------------------------------------------------------------------------------------------------

UFRxComponent::UFRxComponent(UFRxDocument& document) : m_document(document) {}
// Defined here, where UFRxLWNotificationManager is complete, as its unique_ptr needs in order to
// delete it.
UFRxComponent::~UFRxComponent() = default;

FWxSceneDoc* UFRxComponent::SceneDoc(std::int32_t loadOption) const { return m_document.SceneDoc(loadOption); }
bool UFRxComponent::IsSceneDocLoaded() const { return SceneDoc(UFRxDocument::OnlyIfLoaded) != nullptr; }

UFRxInstance* UFRxComponent::Instance(std::int32_t index) const {
  return index >= 0 && index < Instances() ? m_instances[index].get() : nullptr;
}

UFRxInstance* UFRxComponent::FindInstance(std::uint32_t id) const {
  const auto found = m_byId.find(id);
  return found == m_byId.end() ? nullptr : found->second;
}

UFRxInstance& UFRxComponent::AddInstance(std::uint32_t id, UFRxRep* placed) {
  // A new id gets a null slot, filled on the next line; a known id keeps its instance and its
  // place, so pointers to it stay valid.
  UFRxInstance*& instance = m_byId[id];
  if (!instance) instance = m_instances.emplace_back(std::make_unique<UFRxInstance>(*this, id)).get();
  instance->SetRep(placed);
  return *instance;
}

// From the end, where a pattern that shrinks has its instances.
void UFRxComponent::RemoveInstance(std::uint32_t id) {
  const auto entry = m_byId.extract(id);
  if (!entry) return;
  const auto place = std::find_if(m_instances.rbegin(), m_instances.rend(),
                                  [&](const auto& instance) { return instance.get() == entry.mapped(); });
  // The base of a reverse iterator lies one past its element, hence the step first: with 5
  // instances and the last one found, the base is index 5, and after the step 4, the one to erase.
  m_instances.erase(std::next(place).base());
}

UFRxLWNotificationManager* UFRxComponent::LWNotificationManager(bool create) {
  if (!m_manager && create) m_manager = std::make_unique<UFRxLWNotificationManager>(*this);
  return m_manager.get();
}

bool UFRxComponent::GetStateName(const UTxGUID& state, WString& name) const {
  const auto found = m_stateNames.find(state);
  if (found == m_stateNames.end()) return false;
  name = found->second;
  return true;
}

// --- Representations -------------------------------------------------------------------------------------------------

UFRxComponent* UFRxRep::Component() const { return m_document ? m_document->Component() : nullptr; }
WString UFRxRep::Path() const { return m_document ? m_document->Path() : WString(); }

FWxSceneDoc* UFRxRep::SceneDoc(std::int32_t loadOption) const {
  return m_document ? m_document->SceneDoc(loadOption) : nullptr;
}

// The set is searched for the exact path: an entry {3} says nothing of {3, 5}.
bool UFRxRep::IsInstanceSuppressed(UFRxInstance* instance, const UFRxPassiveOccPath& path, void*, void*) const {
  return (instance && instance->Suppressed()) || m_suppressed.contains(path);
}

bool UFRxRep::IsSuppressedByLegacySysLOD(UFRxInstance*, const UFRxPassiveOccPath& path, void*) const {
  return m_suppressedByLegacyLOD.contains(path);
}

static void SetMember(std::set<UFRxPassiveOccPath>& paths, const UFRxPassiveOccPath& path, bool isMember) {
  if (isMember) paths.insert(path);
  else paths.erase(path);
}

void UFRxRep::SetInstanceSuppressed(const UFRxPassiveOccPath& path, bool suppressed) {
  SetMember(m_suppressed, path, suppressed);
}

void UFRxRep::SetSuppressedByLegacySysLOD(const UFRxPassiveOccPath& path, bool suppressed) {
  SetMember(m_suppressedByLegacyLOD, path, suppressed);
}

UFRxActiveOccPath UFRxRep::Resolve(const UFRxPassiveOccPath& path) const {
  UFRxActiveOccPath found;
  const UFRxComponent* component = Component();
  for (const std::uint32_t id : path.InstanceIds()) {
    UFRxInstance* instance = component ? component->FindInstance(id) : nullptr;
    if (!instance) return {};
    found.PushBack(instance);
    // For {3, 5}, 3 is sought in this rep's component and 5 in the one that instance 3 places. A
    // null component matters only when another id follows.
    component = instance->RefdComponent();
  }
  return found;
}

std::int32_t UFRxRep::Resolve(const UFRxPassiveOccPath& path, UFRxActiveOccPath& found, bool*, bool*, void*,
                              void*) const {
  found = Resolve(path);
  // An empty path gives 0 as well, since it yields no instances.
  return !found.IsEmpty();
}

void UFRxRep::Dump_Name(std::list<WString>& names) {
  names.push_back(u"UFRxRep");
  names.push_back(Path());
}

// --- Documents -------------------------------------------------------------------------------------------------------

void UFRxDocument::Stamp(std::uint64_t stamp) {
  // Setting the number it already has notes no change.
  if (std::exchange(m_stamp, stamp) != stamp) UFRxLWNotificationManager::NoteChange();
}

void UFRxDocument::Describe(RSeDatabase& database) { database.Interfaces().Add(c_record, this); }

const UTxGUID& UFRxDocument::GetInterfaceGuid() const { return c_record; }

UFRxRep* UFRx::RepOf(const RSeVMeta* object) {
  auto* document = RSe::Find<UFRxDocument>(RSe::InterfaceSet(object), c_record);
  return document ? document->Rep() : nullptr;
}

UFRxComponent* UFRx::ComponentOf(const RSeVMeta* object) {
  const UFRxRep* rep = RepOf(object);
  return rep ? rep->Component() : nullptr;
}
