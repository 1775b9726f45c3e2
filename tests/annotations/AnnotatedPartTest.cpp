/*
 * Checks part annotations and notebook remarks from the texts in their display lists to the pixels
 * drawn and the paths picked. Two kinds of evidence recur: references to display items, which tell
 * whether populating replaced them, and pictures compared pixel by pixel. A view is drawn before
 * its picture is read or anything is picked in it. The fixture supplies an annotated flange, which
 * the cases resize, save, clone or place in assemblies, and the cases without it make their own
 * documents.
 */
#include "annotations/spatial/AnnotationNodes.h"
#include "app/annotations/Notebook.h"
#include "app/annotations/SampleAnnotations.h"
#include "app/assembly/Workspace.h"
#include "app/model/MachineParts.h"
#include "app/model/StaleAnnotations.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/nodes/KWx3daViewNode.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <gtest/gtest.h>

#include <numbers>
#include <set>

namespace {

constexpr std::int32_t c_width = 400, c_height = 300;
// Has a positive z, so the view is onto the top; the remark on the underside needs a negative one.
const OlGeVector3d c_above(0.1, -0.4, 1);

// Which of them were replaced, as populating does.
std::set<std::size_t> Changed(const std::vector<RSeRef<TGxDisplayListItem>>& figures) {
  // The references must have been taken before the change, because a deleted target is the only
  // sign of a replacement. The result holds positions in the given vector.
  std::set<std::size_t> changed;
  for (std::size_t i = 0; i < figures.size(); ++i)
    if (figures[i].IsTargetDeleted()) changed.insert(i);
  return changed;
}

// Takes item 0 of each leaf annotation, depth first in the order of the children. A node with
// children adds only what lies below it. The order matters to the cases that expect the two bore
// texts at 0 and 1.
std::vector<RSeRef<TGxDisplayListItem>> FiguresBelow(const TGxGroupNode& group) {
  std::vector<RSeRef<TGxDisplayListItem>> figures;
  for (const KWx3DAnnotationNode* node : ChildrenOf<KWx3DAnnotationNode>(group)) {
    if (node->GetChildren().empty()) figures.push_back(node->GetDisplayList()->GetItem(0));
    for (const auto& below : FiguresBelow(*node)) figures.push_back(below);
  }
  return figures;
}

// Searches the figure's own list and does not go into nested ones. A dead reference, a figure that
// is no list and a list without text all give an empty string.
WString FirstText(const RSeRef<TGxDisplayListItem>& figure) {
  const TGxDisplayList* list = figure.HasTarget() ? figure->AsList() : nullptr;
  for (std::int32_t i = 0; list && i < list->Size(); ++i)
    if (const auto* text = RSe::Cast<TGxDisplayListText>(list->GetItem(i).GetTarget())) return text->GetString();
  return {};
}

std::vector<std::uint8_t> Pixels(Canvas& canvas) { return canvas.Target().Picture().ToImage(); }

// The first hit alone counts, and no hit gives an empty path.
TGxScenePath PickedPath(CanvasView& view, const Place& place) {
  const auto hits = PickAt(view, place);
  return hits.empty() ? TGxScenePath() : hits[0].path;
}

class AnnotatedPart : public testing::Test {
 protected:
  // The order of the members matters: the document comes from the workspace and the flange is made
  // in the document, and they are destroyed in reverse.
  Workspace workspace{u"."};
  Document& document = workspace.New(u"flange.part");
  AnnotatedFlange flange{document};
  Canvas canvas{1, 1, c_width, c_height};
};

TEST_F(AnnotatedPart, SaysWhatTheBodyMeasures) {
  // Populates directly, so no canvas or view is involved.
  PopulateAnnotationsBelow(flange.annotations.ViewNode());
  std::vector<WString> texts;
  for (const auto& figure : FiguresBelow(flange.annotations.ViewNode())) texts.push_back(FirstText(figure));
  for (const WString text : {u"\u230016 H7", u"\u230016 THRU", u"R35", u"60\u00B0", u"6\u00D7 \u23006.6 THRU",
                             u"M30\u00D71.5 - 6g", u"24", u"8", u"1\u00D745\u00B0"})
    EXPECT_EQ(std::ranges::count(texts, text), 1) << ToUtf8(text);
  // An empty string would mean a figure that shows no text.
  EXPECT_EQ(std::ranges::count(texts, WString()), 0);
}

// The flange gets shorter and narrower: what pointed at the end of its hub and at its rim follows them.
TEST(Annotations, TouchTheirFacesAfterAChange) {
  Document part;
  Flange shape;
  PMxBodyNode& body = Part(part).Add(MakeBody(part.Partition(), shape));
  // A quarter turn about x takes the annotation plane's y to the part's z, so a height of 1.9 in
  // the plane is z = 1.9 on the flange.
  const OlGeMatrix3d side = OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kXAxis);
  const auto at = [&](Annotation::EKind kind, const OlGePoint3d& point) {
    // pointedAt stays in plane coordinates, while the face is looked up on the body and needs the
    // point transformed by side.
    return Annotation{.kind = kind,
                      .body = body.GetBody(),
                      .plane = side,
                      .faces = {PartAnnotations::FaceAt(*body.GetBody().GetTarget(), side * point)},
                      .pointedAt = {point},
                      .place = point + OlGeVector3d(0, 1, 0)};
  };
  const Annotation thread = at(Annotation::ThreadNote, {-shape.hub / 2, 1.9, 0});
  const Annotation datum = at(Annotation::Datum, {-3.2, shape.thickness, 0});
  const BBox before = LayOut(datum, Measure(datum)).Box();
  // The new length of 1.5 is below the 1.9 that the thread note pointed at, and the new radius of
  // 3 is inside the datum's 3.2. Neither old point can be kept, so both touches have to move.
  shape.length = 1.5, shape.diameter = 6, shape.boltCircle = 4.5;
  ASSERT_TRUE(Part(part).Resize(body, shape.Shape()));
  const OlGePoint3d onHub = Measure(thread).touches.at(0).point, onRim = Measure(datum).touches.at(0).point;
  // The touch should stop where the chamfer begins, so the chamfer is taken off the length here
  // and off the radius below.
  EXPECT_LT(onHub.distanceTo({-shape.hub / 2, shape.length - shape.chamfer, 0}), 1e-6);
  EXPECT_LT(onRim.distanceTo({shape.chamfer - shape.diameter / 2, shape.thickness, 0}), 1e-6);
  // The layout has to shift by the same vector as its touch; a box that grew on one side would
  // move its centre differently.
  const OlGeVector3d moved = LayOut(datum, Measure(datum)).Box().Center() - before.Center();
  EXPECT_LT((moved - (onRim - datum.pointedAt[0])).length(), 1e-6) << "a datum keeps its size";
}

