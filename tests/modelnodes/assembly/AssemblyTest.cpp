// The application's assemblies: what shows after each edit, at once and from files.
#include "app/assembly/SampleAssemblies.h"
#include "app/model/Announce.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "app/work/WorkLooks.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/runtime/RSeLayout.h"
#include "host/runtime/RSeStoredWhileUsed.h"
#include "host/runtime/RSeTransactions.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"
#include "tests/support/Objects.h"

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <functional>

namespace {

// An edit together with what it changes in the picture: gone lists cubes of c_asPlaced that are no
// longer seen, come those that are new. As make is a plain function pointer, the lambdas in the
// table cannot capture and get at everything through Machine.
struct Edit {
  const char* name;
  void (*make)(Machine&);
  Cubes gone, come;
};

// Makes two transactions and undoes the second. The pair stays at 30 while the single cube returns
// from 5 to 0, so Redo has a step left to do.
void Undone(Machine& m) {
  RSeTxnMgr::Begin();
  m.top.Move(m.left, At(30));
  RSeTxnMgr::Commit();
  RSeTxnMgr::Begin();
  m.top.Move(m.single, At(5));
  RSeTxnMgr::Commit();
  RSeTxnMgr::Undo();
}

// Moves one occurrence within a named state and switches to that state. The pair stands at 20 and
// its second cube goes from (0, 2) to (0, 5), so "20 2" becomes "20 5" as long as the state is on.
UTxGUID InState(Machine& m) {
  const UTxGUID apart = m.top.Model().AddPositionalState(u"Apart");
  m.top.SetPosition({m.right, m.second}, At(0, 5), apart);
  m.top.SetPositionalState(apart);
  return apart;
}

// The names become parts of test names, so they must be unique and made of letters, digits or
// underscores. An edit in the pair shows twice: moving its second cube to (3, 0) gives "13 0" and
// "23 0". A count applies to the first repetition of a pattern, so growing it to 4 adds the rows
// at y 30 and 40, with two cubes each.
const Edit c_edits[] = {
    {"Nothing", [](Machine&) {}, {}, {}},
    {"Place", [](Machine& m) { m.top.Place(u"pair.assembly", At(30)); }, {}, {"30 0", "30 2"}},
    {"PlaceInSubAssembly", [](Machine& m) { m.pair.Place(u"cube.part", At(0, 4)); }, {}, {"10 4", "20 4"}},
    {"Move", [](Machine& m) { m.top.Move(m.left, At(30)); }, {"10 0", "10 2"}, {"30 0", "30 2"}},
    {"MoveInSubAssembly", [](Machine& m) { m.pair.Move(m.second, At(3)); }, {"10 2", "20 2"}, {"13 0", "23 0"}},
    {"Undo", Undone, {"10 0", "10 2"}, {"30 0", "30 2"}},
    {"Redo", [](Machine& m) { Undone(m), RSeTxnMgr::Redo(); }, {"0 0", "10 0", "10 2"}, {"5 0", "30 0", "30 2"}},
    {"DeleteInstance", [](Machine& m) { m.top.Delete(m.single); }, {"0 0"}, {}},
    {"DeleteSubAssembly", [](Machine& m) { m.top.Delete(m.left); }, {"10 0", "10 2"}, {}},
    {"DeletePattern", [](Machine& m) { m.top.Delete(m.rows); }, {"0 10", "2 10", "0 20", "2 20"}, {}},
    {"GrowPattern", [](Machine& m) { m.top.SetCount(m.rows, 4); }, {}, {"0 30", "2 30", "0 40", "2 40"}},
    {"ShrinkPattern", [](Machine& m) { m.top.SetCount(m.rows, 1); }, {"0 20", "2 20"}, {}},
    {"HideInPattern", [](Machine& m) { m.top.SetHidden({m.repeated[1]}, true); }, {"2 10"}, {}},
    {"HideInSubAssembly",
     [](Machine& m) {
       // The pair on the left contains the same cube and must keep showing it.
       m.top.SetHidden({m.right, m.first}, true);
     },
     {"20 0"},
     {}},
    {"ShowAgain",
     [](Machine& m) {
       // Hides and shows a whole instance and a single occurrence below another one, so nothing
       // may be left of either override.
       for (const bool hidden : {true, false})
         m.top.SetHidden({m.left}, hidden), m.top.SetHidden({m.right, m.first}, hidden);
     },
     {},
     {}},
    {"ColorInPattern", [](Machine& m) { m.top.SetColor({m.repeated[2]}, c_red); }, {"0 20"}, {"0 20 red"}},
    {"OuterColorWins",
     [](Machine& m) {
       // Red in the pair's own document would colour both occurrences. The top makes the left one
       // green, which has no mark in CubesIn, so only "20 0" turns red.
       m.pair.SetColor({m.first}, c_red), m.top.SetColor({m.left, m.first}, {0, 1, 0, 1});
     },
     {"20 0"},
     {"20 0 red"}},
    {"Drill",
     [](Machine& m) {
       m.Drill({m.right, m.second});
     },
     {"20 2"},
     {"20 2 drilled"}},
    {"DrillInPattern", [](Machine& m) { m.Drill({m.repeated[3]}); }, {"2 20"}, {"2 20 drilled"}},
    {"DrillAndRestore", [](Machine& m) { m.Drill({m.single}), m.top.RestoreBodies({m.single}); }, {}, {}},
    {"DrillAndDelete",
     [](Machine& m) {
       // The replacing body lies in the top's document and has to go with the pair whose cube it
       // replaced.
       m.Drill({m.left, m.first}), m.top.Delete(m.left);
     },
     {"10 0", "10 2"},
     {}},
    {"DrillAndDeleteBelow",
     [](Machine& m) {
       // Both overrides point at an instance that then vanishes from the pair's document. They
       // must lead nowhere rather than leave the drilled cube on show.
       m.Drill({m.left, m.first}), m.top.SetHidden({m.right, m.first}, true), m.pair.Delete(m.first);
     },
     {"10 0", "20 0"},
     {}},
    {"Position",
     [](Machine& m) {
       m.top.SetPosition({m.left, m.first}, At(3));
     },
     {"10 0"},
     {"13 0"}},
    {"PositionOfDrilledAndRed",
     [](Machine& m) {
       // Three overrides meet at one occurrence. The position replaces (0, 2) by (3, 0), so the
       // cube stands at 10 + 3 = 13, and colour and hole go along with it.
       const InstanceIds one{m.left, m.second};
       m.top.SetPosition(one, At(3)), m.top.SetColor(one, c_red), m.Drill(one);
     },
     {"10 2"},
     {"13 0 red drilled"}},
    {"PositionRestored",
     [](Machine& m) {
       m.top.SetPosition({m.left, m.first}, At(3)), m.top.RestorePosition({m.left, m.first});
     },
     {},
     {}},
    {"State", [](Machine& m) { InState(m); }, {"20 2"}, {"20 5"}},
    {"StateLeft", [](Machine& m) { InState(m), m.top.SetPositionalState({}); }, {}, {}},
};

void PrintTo(const Edit& edit, std::ostream* out) { *out << edit.name; }

// Runs the same checks for each row of the table, with a machine of its own each time.
struct EveryEdit : MachineTest, testing::WithParamInterface<Edit> {};

TEST_P(EveryEdit, ShowsAtOnceAndInANewViewAndFromFiles) {
  const Cubes expected = AsPlacedBut(GetParam().gone, GetParam().come);
  top.Activate();
  RecordedView view(document);
  // Draws once before the edit, so that the view already holds a picture which the edit has to
  // bring up to date.
  ASSERT_EQ(CubesIn(view), c_asPlaced);
  GetParam().make(*this);
  EXPECT_EQ(CubesIn(view), expected);

  RecordedView fresh(document);
  EXPECT_EQ(CubesIn(fresh), expected);
  // Compares the bounds that the old view has kept up with those worked out from scratch, which
  // finds boxes that an edit failed to renew.
  EXPECT_NEAR(view.walk.Bounds().Diagonal(), fresh.walk.Bounds().Diagonal(), 1e-9);

  ASSERT_TRUE(workspace.SaveAll());
  Workspace later(folder.path);
  later.OpenAssembly(u"top.assembly")->Activate();
  // Starts logging before the first frame of the loaded assembly. No face may be noted, since the
  // triangles are to come from the files.
  FaceterLog faceter;
  RecordedView loaded(*later.Find(u"top.assembly"));
  EXPECT_EQ(CubesIn(loaded), expected);
  EXPECT_EQ(faceter.TakeFaces(), 0);
  EXPECT_TRUE(later.Messages().empty());
}
// Names each test after its edit instead of its number in the table.
INSTANTIATE_TEST_SUITE_P(Assembly, EveryEdit, testing::ValuesIn(c_edits), [](auto& edit) { return edit.param.name; });

using AssemblyTest = MachineTest;
using Picked = std::set<InstanceIds>;

TEST_F(AssemblyTest, ALoadedOneCanBeEditedAsANewOne) {
  ASSERT_TRUE(workspace.SaveAll());
  Workspace later(folder.path);
  Assembly loaded = *later.OpenAssembly(u"top.assembly");
  RecordedView view(*later.Find(u"top.assembly"));
  // Ids are stored, so those from the first workspace name the same instances in the loaded one.
  // This takes one member out of its place in the pattern.
  loaded.Move(repeated[0], At(7, 7));
  loaded.Delete(left);
  // A third row appears at y 30 with cubes at x 0 and 2.
  loaded.SetCount(rows, 3);
  loaded.SetColor({right, second}, c_red);
  // New ids must lie above those that the file already uses, or two instances would answer to one
  // id.
  EXPECT_GT(loaded.Place(u"cube.part", At(30)), repeated.back());
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"0 10", "10 0", "10 2", "20 2"}, {"7 7", "0 30", "2 30", "20 2 red", "30 0"}));
}

