/*
 * Runs the colour mappers, the analysis styles and the client graphics and tolerance attributes
 * against known results. The mapper tests need no drawing: they ask for the colour of a number and
 * compare it. The style tests apply a style to a recording target, which keeps a draw state with
 * each call, and then look at the state of the last call and at the texture set there. Shader
 * support and the zebra shader switch outlive a single test, so the fixture's destructor puts both
 * back, and tests rely on finding the switch on.
 */
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxClientGraphicsTexturePrimAttr.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/analysis/TGxToleranceAnalysisAttribute.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "host/utility/UTxTextCommand.h"
#include "tests/bodydl/analysis/StyleFlags.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

const GRxColor c_red(1, 0, 0, 1), c_green(0, 1, 0, 0.5f), c_blue(0, 0, 1, 1), c_none(0, 0, 0, 0);

// --- Mappers ---------------------------------------------------------------------------------------------------------

TEST(AnalysisColors, BandsAndGradients) {
  // With one colour more than values the colours are bands, and a limit belongs to the band above
  // it: 0 gives green, 1 gives blue. With as many colours as values they blend: 0.25 gives three
  // quarters red and one quarter blue. With equal limits the last one starts the blend, so 0.5 in
  // {0, 0, 1} lies between green and blue; the alpha expected there is green's 0.5, not the mean
  // of 0.75.
  struct {
    // Counts that fit neither rule still give an answer. A value that no limit exceeds gets the
    // last colour, hence blue from four colours at 1, and the lone red at 2. If either list is
    // empty, the result is the transparent c_none.
    std::vector<double> values;
    std::vector<GRxColor> colors;
    double value;
    GRxColor color;
  } const c_cases[] = {
      {{0, 1}, {c_red, c_green, c_blue}, -1, c_red},
      {{0, 1}, {c_red, c_green, c_blue}, 0, c_green},
      {{0, 1}, {c_red, c_green, c_blue}, 0.5, c_green},
      {{0, 1}, {c_red, c_green, c_blue}, 1, c_blue},
      {{0, 1}, {c_red, c_blue}, 0.25, {0.75f, 0, 0.25f, 1}},
      {{0, 1}, {c_red, c_blue}, -5, c_red},
      {{0, 1}, {c_red, c_blue}, 5, c_blue},
      {{0, 0, 1}, {c_red, c_green, c_blue}, 0.5, {0, 0.5f, 0.5f, 0.5f}},
      {{}, {c_red}, 0, c_none},
      {{0, 1, 2}, {}, 2, c_none},
      {{0, 1, 2}, {c_red}, 2, c_red},
      {{0, 1}, {c_red, c_red, c_green, c_blue}, 1, c_blue},
      {{5, 0, 1}, {c_red, c_green, c_green, c_blue}, 2, c_red},  // the first limit above it
  };
  for (const auto& [values, colors, value, color] : c_cases) {
    TGxColorBandAnalysisColorMapper mapper;
    mapper.SetValues(values);
    mapper.SetColors(colors);
    EXPECT_EQ(mapper.GetMappedColor(value), color) << values.size() << " values, " << colors.size() << ", " << value;
  }
}

TEST(AnalysisColors, Hues) {
  struct {
    double lower, upper;
    std::int32_t bands;
    // With 18 bands, 16 lie within the limits and one beyond each end. The value 0.5 falls in
    // inner band 8, whose middle is 8.5 / 16. The upper limit itself still counts as inside and
    // gives 16.5 / 16, a little past the end of the range, while 1.01 gives exactly 1. With 2 or 0
    // bands the hue runs smoothly. Swapped limits reverse it: (0.3 - 1) / (0 - 1) = 0.7. Equal
    // limits give 0.5 on the limit, 0 below and 1 above.
    double value, hue;  // as a share of the range of hues
  } const c_cases[] = {
      {0, 1, 18, 0.5, 8.5 / 16}, {0, 1, 18, -1, 0}, {0, 1, 18, 1, 16.5 / 16}, {0, 1, 18, 1.01, 1}, {0, 1, 2, 0.3, 0.3},
      {1, 0, 0, 0.3, 0.7},       {1, 0, 0, 2, 0},   {2, 2, 18, 2, 0.5},       {2, 2, 18, 1, 0},    {2, 2, 18, 3, 1},
  };
  for (const auto& [lower, upper, bands, value, share] : c_cases) {
    const TGxStandardHueAnalysisColorMapper mapper(lower, upper, -0.333, 0.333, bands);
    GRxColor promised(0, 0, 0, 1);
    const double hue = -0.333 + 0.666 * share;
    GRxUtil::HLStoRGB(static_cast<float>(hue), 0.5f, 1, promised.red, promised.green, promised.blue);
    const GRxColor mapped = mapper.GetMappedColor(value);
    EXPECT_NEAR(mapped.red, promised.red, 1e-5) << value;
    EXPECT_NEAR(mapped.green, promised.green, 1e-5) << value;
    EXPECT_NEAR(mapped.blue, promised.blue, 1e-5) << value;
  }
}

