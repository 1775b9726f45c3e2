/*
 * Registers the plain, the curvature comb and the cross section style with the framework, and
 * holds how styles are compared, assigned and migrated. Each RSeRow names its parent, so the base
 * class's facet length is described once, in the first row. Comparing through FWxStyle casts the
 * other style and hands over to the virtual comparison, which derived styles can extend.
 */
#include "bodydl/analysis/TGxAnalysisStyle.h"

#include "bodydl/analysis/AnalysisClassId.h"
#include "bodydl/analysis/SurplusStyles.h"
#include "framework/core/Registry.h"
#include "host/utility/UTx.h"

template <>
struct RSeRow<TGxAnalysisStyle> {
  using Parent = FWxStyle;
  static constexpr UTxLiteralStr name = u"TGxAnalysisStyle";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8998);
  static constexpr std::uint16_t version = 2;
  // Documents older than version 2 lack this field; their styles keep the initial 0, which means
  // no limit.
  static constexpr std::tuple fields{RSeField(&TGxAnalysisStyle::m_maxFacetLength).Since(2)};
  static constexpr auto PostRestoreMigrate = &TGxAnalysisStyle::PostRestoreMigrate;
};
RSE_REGISTER(TGxAnalysisStyle)

template <>
struct RSeRow<TGxCurvatureCombAnalysisStyle> {
  using Parent = TGxAnalysisStyle;
  static constexpr UTxLiteralStr name = u"TGxCurvatureCombAnalysisStyle";
  static constexpr UTxGUID guid{0x462C3C3D, 0x443E, 0x2CC5, {0x55, 0xF4, 0x37, 0x87, 0x8C, 0x06, 0x8E, 0x69}};
  static constexpr std::tuple fields{
      RSeField(&TGxCurvatureCombAnalysisStyle::m_CombDensity), RSeField(&TGxCurvatureCombAnalysisStyle::m_CombScale),
      RSeField(&TGxCurvatureCombAnalysisStyle::m_SurfaceDensity), RSeField(&TGxCurvatureCombAnalysisStyle::m_DirOne),
      RSeField(&TGxCurvatureCombAnalysisStyle::m_DirTwo)};
};
RSE_REGISTER(TGxCurvatureCombAnalysisStyle)

template <>
struct RSeRow<TGxCrossSectionAnalysisStyle> {
  using Parent = TGxAnalysisStyle;
  using T = TGxCrossSectionAnalysisStyle;
  static constexpr UTxLiteralStr name = u"TGxCrossSectionAnalysisStyle";
  static constexpr UTxGUID guid{0x276E3074, 0x4529, 0xC7BE, {0x0D, 0x5E, 0x9C, 0xAC, 0x09, 0x3C, 0xB2, 0xB5}};
  static constexpr std::tuple fields{RSeField(&T::m_flag1),   RSeField(&T::m_flag2),   RSeField(&T::m_number1),
                                     RSeField(&T::m_count),   RSeField(&T::m_number2), RSeField(&T::m_number3),
                                     RSeField(&T::m_number4), RSeField(&T::m_flag3),   RSeField(&T::m_flag4)};
};
RSE_REGISTER(TGxCrossSectionAnalysisStyle)

WString TGxAnalysisStyle::GetStylesCollectionName() { return UTxLoadMessage(0x6005031F); }

TGxAnalysisStyle& TGxAnalysisStyle::operator=(const FWxStyle& other) {
  // The cast is there for its check alone. Being a cast to a reference, it throws std::bad_cast
  // for another kind of style, where a pointer would only turn null.
  static_cast<void>(dynamic_cast<const TGxAnalysisStyle&>(other));
  return *this;
}

// Comparing may look up what the styles refer to, but changes none of them.
bool TGxAnalysisStyle::operator==(const FWxStyle& other) const {
  // Both sides must lose their const: the tests are not const, and with const operands this
  // operator would pick itself and recurse without end.
  return const_cast<TGxAnalysisStyle&>(*this) ==
         const_cast<TGxAnalysisStyle&>(dynamic_cast<const TGxAnalysisStyle&>(other));
}

bool TGxAnalysisStyle::operator==(TGxAnalysisStyle& other) {
  return IsDraft() == other.IsDraft() && IsZebra() == other.IsZebra() && IsCurvature() == other.IsCurvature() &&
         IsCrossSection() == other.IsCrossSection() && GetStyleName() == other.GetStyleName();
}

// Documents of version 0 may hold styles that no setup uses.
UTxResult TGxAnalysisStyle::PostRestoreMigrate(RSeMetaContext& context) {
  // Styles of later versions are left alone, and restoring succeeds either way.
  if (context.GetMT()->Version() == 0) QueueAsPossiblySurplus(this);
  return {};
}

TGxCurvatureCombAnalysisStyle& TGxCurvatureCombAnalysisStyle::operator=(const TGxCurvatureCombAnalysisStyle& other) {
  // Only the five comb settings are taken over. The name and the facet length of the target stay
  // as they were.
  m_CombDensity = other.m_CombDensity;
  m_CombScale = other.m_CombScale;
  m_SurfaceDensity = other.m_SurfaceDensity;
  m_DirOne = other.m_DirOne;
  m_DirTwo = other.m_DirTwo;
  return *this;
}
