/*
 * Draws bodies in the colours of surface analysis, with combs, cut outlines and legends on top. A
 * style reaches the picture as an attribute on a node: it is pushed, the node is invalidated, the
 * panel drawn and the attribute removed, in this order, or styles would pile up on the node.
 * DrawAnalyses does so nine times for one body, while an observer of the scene walk adds the lines
 * that colours on faces can't give. The display list is a template parameter there, because the
 * ring and the freeform shell have lists of different types.
 */
#include "app/model/CurvatureComb.h"
#include "app/model/Document.h"
#include "app/model/Freeform.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "app/view/Legend.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/tspline/TGxTSBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

#include <numbers>

namespace {

RSeRef<TGxZebraAnalysisStyle> Zebra(Document& part, TGxZebraAnalysisStyle::EZebraType type) {
  const RSeRef<TGxZebraAnalysisStyle> zebra =
      RSe::New<TGxZebraAnalysisStyle>(part.Graphics(), u"zebra", FWxStyle::FWxStyleEditFlag{}, type);
  zebra->SetMaxFacetLength(0.01);
  return zebra;
}

// White stripes would vanish in front of white.
void DarkenBackground(Canvas& canvas) {
  canvas.Target().answers.background = GRxColor(0.76f, 0.82f, 0.88f, 1);
  canvas.Target().Clear(GRxBuffer::Color);
}

// Nodes colour their faces for an analysis. Lines are drawn on top of the picture: combs, and twelve cuts across x.
template <class BodyDL>
class AnalysisLines : public TGxSceneViewObserver {
 public:
  // Keeps references to the list and the style, so both have to outlive the walk that this
  // observes.
  AnalysisLines(RSeRef<TGxSceneNode> root, BodyDL& list, const MIxENTITY& body, TGxAnalysisStyle& style)
      : TGxSceneViewObserver(root), m_list(list), m_body(body), m_style(style) {}

  void OnRenderScene(TGxGraphicsContext* view) override {
    GRxDrawTarget& target = *view->GetDrawTarget();
    // Restores the target's state when the method ends, so that neither the matrix nor the colour
    // of the lines leaks into the rest of the walk.
    const GRxPushedState state(&target);
    target.SetModelingMatrix({});
    target.SetColor(GRxColor(0.1f, 0.3f, 0.75f, 1));
    // The cast gives null for the other styles, which then get no combs.
    if (const auto* comb = RSe::Cast<TGxCurvatureCombAnalysisStyle>(&m_style))
      for (const MIxFACE& face : mix::get_all_faces(m_body)) DrawCurvatureCombs(face, *comb, target);
    if (m_style.IsCrossSection()) DrawCuts(*view);
  }

 private:
  void DrawCuts(TGxGraphicsContext& view) {
    constexpr std::int32_t c_cuts = 12;
    const BBox box = m_list.GetBoundingBox();
    for (std::int32_t i = 0; i < c_cuts; ++i) {
      // Each cut lies in the middle of its twelfth, so none merely touches an end of the body. The
      // ring reaches from -4.2 to 4.2: its first cut is at -4.2 + 8.4 * 0.5 / 12 = -3.85, its last
      // at 3.85.
      const double x = box.min.x + (box.max.x - box.min.x) * (i + 0.5) / c_cuts;
      const OlGePlane plane({x, 0, 0}, OlGeVector3d::kXAxis);
      GRxSlicerCapper1Q1H3Q cut;
      // The cutter gets the address of the plane, which therefore has to live until the list is
      // drawn.
      cut.SetPlanes(GRxSlicerCapper::Half, {&plane, 1}, {});
      m_list.Draw(BodyDrawMask::SliceOutline, &view, view.GetPrimAttrCtx(), &cut);
    }
  }

