/*
 * Checks which scan file a cloud reads after files or documents were moved, copied, rewritten or
 * damaged, and what a document stores about its clouds. The usual path is to attach a PointCloud
 * to a Document, save it, load or open the result and count what a CloudView draws. Scans of
 * different size, such as 100 points against the whole source, tell which file was read. The
 * storage tests have a record written in form 0 and then load it, to hold the reading of old
 * documents to what it must yield.
 */
#include "app/assembly/Workspace.h"
#include "app/model/Part.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeGeometryData.h"
#include "pointcloud/KWxPointCloudUtil.h"
#include "tests/pointcloud/CloudFixture.h"
#include "tests/support/OldVersion.h"

namespace {

using CloudSources = CloudTest;

// The attached path names a folder "gone" that does not exist, while a scan.pts lies one level
// higher. Each case opens one way to it, a search folder or the document's own folder, and Refresh
// then has the node look again.
TEST_F(CloudSources, AMissingFileIsLookedForAndMayBeFoundElsewhere) {
  const std::function<void(Document&)> cases[] = {
      [&](Document&) { PointCloudFile::SearchFolders().push_back(folder); },
      [&](Document& own) { own.SceneDoc().SetPath(folder + u"own.part"); },  // it lies beside the document
  };
  for (const auto engine : c_engines)
    for (const auto& bringHere : cases) {
      Document own;
      // The list is shared by all documents. Without clearing it, the folder pushed by the first
      // case would let the second one, and the next engine, find the scan from the start.
      PointCloudFile::SearchFolders().clear();
      PointCloud cloud(own, folder + u"gone/scan.pts", engine);
      // Saved while the scan is still missing, so that the comparison at the end shows whether
      // finding it changed a stored byte.
      const RSeBytes attached = own.Save();
      CloudView view(own, c_scatter);
      EXPECT_TRUE(view.Settled(cloud).empty());
      EXPECT_TRUE(cloud.Node().IsSourceMissing());
      // A node without its scan still answers with a box that ends at (1, 1, 1), but the view must
      // not take that for an extent: its bounds stay empty.
      EXPECT_EQ(cloud.Node().BBoxOfPointCloud().max, OlGePoint3d(1, 1, 1));
      EXPECT_TRUE(view.walk.Bounds().IsEmpty());
      EXPECT_EQ(cloud.Node().GetTotalPoints(), 0);

      bringHere(own);
      cloud.Refresh();
      EXPECT_EQ(cloud.Node().GetTotalPoints(), source.size());
      EXPECT_EQ(view.Settled(cloud).size(), source.size());
      EXPECT_FALSE(cloud.Node().IsSourceMissing());
      const RSeBytes found = own.Save();
      EXPECT_TRUE(std::ranges::equal(std::span<const std::uint8_t>(found), std::span<const std::uint8_t>(attached)))
          << "where it lies today is no edit";
    }
}

// Though the original's folder is still there.
TEST_F(CloudSources, ACopiedDocumentShowsTheScanThatWasCopiedAlong) {
  namespace fs = std::filesystem;
  constexpr const char16_t* c_name = u"site.part";
  const ScratchFolder copies;
  // Both folders now hold a scan.pts, the copied one with 100 points. The count drawn below
  // therefore tells which of the two was opened.
  fs::rename(ToNativePath(Write(u"other.pts", ScatteredPoints(100))), ToNativePath(copies.path + u"scan.pts"));
  for (const auto engine : c_engines) {
    {
      Workspace author(folder);
      // The box reaches past the points on every side, so the crop removes none. It is there to
      // have a crop stored and loaded along with the cloud, and the copy must still show all its
      // 100 points.
      PointCloud(author.New(c_name), scan, engine).Crop(Block({-1, -1, -1}, {11, 7, 4}), PointCloud::Inside);
      ASSERT_TRUE(author.SaveAll());
    }
    // The second engine copies to the same name again, hence the overwriting.
    fs::copy(ToNativePath(folder + c_name), ToNativePath(copies.path + c_name), fs::copy_options::overwrite_existing);
    std::vector<std::uint8_t> before, after;
    ASSERT_TRUE(ReadWholeFile(copies.path + c_name, before));
    Workspace later(copies.path);
    Document& copy = *later.Open(c_name);
    EXPECT_EQ(CloudView(copy, c_scatter).Settled(PointCloud::AllIn(copy).at(0)).size(), 100u);
    // Opening and drawing have by now resolved the scan to another folder than the one it was
    // attached from. Saving after that must give back the same bytes.
    EXPECT_TRUE(later.SaveAll() && ReadWholeFile(copies.path + c_name, after));
    EXPECT_TRUE(after == before) << "nobody has edited it";
    DeleteFile(folder + c_name);
  }
}

// A project serves as the template of the next, whose documents get names of their own. What the first releases have
// stored does not tell whether the scan was part of it.
TEST_F(CloudSources, ACopyWithAnotherNameDoesSoToo) {
  const ScratchFolder next;
  for (const WString& project : {folder, next.path}) ASSERT_TRUE(CreateFolder(project + u"scans"));
  // Each name exists in both projects, with the source's points in the first and 100 new ones in
  // the next, so a wrong choice shows as a wrong count and not as a missing file.
  for (const WString name : {u"hall.pts", u"scans/hall.pts"}) {
    std::filesystem::copy(ToNativePath(scan), ToNativePath(folder + name));
    std::filesystem::rename(ToNativePath(Write(u"new.pts", ScatteredPoints(100))), ToNativePath(next.path + name));
  }
  // An empty storedBefore leaves the record in its present form; otherwise that name is all the
  // record holds. In the third case the "./" tells where the part relative to the project begins,
  // so hall.pts is read from the next folder: 100 points. The fourth has the same path without the
  // dot, which says nothing of a project, and the scan it names, still there, is read with all of
  // source.
  struct {
    WString scan, storedBefore;
    bool isPart = true;
  } const cases[] = {{u"hall.pts", {}},
                     {u"scans/hall.pts", {}},
                     {u"hall.pts", folder + u"./hall.pts"},
                     {u"hall.pts", folder + u"hall.pts", false}};
  for (const auto& [name, storedBefore, isPart] : cases) {
    Document own;
    own.SceneDoc().SetPath(folder + u"site.part");
    PointCloud{own, folder + name};
    if (!storedBefore.empty())
      StoreAs<PointCloudFile>(own, 0, [&](const PointCloudFile&, RSeStream& stream) { stream.Write(storedBefore); });
    // The document is loaded before it has a path, so its own folder can only count once the path
    // is set and Refresh looks again.
    Document copy(own.Save());
    copy.SceneDoc().SetPath(next.path + u"quay.part");
    PointCloud cloud = PointCloud::AllIn(copy).at(0);
    cloud.Refresh();
    EXPECT_EQ(cloud.Node().GetTotalPoints(), isPart ? 100u : source.size()) << ToUtf8(name + u" " + storedBefore);
  }
}

// In an office with several releases, each knows the scan by another name, and who only looks takes none for an edit.
TEST_F(CloudSources, ADocumentOfAnotherReleaseIsNotEditedByALook) {
  const WString site = folder + u"site.part", plain = folder + u"scan.pts", dotted = folder + u"./scan.pts";
  // The model's record and the node each store a name for the scan. The pairs cover both plain,
  // both dotted, and a dotted model with a plain node; reading must not bring them into line, as
  // that would alter the file.
  for (const auto& [inModel, inNode] : {std::pair(plain, plain), {dotted, dotted}, {dotted, plain}}) {
    {
      Workspace author(folder);
      Document& document = author.New(u"site.part");
      // The node's name is set after attaching and the model's is written in form 0, so the two
      // can differ, which attaching alone would not give.
      PointCloud(document, scan).Node().SetSourceFileName(inNode);
      StoreAs<PointCloudFile>(document, 0, [&](const PointCloudFile&, RSeStream& stream) { stream.Write(inModel); });
      ASSERT_TRUE(ReplaceFile(site, Part(document).Save()));
    }
    std::vector<std::uint8_t> before, after;
    ASSERT_TRUE(ReadWholeFile(site, before));
    Workspace reader(folder);
    EXPECT_EQ(PointCloud::AllIn(*reader.Open(u"site.part")).at(0).Node().GetTotalPoints(), source.size());
    // SaveAll may write or not; what counts is that the file on disk has the same bytes
    // afterwards.
    EXPECT_TRUE(reader.SaveAll() && ReadWholeFile(site, after));
    EXPECT_TRUE(after == before) << ToUtf8(inModel + u" " + inNode);
    DeleteFile(site);
  }

  // One of them takes the dot out of "/./scan.pts" and stores the node without it: an edit.
  document.SceneDoc().SetPath(site);
  const WString stored = PointCloud(document, scan).Node().StoredFileName();
  EXPECT_FALSE(stored.ends_with(u"/./scan.pts")) << ToUtf8(stored);
}

// The document lies beside a scan.pts of its own, and the attached path has the same "./" that
// marks a project's scans in stored names. Since the file so named exists in the other folder, its
// 100 points must win over the neighbour.
TEST_F(CloudSources, AnotherScanOfTheSameNameBesideTheDocumentIsNotTakenForTheAttachedOne) {
  const ScratchFolder north;
  std::filesystem::rename(ToNativePath(Write(u"other.pts", ScatteredPoints(100))),
                          ToNativePath(north.path + u"scan.pts"));
  document.SceneDoc().SetPath(folder + u"site.part");
  for (const auto engine : c_engines) {
    PointCloud cloud(document, north.path + u"./scan.pts", engine);  // as from a command line
    cloud.Refresh();
    EXPECT_EQ(cloud.Node().GetTotalPoints(), 100);
  }
}

TEST_F(CloudSources, AScanThatWasWrittenAnewShowsItsNewPointsWhenRefreshed) {
  const std::pair<PointCloud::EEngine, WString> cases[] = {
      {PointCloud::Older, u"scan.pts"}, {PointCloud::Capture, u"scan.pts"}, {PointCloud::Capture, u"scan.lvp"}};
  for (const auto& [engine, name] : cases) {
    // Each case ends with the files cut down to 700 points, so all of them are written in full
    // again. The project and the plain scan are both renewed, whichever of them the case reads.
    WriteProject(source), Write(u"scan.pts", source);
    Document own;
    PointCloud cloud(own, folder + name, engine);
    // This crop keeps every point, yet makes the cloud a cropped one, so anything kept from
    // cropping the earlier points would show up as a wrong count after Refresh.
    cloud.Crop(Block({-1, -1, -1}, {11, 7, 4}), PointCloud::Inside);
    CloudView view(own, c_scatter);
    EXPECT_EQ(view.Settled(cloud).size(), source.size());
    const std::vector<CellPoint> later(source.begin(), source.begin() + 700);
    WriteProject(later), Write(u"scan.pts", later);
    cloud.Refresh();
    EXPECT_EQ(view.Settled(cloud).size(), later.size()) << engine << ToUtf8(name);
  }
}

// A file that is there but cannot be read must draw nothing, have no bounds and give no box. The
// capture node tells the two apart: a 2 written at offset 4 makes it a future format, while the
// shortened file is merely not opened. Neither counts as missing, which is said of absent scans.
TEST_F(CloudSources, NewerAndCutFilesShowNothing) {
  const WString newer = Write(u"newer.pts", source), cut = Write(u"cut.pts", source);
  Overwrite(newer, 4, "\2");
  Cut(cut, 5000);
  for (const auto engine : c_engines)
    for (const WString& path : {newer, cut}) {
      const PointCloud cloud(document, path, engine);
      CloudView view(document, c_scatter);
      EXPECT_TRUE(view.Settled(cloud).empty() && view.walk.Bounds().IsEmpty());
      EXPECT_FALSE(cloud.FitBox(Block({0, 0, 0}, {5, 5, 1})));
      if (KWxPointCloudZ7Node* node = cloud.CaptureNode()) {
        EXPECT_FALSE(node->IsOpened() || node->IsLVSMissing());
        EXPECT_EQ(node->isFutureFormat(), path == newer);
      }
    }
}

TEST_F(CloudSources, AProjectWithoutOneOfItsScansShowsTheOthers) {
  const WString project = WriteProject(source);
  // The entry put in beforehand must be gone afterwards: the list is replaced, not added to.
  std::vector<WString> files{u"stale"};
  KWxPointCloudUtil::GetIndirectRefs(project, files);
  ASSERT_EQ(files, (std::vector{folder + u"left.pts", folder + u"right.pts"}));
  EXPECT_FALSE(KWxPointCloudZ7Node({}, project).IsLVSMissing());

  // The left scan goes first, so what remains is the right one, with the points from x = 5
  // upwards. The project still opens, but reports that a scan is missing.
  DeleteFile(files[0]);
  const PointCloud cloud(document, project);
  EXPECT_TRUE(cloud.Node().IsLVSMissing());
  EXPECT_EQ(NumbersOf(CloudView(document, c_scatter).Settled(cloud)),
            NumbersOf(source, [](auto& point) { return point.x >= 5; }));

  DeleteFile(files[1]);
  Document empty;
  const PointCloud none(empty, project);
  EXPECT_TRUE(CloudView(empty, c_scatter).walk.Bounds().IsEmpty());
}

TEST_F(CloudSources, NodesAreFoundByTheirHolderAndAmongVisibleChildren) {
  const PointCloud newer(document, scan);
  const RSeRef<RDxPointCloudHolder> holder = newer.Node().GetPointCloudHolder();
  EXPECT_EQ(KWxPointCloudUtil::GetPointCloudBaseNode(holder).GetTarget(), &newer.Node());
  // Both nodes are made directly, and the first shares the holder of the attached cloud. From then
  // on the holder leads to the node that was made last.
  KWxPointCloudNode older({}, holder), withoutAttribute({}, scan);
  EXPECT_EQ(KWxPointCloudUtil::GetPointCloudBaseNode(holder).GetTarget(), &older);

  PMxPartNode& part = Part(document).Node();
  part.AddChild(&older), part.AddChild(&withoutAttribute);
  PushAttr<TGxSceneVisibilityAttr>(part, true);  // which hides nothing, nor shows what is hidden below
  CloudView view(document, c_scatter);
  // The child without a visibility attribute counts as visible throughout. With older shown, the
  // list has 1 + 1 nodes and the view draws 2 + 1 times the source; with it hidden, 1 node and
  // twice the source.
  for (const bool visible : {true, false, true}) {
    older.SetVisibility(visible);
    std::vector<RSeRef<Base>> nodes;
    KWxPointCloudUtil::GetPointCloudNodes(&part, nodes, true);
    EXPECT_EQ(nodes.size(), 1u + visible);
    EXPECT_EQ(view.Settled(newer).size(), (2 + visible) * source.size());
  }
  // Three changes of visibility leave a single attribute: later ones alter it in place and do not
  // pile up.
  EXPECT_EQ(older.GetAttributeStack()->Size(), 1u);
  EXPECT_EQ(PointCloud::AllIn(document).size(), 3u);
}

using CloudStorage = CloudTest;

// Everything is set before saving: the place, id, crops and scan visibility have to survive, while
// the preview box and the selection belong to the moment and must not. A loaded node and a clone
// are held to the same list.
TEST_F(CloudStorage, LoadedAndClonedNodesKeepWhatIsStoredAndNothingElse) {
  const OlGeMatrix3d place = OlGeMatrix3d::translation({1, 2, 3});
  for (const auto engine : c_engines) {
    Document own;
    PointCloud cloud(own, engine == PointCloud::Capture ? WriteProject(source) : scan, engine);
    cloud.Node().SetTransform(place);
    cloud.Node().SetNodeId(12);
    cloud.Node().SetForceDensity(true);
    cloud.Crop(Block({2, 2, 2}, {8, 8, 8}), PointCloud::Inside);
    cloud.Crop(Block({3, 3, 3}, {4, 4, 4}), PointCloud::Outside);
    cloud.Preview({}, PointCloud::Inside);
    cloud.Node().SetSelType(Base::ePCFilterWhole, false);
    cloud.ShowScan(c_right, false);
    if (cloud.CaptureNode()) cloud.CaptureNode()->SetLODReduction(3), cloud.CaptureNode()->SetMaxLoadedPoints(77);

    Document loaded(own.Save());
    Base& restored = PointCloud::AllIn(loaded).at(0).Node();
    // Loading must also restore the links, from the holder to its node and from the node to the
    // part of the loaded document.
    EXPECT_EQ(KWxPointCloudUtil::GetPointCloudBaseNode(restored.GetPointCloudHolder()).GetTarget(), &restored);
    EXPECT_EQ(restored.GetCompNode().GetTarget(), &Part(loaded).Node());
    for (Base* copy :
         {&restored, static_cast<Base*>(RSeCloneCommander().Copy({&cloud.Node()}, own.Graphics()).at(0))}) {
      EXPECT_EQ(copy->Matrix(nullptr), place);
      EXPECT_EQ(std::pair(copy->GetNodeId(), copy->GetTotalCropCount()), std::pair(12u, 2));
      EXPECT_EQ(copy->BBoxOfPointCloud().max, cloud.Node().BBoxOfPointCloud().max);
      // The flag was set on both kinds of node, but the older one alone carries it on.
      EXPECT_EQ(copy->IsForceDensity(), engine == PointCloud::Older);
      EXPECT_TRUE(copy->GetCropBox(true).IsEmpty() && !copy->IsWholeSelected());
      if (auto* capture = RSe::Cast<KWxPointCloudZ7Node>(copy)) {
        EXPECT_EQ(std::pair(capture->GetLODReduction(), capture->GetMaxLoadedPoints()), std::pair(3u, 77u));
      }
    }
  }
}

TEST_F(CloudStorage, TheOlderNodesFirstVersionHadNoBaseNode) {
  Base& node = PointCloud(document, scan, PointCloud::Older).Node();
  RSeMetaType* sceneNode = RSeMeta<TGxSceneNode>::Get();
  // Writes the record by hand. The scene node's data comes first because the form 0 record had
  // that class as its direct base, which is also why sceneNode is passed to StoreAs.
  const auto write = [&](const void* object, RSeStream& stream) {
    sceneNode->_Save(const_cast<void*>(object), stream);
    // The fold over the comma writes from left to right, so the order and exact type of the
    // arguments are the layout of the record. An int in place of std::uint32_t or std::uint64_t
    // values could shift whatever follows.
    const auto all = [&](const auto&... values) { (stream.Write(values), ...); };
    all(node.GetPointCloudHolder(), std::uint32_t{9}, node.GetCompNode(), 0.5, OlGeMatrix3d::scaling(2), scan, true,
        OlGePoint3d(), false, std::uint64_t{20}, std::uint64_t{10});
    Frustum(Block({-1, -1, -1}, {5, 7, 4})).Save(stream);
    stream.Write(std::uint32_t{1});
    Frustum(Block({-1, -1, -1}, {2, 7, 4}), false).Save(stream);
  };
  document.Database().StoreAs(RSeMeta<KWxPointCloudNode>::Get(), 0, write, sceneNode);

  Document loaded(document.Save());
  KWxPointCloudNode& old = *PointCloud::AllIn(loaded).at(0).OlderNode();
  EXPECT_EQ(KWxPointCloudUtil::GetPointCloudBaseNode(old.GetPointCloudHolder()).GetTarget(), &old);
  EXPECT_EQ(old.GetCompNode().GetTarget(), &Part(loaded).Node());
  EXPECT_EQ(std::pair(old.GetNodeId(), old.Matrix(nullptr).scale()), std::pair(9u, 2.0));
  EXPECT_NE(old.CroppedCachePath(), u"");
  // Of a width of 10, the first box keeps x up to 5 and the second removes x up to 2, which leaves
  // 3 / 10 of the points. The stored density of 0.5 halves that.
  EXPECT_NEAR(CloudView(loaded, c_scatter).Frame().size(), source.size() * 0.3 * 0.5, 50);
}

TEST_F(CloudStorage, TheCaptureNodesFirstVersionTakesTheProjectsOwnVisibility) {
  const UTxGUID hidden = UTxGUID::FromName(u"hidden");
  PointCloud(document, WriteProject(source, {{LVIdOf(hidden), u"", 0, 0, 0, true, false, 2}})).ShowScan(c_left, false);
  // An empty record: the node gets no settings from it, so the left scan that was hidden above
  // shows again, and the two limits fall back to 10 and 10,000,000.
  StoreAs<KWxPointCloudZ7Node>(document, 0, [](auto&, RSeStream&) {});
  Document loaded(document.Save());
  WriteProject(source, {{LVIdOf(hidden), u"", 0, 0, 0, true, true, 2}});  // too late

  KWxPointCloudZ7Node& old = *PointCloud::AllIn(loaded).at(0).CaptureNode();
  EXPECT_EQ(std::pair(old.GetLODReduction(), old.GetMaxLoadedPoints()), std::pair(10u, 10'000'000u));
  EXPECT_EQ(KWxPointCloudUtil::GetPointCloudBaseNode(old.GetPointCloudHolder()).GetTarget(), &old);
  // Each flag starts as the opposite of what is expected, so a call that returns true without
  // setting it fails the test.
  bool scanShows = false, regionShows = true;
  EXPECT_TRUE(old.IsScanVisible(c_left, scanShows) && scanShows);
  EXPECT_TRUE(old.IsRegionVisible(hidden, regionShows) && !regionShows);
}

}  // namespace
