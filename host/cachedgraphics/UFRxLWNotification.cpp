/*
 * Finds out which reactors show an occurrence in an outdated state and calls them. A reactor
 * hangs, through its instance ref, in a list that starts at the instance, and compares the
 * document's stamp with that of its record or, without one, with its own. A process-wide counter
 * lets React return at once while nothing has moved; otherwise it walks the component tree,
 * gathers what is due and only then calls back.
 */
#include "host/cachedgraphics/UFRxLWNotification.h"

#include "host/cachedgraphics/UFRxDocument.h"

#include <istream>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

// Of all documents together: an assembly does not know who places it.
static std::uint64_t s_changes = 1;

static std::uint64_t StampOf(const UFRxInstance* instance) {
  const UFRxDocument* document = instance ? instance->RefdDocument() : nullptr;
  return document ? document->Stamp() : 0;
}

// Unlinks the ref from the old instance's list and puts it at the front of the new one's. A null
// m_previous marks the head, so then the instance's own pointer is moved on.
void UFRxLWxInstanceRef::SetInstance(UFRxInstance* instance) {
  if (m_instance) {
    (m_previous ? m_previous->m_next : m_instance->m_firstReference) = m_next;
    if (m_next) m_next->m_previous = m_previous;
  }
  m_instance = instance;
  m_previous = nullptr;
  m_next = instance ? std::exchange(instance->m_firstReference, this) : nullptr;
  if (m_next) m_next->m_previous = this;
  // A reactor that is already due on arrival raises the counter, or a manager that has seen the
  // present count would skip it. With null, IsDue is not reached, which matters in the destructor:
  // m_instanceRef is destroyed after the record that IsDue reads.
  if (instance && m_reactor.IsDue()) UFRxLWNotificationManager::NoteChange();
}

// --- Reactors --------------------------------------------------------------------------------------------------------

UFRxLWReactor::UFRxLWReactor(UFRxInstance* instance, UFRxLWCachedNotificationRecord* record)
    : m_record(record ? record->shared_from_this() : nullptr), m_stamp(StampOf(instance)) {
  m_instanceRef.SetInstance(instance);
}

bool UFRxLWReactor::TransferRecord(UFRxLWCachedNotificationRecord** record) {
  if (!record || !m_record) return false;
  // The stamp stays behind, so this reactor goes on comparing with the state last shown.
  m_stamp = m_record->m_stamp;
  const bool isKept = m_record.use_count() > 1;  // by a manager that still lives
  if (isKept) *record = m_record.get();
  m_record = nullptr;
  return isKept;
}

bool UFRxLWReactor::IsDue() const {
  const std::uint64_t now = StampOf(m_instanceRef.Instance());
  // Any difference counts, not just a higher stamp: shown 4 and now 6 is due, and so is shown 6
  // and now 4. Without a document the stamp is 0 and only m_hasChanged decides.
  return m_hasChanged || (now != 0 && now != (m_record ? m_record->m_stamp : m_stamp));
}

void UFRxLWReactor::CatchUp() {
  m_hasChanged = false;
  (m_record ? m_record->m_stamp : m_stamp) = StampOf(m_instanceRef.Instance());
}

std::weak_ptr<UFRxLWReactor> UFRxLWReactor::Weak() {
  if (!m_self) m_self.reset(this, [](UFRxLWReactor*) {});
  return m_self;
}

// --- The manager -----------------------------------------------------------------------------------------------------

void UFRxLWNotificationManager::NoteChange() { ++s_changes; }

void UFRxLWNotificationManager::Load(std::istream* lines, const UFRxPassiveOccPath& root) {
  std::string key;
  for (std::uint64_t stamp = 0; lines && *lines >> key >> stamp;) {
    UFRxPassiveOccPath path(WString(key.begin(), key.end()));
    path.PushFront(root);
    auto& record = m_records.try_emplace(m_records.end(), std::move(path))->second;
    // A path that is already known keeps its record object, so reactors that hold it see the new
    // stamp.
    if (!record) record = std::make_shared<UFRxLWCachedNotificationRecord>();
    record->m_stamp = stamp;
  }
  NoteChange();
}

UFRxLWCachedNotificationRecord* UFRxLWNotificationManager::CachedRecord(const UFRxPassiveOccPath& path) {
  const auto found = m_records.find(path);
  return found == m_records.end() ? nullptr : found->second.get();
}

void UFRxLWNotificationManager::React() {
  // The count is taken before the callbacks, so a change noted during OnChange leads to another
  // walk next time.
  if (std::exchange(m_changesSeen, s_changes) == s_changes) return;
  std::vector<std::weak_ptr<UFRxLWReactor>> due;
  // A component placed several times is walked once, which keeps its reactors from being listed
  // twice.
  std::unordered_set<const UFRxComponent*> met{&m_component};
  for (std::vector<const UFRxComponent*> open{&m_component}; !open.empty();) {
    const UFRxComponent& component = *open.back();
    open.pop_back();
    for (std::int32_t i = 0; i < component.Instances(); ++i) {
      const UFRxInstance& instance = *component.Instance(i);
      for (const UFRxLWxInstanceRef* ref = instance.m_firstReference; ref; ref = ref->m_next)
        if (ref->m_reactor.IsDue()) due.push_back(ref->m_reactor.Weak());
      const UFRxComponent* placed = instance.RefdComponent();
      if (placed && placed->Instances() > 0 && met.insert(placed).second) open.push_back(placed);
    }
  }
  // Gathering comes first because reactors may share a record: the first CatchUp would make the
  // others look up to date.
  for (const std::weak_ptr<UFRxLWReactor>& weak : due) {
    UFRxLWReactor* reactor = weak.lock().get();
    if (!reactor) continue;
    reactor->CatchUp();
    reactor->OnChange();
  }
}
