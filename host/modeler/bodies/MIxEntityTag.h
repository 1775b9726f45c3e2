#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

class MIxPartition;

// The number under which an entity is known within its partition.
class MIxEntityTag {
 public:
  MIxEntityTag(const RSeRef<MIxPartition>& partition, const MIxENTITY& entity);
  MIxEntityTag(const RSeRef<MIxPartition>& partition, std::int32_t number) : m_partition(partition), m_number(number) {}

  std::int32_t GetNumber() const { return m_number; }
  MIxENTITY GetEntity() const;  // null when gone

 private:
  RSeRef<MIxPartition> m_partition;
  std::int32_t m_number;
};
