/*
 * Shows one T-spline shell in eight panels: three tolerances, a closer look at its edges, weighted
 * vertices, a silhouette, a cut and a see-through version. The panels share one document and one
 * node, so a setting made for one panel stays until it is taken back, and the order of the steps
 * matters. The node class adds drawing under a section plane to the library's T-spline node. The
 * triangle counts come from the display list's builder after each draw.
 */
#include "app/model/Document.h"
#include "app/model/Freeform.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/tspline/TGxTSBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/utility/Held.h"

namespace {

// A T-spline body that a section plane cuts. It has no inside, so there is nothing to close.
class SectionedTSpline : public TGxTSBodyDLNode {
  RSE_CLASS(SectionedTSpline)
 public:
  explicit SectionedTSpline(const TSxBODY& body) : TGxTSBodyDLNode(body, false, false, false, {}) {}
  explicit SectionedTSpline(const RSeStream* stream) : TGxTSBodyDLNode(stream) {}

  void Render(TGxRenderContext* context) override {
    TGxSceneSliceCapAttr* section = context->SliceAttribute();
    // Without a section, or with its mode at 0, the base class draws as usual; the scene relies on
    // this when it sets the mode back to 0.
    if (!section || !section->GetSlicingMode()) return TGxTSBodyDLNode::Render(context);
    GRxSlicerCapper1Q1H3Q capper;
    TGxDataUtil::InitSlicerCapper(capper, section, context, GRxMaterial::notAMaterial, false);
    TGxGraphicsContext* view = context->GraphicsContext();
    // A local, so that it lives until the body has been drawn.
    const GRxPushedState state(view->GetDrawTarget());
    // The base class's Render is not called on this path, so the node's place in the model has to
    // be set here.
    view->GetDrawTarget()->SetModelingMatrix(context->NetXform());
    m_bodyDL.Draw(BodyDrawMaskOf(*view) | BodyDrawMask::SliceOutline, view, view->GetPrimAttrCtx(), &capper);
  }
};

// A soft selection: the weights fall off with the distance from the middle.
TGxTSBodyDLBuilder::VertexWeights WeightsAround(const TSxBODY& body, const OlGePoint3d& middle, double reach) {
  TGxTSBodyDLBuilder::VertexWeights weights;
  // The weight is 1 at the middle and falls in a straight line: with a reach of 3.5, a vertex 1.75
  // away gets 0.5. Vertices at the reach or beyond are left out, so no weight of zero or less is
  // handed on.
  for (const TSxVERTEX& vertex : body.get_all_vertices())
    if (const double away = vertex.get_position(false).distanceTo(middle); away < reach)
      weights.emplace_back(vertex, 1 - away / reach);
  return weights;
}

}  // namespace

RSE_REGISTER_TRANSIENT(SectionedTSpline, TGxTSBodyDLNode)

SCENE(tspline, "a freeform shell with creases, an open border and a line of symmetry, at three levels and cut open") {
  Document part;
  // Stands before the node is made and lives to the end of the scene, so it spans all the panels.
  const Held innerColor(TGxTSBodyDLNode::bUseBackFaceMaterial, true);
  const TSxBODY shell = MakeMouseShell(part.Partition());
  auto* node = RSe::New<SectionedTSpline>(part.Graphics(), shell);
  part.SceneRoot()->AddChild(node);
  TGxTSBodyDLBuilder& builder = *node->GetTSBodyDisplayList()->GetBuilder();

  Canvas canvas(4, 2);
  std::string counts;
  std::int32_t panel = 0;
  const OlGeVector3d above{0.9, -1.1, 0.8};
  for (const double tolerance : {1.0, 0.05, 0.002}) {
    CanvasView view(canvas, panel, part.SceneRoot());
    view.Context().SetModelTolerance(tolerance);
    view.From(above).Draw();
    // Read after Draw, since the shown level depends on the tolerance that the view was drawn
    // with.
    const std::string triangles = std::to_string(builder.NumberOfFacetsInLevel(builder.GetShownLevel())) + " triangles";
    canvas.Caption(panel, FromUtf8(triangles));
    // Moves on to the next panel as well, so the caption has to be set before this. The first
    // panel, number 0, gets no comma in front.
    counts += (panel++ ? ", " : "") + triangles;
  }

  CanvasView(canvas, panel, part.SceneRoot()).From({0.2, -1, 0.35}).Zoom(1.1).Draw();
  canvas.Caption(panel++, u"border, crease (red), symmetry (green)");

  builder.SetVertexWeightVec(WeightsAround(shell, {1.5, -1, 3.5}, 3.5));
  node->SetDisplayPoints(true);
  CanvasView(canvas, panel, part.SceneRoot()).From(above).Draw();
  canvas.Caption(panel++, u"vertices, some with weights");
  // The weights and points belong to the shared node and would show up in the panels below.
  builder.SetVertexWeightVec({});
  node->SetDisplayPoints(false);

  {
    CanvasView view(canvas, panel, part.SceneRoot());
    view.Context().SetRenderStyle(TGxRenderStyle::SilhouettesOnly, true);
    view.From(above).Draw();
    canvas.Caption(panel++, u"silhouette");
  }

  const auto section = PushAttr<TGxSceneSliceCapAttr>(*part.SceneRoot().GetTarget());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({0, 1, 0}, OlGeVector3d::kYAxis));
  // The attributes of existing nodes have changed, so their appearance has to be worked out anew
  // before the next draw.
  part.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
  CanvasView(canvas, panel, part.SceneRoot()).From(above).Draw();
  canvas.Caption(panel++, u"clipped by a plane");
  // Ends the cut, so that the see-through shell is whole again.
  section->SetSlicingMode(0);

  node->SetTranslucent(0.45f);
  part.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
  CanvasView(canvas, panel, part.SceneRoot()).From(above).Draw();
  canvas.Caption(panel++, u"see-through");
  pictures.Save(canvas, u"tspline", counts);
}
