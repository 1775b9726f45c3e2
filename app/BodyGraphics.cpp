/*
 * Turns modeller bodies into meshes and polylines in a display list. Add passes this object to the
 * facetter, which reports back through the callbacks: OnBeginFace makes the mesh that m_face
 * points to, the others fill it, and OnEndFace lets go of it. Edges don't come that way but are
 * tessellated one by one afterwards.
 */
#include "app/BodyGraphics.h"

#include "host/modeler/mix.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/TGxColorMaterialPrimAttr.h"
#include "host/scene/TGxDisplayListMesh.h"
#include "host/scene/TGxDisplayListPolyLine.h"

BodyGraphics::BodyGraphics(RSeRef<TGxDisplayList> list)
    : m_list(list),
      m_faceAttributes{RSe::New<TGxColorMaterialPrimAttr>(list, GRxColor(0.36f, 0.56f, 0.74f, 1), 1)},
      m_edgeAttributes{RSe::New<TGxColorMaterialPrimAttr>(list, GRxColor(0.1f, 0.13f, 0.2f, 1), 1)} {}

BodyGraphics& BodyGraphics::Faces(Attributes attributes) {
  m_faceAttributes = std::move(attributes);
  return *this;
}

BodyGraphics& BodyGraphics::Edges(Attributes attributes) {
  m_edgeAttributes = std::move(attributes);
  return *this;
}

BodyGraphics& BodyGraphics::Tolerance(double tolerance) {
  m_tolerance = tolerance;
  return *this;
}

BodyGraphics& BodyGraphics::Add(const MIxBODY& body) {
  mix::MIxFACET facet(this);
  // Faces and edges share one tolerance, so a change of it applies to both, from the next body on.
  facet.set_refinement(body, m_tolerance, 0, 0, 0, true);
  facet.compute(mix::get_all_faces(body));
  for (const MIxEDGE& edge : mix::get_all_edges(body)) AddEdge(edge);
  return *this;
}

void BodyGraphics::AddEdge(const MIxEDGE& edge) {
  std::vector<OlGePoint3d> points;
  mix::tessellate_edge(edge, points, m_tolerance, 1000);
  auto* line = RSe::New<TGxDisplayListPolyLine>(m_list);
  line->SetPoints(points);
  for (const auto& attribute : m_edgeAttributes) line->PushAttribute(attribute);
  m_list->Add(line);
}

void BodyGraphics::OnBeginFace(const MIxFACE&) {
  m_face = RSe::New<TGxDisplayListMesh>(m_list);
  for (const auto& attribute : m_faceAttributes) m_face->PushAttribute(attribute);
  // The mesh joins the list while still empty; the callbacks go on filling it through m_face.
  m_list->Add(m_face);
}

bool BodyGraphics::OnCounts(std::int32_t, std::int32_t points, std::int32_t indices) {
  m_face->SetCounts(points, indices, true);
  return true;
}

std::int32_t BodyGraphics::OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d& normal,
                                   const OlGePoint2d& uv) {
  // AddPoint takes no index, so points must arrive in the order of their index for the numbers in
  // OnIndex to meet the right ones.
  m_face->AddPoint(point);
  m_face->AddNormal(normal);
  m_face->AddTextureCoordinate(static_cast<float>(uv.x), static_cast<float>(uv.y));
  return index;
}

void BodyGraphics::OnIndex(std::int32_t, std::int32_t, std::int32_t point) { m_face->AddConnectivity(point); }
