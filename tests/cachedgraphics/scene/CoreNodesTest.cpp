/*
 * Checks how a cached scene behaves once it exists: how its nodes are found, how groups of
 * instances are changed as one, when live model nodes replace cached leaves, and how a refresh
 * runs. A change marks an occurrence, and a refresh, started by the render observer or by the test
 * itself, then brings in what the model has, unless the document is busy. Tests that compare with
 * a live body use a fixture whose bolt has one. Flags and contexts that are set globally are put
 * back inside the test, because the next one would see them.
 */
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/KWxCachedGraphicsWeldBeadNode.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/update/KWxCachedGraphicsRenderObserver.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxSVxClientContext.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "tests/cachedgraphics/scene/CoreFixture.h"
#include "tests/support/PartFixture.h"

#include <numbers>

using namespace handmade;
using namespace KwTgCachedGraphicsUtil;

namespace {

// Turns a path of references into plain pointers, so that it can be compared with a list written
// out in the test.
std::vector<TGxSceneNode*> NodesOf(const TGxScenePath& path) {
  std::vector<TGxSceneNode*> nodes;
  for (const auto& node : path) nodes.push_back(node.GetTarget());
  return nodes;
}

// The pattern path holds pairs of pattern id and element id, outermost first: {7, 1, 8, 2} is
// element 2 of pattern 8 within element 1 of pattern 7. A failed assertion leaves only this
// helper, and the calling test goes on.
void PutInPattern(Scene& scene, const WString& key, const std::vector<std::uint32_t>& patternPath) {
  AMxCachedGraphicsInstanceNode* node = scene.Instance(key);
  ASSERT_TRUE(scene.builder.ApplyPatternNode(&node, patternPath));
}

// The bolt has a live body.
class CachedCoreModel : public CachedCore {
 protected:
  Part part{bolt.document};
  PMxBodyNode& body = part.Add(mix::make_box(bolt.document.Partition(), {1, 1, 1}));

  // The leaf is looked up by the id of the live body and has to show that very node. A missing
  // leaf gives false, and so does one that shows something else.
  bool ShowsModel(Scene& scene, const WString& key) {
    const auto leaf = scene.builder.GetCachedGraphicsBodyNode(key, static_cast<std::int32_t>(body.GetNodeId()));
    return leaf.HasTarget() && leaf->ShownFullGfxNode() == &body;
  }
};

}  // namespace

// --- Finding ---------------------------------------------------------------------------------------------------------

TEST_F(CachedCore, TheSceneIsFoundAmongLiveNodesWhileTheDocumentIsLightWeight) {
  // A live node goes in before the cached scene, so the lookups cannot count on the cached root
  // being the first child.
  machine.Doc().SceneRoot()->AddChild(RSe::New<TGxInstanceNode>(machine.document.Graphics()));
  EXPECT_FALSE(HasCachedGraphicsSceneRoot(&machine.Doc()) || GetSceneBuilder(machine.Doc().SceneRoot()));
  Scene scene(machine);
  const auto leaf = scene.builder.Add(u"2:3", 4, Node::Body, {}, {});

  EXPECT_EQ(GetSceneBuilder(scene.sceneRoot), &scene.builder);
  EXPECT_EQ(GetCachedGraphicsRootComponentNode(&machine.Doc()), scene.root);
  // The empty path stands for the root instance, but no body is found there.
  EXPECT_EQ(GetCachedGraphicsInstanceNode(scene.sceneRoot, {}), scene.rootInstance);
  EXPECT_EQ(GetCachedGraphicsBodyNode(scene.sceneRoot, Path(u"2:3"), 4), leaf);
  EXPECT_FALSE(GetCachedGraphicsBodyNode(scene.sceneRoot, {}, 4).HasTarget());

  // When the document stops being light-weight, the lookups of the root deny the scene although
  // its nodes still exist. The lookup of a component by its path goes on finding them.
  machine.Doc().SetLWResolvedState(false);
  EXPECT_FALSE(HasCachedGraphicsSceneRoot(&machine.Doc()));
  EXPECT_FALSE(GetCachedGraphicsRootComponentNode(&machine.Doc()).HasTarget());
  EXPECT_EQ(GetCachedGraphicsComponentNode(&machine.Doc(), Path(u"2")).GetTarget(), scene.Component(u"2"));

  // Null arguments have to be harmless, and asking about the axle, which has no cached scene, must
  // not leave a notification manager on it.
  EXPECT_FALSE(LoadCacheGraphicsUFR(nullptr, {}, machine.record.Component()->LWNotificationManager(true)));
  LoadCacheGraphicsMetaData(nullptr, &machine.Doc());
  LoadCacheGraphicsMetaData(&scene.builder, nullptr);
  EXPECT_FALSE(ReactCacheGraphicsUFR(axle.record.Rep()));
  EXPECT_FALSE(axle.record.Component()->LWNotificationManager(false));
}

