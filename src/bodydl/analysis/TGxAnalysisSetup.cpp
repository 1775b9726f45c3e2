/*
 * Keeps what is analysed and in which style, and finds the analysed faces in the model through the
 * setup's index. ForEachMarked visits the marked entities; CollectFaces fills m_faces from them,
 * at most once a transaction unless forced, and GetFaceList and the comparison build on that.
 * Setups restored from old data are adjusted, and some are queued for a check on whether they are
 * still needed.
 */
#include "bodydl/analysis/TGxAnalysisSetup.h"

#include "bodydl/analysis/AnalysisClassId.h"
#include "bodydl/analysis/SurplusStyles.h"
#include "framework/core/Registry.h"
#include "host/framework/model/ATxAttribManager.h"
#include "host/modeler/bodies/mix.h"
#include "host/utility/UTx.h"

#include <algorithm>

template <>
struct RSeRow<TGxAnalysisSetup> {
  using Parent = FWxStyle;
  static constexpr UTxLiteralStr name = u"TGxAnalysisSetup";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E899D);
  static constexpr std::uint16_t version = 3;
  // Data older than version 3 has no reference to a style; m_Style then stays empty, and
  // GetMaxFacetLength returns 0.
  static constexpr std::tuple fields{RSeField(&TGxAnalysisSetup::m_Index), RSeField(&TGxAnalysisSetup::m_Active),
                                     RSeField(&TGxAnalysisSetup::m_isPart),
                                     RSeField(&TGxAnalysisSetup::m_Style).Since(3)};
  static constexpr auto PostRestoreMigrate = &TGxAnalysisSetup::PostRestoreMigrate;
  static constexpr auto Clone = &TGxAnalysisSetup::Clone;
};
RSE_REGISTER(TGxAnalysisSetup)

UTxResult TGxAnalysisSetup::PostRestoreMigrate(RSeMetaContext& context) {
  const std::uint16_t stored = context.GetMT()->Version();
  // The steps add up: data of version 0 is made inactive and also queued below, data of version 1
  // is only queued.
  if (stored == 0) m_Active = false;
  if (stored <= 1) QueueAsPossiblySurplus(this);
  return {};
}

UTxResult TGxAnalysisSetup::Clone(TGxAnalysisSetup* target, RSeCloneCommander*) {
  // These two flags are not among the fields of the row above, so they are carried over by hand.
  target->m_Visible = m_Visible;
  target->m_inContextEdit = m_inContextEdit;
  return {};
}

WString TGxAnalysisSetup::GetStylesCollectionName() { return UTxLoadMessage(0x6005031E); }

TGxAnalysisSetup& TGxAnalysisSetup::operator=(const FWxStyle& other) {
  static_cast<void>(dynamic_cast<const TGxAnalysisSetup&>(other));
  return *this;
}

// Comparing may look up faces, but changes neither setup.
bool TGxAnalysisSetup::operator==(const FWxStyle& other) const {
  // The casts also choose the overload: with const operands this operator would call itself
  // without end.
  return const_cast<TGxAnalysisSetup&>(*this) ==
         const_cast<TGxAnalysisSetup&>(dynamic_cast<const TGxAnalysisSetup&>(other));
}

bool TGxAnalysisSetup::operator==(TGxAnalysisSetup& other) {
  // The cheap members come first, so that faces are looked up only when everything else agrees.
  if (m_Index != other.m_Index || m_Active != other.m_Active || m_isPart != other.m_isPart) return false;
  if (m_Style.HasTarget() && other.m_Style.HasTarget() && m_Style != other.m_Style &&
      !(*m_Style.GetTarget() == *other.m_Style.GetTarget()))
    return false;
  CollectFaces(false);
  other.CollectFaces(false);
  return AreSameFaces(m_faces, other.m_faces);
}

// Lists that were looked up alike are in the same order, and need no search for each face.
bool AreSameFaces(const std::vector<MIxDualCurrency>& a, const std::vector<MIxDualCurrency>& b) {
  if (a == b) return true;
  return a.size() == b.size() && std::all_of(b.begin(), b.end(), [&](const MIxDualCurrency& face) {
           return std::find(a.begin(), a.end(), face) != a.end();
         });
}

void TGxAnalysisSetup::SetMaxFacetLength(double length) {
  // Changes the style itself, so other setups that refer to the same style get the new length too.
  if (m_Style.HasTarget()) m_Style->SetMaxFacetLength(length);
}

// --- Faces -----------------------------------------------------------------------------------------------------------

// f(entity) for each entity of the modeller that carries the index. False when the document cannot tell.
template <class F>
bool TGxAnalysisSetup::ForEachMarked(F f) const {
  static constexpr ObjectTag c_analysed{"com.velmora.tessaly.FaceAnalysisAttributes", "FaceAnalysis"};
  const auto objects = FindTagged(RSe::DatabaseOf(static_cast<const RSeVMeta*>(this)), c_analysed, m_Index);
  // No answer differs from an empty one: if nothing carries the index, the loop does nothing and
  // the result is true.
  if (!objects) return false;
  for (FBxObject* object : *objects)
    if (const MIxFBxObject* inModeler = object->MIxObj()) f(inModeler->Entity());
  return true;
}

static void AddFaces(const MIxENTITY& entity, TGxAnalysisSetup::Faces& faces) {
  for (const MIxFACE& face : mix::get_all_faces(entity)) faces.emplace_back(face, MIxDualCurrency::c_anyType);
}

bool TGxAnalysisSetup::CollectFaces(bool force) {
  const std::uint32_t transaction = CurrentTransaction();
  // During an in-context edit even a forced call keeps the list, and still reports success, so
  // GetFaceList hands out the faces held so far.
  if (m_inContextEdit || (transaction == m_collectedIn && !force)) return true;
  // AddFaces appends, so the old list has to go first. This also drops a list that came from
  // SetFaceList.
  m_faces.clear();
  if (!ForEachMarked([&](const MIxENTITY& entity) { AddFaces(entity, m_faces); })) return false;
  // Noted only after a successful lookup, so that a failed one is tried again at the next call,
  // even in the same transaction.
  m_collectedIn = transaction;
  return true;
}

void TGxAnalysisSetup::GetFaceList(Faces& faces, bool force) {
  if (CollectFaces(force)) faces = m_faces;
}

void TGxAnalysisSetup::GetFaceBody(Faces& faces, std::vector<MIxBODY>& bodies) const {
  faces.clear();
  bodies.clear();
  // Asks the model at each call, past the list in m_faces and whatever IsInCE says. The result is
  // not needed: if the document cannot tell, both lists stay empty.
  ForEachMarked([&](const MIxENTITY& entity) {
    // A marked body is listed whole, without its faces; anything else that is marked adds its
    // faces.
    if (mix::is_BODY(entity)) bodies.push_back(entity);
    else AddFaces(entity, faces);
  });
}
