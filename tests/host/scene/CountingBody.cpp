/*
 * Draws one triangle and counts how often it is asked to compile, render, select and realize, so
 * that tests can see what a scene does with a node. RealizeNode first records the call, then goes
 * one of four ways: a cap in a capping pass, rendering each frame, the base class's way, or
 * RealizeLevel, which picks a level of detail and builds it unless a complete one will do.
 * Switches on the node make it throw, lose its extent or run out of time.
 */
#include "CountingBody.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxSelection.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <stdexcept>

RSE_REGISTER_TRANSIENT(CountingBody, TGxSceneNode)

void CountingBody::Compile(TGxCompileContext* context) {
  ++compiled;
  // Counted before it throws, so failed attempts show as well; Render does the same.
  if (throwsWhenCompiled) throw std::runtime_error("no attributes");
  context->SetCompiledAttribute(new TGxCompiledAttribute);
}

void CountingBody::Render(TGxRenderContext* context) {
  ++rendered;
  if (throws) throw std::runtime_error("no mesh");
  GRxDrawTarget* target = context->GraphicsContext()->GetDrawTarget();
  target->SetModelingMatrix(context->NetXform());
  const GRxPoint3f points[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 1}};
  const std::uint32_t indices[] = {0, 1, 2};
  target->DrawIndexedMesh(points, indices);
}

void CountingBody::Select(TGxSelectionContextBase* context) {
  ++selected;
  context->TakeHit(new TGxSelection({}, context->NetXform() * OlGePoint3d()));
}

BBox CountingBody::BoundingBox(TGxSceneContext* context) {
  const BBox cube({0, 0, 0}, {1, 1, 1});
  // Without an extent the box is empty. Without a context the unit cube stays in the node's own
  // coordinates.
  return !hasExtent ? BBox() : context ? cube.TransformedBy(context->NetXform()) : cube;
}

void CountingBody::RealizeNode(TGxRealizationContext* context) {
  using Realization = TGxRealizationContext;
  const auto action = context->GetRealizeAction();
  ++calls;
  realized += action == Realization::Realize;
  ensured += action == Realization::EnsureAndPopulate;
  tended += action == Realization::DeleteOldCribbedLevels;
  forced += context->TestFlag(Realization::ForceRefaceting);
  // Hands over the list and empties it, so each drop is reported once.
  context->GetDeletedLODs() = std::exchange(drops, {});
  const std::uint8_t section = context->GetRenderContext()->GraphicsContext()->SectionState();
  if (action == Realization::Realize) sectionStates.push_back(section);
  constexpr int capping = TGxGraphicsContext::FirstCappingPass | TGxGraphicsContext::SecondCappingPass;
  if (section & capping) return MakeCap(*context->CapperContext());
  if (rendersEachFrame) {
    context->RenderingMode(1);
  } else if (tolerances.empty()) {
    TGxSceneNode::RealizeNode(context);
  } else if (action == Realization::Realize || action == Realization::EnsureAndPopulate ||
             action == Realization::EnsureLevel) {
    RealizeLevel(context);
  }
}

// One triangle a pass.
void CountingBody::MakeCap(TGxCapperContext& capper) {
  for (const float coordinate : {0, 0, 0, 1, 0, 0, 1, 1, 0}) capper.TSCapperFaceCoords.Add(coordinate);
  for (const std::uint32_t corner : {0, 1, 2}) capper.TSCapperFaceConns.Add(corner);
}

void CountingBody::RealizeLevel(TGxRealizationContext* context) {
  TGxGraphicsContext* view = context->GetRenderContext()->GraphicsContext();
  std::int32_t level = 0;
  // Expects falling tolerances. With 1, 0.1 and 0.01, a view tolerance of 0.05 is below the first
  // two and gives level 2; at 1 or more the level stays 0. The last entry is never compared.
  while (level + 1 < static_cast<std::int32_t>(tolerances.size()) && view->GetModelTolerance() < tolerances[level]) {
    ++level;
  }
  context->IsLODNode(true);
  context->SetActiveLOD(level);
  context->SuitsOtherPlaces(suitsOtherPlaces);
  if (context->GetRealizeAction() == TGxRealizationContext::EnsureLevel) return;
  const auto known = context->GetCompactLODMap().find(level);
  // A level that was broken off is in the map but not complete, and is built again.
  const bool isKnown = known != context->GetCompactLODMap().end() && known->second.isComplete;
  if (context->GetRealizeAction() == TGxRealizationContext::EnsureAndPopulate && isKnown) return;

  // A request to ensure the level becomes one to build it. Naming the base class skips this
  // override, so the call is not counted twice.
  context->SetRealizeAction(TGxRealizationContext::Realize);
  TGxSceneNode::RealizeNode(context);
  // Only a view with an armed timer can be interrupted; elsewhere the level counts as complete.
  const bool isInterrupted = runsOutOfTime && view->TestFlagAny(TGxGraphicsContext::FacetingTimerArmed);
  context->IsActiveLODComplete(!isInterrupted);
  context->SetActiveLODIncFacetCount(1);
}
