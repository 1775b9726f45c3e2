/*
 * Drives the scene builder over the fixture's small machine and checks the tree of instance,
 * component and leaf nodes that comes out. A key is the path of instance ids joined by colons,
 * with 0 for the root, and an underscore followed by an id names something inside an occurrence.
 * Some tests add instances directly, others let a cache fill the tree when a component is compiled
 * or a frame is drawn, and the isLoaded flags tell whether a model was opened for it. Nodes made
 * by hand have to be destroyed before a test ends, because the fixture compares the number of
 * transient objects.
 */
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "host/platform/Files.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "tests/cachedgraphics/scene/CoreFixture.h"
#include "tests/support/PartFixture.h"

using namespace handmade;
using Builder = KWxCachedGraphicsSceneBuilder;

// --- The tree of instances -------------------------------------------------------------------------------------------

TEST_F(CachedCore, EachKindOfInstanceGetsItsNodesAndNothingIsLoaded) {
  // Each placement gives the builder another reason to leave a node out, empty or suppressed: 5
  // and 6 are to get no node, 7 has no document, 8 is suppressed, 9 is local and 10 is a drawing.
  File drawing(IFxDocument::Drawing);
  machine.Place(5, &bolt).IsInstanceToFactory(true);
  machine.Place(6, &bolt).SetBoundState(UFRx::Export, true);
  machine.Place(7, nullptr);
  machine.Place(8, &axle).Suppressed(true);
  machine.Place(9, &axle).IsLocal(true);
  machine.Place(10, &drawing);
  axle.Place(11, &machine);  // a circle
  // Suppresses 2:4 through the root's representation and not on its own instance, so 2:3, the same
  // bolt in the same axle, still shows.
  machine.record.Rep()->SetSuppressedByLegacySysLOD(Path(u"2:4"), true);
  Scene scene(machine);

  // In these rows an instance that shows nothing counts as unresolved, whether it is suppressed,
  // lacks a document or closes a circle. Instance 9 shows a part although the axle is an assembly,
  // because a local instance is shown as a part.
  enum EShows { Nothing, Part, Assembly };
  const struct {
    const char16_t* key;
    EShows shows;
    bool isSuppressed;
  } rows[] = {{u"1", Part, false},    {u"2", Assembly, false}, {u"2:3", Part, false}, {u"2:4", Nothing, true},
              {u"7", Nothing, false}, {u"8", Nothing, true},   {u"9", Part, false},   {u"2:11", Nothing, false}};
  for (const auto& row : rows) {
    SCOPED_TRACE(ToUtf8(row.key));
    AMxCachedGraphicsInstanceNode* node = scene.Instance(row.key);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->InstancedPart() ? Part : node->InstancedAssembly() ? Assembly : Nothing, row.shows);
    EXPECT_EQ(node->IsUnresolved(), row.shows == Nothing);
    EXPECT_EQ(node->IsSuppressed(), row.isSuppressed);
    EXPECT_EQ(node->GetUFRxInstance(), scene.builder.FindUFRxInstance(row.key));
    if (row.shows != Nothing) {
      EXPECT_EQ(node->InstancedComponent()->PassivePathStr(), row.key);
    }
  }
  // The instances below a suppressed or a local assembly are not entered, so 8:3 and 9:3 lead
  // nowhere.
  for (const char16_t* key : {u"5", u"6", u"10", u"8:3", u"9:3"}) EXPECT_FALSE(scene.Instance(key));
  // Eight instances are placed in the machine itself; without 5 and 6 that leaves six.
  EXPECT_EQ(scene.root->GetChildren().size(), 6u);  // with the drawing's, which no key names
  EXPECT_EQ(scene.Instance(u"0"), scene.rootInstance.GetTarget());
  EXPECT_FALSE(machine.isLoaded || axle.isLoaded || bolt.isLoaded);
}

TEST_F(CachedCore, PositionsComeFromTheAssembliesThatAreInMemory) {
  // The machine holds the position of 2, so that is 20. The position of 2:3 is held by the axle,
  // which is not in memory, so it stays at 0 instead of the fixture's 3.
  machine.isLoaded = true;
  Scene scene(machine);
  EXPECT_EQ(XOf(scene.Instance(u"2")), 20);
  EXPECT_EQ(XOf(scene.Instance(u"2:3")), 0);
}