TEST_F(AssemblyTest, WhatIsDeletedLeavesNothingBehind) {
  const auto objects = [&] { return ObjectsIn(document.Database()).size(); };
  // One override exists before the count is taken, so whatever is kept once for all overrides is
  // counted already.
  top.SetColor({right, first}, c_red);
  const std::size_t before = objects();
  const std::uint32_t pairs = top.Repeat(u"pair.assembly", At(30), {Repetition::Row(2, {0, 5, 0})});
  const std::uint32_t one = top.InstancesOf(pairs)[1];
  // The second pair of the pattern gets a colour, a position and a body of its own, so the
  // deletion has three kinds of override to clear away.
  top.SetColor({one, first}, c_red);
  top.SetPosition({one, second}, At(1));
  Drill({one, first});
  top.Delete(pairs);
  EXPECT_EQ(objects(), before);
}

TEST_F(AssemblyTest, APickNamesTheOccurrenceWhereItShows) {
  RecordedView view(document);
  // The points are the middles of cubes: (20.5, 2.5) lies in the cube from (20, 2) to (21, 3).
  EXPECT_EQ(PickedAt(view, 20.5, 2.5), (Picked{{right, second}}));
  EXPECT_EQ(PickedAt(view, 2.5, 10.5), Picked{{repeated[1]}});

  // The pair stands at 20, so its second cube goes to (35, 30). That also explains the bound
  // below: 20 + 15 + 1 = 36.
  top.SetPosition({right, second}, At(15, 30));
  top.SetHidden({repeated[1]}, true);
  PMxBodyNode& drilled = Drill({left, first});
  EXPECT_EQ(PickedAt(view, 20.5, 2.5), Picked());
  EXPECT_EQ(PickedAt(view, 35.5, 30.5), (Picked{{right, second}}));
  EXPECT_EQ(PickedAt(view, 10.5, 2.5), (Picked{{left, second}}));
  EXPECT_EQ(PickedAt(view, 2.5, 10.5), Picked());
  EXPECT_EQ(PickedAt(view, 10.5, 0.5), Picked()) << "through the hole";
  // This point is 0.4 from the axis of the hole, outside its radius of 0.3.
  EXPECT_EQ(PickedAt(view, 10.1, 0.5), (Picked{{left, first}}));
  // The same cube in the other pair was not drilled and still stops the ray.
  EXPECT_EQ(PickedAt(view, 20.5, 0.5), (Picked{{right, first}}));
  EXPECT_NEAR(view.walk.Bounds().max.x, 36, 1e-6);

  // Draws a frame first, so that the hole is changed in a body that is already on show.
  CubesIn(view);
  Part::SetHole(drilled, 0.45);
  // With the radius at 0.45 the point 0.4 from the axis now lies in the hole. The pick must see
  // this without a new frame.
  EXPECT_EQ(PickedAt(view, 10.1, 0.5), Picked());
  Part::SetHole(drilled, 0);
  EXPECT_EQ(CubesIn(view).count("10 0"), 1u) << "the hole is filled in the next frame";
}

