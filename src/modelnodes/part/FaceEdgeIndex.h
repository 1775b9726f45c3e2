#pragma once

#include "bodydl/engine/IndexedEntries.h"
#include "framework/core/Export.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeCodec.h"

#include <map>
#include <span>
#include <vector>

// Entities as keys of IndexedEntries.
struct EntityHash {
  std::size_t operator()(const MIxENTITY& entity, std::size_t bound) const;
};

// The ids of a face and an edge for each edge of each face, by face. Every loaded body has them, so they lie in one
// array; they are made and stored as a map.
class KWTG_API PassiveFaceEdges {
 public:
  using Map = std::multimap<std::int32_t, std::int32_t>;
  using Pair = std::pair<std::int32_t, std::int32_t>;

  PassiveFaceEdges() = default;
  PassiveFaceEdges(const Map& map) : m_pairs(map.begin(), map.end()) {}

  std::span<const Pair> All() const { return m_pairs; }
  std::span<const Pair> Of(std::int32_t face) const;
  void TakeIdsForPlaces();  // after loading: see MIxDualCurrency

 private:
  std::vector<Pair> m_pairs;
};

template <>
struct RSeCodec<PassiveFaceEdges> : RSeCodecSteps {
  using Map = PassiveFaceEdges::Map;
  static void Save(const PassiveFaceEdges& ids, RSeStream& stream) {
    RSeCodec<Map>::Save(Map(ids.All().begin(), ids.All().end()), stream);
  }
  static void Load(PassiveFaceEdges& ids, RSeStream& stream) {
    Map stored;
    RSeCodec<Map>::Load(stored, stream);
    ids = stored;
  }
};

// Which edges bound each face of a body. The live form has entities of the modeller, the passive one the ids by which
// they are found again after loading; only this one is stored.
class KWTG_API FaceEdgeIndex {
 public:
  void Add(const MIxFACE& face, const MIxEDGE& edge);
  std::vector<MIxEDGE> EdgesOf(const MIxFACE& face) const;  // the last added first
  bool HasValidEntities() const;                            // all are still faces and edges
  void Reserve(std::int32_t pairs);
  void Clear();  // the live form

  const PassiveFaceEdges& Passive() const { return m_passive; }
  PassiveFaceEdges& Passive() { return m_passive; }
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
  PassiveFaceEdges m_passive;
};
