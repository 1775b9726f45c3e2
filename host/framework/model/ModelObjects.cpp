/*
 * Registers the model classes with the runtime and holds the few methods that do more than exist.
 * The theme lists, already expanded into classes by their headers, are expanded again here as
 * registrations. Classes written out by hand are in no list and need a line of their own.
 */
#include "host/framework/model/ModelObjects.h"

#include "host/framework/model/AnnotationObjects.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/framework/model/EmblemObjects.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/model/SketchObjects.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeTransactions.h"

RSE_REGISTER_PLAIN(RDxNode, RSeIDed)
RSE_REGISTER_PLAIN(RDxComponent, RDxNode)
PART_OBJECTS(RSE_REGISTER_PLAIN)
ASSEMBLY_OBJECTS(RSE_REGISTER_PLAIN)
SKETCH_OBJECTS(RSE_REGISTER_PLAIN)
DRAWING_OBJECTS(RSE_REGISTER_PLAIN)
EMBLEM_OBJECTS(RSE_REGISTER_PLAIN)
ANNOTATION_OBJECTS(RSE_REGISTER_PLAIN)
RSE_REGISTER_PLAIN(RDxAssyConstraint, RDxConstraint)
RSE_REGISTER_PLAIN(RDxConstraint3, RDxNode)
RSE_REGISTER_FIELDS(RDxBody, RDxNode, RSeField(&Self::m_partition), RSeField(&Self::m_id), RSeField(&Self::m_bogus))

RSE_REGISTER_FIELDS(RDxComponentInstance, RDxNode, RSeField(&Self::m_transform))
RSE_REGISTER_FIELDS(RDxConstraint, RDxNode, RSeField(&Self::m_name))

MIxBODY RDxBody::GetBody() const {
  const MIxPartition* partition = m_partition.GetTarget();
  // The body is looked up anew at each call from partition and id; without a partition the answer
  // is a null body.
  return partition ? MIxBODY(partition->Handle(m_id)) : MIxBODY();
}

void RDxBody::SetBody(const MIxBODY& body) {
  // Partition and id belong together: an id means something only within its own partition, so both
  // are replaced.
  m_partition = MIxPartition::Of(body);
  m_id = static_cast<std::int32_t>(body.Value());
}

void RDxComponentInstance::SetTransform(const OlGeMatrix3d& transform) {
  // The old matrix has to be handed over before the assignment, since afterwards only the new one
  // would be left to keep.
  RSeTxnMgr::Keep(this, m_transform);
  m_transform = transform;
}
