/*
 * Chains filters over a bottom target, and sets up the depth state for passes of hidden and
 * visible lines.
 */
#include "host/graphics/targets/GRxDrawTargetStack.h"

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"

GRxDrawTarget* GRxDrawTargetStack::Top() const { return m_filters.empty() ? m_bottom : m_filters.back(); }

void GRxDrawTargetStack::Push(GRxDrawTargetSurrogate* filter) {
  // Must come before push_back, or Top would answer the filter itself and it would wrap itself.
  filter->SetTarget(Top());
  m_filters.push_back(filter);
}

void GRxDrawTargetStack::Pop() {
  if (!m_filters.empty()) m_filters.pop_back();
}

namespace {

void DrawLinesThat(std::int32_t depthFunction, GRxDrawTarget* target) {
  if (!target) return;
  target->EnableDepthTest(true);
  target->SetDepthFunction(depthFunction);
  target->EnableDepthModify(false);
}

}  // namespace

// m_pushed saves the state before the body changes it, and its destructor restores it.
GRxHiddenLineStrategy::GRxHiddenLineStrategy(GRxDrawTarget* target) : m_pushed(target, GRxState::Depth) {
  DrawLinesThat(GRxDepthFunction::Farther, target);
}

GRxVisibleLineStrategy::GRxVisibleLineStrategy(GRxDrawTarget* target) : m_pushed(target, GRxState::Depth) {
  DrawLinesThat(GRxDepthFunction::NearerOrEqual, target);
}
