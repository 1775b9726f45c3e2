#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

template <>
struct RSeRow<TGxCachedGraphicsSceneNode> {
  using Parent = TGxSceneNode;
  static constexpr UTxLiteralStr name = u"TGxCachedGraphicsSceneNode";
  static constexpr bool transient = true;
};
RSE_REGISTER(TGxCachedGraphicsSceneNode)

// The modeling matrix of the moment places the body in the model.
void TGxCachedGraphicsSceneNode::RenderDrawingNode(TGxGraphicsContext* graphics, RSeRef<DLxHLRViewNode>,
                                                   TGxSpatialDBBridge*, const OlGeMatrix3d& modelToView, bool, bool,
                                                   TGxCachedBrokenZoneItem*) {
  if (!graphics) return;
  TGxInstanceNode place(modelToView * graphics->GetDrawTarget()->GetModelingMatrix());
  TGxRenderContext context(graphics);
  context.Push(&place);
  context.Push(this);
  Render(&context);
}
