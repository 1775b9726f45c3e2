/*
 * Turns a realize call into a chosen level of detail, filled facets and a recorded render list,
 * and writes the outcome back into the context. RealizeBody picks the steps by the context's
 * action, and the smaller functions are those steps. They pass the level on through the context's
 * active LOD, so it has to be set before a level is populated, drawn or reported.
 */
#include "bodydl/engine/BodyDLRealize.h"

#include "bodydl/engine/BodyDLEngine.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <memory>

void DrawIntoList(TGxRealizationContext& context, const std::function<void()>& draw) {
  TGxGraphicsContext* graphics = context.GetRenderContext()->GraphicsContext();
  GRxDrawTarget* target = graphics->GetDrawTarget();
  const GCRenderStyleSetter recording(graphics, TGxRenderStyle::RecordingList);
  {
    // The inner block ends the list's scope before the closing context is applied below. Without a
    // valid id neither context is applied, `draw` is not called and the context keeps the render
    // list it had.
    const GRxOpenList list(target);
    if (list.Id() <= 0) return;
    target->ApplyLogicalContext(GRxOpensContent);
    const GCRenderStyleSetter noSilhouettes(graphics, TGxRenderStyle::Silhouettes, false);
    draw();
    context.SetRenderList(list.Id());
  }
  target->ApplyLogicalContext(GRxClosesContent);
}

void DoRealization(TGxSceneNode& node, TGxRealizationContext& context) {
  DrawIntoList(context, [&] { node.Render(context.GetRenderContext()); });
}

LevelToRealize::LevelToRealize(BodyDLEngine& engine, const TGxRealizationContext& context)
    : m_engine(engine), m_view(*context.GetRenderContext()->GraphicsContext()), m_level(context.GetActiveLOD()) {
  // Set before ChooseLevel runs, so that the choice is made under the same setting as the drawing.
  m_engine.SetForceRefaceting(context.TestFlag(TGxRealizationContext::ForceRefaceting));
  if (m_level < 0) m_level = engine.ChooseLevel(m_view);
  // Clearing the flag makes the test below fail, so an invalid level is never attached and the
  // draw chooses for itself.
  if (!engine.Levels().IsValid(m_level)) m_view.SetFlag(TGxGraphicsContext::LevelAttached, false);
  if (m_view.TestFlagAll(TGxGraphicsContext::LevelAttached))
    m_view.SetAttachment(std::make_unique<TGxGCAttachedInt>(TGxGCAttachment::ChosenLevel, m_level));
}

// A level that no draw has taken means nothing to the next body.
LevelToRealize::~LevelToRealize() {
  m_engine.SetForceRefaceting(false);
  // The attachment stays in the view and only its value is reset. It is looked up again because
  // none may have been made, and the cast then gives null.
  if (auto* attached = dynamic_cast<TGxGCAttachedInt*>(m_view.GetAttachment(TGxGCAttachment::ChosenLevel)))
    attached->SetValue(-1);
}

void ChooseActiveLevel(BodyDLEngine& engine, TGxRealizationContext& context) {
  context.SetActiveLOD(engine.ChooseLevel(*context.GetRenderContext()->GraphicsContext()));
  context.HasRunOutOfTime(engine.HasRunOutOfTime());
}

bool PopulateActiveLevel(BodyDLEngine& engine, TGxRealizationContext& context, bool capsChanged) {
  const std::int32_t level = context.GetActiveLOD();
  const auto known = context.GetCompactLODMap().find(level);
  // Changed caps make a recorded level count as unknown, so it is populated and drawn again even
  // if it was complete.
  const bool isKnown = !capsChanged && known != context.GetCompactLODMap().end();
  if (capsChanged) context.SetCapperRemoveAll(true);
  if (isKnown && known->second.isComplete) return false;
  engine.PopulateLevelOfDetail(context.GetRenderContext()->GraphicsContext(), level);
  // The iterator may be the end of the map, so isKnown has to be tested first. If the view
  // recorded 500 facets and the level still has 500, its list is kept; with 620 it is stale.
  return !isKnown || known->second.facetCount != engine.GetIncFacetCount(level);
}

void ReportActiveLevel(const BodyDLEngine& engine, TGxRealizationContext& context) {
  context.IsActiveLODComplete(engine.IsLODComplete(context.GetActiveLOD()));
  context.SetActiveLODIncFacetCount(engine.GetIncFacetCount(context.GetActiveLOD()));
  context.HasRunOutOfTime(engine.HasRunOutOfTime());
}

// What is cut, and silhouettes, are of one place only.
static void RealizeActiveLevel(TGxSceneNode& node, const BodyDLEngine& engine, TGxRealizationContext& context,
                               const BodyRealizeSteps& steps) {
  const TGxGraphicsContext& view = *context.GetRenderContext()->GraphicsContext();
  const bool isOfItsPlace =
      view.SectionState() & TGxGraphicsContext::SlicingOn || view.IsRenderStyleOn(TGxRenderStyle::SilhouettesOnly);
  // steps.draw() stands first in the condition because it does the drawing; after a false operand
  // it would be skipped. A sliced or silhouettes-only view still draws, but its list is not
  // offered to other places.
  if (steps.draw) DrawIntoList(context, [&] { context.SuitsOtherPlaces(steps.draw() && !isOfItsPlace); });
  else DoRealization(node, context);
  ReportActiveLevel(engine, context);
}

void RealizeBody(TGxSceneNode& node, BodyDLEngine& engine, std::int32_t displayMode, TGxRealizationContext& context,
                 const BodyRealizeSteps& steps) {
  using Realization = TGxRealizationContext;
  const Realization::ERealizeAction action = context.GetRealizeAction();
  // These two actions need no view, so they are answered before the check for one.
  if (action == Realization::DeleteOldCribbedLevels) return engine.DeleteOldCribbedLODs(&context);
  if (action == Realization::QueryLevel) return context.SetActiveLOD(-1);
  const TGxRenderContext* render = context.GetRenderContext();
  TGxGraphicsContext* view = render ? render->GraphicsContext() : nullptr;
  if (!view) return;

  view->GetDrawTarget()->SetModelingMatrix(render->NetXform());
  const auto prepare = [&] {
    if (steps.populate) steps.populate();
    context.DisplayMode(displayMode);
  };
  const auto noteCuts = [&] { return steps.noteCuts && steps.noteCuts(); };
  switch (action) {
    case Realization::EnsureLevel:
      prepare();
      return ChooseActiveLevel(engine, context);
    case Realization::Realize: {
      prepare();
      // Lives to the end of this case, so the level stays attached and the refaceting setting
      // stays in force while the node draws.
      const LevelToRealize level(engine, context);
      context.SetActiveLOD(level.Get());
      context.IsLODNode(true);
      RealizeActiveLevel(node, engine, context, steps);
      // Called for its effect alone, as the list has been recorded whatever the answer is.
      noteCuts();
      return;
    }
    case Realization::EnsureAndPopulate:
      prepare();
      ChooseActiveLevel(engine, context);
      context.IsLODNode(true);
      // The cuts are noted before the level is filled, since changed ones force a new list. When
      // the list is still good, the action stays as it was and nothing is drawn.
      if (!PopulateActiveLevel(engine, context, noteCuts())) return;
      context.SetRealizeAction(Realization::Realize);
      return RealizeActiveLevel(node, engine, context, steps);
    default:
      return;
  }
}
