/*
 * Checks what a view keeps for drawing: its tolerance, its flags and its camera, and the section
 * planes prepared from it. Several tests change something for a while and then compare with the
 * state before, because guards and pictures beside the screen must leave the view as they found
 * it. The last one follows a plane from its reference occurrence into the space of the instance
 * that is cut.
 */
#include "host/scene/view/TGxGraphicsContext.h"

#include "host/graphics/targets/GRxOffScreen.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <gtest/gtest.h>

TEST(TGxGraphicsContext, MeasuresInPixelsUnlessToldOtherwise) {
  GRxDisplay display({0, 0, 400, 300});
  GRxStateTarget target(&display);
  TGxGraphicsContext view(&target);
  view.GetCamera().SetFieldOfView(-20, 20, -15, 15);
  // The field is 40 wide over 400 pixels, so one pixel measures 0.1.
  EXPECT_DOUBLE_EQ(view.GetModelTolerance(), 0.1);
  // Half a pixel gives 0.05. A model tolerance set directly then takes the place of the one
  // measured in pixels.
  view.SetDerivedDeviceTolerance(0.5);
  EXPECT_DOUBLE_EQ(view.GetModelTolerance(), 0.05);
  view.SetModelTolerance(2);
  EXPECT_DOUBLE_EQ(view.GetModelTolerance(), 2);
}

TEST(TGxGraphicsContext, GuardsPutBackWhatTheyFound) {
  TGxGraphicsContext view;
  // Set before the guard, which names it again. On leaving, the guard may clear just the flag that
  // it added.
  view.SetFlag(TGxGraphicsContext::Printing, true);
  {
    const GCFlagSetter both(&view, TGxGraphicsContext::Printing | TGxGraphicsContext::FacetsToTheEnd);
    const GCRenderStyleSetter noFaces(&view, TGxRenderStyle::Faces, false);
    // A guard without a view has to do nothing, both here and at the end of the block.
    const GCFlagSetter withoutView(nullptr, 1);
    EXPECT_TRUE(view.TestFlagAll(TGxGraphicsContext::Printing | TGxGraphicsContext::FacetsToTheEnd));
    EXPECT_FALSE(view.IsRenderStyleOn(TGxRenderStyle::Faces));
  }
  EXPECT_EQ(view.Flags(), TGxGraphicsContext::Printing);
  EXPECT_TRUE(view.IsRenderStyleOn(TGxRenderStyle::Faces));
}

TEST(TGxGraphicsContext, LooksDownOnAPictureBesideTheScreenAndBack) {
  GRxDisplay display({0, 0, 400, 300});
  GRxRecordingTarget target(&display);
  TGxGraphicsContext view(&target);
  view.GetCamera().SetPositionTargetUpVector({9, 9, 9}, {0, 0, 0}, {0, 0, 1});
  const BBox box({0, 0, 0}, {4, 2, 1});

  // The picture is seen from above with a camera of its own, so the view looks along -z until
  // EndDrawShaded puts the old camera back.
  GRxOffScreen* picture = view.BeginDrawShaded(box, {0, 0, 40, 20}, {1, 1, 1, 1}, 1);
  ASSERT_TRUE(picture);
  EXPECT_TRUE(view.GetCamera().GetViewDirection() == -OlGeVector3d::kZAxis);
  view.EndDrawShaded(picture);
  EXPECT_TRUE(view.GetCamera().GetPosition() == OlGePoint3d(9, 9, 9));

  // An empty rectangle gives no picture. Neither this call nor the closing one with null may then
  // disturb the camera.
  EXPECT_FALSE(view.BeginDrawShaded(box, {}, {1, 1, 1, 1}, 1));
  view.EndDrawShaded(nullptr);
  EXPECT_TRUE(view.GetCamera().GetPosition() == OlGePoint3d(9, 9, 9));
}

// The planes of a section stand in the frame of the occurrence that the attribute refers to.
TEST(TGxDataUtil, HandsTheCapperTheSectionPlanesInItsOwnSpace) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  auto* cut = RSe::New<TGxInstanceNode>(segment, OlGeMatrix3d::translation({10, 0, 0}));
  auto* reference = RSe::New<TGxInstanceNode>(segment, OlGeMatrix3d::translation({3, 0, 0}));
  // The reference node stands inside this instance, so its origin lies at 4 + 3 = 7.
  auto* outer = RSe::New<TGxInstanceNode>(segment, OlGeMatrix3d::translation({4, 0, 0}), reference);

  TGxSceneSliceCapAttr attribute;
  attribute.SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  attribute.SetPlane(0, OlGePlane({1, 0, 0}, OlGeVector3d::kXAxis));
  TGxScenePath path;
  path.Push(outer);
  path.Push(reference);
  attribute.SetReferenceNode(reference);
  attribute.SetReferencePath(path);

  TGxGraphicsContext view;
  TGxRenderContext context(&view);
  context.Push(cut);
  GRxSlicerCapper1Q1H3Q capper;
  TGxDataUtil::InitSlicerCapper(capper, &attribute, &context, GRxMaterial(), true);
  ASSERT_EQ(capper.GetPlaneCount(), 1);
  // The plane at 1 in the reference frame lies at x = 8 in the world, and at -2 seen from the cut
  // instance at 10. The origin there is 2 in front of it.
  EXPECT_DOUBLE_EQ(capper.GetPlane(0).signedDistanceTo({0, 0, 0}), 10 - (4 + 3 + 1));

  attribute.SetSlicingMode(TGxSceneSliceCapAttr::Off);
  // The capper still holds the plane from before and has to be switched off by this call.
  TGxDataUtil::InitSlicerCapper(capper, &attribute, &context, GRxMaterial(), true);
  EXPECT_FALSE(capper.IsEnabled());
}
