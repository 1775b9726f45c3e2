#pragma once

#include "bodydl/engine/IndexedEntries.h"
#include "framework/core/Export.h"
#include "host/modeler/MIxENTITY.h"
#include "host/runtime/RSeCodec.h"

#include <map>

// Entities as keys of IndexedEntries.
struct EntityHash {
  std::size_t operator()(const MIxENTITY& entity, std::size_t bound) const;
};

// Which edges bound each face of a body. The live form has entities of the modeller, the passive one the ids by which
// they are found again after loading; only this one is stored.
class KWTG_API FaceEdgeIndex {
 public:
  using PassiveIds = std::multimap<std::int32_t, std::int32_t>;  // face and edge, one entry for each edge of a face

  void Add(const MIxFACE& face, const MIxEDGE& edge);
  std::vector<MIxEDGE> EdgesOf(const MIxFACE& face) const;  // the last added first
  bool HasValidEntities() const;                            // all are still faces and edges
  void Reserve(std::int32_t pairs);
  void Clear();  // the live form

  const PassiveIds& Passive() const { return m_passive; }
  PassiveIds& Passive() { return m_passive; }
  void Passivate();  // makes the passive form anew from the live one

 private:
  static constexpr std::int32_t c_none = -1;
  struct Pair {
    std::int32_t next;  // of the same face, or c_none
    MIxFACE face;
    MIxEDGE edge;
  };
  struct Newest {
    std::int32_t pair = c_none;
  };

  IndexedEntries<MIxFACE, Newest, EntityHash> m_faces;
  std::vector<Pair> m_pairs;
  PassiveIds m_passive;
};
