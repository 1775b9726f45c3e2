/*
 * Renders a drilled plate through a software target and reads single pixels to see where caps,
 * faces and edges show. SectionedBody turns the slice attribute of the scene into a capper and
 * draws itself with it, either capping at once or leaving the caps to the view's two capping
 * passes. Cutting ties the view's capper attachment to a realization for the length of a scope.
 * The fixture sets two planes and a camera, and its Draw must run before a pixel is read, since
 * the reading functions look at the last frame.
 */
#include "app/model/Document.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <gtest/gtest.h>

namespace {

// A solid body that section planes cut: shows what they leave of it, closed by caps. Unlike body nodes it can leave the
// caps to the view, and they may have a colour of their own.
class SectionedBody : public TGxBodyDLNode {
  RSE_CLASS(SectionedBody)
 public:
  explicit SectionedBody(const MIxBODY& body) : TGxBodyDLNode(body) {}
  explicit SectionedBody(const RSeStream* stream) : TGxBodyDLNode(stream) {}

  // Off: leaves the caps to the view, which collects them from all threads that realize.
  void DrawCapsAtOnce(bool atOnce) { m_capsAtOnce = atOnce; }

  ENodeType NodeType() const override { return Body; }
  void Render(TGxRenderContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;

 private:
  bool m_capsAtOnce = true;
};

// While it lives, what is drawn in the view is cut on behalf of that realization.
class Cutting {
 public:
  Cutting(TGxGraphicsContext& view, TGxRealizationContext* context)
      : m_capper(static_cast<TGxGCAttachedCapper&>(*view.GetAttachment(TGxGCAttachment::Capper))) {
    m_capper.Begin(context);
  }
  // Runs on each way out of the scope, so the attachment does not keep a realization that may be
  // gone by the next draw.
  ~Cutting() { m_capper.Begin(nullptr); }

 private:
  TGxGCAttachedCapper& m_capper;
};

void SectionedBody::Render(TGxRenderContext* context) {
  TGxSceneSliceCapAttr* section = context->SliceAttribute();
  // Without a slice attribute, or with a slicing mode of 0, the body is drawn like any other body
  // node.
  if (!section || !section->GetSlicingMode()) return TGxBodyDLNode::Render(context);

  const GRxMaterial& caps = section->GetCapMaterial();
  GRxSlicerCapper1Q1H3Q capper;
  // The cap material is also the switch for capping: with notAMaterial the last argument is false
  // and the cut stays open.
  TGxDataUtil::InitSlicerCapper(capper, section, context, caps, caps != GRxMaterial::notAMaterial);
  TGxGraphicsContext* view = context->GraphicsContext();
  // Holds the target's state until the end of the scope, so that the matrix set on the next line
  // does not carry over to what is drawn later.
  const GRxPushedState state(view->GetDrawTarget());
  view->GetDrawTarget()->SetModelingMatrix(context->NetXform());
  m_bodyDL.Draw(BodyDrawMaskOf(*view) | BodyDrawMask::SliceOutline, view, view->GetPrimAttrCtx(), &capper);
}

void SectionedBody::RealizeNode(TGxRealizationContext* context) {
  TGxGraphicsContext& view = *context->GetRenderContext()->GraphicsContext();
  constexpr std::uint8_t capping = TGxGraphicsContext::FirstCappingPass | TGxGraphicsContext::SecondCappingPass;
  // In a capping pass the body goes straight to Render, with the realization attached so that the
  // caps are collected on its behalf. Otherwise it is realized as usual.
  if (view.SectionState() & capping) {
    const Cutting cutting(view, context);
    Render(context->GetRenderContext());
  } else {
    // With a null realization nothing is attached, and the caps wait for the capping passes.
    const Cutting cutting(view, m_capsAtOnce ? context : nullptr);
    TGxBodyDLNode::RealizeNode(context);
  }
}

}  // namespace

RSE_REGISTER_TRANSIENT(SectionedBody, TGxBodyDLNode)

namespace {

constexpr GRxColor c_capColor(1, 0, 0, 1);

// A drilled plate, seen from in front of the cut and a little above.
class SectionTest : public testing::Test {
 protected:
  SectionTest() {
    const MIxBODY plate = mix::make_box(part.Partition(), {8, 6, 2});
    // The hole of radius 1.5 has its axis at (4, 3) and so takes x = 2.5 to 5.5 out of the plane y
    // = 3.
    mix::set_hole(plate, 1.5);
    body = RSe::New<SectionedBody>(part.Graphics(), plate);
    part.SceneRoot()->AddChild(body);
    section->SetCapMaterial(GRxMaterial(c_capColor));
    // Plane 0 keeps what lies beyond y = 3. The normal of plane 1 points down, so it keeps what
    // lies below z = 1.
    section->SetPlane(0, OlGePlane({0, 3, 0}, OlGeVector3d::kYAxis));
    section->SetPlane(1, OlGePlane({0, 0, 1}, -OlGeVector3d::kZAxis));
    view.GetCamera().SetPositionTargetUpVector({4, -20, 9}, {4, 3, 1}, OlGeVector3d::kZAxis);
    view.GetCamera().Fit(body->BoundingBox(nullptr), 1.5);
  }

  std::vector<std::uint32_t> Draw(std::int32_t slicing, bool capsAtOnce, float opacity) {
    section->SetSlicingMode(slicing);
    body->DrawCapsAtOnce(capsAtOnce);
    body->SetFaceMaterial(GRxMaterial(GRxColor(0, 0.5f, 1, opacity)));
    // DrawCapsAtOnce merely sets a member and tells nobody. Invalidating from the root makes the
    // next frame realize the body again instead of showing the previous variant.
    part.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
    return target.Picture().colors;
  }

