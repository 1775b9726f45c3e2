/*
 * Turns the ids of an occurrence override into a scene path below the assembly's node, and adds
 * that override to the children in a full dump.
 */
#include "modelnodes/assembly/AMxOverrideAttributeBase.h"

#include "framework/core/Registry.h"
#include "host/framework/model/AmRxOverrides.h"
#include "modelnodes/assembly/AMxAssmNode.h"

RSE_REGISTER_FIELDS(AMxOverrideAttributeBase, TGxOccSpecAttribute, RSeField(&Self::m_occurrence),
                    RSeField(&Self::m_assembly))

TGxScenePath AMxOverrideAttributeBase::FindComponentPath() const {
  // Either link may be empty, as after the default constructor; callers notice the empty path by
  // its IsValid().
  if (!m_occurrence.HasTarget() || !m_assembly.HasTarget()) return {};
  return m_assembly->GetInstanceScenePath(m_occurrence->GetOccurrencePath(), true);
}

void AMxOverrideAttributeBase::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  TGxOccSpecAttribute::Dump_Children(kind, name, children);
  if (kind == AllChildren && m_occurrence.HasTarget()) children.push_back(m_occurrence.GetTarget());
}
