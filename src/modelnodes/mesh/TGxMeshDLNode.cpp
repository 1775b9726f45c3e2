/*
 * Turns raw points and triangle indices into a display list of two indexed meshes, the triangles
 * at index 0 and their outline segments at index 1, then draws, measures and describes that list.
 * The constructor fills the list before it sets colours, because SetColor finds the meshes by
 * index. Render draws the list itself under a pushed modeling matrix, while RealizeNode sets the
 * matrix and leaves the work to DoRealization. Placement comes from the NetXform of the context in
 * all of these, as it does for the bounding box.
 */
#include "modelnodes/mesh/TGxMeshDLNode.h"

#include "bodydl/engine/BodyDLRealize.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/modeler/meshes/MIxMeshData.h"
#include "host/platform/CStringArray.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/mesh/MeshItems.h"
#include "modelnodes/mesh/MeshLooks.h"

template <>
struct RSeRow<TGxMeshDLNode> {
  using Parent = TGxSceneNode;
  using Embedded = std::tuple<TGxDisplayList>;
  static constexpr UTxLiteralStr name = u"TGxMeshDLNode";
  static constexpr std::tuple fields{RSeField(&TGxMeshDLNode::m_displayList), RSeField(&TGxMeshDLNode::m_transform)};
};
RSE_REGISTER(TGxMeshDLNode)

namespace {

using Mesh = TGxDisplayListIndexedMesh;

constexpr GRxColor c_firstColor{0.8f, 0.7f, 0, 1}, c_sideColor{0.01f, 0.01f, 0.01f, 1};

// Three segments a triangle. Of one that is not drawn, none is.
std::vector<std::uint32_t> SidesOf(const std::vector<std::uint32_t>& triangles, std::size_t points) {
  std::vector<std::uint32_t> sides;
  // Three indices become three segments of two ends each, hence twice the input.
  sides.reserve(2 * triangles.size());
  // An incomplete last triangle is ignored: of 7 indices, i takes 0 and 3, and the seventh is left
  // over.
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const std::uint32_t a = triangles[i], b = triangles[i + 1], c = triangles[i + 2], highest = std::max({a, b, c});
    // With 4 points, triangle 0, 1, 2 gives 0 1, 1 2, 2 0. Triangle 1, 2, 4 reaches past the last
    // point, so it gives 4 six times and none of its segments has a valid end. Either way a
    // triangle fills six entries, so triangle t starts at 6t.
    if (highest < points) sides.insert(sides.end(), {a, b, b, c, c, a});
    else sides.insert(sides.end(), 6, highest);
  }
  return sides;
}

}  // namespace

TGxMeshDLNode::TGxMeshDLNode(const MIxMeshData& mesh) : TGxSceneNode(false) {
  // A derived class's override is not reached from here, as that part of the object does not exist
  // yet.
  TGxMeshDLNode::PopulateMeshDL(mesh);
  SetColor(c_firstColor);
}

void TGxMeshDLNode::PopulateMeshDL(const MIxMeshData& mesh) {
  auto* triangles = RSe::New<Mesh>(this);
  triangles->SetPoints(GRxPointsOf(mesh.GetValues()));
  triangles->SetIndices(mesh.GetIndices());
  m_displayList.Add(triangles);

  auto* sides = RSe::New<Mesh>(this, Mesh::Segments);
  // Both meshes index the same points, so the triangles must have theirs before this.
  sides->SetCoordinateSet(triangles->GetCoordinateSet());
  // The values are flat, three to a point: 12 values make 4 points, with indices 0 to 3.
  sides->SetIndices(SidesOf(mesh.GetIndices(), mesh.GetValues().size() / 3));
  // Must stay second, since SetColor and AddToDump address the meshes by position.
  m_displayList.Add(sides);
}

void TGxMeshDLNode::SetColor(const GRxColor& color) {
  const auto paint = [&](std::int32_t index, const GRxColor& only) {
    Mesh* mesh = IndexedMeshAt(m_displayList, index);
    // A list without a mesh at this index is left as it is.
    if (!mesh) return;
    mesh->SetColors({&only, 1});
    mesh->SetColorBinding(Mesh::PerFacet);
  };
  paint(0, color);
  // The sides get their fixed colour again on each call, whatever colour was passed.
  paint(1, c_sideColor);
}

void TGxMeshDLNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics) return;
  // Pushed before the matrix is changed, and held in a named local so that it lasts until Draw is
  // done.
  const GRxPushedState placed(graphics->GetDrawTarget(), GRxState::ModelingMatrix);
  graphics->GetDrawTarget()->SetModelingMatrix(context->NetXform());
  Draw(graphics, graphics->GetPrimAttrCtx());
}

void TGxMeshDLNode::Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  const GRxPushedState state(graphics->GetDrawTarget(), 0, c_meshState);
  m_displayList.Draw(graphics, attributes);  // under its own attributes
}

void TGxMeshDLNode::RealizeNode(TGxRealizationContext* context) {
  using Realization = TGxRealizationContext;
  const TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  if (!render || !render->GraphicsContext()) return;
  render->GraphicsContext()->GetDrawTarget()->SetModelingMatrix(render->NetXform());
  if (context->GetRealizeAction() == Realization::Realize) {
    DoRealization(*this, *context);
    context->DisplayMode(Realization::DisplaysPlain);
  } else if (context->GetRealizeAction() == Realization::EnsureAndPopulate) {
    // DoRealization gets the context with its action already switched to Realize, and the action
    // is not switched back here. Unlike the branch above, this one leaves the display mode alone.
    // Other actions get no further than the matrix.
    context->SetRealizeAction(Realization::Realize);
    DoRealization(*this, *context);
  }
}

BBox TGxMeshDLNode::BoundingBox(TGxSceneContext* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics) return {};
  TGxDLContext request(graphics, graphics->GetPrimAttrCtx());
  return TGxDataUtil::BBoxTransformBy(m_displayList.BoundingBox(&request), context->NetXform());
}

void TGxMeshDLNode::AddToDump(CStringArray& lines) {
  TGxSceneNode::AddToDump(lines);
  lines.Add(u"size");
  lines.Add(Format(u"%d bytes", static_cast<std::int32_t>(GetMeta()->Size())));
  // Only the triangles are dumped, as the sides are derived from them.
  if (Mesh* triangles = IndexedMeshAt(m_displayList, 0)) triangles->AddToDump(lines);
}

void TGxMeshDLNode::AddToXML(TGxXMLContext* xml) const {
  if (!xml->SkipTypeElements()) {
    const auto type = xml->NewElement(XmlName::Type);
    xml->Text(GetMeta()->Name());
  }
  XmlLevel(this, xml, [&] { m_displayList.AddToXML(xml); });
}
