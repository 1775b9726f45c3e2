/*
 * Shows one T-spline body as a scene node: fills the embedded display list from the modeller's
 * body, gives it the colour scheme's look and draws it with the analyses in force. Constructors
 * fill the list first and set the look after; a later Invalidate with Rebuild empties and refills
 * it but leaves the look alone. RealizeNode can fill a level before anything is drawn, while
 * Render draws and then lets the analyses draw the faces again. Both set up the analysis handlers
 * before they touch the body, since the meshes depend on them.
 */
#include "bodydl/tspline/TGxTSBodyDLNode.h"

#include "bodydl/analysis/AnalysisPass.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/engine/BodyDLRealize.h"
#include "bodydl/tspline/NeverStored.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Describe.h"
#include "host/framework/model/ModelObjects.h"
#include "host/framework/services/IFxTSplineUtil.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <optional>

RSE_REGISTER_TRANSIENT(TGxTSplineBodyTranslucencyAttr, KWxBodyTransparencyAttr)
KWTG_REGISTER_NEVER_STORED(TGxTSBodyDLNode, TGxSceneNode, using Embedded = std::tuple<TGxTSBodyDisplayList>)

bool TGxTSBodyDLNode::bUseBackFaceMaterial = false;

// The stored value times the application's factor, or the stored value alone when the service is
// not there. A body set to 0.8 under a factor of 0.5 yields 0.4.
float TGxTSplineBodyTranslucencyAttr::GetTransparency() {
  const auto* util = RSe::StaticService<IFxTSplineUtil>();
  return KWxBodyTransparencyAttr::GetTransparency() * (util ? util->GetTranslucencyFactor() : 1);
}

// --- Content ---------------------------------------------------------------------------------------------------------

TGxTSBodyDLNode::TGxTSBodyDLNode(const TSxBODY& body, bool faceterMode, bool wholeBodyInPreview, bool displayPoints,
                                 const TGxTSBodyDLBuilder::VertexWeights& weights)
    : m_bodyDL(faceterMode), m_wholeBodyInPreview(wholeBodyInPreview) {
  // The builder gets weights and display points before the body is added, because they decide
  // which vertices show. Changing the points later takes a rebuild, as in SetDisplayPoints.
  m_bodyDL.GetBuilder()->SetVertexWeightVec(weights);
  m_bodyDL.GetBuilder()->SetDisplayPoints(displayPoints);
  TGxTSBodyDLNode::PopulateBodyDL(body);
  SetDefaultLook();
}

// A reference without a live body leaves the list empty, but the look is set all the same, so a
// later rebuild only has to add the content. The qualified call names this class's own
// PopulateBodyDL: overrides of derived classes do not run during construction.
TGxTSBodyDLNode::TGxTSBodyDLNode(const RSeRef<RDxBody>& body, bool faceterMode) : m_bodyDL(faceterMode), m_body(body) {
  if (const TSxBODY live = LiveBody(); !live.IsNULL()) TGxTSBodyDLNode::PopulateBodyDL(live);
  SetDefaultLook();
}

// A deleted target gives a null body rather than the one noted earlier. With a target, its present
// body is asked for each time, which is how the node follows a rebuilt model; with no reference at
// all, the body last given to the display list counts.
TSxBODY TGxTSBodyDLNode::LiveBody() const {
  if (m_body.IsTargetDeleted()) return {};
  return m_body.HasTarget() ? TSxBODY(m_body->GetBody()) : m_bodyDL.GetBody();
}

void TGxTSBodyDLNode::PopulateBodyDL(const TSxBODY& body) {
  m_bodyDL.SetBody(body);
  // The whole body goes in as a single face, and no edges or vertices are added. With the preview
  // flag set, a factor of 2 takes this path, while a factor of 1 goes on to the separate items
  // below.
  if (m_wholeBodyInPreview && DisplayPreferences().FacetDegradeFactor() > 1)
    return m_bodyDL.AddFace(body, nullptr, 0, false);
  for (const TSxFACE& face : body.get_all_faces()) m_bodyDL.AddFace(face, nullptr, 0, false);
  for (const TSxEDGE& edge : body.get_all_edges()) m_bodyDL.AddEdge(edge, nullptr, 0, false);
  for (const TSxVERTEX& vertex : body.get_all_vertices()) m_bodyDL.AddVertex(vertex, nullptr, 0, false);
}

// Shared edges are added with each of their faces.
void TGxTSBodyDLNode::PopulateBodyDLFromFaces(const std::vector<TSxFACE>& faces) {
  // SetBody is not called here, so a node without a reference that is filled this way has a null
  // LiveBody, and Invalidate then leaves its content in place.
  for (const TSxFACE& face : faces) {
    m_bodyDL.AddFace(face, nullptr, 0, false);
    for (const TSxEDGE& edge : face.get_all_edges()) m_bodyDL.AddEdge(edge, nullptr, 0, false);
  }
}

