#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

#include <vector>

class MIxPartition;

// Holds an entity for objects that share it and are stored. Deleted by the last of them.
class RSeSolidEntityWrapper : public RSeIDed {
  RSE_CLASS(RSeSolidEntityWrapper)
 public:
  RSeSolidEntityWrapper(const MIxENTITY& entity, std::uint32_t nodeId, std::int32_t, std::int32_t);
  explicit RSeSolidEntityWrapper(const RSeStream*) {}

  MIxENTITY GetEntity() const;  // null when gone
  std::uint32_t GetNodeId() const { return m_nodeId; }

 private:
  RSeRef<MIxPartition> m_partition;
  std::int32_t m_entityId = 0;
  std::uint32_t m_nodeId = 0;
};

// A segment's list of the wrappers that belong to nodes; the segment's container object, where there is one.
class RSeSolidEntityContainer : public RSeVMeta {
  RSE_CLASS(RSeSolidEntityContainer)
 public:
  RSeSolidEntityContainer() = default;
  explicit RSeSolidEntityContainer(const RSeStream* stream) : RSeVMeta(stream) {}

  void AddWrapper(RSeSolidEntityWrapper* wrapper) { m_wrappers.push_back(wrapper); }
  void RemoveWrapper(RSeSolidEntityWrapper* wrapper) { std::erase(m_wrappers, wrapper); }
  const std::vector<RSeSolidEntityWrapper*>& GetWrappers() const { return m_wrappers; }

 private:
  std::vector<RSeSolidEntityWrapper*> m_wrappers;
};
