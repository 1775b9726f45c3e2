#include "host/framework/model/AmRxOverrides.h"

#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<AmRxOccurrenceOverride> {
  using T = AmRxOccurrenceOverride;
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"AmRxOccurrenceOverride";
  static constexpr std::tuple fields{RSeField(&T::m_path), RSeField(&T::m_originalIds)};
};
RSE_REGISTER(AmRxOccurrenceOverride)

template <>
struct RSeRow<AmRxPositionOverride> {
  using T = AmRxPositionOverride;
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"AmRxPositionOverride";
  static constexpr std::tuple fields{RSeField(&T::m_matrix), RSeField(&T::m_state), RSeField(&T::m_nodeId),
                                     RSeField(&T::m_flags)};
};
RSE_REGISTER(AmRxPositionOverride)

using Ids = std::vector<std::uint32_t>;

void RSeCodec<RDxPassiveOccPath>::Save(const RDxPassiveOccPath& path, RSeStream& stream) {
  RSeCodec<Ids>::Save(path.InstanceIds(), stream);
}

void RSeCodec<RDxPassiveOccPath>::Load(RDxPassiveOccPath& path, RSeStream& stream) {
  Ids ids;
  RSeCodec<Ids>::Load(ids, stream);
  path = {};
  for (const std::uint32_t id : ids) path.PushBack(id);
}

std::uint32_t AmRxOccurrenceOverride::FindOriginalNodeId(std::uint32_t overrideNodeId) const {
  const auto found = m_originalIds.find(overrideNodeId);
  return found == m_originalIds.end() ? 0 : found->second;
}
