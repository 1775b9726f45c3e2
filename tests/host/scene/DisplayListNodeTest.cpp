/*
 * Checks nodes that hold a display list, and some relatives, in the places where a scene puts
 * them. The fixture has a segment for the nodes, a recording target and a view on it. A test
 * typically puts a node's path into a context, calls the node to render, realize, compile or
 * select, and then reads the calls of the target or the hits of the context. Some tests leave the
 * paths to a scene walk instead. The path matters throughout, because the matrix of the occurrence
 * comes from it.
 */
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxImageProvider.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/CWnd.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxSelection.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxImageNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <list>

namespace {

// Hides or shows its whole list for the occurrence, as attributes would have it.
class TranslatingNode : public TGxDisplayListNode {
  RSE_CLASS(TranslatingNode)
 public:
  TranslatingNode() = default;
  explicit TranslatingNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}
  // Counting the calls lets a test tell whether a node translated its attributes again or used
  // those of an earlier compilation.
  void OnTranslateAttributes(TGxSceneContext*, TGxDLNodePrimAttrStack* stack) override {
    ++translations;
    stack->Push(new TGxVisibilityPrimAttr(shows, 1));
  }
  bool shows = true;
  int translations = 0;
};

}  // namespace

RSE_REGISTER_TRANSIENT(TranslatingNode, TGxDisplayListNode)

namespace {

// Far enough that the unit triangle here and the one at the origin do not overlap, so a forgotten
// matrix shows.
const OlGeMatrix3d c_away = OlGeMatrix3d::translation({10, 0, 0});

class DisplayListNodeTest : public testing::Test {
 protected:
  // Looks straight down and takes in x from 0 to 11, which covers a node at the origin as well as
  // one moved by c_away.
  DisplayListNodeTest() {
    view.GetCamera().SetPositionTargetUpVector({5, 0, 5}, {5, 0, 0}, {0, 1, 0});
    view.GetCamera().Fit(BBox({0, 0, 0}, {11, 1, 1}), 1);
  }

