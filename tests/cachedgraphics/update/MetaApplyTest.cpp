// Laying metadata over a tree of cached instances, and the overrides that come with it.
#include "cachedgraphics/scene/KWxCachedGraphicsWeldBeadNode.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "tests/cachedgraphics/MetaFixture.h"

namespace meta {
namespace {

// Checks how a map of metadata is laid over a tree of cached instances, and how overrides of
// bodies and positions reach the nodes in it. Live models are changed first, their metadata is
// collected by occurrence path, and the builder turns it into patterns, welds, sketches and
// placements, which are read back as an outline, as x offsets or as a newly collected datum. The
// tests share one cached tree and its builder, so the builder reference has to follow the tree in
// declaration order. The override tests add leaves for bodies and work planes and drive them
// through refreshes, where an edited occurrence is named by its path and the root by "0".
class ApplyTest : public MetaTest {
 protected:
  CachedTree cached{top};
  KWxCachedGraphicsSceneBuilder& builder = cached.builder;
};

// Takes the attribute text from the object's own dump and returns "missing" when the name is
// absent, so an empty map, dumped as "-", can be told from an attribute that is not dumped.
std::string Dumped(IDumpObj& object, const WString& name) {
  RSeDumpAttrs attrs;
  object.Dump_Attributes(attrs);
  for (const auto& [key, value] : attrs.Attrs())
    if (key == name) return ToUtf8(value);
  return "missing";
}

TEST_F(ApplyTest, AMapMakesPatternsAndPlacesOnceHoweverOftenItIsApplied) {
  // The number list alternates pattern and element: {7, 2} puts occurrence 1 into element 2 of
  // pattern 7, and {8, 1, 9, 4} puts occurrence 6 into element 4 of pattern 9, itself nested in
  // element 1 of pattern 8.
  top.Place(1, bolt, 11, {7, 2});
  sub.Place(6, bolt, 61, {8, 1, 9, 4});
  sub.GroupAt({8, 2});
  CGx::CacheMetaDataMap map = top.Collect();
  // A path without an occurrence and a path with a null datum must both be passed over without
  // failing the call; the outline below still shows 5 in its old place.
  map[Path(u"99")] = std::make_shared<CGx::CacheMetaDatum>();
  map[Path(u"2:5")] = nullptr;
  const RSeRef<TGxSceneNode> plain = cached.At(u"3"), part = cached.At(u"3")->InstancedNode();

  // The second round has to find the patterns and elements of the first. Making them again, or
  // wrapping an instance twice, would change the outline.
  for (int round = 0; round < 2; ++round) {
    EXPECT_TRUE(builder.ApplyCacheGraphicsMetaData(map));
    EXPECT_EQ(cached.Outline(), "2[5 p8(e2() e1(p9(e4(*6))))] p7(e2(*1 *4) e1(*3))");
  }
  EXPECT_EQ(XOf(*cached.At(u"1")), 11);
  EXPECT_EQ(XOf(*cached.At(u"2:6")), 61);
  // Occurrence 3 gets a new pattern instance and its plain node dies, but the part below is handed
  // over rather than rebuilt, and its link back must name the new instance.
  EXPECT_TRUE(plain.IsTargetDeleted());
  EXPECT_EQ(cached.At(u"3")->InstancedNode(), part);
  EXPECT_EQ(cached.At(u"3")->InstancedPart()->CachedInstance(), cached.At(u"3"));

  TGxGroupNode* inSub = cached.At(u"2")->InstancedAssembly();
  // The last argument decides whether nested patterns are searched: 9 lies inside 8, so it is
  // found only with true. Even then the search stays within one assembly, as the root does not see
  // pattern 8 of occurrence 2.
  EXPECT_EQ(builder.FindPattern(inSub, 9, false), nullptr);
  EXPECT_TRUE(cached.At(u"2:6")->StandsIn(*builder.FindElement(builder.FindPattern(inSub, 9, true), 4)));
  EXPECT_EQ(builder.FindPattern(&cached.root, 8, true), nullptr);  // another assembly's
}

TEST_F(ApplyTest, APatternInstanceTakesOverTheStateOfTheNodeThatItReplaces) {
  CachedInstance* node = cached.At(u"3");
  node->SetEdited(true);
  node->SetUnresolvedStatus(true);
  node->SetSuppressed(true);
  // The node is passed by address because the call replaces it: afterwards the pointer names the
  // new pattern instance, and the old one must not be used any more.
  ASSERT_TRUE(builder.ApplyPatternNode(&node, {7, 1}));
  EXPECT_EQ(node, cached.At<AMxCachedGraphicsPatternInstanceNode>(u"3"));
  EXPECT_TRUE(node->IsEdited() && node->IsUnresolved() && node->IsSuppressed());

  node->SetEdited(false);
  // The replacement must also have taken over the tie to the live occurrence, or a change there
  // would no longer mark it as edited.
  top[3].GetUFRxInstance()->Change();
  builder.ReactCacheGraphicsUFR();
  EXPECT_TRUE(node->IsEdited());
  // Destroying the node has to clear its entry too, so that a lookup gives null and not a dangling
  // pointer.
  node->Destroy(true);
  EXPECT_EQ(cached.At(u"3"), nullptr);
}

TEST_F(ApplyTest, WhatCannotBeAppliedChangesNothing) {
  const std::string before = cached.Outline();
  // The pointers and the outline are taken before the builder forgets occurrence 2. From then on
  // 2:5 is a node whose parent the builder cannot find, while the scene itself still has both.
  CachedInstance *root = &cached.rootInstance, *bolt1 = cached.At(u"1"), *orphan = cached.At(u"2:5"), *none = nullptr;
  builder.Remove(u"2");
  for (CachedInstance** node : {&root, &orphan, &none, static_cast<CachedInstance**>(nullptr)}) {
    EXPECT_FALSE(builder.ApplyPatternNode(node, {7, 1}));
    EXPECT_FALSE(builder.ApplyWeldNode(node));
  }
  // A pattern without its element is refused, whereas an empty list means "in no pattern": it
  // succeeds and moves nothing.
  EXPECT_FALSE(builder.ApplyPatternNode(&bolt1, {7}));
  EXPECT_TRUE(builder.ApplyPatternNode(&bolt1, {}));
  EXPECT_FALSE(builder.ApplyBodyOverrides(bolt1, {{Path(u"1"), 1}}));
  EXPECT_FALSE(builder.ApplyCacheGraphicsMetaData(bolt1, &bolt.document.SceneDoc()));
  // With the instanced node gone there is nothing to lay metadata on. The outline does not show
  // this loss, so it can still be compared with the first one.
  bolt1->DestroyInstancedNode();
  EXPECT_FALSE(builder.ApplySuppressedPatternNodes(&bolt1, {{7, 1}}));
  EXPECT_FALSE(builder.ApplyCacheGraphicsMetaData(bolt1, &top.document.SceneDoc()));
  EXPECT_FALSE(builder.ApplyCacheGraphicsMetaDataForPreview({}, nullptr));
  EXPECT_EQ(cached.Outline(), before);
}

TEST_F(ApplyTest, AWeldReplacesTheWholeSubtreeAndKeepsTheKey) {
  CachedInstance* node = cached.At(u"2");
  // These references outlive their targets and can tell that the targets were deleted, which raw
  // pointers could not.
  const RSeRef<TGxSceneNode> old = node, below = cached.At(u"2:5");
  // In the second round the node already is a weld; the call must succeed again and leave that
  // same node in place.
  for (int round = 0; round < 2; ++round) ASSERT_TRUE(builder.ApplyWeldNode(&node));
  // The weld stands last in the outline because it was added anew, yet it is still found under the
  // key "2"; the keys of what lay below it are gone.
  EXPECT_EQ(cached.Outline(), "1 3 4 w2[]");
  EXPECT_EQ(cached.At(u"2"), node);
  EXPECT_TRUE(old.IsTargetDeleted() && below.IsTargetDeleted());
  EXPECT_EQ(cached.At(u"2:5"), nullptr);
  const auto* beads = RSe::Cast<KWxCachedGraphicsWeldBeadNode>(node->InstancedAssembly());
  ASSERT_NE(beads, nullptr);
  EXPECT_EQ(beads->CachedInstance(), node);
  EXPECT_EQ(beads->GetSceneBuilder(), &builder);
}

TEST_F(ApplyTest, ADocumentsMetadataComesFromItsSceneOrItsCacheAndLeavesItsOccurrenceInPlace) {
  sub.Place(5, bolt, 55, {8, 1});
  // Paths in the document's metadata are relative to that document: its "5" lands on 2:5 because
  // the data is applied at occurrence 2.
  EXPECT_TRUE(builder.ApplyCacheGraphicsMetaData(cached.At(u"2"), &sub.document.SceneDoc()));
  EXPECT_EQ(cached.Outline(), "1 2[6 p8(e1(*5))] 3 4");
  EXPECT_EQ(XOf(*cached.At(u"2:5")), 55);

  const auto cache = std::make_shared<CGx::CacheFile>();
  cache->metaData = sub.Collect();
  // The cache says 56 where the live scene says 55, so the result shows which was read: once a
  // cache is set, it wins.
  cache->metaData.at(Path(u"5"))->SetTransform(CGx::Matrix(At(56)));
  sub.document.SceneDoc().SetCache(cache);
  EXPECT_TRUE(builder.ApplyCacheGraphicsMetaData(cached.At(u"2"), &sub.document.SceneDoc()));
  EXPECT_EQ(XOf(*cached.At(u"2:5")), 56);
  // The datum of the document's own root must not move the occurrence, which stays at the 20 given
  // to it by the assembly above. The local root path is only set during the call and must be empty
  // again after it.
  EXPECT_EQ(XOf(*cached.At(u"2")), 20);
  EXPECT_EQ(builder.GetLocalRootOccPath(), u"");
}

TEST_F(ApplyTest, AuxiliaryDataIsShared) {
  CGx::CacheMetaDataMap map = top.Collect();
  // The lambda keeps the strong pointer from living on in the test. After the map is cleared the
  // node alone holds the data, so destroying the node must release it.
  const std::weak_ptr<RSeAuxData> data = [&] {
    map.at(Path(u"3"))->SetObAuxData(std::make_shared<RSeAuxData>());
    return map.at(Path(u"3"))->GetObAuxData(false);
  }();
  builder.ApplyCacheGraphicsMetaData(map);
  map.clear();
  EXPECT_EQ(cached.At(u"3")->GetCachedAuxData(), data.lock());
  EXPECT_FALSE(data.expired());
  cached.At(u"3")->Destroy(true);
  EXPECT_TRUE(data.expired());
}

TEST_F(ApplyTest, SketchChainsAreMadeOnceAndMovedAfterwards) {
  using Sketch = SCxCachedGraphicsSketchNode;
  using RigidSet = SCxCachedGraphicsSketchRigidInstanceNode;
  // The first round makes the chain, the second must find it and only move it: the child counts
  // stay at 1 and 3 while, for example, rigid set 2 goes from 11 to 12.
  for (const double x : {1, 2}) {
    const auto bundle = [x](double more) { return CGx::SketchBundle{CGx::Matrix(At(x + more)), 0}; };
    // The last rigid set has the id of its sketch, which that one's leaf has too.
    EXPECT_TRUE(builder.ApplySketchInstances(
        cached.At(u"1"), Path(u"1"),
        {{Path(u"5"), bundle(0)}, {Path(u"5:2:9"), bundle(10)}, {Path(u"5:5"), bundle(20)}}, true));
    EXPECT_EQ(cached.At(u"1")->InstancedPart()->GetChildren().size(), 1u);
    EXPECT_EQ(cached.At<Sketch>(u"1_5")->GetChildren().size(), 3u);
    EXPECT_EQ(XOf(*cached.At<Sketch>(u"1_5")), x);
    // Keys join the occurrence path and the sketch path with an underscore. In "5:2:9" sketch 5
    // holds rigid set 2, which holds leaf 9, so the one entry yields two nodes, linked to each
    // other in both directions.
    EXPECT_EQ(XOf(*cached.At<RigidSet>(u"1_5:2")), x + 10);
    EXPECT_EQ(XOf(*cached.At<Sketch>(u"1_5:2:9")), x + 10);
    EXPECT_EQ(XOf(*cached.At<RigidSet>(u"1_5:5")), x + 20);
  }
  EXPECT_EQ(cached.At<RigidSet>(u"1_5:2")->InstancedComponent(), cached.At<Sketch>(u"1_5:2:9"));
  EXPECT_EQ(cached.At<Sketch>(u"1_5:2:9")->CachedInstance(), cached.At<RigidSet>(u"1_5:2"));
}

TEST_F(MetaTest, TheUpdateContextAllowsPositionOverridesAndDesignViews) {
  struct DesignViews : IFxAssemblyDesignViewUtil {
    void LoadAndDefer(FWxSceneDoc*, UFRxComponent*, const RDxPassiveOccPath&) override { calls += "L"; }
    void Reapply(FWxSceneDoc*, const std::vector<UFRxPassiveOccPath>&) override { calls += "R"; }
    void ReapplyBodyModifiers(FWxSceneDoc*, const RDxPassiveOccPath&, RSeRef<RSeIDed>) override { calls += "B"; }
    std::string calls;
  } views;
  // The design view calls are recorded as letters, which shows both which of them got through and
  // in what order.
  const Offered offered(views);
  FWxDesignViewManager manager;
  top.document.SceneDoc().DesignViewManager(&manager);
  top.OverrideBody(u"1", 17, bolt.body);
  top.OverridePosition(u"2", sub, 105, 1);

  const struct {
    std::uint32_t context;
    bool hasActiveView;
    std::size_t positions;
    const char* calls;
  } cases[] = {{0, true, 0, ""}, {4, true, 1, ""}, {2, false, 0, "L"}, {2, true, 0, "LRB"}};
  for (const auto& [context, hasActiveView, positions, calls] : cases) {
    manager.SetActiveDesignView(hasActiveView ? top.node : nullptr);
    views.calls.clear();
    // The context is given when the tree is made, so each case needs a tree of its own.
    CachedTree cached(top, context);
    cached.builder.ApplyCacheGraphicsMetaData(top.Collect());
    EXPECT_EQ(cached.Collect().at({})->GetBodyOverrideMap().size(), 1u);
    EXPECT_EQ(cached.Collect().at({})->GetPositionOverrideMap().size(), positions);
    cached.builder.LoadDocAndDeferCachedSceneNodeToRealForDesignView(sub.record.Rep(), Path(u"2"));
    cached.builder.ReapplyDesignView({Path(u"2")});
    cached.builder.ReapplyBodyDesignViewModifiers(&top.document.SceneDoc(), Path(u"1"));
    EXPECT_EQ(views.calls, calls);
  }
}

// --- Overrides -------------------------------------------------------------------------------------------------------

class CachedOverridesTest : public ApplyTest {
 protected:
  // Adds a cached node for a body or work feature under the occurrence with the given key; the id
  // is what overrides use to name it.
  TGxCachedGraphicsSceneNode& Leaf(const char16_t* key, std::uint32_t id, TGxSceneNode::ENodeType kind) {
    return *builder.Add(key, static_cast<std::int32_t>(id), kind, {}, {}).GetTarget();
  }

