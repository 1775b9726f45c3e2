/*
 * Checks nodes for imported content: Orla entities, recovered and captured graphics, welds and
 * embedded pictures. Single nodes are questioned through the sheet fixture, while tests of
 * covering and updating compare pixels of a Screen or a PrintedPage. For old versions, StoreAs
 * sets the writer of a class and Reloaded then saves, loads and returns the first such node.
 * Clones, loaded copies and edited originals are held against each other, because they must look
 * alike however they came about.
 */
#include "annotations/imported/KWxOleImageNode.h"
#include "annotations/imported/KWxOrlaEntityNode.h"
#include "annotations/imported/KWxOrlaEntityProxy.h"
#include "annotations/imported/OrlaAttributes.h"
#include "annotations/imported/RecoveredNodes.h"
#include "annotations/imported/SheetGraphicsNodes.h"
#include "app/drawing/Printer.h"
#include "app/drawing/SheetView.h"
#include "app/imported/Embedding.h"
#include "app/imported/ImportedItems.h"
#include "app/model/Document.h"
#include "app/model/Places.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/framework/documents/FWxOleUtil.h"
#include "host/framework/services/IFxFWOlInterop.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxImageProvider.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"
#include "tests/annotations/SheetFixture.h"
#include "tests/annotations/SheetScreen.h"
#include "tests/support/Colors.h"

#include <algorithm>
#include <limits>
#include <memory>

namespace {

using namespace imported;
using Orla = KWxOrlaEntityNode;

// Runs at height 2 from x = 1 to 3, the numbers on which the boxes, picks and heights below rest.
Linework Stroke() { return {.lines = {{P(1, 2), P(3, 2)}}, .color = c_red}; }
// Borrowed from the provider, which may redraw it; tests copy the image when they need it for a
// later comparison.
GRxImage* ImageOf(KWxOleImageNode& node) { return node.GetImageProvider()->GetImage(); }

struct Screen : SheetScreen {
  // Window and shown area both have the ratio 4 to 3, so a unit is about 33 pixels in either
  // direction.
  explicit Screen(const Drawing& drawing) : SheetScreen(drawing, 400, 300) { view.Show({P(0, 0), P(12, 9)}); }
};

class ImportedTest : public SheetTest {
 protected:
  // Kept by the fixture because embedded pictures draw from it; tests change its bars to change
  // the picture.
  BarChart chart{{0.3, 0.8}};
  std::unique_ptr<Drawing> loaded;

  KWxOleImageNode& Picture(double width = 2, double height = 1) {
    // The lower left corner is always (6, 1), so the default picture covers (6, 1) to (8, 2).
    return Embed(drawing.SheetNode(), chart, {P(6, 1), P(6 + width, 1 + height)});
  }
  Orla& Entity(Orla::EOrlaNodeType type) {
    auto* node = New<Orla>(RSeRef<RSeIDed>(New<OrlaEntity>(Inserts{u"2A", Stroke()})), type);
    drawing.SheetNode().AddChild(node);
    return *node;
  }

