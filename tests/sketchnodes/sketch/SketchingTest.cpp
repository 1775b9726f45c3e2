// The application's sketches as their user meets them: drawn, picked, changed, saved.
#include "app/sketch/SketchChildren.h"
#include "app/sketch/SketchGlyphs.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeTransactions.h"
#include "host/scene/lists/TGxFrustumContext.h"
#include "sketchnodes/sketch/DimensionItems.h"
#include "sketchnodes/sketch/S3xSketch3dNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "tests/sketchnodes/sketch/SketchFixture.h"
#include "tests/support/AnotherProcess.h"

#include <unistd.h>
#include <algorithm>
#include <filesystem>
#include <set>

namespace {

using Texts = std::multiset<std::string>;

// A multiset leaves the order of drawing free but still counts repeats, so a text that is shown
// twice must be expected twice.
Texts TextsOf(RSeRef<TGxSceneNode> root) {
  const std::vector<std::string> texts = LoggedView(root).Texts();
  return {texts.begin(), texts.end()};
}

// Recurses through nested lists: an item that is no list counts as one leaf, an empty list as
// none, and slots without a target are skipped.
int LeavesOf(TGxDisplayListItem& item) {
  TGxDisplayList* list = item.AsList();
  int leaves = !list;
  for (std::int32_t i = 0; list && i < list->Size(); ++i)
    if (list->GetItem(i).HasTarget()) leaves += LeavesOf(*list->GetItem(i).GetTarget());
  return leaves;
}

// What a node that is built from the model now would show.
PlanView::Pixels Afresh(const auto& sketch, Document& document) {
  // The group is not put under the scene root, so tests that look at the root don't see this
  // second node. It is destroyed once its picture is taken.
  auto* group = RSe::New<TGxGroupNode>(document.Graphics());
  Show(sketch, *group);
  const PlanView::Pixels pixels = PlanView(group).Picture();
  group->Destroy(true);
  return pixels;
}

TEST_F(BracketTest, DimensionsShowWhatTheyMeasure) {
  EXPECT_EQ(TextsOf(&root), (Texts{"110", "20", "30", "49.5", "35", "13", "45°", "30.1°", "⌒31.42", "⌀20", "R5", "R17",
                                   "R8", "BR-104"}));
  // Dimensions of the same class collapse into one entry here, so the count below is of distinct
  // item classes and not of dimensions.
  std::set<const RSeMetaType*> classes;
  for (const EntityRef& entity : bracket.sketch.Entities())
    if (auto* item = As<KWxBaseStateDimensionItem>(node.LookUp(RSeRef<RDxConstraint2>(entity)))) {
      classes.insert(item->GetMeta());
      // Compares addresses: the item must refer to the very state object that the model's
      // dimension holds, not to an equal one.
      EXPECT_EQ(item->GetDimensionState().GetTarget(), As<SketchDimension>(entity)->state.get());
    }
  EXPECT_EQ(classes.size(), 10u);
}

TEST_F(SketchTest, PicturesAreSeeThroughWhereTheirPixelsAre) {
  SketchPicture shadow;
  shadow.embedded.reset(RSe::New<TGxPersistentImage>(document.Model()));
  GRxImage* image = shadow.embedded->GetNewBlankImage();
  image->SetSize(1, 1);
  // The fourth byte of the only pixel is its opacity, and 51 / 255 is 0.2. Over white that leaves
  // 255 * 0.8 = 204, the value looked for below.
  image->GetPixels()[3] = 51;  // black, a fifth of it
  shadow.embedded->SetValid(true);
  // The single pixel is stretched over an area of 4 by 4.
  shadow.width = shadow.height = 4;
  auto& sketch = *RSe::New<Sketch>(document.Model());
  sketch.Picture(std::move(shadow));
  Show(sketch, root);
  const PlanView::Pixels pixels = PlanView(&root).Picture();
  EXPECT_TRUE(std::ranges::any_of(pixels, [](std::uint32_t pixel) { return (pixel & 255) == 204; }));
  // Blending the picture twice in one place would give 204 * 0.8, about 163, so the lower limit of
  // 200 also rules out double drawing.
  EXPECT_FALSE(std::ranges::any_of(pixels, [](std::uint32_t pixel) { return (pixel & 255) < 200; }));
}

// Two circles, three pixels apart, from above and at a slant.
TEST_F(SketchTest, AClickTakesTheCurveThatItIsOnAndNotItsNeighbour) {
  auto& sketch = *RSe::New<Sketch>(document.Model());
  const EntityRef centre = sketch.Point({});
  const std::pair<double, EntityRef> circles[] = {{2, sketch.Circle(centre, 2)}, {2.1, sketch.Circle(centre, 2.1)}};
  Show(sketch, root);
  for (const OlGeVector3d& from : {OlGeVector3d(0, 0, 1), OlGeVector3d(0.5, -0.4, 1)}) {
    PlanView plan(&root);
    plan.view.From(from, {{-8, -6, -1}, {8, 6, 1}}).Draw();
    // The angles run from 0.01 in steps of 0.05, which makes 126 points around each circle. Each
    // must give its own circle, although the other one is only 0.1 away.
    for (const auto& [radius, circle] : circles)
      for (double angle = 0.01; angle < 6.28; angle += 0.05)
        EXPECT_EQ(plan.ModelAt({radius * std::cos(angle), radius * std::sin(angle), 0}), circle) << angle;
  }
}

TEST_F(SketchTest, InSpaceIsMeasuredPickedAndFollowed) {
  const PipeRoute route(document);
  S3xSketch3dNode& node = Show(route.sketch, root);
  EXPECT_EQ(TextsOf(&root), (Texts{"60", "50", "70", "50", "R15", "36.9°"}));

  Canvas canvas(1);
  CanvasView view(canvas, 0, &root);
  view.From({0.3, -1, 0.2}).Draw();
  // A miss becomes an empty reference, so a pick that finds nothing fails the comparisons below
  // instead of dereferencing an empty hit.
  const auto modelAt = [&](const OlGePoint3d& point) {
    const auto hit = PickInSketches(view, point);
    return hit ? ModelOf(*hit) : RSeRef<RSeIDed>();
  };
  EXPECT_EQ(modelAt({}), route.inlet);
  EXPECT_EQ(modelAt({1, 0, 0}), route.firstRun);
  // This has to be an ASSERT, because the next line dereferences the result of the same cast.
  ASSERT_TRUE(As<FeatureDimension>(modelAt({1.5, 0, -1.4})));
  EXPECT_EQ(As<FeatureDimension>(modelAt({1.5, 0, -1.4}))->dimension, route.firstLength);

  // Taken before there are handles, as the base for the counts that follow.
  const int leaves = LeavesOf(*node.GetDisplayList().GetTarget());
  RSeRef<RDxGeometry3> hose(route.hose);
  node.AddSplineHandlesToDisplayList(hose);
  EXPECT_EQ(LeavesOf(*node.GetDisplayList().GetTarget()), leaves + 4 * 3);
  // Saved while the handles are shown. The loaded node must have the bare count again, so handles
  // are a matter of the session and are not stored.
  Document loaded(document.Save());
  EXPECT_EQ(LeavesOf(*NodeIn<S3xSketch3dNode>(loaded).GetDisplayList().GetTarget()), leaves);

  node.AddSplineHandlesToDisplayList(hose);  // it has them already
  // One model unit is ten in the texts: moving the inlet from 0 to -1 lengthens the first run from
  // 60 to 70. Together with the 70 that was there before, that makes two.
  route.sketch.Move(route.inlet, {-1, 0, 0});
  EXPECT_EQ(TextsOf(&root).count("70"), 2u);
  // Twelve more than the base and not twenty-four: the second call added nothing, and the handles
  // outlived the update that the move caused.
  EXPECT_EQ(LeavesOf(*node.GetDisplayList().GetTarget()), leaves + 4 * 3);
  node.RemoveSplineHandlesFromDisplayList();
  EXPECT_EQ(LeavesOf(*node.GetDisplayList().GetTarget()), leaves);
}

// In the session that made it and after loading, and so do those of a copy.
TEST_F(SketchTest, InSpaceItemsFollowTheirEntitiesOneByOne) {
  const PipeRoute route(document);
  route.sketch.Constrain(SketchConstraint::Coincident, {route.inlet, route.sketch.Point({})});
  S3xSketch3dNode& node = Show(route.sketch, root);
  // The copy becomes a sibling of its original and shows the same sketch, so one change has to
  // reach two nodes. Saving afterwards puts both into the loaded document too.
  root.AddChild(static_cast<S3xSketch3dNode*>(RSeCloneCommander().Copy({&node}, document.Graphics())[0]));
  Document loaded(document.Save());
  for (Document* each : {&document, &loaded}) {
    S3xSketch3dNode& shown = NodeIn<S3xSketch3dNode>(*each);
    SpaceSketch& sketch = *As<SpaceSketch>(shown.GetSketch3d());
    // A copy of the list, because the steps below erase an entity and add others while its first
    // two elements are still in use.
    const std::vector<EntityRef> entities = sketch.Entities();
    // Looked up before the changes, so that the references tell afterwards whether an item was
    // kept or deleted. A node that rebuilt its whole list would lose the inlet's item as well.
    const S3xSketch3dNode::Item inlet = shown.LookUp(RSeRef<RDxGeometry3>(entities[0])),
                                corner = shown.LookUp(RSeRef<RDxGeometry3>(entities[1]));
    sketch.Move(entities[0], {-1, 0.5, 0});
    sketch.Erase(entities[1]);
    sketch.Constrain(SketchConstraint::Horizontal, {sketch.Line(entities[0], sketch.Point({2, 4, 0}))});
    EXPECT_TRUE(inlet.HasTarget());
    EXPECT_TRUE(corner.IsTargetDeleted());
    // Both nodes of the document, original and copy, are compared with a node built from the
    // changed sketch.
    for (const RSeRef<TGxSceneNode>& shownOrCopy : each->SceneRoot()->GetChildren())
      EXPECT_EQ(PlanView(shownOrCopy).Picture(), Afresh(sketch, *each));
  }
}

// Small ones stay as light as they are, and none can fill the memory.
TEST_F(SketchTest, LargeSplinesAreAsFineAsArcsAndTheirConstraintsStayInPlace) {
  // For each size, mostBeside limits how far the drawn line may stray from the curve, and most
  // limits the number of its segments. At 1e9 the limit on segments matters more, so a deviation
  // of up to 100 is accepted there.
  const struct {
    double size, mostBeside;
    std::size_t most;
  } cases[] = {{0.1, 0.002, 3 * 16}, {1, 0.002, 3 * 20}, {20, 0.002, 300}, {1000, 0.002, 2000}, {1e9, 100, 7200}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.size);
    Sketch& sketch = *RSe::New<Sketch>(document.Model());
    std::vector<EntityRef> points;
    for (const OlGePoint3d& point : {OlGePoint3d(), {1, 0.5, 0}, {2, 0, 0}, {2.2, 0.1, 0}})
      points.push_back(sketch.Point(OlGePoint3d() + point.asVector() * each.size));
    const EntityRef spline = sketch.Spline(points);
    const std::vector<OlGePoint3d> drawn = As<SketchCurve>(spline)->Sample();
    // A line of n segments has n + 1 points.
    EXPECT_LE(drawn.size(), each.most + 1);
    for (std::size_t i = 1; i + 1 < drawn.size(); ++i) {
      const OlGeVector3d one = drawn[i] - drawn[i - 1], next = drawn[i + 1] - drawn[i];
      // The cross product divided by the length of next is the length of one times the sine of the
      // turn between them. An eighth of that estimates how far an arc bulges from its chord: a
      // chord of 1 with a turn of 0.1 gives about 0.0125.
      EXPECT_LT(one.crossProduct(next).length() / next.length() / 8, each.mostBeside) << i;
    }
    const OlGePoint3d sign = GlyphPlaceOf(spline).anchor;
    // Divided by the size, the sign's place must come out the same for each case: between the last
    // two points, at 2 and 2.2.
    EXPECT_NEAR(sign.x / each.size, 2.035, 0.001);
    // The binary search needs samples that ascend in x, which the chosen points provide. It finds
    // the first sample at or beyond the sign, so after[-1] and *after bound the segment beside it.
    // The sign must therefore lie after the first sample and not beyond the last.
    const auto after = std::ranges::lower_bound(drawn, sign.x, {}, &OlGePoint3d::x);
    EXPECT_LT(OlGeLine3d(after[-1], *after).distanceTo(sign), each.mostBeside);
  }
}