TEST(Annotations, LeaveTheMiddleOfAFaceWhereThatIsDrilled) {
  Document part;
  PMxBodyNode& body = Part(part).Add(mix::make_box(part.Partition(), {4, 4, 1}));
  // The box reaches from 0 to 4 in x and y, so the plane's origin is the middle of the top face.
  const OlGeMatrix3d top = OlGeMatrix3d::translation({2, 2, 1});
  const Annotation surface{.kind = Annotation::Surface,
                           .body = body.GetBody(),
                           .plane = top,
                           .faces = {PartAnnotations::FaceAt(*body.GetBody().GetTarget(), top * OlGePoint3d())},
                           .pointedAt = {{}},
                           .place = {1, 1, 0}};
  // The hole removes the very point that the annotation names. The nearest point left on the face
  // is on the hole's edge, 0.5 away.
  Part::SetHole(body, 0.5);
  EXPECT_NEAR(Measure(surface).touches.at(0).point.distanceTo({}), 0.5, 1e-6);
}

// Wherever the picture changes when one is hidden.
TEST(Annotations, AreClickedWhereTheyShow) {
  Document document;
  const RSeRef<RDxBody> plate = Part(document).Add(mix::make_box(document.Partition(), {8, 6, 1})).GetBody();
  const OlGeMatrix3d top = OlGeMatrix3d::translation({0, 0, 1});
  const Annotation onFace{.body = plate,
                          .plane = top,
                          .faces = {PartAnnotations::FaceAt(*plate.GetTarget(), {1, 1, 1})},
                          .pointedAt = {{1, 1, 0}},
                          .place = {2, 1.5, 0},
                          .text = u"SPOT FACE"};
  const Annotation inWindow{.kind = Annotation::WindowText, .place = {0.5, 0.6, 0}, .text = u"DRAFT"};
  PartAnnotations annotations(document);
  // Each note brings its own viewing direction, since the remark is seen from below and the two
  // texts from above.
  const struct {
    const char* what;
    TGxSceneNode& node;
    OlGeVector3d from;
  } notes[] = {{"a remark on the underside", Notebook(document).Pin(u"Deburr", {2, 2, 0}), {0.1, -0.4, -1}},
               {"a text on a face", annotations.Add(onFace), {0.1, -0.4, 1}},
               {"a text in the window", annotations.Add(inWindow), {0.1, -0.4, 1}}};
  Canvas canvas(1, 1, c_width, c_height);
  CanvasView view(canvas, 0, document.SceneRoot());
  for (const auto projection : {GRxCamera::Parallel, GRxCamera::Perspective})
    for (const auto& [what, node, from] : notes) {
      view.Context().GetCamera().SetProjectionType(projection);
      view.From(from);
      // The other notes stay visible in both drawings, so a pixel that differs belongs to this
      // note.
      KWxUserVisibilityAttr::ShowNode(node, false);
      view.Draw();
      std::vector<GRxColor> without;
      // Goes row by row, so the colour of (x, y) lands at y * c_width + x in the vector, which the
      // comparison below relies on.
      const auto forEachPixel = [&](auto f) {
        for (std::int32_t y = 0; y < c_height; ++y)
          for (std::int32_t x = 0; x < c_width; ++x) f(x, y, canvas.Target().GetPixel(x, y));
      };
      forEachPixel([&](std::int32_t, std::int32_t, const GRxColor& color) { without.push_back(color); });
      KWxUserVisibilityAttr::ShowNode(node, true);
      view.Draw();
      int ink = 0, missed = 0;
      forEachPixel([&](std::int32_t x, std::int32_t y, const GRxColor& color) {
        if (color == without[y * c_width + x]) return;
        ++ink;
        // Takes the pixel's centre as a fraction of the canvas and turns y over, since pixel rows
        // count downwards and places upwards. Pixel (0, 0) becomes about (0.001, 0.998).
        missed += !PickedPath(view, {(x + 0.5) / c_width, 1 - (y + 0.5) / c_height}).Contains(&node);
      });
      // Keeps a note that draws next to nothing from passing, as it would have nothing to miss.
      EXPECT_GT(ink, 50) << what;
      // With 400 changed pixels, up to 50 may be missed.
      EXPECT_LE(missed, ink / 8) << what << ", " << projection;  // a remark's rim is not picked
    }
}