TEST_F(CachedCore, AddingAnInstanceAgainReplacesItsSubtree) {
  Scene scene(machine);
  AMxCachedGraphicsInstanceNode* node = scene.Instance(u"2");
  // References and not raw pointers, because both targets are expected to be destroyed and a
  // reference can still be asked whether it has one.
  const RSeRef<Node> oldAssembly = node->InstancedNode(), oldBolt = scene.Instance(u"2:3");

  // The instance node is kept, so the root still has two children, but its component and all below
  // it are built anew. The new 2:3 has to hang in the new assembly.
  EXPECT_TRUE(scene.builder.AddInstance(node->GetUFRxInstance(), nullptr, {}));
  EXPECT_EQ(scene.Instance(u"2"), node);
  EXPECT_EQ(scene.root->GetChildren().size(), 2u);
  EXPECT_FALSE(oldAssembly.HasTarget() || oldBolt.HasTarget());
  ASSERT_TRUE(scene.Instance(u"2:3"));
  EXPECT_TRUE(scene.Instance(u"2:3")->StandsIn(*node->InstancedAssembly()));
  EXPECT_EQ(XOf(node), 20);
  EXPECT_EQ(XOf(scene.Instance(u"2:4")), 4);
  EXPECT_TRUE(bolt.isLoaded);  // the axle has no cache
}

// The axle's cache serves if its document is not dirty and its last active design view matches the
// chosen one. Row 2 has Open active and chosen, so the cache is used; row 3 has Open active but
// nothing chosen, so the bolt's model is loaded instead.
TEST_F(CachedCore, AnAddedAssemblyUsesItsOwnCacheOnlyWhereThatShowsTheRightThing) {
  axle.CacheBody(u"3", 1);
  const struct {
    bool isDirty;
    const char16_t *active, *chosen;
    bool isUsed;
  } rows[] = {{false, u"", nullptr, true},
              {false, u"Open", u"Open", true},
              {false, u"Open", nullptr, false},
              {true, u"", nullptr, false}};
  std::uint32_t id = 20;
  for (const auto& row : rows) {
    Scene scene(machine);
    const WString key = Format(u"%u", ++id);
    // The fixture's documents outlive the scene of a row, so a bolt loaded for one row would still
    // count as loaded in the next.
    bolt.isLoaded = false;
    axle.Doc().SetDirty(row.isDirty);
    axle.record.LastActiveDesignView(row.active);
    if (row.chosen) scene.builder.InsertSelectedDVName(key, row.chosen);

    ASSERT_TRUE(scene.builder.AddInstance(&machine.Place(id, &axle), nullptr, {}));
    scene.Component(key)->PreCompile(nullptr);
    EXPECT_EQ(scene.builder.GetCachedGraphicsBodyNode(key + u":3", 1).HasTarget(), row.isUsed) << id;
    EXPECT_EQ(bolt.isLoaded, !row.isUsed) << id;
    // The cache is read for the new occurrence alone: 2:3 is the same bolt in another occurrence
    // of the axle and gets no body. The builder's local root path is empty once the load is over.
    EXPECT_FALSE(scene.builder.GetCachedGraphicsBodyNode(u"2:3", 1).HasTarget());
    EXPECT_EQ(scene.builder.GetLocalRootOccPath(), u"");
  }
}

