// Work geometry as the user meets it: in parts and assemblies, through the application's hooks.
#include "app/assembly/Workspace.h"
#include "app/model/Announce.h"
#include "app/work/PlanePreview.h"
#include "app/work/SampleWork.h"
#include "app/work/WorkLooks.h"
#include "app/work/WorkPicking.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeTransactions.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextStyleManager.h"
#include "tests/sketchnodes/work/WorkFixture.h"
#include "tests/support/AnotherProcess.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <numeric>
#include <set>
#include <string>
#include <utility>

namespace {

using Pixels = std::vector<std::uint32_t>;

// Draws a scene into a small canvas, so that a test can compare whole pictures, read single
// pixels, or pick at points given in model coordinates. Picture and HitAt draw first and so see
// the latest edits; ColorAt does not draw and needs one of them called before it.
class SeenView {
 public:
  explicit SeenView(RSeRef<TGxSceneNode> root, const OlGeVector3d& from = {1, -1.5, 0.85}) : view(canvas, 0, root) {
    view.From(from, {{-6, -6, -2}, {6, 6, 6}});
  }

  Pixels Picture() {
    view.Draw();
    return canvas.Target().Picture().colors;
  }
  std::optional<WorkHit> HitAt(const OlGePoint3d& point) {
    view.Draw();
    return PickWorkFeature(view, PlaceOf(view.Context().GetCamera(), point));
  }
  std::string NameAt(const OlGePoint3d& point) {
    const std::optional<WorkHit> hit = HitAt(point);
    return hit ? ToUtf8(hit->Feature()->Name()) : "";
  }
  // The place is a fraction of the view with y counted from the bottom, while rows of pixels count
  // from the top. The place 0.5, 0.25 is thus column 160 and row 195.
  GRxColor ColorAt(const OlGePoint3d& point, std::int32_t toTheRight = 0) {  // in the last picture
    const Place place = PlaceOf(view.Context().GetCamera(), point);
    return canvas.Target().GetPixel(static_cast<std::int32_t>(place.x * c_width) + toTheRight,
                                    static_cast<std::int32_t>((1 - place.y) * c_height));
  }

  static constexpr std::int32_t c_width = 320, c_height = 260;
  // The view is constructed on the canvas, so the canvas must be declared before it.
  Canvas canvas{1, 1, c_width, c_height};
  CanvasView view;
};

// The cast is to a reference, so a node of another class throws and fails the test instead of
// giving a null pointer.
template <class Node>
Node& NodeOf(WorkFeature* feature) {
  return dynamic_cast<Node&>(*WorkGeometry::NodeOf(*feature));
}

// The node's box is in the plane's own coordinates; the frame takes it to those of the part or
// assembly that holds the plane.
BBox BoxOf(WorkFeature* plane) {
  return NodeOf<KWxWorkplaneNode>(plane).BoundingBox(nullptr).TransformedBy(plane->Frame());
}

// Commits the whole change as one transaction, so that a single Undo takes it back.
template <class Change>
void InTransaction(Change change) {
  RSeTxnMgr::Begin();
  change();
  RSeTxnMgr::Commit();
}

// --- In a part -------------------------------------------------------------------------------------------------------

class FlangeTest : public SettingsTest {
 protected:
  void SwitchOriginOff(bool off = true) {
    for (const WorkKind kind : {WorkKind::WorkPlane, WorkKind::WorkAxis, WorkKind::WorkPoint})
      SwitchOff(root, kind, WorkRole::OfOrigin, off);
  }

