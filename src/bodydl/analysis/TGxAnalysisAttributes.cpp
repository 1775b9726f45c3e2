/*
 * Marks occurrences as analysed, and brings the analysis style into force on a draw target.
 * TGxAnalysisStyleAttribute carries the style, the setup and the faces to the nodes that look for
 * it; TGxAnalysisStylePrimAttr passes applying and unapplying on to the style. CanShow decides for
 * both whether there is anything to show.
 */
#include "bodydl/analysis/TGxAnalysisAttributes.h"

#include "framework/core/Registry.h"
#include "host/platform/CStringArray.h"

template <>
struct RSeRow<TGxAnalysisStyleAttribute> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxAnalysisStyleAttribute";
  static constexpr bool transient = true;
  static constexpr std::uint32_t flags = RSeMetaType::Always | RSeMetaType::Identity;
};
RSE_REGISTER(TGxAnalysisStyleAttribute)

template <>
struct RSeRow<TGxAnalysisStylePrimAttr> {
  using Parent = TGxColorMaterialPrimAttr;
  static constexpr UTxLiteralStr name = u"TGxAnalysisStylePrimAttr";
  static constexpr UTxGUID guid{0xFD57014D, 0x11D6, 0x3780, {0x10, 0x00, 0x56, 0x8E, 0xC0, 0x4A, 0x0A, 0xB5}};
  // The setup is read from version 1 on; older data leaves m_setup empty.
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&TGxAnalysisStylePrimAttr::m_style),
                                     RSeField(&TGxAnalysisStylePrimAttr::m_setup).Since(1)};
};
RSE_REGISTER(TGxAnalysisStylePrimAttr)

static bool CanShow(const RSeRef<TGxAnalysisStyle>& style, const RSeRef<TGxAnalysisSetup>& setup) {
  // The two are asked differently: a style is required, whereas a setup merely must not have been
  // deleted, since an analysis may come without one.
  return style.HasTarget() && !setup.IsTargetDeleted();
}

bool TGxAnalysisStyleAttribute::IsShown() const { return CanShow(m_style, m_setup); }

void TGxAnalysisStyleAttribute::AddToDump(CStringArray& lines) {
  TGxOccSpecAttribute::AddToDump(lines);
  lines.Add(u"TGxAnalysisStyleAttribute");
  lines.Add(m_style.HasTarget() ? m_style->GetStyleName() : WString());
}

bool TGxAnalysisStyleAttribute::operator==(const TGxAttribute& other) const {
  const auto* same = RSe::Cast<TGxAnalysisStyleAttribute>(&other);
  // The flag is compared as well as the list, because SetUseFaceList can set it independently of
  // whether the list is empty.
  if (!same || m_useFaceList != same->m_useFaceList || !AreSameFaces(m_faces, same->m_faces)) return false;
  if (m_style == same->m_style) return true;
  // Two separate style objects count as the same if their contents are equal.
  return m_style.HasTarget() && same->m_style.HasTarget() && *m_style.GetTarget() == *same->m_style.GetTarget();
}

void TGxAnalysisStylePrimAttr::OnApply(GRxDrawTarget* target, TGxPrimAttrCtx*) {
  if (CanShow(m_style, m_setup)) m_style->OnApply(target);
}

void TGxAnalysisStylePrimAttr::OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx*) {
  if (CanShow(m_style, m_setup)) m_style->OnUnApply(target);
}

void TGxAnalysisStylePrimAttr::AddToDump(CStringArray& lines) {
  lines.Add(u"TGxAnalysisStylePrimAttr");
  lines.Add(u"");
  // Passes over the dump of the direct parent TGxColorMaterialPrimAttr, whose colour plays no part
  // here, as UseColor is false.
  TGxPrimitiveAttr::AddToDump(lines);
}

bool TGxAnalysisStylePrimAttr::operator==(TGxPrimitiveAttr& other) {
  // The cast needs the other attribute to be of this class, so the base comparison comes first and
  // && skips the cast when that fails. Styles are compared by reference here, not by content as in
  // TGxAnalysisStyleAttribute.
  return TGxPrimitiveAttr::operator==(other) && m_style == static_cast<TGxAnalysisStylePrimAttr&>(other).m_style;
}