TEST_F(CachedCore, AScenePathHasEveryGroupOnTheWay) {
  Scene scene(machine);
  PutInPattern(scene, u"2:4", {7, 1});
  Node* element = scene.Instance(u"2:4")->GetParent().GetTarget();

  TGxScenePath path;
  EXPECT_TRUE(GetCachedGraphicsScenePath(scene.sceneRoot, Path(u"2:4"), path, false));
  // Instances and components alternate, and the pattern with its element stands between the axle's
  // component and instance 2:4.
  EXPECT_EQ(NodesOf(path), (std::vector<Node*>{scene.Instance(u"0"), scene.Component(u"0"), scene.Instance(u"2"),
                                               scene.Component(u"2"), element->GetParent().GetTarget(), element,
                                               scene.Instance(u"2:4"), scene.Component(u"2:4")}));
  // With the scene root, the empty path has three nodes: the scene root, the root instance and its
  // component. Instance 1 and its component make five. A miss can leave nodes in the path, as the
  // last two rows show, so callers have to go by the result and not by the size.
  const struct {
    const char16_t* key;
    bool withSceneRoot, isFound;
    std::size_t size;
  } rows[] = {{u"", true, true, 3},
              {u"", false, false, 0},
              {u"1", true, true, 5},
              {u"9", true, false, 3},
              {u"2:9", false, false, 3}};
  for (const auto& row : rows) {
    path.Clear();
    EXPECT_EQ(GetCachedGraphicsScenePath(scene.sceneRoot, Path(row.key), path, row.withSceneRoot), row.isFound);
    EXPECT_EQ(path.Size(), row.size) << ToUtf8(row.key);
  }
}

TEST_F(CachedCore, RigidSetsAreFoundAndOrphansGoWithAllThatLeadsToThem) {
  Scene scene(machine);
  scene.builder.ApplySketchInstances(scene.Instance(u"1"), Path(u"1"), {{Path(u"5:1:6"), {}}, {Path(u"5:2:7:3"), {}}},
                                     true);
  const RSeRef<PMxCachedGraphicsPartNode> part = scene.Instance(u"1")->InstancedPart();
  const auto find = [&](const char16_t* key) { return scene.builder.Find(key).GetTarget(); };

  TGxScenePath path;
  // Both calls use the same path without clearing it, so the four nodes expected next also show
  // that nothing of the miss remains. The search goes by the last id of a rigid set, here the 3 of
  // 5:2:7:3.
  EXPECT_FALSE(FindSketchRigidInstanceNode(4, part, path));
  EXPECT_TRUE(FindSketchRigidInstanceNode(3, part, path));
  EXPECT_EQ(NodesOf(path), (std::vector{find(u"1_5"), find(u"1_5:2"), find(u"1_5:2:7"), find(u"1_5:2:7:3")}));

  // The whole branch of 5:2 goes, down to its last instance, while 5:1:6 stays. The second call
  // has nothing left to delete and says so.
  EXPECT_TRUE(DeleteOrphanedSketchInstanceNodes(part));
  EXPECT_FALSE(find(u"1_5:2") || find(u"1_5:2:7") || find(u"1_5:2:7:3"));
  EXPECT_TRUE(find(u"1_5:1:6"));
  EXPECT_FALSE(DeleteOrphanedSketchInstanceNodes(part));
}

