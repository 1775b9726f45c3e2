#include "host/cachedgraphics/UFRxDocument.h"

#include "host/runtime/RSeDatabase.h"

static constexpr UTxGUID c_record = UTxGUID::FromName(u"UFRxDocument");

bool UFRxComponent::GetStateName(const UTxGUID& state, WString& name) const {
  const auto found = m_stateNames.find(state);
  if (found == m_stateNames.end()) return false;
  name = found->second;
  return true;
}

UFRxComponent* UFRxRep::Component() const { return m_document ? m_document->Component() : nullptr; }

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
