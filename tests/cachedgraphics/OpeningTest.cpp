// Opening an assembly from its cache, when the files are not as they were; waiting; previews; closing.

#include "app/cached/CachedPreview.h"
#include "app/glyphs/Freedoms.h"
#include "app/glyphs/Placing.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/WorkFeatures.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "cachedgraphics/scene/KWxCachedGraphicsSceneBuilder.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "framework/core/Children.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "tests/cachedgraphics/OracleFixture.h"

namespace {

using Names = std::vector<WString>;
using Parts = std::set<std::string>;

// Tests here spoil, age or edit the files of a private copy of the rig and then open it, as a rule
// in two sessions: one that starts from the cache and one that reads the models. ExpectSame
// compares the two windows, while FilesRead and PartsRead tell what the cached side had to open.
// The order of steps matters: a change saved before a session opens reaches it through the files,
// a later one through its open documents. The ids come from the shared rig, to which nothing may
// be written.
class OpeningTest : public testing::Test {
 protected:
  const CopiedRig folder;
  const TestRig& ids = SavedRig::Shared().ids;
  // Built from folder, so it has to stay declared after it. The workspace is a temporary that is
  // asked for the path and dropped.
  const WString cachePath = CachedWorkspace(folder.path).CachePathOf(TestRig::c_name);

  // Goes by the extension and does not descend into subfolders. Assemblies and caches stay, so
  // whatever shows afterwards cannot come from a part's file.
  void DeleteParts() {
    for (const auto& file : std::filesystem::directory_iterator(ToUtf8(folder.path)))
      if (file.path().extension() == ".part") std::filesystem::remove(file);
  }

