#include "host/runtime/RSeInterfaces.h"

#include "host/runtime/RSeDatabase.h"

IFxInterface* RSeInterfaceSet::Find(const UTxGUID& guid) const {
  if (auto found = m_services.find(guid); found != m_services.end()) return found->second;
  auto found = m_statics.find(guid);
  return found == m_statics.end() ? nullptr : dynamic_cast<IFxInterface*>(found->second);
}

void RSeInterfaceSet::Remove(const UTxGUID& guid) {
  m_services.erase(guid);
  m_statics.erase(guid);
}

RSeStaticInterface::RSeStaticInterface(const UTxGUID& guid) : m_guid(guid) {
  RSe::StaticInterfaceSet()->m_statics[guid] = this;
}

RSeStaticInterface::~RSeStaticInterface() {
  auto& statics = RSe::StaticInterfaceSet()->m_statics;
  auto found = statics.find(m_guid);
  if (found != statics.end() && found->second == this) statics.erase(found);
}

namespace RSe {

RSeInterfaceSet* InterfaceSet(const RSeVMeta* object) { return InterfaceSet(SegmentOf(object)); }
RSeInterfaceSet* InterfaceSet(const RSeRefBase& ref) { return InterfaceSet(SegmentOf(ref)); }
RSeInterfaceSet* InterfaceSet(const RSeSegment* segment) { return InterfaceSet(DatabaseOf(segment)); }
RSeInterfaceSet* InterfaceSet(RSeDatabase* database) { return database ? &database->Interfaces() : nullptr; }

RSeInterfaceSet* StaticInterfaceSet() {
  static auto& set = *new RSeInterfaceSet;
  return &set;
}

}  // namespace RSe

UTxIFxInterface* UTxIFxInterface::Get() {
  static auto& services = *new UTxIFxInterface;
  return &services;
}
