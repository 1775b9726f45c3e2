/*
 * Checks how mesh nodes are found by id, saved, loaded from older formats, cloned and deleted, and
 * how the mesh service merges points. Most tests import a scan through a folder, save the document
 * to bytes, load those into a second document and judge the primitives that a recorded frame
 * returns. The service tests skip the nodes and call the interface directly. Some tests change
 * state that the whole process shares, such as an environment variable, the interface set or the
 * load hook, and put it back before they end.
 */
#include "app/mesh/Scanner.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/modeler/meshes/MIxMeshData.h"
#include "host/runtime/RSeCodec.h"
#include "modelnodes/mesh/MeshAttributes.h"
#include "modelnodes/mesh/MeshItems.h"
#include "tests/modelnodes/mesh/MeshFixture.h"
#include "tests/support/OldVersion.h"

#include <cmath>
#include <cstdlib>
#include <ctime>
#include <fstream>

namespace {

TEST_F(MeshTest, ThePartFindsItsMeshesByTheirIds) {
  MeshFolder another(document);
  // The first folder gets a turn again after the second, so an id that is unique only within its
  // own folder would lead the part to the wrong body.
  for (MeshFolder* inTurn : {&folder, &another, &folder}) {
    const TGxMeshBodyNode& added = inTurn->Import(CubeScan());
    EXPECT_EQ(part.Node().GetMeshBodyNode(added.GetNodeId()).GetTarget(), &added);
  }
  // Two features now carry one id. The part is expected to answer with the earlier one, while the
  // folder that holds both answers with the twin.
  TGxMeshFeatureNode& twin = folder.AddFeature();
  twin.SetNodeId(feature.GetNodeId());
  EXPECT_EQ(part.Node().GetMeshGroupNode(folder.Node().GetNodeId()).GetTarget(), &folder.Node());
  EXPECT_EQ(part.Node().GetMeshFeatureNode(feature.GetNodeId()).GetTarget(), &feature);
  EXPECT_EQ(folder.Node().GetFeatureNode(feature.GetNodeId()).GetTarget(), &twin);
  EXPECT_EQ(part.Node().GetMeshBodyNode(cube.GetNodeId()).GetTarget(), &cube);
  // An id that no body has gives an empty reference instead of failing.
  EXPECT_FALSE(feature.GetBodyNode(99).HasTarget());
  // A cube has 6 sides of 2 triangles each, hence 12 facets.
  EXPECT_EQ(FindAttr<KWxMeshFeatureAttr>(feature)->GetFacetNum(), 12u);
}

// The other process runs the test from its start, and finds the parent's document in the environment.
TEST(MeshStorage, ANewProcessShowsTextureAndEdgesWithoutTheImageFile) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  constexpr const char* c_variable = "KWTG_TEST_MESH_DOCUMENT";
  // Only the parent finds the variable unset and makes the document. The child inherits the
  // variable and goes straight on to show().
  if (!std::getenv(c_variable)) {
    Document document;
    // The picture is a temporary that ends with this statement, so the frames below cannot count
    // on its file.
    MeshFolder(document).Import(ScanSheet(2, 3, 0, 2), PictureFile(40).Path());
    RecordedView(document).Frame();
    const std::string path = testing::TempDir() + "mesh-" + std::to_string(getpid());
    const RSeBytes bytes = document.Save();
    // The stream is a temporary too, so the file is flushed and closed before the child opens it.
    std::ofstream(path).write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // setenv copies the text, which lets the path go out of scope after this block.
    setenv(c_variable, path.c_str(), 1);
  }
  const auto show = [&] {
    std::ifstream file(std::getenv(c_variable));
    Document loaded(std::vector<std::uint8_t>(std::istreambuf_iterator<char>(file), {}));
    const std::vector<GRxPrimitive> drawn = RecordedView(loaded).Frame();
    // The exit code is all that the parent learns of the child. The length of 10 fits the border
    // of a 2 by 3 sheet, 2 * (2 + 3), and the red of 40 is the number that the picture was made
    // with. _Exit ends the child without running destructors or the rest of the test.
    std::_Exit(drawn.size() == 2 && LengthOf(drawn[0]) == 10 && RedOfTexture(drawn[1]) == 40 ? 0 : 1);
  };
  EXPECT_EXIT(show(), testing::ExitedWithCode(0), "");
  // The path is read back from the variable, so the file has to go before the variable does.
  std::filesystem::remove(std::getenv(c_variable));
  unsetenv(c_variable);
}

