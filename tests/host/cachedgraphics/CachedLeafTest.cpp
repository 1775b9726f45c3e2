/*
 * Draws cached shapes in a small scene with a software target, and judges them by pixels, picks
 * and bounds. The fixture holds the scene, the camera and the walk: AddLeaf puts a cached leaf
 * into the scene, Picture renders a frame, after which ColorAt and IsRedAt read the target, and
 * PickAt sends a ray down from above. Leaf, LiveNode and Builder let a test supply the parts that
 * a real scene would bring, such as caps, live drawing and places for loaded items.
 */
#include "SampleCache.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/TGxQVRRenderItemData.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/retained/TGxCachedGraphicsPreviewSceneNode.h"
#include "host/scene/retained/TGxCachedGraphicsSceneBuilder.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/retained/TGxPreviewContext.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "tests/host/scene/NewUnstored.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

namespace {

// Takes its node type from the cached leaf and counts as a Body while it has none, so one class
// serves for all kinds that the tests need.
struct Leaf : TGxCachedGraphicsSceneNode {
  // A leaf that is asked for caps without having this set throws std::bad_function_call. Tests
  // rely on that to notice a leaf that should not have been asked.
  std::function<void(TGxRealizationContext&)> makeCaps;
  int drawn = 0;

  ENodeType NodeType() const override { return GetCacheLeaf() ? GetCacheLeaf()->kind : Body; }
  TGxCacheLook LookIn(TGxRenderContext& context) override {
    return ++drawn, TGxCachedGraphicsSceneNode::LookIn(context);
  }
  void RealizeNode(TGxRealizationContext* context) override {
    if (context->GetRealizeAction() == context->MakeCaps) makeCaps(*context);
    else TGxCachedGraphicsSceneNode::RealizeNode(context);
  }
};

// Draws whatever a test says, turned and moved.
struct LiveNode : TGxSceneNode {
  // Turned and moved by default, so that a shape taken without regard to the node's matrix gives
  // another picture.
  OlGeMatrix3d matrix = At(1, 0.5) * OlGeMatrix3d::rotation(0.5, {1, 2, 3});
  std::function<void(GRxDrawTarget&)> draw;

  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return matrix; }
  void Render(TGxRenderContext* context) override {
    if (context->IsNodeHidden()) return;
    // Has to come before `draw`, which multiplies its own matrices onto the modeling matrix it
    // finds.
    context->GraphicsContext()->GetDrawTarget()->SetModelingMatrix(context->NetXform());
    draw(*context->GraphicsContext()->GetDrawTarget());
  }
};

// Has a place for every key that does not end in 3.
struct Builder : TGxCachedGraphicsSceneBuilder {
  using TGxCachedGraphicsSceneBuilder::TGxCachedGraphicsSceneBuilder;
  using Instance = AMxCachedGraphicsInstanceNode;
  std::function<Leaf*(const WString&)> add;
  WString rootKey;

  RSeRef<TGxCachedGraphicsSceneNode> Add(const WString& key, std::int32_t, TGxSceneNode::ENodeType,
                                         const TGxCustomNodeIds&, const TGxMeshNodeIds&) override {
    // No node for a key means that the bridge has to list the key among the deferred paths.
    return key.ends_with(u'3') ? nullptr : add(key);
  }
  WString GetLocalRootOccPath() override { return rootKey; }

  // The remaining overrides refuse or do nothing, and a load succeeds all the same.
  bool Remove(const WString&) override { return false; }
  RSeRef<TGxSceneNode> Find(const WString&) override { return {}; }
  RSeRef<TGxSceneNode> Find(const UFRxPassiveOccPath&) override { return {}; }
  void Add(const WString&, RSeRef<TGxSceneNode>) override {}
  void SetLocalRootOccPath(RSeRef<TGxSceneNode>) override {}
  void SetLocalRootOccPath(const WString&) override {}
  bool LoadCachedGraphics(TGxCGIOCmdArgs*) override { return false; }
  bool ApplyPatternNode(Instance**, const std::vector<std::uint32_t>&) override { return false; }
  bool ApplySuppressedPatternNodes(Instance**, const std::vector<std::vector<std::uint32_t>>&) override {
    return false;
  }
  bool ApplyWeldNode(Instance**) override { return false; }
  bool LoadCachedGraphicsToPreviewSceneNode(FWxSceneDoc*, TGxCachedGraphicsPreviewSceneNode*) override { return false; }
  bool ApplyCacheGraphicsMetaData(const MetaDataMap&) override { return false; }
  bool ApplyCacheGraphicsMetaDataForPreview(const MetaDataMap&, TGxCachedGraphicsPreviewSceneNode*) override {
    return false;
  }
  bool ApplyBodyOverrides(Instance*, const CGx::CacheMetaDatum::BodyOverrideMap&) override { return false; }
  bool ApplyPositionOverrides(Instance*, const CGx::CacheMetaDatum::PositionOverrideMap&) override { return false; }
  bool ApplySketchInstances(RSeRef<Instance>, const UFRxPassiveOccPath&, const CGx::CacheMetaDatum::SketchInstanceMap&,
                            bool) override {
    return false;
  }
};

