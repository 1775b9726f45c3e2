// How one occurrence of a sketch is drawn differently from the others.
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "tests/sketchnodes/sketch/SketchFixture.h"
#include "tests/support/Colors.h"

#include <array>
#include <map>
#include <set>

namespace {

using Imposed = KWxOccGraphicsAttribute;

// A solid line, a dashed one and a dimension, shown twice.
class SketchLookTest : public SketchTest {
 protected:
  // Hangs one sketch node in part and part in two instances, the second moved by 5 along y. Both
  // occurrences draw the same display list, so a look imposed on the first may not stay behind in
  // that list, or the second would show it.
  SketchLookTest() {
    const EntityRef a = sketch.Point({}), b = sketch.Point({4, 0, 0});
    sketch.Line(a, b);
    sketch.ConstructionLine(a, b);
    sketch.Dimension<RDxDistance2>({a, b}, {2, 1, 0});
    node = &Show(sketch, part);
    root.AddChild(&first);
    root.AddChild(&second);
  }

  struct Lines {
    GRxDrawState solid, dashed, otherSolid, otherDashed;
  };
  // Expects the strips in drawing order: solid and dashed of the first occurrence, then the same
  // of the second. The dimension adds no strip to the four. With fewer, at() throws and the test
  // ends there.
  Lines Drawn() {
    const std::vector<GRxPrimitive> lines = view.Frame(GRxPrimitive::LineStrip);
    EXPECT_EQ(lines.size(), 4u);
    return {*lines.at(0).state, *lines.at(1).state, *lines.at(2).state, *lines.at(3).state};
  }

  // Every stack of the list, and what it holds.
  std::vector<const void*> Stacks() const {
    // Gathers addresses, not contents: for the list and each item the stack, or null, followed by
    // its attributes, and last the parent of the list. Equal results before and after a draw mean
    // that the very same objects are in place.
    std::vector<const void*> held;
    const auto add = [&](TGxDisplayListItem& item) {
      const SmartPtr<TGxPrimAttrStack> stack = item.GetAttributes();
      held.push_back(stack.get());
      for (std::int32_t i = 0; stack && i < stack->Size(); ++i) held.push_back(stack->At(i).get());
    };
    TGxDisplayList& list = *node->GetDisplayList().GetTarget();
    add(list);
    for (std::int32_t i = 0; i < list.Size(); ++i) add(*list.GetItem(i).GetTarget());
    held.push_back(list.GetParent().GetTarget());
    return held;
  }