TEST_F(BracketTest, PicksLeadToTheModelAlsoAfterLoading) {
  // A picture extends right and down from its origin, so this one covers x from 9 to 13 and y from
  // 0 to 8. The slope and the nose are picked inside that area, so curves and points must win over
  // a picture.
  const EntityRef picture = bracket.sketch.Picture({{}, u"none.png", {}, OlGeMatrix3d::translation({9, 8, 0}), 4, 8});
  PlanView(&root).Picture();
  Document loaded(document.Save());
  const std::pair<OlGePoint3d, EntityRef> cases[] = {
      {{10, 3, 0}, bracket.slope},    {{11.05, 1.95, 0}, bracket.nose},
      {{1.3, 2.8, 0}, bracket.hole},  {{11.1, 5.6, 0}, bracket.slopeLength},
      {{1.5, 1.7, 0}, bracket.label}, {{3.76, 4.95, 0}, bracket.topIsLevel},
      {{12.5, 7.5, 0}, picture},      {{5, 7.5, 0}, {}}};

  for (Document* shown : {&document, &loaded}) {
    PlanView plan(shown->SceneRoot());
    // Drawing comes before picking, because dimensions can be hit only once a view has laid them
    // out.
    plan.Picture();
    const std::vector<EntityRef>& own = bracket.sketch.Entities();
    const std::vector<EntityRef>& theirs = As<Sketch>(NodeIn<SCxSketchNode>(*shown).GetSketch())->Entities();
    for (const auto& [point, entity] : cases) {
      // The loaded document has entities of its own, so the expected one is found by position: the
      // entity at index 5 here corresponds to index 5 there. This requires that each entity in the
      // cases is in the sketch's list. An empty reference stays empty.
      const EntityRef expected = entity.HasTarget() ? theirs[std::ranges::find(own, entity) - own.begin()] : entity;
      EXPECT_EQ(plan.ModelAt(point), expected) << point.x << ' ' << point.y << (shown == &loaded ? " loaded" : "");
    }
  }
}

