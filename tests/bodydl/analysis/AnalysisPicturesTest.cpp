/*
 * Renders analysed bodies in software and compares pixels with the colours that the geometry
 * promises. A test typically fills a picture with bodies, puts a style on the scene's root, draws
 * from a side where the place of interest can be seen, and reads the pixel at that point in space.
 * The curvature or draft there follows from a formula for the shape, and the style's own mapper
 * turns it into the expected colour. Band tests use a few plain colours instead, and combs are
 * checked as recorded lines.
 */
#include "app/model/CurvatureComb.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxClientGraphicsTexturePrimAttr.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "tests/bodydl/analysis/StyleFlags.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

constexpr double c_degree = std::numbers::pi / 180;

// Bodies seen without light, and the colours that show at places on them.
struct Picture {
  // Each member is built from the ones above it: the part from the document, the target from the
  // display, the view from the target. Their order must stay.
  Document document;
  Part part{document};
  GRxDisplay display{{0, 0, 600, 600}};
  GRxSoftwareTarget target{&display};
  TGxGraphicsContext view{&target};

  PMxBodyNode& Add(const MIxBODY& body) { return part.Add(body, {0.5f, 0.5f, 0.5f, 1}); }
  SmartPtr<TGxAnalysisStyleAttribute> Analyse(const RSeRef<TGxAnalysisStyle>& style,
                                              const TGxAnalysisSetup::Faces& faces = {}) {
    // Pushed on the root, so it covers every body in the document; faces narrow it down if there
    // are any.
    return PushAttr<TGxAnalysisStyleAttribute>(*document.SceneRoot().GetTarget(), style, nullptr, faces);
  }
  void Draw(const OlGeVector3d& from, const OlGeVector3d& up) {
    // Tests change a style between two draws, so what was prepared for the last look has to be
    // thrown away first.
    document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
    TGxSceneWalk walk(document.SceneRoot(), &view);
    const OlGePoint3d centre = walk.Bounds().Center();
    // The direction need not have length 1: {0, -1, 1} just puts the camera somewhat further off,
    // and Fit then settles what is visible.
    view.GetCamera().SetPositionTargetUpVector(centre + from * 100, centre, up);
    view.GetCamera().Fit(walk.Bounds(), 1);
    // Without light the pixel shows the colour itself and does not depend on how the face is
    // turned.
    target.EnableLighting(false);
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
    // At() projects points in world coordinates with the target's current state. Camera and matrix
    // are set again after the frame, since drawing the bodies may have left others behind.
    target.SetCamera(view.GetCamera());
    target.SetModelingMatrix({});
  }
  // Gives the colour at a point's place on the screen, moved by whole or part pixels. Draw must
  // have run before, and the point must not be hidden, or the colour of whatever lies in front of
  // it comes back.
  GRxColor At(const OlGePoint3d& point, double right = 0, double down = 0) {
    const OlGePoint2d pixel = target.WorldToDevice(point);
    return target.GetPixel(static_cast<std::int32_t>(std::floor(pixel.x + right)),
                           static_cast<std::int32_t>(std::floor(pixel.y + down)));
  }
};

// A place on a ring around z, by the angle about the tube: 0 outside, 90 degrees on top.
struct RingPlace {
  static constexpr double c_ring = 3, c_tube = 1.2;
  double angle;

  // The tube rests on the plane z = 0: angle 0 lies at radius 4.2 and height 1.2, 90 degrees at
  // radius 3 and height 2.4.
  OlGePoint3d Point(double turn) const {
    const double radius = c_ring + c_tube * std::cos(angle);
    return {radius * std::cos(turn), radius * std::sin(turn), c_tube + c_tube * std::sin(angle)};
  }
  double OfTube() const { return 1 / c_tube; }
  // Curvature along the ring, which changes its sign over the tube: 1 / 4.2 = 0.24 outside, 0 on
  // top, and -1 / 1.8 = -0.56 inside, where the surface is bent the other way.
  double OfRing() const { return std::cos(angle) / (c_ring + c_tube * std::cos(angle)); }
};

void ExpectNear(const GRxColor& shown, const GRxColor& promised, float tolerance) {
  EXPECT_NEAR(shown.red, promised.red, tolerance);
  EXPECT_NEAR(shown.green, promised.green, tolerance);
  EXPECT_NEAR(shown.blue, promised.blue, tolerance);
}

