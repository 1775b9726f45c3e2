#include "bodydl/engine/BodyDLRealize.h"

#include "bodydl/engine/BodyDLEngine.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"

void DrawIntoList(TGxRealizationContext& context, const std::function<void()>& draw) {
  TGxGraphicsContext* graphics = context.GetRenderContext()->GraphicsContext();
  GRxDrawTarget* target = graphics->GetDrawTarget();
  const GCRenderStyleSetter recording(graphics, TGxRenderStyle::RecordingList);
  {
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

namespace {

// Has the node drawn at the level that the context reports.
void RealizeLevel(TGxSceneNode& node, const BodyDLEngine& engine, TGxRealizationContext& context) {
  DoRealization(node, context);
  context.IsActiveLODComplete(engine.IsLODComplete(context.GetActiveLOD()));
  context.SetActiveLODIncFacetCount(engine.GetIncFacetCount(context.GetActiveLOD()));
}

}  // namespace

void RealizeBody(TGxSceneNode& node, BodyDLEngine& engine, std::int32_t displayMode, TGxRealizationContext& context) {
  using Realization = TGxRealizationContext;
  const TGxRenderContext* render = context.GetRenderContext();
  TGxGraphicsContext* view = render ? render->GraphicsContext() : nullptr;
  if (!view) return;

  const auto chooseLevel = [&](std::int32_t level) {
    context.SetActiveLOD(level >= 0 ? level : engine.EnsureLevelOfDetail(view));
    context.DisplayMode(displayMode);
  };
  view->GetDrawTarget()->SetModelingMatrix(render->NetXform());
  switch (context.GetRealizeAction()) {
    case Realization::DeleteOldCribbedLevels:
      return engine.DeleteOldCribbedLODs(&context);
    case Realization::QueryLevel:
      return context.SetActiveLOD(-1);
    case Realization::EnsureLevel:
      return chooseLevel(-1);
    case Realization::Realize:
      chooseLevel(context.GetActiveLOD());
      context.IsLODNode(true);
      return RealizeLevel(node, engine, context);
    case Realization::EnsureAndPopulate: {
      chooseLevel(-1);
      context.IsLODNode(true);
      const auto known = context.GetCompactLODMap().find(context.GetActiveLOD());
      const bool isKnown = known != context.GetCompactLODMap().end();
      if (isKnown && known->second.isComplete) return;
      engine.PopulateLevelOfDetail(view, context.GetActiveLOD());
      if (isKnown && known->second.facetCount == engine.GetIncFacetCount(context.GetActiveLOD())) return;
      context.SetRealizeAction(Realization::Realize);
      return RealizeLevel(node, engine, context);
    }
    default:
      return;
  }
}
