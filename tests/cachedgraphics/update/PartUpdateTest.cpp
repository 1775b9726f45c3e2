// Bringing a cached part up to date with its model.

#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/sketch/Sketch.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/WorkGeometry.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/update/LoadedTextureStyles.h"
#include "cachedgraphics/update/PMxCachedGraphicsUpdateHandler.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/platform/Files.h"
#include "host/platform/ImageFile.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/view/TGxSVxClientContext.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"
#include "modelnodes/mesh/TGxMeshGroupNode.h"
#include "pointcloud/z7/KWxPointCloudZ7Node.h"
#include "sketchnodes/sketch/S3xSketch3dNode.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "tests/cachedgraphics/MetaFixture.h"

namespace {

using Kind = TGxSceneNode;
using Leaf = TGxCachedGraphicsSceneNode;

// Runs updates of the cached part at occurrence 1 against the live model of bolt. A test edits the
// model, calls Updated and compares pairs of live node and place, so that a leaf that is missing,
// doubled or misplaced shows in one comparison.
class PartUpdate : public meta::MetaTest {
 protected:
  // As a cache would have made it.
  Leaf& Cached(const TGxSceneNode& twin, bool isVisible = true, const TGxCustomNodeIds& ids = {}) {
    // The leaf gets the id, the type and, for client graphics, the id path of its live twin, so
    // that an update can match the two instead of adding a second leaf.
    Leaf& leaf =
        *tree.builder.Add(u"1", static_cast<std::int32_t>(twin.GetNodeId()), twin.NodeType(), ids, {}).GetTarget();
    const auto shape = std::make_shared<TGxCacheShape>(std::vector<TGxCacheShape::Piece>());
    leaf.SetCacheLeaf(std::make_shared<TGxCacheLeaf>(TGxCacheLeaf{.shape = shape, .isVisible = isVisible}));
    return leaf;
  }

  // The live nodes that are shown, with their places along x.
  using Shown = std::multiset<std::pair<TGxSceneNode*, double>>;
  // Walks the cached part and notes, for a visible leaf, its live node, or null if it has none,
  // with the x translation of the accumulated transform. The result is a multiset because a sketch
  // placed by two blocks is shown twice.
  Shown ShownByPart() {
    struct : TGxVisitor {
      TGxSceneContext* Context() override { return &context; }
      using TGxVisitor::Visit;
      void Visit(RSeRef<TGxSceneNode> node) override {
        if (auto* leaf = RSe::Cast<Leaf>(node.GetTarget()); leaf && context.IsNodeShown())
          shown.emplace(leaf->ShownFullGfxNode(), context.NetXform()(0, 3));
      }
      std::int32_t VisitorType() override { return Bounding; }
      TGxSceneContext context;
      Shown shown;
    } visitor;
    part.Accept(&visitor);
    return visitor.shown;
  }
  Shown Updated() {
    EXPECT_TRUE(part.Update(true));
    return ShownByPart();
  }

