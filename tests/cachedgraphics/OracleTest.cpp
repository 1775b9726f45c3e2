// A cached scene shows what the live one shows, whatever is done to the documents. Each edit is made twice: in a
// workspace that has opened the rig from its cache, and in one that knows nothing of caches.

#include "app/assembly/SampleParts.h"
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/sketch/Sketch.h"
#include "app/work/WorkGeometry.h"
#include "app/work/WorkLooks.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "tests/cachedgraphics/OracleFixture.h"

#include <algorithm>

namespace {

// The documents of one session.
struct Documents {
  // Held by reference and not owned. Steps get a temporary Documents around the workspace of the
  // session they are to change, with caches or without.
  Workspace& workspace;
  // Good for every copy of the rig, as the files are copied with their ids.
  const TestRig& ids = SavedRig::Shared().ids;

  // Opens by name on each call, as do the methods below, so a document is asked for when a step
  // needs it and not before. That keeps the list of parts read down to what the edits themselves
  // cause.
  Assembly Rig() const { return workspace.OpenAssembly(TestRig::c_name).value(); }
  Assembly Box() const { return workspace.OpenAssembly(Gearbox::c_name).value(); }
  Assembly Shaft() const { return workspace.OpenAssembly(u"shaft.assembly").value(); }
  Document& Pad() const { return *workspace.Open(TestRig::c_pad); }
  // Looked up at each call, because the plane does not exist until the first step of
  // WorkPlaneOfSubAssembly has added it in that workspace. Calling this earlier would dereference
  // a plane that was not found.
  std::uint32_t Lid() const { return WorkGeometry(Box().Node()).Find(u"Lid")->Id(); }
  Sketch& Layout() const { return TestRig::Layout(workspace); }
};

struct Edit {
  // Becomes part of the test's name in googletest, so it has to be unique in the table and made of
  // letters, digits or underscores.
  const char* name;
  // Plain function pointers, so the lambdas may capture nothing. What a step needs comes through
  // Documents, and the same step can run on both sessions.
  std::vector<void (*)(const Documents&)> steps;  // each changes the picture
  // Must match PartsRead exactly once all steps are done. An edit that leaves it out claims that
  // no part is opened at all.
  std::set<std::string> reads = {};               // the parts that the cached session has to open