TEST(AnalysisColors, EqualMappersHoldTheSame) {
  TGxColorBandAnalysisColorMapper a, b;
  a.AddValue(1), b.AddValue(1);
  EXPECT_TRUE(a.IsEqual(b));
  b.AddValue(2);
  EXPECT_FALSE(a.IsEqual(b));
  EXPECT_FALSE(b.IsEqual(a));
  // A mapper of another kind is unequal whatever it holds.
  EXPECT_FALSE(a.IsEqual(TGxStandardHueAnalysisColorMapper(0, 1, 0, 1, 3)));
}

// --- Styles ----------------------------------------------------------------------------------------------------------

class AnalysisStyles : public testing::Test {
 protected:
  // The target is built from the address of the display, so the display has to be declared first.
  GRxDisplay display{{0, 0, 100, 100}};
  GRxRecordingTarget target{&display};
  TGxZebraAnalysisStyle zebra{u"zebra", c_noFlag, TGxZebraAnalysisStyle::BarsZ};
  TGxDraftAnalysisStyle draft{u"draft", c_noFlag, nullptr};
  TGxCurvatureAnalysisStyle curvature{u"curvature"};

  // Without this, a test that switches the shader off or turns support on would change which way
  // the zebra is drawn in later tests.
  ~AnalysisStyles() override {
    SetQVRSupport(0);
    Command(u"on");
  }
  static WString Command(const WString& words) {
    UTxTextCommandParameters parameters(words);
    UTxTextCommand* command = UTxTextCommand::Find(u"zebrashader");
    // If no such command is registered the answer is empty, so the comparison in the test fails
    // instead of a null pointer being used.
    return command ? command->Execute(parameters) : WString();
  }
  // Needs at least one recorded call. It shows the last one, so it must be read between applying
  // and unapplying to see what a style has set.
  const GRxDrawState& State() { return *target.calls.back().state; }
  // Applies the style once and returns the texture manager's own image for it, so that a test can
  // look at its pixels or change them. The image is recognised by sharing its pixel buffer with
  // the recorded texture, not by equal content. The result is null if the style set no texture.
  GRxImage* Texture(TGxTexturedAnalysisStyle& style) {
    target.calls.clear();
    style.OnApply(&target);
    const auto texture = State().texture;
    style.OnUnApply(&target);
    TGxTextureStyle* all =
        TGxDataUtil::GetSceneManager()->GetTextureStyleManager()->GetStyle(TGxTextureStyleManager::Analysis);
    // The search starts at 1, so image 0 is never returned. Testing the texture in the loop
    // condition also keeps it from being dereferenced when there is none.
    for (std::int32_t i = 1; texture && i < all->Size(); ++i)
      if (GRxImage* image = all->GetImage(i); image && image->SharedPixels() == texture->picture.pixels) return image;
    return nullptr;
  }
};

