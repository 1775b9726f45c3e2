// The application's glyphs: what shows and what is picked, after edits and from files.
#include "app/glyphs/CatalogFeature.h"
#include "app/glyphs/Freedoms.h"
#include "app/glyphs/Interfaces.h"
#include "app/glyphs/Placing.h"
#include "app/mesh/MeshFolder.h"
#include "app/model/Announce.h"
#include "framework/core/Children.h"
#include "host/runtime/RSeTransactions.h"
#include "modelnodes/assembly/AMxDOFNode.h"
#include "tests/modelnodes/glyphs/GlyphFixture.h"

#include <functional>
#include <utility>

namespace {

using enum ConstraintModel::EKind;
// Directions for the ends that Hold makes. The reverse of c_z describes the same plane, and one of
// the cases relies on that.
constexpr OlGeVector3d c_x{1, 0, 0}, c_z{0, 0, 1};

// --- Constraints -----------------------------------------------------------------------------------------------------

class ConstraintsTest : public GlyphTest {
 protected:
  // Ties the point 1 0 0 on a face of the first instance to a default end of the other. The glyph
  // stands at the first end, and the face number decides which row it joins. The result is null if
  // the tie is refused.
  ConstraintModel* Tie(ConstraintModel::EKind kind, std::uint32_t one, std::int32_t face, std::uint32_t other,
                       double gap = 0) {
    return Constrain(top, kind, EndAt(top, one, {face, {1, 0, 0}}), EndAt(top, other, {}), gap);
  }