TEST_F(CachedCore, InstancesWithoutADocumentAreAddedEmptyOrNotAtAll) {
  Scene scene(machine);
  Builder& builder = scene.builder;
  // No instance at all, and an instance not marked local that is handed to the function for local
  // ones: both are refused.
  EXPECT_FALSE(builder.AddInstance(nullptr, nullptr, {}));
  EXPECT_FALSE(builder.AddLocalInstance(&machine.Place(5, &bolt), nullptr, {}));

  // Both 6 and 7 lack a document and are flagged unresolved, and both get a node. Only the node of
  // 6, whose resolver status is 0, is marked unresolved, and it still takes its position.
  UFRxInstance& lost = machine.Place(6, nullptr, At(6));
  lost.Unresolved(true);
  lost.ResolverStatus(0);
  machine.Place(7, nullptr).Unresolved(true);
  EXPECT_TRUE(builder.AddInstance(&lost, nullptr, {}));
  EXPECT_TRUE(builder.AddInstance(builder.FindUFRxInstance(u"7"), nullptr, {}));
  EXPECT_TRUE(scene.Instance(u"6")->IsUnresolved());
  EXPECT_EQ(XOf(scene.Instance(u"6")), 6);
  EXPECT_FALSE(scene.Instance(u"7")->IsUnresolved());

  // Suppression stops the load: the node exists and is marked, while the bolt's document stays
  // closed.
  UFRxInstance& suppressed = machine.Place(8, &bolt);
  suppressed.Suppressed(true);
  EXPECT_TRUE(builder.AddInstance(&suppressed, nullptr, {}));
  EXPECT_TRUE(scene.Instance(u"8")->IsSuppressed());
  EXPECT_FALSE(bolt.isLoaded);

  // A document that cannot be had differs from having none: the call fails and leaves no node
  // under the key.
  bolt.isMissing = true;
  EXPECT_FALSE(builder.AddInstance(&machine.Place(9, &bolt), nullptr, {}));
  EXPECT_FALSE(scene.Instance(u"9"));
}

TEST_F(CachedCore, AnOccurrenceThatHasLostItsDocumentKeepsItsNode) {
  Scene scene(machine);
  const RSeRef<Node> node = scene.Instance(u"2"), shown = scene.Component(u"2");
  UFRxInstance& lost = machine.Place(2, nullptr, At(6));
  // The first round takes the shown axle away, the second adds an occurrence that is already
  // empty. In both, the node has to stay the same one and move to the new position.
  for (int round = 0; round < 2; ++round) {
    EXPECT_TRUE(scene.builder.AddInstance(&lost, nullptr, {}));
    EXPECT_EQ(scene.root->GetChildren().size(), 2u);
    EXPECT_EQ(scene.builder.Find(u"2"), node);
    EXPECT_FALSE(shown.HasTarget());
    EXPECT_EQ(XOf(node.GetTarget()), 6);
  }
}

TEST_F(CachedCore, CirclesEndWithoutARootRepToo) {
  axle.Place(11, &machine);
  // This root belongs to no Scene, so the test has to destroy it with its children, or TearDown
  // counts them as left over.
  auto* root = RSe::New<KWxCachedGraphicsComponentNode>(RSe::TransientSegment());
  Builder builder(nullptr, nullptr, root, nullptr, machine.record.Component()->LWNotificationManager(true));
  EXPECT_TRUE(builder.AddInstance(machine.record.Component()->FindInstance(2), nullptr, {}));
  // 2:11 is the machine inside its own axle. It gets an instance node with nothing below, and that
  // ends the recursion.
  ASSERT_TRUE(builder.FindInstanceNode(u"2:11"));
  EXPECT_FALSE(builder.FindInstanceNode(u"2:11")->InstancedNode().HasTarget());
  root->Destroy(true);
}

TEST_F(CachedCore, TheFirstLocalInstanceWithWeldBeadsBecomesTheWeld) {
  const auto local = [&](std::uint32_t id) -> UFRxInstance* {
    UFRxInstance& instance = machine.Place(id, &axle);
    instance.IsLocal(true);
    return &instance;
  };
  Scene scene(machine);
  // 5 is added while the axle has no weld beads. They arrive before 6, which therefore becomes the
  // weld; 7 finds that role taken and is shown as a part, like 5.
  EXPECT_TRUE(scene.builder.AddInstance(local(5), nullptr, {}));
  axle.Doc().SceneRoot()->AddChild(
      RSe::New<KWxWeldbeadInstanceNode>(axle.document.Graphics(), nullptr, nullptr, At(0)));
  EXPECT_TRUE(scene.builder.AddInstance(local(6), nullptr, {}));
  EXPECT_TRUE(scene.builder.AddInstance(local(7), nullptr, {}));

  EXPECT_EQ(scene.root->FindWeldBeadInstanceNode().GetTarget(), scene.Instance(u"6"));
  EXPECT_TRUE(scene.Instance(u"5")->InstancedPart() && scene.Instance(u"7")->InstancedPart());
}