TEST_F(CachedCore, PatternsAndElementsAreFoundWhenTheyComeGoAndChangeTheirIds) {
  using Pattern = AMxCachedGraphicsPatternNode;
  Scene scene(machine);
  TGxGroupNode& root = *scene.root.GetTarget();
  auto* element = scene.builder.GetOrCreatePathToElement(&root, {7, 1});
  Pattern* pattern = Pattern::FindIn(root, 7);
  ASSERT_TRUE(pattern);

  // After the ids change, the old ones must find nothing and the new ones the same nodes, so a
  // lookup may not rest on the ids a node had when it was made.
  element->SetId(2);
  pattern->SetNodeId(8);
  EXPECT_FALSE(Pattern::FindIn(root, 7) || pattern->FindElement(1));
  EXPECT_EQ(scene.builder.GetOrCreatePathToElement(&root, {8, 2}), element);

  // The removed element is out of the tree but alive, and it has the same id 2 as its successor.
  // Destroying it must not take the successor out of the pattern.
  pattern->RemoveChild(element);
  auto* successor = scene.builder.GetOrCreatePathToElement(&root, {8, 2});
  EXPECT_NE(successor, element);
  element->Destroy(true);
  EXPECT_EQ(pattern->FindElement(2), successor);
}

TEST_F(CachedCore, OnlyARenderingVisitCanLeaveCachedOccurrencesOut) {
  struct Counter : TGxVisitor {
    std::int32_t type = 0, visits = 0;
    TGxSceneContext* Context() override { return nullptr; }
    using TGxVisitor::Visit;
    // Overriding one Visit would hide the other overloads of the base class, hence the using
    // declaration before it.
    void Visit(RSeRef<TGxSceneNode>) override { ++visits; }
    std::int32_t VisitorType() override { return type; }
  };
  Scene scene(machine);
  TGxNodeVisitFilter filter;
  filter.SetFilterFlag(TGxNodeVisitFilter::CachedOccurrences, true);
  const auto visits = [&](std::int32_t type, TGxNodeVisitFilter* leftOut) {
    Counter counter;
    counter.type = type;
    counter.VisitFilter(leftOut);
    scene.Instance(u"2")->Accept(&counter);
    return counter.visits;
  };
  // The axle's subtree has six nodes: three instances and a component below each. A rendering
  // visit with the filter does not even reach the first of them.
  EXPECT_EQ(visits(TGxVisitor::Rendering, nullptr), 6);
  EXPECT_EQ(visits(TGxVisitor::Rendering, &filter), 0);
  EXPECT_EQ(visits(TGxVisitor::Bounding, &filter), 3);  // components pass no filter
}

TEST_F(CachedCore, ASavedAssemblyHasNothingOfItsCachedScene) {
  // The live root is set before the Scene is built, so the cached root instance becomes its child,
  // next to the live group that is added after it.
  auto* live = RSe::New<AMxAssmNode>(machine.document.Graphics(), RSe::New<RDxAssembly>(machine.document.Model()));
  machine.document.Graphics()->AddRoot(live);
  machine.Doc().SetSceneRoot(live);
  Scene scene(machine);
  live->AddChild(RSe::New<TGxGroupNode>(machine.document.Graphics()));
  struct : TGxNodeWatch {
    bool isTold = false;
    void OnNodeChanged(const TGxNodeChange& change) override { isTold |= change.kind == TGxNodeChange::Children; }
    void OnNodeGone() override {}
  } view;
  live->Watches().Add(view);

  const RSeBytes bytes = machine.document.Save();
  // The cached root instance came before the group and is now last, so saving changes the order of
  // the children. Views have to be told, or they would go on with the old order.
  EXPECT_EQ(live->GetChildren().back(), scene.rootInstance);
  EXPECT_TRUE(view.isTold) << "its children have another order";
  // The view is destroyed before the scene, whose end may still change the live root, so the watch
  // has to be taken off first.
  live->Watches().Remove(view);
  // The saved document has the live group as its only child and nothing of the cached root.
  EXPECT_EQ(Document(bytes, IFxDocument::Assembly).SceneRoot()->GetChildren().size(), 1u);
}

// --- Operations on the tree ------------------------------------------------------------------------------------------