  BodyDL& m_list;
  MIxENTITY m_body;
  TGxAnalysisStyle& m_style;
};

// What lies between suits the body, so that it shows all colours; and the combs keep apart.
struct AnalysisRanges {
  // Each pair is the lowest and the highest value of the colour range, in this order.
  double gaussian[2], mean[2], secondPrincipal[2];
  std::int32_t combTeeth, combCurves;  // on each face
  bool combsAlongU;
  float combScale;
};

// Nine panels with one body: its node, its display list, and the body in the modeller.
template <class BodyDL>
void DrawAnalyses(Document& document, TGxSceneNode& node, BodyDL& list, const MIxENTITY& body,
                  const AnalysisRanges& ranges, const OlGeVector3d& from, Canvas& canvas) {
  // This wipes the colour buffer, so it has to come before the first panel.
  DarkenBackground(canvas);
  std::int32_t panel = 0;
  const auto show = [&](const RSeRef<TGxAnalysisStyle>& style, const WString& caption) {
    const auto analysis = PushAttr<TGxAnalysisStyleAttribute>(node, style, nullptr, TGxAnalysisSetup::Faces());
    node.Invalidate(false, TGxSceneNode::Appearance);
    // Declared before the view and so destroyed after it: the walk can't be left with an observer
    // that is gone.
    AnalysisLines<BodyDL> lines(document.SceneRoot(), list, body, *style.GetTarget());
    CanvasView view(canvas, panel, document.SceneRoot());
    view.Walk().AddObserver(&lines);
    view.From(from).Zoom(1.05, {0.06, 0}).Draw();
    DrawLegend(canvas, panel, *style.GetTarget());
    // The number moves on only here, after view, legend and caption have all used the same one.
    canvas.Caption(panel++, caption);
    // The next call invalidates the node after its own push, which covers this removal too.
    node.GetAttributeStack()->Remove(analysis.get());
  };
  show(Zebra(document, TGxZebraAnalysisStyle::BarsX), u"zebra, bars");
  show(Zebra(document, TGxZebraAnalysisStyle::RingsZ), u"zebra, rings");

  const RSeRef<TGxDraftAnalysisStyle> draft =
      RSe::New<TGxDraftAnalysisStyle>(document.Graphics(), u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr);
  show(draft, u"draft, 3 degrees either way");
  constexpr double c_wide = std::numbers::pi / 3;
  // The mapper is made for a given style, so the style has to exist first. pi / 3 is 60 degrees,
  // so the colours span 120 degrees, from -60 to 60.
  draft->SetColorMapper(RSe::New<TGxStandardHueAnalysisColorMapper>(draft, -c_wide, c_wide, -0.333, 0.333, 14));
  show(draft, u"draft, in steps of 10 degrees");

  const RSeRef<TGxCurvatureAnalysisStyle> curvature =
      RSe::New<TGxCurvatureAnalysisStyle>(document.Graphics(), u"curvature");
  curvature->SetMinMaxCurvatures(ranges.gaussian[0], ranges.gaussian[1]);
  show(curvature, u"Gaussian curvature, in bands");
  curvature->SetGradient(true);
  // The same style object serves three panels, which works because each is drawn before the next
  // change. A new channel needs a new range: the one for the ring's Gaussian curvature ends at
  // 0.2, but its mean curvature reaches (1 / 1.2 + 1 / 4.2) / 2 = 0.54.
  curvature->SetDisplayChannel(TGxCurvatureAnalysisStyle::Mean);
  curvature->SetMinMaxCurvatures(ranges.mean[0], ranges.mean[1]);
  show(curvature, u"mean curvature, smooth");
  curvature->SetDisplayChannel(TGxCurvatureAnalysisStyle::SecondPrincipal);
  curvature->SetMinMaxCurvatures(ranges.secondPrincipal[0], ranges.secondPrincipal[1]);
  show(curvature, u"second principal curvature");

  const RSeRef<TGxCurvatureCombAnalysisStyle> comb =
      RSe::New<TGxCurvatureCombAnalysisStyle>(document.Graphics(), u"comb");
  comb->SetCombDensity(ranges.combTeeth);
  comb->SetSurfaceDensity(ranges.combCurves);
  comb->SetCombScale(ranges.combScale);
  // One flag sets both directions, so exactly one of them has combs.
  comb->SetDirOne(ranges.combsAlongU);
  comb->SetDirTwo(!ranges.combsAlongU);
  show(comb, u"curvature combs");
  show(RSe::New<TGxCrossSectionAnalysisStyle>(document.Graphics(), u"sections"), u"cross sections");
}

}  // namespace

