/*
 * Ties an instance to the reactors that watch it through a linked list of references, which Change
 * walks to mark them and Deactivate to call them.
 */
#include "host/cachedgraphics/UFRxInstance.h"

#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxLWNotification.h"

#include <utility>

// Relies on SetInstance(nullptr) taking the reference off the front of the list, or the loop would
// not end.
UFRxInstance::~UFRxInstance() {
  while (m_firstReference) m_firstReference->SetInstance(nullptr);
}

void UFRxInstance::SetRep(UFRxRep* rep) {
  if (std::exchange(m_rep, rep) != rep && m_firstReference) Change();
}

UFRxComponent* UFRxInstance::RefdComponent() const { return m_rep ? m_rep->Component() : nullptr; }
UFRxDocument* UFRxInstance::RefdDocument() const { return m_rep ? m_rep->Document() : nullptr; }
bool UFRxInstance::TargetDocumentLoaded() const { return m_rep && m_rep->SceneDoc(UFRxDocument::OnlyIfLoaded); }

void UFRxInstance::Change() {
  for (UFRxLWxInstanceRef* ref = m_firstReference; ref; ref = ref->m_next) ref->m_reactor.m_hasChanged = true;
  UFRxLWNotificationManager::NoteChange();
}

void UFRxInstance::Deactivate() {
  // Gathered before the first call, so that the list may change during OnPreDeactivate; a reactor
  // already gone when its turn comes is skipped.
  std::vector<std::weak_ptr<UFRxLWReactor>> reactors;
  for (UFRxLWxInstanceRef* ref = m_firstReference; ref; ref = ref->m_next) reactors.push_back(ref->m_reactor.Weak());
  for (const std::weak_ptr<UFRxLWReactor>& weak : reactors)
    if (UFRxLWReactor* reactor = weak.lock().get()) reactor->OnPreDeactivate();
}

UFRxPassiveOccPath UFRxActiveOccPath::PassiveOccPath() const {
  UFRxPassiveOccPath path;
  for (const UFRxInstance* instance : m_instances) instance->AppendPath(path);
  return path;
}