TEST_F(AnalysisStyles, LeaveTheDrawTargetAsItWas) {
  const OlGeMatrix3d matrix = OlGeMatrix3d::scaling(3);
  target.SetColor(c_red);
  target.SetTextureMatrix(matrix);
  // Both ways of drawing are covered: at 0 the zebra uses a texture, at 2 a shader.
  for (const std::int32_t support : {0, 2}) {
    SetQVRSupport(support);
    for (TGxAnalysisStyle* style : {static_cast<TGxAnalysisStyle*>(&zebra), static_cast<TGxAnalysisStyle*>(&draft),
                                    static_cast<TGxAnalysisStyle*>(&curvature)}) {
      SCOPED_TRACE(ToUtf8(style->GetStyleName()));
      // Set again for each style, because the curvature style leaves set 0 behind and the next one
      // would otherwise not start from 1.
      target.SetTextureCoordinateSet(1);
      TGxGraphicsContext view(&target);
      TGxAnalysisStylePrimAttr attribute(style, nullptr, 100);
      attribute.Apply(&target, view.GetPrimAttrCtx());
      EXPECT_GT(target.calls.back().pushDepth, 0);
      attribute.UnApply(&target, view.GetPrimAttrCtx());
      EXPECT_EQ(target.calls.back().pushDepth, 0);
      EXPECT_EQ(State().color, c_red);
      EXPECT_EQ(State().textureMatrix, matrix);
      // The curvature style does not bring back the earlier set but ends on 0; the other two leave
      // 1 as it was.
      EXPECT_EQ(State().textureCoordinateSet, style == &curvature ? 0 : 1);
      EXPECT_FALSE(State().texture);
    }
  }
}

TEST_F(AnalysisStyles, EachChannelReadsItsOwnCurvature) {
  const struct {
    // The set is the texture coordinate set to be selected, and the column is the coordinate in it
    // that feeds the first row of the matrix. Channels 0 and 1 share set -1, 2 and 3 share set -2.
    // The value -1 is none of these and is treated like 3.
    std::int32_t channel, set, column;
  } cases[] = {{0, -1, 0}, {1, -1, 1}, {2, -2, 0}, {3, -2, 1}, {-1, -2, 1}};
  for (const auto& [channel, set, column] : cases) {
    SCOPED_TRACE(channel);
    curvature.SetDisplayChannel(TGxCurvatureAnalysisStyle::EDisplayChannel{channel});
    curvature.OnApply(&target);
    EXPECT_EQ(State().textureCoordinateSet, set);
    EXPECT_EQ(State().textureMatrix(0, column), 0.5);
    curvature.OnUnApply(&target);
  }
}

TEST_F(AnalysisStyles, AreNotAppliedOnceTheirSetupIsGone) {
  const RSeRef<TGxAnalysisSetup> setup = new TGxAnalysisSetup(u"draft", c_noFlag, 1);
  TGxAnalysisStylePrimAttr attribute(&draft, setup, 100);
  // A deleted setup differs from having none: an attribute built with a null setup is applied, as
  // the first style test shows. Here neither call may record anything, since an unapply without
  // its apply would upset the target's stack.
  setup->Delete();
  attribute.OnApply(&target, nullptr);
  attribute.OnUnApply(&target, nullptr);
  EXPECT_TRUE(target.calls.empty());
}

TEST_F(AnalysisStyles, FillTheirTextureOnlyWhenItIsStale) {
  GRxImage* image = Texture(curvature);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->GetWidth(), 1024);
  const auto pixels = image->SharedPixels();
  EXPECT_EQ(Texture(curvature), image);
  // The same buffer after a second apply shows that the texture was not filled again.
  EXPECT_EQ(image->SharedPixels(), pixels);

  // A copy is needed because the style refills the same image object, so the pointer alone cannot
  // show a change.
  const GRxImage before = *image;
  curvature.SetGradient(true);
  EXPECT_EQ(Texture(curvature), image);
  EXPECT_FALSE(*image == before);

  std::fill_n(image->GetPixels(), 4, std::uint8_t{7});  // somebody else fills it
  // The stamp tells a style whether the content is still its own. With a foreign stamp the next
  // apply has to fill the image again, which overwrites the 7s in the first pixel.
  image->SetStamp(-5);
  EXPECT_EQ(Texture(curvature), image);
  EXPECT_NE(image->GetPixels()[0], 7);

  curvature.SetColorMapper(nullptr);  // nothing to colour with
  EXPECT_FALSE(Texture(curvature));
}