TEST_F(CachedCore, GroupsOfInstancesAreMovedAndDeleted) {
  Scene scene(machine);
  PutInPattern(scene, u"2:3", {7, 1});
  PutInPattern(scene, u"2:4", {7, 2});
  KWxCachedGraphicsComponentNode& assembly = *scene.Component(u"2");
  // Both bolts are in pattern 7, so the first child of the axle's component is the pattern node,
  // and the operations below go through it to the instances.
  const RSeRef<Node> pattern = assembly.GetChildren().at(0);

  // Moving the group gives each instance its own position from the axle, 3 and 4, and needs no
  // model of the bolt.
  EXPECT_TRUE(assembly.TransformInstance(pattern));
  EXPECT_EQ(XOf(scene.Instance(u"2:3")), 3);
  EXPECT_EQ(XOf(scene.Instance(u"2:4")), 4);
  EXPECT_FALSE(bolt.isLoaded);

  // The second argument lists the paths to keep: 2:3 stays and 2:4 goes.
  EXPECT_TRUE(assembly.DeleteInstance(pattern, {Path(u"2:3")}));
  EXPECT_TRUE(scene.Instance(u"2:3"));
  EXPECT_FALSE(scene.Instance(u"2:4"));
  // The result false does not mean that nothing happened, because 2:3 is gone afterwards.
  EXPECT_FALSE(assembly.DeleteInstance(pattern, {}));  // the last element is empty
  EXPECT_FALSE(scene.Instance(u"2:3"));
}

TEST_F(CachedCore, ResolvingANestedAssemblyPlacesItsBoxesUnderParentTimesChild) {
  File shaft(IFxDocument::Assembly);
  shaft.Cache();
  axle.Place(5, &shaft);
  Scene scene(machine);
  scene.Instance(u"2")->SetPosition(OlGeMatrix3d::rotation(std::numbers::pi / 2, {0, 0, 1}));
  scene.Instance(u"2:5")->SetPosition(At(10));
  scene.Instance(u"2:5")->SetUnresolvedStatus(true);
  const auto leaf = scene.builder.Add(u"2:5", 1, Node::Body, {}, {});
  leaf->SetBoundingBox(BBox({-1, -1, -1}, {1, 1, 1}));

  EXPECT_TRUE(scene.Instance(u"2:5")->ResolveInstance(&scene.builder));
  EXPECT_FALSE(scene.Instance(u"2:5")->IsUnresolved());
  // The box is centred on the origin. Child first, it moves to (10, 0, 0), and the parent's
  // quarter turn about z takes that to (0, 10, 0). In the other order it would end at (10, 0, 0).
  // The tolerance is there because the turn is not exact in floating point.
  EXPECT_LT(leaf->BoundingBox(nullptr).Center().distanceTo({0, 10, 0}), 1e-9);
}

TEST_F(CachedCoreModel, AnInstanceIsResolvedOnceItsDocumentCanBeHad) {
  // The occurrences are built without a document and get one only afterwards. 5 and 6 can then be
  // resolved, while 7 is local, 8 has the resolver status 0 and 9 is suppressed, and each of these
  // alone keeps the instance empty.
  for (std::uint32_t id = 5; id <= 9; ++id) machine.Place(id, nullptr);
  Scene scene(machine);
  const auto instance = [&](const char16_t* key) { return scene.builder.FindUFRxInstance(key); };
  for (const char16_t* key : {u"5", u"7", u"8", u"9"}) instance(key)->SetRep(bolt.record.Rep());
  instance(u"6")->SetRep(axle.record.Rep());
  instance(u"7")->IsLocal(true);
  instance(u"8")->ResolverStatus(0);
  instance(u"9")->Suppressed(true);

  EXPECT_TRUE(scene.root->ResolveInstances(&scene.builder));
  EXPECT_TRUE(ShowsModel(scene, u"5") && ShowsModel(scene, u"6:3"));
  EXPECT_FALSE(scene.Instance(u"5")->IsUnresolved());
  EXPECT_TRUE(scene.Instance(u"6")->IsUnresolved());  // until it is resolved again
  for (const char16_t* key : {u"7", u"8", u"9"}) EXPECT_FALSE(scene.Instance(key)->InstancedComponent());

  // A mere change keeps the component, so references to it stay good. Resolving an instance that
  // is marked unresolved replaces it.
  const RSeRef<Node> shown = scene.Component(u"5");
  scene.Instance(u"5")->RespondToChange();
  UpdateCachedGraphicsScene(scene.sceneRoot);
  EXPECT_EQ(scene.Instance(u"5")->InstancedNode(), shown);

  scene.Instance(u"5")->SetUnresolvedStatus(true);
  EXPECT_TRUE(scene.Instance(u"5")->ResolveInstance(&scene.builder));
  EXPECT_FALSE(shown.HasTarget());
  EXPECT_TRUE(ShowsModel(scene, u"5"));
}

