#include "host/cachedgraphics/UFRxRef.h"

#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<UFRxRef> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"UFRxRef";
  static constexpr std::tuple fields{RSeField(&UFRxRef::m_target)};
};
RSE_REGISTER(UFRxRef)