TEST_F(AssemblyTest, BoxesOfLoadedSubAssembliesHeedOverrides) {
  top.SetPosition({right, second}, At(15, 30));
  ASSERT_TRUE(workspace.SaveAll());
  Workspace later(folder.path);
  later.Open(u"pair.assembly");  // so that references to its node differ from those that the instances get
  AMxAssmNode& root = later.OpenAssembly(u"top.assembly")->Node();
  TGxSceneContext context;
  // The root is pushed by hand, as there is no view here to do it, so that overrides are looked up
  // along the path from it.
  context.Push(&root);
  // The moved cube ends at 20 + 15 + 1 = 36. Without the override the box would end at 21.
  EXPECT_NEAR(root.NetBoundingBox(&context).max.x, 36, 1e-6);
}

TEST_F(AssemblyTest, ADragMovesOneOccurrenceAndIsNeverStored) {
  RecordedView view(document);
  // A stored override lies below the drag, so it is possible to tell afterwards whether the drag
  // gave way to it.
  top.SetPosition({left, second}, At(1, 5));
  {
    // Two drags run at once, one of an occurrence inside a pair and one of a whole pair. They end
    // with the block.
    Assembly::Drag inner(top, {left, second}), outer(top, {right});
    for (const double x : {3, 4}) {
      inner.MoveTo(At(x));
      // In the first round x is 3: the inner cube shows at 10 + 3 = "13 0", and the dragged pair
      // at "33 0" and "33 2".
      outer.MoveTo(At(30 + x));
      const std::string to = std::to_string(std::lround(x));
      EXPECT_EQ(CubesIn(view),
                AsPlacedBut({"10 2", "20 0", "20 2"}, {'1' + to + " 0", '3' + to + " 0", '3' + to + " 2"}));
    }
    // Saved in the middle of both drags. The file must hold the places from before them, which the
    // last lines check.
    ASSERT_TRUE(workspace.SaveAll());
  }
  // The cube returns to its stored override, (10, 0) plus (1, 5), and the pair to 20.
  const Cubes dropped = AsPlacedBut({"10 2"}, {"11 5"});
  EXPECT_EQ(CubesIn(view), dropped);
  Workspace later(folder.path);
  RecordedView loaded(*later.Open(u"top.assembly"));
  EXPECT_EQ(CubesIn(loaded), dropped);
}

TEST_F(AssemblyTest, WhatIsEditedInPlaceShowsAsInItsOwnDocument) {
  top.SetPosition({left, second}, At(3));
  top.SetPosition({right, second}, At(3));
  Drill({single});
  RecordedView view(document);
  // The pair on the left now shows as in its own document, so its second cube is back at "10 2".
  // The other pair and the drilled cube are outside of what is edited and keep their overrides.
  ASSERT_TRUE(top.Activate({left}));
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"0 0", "20 2"}, {"0 0 drilled", "23 0"}));
  // Now it is the single cube that loses its hole, while both pairs show their overrides again.
  ASSERT_TRUE(top.Activate({single}));
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"10 2", "20 2"}, {"13 0", "23 0"}));
}

TEST_F(AssemblyTest, APartThatIsRolledBackShowsSoInItsOwnDocumentAlone) {
  RecordedView view(document), ofPart(cubeDocument);
  // Shows another body, 3 along x, in place of the part's own for the time of the roll.
  cube.RollBack({{body.GetNodeId(), mix::make_box(cubeDocument.Partition(), {1, 1, 1}, At(3))}});
  EXPECT_EQ(CubesIn(ofPart), Cubes{"3 0"});
  EXPECT_EQ(CubesIn(view), c_asPlaced);
  // Activating the part from the top does not bring its rolled state into the assembly either.
  ASSERT_TRUE(top.Activate({single}));
  EXPECT_EQ(CubesIn(view), c_asPlaced);
  cube.RollForward();
  EXPECT_EQ(CubesIn(ofPart), Cubes{"0 0"});
  EXPECT_EQ(CubesIn(view), c_asPlaced);
}