TEST_F(BracketTest, ARectangleTakesEachEntityOnce) {
  PlanView plan(&root);
  plan.Picture();
  TGxFrustumContext corner;
  // The two planes leave the quadrant with x from 10.9 and y from 1.9 upwards. The nose at (11, 2)
  // is inside, while the slope only starts there and runs out through (10, 3), so being partly
  // inside is enough.
  corner.AddPlane({10.9, 0, 0}, OlGeVector3d::kXAxis);
  corner.AddPlane({0, 1.9, 0}, OlGeVector3d::kYAxis);
  TGxSelectionContextBase pick(&plan.view.Context());
  pick.Frustum(&corner);
  plan.view.Walk().Select(&pick);
  // A multiset, because a set would hide an entity that is reported twice, for example once for
  // each of its leaves.
  std::multiset<RSeRef<RSeIDed>> taken;
  for (const SketchHit& hit : pick.Hits()) taken.insert(ModelOf(hit));
  for (const EntityRef& inside : {bracket.nose, bracket.slope, bracket.slopeLength}) EXPECT_EQ(taken.count(inside), 1u);
  EXPECT_EQ(taken.count(bracket.hole), 0u);
}

TEST_F(BracketTest, DimensionsOutsideTheGeometryAreFittedAndPickedOnceDrawnUnlessHidden) {
  const OlGePoint3d onOverallLength(3, -1.7, 0);
  PlanView plan(&root);
  // Before the first drawing the bounds don't yet reach down to the overall length at y = -1.7,
  // and a pick there finds nothing.
  EXPECT_GT(plan.view.Walk().Bounds().min.y, -1);
  EXPECT_FALSE(plan.ModelAt(onOverallLength).HasTarget());
  plan.Picture();
  EXPECT_LT(plan.view.Walk().Bounds().min.y, -1.7);
  EXPECT_TRUE(As<RDxDirectedDistance2>(plan.ModelAt(onOverallLength)));

  PushAttr<KWxSketchDimsVisAttribute>(root, false);
  // The attribute takes effect on picking at once, without another drawing, and it leaves the
  // geometry pickable.
  EXPECT_FALSE(plan.ModelAt(onOverallLength).HasTarget());
  EXPECT_EQ(plan.ModelAt({10, 3, 0}), bracket.slope);
}