TEST_F(CachedCoreModel, GeneratingReachesEveryPartOfNestedPatterns) {
  Scene scene(machine);
  PutInPattern(scene, u"2:3", {7, 1, 8, 2});
  // The call has to pass through both patterns to reach 2:3 and also find 2:4, which is in none.
  // Part 1 lies outside this subtree and stays as it was.
  EXPECT_TRUE(scene.Instance(u"2")->GenerateCachedBodyNodes());
  EXPECT_TRUE(ShowsModel(scene, u"2:3") && ShowsModel(scene, u"2:4"));
  EXPECT_FALSE(ShowsModel(scene, u"1"));

  std::vector<RSeRef<PMxBodyNode>, RSeAllocator<RSeRef<PMxBodyNode>>> bodies;
  // The answer is true for the instance of a part, not for that of an assembly.
  EXPECT_FALSE(GetLeafBodyNodes(scene.builder.FindUFRxInstance(u"2"), bodies));
  EXPECT_TRUE(GetLeafBodyNodes(scene.builder.FindUFRxInstance(u"1"), bodies));
  EXPECT_EQ(bodies.at(0).GetTarget(), &body);
}

TEST_F(CachedCoreModel, AComponentUpdatesOnlyFromADocumentOfItsKind) {
  Scene scene(machine);
  UFRxInstance& instance = *scene.builder.FindUFRxInstance(u"1");
  KWxCachedGraphicsComponentNode& cached = *scene.Component(u"1");
  // Each obstacle is taken back before the next is set, so every refusal has a single cause: a
  // local instance, the Export state, an assembly's representation for a part and a part's for an
  // assembly.
  instance.IsLocal(true);
  EXPECT_FALSE(cached.Update(true));
  instance.IsLocal(false);
  instance.SetBoundState(UFRx::Export, true);
  EXPECT_FALSE(cached.Update(true));
  instance.SetBoundState(UFRx::Export, false);
  instance.SetRep(axle.record.Rep());
  EXPECT_FALSE(cached.Update(true));
  scene.Component(u"2")->SetUFRxRep(bolt.record.Rep());
  EXPECT_FALSE(scene.Component(u"2")->Update(true));

  // A weld bead node that observes an ordinary part instance has no weld to update from. It was
  // made by hand and is destroyed here for the count in TearDown.
  auto* weld = RSe::New<KWxCachedGraphicsWeldBeadNode>(RSe::TransientSegment());
  weld->SetInstanceObserver(scene.Instance(u"1"));
  EXPECT_FALSE(weld->Update(true));
  weld->Destroy(true);
  // The refusals have to come before any document is opened.
  EXPECT_FALSE(bolt.isLoaded || axle.isLoaded);
}

TEST_F(CachedCore, AChangeToASubstituteForcesOneUpdateToDelete) {
  Scene scene(machine);
  AMxCachedGraphicsComponentNode& assembly = *scene.Instance(u"2")->InstancedAssembly();
  // Both representations become substitutes, but only the nested assembly may answer with a forced
  // deletion; the root does not.
  axle.record.Rep()->IsSubstituteRep(true);
  machine.record.Rep()->IsSubstituteRep(true);
  assembly.Update(false);
  scene.root->Update(false);
  EXPECT_TRUE(assembly.ForceDelete());
  EXPECT_FALSE(scene.root->ForceDelete());
  // The second update sees no further change and takes the force back, so it lasts for one update.
  assembly.Update(false);
  EXPECT_FALSE(assembly.ForceDelete());
}