  // The single cube shows its grip at the pixel 10 0; a picture takes 16 pixels, and a gap 3.2. The middle of the
  // first is at 26 16.
  ConstraintModel *mate = Tie(Mate, single, 1, left), *apart = Tie(Flush, single, 1, right, 0.5),
                  *parallel = Tie(Parallel, single, 1, repeated[0]);
  // The row starts at 18. Picture 0 and its gap take 19.2 pixels, which gives 37; the flush one
  // has a gap and so two pictures, at 37 and 53; the last begins 3.4 widths on, at 18 + 54.4,
  // rounded to 72. The order is that in which the constraints are made above.
  const Marks sideBySide{"0 at 18 8", "1 at 37 8", "5 at 53 8", "2 at 72 8"};
  TopView view{document};
};

TEST_F(ConstraintsTest, ThoseOnOneFaceStandSideBySideNearAndFar) {
  EXPECT_EQ(view.Markers(), sideBySide);
  view.SetScale(110);
  // The grip is now at 110, and the distances from it are unchanged, as they count in pixels and
  // not in units.
  EXPECT_EQ(view.Markers(), (Marks{"0 at 118 8", "1 at 137 8", "5 at 153 8", "2 at 172 8"}));

  view.SetScale(10);
  // Face 2 opens a row of its own, so picture 3 lies exactly on picture 0. The insert begins at
  // the grip of the left cube, 110 0.
  Tie(Coaxial, single, 2, left);
  Tie(Insert, left, 1, right);
  Marks more = sideBySide;
  more.insert({"3 at 18 8", "4 at 118 8"});
  EXPECT_EQ(view.Markers(), more) << "another face, another instance";
}

TEST_F(ConstraintsTest, TheyArePickedWithinTenPixelsAndBeforeBodies) {
  view.Frame();
  // The middle is at 26 16: 25 is nine pixels above it and hits, 27 is eleven and misses.
  EXPECT_EQ(ConstraintOf(view.Pick(26, 25)), mate);
  EXPECT_TRUE(view.Pick(26, 27).Empty());
  EXPECT_EQ(ConstraintOf(view.Pick(61, 23)), apart) << "its second picture";
  // This cube covers the pixels 75 to 85 by 10 to 20 and lies at a height of 5, over the place of
  // the parallel one. The glyph is still picked first, and once it is hidden the cube itself
  // answers.
  top.Place(u"cube.part", At(7.5, 1, 5));
  EXPECT_EQ(ConstraintOf(view.Pick(80, 16)), parallel);
  parallel->SetShown(false);
  EXPECT_EQ(OccurrenceAlong(view.Pick(80, 16)).size(), 1u);

  view.context.GetCamera().SetProjectionType(GRxCamera::Perspective);
  view.Frame();
  // The ten pixels hold in perspective too: 17 is nine to the left of the middle, 15 is eleven.
  EXPECT_EQ(ConstraintOf(view.Pick(17, 16)), mate);
  EXPECT_EQ(ConstraintOf(view.Pick(15, 16)), nullptr);
}

TEST_F(ConstraintsTest, TheyFollowTheirInstanceAndCloseRanks) {
  view.Frame();
  // The move is a transaction of its own, so that Undo takes back just that.
  RSeTxnMgr::Begin();
  top.Move(single, At(3, 4));
  RSeTxnMgr::Commit();
  EXPECT_EQ(view.Markers(), (Marks{"0 at 48 48", "1 at 67 48", "5 at 83 48", "2 at 102 48"}));
  RSeTxnMgr::Undo();
  {
    // The drag shows the new place with its glyphs, and they can be picked there. It is never
    // committed, so the end of the block puts the row back.
    Assembly::Drag drag(top, {single});
    drag.MoveTo(At(0, 10));
    EXPECT_EQ(view.Markers().count("0 at 18 108"), 1u);
    EXPECT_EQ(ConstraintOf(view.Pick(26, 116)), mate);
  }
  EXPECT_EQ(view.Markers(), sideBySide);

  apart->SetShown(false);
  // A hidden glyph gives up its room, and the next one moves up from 72 to 37.
  EXPECT_EQ(view.Markers(), (Marks{"0 at 18 8", "2 at 37 8"}));
  apart->SetShown(true);
  mate->Delete();
  // The flush one now leads, and its two pictures with the gap take 35.2 pixels: 18 + 35.2 is 53.
  EXPECT_EQ(view.Markers(), (Marks{"1 at 18 8", "5 at 34 8", "2 at 53 8"}));
  // Constraints go with either of their instances, and also with the pattern that made one.
  top.Delete(right);
  EXPECT_EQ(view.Markers(), Marks{"2 at 18 8"});
  top.Delete(rows);
  EXPECT_EQ(view.Markers(), Marks());
  EXPECT_TRUE(top.Model().All<ConstraintModel>().empty());
}

TEST_F(ConstraintsTest, TheyAreMadeAnewFromAFileAndStillFollow) {
  view.Frame();
  Document& loaded = Reopened();
  EXPECT_EQ(view.Markers(), sideBySide) << "saving leaves them in place";
  // Asked before a view opens on the loaded document: the file brings the constraints but no glyph
  // nodes.
  EXPECT_TRUE(Assembly::In(loaded).Node().GetConstraintGroupNode()->GetChildren().empty());
  TopView again(loaded);
  EXPECT_EQ(again.Markers(), sideBySide);
  Assembly::In(loaded).Delete(right);
  EXPECT_EQ(again.Markers(), (Marks{"0 at 18 8", "2 at 37 8"}));
}

// Refused are an instance with itself, a pattern in place of an instance, and an instance that
// belongs to another assembly.
TEST_F(ConstraintsTest, OnlyTwoOwnInstancesAreTied) {
  EXPECT_FALSE(Tie(Mate, single, 1, single));
  EXPECT_FALSE(Tie(Mate, single, 1, rows));
  EXPECT_FALSE(Constrain(top, Mate, EndAt(top, single, {}), EndAt(pair, second, {})));
}

// Acts when it first hears of a change.
struct OneAnswer : RSeObjectObserver {
  OneAnswer(const RSeRef<RSeIDed>& subject, std::function<void()> act) : act(std::move(act)) {
    ObserveChanges(subject, this);
  }
  bool OnEvent(const RSeEvent*) override {
    // The action is taken out before it runs. It causes changes itself, and those find nothing
    // left to call.
    if (act) std::exchange(act, nullptr)();
    return false;
  }
  std::function<void()> act;
};

TEST_F(ConstraintsTest, AddInsMayDeleteWhatIsNewAtOnce) {
  // The newest constraint is the last in the list. It is deleted while Constrain is still at work,
  // which must then return null and not the deleted object.
  const OneAnswer untie(top.Model().Find(single), [&] { top.Model().All<ConstraintModel>().back()->Delete(); });
  EXPECT_FALSE(Tie(Insert, single, 1, left));
  const OneAnswer remove(&top.Model(), [&] { top.Delete(top.Model().Instances().back()->Id()); });
  // The same for an instance: the id that comes back may no longer lead to anything.
  EXPECT_FALSE(top.Model().Find(top.PlaceLoose(u"cube.part", {})));
  EXPECT_EQ(view.Markers(), sideBySide);
}

// --- Freedoms --------------------------------------------------------------------------------------------------------

class FreedomsTest : public GlyphTest {
 protected:
  // The loose cube carries the point and direction, while the end at the single cube stays the
  // default one.
  ConstraintModel* Hold(ConstraintModel::EKind kind, const OlGeVector3d& direction, const OlGePoint3d& point = {}) {
    return Constrain(top, kind, EndAt(top, single, {}), EndAt(top, loose, {0, point, direction}));
  }
  // Counts one head for each arrow, straight or turning; a free instance has three of each.
  static std::size_t Heads(TopView& view) { return view.InFront(GRxPrimitive::Triangles).size(); }

