/*
 * Gathers the attributes in force for one body, so that drawing code can ask about them without
 * looking each up again. The constructor takes them from the scene context, with the override node
 * and the kind of document. The queries then read only these stored pointers and the display
 * preferences. A null pointer means that no such attribute is in force, and each query has its
 * answer for that.
 */
#include "modelnodes/part/PMxCompiledBodyAttribute.h"

#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "framework/core/Registry.h"
#include "host/framework/IFxDocument.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxBodyNodeUtil.h"
#include "modelnodes/part/PMxPartNode.h"

KWTG_REGISTER_TRANSIENT(PMxCompiledBodyAttribute, TGxCompiledAttribute)

PMxCompiledBodyAttribute::PMxCompiledBodyAttribute(PMxBodyNode& node, TGxSceneContext& context) {
  // The type of the member passed in selects the attribute class asked for, so a new member needs
  // only its own find line.
  const auto find = [&]<class A>(A*& attribute) { attribute = static_cast<A*>(context.AttributeInForce(typeid(A))); };
  find(m_DrawAttr);
  find(m_RoleAttr);
  find(m_SCAttr);
  find(m_OpacityAttr);
  find(m_AnalysisStyleAttr);
  find(m_WorkPlaneAttr);
  find(m_TransparencyAttr);
  find(m_VisualStyleAttr);
  find(m_SectionViewAttr);
  m_OverrideBodyNode = node.GetOverrideBodyNode(&context);
  const auto* document = RSe::Find<IFxDocumentData>(RSe::InterfaceSet(node.GetPartNode()), UTxGuidForIFxDocumentData);
  // A part node that offers no document interface counts as being in a part document.
  m_PartDocument = !document || document->IsPartDocument();
}

SmartPtr<PMxCompiledBodyAttribute> PMxCompiledBodyAttribute::Of(PMxBodyNode& node, TGxSceneContext& context) {
  // A compiled attribute of another class fails the cast, and the caller then gets a new one,
  // which is not handed to the context here.
  if (auto* compiled = dynamic_cast<PMxCompiledBodyAttribute*>(context.CompiledAttribute())) return compiled;
  return new PMxCompiledBodyAttribute(node, context);
}

PMxBodyNode* PMxCompiledBodyAttribute::ShownInsteadOf(const PMxBodyNode& node) const {
  // A node that is its own override gives null, the same as no override.
  const bool isOther = m_OverrideBodyNode && m_OverrideBodyNode != &node;
  return isOther && KWxUserVisibilityAttr::IsNodeUserVisible(m_OverrideBodyNode) ? m_OverrideBodyNode : nullptr;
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

bool PMxCompiledBodyAttribute::IsCapped() const {
  // In a part document a section view caps whatever the preference says; elsewhere GetSliceContent
  // must allow it. Slicing by m_SCAttr does not depend on that preference here.
  const bool mayCut = m_PartDocument || TGxDisplayPreferences::GetDisplayPreferences()->GetSliceContent();
  return PMxBodyNodeUtil::IsSliceCappingEnabled(m_SCAttr, m_PartDocument) || (IsCutBySectionView() && mayCut);
}
