/*
 * Checks how a sliced body is cut, closed with caps and outlined. The first tests draw a real box
 * into a software target and read pixels back. The others record calls from a smaller box, either
 * through whole frames or by asking the body directly on a render and a realization context whose
 * flags they set first. The section attribute on the part supplies planes and mode, the view's
 * section state tells the body which capping pass is running, and a capper in the realization
 * context carries results from the first pass to the second, so the passes must run in that order.
 */
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/meshes/IFxMeshContext.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "tests/modelnodes/body/BodyRequest.h"

#include <gtest/gtest.h>

namespace {

using Realization = TGxRealizationContext;
using Section = TGxSceneSliceCapAttr;
using View = TGxGraphicsContext;

// Members are built in the order of their declaration, and each later one uses an earlier one: the
// part needs the document, the target its display, the view its target and the walk the view.
// Moving a line can hand an unbuilt object to a constructor.
class BodySectionTest : public testing::Test {
 protected:
  BodySectionTest() {
    part.SetColor({0, 0.5f, 1, 1});
    // Each plane keeps the side its normal points to. The first keeps y > 3, away from the viewer,
    // and the second keeps z < 1. In the mode OnePlane only the first one counts.
    section->SetPlane(0, OlGePlane({0, 3, 0}, OlGeVector3d::kYAxis));
    section->SetPlane(1, OlGePlane({0, 0, 1}, -OlGeVector3d::kZAxis));
    view.GetCamera().SetPositionTargetUpVector({4, -20, 9}, {4, 3, 1}, OlGeVector3d::kZAxis);
    view.GetCamera().Fit(walk.Bounds(), 1.5);
  }

  // The appearance is invalidated so that the new mode takes effect on what was drawn before, and
  // the target is cleared so that no pixel of the former frame can answer for this one.
  void Draw(std::int32_t slicing) {
    section->SetSlicingMode(slicing);
    part.Node().Invalidate(true, TGxSceneNode::Appearance);
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
  }
  // Reads the pixel onto which the point falls, with fractions cut off. The colour is that of
  // whatever is seen there, so a point that has been cut away yields what lies behind it.
  GRxColor At(const OlGePoint3d& point) {
    const OlGePoint2d pixel = target.WorldToDevice(point);
    return target.GetPixel(static_cast<std::int32_t>(pixel.x), static_cast<std::int32_t>(pixel.y));
  }
  // The body's colour has red 0 and blue 1, so blue leads clearly even when shaded. On white both
  // are 1, and 1 is not above 1.1.
  bool IsDrawnAt(const OlGePoint3d& point) { return At(point).blue > At(point).red + 0.1f; }
  bool IsClosedAt(const OlGePoint3d& point) { return At(point).blue > 0.8f; }  // the inside is darker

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
  // The first point lies on the near side at y = 0, the second on the first plane. With OnePlane
  // the near side goes. With CutByBoth only what is beyond both planes goes, and z = 0.3 is still
  // on the kept side of the second, so the front is back.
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

// What touches it would show in stripes with its inside, which has other facets.
TEST_F(BodySectionTest, ThroughSeeThroughCapsOneSeesTheOutsideAsOnAWholeBody) {
  // At an opacity of 0.4 the background shows through. The body's own red is 0, so the red of a
  // pixel tells how much does: a further layer of the body behind the cap would lower it against
  // the uncut front.
  part.SetColor({0, 0.5f, 1, 0.4f});
  const OlGePoint3d front(4, 0, 0.3), cut(4, 3, 0.9);
  Draw(TGxSceneSliceCapAttr::Off);
  const GRxColor whole = At(front);
  Draw(TGxSceneSliceCapAttr::OnePlane);
  const GRxColor cap = At(cut);
  EXPECT_NEAR(cap.red, whole.red, 0.02);

  // Analysis colours belong to the faces. The cap has to keep exactly the colour it had before the
  // style was pushed.
  PushAttr<TGxAnalysisStyleAttribute>(
      body, RSe::New<TGxDraftAnalysisStyle>(document.Graphics(), u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr),
      nullptr, TGxAnalysisSetup::Faces());
  Draw(TGxSceneSliceCapAttr::OnePlane);
  EXPECT_EQ(At(cut), cap);

  TGxVisualStyle withoutCaps;
  withoutCaps.SetRenderingMode(TGxVisualStyle::WithoutCaps);
  view.SetVisualStyle(&withoutCaps);
  Draw(TGxSceneSliceCapAttr::OnePlane);
  // With caps switched off the pixel must differ from the cap, yet not be white either: the inside
  // of the body is seen through the opening.
  EXPECT_NE(At(cut), cap);
  EXPECT_NE(At(cut), GRxColor(1, 1, 1, 1));
}

// A surface gets no cap, so the point on the plane shows its inner side. The colour is taken once
// with an opaque part and once at 0.4, and both must agree because the analysis, not the part,
// decides it.
TEST_F(BodySectionTest, TheInsideOfACutSurfaceHasTheColoursOfItsAnalysisHoweverOpaqueItIs) {
  body.SetType(FBx::Surface);
  PushAttr<TGxAnalysisStyleAttribute>(
      body, RSe::New<TGxDraftAnalysisStyle>(document.Graphics(), u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr),
      nullptr, TGxAnalysisSetup::Faces());
  Draw(TGxSceneSliceCapAttr::OnePlane);
  const OlGePoint3d inside(4, 3, 0.9);
  const GRxColor opaque = At(inside);
  part.SetColor({0, 0.5f, 1, 0.4f});
  Draw(TGxSceneSliceCapAttr::OnePlane);
  EXPECT_NEAR(At(inside).red, opaque.red, 0.05);
  EXPECT_NEAR(At(inside).blue, opaque.blue, 0.05);
}

// --- On contexts made by hand ----------------------------------------------------------------------------------------

// A box of 3 by 2 by 1 whose half towards the viewer is cut away.
struct CutPart : ShownPart {
  SmartPtr<Section> section = PushAttr<Section>(part.Node());

