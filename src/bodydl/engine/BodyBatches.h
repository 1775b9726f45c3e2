#pragma once

#include "bodydl/engine/BodyDLWalk.h"
#include "host/runtime/SmartPtr.h"

#include <map>
#include <set>

// Keeps an edit of a huge body as cheap as one of a small body. Entities that came one after the other form a batch,
// and each batch is merged by itself. An edit ends the merged lists of all levels; those of a complete level are set
// aside here, with the batches that change meanwhile. Only these batches are then filled, checked and merged again.
// Most bodies are a single batch. Part of a builder.
class KWTG_API BodyBatches {
 public:
  static constexpr std::uint32_t c_size = 2048;  // entities

  // What a level was before an edit. The id of a group or line set in the two lists is its batch.
  struct SetAside {
    RSeOwned<TGxDisplayList> faces, edges;
    std::set<std::uint32_t> changed;
  };

  // An entity has come to the end of its list, or is about to leave it.
  void Join(BodyEntity& entity);
  void Leave(const BodyEntity& entity);

  void PutAside(std::int32_t level, TGxDisplayList* faces, TGxDisplayList* edges);  // takes them over
  void Changed(const BodyEntity& entity);

  // Both end what was set aside for the level. The first puts the groups of unchanged batches among those that were
  // just merged, in the order of the batches.
  void BringBack(std::int32_t level, TGxDisplayList& faces, TGxDisplayList& edges);
  void Forget(std::int32_t level) { m_aside.erase(level); }
  void ForgetAll() { m_aside.clear(); }

  // Calls `visit(entity)`, in the order of the list, for those that may have changed since the level was complete and
  // merged: all, unless it is set aside.
  template <class Entity = BodyEntity, class Visit>
  void ForEachChanged(TGxDisplayList* list, std::int32_t level, Visit visit) const {
    const auto aside = m_aside.find(level);
    if (!list || aside == m_aside.end()) return ForEachEntity<Entity>(list, visit);
    for (const std::uint32_t batch : aside->second.changed)
      for (std::int32_t slot = FirstSlotOf(*list, batch), end = FirstSlotOf(*list, batch + 1); slot < end; ++slot)
        ForEachEntity<Entity>(list->GetItem(slot).GetTarget(), visit);
  }

 private:
  static std::int32_t FirstSlotOf(const TGxDisplayList& list, std::uint32_t batch);  // or of the next that there is

  std::uint32_t m_last = 0, m_inLast = 0;    // the batch that takes new entities, and how many it has
  std::map<std::int32_t, SetAside> m_aside;  // by level
};
