/*
 * Keeps the reference to the edge, face, work axis or work plane that gives a draft analysis its
 * direction. The kind is not stored here but asked of the owning style, so without an owner it is
 * NoAxis. The setters replace all references and pass the kind on to the style; the getters check
 * the kind and call Evaluate first, which looks the object up again by the style's axis index.
 */
#include "bodydl/analysis/TGxDraftAxisData.h"

#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/analysis/TaggedObjects.h"
#include "host/framework/model/ATxAttribManager.h"
#include "host/framework/model/SketchObjects.h"
#include "host/runtime/RSeSegment.h"

// Unlike assignment, which copies all four references, this filters them by the kind of the
// other's owner.
TGxDraftAxisData::TGxDraftAxisData(const TGxDraftAxisData& other)
    : m_references(other.OfItsKind()), m_owner(other.m_owner), m_database(other.m_database) {}

auto TGxDraftAxisData::OfItsKind() const -> References {
  References kept;
  if (isEdge()) kept.edge = m_references.edge;
  if (isFace()) kept.face = m_references.face;
  if (isAxis()) kept.axis = m_references.axis;
  if (isWorkPlane()) kept.plane = m_references.plane;
  return kept;
}

auto TGxDraftAxisData::Type() const -> EDraftAxisType { return m_owner ? m_owner->GetDraftAxisType() : NoAxis; }

// A database set with SetDb wins over the style's; with neither it is null.
RSeDatabase* TGxDraftAxisData::GetDb() const {
  return m_database || !m_owner ? m_database : RSe::DatabaseOf(static_cast<const RSeVMeta*>(m_owner));
}

template <class R>
void TGxDraftAxisData::Set(EDraftAxisType type, R References::*member, const R& value) {
  m_references = {};
  m_references.*member = value;
  if (m_owner) m_owner->SetDraftAxisType(type);
}

void TGxDraftAxisData::SetAxisAsEdge(const MIxCOEDGE& edge) {
  if (!edge.IsNULL()) Set(EdgeAxis, &References::edge, edge);
}
void TGxDraftAxisData::SetAxisAsFace(const MIxFACE& face) {
  if (!face.IsNULL()) Set(FaceAxis, &References::face, face);
}
void TGxDraftAxisData::SetAxisAsWorkAxis(const RSeRef<RDxLine3>& axis) {
  if (axis.HasTarget()) Set(WorkAxis, &References::axis, axis);
}
void TGxDraftAxisData::SetAxisAsWorkPlane(const RSeRef<RDxPlane>& plane) {
  if (plane.HasTarget()) Set(WorkPlaneAxis, &References::plane, plane);
}

template <class R>
void TGxDraftAxisData::Get(EDraftAxisType type, R References::*member, R& out) {
  if (Type() != type) return;
  Evaluate();
  out = m_references.*member;
}

void TGxDraftAxisData::GetAxisAsEdge(MIxCOEDGE& edge) { Get(EdgeAxis, &References::edge, edge); }
void TGxDraftAxisData::GetAxisAsFace(MIxFACE& face) { Get(FaceAxis, &References::face, face); }
void TGxDraftAxisData::GetAxisAsWorkAxis(RSeRef<RDxLine3>& axis) { Get(WorkAxis, &References::axis, axis); }
void TGxDraftAxisData::GetAxisAsWorkPlane(RSeRef<RDxPlane>& plane) { Get(WorkPlaneAxis, &References::plane, plane); }

void TGxDraftAxisData::Evaluate() {
  static constexpr ObjectTag c_axis{"com.velmora.tessaly.AnalysisDraftAxisAttributes", "AnalysisDraftAxis"};
  // With index -1 there is nothing to look up, and references that were set directly stay as they
  // are.
  if (!m_owner || m_owner->GetDraftAxisIndex() == -1) return;
  const auto objects = FindTagged(GetDb(), c_axis, m_owner->GetDraftAxisIndex());
  // No result and an empty one differ: without a result the old references are kept, while an
  // empty list means that no object carries the index, and they are cleared.
  if (!objects) return;
  Clear();
  if (objects->empty()) return;

  // Should several objects carry the index, the first one counts.
  FBxObject* object = objects->front();
  if (MIxFBxObject* inModeler = object->MIxObj()) {  // a handle of the wrong kind is null
    if (isEdge()) m_references.edge = inModeler->Entity();
    if (isFace()) m_references.face = inModeler->Entity();
    return;
  }
  auto* util = RSe::Service<IFxAnalysisUtil>(GetDb());
  auto* pathed = dynamic_cast<FBxPathedObject*>(object);
  if (!util || !pathed) return;
  // A failed lookup resets the reference, so that nothing partly filled in is left behind.
  if (isAxis() && !util->GetWorkAxis(pathed, m_references.axis)) m_references.axis = {};
  if (isWorkPlane() && !util->GetWorkPlane(pathed, m_references.plane)) m_references.plane = {};
}

bool TGxDraftAxisData::operator==(TGxDraftAxisData& other) {
  if (Type() != other.Type()) return false;
  // Without an axis object the references do not matter, so two such styles agree without a
  // lookup.
  if (Type() == NoAxis) return true;
  Evaluate();
  return OfItsKind() == other.OfItsKind();
}