  // The root and the flange are both made from the document, so it has to stay the first member.
  Document document;
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  LaidOutFlange flange{document};
};

TEST_F(FlangeTest, PlanesAreSeeThroughAndOfAnotherColourFromBehind) {
  SwitchOriginOff();
  flange.slanted->SetVisible(false);
  const auto colourAt = [&](const OlGeVector3d& from, const OlGePoint3d& point) {
    SeenView seen(&root, from);
    seen.Picture();
    return seen.ColorAt(point);
  };
  // Both points lie in the offset plane, at height 4.6: the first near a corner of it, the second
  // over the hub, so that the body is behind it.
  const OlGePoint3d corner(-3.8, -3.8, 4.6), overHub(0, 1.2, 4.6);
  const OlGeVector3d above(0, -0.01, 1);
  const GRxColor front = colourAt(above, corner), back = colourAt(-above, corner), through = colourAt(above, overHub);
  EXPECT_GT(front.red, front.blue + 0.1);
  EXPECT_LT(back.red + 0.1, back.blue);
  EXPECT_LT(through.red, front.red - 0.1);
  // The bare hub is less red than the hub seen through the plane, and the plane away from the hub
  // was redder than both. The colour over the hub is therefore a mixture.
  flange.offset->SetVisible(false);
  EXPECT_GT(through.red, colourAt(above, overHub).red);
}

TEST_F(FlangeTest, TheOriginIsSwitchedOffWhileTheOthersStay) {
  // Without the body, the lines that are drawn come from work geometry alone and can be counted.
  flange.body.Destroy(true);
  LoggedView view(&root);
  const std::size_t all = view.Frame().size();
  SwitchOriginOff();
  const LoggedView::Drawn lines = view.Frame(GRxPrimitive::Lines);
  // With the origin off, two planes with four border lines each and one axis remain, which makes
  // nine lines.
  ASSERT_EQ(lines.size(), 2u * 4 + 1);
  const auto isRedAndDashed = [&](const GRxPrimitive& line) {
    return line.state->color == flange.throughHole->Color() && line.state->lineStyle.pattern != GRxLineStyle::Solid;
  };
  EXPECT_EQ(std::ranges::count_if(lines, isRedAndDashed), 1);
  EXPECT_TRUE(view.Frame(GRxPrimitive::Marker).empty());
  SwitchOriginOff(false);
  EXPECT_EQ(view.Frame().size(), all);
}

TEST_F(FlangeTest, APlaneIsPickedAtItsBorderOnlyAlsoAfterLoading) {
  const BBox box = BoxOf(flange.offset);
  SwitchOriginOff();
  flange.slanted->SetVisible(false);
  // The point is added before saving, so that the loaded copy has it too and the same picks can be
  // made in both documents.
  flange.work.AddPoint(u"On the hub", {1.2, 0, 2.4});
  const Document loaded(flange.part.Save());
  for (const Document* shown : {&std::as_const(document), &loaded}) {
    SeenView seen(shown->SceneRoot(), {0.3, -1.5, 1.5});
    EXPECT_EQ(seen.NameAt({-2, box.min.y, 4.6}), "Above the hub");
    // This point is inside the plane but away from its border, so the pick must find nothing
    // there.
    EXPECT_EQ(seen.NameAt({-3, -3, 4.6}), "");
    EXPECT_EQ(seen.NameAt({2.6, 0, 3}), "Bolt hole");
    EXPECT_EQ(seen.NameAt({2.6, 0, -0.6}), "");  // below the disc
    EXPECT_EQ(seen.NameAt({1.2, 0, 2.4}), "On the hub");
    // Both documents hold features of the same names, so only the segment tells whether the hit
    // belongs to the document that was shown.
    EXPECT_EQ(RSe::SegmentOf(seen.HitAt({2.6, 0, 3})->model), shown->Model());
  }
}

TEST_F(FlangeTest, TheSelectedPlaneShowsGripsAndItsNameAndTheHoveredOneItsName) {
  SwitchOriginOff();
  // The view that makes this hit is gone at the end of the statement; the hit is used long after
  // it.
  const WorkHit hit = SeenView(&root).HitAt({-2, BoxOf(flange.offset).min.y, 4.6}).value();
  // The selection observes the walk of the view, so it is declared first and destroyed last.
  WorkSelection selection(&root);
  LoggedView view(&root);
  view.walk.AddObserver(&selection);
  // Gives one asterisk for each marker, followed by the texts. "****Above the hub" therefore means
  // four grips and the name.
  const auto marks = [&] {
    std::string found(view.Frame(GRxPrimitive::Marker).size(), '*');
    for (const GRxPrimitive& text : view.Frame(GRxPrimitive::Text)) found += ToUtf8(text.writing->text);
    return found;
  };
  EXPECT_EQ(marks(), "");
  selection.Hover(hit);
  EXPECT_EQ(marks(), "Above the hub");
  selection.Add(hit);
  EXPECT_EQ(marks(), "****Above the hub");
  // The document is saved while the plane is selected, and the copy must show neither selection
  // nor name.
  const Document loaded(document.Save());
  EXPECT_TRUE(LoggedView(loaded.SceneRoot()).Frame(GRxPrimitive::Text).empty());

  flange.offset->SetVisible(false);
  EXPECT_EQ(marks(), "");
  flange.offset->SetVisible(true);
  flange.work.Delete(*flange.offset);
  EXPECT_EQ(marks(), "");
  // The hit outlives the plane it was made for and has to notice that the plane is gone.
  EXPECT_FALSE(hit.Feature());
}

TEST_F(FlangeTest, FeaturesFollowTheBodyAndUndoGivesTheOldPicture) {
  // This plane is hidden while the body grows and measured only at the end, to see that hidden
  // features follow as well.
  WorkFeature* hidden = flange.work.Find(u"YZ plane");
  hidden->SetVisible(false);
  SeenView seen(&root);
  const Pixels before = seen.Picture();
  EXPECT_NEAR(BoxOf(flange.offset).max.x, 4.3, 0.1);

  InTransaction([&] { flange.Grow(); });
  const Pixels grown = seen.Picture();
  // A view that has drawn the old size must show the same as one made after the edit, with nothing
  // left over from before.
  EXPECT_TRUE(grown == SeenView(&root).Picture());
  EXPECT_NEAR(BoxOf(flange.offset).max.x, 5.9, 0.1);
  // The plane keeps its distance of 2.2 from the top of the hub. As the hub rises from 2.4 to 3.8,
  // the plane goes from 4.6 to 6.
  EXPECT_DOUBLE_EQ(BoxOf(flange.offset).max.z, 3.8 + 2.2);
  EXPECT_EQ(flange.throughHole->Frame() * OlGePoint3d(), OlGePoint3d(3.8, 0, 0));
  OlGePoint3d first, second;
  auto& axis = NodeOf<KWxWorkaxisNode>(flange.throughHole);
  axis.GetDisplayBoundary(first, second);
  EXPECT_NEAR(first.distanceTo(second), 8.3, 0.1);
  // The end points are display items of their own, so they must be moved along with the boundary
  // of the axis.
  EXPECT_EQ(ItemOf<TGxDisplayListPoint>(axis, 1).GetPosition(), first);
  EXPECT_EQ(ItemOf<TGxDisplayListPoint>(axis, 2).GetPosition(), second);

  ASSERT_TRUE(RSeTxnMgr::Undo());
  EXPECT_TRUE(seen.Picture() == before);
  ASSERT_TRUE(RSeTxnMgr::Redo());
  EXPECT_TRUE(seen.Picture() == grown);
  hidden->SetVisible(true);
  EXPECT_NEAR(BoxOf(hidden).max.y, 5.9, 0.1);
}

TEST_F(FlangeTest, FeaturesMayBeDeletedWhileTheyFollowTheBody) {
  struct AddIn : RSeObjectObserver {
    explicit AddIn(LaidOutFlange& flange) : flange(flange) { ObserveChanges(&flange.offset->Model(), this); }
    bool OnEvent(const RSeEvent*) override {
      // Deletes all features but the observed one from within the event, while the growth of the
      // body is still under way.
      for (WorkFeature* feature : flange.work.Features())
        if (feature != flange.offset) flange.work.Delete(*feature);
      return false;
    }
    LaidOutFlange& flange;
  } const addIn(flange);
  flange.Grow();
  EXPECT_EQ(flange.work.Features(), std::vector<WorkFeature*>{flange.offset});
}

TEST_F(FlangeTest, EachEditShowsAndCanBeUndone) {
  flange.body.Destroy(true);  // a loaded one may show another level of detail
  flange.part.Add(mix::make_box(document.Partition(), {3, 3, 2}));
  CoordinateSystem& system = flange.work.AddSystem(u"System", {});
  WorkFeature *member = flange.work.Find(u"System: XY plane"), *point = &flange.work.AddPoint(u"Point", {0, -5, 0});
  // With this plane shown, the picture also depends on a member of the system, which the last two
  // edits must carry along.
  member->SetVisible(true);
  // The loop undoes each edit before it makes the next, so all of them start from the same
  // picture. Each must change at least one pixel, or the test fails.
  const std::function<void()> edits[] = {[&] { flange.slanted->SetOffset(At(0, 0, -1)); },
                                         [&] { flange.slanted->SetVisible(false); },
                                         [&] {
                                           flange.slanted->SetColor({0, 1, 0, 1});
                                         },
                                         [&] { flange.slanted->SetDashed(true); },
                                         [&] { flange.throughHole->SetColor(WorkFeature::c_ofScheme); },
                                         [&] { point->SetOffset(At(1, -5)); },
                                         [&] {
                                           point->SetColor({0, 0, 1, 1});
                                         },
                                         [&] { system.SetVisible(false); },
                                         [&] {
                                           system.SetOffset(At(0, 0, 3));
                                           // The member must have followed its system already
                                           // here, before the transaction is committed and before
                                           // a frame is drawn.
                                           EXPECT_EQ(NodeOf<TGxSceneNode>(member).Matrix(nullptr), At(0, 0, 3));
                                         }};
  SeenView seen(&root);
  const Pixels before = seen.Picture();
  for (const auto& edit : edits) {
    SCOPED_TRACE(&edit - edits);
    InTransaction(edit);
    const Pixels edited = seen.Picture();
    EXPECT_TRUE(edited != before);
    // The picture of a freshly loaded copy shows that the edit has reached the saved data and not
    // just the open view.
    EXPECT_TRUE(edited == SeenView(Document(flange.part.Save()).SceneRoot()).Picture());
    RSeTxnMgr::Undo();
    EXPECT_TRUE(seen.Picture() == before);
  }

  const std::size_t children = flange.part.Node().GetChildren().size();
  const std::uint32_t lastId = point->Id();
  flange.work.Delete(system);
  flange.work.Delete(*point);
  // Two deletions take nine children away, because the members of a system go with it.
  EXPECT_EQ(flange.part.Node().GetChildren().size(), children - 9);
  // An id is not given out again after its feature was deleted, so an old reference cannot come to
  // mean a new feature.
  EXPECT_GT(flange.work.AddPoint(u"Next", {}).Id(), lastId);
}

TEST_F(FlangeTest, ALoadedPartFollowsItsBodyToo) {
  flange.work.ShowCentreOfGravity(true);
  Document loaded(flange.part.Save());
  flange.Grow();
  // The loaded body gets the shape the flange has after growing. Both parts then have the same
  // size, one resized where it was built and the other after loading.
  Part(loaded).Resize(*FindChild<PMxBodyNode>(Part(loaded).Node()).GetTarget(), flange.sizes.Shape());
  EXPECT_TRUE(SeenView(loaded.SceneRoot()).Picture() == SeenView(&root).Picture());
}

TEST_F(FlangeTest, AStillFrameFillsNoList) {
  flange.work.AddSystem(u"System", {});
  flange.work.ShowCentreOfGravity(true);
  for (const bool retains : {false, true}) {
    preferences.SetUse2DRetained(retains);
    // Marks the node for rebuilding, so that the second round, too, begins with something to fill.
    flange.work.CentreOfGravity().Invalidate(true, TGxSceneNode::Rebuild);
    LoggedView view(&root);
    const std::size_t drawn = view.Frame().size();
    // Nothing was edited since the first frame, so the second must draw as many primitives without
    // beginning a list.
    EXPECT_EQ(view.Frame().size(), drawn);
    EXPECT_TRUE(view.target.Find("BeginList").empty());
  }
}

// --- What keeps its size on the screen -------------------------------------------------------------------------------

class RampedBlockTest : public SettingsTest {
 protected:
  Document document;
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  RampedBlock block{document};
};

TEST_F(RampedBlockTest, TheTriadIsAsLargeAtAnyZoomInFrontOfTheBodyAndPickedAtItsTips) {
  const OlGePoint3d inside(0, 0, 1.5);
  block.work.ShowCentreOfGravity(false);
  // The arc cosine of 0 is a quarter turn. Seen from the front, X then runs to the right and Y
  // upwards, and the origin lies within the body, so the triad is visible only if it is drawn over
  // it.
  block.system->SetOffset(At(0, 0, 1.5) * OlGeMatrix3d::rotation(std::acos(0), OlGeVector3d::kXAxis));
  for (const GRxCamera::EProjection projection : {GRxCamera::Parallel, GRxCamera::Perspective})
    for (const auto& [size, zoom] : {std::pair(200.0, 1.0), {6.0, 1.0}, {6.0, 40.0}}) {
      SCOPED_TRACE(size / zoom);
      SeenView seen(&root);
      seen.view.Context().GetCamera().SetProjectionType(projection);
      const OlGeVector3d reach(size, size, size);
      seen.view.From({0, -1, 0}, {inside - reach, inside + reach}).Zoom(zoom, {0, 0.054 * zoom}).Draw();

      // The red has to exceed the green by a margin, as a pale or grey pixel of the body is high
      // in both.
      const auto isRed = [&](std::int32_t x) {
        return seen.ColorAt(inside, x).red > 0.3 + seen.ColorAt(inside, x).green;
      };
      // At every zoom and in both projections the arm reaches past 45 pixels and has ended at 53.
      EXPECT_TRUE(isRed(15) && isRed(45));
      EXPECT_FALSE(isRed(53));

      const Place origin = PlaceOf(seen.view.Context().GetCamera(), inside);
      // Takes distances in pixels from the origin, with y upwards, and turns them into fractions
      // of the view: 47 pixels to the right are 47/320, about 0.147.
      const auto isMet = [&](double x, double y) {
        const std::optional<WorkHit> hit =
            PickWorkFeature(seen.view, {origin.x + x / SeenView::c_width, origin.y + y / SeenView::c_height});
        return hit && hit->Feature() == block.system;
      };
      EXPECT_TRUE(isMet(47, 0));
      EXPECT_TRUE(isMet(0, 47));
      // Neither the space between the two arms nor a place well beyond a tip may count as a hit.
      EXPECT_FALSE(isMet(30, 30));
      EXPECT_FALSE(isMet(90, 0));
    }
}

TEST_F(RampedBlockTest, TheLettersOfTheTriadStandUpright) {
  LoggedView view(&root);
  // From here the X axis runs to the left, so letters fixed to the axes of the model would come
  // out mirrored.
  view.context.GetCamera().SetPositionTargetUpVector({-3, 5, 2}, {}, {0, 0, 1});
  std::string letters;
  for (const GRxPrimitive& text : view.Frame(GRxPrimitive::Text)) {
    // In eye coordinates X points to the right of the screen and Y upwards. The lengths are
    // normalized away because the triad is scaled to keep its size.
    const OlGeMatrix3d toEye = view.context.GetCamera().GetViewingMatrix() * text.state->modelingMatrix;
    EXPECT_EQ((toEye * text.writing->direction).normalize(), OlGeVector3d::kXAxis);
    EXPECT_EQ((toEye * text.writing->up).normalize(), OlGeVector3d::kYAxis);
    letters += ToUtf8(text.writing->text);
  }
  EXPECT_EQ(letters, "XYZ");
}

TEST_F(RampedBlockTest, TheCentreOfGravityMovesWithItsFourChildren) {
  // The side is a rectangle without a triangle, whose area is 4.8 and whose centre is at 11/3, 2.4.
  const auto centroid = [](double back) {
    // Subtracts the missing triangle from the rectangle between -back and 5. For a back of 2 the
    // areas are 22.4 and 17.6, and the centre is at x = 16/17.6 = 0.909 and z = 24.32/17.6 =
    // 1.382.
    const double whole = 3.2 * (5 + back), area = whole - 4.8;
    return OlGePoint3d((whole * (5 - back) / 2 - 4.8 * 11 / 3) / area, 0, (whole * 1.6 - 4.8 * 2.4) / area);
  };
  // With the system hidden, whatever is drawn in front belongs to the centre of gravity.
  block.system->SetVisible(false);
  LoggedView view(&root);
  const auto expectAt = [&](const OlGePoint3d& expected) {
    std::size_t inFront = 0;
    for (const GRxPrimitive& drawn : view.Frame()) {
      // Primitives that may lie in the farther half of the depth range are the ordinary ones and
      // are passed over.
      if (drawn.state->farthest > 0.5) continue;
      ++inFront;
      EXPECT_LT((drawn.state->modelingMatrix * OlGePoint3d()).distanceTo(expected), 1e-6);
    }
    // That is 9 + 1 + 18 = 28. Without the count the loop would also pass if nothing were drawn.
    EXPECT_EQ(inFront, (3u * 2 + 3) + 1 + 3 * (2 + 4));  // arrows and disc, point, planes
  };
  expectAt(centroid(2));
  InTransaction([&] { block.Grow(); });
  // Growing only marks the centre as out of date; the next frame does the weighing.
  EXPECT_TRUE(block.part.Node().GetCOGNode()->IsFlagOn(KWxCOGNode::OutofDate)) << "weighed though nobody looks";
  expectAt(centroid(6));
  RSeTxnMgr::Undo();
  expectAt(centroid(2));

  CString text;
  // The text is in millimetres and includes the shift by 1 along x: 0.909 + 1 gives 19.1, and
  // 1.382 gives 13.8.
  EXPECT_TRUE(block.work.CentreOfGravity().GetCachedCGWithUnits(text, At(1)));
  EXPECT_EQ(ToUtf8(text), "X 19.1 mm, Y 0.0 mm, Z 13.8 mm");
  block.Grow();
  // No frame is drawn between growing and saving, so saving itself must bring the centre up to
  // date.
  Document saved(block.part.Save());
  EXPECT_LT(Part(saved).Node().GetCOGNode()->GetCachedCG().distanceTo(centroid(6)), 1e-6);
  block.work.ShowCentreOfGravity(false);
  block.Grow();
  // A centre that is switched off gives no text after an edit. Once it is shown again, the next
  // frame finds the right place.
  EXPECT_FALSE(block.work.CentreOfGravity().GetCachedCGWithUnits(text, {}));
  block.work.ShowCentreOfGravity(true);
  expectAt(centroid(6));
}

TEST_F(RampedBlockTest, ATransientPlaneLiesOnItsFaceAndIsNotSaved) {
  const Pixels without = SeenView(&root).Picture();
  {
    // The preview lasts as long as this object; the end of the block removes it from the scene.
    const PlanePreview preview(block.part.Node(), block.ramp);
    std::size_t sides = 0;
    for (const GRxPrimitive& fill : LoggedView(&root).Frame(GRxPrimitive::Triangles)) {
      if (fill.state->material.GetColor() != SchemeColor(FWxColorScheme::TransientPlane)) continue;
      ++sides;
      // This is the equation of the ramp, which runs from x = 1, z = 3.2 to x = 5, z = 0.8: both
      // 0.6 + 3.2 and 3 + 0.8 are 3.8.
      for (const GRxPoint3f& corner : fill.points) EXPECT_NEAR(0.6 * corner.x + corner.z, 3.8, 1e-5);
    }
    EXPECT_EQ(sides, 2u);
    EXPECT_TRUE(SeenView(Document(block.part.Save()).SceneRoot()).Picture() == without);
  }
  EXPECT_TRUE(SeenView(&root).Picture() == without);
}

TEST_F(RampedBlockTest, APointOnASteepFaceShowsWholeButNotFromBehindTheBody) {
  block.system->SetVisible(false);
  block.work.ShowCentreOfGravity(false);
  WorkPoint& point = block.work.AddPoint(u"On top", {-0.5, 0, 3.2});
  // Counts the pixels that change when the point is shown. The same view draws both pictures, so
  // nothing but the point can differ.
  const auto pixelsOfPoint = [&](const OlGeVector3d& from, GRxCamera::EProjection projection) {
    SeenView seen(&root);
    seen.view.Context().GetCamera().SetProjectionType(projection);
    seen.view.From(from, {{-3, -2, 0}, {5, 2, 4}});
    point.SetVisible(false);
    const Pixels without = seen.Picture();
    point.SetVisible(true);
    return std::inner_product(without.begin(), without.end(), seen.Picture().begin(), 0, std::plus(),
                              std::not_equal_to());
  };
  for (const GRxCamera::EProjection projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    // A point partly sunk into the face would lose pixels in the flat view, so equal numbers mean
    // that it shows whole in both.
    EXPECT_EQ(pixelsOfPoint({0, -1, 0.5}, projection), pixelsOfPoint({0, -0.01, 1}, projection));
    EXPECT_GT(pixelsOfPoint({0, -1, 0.5}, projection), 20);
    EXPECT_EQ(pixelsOfPoint({0, -0.3, -1}, projection), 0);
  }
}

TEST_F(SettingsTest, AnotherProcessShowsTheSameAndSavingChangesNothing) {
  // The test runs twice. The first process finds nothing handed over and goes on below; the second
  // one ends in this branch.
  if (const auto handed = HandedOver::Take()) {
    TGxTextStyleManager& styles = *TGxSceneManager::Get()->GetTextStyleManager();
    for (int i = 0; i < 9; ++i) styles.AddStyle(styles.GetAvailableId(), {.height = 2});  // takes the triad's number
    const Document loaded(handed->document);
    EXPECT_TRUE(handed->Shows(SeenView(loaded.SceneRoot()).Picture()));
    // Without this return the second process would build the document as well and start a third.
    return;
  }

  Document document;
  RampedBlock block(document);  // flat faces, whose triangles are the same at every level of detail
  for (WorkFeature* feature : block.work.Features()) feature->SetVisible(true);
  block.work.AddPoint(u"Blue", {0, -5, 0}).SetColor({0, 0, 1, 1});
  block.work.Find(u"X axis")->SetDashed(true);
  // The planes are visible one by one but switched off as a kind, so the other process has to
  // respect both settings.
  SwitchOff(*document.SceneRoot().GetTarget(), WorkKind::WorkPlane, WorkRole::OfOrigin);
  SeenView seen(document.SceneRoot());
  // Taken before saving, so that it can also show that saving leaves the open view unchanged.
  const HandedOver::Pixels picture = seen.Picture();
  const RSeBytes bytes = block.part.Save();
  EXPECT_TRUE(seen.Picture() == picture);
  SeenView anew(document.SceneRoot());
  seen.view.Orbit(1), anew.view.Orbit(1);  // the glyph of the centre of gravity has gone with saving, and comes again
  EXPECT_TRUE(seen.Picture() == anew.Picture());

  HandedOver::RunAgainWith(bytes, picture);
}

// --- In an assembly --------------------------------------------------------------------------------------------------

// Two pairs, at x = 0 and 20. A pair has a plane at z = 5, and cubes at y = 0 and 10, each with a plane at z = 1.
class WorkAssemblyTest : public SettingsTest {
 protected:
  using Planes = std::multiset<std::string>;  // by their origins