// Seen from above: x and y from -5 to 5, ten pixels a unit.
struct CachedLeaf : testing::Test {
  // The order of these members matters: they are initialized from top to bottom, and the segment
  // needs the database, the target the display, the view the target, and the walk both root and
  // view.
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"AmGraphicsSegment");
  TGxGroupNode* root = RSe::New<TGxGroupNode>(segment);
  GRxDisplay display{{0, 0, 100, 100}};
  GRxSoftwareTarget target{&display};
  TGxGraphicsContext view{&target};
  TGxSceneWalk walk{root, &view};
  TGxSpatialDBBridge bridge;

  CachedLeaf() {
    view.GetCamera().SetPositionTargetUpVector({0, 0, 10}, {}, OlGeVector3d::kYAxis);
    view.GetCamera().SetFieldOfView(-5, 5, -5, 5);
    view.GetCamera().SetDepthLimits(0, -20);
  }

  // The place goes to an instance node above the leaf, so that leaves with the same cached shape
  // can stand in different places.
  Leaf* AddLeaf(std::shared_ptr<const TGxCacheLeaf> cached, const OlGeMatrix3d& place = {}) {
    auto* leaf = NewUnstored<Leaf>(segment);
    leaf->SetCacheLeaf(cached);
    root->AddChild(RSe::New<TGxInstanceNode>(segment, place, leaf));
    return leaf;
  }

  // The attribute hangs on the root, so it reaches the leaves below it.
  void CutAway(const OlGePlane& plane) {
    auto* section = new TGxSceneSliceCapAttr;
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    section->SetPlane(0, plane);
    section->SetReferenceNode(root);
    root->AttachAttribute(section);
  }

  // Clears colour and depth first, as remains of the last frame would spoil the comparison. The
  // pixels stay in the target, so ColorAt speaks of the latest picture.
  std::vector<std::uint8_t> Picture() {
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
    return target.Picture().ToImage();
  }
  // Rows are counted downwards, hence the minus for y: the point (2, 3) is pixel (70, 20). Stay
  // below 5 in x and above -5 in y, where the picture ends.
  GRxColor ColorAt(double x, double y) { return target.GetPixel(int(50 + 10 * x), int(50 - 10 * y)); }
  // Compares two channels instead of asking for one exact colour, since shading changes the
  // brightness. Grey, white and black do not count as red.
  bool IsRedAt(double x, double y) { return ColorAt(x, y).red > 2 * ColorAt(x, y).blue; }

  // Of each hit its height, and whether it is on an edge.
  using Hits = std::vector<std::pair<double, bool>>;
  Hits PickAt(double x, double y) {
    TGxSelectionContextBase pick(&view);
    return PickFrom({x, y, 10}, pick);
  }
  Hits PickFrom(const OlGePoint3d& start, TGxSelectionContextBase& pick) {
    pick.PickPoint(start);
    pick.Aperture(0.1);
    walk.Select(&pick);
    Hits hits;
    // Heights are rounded to hundredths so that they can be compared with plain numbers. The cast
    // to a reference throws if the hit is not on a cached shape.
    for (const auto& hit : pick.Hits())
      hits.emplace_back(std::round(hit.selection->GetPoint().z * 100) / 100,
                        dynamic_cast<TGxCachedSelection&>(*hit.selection).IsEdge());
    return hits;
  }
};

}  // namespace