TEST_F(CachedCore, AWeldThatJoinsAShownSceneIsSeenByItsViews) {
  Scene scene(machine);
  RecordedView view(machine.document);
  // The view walks the scene once before the weld exists, so the later frame shows whether it
  // learns of a branch that joins afterwards.
  view.Frame();
  axle.Doc().SceneRoot()->AddChild(
      RSe::New<KWxWeldbeadInstanceNode>(axle.document.Graphics(), nullptr, nullptr, At(0)));
  machine.Place(5, &axle).IsLocal(true);
  ASSERT_TRUE(scene.builder.AddInstance(scene.builder.FindUFRxInstance(u"5"), nullptr, {}));

  bolt.CacheBody(u"", 1);
  scene.builder.Add(u"5", 1, Node::Body, {}, {})->SetCacheLeaf(bolt.Cache().items[0].leaf);
  EXPECT_EQ(view.Frame().size(), 1u);
}

// --- The map of nodes ------------------------------------------------------------------------------------------------

TEST_F(CachedCore, AKeyStaysWithItsNodeWhileThatLives) {
  Scene scene(machine);
  const RSeRef<Node> first = RSe::New<TGxGroupNode>(RSe::TransientSegment()), second = scene.sceneRoot;
  scene.builder.Add(u"1_9", first);
  // An Add under a key whose node lives changes nothing. Once that node is destroyed the entry
  // yields no target, and the key can be given to another.
  scene.builder.Add(u"1_9", second);
  EXPECT_EQ(scene.builder.Find(u"1_9"), first);
  first->Destroy(true);
  EXPECT_FALSE(scene.builder.Find(u"1_9").HasTarget());
  scene.builder.Add(u"1_9", second);
  EXPECT_EQ(scene.builder.Find(u"1_9"), second);
  EXPECT_TRUE(scene.builder.Remove(u"1_9"));
  EXPECT_FALSE(scene.builder.Remove(u"1_9"));
}

TEST_F(CachedCore, CleaningForgetsOneRefreshAndTheOccurrencesThatHaveGone) {
  Scene scene(machine);
  Builder& builder = scene.builder;
  // The scene root is no body node. The cast only supplies an address to compare, so no method of
  // a body may be called through it.
  const auto body = RSeRef<PMxBodyNode>::UncheckedCast(scene.sceneRoot);
  builder.GetOrAddSketchNode(scene.Component(u"2:4"), u"2:4", 5);
  builder.SetDirty(u"1");
  builder.SetPending(u"1", true);
  builder.SetDeferred(u"1", true);
  builder.InsertSelectedDVName(u"2", u"Open");
  // For id 1 the first entry wins: the later null does not replace the body, and only id 2 is
  // added. Position overrides keep the order in which they came, 8 before 7.
  builder.AddOverride(u"1", {{1, body}});
  builder.AddOverride(u"1", {{1, nullptr}, {2, nullptr}});
  builder.AddPositionOverride(u"1", {true, 32, 8, At(1)});
  builder.AddPositionOverride(u"1", {true, 32, 7, At(2)});

  std::vector<PositionOverrideData> positions;
  ASSERT_TRUE(builder.FindPositionOverrides(u"1", positions));
  EXPECT_EQ((std::vector{positions.at(0).nodeId, positions.at(1).nodeId}), (std::vector{8u, 7u}));
  EXPECT_EQ(builder.GetOverrideMap(u"1"), (OverrideBodyMap{{1, body}, {2, nullptr}}));

  std::list<IDumpObj*> children;
  builder.Dump_Children(IDumpObj::AllChildren, {}, children);
  ASSERT_EQ(children.size(), 3u);
  RSeDumpAttrs attrs;
  children.back()->Dump_Attributes(attrs);
  WString dump;
  for (const auto& [name, value] : attrs.Attrs()) dump += value;
  // This is the matrix of At(2), written row by row, with the shift along x at the end of the
  // first row.
  EXPECT_NE(dump.find(u"[1.0 0.0 0.0 2.0, 0.0 1.0 0.0 0.0, 0.0 0.0 1.0 0.0, 0.0 0.0 0.0 1.0]"), WString::npos);

  // 2:4 no longer exists in the axle, but its key is kept while its parent 2 is pending. The first
  // cleaning therefore leaves it, and the second, after the flag is taken back, forgets it.
  axle.record.Component()->RemoveInstance(4);
  builder.SetPending(u"2", true);
  builder.CleanDirtyMap();
  EXPECT_TRUE(builder.Find(u"2:4").HasTarget());
  builder.SetPending(u"2", false);
  builder.CleanDirtyMap();
  EXPECT_FALSE(builder.Find(u"2:4").HasTarget());
  // Only the key of the occurrence goes; the sketch node filed under 2:4_5 keeps its own.
  for (const char16_t* key : {u"0", u"2:3", u"2:4_5"}) EXPECT_TRUE(builder.Find(key).HasTarget());
  // These four tables last for one refresh and dump as a dash when empty. The pending and deferred
  // flags of 1 and the builder's own dirty flag survive the cleaning.
  for (const char16_t* map : {u"DirtyMap", u"OverrideBodymap", u"PositionOverrideMap", u"SelectedDVMap"})
    EXPECT_EQ(Dumped(*children.back(), map), "-");
  EXPECT_TRUE(builder.IsCacheDirty() && builder.IsPending(u"1") && builder.IsDeferred(u"1"));
}