TEST(AnalysisPictures, CurvatureColoursAreThoseOfTheTrueCurvature) {
  using Style = TGxCurvatureAnalysisStyle;
  // Each range is a little wider than what the ring can show, so no colour is cut off at an end.
  // Gaussian curvature, for one, runs from about -0.46 to 0.2.
  struct {
    Style::EDisplayChannel channel;
    double minimum, maximum;
    double (*curvature)(const RingPlace&);
  } const c_channels[] = {
      {Style::Gaussian, -0.5, 0.2, [](const RingPlace& p) { return p.OfTube() * p.OfRing(); }},
      {Style::Mean, 0.1, 0.6, [](const RingPlace& p) { return (p.OfTube() + p.OfRing()) / 2; }},
      {Style::FirstPrincipal, 0.5, 1, [](const RingPlace& p) { return p.OfTube(); }},
      {Style::SecondPrincipal, -0.6, 0.3, [](const RingPlace& p) { return p.OfRing(); }},
  };
  Picture picture;
  picture.Add(mix::make_torus(picture.document.Partition(), RingPlace::c_ring, RingPlace::c_tube));
  const RSeRef<Style> style = RSe::New<Style>(picture.document.Graphics(), u"curvature");
  style->SetMaxFacetLength(0.02);
  const auto analysis = picture.Analyse(style);
  for (const bool gradient : {true, false}) {
    style->SetGradient(gradient);
    for (const auto& [channel, minimum, maximum, curvature] : c_channels) {
      SCOPED_TRACE(testing::Message() << "channel " << channel << (gradient ? ", gradient" : ", bands"));
      style->SetDisplayChannel(channel);
      style->SetMinMaxCurvatures(minimum, maximum);
      picture.Draw(OlGeVector3d::kZAxis, OlGeVector3d::kYAxis);
      // Seen from above, only the upper half of the tube shows, so the angles stay between 0 and
      // 180 degrees.
      for (const double degrees : {30, 65, 90, 117, 150}) {
        const RingPlace place{degrees * c_degree};
        const double share = (curvature(place) - minimum) / (maximum - minimum);
        // The place within one of 16 bands. For Mean at 90 degrees the curvature is 0.417, the
        // share 0.633, and 16 times that is 10.13; 0.13 is too close to the edge of the band, so
        // the angle is left out.
        const double inBand = share * 16 - std::floor(share * 16);
        if (!gradient && (inBand < 0.15 || inBand > 0.85)) continue;  // too near to the next colour
        SCOPED_TRACE(degrees);
        GRxColor promised = style->GetColorMapper()->GetMappedColor(share);
        for (float* part : {&promised.red, &promised.green, &promised.blue}) *part *= 0.7f;  // the base material's
        ExpectNear(picture.At(place.Point(0.7)), promised, gradient ? 0.06f : 0.02f);
      }
    }
  }
}

// Faces are merged into one mesh, and the body brings a texture of its own.
TEST(AnalysisPictures, CurvatureColoursHoldOnAllFacesOfATexturedBody) {
  using Style = TGxCurvatureAnalysisStyle;
  Picture picture;
  PMxBodyNode& cylinder = picture.Add(mix::make_cone(picture.document.Partition(), 1, 1, 2));
  auto* screws = RSe::New<TGxTexturePrimAttr>(&cylinder, TGxTextureStyleManager::ScrewThread,
                                              TGxTextureStyleManager::BuiltIn, nullptr, 5);
  // The display list must exist before the texture can be pushed on its group of faces.
  cylinder.PopulateWhenNeeded();
  cylinder.GetBodyDL()->GetAttributes(BodyGroup::Faces, true)->Push(screws);
  const RSeRef<Style> style = RSe::New<Style>(picture.document.Graphics(), u"curvature");
  style->SetGradient(true);
  style->SetDisplayChannel(Style::Mean);
  style->SetMinMaxCurvatures(-0.5, 1);
  const auto analysis = picture.Analyse(style);
  picture.Draw({0, -1, 1}, OlGeVector3d::kZAxis);
  const auto expect = [&](const OlGePoint3d& place, double curvature) {
    // Shifts the range from -0.5 to 1 into 0 to 1: a curvature of 0 becomes 1/3, and 0.5 becomes
    // 2/3.
    GRxColor promised = style->GetColorMapper()->GetMappedColor((curvature + 0.5) / 1.5);
    for (float* part : {&promised.red, &promised.green, &promised.blue}) *part *= 0.7f;
    ExpectNear(picture.At(place), promised, 0.03f);
  };
  expect({0, 0.2, 2}, 0);
  // On the wall, since 0.09 + 0.91 = 1. A cylinder of radius 1 is bent by 1 around and by 0 along,
  // so the mean is 0.5; the flat end before it has 0.
  expect({0.3, -std::sqrt(0.91), 1}, 0.5);
}

