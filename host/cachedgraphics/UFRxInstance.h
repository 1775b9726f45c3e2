#pragma once

#include "host/cachedgraphics/UFRxRef.h"
#include "host/scene/view/TGxValue.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <vector>

class UFRxComponent;
class UFRxDocument;
class UFRxLWxInstanceRef;
class UFRxRep;

namespace UFRx {
enum EBoundState : std::uint32_t { Export = 0x1 };
}

// What the occurrence model knows of a component that is placed in an assembly.
class UFRxInstance : public UFRxRef {
 public:
  UFRxInstance() = default;  // of no assembly
  UFRxInstance(UFRxComponent& owner, std::uint32_t id) : m_Id(id), m_owner(&owner) {}
  UFRxInstance(const UFRxInstance&) = delete;
  UFRxInstance& operator=(const UFRxInstance&) = delete;
  ~UFRxInstance() override;

  TGX_BOTH(std::uint32_t, Id, 0)  // never changed once it has an owner
  TGX_BOTH(WString, Name)
  UFRxComponent* Owner() const { return m_owner; }  // may be null
  void AppendPath(UFRxPassiveOccPath& path) const { path.PushBack(Id()); }

  // Of what is placed; null: unresolved.
  UFRxRep* Rep(std::int32_t /*loadOption*/ = 0) const { return m_rep; }
  void SetRep(UFRxRep* rep);
  UFRxComponent* RefdComponent() const;
  UFRxDocument* RefdDocument() const;
  bool TargetDocumentLoaded() const override;

  TGX_BOTH(bool, IsInstanceToFactory, false)
  TGX_BOTH(bool, IsLocal, false)  // its document lies within the assembly's, as that of weld beads does
  TGX_BOTH(bool, Suppressed, false)
  TGX_BOTH(bool, Unresolved, false)
  enum EResolverStatus : std::uint32_t { Resolvable = 0x8 };
  TGX_BOTH(std::uint32_t, ResolverStatus, Resolvable)

  bool HasBoundState(UFRx::EBoundState state) const { return m_boundStates & state; }
  void SetBoundState(UFRx::EBoundState state, bool on) {
    m_boundStates = on ? m_boundStates | state : m_boundStates & ~state;
  }

  // For whoever has changed the instance, or is about to deactivate it. Its reactors hear of the first at the next
  // React, of the second at once.
  void Change();
  void Deactivate();

 private:
  friend class UFRxLWxInstanceRef;
  friend class UFRxLWNotificationManager;

  UFRxComponent* m_owner = nullptr;
  UFRxRep* m_rep = nullptr;
  std::uint32_t m_boundStates = 0;
  UFRxLWxInstanceRef* m_firstReference = nullptr;
};

// The instances on the way down to an occurrence.
class UFRxActiveOccPath {
 public:
  bool IsEmpty() const { return m_instances.empty(); }
  UFRxInstance* Last() const { return IsEmpty() ? nullptr : m_instances.back(); }
  void PushBack(UFRxInstance* instance) {
    if (instance) m_instances.push_back(instance);
  }
  UFRxPassiveOccPath PassiveOccPath() const;

 private:
  std::vector<UFRxInstance*> m_instances;
};