  meta::CachedTree tree{top};
  PMxCachedGraphicsPartNode& part = *tree.At(u"1")->InstancedPart();
  PMxPartNode& live = bolt.part.Node();
};

TEST_F(PartUpdate, MirrorsWhatThePartHasAndDropsWhatItHasLost) {
  PMxBodyNode& second = bolt.part.Add(mix::make_box(bolt.document.Partition(), {1, 1, 1}), GRxColor(0, 1, 0, 1));
  MeshFolder folder(bolt.document);
  // One group holds mesh and beside, another holds lone. Below, the first loses one member while
  // the second is deleted whole.
  TGxMeshBodyNode &mesh = folder.Import(ScanSheet(1, 1, 0, 1)), &lone = folder.Import(ScanSheet(1, 1, 0, 1));
  TGxMeshBodyNode& beside = folder.Add(*mesh.GetParent().GetTarget(), ScanSheet(1, 1, 0, 1));
  WorkGeometry work(live);
  WorkPlane& plane = work.AddPlane(u"Seat", At(3));
  TGxSceneNode* planeNode = WorkGeometry::NodeOf(plane);
  SCxSketchNode& sketch = Show(*RSe::New<Sketch>(bolt.document.Model(), At(4)), live);
  S3xSketch3dNode& inSpace = Show(*RSe::New<SpaceSketch>(bolt.document.Model()), live);
  TGxSceneNode* named[] = {&mesh,          &lone,   &beside, mesh.GetParent().GetTarget(), lone.GetParent().GetTarget(),
                           &folder.Node(), &sketch, &inSpace};
  // The loop variable refers to the array element itself, so the difference of addresses is its
  // index and the ids run from 1000 to 1007.
  for (TGxSceneNode*& node : named) node->SetNodeId(static_cast<std::uint32_t>(1000 + (&node - named)));

  const Shown all{{&bolt.body, 0}, {&second, 0},   {&mesh, 0},   {&lone, 0},
                  {&beside, 0},    {planeNode, 3}, {&sketch, 4}, {&inSpace, 0}};
  EXPECT_EQ(Updated(), all);
  // Without an edit in between, a second update must neither add nor lose a leaf.
  EXPECT_EQ(Updated(), all);
  const auto cachedSecond = tree.builder.GetCachedGraphicsBodyNode(u"1", static_cast<std::int32_t>(second.GetNodeId()));
  EXPECT_EQ(FindAttr<PMxPartDrawAttr>(*cachedSecond.GetTarget())->GetPartMaterialCache().GetColor().green, 1);
  EXPECT_EQ(part.FindChildNode(planeNode->GetNodeId(), Kind::WorkPlane)->SecondaryNodeType(), 3);

  second.Destroy(true);
  DeleteMeshes(beside);
  DeleteMeshes(*lone.GetParent().GetTarget());
  sketch.Destroy(true);
  plane.SetOffset(At(2));
  EXPECT_EQ(Updated(), (Shown{{&bolt.body, 0}, {&mesh, 0}, {planeNode, meta::XOf(*planeNode)}, {&inSpace, 0}}));
  // The comparison above would also hold if neither plane had moved, so this makes sure that the
  // live one has left 3.
  EXPECT_NE(meta::XOf(*planeNode), 3);

  DeleteMeshes(folder.Node());
  work.Delete(plane);
  inSpace.Destroy(true);
  EXPECT_EQ(Updated(), (Shown{{&bolt.body, 0}}));
  // Group and folder nodes do not appear in the shown leaves, so counting the children is what
  // proves that none of them was left behind.
  EXPECT_EQ(part.GetChildren().size(), 1u);
}

TEST_F(PartUpdate, ThatIsNotFullLoadsAndRefreshesOnlyForLiveLeaves) {
  Leaf& body = Cached(bolt.body);
  bolt.isLoaded = false;
  EXPECT_FALSE(part.Update(false));
  bolt.isLoaded = true;
  // The next update is not full, so this body is not taken over, and the leaf of the first stays
  // without a live node, hence the null.
  bolt.part.Add(mix::make_box(bolt.document.Partition(), {1, 1, 1}));
  EXPECT_TRUE(part.Update(false));
  EXPECT_EQ(ShownByPart(), (Shown{{nullptr, 0}}));

  bolt.isLoaded = false;
  // Once a leaf is asked to show its live node, the same kind of update loads the model and
  // connects the two.
  body.SetUseFullGfxNode(true, false);
  EXPECT_TRUE(part.Update(false));
  EXPECT_EQ(ShownByPart(), (Shown{{&bolt.body, 0}}));
}

TEST_F(PartUpdate, ShowsABodyThatWasHiddenWhenItWasCached) {
  Cached(bolt.body, false);
  EXPECT_EQ(ShownByPart(), Shown());
  EXPECT_EQ(Updated(), (Shown{{&bolt.body, 0}}));
}

TEST_F(PartUpdate, ShowsTheOverrideOfItsOccurrenceWhileThereIsOne) {
  meta::PartModel drilled;
  // The override is keyed by the id of the body it replaces. When the map has been emptied, the
  // next update goes back to the part's own body.
  tree.builder.AddOverride(u"1", {{bolt.body.GetNodeId(), &drilled.body}});
  EXPECT_EQ(Updated(), (Shown{{&drilled.body, 0}}));
  tree.builder.CleanOverrideMap();
  EXPECT_EQ(Updated(), (Shown{{&bolt.body, 0}}));
}

TEST_F(PartUpdate, ShowsTheLiveGraphicsOfAClientInPlaceOfCachedOnes) {
  auto* feature = RSe::New<KWxClientFeatureNode>(&live, nullptr);
  auto* custom = RSe::New<TGxCustomGraphicsNode>(&live);
  auto* list = RSe::New<TGxCustomGraphicsGroupDLNode>(&live);
  // The feature shares its id with the body, so a lookup by id alone would confuse the two.
  feature->SetNodeId(bolt.body.GetNodeId());
  custom->SetNodeId(2), list->SetNodeId(3);
  live.AddChild(feature), feature->AddChild(custom), custom->AddChild(list);
  // The ids lead from the feature through the custom node to the list. The update has to find this
  // leaf by them, since with a second leaf the list would be in the result twice.
  Cached(*list, true, {feature->GetNodeId(), 2, 3});
  EXPECT_EQ(Updated(), (Shown{{&bolt.body, 0}, {list, 0}}));
  feature->Destroy(true);
  EXPECT_EQ(Updated(), (Shown{{&bolt.body, 0}}));
}

TEST_F(PartUpdate, WaitsForABusyDocument) {
  struct : TGxSVxClientContext {
    bool QueryDocument(FWxSceneDoc*) override { return isBusy; }
    bool isBusy = false;
  } client;
  struct : IFxNGxCmdUtil {
    bool IsBusy(FWxSceneDoc*) override { return isBusy; }
    bool isBusy = false;
  } commands;
  const meta::Offered offered(commands);
  TGxSVxClientContext::Set(&client);
  // This path has to be the same at the end, after updates that were refused and updates that ran.
  tree.builder.SetLocalRootOccPath(WString(u"2"));
  // Either source alone must hold the update back. The occurrence is then noted as pending, and
  // the next update that runs clears the note.
  for (bool* isBusy : {&client.isBusy, &commands.isBusy}) {
    // Starts from an empty part, so that children would betray an update that ran in spite of the
    // busy document.
    part.RemoveAllChildren();
    *isBusy = true;
    EXPECT_FALSE(part.Update(true));
    EXPECT_TRUE(tree.builder.IsPending(u"1"));
    EXPECT_TRUE(part.GetChildren().empty());
    *isBusy = false;
    EXPECT_EQ(Updated().size(), 1u);
    EXPECT_FALSE(tree.builder.HasPending());
  }
  EXPECT_EQ(tree.builder.GetLocalRootOccPath(), u"2");
  // The client is a local, so the global pointer to it is taken back before it goes out of scope.
  TGxSVxClientContext::Set(nullptr);
}

TEST_F(PartUpdate, HasTheDesignViewLaidOverItsBodiesOnce) {
  struct : IFxAssemblyDesignViewUtil {
    void LoadAndDefer(FWxSceneDoc*, UFRxComponent*, const RDxPassiveOccPath&) override {}
    void Reapply(FWxSceneDoc*, const std::vector<UFRxPassiveOccPath>&) override {}
    void ReapplyBodyModifiers(FWxSceneDoc*, const RDxPassiveOccPath& path, RSeRef<RSeIDed>) override {
      keys.push_back(path.MakePassiveKey());
    }
    std::vector<WString> keys;
  } designViews;
  const meta::Offered offered(designViews);
  FWxDesignViewManager manager;
  manager.SetActiveDesignView(top.node);
  top.document.SceneDoc().DesignViewManager(&manager);
  PMxCachedGraphicsPartNode &nested = *tree.At(u"2:5")->InstancedPart(), &without = part;
  without.SetApplyDV(false);
  // One part is updated twice but has its body modifiers reapplied once. The part with design
  // views switched off gets none and is noted as deferred instead.
  for (PMxCachedGraphicsPartNode* updated : {&nested, &nested, &without}) updated->Update(true);
  EXPECT_EQ(designViews.keys, std::vector<WString>{u"2:5"});
  EXPECT_TRUE(tree.builder.IsDeferred(u"1"));
  top.document.SceneDoc().DesignViewManager(nullptr);
}

TEST_F(PartUpdate, GivesEachPointCloudOneProxy) {
  auto* cloud = RSe::New<KWxPointCloudZ7Node>(&live, nullptr);
  PushAttr<KWxUserVisibilityAttr>(*cloud, 0, true);
  live.AddChild(cloud);
  // The second update has to find the proxy made by this one, not add another.
  Updated();
  EXPECT_EQ(Updated(), (Shown{{&bolt.body, 0}, {cloud, 0}}));
  cloud->Destroy(true);
  EXPECT_EQ(Updated(), (Shown{{&bolt.body, 0}}));
}

TEST_F(PartUpdate, FollowsTheBlocksOfASketchToTheLastOne) {
  struct : IFxAssemblyPathUtil {
    bool GetSketchPath(const TGxScenePath& path, UFRxPassiveOccPath& ids) override {
      for (const RSeRef<TGxSceneNode>& node : path)
        if (node->NodeType() == Kind::PlanarSketch || node->NodeType() == Kind::RigidSetInstance)
          ids.PushBack(node->GetNodeId());
      return true;
    }
  } paths;
  const meta::Offered offered(paths);
  Sketch &layout = *RSe::New<Sketch>(bolt.document.Model(), At(100)), &link = *RSe::New<Sketch>(bolt.document.Model()),
         &pin = *RSe::New<Sketch>(bolt.document.Model());
  // Offsets add up along the chain: layout is at 100, link in the first block at 110 and pin
  // inside it at 111. The second block gives 120 and 121.
  const EntityRef inner = link.Block(pin, At(1));
  const EntityRef first = layout.Block(link, At(10)), second = layout.Block(link, At(20));
  SCxSketchNode* sketch = &Show(layout, live);

  // Definitions hang below the part, marked.
  std::uint32_t id = 1000;
  // Numbers the blocks of a sketch node and the definition they show, then marks the definition
  // and hangs it below the part. It needs at least one block and takes the definition of the last,
  // which is enough here because the blocks within one sketch show the same one.
  const auto definitionIn = [&](SCxSketchNode* user) {
    SCxSketchNode* definition = nullptr;
    for (SCxRigidSetInstanceNode* block : ChildrenOf<SCxRigidSetInstanceNode>(*user)) {
      block->SetNodeId(++id);
      definition = RSe::Cast<SCxSketchNode>(block->InstancedNode().GetTarget());
    }
    definition->SetNodeId(++id);
    definition->SetFlag(SCxSketchNode::ForCachedScenes);
    live.AddChild(definition);
    return definition;
  };
  sketch->SetNodeId(id);
  // The declarations are evaluated from left to right, so linkNode is ready when its own block is
  // searched for pinNode.
  SCxSketchNode *linkNode = definitionIn(sketch), *pinNode = definitionIn(linkNode);
  const auto with = [&](Shown sketches) { return sketches.emplace(&bolt.body, 0), sketches; };

  EXPECT_EQ(Updated(), with({{sketch, 100}, {linkNode, 110}, {pinNode, 111}, {linkNode, 120}, {pinNode, 121}}));
  layout.Place(second, At(30));
  layout.Erase(first);
  EXPECT_EQ(Updated(), with({{sketch, 100}, {linkNode, 130}, {pinNode, 131}}));
  link.Erase(inner);
  EXPECT_EQ(Updated(), with({{sketch, 100}, {linkNode, 130}}));
  layout.Erase(second);
  // With its last block gone, the sketch is left alone at its new plane. The definitions still
  // hang below the part but are not shown by themselves.
  layout.SetPlane(At(200));
  EXPECT_EQ(Updated(), with({{sketch, 200}}));
}

TEST_F(PartUpdate, OfWeldBeadsTakesNoOverrideAndLoadsOnlyWhenFull) {
  auto* beads = sub.New<KWxWeldbeadNode>(static_cast<const RSeStream*>(nullptr));
  auto* instance = sub.New<KWxWeldbeadInstanceNode>(static_cast<const RSeStream*>(nullptr));
  const auto run = [&](bool full) {
    return KWxCachedGraphicsWeldUpdateHandler(&part, sub.record.Component(), meta::Path(u"1"), full).Run();
  };
  sub.node->AddChild(instance);
  // The instance refers to no beads yet, so even a full run has nothing to work from and fails.
  EXPECT_FALSE(run(true));
  instance->SetInstancedNode(beads);
  beads->AddChild(&bolt.body);

  meta::PartModel drilled;
  tree.builder.AddOverride(u"1", {{bolt.body.GetNodeId(), &drilled.body}});
  // The override has the id of this very body, yet the handler for weld beads passes it over and
  // the body itself stays shown.
  EXPECT_TRUE(run(true));
  EXPECT_EQ(ShownByPart(), (Shown{{&bolt.body, 0}}));
  sub.isLoaded = false;
  // A run that is not full gives up on an unloaded assembly instead of loading it.
  EXPECT_FALSE(run(false));
}

TEST(TexturesOfCachedParts, AreLoadedUnlessTheyAreKnown) {
  const ScratchFolder folder;
  const WString file = folder.path + u"wood.png";
  const std::uint8_t pixel[] = {255, 0, 0, 255};
  ASSERT_TRUE(WriteImageFile(file, 1, 1, pixel, 96));
  FWxRenderingStyle style(u"Wood");
  style.SetTextureFileName(file), style.SetReflectionImageFilename(file), style.SetCutoutImageFileName(file);
  // An id that is already set is left alone: the cutout file exists, yet the id is still -2 after
  // loading.
  style.SetCutoutMaskSessionID(-2);
  LoadTextureImages(&style);

  TGxTextureStyle* textures = TGxDataUtil::GetSceneManager()->GetTextureStyleManager()->GetStyle(43002);
  ASSERT_TRUE(textures);
  const std::int32_t texture = style.GetTextureSessionID(), reflection = style.GetReflectiomMapSessionID();
  EXPECT_TRUE(textures->GetImage(texture) && textures->GetImage(reflection));
  EXPECT_EQ(style.GetBumpTextureSessionID(), 0);
  EXPECT_EQ(style.GetCutoutMaskSessionID(), -2);

  // The images are taken away, but the record of loaded textures is not, so the next call keeps
  // the texture's id. After the record is cleared, the texture is loaded again and its image is
  // back.
  textures->RemoveImage(texture), textures->RemoveImage(reflection);
  LoadTextureImages(&style);
  EXPECT_EQ(style.GetTextureSessionID(), texture);
  ClearLoadedTextureStyles();
  LoadTextureImages(&style);
  EXPECT_TRUE(textures->GetImage(style.GetTextureSessionID()));
  EXPECT_EQ(style.GetReflectiomMapSessionID(), reflection);
  // The texture style belongs to the shared scene manager and outlives this test, so the image is
  // removed from it.
  textures->RemoveImage(style.GetTextureSessionID());
}

}  // namespace