  // The members are initialized before this body runs, so the plane is added to a cube that
  // already occurs four times in the top assembly.
  WorkAssemblyTest() { WorkGeometry(Part(cube).Node()).AddPlane(u"Top", At(0, 0, 1)); }
  ~WorkAssemblyTest() override { DeleteFolder(folder); }

  static Planes PlanesIn(LoggedView& view) {
    Planes planes;
    for (const GRxPrimitive& fill : view.Frame(GRxPrimitive::Triangles)) {
      // Only the fill of the front counts, so that a plane with a front and a back is entered
      // once.
      if (fill.state->material.GetColor() != SchemeColor(FWxColorScheme::WorkPlaneFront)) continue;
      const OlGeVector3d at = fill.state->modelingMatrix.translation();
      planes.insert(ToUtf8(Format(u"%g %g %g", at.x, at.y, at.z)));
    }
    return planes;
  }

  // In the view that has followed all edits, and from the files.
  void Expect(const Planes& planes) {
    EXPECT_EQ(PlanesIn(view), planes);
    // If saving fails, the assertion leaves only this function, and the calling test goes on.
    ASSERT_TRUE(workspace.SaveAll());
    // A second workspace on the same folder has to read the files, as it shares no open documents
    // with the first.
    Workspace later(folder);
    Assembly loaded = later.OpenAssembly(u"top.assembly").value();
    LoggedView anew(&loaded.Node());
    EXPECT_EQ(PlanesIn(anew), planes);
  }