TEST_F(CachedCore, TheMapDumpsItsTablesWithTheirTitles) {
  Scene scene(bolt);
  // Even the value false makes an entry, so 4 appears in the table of deferred instances.
  scene.builder.SetDeferred(u"4", false);
  scene.builder.AddOverride(u"4:1", {{7, nullptr}, {8, nullptr}});
  scene.builder.InsertSelectedDVName(u"4", u"Open");
  scene.builder.Remove(u"0");
  scene.builder.Add(u"9", nullptr);

  std::list<IDumpObj*> children;
  scene.builder.Dump_Children(IDumpObj::AllChildren, {}, children);
  IDumpObj& map = *children.back();
  EXPECT_EQ(Dumped(map, u"Path2NodeMap"), "Path\tNode\n9\t-\n");
  EXPECT_EQ(Dumped(map, u"OverrideBodymap"), "Path\tNumOfItems\n4:1\t2\n");
  EXPECT_EQ(Dumped(map, u"SelectedDVMap"), "Path\tDVName\n4\tOpen\n");
  EXPECT_TRUE(Dumped(map, u"DefddInstMap").starts_with("Path\tDefddInst\n4\t"));

  // Without entries this table still dumps its title line, unlike those emptied by CleanDirtyMap,
  // which shrink to a dash.
  scene.builder.Remove(u"9");
  EXPECT_EQ(Dumped(map, u"Path2NodeMap"), "Path\tNode\n");
}

TEST_F(CachedCore, NodesMayOutliveTheirBuilder) {
  Scene scene(machine);
  scene.builder.GetOrAddSketchNode(scene.Component(u"1"), u"1", 5);
  const std::vector<RSeRef<Node>> instances = scene.root->GetChildren();
  KWxCachedGraphicsComponentNode* part = scene.Component(u"1");

  // The argument false leaves the children alive, which is why they were collected first and are
  // destroyed at the end. They have lost their builder, and calls that would need it have to
  // answer with nothing.
  scene.root->Destroy(false);
  EXPECT_FALSE(part->GetSceneBuilder());
  EXPECT_FALSE(part->AddCachedBodyNode(1, Node::Body, true, {}, {}).HasTarget());
  EXPECT_FALSE(part->GetNodeAtOccPath(u"2").HasTarget() || part->RemoveNodeAtOccPath(u"2"));
  EXPECT_TRUE(part->CachedInstance()->RespondToChange());
  for (const RSeRef<Node>& instance : instances) instance->Destroy(true);
}