TEST_F(AnnotatedPart, PopulatesOnlyWhatAChangeTouches) {
  CanvasView view(canvas, 0, document.SceneRoot());
  // The first drawing populates the annotations, so the figures have to be collected after it.
  view.From(c_above).Draw();
  const auto figures = FiguresBelow(flange.annotations.ViewNode());
  // Only the camera moves, so a hundred frames must leave each figure in place.
  for (int frame = 0; frame < 100; ++frame) view.Orbit(0.05);
  EXPECT_TRUE(Changed(figures).empty());

  flange.sizes.bore = 2;
  ASSERT_TRUE(Part(document).Resize(flange.body, flange.sizes.Shape()));
  view.Draw();
  // Positions 0 and 1 are the two bore texts; the other annotations do not depend on the bore and
  // keep their items.
  EXPECT_EQ(Changed(figures), (std::set<std::size_t>{0, 1}));
  // Read through the nodes again, because the references held in figures are dead by now.
  EXPECT_EQ(FirstText(flange.boreDiameter->GetDisplayList()->GetItem(0)), u"\u230020 H7");
  EXPECT_EQ(FirstText(flange.boreNote->GetDisplayList()->GetItem(0)), u"\u230020 THRU");
}

TEST_F(AnnotatedPart, LooksTheSameAfterLoadingWithoutBeingPopulated) {
  Document loaded(Part(document).Save());  // before it was ever drawn
  // Collected before the loaded document is drawn, so that a figure replaced by that drawing would
  // show up.
  const auto figures = FiguresBelow(PartAnnotations(loaded).ViewNode());
  CanvasView(canvas, 0, document.SceneRoot()).From(c_above).Draw();
  // A second canvas, so that the first picture is still there to compare with.
  Canvas other(1, 1, c_width, c_height);
  CanvasView(other, 0, loaded.SceneRoot()).From(c_above).Draw();
  EXPECT_TRUE(Changed(figures).empty());
  EXPECT_TRUE(Pixels(canvas) == Pixels(other));

  // The loaded annotations must also still follow their body: it gets the new bore, and the first
  // figure then has to read 20 where it read 16.
  flange.sizes.bore = 2;
  ASSERT_TRUE(Part(loaded).Resize(*FindChild<PMxBodyNode>(Part(loaded).Node()).GetTarget(), flange.sizes.Shape()));
  PopulateAnnotationsBelow(Part(loaded).Node());
  EXPECT_EQ(FirstText(FiguresBelow(PartAnnotations(loaded).ViewNode())[0]), u"\u230020 H7");
}

