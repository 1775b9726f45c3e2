#include "host/modeler/bodies/RSeSolidEntityWrapper.h"

#include "host/modeler/bodies/MIxEntityTag.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<RSeSolidEntityWrapper> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"RSeSolidEntityWrapper";
  static constexpr std::tuple fields{RSeField(&RSeSolidEntityWrapper::m_partition),
                                     RSeField(&RSeSolidEntityWrapper::m_entityId),
                                     RSeField(&RSeSolidEntityWrapper::m_nodeId)};
};
RSE_REGISTER(RSeSolidEntityWrapper)

template <>
struct RSeRow<RSeSolidEntityContainer> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"RSeSolidEntityContainer";
  static constexpr bool transient = true;
};
RSE_REGISTER(RSeSolidEntityContainer)

RSeSolidEntityWrapper::RSeSolidEntityWrapper(const MIxENTITY& entity, std::uint32_t nodeId, std::int32_t, std::int32_t)
    : m_partition(MIxPartition::Of(entity)), m_entityId(static_cast<std::int32_t>(entity.Value())), m_nodeId(nodeId) {}

MIxENTITY RSeSolidEntityWrapper::GetEntity() const { return MIxEntityTag(m_partition, m_entityId).GetEntity(); }