  // A triangle in the plane z = 0 over the unit square's lower right half.
  template <class Node>
  Node* Triangle() {
    auto* node = RSe::New<Node>(&segment);
    const GRxPoint3f points[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
    const GRxVector3f normals[] = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
    const std::uint32_t indices[] = {0, 1, 2};
    TGxDisplayListBuilder::GenItemMesh(node->GetDisplayList(), points, indices, normals);
    return node;
  }

  // The occurrence of a node below an instance that stands ten to the right.
  TGxScenePath Away(TGxSceneNode* node) {
    // The instance goes in before the node: a path runs from the top down, and the matrix of the
    // instance applies to what follows it.
    TGxScenePath path;
    path.Push(RSe::New<TGxInstanceNode>(&segment, c_away, node));
    path.Push(node);
    return path;
  }

  // The order matters: the view takes the address of the target, so the target must be built
  // before it and destroyed after it.
  RSeSegment segment{nullptr, u"Graphics"};
  GRxRecordingTarget target;
  TGxGraphicsContext view{&target};
};

TEST_F(DisplayListNodeTest, DrawsUnderTheMatrixOfTheOccurrence) {
  auto* node = Triangle<TGxDisplayListNode>();
  TGxRenderContext context(&view);
  context.Path(Away(node));
  node->Render(&context);

  const auto drawn = target.Find("DrawIndexedMesh");
  ASSERT_EQ(drawn.size(), 1u);
  EXPECT_EQ(drawn[0]->state->modelingMatrix, c_away);
  // Rendering must leave the target as it found it, with the matrix back at identity and no push
  // still open.
  EXPECT_EQ(target.GetModelingMatrix(), OlGeMatrix3d::kIdentity);
  EXPECT_EQ(target.PushDepth(), 0);
}

TEST_F(DisplayListNodeTest, RealizesIntoARenderList) {
  auto* node = Triangle<TGxDisplayListNode>();
  TGxRenderContext context(&view);
  context.Path(Away(node));
  TGxRealizationContext realization(&context);
  realization.SetRealizeAction(TGxRealizationContext::EnsureAndPopulate);
  node->RealizeNode(&realization);
  // This action makes no list for such a node, so the number remains -1. The list comes with the
  // next action, Realize.
  EXPECT_EQ(realization.GetRenderList(), -1);

  realization.SetRealizeAction(TGxRealizationContext::Realize);
  node->RealizeNode(&realization);
  const auto* list = target.FindList(realization.GetRenderList());
  ASSERT_TRUE(list);
  EXPECT_EQ(list->size(), 1u);
  // The style must be off again once the list is complete.
  EXPECT_FALSE(view.IsRenderStyleOn(TGxRenderStyle::RecordingList));
}

TEST_F(DisplayListNodeTest, IsBoundedInItsOwnFrameOrInTheWorld) {
  auto* node = Triangle<TGxDisplayListNode>();
  // Without a context the box is in the node's own frame. With the path it is in the world, so its
  // maximum moves from 1 to 11.
  EXPECT_EQ(node->BoundingBox(nullptr).max, OlGePoint3d(1, 1, 0));
  TGxSceneContext context(&view);
  context.Path(Away(node));
  EXPECT_EQ(node->BoundingBox(&context).max, OlGePoint3d(11, 1, 0));
  node->ClearDisplayList();
  // With nothing in the list the box must be empty, and not a point where the instance stands.
  EXPECT_TRUE(node->BoundingBox(&context).IsEmpty());
}

TEST_F(DisplayListNodeTest, PicksWhereItStands) {
  const struct {
    OlGePoint3d from;
    // Ten less in x gives (0.8, 0.2), inside the triangle below its diagonal, and (0.2, 0.8),
    // above it. The third pick aims where the node would be without its instance.
    bool hits;
  } picks[] = {{{10.8, 0.2, 5}, true}, {{10.2, 0.8, 5}, false}, {{0.8, 0.2, 5}, false}};
  // A node with a spatial index must give the same answers as a plain one.
  for (TGxDisplayListNode* node :
       std::initializer_list<TGxDisplayListNode*>{Triangle<TGxDisplayListNode>(), Triangle<TGxSpatialDLNode>()}) {
    const TGxScenePath path = Away(node);
    for (const auto& pick : picks) {
      SCOPED_TRACE(testing::Message() << pick.from.x << ' ' << pick.from.y);
      TGxSelectionContextBase context(&view);
      context.PickPoint(pick.from);
      context.PickDirection({0, 0, -1});
      context.Path(path);
      node->Select(&context);
      ASSERT_EQ(context.Hits().size(), pick.hits ? 1u : 0u);
      if (!pick.hits) continue;
      EXPECT_EQ(context.Hits()[0].path, path);
      EXPECT_EQ(context.Hits()[0].selection->GetItem(), node->GetDisplayList()->GetItem(0));
      // The point is where the ray meets the plane z = 0, in the world and not in the frame of the
      // node.
      EXPECT_EQ(context.Hits()[0].selection->GetPoint(), OlGePoint3d(pick.from.x, pick.from.y, 0));
    }
  }
}

TEST_F(DisplayListNodeTest, TheWalkPicksWhatHasAConstantSizeWhereItShows) {
  auto* arrow = RSe::New<TGxDisplayListNode>(&segment);
  // The line is 0.01 long, and the attribute below shows it 50 pixels long at any zoom. By its own
  // length it would cover a hundredth of a pixel in the first view and 10 pixels in the second.
  TGxDisplayListBuilder::GenItemLine(arrow->GetDisplayList(), {0, 0, 0}, {0.01, 0, 0});
  arrow->GetDisplayList()->SetTransform(c_away);
  arrow->GetDisplayList()->PushAttribute(new TGxNonScalablePrimAttr(50, {0, 0, 0}, 0.01, 1));
  TGxSceneWalk walk(arrow, &view);
  for (const double pixel : {1.0, 0.001}) {
    view.GetCamera().SetFieldOfView(-500 * pixel, 500 * pixel, -500 * pixel, 500 * pixel);
    // The pick at 48 pixels is on the line. The one at 56 is 6 beyond its end, twice the aperture
    // of 3.
    for (const int pixels : {48, 56}) {
      TGxSelectionContextBase pick(&view);
      pick.PickPoint({10 + pixels * pixel, 0, 5});
      pick.Aperture(3 * pixel);
      walk.Select(&pick);
      EXPECT_EQ(pick.Hits().size(), pixels < 50 ? 1u : 0u) << pixel;
    }
  }
}

// Lines above each other in the view, each ten times as far away as the one before. A pixel is a thousandth of the
// distance.
TEST_F(DisplayListNodeTest, PicksFromTheEyeAreAsWideInPixelsForEveryLineOfAList) {
  auto* lines = RSe::New<TGxSpatialDLNode>(&segment);
  for (const double away : {0.1, 1.0, 10.0, 100.0}) {
    // Divided by the distance, the heights are -0.1, 0, 0.1 and 0.2, so the lines appear evenly
    // spaced although the last is at 20 and the first at -0.01.
    const double height = away * std::log10(away) / 10;
    TGxDisplayListBuilder::GenItemLine(lines->GetDisplayList(), {0, height, -away}, {away, height, -away});
  }
  GRxWorldCamera& camera = view.GetCamera();
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetPositionTargetUpVector({}, {0, 0, -1}, OlGeVector3d::kYAxis);
  camera.SetFieldOfView(-0.5, 0.5, -0.5, 0.5);
  camera.SetDepthLimits(-0.01, -1000);
  TGxSceneWalk walk(lines, &view);
  for (const int line : {-1, 0, 1, 2})
    for (const int pixels : {3, 5}) {
      TGxSelectionContextBase pick(&view);
      pick.PickPoint({});
      // The ray passes 3 or 5 thousandths of the distance above the line, and the aperture of
      // 0.004 lies between. A width that did not grow with the distance would miss the far lines
      // and take the near one too often.
      pick.PickDirection(OlGeVector3d(0.2, line * 0.1 + pixels * 0.001, -1).normalize());
      pick.Aperture(0.004);
      walk.Select(&pick);
      EXPECT_EQ(pick.Hits().size(), pixels < 4 ? 1u : 0u) << line;
    }
}

TEST_F(DisplayListNodeTest, TheSpatialIndexFollowsTheList) {
  auto* node = Triangle<TGxSpatialDLNode>();
  const auto hits = [&] {
    TGxSelectionContextBase context(&view);
    context.PickPoint({0.8, 0.2, 5});
    context.PickDirection({0, 0, -1});
    TGxScenePath path;
    path.Push(node);
    context.Path(path);
    node->Select(&context);
    return context.Hits().size();
  };
  EXPECT_EQ(hits(), 1u);
  // The item goes without any call to the node, so the node has to notice by itself that its index
  // is out of date at the next pick.
  delete node->GetDisplayList()->GetItem(0).GetTarget();  // nobody invalidates the node
  EXPECT_EQ(hits(), 0u);
  const GRxPoint3f points[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
  const std::uint32_t indices[] = {0, 1, 2};
  // An item added behind the node's back must be found as well.
  TGxDisplayListBuilder::GenItemMesh(node->GetDisplayList(), points, indices, {});
  EXPECT_EQ(hits(), 1u);
}

TEST_F(DisplayListNodeTest, CompiledAttributesSpareTranslatingAgain) {
  auto* node = Triangle<TranslatingNode>();
  node->shows = false;
  const TGxScenePath path = Away(node);
  TGxCompileContext compiling(&view);
  compiling.Path(path);
  // Compiling translates the attributes once, while the node is hidden, and keeps the result in
  // the context.
  node->Compile(&compiling);
  EXPECT_EQ(node->translations, 1);

  TGxRenderContext context(&view);
  context.Path(path);
  // With the compiled result at hand, Render must not translate again, so it still draws nothing
  // although the node would now show.
  context.SetCompiledAttribute(compiling.CompiledAttribute());
  node->shows = true;  // not known before the next compilation
  node->Render(&context);
  EXPECT_EQ(node->translations, 1);
  EXPECT_TRUE(target.Find("DrawIndexedMesh").empty());

  // Without a compiled result the node has to translate for itself, which brings the count to 2
  // and the triangle into view.
  context.SetCompiledAttribute(nullptr);
  node->Render(&context);
  EXPECT_EQ(node->translations, 2);
  EXPECT_EQ(target.Find("DrawIndexedMesh").size(), 1u);
}

TEST_F(DisplayListNodeTest, ASlicedClientGroupIsDrawnUnderItsPlanes) {
  TGxCustomGraphicsGroupDLNode node;
  const SmartPtr<TGxSceneSliceCapAttr> slice = new TGxSceneSliceCapAttr;
  slice->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  slice->SetPlane(0, OlGePlane({0.5, 0, 0}, OlGeVector3d::kXAxis));
  node.AttachAttribute(slice);
  TGxDisplayListBuilder::GenItemLine(node.GetDisplayList(), {0, 0, 0}, {1, 0, 0});
  TGxRenderContext context(&view);
  context.Push(&node);
  for (const bool allows : {true, false}) {
    node.SetAllowSlicing(allows);
    target.calls.clear();
    node.Render(&context);
    const auto drawn = target.Find("DrawLineSet");
    ASSERT_EQ(drawn.size(), 1u);
    // The line is sent once in both cases. What differs is whether the plane at x = 0.5 was active
    // at that moment, and it must be gone after Render either way.
    EXPECT_EQ(drawn[0]->view->slices.size(), allows ? 1u : 0u);
    EXPECT_EQ(target.GetActiveSlicingPlanes(), 0);
  }
}

// With what stands below it, in every panel of a frame. Elsewhere nothing of it is in the way either.
TEST_F(DisplayListNodeTest, AClientGroupShowsInItsFramesAlone) {
  auto* group = Triangle<TGxCustomGraphicsGroupDLNode>();
  group->AddChild(Triangle<TGxDisplayListNode>());
  const HWND frames[] = {AddWindow({0, 0, 9, 9}), AddWindow({0, 0, 9, 9})};
  // The members point at each other, the target at the display and the view at the target, so
  // their order counts and a panel has to stay where it was built.
  struct Panel {
    HWND window;
    GRxDisplay display{{0, 0, 9, 9}, window};
    GRxRecordingTarget target{&display};
    TGxGraphicsContext view{&target};
  } panels[] = {{AddWindow({}, frames[0])}, {AddWindow({}, frames[0])}, {AddWindow({}, frames[1])}, {nullptr}};
  // A list builds each walk in place and does not move it when more are added.
  std::list<TGxSceneWalk> walks;
  for (Panel& panel : panels) {
    panel.view.GetCamera() = view.GetCamera();
    walks.emplace_back(group, &panel.view);
  }

  const auto expectShown = [&](std::array<bool, 4> shown) {
    auto walk = walks.begin();
    for (int i = 0; i < 4; ++i, ++walk) {
      SCOPED_TRACE(i);
      panels[i].target.calls.clear();
      walk->Frame();
      // The group and its child each draw one list and each give a hit, hence 2 or nothing.
      EXPECT_EQ(panels[i].target.Find("DrawList").size(), shown[i] ? 2u : 0u);
      TGxSelectionContextBase pick(&panels[i].view);
      pick.PickPoint({0.8, 0.2, 5});
      pick.PickDirection({0, 0, -1});
      walk->Select(&pick);
      EXPECT_EQ(pick.Hits().size(), shown[i] ? 2u : 0u);
    }
  };
  expectShown({true, true, true, true});
  // The group is given frames, not panels, so both panels of the first frame show it. The panel
  // without a window belongs to no frame and drops out as soon as there is a choice.
  group->SetVisibleViews({frames[0]});
  expectShown({true, true, false, false});
  group->SetVisibleViews({frames[1]});
  expectShown({false, false, true, false});
}

TEST_F(DisplayListNodeTest, AnImageHangsFromItsUpperLeftCorner) {
  struct Provider : GRxImageProvider {
    using GRxImageProvider::GRxImageProvider;
    GRxImage* CreateImage() override {
      auto* image = new GRxImage;
      image->SetSize(2, 2);
      return image;
    }
  };
  // Overrides OnSelect to record the points that the node was picked at.
  class Image : public TGxImageNode {
   public:
    void OnSelect(TGxSelectionContextBase*, OlGePoint3d& point) override { picked.push_back(point); }
    std::vector<OlGePoint3d> picked;
  } node;
  node.SetWidth(4);
  node.SetHeight(2);
  node.SetMatrix(c_away);
  TGxScenePath path;
  path.Push(&node);
  TGxRenderContext context(&view);
  context.Path(path);
  // The matrix puts the upper left corner at (10, 0). A width of 4 and a height of 2 then reach to
  // x = 14 and y = -2.
  EXPECT_EQ(node.BoundingBox(&context).min, OlGePoint3d(10, -2, 0));
  EXPECT_EQ(node.BoundingBox(&context).max, OlGePoint3d(14, 0, 0));

  node.Render(&context);
  // Without a provider there is no picture to draw, though the node already has its bounds.
  EXPECT_TRUE(target.Find("DrawIndexedMesh").empty());
  node.SetImageProvider(new Provider(nullptr));
  node.Render(&context);
  ASSERT_EQ(target.Find("DrawIndexedMesh").size(), 1u);
  EXPECT_TRUE(target.Find("DrawIndexedMesh")[0]->state->texture);

  // The second pick is just inside the lower edge at -2. The third is above the corner, where an
  // image standing on its origin would be hit.
  for (const OlGePoint3d& from : {OlGePoint3d(13, -1, 5), OlGePoint3d(11, -1.9, 5), OlGePoint3d(11, 1, 5)}) {
    TGxSelectionContextBase pick(&view);
    pick.PickPoint(from);
    pick.PickDirection({0, 0, -1});
    pick.Path(path);
    node.Select(&pick);
  }
  EXPECT_EQ(node.picked, (std::vector<OlGePoint3d>{{13, -1, 0}, {11, -1.9, 0}}));
}

TEST_F(DisplayListNodeTest, OwnsItsListToTheEnd) {
  auto* node = Triangle<TGxDisplayListNode>();
  // The reference does not keep the list alive. It can still tell that its target went together
  // with the node.
  const RSeRef<TGxDisplayList> list = node->GetDisplayList();
  node->Destroy(false);
  EXPECT_TRUE(list.IsTargetDeleted());
}

}  // namespace
