/*
 * Switches the identity of an entity between a live handle and a stored type and id. Activate asks
 * the partition for the id, while MIxEntityFinder also resolves ids that are places in a body's
 * lists. MIxSynchronizedDualCurrency calls Follow before each answer, so that its state matches
 * that of its body node.
 */
#include "host/modeler/bodies/MIxDualCurrency.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"

#include <utility>

namespace {

std::int32_t TypeOf(const MIxENTITY& entity) {
  constexpr std::pair<bool (*)(const MIxENTITY&), MIxKind> c_kinds[] = {{mix::is_FACE, MIxKind::Face},
                                                                        {mix::is_EDGE, MIxKind::Edge},
                                                                        {mix::is_VERTEX, MIxKind::Vertex},
                                                                        {mix::is_COEDGE, MIxKind::Coedge},
                                                                        {mix::is_BODY, MIxKind::Body}};
  for (const auto& [isKind, kind] : c_kinds)
    if (isKind(entity)) return static_cast<std::int32_t>(kind);
  return MIxDualCurrency::c_anyType;  // it is gone
}

}  // namespace

// A null entity leaves the id at -1 and the identity passive.
MIxDualCurrency::MIxDualCurrency(const MIxENTITY& entity, std::int32_t type) : m_type(type) {
  if (!entity.IsNULL()) ActivateExplicitly(entity);
}

std::int32_t MIxDualCurrency::Type() const { return m_type != c_anyType ? m_type : TypeOf(m_entity); }

MIxENTITY MIxDualCurrency::Activate(const RSeRef<MIxPartition>& partition) {
  if (IsActive() || !partition.GetTarget()) return m_entity;
  // A handle can be made for an id whose entity is gone, so its type is checked before it is taken
  // over.
  const MIxENTITY entity = partition->Handle(m_id);
  if (TypeOf(entity) != c_anyType) m_entity = entity;
  return m_entity;
}

void MIxDualCurrency::Passivate(const RSeRef<MIxPartition>& partition) {
  // Read while the handle is still there, since afterwards only m_type can tell the kind. A dead
  // handle, or one from another partition, is kept.
  const std::int32_t type = TypeOf(m_entity);
  if (type == c_anyType || mix::PartitionOf(m_entity) != partition) return;
  m_type = type;
  m_entity = {};
}

void MIxDualCurrency::ActivateExplicitly(const MIxENTITY& entity) {
  m_entity = entity;
  // The low 32 bits are the partition's id. They replace a place, so later calls no longer need
  // the body's lists.
  m_id = static_cast<std::int32_t>(entity.Value());
}

std::int32_t MIxDualCurrency::Hash(const MIxDualCurrency& identity, std::int32_t bound) {
  const std::uint32_t mixed = static_cast<std::uint32_t>(identity.m_id) * 0x9e3779b9u;
  // Scales 32 mixed bits down to the bound without a division: with a bound of 100, id 1 gives 61
  // and id 2 gives 23.
  return static_cast<std::int32_t>(std::uint64_t{mixed} * static_cast<std::uint32_t>(bound) >> 32);
}

MIxEntityFinder::MIxEntityFinder(const MIxBODY& body) : m_body(body), m_partition(mix::PartitionOf(body)) {}

MIxENTITY MIxEntityFinder::Activate(MIxDualCurrency& identity) {
  if (identity.IsActive() || !MIxDualCurrency::IsPlace(identity.GetId())) return identity.Activate(m_partition);
  const MIxENTITY entity = AtPlace(identity);
  if (!entity.IsNULL()) identity.ActivateExplicitly(entity);
  return entity;
}

// The two lowest bits of the id only tell the kind.
MIxENTITY MIxEntityFinder::AtPlace(const MIxDualCurrency& identity) {
  // Removes the sign bit that IdOfPlace set, then the two kind bits: a stored 13 is place 3.
  const auto place = static_cast<std::size_t>(identity.GetId() & std::numeric_limits<std::int32_t>::max()) >> 2;
  const auto in = [&](auto& entities, auto list) {
    // Each list is fetched at the first question and then kept, so a finder should not outlive a
    // change to its body.
    if (entities.empty()) entities = list(m_body);
    return place < entities.size() ? MIxENTITY(entities[place]) : MIxENTITY();
  };
  const auto kind = static_cast<MIxKind>(identity.Type());
  if (kind == MIxKind::Body) return m_body;
  if (kind == MIxKind::Face) return in(m_faces, mix::get_all_faces);
  return kind == MIxKind::Edge ? in(m_edges, mix::get_all_edges) : MIxENTITY();
}

void MIxSynchronizedDualCurrency::Follow() {
  if (!m_synchronizer) return;
  const MIxBODY body = m_synchronizer->Body();
  // The finder calls the base class's IsActive, which is not virtual, so this does not come back
  // to Follow. For the same reason a caller holding a base reference gets the state as it stands.
  if (m_synchronizer->IsActive()) MIxEntityFinder(body).Activate(*this);
  else Passivate(mix::PartitionOf(body));
}

bool MIxSynchronizedDualCurrency::IsActive() {
  Follow();
  return MIxDualCurrency::IsActive();
}

MIxENTITY MIxSynchronizedDualCurrency::GetEntity() {
  Follow();
  return MIxDualCurrency::GetEntity();
}