TEST_F(AssemblyTest, ASelectedFaceIsLitUpAsLongAsItsComponentShows) {
  Canvas canvas(1, 1, 60, 60);
  CanvasView view(canvas, 0, &top.Node());
  // The box is 3 by 3 on a canvas of 60 by 60 pixels, so the middle pixel looks at the middle of
  // the single cube.
  view.From(OlGeVector3d::kZAxis, BBox({-1, -1, 0}, {2, 2, 1}), OlGeVector3d::kYAxis).Draw();
  Selection selection(&top.Node());
  view.Walk().AddObserver(&selection);
  std::vector<TGxSelectionContextBase::Hit> face = PickAt(view, {0.5, 0.5});
  // Tells whether the selection changes the middle pixel. Each side clears the selection and fills
  // it anew before drawing, so the order in which the two are worked out does not matter.
  const auto isLit = [&] {
    const auto colorWith = [&](const std::vector<TGxSelectionContextBase::Hit>& hits) {
      selection.Clear();
      selection.Add(hits);
      view.Draw();
      return canvas.Target().GetPixel(30, 30);
    };
    return colorWith(face) != colorWith({});
  };
  const RSeRef<TGxDraftAnalysisStyle> draft =
      RSe::New<TGxDraftAnalysisStyle>(cubeDocument.Graphics(), u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr);
  // The cases run in this order on one scene, and each starts from what the one before has left.
  const struct {
    const char* what;
    std::function<void()> edit;
    bool isLit;
  } cases[] = {
      {"selected", [] {}, true},
      {"hidden", [&] { top.SetHidden({single}, true); }, false},
      {"shown", [&] { top.SetHidden({single}, false); }, true},
      {"suppressed", [&] { top.SetSuppressed(single, true); }, false},
      {"brought back", [&] { top.SetSuppressed(single, false); }, true},
      {"removed", [&] { top.Node().RemoveChild(top.NodeOf(single)); }, false},
      {"brought back by undo", [&] { top.Node().AddChild(top.NodeOf(single)); }, true},
      {"analysed",
       [&] {
         // The attribute goes to the part's node, below the instance, and the face picked earlier
         // must still be lit.
         cube.Node().AttachAttribute(
             RSe::New<TGxAnalysisStyleAttribute>(&cube.Node(), draft, nullptr, TGxAnalysisSetup::Faces()));
       },
       true},
      {"replaced",
       [&] {
         top.ReplaceBody({single}, body.GetNodeId(), mix::make_box(document.Partition(), {1, 1, 1}));
         // The old hit names a face of the body that was replaced, so the new body is drawn and
         // its face picked before the check.
         view.Draw();
         face = PickAt(view, {0.5, 0.5});
       },
       true},
      {"deleted", [&] { top.Delete(single); }, false},
  };
  for (const auto& [what, edit, lit] : cases) {
    edit();
    EXPECT_EQ(isLit(), lit) << what;
  }
  // The selection is destroyed before the view, as it was declared later, so the walk must let go
  // of it first.
  view.Walk().RemoveObserver(&selection);
}

TEST_F(AssemblyTest, ASelectionLightsUpWhatEachOfItsPiecesWouldAlone) {
  Canvas canvas(1, 1, 240, 180);
  CanvasView view(canvas, 0, &top.Node());
  view.From({0.2, -0.3, 1}).Draw();
  TGxSelectionContextBase all(&view.Context());
  Pick(view, {0.5, 0.5}, 240, all);
  // Works out the index from the address, so it has to be given the elements of all.Hits()
  // themselves and not copies.
  const auto isOdd = [&](const auto& hit) { return (&hit - all.Hits().data()) % 2 == 1; };
  std::vector<TGxSelectionContextBase::Hit> hits;  // first every other one, then those between them
  std::ranges::copy_if(all.Hits(), std::back_inserter(hits), std::not_fn(isOdd));
  std::ranges::copy_if(all.Hits(), std::back_inserter(hits), isOdd);
  // Makes sure that the pick caught at least as many pieces as there are cubes, or the comparison
  // below would say little.
  ASSERT_GE(hits.size(), c_asPlaced.size());

  // The edits come after the pick, so some hits now name things that are hidden, moved, recoloured
  // or replaced.
  top.SetHidden({left, first}, true);
  pair.SetColor({first}, {0, 1, 0, 0.5f});
  top.SetColor({right, second}, c_red);
  // A mirroring turns the sense of the triangles round, which the highlighting has to cope with as
  // well.
  top.SetPosition({right, second}, OlGeMatrix3d::mirroring(OlGePlane({}, OlGeVector3d::kXAxis)));
  top.SetHidden({repeated[1]}, true);
  Drill({left, second});
  // Takes the selections by value to keep them alive while they are observers. They are removed
  // from the walk before the vector frees them.
  const auto pictureWith = [&](std::vector<std::unique_ptr<Selection>> selections) {
    for (const auto& selection : selections) view.Walk().AddObserver(selection.get());
    view.Draw();
    for (const auto& selection : selections) view.Walk().RemoveObserver(selection.get());
    return canvas.Target().Picture().colors;
  };
  std::vector<std::unique_ptr<Selection>> together, apart;
  together.push_back(std::make_unique<Selection>(&top.Node()));
  together[0]->Add(hits);
  // One selection for each hit, against the single one that holds them all.
  for (const auto& hit : hits) apart.emplace_back(std::make_unique<Selection>(&top.Node()))->Add({hit});
  const auto lit = pictureWith(std::move(together));
  // Without this the next check would also pass if nothing lit up at all.
  EXPECT_NE(lit, pictureWith({}));
  EXPECT_EQ(lit, pictureWith(std::move(apart)));
}

TEST_F(AssemblyTest, AChangedPartIsTessellatedOnceForAllOccurrences) {
  RecordedView view(document);
  // Has the plain cube tessellated before logging starts, so that the count covers the change
  // alone.
  CubesIn(view);
  FaceterLog faceter;
  Part::SetHole(body, 0.3);
  const Cubes shown = CubesIn(view);
  EXPECT_EQ(std::ranges::count_if(shown, [](auto& one) { return one.ends_with("drilled"); }), 9);
  // Two faces are pierced and the wall of the hole is new, which makes 3. Doing the work for each
  // of the nine occurrences would make 27.
  EXPECT_EQ(faceter.TakeFaces(), 3);
}