// --- When the model takes over ---------------------------------------------------------------------------------------

TEST_F(CachedCore, DroppingLightWeightReferencesRemovesWhatShowsLiveNodes) {
  for (const bool isExternalizing : {false, true})
    for (const char16_t* key : {u"2", u"2:3"}) {
      SCOPED_TRACE(ToUtf8(key) + (isExternalizing ? " externalizing" : ""));
      Scene scene(machine);
      // Adds a leaf that either shows the full node or only knows it. The bolt's scene root serves
      // as the full node, since only its presence is asked about.
      const auto add = [&](std::int32_t id, Node::ENodeType kind, bool isLive) {
        const auto leaf = scene.builder.Add(key, id, kind, {}, {});
        leaf->SetUseFullGfxNode(isLive, false);
        leaf->SetFullGfxNode(bolt.Doc().SceneRoot());
        return leaf;
      };
      const auto cached = add(1, Node::Body, false), live = add(2, Node::Body, true);
      const auto cachedSketch = add(3, Node::PlanarSketch, false), liveSketch = add(4, Node::PlanarSketch, true);
      // The sketch node of item 4 has no other leaf, so it is left empty when the live leaf goes
      // and is expected to go with it.
      const RSeRef<Node> emptied = liveSketch->GetParent();
      scene.builder.ApplySketchInstances(scene.Instance(key), Path(key), {{Path(u"3:1:6"), {}}}, true);

      // The flag is global, so it is set for this one call and cleared before the checks.
      RSe::SetExternalizingLocalDoc(isExternalizing);
      scene.root->InvalidateLWRefs();
      RSe::SetExternalizingLocalDoc(false);

      // Cached leaves keep both themselves and their full node. Live leaves are removed, except
      // while externalizing, when they stay but let go of the full node.
      EXPECT_TRUE(cached->GetFullGfxNode().HasTarget() && cachedSketch.HasTarget());
      EXPECT_EQ(live.HasTarget(), isExternalizing);
      EXPECT_EQ(emptied.HasTarget(), isExternalizing);
      EXPECT_FALSE(live.HasTarget() && live->GetFullGfxNode().HasTarget());
      const bool isPart = scene.Instance(key)->InstancedPart();
      // The rigid set is removed only from a part and only when not externalizing; below the
      // assembly it stays in both cases.
      EXPECT_EQ(scene.builder.Find(key + WString(u"_3:1:6")).HasTarget(), isExternalizing || !isPart);
      EXPECT_TRUE(scene.builder.IsDirty(key) && scene.builder.IsDirty(u"0") && scene.Instance(key)->IsEdited());
      // The bolt at 1 has no leaf that shows a live node, so nothing there needs a refresh.
      EXPECT_FALSE(scene.builder.IsDirty(u"1"));

      // They are found again when they are needed.
      EXPECT_EQ(scene.Component(u"2")->GetUFRxRep(), axle.record.Rep());
      EXPECT_EQ(scene.Instance(key)->GetUFRxInstance(), scene.builder.FindUFRxInstance(key));
      EXPECT_EQ(scene.root->GetUFRxRep(), machine.record.Rep());
    }
}

TEST_F(CachedCore, InvalidatingAPartHasTheBridgeForgetItsLeaves) {
  struct : TGxSpatialDBBridge {
    std::vector<WString> forgotten;
    void Forget(const WString& id) override { forgotten.push_back(id); }
  } bridge;
  Scene scene(machine, &bridge);
  const auto leaf = scene.builder.Add(u"1", 4, Node::Body, {}, {});
  scene.builder.Add(u"1", 5, Node::PlanarSketch, {}, {});

  // With false, the instance does not pass the call on to its component. Called on the component
  // itself, it removes body and sketch, even for a mere change of colour.
  scene.Instance(u"1")->Invalidate(false, Node::Rebuild);
  EXPECT_TRUE(leaf.HasTarget());
  scene.Component(u"1")->Invalidate(false, Node::Color);
  EXPECT_FALSE(leaf.HasTarget() || scene.builder.Find(u"1_5").HasTarget());
  // Only the body's cache id is reported to the bridge, not that of the sketch.
  EXPECT_EQ(bridge.forgotten, std::vector<WString>{u"1_4"});
}