class RetainedOrNot : public BracketTest, public testing::WithParamInterface<bool> {
  // This doesn't call the SetUp of the base class, so one that is added to BracketTest would not
  // run for these tests.
  void SetUp() override { preferences.SetUse2DRetained(GetParam()); }
};
// Bool() yields false and true, so each TEST_P below runs once without and once with retained
// graphics.
INSTANTIATE_TEST_SUITE_P(Sketches, RetainedOrNot, testing::Bool());

TEST_P(RetainedOrNot, ADragKeepsTheItemsAndCanBeUndone) {
  RSeRef<RDxSpline2> relief(bracket.relief);
  node.AddSplineHandlesToDisplayList(relief, true);
  PlanView plan(&root);
  const PlanView::Pixels before = plan.Picture();
  // Held from before the drag, to tell later whether the item was updated or replaced.
  const SCxSketchNode::Item slope = node.LookUp(RSeRef<RDxGeometry2>(bracket.slope));

  // The moves of the nose and of the spline's point share one transaction, so the single Undo
  // below must take back the whole drag.
  RSeTxnMgr::Begin();
  for (const double y : {2.5, 3.0, 8.5}) {
    bracket.sketch.Move(bracket.nose, {13, y, 0});
    // Picked straight after each move, with no picture in between, so the pick itself must work
    // with the current geometry.
    EXPECT_EQ(plan.ModelAt({13, y, 0}), bracket.nose);
  }
  // Moves a point that the spline passes through, so its handles have to follow as well.
  bracket.sketch.Move(As<SketchCurve>(relief)->on[1], {1.7, -1, 0});
  RSeTxnMgr::Commit();
  const PlanView::Pixels dragged = plan.Picture();
  EXPECT_NE(dragged, before);
  EXPECT_EQ(plan.Picture(), dragged);  // the handles were not late
  EXPECT_FALSE(plan.ModelAt({11, 2, 0}) == bracket.nose);
  EXPECT_TRUE(slope.HasTarget());  // building anew deletes every item

  RSeTxnMgr::Undo();
  // The picture from before included the handles, so they must still be shown, and back in place,
  // after the undo.
  EXPECT_EQ(plan.Picture(), before);
  RSeTxnMgr::Redo();
  // A newly built node has no handles, so they have to go before the two pictures can be compared.
  node.RemoveSplineHandlesFromDisplayList();
  EXPECT_EQ(plan.Picture(), Afresh(bracket.sketch, document));
}

