#include "host/modeler/bodies/RSeSolidEntityWrapper.h"

#include "host/modeler/bodies/MIxEntityTag.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(RSeSolidEntityWrapper, RSeIDed, RSeField(&Self::m_partition), RSeField(&Self::m_entityId),
                    RSeField(&Self::m_nodeId))

RSE_REGISTER_TRANSIENT(RSeSolidEntityContainer, RSeVMeta)

RSeSolidEntityWrapper::RSeSolidEntityWrapper(const MIxENTITY& entity, std::uint32_t nodeId, std::int32_t, std::int32_t)
    : m_partition(MIxPartition::Of(entity)), m_entityId(static_cast<std::int32_t>(entity.Value())), m_nodeId(nodeId) {}

MIxENTITY RSeSolidEntityWrapper::GetEntity() const { return MIxEntityTag(m_partition, m_entityId).GetEntity(); }