  // Found by googletest through the argument's type; a failing case is then printed by its name
  // and not as raw bytes.
  friend void PrintTo(const Edit& edit, std::ostream* out) { *out << edit.name; }
};

// Narrows SwitchOff to ordinary work planes within one occurrence. With off as false it switches
// them back on.
void SwitchPlanes(const Assembly& assembly, const InstanceIds& occurrence, bool off) {
  SwitchOff(assembly, occurrence, WorkKind::WorkPlane, WorkRole::Ordinary, off);
}

// Steps of one edit build on each other and are not undone in between, so their order counts, and
// each has to change more than 12 pixels against the step before. Different edits do not meet,
// since the test copies the rig for each. The parts listed are those of all steps together.
const Edit c_edits[] = {
    {"AddPart", {[](const Documents& d) { d.Rig().Place(u"gear.part", At(-24, -6, 1)); }}, {"gear.part"}},
    {"AddPartWithBlocks", {[](const Documents& d) { d.Rig().Place(TestRig::c_bed, At(0, 5, 12)); }}, {"bed.part"}},
    {"AddMeshAndClientGraphics",
     {[](const Documents& d) { d.Rig().Place(u"guard.part", At(20, 10, 3)); },
      [](const Documents& d) { d.Rig().Place(u"probe.part", At(-14, -7)); }},
     {"guard.part", "probe.part"}},
    {"AddAssembly", {[](const Documents& d) { d.Rig().Place(Gearbox::c_name, At(0, -8, 9)); }}},
    {"AddAssemblyThatWasNeverSaved",
     {[](const Documents& d) {
       // Made in the step itself and never saved, so no cache can exist for it. Its two hinges, 3
       // apart along z, therefore have their parts read, unlike the saved gearbox in AddAssembly.
       Assembly pair = d.workspace.NewAssembly(u"pair.assembly");
       pair.Repeat(u"hinge.assembly", {}, {Repetition::Row(2, {0, 0, 3})});
       d.Rig().Place(u"pair.assembly", At(-24, -8, 2));
     }},
     {"leaf.part", "pin.part"}},
    {"AddWithin", {[](const Documents& d) { d.Box().Place(u"spacer.part", At(0, -3, 7)); }}, {"spacer.part"}},
    {"Delete",
     {[](const Documents& d) { d.Rig().Delete(d.ids.probe); }, [](const Documents& d) { d.Rig().Delete(d.ids.hinge); },
      [](const Documents& d) { d.Rig().Delete(d.ids.pads); }}},
    {"DeleteWithin",
     {[](const Documents& d) { d.Box().Delete(d.ids.housing); },
      [](const Documents& d) { d.Shaft().Delete(d.ids.gear); }}},
    {"Move",
     {[](const Documents& d) { d.Rig().Move(d.ids.gearboxes[0], At(-18, 2, 3)); },
      [](const Documents& d) { d.Rig().Move(d.ids.eachPad[0], At(7, -10, 2)); },
      [](const Documents& d) { d.Shaft().Move(d.ids.gear, At(0, 0, 9)); }}},
    {"SuppressAndBack",
     {[](const Documents& d) { d.Rig().SetSuppressed(d.ids.gearboxes[1], true); },
      [](const Documents& d) { d.Rig().SetSuppressed(d.ids.eachPad[1], true); },
      [](const Documents& d) { d.Rig().SetSuppressed(d.ids.gearboxes[1], false); },
      [](const Documents& d) { d.Rig().SetSuppressed(d.ids.eachPad[1], false); }},
     {"pad.part"}},
    {"SuppressWithinAndBack",
     {[](const Documents& d) { d.Box().SetSuppressed(d.ids.housing, true); },
      [](const Documents& d) { d.Box().SetSuppressed(d.ids.housing, false); }},
     {"housing.part"}},
    {"HideAndShow",
     {[](const Documents& d) { d.Rig().SetHidden({d.ids.guard}, true); },
      [](const Documents& d) {
        // The path names the housing within the first gearbox, so the second one keeps showing its
        // own. The hiding is recorded in the rig, and the gearbox document is not touched.
        d.Rig().SetHidden({d.ids.gearboxes[0], d.ids.housing}, true);
      },
      [](const Documents& d) { d.Box().SetHidden({d.ids.eachBolt[5]}, false); },
      [](const Documents& d) { d.Box().Move(d.ids.shafts[0], At(-4, 0, 3)); },
      [](const Documents& d) {
        d.Rig().SetHidden({d.ids.gearboxes[0], d.ids.housing}, false);
      },
      [](const Documents& d) { d.Rig().SetHidden({d.ids.guard}, false); }}},
    {"Recolour",
     {[](const Documents& d) { d.Rig().SetColor({d.ids.gearboxes[0]}, c_green); },
      [](const Documents& d) {
        d.Rig().SetColor({d.ids.gearboxes[0], d.ids.housing}, {1, 0, 1, 1});
      },
      [](const Documents& d) {
        d.Box().SetColor({d.ids.housing}, {1, 1, 0, 1});
      },
      [](const Documents& d) { d.Rig().SetColor({d.ids.guard}, c_green); }}},
    {"RecolourPart", {[](const Documents& d) { Part(d.Pad()).SetColor(c_green); }}, {"pad.part"}},
    {"ChangeBody",
     {[](const Documents& d) { Part::SetHole(TestRig::PadBody(d.workspace), 0.7); },
      [](const Documents& d) { Part::SetHole(TestRig::PadBody(d.workspace), 1.2); }},
     {"pad.part"}},
    {"AddBodyAndMesh",
     {[](const Documents& d) {
        // The box is made in the partition of the document that receives it; the welds below do
        // the same with the assembly's partition.
        Part(d.Pad()).Add(mix::make_box(d.Pad().Partition(), {1, 1, 4}), c_green);
      },
      [](const Documents& d) { MeshFolder(d.Pad()).Import(ScanSheet(4, 4, 3, 4)); }},
     {"pad.part"}},
    {"Weld",
     {[](const Documents& d) {
        d.Box().Weld({mix::make_box(d.workspace.Open(Gearbox::c_name)->Partition(), {9, 1, 1}, At(0, -7, 1))});
      },
      [](const Documents& d) {
        d.Rig().Weld({mix::make_box(d.workspace.Open(TestRig::c_name)->Partition(), {9, 1, 1}, At(-20, -8))});
      }}},
    {"GrowAndShrinkPattern",
     {[](const Documents& d) { d.Rig().SetCount(d.ids.pads, 6); },
      [](const Documents& d) { d.Rig().SetCount(d.ids.pads, 2); },
      [](const Documents& d) { d.Rig().SetCount(d.ids.pads, 3); }},
     {"pad.part"}},
    {"ShrinkAndGrowNestedPattern",
     {[](const Documents& d) { d.Box().SetCount(d.ids.bolts, 1); },
      [](const Documents& d) { d.Box().SetCount(d.ids.bolts, 3); }},
     {"bolt.part"}},
    {"BodyOverride",
     {[](const Documents& d) { TestRig::DrillInAssembly(d.workspace, {d.ids.eachPad[0]}, 1); },
      [](const Documents& d) { d.Rig().RestoreBodies({d.ids.eachPad[3]}); },
      [](const Documents& d) { TestRig::DrillInAssembly(d.workspace, {d.ids.eachPad[0]}, 1.7); },
      [](const Documents& d) { d.Rig().RestoreBodies({d.ids.eachPad[0]}); }},
     {"pad.part"}},
    {"ReplacedBodyOutlivesOtherEdits",
     {[](const Documents& d) { d.Rig().Delete(d.ids.probe); },
      [](const Documents& d) {
        // The pad's body is replaced in the same step as a deletion, and the step after deletes
        // something else. The replaced body has to survive that later update instead of falling
        // back to the cached one.
        d.Rig().Delete(d.ids.guard);
        Part::SetHole(TestRig::PadBody(d.workspace), 0.7);
      },
      [](const Documents& d) { d.Rig().Delete(d.ids.hinge); }},
     {"pad.part"}},
    {"ReplacedBodyIsReplacedAgain",
     {[](const Documents& d) { TestRig::DrillInAssembly(d.workspace, {d.ids.eachPad[3]}, 0.6); }},
     {"pad.part"}},
    {"PositionOverride",
     {[](const Documents& d) {
        // Overrides one gear out of several that share the shaft document. The third step moves
        // the gear to 7.5 in that document, and the last drops the override, so this gear goes
        // from 10 to 7.5 and not back to where it began.
        d.Rig().SetPosition({d.ids.gearboxes[1], d.ids.shafts[1], d.ids.gear}, At(0, 0, 10));
      },
      [](const Documents& d) {
        d.Rig().RestorePosition({d.ids.hinge, d.ids.movingLeaf});
      },
      [](const Documents& d) { d.Shaft().Move(d.ids.gear, At(0, 0, 7.5)); },
      [](const Documents& d) {
        d.Rig().RestorePosition({d.ids.gearboxes[1], d.ids.shafts[1], d.ids.gear});
      }}},
    {"OuterPositionOverrideWins",
     {[](const Documents& d) {
        // Set in the gearbox document, this puts the gear at 8. The rig's own override for the
        // second gearbox then has to win there with 12.
        d.Box().SetPosition({d.ids.shafts[1], d.ids.gear}, At(0, 0, 8));
      },
      [](const Documents& d) {
        d.Rig().SetPosition({d.ids.gearboxes[1], d.ids.shafts[1], d.ids.gear}, At(0, 0, 12));
      },
      [](const Documents& d) {
        d.Rig().Activate();
        const UTxGUID open = d.Rig().Model().AddPositionalState(u"Open");
        // The position is stored under the new state and not in the rig's ordinary arrangement, so
        // the leaf opens when the next line switches to that state.
        d.Rig().SetPosition({d.ids.hinge, d.ids.movingLeaf}, Hinges::OpenedBy(10), open);
        d.Rig().SetPositionalState(open);
      }}},
    {"MoveAndHideWorkPlane",
     {[](const Documents& d) { TestRig::Seat(d.workspace).SetOffset(At(0, 0, 9)); },
      [](const Documents& d) { TestRig::Seat(d.workspace).SetVisible(false); }},
     {"bed.part"}},
    {"WorkPlaneOfSubAssembly",
     {[](const Documents& d) { WorkGeometry(d.Box().Node()).AddPlane(u"Lid", At(0, 0, 9)); },
      [](const Documents& d) {
        // Moves the plane in the first gearbox alone. The second gets the same override a step
        // later, and the last step restores just the first.
        d.Rig().SetPosition({d.ids.gearboxes[0], d.Lid()}, At(0, -5, 11));
      },
      [](const Documents& d) {
        d.Rig().SetPosition({d.ids.gearboxes[1], d.Lid()}, At(0, -5, 11));
      },
      [](const Documents& d) {
        d.Rig().RestorePosition({d.ids.gearboxes[0], d.Lid()});
      }}},
    {"SwitchWorkPlanesOff",
     {[](const Documents& d) { SwitchPlanes(d.Rig(), {d.ids.bed}, true); },
      [](const Documents& d) { WorkGeometry(d.Shaft().Node()).AddPlane(u"End", At(0, 0, 11)); },
      [](const Documents& d) { SwitchPlanes(d.Rig(), {d.ids.gearboxes[0]}, true); },
      [](const Documents& d) {
        // One level deeper than the step before: the planes of a single shaft inside the second
        // gearbox go, while those of the gearbox itself stay on.
        SwitchPlanes(d.Rig(), {d.ids.gearboxes[1], d.ids.shafts[0]}, true);
      },
      [](const Documents& d) { SwitchOff(d.Box().Node(), WorkKind::WorkPlane, WorkRole::Ordinary); },
      [](const Documents& d) { SwitchOff(d.Box().Node(), WorkKind::WorkPlane, WorkRole::Ordinary, false); },
      [](const Documents& d) { SwitchPlanes(d.Rig(), {d.ids.gearboxes[0]}, false); }}},
    {"MoveAndEraseBlocks",
     {[](const Documents& d) { d.Layout().Place(d.Layout().Entities()[1], At(11, 4)); },
      [](const Documents& d) { d.Layout().Erase(d.Layout().Entities()[1]); },
      [](const Documents& d) { d.Layout().Erase(d.Layout().Entities()[0]); }},
     {"bed.part"}},
};

class OracleTest : public testing::TestWithParam<Edit> {};

TEST_P(OracleTest, HoldsAfterEachStepAndAfterSaving) {
  // Private to each edit, as the cached session is saved at the end.
  const CopiedRig folder;
  LiveSession live(folder.path);
  {
    CachedSession cached(folder.path);
    // Only the pixels are compared with this, so bounds and picks can stay empty.
    Sight before{cached.window.Draw(), {}, {}};
    for (std::size_t i = 0; i < GetParam().steps.size(); ++i) {
      SCOPED_TRACE(testing::Message() << "step " << i);
      GetParam().steps[i]({cached.workspace});
      // The live session gets the same step after the cached one. Both have to take it before they
      // are compared, or the pictures differ by the edit itself.
      GetParam().steps[i]({live.workspace});
      const Sight after = ExpectSame(cached.window, live.window);
      // Guards against a step that does nothing, for which two unchanged pictures would agree. The
      // Sight is that of the live window, so the check does not lean on the cache.
      EXPECT_GT(after.PixelsOtherThan(before), 12);
      before = after;
    }
    std::set<std::string> reads = GetParam().reads;
    // Asked before saving, because saving may open one more part, which the looser check below
    // allows for.
    EXPECT_EQ(cached.PartsRead(), reads);

    ASSERT_TRUE(cached.workspace.SaveAll());
    reads.insert("pad.part");  // a replaced body is recorded anew, in the colour of its part
    // A subset will do here: the pad may be read while saving but need not be. Both ranges have to
    // be sorted for includes, which a std::set is.
    EXPECT_TRUE(std::ranges::includes(reads, cached.PartsRead())) << testing::PrintToString(cached.PartsRead());
  }

  SCOPED_TRACE("saved and opened again");
  // The first cached session is closed by now, so this one starts from the saved files. It has to
  // match a live session that still holds its edits in memory, and to read nothing but the rig.
  CachedSession again(folder.path);
  ExpectSame(again.window, live.window);
  EXPECT_EQ(again.workspace.FilesRead(), std::vector<WString>{TestRig::c_name});
}
INSTANTIATE_TEST_SUITE_P(Edits, OracleTest, testing::ValuesIn(c_edits), [](const auto& row) { return row.param.name; });

// Both scenes of one document, since one document is active at a time.
TEST(Oracle, HoldsWhileSomethingIsEditedInPlace) {
  const CopiedRig folder;
  CachedSession cached(folder.path);
  const Documents d{cached.workspace};
  // A second window on the same root. The session's own window shows the cached scene, and this
  // one is told to show the models, so one activation reaches both.
  RigView live(cached.rig->Root());
  CachedAssembly::ShowModelsIn(live.view.Walk());
  const std::uint32_t box = d.ids.gearboxes[1], pad = d.ids.eachPad[3];
  d.Rig().Activate();
  // Gives the gear in the second gearbox a position that belongs to the rig, so that there is an
  // override in play when that gearbox is activated below.
  d.Rig().SetPosition({box, d.ids.shafts[1], d.ids.gear}, At(0, 0, 10));
  const Sight before = ExpectSame(cached.window, live);
  for (const InstanceIds& edited : {InstanceIds{box}, InstanceIds{pad}, InstanceIds{d.ids.hinge}}) {
    SCOPED_TRACE(testing::PrintToString(edited));
    ASSERT_TRUE(d.Rig().Activate(edited));
    // Activating something must be seen at all. Without this, two windows that both ignored it
    // would pass.
    EXPECT_GT(ExpectSame(cached.window, live).PixelsOtherThan(before), 12);
  }
  d.Rig().Activate();
  EXPECT_LE(ExpectSame(cached.window, live).PixelsOtherThan(before), 12);

  // The drag is still alive when the gearbox is activated, so the two have to hold together in one
  // frame.
  Assembly::Drag drag(d.Rig(), {box, d.ids.shafts[1]});
  drag.MoveTo(At(0, 0, 14));
  d.Rig().Activate({box});
  ExpectSame(cached.window, live);
}

// An assembly shows in its own state while it is edited, in place or not, and elsewhere in none. What the user sees
// when it is saved is in no cache.
TEST(Oracle, HoldsWhereASubAssemblyHasAPositionalState) {
  const CopiedRig folder;
  const TestRig& ids = SavedRig::Shared().ids;
  {
    CachedWorkspace author(folder.path);
    const Documents d{author};
    // Called for its effect: the rig is then open in the author's workspace when everything is
    // saved.
    d.Rig();
    const UTxGUID apart = d.Box().Model().AddPositionalState(u"Apart");
    d.Box().SetPosition({ids.shafts[0], ids.gear}, At(0, 0, 12), apart);
    d.Box().SetPosition({ids.shafts[1], ids.gear}, At(0, 0, 8));
    // In the ordinary arrangement the gear on the second shaft is at 8 and in this state at 12, so
    // the two can be told apart on that shaft too.
    d.Box().SetPosition({ids.shafts[1], ids.gear}, At(0, 0, 12), apart);
    d.Box().SetPositionalState(apart);
    // The gearbox is active and in its state while the files are saved, and just this must not get
    // into a cache.
    d.Box().Activate();
    ASSERT_TRUE(author.SaveAll());
  }
  CachedSession cached(folder.path);
  const Documents d{cached.workspace};
  const std::unique_ptr<CachedAssembly> box = cached.workspace.OpenLightWeight(Gearbox::c_name);
  ASSERT_TRUE(cached.rig->IsFromCache() && box->IsFromCache());
  // Four windows in two pairs, counting the session's own: the rig from its cache and as models,
  // and the gearbox from its cache and as models.
  RigView models(d.Rig().Node()), ofBox(d.Box().Node()), modelsOfBox(d.Box().Node());
  for (RigView* window : {&models, &modelsOfBox}) CachedAssembly::ShowModelsIn(window->view.Walk());
  box->ShowIn(ofBox.view.Walk(), ofBox.view.Context());

  d.Rig().Activate();
  const Sight before = ExpectSame(cached.window, models);
  d.Rig().Activate({ids.gearboxes[1]});
  // Edited in place, the gearbox takes on its own state, which has to show in both windows.
  // Activating the whole rig again brings the first picture back.
  EXPECT_GT(ExpectSame(cached.window, models).PixelsOtherThan(before), 12);
  d.Rig().Activate();
  EXPECT_LE(ExpectSame(cached.window, models).PixelsOtherThan(before), 12);
  d.Rig().Place(Gearbox::c_name, At(0, -8, 9));
  ExpectSame(cached.window, models);

  d.Box().Activate();
  const Sight apart = ExpectSame(ofBox, modelsOfBox);
  d.Box().SetPositionalState({});
  // With no state the gear on the second shaft goes from 12 back to 8, which more than 12 pixels
  // have to show.
  EXPECT_GT(ExpectSame(ofBox, modelsOfBox).PixelsOtherThan(apart), 12);
}

TEST(Oracle, HoldsWhileAPartIsRolledBack) {
  LiveSession live(SavedRig::Shared().folder.path);
  CachedSession cached(SavedRig::Shared().folder.path);
  Document& document = *cached.workspace.Open(TestRig::c_bed);
  Part bed(document);
  PMxBodyNode& body = *FindChild<PMxBodyNode>(bed.Node()).GetTarget();
  // The bed's body is stood in for by a box. The live session next to it is not rolled back, and
  // the rig still has to look like that one: an assembly goes on showing the finished part.
  bed.RollBack({{body.GetNodeId(), mix::make_box(document.Partition(), {9, 9, 9})}});
  ExpectSame(cached.window, live.window);
  RigView models(cached.rig->Root());
  CachedAssembly::ShowModelsIn(models.view.Walk());
  // Edited in place, the part does show as it is rolled back, so the comparison is now with the
  // models of the same document and not with the live session.
  ASSERT_TRUE(cached.rig->Edit().Activate({SavedRig::Shared().ids.bed}));
  ExpectSame(cached.window, models);
  cached.rig->Edit().Activate();

  // Its own window does not show the definitions of sketch blocks, which only caches need there.
  const auto look = [&] {
    Canvas canvas(1, 1, 400, 300);
    CanvasView(canvas, 0, document.SceneRoot()).From(TestRig::c_from).Draw();
    return Sight{canvas.Target().Picture().colors, {}, {}};
  };
  // Rolls back with the node's own body in place of the box, so that body and picture agree and
  // what could differ is the block's definition.
  bed.RollBack({{body.GetNodeId(), body.GetModelerBody()}});
  Sketch& ring = *RSe::New<Sketch>(document.Model());
  ring.Circle(ring.Point({}), 9);
  TestRig::Layout(cached.workspace).Block(ring, At(30, 12));
  // The rig is drawn from its cache before the part's own window is looked at, with a block that
  // was added while the part is rolled back.
  cached.window.Draw();
  const Sight rolledBack = look();
  bed.RollForward();
  EXPECT_EQ(look().PixelsOtherThan(rolledBack), 0);
}

// A sub-assembly is open from its cache, beside an assembly that is new and shows its models, with their cuts hatched.
TEST(Oracle, HoldsForModelsAroundAnAssemblyThatIsOpenFromItsCache) {
  // The finish is set for Canvas as a whole, so the destructor puts the plain one back even when a
  // failing ASSERT leaves the test early. Declared first, it also outlasts the windows.
  struct Presentable {
    Presentable() { Canvas::SetFinish(Canvas::Presentable); }
    ~Presentable() { Canvas::SetFinish(Canvas::Plain); }
  } const finish;
  const CopiedRig folder;
  const TestRig& ids = SavedRig::Shared().ids;
  CachedWorkspace cached(folder.path);
  Workspace live(folder.path);
  // Builds the same hall in both workspaces and saves neither, so the hall has no cache to open
  // from while the gearbox in it has one.
  for (Workspace* workspace : {&live, static_cast<Workspace*>(&cached)}) {
    Assembly hall = workspace->NewAssembly(u"hall.assembly");
    const std::uint32_t left = hall.Place(Gearbox::c_name, At(-12)), right = hall.Place(Gearbox::c_name, At(12));
    hall.SetHidden({left, ids.housing}, true);
    hall.SetColor({right, ids.housing}, c_green);
    const auto section = PushAttr<TGxSceneSliceCapAttr>(hall.Node());
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    // Cuts across y at 0.3, through both gearboxes, whose places differ in x alone.
    section->SetPlane(0, OlGePlane({0, 0.3, 0}, OlGeVector3d::kYAxis));
  }
  const std::unique_ptr<CachedAssembly> gearbox = cached.OpenLightWeight(Gearbox::c_name);
  const std::unique_ptr<CachedAssembly> hall = cached.OpenLightWeight(u"hall.assembly");
  ASSERT_TRUE(gearbox->IsFromCache() && !hall->IsFromCache());
  RigView ofGearbox(gearbox->Root()), shown(hall->Root()), wanted(live.OpenAssembly(u"hall.assembly")->Node());
  gearbox->ShowIn(ofGearbox.view.Walk(), ofGearbox.view.Context());
  hall->ShowIn(shown.view.Walk(), shown.view.Context());
  // Drawn first, so that the gearbox's cached scene is in use before the hall shows the same
  // document as models. The same order is kept after the housing has moved.
  ofGearbox.Draw();
  ExpectSame(shown, wanted);
  for (Workspace* workspace : {&live, static_cast<Workspace*>(&cached)})
    workspace->OpenAssembly(Gearbox::c_name)->Move(ids.housing, At(0, 0, 5));
  ofGearbox.Draw();
  ExpectSame(shown, wanted);
}

TEST(Oracle, HoldsUnderSections) {
  LiveSession live(SavedRig::Shared().folder.path);
  CachedSession cached(SavedRig::Shared().folder.path);
  Sight before = ExpectSame(cached.window, live.window);
  const TGxVisualStyle* const withCaps = live.window.view.Context().GetVisualStyle();
  // A copy, so that the context's own style stays as it was for the rounds with caps. The contexts
  // are handed its address, so it has to outlive the frames drawn with it.
  TGxVisualStyle withoutCaps = *withCaps;
  withoutCaps.SetRenderingMode(TGxVisualStyle::WithoutCaps);
  // The order is part of the test: each row has to differ from the one before by more than 1000
  // pixels. Caps go, then the second plane comes in with caps, and with the section off the whole
  // rig returns.
  const std::pair<std::int32_t, const TGxVisualStyle*> sections[] = {{TGxSceneSliceCapAttr::OnePlane, withCaps},
                                                                     {TGxSceneSliceCapAttr::OnePlane, &withoutCaps},
                                                                     {TGxSceneSliceCapAttr::CutByBoth, withCaps},
                                                                     {TGxSceneSliceCapAttr::Off, withCaps}};
  for (const auto& [mode, style] : sections) {
    SCOPED_TRACE(testing::Message() << mode << (style == withCaps ? "" : " without caps"));
    for (RigView* window : {&cached.window, &live.window}) window->view.Context().SetVisualStyle(style);
    for (Workspace* workspace : {&live.workspace, static_cast<Workspace*>(&cached.workspace)}) {
      AMxAssmNode& root = Documents{*workspace}.Rig().Node();
      // Takes the section of the round before off the root, so that they do not pile up.
      root.DetachAttribute(FindAttr<TGxSceneSliceCapAttr>(root));
      const auto section = PushAttr<TGxSceneSliceCapAttr>(root);
      section->SetSlicingMode(mode);
      section->SetPlane(0, OlGePlane({0, 6.1, 0}, OlGeVector3d::kYAxis));
      // Both planes are set in every round; between rounds just the mode and the style change.
      section->SetPlane(1, OlGePlane({0, 0, 0.9}, -OlGeVector3d::kZAxis));
    }
    const Sight after = ExpectSame(cached.window, live.window);
    EXPECT_GT(after.PixelsOtherThan(before), 1000);
    before = after;
  }
  EXPECT_EQ(cached.workspace.FilesRead(), std::vector<WString>{TestRig::c_name});
}

// One window cuts the rig, and fades all but one gearbox; others go on showing it as it is.
TEST(Oracle, HoldsInAGroupOfAWindowsOwn) {
  struct Grouped {
    explicit Grouped(AMxAssmNode& root) { group->AddChild(&root); }
    ~Grouped() { group->Destroy(false); }
    // Declared before window, which is built from it. The rig is hung into the group afterwards,
    // by the constructor's body, so the window starts out with an empty group.
    TGxGroupNode* group = RSe::New<TGxGroupNode>(RSe::TransientSegment());
    RigView window{*group};
  };
  LiveSession live(SavedRig::Shared().folder.path);
  CachedSession cached(SavedRig::Shared().folder.path);
  Grouped shown(cached.rig->Root()), wanted(Documents{live.workspace}.Rig().Node());
  // The session has told just its own window to show the cached scene; this further window has to
  // be told as well.
  cached.rig->ShowIn(shown.window.view.Walk(), shown.window.view.Context());
  const Sight whole = ExpectSame(shown.window, wanted.window);

  for (const Grouped* each : {&shown, &wanted}) {
    // The section goes on the window's own group and not on the rig's root, which the other
    // windows share and which would then be cut for them too.
    const auto section = PushAttr<TGxSceneSliceCapAttr>(*each->group);
    section->SetPriority(1);
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    section->SetPlane(0, OlGePlane({0, 6.1, 0}, OlGeVector3d::kYAxis));
  }
  const Sight cut = ExpectSame(shown.window, wanted.window);
  EXPECT_GT(cut.PixelsOtherThan(whole), 1000);

  for (Grouped* each : {&shown, &wanted}) {
    // The pick has to hit something, else at() throws. It may end deep inside, say at gearbox,
    // shaft and gear with three ids; the loop shortens the path until one id is left, which is the
    // gearbox.
    TGxScenePath path = PickAt(each->window.view, {0.65, 0.57}).at(0).path;
    while (OccurrenceAlong(path).size() > 1) path.Pop();
    EXPECT_EQ(OccurrenceAlong(path), InstanceIds{SavedRig::Shared().ids.gearboxes[1]});
    // The group as a whole becomes background, and the second attribute takes the one path to the
    // gearbox out of that.
    each->group->AttachAttribute(RSe::New<PMxPartRoleAttr>(each->group, PMxPartRoleAttr::Background));
    const SmartPtr<PMxPartRoleAttr> active = RSe::New<PMxPartRoleAttr>(each->group, PMxPartRoleAttr::Active);
    active->PersistentPath().LocalPath() = path;
    each->group->AttachAttribute(active);
  }
  EXPECT_GT(ExpectSame(shown.window, wanted.window).PixelsOtherThan(cut), 1000);
  // The session windows look at the same roots without the group, so they must still show the rig
  // uncut and unfaded.
  EXPECT_LE(ExpectSame(cached.window, live.window).PixelsOtherThan(whole), 12);
  EXPECT_EQ(cached.workspace.FilesRead(), std::vector<WString>{TestRig::c_name});
}

// Of two equal sheets, each with a rib under it, the assembly makes one see-through.
TEST(Oracle, HoldsForClicksOnEdgesBehindGlass) {
  const ScratchFolder folder;
  CachedWorkspace cached(folder.path);
  NewPart sheet(cached, u"sheet.part", c_steel), rib(cached, u"rib.part", c_steel);
  sheet.Add(mix::make_box(sheet.partition, {4, 4, 0.05}, At(-2, -2)));
  // The rib fills z from -1 to 0, right under the sheet, and has an edge at x 0. Placed at -2 and
  // 2, these edges are where the clicks go.
  rib.Add(mix::make_box(rib.partition, {0.5, 3, 1}, At(0, -1.5, -1)));
  Assembly both = cached.NewAssembly(u"both.assembly");
  const std::uint32_t metal = both.Place(u"sheet.part", At(-2)), glass = both.Place(u"sheet.part", At(2));
  const std::uint32_t behindGlass = both.Place(u"rib.part", At(2));
  both.Place(u"rib.part", At(-2));
  // Set on the occurrence in the assembly. The part itself stays steel, so the other sheet, which
  // is the same part, is opaque.
  both.SetColor({glass}, {0.5f, 0.6f, 0.7f, 0.4f});
  ASSERT_TRUE(cached.SaveAll());

  const std::unique_ptr<CachedAssembly> lightWeight = cached.OpenLightWeight(u"both.assembly");
  ASSERT_TRUE(lightWeight->IsFromCache());
  for (const bool isCached : {false, true}) {
    Canvas canvas(1, 1, 800, 400);
    CanvasView view(canvas, 0, &both.Node());
    if (isCached) lightWeight->ShowIn(view.Walk(), view.Context());
    else CachedAssembly::ShowModelsIn(view.Walk());
    view.From(OlGeVector3d::kZAxis, BBox({-4, -2, -1}, {4, 2, 0}), OlGeVector3d::kYAxis);
    // 8 by 4 units on 800 by 400 pixels, which is 100 pixels to the unit in both directions.
    view.Context().GetCamera().SetFieldOfView(-4, 4, -2, 2);
    view.Draw();
    // On the left the opaque sheet takes the click and hides the rib. On the right the click goes
    // through the glass to the rib's edge at x 2, with the cached scene just as with the models.
    for (const auto& [x, taken] : {std::pair(-2.0, metal), std::pair(2.0, behindGlass)}) {
      const auto hits = PickAt(view, PlaceOf(view.Context().GetCamera(), {x, 0.3, 0}));
      ASSERT_EQ(hits.size(), 1u);
      EXPECT_EQ(OccurrenceAlong(hits[0].path), InstanceIds{taken}) << isCached;
    }
  }
}

}  // namespace