TEST_F(AnnotatedPart, ATolerancedHoleIsTintedAlsoWhenItsFrameIsOutOfView) {
  const Document loaded(Part(document).Save());
  Assembly assembly = workspace.NewAssembly(u"placed.assembly");
  const OlGeMatrix3d place = OlGeMatrix3d::translation({14, 0, 0});
  assembly.Place(u"flange.part", place);
  ShowAnnotations(assembly, true);
  // The centre of the hole at 240 degrees, half the bolt circle's diameter out from the axis.
  const OlGePoint3d hole = OlGePoint3d() + Heading(240 * std::numbers::pi / 180) * (flange.sizes.boltCircle / 2);
  // The view covers a box of only 0.8 a side around the hole, which leaves the frame outside.
  const OlGeVector3d half(0.4, 0.4, 0.4);
  const struct {
    const char* what;
    RSeRef<TGxSceneNode> root;
    OlGePoint3d hole;
  } shown[] = {{"made", document.SceneRoot(), hole},
               {"loaded", loaded.SceneRoot(), hole},
               {"placed", &assembly.Node(), place * hole}};
  // The same hole is viewed in the document itself, in a copy loaded from its saved bytes, and in
  // an assembly, where it lies 14 further along x.
  for (const auto& [what, root, at] : shown) {
    CanvasView(canvas, 0, root).From(c_above, {at - half, at + half}).Draw();
    int tinted = 0;
    // Red is in the low byte and blue in bits 16 to 23. A red of 200 counts with a blue of 170,
    // but not with one of 185.
    for (const std::uint32_t color : canvas.Target().Picture().colors)
      tinted += int(color & 255) > int(color >> 16 & 255) + 20;  // more red than blue
    EXPECT_GT(tinted, 1000) << what;
  }
}

TEST_F(AnnotatedPart, ACloneOutlivesItsSourceWithItsAnchor) {
  // An id other than 0 on the source, so that the clone's 0 below shows that ids are not copied.
  flange.position->SetNodeId(5);
  // Drawn before the copy, so that the source's picture is on the canvas when the source is gone.
  CanvasView(canvas, 0, flange.position).From(c_above).Draw();
  auto* clone = static_cast<KWx3daGDTNode*>(RSeCloneCommander().Copy({flange.position}, document.Graphics()).at(0));
  // Goes before the checks: a list or an anchor that the clone merely shared with its source would
  // not survive this.
  flange.position->Destroy(true);
  EXPECT_EQ(clone->GetNodeId(), 0u);
  EXPECT_TRUE(clone->IsDisplayListValid());
  ASSERT_TRUE(clone->GetAnchorNode().HasTarget());
  EXPECT_FALSE(clone->GetAnchorNode()->BoundingBox(nullptr).IsEmpty());

  Canvas other(1, 1, c_width, c_height);
  CanvasView(other, 0, clone).From(c_above).Draw();
  EXPECT_TRUE(Pixels(canvas) == Pixels(other));
}