TEST_F(MeshTest, MakingAndDeletingLeavesNothingBehind) {
  const PictureFile picture(50);
  const auto makeAndDelete = [&] {
    MeshFolder another(document);
    another.Import(ScanSheet(2, 2, 0.1, 2), picture.Path());
    another.Import(CubeScan(), u"/nowhere/none.png");
    // The three are the fixture's cube, the sheet and the second cube, which has to be drawn
    // although its image file does not exist.
    EXPECT_EQ(view.Frame(GRxPrimitive::Triangles).size(), 3u);
    DeleteMeshes(another.Node());
  };
  // The baseline is taken after a frame, because each round draws one as well. Otherwise whatever
  // the first frame adds to the document would count as a leftover.
  view.Frame();
  const std::size_t size = document.Save().size();
  const int textures = MeshTextureCount();
  // A hundred rounds make even one byte left behind by each of them visible in the size.
  for (int i = 0; i < 100; ++i) makeAndDelete();
  EXPECT_EQ(document.Save().size(), size);
  EXPECT_EQ(MeshTextureCount(), textures);
}

TEST_F(MeshTest, CopiesUseTheImagesOfAGroupAndClonesHaveTheirOwn) {
  TGxMeshGroupNode& group = folder.Node();
  group.PushTextureImage(PictureFile(60).Path());
  // A node made by the copy constructor refers to the same image as its source. Deleting the copy
  // must leave that image with the group, which the assertion after it checks.
  auto* copy = RSe::New<TGxMeshGroupNode>(document.Graphics(), group);
  EXPECT_EQ(copy->GetTextureImage(0), group.GetTextureImage(0));
  delete copy;
  ASSERT_TRUE(group.GetTextureImage(0));

  // The clones come back in the order of the sources: group, feature, body. As the feature is
  // copied along, the parent of the cloned body must be the cloned feature and not the original.
  const std::vector<RSeVMeta*> clones = RSeCloneCommander().Copy({&group, &feature, &cube}, document.Graphics());
  const auto* body = dynamic_cast<TGxMeshBodyNode*>(clones[2]);
  EXPECT_EQ(body->GetParent().GetTarget(), clones[1]);
  EXPECT_EQ(body->GetNodeId(), cube.GetNodeId());
  EXPECT_TRUE(body->HasDifferentFacetColor() && !body->GetAllowSlicing() && !body->GetEdgeDL().HasTarget());
  // The originals go first, so an image that the clone merely borrowed would be gone by the next
  // line.
  DeleteMeshes(group);
  EXPECT_TRUE(dynamic_cast<TGxMeshGroupNode*>(clones[0])->GetTextureImage(0));
}