// Each case is drawn by a live node, then hidden, taken as a shape and drawn again from a cached
// leaf. The two pictures must agree in every byte.
TEST_F(CachedLeaf, AShapeLooksLikeTheNodeThatItWasTakenFrom) {
  const TGxCacheShape::Piece cube = CubeFaces();
  const auto drawCube = [&](GRxDrawTarget& t, const GRxMaterial& material, const OlGeMatrix3d& matrix) {
    const GRxPushedState state(&t);
    t.SetMaterial(material);
    t.EnableTransparency(material.GetTransparency() < 1);
    t.SetFaceCulling(GRxCulling::HidesBackFaces);
    // Adds to the matrix that the live node has set. The pushed state puts it back at the end, or
    // the second cube would start from the place of the first.
    t.SetModelingMatrix(t.GetModelingMatrix() * matrix);
    t.DrawIndexedMesh(cube.points, cube.indices, cube.normals);
  };
  // One colour for each of the 12 triangles, whose 36 indices refer to 24 points.
  const std::vector<GRxColor> ofSides(12, {0, 0.5f, 0, 1});
  const GRxColor redAndGreen[] = {{1, 0, 0, 1}, {0, 0.5f, 0, 1}};
  const struct {
    const char* name;
    // How many pieces the shape must have. Draws of the same style fall together, so red, red and
    // blue make two.
    std::size_t pieces;
    std::function<void(GRxDrawTarget&)> draw;
  } nodes[] = {
      {"neighbours of one style", 2,
       [&](auto& t) { drawCube(t, c_red, {}), drawCube(t, c_red, At(2)), drawCube(t, c_blue, At(-2)); }},
      {"mirrored and scaled", 1,
       [&](auto& t) {
         // Mirroring turns the winding of the triangles round. As back faces are hidden, a shape
         // that ignored this would show its inside.
         drawCube(t, c_red, OlGeMatrix3d::mirroring({{}, OlGeVector3d::kXAxis}) * OlGeMatrix3d::scaling(3));
       }},
      {"see-through", 2,
       [&](auto& t) {
         drawCube(t, GRxMaterial({1, 0, 0, 0.4f}), OlGeMatrix3d::scaling(3)), drawCube(t, c_blue, {});
       }},
      {"a colour a triangle", 1, [&](auto& t) { t.DrawIndexedMesh(cube.points, cube.indices, cube.normals, ofSides); }},
      {"as many colours of triangles as points, together", 1,
       [&](auto& t) {
         // Eight triangles on 6 points, and then one more on 3. Together that makes 9 colours and
         // 9 points, so the number of colours no longer tells whether they belong to triangles or
         // to points.
         const GRxPoint3f tips[] = {{-2, 0, 0}, {2, 0, 0}, {0, -2, 0}, {0, 2, 0}, {0, 0, -2}, {0, 0, 2}};
         const std::uint32_t sides[] = {0, 2, 4, 2, 1, 4, 1, 3, 4, 3, 0, 4, 2, 0, 5, 1, 2, 5, 3, 1, 5, 0, 3, 5};
         const GRxPoint3f beside[] = {{3, 3, 0}, {4, 3, 0}, {3, 4, 0}};
         std::vector<GRxColor> colors;
         for (int i = 0; i < 8; ++i) colors.emplace_back(i / 8.0f, 1 - i / 8.0f, 0.5f, 1.0f);
         t.DrawIndexedMesh(tips, sides, {}, colors);
         t.DrawIndexedMesh(beside, std::array<std::uint32_t, 3>{0, 1, 2}, {}, {redAndGreen, 1});
       }},
      {"one for all triangles", 1,
       [&](auto& t) {
         t.DrawIndexedMesh(cube.points, cube.indices, cube.normals, {redAndGreen, 1});
       }},
      {"with a triangle that is none", 1,
       [&](auto& t) {
         TGxCacheShape::Piece scan = cube;
         // The new point gets index 24, and the triangle that uses it goes to the front, so that
         // the good triangles behind it are all shifted. A normal is added too, to keep one for
         // each point.
         scan.points.push_back({std::numeric_limits<float>::quiet_NaN(), 0, 0});
         scan.normals.push_back({});
         scan.indices.insert(scan.indices.begin(), {static_cast<std::uint32_t>(scan.points.size() - 1), 0, 1});
         t.DrawIndexedMesh(scan.points, scan.indices, scan.normals);
       }},
      {"one for the first, one for the rest", 1,
       [&](auto& t) { t.DrawIndexedMesh(cube.points, cube.indices, cube.normals, redAndGreen); }},
      {"lines and a marker", 2,
       [&](auto& t) {
         t.SetColor({0, 0, 1, 1});
         t.SetLineStyle(GRxLineStyle::Drafting(GRxLineStyle::Dashed, 0.2));
         t.DrawLine({-3, -2, 0}, {3, 2, 0});
         t.DrawMarker3D({0, 2, 0}, 5);
       }},
  };
  for (const auto& [name, pieces, draw] : nodes) {
    SCOPED_TRACE(name);
    auto* live = NewUnstored<LiveNode>(segment);
    live->draw = draw;
    root->AddChild(live);
    const auto expected = Picture();

    // Two things at once: the picture must change, so the node had drawn something, and what is
    // drawn later can come from the cached leaf alone. The shape is then taken from a node that is
    // hidden.
    live->AttachAttribute(new TGxSceneVisibilityAttr(false));
    EXPECT_NE(Picture(), expected);
    TGxScenePath path;
    path.Push(root), path.Push(live);
    const auto shape = TGxCacheShape::Take(path, view);
    ASSERT_TRUE(shape);
    EXPECT_EQ(shape->Pieces().size(), pieces);
    // The shape is in the node's own space, so the leaf needs the node's matrix to land in the
    // same place.
    AddLeaf(std::make_shared<TGxCacheLeaf>(TGxCacheLeaf{.shape = shape, .matrix = live->matrix}));
    EXPECT_EQ(Picture(), expected);
    // The next case must start with an empty scene, or this leaf would be in its expected picture.
    root->RemoveAllChildren();
  }
}