  GRxColor At(const OlGePoint3d& point) {
    const OlGePoint2d pixel = target.WorldToDevice(point);
    return target.GetPixel(static_cast<std::int32_t>(pixel.x), static_cast<std::int32_t>(pixel.y));
  }
  bool IsCapAt(const OlGePoint3d& point) {
    // The faces have no red of their own while the caps are pure red. Comparing red with blue
    // still works when light or blending changes the brightness.
    const GRxColor color = At(point);
    return color.red > 0.3f && color.red > 2 * color.blue;
  }

  Document part;
  SectionedBody* body;
  // The members are built in this order, and the later ones use the earlier: the target needs the
  // display, the view the target, and the walk both scene and view.
  SmartPtr<TGxSceneSliceCapAttr> section = PushAttr<TGxSceneSliceCapAttr>(*part.SceneRoot().GetTarget());
  GRxDisplay display{{0, 0, 300, 200}};
  GRxSoftwareTarget target{&display};
  TGxGraphicsContext view{&target};
  TGxSceneWalk walk{part.SceneRoot(), &view};
};

TEST_F(SectionTest, ShowsCapsWhereThePlanesCut) {
  const OlGePoint3d left(1, 3, 0.5), leftAbove(1, 3, 1.5), inHole(4, 3, 0.5), top(1, 1.5, 1), topBehind(1, 5, 1);
  const struct {
    std::int32_t slicing;
    // One plane leaves a cap over the full height at y = 3. CutByEither keeps just what both
    // planes leave, so its caps are at y = 3 below z = 1 and at z = 1 behind y = 3. CutByBoth
    // removes only the corner in front of y = 3 and above z = 1, so the caps are the two walls of
    // that notch.
    std::vector<OlGePoint3d> capped, open;
  } cases[] = {
      {TGxSceneSliceCapAttr::Off, {}, {left, leftAbove, inHole, top, topBehind}},
      {TGxSceneSliceCapAttr::OnePlane, {left, leftAbove}, {inHole}},
      {TGxSceneSliceCapAttr::CutByEither, {left, topBehind}, {inHole}},
      {TGxSceneSliceCapAttr::CutByBoth, {leftAbove, top}, {inHole}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.slicing);
    Draw(test.slicing, true, 1);
    for (const OlGePoint3d& point : test.capped) EXPECT_TRUE(IsCapAt(point)) << point.x << " " << point.y;
    for (const OlGePoint3d& point : test.open) EXPECT_FALSE(IsCapAt(point)) << point.x << " " << point.y;
  }
}

TEST_F(SectionTest, HasAnEdgeWhereCutFacesMeet) {
  for (const auto slicing : {TGxSceneSliceCapAttr::CutByEither, TGxSceneSliceCapAttr::CutByBoth}) {
    SCOPED_TRACE(slicing);
    Draw(slicing, true, 1);
    // The planes meet in the line y = 3, z = 1. The chosen x avoid the hole, where there is no
    // edge to see.
    for (const double x : {1.0, 2.0, 6.0, 7.0}) EXPECT_LT(At({x, 3, 1}).red, 0.3f) << x;
    // Points just beside the edge must be red again, which shows that the dark pixels belong to a
    // line. The cap at y = 3 lies below z = 1 in one mode and above it in the other.
    EXPECT_TRUE(IsCapAt({1, 3, slicing == TGxSceneSliceCapAttr::CutByEither ? 0.8 : 1.2}));
  }
  section->SetCapMaterial(GRxMaterial::notAMaterial);  // which leaves the cut open
  Draw(TGxSceneSliceCapAttr::CutByBoth, true, 1);
  EXPECT_GT(At({1, 3, 1}).blue, 0.2f);
}

TEST_F(SectionTest, LooksTheSameWhoeverDrawsTheCaps) {
  for (float opacity : {1.0f, 0.4f})
    for (std::int32_t slicing = TGxSceneSliceCapAttr::Off; slicing <= TGxSceneSliceCapAttr::CutByBoth; ++slicing) {
      // The first picture is finished before the second is drawn, and Draw returns its pixels by
      // value, so the second frame does not overwrite them.
      const std::vector<std::uint32_t> atOnce = Draw(slicing, true, opacity), apart = Draw(slicing, false, opacity);
      int differing = 0;
      for (std::size_t i = 0; i < atOnce.size(); ++i) differing += atOnce[i] != apart[i];
      EXPECT_LE(differing, 1) << slicing << " " << opacity;  // where a cap meets a face, the later of them shows
    }
}

// From behind, a cap shows through the body that it closes, and nowhere else.
TEST_F(SectionTest, ShowsCapsThroughTheBody) {
  // The plane y = 3 keeps the rear part, so from y = 26 the body lies in front of its cap. Opaque
  // faces hide it, translucent ones let its red through, and the middle of the hole has no cap to
  // show.
  view.GetCamera().SetPositionTargetUpVector({4, 26, 9}, {4, 3, 1}, OlGeVector3d::kZAxis);
  Draw(TGxSceneSliceCapAttr::OnePlane, true, 1);
  EXPECT_FALSE(IsCapAt({1, 3, 1}));
  Draw(TGxSceneSliceCapAttr::OnePlane, true, 0.3f);
  EXPECT_TRUE(IsCapAt({1, 3, 1}));
  EXPECT_FALSE(IsCapAt({4, 3, 1}));
}

}  // namespace