  template <class Node>
  Node& Reloaded() {
    // Replaces the former loaded drawing, so a node returned earlier must not be used after the
    // next call.
    loaded = std::make_unique<Drawing>(drawing.Save());
    return *RSeRef<Node>(FindChild<Node>(loaded->SheetNode())).GetTarget();
  }
  template <class T, class Write>
  void StoreAs(std::uint16_t version, Write write) {
    RSeMetaType* type = RSeMeta<T>::Get();
    // Only the own part of T is left to write, which may put out less for older versions. The
    // writer is copied, since it runs at the next save.
    drawing.Database().StoreAs(type, version, [type, write](const void* object, RSeStream& stream) {
      type->Parent()->_Save(const_cast<void*>(object), stream);
      write(stream);
    });
  }
};

// --- All together ----------------------------------------------------------------------------------------------------

TEST_F(ImportedTest, EachClassDrawsInItsOwnPasses) {
  KWxOleImageNode& last = Picture();
  last.SetPrintedLast(true);
  // The second value is a mask of the passes in which the node must draw: 0 for none, ~0u for all.
  const std::pair<TGxSceneNode*, std::uint32_t> rows[] = {
      {drawing.Add<OrlaEntity>({u"1", Stroke()}).Node(), PrintEmblems},
      {&Entity(Orla::InModel), PrintEmblems},
      {&Entity(Orla::None), 0},
      {drawing.Add<Underlay>({Stroke()}).Node(), PrintStructureNodes},
      {drawing.Add<Sketch3d>({Stroke()}).Node(), PrintStructureNodes},
      {drawing.Add<Weld>({P(0, 0), P(1, 0)}).Node(), PrintStructureNodes},
      {drawing.Add<Captured>(Stroke()).Node(), ~0u},
      {&Picture(), PrintPass4 | PrintImages1},
      {&last, PrintPass4 | PrintImages2}};
  for (const auto& [node, passes] : rows)
    for (std::uint32_t pass = 1; pass <= PrintImages2; pass *= 2) {
      OnlyPass(pass);
      EXPECT_EQ(!Render(*node).empty(), (passes & pass) != 0) << typeid(*node).name() << " in " << pass;
      // Drawing must leave the pass flags as it found them; otherwise the nodes that follow would
      // be drawn in the wrong pass.
      EXPECT_EQ(graphics.IsDrawingPrintPass(PrintPass4), pass == PrintPass4);
    }
  // With both image passes on, the picture to be printed last is left out, though its own pass is
  // among them.
  OnlyPass(PrintImages1 | PrintImages2);
  EXPECT_TRUE(Render(last).empty());
}

TEST_F(ImportedTest, LinesCoverFillsAndFillsCoverOrlaContentInEveryOrder) {
  Linework wide{.lines = {{P(1, 4), P(9, 4)}}, .color = c_red, .width = 0.3};
  // Starts sorted, as next_permutation needs in order to reach all six orders of adding.
  int order[] = {0, 1, 2};
  do {
    Drawing layered;
    for (const int kind : order)
      if (kind == 0) layered.Add<OrlaEntity>({u"1", wide});
      else if (kind == 1) layered.Add<sheet::RegionFill>({{{4, 2}, {8, 2}, {8, 6}, {4, 6}}, c_green});
      else layered.Add<Captured>({.lines = {{P(7, 1), P(7, 7)}}, .width = 0.3});
    Screen screen(layered);
    screen.Frame();
    // The red line runs along y = 4, the square covers x from 4 to 8, and the black line stands at
    // x = 7. So (2, 4) has only red, (5, 4) red below green, and (7, 4) all three.
    EXPECT_EQ(screen.ColorAt(P(2, 4)), c_red);
    EXPECT_EQ(screen.ColorAt(P(5, 4)), c_green);
    EXPECT_EQ(screen.ColorAt(P(7, 4)), c_black);

    PrintedPage page(layered, 25.4);  // a dot to the millimetre
    // A unit is ten dots here and rows count from the top, so y = 4 lies 40 dots above the lower
    // edge.
    const std::int32_t row = page.Dots().Height() - 40;
    EXPECT_EQ(page.Target().GetPixel(20, row), c_red);
    EXPECT_EQ(page.Target().GetPixel(50, row), c_green);
    EXPECT_EQ(page.Target().GetPixel(70, row), c_black);
  } while (std::next_permutation(std::begin(order), std::end(order)));
}

TEST_F(ImportedTest, EveryEditShowsInTheNextFrameAsItDoesAfterLoading) {
  Linework lettered = Stroke();
  lettered.texts.push_back({u"Orla", P(1, 3)});
  auto& entity = drawing.Add<OrlaEntity>({u"1", lettered});
  auto& underlay = drawing.Add<Underlay>({lettered, At(0, 3)});
  auto& sketch = drawing.Add<Sketch3d>({Stroke(), At(4, 3)});
  auto& weld = drawing.Add<Weld>({P(1, 8), P(3, 8)});
  auto& captured = drawing.Add<Captured>({.texts = {{u"Seen", P(8, 8)}}});
  KWxOleImageNode& picture = Picture();
  // The edits build on one another: showing the entity again needs the hiding before it, and the
  // copy loaded at the end of a turn holds all changes so far.
  const std::function<void()> edits[] = {
      [&] { entity.Edit([](Inserts& inserts) { inserts.places.push_back(At(3, 0)); }); },
      [&] { Show(entity, false); },
      [&] { Show(entity, true); },
      [&] { underlay.Edit([](Recovered& moved) { moved.place = At(0, 4); }); },
      [&] { sketch.Edit([](Recovered& moved) { moved.place = At(5, 4); }); },
      [&] { weld.Edit([](Caterpillar& seam) { seam.to.x += 1; }); },
      [&] { captured.Edit([](Linework& stamp) { stamp.color = c_green; }); },
      [&] { chart.bars.push_back(1), UpdateEmbedded(picture); }};
  for (std::size_t i = 0; i < std::size(edits); ++i) {
    // Alternates between retained and direct drawing, so the even edits run with retained
    // graphics.
    preferences.SetUse2DRetained(i % 2 == 0);
    Screen screen(drawing);
    screen.Frame();
    // Taken from the second frame, when whatever the first one kept for reuse is already in play.
    const auto before = screen.Frame();
    edits[i]();
    // The same screen must notice the edit by itself; a loaded copy on a new screen then shows
    // what the right picture is.
    const auto after = screen.Frame();
    EXPECT_TRUE(after != before) << i;
    const Drawing copy(drawing.Save());
    EXPECT_TRUE(Screen(copy).Frame() == after) << i;
  }
}

// --- Orla entities ---------------------------------------------------------------------------------------------------

TEST_F(ImportedTest, LongTextsShowToTheirEndThoughTheirBoxWasAskedForApartFromTheDrawing) {
  Linework lettered;
  lettered.texts.push_back({.text = u"A rather long text", .origin = P(1, 3), .height = 3});
  auto& node = NodeOf<Orla>(drawing.Add<OrlaEntity>({u"1", lettered}));
  const auto itsEnd = [&] {
    Screen screen(drawing);
    // Shows only x from 15 to 30, far from the text's origin at 1. If its box were too short, the
    // end could be missing from this frame.
    screen.view.Show({P(15, 2), P(30, 8)});
    return screen.Frame();
  };
  const auto before = itsEnd();
  TGxSceneContext apart(nullptr);
  for (TGxSceneContext* context : {static_cast<TGxSceneContext*>(nullptr), &apart}) {
    // Drops the known geometry, so the box is worked out anew without any graphics before the next
    // frame is drawn.
    node.Invalidate(false, TGxSceneNode::Geometry);
    node.BoundingBox(context);
    EXPECT_TRUE(itsEnd() == before);
  }
}

TEST_F(ImportedTest, TheCopyOfAnEntityServesTheScreenUntilItIsInvalidated) {
  Orla& node = Entity(Orla::OnSheet);
  Render(node);
  // Added behind the node's back: the copy made by the first Render is still used, so only height
  // 2 appears.
  AddLine(node.GetDisplayList(), 7);
  EXPECT_EQ(HeightsOf(Render(node)), std::vector<double>{2});

  struct : Orla::Extra {
    int updates = 0;
    void UpdateCache(Orla*, std::uint32_t) override { ++updates; }
  } hook;
  node.Invalidate(false, TGxSceneNode::Appearance);
  EXPECT_EQ(hook.updates, 0);
  EXPECT_EQ(HeightsOf(Render(node)), (std::vector<double>{2, 7}));
  node.Invalidate(false, TGxSceneNode::Geometry);
  EXPECT_EQ(hook.updates, 1);
}

TEST_F(ImportedTest, TheBoxOfAnEntityOnASheetHasItsInsertsButNothingHidden) {
  // The block is drawn at its inserts and not at its own place: (11, 2) to (13, 2) and (1, 7) to
  // (3, 7). This gives the box (1, 2) to (13, 7), and nothing to pick at (2, 2).
  auto& node = NodeOf<Orla>(drawing.Add<OrlaEntity>({u"1", Stroke(), {At(10, 0), At(0, 5)}}));
  // If hidden items counted, this line would raise the top of the box to 99.
  AddLine(node.GetDisplayList(), 99)->PushAttribute(New<TGxVisibilityPrimAttr>(false, 0));
  const BBox box = BoxOf(node);
  EXPECT_EQ(box.min, P(1, 2));
  EXPECT_EQ(box.max, P(13, 7));
  EXPECT_TRUE(IsPicked(node, P(12, 2)));
  EXPECT_FALSE(IsPicked(node, P(2, 2)));
}

TEST_F(ImportedTest, OnlyEntitiesOfAModelFollowPositionOverridesAndAreFoundByTheirIds) {
  // Keeps addresses rather than values and reads them after the loop, so the answer for one node
  // must not be overwritten by that for the next.
  std::vector<const OlGeMatrix3d*> answers;
  for (const auto type : {Orla::InModel, Orla::InModel, Orla::OnSheet}) {
    Orla& node = Entity(type);
    node.SetTransform(At(1, 0));
    // The ids run from 1 to 3 and also serve as the y of each override, which tells the nodes
    // apart.
    node.SetNodeId(static_cast<std::uint32_t>(answers.size() + 1));
    TGxScenePath path, found;
    path.Push(&node);
    drawing.SheetNode().AttachAttribute(New<AMxPositionOverrideAttribute>(path, At(5, node.GetNodeId())));
    TGxSceneContext context(&graphics);
    Enter(context, node);
    answers.push_back(&node.Matrix(&context));
    node.FillNodeScenePath(node.GetNodeId(), found);
    // Only an entity of a model puts itself on the path when asked for its own id.
    EXPECT_EQ(found.Empty(), type == Orla::OnSheet);
  }
  // The node's own shift of 1 is taken off the override: 5 - 1 = 4 in x, while y is the id. The
  // entity on the sheet ignores its override.
  EXPECT_EQ(*answers[0] * P(0, 0), P(4, 1));
  EXPECT_EQ(*answers[1] * P(0, 0), P(4, 2));
  EXPECT_EQ(*answers[2] * P(0, 0), P(0, 0));
}

TEST_F(ImportedTest, AnEntityInAModelHasItsFontsAndItsVisibilityAfterLoading) {
  const auto frameOf = [](Document& document) {
    Canvas canvas(1, 1, 200, 150);
    // Looks at the model slightly from the side instead of straight down.
    CanvasView(canvas, 0, document.SceneRoot()).From({0, -0.2, 1}, BBox(P(0, 0), P(4, 3))).Draw();
    return canvas.Target().Picture().colors;
  };
  Document model;
  const auto empty = frameOf(model);
  auto& entity = AddItem<OrlaEntity>(*model.SceneRoot().GetTarget(), {u"1", {.texts = {{.text = u"A", .height = 1}}}});
  const auto small = frameOf(model);
  entity.Edit([](Inserts& inserts) { inserts.block.texts[0].height = 2; });
  const auto large = frameOf(model);
  // First makes sure that the letter is seen at all and that its height matters; otherwise equal
  // frames below would prove nothing.
  EXPECT_TRUE(small != empty && large != small);
  for (const bool visible : {true, false}) {
    Show(entity, visible);
    Document copy(model.Save());
    // The copy must find its fonts to match the large letter, and its stored visibility to match
    // the empty frame.
    EXPECT_TRUE(frameOf(copy) == (visible ? large : empty));
  }
}

TEST_F(ImportedTest, AnEntityRefusesToBeCloned) { EXPECT_THROW(CloneOf(Entity(Orla::OnSheet)), UTxException); }

TEST_F(ImportedTest, OldEntitiesLoadAndThoseOfModelsGetTheirVisibility) {
  const RSeRef<RSeIDed> entity = Entity(Orla::InModel).Logical();
  for (std::uint16_t version = 0; version < 5; ++version) {
    // Version 0 has no own part, versions from 1 begin with the entity, and those from 3 add the
    // node type, where 2 means InModel. Without a type the entity counts as one on a sheet and
    // gets no visibility attribute.
    StoreAs<Orla>(version, [=](RSeStream& stream) {
      if (version >= 1) stream.Write(entity);
      if (version >= 3) stream.Write(std::int32_t{2});
    });
    Orla& old = Reloaded<Orla>();
    EXPECT_EQ(old.Logical().HasTarget(), version >= 1);
    EXPECT_EQ(old.GetOrlaNodeType(), version >= 3 ? Orla::InModel : Orla::OnSheet);
    EXPECT_EQ(FindAttr<KWxOrlaNodeVisAttribute>(old) != nullptr, version >= 3);
  }
}

TEST_F(ImportedTest, OldProxiesGetTheirFirstFlag) {
  Entity(Orla::OnSheet);
  for (std::uint16_t version = 0; version < 3; ++version) {
    // Version 1 adds the id and version 2 the flags. The 6 contains bit 4, which must therefore be
    // found in version 2 only, while the default flag is on in all three.
    StoreAs<KWxOrlaEntityProxy>(version, [=](RSeStream& stream) {
      if (version >= 1) stream.Write(WString(u"7F"));
      if (version >= 2) stream.Write(std::uint32_t{6});
    });
    const auto proxy = Reloaded<Orla>().GetDisplayList()->GetItem(0)->GetModelProxy();
    const auto& old = dynamic_cast<KWxOrlaEntityProxy&>(*proxy);
    EXPECT_EQ(old == KWxOrlaEntityProxy(u"7F"), version >= 1);
    EXPECT_TRUE(old.IsFlagOn(KWxOrlaEntityProxy::Default));
    EXPECT_EQ(old.IsFlagOn(KWxOrlaEntityProxy::ENodeFlag{4}), version == 2);
  }
}

// --- Welds, captured and recovered graphics --------------------------------------------------------------------------

TEST_F(ImportedTest, AHiddenWeldKeepsOnlyItsBoxAlsoWhenClonedOrLoaded) {
  auto& node = NodeOf<DLxAnnoWeldInstanceNode>(drawing.Add<Weld>({P(1, 1), P(2, 1), 0.5}));
  EXPECT_TRUE(IsPicked(node, P(1.25, 1)));
  node.SetVisibility(false);
  // The clone is made after hiding, and so is the save, so all three start from a hidden weld.
  for (DLxAnnoWeldInstanceNode* hidden : {&node, &Reloaded<DLxAnnoWeldInstanceNode>(), &CloneOf(node)}) {
    EXPECT_TRUE(Render(*hidden).empty());
    EXPECT_FALSE(IsPicked(*hidden, P(1.25, 1)));
    // A context is needed to get the box, which spans the seam of length 1; without one it has no
    // extent.
    EXPECT_GT(BoxOf(*hidden).Diagonal(), 1);
    EXPECT_EQ(hidden->BoundingBox(nullptr).Diagonal(), 0);
  }
}

TEST_F(ImportedTest, AWeldEndsWithItsSeam) {
  constexpr double c_width = 0.5;
  // The lengths are no neat multiples of the width alone. For 1.1 the seam ends at x = 2.1, and
  // the box must end between 1.85 and that, give or take a tiny rounding error.
  for (const double length : {0.5, 1.1, 2.24, 3.0}) {
    auto& node = NodeOf<DLxAnnoWeldInstanceNode>(drawing.Add<Weld>({P(1, 1), P(1 + length, 1), c_width}));
    const double end = BoxOf(node).max.x;
    EXPECT_LT(end, 1 + length + 1e-6);
    EXPECT_GT(end, 1 + length - c_width / 2);
  }
}

// Notes the hooks in the order in which they are called, one word for each.
template <class Node, class Model>
struct Diary : Node::Extra {
  std::string calls;
  void SetSelector(Node*) override { calls += "selector "; }
  void OnInitialize(Node*, RSeRef<RSeIDed>) override { calls += "initialize "; }
  void AddToScene(Node*, RSeRef<Model>) override { calls += "add "; }
};

TEST_F(ImportedTest, ClonesReachTheirHooksEachInItsOwnWay) {
  auto& underlay = NodeOf<DLxRecoveredOrlaUnderlayNode>(drawing.Add<Underlay>({Stroke(), At(3, 4)}));
  auto& sketch = NodeOf<DLxRecovered3dSketchNode>(drawing.Add<Sketch3d>({Stroke()}));
  auto& captured = NodeOf<DLxCapturedGraphicsNode>(drawing.Add<Captured>(Stroke()));
  // Made after the nodes, so the diaries hold only what cloning calls.
  Diary<DLxRecoveredOrlaUnderlayNode, RSeIDed> ofUnderlays;
  Diary<DLxRecovered3dSketchNode, DLxRecovered3dSketchInstance> ofSketches;
  Diary<DLxCapturedGraphicsNode, RSeIDed> ofCaptured;
  EXPECT_EQ(CloneOf(underlay).Matrix(nullptr) * P(0, 0), P(3, 4));
  CloneOf(sketch);
  CloneOf(captured);
  // Underlays and sketches are added to the scene before they are initialised; captured graphics
  // only get their selector.
  EXPECT_EQ(ofUnderlays.calls, "add initialize ");
  EXPECT_EQ(ofSketches.calls, "add initialize ");
  EXPECT_EQ(ofCaptured.calls, "selector ");
}

// --- Embedded objects ------------------------------------------------------------------------------------------------

TEST_F(ImportedTest, AnObjectDrawsItselfInItsOwnDocumentUntilItIsDisconnected) {
  KWxOleImageNode& node = Picture(10, 5);
  // A copy, because the provider's image changes when it is redrawn below.
  const GRxImage first = *ImageOf(node);
  // Fits 10 by 5 centimetres at 100 pixels to the inch, cut to whole pixels: 10 / 2.54 * 100 =
  // 393.7 and 5 / 2.54 * 100 = 196.9.
  EXPECT_EQ(first.GetWidth(), 393);
  EXPECT_EQ(first.GetHeight(), 196);
  // Thousandths of a unit as left, top, right, bottom: x from 6 to 16 and y from 6 down to 1, so
  // top is the larger number.
  EXPECT_EQ(node.GetCntrItem()->Position(), CRect(6000, 6000, 16000, 1000));

  BarChart otherChart({1});
  Drawing other;
  // Both drawings give their object the same id, so the id alone cannot tell which chart to draw.
  // The redraw below must still show the first.
  EXPECT_EQ(Embed(other.SheetNode(), otherChart, {P(0, 0), P(10, 5)}).GetItemId(), node.GetItemId());
  // The comma redraws first and then returns a copy of the new image.
  const auto redrawn = [&] { return node.GetImageProvider()->Invalidate(true), *ImageOf(node); };
  EXPECT_TRUE(redrawn() == first);
  chart.bars.pop_back();
  EXPECT_FALSE(redrawn() == first);
  Disconnect(node);
  // The chart has lost a bar, but a disconnected object no longer asks it and shows the picture
  // from before that change. A clone does so too.
  EXPECT_TRUE(redrawn() == first);
  EXPECT_TRUE(*ImageOf(CloneOf(node)) == first);
  // Once disconnected, the stored picture is all there is; emptying it leaves no valid image.
  node.GetCntrItem()->SetPicture({});
  EXPECT_FALSE(redrawn().IsValid());
}

TEST_F(ImportedTest, AnAbsurdSizeGivesNoImage) {
  KWxOleImageNode& node = Picture();
  // Covers nothing, negative, too large, far beyond whole numbers, and not a number, which fails
  // every comparison with a limit.
  for (const double side : {0.0, -1.0, 400.0, 1e300, std::numeric_limits<double>::quiet_NaN()}) {
    node.SetWidth(side);
    node.SetHeight(side);
    // Asked of a loaded node, which has no image left over from the size it had before.
    EXPECT_EQ(ImageOf(Reloaded<KWxOleImageNode>()), nullptr) << side;
  }
}

TEST_F(ImportedTest, OldPicturesLoad) {
  const GRxImage opaque = *ImageOf(Picture());
  for (const std::uint16_t version : {0, 1}) {
    StoreAs<KWxOleImageNode>(version, [=](RSeStream& stream) {
      stream.Write(std::uint32_t{1});
      // Version 0 ends before the flag and loads as mode 0; the true in version 1 becomes mode 1,
      // so the mode equals the version. Only the image in mode 1 differs from the opaque one.
      if (version == 1) stream.Write(true);
    });
    auto& old = Reloaded<KWxOleImageNode>();
    EXPECT_EQ(old.GetTransparencyMode(), version);
    EXPECT_EQ(*ImageOf(old) == opaque, version == 0);
  }
}

TEST_F(ImportedTest, APictureIsNamedToExportersPickedWhileValidAndReportsItsEnd) {
  KWxOleImageNode& node = Picture();
  WString name;
  target.onContext = [&](GRxLogicalContext& context) { name = context.GetName(); };
  Render(node);
  // The function refers to the local name, so it is taken off as soon as the name is known.
  target.onContext = nullptr;
  EXPECT_EQ(name, u"Embedding 1");
  EXPECT_EQ(target.Find("UnApplyLogicalContext").size(), 1u);
  EXPECT_TRUE(IsPicked(node, P(7, 1.5)));

  // Without its item the node stays on the sheet but is neither drawn nor picked, even at a place
  // inside its frame.
  delete node.GetCntrItem();
  EXPECT_TRUE(Render(node).empty());
  EXPECT_FALSE(IsPicked(node, P(7, 1.5)));

  // Stands in for the service that is told about the end of a node, under the interface's own id.
  // It has to exist before Destroy, which must report exactly once.
  struct Interop : IFxFWOlInterop, RSeStaticInterface {
    using RSeStaticInterface::RSeStaticInterface;
    int ended = 0;
    void OnDestroy(TGxSceneNode*) override { ++ended; }
  } interop(UTxGuidForIFxFWOlInterop);
  node.Destroy(false);
  EXPECT_EQ(interop.ended, 1);
}

}  // namespace
