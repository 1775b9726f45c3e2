/*
 * Checks how attributes hung on nested display lists and their items settle the state in which a
 * line is drawn. A test pushes attributes on the outer list, the inner list or the line, draws
 * through a graphics context and reads the calls that a recording target wrote down. Priority and
 * then nesting choose between attributes of one kind, while slicing planes and opacity combine.
 * The draws of one test share context and target, so a draw has to leave nothing in force behind
 * it.
 */
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxTextStyleManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "tests/support/Colors.h"

#include <gtest/gtest.h>

namespace {

// outer list > inner list > line
class PrimAttrsTest : public testing::Test {
 protected:
  PrimAttrsTest() {
    outer = RSe::New<TGxDisplayList>(segment);
    inner = RSe::New<TGxDisplayList>(segment);
    outer->Add(inner);
    line = TGxDisplayListBuilder::GenItemLine(inner, {0, 0, 0}, {1, 0, 0}).GetTarget();
  }

  static SmartPtr<TGxPrimitiveAttr> Color(const GRxColor& color, std::int32_t priority) {
    return new TGxColorMaterialPrimAttr(color, priority);
  }

  // The state under which each line was drawn.
  std::vector<std::shared_ptr<const GRxDrawState>> Drawn() {
    // Earlier calls would be counted again if they stayed. States handed out before live on,
    // because the returned vector shares their ownership.
    target.calls.clear();
    outer->Draw(&view, view.GetPrimAttrCtx());
    EXPECT_EQ(target.PushDepth(), 0);
    std::vector<std::shared_ptr<const GRxDrawState>> states;
    for (const GRxCall* call : target.Find("DrawLineSet")) states.push_back(call->state);
    return states;
  }

  // The order of the members matters: segment comes from database and view is given target, so
  // database and target are built before their users and destroyed after them.
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  GRxRecordingTarget target;
  TGxGraphicsContext view{&target};
  TGxDisplayList *outer, *inner;
  TGxDisplayListLine* line;
};

TEST_F(PrimAttrsTest, TheHighestPriorityWinsAndAmongEqualsTheInnermost) {
  // The numbers are the priorities of red on outer, green on inner and blue on the line. In {2, 1,
  // 2} red and blue tie and blue wins as the inner one; in {3, 2, 1} red wins from outside,
  // because nesting counts only between equals.
  const struct {
    std::int32_t outer, inner, own;
    GRxColor seen;
  } cases[] = {{1, 1, 1, c_blue}, {1, 2, 1, c_green}, {3, 2, 1, c_red}, {2, 1, 2, c_blue}, {2, 2, 1, c_green}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.outer << ' ' << c.inner << ' ' << c.own);
    const std::initializer_list<TGxDisplayListItem*> items{outer, inner, line};
    // The mark lets the Pop at the end of the round take back what is pushed after it, so that no
    // colour leaks into the next case.
    for (TGxDisplayListItem* item : items) item->MarkAttributes();
    outer->PushAttribute(Color(c_red, c.outer));
    inner->PushAttribute(Color(c_green, c.inner));
    line->PushAttribute(Color(c_blue, c.own));
    EXPECT_EQ(Drawn().at(0)->color, c.seen);
    for (TGxDisplayListItem* item : items) item->GetAttributes()->Pop();
  }
  EXPECT_TRUE(outer->GetAttributes()->IsEmpty());
  EXPECT_EQ(view.GetPrimAttrCtx()->Find(TGxPrimitiveAttrType::ColorMaterial), nullptr);
}

// Red with 2 beats blue with 1. The single SetColor shows that the loser is dropped beforehand,
// not set and then overwritten.
TEST_F(PrimAttrsTest, OnlyWinnersTouchTheDrawTarget) {
  outer->PushAttribute(Color(c_red, 2));
  line->PushAttribute(Color(c_blue, 1));
  Drawn();
  EXPECT_EQ(target.Find("SetColor").size(), 1u);
}

