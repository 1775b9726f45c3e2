/*
 * Maps faces to their tolerance status and each status to a colour. GetFaceStatus answers 2 for an
 * unknown face, and GetColor takes that value to its default branch, so faces nobody added are
 * still drawn.
 */
#include "bodydl/analysis/TGxToleranceAnalysisAttribute.h"

#include "framework/core/Registry.h"
#include "host/platform/CStringArray.h"

template <>
struct RSeRow<TGxToleranceAnalysisAttribute> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxToleranceAnalysisAttribute";
  static constexpr bool transient = true;
  static constexpr std::uint32_t flags = RSeMetaType::Always | RSeMetaType::Identity;
};
RSE_REGISTER(TGxToleranceAnalysisAttribute)

auto TGxToleranceAnalysisAttribute::GetFaceStatus(const MIxDualCurrency& face) const -> Status {
  const auto found = m_statuses.find(face);
  return found == m_statuses.end() ? Status{2} : found->second;
}

GRxColor TGxToleranceAnalysisAttribute::GetColor(Status status, bool showUnheld) {
  switch (status) {
    case 0:
      return {0, 1, 0, 0.9f};
    case 1:
      return {1, 1, 0, 0.9f};
    // Reached by status 2 and by any value other than 0 and 1. The flag chooses between light blue
    // at half opacity and white at 0.8.
    default:
      return showUnheld ? GRxColor(75 / 255.0f, 200 / 255.0f, 1, 0.5f) : GRxColor(1, 1, 1, 0.8f);
  }
}

void TGxToleranceAnalysisAttribute::AddToDump(CStringArray& lines) {
  TGxOccSpecAttribute::AddToDump(lines);
  lines.Add(u"TGxToleranceAnalysisAttribute");
}

bool TGxToleranceAnalysisAttribute::operator==(const TGxAttribute& other) const {
  const auto* same = RSe::Cast<TGxToleranceAnalysisAttribute>(&other);
  return same && m_statuses.size() == same->m_statuses.size();
}