// Twice the triangles would close no cut.
TEST_F(CachedLeaf, AShapeLeavesOutPicturesThatLieOnItsFaces) {
  const TGxCacheShape::Piece cube = CubeFaces();
  auto* live = NewUnstored<LiveNode>(segment);
  live->draw = [&](GRxDrawTarget& t) {
    const GRxPushedState state(&t);
    t.SetMaterial(GRxMaterial({1, 1, 1, -1}));
    t.DrawIndexedMesh(cube.points, cube.indices, cube.normals);
    // The same triangles again with a higher depth priority, as for a picture laid on the faces.
    // The shape must keep the first draw and leave this one out.
    t.SetDepthPriority(6);
    t.DrawIndexedMesh(cube.points, cube.indices, cube.normals);
  };
  TGxScenePath path;
  path.Push(live);
  const auto shape = TGxCacheShape::Take(path, view);
  ASSERT_TRUE(shape);
  ASSERT_EQ(shape->Pieces().size(), 1u);
  EXPECT_EQ(shape->Pieces().front().style.depthPriority, 0);
}

TEST_F(CachedLeaf, OccurrencesOfAShapeAreDrawnOnceAndPickedEach) {
  const auto cube = CubeLeaf();
  Leaf *left = AddLeaf(cube, At(-2)), *right = AddLeaf(cube, At(2, 0, 1));
  right->SetBoundingBox({{}, {9, 9, 9}});
  Picture();
  view.SetModelTolerance(0.0001);
  Picture();
  // One look serves both leaves and both pictures, although the model tolerance changed in
  // between.
  EXPECT_EQ(left->drawn + right->drawn, 1);
  EXPECT_TRUE(IsRedAt(-2, 0) && IsRedAt(2, 0) && !IsRedAt(0, 0));
  // The right cube stands at (2, 0, 1) and reaches half a unit further. The box set by hand
  // changes what the leaf answers, but not the bounds of the scene.
  EXPECT_EQ(walk.Bounds().max, OlGePoint3d(2.5, 0.5, 1.5));
  EXPECT_EQ(right->BoundingBox(nullptr).max, OlGePoint3d(9, 9, 9));

  EXPECT_EQ(PickAt(2, 0.1), (Hits{{1.5, false}}));
  // The edge is at x = -1.5, so a ray at -1.55 meets the top and also has the edge within its
  // aperture of 0.1.
  EXPECT_EQ(PickAt(-1.55, 0), (Hits{{0.5, false}, {0.5, true}}));
  EXPECT_EQ(PickAt(0, 0), Hits());
}

