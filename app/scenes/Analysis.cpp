#include "app/AnalysedBody.h"
#include "app/Document.h"
#include "app/Freeform.h"
#include "app/Scenes.h"
#include "app/Sheet.h"

#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "framework/NodeAttributes.h"
#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/scene/TGxPrimAttrs.h"

#include <cmath>
#include <functional>
#include <numbers>

namespace {

RSeRef<TGxZebraAnalysisStyle> Zebra(Document& part, TGxZebraAnalysisStyle::EZebraType type) {
  const RSeRef<TGxZebraAnalysisStyle> zebra =
      RSe::New<TGxZebraAnalysisStyle>(part.Graphics(), u"zebra", FWxStyle::FWxStyleEditFlag{}, type);
  zebra->SetMaxFacetLength(0.01);
  return zebra;
}

// White stripes would vanish in front of white.
void DarkenBackground(Sheet& sheet) {
  sheet.Target().answers.background = GRxColor(0.76f, 0.82f, 0.88f, 1);
  sheet.Target().Clear(2);
}

// What lies between suits the body, so that it shows all colours; and the combs keep apart.
struct AnalysisRanges {
  double gaussian[2], mean[2], secondPrincipal[2];
  std::int32_t combTeeth, combCurves;  // on each face
  bool combsAlongU;
  float combScale;
};

// Nine panels with one body.
void DrawAnalyses(Document& part, TGxSceneNode& body, const AnalysisRanges& ranges, const OlGeVector3d& from,
                  Sheet& sheet) {
  part.SceneRoot()->AddChild(&body);
  DarkenBackground(sheet);
  std::int32_t panel = 0;
  const auto show = [&](const RSeRef<TGxAnalysisStyle>& style, const WString& caption) {
    const auto analysis = PushAttr<TGxAnalysisStyleAttribute>(body, style, nullptr, TGxAnalysisSetup::Faces());
    body.Invalidate(false, TGxSceneNode::Appearance);
    View(sheet, panel, part.SceneRoot()).From(from).Draw();
    sheet.Caption(panel++, caption);
    body.GetAttributeStack()->Remove(analysis.get());
  };
  show(Zebra(part, TGxZebraAnalysisStyle::BarsX), u"zebra, bars");
  show(Zebra(part, TGxZebraAnalysisStyle::RingsZ), u"zebra, rings");

  const RSeRef<TGxDraftAnalysisStyle> draft =
      RSe::New<TGxDraftAnalysisStyle>(part.Graphics(), u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr);
  show(draft, u"draft, 3 degrees either way");
  constexpr double c_wide = std::numbers::pi / 3;
  draft->SetColorMapper(RSe::New<TGxStandardHueAnalysisColorMapper>(draft, -c_wide, c_wide, -0.333, 0.333, 14));
  show(draft, u"draft, in steps of 10 degrees");

  const RSeRef<TGxCurvatureAnalysisStyle> curvature =
      RSe::New<TGxCurvatureAnalysisStyle>(part.Graphics(), u"curvature");
  curvature->SetMinMaxCurvatures(ranges.gaussian[0], ranges.gaussian[1]);
  show(curvature, u"Gaussian curvature, in bands");
  curvature->SetGradient(true);
  curvature->SetDisplayChannel(TGxCurvatureAnalysisStyle::Mean);
  curvature->SetMinMaxCurvatures(ranges.mean[0], ranges.mean[1]);
  show(curvature, u"mean curvature, smooth");
  curvature->SetDisplayChannel(TGxCurvatureAnalysisStyle::SecondPrincipal);
  curvature->SetMinMaxCurvatures(ranges.secondPrincipal[0], ranges.secondPrincipal[1]);
  show(curvature, u"second principal curvature");

  const RSeRef<TGxCurvatureCombAnalysisStyle> comb = RSe::New<TGxCurvatureCombAnalysisStyle>(part.Graphics(), u"comb");
  comb->SetCombDensity(ranges.combTeeth);
  comb->SetSurfaceDensity(ranges.combCurves);
  comb->SetCombScale(ranges.combScale);
  comb->SetDirOne(ranges.combsAlongU);
  comb->SetDirTwo(!ranges.combsAlongU);
  show(comb, u"curvature combs");
  show(RSe::New<TGxCrossSectionAnalysisStyle>(part.Graphics(), u"sections"), u"cross sections");
}

}  // namespace

SCENE(analysis, "a ring and a freeform shell in every style of surface analysis") {
  const GRxMaterial grey(GRxColor(0.78f, 0.8f, 0.83f, 1));
  {
    Document part;
    auto* ring = RSe::New<AnalysedBody>(part.Graphics(), mix::make_torus(part.Partition(), 3, 1.2));
    ring->SetFaceMaterial(grey);
    Sheet sheet(3, 3);
    DrawAnalyses(part, *ring, {{-0.5, 0.2}, {0.1, 0.55}, {-0.6, 0.9}, 48, 8, false, 0.8f}, {0.5, -1.3, 1.3}, sheet);
    pictures.Save(sheet, u"analysis", "9 panels");
  }
  {
    Document part;
    auto* shell = RSe::New<AnalysedTSpline>(part.Graphics(), MakeMouseShell(part.Partition()));
    TGxTSBodyDisplayList& list = *shell->GetTSBodyDisplayList();
    list.SetFaceMaterial(grey, 0);
    list.GetAttributes(2, true)->Push(new TGxVisibilityPrimAttr(false, 1));  // only the surface counts
    Sheet sheet(3, 3);
    DrawAnalyses(part, *shell, {{-0.25, 0.25}, {-0.1, 0.5}, {-0.4, 0.6}, 8, 1, true, 2}, {0.9, -1.1, 0.8}, sheet);
    pictures.Save(sheet, u"analysis-freeform", "9 panels");
  }
}

SCENE(zebra, "stripes on a dome that runs on tangentially into its post, and breaks off at the foot") {
  Document part;
  const RSeRef<MIxPartition> partition = part.Partition();
  const MIxBODY pieces[] = {
      mix::make_torus(partition, 0, 1.2, OlGeMatrix3d::translation({0, 0, 2.8})),  // its upper half shows
      mix::make_cone(partition, 1.2, 1.2, 2.4, OlGeMatrix3d::translation({0, 0, 1.6})),
      mix::make_cone(partition, 2.4, 1.2, 1.6),
  };
  for (const MIxBODY& piece : pieces) {
    auto* body = RSe::New<AnalysedBody>(part.Graphics(), piece);
    part.SceneRoot()->AddChild(body);
  }

  Sheet sheet(3);
  DarkenBackground(sheet);
  for (std::int32_t panel = 0; panel < 3; ++panel) {
    constexpr TGxZebraAnalysisStyle::EZebraType c_types[] = {TGxZebraAnalysisStyle::BarsY, TGxZebraAnalysisStyle::BarsX,
                                                             TGxZebraAnalysisStyle::RingsY};
    const auto analysis = PushAttr<TGxAnalysisStyleAttribute>(
        *part.SceneRoot().GetTarget(), Zebra(part, c_types[panel]), nullptr, TGxAnalysisSetup::Faces());
    part.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
    View(sheet, panel, part.SceneRoot()).From({0.3, -1.6, 0.5}).Draw();
    part.SceneRoot()->GetAttributeStack()->Remove(analysis.get());
  }
  sheet.Caption(0, u"bars around Y");
  sheet.Caption(1, u"bars around X");
  sheet.Caption(2, u"rings about Y");
  pictures.Save(sheet, u"zebra", "3 bodies");
}