TEST_P(RetainedOrNot, AnUnchangedFrameBuildsNothing) {
  LoggedView view(&root);
  view.Frame();
  // Looks the leaf up anew on each call. A stored reference alone could not show that the
  // dimension's list now holds a different leaf.
  const auto firstLeafOfDimension = [&] {
    return node.LookUp(RSeRef<RDxConstraint2>(bracket.slopeLength))->AsList()->GetItem(0);
  };
  const RSeRef<TGxDisplayListItem> leaf = firstLeafOfDimension();
  EXPECT_FALSE(view.Frame().empty());
  // In retained mode the second frame must replay the recorded list with one DrawList and record
  // nothing. In immediate mode neither call may appear.
  EXPECT_TRUE(view.target.Find("BeginList").empty());
  EXPECT_EQ(view.target.Find("DrawList").size(), GetParam() ? 1u : 0u);
  EXPECT_EQ(firstLeafOfDimension(), leaf);
}

TEST_P(RetainedOrNot, AFadedSketchIsFilledDraggedAndPickedLikeAnyOther) {
  // This sketch is empty. Editing it fades the bracket, while it adds nothing of its own to the
  // pictures.
  const SCxSketchNode& other = Show(*RSe::New<Sketch>(document.Model()), root);
  PlanView plan(&root);
  {
    const EditedSketch editing(root, PathOf(&other));
    plan.Picture();
    EXPECT_TRUE(As<RDxDirectedDistance2>(plan.ModelAt({3, -1.7, 0})));
    bracket.sketch.Move(bracket.nose, {13, 3, 0});
    // The view that has followed the change must match one that sees the faded sketch for the
    // first time.
    EXPECT_EQ(plan.Picture(), PlanView(&root).Picture());
    EXPECT_EQ(plan.ModelAt({13, 3, 0}), bracket.nose);
  }
  // The edit ended with the block above, so nothing of the fading may remain.
  EXPECT_EQ(plan.Picture(), Afresh(bracket.sketch, document));
}