void TGxTSBodyDLNode::Invalidate(bool deep, std::int32_t code) {
  TGxSceneNode::Invalidate(deep, code);
  // Other codes are left to the base class; the display list changes for Rebuild only.
  if (code != Rebuild) return;
  const TSxBODY live = LiveBody();
  if (m_body.HasTarget() || !live.IsNULL()) m_bodyDL.ClearAll();  // a derived class may fill it without SetBody
  // A virtual call, so a derived class refills the list in its own way. It comes after ClearAll,
  // or the old items would stand beside the new ones.
  if (!live.IsNULL()) PopulateBodyDL(live);
}

// --- Looks -----------------------------------------------------------------------------------------------------------

void TGxTSBodyDLNode::SetDefaultLook() {
  m_bodyDL.SetEdgeColor(CurrentScheme().GetTSplineEdgeColor(), 0);
  SetFaceColors();
  // Pushed only where the node has no attribute stack yet. It starts at 1, fully opaque, and is
  // the attribute that SetTranslucent and Render look for.
  if (!GetAttributeStack()) PushAttr<TGxTSplineBodyTranslucencyAttr>(*this, 0, 1.0f);
}

void TGxTSBodyDLNode::SetFaceColors() {
  const SmartPtr<TGxPrimAttrStack> faces = m_bodyDL.GetAttributes(BodyGroup::Faces, true);
  if (!faces) return;  // as in Render
  // An earlier multi-pass look goes first, so repeated calls do not pile up passes, and a call
  // after the back-face switch was turned off returns to the single material.
  if (const auto old = faces->Find(TGxPrimitiveAttrType::MultiPass)) faces->Remove(old.get());

  constexpr float c_shininess = 55;
  GRxMaterial front(CurrentScheme().GetTSplineFrontFaceColor());
  front.SetShininess(c_shininess);
  if (!bUseBackFaceMaterial) return m_bodyDL.SetFaceMaterial(front, 0);

  // Two passes over the same faces: the first joins culling mode 1 with the front material, the
  // second culling mode 2 with the back-face colour. Only the front material is given the
  // shininess.
  const SmartPtr<TGxMultiPassPrimAttr> passes = RSe::New<TGxMultiPassPrimAttr>(faces.get(), 1);
  const auto addPass = [&](std::int32_t culling, const GRxMaterial& material) {
    const SmartPtr<TGxPrimAttrStack> pass = RSe::New<TGxPrimAttrStack>(faces.get());
    pass->Push(RSe::New<TGxFaceCullingPrimAttr>(faces.get(), culling, 1));
    pass->Push(RSe::New<TGxColorMaterialPrimAttr>(faces.get(), material, 3));
    passes->AddPass(pass);
  };
  addPass(1, front);
  addPass(2, GRxMaterial(CurrentScheme().GetTSplineBackFaceColor()));
  faces->Push(passes);
}

// Does nothing when the attribute is missing. The materials themselves are untouched until Render
// reads the value and limits them for the length of one draw.
void TGxTSBodyDLNode::SetTranslucent(float opacity) {
  if (const auto translucency = FindAttr<TGxTSplineBodyTranslucencyAttr>(*this)) translucency->SetTransparency(opacity);
}