TEST_F(CachedLeaf, IsPickedAsItsLiveNodeIs) {
  using Kind = TGxSceneNode;
  // The ray at x = 0.55 passes the cube, whose side is at 0.5, but has its edge within the
  // aperture. What that counts as depends on the kind: an edge, nothing, or a hit that is no edge.
  const std::pair<Kind::ENodeType, Hits> besideAnEdge[] = {{Kind::Body, {{0.5, true}}},
                                                           {Kind::MeshBody, {}},
                                                           {Kind::WorkPlane, {{0.5, false}}},
                                                           {Kind::CachedSketch, {{0.5, false}}}};
  for (const auto& [kind, hits] : besideAnEdge) {
    auto leaf = std::make_shared<TGxCacheLeaf>(*CubeLeaf());
    leaf->kind = kind;
    Leaf* node = AddLeaf(leaf);
    EXPECT_EQ(PickAt(0.55, 0), hits) << kind;
    // Otherwise the leaf of the next kind would share its place with this one.
    node->Destroy(false);
  }
}

TEST_F(CachedLeaf, AClickFromInsideTakesWhatIsSeenThere) {
  AddLeaf(CubeLeaf(), At(-2));
  // The mirror plane at x = 1 carries the cube from 0 to 2, so that a cube with reversed winding
  // gets the same test as the plain one at -2.
  AddLeaf(CubeLeaf(), OlGeMatrix3d::mirroring({{1, 0, 0}, OlGeVector3d::kXAxis}));
  for (const double x : {-2, 2}) AddLeaf(CubeLeaf(), At(x, 0, -3));
  for (const double x : {-2.1, 2.1}) {
    TGxSelectionContextBase click(&view), all(&view);
    click.OnlyForemost(true);
    // The ray starts in the middle of the upper cube and leaves through its bottom at -0.5, which
    // is seen from behind. A click passes that by and takes the top of the lower cube, at -3 + 0.5
    // = -2.5.
    EXPECT_EQ(PickFrom({x, 0.1, 0}, click), (Hits{{-2.5, false}}));
    EXPECT_EQ(PickFrom({x, 0.1, 0}, all), (Hits{{-0.5, false}, {-2.5, false}}));
  }
}

TEST_F(CachedLeaf, IsHiddenByItsCacheOnlyWhileThatSaysSo) {
  const auto hidden = std::make_shared<TGxCacheLeaf>(*CubeLeaf());
  hidden->isVisible = false;
  Leaf* leaf = AddLeaf(hidden);
  Picture();
  EXPECT_FALSE(IsRedAt(0, 0));
  leaf->SetCacheLeaf(CubeLeaf());
  Picture();
  EXPECT_TRUE(IsRedAt(0, 0));

  // A visibility that was set from elsewhere must outlast the change from a hidden cached leaf to
  // a visible one.
  leaf->AttachAttribute(new TGxSceneVisibilityAttr(false));
  leaf->SetCacheLeaf(hidden);
  leaf->SetCacheLeaf(CubeLeaf());
  Picture();
  EXPECT_FALSE(IsRedAt(0, 0)) << "by somebody else";
}

TEST_F(CachedLeaf, ALiveNodeTakesThePlaceOfTheShapeAndIsWatched) {
  auto* live = RSe::New<TGxDisplayListNode>(segment);
  const auto addCube = [&](float y) {
    TGxCacheShape::Piece cube = CubeFaces();
    for (GRxPoint3f& point : cube.points) point.y += y;
    TGxDisplayListBuilder::GenItemMesh(live->GetDisplayList(), cube.points, cube.indices, cube.normals)
        ->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(segment, c_red.GetColor(), 1));
    // Without this the scene would not be told that the display list has grown.
    live->Invalidate(false, TGxSceneNode::Geometry);
  };
  addCube(2);
  Leaf *cached = AddLeaf(CubeLeaf(), At(-2)), *shapeless = AddLeaf(nullptr, At(2));
  for (Leaf* leaf : {cached, shapeless}) leaf->SetFullGfxNode(live);
  Picture();
  // A leaf with a shape keeps showing it until it is switched over; one without a shape shows the
  // live node at once.
  EXPECT_TRUE(IsRedAt(-2, 0) && !IsRedAt(-2, 2) && IsRedAt(2, 2));

  cached->SetUseFullGfxNode(true, false);
  Picture();
  EXPECT_TRUE(!IsRedAt(-2, 0) && IsRedAt(-2, 2));
  addCube(4);
  Picture();
  // The second cube was added after both leaves had drawn the live node, so both must have noticed
  // the change.
  EXPECT_TRUE(IsRedAt(-2, 4) && IsRedAt(2, 4));

  // With the live node gone, the first leaf falls back to its shape, and the other has nothing
  // left to show.
  live->Destroy(true);
  Picture();
  EXPECT_TRUE(IsRedAt(-2, 0) && !IsRedAt(-2, 2) && !IsRedAt(2, 2));
}