TEST_F(BracketTest, DeletingLeavesNoItemAndNoEntry) {
  PlanView plan(&root);
  plan.Picture();
  RSeRef<RDxSpline2> relief(bracket.relief);
  node.AddSplineHandlesToDisplayList(relief, false);
  // The handles are children of the node here. Nothing removes them explicitly below: they must go
  // when the spline is erased.
  EXPECT_EQ(node.GetChildren().size(), 2u);
  // These references serve as keys for the lookups after the entities are gone, so they are made
  // while the entities still exist.
  const RSeRef<RDxGeometry2> hole(bracket.hole);
  const RSeRef<RDxConstraint2> diameter(bracket.holeDiameter), level(bracket.topIsLevel);
  const RSeRef<RDxString> label(bracket.label);
  // The hole has two entries, one in each lookup. Its diameter is in the list although only the
  // hole is erased: the dimension must go with what it measures.
  const SCxSketchNode::Item items[] = {node.LookUp(hole), node.LookUpGeometry(hole), node.LookUp(diameter),
                                       node.LookUp(level), node.LookUp(label)};

  for (const EntityRef& entity : {bracket.hole, bracket.topIsLevel, bracket.label, bracket.relief})
    bracket.sketch.Erase(entity);
  EXPECT_EQ(plan.Picture(), Afresh(bracket.sketch, document));
  for (const SCxSketchNode::Item& item : items) EXPECT_TRUE(item.IsTargetDeleted());
  // Deleted items are not enough. The entries must be gone too, so a lookup gives an empty
  // reference and not one to a deleted item.
  for (const SCxSketchNode::Item& entry :
       {node.LookUp(hole), node.LookUpGeometry(hole), node.LookUp(diameter), node.LookUp(level), node.LookUp(label)})
    EXPECT_EQ(entry, SCxSketchNode::Item());
  EXPECT_TRUE(node.GetChildren().empty());
  EXPECT_FALSE(plan.ModelAt({1.3, 2.8, 0}).HasTarget());
}

TEST_F(BracketTest, ChangesThatNobodyHasSeenYetShowAfterLoading) {
  bracket.sketch.Move(bracket.nose, {11, 3, 0});
  bracket.sketch.Erase(bracket.hole);
  // Saved before any view has drawn the changes, so saving itself has to bring the stored display
  // up to date.
  Document loaded(document.Save());
  EXPECT_EQ(PlanView(loaded.SceneRoot()).Picture(), PlanView(&root).Picture());
}

TEST_F(BracketTest, DimensionsThatAnAddInLaysOutWaitForAView) {
  // Nothing hands this object to the items: constructing it is enough for it to take part. It
  // counts its calls separately by whether a view came with them.
  struct : KWxDirectedDimensionItem::Extra {
    void BuildDisplayList(KWxDirectedDimensionItem* item, TGxGraphicsContext* view) override {
      ++(view ? inView : without);
      item->SetValid();
    }
    int inView = 0, without = 0;
  } addIn;
  for (const double x : {11, 12}) {
    bracket.sketch.Move(bracket.nose, {x, 3, 0});
    // Saving updates the node without a view, and the frame after it supplies one. The dimension
    // may be laid out only in the second step.
    document.Save();
    LoggedView(&root).Frame();
    // The exchange resets the count, so the second round passes only if the new move causes
    // another layout.
    EXPECT_GT(std::exchange(addIn.inView, 0), 0) << x;
  }
  EXPECT_EQ(addIn.without, 0);
}

TEST_F(BracketTest, ASelectionFollowsItsEntityAndLeavesNoTrace) {
  PlanView plan(&root);
  SketchSelection selection(&root);
  plan.view.Walk().AddObserver(&selection);
  plan.Picture();
  selection.Add(PickInSketches(plan.view, {10, 3, 0}));
  bracket.sketch.Move(bracket.nose, {11, 4, 0});
  // The highlight must survive the move, so the picture still differs from that of a new node
  // without a selection.
  EXPECT_NE(plan.Picture(), Afresh(bracket.sketch, document));
  selection.Clear();
  EXPECT_EQ(plan.Picture(), Afresh(bracket.sketch, document));
  // The selection is destroyed before the plan, as it was declared later. Without this the walk
  // would keep an observer that no longer exists.
  plan.view.Walk().RemoveObserver(&selection);
}