TEST_F(MeshTest, OldVersionsLoadAndAreMended) {
  TGxDisplayListIndexedMesh& mesh = *IndexedMeshAt(*cube.GetDisplayList().GetTarget(), 0);
  // This point is used by no triangle. It takes index 0, so the corners that follow get the
  // indices from 1 on, with one point for each corner even where corners coincide.
  std::vector<GRxPoint3f> loose{{9, 9, 9}};
  std::vector<std::uint32_t> indices;
  for (const std::uint32_t index : CubeScan().triangles) {
    indices.push_back(static_cast<std::uint32_t>(loose.size()));
    loose.push_back(CubeScan().points[index]);
  }
  mesh.SetPoints(loose);
  mesh.SetIndices(indices);
  // A second mesh uses the same coordinate set, with a segment from the stray point 0 to the first
  // corner 1. Mending the points of one mesh must therefore not upset the indices of the other.
  auto* sharing = RSe::New<TGxDisplayListIndexedMesh>(&cube, TGxDisplayListIndexedMesh::Segments);
  sharing->SetCoordinateSet(mesh.GetCoordinateSet());
  sharing->SetIndices(std::vector<std::uint32_t>{0, 1});
  cube.Add(sharing, -1);

  for (const std::uint16_t version : {0, 1, 2}) {
    SCOPED_TRACE(version);
    StoreAs<TGxMeshBodyNode>(document, version, [&](const TGxMeshBodyNode& node, RSeStream& stream) {
      // The oldest form starts with a name and one more reference to the parent, ahead of the
      // fields that all three versions have.
      if (version == 0) stream.Write(WString(u"casting")), stream.Write(node.GetParent());
      stream.Write(node.GetParent()), stream.Write(node.GetMeshBody());
      stream.Write(false), stream.Write(true), stream.Write(std::uint32_t{33});
    });
    // The comparison turns the versions 0, 1 and 2 into 0, 1 and 1, as features are written in two
    // old forms only.
    StoreAs<TGxMeshFeatureNode>(document, version > 0, [&](const TGxMeshFeatureNode& node, RSeStream& stream) {
      // The reference to the group is stored empty on purpose. The parent that is checked below
      // has to come from somewhere other than this field.
      stream.Write(RSeRef<TGxMeshGroupNode>()), stream.Write(node.GetMeshFeature());
      if (version == 0) RSeCodec<GRxMaterial>::Save({}, stream);
      stream.Write(std::uint32_t{22});
    });
    StoreAs<TGxMeshGroupNode>(document, version, [&](const TGxMeshGroupNode& node, RSeStream& stream) {
      stream.Write(node.GetMeshFolder());
      if (version == 0) RSeCodec<GRxMaterial>::Save({}, stream);
      stream.Write(std::uint32_t{11});
      if (version == 2) stream.Write(std::uint32_t{0x30000002}), stream.Write(std::uint32_t{0});
    });
    const RSeBytes bytes = document.Save();
    Document loaded(bytes);
    // The ids 33, 22 and 11 are written as constants above, so finding the nodes by them proves
    // that the ids were read from the stream.
    const RSeRef<TGxMeshBodyNode> body = Part(loaded).Node().GetMeshBodyNode(33);
    ASSERT_TRUE(body.HasTarget());
    EXPECT_TRUE(body->HasDuplicateVerticesRemoved() && body->GetAllowSlicing() && body->GetEdgeDL().HasTarget());
    EXPECT_EQ(body->GetParent()->GetNodeId(), 22u);
    EXPECT_EQ(body->GetParent()->GetTextureImageId(), -1);
    EXPECT_EQ(body->GetParent()->GetParent(), Part(loaded).Node().GetMeshGroupNode(11));
    const auto meshes = IndexedMeshesOf(body->GetDisplayList().GetTarget());
    // The loose corners shrink to the 8 of a cube, and the stray point is gone from this mesh. The
    // segment mesh now has a set of its own, with just the two points that it uses.
    EXPECT_EQ(meshes[0]->GetCoordinateSet()->Size(), 8);
    EXPECT_EQ(meshes[1]->GetCoordinateSet()->Get(), (std::vector<GRxPoint3f>{{9, 9, 9}, {0, 0, 0}}));
    const GRxPrimitive drawn = RecordedView(loaded).Frame(GRxPrimitive::Triangles).at(0);
    // The merge must not change what shows: 6 sides of 2 by 2 give an area of 24, and there is one
    // colour for each of the 12 triangles.
    EXPECT_TRUE(AreaOf(drawn) == 24 && drawn.colors.size() == 12);

    // Without the service the same bytes must still load, only with the duplicates left in. The
    // service returns right after loading, since the next version and later tests need it.
    RSe::StaticInterfaceSet()->Remove(UTxGuidForIFxMeshUtil);
    Document unserved(bytes);
    RSe::StaticInterfaceSet()->Add(UTxGuidForIFxMeshUtil, &FWxMeshUtil::Get());
    EXPECT_FALSE(Part(unserved).Node().GetMeshBodyNode(33)->HasDuplicateVerticesRemoved());
  }
}

TEST_F(MeshTest, OldPointsThatHaveColoursStayApart) {
  TGxDisplayListIndexedMesh& mesh = *IndexedMeshAt(*cube.GetDisplayList().GetTarget(), 0);
  // Two triangles meet along a diagonal, so points 0 and 3 are equal, and so are 2 and 4. Their
  // colours differ, and merging by place alone would leave 4 points and lose two colours.
  const std::vector<GRxPoint3f> square{{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 0, 0}, {2, 2, 0}, {0, 2, 0}};
  const GRxColor red(1, 0, 0, 1), blue(0, 0, 1, 1);
  const std::vector colors{blue, blue, blue, red, red, red};
  mesh.SetPoints(square);
  mesh.SetIndices(std::vector<std::uint32_t>{0, 1, 2, 3, 4, 5});
  mesh.SetColors(colors);
  mesh.SetColorBinding(TGxDisplayListIndexedMesh::PerPoint);
  StoreAs<TGxMeshBodyNode>(document, 2, [](const TGxMeshBodyNode& node, RSeStream& stream) {
    stream.Write(node.GetParent()), stream.Write(node.GetMeshBody());
    stream.Write(false), stream.Write(true), stream.Write(std::uint32_t{33});
  });
  Document loaded(document.Save());
  const GRxPrimitive drawn = RecordedView(loaded).Frame(GRxPrimitive::Triangles).at(0);
  EXPECT_TRUE(std::ranges::equal(drawn.points, square));
  EXPECT_TRUE(std::ranges::equal(drawn.colors, colors));
}

