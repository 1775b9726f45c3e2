#include "app/model/Features.h"

#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<ToolFeature> {
  using Parent = RDxFeature;
  static constexpr UTxLiteralStr name = u"ToolFeature";
  static constexpr std::tuple fields{RSeField(&ToolFeature::m_tool)};
};
RSE_REGISTER_IN(ToolFeature, c_applicationLibrary)

template <>
struct RSeRow<CircularPattern> {
  using Parent = RDxPolarPattern;
  static constexpr UTxLiteralStr name = u"CircularPattern";
  static constexpr std::tuple fields{RSeField(&CircularPattern::m_seed), RSeField(&CircularPattern::m_count),
                                     RSeField(&CircularPattern::m_point), RSeField(&CircularPattern::m_axis)};
};
RSE_REGISTER_IN(CircularPattern, c_applicationLibrary)

MIxBODY ToolFeature::Tool() const {
  const RDxBody* tool = m_tool.GetTarget();
  return tool ? tool->GetBody() : MIxBODY();
}