TEST_F(AnalysisStyles, DraftRampIsEvenlySpreadBySine) {
  // The limits of 1.6 lie just outside the steepest drafts, asin(1) = 1.5708, so no tested angle
  // is cut off at an end. Zero bands make the hue smooth.
  auto* hues = new TGxStandardHueAnalysisColorMapper(-1.6, 1.6, -0.333, 0.333, 0);
  draft.SetColorMapper(hues);
  GRxImage* image = Texture(draft);
  ASSERT_TRUE(image);
  for (const double sine : {-1.0, -0.5, 0.0, 0.5, 1.0}) {
    // The ramp is linear in the sine and leaves a margin of 0.01 at both ends: sine -1 falls on
    // column 10, 0 on column 512 and 1 on column 1013. The colour there must be that of the angle,
    // hence the asin below.
    const auto column = static_cast<std::int32_t>(std::lround((0.5 + 0.49 * sine) * 1023));
    const GRxColor promised = hues->GetMappedColor(std::asin(sine));
    EXPECT_NEAR(image->GetPixels()[4 * column], promised.red * 255, 12) << sine;
    EXPECT_NEAR(image->GetPixels()[4 * column + 2], promised.blue * 255, 12) << sine;
  }
  // The length is 5 on purpose. The normal (0, 0.6, 0.8) points along the pull, so its sine is 1
  // and u is 0.5 + 0.49 = 0.99; without normalising, it would be 2.95. Flipping gives 0.5 - 0.49 =
  // 0.01.
  const OlGeVector3d pull = OlGeVector3d(0, 3, 4);
  draft.SetPullDirection(pull);
  EXPECT_NEAR((draft.GetTextureMatrix() * OlGePoint3d(0, 0.6, 0.8)).x, 0.99, 1e-12);
  draft.SetFlip(true);
  EXPECT_NEAR((draft.GetTextureMatrix() * OlGePoint3d(0, 0.6, 0.8)).x, 0.01, 1e-12);
}

// A pixel shows the two columns that its draft lies between.
TEST_F(AnalysisStyles, ADraftAtWhichABandBeginsIsInThatBand) {
  for (const double degrees : {-60.0, -5.0, -0.5, 0.0, 0.5, 1.0, 3.0, 7.0, 60.0}) {
    const double least = degrees * std::numbers::pi / 180;
    auto* bands = new TGxColorBandAnalysisColorMapper;
    bands->SetValues({least});
    bands->SetColors({c_red, c_blue});
    draft.SetColorMapper(bands);
    GRxImage* image = Texture(draft);
    ASSERT_TRUE(image);
    // Columns have their centres at half steps, hence the - 0.5: this is the left one of the two
    // columns that get blended. For 0 degrees, 0.5 * 1024 - 0.5 = 511.5 gives 511, so columns 511
    // and 512 must both be blue, or red would mix into a face that just reaches the limit.
    const auto column = static_cast<std::int32_t>(std::floor((0.5 + 0.49 * std::sin(least)) * 1024 - 0.5));
    const auto blue = [&](std::int32_t i) { return image->GetPixels()[4 * i + 2]; };
    EXPECT_EQ(blue(column), 255) << degrees;
    EXPECT_EQ(blue(column + 1), 255) << degrees;
    // The band may not begin much too early either. The column in between is left open, as
    // rounding may put it on either side.
    EXPECT_EQ(blue(column - 2), 0) << degrees;
  }
}

// Asks both ways round, since the two operands may be of different classes and each brings its own
// comparison.
static bool AreEqual(TGxAnalysisStyle& a, TGxAnalysisStyle& b) { return a == b && b == a; }

