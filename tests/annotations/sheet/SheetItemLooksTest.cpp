// How single items look: by their layer, highlighted, and in the optimised copy.

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListOptimizer.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "tests/annotations/SheetFixture.h"
#include "tests/support/Colors.h"

#include <memory>
#include <random>

namespace {

// Holds the list the tests work on. It is a raw pointer, so once a test deletes it, neither Draw
// nor Optimized may be called.
class ItemLookTest : public SheetTest {
 protected:
  TGxDisplayList* list = New<TGxDisplayList>();

  std::vector<GRxPrimitive> Draw() {
    return Drawn([&] { list->Draw(&graphics, nullptr); });
  }
  std::unique_ptr<TGxDisplayList> Optimized() {
    return std::unique_ptr<TGxDisplayList>(TGxDisplayListOptimizer(list).Apply(nullptr).GetTarget());
  }
};

// A colour or width set on the item beats the layer's, whichever attribute was pushed first, and
// what the item leaves open comes from the layer. So red with the layer gives red at the layer's
// width of 0.025 in both orders, and the wide style gives blue at 0.07.
TEST_F(ItemLookTest, ALayerGivesWhatTheItemDoesNotSayItself) {
  const RSeRef<FBxLayerStyle> centre = drawing.Directory().Style(Layer::Centre);
  centre->Color(c_blue);
  const auto layer = [&] { return New<TGxLayerPrimAttr>(centre, 5, 2.0); };
  const auto red = [&] { return New<TGxColorMaterialPrimAttr>(c_red, 0); };
  const auto wide = [&] {
    auto* width = New<TGxLineStylePrimAttr>(GRxLineStyle::Drafting(GRxLineStyle::Continuous, 0.07), 0);
    // Limits the attribute to the weight. Otherwise its continuous pattern would count too and
    // displace the layer's dashes, which are expected below.
    width->SetAspects(TGxLineStylePrimAttr::Weight);
    return width;
  };
  const struct {
    std::vector<TGxPrimitiveAttr*> attributes;
    GRxColor color;
    float width;
  } cases[] = {{{layer()}, c_blue, 0.025f},
               {{layer(), red()}, c_red, 0.025f},
               {{red(), layer()}, c_red, 0.025f},
               {{layer(), wide()}, c_blue, 0.07f},
               {{wide(), layer()}, c_blue, 0.07f}};
  for (const auto& [attributes, color, width] : cases) {
    // Empties the list of the last case, so that index 0 is the line with the attributes and index
    // 1 the plain one.
    list->RemoveAll(true);
    TGxDisplayListItem* line = AddLine(list, 1);
    for (TGxPrimitiveAttr* attribute : attributes) line->PushAttribute(attribute);
    AddLine(list, 2);
    const std::vector<GRxPrimitive> drawn = Draw();
    EXPECT_EQ(drawn.at(0).state->color, color);
    EXPECT_EQ(drawn[0].state->lineStyle.width, width);
    EXPECT_EQ(drawn[0].state->lineStyle.dashes, centre->LineStyle().dashes);
    EXPECT_EQ(drawn[0].state->lineStyle.scale, 2);
    EXPECT_EQ(drawn.at(1).state->lineStyle, GRxLineStyle());
  }
}

TEST_F(ItemLookTest, AHighlightWinsOverEveryColourAndLeavesNone) {
  Plot(Leader({P(0, 0), P(1, 1)}, u"note", c_sheetStyle)).AddTo(*list);
  // Even a colour of priority 99 has to give way to the highlight.
  AddLine(list, 1)->PushAttribute(New<TGxColorMaterialPrimAttr>(GRxMaterial(c_red), 99));
  for (const bool nested : {false, true}) {
    GRxColor color = c_green;
    const auto drawn = Drawn([&] { DLxDisplayListUtils::DrawHilited(&graphics, list, true, &color, nested); });
    ASSERT_EQ(drawn.size(), 4u);
    for (const GRxPrimitive& primitive : drawn) {
      EXPECT_EQ(primitive.state->material.GetColor(), c_green);
      EXPECT_EQ(primitive.state->depthTest, nested);
    }
    EXPECT_EQ(drawn[2].writing->style.height, 0.35f);
  }
  // Highlighting may leave neither another draw target nor an attribute on the list, or the plain
  // drawing below would not be red again.
  EXPECT_EQ(graphics.GetDrawTarget(), &target);
  EXPECT_FALSE(list->GetAttributes());
  const auto plain = Drawn([&] { DLxDisplayListUtils::DrawHilited(&graphics, list, false, nullptr, false); });
  EXPECT_EQ(plain.back().state->material.GetColor(), c_red);
}

TEST_F(ItemLookTest, VisibilityIsStackedUnlessItMayBeReused) {
  // The first call adds an attribute, the second changes that one, and the third, which may not
  // reuse it, stacks another: two for three calls.
  for (const bool reuse : {true, true, false}) DLxDisplayListUtils::SetItemVisibility(list, false, 2, reuse);
  EXPECT_EQ(list->GetAttributes()->Size(), 2);
}

TEST_F(ItemLookTest, TheOptimiserMergesOnlyNeighboursThatLookAlike) {
  const auto colored = [&](double y, const GRxColor& color, std::int32_t priority) {
    AddLine(list, y)->PushAttribute(New<TGxColorMaterialPrimAttr>(color, priority));
  };
  AddLine(list, 1), AddLine(list, 2);
  colored(3, c_red, 0), colored(4, c_red, 0);
  colored(5, c_red, 1);
  colored(6, c_green, 1);
  TGxDisplayListItem* named = AddLine(list, 7, 42);
  TGxDisplayList* nested = AddList(list);
  AddLine(nested, 8), AddLine(nested, 9);
  AddLine(list, 10);

  const auto copy = Optimized();
  std::vector<std::int32_t> sizes;
  for (std::int32_t i = 0; i < copy->Size(); ++i) {
    const auto* set = RSe::Cast<TGxDisplayListPolyLineSet>(copy->GetItem(i).GetTarget());
    sizes.push_back(set ? set->Size() : 0);
  }
  EXPECT_EQ(sizes, (std::vector{2, 2, 1, 1, 0, 0, 1}));
  EXPECT_EQ(copy->GetItem(4)->GetId(), 42u);
  EXPECT_NE(copy->GetItem(4).GetTarget(), named);
  EXPECT_EQ(copy->GetItem(5)->AsList()->Size(), 1);
  EXPECT_TRUE(copy->IsConsistent());
}

// Dashed chains of lines, placed lists, switches, items of other lists.
TEST_F(ItemLookTest, TheOptimisedCopyPaintsTheSamePixels) {
  std::mt19937 random(20);
  const auto place = [&] { return std::uniform_real_distribution(-0.9, 0.9)(random); };
  TGxDisplayList* into = list;
  OlGePoint3d pen;
  for (int i = 0; i < 300; ++i) {
    // Each 30th line opens a new layer list, ten in all, either in the outermost list or inside
    // the previous one, so rotations can add up over several levels.
    if (i % 30 == 0) {
      into = &AddLayerList(random() % 2 ? *list : *into, random() % 2 ? Layer::Hidden : Layer::Construction);
      into->SetTransform(OlGeMatrix3d::rotation(place(), OlGeVector3d::kZAxis));
    }
    // About three lines in four start where the last one ended, which makes the chains.
    const OlGePoint3d from = random() % 4 ? pen : P(place(), place());
    pen = P(place(), place());
    into->Add(New<TGxDisplayListLine>(from, pen), random() % 10 == 0);
  }
  auto* cases = New<TGxDisplayListSwitch>();
  cases->PushAttribute(New<TGxSwitchCasePrimAttr>(1, 0));
  AddLine(cases, -0.95);
  cases->AddRemoteItem(AddLine(New<TGxDisplayList>(), 0.95));
  list->Add(cases);

  const auto pixelsOf = [&](TGxDisplayList& drawn) {
    GRxSoftwareTarget painter(&display);
    TGxGraphicsContext view(&painter);
    painter.Clear(GRxBuffer::ColorAndDepth);
    drawn.Draw(&view, nullptr);
    return painter.Picture().colors;
  };
  const auto copy = Optimized();
  const std::vector<std::uint32_t> plain = pixelsOf(*list);
  // Two empty pictures would be equal as well, so fewer than nine pixels in ten may have the
  // colour of the first.
  EXPECT_LT(std::ranges::count(plain, plain[0]), plain.size() * 0.9);
  // Deleted before the copy is painted: the copy may not lean on items of its source.
  delete list;
  EXPECT_TRUE(pixelsOf(*copy) == plain);
}

}  // namespace
