/*
 * Draws body nodes into a recording target and checks the calls it kept. Show walks a document's
 * scene and returns the corners of its triangles, so two documents can be compared by their points
 * and a shape recognised by its point count. Tests of saving pass a document through Save into a
 * second Document. The AskedNodeTest fixture needs no scene walk: it pushes one node onto a render
 * context and calls Render, RealizeNode or RealizeBody directly.
 */
#include "bodydl/solid/TGxBodyDLNode.h"

#include "app/model/Document.h"
#include "bodydl/engine/BodyDLRealize.h"
#include "framework/core/Children.h"
#include "host/framework/styles/FBxLayerStyle.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <gtest/gtest.h>

namespace {

// What a view of the document draws: points of all triangles in world space.
std::vector<OlGePoint3d> Show(Document& part) {
  GRxDisplay display{{0, 0, 400, 300}};
  GRxRecordingTarget target(&display);
  TGxGraphicsContext view(&target);
  view.SetModelTolerance(0.05);
  TGxSceneWalk(part.SceneRoot(), &view).Frame();
  std::vector<OlGePoint3d> points;
  // Indices are resolved and moved by the matrix recorded with each primitive, so a node's
  // placement shows in the result. A triangle gives three points: a box has 6 faces of 2
  // triangles, hence the 36 used below.
  for (const GRxCall* call : target.Find("DrawList"))
    for (const GRxPrimitive& primitive : call->primitives)
      if (primitive.kind == GRxPrimitive::Triangles)
        for (const std::uint32_t index : primitive.indices)
          points.push_back(primitive.state->modelingMatrix * OlGePoint3d(primitive.points[index]));
  return points;
}

TEST(TGxBodyDLNode, ALoadedNodeShowsTheSameWithoutTheModeller) {
  Document part;
  auto* node = RSe::New<TGxBodyDLNode>(part.Graphics(), mix::make_cone(part.Partition(), 1, 0.5, 2));
  node->SetMatrix(OlGeMatrix3d::translation({5, 0, 0}));
  part.SceneRoot()->AddChild(node);
  const std::vector<OlGePoint3d> shown = Show(part);
  ASSERT_GT(shown.size(), 30u);
  // The node stands at x = 5 and the cone reaches 1 to either side of its axis, so no point may
  // lie left of 4.
  EXPECT_GE(shown.front().x, 4);

  Document loaded(part.Save());
  EXPECT_EQ(Show(loaded), shown);
}

TEST(TGxBodyDLNode, ALoadedNodeThatIsFilledAnewShowsAndStoresThatAlone) {
  Document part;
  part.SceneRoot()->AddChild(RSe::New<TGxBodyDLNode>(part.Graphics(), mix::make_cone(part.Partition(), 1, 0.5, 2)));
  Document loaded(part.Save());  // never drawn
  // More than the 36 points of a box, so the cone cannot be mistaken for the box that replaces it
  // below.
  EXPECT_GT(Show(loaded).size(), 36u);

  const MIxBODY box = mix::make_box(loaded.Partition(), {1, 1, 1});
  TGxBodyDisplayList& list = *FindChild<TGxBodyDLNode>(*loaded.SceneRoot().GetTarget())->GetBodyDL();
  // The loaded cone has to go when the list gets another body; if it stayed, both counts below
  // would exceed 36.
  list.SetBody(box);
  for (const MIxFACE& face : mix::get_all_faces(box)) list.AddFace(face, nullptr, 0, false);
  Document again(loaded.Save());
  EXPECT_EQ(Show(again).size(), 36u);
  EXPECT_EQ(Show(loaded).size(), 36u);
}

class AskedNodeTest : public testing::Test {
 protected:
  using Realization = TGxRealizationContext;

  AskedNodeTest() {
    node->SetMatrix(OlGeMatrix3d::translation({5, 0, 0}));
    render.Push(node);
  }