SCENE(analysis, "a ring and a freeform shell in every style of surface analysis") {
  const GRxMaterial grey(GRxColor(0.78f, 0.8f, 0.83f, 1));
  {
    Document document;
    Part part(document);
    PMxBodyNode& ring = part.Add(mix::make_torus(document.Partition(), 3, 1.2), grey);
    Canvas canvas(3, 3);
    // The ranges follow from the radii 3 and 1.2. Gaussian curvature, for one, is 1 / (1.2 * 4.2)
    // = 0.2 on the outside of the ring and -1 / (1.2 * 1.8) = -0.46 on the inside, both within the
    // first pair.
    DrawAnalyses(document, ring, *ring.GetBodyDL(), ring.GetModelerBody(),
                 {{-0.6, 0.2}, {0.15, 0.55}, {-0.6, 0.2}, 48, 8, false, 0.8f}, {0.5, -1.3, 1.3}, canvas);
    pictures.Save(canvas, u"analysis", "9 panels");
  }
  {
    Document document;
    const TSxBODY body = MakeMouseShell(document.Partition());
    auto* shell =
        RSe::New<TGxTSBodyDLNode>(document.Graphics(), body, false, false, false, TGxTSBodyDLBuilder::VertexWeights());
    document.SceneRoot()->AddChild(shell);
    TGxTSBodyDisplayList& list = *shell->GetTSBodyDisplayList();
    list.SetFaceMaterial(grey, 0);
    list.GetAttributes(BodyGroup::Edges, true)->Push(new TGxVisibilityPrimAttr(false, 1));  // only the surface counts
    Canvas canvas(3, 3);
    DrawAnalyses(document, *shell, list, body.GetEntity(), {{-0.2, 0.2}, {-0.2, 0.6}, {-0.4, 0.4}, 8, 1, true, 2},
                 {0.9, -1.1, 0.8}, canvas);
    pictures.Save(canvas, u"analysis-freeform", "9 panels");
  }
}

SCENE(zebra, "stripes on a dome that runs on tangentially into its post, and breaks off at the foot") {
  Document document;
  Part part(document);
  const RSeRef<MIxPartition> partition = document.Partition();
  part.Add(mix::make_torus(partition, 0, 1.2, OlGeMatrix3d::translation({0, 0, 2.8})));  // its upper half shows
  // Bodies stand on their origin. The post goes from 1.6 to 4, and the sphere from 2.8 has its
  // centre at 4, where its wall is as upright as the post's. The foot narrows from 2.4 to 1.2
  // below and meets the post at an angle, which is where the stripes break.
  part.Add(mix::make_cone(partition, 1.2, 1.2, 2.4, OlGeMatrix3d::translation({0, 0, 1.6})));
  part.Add(mix::make_cone(partition, 2.4, 1.2, 1.6));

  Canvas canvas(3);
  DarkenBackground(canvas);
  for (const auto& [panel, type, caption] : {std::tuple{0, TGxZebraAnalysisStyle::BarsY, u"bars around Y"},
                                             {1, TGxZebraAnalysisStyle::BarsX, u"bars around X"},
                                             {2, TGxZebraAnalysisStyle::RingsY, u"rings about Y"}}) {
    const auto analysis =
        PushAttr<TGxAnalysisStyleAttribute>(part.Node(), Zebra(document, type), nullptr, TGxAnalysisSetup::Faces());
    // The style sits on the group, so the change has to reach the three bodies below it.
    part.Node().Invalidate(true, TGxSceneNode::Appearance);
    CanvasView(canvas, panel, document.SceneRoot()).From({0.3, -1.6, 0.5}).Draw();
    canvas.Caption(panel, caption);
    part.Node().GetAttributeStack()->Remove(analysis.get());
  }
  pictures.Save(canvas, u"zebra", "3 bodies");
}
