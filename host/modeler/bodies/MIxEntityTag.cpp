/*
 * Keeps just the low 32 bits of a handle and rebuilds the handle on demand; one whose entity has
 * no owner any more is answered as null.
 */
#include "host/modeler/bodies/MIxEntityTag.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"

MIxEntityTag::MIxEntityTag(const RSeRef<MIxPartition>& partition, const MIxENTITY& entity)
    : m_partition(partition), m_number(static_cast<std::int32_t>(entity.Value())) {}

MIxENTITY MIxEntityTag::GetEntity() const {
  const MIxPartition* partition = m_partition.GetTarget();
  const MIxENTITY entity = partition ? partition->Handle(m_number) : MIxENTITY();
  return mix::find_owning_entity(entity).IsNULL() ? MIxENTITY() : entity;
}