// --- Leaves ----------------------------------------------------------------------------------------------------------

TEST_F(CachedCore, EachKindOfItemBecomesOneLeafAtTheEndOfItsChain) {
  Scene scene(machine);
  // The ids run from the outermost group to the innermost, while the chains below are read from
  // the leaf up. A custom body therefore hangs in 13, in 12, in 11, and a mesh body in 22, in 21.
  const TGxCustomNodeIds custom{11, 12, 13};
  const TGxMeshNodeIds mesh{21, 22};
  using Chain = std::vector<std::pair<std::int32_t, std::uint32_t>>;  // kind and id, from the leaf up
  const struct {
    Node::ENodeType kind;
    Chain above;
  } rows[] = {{Node::Body, {}},
              {Node::WorkPoint, {}},
              {Node::WorkAxis, {}},
              {Node::WorkPlane, {}},
              {Node::Sketch3D, {}},
              {Node::CustomBody, {{7, 13}, {6, 12}, {4, 11}}},
              {Node::CustomGraphicsGroup, {{6, 12}, {4, 11}}},
              {Node::MeshBody, {{13, 22}, {11, 21}}}};
  // The rows use the ids -2 to 5, so negative ids and zero are covered too; the first cache id is
  // 2:3_-2.
  std::int32_t id = -3;
  for (const auto& row : rows) {
    SCOPED_TRACE(row.kind);
    const auto leaf = scene.builder.Add(u"2:3", ++id, row.kind, custom, mesh);
    ASSERT_TRUE(leaf.HasTarget());
    EXPECT_EQ(leaf->NodeType(), row.kind);
    EXPECT_EQ(leaf->CacheId(), Format(u"2:3_%d", id));
    EXPECT_EQ(leaf->GetDbBridge(), &scene.bridge);
    // A trailing zero names the same occurrence, and adding an id again returns the leaf that is
    // already there.
    EXPECT_EQ(scene.builder.Add(u"2:3:0", id, row.kind, custom, mesh), leaf);

    Chain above;
    for (auto group = leaf->GetParent(); group.GetTarget() != scene.Component(u"2:3"); group = group->GetParent())
      above.emplace_back(group->NodeType(), group->GetNodeId());
    EXPECT_EQ(above, row.above);
  }
  // Five leaves hang directly in the component; custom group 11 and mesh group 21 make seven.
  EXPECT_EQ(scene.Component(u"2:3")->GetChildren().size(), 7u);  // both kinds of custom graphics share their groups
  EXPECT_EQ(scene.Component(u"2:3")->GetCachedMeshFeatureNode(22)->GetNodeId(), 22u);

  for (const Node::ENodeType kind :
       {Node::ClientFeature, Node::MeshGroup, Node::RigidSetInstance, Node::PatternInstance})
    EXPECT_FALSE(scene.builder.Add(u"1", 1, kind, custom, mesh).HasTarget());
  for (const char16_t* key : {u"0", u"", u"99"})
    EXPECT_FALSE(scene.builder.Add(key, 1, Node::Body, {}, {}).HasTarget());
  EXPECT_TRUE(scene.builder.Add(u"2", 1, Node::Body, {}, {}).HasTarget());
  EXPECT_FALSE(scene.builder.GetCachedGraphicsBodyNode(u"2", 1).HasTarget());  // no part
}

