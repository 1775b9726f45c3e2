/*
 * Registers the stored fields of the overrides, and stores an occurrence path as its bare list of
 * ids.
 */
#include "host/framework/model/AmRxOverrides.h"

#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(AmRxOccurrenceOverride, RSeIDed, RSeField(&Self::m_path), RSeField(&Self::m_originalIds))
RSE_REGISTER_FIELDS(AmRxPositionOverride, RSeIDed, RSeField(&Self::m_matrix), RSeField(&Self::m_state),
                    RSeField(&Self::m_nodeId), RSeField(&Self::m_flags))

using Ids = std::vector<std::uint32_t>;

void RSeCodec<RDxPassiveOccPath>::Save(const RDxPassiveOccPath& path, RSeStream& stream) {
  RSeCodec<Ids>::Save(path.InstanceIds(), stream);
}

void RSeCodec<RDxPassiveOccPath>::Load(RDxPassiveOccPath& path, RSeStream& stream) {
  // Must read with the same codec that Save writes with.
  Ids ids;
  RSeCodec<Ids>::Load(ids, stream);
  path = RDxPassiveOccPath(std::move(ids));
}

std::uint32_t AmRxOccurrenceOverride::FindOriginalNodeId(std::uint32_t overrideNodeId) const {
  const auto found = m_originalIds.find(overrideNodeId);
  // 0 stands for "replaces none", so it can't serve as an original id. Using find keeps a question
  // from adding an entry.
  return found == m_originalIds.end() ? 0 : found->second;
}