  const std::uint32_t loose = top.PlaceLoose(u"cube.part", At(12, 12));
};

TEST_F(FreedomsTest, EachConstraintTakesItsOwn) {
  struct Held {
    ConstraintModel::EKind kind;
    OlGeVector3d direction;
    OlGePoint3d point = {};
  };
  // A second plane with the same normal takes nothing more, and one with another normal leaves the
  // line common to both. A coaxial keeps the slide and the turn along its axis. After an insert, a
  // second axis through 0 0 4 is the same line and changes nothing, but one through 1 0 0 is
  // beside it and stops the turn.
  const struct {
    std::vector<Held> by;
    std::size_t slides, turns;
  } cases[] = {{{}, 3, 3},
               {{{Parallel, c_z}}, 3, 1},
               {{{Mate, c_z}}, 2, 1},
               {{{Mate, c_z}, {Flush, -c_z}}, 2, 1},
               {{{Mate, c_z}, {Flush, {1, 1, 1}}}, 1, 0},
               {{{Coaxial, c_z}}, 1, 1},
               {{{Coaxial, c_z}, {Mate, c_z}}, 0, 1},
               {{{Coaxial, c_z}, {Mate, c_x}}, 1, 0},
               {{{Insert, c_z}, {Coaxial, c_z, {0, 0, 4}}}, 0, 1},
               {{{Insert, c_z}, {Coaxial, c_z, {1, 0, 0}}}, 0, 0}};
  ShowFreedoms(top, loose);
  TopView view(document);
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    for (const Held& held : c.by) Hold(held.kind, held.direction, held.point);
    const Freedoms left = Freedoms::Of(*EndAt(top, loose, {}).instance.GetTarget(), top.Model());
    EXPECT_EQ(left.slides.size(), c.slides);
    EXPECT_EQ(left.turns.size(), c.turns);
    // What is drawn has to agree with what is computed, in a view that stays open across the
    // cases.
    EXPECT_EQ(Heads(view), c.slides + c.turns);
    // The next case needs a free instance again, so the arrows must come back to six.
    for (ConstraintModel* constraint : top.Model().All<ConstraintModel>()) constraint->Delete();
    EXPECT_EQ(Heads(view), 6u);
  }
}

TEST_F(FreedomsTest, ArrowsAreFiftyPixelsLongFromTheMiddleOfTheirInstance) {
  TopView view(document);
  const auto tips = [&] {
    const OlGePoint3d farthest = view.PixelsOf(view.InFront(GRxPrimitive::Triangles)).max;
    return std::pair(std::lround(farthest.x), std::lround(farthest.y));
  };
  EXPECT_EQ(Heads(view), 0u) << "hidden at first";
  EXPECT_FALSE(ShowFreedoms(top, single)) << "grounded";
  ASSERT_TRUE(ShowFreedoms(top, loose));
  // The middle of the cube is at 12.5, or 125 pixels, and the arrow adds 50.
  EXPECT_EQ(tips(), std::pair(175L, 175L));
  // The arrow along x passes here, but arrows are not picked.
  EXPECT_TRUE(view.Pick(170, 125).Empty());
  view.SetScale(2);
  // At 2 pixels a unit the middle is at 25, and the arrow is still 50 long.
  EXPECT_EQ(tips(), std::pair(75L, 75L));
  {
    Assembly::Drag drag(top, {loose});
    drag.MoveTo(At(22, 12));
    EXPECT_EQ(tips(), std::pair(95L, 75L));
  }
  EXPECT_EQ(tips(), std::pair(75L, 75L));
  top.Move(loose, At(-35, 12));
  // The middle is at -34.5 * 2 = -69, left of the edge at -50, and the tip is 50 further right.
  EXPECT_EQ(tips(), std::pair(-19L, 75L)) << "its middle is out of view";

  top.SetSuppressed(loose, true);
  EXPECT_EQ(Heads(view), 0u);
  top.SetSuppressed(loose, false);
  EXPECT_EQ(Heads(view), 6u);
}