  PartModel drilled, milled;
  // The id must be declared before the leaf, whose initializer uses it.
  const std::uint32_t bodyId = bolt.body.GetNodeId();
  TGxCachedGraphicsSceneNode& leaf = Leaf(u"2:5", bodyId, TGxSceneNode::Body);
  AMxCachedGraphicsComponentNode& cachedSub = *cached.At(u"2")->InstancedAssembly();
};

TEST_F(CachedOverridesTest, OnlyAnEqualFirstPositionIsLeftOutAndBothMapsAreDumped) {
  EXPECT_EQ(Dumped(cachedSub, u"BodyOverrideMap"), "-");
  EXPECT_EQ(Dumped(cachedSub, u"PositionOverrideMap"), "-");
  // Inserting 1, 1, 2 leaves two positions, since the second equals the first, but three body
  // overrides, which are not compared. The flag goes in as false and is collected as true.
  for (const double x : {1, 1, 2}) {
    cachedSub.InsertPositionOverride(Path(u"5"), {false, Type::Instance, 8, At(x)});
    cachedSub.InsertBodyOverride(Path(u"5"), 17);
  }
  const CGx::CacheMetaDatum datum = *cached.Collect().at(Path(u"2"));
  EXPECT_EQ(datum.GetBodyOverrideMap().size(), 3u);
  EXPECT_EQ(datum.GetPositionOverrideMap(),
            (Collector::PositionOverrides{{Path(u"5"), {true, 2, 8, CGx::Matrix(At(1))}},
                                          {Path(u"5"), {true, 2, 8, CGx::Matrix(At(2))}}}));
  EXPECT_NE(Dumped(cachedSub, u"BodyOverrideMap").find("17"), std::string::npos);
  EXPECT_NE(Dumped(cachedSub, u"PositionOverrideMap").find("[1.0 0.0 0.0 2.0, 0.0 1.0"), std::string::npos);
}

TEST_F(CachedOverridesTest, ABodyFollowsItsOverridesAndTheOutermostWins) {
  const auto inSub = sub.OverrideBody(u"5", bodyId, drilled.body);
  cached.Refresh(u"2");
  EXPECT_EQ(leaf.ShownFullGfxNode(), &drilled.body);
  // The path is looked up from the root, though the override was made in the sub-assembly as "5";
  // the search has to add the prefix of occurrence 2.
  EXPECT_EQ(cached.root.FindOverrideBodyNode(Path(u"2:5"), bodyId, {}).GetTarget(), &drilled.body);
  EXPECT_FALSE(cached.root.FindOverrideBodyNode(Path(u"2:6"), bodyId, {}).HasTarget());

  const auto inTop = top.OverrideBody(u"2:5", bodyId, milled.body);
  // With the sub-assembly edited as well, both levels are worked through in one refresh, and the
  // inner override must not replace the outer one.
  cached.At(u"2")->SetEdited(true);
  cached.Refresh(u"0");
  EXPECT_EQ(leaf.ShownFullGfxNode(), &milled.body);
  // Taking the overrides away from the outside in uncovers the next one each time: milled, then
  // drilled, then the bolt's own body.
  top.node->DetachAttribute(inTop);
  cached.Refresh(u"0");
  EXPECT_EQ(leaf.ShownFullGfxNode(), &drilled.body);
  sub.node->DetachAttribute(inSub);
  cached.Refresh(u"2");
  EXPECT_EQ(leaf.ShownFullGfxNode(), &bolt.body);
}

TEST_F(CachedOverridesTest, AnOverrideThatTheCacheShowsLoadsNothingUntilItsOccurrenceIsEdited) {
  sub.OverrideBody(u"5", bodyId, drilled.body);
  builder.ApplyCacheGraphicsMetaData(top.Collect());
  // The flags are cleared after the metadata has been applied, so that they record just what the
  // refreshes load.
  sub.isLoaded = bolt.isLoaded = false;
  cached.Refresh();
  EXPECT_FALSE(sub.isLoaded || bolt.isLoaded || leaf.GetUseFullGfxNode());
  cached.Refresh(u"2:5");
  EXPECT_EQ(leaf.ShownFullGfxNode(), &drilled.body);
}

TEST_F(CachedOverridesTest, ABodyThatTheBuilderKnowsAsOverriddenIsNotMarked) {
  EXPECT_TRUE(cachedSub.DirtyCachedGraphicsBodyNode(u"6", bodyId));  // it has no leaf
  // The builder stores overrides by full path, 2:5, while the assembly asks for its own "5". An
  // entry counts even when its body is null, and the leaf must then stay out of the dirty map.
  builder.AddOverride(u"2:5", {{bodyId, nullptr}});
  EXPECT_FALSE(cachedSub.DirtyCachedGraphicsBodyNode(u"5", bodyId));
  EXPECT_TRUE(builder.IsDirtyMapEmpty());
}

TEST_F(CachedOverridesTest, AnOccurrenceMovesWithItsOverrideAndBackWithoutIt) {
  // The id 105 names occurrence 5 inside the sub-assembly.
  const auto position = top.OverridePosition(u"2", sub, 105, -5);
  cached.Refresh(u"0");
  EXPECT_EQ(XOf(*cached.At(u"2:5")), -5);
  cached.Refresh(u"2");  // which lays the sub-assembly's own places over it first
  EXPECT_EQ(XOf(*cached.At(u"2:5")), -5);
  EXPECT_FALSE(cached.At(u"2:5")->IsPositionOutOfDate());

  top.node->DetachAttribute(position);
  cached.Refresh(u"0");
  // Back at its own 50, the occurrence is marked out of date because its override vanished; its
  // sibling never had one and stays unmarked.
  EXPECT_EQ(XOf(*cached.At(u"2:5")), 50);
  EXPECT_TRUE(cached.At(u"2:5")->IsPositionOutOfDate());
  EXPECT_FALSE(cached.At(u"2:6")->IsPositionOutOfDate());
}

TEST_F(CachedOverridesTest, AnOverrideFromAboveKeepsAnOccurrenceUpToDateAndMovesWorkFeatures) {
  TGxCachedGraphicsSceneNode& plane = Leaf(u"2", 9, TGxSceneNode::WorkPlane);
  cachedSub.InsertPositionOverride(Path(u"5"), {true, Type::Instance, 0, At(1)});
  builder.AddPositionOverride(u"2:5", {true, Type::Instance, 0, At(2)});
  // The empty list drops the assembly's own override of 5, which alone would mark it out of date.
  // The builder's override of 2:5 still covers it, so the mark is not set.
  cachedSub.UpdateOverridePositions({}, Path(u"2"));
  EXPECT_FALSE(cached.At(u"2:5")->IsPositionOutOfDate());

  // The path is that of the occurrence, but type and id name the plane in it: the plane moves to 3
  // and the occurrence stays at 20.
  builder.AddPositionOverride(u"2", {true, Type::WorkPlane, 9, At(3)});
  EXPECT_FALSE(cached.At(u"2")->UpdatePositionOverrides(&builder));
  EXPECT_EQ(XOf(plane), 3);
  EXPECT_EQ(XOf(*cached.At(u"2")), 20);

  builder.CleanPositionOverrideMap();
  cached.At(u"2")->SetPositionOutOfDate(true);
  EXPECT_TRUE(cached.At(u"2")->UpdatePositionOverrides(&builder));  // its features must be placed anew
}

TEST_F(CachedOverridesTest, AWorkPlaneKeepsItsOverrideThroughAnEditOfItsAssemblyAndReturnsWithoutIt) {
  auto* live = sub.New<KWxWorkplaneNode>();
  live->SetNodeId(9);
  sub.node->AddChild(live);
  TGxCachedGraphicsSceneNode& plane = Leaf(u"2", 9, TGxSceneNode::WorkPlane);
  const auto position = top.OverridePosition(u"2", sub, 9, 3);
  // An edit of the sub-assembly reads the live plane, which lies at 0, so the override from above
  // has to be laid over it again in the same refresh.
  for (const char16_t* edited : {u"0", u"2"}) {
    cached.Refresh(edited);
    EXPECT_EQ(XOf(plane), 3) << ToUtf8(edited);
  }
  top.node->DetachAttribute(position);
  cached.Refresh(u"0");
  EXPECT_EQ(XOf(plane), 0);
}

// An occurrence and the work features in it go by one path.
TEST_F(CachedOverridesTest, WhatIsSetFreeReturnsThoughTheRestOfItsOccurrenceStaysMoved) {
  AssemblyModel inner;
  sub.Place(8, inner, 80);
  // The new occurrence has no cached node until this refresh, and the lookup below needs one.
  cached.Refresh(u"2");
  std::vector<TGxSceneNode*> shown{cached.At(u"2:8")};
  std::vector<SmartPtr<AMxPositionOverrideAttribute>> positions{top.OverridePosition(u"2", sub, 108, 1)};
  for (const std::uint32_t id : {9, 10}) {
    auto* live = inner.New<KWxWorkplaneNode>();
    live->SetNodeId(id);
    inner.node->AddChild(live);
    shown.push_back(&Leaf(u"2:8", id, TGxSceneNode::WorkPlane));
    positions.push_back(top.OverridePosition(u"2:8", inner, id, 1));
  }
  std::vector<double> expected{1, 1, 1};
  const double own[] = {80, 0, 0};
  // One override is detached after each check, so the places go from 1, 1, 1 to 80, 1, 1, then 80,
  // 0, 1 and finally 80, 0, 0. The last pass only checks, as there is nothing left to detach.
  for (std::size_t freed = 0; freed <= positions.size(); ++freed) {
    cached.Refresh(u"0");
    std::vector<double> places;
    for (TGxSceneNode* node : shown) places.push_back(XOf(*node));
    EXPECT_EQ(places, expected) << freed;
    if (freed == positions.size()) break;
    top.node->DetachAttribute(positions[freed]);
    expected[freed] = own[freed];
  }
}

TEST_F(CachedOverridesTest, AnUpdateThatIsNotFullKeepsTheOverrides) {
  sub.OverrideBody(u"5", bodyId, drilled.body);
  builder.ApplyCacheGraphicsMetaData(top.Collect());
  cachedSub.InsertPositionOverride(Path(u"6"), {true, Type::Instance, 0, At(1)});
  sub.Remove(6);
  // An update with false neither clears the override maps nor removes 2:6, although the live
  // occurrence 6 is already gone.
  EXPECT_TRUE(cachedSub.Update(false));
  const CGx::CacheMetaDatum datum = *cached.Collect().at(Path(u"2"));
  EXPECT_EQ(datum.GetBodyOverrideMap().size(), 1u);
  EXPECT_EQ(datum.GetPositionOverrideMap().size(), 1u);
  EXPECT_NE(cached.At(u"2:6"), nullptr);
}

}  // namespace
}  // namespace meta