  // Saves just the named document from a plain workspace, so the rig's cache still describes the
  // state before. A failing ASSERT_TRUE leaves this helper only; the calling test goes on.
  template <class Change>
  void ChangeElsewhere(const WString& name, Change change) {  // by a program that writes no caches
    Workspace other(folder.path);
    change(other);
    ASSERT_TRUE(other.Save(name));
  }
};

TEST_F(OpeningTest, ReadsOneDocumentAndNeedsNoOther) {
  // Opens the shared folder, because a session without caches needs the parts that are deleted
  // from this test's own copy.
  LiveSession live(SavedRig::Shared().folder.path);
  DeleteParts();
  CachedSession cached(folder.path);
  const Sight sight = ExpectSame(cached.window, live.window);
  // Two empty views would also be the same. Look picks at 16 by 9 places, and a miss gives the
  // same empty entry each time, so 13 different entries mean at least 12 occurrences that were
  // hit.
  EXPECT_GT(std::set(sight.picked.begin(), sight.picked.end()).size(), 12u);
  EXPECT_EQ(cached.workspace.FilesRead(), Names{TestRig::c_name});
  EXPECT_EQ(cached.workspace.Messages(), Names());
}

TEST_F(OpeningTest, AssemblyIsEditedWithoutItsParts) {
  LiveSession live(SavedRig::Shared().folder.path);
  DeleteParts();
  CachedSession cached(folder.path);
  // One frame first, so that the edits meet a scene that is already built from the cache.
  // EditsMayComeBeforeTheFirstFrame takes the other order.
  cached.window.Draw();
  for (Assembly rig : {cached.rig->Edit(), live.workspace.OpenAssembly(TestRig::c_name).value()}) {
    // With the part files gone, the added gearbox has to show from what caches hold.
    rig.Place(Gearbox::c_name, At(0, -8, 9));
    rig.Delete(ids.guard);
    rig.Move(ids.eachPad[3], At(20, -10, 4));
  }
  ExpectSame(cached.window, live.window);
  EXPECT_EQ(cached.workspace.Messages(), Names());
}

TEST_F(OpeningTest, PartThatWasSavedLaterIsLoadedAlone) {
  ChangeElsewhere(u"probe.part", [](Workspace& other) {
    Document& probe = *other.Open(u"probe.part");
    delete FindChild<PMxBodyNode>(Part(probe).Node())->GetBody().GetTarget();
    Part(probe).Add(mix::make_box(probe.Partition(), {1, 6, 1}));
  });
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  ExpectSame(cached.window, live.window);
  // The list is compared in order: the assembly comes first, then the one part whose file no
  // longer fits the cache.
  EXPECT_EQ(cached.workspace.FilesRead(), (Names{TestRig::c_name, u"probe.part"}));
}

// Whoever copies, unpacks or checks out a folder gives its files other times.
TEST_F(OpeningTest, OfACopiedFolderOnlyWhatWasChangedThereIsRead) {
  namespace fs = std::filesystem;
  const std::string files = ToUtf8(folder.path);
  // Gives every file a new time and leaves its content alone, so a cache that went by times would
  // have to read them all.
  for (const fs::directory_entry& file : fs::directory_iterator(files))
    fs::last_write_time(file, fs::file_time_type::clock::now());
  ChangeElsewhere(TestRig::c_pad, [](Workspace& other) { Part(*other.Open(TestRig::c_pad)).SetColor(c_red); });
  LiveSession live(folder.path);
  live.window.Draw();  // reads everything
  // Taken after the pad was recoloured, so the parts that come back from here later are the ones
  // that the caches written by work() have seen.
  const ScratchFolder copy;
  fs::copy(files, ToUtf8(copy.path));

  // One round: open, compare, note the parts read so far, then move the guard in both sessions and
  // save the cached one. Each round thus opens the cache that the round before has written, and x
  // differs from call to call so that there is something new to save.
  const auto work = [&](const Parts& read, double x) {
    CachedSession cached(folder.path);
    ExpectSame(cached.window, live.window);
    EXPECT_EQ(cached.PartsRead(), read);
    for (Assembly rig : {cached.rig->Edit(), live.workspace.OpenAssembly(TestRig::c_name).value()})
      rig.Move(ids.guard, At(x, -17));
    ASSERT_TRUE(cached.workspace.SaveAll());
  };
  work({"pad.part"}, -5);
  DeleteParts();
  work({}, -4);
  // Existing files are skipped, so the deleted parts return while the assembly and the cache saved
  // by the last round stay as they are.
  fs::copy(ToUtf8(copy.path), files, fs::copy_options::skip_existing);
  work({}, -3);
}

TEST_F(OpeningTest, CacheStaysGoodWhenAnotherAssemblyOfItsPartsIsSaved) {
  for (const bool isAnother : {false, true}) {
    CachedWorkspace files(folder.path);
    if (isAnother) files.NewAssembly(u"other.assembly").Place(u"probe.part");
    // A frame is recorded before saving, in a workspace of its own for each of the two assemblies.
    // The second round shares probe.part with the rig but does not open the rig.
    RecordedView(*files.Open(isAnother ? u"other.assembly" : TestRig::c_name)).Frame();
    ASSERT_TRUE(files.SaveAll());
  }
  CachedSession cached(folder.path);
  // FilesRead is asked after a frame, so that files opened for drawing are counted too.
  cached.window.Draw();
  EXPECT_EQ(cached.workspace.FilesRead(), Names{TestRig::c_name});
}

TEST_F(OpeningTest, SubAssemblyThatWasSavedLaterIsLoaded) {
  ChangeElsewhere(Gearbox::c_name, [&](Workspace& other) {
    Assembly box = other.OpenAssembly(Gearbox::c_name).value();
    box.Delete(ids.housing);
    box.Move(ids.shafts[0], At(-4, 0, 3));
    box.SetColor({ids.shafts[1]}, c_red);
    box.Place(u"hinge.assembly", At(0, -7, 2));
    box.Place(u"spacer.part", At(0, 0, 7));
  });
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  ExpectSame(cached.window, live.window);
  // PartsRead leaves out assemblies, so the gearbox that had to be loaded does not appear here. Of
  // what was added to it, the spacer is read and the hinge brings no part with it.
  EXPECT_EQ(cached.PartsRead(), Parts{"spacer.part"});
}

TEST_F(OpeningTest, WhatIsSuppressedComesBackAsItIsByNow) {
  {
    CachedWorkspace author(folder.path);
    author.OpenAssembly(Gearbox::c_name)->SetHidden({ids.housing}, true);
    author.OpenAssembly(u"shaft.assembly")->SetHidden({ids.gear}, true);
    // The rig is saved with its gearboxes suppressed, and what is hidden inside them is saved in
    // the sub-assemblies' own files.
    for (const std::uint32_t box : ids.gearboxes) author.OpenAssembly(TestRig::c_name)->SetSuppressed(box, true);
    ASSERT_TRUE(author.SaveAll());
  }
  // Neither round saves the sessions that it compares, so the second starts with suppressed
  // gearboxes again. Its author changes the shaft and the gearbox but leaves the rig alone, whose
  // cache is then older than what it has to bring back.
  for (const bool isEditedMeanwhile : {false, true}) {
    SCOPED_TRACE(isEditedMeanwhile);
    if (isEditedMeanwhile) {
      CachedWorkspace author(folder.path);
      author.OpenAssembly(u"shaft.assembly")->Place(u"spacer.part", At(0, 3, 9));
      author.OpenAssembly(Gearbox::c_name)->Place(u"spacer.part", At(0, 0, 9));
      ASSERT_TRUE(author.SaveAll());
    }
    LiveSession live(folder.path);
    CachedSession cached(folder.path);
    ExpectSame(cached.window, live.window);
    for (Assembly rig : {cached.rig->Edit(), live.workspace.OpenAssembly(TestRig::c_name).value()})
      for (const std::uint32_t box : ids.gearboxes) rig.SetSuppressed(box, false);
    ExpectSame(cached.window, live.window);
    EXPECT_EQ(cached.PartsRead(), Parts());
  }
}

// The same ids then name other parts, parts in place of assemblies, and assemblies in place of parts.
TEST(Opening, SubAssemblyWhoseFileIsReplacedByAnotherShowsThatOne) {
  // In each pair the first file is copied over the second. The name that the rig refers to stays,
  // and the document behind it is another.
  const std::pair<WString, WString> copies[] = {{u"shaft.assembly", u"hinge.assembly"},
                                                {u"hinge.assembly", Gearbox::c_name},
                                                {Gearbox::c_name, u"hinge.assembly"}};
  for (const auto& [from, to] : copies) {
    SCOPED_TRACE(ToUtf8(from));
    // A fresh copy for each pair, or the replacements would add up: the first and the last both
    // overwrite the hinge.
    const CopiedRig folder;
    const Workspace files(folder.path);
    std::filesystem::copy_file(ToUtf8(files.PathOf(from)), ToUtf8(files.PathOf(to)),
                               std::filesystem::copy_options::overwrite_existing);
    LiveSession live(folder.path);
    CachedSession cached(folder.path);
    ExpectSame(cached.window, live.window);
  }
}

TEST_F(OpeningTest, CacheDoesNotClaimAStateThatWasNotSaved) {
  for (const bool isEdited : {false, true}) {  // only then it needs another cache
    {
      CachedWorkspace workspace(folder.path);
      Part::SetHole(TestRig::PadBody(workspace), 1);
      workspace.OpenAssembly(u"shaft.assembly")->Move(ids.gear, At(0, 0, 9));
      Assembly rig = *workspace.OpenAssembly(TestRig::c_name);
      if (isEdited) rig.Move(ids.guard, At(-4, -17));
      // Saves the rig alone. The hole in the pad and the moved gear stay in this workspace's
      // memory and are lost with it, so the files still hold the former pad and shaft.
      ASSERT_TRUE(workspace.Save(TestRig::c_name));
    }
    LiveSession live(folder.path);
    CachedSession cached(folder.path);
    ExpectSame(cached.window, live.window);
    // The unedited rig keeps its good cache and no part is read. The edited one got a new cache
    // while the pad in memory differed from its file, so the pad has to come from the file.
    EXPECT_EQ(cached.PartsRead(), isEdited ? Parts{"pad.part"} : Parts{});
  }
}

TEST_F(OpeningTest, WhatIsAwayWhileTheAssemblyIsSavedShowsThenAndWhenItIsBack) {
  LiveSession live(folder.path);
  live.window.Draw();  // reads everything
  for (const char16_t* name : {TestRig::c_pad, Gearbox::c_name}) {
    SCOPED_TRACE(ToUtf8(name));
    const std::string file = ToUtf8(live.workspace.PathOf(name));
    std::filesystem::rename(file, file + ".away");
    // The first round opens a cache from before the file went away, the second one that was saved
    // without it. The session after the loop then meets that last cache with the file back in
    // place.
    for (const double x : {-5, -4}) {
      CachedSession cached(folder.path);
      ExpectSame(cached.window, live.window);
      for (Assembly rig : {cached.rig->Edit(), live.workspace.OpenAssembly(TestRig::c_name).value()})
        rig.Move(ids.guard, At(x, -17));
      ASSERT_TRUE(cached.workspace.SaveAll());
    }
    std::filesystem::rename(file + ".away", file);
    CachedSession cached(folder.path);
    ExpectSame(cached.window, live.window);
  }
}

TEST_F(OpeningTest, EditsMayComeBeforeTheFirstFrame) {
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  // The cast gives both pointers one type, without which the braced list could not be deduced. No
  // window has drawn yet, so the first frame has to take in edits of the assembly and of a part.
  for (Workspace* workspace : {&live.workspace, static_cast<Workspace*>(&cached.workspace)}) {
    workspace->OpenAssembly(TestRig::c_name)->Delete(ids.guard);
    delete FindChild<PMxBodyNode>(Part(*workspace->Open(u"probe.part")).Node())->GetBody().GetTarget();
  }
  ExpectSame(cached.window, live.window);
}

TEST_F(OpeningTest, WhatWasHiddenInAPartCanBeShownAgain) {
  const auto show = [](Workspace& workspace, bool shown) {
    TestRig::Seat(workspace).SetVisible(shown);
    TestRig::Layout(workspace).SetVisible(shown);
    PMxBodyNode& pad = TestRig::PadBody(workspace);
    shown ? pad.SetVisible(nullptr, false) : pad.SetInvisible(nullptr, false);
  };
  {
    CachedSession earlier(folder.path);
    show(earlier.workspace, false);
    ASSERT_TRUE(earlier.workspace.SaveAll());
  }
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  const Sight hidden = ExpectSame(cached.window, live.window);
  EXPECT_EQ(cached.PartsRead(), Parts());
  show(live.workspace, true);
  show(cached.workspace, true);
  // ExpectSame would also pass if both sessions went on hiding things, so more than 1000 pixels
  // have to change against the hidden picture.
  EXPECT_GT(ExpectSame(cached.window, live.window).PixelsOtherThan(hidden), 1000);
}

TEST_F(OpeningTest, SimulationShowsAlsoWhenItIsPickedBeforeTheNextFrame) {
  CachedSession cached(folder.path);
  const Sight before = cached.window.Look();
  Document& rig = *cached.workspace.Find(TestRig::c_name);
  cached.rig->Edit().AddSimulation({mix::make_box(rig.Partition(), {9, 5, 9}, At(-24, -15))}, c_red);
  // The hit is of no interest. The pick walks the scene between the edit and the next frame, and
  // must not use up the change that the frame has to show.
  PickAt(cached.window.view, {0.5, 0.5});
  EXPECT_GT(cached.window.Look().PixelsOtherThan(before), 1000);
}

TEST_F(OpeningTest, DragShowsAndLeavesNoTrace) {
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  const Assembly rigs[] = {cached.rig->Edit(), live.workspace.OpenAssembly(TestRig::c_name).value()};
  const InstanceIds leaf{ids.hinge, ids.movingLeaf};
  {
    // Two drags for each session, one of a component and one of a leaf inside the hinge. The array
    // keeps all four alive until the block ends, so the deletion of the probe happens in the
    // middle of them.
    Assembly::Drag drags[] = {{rigs[0], {ids.guard}}, {rigs[1], {ids.guard}}, {rigs[0], leaf}, {rigs[1], leaf}};
    for (Assembly::Drag& drag : drags) drag.MoveTo(At(-5, -8, 6));
    ExpectSame(cached.window, live.window);
    EXPECT_EQ(cached.PartsRead(), Parts());
    for (Assembly rig : rigs) rig.Delete(ids.probe);
    ExpectSame(cached.window, live.window);
  }
  // The drags are gone by now, and the deleted probe is not: ending a drag must not undo other
  // edits.
  ExpectSame(cached.window, live.window);
}

TEST_F(OpeningTest, CacheThatDoesNotFitOpensTheModels) {
  using Bytes = std::vector<std::uint8_t>;
  Bytes whole;
  ASSERT_TRUE(ReadWholeFile(cachePath, whole));
  const auto changed = [&](std::size_t at) {
    Bytes bytes = whole;
    // A byte of 255 wraps to 0, so the value differs from the former one in every case.
    ++bytes[at];
    return bytes;
  };
  // Changes the content through CacheFile and has it written again, so these cases are wrong in
  // what they say, whereas changed() damages a single byte of the file.
  const auto rewritten = [&](auto change) {
    CGx::CacheFile cache;
    cache.FromBytes(whole);
    change(cache);
    return cache.ToBytes();
  };
  constexpr std::size_t c_revision = 4;
  const std::pair<const char*, Bytes> cases[] = {
      {"missing", {}},
      {"cut", Bytes(whole.begin(), whole.end() - 100)},
      {"newer", changed(c_revision)},
      {"garbled", changed(whole.size() / 2)},
      {"of another state",
       rewritten([](CGx::CacheFile& cache) { ++cache.documents[0].stamp, ++cache.documents[0].fileChecksum; })},
      {"leads out of the folder", rewritten([](CGx::CacheFile& cache) { cache.documents[1].path = u"../bed.part"; })},
      {"with half a look", rewritten([](CGx::CacheFile& cache) { cache.applicationData.pop_back(); })}};

  LiveSession live(folder.path);
  for (const auto& [name, bytes] : cases) {
    SCOPED_TRACE(name);
    // Empty bytes mean that the file is deleted below. If another case came out empty by mistake,
    // it would quietly test a missing cache a second time.
    ASSERT_EQ(bytes.empty(), name == std::string("missing"));
    ASSERT_TRUE(bytes.empty() ? DeleteFile(cachePath) : ReplaceFile(cachePath, bytes));
    CachedSession session(folder.path);
    EXPECT_FALSE(session.rig->IsFromCache());
    EXPECT_EQ(session.workspace.Messages().size(), 1u);
    if (name == std::string("garbled")) ExpectSame(session.window, live.window);
  }
}

TEST_F(OpeningTest, BusyDocumentWaitsAndCatchesUpUnasked) {
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  const KWxCachedGraphicsSceneBuilder& builder = *KwTgCachedGraphicsUtil::GetSceneBuilder(&cached.rig->Root());
  {
    const BusyDocument command(*cached.workspace.Open(TestRig::c_pad));
    Part::SetHole(TestRig::PadBody(cached.workspace), 1);
    // The live session has not got the hole yet, so equal pictures mean that the change to the
    // busy pad is held back, and HasPending tells that it is not forgotten.
    ExpectSame(cached.window, live.window);
    EXPECT_TRUE(builder.HasPending());

    // The rig itself is not busy: edits to it show at once, even where they remove pads that are
    // waiting.
    for (Assembly rig : {cached.rig->Edit(), live.workspace.OpenAssembly(TestRig::c_name).value()}) {
      rig.Delete(ids.eachPad[0]);
      rig.SetSuppressed(ids.eachPad[1], true);
    }
    ExpectSame(cached.window, live.window);
  }
  // The command ended with the block. Now the live session gets the same hole, and the cached one
  // has to show it with the next frame, with no call in between.
  Part::SetHole(TestRig::PadBody(live.workspace), 1);
  ExpectSame(cached.window, live.window);
  EXPECT_FALSE(builder.HasPending());
  EXPECT_EQ(cached.PartsRead(), Parts{"pad.part"});
}

TEST_F(OpeningTest, PreviewShowsWhatPlacingWouldAndReadsNoDocument) {
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  const Sight without = ExpectSame(cached.window, live.window);
  const OlGeMatrix3d place = At(0, -8, 9) * OlGeMatrix3d::rotation(0.4, OlGeVector3d::kZAxis);
  live.workspace.OpenAssembly(TestRig::c_name)->Place(Gearbox::c_name, place);
  {
    CachedPreview preview(*cached.rig, Gearbox::c_name);
    // Draws the preview where it first appears, so that MoveTo has to move something already shown
    // and not merely set its first place.
    cached.window.Draw();
    preview.MoveTo(place);
    EXPECT_LE(cached.window.Look().PixelsOtherThan(live.window.Look()), 12);
    EXPECT_FALSE(CachedPreview(*cached.rig, u"missing.assembly").IsShown());
  }
  // Stricter than the 12 stray pixels that ExpectSame allows: once the preview is destroyed,
  // nothing of it may remain.
  EXPECT_EQ(cached.window.Look().PixelsOtherThan(without), 0);
  EXPECT_EQ(cached.workspace.FilesRead(), Names{TestRig::c_name});
}

// A window of its own shows the gearbox from its cache, and the cursor brings its model.
TEST_F(OpeningTest, AComponentOnTheCursorShowsOnce) {
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  const std::unique_ptr<CachedAssembly> gearbox = cached.workspace.OpenLightWeight(Gearbox::c_name);
  ASSERT_TRUE(gearbox->IsFromCache());
  // Both stay alive to the end of the test, so the comparison is made while the component is still
  // on the cursor.
  const Placing inCached(cached.rig->Edit(), Gearbox::c_name, At(0, -8, 9));
  const Placing inLive(live.workspace.OpenAssembly(TestRig::c_name).value(), Gearbox::c_name, At(0, -8, 9));
  ExpectSame(cached.window, live.window);
}

TEST_F(OpeningTest, ArrowsOfFreedomReadNoPartsOfALooseAssembly) {
  constexpr const char16_t* c_stand = u"stand.assembly";
  std::uint32_t loose = 0;
  {
    CachedWorkspace author(folder.path);
    Assembly stand = author.NewAssembly(c_stand);
    loose = stand.PlaceLoose(Gearbox::c_name, At(0, -8, 9));
    ASSERT_TRUE(ShowFreedoms(stand, loose) && author.SaveAll());
  }
  Workspace live(folder.path);
  CachedWorkspace cached(folder.path);
  const std::unique_ptr<CachedAssembly> stand = cached.OpenLightWeight(c_stand);
  RigView shown(stand->Root()), wanted(live.OpenAssembly(c_stand)->Node());
  stand->ShowIn(shown.view.Walk(), shown.view.Context());
  const Sight before = ExpectSame(shown, wanted);
  EXPECT_EQ(cached.FilesRead(), Names{c_stand});
  for (const Assembly& assembly : {stand->Edit(), live.OpenAssembly(c_stand).value()})
    ShowFreedoms(assembly, loose, false);
  // Makes sure that there were arrows to switch off. If neither window had shown them, both
  // comparisons would have passed.
  EXPECT_GT(ExpectSame(shown, wanted).PixelsOtherThan(before), 12);
}

// An analysis, and the fading of all sketches but the one that is edited.
TEST_F(OpeningTest, WhatWasOnForTheMomentWhenTheCacheWasWrittenIsNotInIt) {
  {
    CachedWorkspace author(folder.path);
    // The result is dropped on purpose: the rig has to be open in this workspace when SaveAll
    // runs, while the bed is under analysis.
    author.OpenAssembly(TestRig::c_name);
    Document& bed = *author.Open(TestRig::c_bed);
    PMxPartNode& part = Part(bed).Node();
    Sketch& edited = *RSe::New<Sketch>(bed.Model(), At(0, 0, 3));
    edited.Circle(edited.Point({}), 2);
    TGxScenePath path;
    path.Push(&Show(edited, part));
    Canvas canvas(1, 1, 200, 150);
    CanvasView window(canvas, 0, bed.SceneRoot());
    const auto look = [&] { return window.From(TestRig::c_from).Draw(), canvas.Target().Picture().colors; };
    const auto plain = look();

    const EditedSketch editing(part, path);
    const RSeRef<TGxAnalysisStyle> zebra = RSe::New<TGxZebraAnalysisStyle>(
        bed.Graphics(), u"zebra", FWxStyle::FWxStyleEditFlag{}, TGxZebraAnalysisStyle::BarsX);
    part.AttachAttribute(new TGxAnalysisStyleAttribute(zebra, nullptr, {}));
    const auto analysed = look();
    EXPECT_NE(analysed, plain);
    ASSERT_TRUE(author.SaveAll());
    // Saving leaves the analysis on in the open window; it is just kept out of what is written.
    EXPECT_EQ(look(), analysed);
  }
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  ExpectSame(cached.window, live.window);
  EXPECT_EQ(cached.workspace.FilesRead(), Names{TestRig::c_name});
}

// The walk's state is in the segment itself, so this must not be called from within another walk
// over it.
std::size_t TransientObjects() {
  std::size_t count = 0;
  for (RSe::TransientSegment()->StartWalk(); RSe::TransientSegment()->NextPlacement();) ++count;
  return count;
}

TEST_F(OpeningTest, ClosingLeavesNothingInTheTransientSegment) {
  // A function, so that preview, windows and workspace are destroyed before the second count. The
  // bed is recoloured twice with a frame between, so that something already replaced is replaced
  // again.
  const auto work = [&] {
    CachedSession cached(folder.path);
    cached.window.Draw();
    const CachedPreview preview(*cached.rig, Gearbox::c_name);
    cached.rig->Edit().Place(Gearbox::c_name, At(0, -8, 9));
    cached.rig->Edit().SetCount(ids.pads, 2);
    Part(*cached.workspace.Open(TestRig::c_bed)).SetColor(c_red);
    cached.window.Draw();
    Part(*cached.workspace.Open(TestRig::c_bed)).SetColor({0, 1, 0, 1});
    cached.window.Draw();
  };
  const std::size_t before = TransientObjects();
  work();
  EXPECT_EQ(TransientObjects(), before);
}

}  // namespace
