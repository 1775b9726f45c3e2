#include "host/graphics/targets/GRxLogicalContext.h"

#include "host/graphics/targets/GRxDrawTarget.h"

class GRx2DRetainedLogicContextHolder::Context : public GRxLogicalContext {
 public:
  WString GetName() override { return u"2DRetained"; }
};

GRx2DRetainedLogicContextHolder::GRx2DRetainedLogicContextHolder(GRxDrawTarget* target, std::int32_t, bool)
    : m_target(target) {
  Context context;
  if (m_target) m_target->ApplyLogicalContext(&context);
}

GRx2DRetainedLogicContextHolder::~GRx2DRetainedLogicContextHolder() {
  Context context;
  if (m_target) m_target->UnApplyLogicalContext(&context);
}
