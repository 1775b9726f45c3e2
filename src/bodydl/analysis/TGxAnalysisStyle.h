#pragma once

#include "framework/core/Export.h"
#include "host/framework/styles/FWxStyle.h"
#include "host/scene/view/TGxValue.h"
#include "host/utility/UTxResult.h"

#include <typeinfo>

class GRxDrawTarget;
class RSeMetaContext;
class TGxBodyDLSpecialHandler;

// How an analysis of surfaces looks. A named style of the document, which setups refer to. A body is drawn once more
// for the analysis, between OnApply and OnUnApply of its style.
class KWTG_API TGxAnalysisStyle : public FWxStyle {
  RSE_CLASS(TGxAnalysisStyle)
 public:
  enum ATTYPE : std::int32_t { None = 0, Zebra = 1, Draft = 2, Curvature = 3, CurvatureComb = 4, CrossSection = 5 };
  static constexpr const char* c_AnalysisStyleCollection = "AnalysisStyle";

  explicit TGxAnalysisStyle(const WString& name, FWxStyleEditFlag flag = {}) : FWxStyle(name, flag) {}
  explicit TGxAnalysisStyle(const RSeStream* stream) : FWxStyle(stream) {}
  TGxAnalysisStyle(const TGxAnalysisStyle&) = delete;

  TGxAnalysisStyle& operator=(const FWxStyle& other) override;  // copies nothing; another kind of style is a bad cast
  bool operator==(const FWxStyle& other) const override;
  WString GetStylesCollectionName() override;
  const char* GetInternalStylesCollectionName() override { return c_AnalysisStyleCollection; }

  virtual bool operator==(TGxAnalysisStyle& other);  // the name and the four tests below; textured styles: more

  virtual void Invalidate() {}  // after a change of what is drawn
  virtual void OnApply(GRxDrawTarget*) {}
  virtual void OnUnApply(GRxDrawTarget*) {}

  virtual bool IsDraft() { return GetATType() == Draft; }
  virtual bool IsZebra() { return GetATType() == Zebra; }
  virtual bool IsCurvature() { return GetATType() == Curvature; }
  virtual bool IsCrossSection() { return GetATType() == CrossSection; }

  // What the display list of a body has to prepare for the analysis: a handler in that slot; -1 and null: nothing.
  virtual std::int32_t GetSpecialHandlerSlot() { return -1; }
  virtual TGxBodyDLSpecialHandler* GetSpecialHandler() { return nullptr; }

  virtual ATTYPE GetATType() { return None; }

  // How long facets may be while the analysis is drawn, as a fraction of the body's diagonal; 0: no limit.
  virtual double GetMaxFacetLength() { return m_maxFacetLength; }
  virtual void SetMaxFacetLength(double length) { m_maxFacetLength = length; }

  // Otherwise faces keep the look of the body. This class has no colours; derived ones do, unless they say no.
  virtual bool ColorsFaces() const { return typeid(*this) != typeid(TGxAnalysisStyle); }

 private:
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  double m_maxFacetLength = 0;
};

// Combs of lines that stand on curves of a surface, as long as it is curved there. Whoever shows the analysis draws
// them.
class KWTG_API TGxCurvatureCombAnalysisStyle : public TGxAnalysisStyle {
  RSE_CLASS(TGxCurvatureCombAnalysisStyle)
 public:
  using TGxAnalysisStyle::TGxAnalysisStyle;
  TGxCurvatureCombAnalysisStyle& operator=(const TGxCurvatureCombAnalysisStyle& other);  // the settings below
  using TGxAnalysisStyle::operator=;

  TGX_GET(std::int32_t, CombDensity, 0)     // lines on a curve
  TGX_GET(std::int32_t, SurfaceDensity, 0)  // curves on a face, in each direction that is on
  TGX_GET(bool, DirOne, false)
  TGX_GET(bool, DirTwo, false)
  float GetcombScale() const { return m_CombScale; }  // a line's length, for a curvature of 1
  void SetCombScale(float scale) { m_CombScale = scale; }

  bool ColorsFaces() const override { return false; }
  ATTYPE GetATType() override { return CurvatureComb; }

 private:
  float m_CombScale = 0;
};

// Sections through a body. Whoever shows the analysis reads the settings from the document and draws them.
class KWTG_API TGxCrossSectionAnalysisStyle : public TGxAnalysisStyle {
  RSE_CLASS(TGxCrossSectionAnalysisStyle)
 public:
  using TGxAnalysisStyle::TGxAnalysisStyle;

  bool ColorsFaces() const override { return false; }
  ATTYPE GetATType() override { return CrossSection; }

 private:
  // Stored and cloned, never read here.
  bool m_flag1 = false, m_flag2 = false;
  double m_number1 = 0;
  std::uint32_t m_count = 0;
  double m_number2 = 0, m_number3 = 0, m_number4 = 0;
  bool m_flag3 = false, m_flag4 = false;
};