TEST(AnalysisPictures, CurvatureColoursTellABoreFromAShaft) {
  using Style = TGxCurvatureAnalysisStyle;
  // The bore has radius 1 and is hollow, so it is bent by -1 and 0; the shaft has radius 2, so 0.5
  // and 0. The first principal curvature is the larger of the two, with the sign counted.
  constexpr struct {
    Style::EDisplayChannel channel;
    double ofBore, ofShaft;
  } c_channels[] = {{Style::Mean, -0.5, 0.25}, {Style::FirstPrincipal, 0, 0.5}, {Style::SecondPrincipal, -1, 0}};
  Picture picture;
  picture.Add(mix::make_revolution(picture.document.Partition(), {{{1, 0}, {2, 0}, {2, 1}, {1, 1}}}));
  const RSeRef<Style> style = RSe::New<Style>(picture.document.Graphics(), u"curvature");
  style->SetGradient(true);
  style->SetMinMaxCurvatures(-1.5, 1);
  const auto analysis = picture.Analyse(style);
  for (const auto& [channel, ofBore, ofShaft] : c_channels) {
    SCOPED_TRACE(channel);
    style->SetDisplayChannel(channel);
    picture.Draw({0, -1, 1}, OlGeVector3d::kZAxis);
    // From the front and above one sees the shaft's near side, and through the opening the far
    // wall of the bore. Lower down, that wall would be hidden by the front rim.
    for (const auto& [place, curvature] : {std::pair(OlGePoint3d(0, 1, 0.7), ofBore), {{0, -2, 0.5}, ofShaft}}) {
      GRxColor promised = style->GetColorMapper()->GetMappedColor((curvature + 1.5) / 2.5);
      for (float* part : {&promised.red, &promised.green, &promised.blue}) *part *= 0.7f;
      ExpectNear(picture.At(place), promised, 0.03f);
    }
  }
}

TEST(AnalysisPictures, DraftColoursChangeWhereTheFaceTurnsPastThePullDirection) {
  Picture picture;
  picture.Add(mix::make_torus(picture.document.Partition(), RingPlace::c_ring, RingPlace::c_tube));
  const RSeRef<TGxDraftAnalysisStyle> style =
      RSe::New<TGxDraftAnalysisStyle>(picture.document.Graphics(), u"draft", c_noFlag, nullptr);
  style->SetMaxFacetLength(0.02);
  const auto analysis = picture.Analyse(style);
  auto* hues = dynamic_cast<TGxStandardHueAnalysisColorMapper*>(style->GetColorMapper());
  ASSERT_TRUE(hues);

  const auto check = [&](std::initializer_list<double> angles) {
    picture.Draw(OlGeVector3d::kXAxis, OlGeVector3d::kZAxis);
    for (const double degrees : angles) {
      SCOPED_TRACE(degrees);
      // At turn 0 the surface leans by just the angle about the tube, so that angle is the draft,
      // in radians. Flipping the pull direction changes its sign.
      const double draft = degrees * c_degree * (style->IsFlip() ? -1 : 1);
      ExpectNear(picture.At(RingPlace{degrees * c_degree}.Point(0)), hues->GetMappedColor(draft), 0.06f);
    }
  };
  check({-60, -20, -5, 5, 20, 60});  // beyond three degrees either way: two colours
  style->SetFlip(true);
  check({-60, -5, 5, 60});
  // The limits are in radians, about 57 degrees either way, so that all angles of the next check
  // fall inside the gradient.
  hues->SetValue(-1, true);
  hues->SetValue(1, false);
  style->SetGradient(true);
  check({-50, -30, -10, 0, 10, 30, 50});
}

// --- Bands -----------------------------------------------------------------------------------------------------------

const std::vector<GRxColor> c_bandColors = {{1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1}, {1, 1, 0, 1}, {0, 1, 1, 1}};

