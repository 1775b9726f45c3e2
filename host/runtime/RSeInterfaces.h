#pragma once

#include "host/utility/UTxGUID.h"

#include <map>

class RSeDatabase;
class RSeRefBase;
class RSeSegment;
class RSeVMeta;

// A service that others find by its identifier.
class IFxInterface {
 public:
  virtual ~IFxInterface() = default;
  virtual const UTxGUID& GetInterfaceGuid() const = 0;
};
class IFxStaticInterface : public IFxInterface {};

// Services by identifier; owns none of them.
class RSeInterfaceSet {
 public:
  IFxInterface* Find(const UTxGUID& guid) const;  // null when absent
  void Add(const UTxGUID& guid, IFxInterface* service) { m_services[guid] = service; }
  void Remove(const UTxGUID& guid);

 private:
  friend class RSeStaticInterface;
  std::map<UTxGUID, IFxInterface*> m_services;
  // These enter while they are being constructed, so what they are shows only when they are asked for.
  std::map<UTxGUID, class RSeStaticInterface*> m_statics;
};

// Second base of a service that exists as long as its module: enters it into the static set.
class RSeStaticInterface {
 public:
  explicit RSeStaticInterface(const UTxGUID& guid);
  virtual ~RSeStaticInterface();
  virtual void Interfaces(RSeInterfaceSet&) {}
  virtual void Interfaces(RSeInterfaceSet&) const {}

 private:
  UTxGUID m_guid;
};

namespace RSe {

// The one set of a database, asked of anything in it; null without database.
RSeInterfaceSet* InterfaceSet(const RSeVMeta* object);
RSeInterfaceSet* InterfaceSet(const RSeRefBase& ref);
RSeInterfaceSet* InterfaceSet(const RSeSegment* segment);
RSeInterfaceSet* InterfaceSet(RSeDatabase* database);

RSeInterfaceSet* StaticInterfaceSet();  // process-wide, never null

// The service of class I, or null. Most classes name their own identifier.
template <class I>
I* Find(const RSeInterfaceSet* set, const UTxGUID& guid = I::c_guid) {
  return set ? dynamic_cast<I*>(set->Find(guid)) : nullptr;
}

// The one that a document offers, asked of anything in it: `RSe::Service<IFxStyles>(this)`.
template <class I, class InDocument>
I* Service(const InDocument& asker) {
  return Find<I>(InterfaceSet(asker));
}

// The one of the whole process.
template <class I>
I* StaticService() {
  return Find<I>(StaticInterfaceSet());
}

}  // namespace RSe

// The utility library's own few services.
class UTxIFxInterface {
 public:
  static UTxIFxInterface* Get();
  IFxInterface* Find(const UTxGUID& guid) const { return m_set.Find(guid); }
  void Set(const UTxGUID& guid, IFxInterface* service) { m_set.Add(guid, service); }

 private:
  RSeInterfaceSet m_set;
};
