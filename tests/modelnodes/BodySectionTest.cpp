/*
 * Tests how a body is drawn when a section cuts it, and when its drawing may serve several
 * occurrences. The section tests render a box in software and judge it by the colour of single
 * pixels, or ask directly whether a box is cut away. The sharing tests call RealizeNode with one
 * action after another and look at what the context holds afterwards.
 */
#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "modelnodes/part/BodySectionCaps.h"
#include "modelnodes/part/BodySharing.h"
#include "tests/support/PartFixture.h"

#include <gtest/gtest.h>

namespace {

using Realization = TGxRealizationContext;

// --- Sections --------------------------------------------------------------------------------------------------------

class BodySectionTest : public testing::Test {
 protected:
  BodySectionTest() {
    part.SetColor({0, 0.5f, 1, 1});
    // The first plane keeps what lies beyond y = 3, the second what lies below z = 1. The camera
    // stands at y = -20, so it looks at the part that the first plane removes and, once that is
    // gone, at the cut.
    section->SetPlane(0, OlGePlane({0, 3, 0}, OlGeVector3d::kYAxis));
    section->SetPlane(1, OlGePlane({0, 0, 1}, -OlGeVector3d::kZAxis));
    view.GetCamera().SetPositionTargetUpVector({4, -20, 9}, {4, 3, 1}, OlGeVector3d::kZAxis);
    view.GetCamera().Fit(walk.Bounds(), 1.5);
  }

  void Draw(std::int32_t slicing) {
    section->SetSlicingMode(slicing);
    // The mode is set first, then the node is told that its look has changed. The target is
    // cleared so that no pixel of the last picture can pass for one of this.
    part.Node().Invalidate(true, TGxSceneNode::Appearance);
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
  }
  GRxColor At(const OlGePoint3d& point) {
    const OlGePoint2d pixel = target.WorldToDevice(point);
    return target.GetPixel(static_cast<std::int32_t>(pixel.x), static_cast<std::int32_t>(pixel.y));
  }
  // The part has no red and full blue, so a grey, black or white pixel does not count as drawn.
  bool IsDrawnAt(const OlGePoint3d& point) { return At(point).blue > At(point).red + 0.1f; }
  bool IsClosedAt(const OlGePoint3d& point) { return At(point).blue > 0.8f; }  // the inside is darker

  // The members are made in this order and many take one from above, as the section needs the part
  // and the walk needs the view.
  Document document;
  Part part{document};
  PMxBodyNode& body = part.Add(mix::make_box(document.Partition(), {8, 6, 2}));
  SmartPtr<TGxSceneSliceCapAttr> section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
  GRxDisplay display{{0, 0, 300, 200}};
  GRxSoftwareTarget target{&display};
  TGxGraphicsContext view{&target};
  TGxSceneWalk walk{document.SceneRoot(), &view};
};

TEST_F(BodySectionTest, CutsAreClosedInTheColourOfTheBody) {
  // The first point is behind the first plane but not behind the second: one plane removes it,
  // while a cut by both leaves it. The second point lies in the first plane itself.
  const OlGePoint3d front(4, 0, 0.3), cut(4, 3, 0.9);
  Draw(TGxSceneSliceCapAttr::Off);
  EXPECT_TRUE(IsDrawnAt(front));
  Draw(TGxSceneSliceCapAttr::OnePlane);
  EXPECT_FALSE(IsDrawnAt(front));
  EXPECT_TRUE(IsClosedAt(cut));
  Draw(TGxSceneSliceCapAttr::CutByBoth);
  EXPECT_TRUE(IsDrawnAt(front));

  body.SetType(FBx::Surface);  // has no inside
  Draw(TGxSceneSliceCapAttr::OnePlane);
  EXPECT_FALSE(IsClosedAt(cut));
}

TEST(BodySection, WhatLiesBehindThePlanesIsCutAway) {
  TGxSceneSliceCapAttr section;
  section.SetPlane(0, OlGePlane({0, 0, 0}, OlGeVector3d::kXAxis));
  section.SetPlane(1, OlGePlane({0, 0, 0}, OlGeVector3d::kYAxis));
  // The first box has negative x but positive y, so only plane 0 has it behind; the second lies
  // behind both planes, and the third reaches across them.
  const BBox behindOne({-2, 1, 0}, {-1, 2, 1}), behindBoth({-2, -2, 0}, {-1, -1, 1}), cut({-1, -1, 0}, {1, 1, 1});
  struct Case {
    std::int32_t mode;
    bool one, both;
  };
  for (const Case& c : {Case{TGxSceneSliceCapAttr::Off, false, false},
                        {TGxSceneSliceCapAttr::OnePlane, true, true},
                        {TGxSceneSliceCapAttr::CutByEither, true, true},
                        {TGxSceneSliceCapAttr::CutByBoth, false, true}}) {
    section.SetSlicingMode(c.mode);
    EXPECT_EQ(IsCutAway(section, behindOne), c.one) << c.mode;
    EXPECT_EQ(IsCutAway(section, behindBoth), c.both) << c.mode;
    // A box that still has a piece in front of the planes must be drawn in every mode.
    EXPECT_FALSE(IsCutAway(section, cut)) << c.mode;
  }
}

// --- Sharing ---------------------------------------------------------------------------------------------------------

class BodySharingTest : public testing::Test {
 protected:
  BodySharingTest() {
    // Builds the path that a visit would have on reaching the box, from the scene's root through
    // the part.
    for (TGxSceneNode* node :
         std::initializer_list<TGxSceneNode*>{document.SceneRoot().GetTarget(), &part.Node(), &box})
      render.Push(node);
    Realization::EnableFeature(Realization::SharedLevels, true);
  }
  // The switch is not bound to this fixture's context, so it has to be turned off again for the
  // tests that follow.
  ~BodySharingTest() override { Realization::EnableFeature(Realization::SharedLevels, false); }