// The band whose colour shows, whatever the light; -1 for a mixture.
std::int32_t BandOf(const GRxColor& shown) {
  // Dividing by the strongest channel takes out the brightness: a shown (0.7, 0.7, 0) becomes (1,
  // 1, 0), which is band 3. The lower bound of 0.01 avoids dividing by zero, so black ends up as
  // -1.
  const float most = std::max({shown.red, shown.green, shown.blue, 0.01f});
  const auto isSame = [&](const GRxColor& color) {
    return std::abs(shown.red / most - color.red) < 0.02f && std::abs(shown.green / most - color.green) < 0.02f &&
           std::abs(shown.blue / most - color.blue) < 0.02f;
  };
  const auto found = std::ranges::find_if(c_bandColors, isSame);
  return found == c_bandColors.end() ? -1 : static_cast<std::int32_t>(found - c_bandColors.begin());
}

std::vector<GRxColor> ColorsBetween(const std::vector<double>& limits) {
  // There is one band more than there are limits. With five colours to choose from, no more than
  // four limits can be given.
  return {c_bandColors.begin(), c_bandColors.begin() + static_cast<std::ptrdiff_t>(limits.size()) + 1};
}

TEST(AnalysisPictures, ANumberOfAClientAtWhichABandBeginsIsInThatBand) {
  // A number equal to a limit belongs to the band above it, so limit 1 puts 0 in band 0 and 1 in
  // band 1. Where colours repeat, shown names the colour and not the band: with five limits 100
  // begins band 3, which has colour 1.
  const struct {
    std::vector<double> limits, numbers;
    std::vector<std::int32_t> shown, colors = {0, 1, 2, 3, 4};  // by their places in c_bandColors
  } c_cases[] = {
      {{1}, {0, 1, 2}, {0, 1, 1}},
      {{1, 2, 3, 4}, {0, 1, 2, 3, 4, 9}, {0, 1, 2, 3, 4, 4}},
      {{-3, 0, 1, 7}, {-9, -3, 0, 1, 7}, {0, 1, 2, 3, 4}},
      {{1e-9, 2e-9, 4e-9}, {0, 1e-9, 2e-9, 4e-9}, {0, 1, 2, 3}},
      {{100, 100.1, 100.23, 101}, {100 - 1e-5, 100.1 - 1e-5, 100.23 - 1e-5, 101 - 1e-5}, {1, 2, 3, 4}},  // rounded
      {{1, 10, 100, 1000}, {0, 1, 10, 100, 1000}, {0, 0, 2, 3, 4}},  // 1 cannot be told from 0
      {{1, 10, 100, 1000, 10000}, {0, 100, 1000, 10000}, {0, 1, 0, 1}, {0, 1, 0, 1, 0, 1}},
      {{1, 1e5, 1e10}, {0, 1e10}, {0, 3}},
  };
  for (const auto& [limits, numbers, shown, colors] : c_cases) {
    Picture picture;
    const RSeRef<TGxClientGrColorMapper> mapper = RSe::New<TGxClientGrColorMapper>(picture.document.Graphics());
    mapper->SetValues(limits);
    for (std::size_t i = 0; i <= limits.size(); ++i) mapper->AddColor(c_bandColors[colors[i]]);
    auto* client = RSe::New<TGxCustomGraphicsGroupDLNode>(picture.document.Graphics());
    picture.document.SceneRoot()->AddChild(client);
    for (std::size_t i = 0; i < numbers.size(); ++i) {
      auto* face = RSe::New<TGxDisplayListIndexedMesh>(client);
      const auto x = static_cast<float>(i);
      face->SetPoints(std::vector<GRxPoint3f>{{x, 0, 0}, {x + 1, 0, 0}, {x + 1, 1, 0}, {x, 1, 0}});
      face->SetIndices(std::vector<std::uint32_t>{0, 1, 2, 0, 2, 3});
      // Six coordinates, one for each index and not for each of the four points. All are equal, so
      // the square has one number throughout and nothing is interpolated.
      face->SetTextureCoordinates(std::vector<GRxTexCoord2>(6, {static_cast<float>(numbers[i]), 0}));
      face->PushAttribute(RSe::New<TGxClientGraphicsTexturePrimAttr>(face, mapper, 1));
      client->GetDisplayList()->Add(face);
    }
    picture.Draw(OlGeVector3d::kZAxis, OlGeVector3d::kYAxis);
    for (std::size_t i = 0; i < numbers.size(); ++i)
      EXPECT_EQ(BandOf(picture.At({i + 0.5, 0.5, 0})), shown[i]) << numbers[i] << " of limits from " << limits[0];
  }
}