TEST_F(AnnotatedPart, TheNoteInTheWindowIsPickedThereFromAnySide) {
  CanvasView view(canvas, 0, document.SceneRoot());
  // The note in the window is the last child of the view node.
  const TGxScenePath::Node note = flange.annotations.ViewNode().GetChildren().back();
  for (const OlGeVector3d& direction : {c_above, OlGeVector3d(-1, 1, -0.2)}) {
    view.From(direction).Zoom(0.5).Draw();
    // Places count from the lower left, so this is near the upper left corner and the next one
    // near the upper right, where nothing may be hit.
    EXPECT_EQ(PickedPath(view, {0.05, 0.96}).Top(), note);
    EXPECT_TRUE(PickedPath(view, {0.95, 0.96}).Empty());
  }
}

TEST_F(AnnotatedPart, OccurrencesAreSwitchedAndPickedOneByOneAlsoInASection) {
  Assembly pair = workspace.NewAssembly(u"pair.assembly");
  // Turned differently, so that a pick has to go through each occurrence's own transform.
  const OlGeMatrix3d places[] = {OlGeMatrix3d::rotation(0.4, OlGeVector3d::kZAxis),
                                 OlGeMatrix3d::translation({14, 0, 0}) * OlGeMatrix3d::rotation(0.3, {1, 0, 1})};
  const std::uint32_t ids[] = {pair.Place(u"flange.part", places[0]), pair.Place(u"flange.part", places[1])};
  const auto section = PushAttr<TGxSceneSliceCapAttr>(pair.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, {{0, 2, 0}, OlGeVector3d::kYAxis});  // takes away where the frames stand

  // Populated by hand, because the frame's box is needed before anything is drawn.
  flange.position->PopulateDL();
  const BBox frame = flange.position->GetDisplayList()->BoundingBox();
  // A quarter unit in from the frame's right and lower edges, at the height of the flange's top
  // face.
  const OlGePoint3d lastLetter(frame.max.x - 0.25, frame.min.y + 0.25, flange.sizes.thickness);
  CanvasView view(canvas, 0, &pair.Node());
  view.From(c_above, {{-8, -8, -3}, {22, 8, 4}});
  // Draws afresh and probes the same letter in each occurrence. The ids are collected in the order
  // of places, so the expected lists have to keep that order too.
  const auto picked = [&] {
    view.Draw();
    InstanceIds met;
    for (const OlGeMatrix3d& place : places) {
      const TGxScenePath path = PickedPath(view, PlaceOf(view.Context().GetCamera(), place * lastLetter));
      if (path.Contains(flange.position)) met.push_back(OccurrenceAlong(path).at(0));
    }
    return met;
  };
  // In an assembly the annotations stay off until they are switched on.
  EXPECT_EQ(picked(), InstanceIds());
  ShowAnnotations(pair, true);
  EXPECT_EQ(picked(), (InstanceIds{ids[0], ids[1]}));
  ShowAnnotations(pair, false, {ids[0]});
  EXPECT_EQ(picked(), InstanceIds{ids[1]});

  // Switched off again, so that only the activation can explain what is picked next.
  ShowAnnotations(pair, false);
  Assembly other = workspace.NewAssembly(u"other.assembly");
  other.Place(u"flange.part");
  // Uses the same canvas as the other view, so each has to be drawn again just before it is picked
  // in.
  CanvasView elsewhere(canvas, 0, &other.Node());
  elsewhere.From(c_above, {{-8, -8, -3}, {8, 8, 4}}).Draw();
  pair.Activate({ids[0]});  // what is edited in place needs no switch, in any document
  EXPECT_EQ(picked(), InstanceIds{ids[0]});
  elsewhere.Draw();
  EXPECT_TRUE(PickedPath(elsewhere, PlaceOf(elsewhere.Context().GetCamera(), lastLetter)).Contains(flange.position));
}