  // A new name for each test keeps tests that run at the same time apart. The members below build
  // on one another from here, so their order matters.
  const WString folder = FromUtf8(testing::TempDir()) + UTxGUID::New().ToText();
  Workspace workspace{folder};
  Document& cube = workspace.New(u"cube.part");
  PMxBodyNode& body = Part(cube).Add(mix::make_box(cube.Partition(), {1, 1, 1}));
  Assembly pair = workspace.NewAssembly(u"pair.assembly"), top = workspace.NewAssembly(u"top.assembly");
  WorkPlane& middle = WorkGeometry(pair.Node()).AddPlane(u"Middle", At(0, 0, 5));
  const std::uint32_t first = pair.Place(u"cube.part"), second = pair.Place(u"cube.part", At(0, 10));
  const std::uint32_t left = top.Place(u"pair.assembly"), right = top.Place(u"pair.assembly", At(20));
  LoggedView view{&top.Node()};
};

TEST_F(WorkAssemblyTest, PlanesAreHiddenInOneOccurrenceOnly) {
  const Planes all{"0 0 1", "0 10 1", "0 0 5", "20 0 1", "20 10 1", "20 0 5"};
  Expect(all);
  ASSERT_TRUE(SwitchOff(top, {left, second}, WorkKind::WorkPlane, WorkRole::Ordinary));
  // This switches off the origin's planes only, so the ordinary plane at 0 0 1 stays in the list
  // below.
  ASSERT_TRUE(SwitchOff(top, {left, first}, WorkKind::WorkPlane, WorkRole::OfOrigin));
  Expect({"0 0 1", "0 0 5", "20 0 1", "20 10 1", "20 0 5"});
  // A path that ends at a sub-assembly covers everything in it: its own plane and those of both
  // cubes.
  ASSERT_TRUE(SwitchOff(top, {right}, WorkKind::WorkPlane, WorkRole::Ordinary));
  Expect({"0 0 1", "0 0 5"});
  SwitchOff(top, {right}, WorkKind::WorkPlane, WorkRole::Ordinary, false);
  SwitchOff(top, {left, second}, WorkKind::WorkPlane, WorkRole::Ordinary, false);
  Expect(all);
  EXPECT_FALSE(SwitchOff(top, {left, 99}, WorkKind::WorkPlane, WorkRole::Ordinary));

  top.Delete(left);
  // The setting for the first cube on the left was never taken back, so deleting the left pair
  // must remove it.
  EXPECT_TRUE(top.Node().GetAttributeStack()->Empty());
}

TEST_F(WorkAssemblyTest, AnOverrideMovesOnePlaneOfOneSubAssembly) {
  // Draws a frame before the edit, so that the view has an old state which it must replace.
  PlanesIn(view);
  // The path ends with the id of a feature instead of an instance. It moves the plane under the
  // right pair only.
  ASSERT_TRUE(top.SetPosition({right, middle.Id()}, At(0, 0, 8)));
  Expect({"0 0 1", "0 10 1", "0 0 5", "20 0 1", "20 10 1", "20 0 8"});
  // The left pair follows the plane's new offset, while the right one keeps its override of 8.
  middle.SetOffset(At(0, 0, 6));
  Expect({"0 0 1", "0 10 1", "0 0 6", "20 0 1", "20 10 1", "20 0 8"});

  SeenView seen(&top.Node());
  seen.view.From({0.2, -1, 0.7});
  const std::optional<WorkHit> hit = seen.HitAt({20.5, BoxOf(&middle).max.y, 8});
  ASSERT_TRUE(hit);
  EXPECT_EQ(hit->Feature(), &middle);
  EXPECT_EQ(OccurrenceAlong(hit->path), InstanceIds{right});

  const UTxGUID raised = top.Model().AddPositionalState(u"Raised");
  // The position is stored for the state alone and must not show until that state is chosen.
  top.SetPosition({left, middle.Id()}, At(0, 0, 9), raised);
  top.Activate();
  EXPECT_FALSE(PlanesIn(view).contains("0 0 9"));
  top.SetPositionalState(raised);
  EXPECT_TRUE(PlanesIn(view).contains("0 0 9"));
}

TEST_F(WorkAssemblyTest, PlanesAndCentreFollowTheInstances) {
  WorkGeometry work(pair.Node());
  work.ShowCentreOfGravity(true);
  // The cubes have side 1, so those at y = 0 and 10 reach to 11 and have their centre at (0.5 +
  // 10.5) / 2 = 5.5. The border of the plane lies about 8% further out. No frame is drawn between
  // an edit and its check.
  const auto expect = [&](double reach, double centre) {
    EXPECT_NEAR(BoxOf(&middle).max.y, reach * 1.08, 0.15);
    EXPECT_EQ(work.CentreOfGravity().GetCachedCG(), OlGePoint3d(0.5, centre, 0.5));
  };
  expect(11, 5.5);
  InTransaction([&] { pair.Move(second, At(0, 20)); });
  expect(21, 10.5);
  RSeTxnMgr::Undo();
  expect(11, 5.5);
  const std::uint32_t row = pair.Repeat(u"cube.part", At(0, 20), {Repetition::Row(1, {0, 10, 0})});
  expect(21, 10.5);
  // Cubes at 0, 10, 20 and 30 reach to 31, with their centre at 62 / 4 = 15.5.
  pair.SetCount(row, 2);
  expect(31, 15.5);
  pair.Delete(row);
  expect(11, 5.5);
  pair.SetSuppressed(second, true);
  expect(1, 0.5);
  // The added box is three times as heavy as the cube and has its centre at y = 2.5, so the whole
  // is at (0.5 + 7.5) / 4 = 2.
  Part(cube).Add(mix::make_box(cube.Partition(), {1, 3, 1}, At(0, 1)));
  expect(4, 2);
}

TEST_F(WorkAssemblyTest, TheCentreIsThatOfTheWholeWhateverIsEditedInPlace) {
  top.SetPosition({left, second}, At(0, -90));
  WorkGeometry work(top.Node());
  work.ShowCentreOfGravity(true);
  view.Frame();
  const OlGePoint3d before = work.CentreOfGravity().GetCachedCG();
  // Four equal cubes are weighed, one of them moved to -90 by the override, which gives 0.5 - 20 =
  // -19.5.
  EXPECT_NEAR(before.y, 0.5 + (0 - 90 + 0 + 10) / 4.0, 1e-9);
  top.Activate({left});
  top.Move(right, At(24));
  view.Frame();
  // Two of the four cubes move by 4, so the centre moves by 2, although only the left pair is
  // active.
  EXPECT_EQ(work.CentreOfGravity().GetCachedCG(), before + OlGeVector3d(2, 0, 0));
}

}  // namespace
