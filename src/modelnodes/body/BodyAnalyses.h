#pragma once

#include "bodydl/analysis/AnalysisPass.h"
#include "host/framework/styles/FBx.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxPrimAttrStack.h"

class PMxCompiledBodyAttribute;
class TGxBodyDisplayList;
class TGxRenderContext;
class TGxSceneSliceCapAttr;

// The analyses of a solid body, in the steps that a node's BeginAnalysisHandling and EndAnalysisHandling are made of:
//
//   const AnalysisSettingsKept kept(view);
//   if (AskForAnalysisMeshes(list, view, analyses)) ... activate the body ...
//   BeginPlainFaces(list);
//   { const PlainFacesEnd end(&list); ... draw the body ... }
//   DrawAnalyses(list, render, analyses, section, type of the body, material of the faces);

using BodyAnalyses = AnalysisPass::Attributes;  // each a TGxAnalysisStyleAttribute

// Only the active part shows any. Their faces are looked up.
KWTG_API BodyAnalyses AnalysesInForce(const PMxCompiledBodyAttribute& inputs, const TGxSceneContext& context);

// From now on the view asks for meshes that suit the analyses. True when it takes the modeller to make them: the list
// is then tessellated at will, until the caller takes that back.
KWTG_API bool AskForAnalysisMeshes(TGxBodyDisplayList& list, TGxGraphicsContext& view, const BodyAnalyses& analyses);

// Under an analysis faces are drawn without their threads and decals, until a PlainFacesEnd goes.
KWTG_API void BeginPlainFaces(TGxBodyDisplayList& list);

class KWTG_API PlainFacesEnd {
 public:
  explicit PlainFacesEnd(TGxBodyDisplayList* list);  // null: they have not begun
  ~PlainFacesEnd();
  PlainFacesEnd(const PlainFacesEnd&) = delete;
  PlainFacesEnd& operator=(const PlainFacesEnd&) = delete;

 private:
  SmartPtr<TGxPrimAttrStack> m_faces;
};

// While it lives, faces that are drawn by themselves show no more than on the body: not the sides that it hides, nor
// what the section cuts away. Null: nothing cuts it.
class KWTG_API FacesLikeBody {
 public:
  FacesLikeBody(TGxBodyDisplayList& list, const TGxRenderContext& render, const TGxSceneSliceCapAttr* section,
                FBx::BodyType type, const GRxMaterial& ofBody);
  FacesLikeBody(const FacesLikeBody&) = delete;
  FacesLikeBody& operator=(const FacesLikeBody&) = delete;

 private:
  const GRxPushedState m_state;
  TGxFaceCullingPrimAttr m_sides;
  TGxPrimAttrCtx::Scope m_attributes;
};

// Draws the faces once more for each analysis, like the body. The view then asks for ordinary meshes.
KWTG_API void DrawAnalyses(TGxBodyDisplayList& list, const TGxRenderContext& render, const BodyAnalyses& analyses,
                           const TGxSceneSliceCapAttr* section, FBx::BodyType type, const GRxMaterial& ofBody);