TEST_F(CachedCore, SketchItemsLandInTheirSketchOrBelowTheirRigidSet) {
  Scene scene(machine);
  Builder& builder = scene.builder;
  // Each item gets a sketch node of its own, filed under the part's key and the item's id, and the
  // leaf hangs in that node for both kinds.
  const auto first = builder.Add(u"1", 5, Node::PlanarSketch, {}, {}),
             second = builder.Add(u"1", 6, Node::CachedSketch, {}, {});
  EXPECT_EQ(first->GetParent(), builder.Find(u"1_5"));
  EXPECT_EQ(second->GetParent(), builder.Find(u"1_6"));
  EXPECT_EQ(builder.GetCachedGraphicsSketchNode(u"1", 5), first);
  EXPECT_FALSE(builder.GetCachedGraphicsSketchNode(u"1", 6).HasTarget());  // only the first sketch is asked

  // The leaf is found even without the entry in the map, so adding it again, under the other kind,
  // returns the same leaf and does not file its parent anew.
  builder.Remove(u"1_6");
  EXPECT_EQ(builder.Add(u"1", 6, Node::PlanarSketch, {}, {}), second);
  EXPECT_FALSE(builder.Find(u"1_6").HasTarget());

  // 5:2 is a rigid set in sketch 5, and its instance is filed under 1_5:2. An item added there
  // lies in the node which that instance shows, and which can also be found with the item's id
  // appended, as 1_5:2:9.
  builder.ApplySketchInstances(scene.Instance(u"1"), Path(u"1"), {{Path(u"5:2"), {}}}, true);
  builder.Add(u"1_5:2", 8, Node::CachedSketch, {}, {});
  const auto placed = builder.Add(u"1_5:2", 9, Node::CachedSketch, {}, {});
  EXPECT_EQ(placed->GetParent(), builder.Find(u"1_5:2:9"));
  EXPECT_EQ(placed->GetParent(), scene.Instance(u"1_5:2")->InstancedNode());
}

// --- Loading ---------------------------------------------------------------------------------------------------------

TEST_F(CachedCore, TheFirstFrameLoadsTheCacheAndNoModel) {
  for (const char16_t* key : {u"1", u"2:3", u"2:4", u"77"}) machine.CacheBody(key, 1);
  machine.CacheDatum(u"2").SetTransform(CGx::Matrix(At(20)));
  machine.CacheDatum(u"2:4").SetTransform(CGx::Matrix(At(4)));
  machine.CacheDatum(u"2:4").PushPatternPath(7);
  machine.CacheDatum(u"2:4").PushPatternPath(1);
  Scene scene(machine);
  KwTgCachedGraphicsUtil::LoadCacheGraphicsMetaData(&scene.builder, &machine.Doc());

  RecordedView view(machine.document);
  EXPECT_EQ(view.Frame().size(), 3u);
  // The bodies are one wide. Key 1 is given no transform and lies at 0, 2:3 lies at 20 and 2:4 at
  // 20 + 4, so the bounds run from 0 to 25 with their middle at 12.5. Key 77 names no occurrence
  // and adds nothing.
  EXPECT_EQ(view.walk.Bounds().Center(), OlGePoint3d(12.5, 0.5, 0));
  EXPECT_EQ(view.Frame().size(), 3u);
  EXPECT_FALSE(view.HasRecorded());
  EXPECT_FALSE(axle.isLoaded || bolt.isLoaded);

  std::vector<TGxCacheDebugNode*> loads;
  scene.builder.GetCachedGraphicsDebugInfo(loads);
  EXPECT_EQ(loads.size(), 1u);
  // Going through the deferred list marks 77, which has no node, as dirty, and the builder's cache
  // with it.
  scene.builder.LoadNodesOnDeferredList();
  EXPECT_TRUE(scene.builder.IsDirty(u"77") && scene.builder.IsCacheDirty());

  scene.Instance(u"2")->Invalidate(true, Node::Rebuild);  // empties its part, and does not enter the pattern
  // 2:3 has been emptied, so 1 and the patterned 2:4 remain.
  EXPECT_EQ(view.Frame().size(), 2u);
}