TEST_F(FreedomsTest, ArrowsFollowTheMiddleOfAComponentThatChanges) {
  MeshFolder scans(workspace.New(u"scan.part"));
  const auto scanAt = [&](float x) {
    // An import adds to the part. After 0 and then 2 it reaches from 0 to 3, so its middle moves
    // by 1, or 10 pixels.
    scans.Import({.points = {{x, 0, 0}, {x + 1, 0, 0}, {x, 1, 0}}, .triangles = {0, 1, 2}});
  };
  scanAt(0);
  const auto cubeAt = [&](double x) { cube.Add(mix::make_box(cubeDocument.Partition(), {1, 1, 1}, At(x))); };
  const auto tipIn = [](TopView& view) {
    return std::lround(view.PixelsOf(view.InFront(GRxPrimitive::Triangles)).max.x);
  };
  // The order matters: the pair consists of cubes that the second case has already made longer.
  // Its middle therefore starts 10 pixels further on and moves another 10 when the cube reaches
  // from 0 to 5.
  const std::pair<WString, std::function<void()>> cases[] = {
      {u"scan.part", [&] { scanAt(2); }}, {u"cube.part", [&] { cubeAt(2); }}, {u"pair.assembly", [&] { cubeAt(4); }}};
  long tip = 175;
  for (const auto& [component, grow] : cases) {
    SCOPED_TRACE(ToUtf8(component));
    const std::uint32_t shown = top.PlaceLoose(component, At(12));
    ShowFreedoms(top, shown);
    TopView view(document);
    EXPECT_EQ(tipIn(view), tip);
    // The component changes, but neither the assembly nor the open view is told by the test.
    grow();
    EXPECT_EQ(tipIn(view), tip + 10);
    ASSERT_TRUE(workspace.SaveAll());
    // A separate workspace reads the files, so the middle cannot come from what this one has in
    // memory.
    Workspace again(folder.path);
    TopView later(*again.Open(u"top.assembly"));
    EXPECT_EQ(tipIn(later), tip + 10);
    // Arrows left on show would enter the extent that the next case measures.
    ShowFreedoms(top, shown, false);
    if (component == u"cube.part") tip += 10;
  }
}

TEST_F(FreedomsTest, ArrowsAreNotStoredButComeBack) {
  Hold(Mate, c_z);
  ShowFreedoms(top, loose);
  TopView view(document);
  ASSERT_EQ(Heads(view), 3u);
  Document& loaded = Reopened();
  // Looked at before a view of the loaded document fills the list.
  EXPECT_EQ(Assembly::In(loaded).NodeOf(loose)->GetDOFNode()->GetDisplayList()->Size(), 0);
  view.SetScale(9);
  EXPECT_EQ(Heads(view), 3u);
  TopView again(loaded);
  EXPECT_EQ(Heads(again), 3u);
  // The constraint goes with the cube it was tied to, and all six freedoms return.
  Assembly::In(loaded).Delete(single);
  EXPECT_EQ(Heads(again), 6u);
}

TEST_F(FreedomsTest, ArrowsGoWithTheirInstance) {
  // Counted before the instance and its arrows exist; the same number at the end shows that no
  // arrow node stays behind in the database.
  const std::size_t before = Objects();
  const std::uint32_t another = top.PlaceLoose(u"cube.part", At(5));
  ShowFreedoms(top, another);
  {
    TopView view(document);
    ASSERT_EQ(Heads(view), 6u);
    top.Delete(another);
    EXPECT_EQ(Heads(view), 0u);
  }
  EXPECT_EQ(Objects(), before);
}

TEST_F(FreedomsTest, ThoseOfASuppressedComponentKeepNoRoomForIt) {
  top.Move(loose, At(90));
  ShowFreedoms(top, loose);
  TopView view(document);
  view.Frame();
  EXPECT_GT(view.walk.Bounds().max.x, 90);
  top.SetSuppressed(loose, true);
  // The bounds belong to the last walk, so a new frame has to come first.
  view.Frame();
  EXPECT_LT(view.walk.Bounds().max.x, 30);
}

// --- Interfaces ------------------------------------------------------------------------------------------------------

