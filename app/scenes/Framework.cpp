#include "app/Document.h"
#include "app/Review.h"
#include "app/Scenes.h"
#include "app/Sheet.h"

#include "framework/CAxViewNode.h"
#include "framework/Children.h"
#include "framework/KWxClientFeatureNode.h"
#include "framework/KWxComponentNode.h"
#include "framework/NodeAttributes.h"
#include "framework/VisibilityAttributes.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/TGxDisplayList.h"
#include "host/scene/TGxPrimAttrs.h"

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

  Sheet sheet(2, 1, 600, 440);
  View(sheet, 0, document.SceneRoot()).From(direction, plate).Draw();
  View(sheet, 1, document.SceneRoot()).From(direction, BBox({1.6, 0.2, 0}, {3.8, 2.4, 0.8})).Draw();
  sheet.Caption(0, u"the part and its review");
  sheet.Caption(1, u"nearer: pins keep their size");
  pictures.Save(sheet, u"framework", "one scene at two zooms");

  const RSeBytes stored = document.Save();
  Document loaded(stored);
  SeeThrough(*review.body.GetTarget(), 0.35f);
  PushAttr<CAxViewNodeVisAttribute>(*review.part.GetTarget(), false);
  PushAttr<KWxUserVisibilityAttr>(*review.picture.GetTarget(), 1, false);

  Sheet second(2, 1, 600, 440);
  View(second, 0, document.SceneRoot()).From(direction, plate).Draw();
  View(second, 1, loaded.SceneRoot()).From(direction, plate).Draw();
  second.Caption(0, u"tool see-through, view and picture hidden");
  second.Caption(1, u"as it was saved, loaded again");
  pictures.Save(second, u"framework_hidden", std::to_string(stored.size()) + " bytes stored");
}
