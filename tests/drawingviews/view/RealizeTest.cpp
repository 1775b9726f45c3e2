/*
 * Drives RealizeNode of one view with a shared context and checks the two places where results
 * land: the calls recorded by the render target, and the flags, colours, indices and hash left in
 * the context. A test sets up hook and bodyHook, picks a body by index or a mode by flag, and then
 * calls Realize, which sets the action and runs the view. Since the context belongs to the
 * fixture, indices and flags set for one call still hold for the next call in the same test.
 * Bodies whose realization matters report back through a callback that runs in the middle of the
 * view's work.
 */
#include "framework/nodes/TGxPersistentImage.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "tests/drawingviews/ViewFixture.h"

namespace {

// A body that notes how it is realized.
struct WatchedBody : TGxSceneNode {
  // Has to be set before the body is realized, because calling an empty std::function throws.
  std::function<void(TGxRealizationContext&)> onRealize;
  BBox BoundingBox(TGxSceneContext*) override { return {{}, {1, 1, 1}}; }
  ENodeType NodeType() const override { return Body; }
  void RealizeNode(TGxRealizationContext* context) override { onRealize(*context); }
};

class ViewRealization : public ViewTest {
 protected:
  Realization context{&render};

  // Sets the action on each call, so a test that has used another action falls back to Realize
  // when it passes none.
  void Realize(Realization::ERealizeAction action = Realization::Realize) {
    context.SetRealizeAction(action);
    Balanced([&] { view.RealizeNode(&context); });
    // The view may work with a render context of its own in between, but has to leave the caller's
    // in place.
    EXPECT_EQ(context.GetRenderContext(), &render);
  }
};

TEST_F(ViewRealization, AsAWholeAnnouncesItsCameraAndDrawsNoBody) {
  Add(Box());
  Add(Box(), {}, DLxViewEnums::ReferenceBody);
  Realize();
  ASSERT_EQ(target.Find("PushbackRenderCameraState").size(), 1u);
  EXPECT_EQ(target.Find("PopRenderCameraState").size(), 1u);
  const std::int32_t list = context.GetRenderList();
  ASSERT_GT(list, 0);
  // Dropping the calls made while recording leaves just those of the replayed list for Passes to
  // judge.
  target.calls.clear();
  target.DrawList(list);
  EXPECT_EQ(Passes(), "");
}

TEST_F(ViewRealization, OfABodyDrawsHiddenViewsWhereTheirRetainedScenesStandForThem) {
  WatchedBody body;
  Add(body);
  Line(1);
  hook.isRaster = false;
  std::size_t lines = 0;
  // Runs while the view is in the midst of realizing body 0. It hides the view, renders it, shows
  // it again and counts the lines, so the single Line(1) gives 1 if the hidden view drew and 0 if
  // it did not.
  body.onRealize = [&](Realization&) {
    view.SetVisibility(false);
    view.OnRender(&render, graphics.GetPrimAttrCtx());
    view.SetVisibility(true);
    lines = Drawn().size();
  };
  context.SetIndex(0);
  for (const bool stands : {false, true}) {
    context.SetFlag(Realization::RetainedSceneStandsForView, stands);
    Realize();
    EXPECT_EQ(lines, stands ? 1u : 0u);
  }
}

TEST_F(ViewRealization, CopiesTheViewIntoTheContext) {
  // Three model bodies, one for each pairing of the last two arguments that matters. The second
  // one differs from the first only in the last argument, which shows its effect once the view is
  // shaded.
  for (const auto& [occludes, unlessShaded] : {std::pair(true, false), {true, true}, {false, false}})
    view.AddBody({}, {}, 0, 0, false, occludes, unlessShaded);
  Add(Box(), {}, DLxViewEnums::ReferenceBody);
  hook.isRaster = false, hook.style = DLxViewEnums::eHiddenLineRemoved;
  hook.references = DLxViewEnums::RetainedReferenceDataInOwnStyle;
  // No visible layer is set from here on, yet a colour and a line style for visible lines are
  // still expected below. The hidden layer exists but is switched off, hence IsHiddenLineVisible
  // is false.
  hook.visibleLayer = nullptr, hook.hiddenLayer->Visible(false);
  Realize();
  EXPECT_TRUE(context.IsDoReferenceNode() && context.IsRefLineStyle() && context.IsHLR());
  EXPECT_FALSE(context.IsShadedView() || context.IsTransient() || context.IsHiddenLineVisible());
  EXPECT_EQ(context.HLRViewScale(), 2);
  EXPECT_EQ(context.DrawingHiddenLineColor(), c_red);
  EXPECT_EQ(context.DrawingRefLineColor(), c_green);
  EXPECT_EQ(context.DrawingVisibleLineColor(), GRxColor(0, 0, 1, 1));
  EXPECT_EQ(context.DrawingVisibleLineLS(), GRxLineStyle(3, 1));
  // One entry for each model body in the order added; the reference body adds none.
  EXPECT_EQ(context.OcclusionFlags(), (std::vector{true, true, false}));

  // The same context is filled a second time, so flags that the first pass turned on must be
  // turned off again, not merely left unset.
  hook.isShaded = hook.isDead = true, hook.references = DLxViewEnums::ReferenceDataNotShown;
  Realize();
  EXPECT_FALSE(context.IsDoReferenceNode() || context.IsRefLineStyle());
  // Only the middle entry changes: (true, true) stops occluding in a shaded view, while (true,
  // false) goes on and (false, false) never did.
  EXPECT_EQ(context.OcclusionFlags(), (std::vector{true, false, false}));
}

TEST_F(ViewRealization, OfOneBodyRecordsJustThatOne) {
  Add(Box({1, 1, 1}));
  Add(Box({2, 2, 2}), {5, 0, 0});
  Add(Box({3, 3, 3}), {}, DLxViewEnums::ReferenceBody);
  struct Case {
    std::int32_t index, referenceIndex;
    double right;  // of what is drawn; 0: nothing
  };
  // Offsets and sizes give each body its own right edge: 0 + 1 = 1, 5 + 2 = 7 and 0 + 3 = 3. The
  // last two cases ask for index 2 of two model bodies and index 1 of one reference body, both
  // just past the end.
  for (const Case& c : {Case{0, -1, 1}, {1, -1, 7}, {-1, 0, 3}, {2, -1, 0}, {-1, 1, 0}}) {
    context.ClearReport();
    context.SetIndex(c.index), context.SetIndexRef(c.referenceIndex);
    Realize();
    // The 7 here is the visibility ID shared by the bodies of this test and has nothing to do with
    // the right edge of 7. An index past the end leaves -1, yet the state still becomes BodyDone.
    EXPECT_EQ(context.NodeVisibilityID(), c.right ? 7 : -1);
    EXPECT_EQ(context.GetState(), Realization::BodyDone);
    EXPECT_FALSE(context.IsLODNode());

    target.calls.clear();
    target.DrawList(context.GetRenderList());
    double right = 0;
    for (const GRxPrimitive& primitive : Drawn())
      right = std::max(right, primitive.bounds.TransformedBy(primitive.state->modelingMatrix).max.x);
    EXPECT_EQ(right, c.right);
  }
}

TEST_F(ViewRealization, OfOneBodyIsMarkedAndAsFineAsTheScaleNeeds) {
  WatchedBody body;
  Add(body);
  context.SetIndex(0);
  graphics.SetModelTolerance(0.01);
  struct Case {
    bool isRaster;
    double scale, tolerance;
    const char* subject;
  };
  // A scale of 4 asks for a finer tolerance, 0.01 / 4 = 0.0025. A scale of 0.5 would give the
  // coarser 0.02, so the model tolerance of 0.01 stays.
  for (const Case& c : {Case{true, 4, 0.0025, "<TGxRasterView>"}, {false, 0.5, 0.01, "<TGxPreciseView>"}}) {
    hook.isRaster = c.isRaster;
    view.SetCachedScale(c.scale);
    double tolerance = 0;
    // The tolerance is read inside the callback because it applies only during the body's
    // realization; afterwards the graphics must have 0.01 back.
    body.onRealize = [&](Realization&) {
      tolerance = graphics.GetModelTolerance();
      EXPECT_FALSE(graphics.GetOkToUseGiftWrapped());
      EXPECT_TRUE(graphics.TestFlagAll(TGxGraphicsContext::DrawingViewRealizes));
    };
    Realize();
    EXPECT_EQ(tolerance, c.tolerance);
    EXPECT_EQ(graphics.GetModelTolerance(), 0.01);
    EXPECT_EQ(context.IsTransient(), c.isRaster);
    EXPECT_NE(target.Find("ApplyLogicalContext").front()->arguments.find(c.subject), std::string::npos);
    EXPECT_EQ(target.Find("UnApplyLogicalContext").size(), 1u);
  }
}

TEST_F(ViewRealization, LetsOnlyModelBodiesWithASourceShareTheirDrawing) {
  WatchedBody body;
  // The body asks for sharing each time, so whether the flag survives is decided by the view
  // alone.
  body.onRealize = [](Realization& asked) { asked.SetFlag(Realization::MayShareGeometry, true); };
  Add(body);
  Add(body, {}, DLxViewEnums::ReferenceBody);
  ISpatialLODNode drawingOfBody;
  context.CurrentSpatialLODNode(&drawingOfBody);
  Realization::EnableFeature(Realization::RetainedSynchronisation, true);
  struct Case {
    bool isReference, hasSource;
    std::uint32_t hash;
  };
  for (const Case& c : {Case{false, false, 0}, {false, true, 99}, {true, true, 0}}) {
    // The hook offers the hash 99 even without a source. A zero hash in the context therefore
    // means that the view turned it down: for want of a source in the first case, for a reference
    // body in the third.
    bodyHook.record = {c.hasSource ? &body : nullptr, 99};
    context.SetIndex(c.isReference ? -1 : 0), context.SetIndexRef(c.isReference ? 0 : -1);
    Realize();
    EXPECT_TRUE(bodyHook.record.m_bUseSpatialLOD && !bodyHook.record.m_bForNestedView);
    EXPECT_EQ(context.BodyHashCode(), c.hash);
    EXPECT_EQ(context.TestFlag(Realization::MayShareGeometry), c.hash != 0);
    EXPECT_EQ(context.GetTessellationInfo().valid, c.hasSource);
  }
}

TEST_F(ViewRealization, HandsSharedDrawingsOverToBodies) {
  WatchedBody body;
  std::int32_t calls = 0;
  body.onRealize = [&](Realization&) { ++calls; };
  // The view has no bodies yet, so the calls counted below can only come from the context's
  // current body. It is passed over while the hash is 0 and called once the hash is 5.
  context.CurrentBodyNode(&body);
  Realize(Realization::KeepSharedNode);
  EXPECT_EQ(calls, 0);
  context.BodyHashCode(5);
  Realize(Realization::KeepSharedNode);
  EXPECT_EQ(calls, 1);

  Add(Box(), {1, 2, 3});
  Realization::EnableFeature(Realization::SharedLevels, true);
  bodyHook.record = {&body, 0};
  context.SetIndex(0);
  context.SetFlag(Realization::SharingOn, true);
  Realize(Realization::OfferSharedNode);
  // Both switches are the reverse of what an ordinary realization of one body puts into the
  // record.
  EXPECT_TRUE(!bodyHook.record.m_bUseSpatialLOD && bodyHook.record.m_bForNestedView);
  EXPECT_TRUE(context.GetTessellationInfo().source == &body && context.BodyHashCode() == 0);
  EXPECT_EQ(context.DLBodyTransform().translation(), OlGeVector3d(1, 2, 3));
  EXPECT_FALSE(render.AttributeStack()) << "the body's look was in force only for the call";
}

TEST_F(ViewRealization, DropsThePicture) {
  view.SetViewFlag(View::ImageIsValid);
  Realize(Realization::DropCachedNode);
  EXPECT_TRUE(view.IsViewFlagOn(View::ImageIsValid)) << "there is none";

  // The image comes into being with Invalidate, which also clears ImageIsValid. That is why the
  // flag is set again last, after the image has been given a size and marked valid.
  view.Invalidate(true, TGxSceneNode::Rebuild);
  view.GetCachedImage()->GetNewBlankImage()->SetSize(1, 1);
  view.GetCachedImage()->SetValid(true);
  view.SetViewFlag(View::ImageIsValid);
  Realize(Realization::DropCachedNode);
  EXPECT_FALSE(view.IsViewFlagOn(View::ImageIsValid) || view.GetCachedImage()->IsValid());
}

TEST_F(ViewRealization, OfANestedViewRendersWithoutAListUnlessToldNotTo) {
  hook.isRaster = false;
  Line(1);
  context.IsNestedViewNode(true);
  Realize();
  EXPECT_EQ(Drawn().size(), 1u);
  // A nested view draws straight into the running render context, so there is no list to report
  // and -1 stands in its place.
  EXPECT_EQ(context.GetRenderList(), -1);
  context.SetFlag(Realization::NestedViewDrawsNothing, true);
  Realize();
  EXPECT_TRUE(Drawn().empty());
}

}  // namespace