TEST_F(AnalysisStyles, CompareWhatShows) {
  TGxCurvatureAnalysisStyle other(u"curvature");
  // The curvature range set here does not make the styles differ, while the gradient below does.
  other.SetMinMaxCurvatures(-7, 7);
  EXPECT_TRUE(AreEqual(curvature, other));
  other.SetGradient(true);
  EXPECT_FALSE(AreEqual(curvature, other));

  TGxZebraAnalysisStyle bars(u"zebra", c_noFlag, TGxZebraAnalysisStyle::BarsZ);
  EXPECT_TRUE(AreEqual(zebra, bars));
  bars.SetType(TGxZebraAnalysisStyle::BarsX);
  EXPECT_FALSE(AreEqual(zebra, bars));
  EXPECT_FALSE(AreEqual(zebra, draft));

  TGxDraftAnalysisStyle flipped(u"draft", c_noFlag, nullptr);
  EXPECT_TRUE(AreEqual(draft, flipped));
  flipped.SetFlip(true);
  EXPECT_FALSE(AreEqual(draft, flipped));

  // All three carry the same name, so a difference can come from their kind alone.
  TGxAnalysisStyle plain(u"same");
  TGxCurvatureCombAnalysisStyle combs(u"same");
  TGxCrossSectionAnalysisStyle sections(u"same");
  EXPECT_TRUE(AreEqual(plain, combs)) << "combs are none of the kinds that are asked for";
  EXPECT_FALSE(AreEqual(plain, sections));

  const FWxStyle none(u"draft");
  // The cast picks the assignment of the base class, which must still notice that the right side
  // is no draft style and throw rather than copy a part.
  EXPECT_THROW(static_cast<FWxStyle&>(draft) = none, std::bad_cast);
}

TEST_F(AnalysisStyles, ZebraShaderCommand) {
  // Without words the command flips the switch and reports the new state. With several words the
  // last one wins.
  EXPECT_EQ(Command(u""), u"zebrashader = off");
  EXPECT_EQ(Command(u""), u"zebrashader = on");
  EXPECT_EQ(Command(u"off"), u"zebrashader = off");
  EXPECT_EQ(Command(u"off on"), u"zebrashader = on");
}

TEST_F(AnalysisStyles, ZebraStripesComeFromAShaderOrATexture) {
  using Type = TGxZebraAnalysisStyle::EZebraType;
  // Applies the zebra and returns the arguments of its shader request, or an empty string if it
  // made none. It also checks that exactly one of shader and texture is in use. It does not
  // unapply, so each caller has to do that before the next round.
  const auto applied = [&] {
    target.calls.clear();
    zebra.OnApply(&target);
    const auto contexts = target.Find("ApplyLogicalContext");
    const std::string request = contexts.empty() ? "" : contexts.front()->arguments;
    EXPECT_EQ(State().texture == nullptr, !request.empty());
    return request;
  };
  EXPECT_EQ(applied(), "");  // the graphics system cannot
  zebra.OnUnApply(&target);

  SetQVRSupport(2);
  struct {
    // Type 3 differs from type 0 in the duty cycle alone, and the unknown type 9 is drawn like
    // type 0.
    std::int32_t type;
    const char* request;
  } const c_cases[] = {
      {0, "Direct3D9\\ZebraStripes.fx;;Xdir=1,0,0;Ydir=0,1,0;SampleSize=0.523599;DutyCycle=0.5"},
      {1, "Direct3D9\\ZebraStripes.fx;;Xdir=0,1,0;Ydir=0,0,1;SampleSize=0.523599;DutyCycle=0.5"},
      {3, "Direct3D9\\ZebraStripes.fx;;Xdir=1,0,0;Ydir=0,1,0;SampleSize=0.523599;DutyCycle=0.4"},
      {9, "Direct3D9\\ZebraStripes.fx;;Xdir=1,0,0;Ydir=0,1,0;SampleSize=0.523599;DutyCycle=0.5"},
  };
  for (const auto& [type, request] : c_cases) {
    zebra.SetType(Type{type});
    EXPECT_NE(applied().find(request), std::string::npos) << type;
    zebra.OnUnApply(&target);
  }

  // The switch may change meanwhile: what was applied is taken back.
  for (const WString& now : {WString(u"off"), WString(u"on")}) {
    applied();
    Command(now);
    // In the first round the shader is applied and then switched off, so one shader context must
    // still be taken back. The second round starts with the switch off and so uses a texture;
    // switching on before the unapply must not take back a context that was never set.
    const std::size_t expected = now == u"off";
    zebra.OnUnApply(&target);
    EXPECT_EQ(target.Find("UnApplyLogicalContext").size(), expected);
    EXPECT_EQ(target.calls.back().pushDepth, 0);
  }
}