TEST(Annotations, StaySwitchedOnInOneComponentOfASubAssemblyAfterLoading) {
  // Declared before the workspaces, so it is destroyed after them.
  const ScratchFolder folder;
  // Two workspaces on one folder: the reader opens what the author saved, and not the author's own
  // documents.
  Workspace author(folder.path), reader(folder.path);
  PartAnnotations(author.New(u"note.part"))
      .Add({.kind = Annotation::WindowText, .place = {0.5, 0.6, 0}, .text = u"DRAFT"});
  const std::uint32_t part = author.NewAssembly(u"frame.assembly").Place(u"note.part");
  Assembly rig = author.NewAssembly(u"rig.assembly");
  // A path of ids from the outside in: the sub-assembly's occurrence in the rig, then the part's
  // occurrence in the frame. The second frame placed below is not on it.
  const InstanceIds shown{rig.Place(u"frame.assembly"), part};
  rig.Place(u"frame.assembly");
  const auto look = [](const Assembly& assembly) {
    Canvas canvas(1, 1, c_width, c_height);
    CanvasView(canvas, 0, &assembly.Node()).From(c_above, {{-8, -8, -3}, {22, 8, 4}}).Draw();
    return Pixels(canvas);
  };
  const auto without = look(rig);
  ASSERT_TRUE(ShowAnnotations(rig, true, shown));
  const auto with = look(rig);
  // Without a visible difference here, the comparisons after loading would prove nothing.
  EXPECT_TRUE(with != without);
  ASSERT_TRUE(author.SaveAll());

  Assembly loaded = reader.OpenAssembly(u"rig.assembly").value();
  EXPECT_TRUE(look(loaded) == with);
  ASSERT_TRUE(ShowAnnotations(loaded, false, shown));
  EXPECT_TRUE(look(loaded) == without);
}

// --- Remarks ---------------------------------------------------------------------------------------------------------

TEST(NoteGlyph, KeepsItsSizeAndIsPickedOnItsPictureOnly) {
  Document document;
  const OlGePoint3d point(1, 2, 3);
  // Moves the remark to (1, 2, 3), the centre of the box that the view is aimed at, so it belongs
  // at the middle of the canvas.
  Notebook(document).Pin(u"Deburr", {}).Offset(point.asVector());
  Document loaded(document.Save());
  Canvas canvas(1, 1, c_width, c_height);
  CanvasView view(canvas, 0, loaded.SceneRoot());
  for (const double zoom : {10.0, 0.1}) {
    view.From(c_above, {{0, 1, 2}, {2, 3, 4}});
    // Zoom 10 shows 0.8 by 0.6 units and zoom 0.1 shows 80 by 60. Both keep the canvas's ratio of
    // 4 to 3.
    view.Context().GetCamera().SetFieldOfView(-4 / zoom, 4 / zoom, -3 / zoom, 3 / zoom);
    view.Draw();

    BBox drawn, picked;
    const GRxColor paper = canvas.Target().GetPixel(0, 0);
    // Scans 32 by 32 pixels that reach further right and up than left and down, since the glyph
    // does not stand centred on its point.
    for (std::int32_t x = c_width / 2 - 8; x < c_width / 2 + 24; ++x)
      for (std::int32_t y = c_height / 2 - 24; y < c_height / 2 + 8; ++y) {
        if (canvas.Target().GetPixel(x, y) != paper) drawn.Extend(OlGePoint3d(x, y, 0));
        const NoteFolder* met = Notebook::FolderOf(PickedPath(view, {(x + 0.5) / c_width, 1 - (y + 0.5) / c_height}));
        if (met && met->text == u"Deburr") picked.Extend(OlGePoint3d(x, y, 0));
      }
    // A difference of 15 between the first and last pixel means 16 pixels a side, at both zooms.
    EXPECT_EQ(drawn.max - drawn.min, OlGeVector3d(15, 15, 0)) << zoom;
    // Compares both corners, so the picked area may be neither shifted nor grown by more than a
    // pixel.
    for (const OlGeVector3d& off : {picked.min - drawn.min, picked.max - drawn.max})
      EXPECT_LE(std::max(std::abs(off.x), std::abs(off.y)), 1) << zoom;
  }
}