// The single cube shows them at the pixels 0 0, 30 0 and 60 0.
class InterfacesTest : public GlyphTest {
 protected:
  KWxCompInterfaceNode &face = AddInterface(cube, u"Face", Mate, {}),
                       &bore = AddInterface(cube, u"Bore", Insert, {1, {3, 0, 0}});
  // Has to follow the two members in the class, as it takes their addresses when it is made.
  KWxCompInterfaceNode& both = AddCompositeInterface(cube, {6, 0, 0}, {&face, &bore});
  const Marks ofSingle{"16 at 0 0", "20 at 30 0", "23 at 60 0"};
  TopView view{document};
};

TEST_F(InterfacesTest, ThoseOfWhatIsSelectedOrEditedShow) {
  // The mark alone shows nothing; it needs a session. It is taken back so that it does not add to
  // the selections below.
  KeepInterfacesShown(top, repeated[2]);
  EXPECT_EQ(view.Markers(), Marks()) << "nobody works with interfaces";
  KeepInterfacesShown(top, repeated[2], false);
  {
    InterfaceSession session(top);
    EXPECT_EQ(view.Markers(), Marks());
    session.Select(single);
    EXPECT_EQ(view.Markers(), ofSingle);
    // The ten pixels count here as well: 9 above hits, 11 misses.
    EXPECT_EQ(view.Pick(30, 9).Top(), &bore);
    EXPECT_TRUE(view.Pick(30, 11).Empty());
    // The new selection replaces the former one, so the place at 30 0 is empty afterwards.
    session.Select(repeated[2]);
    EXPECT_EQ(view.Markers(), (Marks{"16 at 0 200", "20 at 30 200", "23 at 60 200"})) << "patterns are no level";
    EXPECT_TRUE(view.Pick(30, 0).Empty());
    session.Select(left);
    EXPECT_EQ(view.Markers(), Marks()) << "two levels down";
  }
  // Editing the second cube inside the right pair shows its interfaces without a selection.
  const InterfaceSession editing(top, {right, second});
  EXPECT_EQ(view.Markers(), (Marks{"16 at 200 20", "20 at 230 20", "23 at 260 20"}));
}

TEST_F(InterfacesTest, APickedOneFindsItsPartnersAndBothAreUsedUp) {
  top.SetCount(rows, 1);
  InterfaceSession session(top);
  session.Select(single);
  // Picked before the search starts, because from then on just the possible partners show.
  const TGxScenePath ownFace = view.Pick(0, 0);
  ASSERT_TRUE(session.SeekPartnerOf(view.Pick(30, 0)));
  EXPECT_EQ(view.Markers(), (Marks{"20 at 30 100", "20 at 50 100"}));
  // The cube's own face is no partner. The search goes on after this refusal, so the next join
  // still works.
  EXPECT_TRUE(session.JoinWith(ownFace).empty());

  const std::vector<RSeRef<ConstraintModel>> made = session.JoinWith(view.Pick(50, 100));
  ASSERT_EQ(made.size(), 1u);
  EXPECT_EQ(made[0]->Ends()[1]->instance->Id(), repeated[1]);
  // The bore is used up and replaced by the glyph of the insert, 8 pixels from 30 0 both ways. The
  // free face remains.
  EXPECT_EQ(view.Markers(), (Marks{"16 at 0 0", "4 at 38 8"})) << "the composite has lost a member";
  made[0]->Delete();
  EXPECT_EQ(view.Markers(), ofSingle);
}

TEST_F(InterfacesTest, CompositesJoinAllTheirMembersAndThatIsStored) {
  // Has one member where the other composite has two, so it must not turn up among the partners.
  AddCompositeInterface(cube, {9, 0, 0}, {&face});
  top.SetCount(rows, 1);
  KeepInterfacesShown(top, single);
  KeepInterfacesShown(top, repeated[0]);
  InterfaceSession session(top);
  session.SeekPartnerOf(view.Pick(60, 0));
  EXPECT_EQ(view.Markers(), (Marks{"23 at 60 100", "23 at 80 100"})) << "as many members";
  EXPECT_EQ(session.JoinWith(view.Pick(80, 100)).size(), 2u);
  const Marks joined = view.Markers();
  // The single cube has used up both interfaces, and with them both composites. The first repeated
  // one still shows its four; the joined one is not marked to be shown.
  EXPECT_EQ(joined, (Marks{"0 at 8 8", "4 at 38 8", "16 at 0 100", "20 at 30 100", "23 at 60 100", "23 at 90 100"}));

  Document& loaded = Reopened();
  TopView again(loaded);
  EXPECT_EQ(again.Markers(), (Marks{"0 at 8 8", "4 at 38 8"})) << "the session is not stored";
  // A new session is enough to bring the interfaces back: the marks and what is used up come from
  // the file.
  const InterfaceSession resumed(Assembly::In(loaded));
  EXPECT_EQ(again.Markers(), joined);
}

