#include "host/framework/model/ModelObjects.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeTransactions.h"

#define MODEL_CLASS(T, Base) RSE_REGISTER_PLAIN(T, Base)
#include "host/framework/model/ModelObjects.def"
#undef MODEL_CLASS

RSE_REGISTER_PLAIN(RDxAssyConstraint, RDxConstraint)
RSE_REGISTER_PLAIN(RDxConstraint3, RDxNode)
RSE_REGISTER_FIELDS(RDxBody, RDxNode, RSeField(&Self::m_partition), RSeField(&Self::m_id), RSeField(&Self::m_bogus))

RSE_REGISTER_FIELDS(RDxComponentInstance, RDxNode, RSeField(&Self::m_transform))
RSE_REGISTER_FIELDS(RDxConstraint, RDxNode, RSeField(&Self::m_name))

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
