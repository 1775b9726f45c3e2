#pragma once

#include "host/cachedgraphics/UFRxInstance.h"
#include "host/scene/view/TGxValue.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <cstdint>

// Whether what an occurrence stands for is at hand. Only the first two have a place in the live scene.
enum class EUFRxTargetStatus : std::int32_t { Loaded = 1, Loadable = 2, Unresolved = 3 };

// One place of a component in a root assembly. Whoever makes it owns it; attributes only point to it.
class UFRxOccurrence {
 public:
  TGX_BOTH(UFRxPassiveOccPath, PassiveOccPath)
  TGX_BOTH(UFRxActiveOccPath, ActiveOccPath)
  TGX_BOTH(UFRxRep*, Rep, nullptr)  // of what it places
  TGX_BOTH(EUFRxTargetStatus, TargetStatus, EUFRxTargetStatus::Loaded)

  bool HasScenePath() const {
    return TargetStatus() == EUFRxTargetStatus::Loaded || TargetStatus() == EUFRxTargetStatus::Loadable;
  }
};

enum class EUFRxFieldID : std::int32_t { Geometry = 16, Representation = 18 };

// One thing that has changed about a component, as its instances are told.
class UFRxNotificationField {
 public:
  explicit UFRxNotificationField(EUFRxFieldID id, bool cumulative = false) : m_id(id), m_cumulative(cumulative) {}

  EUFRxFieldID FieldID() const { return m_id; }
  bool CumulativeBool() const { return m_cumulative; }  // true when any of the changes since the last news says so

 private:
  EUFRxFieldID m_id;
  bool m_cumulative;
};
