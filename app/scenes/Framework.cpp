/*
 * Draws a reviewed part at two zooms, then makes one element see-through, hides two others and
 * draws it beside a copy loaded from bytes. The bytes are taken between the two pictures, so the
 * copy shows the review as it was before the changes.
 */
#include "app/model/Document.h"
#include "app/model/Review.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "framework/nodes/CAxViewNode.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"

// Goes down two levels, from the client graphics of the feature to their groups, since the
// override belongs in a group's own display list. Each changed group is invalidated so that its
// new appearance is taken up. Calling this twice pushes a second override on top of the first.
static void SeeThrough(KWxClientFeatureNode& node, float opacity) {
  for (const TGxCustomGraphicsNode* client : ChildrenOf<TGxCustomGraphicsNode>(node))
    for (TGxCustomGraphicsGroupDLNode* group : ChildrenOf<TGxCustomGraphicsGroupDLNode>(*client)) {
      group->GetDisplayList()->PushAttribute(RSe::New<TGxTransparencyOverridePrimAttr>(group, opacity, false, 1));
      group->Invalidate(false, TGxSceneNode::Appearance);
    }
}

SCENE(framework, "the review of a part: outlines, a client's graphics, a view, pins and a stored picture") {
  const OlGeVector3d direction(0.8, -1.6, 1.5);
  const BBox plate({0, 0, 0}, {4, 4, 1.4});
  Document document;
  const Review review = MakeReview(document);

  Canvas canvas(2, 1, 600, 440);
  CanvasView(canvas, 0, document.SceneRoot()).From(direction, plate).Draw();
  CanvasView(canvas, 1, document.SceneRoot()).From(direction, BBox({1.6, 0.2, 0}, {3.8, 2.4, 0.8})).Draw();
  canvas.Caption(0, u"the part and its review");
  canvas.Caption(1, u"nearer: pins keep their size");
  pictures.Save(canvas, u"framework", "one scene at two zooms");

  // Must come before the three changes below, or the loaded copy would have them too and the
  // second picture would compare nothing.
  const RSeBytes stored = document.Save();
  Document loaded(stored);
  SeeThrough(*review.body.GetTarget(), 0.35f);
  PushAttr<CAxViewNodeVisAttribute>(*review.part.GetTarget(), false);
  KWxUserVisibilityAttr::ShowNode(*review.picture.GetTarget(), false);

  Canvas second(2, 1, 600, 440);
  CanvasView(second, 0, document.SceneRoot()).From(direction, plate).Draw();
  CanvasView(second, 1, loaded.SceneRoot()).From(direction, plate).Draw();
  second.Caption(0, u"tool see-through, view and picture hidden");
  second.Caption(1, u"as it was saved, loaded again");
  pictures.Save(second, u"framework_hidden", std::to_string(stored.size()) + " bytes stored");
}
