/*
 * Stores, compares and lists attributes and works out whom they concern. GetReach turns an
 * attribute's path into a kind that a walk through the scene can act on. The version for
 * occurrences takes its path from GetOccurrencePath, which chooses between the pending and the
 * stored one. The path checks report targets that have been lost.
 */
#include "host/scene/nodes/TGxAttribute.h"

#include "host/platform/CStringArray.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxXMLContext.h"

#include <algorithm>

// Auxiliary data is never stored.
template <>
struct RSeCodec<TGxAttributePriority> : RSeCodecSteps {
  static void Save(const TGxAttributePriority& priority, RSeStream& stream) { stream.Write(priority.value); }
  static void Load(TGxAttributePriority& priority, RSeStream& stream) {
    priority.auxData = nullptr;
    stream.Read(priority.value);
  }
};

RSE_REGISTER_FIELDS(TGxAttribute, RSeCountedObj, RSeField(&Self::m_priority))

template <>
struct RSeRow<TGxOccSpecAttribute> {
  using Parent = TGxAttribute;
  static constexpr UTxLiteralStr name = u"TGxOccSpecAttribute";
  using Embedded = std::tuple<TGxPersistentScenePath>;
  // The pending path, the occurrence pointer and both flags are not stored, so a newly loaded
  // attribute has their defaults.
  static constexpr std::tuple fields{RSeField(&TGxOccSpecAttribute::m_path)};
};
RSE_REGISTER(TGxOccSpecAttribute)

const std::type_info& TGxAttribute::GetTypeId() const { return typeid(*this); }

void TGxAttribute::AddToDump(CStringArray& lines) {
  lines.Add(GetMeta()->Name());
  lines.Add(u"Priority");
  lines.Add(Format(u"%d", m_priority.value));
}

void TGxAttribute::AddToXML(TGxXMLContext* context) const {
  const TGxXMLContext::Element level = context->Level(u"attr", u"TGxAttribute");
}

void TGxAttribute::Dump_Attributes(RSeDumpAttrs& attrs) {
  RSeCountedObj::Dump_Attributes(attrs);
  attrs.AddAttr(u"Priority", m_priority.value);
}

bool TGxAttribute::operator==(const TGxAttribute& other) const {
  return GetTypeId() == other.GetTypeId() && m_priority == other.m_priority;
}

TGxAttribute::Reach TGxAttribute::GetReach() {
  const TGxScenePath* path = GetOccurrencePath();
  // An empty path means everybody, one with a dead node nobody: losing the target must not widen
  // the reach.
  return !path || path->Empty() ? Reach() : Reach{path->IsValid() ? Reach::Occurrence : Reach::Nobody, path};
}

TGxAttribute::Reach TGxOccSpecAttribute::GetReach() {
  const TGxScenePath* path = GetOccurrencePath();
  // A pending path with a dead node makes GetOccurrencePath fall back to the stored one. Even if
  // that is empty, the attribute must not reach everybody, hence the look at m_pendingPath.
  if (path && path->Empty() && m_pendingPath.Empty() && !NeedsOccurrence()) return {};
  const bool isLastNodeOnly = GetInclusionFilter() == c_lastNodeOnly;
  const Reach::EKind kind = !path || !path->IsValid() ? Reach::Nobody
                            : isLastNodeOnly          ? Reach::LastNode
                                                      : Reach::Occurrence;
  // Goes with Nobody too: such an attribute is listed though it takes no effect. For LastNode it
  // is dropped, whatever IsAlwaysRelevant says.
  return {kind, path, !isLastNodeOnly && IsAlwaysRelevant()};
}

const TGxScenePath* TGxOccSpecAttribute::GetOccurrencePath() {
  return m_pendingPath.IsValid() ? &m_pendingPath : &m_path.LocalPath();
}

bool TGxOccSpecAttribute::HasBadPendingPathTarget() { return !m_pendingPath.Empty() && !m_pendingPath.IsValid(); }

bool TGxOccSpecAttribute::HasBadExceptionPathTarget() {
  const std::vector<TGxScenePath> paths = GetExceptionPaths();
  return std::any_of(paths.begin(), paths.end(), [](const TGxScenePath& path) { return !path.IsValid(); });
}

void TGxOccSpecAttribute::SetPendingPath(const TGxScenePath& path) { m_pendingPath = path; }