TEST_F(PrimAttrsTest, EachSetsWhatItIsAbout) {
  GRxLineStyle thick;
  thick.width = 5;
  const struct {
    TGxPrimitiveAttr* attribute;
    std::function<bool(const GRxDrawState&)> isSet;
  } cases[] = {
      {new TGxFaceCullingPrimAttr(2, 1), [](auto& s) { return s.faceCulling == 2; }},
      {new TGxDepthPriorityPrimAttr(7, 1), [](auto& s) { return s.depthPriority == 7; }},
      {new TGxDepthRangePrimAttr(0.25, 0.5, 1), [](auto& s) { return s.nearest == 0.25 && s.farthest == 0.5; }},
      {new TGxLineStylePrimAttr(thick, 1), [](auto& s) { return s.lineStyle.width == 5; }},
      {new TGxColorMaterialPrimAttr(GRxMaterial(c_green), 1),
       [](auto& s) { return s.material == GRxMaterial(c_green) && !s.isTransparent; }},
      {new TGxColorMaterialPrimAttr(GRxColor(0, 1, 0, 0.5f), 1), [](auto& s) { return s.isTransparent; }},
      {new TGxTransparencyOverridePrimAttr(0.25f, false, 1),
       [](auto& s) { return s.isTransparent && s.color.alpha == 0.25f; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.attribute->GetPrimitiveType());
    // Drops the attribute of the round before, so that the next check sees the default state. A
    // predicate that held by default would prove nothing.
    line->SetAttributes(nullptr);
    EXPECT_FALSE(c.isSet(*Drawn().at(0)));
    line->PushAttribute(c.attribute);
    EXPECT_TRUE(c.isSet(*Drawn().at(0)));
  }
}

TEST_F(PrimAttrsTest, AnOpacityImposedFromOutsideCoversColoursInside) {
  outer->PushAttribute(new TGxTransparencyOverridePrimAttr(0.5f, true, 1));
  // The opacities multiply, 0.5 * 0.5 = 0.25: the override changes the colour and does not compete
  // with it.
  line->PushAttribute(Color({1, 0, 0, 0.5f}, 1));
  EXPECT_EQ(Drawn().at(0)->color, GRxColor(1, 0, 0, 0.25f));
}

TEST_F(PrimAttrsTest, AllSlicingPlanesCut) {
  outer->PushAttribute(new TGxSlicingPlanePrimAttr({{0, 0, 0}, {1, 0, 0}}, 5));
  // A colour with priority 1 would lose against 5, but planes are gathered, so both arrive in the
  // view of the call.
  inner->PushAttribute(new TGxSlicingPlanePrimAttr({{0, 0, 0}, {0, 1, 0}}, 1));
  inner->SetTransform(OlGeMatrix3d::translation({3, 0, 0}));
  Drawn();
  const GRxDrawView& seen = *target.Find("DrawLineSet").at(0)->view;
  ASSERT_EQ(seen.slices.size(), 2u);
}

TEST_F(PrimAttrsTest, HiddenListsHideTheirItemsUnlessAnyoneKnowsBetter) {
  outer->PushAttribute(new TGxVisibilityPrimAttr(false, 1));
  EXPECT_EQ(Drawn().size(), 0u);
  // With equal priorities the innermost wins, so the line shows although its list is hidden.
  // Drawing therefore has to go down into a hidden list and decide at the item.
  line->PushAttribute(new TGxVisibilityPrimAttr(true, 1));
  EXPECT_EQ(Drawn().size(), 1u);
  outer->PushAttribute(new TGxVisibilityPrimAttr(false, 2));
  EXPECT_EQ(Drawn().size(), 0u);
}

TEST_F(PrimAttrsTest, DrawsOnceForEachPass) {
  auto passes = SmartPtr<TGxMultiPassPrimAttr>(new TGxMultiPassPrimAttr(1));
  for (const GRxColor& color : {c_red, c_green}) {
    SmartPtr<TGxPrimAttrStack> pass = new TGxPrimAttrStack;
    pass->Push(Color(color, 1));
    passes->AddPass(pass);
  }
  // This empty pass and the texture pass below must not lead to draws of their own: four passes
  // are added, yet three lines are drawn, red, green and the plain one in the line's own blue.
  passes->AddPass(new TGxPrimAttrStack);
  const SmartPtr<TGxPrimAttrStack> lostPicture = new TGxPrimAttrStack;
  lostPicture->Push(new TGxDecalTexturePrimAttr(-1, TGxTextureStyleManager::Parts, nullptr, 1));
  passes->AddPass(lostPicture);
  line->PushAttribute(Color(c_blue, 1));
  line->PushAttribute(passes);

  const auto colors = [&] {
    std::vector<GRxColor> seen;
    for (const auto& state : Drawn()) seen.push_back(state->color);
    return seen;
  };
  EXPECT_EQ(colors(), (std::vector{c_red, c_green, c_blue}));
  passes->SetMode(TGxMultiPassPrimAttr::PlainFirst);  // and no pass that has nothing to say
  EXPECT_EQ(colors(), (std::vector{c_blue, c_red, c_green}));
}

TEST_F(PrimAttrsTest, AnItemDrawnAloneLooksAsInItsList) {
  outer->PushAttribute(Color(c_red, 1));
  outer->SetTransform(OlGeMatrix3d::translation({1, 0, 0}));
  inner->SetTransform(OlGeMatrix3d::scaling(2));
  const auto whole = Drawn().at(0);
  target.calls.clear();
  line->DrawInContext(&view, nullptr);
  const auto alone = target.Find("DrawLineSet").at(0)->state;
  EXPECT_EQ(alone->color, c_red);
  EXPECT_EQ(alone->modelingMatrix, whole->modelingMatrix);
  // The inner transform applies first: 1 is scaled to 2 and then moved to 3. The other order would
  // give 4.
  EXPECT_EQ(alone->modelingMatrix * OlGePoint3d(1, 0, 0), OlGePoint3d(3, 0, 0));
  EXPECT_EQ(target.PushDepth(), 0);
}

TEST_F(PrimAttrsTest, NodesSayMoreAboutSomeItemsOrAll) {
  auto other = TGxDisplayListBuilder::GenItemLine(outer, {0, 0, 0}, {0, 1, 0});
  TGxDLNodePrimAttrStack node;
  const SmartPtr<TGxPrimitiveAttr> green = Color(c_green, 2);
  node.Push(Color(c_red, 1));
  node.Push(green, line);
  const auto colors = [&] {
    // The scope brings the attributes of the node into force, so it has to stand before Draw; they
    // reach the context by no other way.
    const TGxPrimAttrCtx::NodeScope scope(*view.GetPrimAttrCtx(), &target, &node);
    target.calls.clear();
    outer->Draw(&view, nullptr);
    std::vector<GRxColor> seen;
    for (const GRxCall* call : target.Find("DrawLineSet")) seen.push_back(call->state->color);
    return seen;
  };
  EXPECT_EQ(colors(), (std::vector{c_green, c_red}));

  node.ResetItem(green, other);  // moves the entry
  EXPECT_EQ(node.Size(), 2);
  EXPECT_EQ(colors(), (std::vector{c_red, c_green}));

  // Gives back the removed entry, and null once the item has none. Both lines then fall back to
  // the red pushed for no particular item.
  EXPECT_EQ(node.ClearItem(other).get(), green.get());
  EXPECT_FALSE(node.ClearItem(other));
  EXPECT_EQ(colors(), (std::vector{c_red, c_red}));
  node.ResetItem(green, line);  // comes back
  EXPECT_EQ(colors(), (std::vector{c_green, c_red}));
}

TEST_F(PrimAttrsTest, EqualityIsAboutValuesNotPriorities) {
  SmartPtr<TGxPrimitiveAttr> a = new TGxDepthRangePrimAttr(0, 0.5, 1), b = new TGxDepthRangePrimAttr(0, 0.5, 9);
  SmartPtr<TGxPrimitiveAttr> c = new TGxDepthRangePrimAttr(0.1, 0.5, 1);
  SmartPtr<TGxPrimitiveAttr> red = Color(c_red, 1), alsoRed = Color(c_red, 2), blue = Color(c_blue, 1);
  SmartPtr<TGxPrimitiveAttr> fromScheme = new TGxColorSchemeColorMaterialPrimAttr(c_red, 0, 1);
  EXPECT_TRUE(*a == *b);
  EXPECT_FALSE(*a == *c);
  EXPECT_TRUE(*red == *alsoRed);
  EXPECT_FALSE(*red == *blue);
  EXPECT_FALSE(*red == *fromScheme);
  EXPECT_FALSE(*red == *a);
}

TEST_F(PrimAttrsTest, KeepsItsSizeOnTheScreen) {
  line->PushAttribute(new TGxNonScalablePrimAttr(50, {0, 0, 0}, 1, 1));
  for (const std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    for (const double distance : {10.0, 500.0}) {
      GRxWorldCamera camera;
      camera.SetProjectionType(projection);
      camera.SetPositionTargetUpVector({0, 0, distance}, {0, 0, 0}, {0, 1, 0});
      // The view grows with the distance, from 20 units across at 10 to 1000 at 500, so without
      // the attribute the line would shrink fiftyfold on the screen.
      camera.SetFieldOfView(-distance, distance, -distance, distance);
      camera.SetDepthLimits(-distance / 2, -distance * 2);
      target.SetCamera(camera);
      const OlGeMatrix3d placed = Drawn().at(0)->modelingMatrix;
      const OlGePoint2d from = target.WorldToDevice(placed * line->GetStart());
      const OlGePoint2d to = target.WorldToDevice(placed * line->GetEnd());
      EXPECT_NEAR(to.x - from.x, 50, 1e-6) << projection << ' ' << distance;
    }
  }
}

TEST_F(PrimAttrsTest, AListOfConstantSizeStaysWhereItsTransformPutsIt) {
  inner->SetTransform(OlGeMatrix3d::translation({7, 0, 0}));
  inner->PushAttribute(new TGxNonScalablePrimAttr(50, {0, 0, 0}, 1, 1));
  target.SetCamera(GRxWorldCamera(100, 100));  // ten pixels a unit
  const OlGeMatrix3d placed = Drawn().at(0)->modelingMatrix;
  EXPECT_EQ(placed * line->GetStart(), OlGePoint3d(7, 0, 0));
  // 50 pixels at ten pixels a unit are 5 units, and 7 + 5 = 12.
  EXPECT_EQ(placed * line->GetEnd(), OlGePoint3d(12, 0, 0));
  // The box is asked for without a view, so it holds just the fixed point, moved from 0 to 7, and
  // no end at 8 or 12.
  EXPECT_EQ(outer->BoundingBox().max, OlGePoint3d(7, 0, 0));
}

TEST_F(PrimAttrsTest, TextIsBoundedInTheStyleThatAListAboveGivesIt) {
  auto* styles = RSe::New<TGxTextStyleManager>(segment);
  GRxTextStyleTemplate large;
  large.height = 10;
  styles->AddStyle(77, large);
  auto* text = RSe::New<TGxDisplayListText>(segment, u"H", OlGePoint3d(), OlGeVector3d::kXAxis);
  text->SetTextStyle(77);
  inner->Add(text);
  outer->PushAttribute(new TGxTextStyleManagerPrimAttr(styles, 0));
  // The line lies flat at y = 0, so the height can come from the text alone, and only if style 77
  // is found through the manager on outer.
  EXPECT_GE(outer->BoundingBox().max.y, 10);
}

}  // namespace
