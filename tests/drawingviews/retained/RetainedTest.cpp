/*
 * Checks how a drawing view works with its retained node: when the node is made, filled, realized,
 * synchronized, drawn instead of the view's own list, cleared and ended. The view under test holds
 * one model body and one reference body, which is why many expected logs read Add AddRef or count
 * (1,1). A test sets the answers of the recording node, calls the view and compares the words in
 * the log; an empty log is a result as well, namely that no work was done. The last part deals
 * with bodies that come from the graphics cache.
 */
#include "annotations/sheet/DLxTextStyleManager.h"
#include "drawingviews/retained/DLxSyncRetainedNodeContext.h"
#include "drawingviews/retained/RetainedView.h"
#include "drawingviews/view/DLxHLRRasterNode.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/services/IFxDrawing.h"
#include "host/rtree/CRTree.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/walk/TGxOccurrenceTree.h"
#include "tests/drawingviews/retained/RetainedDoubles.h"

namespace {

// One model body and one reference body, so that the two counts can be told apart in the log.
class RetainedView : public RetainedViewTest {
 protected:
  RetainedView() {
    hook.isRaster = false;  // no picture is made on the way
    Add(Box());
    Add(Box(), {}, DLxViewEnums::ReferenceBody);
  }

  // Answers the flags that the view leaves.
  std::uint32_t Realize(std::uint32_t flags, TGxSpatialDBBridge* through = nullptr, bool isDue = false) {
    Realization context(&render);
    context.SetRealizeAction(Realization::Realize);
    context.SetFlag(flags, true);
    context.SetSpatialDBBridge(through, isDue);
    Balanced([&] { view.RealizeNode(&context); });
    // The context gets a render list only when the view has drawn its content itself; a retained
    // node that serves leaves it at 0.
    hasList = context.GetRenderList() > 0;
    std::uint32_t left = 0;
    // Collects the flags bit by bit. Shifting the highest bit out gives 0 and ends the loop after
    // 32 rounds.
    for (std::uint32_t flag = 1; flag; flag <<= 1) left |= context.TestFlag(flag) ? flag : 0;
    return left;
  }
  bool hasList = false;
};

TEST_F(RetainedView, StandsForTheViewOnceItIsValid) {
  auto* fonts = RSe::New<DLxTextStyleMgrAttribute>(&view, RSe::New<DLxDrawing>(drawing.Model()));
  view.AttachAttribute(fonts);
  // Pushes the view anew now that the attribute is attached to it.
  render.Pop(), render.Push(&view);
  // The flag about nested views is used up, and another takes its place to say that the retained
  // scene stands for the view.
  EXPECT_EQ(Realize(Realization::MayRetain | Realization::RetainedSceneServesNestedView, &bridge),
            Realization::MayRetain | Realization::RetainedSceneStandsForView);
  EXPECT_EQ(log.Take(), "Setup Realize Clear Add AddRef");
  EXPECT_FALSE(hasList);

  const auto& retained = static_cast<RecordingRetainedNode&>(*view.RetainedNode());
  EXPECT_EQ(retained.Flags(), Retained::WasSetUp | Retained::Ready);
  EXPECT_EQ(retained.compiled->GetTransform(), view.Matrix(nullptr));
  EXPECT_EQ(FindAttr<DLxTextStyleMgrAttribute>(*retained.compiled)->GetDrawing(), fonts->GetDrawing());
  // The view lies at (20, 15) on the sheet, and the box starts a half outside of it: 19.5 and
  // 14.5.
  EXPECT_EQ(retained.camera.GetBox().min, OlGePoint3d(19.5, 14.5, -12));
  EXPECT_EQ(retained.camera.GetScale(), 2);
  EXPECT_TRUE(child.HasRetainedCamera());
}

TEST_F(RetainedView, IsLeftAloneWhereItCannotServe) {
  hook.isDead = true;
  Realize(Realization::MayRetain);
  // For a dead model no retained node is made at all, while for broken zones below it is the 3D
  // child that is switched off.
  EXPECT_TRUE(hasList && !view.RetainedNode());

  hook.isDead = false, hook.hasZones = true;
  Realize(Realization::MayRetain);
  EXPECT_TRUE(hasList && !child.EnableRetainedNode());

  hook.hasZones = false;
  view.Invalidate(true, TGxSceneNode::Rebuild);
  RecordingRetainedNode& retained = Retain();
  // The node is invalid and stays so after Realize. The view must then draw its own list, switch
  // the child off and give up KeepsImage.
  retained.isValid = retained.becomesValid = false;
  retained.SetFlag(Retained::KeepsImage, true);
  EXPECT_EQ(Realize(Realization::MayRetain), Realization::MayRetain);
  EXPECT_TRUE(hasList && !child.EnableRetainedNode() && !retained.TestFlag(Retained::KeepsImage));
}

TEST_F(RetainedView, FollowsTheCameraWithOneEditAndNoBody) {
  RecordingRetainedNode& retained = Retain();
  // The node was last drawn with the very camera the view has now, so there is nothing to do and
  // the log stays empty.
  retained.drawnWith = {view.GetViewCamera(), {}, 0};
  EXPECT_EQ(Realize(0), 0u);
  EXPECT_EQ(log.Take(), "");

  auto* label = RSe::New<TGxDisplayList>(&view);
  TGxDisplayListBuilder::GenItemLine(label, {}, {1, 0, 0});
  // With a label in the list the realization has to report it by a flag, because the list itself
  // is not drawn when only the camera moves.
  view.GetDisplayList()->Add(label, std::uint32_t(DLxViewEnums::LabelItem));
  LookFrom({10, 0, 0});
  const OlGeMatrix3d turned = view.GetViewCamera().GetViewingMatrix();
  EXPECT_EQ(Realize(0), Realization::ViewLabelIsVisible);
  EXPECT_EQ(log.Take(), "Edit3Turn");
  EXPECT_EQ(retained.lastTurn->now, turned);
  EXPECT_FALSE(hasList);

  // A pending turn that starts where the view is now goes before the view's own camera: the edit
  // carries the scaling, not the matrix that was current. Being stale puts a Realize ahead of the
  // edit but does not replace it.
  retained.pendingTurn = {turned, OlGeMatrix3d::scaling(2)};
  retained.staleUnder = {typeid(TGxDrawingFlaggedCondition), typeid(TGxDrawingSimpleCondition)};
  Realize(0);
  EXPECT_EQ(log.Take(), "Realize Edit3Turn");
  EXPECT_EQ(retained.lastTurn->now, OlGeMatrix3d::scaling(2));
}

TEST_F(RetainedView, OfACachedModelIsUpdatedThroughTheBridgeAndFilledAnewWhenItsBodiesDiffer) {
  RecordingCachedNode cached(log);
  Add(cached);
  RecordingRetainedNode& retained = Retain();
  retained.SetFlag(Retained::ComputesAll, true);
  hook.isCached = true;
  // Switched on after Retain, so that it bears only on the realizations that follow.
  Realization::EnableFeature(Realization::RetainedSynchronisation, true);

  // When the update is due, Begin and End enclose the bridge's part before the counts are
  // compared. Two model bodies and one reference agree with the node, so nothing is filled anew.
  Realize(0, &bridge, true);
  EXPECT_EQ(log.Take(), "Begin End Sync2(2,1)");
  EXPECT_GT(hook.loads, 0);
  // One body fewer in the node than in the view: a mismatch is not mended body by body, but the
  // node is cleared and all three are added again.
  retained.modelBodies = 1;
  Realize(0, &bridge, false);
  EXPECT_EQ(log.Take(), "Sync2(2,1) Clear Add AddCached AddRef");

  view.ClearComputeAllFlag();
  // With cached bodies refused, AddCached is followed by a plain Add of the same body, so none is
  // lost.
  retained.referenceBodies = 0, retained.acceptsCached = false, retained.isValid = false;
  EXPECT_TRUE(view.RealizeRetainedGraphics(&render));
  EXPECT_EQ(log.Take(), "Clear Add AddCached Add AddRef Sync0(0,0) Realize");
}

TEST_F(RetainedView, IsDrawnInOnePieceForADeviceThatTakesTiles) {
  hook.isRaster = true;
  target.answers.numberOfTiles = 3;
  // The first call makes the picture, so the count after the second belongs to drawing alone.
  Realize(0);  // and makes its picture
  Realize(0);
  EXPECT_EQ(target.Find("BeginTile").size(), 3u);
  // With the retained scene standing for the view no tile may be begun, although the target still
  // asks for three.
  Realize(Realization::RetainedSceneStandsForView);
  EXPECT_EQ(target.Find("BeginTile").size(), 0u);
}

TEST_F(RetainedView, IsRealizedOnlyWhenStaleOrToldSo) {
  RecordingRetainedNode& retained = Retain();
  const auto realize = [&](bool checkAccess) {
    view.RealizeRetainedNode({}, checkAccess, false, nullptr, nullptr);
    return log.Take();
  };
  EXPECT_EQ(realize(true), "");
  // Leaves a mark that the next call uses up. The call without the access check uses it up as
  // well, but without realizing, so the call after it finds nothing to do.
  view.PopulateTesselations();
  EXPECT_EQ(realize(true), "Realize");
  view.PopulateTesselations();
  EXPECT_EQ(realize(false), "");
  EXPECT_EQ(realize(true), "");

  retained.staleUnder = {typeid(TGxDrawingSimpleCondition)};
  // The flag outweighs staleness, so a node that is stale in fact is left as it is.
  retained.SetFlag(Retained::SkipsUpdateTest, true);
  EXPECT_EQ(realize(true), "");
  retained.SetFlag(Retained::SkipsUpdateTest, false);
  // Forcing works once: the node is told so through the argument of Realize, and the status is off
  // afterwards.
  view.ChangeRetainedNodeStatus(Child3D::ForcesRealization, true, false);
  EXPECT_EQ(realize(true), "Force");
  EXPECT_FALSE(view.IsRetainedNodeStateOn(Child3D::ForcesRealization, false));
}

TEST_F(RetainedView, IsClearedByAChangeOnlyWhereItMustBe) {
  struct Options : IFxDrawingOptions {
    bool on = false;
    bool QueryDrawingOption() override { return on; }
    bool QueryLightingOption() override { return false; }
  } options;
  drawing.Database().Interfaces().Add(UTxGuidForIFxDrawingOptions, &options);
  RecordingRetainedNode& retained = Retain();
  // Invalidates the geometry alone and gives back what the node was told. An empty string means
  // that it kept its content.
  const auto invalidate = [&](bool spatial = true) {
    view.Invalidate(false, spatial, TGxSceneNode::Geometry);
    return log.Take();
  };
  EXPECT_EQ(invalidate(), "");

  retained.staleUnder = {typeid(TGxDrawingComplexCondition)};
  EXPECT_EQ(invalidate(), "ClearAll");
  EXPECT_EQ(invalidate(false), "");
  // A change that is not spatial clears the node only if the displayed lines are stale, too; the
  // complex condition by itself was not enough just before.
  retained.staleUnder.insert(typeid(TGxDisplayLineDirtyCondition));
  EXPECT_EQ(invalidate(false), "ClearAll");
  EXPECT_TRUE(view.RetainedBodyDLChanged());
  // A hidden view leaves its node alone, and so does one with access flags, though both stale
  // conditions still hold.
  view.SetVisibility(false);
  EXPECT_EQ(invalidate(), "");
  view.SetVisibility(true);
  view.SetViewFlag(View::AllowsAccessFlags);
  EXPECT_EQ(invalidate(), "");

  // Switching the option on for a shaded view clears once. The second call finds the new state
  // already known and does nothing.
  hook.isShaded = options.on = true;
  EXPECT_EQ(invalidate(), "ClearAll");
  EXPECT_EQ(invalidate(), "");

  // A blank image marked valid is enough here, as only its validity is watched.
  view.GetCachedImage()->GetNewBlankImage()->SetSize(1, 1);
  view.GetCachedImage()->SetValid(true);
  // With KeepsImage set the picture stays valid through the invalidation, although the hook is
  // asked to rebuild.
  view.ChangeRetainedNodeStatus(Child3D::KeepsImage, true, false);
  view.Invalidate(false, TGxSceneNode::RetainedGraphics);
  EXPECT_EQ(hook.rebuilds, 1);
  EXPECT_TRUE(view.GetCachedImage()->IsValid());

  hook.hasZones = true;
  EXPECT_EQ(invalidate(), "ClearAll");
  EXPECT_FALSE(view.UseRetainedNode());
  // Drops the retained node itself and not just its content. The picture is independent of the
  // node and stays.
  view.Invalidate(false, TGxSceneNode::DropSource);
  EXPECT_EQ(view.RetainedNode(), nullptr);
  EXPECT_TRUE(view.GetCachedImage()->IsValid());
  drawing.Database().Interfaces().Remove(UTxGuidForIFxDrawingOptions);
}

TEST_F(RetainedView, IsSynchronizedWithTheViewsPlaceAndCamera) {
  // Without a retained node the answer is the strongest one: everything has to be made anew.
  EXPECT_EQ(view.SyncRetainedNode(), Retained::ClearsAll);
  RecordingRetainedNode& retained = Retain();
  child.SetRetainedNodeCamera(view.GetViewCamera());
  // Describes a last drawing that agrees with the view in camera, place and flags, so each later
  // difference comes from a line of this test.
  retained.drawnWith = {view.GetViewCamera(), view.Matrix(nullptr), TGxRetainedRenderParameters::Drawn};
  view.SyncRetainedNode();
  EXPECT_EQ(log.Take(), "Sync0(1,1) Edit3") << "the compiled node has just learnt its place";
  view.SyncRetainedNode();
  EXPECT_EQ(log.Take(), "Sync0(1,1)");

  LookFrom({10, 0, 0});
  hook.isShaded = true;
  view.SyncRetainedNode();
  // Dirty, because the view's camera and shading no longer agree with what the node was drawn
  // with. Both are handled in one edit that carries the turn.
  EXPECT_EQ(log.Take(), "Sync0Dirty(1,1) Edit3Turn");
  EXPECT_EQ(child.GetRetainedNodeBBox().min.x, 19.5);

  retained.drawnWith->flags |= TGxRetainedRenderParameters::Shaded;
  // After the backup two synchronizations are expected, the first with mode 1. When the node then
  // answers ClearsAll, the camera kept for it is no longer good and is dropped.
  view.BackupRetainedNode();
  hook.isDirty = true, retained.dropsOnSync = Retained::ClearsAll;
  EXPECT_EQ(view.SyncRetainedNode(), Retained::ClearsAll);
  EXPECT_EQ(log.Take(), "Sync1(1,1) Sync0Dirty(1,1)");
  EXPECT_FALSE(child.HasRetainedCamera());
}

TEST_F(RetainedView, GetsACameraThatFitsThePixels) {
  RecordingRetainedNode& retained = Retain();
  GRxWorldCamera camera;
  // The view lies at (20, 15) with scale 2. The window is first brought to whole pixels, 18.03 to
  // 18 and 23.97 to 24, which gives (18 - 20) / 2 = -1 and (24 - 20) / 2 = 2. Likewise 14 and 17
  // give -0.5 and 1. In depth the box from 0 to 10 gets one unit of room at either end.
  view._SynchronizeCameraSettings(&target, {{18.03, 14.03, 0}, {23.97, 16.97, 0}}, {{0, 0, 0}, {1, 1, 10}}, camera);
  double left, right, bottom, top, nearZ, farZ;
  camera.GetFieldOfView(left, right, bottom, top);
  camera.GetDepthLimits(nearZ, farZ);
  EXPECT_EQ(OlGePoint3d(left, right, nearZ), OlGePoint3d(-1, 2, 11));
  EXPECT_EQ(OlGePoint3d(bottom, top, farZ), OlGePoint3d(-0.5, 1, -1));

  for (const double difference : {1e-7, 1e-5}) {
    camera = view.GetViewCamera();
    camera.SetFieldOfView(-1 + difference, 1, -1, 1);
    bool isCorrected = false;
    view._CorrectCamera(&graphics, camera, isCorrected);
    EXPECT_TRUE(isCorrected);
    // Both cameras are reported as corrected, but a difference of 1e-7 is too small to bother the
    // node with, and its override camera keeps the empty box. With 1e-5 it gets a new one.
    EXPECT_EQ(retained.camera.GetBox().IsEmpty(), difference < 1e-6);
  }
}

TEST_F(RetainedView, HasAccessFlagsOnlyWhereTheViewAllowsThem) {
  const auto isOn = [&](std::uint8_t flag) { return view.IsRetainedNodeStateOn(flag, false); };
  // Without the view's permission the changes are dropped silently, so even a mask of all eight
  // bits finds nothing set.
  view.ChangeRetainedNodeStatus(Child3D::ForcesRealization, true, false);
  view.ChangeRetainedNodeStatus(Child3D::BodiesHaveChanged, true, false);
  EXPECT_FALSE(isOn(0xFF));

  view.SetViewFlag(View::AllowsAccessFlags);
  view.ChangeRetainedNodeStatus(Child3D::TracksBodies, true, false);
  // A new matrix marks the child's as changed; drawing to the id buffer passes it on as a turn and
  // takes the mark away.
  child.SetModel2ViewMatrix({});
  view.DrawToIDBuffer(view.Logical());
  EXPECT_TRUE(view.DrawRetainedNodeToIDBuffer(nullptr));
  EXPECT_EQ(log.Take(), "Setup Edit3Turn Draw2");
  EXPECT_FALSE(view.IsRetainedNodeStateOn(Child3D::MatrixHasChanged, true));
  // Reading this answer resets it, so the order of the two lines matters.
  EXPECT_TRUE(view.RetainedBodyDLChanged());
  EXPECT_FALSE(view.RetainedBodyDLChanged());

  view.DrawToIDBuffer(view.Logical());
  // Ending the tracking takes along the marks that were set in the meantime.
  view.ChangeRetainedNodeStatus(Child3D::TracksBodies, false, false);
  EXPECT_FALSE(isOn(0xFF));
}

TEST_F(RetainedView, CountsAnEmptyReferenceAmongTheReferenceBodies) {
  RecordingRetainedNode& retained = Retain();
  EXPECT_TRUE(view.MatchRetainedNode(view.GetFaceList(), view.GetReferenceBodyList()));
  retained.modelBodies = 1, retained.referenceBodies = 0;
  EXPECT_TRUE(view.MatchRetainedNode(view.GetFaceList(), {}));
  // The list has one entry without a body. It still counts as one reference, and the node holds
  // none, so they do not match.
  EXPECT_FALSE(view.MatchRetainedNode(view.GetFaceList(), {{}}));

  // An empty slot keeps its index: it answers an identity transform, and the body after it is
  // still found at 1. Index 2 is past the end and answers null. The first argument of the queries
  // picks the list, 1 being the references.
  const View::BodyLists withGap{{}, &Add(Box(), {1, 2, 3})};
  DLxSyncRetainedNodeContext bodies(&view.GetFaceList(), &withGap, TGxSyncRetainedNodeContext::Synchronize);
  EXPECT_EQ(bodies.GetBodyTransform(1, 0), OlGeMatrix3d());
  EXPECT_EQ(bodies.GetBodyTransform(1, 1).translation(), OlGeVector3d(1, 2, 3));
  EXPECT_EQ(bodies.GetBodySurrogate(1, 2), nullptr);
}

TEST_F(RetainedView, FindsItsBridgeInTheSceneAndIsForgottenThere) {
  // Without this hook the view has to look for the bridge in the scene's occurrence tree. The
  // fixture's destructor puts the former hook back.
  TGxRenderDataUtil::s_bridgeOf = nullptr;
  auto* tree = RSe::New<TGxOccurrenceTree>(drawing.Graphics(), RSeRef<TGxOccurrenceTree>());
  tree->SetSpatialDBBridge(&bridge);
  drawing.SceneRoot()->SetOccurrenceTree(tree);
  for (const bool force : {false, true}) {
    machine.server = true;
    // The bridge is passed on only when a node is set up, so the old node has to go before each
    // round. On a server the bridge is used only when forced.
    child.DeleteRetainedNode();
    view.CreateRetainedGraphics(force);
    EXPECT_EQ(static_cast<RecordingRetainedNode*>(view.RetainedNode())->bridge, force ? &bridge : nullptr);
  }
  log.Take();
  hook.isCached = true;
  view.Destroy(true);
  EXPECT_EQ(log.Take(), "Forget");
}

TEST_F(RetainedView, IsPutBackAfterAPreview) {
  RecordingRetainedNode& retained = Retain();
  retained.camera.SetBox({{}, {5, 5, 5}});
  // Hidden on purpose: the guard has to show the view for the preview and hide it again
  // afterwards.
  view.SetVisibility(false);
  ISpatialDBBridgeNode place;
  const BBox box({0, 0, 0}, {1, 1, 10});
  double nearZ, farZ;
  {
    // Works by its scope: the constructor changes the visibility, the flag, the place and the
    // camera, and the destructor puts them back. The depth from 0 to 10 becomes 11 and -1, with
    // one unit of room at either end.
    const ForceRetainedRealizationForPreview preview(&view, true, &retained, &place, &box);
    retained.camera.GetCameraNearFar(nearZ, farZ);
    EXPECT_TRUE(view.IsVisible() && retained.TestFlag(Retained::Preview) &&
                retained.LinkedSpatialDBBridgeNode() == &place);
    EXPECT_EQ(OlGePoint3d(nearZ, farZ, retained.camera.GetBox().min.x), OlGePoint3d(11, -1, 20));
  }
  retained.camera.GetCameraNearFar(nearZ, farZ);
  EXPECT_FALSE(view.IsVisible() || retained.TestFlag(Retained::Preview) || retained.LinkedSpatialDBBridgeNode());
  // The limits 1 and -1 and the box up to 5 are those from before the guard.
  EXPECT_EQ(OlGePoint3d(nearZ, farZ, retained.camera.GetBox().max.x), OlGePoint3d(1, -1, 5));
}

TEST_F(RetainedView, HasAPlaceWhileAPictureIsPrinted) {
  const auto placeMeanwhile = [&](bool force) {
    const ForceRetainedRenderingForImageCache guard(&render, &view, force);
    // The value is read while the guard is still alive. Callers only compare the pointer, as the
    // place behind it need not last.
    return view.RetainedNode() ? view.RetainedNode()->LinkedSpatialDBBridgeNode() : nullptr;
  };
  EXPECT_FALSE(placeMeanwhile(false));
  hook.hasZones = true;
  child.EnableRetainedNode(false);
  EXPECT_FALSE(placeMeanwhile(true)) << "a broken view only for printing";

  graphics.SetFlag(TGxGraphicsContext::Printing, true);
  // Printing makes the difference for a broken view: the node is set up and realized for the time
  // of the guard, and child and link are then as before.
  EXPECT_TRUE(placeMeanwhile(false));
  EXPECT_EQ(log.Take(), "Setup Realize");
  EXPECT_FALSE(child.EnableRetainedNode() || view.RetainedNode()->LinkedSpatialDBBridgeNode());

  ISpatialDBBridgeNode known;
  // Once the bridge knows a place, that one is used and nothing has to be set up or realized, so
  // the log stays empty.
  bridge.found = &known;
  drawing.SceneRoot()->SetOccurrenceTree(RSe::New<TGxOccurrenceTree>(drawing.Graphics(), RSeRef<TGxOccurrenceTree>()));
  drawing.SceneRoot()->GetOccurrenceTree()->SetSpatialDBBridge(&bridge);
  EXPECT_EQ(placeMeanwhile(false), &known);
  EXPECT_EQ(log.Take(), "");
}

TEST_F(RetainedView, TakesWhatARasterChildDrawsByItsIndexAsNewContent) {
  Retain();
  // Marked as not ready, so that the last check can show that the raster child's drawing has made
  // the node ready again.
  view.RetainedNodeReady(false);
  auto* raster = RSe::New<DLxHLRRasterNode>(&view, &view, 0);
  CRTree index;
  raster->OnRender(index, raster->GetDisplayList().GetTarget(), &render, graphics.GetPrimAttrCtx());
  EXPECT_EQ(log.Take(), "Clear Begin End");
  EXPECT_TRUE(view.RetainedNodeReady());
}

TEST_F(RetainedView, Child3DEndsOnlyWhatItHasMadeItself) {
  Retain();
  const RSeRef<TGxGroupNode> root = view.InitializeModelRoot();
  root->AddChild(RSe::New<TGxInstanceNode>(root, OlGeMatrix3d::translation({1, 0, 0}), &Box()));
  // An empty root does not replace the one the child has made; it only takes away the view's
  // content flag.
  view.SetModelRoot({});
  EXPECT_EQ(view.GetModelRoot(), root);
  EXPECT_FALSE(view.IsViewFlagOn(View::HasContent));
  // The instance moves its box by 1 in x, and the bounds have to include that shift.
  EXPECT_EQ(child.BoundingBox(&render).max, OlGePoint3d(5, 2, 3));

  {
    // The copy shares root and node without owning them. When the scope ends, its destructor must
    // leave both alive, which is checked right after.
    const Child3D copy(child);
    EXPECT_EQ(copy.GetRetainedSceneNode(), view.RetainedNode());
  }
  EXPECT_TRUE(root.HasTarget() && view.RetainedNode());
  // Ends the 3D child as well, so the fixture's reference to it must not be used from here on.
  view.TerminateTransientData();
  EXPECT_FALSE(root.HasTarget() || view.RetainedNode() || view.GetRasterNode3D().Value());
}

// --- Bodies from the cache -------------------------------------------------------------------------------------------

using CachedBodies = RetainedViewTest;

TEST_F(CachedBodies, AreDrawnOnceForAPictureWithTheCameraAtTheOrigin) {
  RecordingCachedNode cached(log);
  Add(cached);
  DrawBodies();
  EXPECT_EQ(log.Take(), "DrawCached");
  // The picture is painted with the viewing matrix at identity and only the projection taken from
  // the view's camera.
  EXPECT_EQ(cached.camera.GetViewingMatrix(), OlGeMatrix3d());
  EXPECT_EQ(cached.camera.GetProjectionMatrix(), view.GetViewCamera().GetProjectionMatrix());

  view.Invalidate(true, TGxSceneNode::Rebuild);
  // A blank image marked valid, so that the bodies are now drawn as part of the view and no longer
  // for a picture.
  view.GetCachedImage()->GetNewBlankImage()->SetSize(1, 1);
  view.GetCachedImage()->SetValid(true);
  DrawBodies();
  EXPECT_EQ(log.Take(), "DrawCachedInView DrawCachedInView DrawCachedInView");
}

TEST_F(CachedBodies, AreHighlightedByTheBridge) {
  RecordingCachedNode cached(log);
  DLxBodyDisplayList& list = Add(cached);
  view.CurrentSelectionPoint({1, 2, 3});
  Balanced([&] { view.DrawBodies(&render, graphics.GetPrimAttrCtx(), view.GetFaceList(), {}, false); });
  EXPECT_EQ(bridge.preview->Nodes(), std::vector{&cached.place});
  EXPECT_TRUE(bridge.preview->OverrideAppearance() && bridge.preview->Opacity() == 0.7f);
  // The view has a selection point, but outside of broken zones the preview is not given it and
  // keeps the origin.
  EXPECT_EQ(bridge.preview->CurrentSelectionPoint(), OlGePoint3d());

  hook.hasZones = true;
  // The item has to take over this zone: its index 3 and its centre, ((2 + 4) / 2, (2 + 8) / 2) =
  // (3, 5).
  view.CacheBrokenZoneForEdgeSelection({2, 2, 0}, {4, 8, 0}, 3);
  TGxCachedRenderItem item;
  Balanced([&] {
    view.DrawCachedItem(&graphics, graphics.GetPrimAttrCtx(), &list, {}, &item, {}, {}, false, true);
    EXPECT_EQ(target.calls.back().state->depthPriority, 100);
    // The raised depth priority is still on the target's stack after the call, so it is read first
    // and then popped to leave the stack as it was.
    target.Pop();
  });
  EXPECT_TRUE(bridge.preview->Item() == &item && !bridge.preview->OverrideAppearance());
  EXPECT_EQ(bridge.preview->CurrentSelectionPoint(), OlGePoint3d(1, 2, 3));
  EXPECT_TRUE(item.TestFlag(TGxCachedRenderItem::Content) && item.HLRViewNode() == &view && item.ZoneIndex() == 3);
  EXPECT_EQ(item.ZoneCenter(), (OlGePoint2d{3, 5}));
}

}  // namespace
