#pragma once

#include "bodydl/analysis/TGxAnalysisSetup.h"
#include "host/framework/styles/FBxStyleRef.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxAttribute.h"

// Says that an occurrence is analysed: all of it, or the faces listed. Nodes look for it while they render.
class KWTG_API TGxAnalysisStyleAttribute : public TGxOccSpecAttribute {
  RSE_CLASS(TGxAnalysisStyleAttribute)
 public:
  using Faces = TGxAnalysisSetup::Faces;

  TGxAnalysisStyleAttribute(const RSeRef<TGxAnalysisStyle>& style, const RSeRef<TGxAnalysisSetup>& setup,
                            const Faces& faces)
      : m_style(style), m_setup(setup), m_faces(faces), m_useFaceList(!faces.empty()) {}
  explicit TGxAnalysisStyleAttribute(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  RSeRef<TGxAnalysisStyle> GetStyle() const { return m_style; }
  RSeRef<TGxAnalysisSetup> GetSetup() const { return m_setup; }  // may be empty
  bool IsShown() const;                                          // it has a style, and neither was deleted

  Faces& GetFaceList() { return m_faces; }
  void AddFace(const MIxDualCurrency& face) { m_faces.push_back(face); }
  void ClearFaces() { m_faces.clear(); }
  bool UseFaceList() const { return m_useFaceList; }
  void SetUseFaceList(bool use) { m_useFaceList = use; }

  void AddToDump(CStringArray& lines) override;
  bool operator==(const TGxAttribute& other) const override;  // looks alike on the same faces, whatever the setup

 private:
  FBxStyleRef<TGxAnalysisStyle> m_style;
  FBxStyleRef<TGxAnalysisSetup> m_setup;
  Faces m_faces;
  bool m_useFaceList = false;
};

// In force while a body is drawn for an analysis, in place of its own colours.
class KWTG_API TGxAnalysisStylePrimAttr : public TGxColorMaterialPrimAttr {
  RSE_CLASS(TGxAnalysisStylePrimAttr)
 public:
  TGxAnalysisStylePrimAttr(const RSeRef<TGxAnalysisStyle>& style, const RSeRef<TGxAnalysisSetup>& setup,
                           std::int32_t priority)
      : TGxColorMaterialPrimAttr(GRxColor(0, 0, 0, 0), priority), m_style(style), m_setup(setup) {}
  explicit TGxAnalysisStylePrimAttr(const RSeStream* stream) : TGxColorMaterialPrimAttr(stream) {}

  void OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  void OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  void AddToDump(CStringArray& lines) override;
  bool operator==(TGxPrimitiveAttr& other) override;
  bool UseColor() override { return false; }
  GRxColor GetColor() override { return {0, 0, 0, 0}; }
  GRxMaterial GetMaterial() override { return {}; }

 private:
  FBxStyleRef<TGxAnalysisStyle> m_style;
  FBxStyleRef<TGxAnalysisSetup> m_setup;
};
