/*
 * Pushes line strategies and filters onto a draw target stack above a recording target, draws
 * through the top of the stack and checks what reaches the bottom. The fixture's members are
 * declared in the order in which they depend on each other: the target needs the display, the view
 * needs the target, and the stack belongs to the view. Strategies and filters act for as long as
 * their object lives, so the blocks and loop bodies decide which draws they see.
 */
#include "drawingviews/targets/DLxScaledLineWeightsDrawTarget.h"
#include "drawingviews/targets/LineStrategies.h"
#include "drawingviews/targets/TransparencyFilters.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/scene/view/FWxColorScheme.h"

#include <gtest/gtest.h>

namespace {

class ViewFilters : public testing::Test {
 protected:
  GRxDisplay display{{0, 0, 100, 100}};
  GRxRecordingTarget target{&display};
  TGxGraphicsContext view{&target};
  GRxDrawTargetStack& stack = view.GetDrawTargetStack();

  GRxDrawTarget& Top() { return *stack.Top(); }

  // How many of a strip, a set of lines and a mesh arrive.
  std::size_t Arriving() {
    const GRxPoint3f points[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    const std::uint32_t indices[] = {0, 1, 2, 0, 1, 2};
    // Setters are recorded as calls too, so the list is emptied here to count the three draws
    // alone.
    target.calls.clear();
    Top().DrawLineStrip(points);
    Top().DrawLineSet(points, indices);
    Top().DrawIndexedMesh(points, indices);
    return target.calls.size();
  }

  // The arguments after the strategy are what should arrive below: the depth function, the
  // priority made of the 3 that is asked for, and how many markers get through.
  template <class Strategy>
  void ExpectLines(std::int32_t depthFunction, std::int32_t priority, std::size_t markers) {
    const GRxColor green(0, 1, 0, 1);
    {
      const Strategy strategy(stack, green, {3, 2});
      // Red and the style {1, 9} differ from the green and {3, 2} given to the strategy, so the
      // check fails if either request gets past it. The priority is passed on, but as -3 for
      // dimmed hidden lines and as 3 for visible ones.
      Top().SetColor({1, 0, 0, 1});
      Top().SetLineStyle({1, 9});
      Top().SetDepthPriority(3);
      const GRxDrawState& state = *target.calls.back().state;
      EXPECT_TRUE(state.color == green && state.lineStyle == GRxLineStyle(3, 2) && !state.depthModify);
      EXPECT_EQ(std::pair(state.depthFunction, state.depthPriority), std::pair(depthFunction, priority));
      Top().DrawMarker3D({}, 1);
      EXPECT_EQ(target.Find("DrawMarker3D").size(), markers);
    }
    // A push depth of 0 shows that whatever state the strategy pushed was popped again when it
    // left the stack.
    EXPECT_TRUE(stack.Top() == &target && target.calls.back().pushDepth == 0);
  }
};

TEST_F(ViewFilters, LineStrategiesForceTheirLookAndDifferInWhatPasses) {
  ExpectLines<TGxDimmedHiddenLineStrategyEX>(GRxDepthFunction::Farther, -3, 0);
  ExpectLines<TGxVisibleLineStrategyEX>(GRxDepthFunction::NearerOrEqual, 3, 1);
}

TEST_F(ViewFilters, TheForegroundColourIsBlackOnAPlotter) {
  FWxColorScheme& scheme = CurrentScheme();
  // The scheme is changed through a reference, so this copy is put back at the end to keep the
  // change from outliving the test.
  const FWxColorScheme usual = scheme;
  scheme.UpdateKorvadForegroundColor({0, 0, 0, 1});
  for (const auto& [kind, shade] : {std::pair(GRxDevice::Default, 1.0f), {GRxDevice::BlackLines, 0.0f}}) {
    display.SetKind(kind);
    const TGxVisibleLineStrategyEX strategy(stack, GRxColor::specialColor2, {});
    Top().SetColor({});
    EXPECT_EQ(target.GetColor(), GRxColor(shade, shade, shade, 1));
  }
  scheme = usual;
}

TEST_F(ViewFilters, InEyeSpaceEverythingStaysWhereItWasSeen) {
  view.GetCamera().SetPositionTargetUpVector({3, -4, 5}, {1, 1, 1}, {0, 0, 1});
  view.GetCamera().SetFieldOfView(-2, 5, -3, 4);
  target.SetCamera(view.GetCamera());
  const OlGeMatrix3d shift = OlGeMatrix3d::translation({1, 2, 3});
  // Sets a matrix, then reads it back and multiplies it by the shift again, which puts the origin
  // at (2, 4, 6). The target must answer in the caller's space; an answer in eye space would have
  // the view's transform applied twice.
  const auto seen = [&] {
    Top().SetModelingMatrix(shift);
    Top().SetModelingMatrix(Top().GetModelingMatrix() * shift);
    return target.WorldToDevice3d(target.GetModelingMatrix() * OlGePoint3d());
  };
  const OlGePoint3d plainly = seen();
  {
    const TGxDrawingHSLSStrategyEX strategy(stack, &view);
    EXPECT_LT(seen().distanceTo(plainly), 1e-9);
    // The view now looks through an identity matrix although the place on the device is unchanged,
    // so the viewing transform has to be part of the modeling matrix below.
    EXPECT_EQ(view.GetCamera().GetViewingMatrix(), OlGeMatrix3d());
  }
  EXPECT_EQ(view.GetCamera().GetPosition(), OlGePoint3d(3, -4, 5));
  EXPECT_EQ(target.GetCamera().GetPosition(), OlGePoint3d(3, -4, 5));
}

TEST_F(ViewFilters, WhatBlendsPassesOnlyTheTransparentOne) {
  for (const bool blends : {false, true}) {
    target.EnableTransparency(blends);
    {
      const StackedFilter<TGxBlendedTransparentDrawtargetEX> filter(stack);
      EXPECT_EQ(Arriving(), blends ? 3u : 0u);
    }
    StackedFilter<TGxOpaqueSurfaceDrawtarget> filter(stack);
    // Between opening and closing content the filter lets everything through, blending or not, and
    // does not count it as transparency seen.
    Top().ApplyLogicalContext(GRxOpensContent);
    EXPECT_EQ(Arriving(), 3u);
    Top().ApplyLogicalContext(GRxClosesContent);
    // Arriving has emptied the record since the opening call, so this looks at the closing call
    // alone.
    EXPECT_TRUE(target.Find("ApplyLogicalContext").empty() && !filter->HasSeenTransparency());
    EXPECT_EQ(Arriving(), blends ? 0u : 3u);
    EXPECT_EQ(filter->HasSeenTransparency(), blends);
  }
}

TEST_F(ViewFilters, APictureGetsTheVisibleLinesOfWhatBlends) {
  using Style = TGxRenderStyle;
  struct Case {
    std::uint32_t flags, styles;
    std::size_t arriving;
  };
  target.EnableTransparency(true);
  const StackedFilter<TGxOpaqueSurfaceDrawtargetEX> filter(stack, &view);
  // The lines pass with either flag, provided that edges are the only style. The rows after the
  // first two each break one condition: no flag, no edges, faces as well, hidden lines as well.
  // The filter is built once, so it has to read the view anew for each draw.
  for (const Case& c : {Case{2, Style::Edges, 3},
                        {4, Style::Edges, 3},
                        {0, Style::Edges, 0},
                        {2, 0, 0},
                        {2, Style::Edges | Style::Faces, 0},
                        {2, Style::Edges | Style::HiddenLines, 0}}) {
    view.SetFlag(~0u, false), view.SetFlag(c.flags, true);
    view.SetRenderStyle(~0u, false), view.SetRenderStyle(c.styles, true);
    EXPECT_EQ(Arriving(), c.arriving);
  }
}

TEST_F(ViewFilters, ScaledLinesAreWiderOnlyBelow) {
  const GRxWorldCamera wide(8, 8);
  for (const bool isOn : {true, false}) {
    const StackedFilter<DLxScaledLineWeightsDrawTarget> filter(stack, 2.0, isOn ? &wide : nullptr, isOn);
    // With a factor of 2 the width of 1.5 arrives as 3, while the top still answers 1.5, so code
    // that reads a style and sets it again does not widen it twice. The camera set next is
    // likewise replaced by the wide one while the filter is on.
    Top().SetLineStyle({1, 1.5f});
    Top().SetCamera(GRxWorldCamera());
    EXPECT_EQ(target.GetLineStyle().width, isOn ? 3 : 1.5);
    EXPECT_EQ(Top().GetLineStyle().width, 1.5);
    EXPECT_EQ(target.GetCamera().GetProjectionMatrix() == wide.GetProjectionMatrix(), isOn);
  }
}

}  // namespace