  // The planes pass through the middle of the box, at y = 1 and z = 0.5. The target is given the
  // camera by hand, since a body asked directly gets no frame that could do it.
  explicit CutPart(std::int32_t mode = Section::OnePlane) {
    section->SetSlicingMode(mode);
    section->SetPlane(0, OlGePlane({0, 1, 0}, OlGeVector3d::kYAxis));
    section->SetPlane(1, OlGePlane({0, 0, 0.5}, -OlGeVector3d::kZAxis));
    view.target.SetCamera(view.context.GetCamera());
  }
};

TEST(BodySection, CompilingTellsTheViewWhetherTheBodyIsSliced) {
  for (const auto& [mode, state] : {std::pair{Section::OnePlane, 0x21}, {Section::Off, 0x20}}) {
    CutPart cut(mode);
    // The slicing bit starts out wrong on purpose, so the test passes only if compiling writes it.
    // Comparing the whole state also shows that the other bits are left alone.
    cut.view.context.SectionState(static_cast<std::uint8_t>(state ^ View::SlicingOn));
    const BodyRequest compiled(cut);
    EXPECT_EQ(cut.view.context.SectionState(), state);
  }
}

TEST(BodySection, EachPassDoesItsOwnWork) {
  enum EOdd { Usual, GPUCapping, NoCapWork, NoCapping, OtherDocument, Surface };
  enum EWork { List = 1, Faces = 2, Caps = 4, Outline = 8, HandsOver = 16, Collects = 32, Done = 64, Matrix = 128 };
  constexpr int c_open = List | Faces | Outline;
  // Each row gives the request, the section state of the view, one oddity and the set of things
  // that must have happened, summed as bits. The same state 0x03 hands over to the capper in the
  // usual case, but draws an open body if GPU capping is in use or cap work is switched off.
  const struct {
    Realization::ERealizeAction action;
    std::uint8_t section;
    EOdd odd;
    int work;
    std::uint8_t capState = 0;
  } cases[] = {
      {Realization::Realize, 0x21, Usual, c_open | Caps | Done},
      {Realization::Realize, 0x01, Usual, c_open},
      {Realization::Realize, 0x21, Surface, c_open | Done},
      {Realization::Realize, 0x21, NoCapping, List | Faces | Done},
      {Realization::Realize, 0x21, OtherDocument, List | Faces | Done},
      {Realization::Realize, 0x09, Usual, c_open | HandsOver | Matrix},
      {Realization::Realize, 0x03, Usual, HandsOver},
      {Realization::Realize, 0x03, OtherDocument, HandsOver, 64},
      {Realization::Realize, 0x03, GPUCapping, c_open},
      {Realization::Realize, 0x03, NoCapWork, c_open},
      {Realization::Realize, 0x05, Usual, Collects | Done | Matrix},
      {Realization::Realize, 0x05, Surface, Matrix},
      {Realization::EnsureLevel, 0x03, Usual, 0},
      {Realization::EnsureLevel, 0x05, Usual, 0},
      {Realization::RealizeWithoutList, 0x21, Usual, Outline},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    CutPart cut;
    if (c.odd == Surface) cut.box.SetType(FBx::Surface);
    // The shift by 7 along x marks the matrix: a 7 in row 0, column 3 of the capper's matrix can
    // only have come from this occurrence.
    BodyRequest request(cut, OlGeMatrix3d::translation({7, 0, 0}));
    TGxCapperContext& capper = *request.context.CapperContext();
    request.Inputs().SetPartDocument(c.odd != OtherDocument);
    request.context.SetFlag(Realization::NoCapping, c.odd == NoCapping);
    request.context.SetFlag2(Realization::NoSectionCaps, c.odd == NoCapWork);
    cut.view.context.UsingGPUCapping(c.odd == GPUCapping);
    // A second pass builds on what a first one left in the same context, so that one is run
    // beforehand. Whether a capper exists is noted only afterwards, and the recorded calls are
    // cleared, so the row is not credited with the work of the preparation.
    if (c.section & View::SecondCappingPass) {
      cut.view.context.SectionState(View::SlicingOn | View::FirstCappingPass);
      request.Ask(Realization::Realize);
    }
    const bool hadCapper = capper.SlicerCapper();
    cut.box.SetAccessFlag(TGxSceneNode::CapperNeedsMatrix, true);
    cut.view.context.SectionState(c.section);
    cut.view.target.calls.clear();
    request.Ask(c.action);

    int work = request.context.GetRenderList() > 0 ? List : 0;
    // Kind and depth priority tell the primitives apart: triangles at priority 1 are caps, other
    // triangles are faces, and anything else at priority 2 is the outline.
    for (const GRxPrimitive& drawn : Drawn(cut.view.target)) {
      if (drawn.kind == GRxPrimitive::Triangles) work |= drawn.state->depthPriority == 1 ? Caps : Faces;
      else if (drawn.state->depthPriority == 2) work |= Outline;
    }
    if (!hadCapper && capper.SlicerCapper()) work |= HandsOver;
    if (!capper.TSCapperFaceConns.Own().empty()) work |= Collects;
    if (capper.State() & TGxCapperContext::CapsDone) work |= Done;
    if (capper.ModelingMatrix()(0, 3) == 7) work |= Matrix;
    EXPECT_EQ(work, c.work);
    EXPECT_EQ(request.context.GetCapperInfo()[Realization::CapState], c.capState);
    EXPECT_EQ(cut.box.IsAccessFlagOn(TGxSceneNode::CapperNeedsMatrix), !(c.section & View::CapperTakesMatrix));
    // A list may serve other occurrences only if it holds no outline. The rows with List and Faces
    // alone therefore expect true, those with c_open false.
    EXPECT_EQ(request.context.SuitsOtherPlaces(), c.work & List && !(c.work & Outline));
  }
}

TEST(BodySection, CollectedCapsOfASeeThroughBodyShowTheirInnerSides) {
  for (const float opacity : {0.4f, 1.0f}) {
    CutPart cut;
    cut.part.SetColor({1, 0, 0, opacity});
    cut.view.Frame();
    BodyRequest request(cut);
    // Both passes run on one context in this order, since the state of the capper is read only
    // after the second. Opacity 0.4 must set InnerSidesShow, and 1 must leave it unset.
    for (const std::uint8_t pass : {View::FirstCappingPass, View::SecondCappingPass}) {
      cut.view.context.SectionState(View::SlicingOn | pass);
      request.Ask(Realization::Realize);
    }
    const TGxCapperContext& caps = *request.context.CapperContext();
    EXPECT_EQ(bool(caps.State() & TGxCapperContext::InnerSidesShow), opacity < 1) << opacity;
  }
}

TEST(BodySection, TheOutlineHasTheBodysColourWhateverWasDrawnBefore) {
  CutPart cut;
  cut.part.SetColor({1, 0, 0, 1});
  cut.view.Frame();
  cut.part.SetColor({0, 0, 1, 1});
  // With the edges off, the lines left in the frame are those of the outline. The red frame before
  // makes sure that no colour is carried over from it.
  cut.view.context.SetRenderStyle(TGxRenderStyle::Edges, false);
  const std::vector<GRxPrimitive> lines = cut.view.Frame(GRxPrimitive::Lines);
  ASSERT_FALSE(lines.empty());
  for (const GRxPrimitive& outline : lines) EXPECT_EQ(outline.state->color, GRxColor(0, 0, 1, 1));
}

TEST(BodySection, ALineDrawingShowsTheOutline) {
  CutPart cut;
  cut.view.context.SetRenderStyle(TGxRenderStyle::Shaded, false);
  BodyRequest request(cut);
  cut.box.Render(&request.render);
  EXPECT_TRUE(std::ranges::any_of(Drawn(cut.view.target), [](const GRxPrimitive& drawn) {
    return drawn.state->depthPriority == 2 && drawn.view->drawTo == GRxDrawTo::ColorAndDepth;
  }));
}

TEST(BodySection, AWireFrameIsClosedInShadedViewsOnly) {
  for (const bool isShaded : {true, false}) {
    CutPart cut;
    FindAttr<PMxPartDrawAttr>(cut.part.Node())->SetDrawMode(PMxPartDrawAttr::WireFrame);
    cut.view.context.SetRenderStyle(TGxRenderStyle::Shaded, isShaded);
    // The comparison of a size with a bool asks for exactly one set of triangles, the cap, when
    // shaded, and for none otherwise. The lines are there in both cases.
    EXPECT_EQ(cut.view.Frame(GRxPrimitive::Triangles).size(), isShaded);
    EXPECT_FALSE(cut.view.Frame(GRxPrimitive::Lines).empty());
  }
}

TEST(BodySection, RenderedAtOnceABodyOfAnotherDocumentIsWholeOrGone) {
  // The box reaches from y = 0 to y = 2. A plane at 1 runs through it, and a body of another
  // document is then drawn whole, without slicing planes. A plane at 5 leaves all of the box on
  // the cut side, so such a body is not drawn, with or without an analysis.
  const struct {
    double plane;
    bool isPartDocument;
    std::uint32_t style;
    bool isDrawn, isSliced;
    bool isAnalysed = false;
  } cases[] = {
      {1, true, 0, true, true},
      {1, false, 0, true, false},
      {5, false, 0, false, false},
      {5, false, 0, false, false, true},
      {5, true, TGxRenderStyle::EdgesAndSilhouettes, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    CutPart cut;
    cut.section->SetPlane(0, OlGePlane({0, c.plane, 0}, OlGeVector3d::kYAxis));
    cut.view.context.SetRenderStyle(c.style, true);
    if (c.isAnalysed) {
      auto* draft =
          RSe::New<TGxDraftAnalysisStyle>(cut.document.Graphics(), u"Draft", FWxStyle::FWxStyleEditFlag{}, nullptr);
      PushAttr<TGxAnalysisStyleAttribute>(cut.part.Node(), draft, nullptr, TGxAnalysisSetup::Faces());
    }
    BodyRequest request(cut);
    request.Inputs().SetPartDocument(c.isPartDocument);
    cut.box.Render(&request.render);
    EXPECT_EQ(!Drawn(cut.view.target).empty(), c.isDrawn);
    EXPECT_EQ(!cut.view.target.Find("AddSlicingPlanes").empty(), c.isSliced);
  }
}

TEST(BodySection, CapsAreDueAgainWhenTheViewerSeesOtherCuts) {
  // Both eyes are on the cut side of the first plane. Only the one at z = 20 is also on that of
  // the second, which cuts above z = 0.5.
  const OlGePoint3d both(1, -20, 20), onlyFirst(1, -20, -20);
  const struct {
    const char* name;
    std::int32_t mode;
    OlGePoint3d thenFrom;
    bool first, then;
    std::uint8_t closedAt = 0;
    Realization::ERealizeAction action = Realization::Realize;
    std::int32_t level = 0;
    FBx::BodyType type = FBx::Solid;
    bool isRayTraced = false;
  } cases[] = {
      {"one plane", Section::OnePlane, onlyFirst, false, false},
      {"same side", Section::CutByBoth, both, true, false},
      {"other side", Section::CutByBoth, onlyFirst, true, true},
      {"closed at the first only", Section::CutByEither, both, true, true, 5},
      {"unknown state", Section::CutByEither, both, true, false, 9},
      {"asked, not closed at both", Section::OnePlane, both, true, true, 5, Realization::EnsureAndPopulate},
      {"asked, level beyond", Section::OnePlane, both, true, true, 0, Realization::EnsureAndPopulate, 16},
      {"asked, closed", Section::OnePlane, both, false, false, 0, Realization::EnsureAndPopulate},
      {"surface", Section::CutByBoth, onlyFirst, false, false, 5, Realization::EnsureAndPopulate, 0, FBx::Surface},
      {"ray traced", Section::OnePlane, both, false, false, 5, Realization::EnsureAndPopulate, 0, FBx::Solid, true},
  };
  // Each row asks twice on the same context, since the first answer leaves behind what the second
  // is compared with. With CutByBoth the first look is always news, and the second only if the eye
  // has changed sides. The last two rows stay false although their level state, 5, makes a shaded
  // solid due.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    CutPart cut(c.mode);
    BodyRequest request(cut);
    request.context.SetRealizeAction(c.action);
    request.context.SetActiveLOD(c.level);
    request.context.GetCapperInfo()[Realization::StateOfLevels] = c.closedAt;
    cut.view.context.UseRapidRT(c.isRayTraced);
    const auto isChanged = [&](const OlGePoint3d& eye) {
      cut.view.context.GetCamera().SetPositionTargetUpVector(eye, {1, 1, 0.5}, OlGeVector3d::kZAxis);
      cut.view.target.SetCamera(cut.view.context.GetCamera());
      return PMxBodyNode::IsSCAttrChanged(&request.context, c.type, cut.box.BoundingBox(nullptr));
    };
    EXPECT_EQ(isChanged(both), c.first);
    EXPECT_EQ(isChanged(c.thenFrom), c.then);
  }
}

// Planes count as lying a pixel further out than they do.
TEST(BodySection, APlaneJustInsideTheBoxDoesNotCutIt) {
  // The second plane, at z = 9, lies far outside the box, so the first alone decides. Moved out by
  // a pixel, a plane at 0.0001 misses the box, while one at 0.5 still cuts it. The result is read
  // from the capper info, not from the return value.
  for (const auto& [depth, cuts] : {std::pair{1e-4, false}, {0.5, true}}) {
    CutPart cut(Section::CutByEither);
    cut.section->SetPlane(0, OlGePlane({0, depth, 0}, OlGeVector3d::kYAxis));
    cut.section->SetPlane(1, OlGePlane({0, 0, 9}, -OlGeVector3d::kZAxis));
    BodyRequest request(cut);
    PMxBodyNode::IsSCAttrChanged(&request.context, FBx::Solid, cut.box.BoundingBox(nullptr));
    EXPECT_EQ(request.context.GetCapperInfo()[Realization::TwoPlaneTest], cuts);
  }
}

TEST(BodySection, AnOverrideIsCutInTheContextOfItsOwnDocument) {
  Document otherDocument;
  Part otherPart(otherDocument);
  PMxBodyNode& other = otherPart.Add(mix::make_cone(otherDocument.Partition(), 1, 1, 1));
  IFxMeshContext* ofOther = RSe::Service<IFxMeshContext>(&other);
  ASSERT_TRUE(ofOther);
  // The mesh context of the other document reaches the capper only if the flag asks for it. The
  // override is recorded as realized in both cases.
  for (const bool isWanted : {false, true}) {
    CutPart cut;
    BodyRequest request(cut);
    TGxCompiledSceneNode compiled(&cut.box, nullptr, {}, {});
    request.render.CompiledSceneNode(&compiled);
    request.Inputs().SetOverrideBodyNode(&other);
    request.context.SetFlag2(Realization::OverridesMeshContext, isWanted);
    request.Ask(Realization::Realize);
    EXPECT_EQ(request.context.CapperContext()->MeshContext(1), isWanted ? ofOther : nullptr);
    EXPECT_EQ(*compiled.RecordFlags(), TGxCompiledSceneNode::OverrideRealized);
  }
}

}  // namespace
