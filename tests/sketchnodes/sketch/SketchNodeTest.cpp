// What the nodes ask of their hooks, and when.
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/services/IFxPreventPaintingUtil.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "sketchnodes/sketch/DimensionItems.h"
#include "sketchnodes/sketch/S3xSketch3dNode.h"
#include "sketchnodes/sketch/SCxImageNode.h"
#include "sketchnodes/sketch/SketchProxies.h"
#include "tests/sketchnodes/sketch/SketchFixture.h"
#include "tests/support/CallLog.h"

namespace {

using N = SCxSketchNode;

// Writes down each call a node makes on its hook as one word; Take returns the words in order and
// clears them. No test hands a hook to a node: one that exists is asked, so a test that needs
// other behaviour simply makes its own.
template <class Node>
struct SketchHook : Node::Extra, CallLog {
  void UpdateSketchCache(Node* node, RSeRef<RSeIDed>) override { Note("cache"), node->SetVisibilityCache(true); }
  void OnInitialize(Node*, RSeRef<RSeIDed>) override { Note("init"); }
  void OnTerminate(Node*, RSeRef<RSeIDed>) override { Note("end"); }
  void BuildDisplayList(Node*, TGxGraphicsContext*) override { Note("build"); }
  void SetSelector(Node*) override { Note("selector"); }
};

struct PlanarHook : SketchHook<N> {
  void SetMatrix(N*) override { Note("matrix"); }
  void UpdateNodes(N*) override { Note("update"); }
  void SetUpTextStyleManager(N*, RSeRef<RDxPlanarSketch>) override { Note("styles"); }
};

class SketchNodeTest : public SettingsTest {
 protected:
  template <class T, class... A>
  T& New(A&&... arguments) {
    return *RSe::New<T>(document.Graphics(), std::forward<A>(arguments)...);
  }