  // The order of these members matters. The node is made in the document, and target, view, render
  // and context each take a pointer to the member before them.
  Document part;
  TGxBodyDLNode* node = RSe::New<TGxBodyDLNode>(part.Graphics(), mix::make_box(part.Partition(), {1, 1, 1}));
  GRxDisplay display{{0, 0, 400, 300}};
  GRxRecordingTarget target{&display};
  TGxGraphicsContext view{&target};
  TGxRenderContext render{&view};
  Realization context{&render};
};

// Fills on a sheet are such nodes, and nothing is shaded there.
TEST_F(AskedNodeTest, DrawsOnceWhateverTheStyles) {
  view.SetRenderStyle(TGxRenderStyle::Shaded, false);
  view.SetRenderStyle(TGxRenderStyle::HiddenLines, true);
  node->Render(&render);
  std::size_t drawn = 0;
  for (const GRxCall& call : target.calls)
    for (const GRxPrimitive& primitive : call.primitives) drawn += primitive.view->drawTo == GRxDrawTo::ColorAndDepth;
  EXPECT_EQ(drawn, 2u);  // the faces and the edges
}

TEST_F(AskedNodeTest, PlacesTheTargetOnlyForActionsThatChooseALevel) {
  for (const auto& [action, places] : {std::pair{Realization::DeleteOldCribbedLevels, false},
                                       {Realization::QueryLevel, false},
                                       {Realization::EnsureLevel, true},
                                       {Realization::Realize, true}}) {
    // Without this reset, a matrix left by the previous action would look like a placement by this
    // one. Element (0, 3) is the shift in x, which is 5 once the node's matrix is applied.
    target.SetModelingMatrix({});
    context.SetRealizeAction(action);
    node->RealizeNode(&context);
    EXPECT_EQ(target.GetModelingMatrix()(0, 3), places ? 5 : 0) << action;
    EXPECT_EQ(context.SuitsOtherPlaces(), action == Realization::Realize);
  }
}

TEST_F(AskedNodeTest, OtherKindsOfNodesFillFirstAndRedrawForOtherCaps) {
  TGxBodyDisplayList& list = *node->GetBodyDL();
  // Taken before the list is cleared, because the populate step below adds these same faces again.
  const std::vector<MIxFACE> faces = mix::get_all_faces(list.GetBody());
  list.ClearAll();
  bool capsChanged = false;
  const BodyRealizeSteps steps{.populate =
                                   [&] {
                                     // Populate may be called in every round; a list that already
                                     // has a box is left alone, so the facet count stays at 12.
                                     if (!list.GetBoundingBox().IsEmpty()) return;
                                     for (const MIxFACE& face : faces) list.AddFace(face, nullptr, 0, false);
                                   },
                               .noteCuts = [&] { return capsChanged; }};
  const auto redraws = [&] {
    // A render list left from an earlier round would otherwise count as a redraw in this one.
    context.ClearReport();
    context.SetRealizeAction(Realization::EnsureAndPopulate);
    RealizeBody(*node, *list.GetBuilder(), Realization::DisplaysBody, context, steps);
    return context.GetRenderList() > 0;
  };
  EXPECT_TRUE(redraws());
  EXPECT_EQ(list.GetBuilder()->NumberOfFacetsInLevel(context.GetActiveLOD()), 12);
  // Notes the current facet count of the active level as the one already shown. The next round
  // finds the same count and asks for no redraw, until changed caps force one.
  context.GetCompactLODMap()[context.GetActiveLOD()] = {context.GetActiveLODIncFacetCount(), true};
  EXPECT_FALSE(redraws());
  capsChanged = true;
  EXPECT_TRUE(redraws());
  EXPECT_TRUE(context.GetCapperRemoveAll());
}

TEST(TGxBodyDLNode, FacesOnAHiddenLayerDoNotShow) {
  Document part;
  const MIxBODY box = mix::make_box(part.Partition(), {1, 1, 1});
  auto* node = RSe::New<TGxBodyDLNode>(part.Graphics(), std::vector{mix::get_all_faces(box).front()});
  part.SceneRoot()->AddChild(node);
  auto* layer = RSe::New<FBxLayerStyle>(part.Graphics(), u"Hidden");
  node->SetFaceLayer(layer, 1);
  // One face of a box is two triangles, so 6 points. Hiding the layer, with no call to the node,
  // must bring the next frame down to none.
  EXPECT_EQ(Show(part).size(), 6u);
  layer->Visible(false);
  EXPECT_EQ(Show(part).size(), 0u);
}

TEST(TGxBodyDLNode, TakesNoLayerWhileItHasNoLists) {
  // The cast selects the constructor that takes a stream.
  TGxBodyDLNode node(static_cast<const RSeStream*>(nullptr));  // as for loading
  node.SetFaceLayer({}, 1);
  EXPECT_FALSE(node.GetBodyDL()->GetAttributes(BodyGroup::Faces, false));
}

TEST(TGxBodyDLNode, SeveralBodiesStandInOneList) {
  Document part;
  const std::vector<MIxBODY> bodies{mix::make_box(part.Partition(), {1, 1, 1}),
                                    mix::make_box(part.Partition(), {2, 2, 2})};
  auto* both = RSe::New<TGxVisibilityBodyDLNode>(part.Graphics(), bodies, 7);
  part.SceneRoot()->AddChild(both);
  EXPECT_EQ(Show(part).size(), 2 * 36u);
  EXPECT_EQ(both->GetNodeId(), 7u);
  EXPECT_TRUE(both->GetBodyDL()->IsConsistent());

  // An empty vector of bodies is valid input: the node has an empty box and leaves the scene at 72
  // points.
  auto* none = RSe::New<TGxVisibilityBodyDLNode>(part.Graphics(), std::vector<MIxBODY>(), 8);
  part.SceneRoot()->AddChild(none);
  EXPECT_TRUE(none->BoundingBox(nullptr).IsEmpty());
  EXPECT_EQ(Show(part).size(), 2 * 36u);
}

}  // namespace