// Boxes, rings and freedoms have no stored map.
TEST_F(BracketTest, ALoadedSketchIsUpdatedLikeANewOne) {
  Document loaded(document.Save());
  SCxSketchNode& shown = NodeIn<SCxSketchNode>(loaded);
  Sketch& sketch = *As<Sketch>(shown.GetSketch());
  // Taken from the loaded map before the changes. That it still has its target at the end shows
  // that the node was updated and not built anew.
  const SCxSketchNode::Item first = shown.GeomMapBegin()->second;
  // Shifts the points below y = 1 and leaves the others, so curves between the two groups change
  // shape: a point at (0, 0) goes to (-0.3, -0.4).
  for (const EntityRef& entity : sketch.Entities())
    if (const auto* point = As<SketchPoint>(entity); point && point->at.y < 1)
      sketch.Move(entity, point->at - OlGeVector3d(0.3, 0.4, 0));
  EXPECT_EQ(PlanView(loaded.SceneRoot()).Picture(), Afresh(sketch, loaded));
  EXPECT_TRUE(first.HasTarget());
}

TEST_F(BracketTest, FollowsItsPlaneAndVisibilityAndGoesWithItsSketch) {
  PlanView plan(&root);
  const PlanView::Pixels shown = plan.Picture();
  bracket.sketch.SetPlane(OlGeMatrix3d::translation({1, 1, 0}));
  // The pick is in world coordinates: with the plane shifted by (1, 1), the nose at (11, 2) is
  // found at (12, 3).
  EXPECT_EQ(plan.ModelAt({12, 3, 0}), bracket.nose);
  bracket.sketch.SetPlane({});
  bracket.sketch.SetVisible(false);
  EXPECT_TRUE(LoggedView(&root).Frame().empty());
  EXPECT_FALSE(plan.ModelAt({11, 2, 0}).HasTarget());
  bracket.sketch.SetVisible(true);
  EXPECT_EQ(plan.Picture(), shown);

  // Must stay last, since bracket.sketch refers to nothing afterwards. Deleting the sketch has to
  // take its node out of the scene as well.
  delete &bracket.sketch;
  EXPECT_TRUE(root.GetChildren().empty());
}

TEST_F(SketchTest, WhatCannotBeShownDrawsNothing) {
  Sketch& sketch = *RSe::New<Sketch>(document.Model());
  // Both points are in the same place, so the line between them has no length and no direction for
  // the constraint and the angle to use.
  const EntityRef a = sketch.Point({1, 1, 0}), b = sketch.Point({1, 1, 0}), circle = sketch.Circle(a, 2);
  const EntityRef nothing = sketch.Line(a, b);
  sketch.Constrain(SketchConstraint::Horizontal, {nothing});
  sketch.Dimension<RDxDistance2>({a, b}, {3, 3, 0});
  sketch.Dimension<RDxAngle2>({nothing, nothing}, {3, 3, 0});
  sketch.Dimension<RDxRadius2>({circle}, {3, 3, 0});
  sketch.Dimension<RDxMajorRadius2>({a}, {3, 3, 0});
  sketch.Picture({{}, u"/dev/null", {}, {}, 4, 3});
  // Deleted directly and not through Erase, which leaves the radius dimension with a reference to
  // a circle that is gone.
  delete circle.GetTarget();
  Show(sketch, root);

  const std::vector<GRxPrimitive> shown = LoggedView(&root).Frame();
  // What remains are the markers of the two points. The ASSERT protects the indexing on the next
  // line.
  ASSERT_EQ(shown.size(), 2u);
  EXPECT_TRUE(shown[0].kind == GRxPrimitive::Marker && shown[1].kind == GRxPrimitive::Marker);
  EXPECT_NO_THROW(Document{document.Save()});
}

TEST_F(SketchTest, PicturesComeFromFilesTooAndFollowTheirModel) {
  // The process id keeps test runs that share the temporary directory from using each other's
  // file.
  const std::string file = testing::TempDir() + "traced" + std::to_string(getpid()) + ".png";
  ASSERT_TRUE(Canvas(1, 1, 8, 8).Save(FromUtf8(file)));
  Sketch& sketch = *RSe::New<Sketch>(document.Model(), OlGeMatrix3d::translation({0, 0, 1}));
  SCxSketchNode& node = Show(sketch, root);
  LoggedView view(&root);
  const EntityRef picture = sketch.Picture({{}, FromUtf8(file), {}, {}, 4, 3});
  ASSERT_EQ(view.Frame().size(), 1u);
  EXPECT_EQ(view.Frame()[0].state->texture->picture.width, 8);
  std::filesystem::remove(file);

  sketch.Place(picture, OlGeMatrix3d::translation({10, 0, 0}));
  TGxSceneContext context;
  context.Path(PathOf(&node));
  // With a path the box includes the plane of the sketch, hence z = 1. Without a context it stays
  // in the sketch's own coordinates at z = 0. The picture of 4 by 3 at (10, 0) covers x from 10 to
  // 14 and y from -3 to 0.
  EXPECT_EQ(node.BoundingBox(&context).max, OlGePoint3d(14, 0, 1));
  EXPECT_EQ(node.BoundingBox(nullptr).min, OlGePoint3d(10, -3, 0));
  sketch.Erase(picture);
  EXPECT_TRUE(view.Frame().empty());
}