// --- Refreshing ------------------------------------------------------------------------------------------------------

TEST_F(CachedCoreModel, AChangedOccurrenceIsRefreshedBeforeTheNextFrameOrWhenItsDocumentIsFree) {
  // Claims every document as busy, so a refresh cannot use any model while this context is set.
  struct : TGxSVxClientContext {
    bool QueryDocument(FWxSceneDoc*) override { return true; }
  } busy;
  Scene scene(machine);
  KWxCachedGraphicsRenderObserver observer(scene.root);

  scene.builder.SetDirty(u"1");  // alone this loads nothing
  observer.OnPreRenderScene(nullptr);
  EXPECT_FALSE(bolt.isLoaded || scene.builder.IsDirty(u"1") || scene.root->IsCacheDirty());

  scene.builder.FindUFRxInstance(u"2:3")->Change();
  EXPECT_TRUE(scene.builder.ReactCacheGraphicsUFR());
  TGxSVxClientContext::Set(&busy);
  observer.OnPreRenderScene(nullptr);
  TGxSVxClientContext::Set(nullptr);
  // The refresh has run and cleared the cache flag, but the instance stays edited. That is how the
  // work that was put off is remembered until the document is free.
  EXPECT_FALSE(ShowsModel(scene, u"2:3") || scene.builder.IsCacheDirty());
  EXPECT_TRUE(scene.Instance(u"2:3")->IsEdited());

  // The request for bounds starts a refresh as well, not just the frame. Only 2:3 had changed, so
  // 2:4, the same bolt, keeps its cached state.
  observer.OnPrepareBoundingBox(nullptr);
  EXPECT_TRUE(ShowsModel(scene, u"2:3"));
  EXPECT_FALSE(ShowsModel(scene, u"2:4") || scene.Instance(u"2:3")->IsEdited() || scene.root->IsCacheDirty());

  // Deactivating empties the component at once and marks it dirty.
  scene.builder.FindUFRxInstance(u"2:3")->Deactivate();
  EXPECT_TRUE(scene.Component(u"2:3")->GetChildren().empty() && scene.builder.IsDirty(u"2:3"));
}

TEST_F(CachedCoreModel, APartThatWasBusyDuringTheRefreshOfAnotherStopsWaiting) {
  struct : TGxSVxClientContext {
    bool QueryDocument(FWxSceneDoc*) override { return true; }
  } busy;
  Scene scene(machine);
  bolt.isLoaded = true;
  scene.builder.SetDirty(u"2");
  TGxSVxClientContext::Set(&busy);
  scene.root->RefreshIfDirty();
  TGxSVxClientContext::Set(nullptr);
  // Only 2 was marked dirty, yet part 1 is now pending, because its document was in memory but
  // busy.
  ASSERT_TRUE(scene.builder.IsPending(u"1"));

  // With the document free, the wait has to end although 1 has not changed; otherwise the scene
  // would stay dirty from frame to frame. No model is brought in for it.
  scene.root->RefreshIfDirty();
  EXPECT_FALSE(scene.root->IsCacheDirty());
  EXPECT_FALSE(ShowsModel(scene, u"1"));
}

TEST_F(CachedCoreModel, AnInstanceThatIsAddedSuppressedShowsNothingWhenItsPartChanges) {
  Scene scene(machine);
  // Covers a new part, a new assembly and an occurrence that was already shown before it was
  // suppressed.
  for (UFRxInstance* instance :
       {&machine.Place(5, &bolt), &machine.Place(6, &axle), scene.builder.FindUFRxInstance(u"1")}) {
    instance->Suppressed(true);
    EXPECT_TRUE(scene.builder.AddInstance(instance, nullptr, {}));
  }
  EXPECT_FALSE(axle.isLoaded);

  // The new stamp makes the bolt count as changed wherever it is used. 2:3 follows, while the
  // suppressed 1 and 5, and 6:3 below a suppressed assembly, must stay without a body.
  bolt.record.Stamp(2);
  scene.builder.ReactCacheGraphicsUFR();
  scene.root->RefreshIfDirty();
  EXPECT_TRUE(ShowsModel(scene, u"2:3"));
  for (const char16_t* key : {u"1", u"5", u"6:3"}) EXPECT_FALSE(ShowsModel(scene, key)) << ToUtf8(key);
  EXPECT_TRUE(scene.Instance(u"1")->IsSuppressed());
}

