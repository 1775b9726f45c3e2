#include "host/scene/nodes/TGxSceneAttributes.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/nodes/TGxSceneNode.h"

template <>
struct RSeRow<TGxSceneVisibilityAttr> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxSceneVisibilityAttr";
  static constexpr std::tuple fields{RSeField(&TGxSceneVisibilityAttr::m_isVisible)};
};
RSE_REGISTER(TGxSceneVisibilityAttr)

template <>
struct RSeRow<TGxSceneSelectabilityAttr> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxSceneSelectabilityAttr";
  static constexpr std::tuple fields{RSeField(&TGxSceneSelectabilityAttr::m_isSelectable)};
};
RSE_REGISTER(TGxSceneSelectabilityAttr)

template <>
struct RSeRow<PMxPartRoleAttr> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"PMxPartRoleAttr";
  static constexpr std::tuple fields{RSeField(&PMxPartRoleAttr::m_role)};
};
RSE_REGISTER(PMxPartRoleAttr)

template <>
struct RSeRow<TGxSceneSliceCapAttr> {
  using Parent = TGxOccSpecAttribute;
  using A = TGxSceneSliceCapAttr;
  static constexpr UTxLiteralStr name = u"TGxSceneSliceCapAttr";
  using Embedded = std::tuple<TGxScenePath, GRxMaterial>;
  static constexpr std::tuple fields{RSeField(&A::m_mode),          RSeField(&A::m_firstPlane),
                                     RSeField(&A::m_secondPlane),   RSeField(&A::m_referenceNode),
                                     RSeField(&A::m_referencePath), RSeField(&A::m_exceptionPaths),
                                     RSeField(&A::m_capMaterial)};
};
RSE_REGISTER(TGxSceneSliceCapAttr)

template <>
struct RSeRow<TGxSectionViewAttr> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxSectionViewAttr";
  static constexpr std::tuple fields{RSeField(&TGxSectionViewAttr::m_mode)};
};
RSE_REGISTER(TGxSectionViewAttr)

template <>
struct RSeRow<TGxVisualStyleAttr> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxVisualStyleAttr";
  static constexpr std::tuple fields{RSeField(&TGxVisualStyleAttr::m_styleId)};
};
RSE_REGISTER(TGxVisualStyleAttr)

template <>
struct RSeRow<TGxSketchEditTargetAttr> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxSketchEditTargetAttr";
  using Embedded = std::tuple<TGxScenePath>;
  static constexpr std::tuple fields{RSeField(&TGxSketchEditTargetAttr::m_exceptionPaths)};
};
RSE_REGISTER(TGxSketchEditTargetAttr)

template <>
struct RSeRow<TGxEditTargetAttr> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxEditTargetAttr";
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(TGxEditTargetAttr)

bool TGxSceneVisibilityAttr::operator==(const TGxAttribute& other) const {
  return TGxOccSpecAttribute::operator==(other) &&
         m_isVisible == static_cast<const TGxSceneVisibilityAttr&>(other).m_isVisible;
}

bool TGxSceneSelectabilityAttr::operator==(const TGxAttribute& other) const {
  return TGxOccSpecAttribute::operator==(other) &&
         m_isSelectable == static_cast<const TGxSceneSelectabilityAttr&>(other).m_isSelectable;
}

TGxCut TGxSceneSliceCapAttr::CutInWorld(const TGxSceneContext* context) const {
  return CutIn(context ? FrameOnPath(*context) : nullptr);
}

const OlGeMatrix3d* TGxSceneSliceCapAttr::FrameOnPath(const TGxSceneContext& context) const {
  return m_referencePath.Size() <= 1 ? context.NetXformAt(m_referenceNode) : nullptr;
}

TGxCut TGxSceneSliceCapAttr::CutIn(const OlGeMatrix3d* frame) const {
  const TGxCut cut{m_mode >= Off && m_mode <= CutByBoth ? m_mode : Off, {m_firstPlane, m_secondPlane}};
  if (frame) return cut.TransformedBy(*frame);
  return m_referencePath.Empty() ? cut : cut.TransformedBy(TGxDataUtil::LeafNetXform(m_referencePath));
}
