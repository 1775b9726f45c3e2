/*
 * Keeps which edges bound each face, in a live and a passive form. Add appends to one array and
 * threads the pairs of each face into a chain, which EdgesOf walks. Passivate turns the live pairs
 * into ids sorted by face, which Of searches.
 */
#include "modelnodes/part/FaceEdgeIndex.h"

#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/modeler/bodies/mix.h"

#include <algorithm>

// Handles of one body count up, so most find a free slot at once.
std::size_t EntityHash::operator()(const MIxENTITY& entity, std::size_t bound) const {
  const std::uint64_t key = entity.Value();
  // Needs a bound above 0. Key 1 gives 16838 + 1, which is slot 839 of 1000.
  return ((((key * 0xFFFFFFFFC1C64E6D + 12345) >> 16) & 0x7FFF) + key) % bound;
}

std::span<const PassiveFaceEdges::Pair> PassiveFaceEdges::Of(std::int32_t face) const {
  // A binary search, which works because the pairs come out of a multimap sorted by face. An
  // unknown face gives an empty span.
  const auto [first, last] = std::ranges::equal_range(m_pairs, face, {}, &Pair::first);
  return {first, last};
}

void PassiveFaceEdges::TakeIdsForPlaces() {
  // Goes through a map again because the ids need not rise with the places.
  Map places;
  for (const auto& [face, edge] : m_pairs)
    places.emplace(MIxDualCurrency::IdOfPlace(face), MIxDualCurrency::IdOfPlace(edge));
  *this = places;
}

void FaceEdgeIndex::Add(const MIxFACE& face, const MIxEDGE& edge) {
  Newest& newest = m_faces[face];
  // Links to the previous newest pair before that is replaced. After F-A, G-B, F-C the chain of F
  // is 2, 0, -1, so EdgesOf gives C, then A.
  m_pairs.push_back({newest.pair, face, edge});
  newest.pair = static_cast<std::int32_t>(m_pairs.size()) - 1;
}

std::vector<MIxEDGE> FaceEdgeIndex::EdgesOf(const MIxFACE& face) const {
  std::vector<MIxEDGE> edges;
  const Newest* newest = m_faces.Find(face);
  for (std::int32_t i = newest ? newest->pair : c_none; i != c_none; i = m_pairs[i].next)
    if (!m_pairs[i].edge.IsNULL()) edges.push_back(m_pairs[i].edge);
  return edges;
}

bool FaceEdgeIndex::HasValidEntities() const {
  return std::ranges::all_of(m_pairs,
                             [](const Pair& pair) { return mix::is_FACE(pair.face) && mix::is_EDGE(pair.edge); });
}

void FaceEdgeIndex::Reserve(std::int32_t pairs) {
  m_faces.Reserve(pairs);
  m_pairs.reserve(pairs);
}

void FaceEdgeIndex::Clear() {
  m_faces.Clear();
  m_pairs.clear();
}

void FaceEdgeIndex::Passivate() {
  const auto idOf = [](const MIxENTITY& entity) { return MIxDualCurrency(entity, MIxDualCurrency::c_anyType).GetId(); };
  PassiveFaceEdges::Map ids;
  for (const Pair& pair : m_pairs) ids.emplace(idOf(pair.face), idOf(pair.edge));
  m_passive = ids;
}
