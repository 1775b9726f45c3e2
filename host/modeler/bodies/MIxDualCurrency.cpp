#include "host/modeler/bodies/MIxDualCurrency.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/MIxShape.h"

MIxDualCurrency::MIxDualCurrency(const MIxENTITY& entity, std::int32_t type) : m_type(type) {
  if (!entity.IsNULL()) ActivateExplicitly(entity);
}

std::int32_t MIxDualCurrency::Type() const {
  if (m_type != c_anyType) return m_type;
  const MIxFound found(m_entity);
  return found ? static_cast<std::int32_t>(found.kind) : m_type;
}

MIxENTITY MIxDualCurrency::Activate(const RSeRef<MIxPartition>& partition) {
  if (IsActive() || !partition.GetTarget()) return m_entity;
  const MIxENTITY entity = partition->Handle(m_id);
  if (MIxFound(entity)) m_entity = entity;
  return m_entity;
}

void MIxDualCurrency::Passivate(const RSeRef<MIxPartition>& partition) {
  const MIxFound found(m_entity);
  if (!found || found.shape->Partition() != partition.GetTarget()) return;
  m_type = static_cast<std::int32_t>(found.kind);
  m_entity = {};
}

void MIxDualCurrency::ActivateExplicitly(const MIxENTITY& entity) {
  m_entity = entity;
  m_id = static_cast<std::int32_t>(entity.Value());
}

std::int32_t MIxDualCurrency::Hash(const MIxDualCurrency& identity, std::int32_t bound) {
  const std::uint32_t mixed = static_cast<std::uint32_t>(identity.m_id) * 0x9e3779b9u;
  return static_cast<std::int32_t>(std::uint64_t{mixed} * static_cast<std::uint32_t>(bound) >> 32);
}

void MIxSynchronizedDualCurrency::Follow() {
  if (!m_synchronizer) return;
  const RSeRef<MIxPartition> partition = MIxPartition::Of(m_synchronizer->Body());
  if (m_synchronizer->IsActive()) Activate(partition);
  else Passivate(partition);
}

bool MIxSynchronizedDualCurrency::IsActive() {
  Follow();
  return MIxDualCurrency::IsActive();
}

MIxENTITY MIxSynchronizedDualCurrency::GetEntity() {
  Follow();
  return MIxDualCurrency::GetEntity();
}
