#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeRef.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/view/TGxValue.h"

class KWxBodyTransparencyAttr;
class KWxOpacityAttr;
class KWxWorkPlaneAttribute;
class PMxBodyNode;
class PMxPartDrawAttr;
class TGxAnalysisStyleAttribute;
class TGxSceneContext;
class TGxSceneSliceCapAttr;
class TGxSectionViewAttr;
class TGxVisualStyleAttr;

// What the attributes in force say of one occurrence of a body, of whatever kind: all that decides how it is drawn.
// Gathered when the occurrence is compiled. The attributes belong to the nodes above it, whose changes have it compiled
// anew; those that nobody set are null.
class KWTG_API PMxCompiledBodyAttribute : public TGxCompiledAttribute {
  RSE_CLASS(PMxCompiledBodyAttribute)
 public:
  // All that is in force where the context stands, for a body of a part document that nothing overrides.
  explicit PMxCompiledBodyAttribute(const TGxSceneContext& context);
  PMxCompiledBodyAttribute(PMxPartDrawAttr* draw, PMxPartRoleAttr* role, TGxSceneSliceCapAttr* section,
                           const RSeRef<PMxBodyNode>& overrideBody, KWxOpacityAttr* opacity,
                           TGxAnalysisStyleAttribute* analysis, KWxWorkPlaneAttribute* workPlane,
                           KWxBodyTransparencyAttr* transparency, bool isPartDocument, TGxVisualStyleAttr* visualStyle,
                           TGxSectionViewAttr* sectionView);
  explicit PMxCompiledBodyAttribute(const RSeStream* stream) : TGxCompiledAttribute(stream) {}

  // As it was compiled for the occurrence where the context stands; gathered now when it was not.
  static SmartPtr<PMxCompiledBodyAttribute> Of(const TGxSceneContext& context);

  TGX_GET(PMxPartDrawAttr*, DrawAttr, nullptr)
  TGX_GET(PMxPartRoleAttr*, RoleAttr, nullptr)
  TGX_GET(TGxSceneSliceCapAttr*, SCAttr, nullptr)
  TGX_GET(RSeRef<PMxBodyNode>, OverrideBodyNode)
  TGX_GET(KWxOpacityAttr*, OpacityAttr, nullptr)
  TGX_GET(TGxAnalysisStyleAttribute*, AnalysisStyleAttr, nullptr)  // one of them, where there are several
  TGX_GET(KWxWorkPlaneAttribute*, WorkPlaneAttr, nullptr)
  TGX_GET(KWxBodyTransparencyAttr*, TransparencyAttr, nullptr)
  TGX_IS(bool, PartDocument, true)
  TGX_GET(TGxVisualStyleAttr*, VSAttr, nullptr)
  TGX_GET(TGxSectionViewAttr*, SectionViewAttr, nullptr)

  std::int32_t GetRole() const;  // PMxPartRoleAttr::ERole; active without one
  bool IsActivePart() const;
  bool IsWireFrame() const;  // the draw attribute wants no faces
  bool IsSliced() const;     // by the section of the scene
  bool IsCutBySectionView() const;
  bool IsCapped() const;  // either cuts it, and this body is not one of those that stay whole
};