TEST_F(SketchTest, ACloneShowsItsListUntilTheSketchChangesAndThenAllOfIt) {
  const TracedGasket gasket(document);
  const EntityRef block = gasket.sketch.Block(Linkage(document).definition, {});
  SCxSketchNode& node = Show(gasket.sketch, root);
  auto& clone = *static_cast<SCxSketchNode*>(RSeCloneCommander().Copy({&node}, document.Graphics())[0]);
  // The clone has the display list but no map from entities to items, so it can't update single
  // items and must build everything at the first change.
  EXPECT_EQ(clone.GeomMapBegin(), clone.GeomMapEnd());
  EXPECT_EQ(TextsOf(&clone), TextsOf(&node));

  gasket.sketch.Place(block, OlGeMatrix3d::translation({3, 1, 0}));
  PlanView plan(&clone);
  plan.Picture();  // which makes its children anew
  EXPECT_EQ(plan.Picture(), PlanView(&node).Picture());
  EXPECT_EQ(clone.GetChildren().size(), 2u);
}

// --- All samples at once ---------------------------------------------------------------------------------------------

void ShowAllSamples(Document& document) {
  // The gasket's node is added last, and RetainedGraphicsLookTheSame relies on that when it edits
  // the last child of the root.
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  PushAttr<KWxOccGraphicsAttribute>(Show(BracketSketch(document).sketch, root), GRxColor(1, 0, 0, 1));
  Show(PipeRoute(document).sketch, root);
  const TracedGasket gasket(document);
  gasket.sketch.SetPlane(OlGeMatrix3d::translation({8, 5, -0.5}));
  const Linkage linkage(document);
  const EntityRef placement = gasket.sketch.Block(linkage.definition, OlGeMatrix3d::translation({-9, -4, 0}));
  OverrideInPlacement(Show(gasket.sketch, root), placement, linkage.lever, Linkage::LeverAt(100));
}

TEST_F(SketchTest, RetainedGraphicsLookTheSame) {
  ShowAllSamples(document);
  // With one sketch being edited the others are faded, so the comparison covers faded drawing too.
  const EditedSketch editing(root, PathOf(root.GetChildren().back()));
  const PlanView::Pixels immediate = PlanView(&root).Picture();
  preferences.SetUse2DRetained(true);
  EXPECT_EQ(PlanView(&root).Picture(), immediate);
}

TEST_F(SketchTest, AnotherProcessShowsTheSameWithoutBuilding) {
  // The test runs in two processes. The first finds nothing handed over, skips this block and
  // starts the second with its document and picture. The second enters here, and its return keeps
  // it from starting yet another.
  if (const auto handed = HandedOver::Take()) {
    // These must exist before the document is loaded, so that a build during loading also counts
    // as a failure.
    struct : SCxSketchNode::Extra {
      void BuildDisplayList(SCxSketchNode*, TGxGraphicsContext*) override { ADD_FAILURE(); }
    } planar;
    struct : S3xSketch3dNode::Extra {
      void BuildDisplayList(S3xSketch3dNode*, TGxGraphicsContext*) override { ADD_FAILURE(); }
    } inSpace;
    struct : KWxDirectedDimensionItem::Extra {
      void BuildDisplayList(KWxDirectedDimensionItem*, TGxGraphicsContext*) override { ADD_FAILURE(); }
    } dimensions;
    Document loaded(handed->document);
    EXPECT_TRUE(handed->Shows(PlanView(loaded.SceneRoot()).Picture()));
    return;
  }

  ShowAllSamples(document);
  // A statement of its own, because the order in which call arguments are evaluated is not fixed,
  // and drawing first could change what is saved.
  const RSeBytes saved = document.Save();  // before anybody has looked
  HandedOver::RunAgainWith(saved, PlanView(&root).Picture());
}

}  // namespace