TEST_F(AssemblyTest, ABodyIsDrawnOnceThoughPlanesAreSwitchedOffInSomeOccurrences) {
  const auto drawings = [&] {
    RecordedView view(document);
    view.Frame();
    // Counts the calls that draw a list. The view is new each time, so nothing is left over from
    // an earlier count.
    return std::ranges::count_if(view.target.calls, [](const GRxCall& call) { return call.list; });
  };
  const auto before = drawings();
  // Planes are switched off for the four pattern members. That concerns no solid body, so it must
  // not split the drawing into more calls.
  for (const std::uint32_t id : repeated) SwitchOff(top, {id}, WorkKind::WorkPlane, WorkRole::Ordinary);
  EXPECT_EQ(drawings(), before);
}

TEST_F(AssemblyTest, ASurfaceLooksLikeWorkPlanesThoughTheseAreSwitchedOffInSomeOccurrences) {
  // As a construction surface, the body takes its look from the attribute for work planes set
  // below.
  body.SetType(FBx::Surface);
  body.SetUse(FBx::Construction);
  const auto look = PushAttr<KWxWorkPlaneAttribute>(cube.Node());
  look->SetUseColorScheme(false);
  look->SetPlaneMaterial(GRxMaterial({1, 0, 0, 1}));
  // Switching the planes off in some occurrences must not take the look away from the surface
  // there, so all cubes have to be red.
  for (const std::uint32_t id : {single, left}) SwitchOff(top, {id}, WorkKind::WorkPlane, WorkRole::Ordinary);
  RecordedView view(document);
  for (const std::string& seen : CubesIn(view)) EXPECT_TRUE(seen.ends_with("red")) << seen;
}

TEST_F(AssemblyTest, ASurfaceHasTheColourOfTheWorkPlanesAroundItThoughTheseAreHidden) {
  body.SetType(FBx::Surface);
  body.SetUse(FBx::Construction);
  // Set on one instance, so it reaches the two cubes of that pair and no others.
  const auto look = PushAttr<KWxWorkPlaneAttribute>(*top.NodeOf(left));
  look->SetUseColorScheme(false);
  look->SetPlaneMaterial(GRxMaterial({1, 0, 0, 1}));
  // Hides the planes themselves. The colour still has to pass to the surfaces.
  look->SetVisibility(false);
  RecordedView view(document);
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"10 0", "10 2"}, {"10 0 red", "10 2 red"}));
}

// To the top lead its own cubes, its two pairs and its pattern.
TEST_F(AssemblyTest, HearsOnceOfAChangeBelowItHoweverManyWaysLeadThere) {
  struct Listener : RSeObjectObserver {
    int heard = 0;
    // The count is never 0 here, so the listener always answers true.
    bool OnEvent(const RSeEvent*) override { return ++heard; }
  } listener;
  ObserveChanges(&top.Model(), &listener);
  // The part is reached from the top in nine ways: once directly, four times through the pairs and
  // four times through the pattern. The top must still tell its listener once.
  cube.Add(mix::make_box(cubeDocument.Partition(), {1, 1, 1}, At(2)));
  EXPECT_EQ(listener.heard, 1);
  pair.Move(second, At(0, 3));
  EXPECT_EQ(listener.heard, 2);
}

TEST_F(AssemblyTest, OnePlaneCutsEachOccurrenceWhereItStands) {
  // This cube now stands at x 23 and reaches from y -0.25 to 0.75, so the plane at y 0.5 meets it.
  // It lies off the middle, so a plane carried along with each cube would be found out.
  top.SetPosition({right, second}, At(3, -0.25));
  Drill({left, first});
  const auto section = PushAttr<TGxSceneSliceCapAttr>(top.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({0, 0.5, 0}, -OlGeVector3d::kYAxis));
  RecordedView view(document);

  std::map<long, double> capped;  // areas in the plane, by the x of their cube
  for (const GRxPrimitive& faces : view.Frame(GRxPrimitive::Triangles)) {
    // Some primitives come without indices, and then their points are taken three at a time as
    // they stand.
    const std::size_t count = faces.indices.empty() ? faces.points.size() : faces.indices.size();
    for (std::size_t i = 0; i + 2 < count; i += 3) {
      OlGePoint3d p[3];
      for (std::size_t k = 0; k < 3; ++k) {
        const GRxPoint3f& point = faces.points[faces.indices.empty() ? i + k : faces.indices[i + k]];
        p[k] = faces.state->modelingMatrix * OlGePoint3d(point.x, point.y, point.z);
      }
      // Counts a triangle if all three corners lie in the plane. Its area, half the length of the
      // cross product, is added to the cube whose x the middle of the triangle falls into.
      if (std::ranges::all_of(p, [](const OlGePoint3d& corner) { return std::abs(corner.y - 0.5) < 1e-3; }))
        capped[std::lround(std::floor((p[0].x + p[1].x + p[2].x) / 3))] +=
            (p[1] - p[0]).crossProduct(p[2] - p[0]).length() / 2;
    }
  }
  // A whole cube gives a cut of 1 by 1. The drilled one is cut along its axis, where the hole
  // takes 2 * 0.3 of the width and leaves 0.4. The cubes at y 2 and beyond are not met.
  const std::map<long, double> expected{{0, 1}, {10, 0.4}, {20, 1}, {23, 1}};
  // Checked first, since looking up a missing x in the loop below would add it to the map.
  ASSERT_EQ(capped.size(), expected.size());
  for (const auto& [x, area] : expected) EXPECT_NEAR(capped[x], area, 0.05) << x;
}

// --- Files -----------------------------------------------------------------------------------------------------------

