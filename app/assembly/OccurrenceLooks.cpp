#include "app/assembly/OccurrenceLooks.h"

#include "app/assembly/Assembly.h"
#include "app/model/Features.h"
#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<OccurrenceVisibility> {
  using T = OccurrenceVisibility;
  using Parent = TGxSceneVisibilityAttr;
  static constexpr UTxLiteralStr name = u"OccurrenceVisibility";
  static constexpr std::tuple fields{RSeField(&T::m_assembly), RSeField(&T::m_ids)};
};
RSE_REGISTER_IN(OccurrenceVisibility, c_applicationLibrary)

template <>
struct RSeRow<OccurrenceColor> {
  using T = OccurrenceColor;
  using Parent = PMxPartDrawAttr;
  static constexpr UTxLiteralStr name = u"OccurrenceColor";
  static constexpr std::tuple fields{RSeField(&T::m_assembly), RSeField(&T::m_ids)};
};
RSE_REGISTER_IN(OccurrenceColor, c_applicationLibrary)

TGxScenePath FindOccurrence(AMxAssmNode& assembly, const RDxPassiveOccPath& ids) {
  TGxScenePath path = assembly.GetInstanceScenePath(ids, false);
  return IdsAlong(path) == ids.InstanceIds() ? path : TGxScenePath();
}
