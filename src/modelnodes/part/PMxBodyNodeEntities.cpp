// A body node's entities: live ones of the modeller, or the identities by which they are found again.

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/part/PMxBodyNode.h"

namespace {

constexpr auto c_face = static_cast<std::int32_t>(MIxKind::Face), c_edge = static_cast<std::int32_t>(MIxKind::Edge),
               c_body = static_cast<std::int32_t>(MIxKind::Body);

// Old documents counted the faces and edges of the body. The two lowest bits of such an id only tell its kind.
template <class Entity>
Entity AtPlace(const std::vector<Entity>& entities, std::int32_t id) {
  const std::int32_t place = id >> 2;
  return place >= 0 && place < std::ssize(entities) ? entities[place] : Entity();
}

void AddPassiveEdges(const FaceEdgeIndex& faceEdges, std::int32_t face, std::vector<MIxDualCurrency>& edges) {
  for (const auto& [same, edge] : faceEdges.Passive().Of(face))
    if (edge != -1) edges.push_back({c_edge, edge});
}

}  // namespace

MIxBODY PMxBodyNodeDualCurrencySynchronizer::Body() { return m_node->GetModelerBody(); }
bool PMxBodyNodeDualCurrencySynchronizer::IsActive() { return m_node->IsActive(); }

void PMxBodyNode::Activate() {
  if (m_isActive) return;
  const MIxBODY body = GetModelerBody();
  if (body.IsNULL()) return;

  const std::span ids = m_faceEdges.Passive().All();
  m_faceEdges.Clear();  // of an attempt that failed
  m_faceEdges.Reserve(static_cast<std::int32_t>(ids.size()));
  const bool hasPlaces = m_bodyDL.GetBuilder()->GetPassivationVersion() < 2;
  if (hasPlaces) {
    m_bodyDL.ActivatePreR6(body);
    const std::vector<MIxFACE> faces = mix::get_all_faces(body);
    const std::vector<MIxEDGE> edges = mix::get_all_edges(body);
    for (const auto& [face, edge] : ids) m_faceEdges.Add(AtPlace(faces, face), AtPlace(edges, edge));
  } else {
    const RSeRef<MIxPartition> partition = mix::PartitionOf(body);
    m_bodyDL.Activate(partition);
    for (const auto& [face, edge] : ids)
      m_faceEdges.Add(MIxDualCurrency(c_face, face).Activate(partition),
                      MIxDualCurrency(c_edge, edge).Activate(partition));
  }
  m_isActive = true;
}

MIxENTITY PMxBodyNode::Activate(const MIxDualCurrency& identity) {
  Activate();
  MIxDualCurrency active = identity;
  return active.Activate(mix::PartitionOf(GetModelerBody()));
}

bool PMxBodyNode::ActivatedEntitiesAreOK() {
  return !m_isActive || (m_faceEdges.HasValidEntities() && m_bodyDL.GetBuilder()->EntityTypesAreOK());
}

MIxSynchronizedDualCurrency PMxBodyNode::Currency() {
  if (!m_isActive) return {MIxDualCurrency(c_body, m_passivatedBodyId), &m_synchronizer, -1};
  return {MIxDualCurrency(GetModelerBody(), c_body), &m_synchronizer, m_bodyDL.GetBuilder()->GetPassivationVersion()};
}

void PMxBodyNode::GetEdgeList(const MIxDualCurrency& face, std::vector<MIxDualCurrency>& edges) {
  if (!m_isActive) return AddPassiveEdges(m_faceEdges, face.GetId(), edges);
  for (const MIxEDGE& edge : m_faceEdges.EdgesOf(ActivateFace(face))) edges.push_back({edge, c_edge});
}

void PMxBodyNode::GetEdgeList(const MIxDualCurrency& face, std::vector<MIxSynchronizedDualCurrency>& edges) {
  std::vector<MIxDualCurrency> plain;
  GetEdgeList(face, plain);
  for (const MIxDualCurrency& edge : plain)
    edges.push_back({edge, &m_synchronizer, m_bodyDL.GetBuilder()->GetPassivationVersion()});
}

void PMxBodyNode::GetPassivatedEdgeList(const MIxDualCurrency& face, std::vector<MIxDualCurrency>& edges) {
  if (!m_faceEdges.Passive().All().empty()) return AddPassiveEdges(m_faceEdges, face.GetId(), edges);
  for (const MIxEDGE& edge : m_faceEdges.EdgesOf(ActivateFace(face)))
    edges.push_back({c_edge, MIxDualCurrency(edge, c_edge).GetId()});
}