// Of a shaft with that radius. Its end is flat, and stays so where a band begins close above 0.
TEST(AnalysisPictures, ACurvatureAtWhichABandBeginsIsInThatBand) {
  for (const double limit : {0.0, 0.001, 1 / 5.0, 1 / 3.0, 1.0, 2.0})
    for (const double least : {-1.0, 0.0}) {
      SCOPED_TRACE(testing::Message() << "limit " << limit << ", from " << least);
      constexpr double c_most = 2;
      // A shaft is bent by 1 / radius, so this radius meets the limit exactly. For 0 and 0.001
      // that is not practical; radius 4 gives 0.25, which is clearly above both.
      const double radius = limit > 0.1 ? 1 / limit : 4;
      Picture picture;
      picture.Add(mix::make_cone(picture.document.Partition(), radius, radius, radius));
      const RSeRef<TGxCurvatureAnalysisStyle> style =
          RSe::New<TGxCurvatureAnalysisStyle>(picture.document.Graphics(), u"curvature");
      style->SetDisplayChannel(TGxCurvatureAnalysisStyle::FirstPrincipal);
      style->SetMinMaxCurvatures(least, c_most);
      auto* bands = RSe::New<TGxColorBandAnalysisColorMapper>(style);
      // This mapper takes shares of the range and not curvatures: limit 0.2 in a range from -1 to
      // 2 becomes 1.2 / 3 = 0.4.
      bands->SetValues({(limit - least) / (c_most - least)});
      bands->SetColors(ColorsBetween({limit}));
      style->SetColorMapper(bands);
      const auto analysis = picture.Analyse(style);
      picture.Draw({0, -1, 1}, OlGeVector3d::kZAxis);
      EXPECT_EQ(BandOf(picture.At({0, -radius, radius / 2})), 1);
      // The flat end has curvature 0. That lies below every positive limit, but for limit 0 it is
      // the very beginning of band 1.
      EXPECT_EQ(BandOf(picture.At({0, 0, radius})), limit > 0 ? 0 : 1);
    }
}

TEST(AnalysisPictures, UprightAndLevelFacesKeepTheBandOfTheirDraft) {
  Picture picture;
  picture.Add(mix::make_box(picture.document.Partition(), {1, 1, 1}));
  const RSeRef<TGxDraftAnalysisStyle> style =
      RSe::New<TGxDraftAnalysisStyle>(picture.document.Graphics(), u"draft", c_noFlag, nullptr);
  const auto analysis = picture.Analyse(style);
  for (const double limit : {-90.0, -89.9, -0.1, 0.0, 0.1, 3.0, 89.9, 90.0}) {
    SCOPED_TRACE(limit);
    auto* bands = RSe::New<TGxColorBandAnalysisColorMapper>(style);
    // For draft the limits are angles in radians, not shares of a range as with curvature.
    bands->SetValues({limit * c_degree});
    bands->SetColors(ColorsBetween({limit}));
    style->SetColorMapper(bands);
    picture.Draw({0, -1, 1}, OlGeVector3d::kZAxis);
    // The top has a draft of 90 degrees and so reaches every limit, 90 included.
    EXPECT_EQ(BandOf(picture.At({0.5, 0.5, 1})), 1);
    // The upright face has draft 0. The comparison turns into band 1 or 0, so the face changes its
    // band exactly at limit 0.
    EXPECT_EQ(BandOf(picture.At({0.5, 0, 0.5})), limit <= 0);
    // The bottom with its -90 degrees cannot be seen from above and needs a picture of its own.
    // Only the lowest limit is reached by it.
    picture.Draw({0, -1, -1}, OlGeVector3d::kZAxis);
    EXPECT_EQ(BandOf(picture.At({0.5, 0.5, 0})), limit <= -90);
  }
}

TEST(AnalysisPictures, AnUprightFaceHasTheMiddleColourOfAGradient) {
  Picture picture;
  picture.Add(mix::make_box(picture.document.Partition(), {1, 1, 1}));
  const RSeRef<TGxDraftAnalysisStyle> style =
      RSe::New<TGxDraftAnalysisStyle>(picture.document.Graphics(), u"draft", c_noFlag, nullptr);
  style->SetGradient(true);
  const auto analysis = picture.Analyse(style);
  picture.Draw({0, -1, 1}, OlGeVector3d::kZAxis);
  ExpectNear(picture.At({0.5, 0, 0.5}), style->GetColorMapper()->GetMappedColor(0), 0.02f);
}