using Names = std::vector<WString>;

TEST_F(AssemblyTest, DocumentsAreReadWhenTheyAreWanted) {
  Part(workspace.New(u"unseen.part")).Add(mix::make_box(workspace.Find(u"unseen.part")->Partition(), {1, 1, 1}));
  // A hidden instance of a part that nothing else uses shows whether hidden documents are left
  // unread.
  top.SetHidden({top.Place(u"unseen.part")}, true);
  top.SetPosition({left, first}, At(3));
  Drill({right, first});
  ASSERT_TRUE(workspace.SaveAll());

  Workspace later(folder.path);
  Assembly loaded = *later.OpenAssembly(u"top.assembly");
  // The bounds must be known from the top's file alone: the farthest cubes start at 20 and end at
  // 21, in x as in y.
  EXPECT_EQ(loaded.KnownBounds().max, OlGePoint3d(21, 21, 1));
  EXPECT_THROW(later.New(u"cube.part"), std::invalid_argument) << "its file would be replaced";
  loaded.Move(single, At(5));
  loaded.Delete(repeated[0]);
  ASSERT_TRUE(later.SaveAll());
  // Moving, deleting and saving must not have read the pair or the cube.
  EXPECT_EQ(later.FilesRead(), Names{u"top.assembly"});

  RecordedView view(*later.Find(u"top.assembly"));
  // One of the nine cubes was deleted, and the unseen part stays hidden.
  EXPECT_EQ(CubesIn(view).size(), 8u);
  // The order of reading is left open, but the hidden part must not be among the files.
  EXPECT_TRUE(std::ranges::is_permutation(later.FilesRead(), Names{u"top.assembly", u"pair.assembly", u"cube.part"}));
}

TEST_F(AssemblyTest, WhatCannotBeReadLeavesAGapAndAMessage) {
  // The overrides all lie inside the pairs, so they have nothing to hold on to while the file is
  // gone. They are what a save with a gap could lose.
  top.SetPosition({left, first}, At(3));
  top.SetColor({right, first}, c_red);
  Drill({right, second});
  const WString path = workspace.PathOf(u"pair.assembly");
  const std::uint8_t garbage[] = {1, 2, 3};
  // The file is missing, holds no document at all, or holds a proper document of the wrong kind:
  // the bytes of the part under the name of the assembly.
  const std::pair<std::function<void()>, WString> cases[] = {
      {[&] { DeleteFile(path); }, u"pair.assembly cannot be found"},
      {[&] { ReplaceFile(path, garbage); }, u"pair.assembly is damaged"},
      {[&] { ReplaceFile(path, cube.Save()); }, u"pair.assembly is damaged"},
  };
  for (const auto& [harm, message] : cases) {
    ASSERT_TRUE(workspace.SaveAll());
    harm();
    {
      Workspace later(folder.path);
      RecordedView view(*later.Open(u"top.assembly"));
      EXPECT_EQ(CubesIn(view), AsPlacedBut({"10 0", "10 2", "20 0", "20 2"}));
      EXPECT_EQ(later.Messages(), Names{message});
      // Writes the top while the pair is a gap.
      ASSERT_TRUE(later.SaveAll());
    }
    // The first workspace still has the pair in memory and can put its file back.
    ASSERT_TRUE(workspace.Save(u"pair.assembly"));
    Workspace mended(folder.path);
    RecordedView view(*mended.Open(u"top.assembly"));
    EXPECT_EQ(CubesIn(view), AsPlacedBut({"10 0", "20 0", "20 2"}, {"13 0", "20 0 red", "20 2 drilled"}))
        << "saving with a gap loses nothing";
  }
}

TEST_F(AssemblyTest, GapsAreFilledOnceTheirFileIsThereAgain) {
  // With one pair suppressed there is something for the first command to bring back.
  top.SetSuppressed(right, true);
  ASSERT_TRUE(workspace.SaveAll());
  const std::string path = ToUtf8(workspace.PathOf(u"pair.assembly"));
  // Neither command concerns the pair on the left, yet its gap must be filled too. Nothing is
  // saved, so both rounds start from the same files.
  const std::function<void(Assembly&)> commands[] = {
      [&](Assembly& assembly) { assembly.SetSuppressed(right, false); },
      [&](Assembly& assembly) { assembly.Place(u"pair.assembly", At(20)); },
  };
  for (const auto& command : commands) {
    std::filesystem::rename(path, path + ".away");
    Workspace later(folder.path);
    Assembly assembly = *later.OpenAssembly(u"top.assembly");
    RecordedView view(*later.Find(u"top.assembly"));
    // The left pair is a gap and the right one is suppressed, so four cubes are missing.
    EXPECT_EQ(CubesIn(view), AsPlacedBut({"10 0", "10 2", "20 0", "20 2"}));
    std::filesystem::rename(path + ".away", path);
    command(assembly);
    EXPECT_EQ(CubesIn(view), c_asPlaced);
  }
}