  Sketch& sketch = *RSe::New<Sketch>(document.Model());
  TGxGroupNode& part = *RSe::New<TGxGroupNode>(document.Graphics());
  TGxInstanceNode& first = *RSe::New<TGxInstanceNode>(&part, &part);
  TGxInstanceNode& second = *RSe::New<TGxInstanceNode>(&part, OlGeMatrix3d::translation({0, 5, 0}), &part);
  SCxSketchNode* node;
  LoggedView view{&root};
};

TEST_F(SketchLookTest, ColourAndLineStyleEachComeFromTheInnermostThatHasOne) {
  const Lines plain = Drawn();
  const std::vector<const void*> stacks = Stacks();
  // Colour and style are settled apart: red, pushed later, beats green, and weight 5 beats the
  // solid style of weight 9 as a whole, so the dashed line keeps its own pattern.
  PushAttr<Imposed>(first, c_green, GRxLineStyle(GRxLineStyle::Solid, 9), Imposed::Color | Imposed::Line);
  PushAttr<Imposed>(first, c_red);
  PushAttr<Imposed>(first, GRxLineStyle(GRxLineStyle::Solid, 5), Imposed::LineWeight);

  // The step of the loop asks for a rebuild, so round 0 draws the list as it is and round 1 a
  // rebuilt one. A rebuild may make new items with new addresses, which is why the stacks are
  // compared in round 0 only.
  for (int round = 0; round < 2; ++round, node->Invalidate(false, TGxSceneNode::Rebuild)) {
    const Lines lines = Drawn();
    EXPECT_EQ(lines.solid.color, c_red);
    EXPECT_EQ(lines.dashed.color, c_red);
    EXPECT_EQ(lines.solid.lineStyle.width, 5);
    EXPECT_EQ(lines.dashed.lineStyle.width, 5);
    EXPECT_EQ(lines.dashed.lineStyle.bits, plain.dashed.lineStyle.bits);  // a weight makes nothing solid
    EXPECT_EQ(lines.dashed.lineStyle.pattern, GRxLineStyle::Custom);
    EXPECT_EQ(lines.otherSolid.color, plain.solid.color);
    EXPECT_EQ(lines.otherDashed.lineStyle, plain.dashed.lineStyle);
    if (round == 0) {
      EXPECT_EQ(Stacks(), stacks);
    }
  }
}

TEST_F(SketchLookTest, ImposedDashesLeaveEachLineItsWeight) {
  const Lines plain = Drawn();
  GRxLineStyle dotted;
  dotted.SetCustomPattern(1, 0x5555);
  PushAttr<Imposed>(first, dotted, Imposed::LinePattern);
  const Lines lines = Drawn();
  EXPECT_EQ(lines.solid.lineStyle.bits, 0x5555);
  EXPECT_EQ(lines.dashed.lineStyle.bits, 0x5555);
  EXPECT_EQ(lines.solid.lineStyle.width, plain.solid.lineStyle.width);
  EXPECT_EQ(lines.dashed.lineStyle.width, plain.dashed.lineStyle.width);
}

TEST_F(BracketTest, ImposedDashesAreForCurvesAlone) {
  GRxLineStyle dotted;
  dotted.SetCustomPattern(1, 0x5555);
  PushAttr<Imposed>(node, dotted, Imposed::LinePattern);
  // The kind of a primitive doesn't tell what it belongs to, so lines are grouped by colour. A set
  // of {true} means that all lines of a colour were dotted, {false} that none was, and both values
  // that they were mixed.
  std::map<std::array<float, 3>, std::set<bool>> isDotted;  // by colour
  for (const GRxPrimitive& drawn : LoggedView(&root).Frame())
    if (drawn.kind == GRxPrimitive::Lines || drawn.kind == GRxPrimitive::LineStrip) {
      const GRxDrawState& state = *drawn.state;
      isDotted[{state.color.red, state.color.green, state.color.blue}].insert(state.lineStyle.bits == 0x5555);
    }
  std::multiset<std::set<bool>> looks;
  for (const auto& [color, look] : isDotted) looks.insert(look);
  EXPECT_EQ(looks.count({true}), 2u);   // curves and construction lines
  EXPECT_EQ(looks.count({false}), 3u);  // dimensions, constraints and freedoms
  // Two and three make five, so no colour is left with a mixed set.
  EXPECT_EQ(looks.size(), 5u);
}

TEST_F(SketchLookTest, DimmingKeepsEachHueAndLeavesNothing) {
  const Lines plain = Drawn();
  const auto isPaler = [](const GRxDrawState& dimmed, const GRxColor& own) {
    const GRxColor color = dimmed.material.GetColor();
    // Paler means more than 0.2 above the own green, while the order of red and blue tells that
    // the hue is kept: with an own green of 0.3 the dimmed one must exceed 0.5.
    return color.green > own.green + 0.2 && (color.red > color.blue) == (own.red > own.blue);
  };
  const std::vector<const void*> stacks = Stacks();
  const SmartPtr<Imposed> imposed = PushAttr<Imposed>(first);
  imposed->EnableConstraintInferenceScope();
  Lines lines = Drawn();
  EXPECT_TRUE(isPaler(lines.solid, plain.solid.color));
  EXPECT_TRUE(isPaler(lines.dashed, plain.dashed.color));
  EXPECT_EQ(lines.otherDashed.color, plain.dashed.color);
  EXPECT_EQ(Stacks(), stacks);

  node->GetDisplayList()->SetAttributes(nullptr);  // now the solid line has no colour at all
  // The stacks were changed by hand just now, so the comparison needs a new starting point.
  const std::vector<const void*> bare = Stacks();
  EXPECT_TRUE(isPaler(Drawn().dashed, plain.dashed.color));
  EXPECT_EQ(Stacks(), bare);

  imposed->SetColor(c_red);
  lines = Drawn();
  EXPECT_TRUE(isPaler(lines.solid, c_red));
  EXPECT_EQ(lines.solid.material, lines.dashed.material);
}

TEST_F(SketchLookTest, AllButTheEditedOccurrenceFade) {
  PushAttr<KWxSketchDimsVisAttribute>(second, false);
  view.Frame();
  const std::vector<const void*> stacks = Stacks();
  {
    // Lasts to the end of the block and names one occurrence by its path, so the other fades
    // although both share the node.
    const EditedSketch editing(root, PathOf(&first, &part, node));
    const Lines lines = Drawn();
    EXPECT_EQ(lines.solid.color.alpha, 1);
    EXPECT_EQ(lines.otherSolid.color.alpha, 0.25);
    EXPECT_EQ(lines.otherDashed.color.alpha, 0.25);
    EXPECT_EQ(Stacks(), stacks);

    node->Invalidate(false, TGxSceneNode::Rebuild);
    EXPECT_EQ(view.Texts().size(), 1u);  // the faded one still finds its constraint list to hide
    Document loaded(document.Save());
    // The last strip is the dashed line of the second occurrence, which was faded at the time of
    // saving; at full alpha it shows that the fading is not stored.
    EXPECT_EQ(LoggedView(loaded.SceneRoot()).Frame(GRxPrimitive::LineStrip).back().state->color.alpha, 1);
  }
  EXPECT_EQ(Drawn().otherSolid.color.alpha, 1);
}

TEST_F(SketchLookTest, OnlyTheEditedSketchIsLeftOutOfRetaining) {
  EXPECT_TRUE(node->Has2DComponent());
  preferences.SetUse2DRetained(true);
  EXPECT_FALSE(node->Has2DComponent());
  SCxSketchNode& other = Show(*RSe::New<Sketch>(document.Model()), root);
  const EditedSketch editing(root, PathOf(node));
  EXPECT_TRUE(node->Has2DComponent());
  EXPECT_FALSE(other.Has2DComponent());
  view.Frame();
  // Of the two sketches, only the one that isn't edited starts a list.
  EXPECT_EQ(view.target.Find("BeginList").size(), 1u);
}

// Whichever request meets the rebuild, and whichever occurrence it is about.
TEST_F(SketchLookTest, DimensionsStayHiddenInTheirOccurrenceThroughRebuilds) {
  PushAttr<KWxSketchDimsVisAttribute>(first, false);
  // Each round rebuilds; in the second the bounds meet the rebuild before the frame does, in the
  // others the frame itself.
  for (const bool boundsFirst : {false, true, false}) {
    node->Invalidate(false, TGxSceneNode::Rebuild);
    if (boundsFirst) view.walk.Bounds();
    const std::vector<GRxPrimitive> texts = view.Frame(GRxPrimitive::Text);
    ASSERT_EQ(texts.size(), 1u);
    EXPECT_EQ(texts[0].state->modelingMatrix.translation().y, 5);
  }
}

TEST_F(SketchTest, BothKindsHeedTheirOwnVisibilityAndThatOfDimensions) {
  Show(BracketSketch(document).sketch, root);
  Show(PipeRoute(document).sketch, root);
  // Texts by origin, 20 in all. The label belongs to the planar sketch but is no dimension, so it
  // goes with the sketch and stays when dimensions are hidden.
  constexpr std::size_t c_planar = 13, c_label = 1, c_inSpace = 6;
  using Push = void (*)(TGxSceneNode&);
  const std::pair<Push, std::size_t> cases[] = {
      {[](TGxSceneNode& n) { PushAttr<KWxSketchNodeVisAttribute>(n, false); }, c_inSpace},
      {[](TGxSceneNode& n) { PushAttr<KWxSketch3dNodeVisAttribute>(n, false); }, c_planar + c_label},
      {[](TGxSceneNode& n) { PushAttr<KWxSketchDimsVisAttribute>(n, false); }, c_label},
      {[](TGxSceneNode& n) { PushAttr<SCxSketchDimensionVisibilityAttr>(n, false); }, c_label},
      {[](TGxSceneNode& n) { PushAttr<KWxSketchDimsVisAttribute>(n), PushAttr<SCxSketchDimensionVisibilityAttr>(n); },
       c_planar + c_label + c_inSpace}};
  for (const auto& [push, texts] : cases) {
    // Attributes of the case before would otherwise still hide things.
    root.SetAttributeStack(nullptr);
    push(root);
    EXPECT_EQ(LoggedView(&root).Texts().size(), texts);
  }
}

TEST_F(SketchTest, ShadowsOfPlanarSketchesAndOfDimensionsInSpaceCanBeSwitchedOff) {
  Show(BracketSketch(document).sketch, root);
  Show(PipeRoute(document).sketch, root);
  LoggedView view(&root);
  preferences.SetShadowOption(TGxDisplayPreferences::DimensionShadow, false);
  // The option alone takes nothing away, since this is not yet a shadow pass; in one, the 6
  // dimensions in space go and 14 of 20 texts remain.
  EXPECT_EQ(view.Texts().size(), 20u);
  view.context.SetRenderStyle(TGxRenderStyle::ShadowPass, true);
  EXPECT_EQ(view.Texts().size(), 14u);
  preferences.SetShadowOption(TGxDisplayPreferences::SketchShadow, false);
  EXPECT_TRUE(view.Texts().empty());
  EXPECT_FALSE(view.Frame().empty());
}

TEST_F(SketchLookTest, InADrawingItLiesInTheBandOfAnnotations) {
  EXPECT_EQ(Drawn().solid.farthest, 1);
  // While this object exists the document is drawn as a drawing, and the same line moves from a
  // depth range ending at 1 to one from 0.051 to 0.2.
  const FWxSceneDoc drawing(&document.Database(), IFxDocument::Drawing);
  EXPECT_FLOAT_EQ(Drawn().solid.nearest, 0.051f);
  EXPECT_FLOAT_EQ(Drawn().solid.farthest, 0.2f);

  const std::tuple<std::int32_t, bool, float> bands[] = {
      {DepthBand::Imported, false, 0.91f}, {DepthBand::Imported, true, 0.051f}, {2, true, 0}};
  for (const auto& [kind, onTop, nearest] : bands) {
    preferences.SetDrawOrlaNodeTop(onTop);
    TGxRenderContext context(&view.context);
    RenderInDepthRange(node, &context, kind);
    EXPECT_FLOAT_EQ(view.target.Find("DrawLineStrip").back()->state->nearest, nearest);
    // The range must be put back, or whatever is drawn next would be squeezed into it.
    EXPECT_EQ(view.target.calls.back().state->nearest, 0);
  }
}

}  // namespace
