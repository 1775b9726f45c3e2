/*
 * Registers the fields with which tool features and circular patterns are stored, and reads the
 * body out of a feature's tool.
 */
#include "app/model/Features.h"

#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(ToolFeature, RDxFeature, RSeField(&Self::m_tool))
RSE_REGISTER_FIELDS(CircularPattern, RDxPolarPattern, RSeField(&Self::m_seed), RSeField(&Self::m_count),
                    RSeField(&Self::m_point), RSeField(&Self::m_axis))

MIxBODY ToolFeature::Tool() const {
  const RDxBody* tool = m_tool.GetTarget();
  return tool ? tool->GetBody() : MIxBODY();
}