  bool IsOffered() {
    context.SetRealizeAction(Realization::OfferSharedNode);
    box.RealizeNode(&context);
    return context.CurrentSpatialLODNode() == drawing;
  }

  ShownPart shown;
  Document& document = shown.document;
  Part& part = shown.part;
  PMxBodyNode& box = shown.box;
  TGxRenderContext render{&shown.view.context};
  Realization context{&render};
  ISpatialLODNode* drawing = new ISpatialLODNode;  // the cache deletes it
};

TEST_F(BodySharingTest, ADrawingIsOfferedToOccurrencesThatLookTheSame) {
  // Nothing is offered until a drawing has been handed over with KeepSharedNode below.
  EXPECT_FALSE(IsOffered());
  context.CurrentSpatialLODNode(drawing);
  context.SetFlag(Realization::MayShareGeometry, true);
  context.SetRealizeAction(Realization::KeepSharedNode);
  box.RealizeNode(&context);
  EXPECT_TRUE(IsOffered());

  // An attribute on the root changes the look of the box without touching the box itself. A new
  // context with the same path must then be offered nothing.
  const auto opacity = PushAttr<KWxBodyTransparencyAttr>(*document.SceneRoot().GetTarget(), 1, 0.5f);
  TGxRenderContext fresh(&shown.view.context);
  fresh.Path(render.Path());
  Realization other(&fresh);
  other.SetRealizeAction(Realization::OfferSharedNode);
  box.RealizeNode(&other);
  EXPECT_EQ(other.CurrentSpatialLODNode(), nullptr);

  drawing->SetStale(true);
  EXPECT_FALSE(IsOffered());
  EXPECT_FALSE(box.UseGeometrySharing());
}

TEST_F(BodySharingTest, OnlyThePartsOwnLookIsShared) {
  // The drawing is not handed to the cache here, so the test has to delete it.
  delete drawing;
  PMxPartDrawAttr other;
  // An attribute that is not the part's own does not count, until the flag set below says that the
  // one in use is the part's.
  EXPECT_FALSE(UsingBuildinPartDrawAttr(box, context, &other));
  EXPECT_TRUE(UsingBuildinPartDrawAttr(box, context, FindAttr<PMxPartDrawAttr>(part.Node()).get()));
  render.GetStatistics()->flags = TGxRenderStatistics::DrawAttributeIsParts;
  EXPECT_TRUE(UsingBuildinPartDrawAttr(box, context, &other));
}

TEST_F(BodySharingTest, TellsTheColourOfAnOccurrence) {
  delete drawing;
  part.SetColor({1, 0, 0, 0.5f});
  context.SetRealizeAction(Realization::ColorOfSharedGeometry);
  SetColorOfSharedGeometry(box, context);
  EXPECT_EQ(context.GraphicsChangeData().colors.GetColor(), GRxColor(1, 0, 0, 0.5f));
  EXPECT_EQ(context.GraphicsChangeData().ColorOverrideOp, 1);
  // A construction surface gets no colour of its own here: the override goes from 1 back to 0.
  box.SetUse(FBx::Construction);
  box.SetType(FBx::Surface);
  SetColorOfSharedGeometry(box, context);
  EXPECT_EQ(context.GraphicsChangeData().ColorOverrideOp, 0);
}

}  // namespace
