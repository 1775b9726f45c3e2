/*
 * Puts a body, or a choice of faces, into a display list of its own and shows that list as a scene
 * node. The constructors fill the list with faces and edges and then set a default look, which the
 * colour and material setters can change later. Realizing hands RealizeBody a callback that leads
 * back to Render, so both ways of drawing share one path. The visibility variant adds the faces
 * and edges of further bodies to the same list.
 */
#include "bodydl/solid/TGxBodyDLNode.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/engine/BodyDLRealize.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

template <>
struct RSeRow<TGxBodyDLNode> {
  using Parent = TGxSceneNode;
  using Embedded = std::tuple<TGxBodyDisplayList>;
  static constexpr UTxLiteralStr name = u"TGxBodyDLNode";
  static constexpr std::uint16_t version = 1;
  // The matrix is stored from version 1 on; a version 0 document holds only the display list.
  static constexpr std::tuple fields{RSeField(&TGxBodyDLNode::m_bodyDL), RSeField(&TGxBodyDLNode::m_matrix).Since(1)};
  static constexpr auto BeforeSave = &TGxBodyDLNode::BeforeSave;
};
RSE_REGISTER(TGxBodyDLNode)
RSE_REGISTER_TRANSIENT(TGxVisibilityBodyDLNode, TGxBodyDLNode)

// --- Content ---------------------------------------------------------------------------------------------------------

namespace {

const MIxBODY& FirstOf(const std::vector<MIxBODY>& bodies) {
  // Static, so that the reference returned for an empty vector stays valid after the call. The
  // base constructor then gets a default body.
  static const MIxBODY none;
  return bodies.empty() ? none : bodies.front();
}

// Shared edges are added with each of their faces when these are added one by one.
void AddFacesAndEdges(TGxBodyDisplayList& list, const MIxENTITY& bodyOrFace) {
  for (const MIxFACE& face : mix::get_all_faces(bodyOrFace)) list.AddFace(face, nullptr, 0, false);
  for (const MIxEDGE& edge : mix::get_all_edges(bodyOrFace)) list.AddEdge(edge, nullptr, 0, false);
}

}  // namespace

TGxBodyDLNode::TGxBodyDLNode(const std::vector<MIxFACE>& faces) {
  PopulateBodyDLFromFaces(faces);
  SetDefaultLook();
}

TGxBodyDLNode::TGxBodyDLNode(const MIxBODY& body) {
  // Qualified because an override in a derived class cannot be reached while this constructor
  // runs. A class that needs more content adds it in its own constructor, as
  // TGxVisibilityBodyDLNode does.
  TGxBodyDLNode::PopulateBodyDL(body);
  SetDefaultLook();
}

void TGxBodyDLNode::PopulateBodyDL(const MIxBODY& body) {
  m_bodyDL.SetBody(body);
  AddFacesAndEdges(m_bodyDL, body);
}

void TGxBodyDLNode::PopulateBodyDLFromFaces(const std::vector<MIxFACE>& faces) {
  // No SetBody here, since the faces need not make up one body. An edge between two of the given
  // faces is handed to the list twice.
  for (const MIxFACE& face : faces) AddFacesAndEdges(m_bodyDL, face);
}

// Runs before the fields are written, so that what this does to the list gets into the document.
void TGxBodyDLNode::BeforeSave(RSeStream&) { m_bodyDL.FillForGood(); }

TGxVisibilityBodyDLNode::TGxVisibilityBodyDLNode(const std::vector<MIxBODY>& bodies, std::uint32_t nodeId)
    : TGxBodyDLNode(FirstOf(bodies)), m_bodies(bodies), m_nodeId(nodeId) {
  // Starts at 1 because the base constructor has already taken the first body. SetBody is called
  // for that one alone; the others add just faces and edges.
  for (std::size_t i = 1; i < bodies.size(); ++i) AddFacesAndEdges(m_bodyDL, bodies[i]);
}

TGxVisibilityBodyDLNode::TGxVisibilityBodyDLNode(const std::vector<MIxFACE>& faces, std::uint32_t nodeId)
    : TGxBodyDLNode(faces), m_nodeId(nodeId) {}

// --- Looks -----------------------------------------------------------------------------------------------------------

void TGxBodyDLNode::SetDefaultLook() {
  // Opaque dark yellow faces and black edges, at priority 0, the same that SetEdgeColor and
  // SetFaceMaterial use.
  m_bodyDL.SetFaceMaterial(GRxMaterial(GRxColor(0.8f, 0.7f, 0, 1)), 0);
  m_bodyDL.SetEdgeColor({0, 0, 0, 1}, 0);
}

void TGxBodyDLNode::SetEdgeColor(const GRxColor& color) {
  m_bodyDL.SetEdgeColor(color, 0);
  Invalidate(false, Color);
}

void TGxBodyDLNode::SetFaceColor(const GRxColor& color, std::int32_t priority) {
  m_bodyDL.SetFaceColor(color, priority);
  Invalidate(false, Color);
}

void TGxBodyDLNode::SetFaceMaterial(const GRxMaterial& material) {
  m_bodyDL.SetFaceMaterial(material, 0);
  Invalidate(false, Color);
}

void TGxBodyDLNode::SetFaceLayer(const RSeRef<FBxLayerStyle>& layer, std::int32_t priority) {
  m_bodyDL.SetFaceLayer(layer, priority);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void TGxBodyDLNode::RealizeNode(TGxRealizationContext* context) {
  if (!context) return;
  // Captures by reference, so it may be called only while RealizeBody runs.
  const auto draw = [&] {
    Render(context->GetRenderContext());
    return true;
  };
  RealizeBody(*this, *m_bodyDL.GetBuilder(), TGxRealizationReport::DisplaysPlain, *context, {.draw = draw});
}

void TGxBodyDLNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics) return;
  // Must stand before the matrix is set: it keeps the previous modelling matrix and puts it back
  // when Render returns, so nodes drawn later are not displaced.
  const GRxPushedState state(graphics->GetDrawTarget(), GRxState::ModelingMatrix);
  graphics->GetDrawTarget()->SetModelingMatrix(context->NetXform());
  m_bodyDL.Draw(BodyDrawMaskOf(*graphics), graphics, graphics->GetPrimAttrCtx(), nullptr);
}

BBox TGxBodyDLNode::BoundingBox(TGxSceneContext* context) {
  const BBox box = m_bodyDL.GetBoundingBox();
  // Without a context the box stays in the coordinates of the display list; not even the node's
  // own matrix is applied.
  return context ? box.TransformedBy(context->NetXform()) : box;
}

// --- Descriptions ----------------------------------------------------------------------------------------------------

void TGxBodyDLNode::AddToDump(CStringArray& lines) {
  TGxSceneNode::AddToDump(lines);
  m_bodyDL.AddToDump(lines);
}

void TGxBodyDLNode::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] { m_bodyDL.AddToXML(xml); });
}