TEST_F(CachedLeaf, ACutBodyAsksForItsCapsAndAClientsGraphicsGetThem) {
  const auto cube = CubeLeaf();
  TGxCacheLeaf whole = *CubeLeaf(TGxSceneNode::CustomGraphicsGroup);
  whole.ignoresSlicing = true;
  std::vector<int> passes;
  AddLeaf(cube, At(-2))->makeCaps = [&](TGxRealizationContext& context) {
    passes.push_back(view.SectionState());
    EXPECT_EQ(context.SceneNodeFlags(), cube->bodyFlags);
    EXPECT_EQ(context.CurrentRetainedNode(), &cube->shape->RetainedNode());
    // 36 indices are the 12 triangles of the cube.
    EXPECT_EQ(context.SubNodeData()->items.at(0).indices.size(), 36u);
    EXPECT_GT(context.ModifyList(), 0);
  };
  AddLeaf(cube, At(0, 0, -2));  // stays whole, and is not asked
  AddLeaf(CubeLeaf(TGxSceneNode::CustomGraphicsGroup), At(2));
  AddLeaf(std::make_shared<TGxCacheLeaf>(whole), At(4));
  // Takes away what is above height 0. A cube from -0.5 to 0.5 loses its top, so a ray from above
  // first meets its bottom, at -0.5.
  CutAway({{}, -OlGeVector3d::kZAxis});
  Picture();

  // The one cut body is asked twice, with another section state each time. The custom graphics at
  // 2 are cut as well, but get their cap without a question to the leaf.
  EXPECT_EQ(passes, (std::vector{0x3, 0x5}));
  EXPECT_EQ(PickAt(-2, 0.1), (Hits{{-0.5, false}}));
  EXPECT_EQ(PickAt(4, 0.1), (Hits{{0.5, false}}));
  EXPECT_TRUE(IsRedAt(0, 0) && IsRedAt(4, 0));
  EXPECT_TRUE(IsRedAt(-2, 0));  // its inside
  // Equal red and blue that are not the background: here the cap is seen, not the red inside.
  EXPECT_TRUE(ColorAt(2, 0).red == ColorAt(2, 0).blue && ColorAt(2, 0) != target.GetBackgroundColor());
}

TEST_F(CachedLeaf, TheBridgeFillsTheBuildersLeavesAndDefersTheRest) {
  CGx::CacheFile cache = SampleModel().Cache();
  TGxCacheLeaf hidden = *CubeLeaf();
  hidden.isVisible = false, hidden.secondaryType = 2;
  // The key 3 is now there twice, and the builder has no place for it. Still it may appear but
  // once among the deferred paths.
  cache.items.push_back(TGxCacheItem(cache.items.back()));
  // An empty key stands for the root itself, so this leaf is asked for as 9, while 2:1 becomes
  // 9:2:1.
  cache.items.push_back({u"", std::make_shared<TGxCacheLeaf>(hidden)});
  Builder builder(&bridge);
  builder.rootKey = u"9";
  std::map<WString, Leaf*> leaves;
  builder.add = [&](const WString& key) {
    // The size is read before the new leaf is entered, so the leaves stand at x = 0, 2 and 4 in
    // the order of loading.
    return leaves.emplace(key, AddLeaf(nullptr, At(2.0 * leaves.size()))).first->second;
  };
  std::vector<WString> deferred;
  TGxCGIOCmdArgs args{.builder = &builder, .deferredPaths = &deferred};
  // There is no storage yet, so there is nothing to load from.
  EXPECT_FALSE(bridge.LoadCachedGraphics(&args));
  args.storage = &cache;
  ASSERT_TRUE(bridge.LoadCachedGraphics(&args));

  EXPECT_EQ(deferred, std::vector<WString>{u"9:3"});
  EXPECT_TRUE(leaves.at(u"9")->IsInvisibleCachedNode() && !leaves.at(u"9:2:1")->IsInvisibleCachedNode());
  EXPECT_EQ(leaves.at(u"9")->SecondaryNodeType(), 2);
  std::vector<TGxCacheDebugNode*> loads;
  bridge.GetDebugInfo(loads);
  // Three items of the sample and the two added here; the deferred ones count too.
  EXPECT_EQ(loads.at(0)->items, 5u);

  // Neither the cache nor the bridge may be needed for drawing once the leaves are filled. The
  // third leaf, at x = 4, stays dark because its cache says that it is hidden.
  cache = {};
  bridge.Forget(leaves.at(u"9:1:1")->CacheId());
  Picture();
  EXPECT_TRUE(IsRedAt(0, 0) && IsRedAt(2, 0) && !IsRedAt(4, 0));
}