// --- Client graphics, tolerances -------------------------------------------------------------------------------------

class ClientGraphics : public AnalysisStyles {
 protected:
  TGxGraphicsContext view{&target};

  // The colour that a vertex with this number gets.
  GRxColor ColorOf(TGxClientGraphicsTexturePrimAttr& attribute, double number) {
    attribute.Apply(&target, view.GetPrimAttrCtx());
    // Has to be taken before UnApply, whose calls would then be the last ones recorded.
    const GRxDrawState state = State();
    attribute.UnApply(&target, view.GetPrimAttrCtx());
    EXPECT_EQ(target.calls.back().pushDepth, 0);
    if (!state.texture || !state.texture->picture.pixels) return c_none;
    const double u = (state.textureMatrix * OlGePoint3d(number, 0, 0)).x;
    // Does by hand what the texture lookup does: the matrix turns the number into u, and u into a
    // column of four-byte pixels. Numbers outside the range are held at the first or last column.
    const auto column = std::clamp<std::int64_t>(std::lround(u * 1023), 0, state.texture->picture.width - 1);
    const std::uint8_t* pixel = state.texture->picture.pixels->data() + 4 * column;
    return {pixel[0] / 255.0f, pixel[1] / 255.0f, pixel[2] / 255.0f, pixel[3] / 255.0f};
  }
};

TEST_F(ClientGraphics, AreColouredByTheNumbersOfTheirVertices) {
  const RSeRef<TGxClientGrColorMapper> mapper = new TGxClientGrColorMapper;
  SmartPtr<TGxClientGraphicsTexturePrimAttr> attribute = new TGxClientGraphicsTexturePrimAttr(mapper, 1);
  // A mapper without values and colours yields no colour at all. The changes below go to the
  // mapper alone, and the same attribute has to pick them up at its next apply.
  EXPECT_EQ(ColorOf(*attribute, 0), c_none);
  mapper->SetValues({0, 10});
  mapper->SetColors({c_red, c_blue});
  EXPECT_EQ(ColorOf(*attribute, 0), c_red);
  EXPECT_EQ(ColorOf(*attribute, 10), c_blue);
  EXPECT_NEAR(ColorOf(*attribute, 5).red, 0.5, 0.01);
  mapper->AddColor(c_red);  // bands: red, blue, red
  EXPECT_EQ(ColorOf(*attribute, 5), c_blue);
  // Four colours for two values give nothing here, whereas the band mapper tested at the top still
  // answers with such counts.
  mapper->AddColor(c_red);  // neither
  EXPECT_EQ(ColorOf(*attribute, 5), c_none);

  // Another attribute takes the mapper over and takes it along at its end.
  SmartPtr<TGxClientGraphicsTexturePrimAttr> heir = new TGxClientGraphicsTexturePrimAttr(mapper, 1);
  attribute = nullptr;
  // The reference held by the test does not keep the mapper alive; the attributes do. It survives
  // the first attribute because the second has taken it over, and goes with the second.
  EXPECT_TRUE(mapper.HasTarget());
  heir = nullptr;
  EXPECT_FALSE(mapper.HasTarget());
}

TEST(ToleranceAnalysis, KnowsTheStatusOfFaces) {
  using Status = TGxToleranceAnalysisAttribute::Status;
  TGxToleranceAnalysisAttribute attribute, other;
  const MIxDualCurrency face(0, 5);
  // 2 is the answer for a face that was never added, and again after Clear.
  EXPECT_EQ(attribute.GetFaceStatus(face), 2);
  attribute.AddFaceStatus(face, Status{0});
  // Adding a face a second time replaces its status.
  attribute.AddFaceStatus(face, Status{1});
  EXPECT_EQ(attribute.GetFaceStatus(face), 1);
  EXPECT_FALSE(attribute == other);
  other.AddFaceStatus({0, 6}, Status{0});
  // The two now hold one face each and compare equal, although the faces, 5 and 6, and their
  // statuses differ.
  EXPECT_TRUE(attribute == other);
  attribute.Clear();
  EXPECT_EQ(attribute.GetFaceStatus(face), 2);
}

}  // namespace
