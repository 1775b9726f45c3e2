/*
 * Answers how one occurrence of a body is to be drawn, from the scene attributes that apply to it.
 * One constructor looks the attributes up through a scene context, the other takes them from its
 * caller; both leave plain pointers that the questions below read without going back to the
 * context. Code that has a context comes in through Of. An attribute that is not in force stays
 * null, so whatever is added here has to allow for null too.
 */
#include "modelnodes/body/PMxCompiledBodyAttribute.h"

#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "framework/core/Registry.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"

RSE_REGISTER_TRANSIENT(PMxCompiledBodyAttribute, TGxCompiledAttribute)

PMxCompiledBodyAttribute::PMxCompiledBodyAttribute(const TGxSceneContext& context) {
  // The type to look up is deduced from the pointer passed in, so a new attribute needs just a
  // member and one more call. The cast is unchecked and relies on the context answering with the
  // type it was asked for.
  const auto find = [&]<class A>(A*& attribute) { attribute = static_cast<A*>(context.AttributeInForce(typeid(A))); };
  find(m_DrawAttr);
  find(m_RoleAttr);
  find(m_SCAttr);
  find(m_OpacityAttr);
  find(m_AnalysisStyleAttr);
  find(m_TransparencyAttr);
  find(m_VSAttr);
  find(m_SectionViewAttr);
  // Construction surfaces look like work planes, also where these are hidden.
  m_WorkPlaneAttr = static_cast<KWxWorkPlaneAttribute*>(context.Attributes().Find([](const TGxAttribute& attribute) {
    // The type has to be tested first, because the cast after it is unchecked.
    return TGxIsSameType(attribute.GetTypeId(), typeid(KWxWorkPlaneAttribute)) &&
           !static_cast<const KWxWorkPlaneAttribute&>(attribute).OnlyHides();
  }));
}

PMxCompiledBodyAttribute::PMxCompiledBodyAttribute(PMxPartDrawAttr* draw, PMxPartRoleAttr* role,
                                                   TGxSceneSliceCapAttr* section,
                                                   const RSeRef<PMxBodyNode>& overrideBody, KWxOpacityAttr* opacity,
                                                   TGxAnalysisStyleAttribute* analysis,
                                                   KWxWorkPlaneAttribute* workPlane,
                                                   KWxBodyTransparencyAttr* transparency, bool isPartDocument,
                                                   TGxVisualStyleAttr* visualStyle, TGxSectionViewAttr* sectionView)
    : m_DrawAttr(draw),
      m_RoleAttr(role),
      m_SCAttr(section),
      m_OverrideBodyNode(overrideBody),
      m_OpacityAttr(opacity),
      m_AnalysisStyleAttr(analysis),
      m_WorkPlaneAttr(workPlane),
      m_TransparencyAttr(transparency),
      m_PartDocument(isPartDocument),
      m_VSAttr(visualStyle),
      m_SectionViewAttr(sectionView) {}

SmartPtr<PMxCompiledBodyAttribute> PMxCompiledBodyAttribute::Of(const TGxSceneContext& context) {
  if (auto* compiled = RSe::Cast<PMxCompiledBodyAttribute>(context.CompiledAttribute())) return compiled;
  // The new object is not handed to the context here, so a caller with several questions should
  // keep the result instead of gathering again.
  return new PMxCompiledBodyAttribute(context);
}

std::int32_t PMxCompiledBodyAttribute::GetRole() const {
  return m_RoleAttr ? m_RoleAttr->GetRole() : PMxPartRoleAttr::Active;
}
bool PMxCompiledBodyAttribute::IsActivePart() const { return GetRole() == PMxPartRoleAttr::Active; }
bool PMxCompiledBodyAttribute::IsWireFrame() const {
  return m_DrawAttr && m_DrawAttr->GetDrawMode() == PMxPartDrawAttr::WireFrame;
}
bool PMxCompiledBodyAttribute::IsSliced() const { return m_SCAttr && m_SCAttr->GetSlicingMode(); }
bool PMxCompiledBodyAttribute::IsCutBySectionView() const {
  return m_SectionViewAttr && m_SectionViewAttr->GetSlicingMode();
}

// Two cuts can lead to a cap. The scene's section is judged by IsSliceCappingEnabled alone; the
// section view caps a part document's body whenever it cuts, and another body only if the slice
// content preference is on. With m_PartDocument false and that preference off, mayCut is false,
// and just the scene's section can still give a cap.
bool PMxCompiledBodyAttribute::IsCapped() const {
  const bool mayCut = m_PartDocument || DisplayPreferences().GetSliceContent();
  return PMxBodyNodeUtil::IsSliceCappingEnabled(m_SCAttr, m_PartDocument) || (IsCutBySectionView() && mayCut);
}
