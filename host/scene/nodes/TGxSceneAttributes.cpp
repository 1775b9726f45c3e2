/*
 * Registers the attributes' fields with the runtime, compares attributes, and works out where a
 * slice attribute cuts. A cut starts from the two stored planes and is moved by at most one frame:
 * that of the reference node on the walked path, else that of the reference path. With neither,
 * the planes count as world planes.
 */
#include "host/scene/nodes/TGxSceneAttributes.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/nodes/TGxSceneNode.h"

RSE_REGISTER_FIELDS(TGxSceneVisibilityAttr, TGxOccSpecAttribute, RSeField(&Self::m_isVisible))
RSE_REGISTER_FIELDS(TGxSceneSelectabilityAttr, TGxOccSpecAttribute, RSeField(&Self::m_isSelectable))
RSE_REGISTER_FIELDS(PMxPartRoleAttr, TGxOccSpecAttribute, RSeField(&Self::m_role))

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

RSE_REGISTER_FIELDS(TGxSectionViewAttr, TGxOccSpecAttribute, RSeField(&Self::m_mode))
RSE_REGISTER_FIELDS(TGxVisualStyleAttr, TGxOccSpecAttribute, RSeField(&Self::m_styleId))

template <>
struct RSeRow<TGxSketchEditTargetAttr> {
  using Parent = TGxOccSpecAttribute;
  static constexpr UTxLiteralStr name = u"TGxSketchEditTargetAttr";
  using Embedded = std::tuple<TGxScenePath>;
  static constexpr std::tuple fields{RSeField(&TGxSketchEditTargetAttr::m_exceptionPaths)};
};
RSE_REGISTER(TGxSketchEditTargetAttr)

RSE_REGISTER_PLAIN(TGxEditTargetAttr, TGxOccSpecAttribute)

bool TGxSceneVisibilityAttr::operator==(const TGxAttribute& other) const {
  // The base comparison must come first: the cast holds only for an attribute of this same type.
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
  // A reference path of two or more nodes names its own occurrence, so the walked path is not
  // searched. With none or one, the reference node decides, and null comes back when it is not on
  // the path.
  return m_referencePath.Size() <= 1 ? context.NetXformAt(m_referenceNode) : nullptr;
}

TGxCut TGxSceneSliceCapAttr::CutIn(const OlGeMatrix3d* frame) const {
  // A mode outside 0 to 3, say 7, counts as Off; the planes go along unchanged.
  const TGxCut cut{m_mode >= Off && m_mode <= CutByBoth ? m_mode : Off, {m_firstPlane, m_secondPlane}};
  // A frame found on the walk wins, so a reference path of one node serves only as the fallback.
  if (frame) return cut.TransformedBy(*frame);
  return m_referencePath.Empty() ? cut : cut.TransformedBy(TGxDataUtil::LeafNetXform(m_referencePath));
}