// Two people have the folder open.
TEST_F(AssemblyTest, SavingAllKeepsWhatOthersHaveSavedMeanwhile) {
  ASSERT_TRUE(workspace.SaveAll());
  Workspace mine(folder.path), theirs(folder.path);
  const auto addCubeAt = [](Workspace& in, double x) {
    Document& part = *in.Open(u"cube.part");
    Part(part).Add(mix::make_box(part.Partition(), {1, 1, 1}, At(x)));
  };
  // Reads the file through a new workspace, so that it sees what is on disk and not what somebody
  // has in memory.
  const auto saved = [&] {
    Workspace later(folder.path);
    RecordedView view(*later.Open(u"cube.part"));
    return CubesIn(view);
  };
  Assembly assembly = *mine.OpenAssembly(u"top.assembly");
  RecordedView view(*mine.Find(u"top.assembly"));
  // Drawing makes this workspace read the cube before the other one changes its file.
  CubesIn(view);
  addCubeAt(theirs, 5);
  ASSERT_TRUE(theirs.SaveAll());

  // Changes the top alone. Saving must leave the newer cube.part as it is, even though this
  // workspace holds an older state of it.
  assembly.Move(single, At(5));
  EXPECT_TRUE(mine.SaveAll()) << "only looked at";
  EXPECT_EQ(mine.Messages(), Names{});
  EXPECT_EQ(saved(), (Cubes{"0 0", "5 0"}));

  // Now both sides have changed the part, and this one does not know of the cube at 5.
  addCubeAt(mine, 10);
  // Done twice, because a refusal must not be forgotten after it has been reported once.
  for (int i = 0; i < 2; ++i) {
    EXPECT_FALSE(mine.SaveAll());
    EXPECT_EQ(mine.Messages().back(), u"cube.part was saved by somebody else meanwhile, and stays so");
    EXPECT_EQ(saved(), (Cubes{"0 0", "5 0"}));
  }
  // Saving the document by name overrides the refusal: the cube at 5 is gone, and the next SaveAll
  // finds no conflict any more.
  EXPECT_TRUE(mine.Save(u"cube.part"));
  EXPECT_EQ(saved(), (Cubes{"0 0", "10 0"}));
  EXPECT_TRUE(mine.SaveAll());
}

TEST_F(AssemblyTest, ALookChangesNoFile) {
  Part::SetHole(body, 0.3);
  cube.SetColor(c_red), cube.SetColor({0, 0, 1, 1});
  cubeDocument.Database().Interfaces().Remove(RSeStoredWhileUsed::c_guid);  // the former colour stays, as it used to
  // The distance is half the width of what the camera takes in, so a larger one shows the machine
  // smaller.
  const auto lookFrom = [](Workspace& in, double distance) {
    RecordedView view(*in.Open(u"top.assembly"));
    view.context.GetCamera().Fit(BBox({-distance, -distance, -5}, {distance, distance, 5}), 4.0 / 3);
    view.Frame();
  };
  lookFrom(workspace, 40);
  ASSERT_TRUE(workspace.SaveAll());
  const WString path = workspace.PathOf(u"cube.part");
  const std::string away = ToUtf8(path) + ".away";
  std::filesystem::rename(ToUtf8(path), away);
  std::filesystem::create_symlink(away, ToUtf8(path));  // may only be read
  // The stamps of all three files, taken before and after, show whether any of them was written.
  const auto stamps = [&] {
    std::vector<std::uint64_t> all;
    for (const char16_t* name : {u"cube.part", u"pair.assembly", u"top.assembly"})
      all.push_back(FileStamp(workspace.PathOf(name)));
    return all;
  };
  const std::vector<std::uint64_t> before = stamps();
  for (const bool isActivated : {false, true})  // as for an edit that never comes
    for (const double distance : {40, 4, 4000}) {
      Workspace later(folder.path);
      // Activating gets the part ready for an edit. As none follows, this must not count as a
      // change either.
      if (isActivated) Part(*later.Open(u"cube.part")).Node().Activate();
      // The distances differ from 40 by factors of 10 and 100, and what a view needs for them must
      // not be written to the files.
      lookFrom(later, distance);
      EXPECT_TRUE(later.SaveAll());
      EXPECT_EQ(later.Messages(), Names{});
      EXPECT_EQ(stamps(), before) << distance << (isActivated ? ", activated" : "");
    }
}

TEST_F(AssemblyTest, NamesLeadNowhereOutsideTheFolder) {
  ASSERT_TRUE(workspace.SaveAll());
  // The folder lies inside the scratch folder, so "../cube.part" names a file that was really
  // saved above. It is refused for where it leads, not because it is missing.
  Workspace inner(folder.path + u"inner");
  Assembly assembly = inner.NewAssembly(u"a.assembly");
  ASSERT_TRUE(inner.SaveAll());
  // An id of 0 means that nothing was placed.
  EXPECT_EQ(assembly.Place(u"../cube.part"), 0u);
  EXPECT_FALSE(assembly.Model().FileNamed(u"../cube.part")->Node().GetTarget()) << "as a stored name would be followed";
  EXPECT_TRUE(inner.FilesRead().empty());
}

TEST_F(AssemblyTest, OneThatWouldContainItselfIsRefused) {
  EXPECT_EQ(top.Place(u"top.assembly"), 0u);
  // The pair already stands in the top, so this would close a circle by way of a second document.
  EXPECT_EQ(pair.Repeat(u"top.assembly", {}, {Repetition::Row(2, {1, 0, 0})}), 0u);
  EXPECT_EQ(workspace.Messages().back(), u"top.assembly is left out of pair.assembly, which would contain itself");

  // Two files of different times.
  ASSERT_TRUE(workspace.SaveAll());
  // Without its pairs, the top in memory no longer contains the pair, though its saved file still
  // does.
  top.Delete(left);
  top.Delete(right);
  // A pattern with a count of 0 names the pair but holds no instance of it, so the pair may take
  // in the top in the next line.
  const std::uint32_t noPairs = top.Repeat(u"pair.assembly", {}, {Repetition::Row(0, {1, 0, 0})});
  ASSERT_NE(pair.Place(u"top.assembly"), 0u);
  // One instance in the pattern would close the circle, so the count is refused as a placing would
  // be.
  EXPECT_FALSE(top.SetCount(noPairs, 1));
  // Just the pair is saved. On disk the older top contains the pair and the newer pair contains
  // the top, a circle that neither workspace state had.
  ASSERT_TRUE(workspace.Save(u"pair.assembly"));

  Workspace later(folder.path);
  RecordedView view(*later.Open(u"top.assembly"));
  // The circle is cut where the pair refers back to the top, so the machine shows as it was first
  // placed, with the same message as for the refusal above.
  EXPECT_EQ(CubesIn(view), c_asPlaced);
  EXPECT_EQ(later.Messages(), Names{workspace.Messages().at(1)});
}