void TGxTSBodyDLNode::SetDisplayPoints(bool display) {
  // An unchanged setting returns early, which saves emptying and refilling the whole list.
  if (display == m_bodyDL.GetBuilder()->GetDisplayPoints()) return;
  m_bodyDL.GetBuilder()->SetDisplayPoints(display);
  Invalidate(false, Rebuild);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

namespace {

// While it lives, the materials of the faces are no more opaque than that.
class Translucent {
 public:
  // Limits the material of the stack itself and then that of each pass, since with back-face
  // materials the colours sit in the passes. Without a multi-pass attribute the loop does not run.
  Translucent(TGxPrimAttrStack& faces, float opacity) {
    Limit(faces, opacity);
    const auto passes = faces.Find(TGxPrimitiveAttrType::MultiPass);
    const auto* multiPass = static_cast<const TGxMultiPassPrimAttr*>(passes.get());
    for (std::int32_t i = 0; multiPass && i < multiPass->Size(); ++i) Limit(*multiPass->At(i), opacity);
  }
  // Puts back the materials noted by Limit, so the limit does not outlast the draw and a later,
  // higher opacity still finds the full values.
  ~Translucent() {
    for (const auto& [look, material] : m_replaced) look->SetMaterial(material);
  }
  Translucent(const Translucent&) = delete;
  Translucent& operator=(const Translucent&) = delete;

 private:
  void Limit(TGxPrimAttrStack& stack, float opacity) {
    const SmartPtr<TGxPrimitiveAttr> found = stack.Find(TGxPrimitiveAttrType::ColorMaterial);
    SmartPtr<TGxColorMaterialPrimAttr> look = static_cast<TGxColorMaterialPrimAttr*>(found.get());
    // Transparency counts as opacity here, 1 being solid. With a limit of 0.4, a material at 1 is
    // lowered to 0.4 and one at 0.3 stays as it is. A look met twice is noted once, because by
    // then it is within the limit.
    if (!look || look->UseColor() || look->GetMaterial().GetTransparency() <= opacity) return;
    GRxMaterial material = look->GetMaterial();
    m_replaced.emplace_back(look, material);
    material.SetTransparency(opacity);
    look->SetMaterial(material);
  }

  std::vector<std::pair<SmartPtr<TGxColorMaterialPrimAttr>, GRxMaterial>> m_replaced;
};

}  // namespace

void TGxTSBodyDLNode::RealizeNode(TGxRealizationContext* context) {
  if (!context) return;
  // A level may be chosen and filled before anything is drawn; it suits the analyses all the same.
  std::optional<AnalysisSettingsKept> kept;
  // The settings are kept in a variable outside this block so that they last through RealizeBody.
  // Without a render context or a view the body is realized with no analysis handling.
  if (const TGxRenderContext* render = context->GetRenderContext(); render && render->GraphicsContext()) {
    kept.emplace(*render->GraphicsContext());
    BeginAnalysisHandling(render->GraphicsContext(), AnalysisPass::InForce(*render));
  }
  RealizeBody(*this, *m_bodyDL.GetBuilder(), 2, *context);
}

void TGxTSBodyDLNode::Render(TGxRenderContext* context) {
  if (!context || !context->GraphicsContext()) return;
  const SmartPtr<TGxPrimAttrStack> faces = m_bodyDL.GetAttributes(BodyGroup::Faces, true);
  if (!faces) return;  // restored: documents hold nothing of the body
  TGxGraphicsContext& view = *context->GraphicsContext();
  std::int32_t mask = BodyDrawMaskOf(view);
  if (!view.IsRenderStyleOn(TGxRenderStyle::SilhouettesOnly)) mask |= BodyDrawMask::Vertices;
  const auto translucency = FindAttr<TGxTSplineBodyTranslucencyAttr>(*this);
  // Must live to the end of the method: the body and the extra draws of the analyses both use the
  // limited materials. Without the attribute the limit is 1.
  const Translucent translucent(*faces, translucency ? translucency->GetTransparency() : 1);

  const GRxPushedState state(view.GetDrawTarget(), GRxState::ModelingMatrix);
  view.GetDrawTarget()->SetModelingMatrix(context->NetXform());
  const AnalysisSettingsKept kept(view);
  const Attributes analyses = AnalysisPass::InForce(*context);
  // Comes before Draw, which picks and fills the level, so that the handlers are known when meshes
  // are made.
  BeginAnalysisHandling(&view, analyses);
  m_bodyDL.Draw(mask, &view, view.GetPrimAttrCtx(), nullptr);
  EndAnalysisHandling(context, analyses);
}

// The modeller knows no limit to the length of these facets, so the styles' is not asked for.
void TGxTSBodyDLNode::BeginAnalysisHandling(TGxGraphicsContext* view, const Attributes& analyses) {
  if (!view || analyses.empty()) return;
  // Only curvature styles hand the builder a handler of their own, stored under the slot that the
  // pass assigns.
  AnalysisPass(analyses).AskForHandlers(*view, [&](std::int32_t slot, TGxAnalysisStyle& style) {
    if (auto* curvature = RSe::Cast<TGxCurvatureAnalysisStyle>(&style))
      m_bodyDL.GetBuilder()->SetSpecialHandler(slot, curvature->GetTSplineSpecialHandler());
  });
}

void TGxTSBodyDLNode::EndAnalysisHandling(TGxRenderContext* context, const Attributes& analyses) {
  constexpr std::int32_t c_aboveBody = 4;
  TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  if (!view || analyses.empty()) return;
  AnalysisPass(analyses).Draw(*view, c_aboveBody,
                              [&](TGxAnalysisStyleAttribute&) { m_bodyDL.DrawFaces(view, view->GetPrimAttrCtx()); });
  // Ends the request for treated meshes, so that what the view draws next does not ask for them.
  // With no analyses the method returns earlier, just as BeginAnalysisHandling did, and the mask
  // is not touched.
  view->SetSpecialHandlerMask(0);
}

BBox TGxTSBodyDLNode::BoundingBox(TGxSceneContext* context) {
  const BBox box = m_bodyDL.GetBoundingBox();
  // The list's box is in the body's own coordinates; without a context it is returned
  // untransformed.
  return context ? box.TransformedBy(context->NetXform()) : box;
}

// --- Descriptions ----------------------------------------------------------------------------------------------------

void TGxTSBodyDLNode::AddToDump(CStringArray& lines) {
  TGxSceneNode::AddToDump(lines);
  m_bodyDL.AddToDump(lines);
}

void TGxTSBodyDLNode::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] { m_bodyDL.AddToXML(xml); });
}
