#pragma once

#include "framework/core/Export.h"

#include <array>
#include <cstdint>

class TGxBodyDLEntity;
class TGxDisplayListItem;
class TGxTSBodyDLEntity;

// Treats every new item of a level whose mask names its slot: adds texture coordinates, colours and the like. Gets
// lines too. Installed in a builder, which does not own it.
class KWTG_API TGxBodyDLSpecialHandler {
 public:
  virtual ~TGxBodyDLSpecialHandler() = default;
  virtual bool ProcessFaceMesh(TGxBodyDLEntity& entity, TGxDisplayListItem* item) = 0;  // the answer is not used
};

// The same for T-spline bodies.
class KWTG_API TGxTSBodyDLSpecialHandler {
 public:
  virtual ~TGxTSBodyDLSpecialHandler() = default;
  virtual bool ProcessFaceMesh(TGxTSBodyDLEntity& entity, TGxDisplayListItem* item) = 0;
};

// The eight places for such handlers that a builder has; masks name them by their bits.
template <class Handler>
class SpecialHandlerSlots {
 public:
  static constexpr std::int32_t c_count = 8;

  Handler* Get(std::int32_t slot) const { return slot >= 0 && slot < c_count ? m_handlers[slot] : nullptr; }
  void Set(std::int32_t slot, Handler* handler) { m_handlers.at(slot) = handler; }
  std::int32_t FirstFree() const {  // -1 when all are taken
    for (std::int32_t slot = 0; slot < c_count; ++slot)
      if (!m_handlers[slot]) return slot;
    return -1;
  }

  template <class Entity>
  void Process(std::uint32_t mask, Entity& entity, TGxDisplayListItem* item) const {
    for (std::int32_t slot = 0; slot < c_count; ++slot)
      if (mask >> slot & 1 && m_handlers[slot]) m_handlers[slot]->ProcessFaceMesh(entity, item);
  }

 private:
  std::array<Handler*, c_count> m_handlers{};
};