TEST_F(CachedCoreModel, ACacheThatIsOlderThanAPartBringsNoBodyBack) {
  // A body that the machine's cache still has but the bolt's model does not.
  constexpr std::int32_t c_deletedSince = 77;
  for (const char16_t* key : {u"2:3", u"2:4"}) machine.CacheBody(key, c_deletedSince);
  Scene scene(machine);
  // 2:3 is refreshed from the model before the machine's cache is read. The cache must then leave
  // it alone, while 2:4, not refreshed, still takes the old body.
  scene.Instance(u"2:3")->RespondToChange();
  UpdateCachedGraphicsScene(scene.sceneRoot);
  scene.root->PreCompile(nullptr);

  EXPECT_TRUE(ShowsModel(scene, u"2:3"));
  EXPECT_FALSE(scene.builder.GetCachedGraphicsBodyNode(u"2:3", c_deletedSince).HasTarget());
  EXPECT_TRUE(scene.builder.GetCachedGraphicsBodyNode(u"2:4", c_deletedSince).HasTarget());
}

TEST_F(CachedCore, MetadataMayReplaceTheVeryInstanceThatIsBeingResolved) {
  machine.Place(5, nullptr);
  // The flag is in the axle's cache, so it becomes known only while instance 5 is being resolved
  // and then turns that instance into the weld.
  axle.CacheDatum(u"").SetFlag(CGx::InstanceType::WeldBead);
  Scene scene(machine);
  scene.builder.FindUFRxInstance(u"5")->SetRep(axle.record.Rep());
  scene.Instance(u"5")->RespondToChange();
  scene.root->RefreshCachedScene();
  // Looked up afresh, because the node found before the refresh may have been replaced. Code that
  // refreshes may not hold on to such a pointer either.
  EXPECT_EQ(scene.root->FindWeldBeadInstanceNode().GetTarget(), scene.Instance(u"5"));
}

TEST_F(CachedCore, ARefreshIsNotEnteredTwiceAndSurvivesAnException) {
  Scene scene(machine);
  int loads = 0;
  // Runs when the refresh asks for the bolt's document and calls the refresh again from inside. A
  // single load shows that the inner call returned without doing anything.
  bolt.record.SetSceneDocFinder([&](std::int32_t) -> FWxSceneDoc* {
    ++loads;
    scene.root->RefreshCachedScene();
    throw std::runtime_error("unreadable");
  });
  scene.Instance(u"1")->RespondToChange();
  EXPECT_THROW(scene.root->RefreshCachedScene(), std::runtime_error);
  EXPECT_EQ(loads, 1);
  // The mark for a running refresh has to be cleared on the way out of the exception, or each
  // later refresh would be taken for a nested one and skipped.
  EXPECT_FALSE(scene.root->IsRefreshingCachedScene());
}

TEST_F(CachedCore, AnObserverWithoutARootAsksForOneOrSwitchesItselfOff) {
  struct Observer : KWxCachedGraphicsRenderObserver {
    // Starts without a root, so the observer has to ask the method below for one.
    Observer() : KWxCachedGraphicsRenderObserver(nullptr) {}
    RSeRef<AMxCachedGraphicsRootComponentNode> GetCachedRootComponetNode() override { return supplied; }
    RSeRef<AMxCachedGraphicsRootComponentNode> supplied;
  } observer;
  {
    Scene scene(machine);
    observer.supplied = scene.root;
    scene.root->SetCacheDirty(true);
    observer.OnPreRenderScene(nullptr);
    EXPECT_TRUE(observer.IsActive() && !scene.root->IsCacheDirty());
  }
  // The scene is gone and with it the target of the supplied reference. The observer gets no root
  // when it asks and switches itself off.
  observer.OnPreRenderScene(nullptr);
  EXPECT_FALSE(observer.IsActive());
}
