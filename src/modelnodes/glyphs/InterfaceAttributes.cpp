/*
 * Registers how the attributes for interface glyphs are stored, and gives those that a constraint
 * uses their behaviour. In KWxInterfaceNeverVisibleAttr the paths and the checks on them all ask
 * IsIgnored first, so that the attribute drops out in a document that ignores its kind. The use
 * flags are not among the registered fields: Load sets them to true.
 */
#include "modelnodes/glyphs/InterfaceAttributes.h"

#include "framework/core/Registry.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/framework/model/IFxDocument.h"
#include "host/platform/CStringArray.h"
#include "host/runtime/IDumpObj.h"

RSE_REGISTER_TRANSIENT(KWxConstraintInterfaceVisAttribute, TGxOccSpecAttribute)
RSE_REGISTER_TRANSIENT(KWxKopletSelectionContextAttr, TGxAttribute)

template <>
struct RSeRow<KWxKopletVisibilityContextAttr> {
  using Parent = TGxAttribute;
  static constexpr UTxLiteralStr name = u"KWxKopletVisibilityContextAttr";
  static constexpr UTxGUID guid{0xF9437786, 0x473F, 0xE684, {0x09, 0xE0, 0xF8, 0xA1, 0xD3, 0x37, 0xD8, 0x0D}};
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(KWxKopletVisibilityContextAttr)

template <>
struct RSeRow<KWxInterfaceVisibilityAttr> {
  using T = KWxInterfaceVisibilityAttr;
  using Parent = TGxSceneVisibilityAttr;
  static constexpr UTxLiteralStr name = u"KWxInterfaceVisibilityAttr";
  static constexpr UTxGUID guid{0x56235A51, 0x11D4, 0x866B, {0x80, 0x00, 0x87, 0x9A, 0x88, 0xFD, 0xF9, 0xC6}};
  static constexpr std::uint16_t version = 1;
  static constexpr bool finishesNewer = true;
  static constexpr bool basePartOnly = true;
  static constexpr auto LoadMigrate = &T::LoadMigrate;
  // Named for plain and migrated loading alike, so that a stored priority gives way to c_lowest in
  // both cases.
  static constexpr auto PostRestore = &T::PostRestore;
  static constexpr auto PostRestoreMigrate = &T::PostRestore;
};
RSE_REGISTER(KWxInterfaceVisibilityAttr)

template <>
struct RSeRow<KWxInterfaceNeverVisibleAttr> {
  using T = KWxInterfaceNeverVisibleAttr;
  using Parent = TGxSceneVisibilityAttr;
  static constexpr UTxLiteralStr name = u"KWxInterfaceNeverVisibleAttr";
  static constexpr UTxGUID guid{0x5A972561, 0x11D4, 0xA53B, {0x80, 0x00, 0xAB, 0x9A, 0x88, 0xFD, 0xF9, 0xC6}};
  // A copy does not take the constraint along, since it belongs to the original.
  static constexpr std::tuple fields{RSeField(&T::m_constraint).NotCloned()};
  static constexpr auto Load = &T::Load;
};
RSE_REGISTER(KWxInterfaceNeverVisibleAttr)

template <>
struct RSeRow<KWxInterfaceResultAttr> {
  using T = KWxInterfaceResultAttr;
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"KWxInterfaceResultAttr";
  static constexpr UTxGUID guid{0xDFC72AB1, 0x11D4, 0x9FDA, {0x80, 0x00, 0xA4, 0x9A, 0x88, 0xFD, 0xF9, 0xC6}};
  static constexpr std::uint16_t version = 1;
  // Data of version 0 holds no constraint, so GetAssyConstraint is empty after loading it.
  // LoadMigrate names the same Load, and the attribute counts as used all the same.
  static constexpr std::tuple fields{RSeField(&T::m_constraint).Since(1).NotCloned()};
  static constexpr auto Load = &T::Load;
  static constexpr auto LoadMigrate = &T::Load;
};
RSE_REGISTER(KWxInterfaceResultAttr)

template <>
struct RSeRow<KWxInterfaceResultVisibilityAttr> {
  using Parent = TGxSceneVisibilityAttr;
  static constexpr UTxLiteralStr name = u"KWxInterfaceResultVisibilityAttr";
  static constexpr UTxGUID guid{0xC846EA63, 0x11D4, 0xA5FF, {0x60, 0x00, 0x38, 0xAC, 0x3A, 0x39, 0xFB, 0xB0}};
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(KWxInterfaceResultVisibilityAttr)

KWxInterfaceVisibilityAttr::KWxInterfaceVisibilityAttr(bool visible, std::int32_t priority)
    : TGxSceneVisibilityAttr(visible) {
  SetPriority(priority);
}

UTxResult KWxInterfaceVisibilityAttr::PostRestore(RSeMetaContext&) {
  SetPriority(c_lowest);
  return {};
}

// --- Used by a constraint --------------------------------------------------------------------------------------------

KWxInterfaceNeverVisibleAttr::KWxInterfaceNeverVisibleAttr(const RSeRef<RDxConstraint>& constraint, bool visible,
                                                           std::int32_t priority)
    : TGxSceneVisibilityAttr(visible), m_constraint(constraint), m_isUsed(true) {
  // The caller's priority holds only until the first SetUse, which puts 5 or 0 in its place.
  SetPriority(priority);
}

void KWxInterfaceNeverVisibleAttr::SetUse(bool use) {
  constexpr std::int32_t c_priorityInUse = 5;
  m_isUsed = use;
  // Flag and priority change together: in use, the attribute outranks others below 5; out of use,
  // it falls back to 0 and IsVisible answers true.
  SetPriority(use ? c_priorityInUse : 0);
}

bool KWxInterfaceNeverVisibleAttr::IsIgnored() const {
  const auto* document = RSe::Service<IFxDocument>(this);
  // Without a document the attribute is not ignored and works as usual.
  return document && document->IgnoresNeverVisible();
}

const TGxScenePath* KWxInterfaceNeverVisibleAttr::GetOccurrencePath() {
  // Static, because the caller gets a pointer that must stay valid after the return. An ignored
  // attribute thus answers an empty path, not null.
  static const TGxScenePath none;
  return IsIgnored() ? &none : TGxSceneVisibilityAttr::GetOccurrencePath();
}

std::vector<TGxScenePath> KWxInterfaceNeverVisibleAttr::GetExceptionPaths() {
  return IsIgnored() ? std::vector<TGxScenePath>() : TGxSceneVisibilityAttr::GetExceptionPaths();
}

bool KWxInterfaceNeverVisibleAttr::HasBadPendingPathTarget() {
  // When ignored, the pending path is reported as bad without asking the base class.
  return IsIgnored() || TGxSceneVisibilityAttr::HasBadPendingPathTarget();
}

bool KWxInterfaceNeverVisibleAttr::HasBadExceptionPathTarget() {
  // The opposite answer to the one for the pending path: an ignored attribute has no exception
  // paths, so none of them can be bad.
  return !IsIgnored() && TGxSceneVisibilityAttr::HasBadExceptionPathTarget();
}

void KWxInterfaceNeverVisibleAttr::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxSceneVisibilityAttr::Dump_Attributes(attrs);
  attrs.AddAttr(u"Used", m_isUsed);
}

void KWxInterfaceNeverVisibleAttr::Dump_Children(ChildrenType kind, const WString& name,
                                                 std::list<IDumpObj*>& children) {
  TGxOccSpecAttribute::Dump_Children(kind, name, children);
  // The constraint is listed only when all children are asked for, and a missing one is left out
  // instead of being added as null.
  if (kind == AllChildren && m_constraint.HasTarget()) children.push_back(m_constraint.GetTarget());
}

void KWxInterfaceNeverVisibleAttr::AddToDump(CStringArray& lines) {
  TGxSceneVisibilityAttr::AddToDump(lines);
  lines.Add(u"Participating constraint");
  // An empty line stands in for a missing constraint, so that the heading is still followed by
  // exactly one line.
  lines.Add(m_constraint.HasTarget() ? m_constraint->GetName() : WString());
}

// A newly made attribute is not in use until SetUse says so, whereas one that was loaded is, and
// so is a new KWxInterfaceNeverVisibleAttr.
KWxInterfaceResultAttr::KWxInterfaceResultAttr(const RSeRef<RDxAssyConstraint>& constraint)
    : m_constraint(constraint) {}
