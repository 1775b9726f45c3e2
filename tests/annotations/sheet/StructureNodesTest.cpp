/*
 * Checks how the nodes of a sheet draw, realize, pick, measure and clone themselves, and when an
 * optimised copy stands in for their display list. Many tests put lines of known height into a
 * node, render it and read heights, colours and draw states back from the primitives. A struct
 * derived from a node class's Extra answers that class's hooks just by being declared, so it has
 * to come before the calls it should answer.
 */
#include "annotations/sheet/StructureNodes.h"

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/DLxSectionViewCutterNode.h"
#include "annotations/sheet/DLxTextStyleManager.h"
#include "annotations/sheet/DLxViewNode.h"
#include "annotations/sheet/SketchRegionNodes.h"
#include "annotations/sheet/WithheldItems.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxXMLContext.h"
#include "host/utility/UTxUtil.h"
#include "tests/annotations/SheetFixture.h"
#include "tests/support/Colors.h"

namespace {

using Heights = std::vector<double>;
using StructureTest = SheetTest;

// --- What all have in common -----------------------------------------------------------------------------------------

TEST_F(StructureTest, EachClassDrawsInItsPassesAndRealizesInItsWay) {
  // The passes are a bit mask: a node draws its one line exactly in those whose bit is set. With 1
  // | 2 a view draws in passes 1 and 2 and stays silent in the other eight up to 512.
  const struct {
    DLxAnnotationInstanceNode& node;
    std::uint32_t passes;
    bool rendersEveryFrame;  // unless 2D graphics are retained
  } cases[] = {{Bare<DLxViewNode>(), 1 | 2, false},
               {Bare<DLxDraftViewNode>(), 32, false},
               {Bare<DLxSketchNode>(), 32, true},
               {Bare<DLxDefDrawBorderNode>(), 32, true},
               {Bare<DLxTitleBlockNode>(), 32, true},
               {Bare<DLxDetailViewCalloutNode>(), 32, false},
               {Bare<DLxSectionViewCutterNode>(), 32, false},
               {Bare<DLxPartListNode>(), 32, false},
               {Bare<DLxCrossHatchNode>(), 128, false},
               {*New<DLxSketchRegionHatchNode>(nullptr, c_red), 16, false}};
  for (const auto& [node, passes, rendersEveryFrame] : cases) {
    SCOPED_TRACE(ToUtf8(node.GetMeta()->Name()));
    AddLine(node.GetDisplayList(), 1);
    for (std::uint32_t pass = 1; pass <= 512; pass <<= 1) {
      OnlyPass(pass);
      EXPECT_EQ(Render(node).size(), passes & pass ? 1u : 0u) << pass;
    }
    OnlyPass(passes);
    const GRxDrawState state = *Render(node).at(0).state;
    // The expected depths are rounded to float first, because the double 0.051 does not equal the
    // float 0.051 widened to double.
    EXPECT_EQ(std::pair(state.nearest, state.farthest), std::pair(double{0.051f}, double{0.2f}));

    for (const bool isRetained : {false, true}) {
      preferences.SetUse2DRetained(isRetained);
      TGxRenderContext render(&graphics);
      TGxRealizationContext realization(&render);
      realization.SetRealizeAction(TGxRealizationContext::Realize);
      node.RealizeNode(&realization);
      // With retained 2D graphics each of the nodes must get a render list. Without them it
      // depends on the class: a view still gets one, a sketch does not.
      EXPECT_EQ(realization.GetRenderList() > 0, isRetained || !rendersEveryFrame);
    }
  }
}

TEST_F(StructureTest, WithoutItsModelObjectOnlyAViewDraws) {
  const auto draws = [&]<class Node>() {
    // The node holds a line but refers to no model object. Its box must be empty in all three
    // classes, even in the view, which still draws the line.
    auto* node = New<Node>(RSeRef<typename Node::ModelClass>());
    AddLine(node->GetDisplayList(), 1);
    EXPECT_TRUE(BoxOf(*node).IsEmpty());
    return !Render(*node).empty();
  };
  EXPECT_TRUE(draws.operator()<DLxViewNode>());
  EXPECT_FALSE(draws.operator()<DLxDraftViewNode>());
  EXPECT_FALSE(draws.operator()<DLxCrossHatchNode>());
}

TEST_F(StructureTest, AHiddenNodeKeepsItsBoxAndWithoutAContextTheHookAnswers) {
  struct : DLxAnnotationInstanceNode::Extra {
    BBox BoundingBox() override { return {P(7, 7), P(8, 8)}; }
    WString GetOnk(RSeRef<DLxAnnotationInstance>) override { return u"key"; }
  } hook;
  auto& sketch = Bare<DLxSketchNode>();
  AddLine(sketch.GetDisplayList(), 1);
  sketch.SetTransform(OlGeMatrix3d::translation({0, 2, 0}));
  EXPECT_TRUE(IsPicked(sketch, P(0.5, 3)));

  // Hiding stops drawing and picking but not measuring: the line at height 1, moved up by 2, still
  // gives a box that ends at (1, 3). Without a scene context the hook's box is the answer instead.
  sketch.SetVisibility(false);
  EXPECT_TRUE(Render(sketch).empty());
  EXPECT_FALSE(IsPicked(sketch, P(0.5, 3)));
  EXPECT_EQ(BoxOf(sketch).max, P(1, 3));
  EXPECT_EQ(sketch.BoundingBox(nullptr).min, P(7, 7));

  TGxXMLContext xml;
  sketch.AddToXML(&xml);
  EXPECT_EQ(*xml.Root().children.at(0)->Attribute(u"type"), u"DLxAnnotationInstanceNode");
  EXPECT_EQ(*xml.Root().children.at(0)->Attribute(u"objectnamekey"), u"key");
}

TEST_F(StructureTest, EachLevelOfAClassIsSetUpAfterItsBase) {
  // Static, since the member functions of a local struct cannot use the test's automatic
  // variables. It outlives a run of the test and is therefore cleared below.
  static std::string log;
  struct : DLxAnnotationInstanceNode::Extra {
    void OnInitialize(DLxAnnotationInstanceNode*, RSeRef<RSeIDed>) override { log += "filled "; }
    void OnTerminate(DLxAnnotationInstanceNode* node, RSeRef<DLxAnnotationInstance>) override {
      log += ToUtf8(node->GetMeta()->Name());
    }
  } base;
  struct : DLxSketchNode::Extra {
    void SetSelector(DLxSketchNode*) override { log += "sketch "; }
  } sketch;
  struct : DLxDrawBorderNode::Extra {
    void SetSelector(DLxDrawBorderNode* node) override { log += node->Logical().HasTarget() ? "border " : "? "; }
  } border;
  struct : DLxDefDrawBorderNode::Extra {
    void SetSelector(DLxDefDrawBorderNode*) override { log += "default "; }
  } defaultBorder;

  log.clear();
  auto& node = Bare<DLxDefDrawBorderNode>();
  // Taking the text out leaves the log empty, so the clone has to produce the whole sequence, from
  // the base to the most derived class, by itself.
  EXPECT_EQ(std::exchange(log, {}), "filled sketch border default ");
  auto& clone = CloneOf(node);
  EXPECT_EQ(std::exchange(log, {}), "filled sketch border default ");
  clone.Destroy(false);
  EXPECT_EQ(log, "DLxDefDrawBorderNode");
}

TEST_F(StructureTest, ClonesOfViewsAndHatchesAreHandedToTheApplication) {
  static std::vector<TGxSceneNode*> added;
  struct : DLxViewNode::Extra {
    void AddToScene(DLxViewNode* node) override { added.push_back(node); }
  } views;
  struct : DLxDraftViewNode::Extra {
    void AddToScene(DLxDraftViewNode* node) override { added.push_back(node); }
  } draftViews;
  struct : DLxCrossHatchNode::Extra {
    void AddToScene(DLxCrossHatchNode* node) override { added.push_back(node); }
  } hatches;
  for (DLxAnnotationInstanceNode* node : std::initializer_list<DLxAnnotationInstanceNode*>{
           &Bare<DLxViewNode>(), &Bare<DLxDraftViewNode>(), &Bare<DLxCrossHatchNode>()}) {
    // Drops what was reported before, so that the clone must be the one entry afterwards. It takes
    // over the matrix but not the optimised copy, and still draws its line.
    added.clear();
    node->SetTransform(OlGeMatrix3d::scaling(2));
    AddLine(node->GetDisplayList(), 1);
    Render(*node);
    auto& clone = CloneOf(*node);
    EXPECT_EQ(added, std::vector<TGxSceneNode*>{&clone});
    EXPECT_EQ(clone.Matrix(nullptr).scale(), 2);
    EXPECT_FALSE(clone.GetOptimizedDL().HasTarget());
    EXPECT_EQ(Render(clone).size(), 1u);
  }
}

// --- The optimised copy ----------------------------------------------------------------------------------------------

TEST_F(StructureTest, TheCopyIsDrawnOnTheScreenFromTheSecondTimeUntilTheNodeIsInvalidated) {
  auto& sketch = Bare<DLxSketchNode>();
  const RSeRef<TGxDisplayList> own = sketch.GetDisplayList();
  for (const double y : {1, 2, 3}) AddLine(own, y);

  EXPECT_EQ(Render(sketch).size(), 3u);
  // The first rendering drew the three lines one by one and left a copy behind, which now draws
  // them as one merged primitive. A device that pushes views gets the node's own list again, hence
  // three below.
  EXPECT_EQ(Render(sketch).size(), 1u);
  EXPECT_EQ(sketch.GetDisplayList(), own);
  display.SetKind(GRxDevice::PushesViews);
  EXPECT_EQ(Render(sketch).size(), 3u);
  display.SetKind(GRxDevice::Default);

  const RSeRef<TGxDisplayList> copy = sketch.GetOptimizedDL();
  AddLine(own, 4);
  // Invalidate deletes the copy, which lacks the new line. The next rendering draws the node's own
  // list and makes a new copy, so the heights are read from the one after it, when that copy is in
  // use.
  sketch.Invalidate(false, TGxSceneNode::Geometry);
  EXPECT_TRUE(copy.IsTargetDeleted());
  Render(sketch);
  EXPECT_EQ(HeightsOf(Render(sketch)), (Heights{1, 2, 3, 4}));
  EXPECT_TRUE(IsPicked(sketch, P(0.5, 4)));
}

TEST_F(StructureTest, InvalidatingWhileTheCopyIsDrawnDoesNothing) {
  struct Restless : DLxSheetInstanceNode::Extra {
    GRxColor GetSheetColor(DLxSheetInstanceNode* node) override {
      // This runs in the middle of drawing the sheet. If the call were obeyed here, the copy would
      // be deleted while it is being drawn.
      node->Invalidate(false, TGxSceneNode::Color);
      return c_red;
    }
  } hook;
  Render(drawing.SheetNode());
  const RSeRef<TGxDisplayList> copy = drawing.SheetNode().GetOptimizedDL();
  Render(drawing.SheetNode());
  EXPECT_TRUE(copy.HasTarget());
}

TEST_F(StructureTest, TheUsersSettingsAreReadOnceForEachFamily) {
  static constexpr std::int32_t passes[] = {0};
  auto& settings = machine.preferences[UTxUtil::GetSystemPreferencesKeyString()];
  GRxDevice printer;
  printer.SetKind(GRxDevice::BlackLines);
  const struct {
    bool enabled, allDevices, servesScreen, servesPrinter;
  } cases[] = {{true, false, true, false}, {true, true, true, true}, {false, true, false, false}};
  for (const auto& [enabled, allDevices, servesScreen, servesPrinter] : cases) {
    settings = {{u"EnableOptimizedDisplayLists", enabled}, {u"UseOptimizedDLForAllDeviceOutput", allDevices}};
    OptimizingRules rules(passes);
    OptimizedList copy;
    copy.MakeIfMissing(New<TGxDisplayList>(), rules);
    EXPECT_EQ(copy.Get().HasTarget(), enabled);
    EXPECT_EQ(copy.Serves(&display, rules), servesScreen);
    // Turned round after the rules have been used. In the second case both settings become false,
    // yet the printer is still served, so the rules must go by what they read the first time.
    for (auto& [name, value] : settings) value = !value;
    EXPECT_EQ(copy.Serves(&printer, rules), servesPrinter);
  }
}

// --- Sketches --------------------------------------------------------------------------------------------------------

TEST_F(StructureTest, ConstructionItemsAreNeverPrintedAndNeverMissingFromTheScreen) {
  // Printing takes the construction items out and puts them back. It is tried before and after the
  // screen has been drawn, as an optimised copy made without those items would leave them missing
  // from the screen.
  for (const bool printsFirst : {true, false}) {
    auto& sketch = Bare<DLxSketchNode>();
    TGxDisplayList* nested = AddList(sketch.GetDisplayList());
    AddLine(nested, 1, SheetItemId::Construction);
    AddLine(nested, 2, 7);
    AddLine(sketch.GetDisplayList(), 3, SheetItemId::Construction);
    AddLine(sketch.GetDisplayList(), 4, 7);
    const auto shown = [&](std::uint32_t state) {
      display.GetState()->value = state;
      Heights heights = HeightsOf(Render(sketch));
      std::ranges::sort(heights);
      return heights;
    };
    if (!printsFirst) shown(0);
    EXPECT_EQ(shown(1), (Heights{2, 4}));
    EXPECT_EQ(shown(0), (Heights{1, 2, 3, 4}));
    EXPECT_EQ(shown(0), (Heights{1, 2, 3, 4}));
    // In a plain list the items come back at the end: the construction line was at index 0 of the
    // nested list and is now at 1. The heights are sorted above because of such changes of order.
    EXPECT_EQ(nested->GetItem(1)->GetId(), SheetItemId::Construction);
    EXPECT_TRUE(sketch.GetDisplayList()->IsConsistent());
    EXPECT_TRUE(IsPicked(sketch, P(0.5, 1)));
  }
}

TEST_F(StructureTest, WithheldItemsKeepTheirCaseAndTheirOwner) {
  auto* cases = New<TGxDisplayListSwitch>();
  TGxDisplayList *owner = New<TGxDisplayList>(), *borrower = AddList(cases);
  TGxDisplayListItem* second = AddLine(cases, 1, SheetItemId::Construction);
  AddLine(cases, 2);
  TGxDisplayListItem* remote = AddLine(owner, 3, SheetItemId::Construction);
  borrower->AddRemoteItem(remote);
  {
    // The end of this block destroys the object, which puts back what it took. In a switch the
    // index of an item is its case, so the line at index 1 has to return there and not to the end.
    WithheldItems construction;
    construction.TakeFrom(*cases);
    EXPECT_FALSE(cases->FindItem(SheetItemId::Construction, -1).HasTarget());
  }
  EXPECT_EQ(cases->GetItem(1).GetTarget(), second);
  EXPECT_EQ(borrower->GetItem(0).GetTarget(), remote);
  // The borrower merely refers to this line. Taking it out and putting it back must not make the
  // borrower its parent.
  EXPECT_EQ(remote->GetParent().GetTarget(), owner);
}

TEST_F(StructureTest, ASketchDestroysItsChildrenWithTheirs) {
  auto& sketch = Bare<DLxSketchNode>();
  const RSeRef<TGxGroupNode> child = New<TGxGroupNode>(), grandchild = New<TGxGroupNode>(), gone = New<TGxGroupNode>();
  child->AddChild(grandchild);
  sketch.AddChild(gone);
  sketch.AddChild(child);
  // Deleted without telling the sketch, so DestroyAllChildren has to cope with a child that is
  // already gone and still reach the others.
  delete gone.GetTarget();
  sketch.DestroyAllChildren();
  EXPECT_TRUE(sketch.GetChildren().empty());
  EXPECT_TRUE(grandchild.IsTargetDeleted());
}

TEST_F(StructureTest, TheBoxOfATitleBlocksGeometryLeavesOutItsTexts) {
  auto* list = New<TGxDisplayList>();
  list->Add(New<TGxDisplayListText>(u"far away", P(50, 50), OlGeVector3d::kXAxis));
  // A list that holds nothing but text leaves the box as it was. Once there are lines the box is
  // replaced, not extended: (0, 1) to (1, 3) includes neither the old corner nor the text at (50,
  // 50).
  BBox box(P(-9, -9), P(-8, -8));
  DLxTitleBlockNode::GetGeomBoundingBox(list, box);
  EXPECT_EQ(box.min, P(-9, -9));
  AddLine(list, 1), AddList(list), AddLine(list, 3);
  DLxTitleBlockNode::GetGeomBoundingBox(list, box);
  EXPECT_EQ(std::pair(box.min, box.max), std::pair(P(0, 1), P(1, 3)));
}

TEST_F(StructureTest, ACuttingLineFollowsItsSketchAlsoAfterLoading) {
  auto& path = drawing.Add<sheet::Sketch>(sheet::Curves().Add(Layer::Construction, Figure().Line(P(5, 1), P(5, 9))));
  drawing.Add<sheet::Cutter>({&path, u"A"});
  Drawing loaded(drawing.Save());
  for (Drawing* each : {&drawing, &loaded}) {
    sheet::Sketch* sketch = each->Items<sheet::Sketch>()[0];
    auto& cutter = NodeOf<DLxSectionViewCutterNode>(*each->Items<sheet::Cutter>()[0]);
    const double before = BoxOf(cutter).max.y;
    const auto lengthen = [](sheet::Curves& content) { content.curves[0].points[1].y += 3; };
    sketch->Edit(lengthen);
    EXPECT_NEAR(BoxOf(cutter).max.y, before + 3, 1e-5);
    // Without its sketch the cutter stops following: the path grows by another 3, while the box
    // stays at 3 above its first height. The same must hold in the loaded drawing, where the
    // cutter had to find its sketch again.
    cutter.SetSketchInstance({});
    sketch->Edit(lengthen);
    EXPECT_NEAR(BoxOf(cutter).max.y, before + 3, 1e-5);
    cutter.Destroy(false);
    sketch->Refresh();  // nobody listens any more
  }
}

// --- Filled and hatched regions --------------------------------------------------------------------------------------

class RegionTest : public SheetTest {
 protected:
  DLxSketchRegionFillNode& fill =
      NodeOf<DLxSketchRegionFillNode>(drawing.Add<sheet::RegionFill>({{{0, 0}, {2, 0}, {2, 1}, {0, 1}}, c_red}));
};

TEST_F(RegionTest, AFillDrawsTheFaceThatLooksUpBehindTheLinesOfTheSheet) {
  fill.SetSketchOrig(P(3, 4, 5));
  fill.SetScale(2);
  for (const bool viewsInFront : {false, true}) {
    preferences.SetDrawViewFrontOfFilledRegion(viewsInFront);
    const std::vector<GRxPrimitive> drawn = Render(fill);
    ASSERT_EQ(drawn.size(), 1u);
    // Six indices make two triangles, which is one face of the rectangle; a second face would need
    // six more.
    EXPECT_EQ(drawn[0].indices.size(), 6u);
    EXPECT_EQ(drawn[0].state->color, c_red);
    // The scale comes before the origin: (1, 1) becomes (3 + 2 * 1, 4 + 2 * 1). The origin's z of
    // 5 is not used, and the fill lies at -1.
    EXPECT_EQ(drawn[0].state->modelingMatrix * P(1, 1), P(5, 6, -1));
    EXPECT_EQ(drawn[0].state->nearest, viewsInFront ? 0.42f : 0.051f);
    EXPECT_EQ(target.Find("UnApplyLogicalContext").size(), 1u);
  }
  fill.SetColor(c_green);
  EXPECT_EQ(Render(fill).at(0).state->color, c_green);
  EXPECT_EQ(Render(CloneOf(fill)).at(0).state->color, c_green);
  OnlyPass(~std::uint32_t{PrintRegionFills});
  EXPECT_TRUE(Render(fill).empty());
}

TEST_F(RegionTest, AFillIsPickedOnlyThroughASelectorAndRemembersItsBox) {
  EXPECT_TRUE(IsPicked(fill, P(1.5, 0.5)));
  EXPECT_FALSE(IsPicked(fill, P(2.5, 0.5)));
  fill.SetSelector(fill.GetSelector());
  fill.SetSelector(nullptr);
  EXPECT_FALSE(IsPicked(fill, P(1.5, 0.5)));

  const BBox box = BoxOf(fill);
  EXPECT_NEAR(box.max.x, 2, 0.01);
  // The emptied body has nothing left to measure, so the equal box must be the one remembered from
  // the call before.
  fill.GetBodyDL()->ClearAll();
  EXPECT_EQ(BoxOf(fill).max, box.max);
}

TEST_F(RegionTest, RealizingAFillLeavesSimplifiedLevelsAllowedOnEveryWay) {
  TGxRenderContext render(&graphics);
  Enter(render, fill);
  TGxRealizationContext realization(&render);
  const auto records = [&](TGxRealizationContext::ERealizeAction action) {
    realization.SetRealizeAction(action);
    Drawn([&] { fill.RealizeNode(&realization); });
    // RealizeNode is led through different ways out, and each has to leave this flag on for
    // whatever uses the same graphics next.
    EXPECT_TRUE(graphics.GetOkToUseGiftWrapped());
    return !target.Find("BeginList").empty();
  };
  EXPECT_FALSE(records(TGxRealizationContext::DeleteOldCribbedLevels));
  EXPECT_TRUE(records(TGxRealizationContext::EnsureAndPopulate));
  realization.GetCompactLODMap()[realization.GetActiveLOD()].isComplete = true;
  EXPECT_FALSE(records(TGxRealizationContext::EnsureAndPopulate));
  OnlyPass(PrintEmblems);
  EXPECT_FALSE(records(TGxRealizationContext::Realize));
  // In a pass that is not its own the fill records nothing and also changes the action, so the
  // Realize set before does not survive the call.
  EXPECT_EQ(realization.GetRealizeAction(), TGxRealizationContext::Nothing);
}

TEST_F(RegionTest, AHatchMovesItsPatternAndNotItself) {
  auto& hatch = *New<DLxSketchRegionHatchNode>(New<DLxSketchRegionInstance>(), c_green);
  AddLine(hatch.GetDisplayList(), 1);
  Render(hatch);
  hatch.SetScale(2);
  hatch.SetSketchOrig(P(3, 0, 9));
  const GRxDrawState state = *Render(hatch).at(0).state;
  EXPECT_EQ(state.color, c_green);
  // The point (1, 1) becomes (3 + 2 * 1, 0 + 2 * 1), and the origin's z of 9 is dropped. The
  // node's own matrix stays the identity, since the move belongs to the pattern alone.
  EXPECT_EQ(state.modelingMatrix * P(1, 1), P(5, 2));
  EXPECT_EQ(hatch.Matrix(nullptr), OlGeMatrix3d::kIdentity);
  EXPECT_EQ(BoxOf(hatch).max, P(5, 2));
  // Declaring a plain Extra puts the default answers in force. They transform the box once more:
  // (5, 2) becomes (3 + 2 * 5, 0 + 2 * 2), which is (13, 4).
  const DLxSketchRegionHatchNode::Extra defaults;
  EXPECT_EQ(BoxOf(hatch).max, P(13, 4));
}

// --- Views -----------------------------------------------------------------------------------------------------------

TEST_F(StructureTest, AHighlightedBorderStaysVisibleOnlyOnADraftView) {
  static RSeRef<TGxDisplayListItem> border;
  struct : DLxViewNode::Extra {
    RSeRef<TGxDisplayListItem> GetBorderDisplay(DLxViewNode*) override { return border; }
  } views;
  struct : DLxDraftViewNode::Extra {
    RSeRef<TGxDisplayListItem> GetBorderDisplay(DLxDraftViewNode*) override { return border; }
  } draftViews;
  drawing.SceneDoc().GetPreSelectionSet()->SetColor(c_red);
  const auto tryOn = [&](auto& view, std::int32_t priority, bool stays) {
    view.SetTransform(OlGeMatrix3d::scaling(2));
    border = {};
    EXPECT_TRUE(Drawn([&] { view.DrawViewBorder(&graphics, true, true); }).empty());
    border = AddLine(view.GetDisplayList(), 1);
    const auto visibility = [] { return border->FindAttribute(TGxPrimitiveAttrType::Visibility); };

    EXPECT_EQ(Drawn([&] { view.DrawViewBorder(&graphics, false, false); }).at(0).state->color, GRxColor(1, 1, 1, 1));
    // The border has just been drawn, yet its item is left hidden. The highlighted call below
    // changes this same attribute instead of stacking a second one.
    EXPECT_FALSE(visibility()->ShowsItem());
    const GRxDrawState state = *Drawn([&] { view.DrawViewBorder(&graphics, true, true); }).at(0).state;
    EXPECT_EQ(state.color, c_red);
    EXPECT_EQ(state.modelingMatrix.scale(), 2);
    EXPECT_EQ(visibility()->ShowsItem(), stays);
    EXPECT_EQ(visibility()->GetPriority(), priority);
    EXPECT_EQ(border->GetAttributes()->Size(), 1);
  };
  tryOn(Bare<DLxViewNode>(), 4, false);
  tryOn(Bare<DLxDraftViewNode>(), 1, true);
}

TEST_F(StructureTest, AViewHighlightsOneItemOfAnEdgeOrAllThatAreVisible) {
  static std::vector<RSeRef<TGxDisplayListItem>> items;
  struct : DLxViewNode::Extra {
    void GetEdgeItems(DLxViewNode*, DLxEdgeProxy*, std::vector<RSeRef<TGxDisplayListItem>>* found) override {
      *found = items;
    }
  } hook;
  auto& view = Bare<DLxViewNode>();
  TGxDisplayList &outline = AddLayerList(*view.GetDisplayList().GetTarget(), Layer::Outline),
                 &hidden = AddLayerList(*view.GetDisplayList().GetTarget(), Layer::Hidden);
  drawing.ShowLayer(Layer::Hidden, false);
  items = {AddLine(AddList(&outline), 1), AddLine(&outline, 2), AddLine(&hidden, 3), AddLine(&hidden, 4),
           AddLine(&hidden, 5)};
  DLxDisplayListUtils::SetItemVisibility(items[3], true, 0, true);   // the innermost of equals
  DLxDisplayListUtils::SetItemVisibility(items[4], true, -1, true);  // below its layer

  outline.SetTransform(At(0, 10));
  items[0]->GetParent()->SetTransform(At(0, 5));

  // The index counts from 1, so 2 gives the second item alone, at 2 + 10. The others name none of
  // the five items and give all that are visible: 1 + 5 + 10, 2 + 10 and 4. The line at 3 is
  // hidden by its layer, and the one at 5 stays hidden because its own attribute has the lower
  // priority.
  const std::pair<std::int32_t, Heights> cases[] = {{2, {12}}, {0, {16, 12, 4}}, {-1, {16, 12, 4}}, {6, {16, 12, 4}}};
  for (const auto& [index, heights] : cases) {
    const auto drawn = Drawn([&, number = index] { view.DrawEdge(&graphics, nullptr, true, number); });
    EXPECT_EQ(HeightsOf(drawn), heights);
    EXPECT_EQ(drawn.at(0).state->color, drawing.SceneDoc().GetPreSelectionSet()->GetColor());
    EXPECT_EQ(drawn[0].state->lineStyle.width, 0.05f);
    EXPECT_FALSE(drawn[0].state->depthTest);
  }
}

// --- Sheets ----------------------------------------------------------------------------------------------------------

struct SheetHook : DLxSheetInstanceNode::Extra {
  bool isApplication = false, isModelSpace = false;
  bool IsTessaly() const override { return isApplication; }
  bool IsOrlaModelSpaceSheet(DLxSheetInstanceNode*) const override { return isModelSpace; }
  BBox GetOrlaMSBoundingBox(DLxSheetInstanceNode*, TGxSceneContext*) override { return {P(0, 0), P(500, 500)}; }
};

TEST_F(StructureTest, PaperAndBoundaryShowAsDeviceHookAndStyleSay) {
  // An ordinary sheet shows its boundary on the screen but not on a printer, and with the
  // application present the render style decides about the paper. A model space sheet shows two
  // boundaries and no paper. The last row repeats the first, so nothing may stick from the rows
  // between.
  const struct {
    bool isPrinter, isApplication, wantsPaper, isModelSpace;
    std::string shown;  // p: paper, b: boundary
  } cases[] = {{false, false, false, false, "pb"}, {false, true, false, false, "b"}, {false, true, true, false, "pb"},
               {true, false, false, false, ""},    {true, true, true, false, "p"},   {true, true, false, true, "bb"},
               {false, false, false, false, "pb"}};
  SheetHook hook;
  for (const auto& each : cases) {
    display.GetState()->value = each.isPrinter;
    hook.isApplication = each.isApplication, hook.isModelSpace = each.isModelSpace;
    graphics.SetRenderStyle(TGxRenderStyle::SheetPaper, each.wantsPaper);
    TGxRenderContext context(&graphics);
    Enter(context, drawing.SheetNode());
    // Preset to the opposite of the expected result, so that Render has to set the flag for a
    // model space sheet and clear it for the others.
    context.GetStatistics()->flags = each.isModelSpace ? 0u : std::uint32_t{TGxRenderStatistics::IsModelSpaceSheet};
    std::string shown;
    for (const GRxPrimitive& drawn : Drawn([&] { drawing.SheetNode().Render(&context); }))
      shown += drawn.kind == GRxPrimitive::Triangles ? 'p' : 'b';
    EXPECT_EQ(shown, each.shown);
    EXPECT_EQ(context.GetStatistics()->flags != 0, each.isModelSpace);
  }
}

TEST_F(StructureTest, WithoutTheApplicationASheetShowsWhatItHolds) {
  SheetHook hook;
  auto& bare = Bare<DLxSheetInstanceNode>();
  const GRxPrimitive paper = Render(bare).at(0);
  EXPECT_EQ(paper.state->color, GRxColor(0.93f, 0.93f, 0.93f, 1));
  EXPECT_EQ(paper.bounds.max, P(40, 40));
  EXPECT_FALSE(paper.state->depthTest);
  EXPECT_EQ(bare.GetSheetBorderColor(), GRxColor());

  const GRxColor dark(0.1f, 0.1f, 0.2f, 1);
  // The paper takes its colour from the list's own material, the border from the boundary item,
  // which is found even inside a nested list. The sheet has been rendered in grey already, so it
  // is invalidated before the new colours are read.
  bare.GetDisplayList()->PushAttribute(New<TGxColorMaterialPrimAttr>(dark, 0));
  AddLine(AddList(bare.GetDisplayList()), 1, SheetItemId::Boundary)
      ->PushAttribute(New<TGxColorMaterialPrimAttr>(c_red, 0));
  bare.Invalidate(false, TGxSceneNode::Color);
  EXPECT_EQ(bare.GetSheetBorderColor(), c_red);

  FWxColorScheme& scheme = CurrentScheme();
  for (const bool isViewer : {false, true}) {
    machine.viewer = isViewer;
    EXPECT_EQ(Render(bare).at(0).state->color, dark);
    EXPECT_EQ(scheme.GetKorvadForegroundColor().red, isViewer ? 1 : 0);
  }
  // The scheme is reached by reference and outlives the test, so the foreground colour that
  // rendering left in it is reset here.
  scheme = {};
}

TEST_F(StructureTest, AModelSpaceSheetHasTheHooksBoxOnlyInAScene) {
  SheetHook hook;
  hook.isModelSpace = true;
  EXPECT_EQ(BoxOf(drawing.SheetNode()).max, P(500, 500));
  // Without a scene context neither call takes the hook's 500; the sheet's own box, which ends at
  // 42, is the answer.
  EXPECT_EQ(drawing.SheetNode().OnBoundingBox(nullptr, nullptr).max.x, 42);
  EXPECT_EQ(drawing.SheetNode().GetOrlaMSBoundingBox(nullptr).max.x, 42);
}

// --- Fonts -----------------------------------------------------------------------------------------------------------

TEST_F(StructureTest, ADrawingNumbersItsFontsItselfAndLosesNone) {
  const auto idOf = [](TGxTextStyleManager& fonts, float height) {
    std::int32_t id = -1;
    fonts.Exists({.height = height}, id);
    return id;
  };
  DLxTextStyleManager fonts;
  // The value is the next number to hand out, not the last one used: 1 while the manager is empty,
  // 6 once 1 to 5 are taken.
  EXPECT_EQ(fonts.GetHighestFontUsed(), 1);
  // The 77 passed in is ignored, and the styles get the numbers 1, 2 and 3. Adding an equal style
  // again changes nothing and uses up no number.
  for (const float height : {1, 2, 3}) EXPECT_EQ(fonts.AddStyle(77, {.height = height}), Added);
  EXPECT_EQ(fonts.AddStyle(78, {.height = 1}), AlreadyThere);
  // The base class's method leaves the counter at 4 although 4 is now taken. The next AddStyle has
  // to move on to 5, or one of the two styles would be lost.
  fonts.TGxTextStyleManager::AddStyle(4, {.height = 4});  // as in a document whose counter stayed behind
  EXPECT_EQ(fonts.AddStyle(0, {.height = 5}), Added);
  for (const std::int32_t id : {1, 2, 3, 4, 5}) EXPECT_EQ(idOf(fonts, static_cast<float>(id)), id);
  EXPECT_EQ(CloneOf(fonts).GetHighestFontUsed(), 6);

  // A number the drawing does not know is looked up in the scene manager's fonts, and one unknown
  // to both gives null.
  TGxSceneManager::Get()->GetTextStyleManager()->AddStyle(900, {.height = 9});
  EXPECT_EQ(fonts.GetStyle(900)->Height(), 9);
  EXPECT_EQ(fonts.GetStyle(901), nullptr);
}

TEST_F(StructureTest, WithoutAStandardTheFontsAreFoundInTheDirectoryWhileItIsReady) {
  RSeSegment& directory = *drawing.Database().FindSegment(u"DlDirectorySegment");
  // With the standard gone the lookup falls back on root 1 of the directory segment. While that
  // segment is not ready, or without a node, the answer is null.
  drawing.Database().Interfaces().Remove(UTxGuidForIFxStandardUtil);
  EXPECT_EQ(DLxDisplayListUtils::GetTextStyleManager(&drawing.SheetNode()), directory.Root(1).GetTarget());
  directory.SetReady(false);
  EXPECT_EQ(DLxDisplayListUtils::GetTextStyleManager(&drawing.SheetNode()), nullptr);
  EXPECT_EQ(DLxDisplayListUtils::GetTextStyleManager(nullptr), nullptr);

  EXPECT_FALSE(DLxDisplayListUtils::QueryDrawingOption(&drawing.SheetNode()));
  drawing.options.drawingOption = true;
  EXPECT_TRUE(DLxDisplayListUtils::QueryDrawingOption(&drawing.SheetNode()));
  EXPECT_FALSE(DLxDisplayListUtils::QueryDrawingOption(nullptr));
}

}  // namespace