TEST_F(CachedLeaf, TheBridgeHighlightsALeafWhereADrawingViewHasIt) {
  Leaf* leaf = AddLeaf(CubeLeaf());
  TGxScene2SpatialNodeParameter wanted(leaf, nullptr);
  // A leaf has no spatial node until it has been given its bridge.
  EXPECT_EQ(bridge.Request(bridge.SpatialNodeOf, &wanted), nullptr);
  leaf->SetDbBridge(&bridge);
  // No frame is walked in this test, so the target has to be given the camera by hand.
  target.SetCamera(view.GetCamera());
  target.Clear(GRxBuffer::ColorAndDepth);
  target.SetModelingMatrix(At(2));
  leaf->RenderDrawingNode(&view, {}, &bridge, At(0, 3), true, false, nullptr);
  // The 2 comes from the target's modeling matrix and the 3 from the matrix that is passed along.
  EXPECT_TRUE(IsRedAt(2, 3));

  TGxPreviewContext preview(&view, {bridge.Request(bridge.SpatialNodeOf, &wanted), nullptr});
  preview.OverrideAppearance(true);
  preview.Matrix(view.GetCamera().GetViewingMatrix() * At(0, 3));
  // The preview overrides the appearance, so the cube must take this colour instead of its own
  // red.
  target.SetColor(c_blue.GetColor());
  bridge.DrawPreview(preview);
  EXPECT_GT(ColorAt(2, 3).blue, 2 * ColorAt(2, 3).red);
}

TEST_F(CachedLeaf, APreviewStandsUnderTheMatricesOfItsPaths) {
  CGx::CacheFile cache = SampleModel().Cache();
  // The item now lies below occurrence 3, and must still follow the matrix that is given for path
  // 3.
  cache.items[2].key = u"3:0_5";
  Builder builder(&bridge);
  const RSeRef<TGxCachedGraphicsPreviewSceneNode> preview = builder.MakeNewPreviewSceneNode();
  root->AddChild(RSe::New<TGxInstanceNode>(segment, At(0, -1), preview));
  TGxCGIOCmdArgs args{.storage = &cache, .previewNode = preview.GetTarget()};
  ASSERT_TRUE(bridge.LoadCachedGraphics(&args));
  // Drawn once before there are matrices, so that those applied later have to take effect on a
  // preview already in use.
  Picture();

  const OlGeMatrix3d turned = OlGeMatrix3d::rotation(std::acos(0), OlGeVector3d::kZAxis);
  // Matrices multiply from the root down. The empty path moves everything by 1 in y, which makes
  // up for the -1 of the instance node; 1:1 is moved to (3, 0) and then turned by 90 degrees to
  // (0, 3). Path 2 has no matrix, so 2:1 just lands at (3, 0).
  for (const auto& [key, matrix] :
       {std::pair(u"", At(0, 1)), {u"1", turned}, {u"1:1", At(3)}, {u"2:1", At(3)}, {u"3", At(-3, 0, 2)}})
    preview->ApplyTransform(Path(key), matrix);
  preview->ResetBoxIfNecessary();
  Picture();
  EXPECT_TRUE(IsRedAt(0, 3) && IsRedAt(3, 0) && IsRedAt(-3, 0) && !IsRedAt(0, -1));
  EXPECT_EQ(walk.Bounds().max, OlGePoint3d(3.5, 3.5, 2.5));
  EXPECT_EQ(PickAt(-3, 0.1), (Hits{{2.5, false}}));

  EXPECT_TRUE(builder.ClearPreviewNodesIfNecessary());
  // False, as the first call has left no preview to clear.
  EXPECT_FALSE(builder.ClearPreviewNodesIfNecessary());
  EXPECT_TRUE(walk.Bounds().IsEmpty());
}
