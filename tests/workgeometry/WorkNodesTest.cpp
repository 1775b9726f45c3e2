#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "app/model/Document.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "sketchnodes/work/KWxCOGNode.h"
#include "sketchnodes/work/KWxUCSNode.h"
#include "sketchnodes/work/KWxWorkaxisNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "sketchnodes/work/KWxWorkpointNode.h"

static std::vector<std::uint32_t> PictureOf(const Document& document) {
  Canvas canvas(1, 1, 200, 200);
  CanvasView(canvas, 0, document.SceneRoot()).From({1, 1, 1}, BBox({-2, -2, -2}, {2, 2, 2})).Draw();
  return canvas.Target().Picture().colors;
}

TEST(WorkNodesTest, EachShowsAndLooksTheSameAfterSavingAndLoading) {
  Document document;
  RSeSegment *model = document.Model(), *graphics = document.Graphics();
  const RSeRef<RDxComponent> part(RSe::New<RDxPart>(model));
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  PushAttr<KWxWorkPlaneAttribute>(root);

  auto* axis = RSe::New<KWxWorkaxisNode>(graphics, part, RSeRef<RDxLine3>(RSe::New<RDxLine3>(model)));
  KWxWorkaxisNode::BuildDisplayList(axis->GetDisplayList(), {-2, 0, 1}, {2, 0, 1}, nullptr, false);
  auto* centre = RSe::New<KWxCOGNode>(graphics, part);
  FindAttr<KWxCOGAttribute>(*centre)->SetVisibility(true);
  centre->SetCachedCG({1, -1, 0});
  TGxSceneNode* const nodes[] = {
      RSe::New<KWxWorkpointNode>(graphics, part, RSeRef<RDxPoint3>(RSe::New<RDxPoint3>(model))),
      RSe::New<KWxWorkplaneNode>(graphics, part, RSeRef<RDxPlane>(RSe::New<RDxPlane>(model))), axis,
      RSe::New<KWxUCSNode>(graphics, part, RSeRef<RDxUCS>(RSe::New<RDxUCS>(model))), centre};

  std::vector<std::uint32_t> picture = PictureOf(document);
  for (TGxSceneNode* node : nodes) {
    root.AddChild(node);
    const std::vector<std::uint32_t> before = std::exchange(picture, PictureOf(document));
    EXPECT_TRUE(picture != before) << typeid(*node).name();
  }
  const Document loaded(document.Save());
  EXPECT_TRUE(PictureOf(loaded) == picture);
  EXPECT_TRUE(PictureOf(document) == picture);
}