// --- Catalog features and components on the cursor -------------------------------------------------------------------

TEST_F(GlyphTest, ACatalogFeatureShowsInEveryOccurrenceAndIsNotPicked) {
  CatalogFeature slots = CatalogFeature::Slot(4, 2, 1);
  // The slot is 4 by 2 around its place: at 5 1 it covers 30 to 70 by 0 to 20, and the second one,
  // 5 higher, reaches 70.
  slots.places = {At(0), At(0, 5)};
  PMxCatalogIntermediateNode& whole = slots.ShowOn(cube, At(5, 1));
  const auto extent = [](TopView& view) {
    const BBox box = view.PixelsOf(view.InFront(GRxPrimitive::LineStrip));
    return std::vector{std::lround(box.min.x), std::lround(box.min.y), std::lround(box.max.x), std::lround(box.max.y)};
  };
  TopView view(cubeDocument);
  EXPECT_EQ(extent(view), (std::vector<long>{30, 0, 70, 70}));
  EXPECT_TRUE(view.Pick(50, 0).Empty());
  // The whole claims no room in the scene, although its single features have boxes.
  EXPECT_TRUE(whole.BoundingBox(nullptr).IsEmpty());

  auto& upper = *ChildrenOf<PMxCatalogFeatureNode>(whole).back();
  whole.SetMatrix(At(6, 1));
  // The offset is kept and stored but does not move the picture; otherwise the extent would shift
  // by 1000 pixels.
  whole.SetComputedOffset(At(100));
  upper.EnableRender(false);
  EXPECT_EQ(extent(view), (std::vector<long>{40, 0, 80, 20}));
  EXPECT_FALSE(upper.BoundingBox(nullptr).IsEmpty());

  TopView loaded(Reopened());
  // The cubes furthest out add 200 pixels to the right and 200 upwards. The upper slot stays off
  // after loading, or the top would be at 270.
  EXPECT_EQ(extent(loaded), (std::vector<long>{40, 0, 280, 220}));
  EXPECT_EQ(FindChild<PMxCatalogIntermediateNode>(Part(*later.Find(u"cube.part")).Node())->GetComputedOffset(),
            At(100));
}

TEST_F(GlyphTest, AComponentOnTheCursorShowsButIsNeitherPickedNorStored) {
  RecordedView view(document);
  {
    Placing placing(top, u"pair.assembly", At(30));
    EXPECT_EQ(CubesIn(view), AsPlacedBut({}, {"30 0", "30 2"}));
    const auto isPale = [](const GRxPrimitive& faces) { return faces.state->material.GetTransparency() < 1; };
    EXPECT_EQ(std::ranges::count_if(view.Frame(GRxPrimitive::Triangles), isPale), 2);
    EXPECT_TRUE(PickedAt(view, 30.5, 0.5).empty());
    // Dropping leaves a real instance at 30, and the pale one stays on the cursor and moves on
    // alone.
    const std::uint32_t dropped = placing.Drop();
    placing.MoveTo(At(35));
    EXPECT_EQ(CubesIn(view), AsPlacedBut({}, {"30 0", "30 2", "35 0", "35 2"}));
    EXPECT_EQ(PickedAt(view, 30.5, 0.5), (std::set<InstanceIds>{{dropped, first}}));
    // Saved while the cursor still carries a component at 35, which the file must not contain.
    RecordedView loaded(Reopened());
    EXPECT_EQ(CubesIn(loaded), AsPlacedBut({}, {"30 0", "30 2"}));
  }
  EXPECT_EQ(CubesIn(view), AsPlacedBut({}, {"30 0", "30 2"}));
  // The top assembly contains the pair and so cannot be placed in it, and the other file does not
  // exist. Both give the id 0.
  for (const char16_t* refused : {u"top.assembly", u"missing.part"}) EXPECT_EQ(Placing(pair, refused).Drop(), 0u);
}

}  // namespace