TEST_F(CachedCore, ALoadThatFailsIsTriedAgain) {
  const ScratchFolder folder;
  const WString path = folder.path + u"CachedCore.cgx";
  Scene scene(machine);
  // Gives instance 1 a component that reads from a file. It has to be tied to its instance and to
  // the builder by hand, because AddInstance is not used here.
  auto* node = RSe::New<KWxCachedGraphicsComponentNode>(RSe::TransientSegment(), path, 0u);
  scene.Instance(u"1")->DestroyInstancedNode();
  auto* instance = RSe::Cast<AMxCachedGraphicsInstanceNode>(scene.root->GetChildren()[0].GetTarget());
  scene.builder.Add(u"1", instance);
  instance->SetInstancedNode(node);
  node->SetInstanceObserver(instance);
  node->SetSceneBuilder(&scene.builder);
  // A path other than the empty one, so that compile can check that it is the same after every
  // attempt, failed or not.
  scene.builder.SetLocalRootOccPath(u"2");
  const auto compile = [&] {
    node->PreCompile(nullptr);
    EXPECT_EQ(scene.builder.GetLocalRootOccPath(), u"2");
    return IsLoaded(*node);
  };

  EXPECT_FALSE(compile());  // no file
  // A file with structure but no body does not count as loaded, so the next compile reads it again
  // and finds the body added meanwhile.
  bolt.Cache().TakeStructure(bolt.record);
  ASSERT_TRUE(bolt.Cache().Save(path));
  EXPECT_FALSE(compile());  // nothing in it
  bolt.CacheBody(u"", 1);
  ASSERT_TRUE(bolt.Cache().Save(path));
  EXPECT_TRUE(compile());
  EXPECT_EQ(node->Attributes()->Size(), 3u);

  struct : RSeObjectObserver {
    int events = 0;
    // The comparison adds 0 or 1, so only events with the number 6 are counted.
    bool OnEvent(const RSeEvent* event) override { return events += event->Event() == 6; }
  } observer;
  RSeNotifier::NotifyOnEventTo(node, ~0ull, &observer);
  // The file now has two bodies, but a loaded component does not read it again and keeps its one
  // child. Replace, even with the same path, sends the event once and makes the next compile load
  // both.
  bolt.CacheBody(u"", 2);
  ASSERT_TRUE(bolt.Cache().Save(path));
  compile();
  EXPECT_EQ(node->GetChildren().size(), 1u);
  node->Replace(path, 0);
  EXPECT_EQ(observer.events, 1);
  EXPECT_TRUE(compile());
  EXPECT_EQ(node->GetChildren().size(), 2u);
}

TEST_F(CachedCore, APreviewIsDrawnFromTheCacheAlone) {
  using namespace KwTgCachedGraphicsUtil;
  File empty(IFxDocument::Assembly);
  Scene scene(empty);
  RSeRef<AMxTransientInstanceNode> preview;
  EXPECT_FALSE(IsCachedGraphicsAvailableForPreview(&empty.Doc(), &axle.Doc(), nullptr));
  // Even the failed attempt hands out a preview node, which the test has to destroy.
  EXPECT_FALSE(LoadCachedGraphicsForPreview(scene.sceneRoot, &axle.Doc(), preview));
  preview->Destroy(true);

  axle.CacheBody(u"3", 1);
  axle.CacheDatum(u"3").SetTransform(CGx::Matrix(At(3)));
  FWxPartAssemblyFileOptions options;
  // Three conditions have to hold: the axle has a cache, the options allow a cached preview, and
  // the receiving document is light-weight. The checks around here take them away one at a time.
  EXPECT_TRUE(IsCachedGraphicsAvailableForPreview(&empty.Doc(), &axle.Doc(), &options));
  options.AllowsCachedPreview(false);
  EXPECT_FALSE(IsCachedGraphicsAvailableForPreview(&empty.Doc(), &axle.Doc(), &options));
  empty.Doc().SetLWResolvedState(false);
  EXPECT_FALSE(IsCachedGraphicsAvailableForPreview(&empty.Doc(), &axle.Doc(), nullptr));

  ASSERT_TRUE(LoadCachedGraphicsForPreview(scene.sceneRoot, &axle.Doc(), preview));
  EXPECT_EQ(preview->InstancedNode()->BoundingBox(nullptr).Center(), OlGePoint3d(3.5, 0.5, 0));
  EXPECT_FALSE(bolt.isLoaded);
  // Clearing empties the preview but leaves its instance node, which is still the test's to
  // destroy.
  EXPECT_TRUE(ClearPreviewNodesIfNecessary(scene.sceneRoot));
  EXPECT_FALSE(preview->InstancedNode().HasTarget());
  preview->Destroy(true);
}
