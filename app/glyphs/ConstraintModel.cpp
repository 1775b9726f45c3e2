/*
 * Lays down how constraints and their grips are stored, and makes a constraint pass on the changes
 * of its two instances as its own. Both ways into life, the constructor and PostRestore, lead to
 * ObserveInstances.
 */
#include "app/glyphs/ConstraintModel.h"

#include "app/model/Announce.h"
#include "app/model/Features.h"
#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<Grip> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"Grip";
  static constexpr std::tuple fields{RSeField(&Grip::face), RSeField(&Grip::point), RSeField(&Grip::direction)};
};
RSE_REGISTER_VALUE(Grip)

template <>
struct RSeRow<ConstraintModel::End> {
  using T = ConstraintModel::End;
  using Parent = void;
  static constexpr UTxLiteralStr name = u"ConstraintEnd";
  static constexpr std::tuple fields{RSeField(&T::instance), RSeField(&T::grip), RSeField(&T::interface)};
};
RSE_REGISTER_VALUE(ConstraintModel::End)

template <>
struct RSeRow<ConstraintModel> {
  using T = ConstraintModel;
  using Parent = RDxAssyConstraint;
  static constexpr UTxLiteralStr name = u"ConstraintModel";
  // The range matters beyond storage: SignOf uses the kind as an index without a check.
  static constexpr std::tuple fields{RSeField(&T::m_kind).Within(T::Mate, T::Insert), RSeField(&T::m_first),
                                     RSeField(&T::m_second), RSeField(&T::m_gap), RSeField(&T::m_isShown)};
  static constexpr auto PostRestore = &T::PostRestore;
};
RSE_REGISTER(ConstraintModel)

const char16_t* SignOf(ConstraintModel::EKind kind) {
  // In the order of EKind, from Mate at 0 to Insert at 4; a new kind needs its sign at the same
  // position.
  constexpr const char16_t* c_signs[] = {u"M", u"F", u"//", u"O", u"I"};
  return c_signs[kind];
}

ConstraintModel::ConstraintModel(std::uint32_t id, EKind kind, const End& first, const End& second, double gap)
    : m_kind(kind), m_first(first), m_second(second), m_gap(gap) {
  SetName(Format(u"Constraint:%u", id));
  ObserveInstances();
}

UTxResult ConstraintModel::PostRestore(RSeMetaContext&) {
  ObserveInstances();
  return {};
}

void ConstraintModel::ObserveInstances() {
  for (const End* end : Ends()) ObserveChanges(end->instance, this);
}

bool ConstraintModel::OnEvent(const RSeEvent*) {
  AnnounceChange(this);
  return true;
}

void ConstraintModel::SetShown(bool shown) {
  m_isShown = shown;
  AnnounceChange(this);
}

void ConstraintModel::Delete() {
  // Copied, because the members end with the delete below. The constraint goes first, so that
  // whoever hears of the instances finds the model without it. HasTarget is asked just before each
  // announcement, since one instance may be the reason for the deletion and observers may remove
  // the other.
  const RSeRef<RSeIDed> instances[] = {m_first.instance, m_second.instance};
  delete this;
  for (const RSeRef<RSeIDed>& instance : instances)
    if (instance.HasTarget()) AnnounceChange(instance);
}
