#include "host/graphics/targets/GRxDrawTargetStack.h"

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"

GRxDrawTarget* GRxDrawTargetStack::Top() const { return m_filters.empty() ? m_bottom : m_filters.back(); }

void GRxDrawTargetStack::Push(GRxDrawTargetSurrogate* filter) {
  filter->SetTarget(Top());
  m_filters.push_back(filter);
}

void GRxDrawTargetStack::Pop() {
  if (!m_filters.empty()) m_filters.pop_back();
}

namespace {

constexpr std::uint32_t c_depthState = 0x700;

void DrawLinesThat(std::int32_t depthFunction, GRxDrawTarget* target) {
  if (!target) return;
  target->EnableDepthTest(true);
  target->SetDepthFunction(depthFunction);
  target->EnableDepthModify(false);
}

}  // namespace

GRxHiddenLineStrategy::GRxHiddenLineStrategy(GRxDrawTarget* target) : m_pushed(target, c_depthState) {
  DrawLinesThat(4, target);
}

GRxVisibleLineStrategy::GRxVisibleLineStrategy(GRxDrawTarget* target) : m_pushed(target, c_depthState) {
  DrawLinesThat(3, target);
}
