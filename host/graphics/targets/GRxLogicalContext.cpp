/*
 * Brackets 2D drawing with one shared context that carries just a name: the constructor applies
 * it, the destructor unapplies the same address, and a null target skips both.
 */
#include "host/graphics/targets/GRxLogicalContext.h"

#include "host/graphics/targets/GRxDrawTarget.h"

namespace {

class Retained2D : public GRxLogicalContext {
 public:
  WString GetName() override { return u"2DRetained"; }
} s_retained2D;

}  // namespace

GRx2DRetainedLogicContextHolder::GRx2DRetainedLogicContextHolder(GRxDrawTarget* target, std::int32_t, bool)
    : m_target(target) {
  if (m_target) m_target->ApplyLogicalContext(&s_retained2D);
}

GRx2DRetainedLogicContextHolder::~GRx2DRetainedLogicContextHolder() {
  if (m_target) m_target->UnApplyLogicalContext(&s_retained2D);
}
