#include "host/framework/model/ModelObjects.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeTransactions.h"

#define MODEL_CLASS(T, Base)                      \
  template <>                                     \
  struct RSeRow<T> {                              \
    using Parent = Base;                          \
    static constexpr UTxLiteralStr name = u"" #T; \
    static constexpr bool basePartOnly = true;    \
  };                                              \
  RSE_REGISTER(T)
#include "host/framework/model/ModelObjects.def"
MODEL_CLASS(RDxAssyConstraint, RDxConstraint)
MODEL_CLASS(RDxConstraint3, RDxNode)
#undef MODEL_CLASS

template <>
struct RSeRow<RDxBody> {
  using Parent = RDxNode;
  static constexpr UTxLiteralStr name = u"RDxBody";
  static constexpr std::tuple fields{RSeField(&RDxBody::m_partition), RSeField(&RDxBody::m_id),
                                     RSeField(&RDxBody::m_bogus)};
};
RSE_REGISTER(RDxBody)

template <>
struct RSeRow<RDxComponentInstance> {
  using Parent = RDxNode;
  static constexpr UTxLiteralStr name = u"RDxComponentInstance";
  static constexpr std::tuple fields{RSeField(&RDxComponentInstance::m_transform)};
};
RSE_REGISTER(RDxComponentInstance)

template <>
struct RSeRow<RDxConstraint> {
  using Parent = RDxNode;
  static constexpr UTxLiteralStr name = u"RDxConstraint";
  static constexpr std::tuple fields{RSeField(&RDxConstraint::m_name)};
};
RSE_REGISTER(RDxConstraint)

MIxBODY RDxBody::GetBody() const {
  const MIxPartition* partition = m_partition.GetTarget();
  return partition ? MIxBODY(partition->Handle(m_id)) : MIxBODY();
}

void RDxBody::SetBody(const MIxBODY& body) {
  m_partition = MIxPartition::Of(body);
  m_id = static_cast<std::int32_t>(body.Value());
}

void RDxComponentInstance::SetTransform(const OlGeMatrix3d& transform) {
  RSeTxnMgr::Keep(this, m_transform);
  m_transform = transform;
}