TEST(MeshService, MergesEqualPointsAndKeepsEveryIndex) {
  // These are five points and a single value left over. Within the tolerance, point 2 equals point
  // 1, while 1.001 stays apart and the infinite point is kept.
  MIxMeshData mesh({0, 0, 0, 1, 0, 0, 1.00001f, 0, 0, INFINITY, 0, 0, 1.001f, 0, 0, 7}, {4, 2, 1, 0, 3, 5, 2});
  IFxMeshUtil::Find()->Prepare(mesh, IFxMeshUtil::c_usualDecimals);
  EXPECT_EQ(mesh.GetValues().size(), 12u);
  // Four points remain, so old point 3 becomes 2 and old point 4 becomes 3, and both 1 and 2 lead
  // to 1. Index 5 refers to no point and is passed through unchanged.
  EXPECT_EQ(mesh.GetIndices(), (std::vector<std::uint32_t>{3, 1, 1, 0, 2, 5, 1}));
}

TEST(MeshService, MergesEqualPointsAsQuicklyBesideStrayOnes) {
  constexpr std::size_t c_places = 15000;
  const auto merge = [](const std::vector<GRxPoint3f>& strays) {
    std::vector<GRxPoint3f> points = strays;
    // Each place is added twice in a row: i of 0 and 1 give column 0, and i of 200 and 201 start
    // row 1. That makes 150 rows of 100 places.
    for (std::size_t i = 0; i < 2 * c_places; ++i)
      points.emplace_back(float(i / 2 % 100) * 0.1f, float(i / 200) * 0.1f, 0.0f);
    std::vector<std::uint32_t> indices;
    // std::clock measures the processor time of this process, so waiting for other programs hardly
    // counts.
    const std::clock_t start = std::clock();
    IFxMeshUtil::Find()->RemoveDuplicateVertices(points, indices, IFxMeshUtil::c_usualDecimals);
    const std::clock_t end = std::clock();
    EXPECT_EQ(points.size(), strays.size() + c_places);
    return end - start;
  };
  const std::clock_t usual = merge({});
  // The strays must all survive, and must not slow the merge down by their huge, infinite or
  // undefined coordinates. The limit is relative to a run without them, so it holds on slow
  // machines too.
  EXPECT_LT(merge({{1e9f, 0, 0}, {-3e38f, 3e38f, 7}, {NAN, 0, 0}, {0, -INFINITY, 0}}), 10 * usual);
}

TEST_F(MeshTest, AskingAMigratedTreeForAnIdLoadsItsModel) {
  auto* body = RSe::New<TGxMeshBodyNode>(document.Graphics());
  feature.AddChild(body);
  // With ids of 0 the nodes look as though none had been given yet, and the new body has no mesh
  // body until the hook below makes one.
  folder.Node().SetNodeId(0);
  feature.SetNodeId(0);
  FWxMeshUtil::Get().model.load = [](TGxSceneNode& node) {
    static_cast<TGxMeshBodyNode&>(node).SetMeshBody(RSe::New<RDxMeshBody>(&node));
    return true;
  };
  // Nothing is loaded yet, because the body has not been told that its scene was migrated.
  EXPECT_FALSE(folder.Node().ForceMigrateLoadDCNode());
  body->SceneMigrated();
  // The id itself is of no interest here. Asking for it is what makes the load hook run.
  folder.Node().GetNodeId();
  // The hook belongs to an object that all tests share, so it is cleared before anything else can
  // call it.
  FWxMeshUtil::Get().model.load = nullptr;
  const RSeRef<RDxMeshBody> loaded = body->GetMeshBody();
  EXPECT_TRUE(loaded.HasTarget());
  // A body that already has its mesh body keeps it, and the later one is ignored.
  body->SetMeshBody(cube.GetMeshBody());
  EXPECT_EQ(body->GetMeshBody(), loaded);
}

}  // namespace