  // The hooks stand before the document, so they are destroyed after it and still exist when its
  // nodes go.
  PlanarHook hook;
  SketchHook<S3xSketch3dNode> hook3;
  Document document;
};

TEST_F(SketchNodeTest, ConstructionAsksTheHookInOrder) {
  const auto visibility = [](TGxSceneNode& node) {
    const auto attribute = FindAttr<KWxUserVisibilityAttr>(node);
    return std::pair(attribute->IsVisible(), attribute->GetPriority().value);
  };
  // Without a sketch the node asks for neither cache nor build, gives the identity as its matrix
  // without asking the hook, and is hidden at priority 1; with a sketch it is visible at priority
  // -1.
  N& empty = New<N>(RSeRef<RDxPlanarSketch>());
  EXPECT_EQ(empty.Matrix(nullptr), OlGeMatrix3d::kIdentity);
  EXPECT_EQ(hook.Take(), "init styles");
  EXPECT_EQ(visibility(empty), std::pair(false, 1));
  // The second question takes all other flags at once, so it shows that nothing else is set.
  EXPECT_TRUE(empty.IsFlagOn(N::WasToldToRebuild) && !empty.IsFlagOn(~N::WasToldToRebuild));

  N& node = New<N>(&New<RDxPlanarSketch>());
  node.Matrix(nullptr);
  EXPECT_EQ(hook.Take(), "init cache styles build matrix");
  EXPECT_EQ(visibility(node), std::pair(true, -1));

  EXPECT_EQ(visibility(New<S3xSketch3dNode>(RSeRef<RDxSketch3d>())), std::pair(false, 1));
  EXPECT_EQ(hook3.Take(), "init");
  EXPECT_EQ(visibility(New<S3xSketch3dNode>(&New<RDxSketch3d>())), std::pair(true, -1));
  EXPECT_EQ(hook3.Take(), "init cache build");
}

TEST_F(SketchNodeTest, TheFlagsDecideBetweenNothingUpdateAndRebuild) {
  const auto update = [](N& n) { n.SetIncrementalUpdate(true), n.Invalidate(false, N::Geometry); };
  // Each case prepares a fresh node, asks for a rebuild with or without force, and names the
  // expected calls and the flags that remain beside IsUpToDate. Force turns a pending update into
  // a full build, but does nothing to a node that is up to date. After SetIncrementalUpdate(false)
  // an update is not made, and WantsRebuild stays set.
  const struct {
    const char* what;
    std::function<void(N&)> prepare;
    bool force;
    const char* calls;
    std::uint32_t flagsLeft;
  } cases[] = {
      {"being up to date wins over force", [](N&) {}, true, "", 0},
      {"a mere change", [](N& n) { n.Invalidate(true, N::ConstructionSurfaces); }, false, "", 0},
      {"forced", [](N& n) { n.Invalidate(false, N::Color); }, true, "build", 0},
      {"told to rebuild", [](N& n) { n.Invalidate(true, N::Rebuild); }, false, "build", 0},
      {"an update", update, false, "update", 0},
      {"force wins over an update", update, true, "build", 0},
      {"a wanted rebuild blocks updates", [&](N& n) { n.SetIncrementalUpdate(false), update(n); }, false, "",
       N::WantsRebuild},
      {"the same sketch", [](N& n) { n.SetSketch(n.GetSketch()); }, false, "", 0},
      {"another sketch", [&](N& n) { update(n), n.SetSketch(&New<RDxPlanarSketch>()); }, false, "end init build", 0},
      {"no sketch", [](N& n) { n.SetSkipOnCreationFlag(true), n.SetSketch({}); }, false, "end build",
       N::SkipsOnCreation},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    N& node = New<N>(&New<RDxPlanarSketch>());
    // Survives just when the node was up to date before the request, whatever the hook was asked.
    const RSeRef<TGxDisplayList> optimized = &New<TGxDisplayList>();
    node.SetOptimizedDL(optimized);
    hook.Take();
    one.prepare(node);
    const bool wasUpToDate = node.IsFlagOn(N::IsUpToDate);
    node.RebuildDisplayListIfNecessary(one.force, nullptr);
    EXPECT_EQ(hook.Take(), one.calls);
    // Tests each bit up to ForCachedScenes, so that a flag set or left behind unexpectedly shows
    // up too.
    for (std::uint32_t flag = 1; flag <= N::ForCachedScenes; flag <<= 1)
      EXPECT_EQ(node.IsFlagOn(flag), bool((one.flagsLeft | N::IsUpToDate) & flag)) << flag;
    EXPECT_EQ(optimized.HasTarget(), wasUpToDate);
  }
}

TEST_F(SketchNodeTest, TheHookMayAskForTheBoxAndFail) {
  struct Hook : N::Extra {
    void BuildDisplayList(N* node, TGxGraphicsContext*) override { Fill(*node); }
    void UpdateNodes(N* node) override { Fill(*node); }
    void Fill(N& node) {
      // Ends the recursion if the node asks its hook again from within a fill, so that this would
      // show as a wrong count and not as an overflowing stack.
      if (++calls >= 9) return;
      node.Invalidate(false, N::Geometry);  // views that hear of it may ask at once
      node.BoundingBox(nullptr);
      if (std::exchange(fails, false)) throw 0;
    }
    int calls = 0;
    bool fails = false;
  } asking;
  N& node = New<N>(&New<RDxPlanarSketch>());
  for (const bool isUpdate : {false, true}) {
    node.SetIncrementalUpdate(isUpdate);
    node.Invalidate(false, isUpdate ? N::Geometry : N::Rebuild);
    asking.calls = 0;
    asking.fails = true;
    EXPECT_THROW(node.BoundingBox(nullptr), int);
    node.BoundingBox(nullptr);
    node.BoundingBox(nullptr);
    // The first request reaches the hook and throws, the second asks again because a failed fill
    // doesn't count, and the third finds the node filled: 2 calls. The requests made inside the
    // fill add none.
    EXPECT_EQ(asking.calls, 2);
  }
}

TEST_F(SketchNodeTest, TheHookMayTellViewsWhileItFills) {
  using Edit = std::function<void(N&)>;
  struct : PlanarHook {
    void BuildDisplayList(N* node, TGxGraphicsContext*) override { Note("build"), meanwhile(*node); }
    void UpdateNodes(N* node) override { Note("update"), meanwhile(*node); }
    Edit meanwhile;
  } telling;
  const Edit nothing = [](N&) {};
  const Edit rebuild = [](N& n) { n.Invalidate(true, N::Rebuild); };
  const Edit update = [](N& n) { n.SetIncrementalUpdate(true), n.Invalidate(false, N::Geometry); };
  const Edit noUpdateWillDo = [&](N& n) { n.SetIncrementalUpdate(false), rebuild(n); };
  // A full build answers whatever is said during it, so it is not repeated. An update answers a
  // plain change, but when updates are ruled out during it a build must follow; the same words
  // spoken in that build don't cause another.
  const struct {
    const char* what;
    Edit edit, meanwhile;
    const char* calls;
  } cases[] = {
      {"built, and says so", rebuild, rebuild, "build"},
      {"built, and speaks of an update", rebuild, update, "build"},
      {"built, and asks for all of it", rebuild, noUpdateWillDo, "build"},
      {"updated, and says so", update, update, "update"},
      {"updated in vain", update, noUpdateWillDo, "update build"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    // The hook may run while the node is made, and calling an empty function would throw.
    telling.meanwhile = nothing;
    N& node = New<N>(&New<RDxPlanarSketch>());
    const auto callsAfter = [&](const Edit& edit) {
      telling.Take();
      edit(node);
      // Looks three times, so that a request left unanswered or answered twice shows up in the
      // log.
      for (int look = 0; look < 3; ++look) node.BoundingBox(nullptr);
      return telling.Take();
    };
    // Afterwards an ordinary change must be heard as usual: an update when allowed, a build when
    // not. Nothing said during the fill may linger.
    for (const auto& [next, calls] : {std::pair(update, "update"), std::pair(noUpdateWillDo, "build")}) {
      telling.meanwhile = one.meanwhile;
      EXPECT_EQ(callsAfter(one.edit), one.calls);
      telling.meanwhile = nothing;
      EXPECT_EQ(callsAfter(next), calls);
    }
  }
}

TEST_F(SketchNodeTest, TheHookMayAskForUpdatesOnceItHasBuiltAll) {
  struct : PlanarHook {
    // The permission given in the build outlasts it, so the next change of geometry needs only an
    // update.
    void BuildDisplayList(N* node, TGxGraphicsContext*) override { Note("build"), node->SetIncrementalUpdate(true); }
  } updating;
  N& node = New<N>(&New<RDxPlanarSketch>());
  updating.Take();
  node.Invalidate(false, N::Geometry);
  node.BoundingBox(nullptr);
  EXPECT_EQ(updating.Take(), "update");
}

TEST_F(SketchNodeTest, ARebuildEmptiesEveryMapAndWhatItNames) {
  N& node = New<N>(&New<RDxPlanarSketch>());
  const RSeRef<RDxPoint2> point = &New<RDxPoint2>();
  const RSeRef<RDxSpline2> spline = &New<RDxSpline2>();
  const auto item = [&] { return N::Item(TGxDisplayListBuilder::GenItemLine(node.GetDisplayList(), {}, {1, 0, 0})); };
  // geometry, box and dot lie in the node's own list, while freedom lies in a list apart and
  // handle is a child node. Emptying the display list alone would therefore leave the last two
  // behind.
  const N::Item geometry = item(), box = item(), dot = item(), freedom = &New<TGxDisplayList>();
  New<TGxDisplayList>().Add(freedom);
  const RSeRef<TGxDisplayListNode> handle = &New<TGxDisplayListNode>();
  node.AddChild(handle);
  node.GeomMapSet(point, geometry);
  node.BoxMapSet(point, box);
  node.CoincidentDotMapSet(point, dot);
  node.DOFMapSet(point, freedom);
  node.HandleMapSet(point, spline, handle);
  // LookUp finds what GeomMapSet stored and LookUpGeometry what BoxMapSet stored, so one point can
  // stand in both maps with different items.
  const auto lookUps = [&] {
    return std::vector<RSeRef<RSeIDed>>{node.LookUp(RSeRef<RDxGeometry2>(point)), node.LookUpGeometry(point),
                                        node.LookUpCoincidentDot(point), node.LookUpDOF(point),
                                        node.LookUpHandle(point, spline)};
  };
  const std::vector<RSeRef<RSeIDed>> named{geometry, box, dot, freedom, handle};
  EXPECT_EQ(lookUps(), named);
  // A handle is kept under both its keys; the right point with another spline finds nothing.
  EXPECT_FALSE(node.LookUpHandle(point, &New<RDxSpline2>()).HasTarget());

  RSeRef<TGxDisplayList> constraints;
  box->SetId(N::c_constraintListId);
  EXPECT_FALSE(node.GetConstraintsDL(constraints));  // it is no list

  hook.Take();
  node.Invalidate(false, N::Rebuild);
  // Select first brings the list up to date and only then has the selector set.
  node.Select(nullptr);
  EXPECT_EQ(hook.Take(), "build selector");
  EXPECT_EQ(lookUps(), std::vector<RSeRef<RSeIDed>>(5));
  for (const RSeRef<RSeIDed>& object : named) EXPECT_TRUE(object.IsTargetDeleted());
  EXPECT_TRUE(node.GetChildren().empty());
}

TEST_F(SketchNodeTest, InSpaceOnlyARebuildBuildsAndAtOnce) {
  auto& node = New<S3xSketch3dNode>(&New<RDxSketch3d>());
  hook3.Take();
  // Neither a change of surfaces nor the same sketch again leads to a build, even when Select
  // follows.
  node.Invalidate(false, N::ConstructionSurfaces);
  node.SetSketch(node.GetSketch3d());
  node.Select(nullptr);
  EXPECT_EQ(hook3.Take(), "selector");
  // Another sketch is built at once: nothing asks the node in between.
  node.SetSketch(&New<RDxSketch3d>());
  EXPECT_EQ(hook3.Take(), "end init build");

  TGxNodeVisitFilter filter;
  EXPECT_TRUE(node.PassesVisitFilter(nullptr) && node.PassesVisitFilter(&filter));
  filter.SetFilterFlag(TGxNodeVisitFilter::Sketches, true);
  EXPECT_FALSE(node.PassesVisitFilter(&filter));
}

TEST_F(SketchNodeTest, ADimensionAsksItsOwnHookAtEachDrawUntilItIsValid) {
  struct : KWxRadialDimensionItem::Extra, CallLog {
    void BuildDisplayList(KWxRadialDimensionItem*, TGxGraphicsContext*) override { Note("build"); }
  } radial;
  auto& radius = New<KWxRadialDimensionItem>(&New<RDxRadius2>());
  TGxGraphicsContext view;
  // Without a view the hook isn't asked, and the hook for radii isn't asked about a diameter
  // either.
  radius.Draw(nullptr, nullptr);
  New<KWxDiameterDimensionItem>(&New<RDxDiameter2>()).Draw(&view, nullptr);
  EXPECT_EQ(radial.Take(), "");
  radius.Draw(&view, nullptr);
  radius.Draw(&view, nullptr);
  // The hook doesn't mark the item valid, so each draw asks anew until the test does.
  radius.SetValid();
  radius.Draw(&view, nullptr);
  EXPECT_EQ(radial.Take(), "build build");
  EXPECT_EQ(radius.GetMask(), 1);
}

// A hook may need the view for which it lays out a dimension.
TEST_F(SketchNodeTest, SavingAsksForNothingButTheVisibilityAndTheMatrix) {
  struct : KWxRadialDimensionItem::Extra, CallLog {
    void BuildDisplayList(KWxRadialDimensionItem*, TGxGraphicsContext*) override { Note("build"); }
  } radial;
  const auto show = [&](SketchNodeBase& node) {
    document.SceneRoot()->AddChild(&node);
    TGxDisplayList& constraints = New<TGxDisplayList>();
    node.GetDisplayList()->Add(&constraints, N::c_constraintListId);
    constraints.Add(&New<KWxRadialDimensionItem>(&New<RDxRadius2>()));
  };
  N& node = New<N>(&New<RDxPlanarSketch>());
  show(node);
  show(New<S3xSketch3dNode>(&New<RDxSketch3d>()));
  // Leaves a rebuild pending, which saving must not carry out.
  node.Invalidate(false, N::Rebuild);
  hook.Take(), hook3.Take();
  document.Save();
  EXPECT_EQ(hook.Take() + ", " + hook3.Take() + ", " + radial.Take(), "cache, cache, ");
}

TEST_F(SketchNodeTest, BindingLoadsTheModelOnceButNeverAText) {
  int loads = 0;
  const auto unloaded = [&](RSeIDed& model) {
    return RSeRefBase::Unloaded([&] { return ++loads, &model; }, document.Graphics());
  };
  KWxStringProxy text(RSeRef<RDxString>(unloaded(New<RDxString>())));
  text.Bind();
  EXPECT_EQ(loads, 0);
  KWxPoint2ModelProxy point(RSeRef<RDxGeometry2>(unloaded(New<RDxPoint2>())));
  point.Bind();
  point.Bind();
  EXPECT_EQ(loads, 1);

  KWxGeoConstraintModelProxy glyph({}, {}, {}, {}, 0);
  // Starts at scale 2, so that a call that returns false and yet writes an identity would be
  // noticed.
  OlGeMatrix3d untouched = OlGeMatrix3d::scaling(2);
  EXPECT_TRUE(glyph.BoundingBox().IsEmpty());
  EXPECT_FALSE(glyph.GetNetXform(untouched));
  EXPECT_EQ(untouched.scale(), 2);
}

TEST_F(SketchNodeTest, APictureWithoutASourceIsPickedButNotDrawn) {
  struct : SCxImageNode::Extra, CallLog, IFxPreventPaintingUtil {
    void OnInitialize(SCxImageNode*, RSeRef<RSeIDed>) override { Note("init"); }
    void Select(SCxImageNode*, TGxSelectionContextBase*) override { Note("select"); }
    void SetCntrItem(SCxImageNode*, std::uint32_t) override { Note("item"); }
    void Render(SCxImageNode*, TGxRenderContext*) override { Note("render"); }
    void BuildDisplayList(SCxImageNode*, TGxGraphicsContext*) override { Note("build"); }
    void HoldPainting() override { Note("hold"); }
    void ReleasePainting() override { Note("release"); }
  } pictures;
  auto& node = New<SCxImageNode>(&New<RDxPlanarSketch>(), &New<RDxPicture>());
  TGxGraphicsContext view;
  TGxRenderContext context(&view);
  node.Render(&context);
  node.Select(nullptr);
  node.Invalidate(false, N::Appearance);
  // With neither an item nor a file behind it the picture skips Render and still passes on Select.
  EXPECT_EQ(pictures.Take(), "init select");

  // Item 7 is one source and, after the 0, the image file another; each lets one draw through, and
  // NoSketchImages stops the third.
  node.SetCntrItem(7);
  node.Render(&context);
  node.SetCntrItem(0);
  node.IsImageFile(true);
  node.Render(&context);
  view.SetRenderStyle(TGxRenderStyle::NoSketchImages, true);
  node.Render(&context);
  node.Invalidate(false, N::Rebuild);
  EXPECT_EQ(pictures.Take(), "item render item render build");

  // Registered only around saving and loading, and taken out before pictures goes. The item of the
  // loaded node is set between hold and release.
  UTxIFxInterface::Get()->Set(UTxGuidForIFxPreventPaintingUtil, &pictures);
  const Document loaded(document.Save());
  UTxIFxInterface::Get()->Set(UTxGuidForIFxPreventPaintingUtil, nullptr);
  EXPECT_EQ(pictures.Take(), "init hold item release");
}

}  // namespace