TEST(AnalysisPictures, ZebraStripesRunOverATangentJointAndBreakAtACrease) {
  Picture picture;
  const RSeRef<MIxPartition> partition = picture.document.Partition();
  // Ball, cylinder and cone stand on each other. The ball's centre is at 2.8 + 1.2 = 4, where the
  // cylinder ends, so they meet without a bend; at 1.6 the slanted cone meets the upright cylinder
  // in a crease.
  picture.Add(mix::make_torus(partition, 0, 1.2, OlGeMatrix3d::translation({0, 0, 2.8})));
  picture.Add(mix::make_cone(partition, 1.2, 1.2, 2.4, OlGeMatrix3d::translation({0, 0, 1.6})));
  picture.Add(mix::make_cone(partition, 2.4, 1.2, 1.6));
  const RSeRef<TGxZebraAnalysisStyle> style =
      RSe::New<TGxZebraAnalysisStyle>(picture.document.Graphics(), u"zebra", c_noFlag, TGxZebraAnalysisStyle::BarsZ);
  style->SetMaxFacetLength(0.01);
  const auto analysis = picture.Analyse(style);

  // Of all places along the joint, how many differ right above and right below it.
  const auto breaks = [&](double height) {
    constexpr std::int32_t c_places = 200;
    std::int32_t different = 0, white = 0;
    for (std::int32_t i = 0; i < c_places; ++i) {
      // From 20 to nearly 160 degrees on the side of negative y, which faces the camera; further
      // round the joint would be seen too flatly or not at all.
      const double turn = (20 + 140.0 * i / c_places) * c_degree;
      const OlGePoint3d joint(1.2 * std::cos(turn), -1.2 * std::sin(turn), height);
      // Two pixels to either side of the joint, so each sample lies on its own body and not on the
      // line between them.
      const bool above = picture.At(joint, 0, -2).red > 0.5f, below = picture.At(joint, 0, 2).red > 0.5f;
      different += above != below;
      white += above;
    }
    EXPECT_GT(white, c_places / 10);  // there are stripes of both colours
    EXPECT_LT(white, c_places * 9 / 10);
    return double(different) / c_places;
  };
  for (const auto type : {TGxZebraAnalysisStyle::BarsZ, TGxZebraAnalysisStyle::BarsY, TGxZebraAnalysisStyle::RingsX}) {
    SCOPED_TRACE(type);
    style->SetType(type);
    picture.Draw({0.2, -1, 0.3}, OlGeVector3d::kZAxis);
    // Some difference is allowed even on the smooth joint, because a stripe that runs at a slant
    // can pass between the two samples.
    EXPECT_LT(breaks(4), 0.2);
    EXPECT_GT(breaks(1.6), 0.3);
  }
}

TEST(AnalysisPictures, CombsStandOnTheirCurvesAsLongAsTheseAreBent) {
  Document part;
  const MIxBODY ring = mix::make_torus(part.Partition(), RingPlace::c_ring, RingPlace::c_tube);
  TGxCurvatureCombAnalysisStyle style(u"comb");
  style.SetCombDensity(12);
  style.SetSurfaceDensity(4);
  style.SetCombScale(0.5f);
  for (const bool aroundTube : {true, false}) {
    GRxDisplay display{{0, 0, 100, 100}};
    GRxRecordingTarget target{&display};
    // One direction at a time, so that all teeth belong to the same set of curves and one formula
    // fits them.
    style.SetDirTwo(aroundTube);
    style.SetDirOne(!aroundTube);
    DrawCurvatureCombs(mix::get_all_faces(ring)[0], style, target);
    const auto teeth = target.Find("DrawLine");
    // Four curves with twelve steps each, which makes thirteen teeth when both ends have one.
    EXPECT_EQ(teeth.size(), 4u * 13);
    for (const GRxCall* call : teeth) {
      const auto points = call->primitives.at(0).points;
      const OlGePoint3d root = points[0], tip = points[1];
      const double fromAxis = std::hypot(root.x, root.y), outwards = fromAxis - RingPlace::c_ring;
      EXPECT_NEAR(std::hypot(outwards, root.z - RingPlace::c_tube), RingPlace::c_tube, 1e-5);
      const RingPlace place{std::atan2(root.z - RingPlace::c_tube, outwards)};
      const double bend = aroundTube ? place.OfTube() : place.OfRing();
      // The nearest point on the circle in the middle of the tube. From there to the root is the
      // direction out of the surface.
      const OlGePoint3d centre(root.x * 3 / fromAxis, root.y * 3 / fromAxis, RingPlace::c_tube);
      // The length has a sign. Around the tube it is 0.5 / 1.2 = 0.42 everywhere; along the ring
      // it is negative on the inside, where the teeth point into the body.
      EXPECT_NEAR((tip - root).dotProduct((root - centre).normalize()), 0.5 * bend, 1e-5);
    }
  }
}