TEST(NoteGlyph, OfAPlacedPartIsPickedOnItsPictureInPerspective) {
  Document document;
  NBxNoteGlyphNode& glyph = Notebook(document).Pin(u"Deburr", {});
  // Taken out of its group, so that it is drawn through the instances below alone.
  glyph.GetParent()->RemoveChild(&glyph);
  Canvas canvas(1, 1, c_width, c_height);
  // With the eye at z = 20, the first is 80 away and the second 8. A glyph that scaled with
  // distance would differ tenfold between them.
  for (const double z : {-60.0, 12.0, 30.0}) {  // the last is behind the eye
    auto* placed = RSe::New<TGxInstanceNode>(document.Graphics(), OlGeMatrix3d::translation({0, 0, z}), &glyph);
    document.SceneRoot()->AddChild(placed);
    CanvasView view(canvas, 0, document.SceneRoot());
    view.From({0, 0, 1}, {{-4, -3, -1}, {4, 3, 1}}, {0, 1, 0});
    GRxWorldCamera& camera = view.Context().GetCamera();
    // Comes after From, whose camera it replaces; From still sets up the rest of the view.
    camera.SetPositionTargetUpVector({0, 0, 20}, {}, {0, 1, 0});
    camera.SetProjectionType(GRxCamera::Perspective);
    camera.SetDepthLimits(-1, -200);
    view.Draw();
    const auto [x, y] = PlaceOf(camera, {0, 0, z});
    const auto isPicked = [&, left = x, bottom = y](double pixels) {
      return !PickAt(view, {left + pixels / c_width, bottom + pixels / c_height}).empty();
    };
    // The offset is diagonal and either direction will do. In front of the eye one of them has to
    // hit, and behind it neither may.
    EXPECT_EQ(isPicked(12) || isPicked(-12), z < 20) << z;
    EXPECT_FALSE(isPicked(24)) << z;
    // Removed again, so that the next round has just its own instance in the scene.
    document.SceneRoot()->RemoveChild(placed);
  }
}

TEST(NoteGlyph, IsMadeOnceForAFolderAndAttachedForItsLife) {
  // Declared before the document, so it is still alive for calls made while the document is
  // destroyed.
  struct : NBxNoteGlyphNode::Extra {
    void Attach(NBxNoteGlyphNode*, RSeRef<NBxFolder>, bool created) override { log += created ? "new " : "loaded "; }
    void Detach(NBxNoteGlyphNode*, RSeRef<NBxFolder>) override { log += "gone "; }
    std::string log;
  } hook;
  Document document;
  auto* notebook = RSe::New<NBxNotebook>(document.Model());
  auto* folder = RSe::New<NBxFolder>(document.Model());
  auto *group = RSe::New<NBxNoteGlyphGroup>(document.Graphics(), notebook),
       *inAnotherWindow = RSe::New<NBxNoteGlyphGroup>(document.Graphics(), notebook);
  // The repeated group makes no second glyph for the same folder, so three calls log "new" twice.
  for (NBxNoteGlyphGroup* each : {group, group, inAnotherWindow}) each->CreateChild(each, folder);
  inAnotherWindow->Destroy(true);
  group->CreateChild(group, folder);
  // The temporary document logs "loaded" when it is read and "gone" when it ends with the
  // statement.
  Document(document.Save()).Save();
  EXPECT_EQ(hook.log, "new new gone loaded gone ");

  NBxNoteGlyphNode* glyph = FindChild<NBxNoteGlyphNode>(*group).GetTarget();
  EXPECT_FALSE(glyph->CanDraw());
  const auto* clone = static_cast<NBxNoteGlyphNode*>(RSeCloneCommander().Copy({glyph}, document.Graphics()).at(0));
  // The copy is not tied to the folder that its source stands for.
  EXPECT_FALSE(clone->GetFolder().HasTarget());
}

}  // namespace
