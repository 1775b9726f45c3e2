// A body node's entities: live ones of the modeller, or the identities by which they are found again.

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/part/PMxBodyNode.h"

namespace {

constexpr auto c_face = static_cast<std::int32_t>(MIxKind::Face), c_edge = static_cast<std::int32_t>(MIxKind::Edge),
               c_body = static_cast<std::int32_t>(MIxKind::Body);

// Appends to the list without clearing it. An edge of -1 stands for no edge and is passed over:
// the pairs (7, 12) and (7, -1) give face 7 the single edge 12.
void AddPassiveEdges(const FaceEdgeIndex& faceEdges, std::int32_t face, std::vector<MIxDualCurrency>& edges) {
  for (const auto& [same, edge] : faceEdges.Passive().Of(face))
    if (edge != -1) edges.push_back({c_edge, edge});
}

}  // namespace

MIxBODY PMxBodyNodeDualCurrencySynchronizer::Body() { return m_node->GetModelerBody(); }
bool PMxBodyNodeDualCurrencySynchronizer::IsActive() { return m_node->IsActive(); }

// Turns the stored identities into live entities. Without a modeller body it returns with
// m_isActive still false, so a later call tries again.
void PMxBodyNode::Activate() {
  if (m_isActive) return;
  const MIxBODY body = GetModelerBody();
  if (body.IsNULL()) return;

  if (!m_bodyDL.Activate(mix::PartitionOf(body))) m_bodyDL.ActivatePreR6(body);
  // This is a view of the passive pairs, not a copy. They must outlast the Clear() below and the
  // loop, which is why the passive map is dropped only after the last use of ids.
  const std::span ids = m_faceEdges.Passive().All();
  m_faceEdges.Clear();  // of an attempt that failed
  m_faceEdges.Reserve(static_cast<std::int32_t>(ids.size()));
  MIxEntityFinder finder(body);
  const auto find = [&](std::int32_t type, std::int32_t id) {
    MIxDualCurrency identity(type, id);
    return finder.Activate(identity);
  };
  for (const auto& [face, edge] : ids) m_faceEdges.Add(find(c_face, face), find(c_edge, edge));
  if (!ids.empty() && MIxDualCurrency::IsPlace(ids.front().first)) ClearPassiveFaceEdgeMap();  // live faces have ids
  m_isActive = true;
}

MIxENTITY PMxBodyNode::Activate(const MIxDualCurrency& identity) {
  Activate();
  // The finder takes its identity by a reference that it may write to, so the caller's constant
  // one is copied first.
  MIxDualCurrency active = identity;
  return MIxEntityFinder(GetModelerBody()).Activate(active);
}

bool PMxBodyNode::ActivatedEntitiesAreOK() {
  return !m_isActive || (m_faceEdges.HasValidEntities() && m_bodyDL.GetBuilder()->EntityTypesAreOK());
}

// A passive node gives the stored body id with version -1; an active one gives the live body with
// the builder's current passivation version.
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

// The stored ids are preferred even on an active node. Once Activate() has dropped them, the ids
// are derived from the live edges instead.
void PMxBodyNode::GetPassivatedEdgeList(const MIxDualCurrency& face, std::vector<MIxDualCurrency>& edges) {
  if (!m_faceEdges.Passive().All().empty()) return AddPassiveEdges(m_faceEdges, face.GetId(), edges);
  for (const MIxEDGE& edge : m_faceEdges.EdgesOf(ActivateFace(face)))
    edges.push_back({c_edge, MIxDualCurrency(edge, c_edge).GetId()});
}