TEST(AnalysisPictures, OnlyTheListedFacesAreColoured) {
  Picture picture;
  const MIxBODY box = mix::make_box(picture.document.Partition(), {3, 2, 1});
  picture.Add(box);
  const RSeRef<TGxDraftAnalysisStyle> style =
      RSe::New<TGxDraftAnalysisStyle>(picture.document.Graphics(), u"draft", c_noFlag, nullptr);
  const GRxColor own(0.5f, 0.5f, 0.5f, 1);
  const auto topAndBottom = [&](const GRxColor& top, const GRxColor& bottom) {
    picture.Draw(OlGeVector3d::kZAxis, OlGeVector3d::kYAxis);
    ExpectNear(picture.At({1.5, 1, 1}), top, 0.02f);
    picture.Draw(-OlGeVector3d::kZAxis, OlGeVector3d::kYAxis);
    ExpectNear(picture.At({1.5, 1, 0}), bottom, 0.02f);
  };
  const MIxFACE bottom = mix::get_all_faces(box)[0];
  const auto analysis = picture.Analyse(style, {MIxDualCurrency(bottom, MIxDualCurrency::c_anyType)});
  // The draft is given in radians, so -1 stands for a strong negative draft and has the same
  // colour as the bottom's -90 degrees.
  topAndBottom(own, style->GetColorMapper()->GetMappedColor(-1));
  // An emptied list means no face at all. Every face is coloured again once the list is switched
  // off.
  analysis->ClearFaces();
  topAndBottom(own, own);
  analysis->SetUseFaceList(false);
  topAndBottom(style->GetColorMapper()->GetMappedColor(1), style->GetColorMapper()->GetMappedColor(-1));

  // The attribute stays on the root without its style; drawing must cope with that and show the
  // body's own colour.
  delete style.GetTarget();  // while it is in use
  topAndBottom(own, own);
}

TEST(AnalysisPictures, AThousandBodiesShareOneTexture) {
  // Counts the images held for analyses. The style may not exist yet, in which case the count is
  // 0.
  const auto images = [] {
    const TGxTextureStyle* style =
        TGxDataUtil::GetSceneManager()->GetTextureStyleManager()->GetStyle(TGxTextureStyleManager::Analysis);
    std::int32_t count = 0;
    for (std::int32_t i = 0; style && i < style->Size(); ++i) count += style->GetImage(i) != nullptr;
    return count;
  };
  Picture picture;
  for (std::int32_t i = 0; i < 1000; ++i)
    picture.Add(mix::make_box(picture.document.Partition(), {1, 1, 1},
                              OlGeMatrix3d::translation({1.5 * (i % 40), 1.5 * (i / 40), 0})));
  // Taken before the analysis exists, so that images left by anything else do not disturb the
  // comparison.
  const std::int32_t before = images();
  const RSeRef<TGxDraftAnalysisStyle> style =
      RSe::New<TGxDraftAnalysisStyle>(picture.document.Graphics(), u"draft", c_noFlag, nullptr);
  const auto analysis = picture.Analyse(style);
  picture.Draw(OlGeVector3d::kZAxis, OlGeVector3d::kYAxis);
  ExpectNear(picture.At({0.5, 0.5, 1}), style->GetColorMapper()->GetMappedColor(1), 0.02f);
  // One new image for a thousand bodies; it has to go again together with the style.
  EXPECT_EQ(images(), before + 1);
  delete style.GetTarget();
  EXPECT_EQ(images(), before);
}

}  // namespace