// Whatever a reference in the file leads to instead, the assembly is shown and can be worked on, or it is refused.
TEST_F(AssemblyTest, MisledReferencesDoNoHarm) {
  // A pattern, a colour, a position and a replacing body bring the classes for each kind of
  // override into the file.
  top.SetCount(rows, 1);
  top.SetColor({left, first}, c_red);
  top.SetPosition({left, first}, At(3));
  Drill({right, first});
  ASSERT_TRUE(workspace.SaveAll());
  RSeLayout layout;
  // Saves the top and notes in layout where its records and references lie in the bytes.
  const RSeBytes sound = document.Database().SaveUnchecked(layout);

  std::set<std::uint32_t> holders;  // one object of each class of assemblies
  std::set<const RSeMetaType*> classes;
  for (const RSeLayout::Record& record : layout.records) {
    const WString& name = record.type->Name();
    const bool isOfAssemblies = name.starts_with(u"AMx") || name.ends_with(u"Model") || name.starts_with(u"Occ");
    // The class is inserted only if the name fits, and insert tells whether it is the first of its
    // class.
    if (isOfAssemblies && classes.insert(record.type).second) holders.insert(record.index);
  }
  std::size_t shown = 0;
  for (const RSeLayout::Reference& reference : layout.references) {
    if (!holders.contains(reference.holder)) continue;
    // Each reference is led to 0 and then back to the object that holds it, which makes a circle.
    for (const std::uint32_t target : {0u, reference.holder}) {
      // Starts from the sound bytes each time, so there is never more than one wrong reference in
      // the file.
      RSeBytes bytes(std::span<const std::uint8_t>{sound});
      // Copied byte by byte, since the place in the file need not be aligned for a 32-bit number.
      std::memcpy(&bytes[reference.at], &target, sizeof target);
      ASSERT_TRUE(ReplaceFile(workspace.PathOf(u"top.assembly"), bytes));
      Workspace later(folder.path);
      std::optional<Assembly> loaded = later.OpenAssembly(u"top.assembly");
      if (!loaded) continue;
      RecordedView view(*later.Find(u"top.assembly"));
      // The edits run on whatever was loaded. Here the calls are enough: none of them may crash or
      // hang, whatever they return.
      loaded->SetCount(rows, 2);
      shown += !CubesIn(view).empty();
      for (const std::uint32_t id : {left, right, rows}) loaded->Delete(id);
      EXPECT_TRUE(later.Save(u"top.assembly"));
    }
  }
  // Being refused is allowed for a single file, but the test would prove little if hardly any were
  // shown.
  EXPECT_GT(shown, 30u);
}

// The colour and the place of all that is drawn, to a millimetre.
std::string PictureOf(Document& document) {
  RecordedView view(document);
  // A set puts the parts in order and drops repeats, so the picture does not depend on the order
  // of drawing.
  std::set<std::string> parts;
  for (const GRxPrimitive& faces : view.Frame(GRxPrimitive::Triangles)) {
    // The place is where the origin of the body's frame ends up, so the picture compares placing
    // and colour but not the shape.
    const OlGePoint3d at = faces.state->modelingMatrix * OlGePoint3d();
    parts.insert(ToUtf8(Format(u"%.2f at %.1f %.1f %.1f;", faces.state->material.GetColor().red, at.x, at.y, at.z)));
  }
  std::string picture;
  for (const std::string& part : parts) picture += part;
  return picture;
}

// The second process runs this test from its start, and finds the folder and the picture in its environment.
TEST(GearboxDeathTest, ShowsTheSameInANewProcessWithoutTheFaceter) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // Filled in the first process alone. It lives until the end of the test, so the files are there
  // while the second process reads them.
  std::optional<ScratchFolder> folder;
  // Without the variable this is the first process, which builds the gearbox, saves it and leaves
  // folder and picture in the environment that the second one inherits.
  if (!std::getenv("GEARBOX_FOLDER")) {
    Workspace workspace(folder.emplace().path);
    Gearbox gearbox(workspace);
    // A hidden bolt and a coloured gear make sure that overrides are part of what is compared.
    gearbox.assembly.SetHidden({gearbox.assembly.InstancesOf(gearbox.bolts)[5]}, true);
    gearbox.assembly.SetColor({gearbox.shafts[1], gearbox.gear}, c_red);
    ASSERT_TRUE(workspace.SaveAll());
    setenv("GEARBOX_FOLDER", ToUtf8(folder->path).c_str(), 1);
    setenv("GEARBOX_PICTURE", PictureOf(*workspace.Find(Gearbox::c_name)).c_str(), 1);
  }
  const auto isTheSame = [] {
    // Logging starts before the workspace opens anything, so faces noted while loading would count
    // as well.
    FaceterLog faceter;
    Workspace workspace(FromUtf8(std::getenv("GEARBOX_FOLDER")));
    const std::string picture = PictureOf(*workspace.Open(Gearbox::c_name));
    // The length keeps two empty pictures from passing as the same, and the count of faces shows
    // that the triangles came from the files.
    return picture.size() > 400 && picture == std::getenv("GEARBOX_PICTURE") && faceter.TakeFaces() == 0;
  };
  // The exit code is all that comes back from the second process, so the three checks are put into
  // one number.
  EXPECT_EXIT(std::exit(isTheSame() ? 0 : 1), testing::ExitedWithCode(0), "");
  // If the test is repeated in this process, a variable left behind would make it skip the
  // building and look for a folder that is gone.
  unsetenv("GEARBOX_FOLDER");
}

}  // namespace
