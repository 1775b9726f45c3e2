#pragma once

#include "bodydl/analysis/TGxAnalysisStyle.h"
#include "bodydl/analysis/TaggedObjects.h"
#include "host/modeler/bodies/MIxDualCurrency.h"

class RSeCloneCommander;

// The same faces, whatever their order.
bool AreSameFaces(const std::vector<MIxDualCurrency>& a, const std::vector<MIxDualCurrency>& b);

// What is analysed, and in which style. The faces are not stored: those that carry the setup's index in the model are
// looked up when they are asked for.
class KWTG_API TGxAnalysisSetup : public FWxStyle {
  RSE_CLASS(TGxAnalysisSetup)
 public:
  using Faces = std::vector<MIxDualCurrency>;
  static constexpr const char* c_AnalysisSetupCollection = "AnalysisSetup";

  TGxAnalysisSetup(const WString& name, FWxStyleEditFlag flag, std::int32_t index)
      : FWxStyle(name, flag), m_Index(index), m_Active(true), m_isPart(true) {}
  explicit TGxAnalysisSetup(const RSeStream* stream) : FWxStyle(stream) {}
  TGxAnalysisSetup(const TGxAnalysisSetup&) = delete;

  TGxAnalysisSetup& operator=(const FWxStyle& other) override;  // copies nothing; another kind of style is a bad cast
  bool operator==(const FWxStyle& other) const override;
  WString GetStylesCollectionName() override;
  const char* GetInternalStylesCollectionName() override { return c_AnalysisSetupCollection; }
  virtual bool operator==(TGxAnalysisSetup& other);  // the same faces in the same style

  TGX_GET(std::int32_t, Index, 0)
  TGX_GET(bool, Active, false)
  bool IsPart() const { return m_isPart; }  // all of the part is analysed
  void SetToPart(bool isPart) { m_isPart = isPart; }
  TGX_GET(RSeRef<TGxAnalysisStyle>, Style)

  // Looked up once a transaction, or now if forced. Faces of marked bodies are among them; one that is marked itself as
  // well comes twice. Unchanged when the document cannot tell.
  void GetFaceList(Faces& faces, bool force);
  void SetFaceList(const Faces& faces) { m_faces = faces; }
  void GetFaceBody(Faces& faces, std::vector<MIxBODY>& bodies) const;  // marked faces and marked bodies apart

  // Of the style; 0 without one.
  double GetMaxFacetLength() const { return m_Style.HasTarget() ? m_Style->GetMaxFacetLength() : 0; }
  void SetMaxFacetLength(double length);

  TGX_GET(bool, Visible, false)
  bool IsInCE() const { return m_inContextEdit; }  // the faces stay as they are meanwhile
  void SetInCE(bool inContextEdit) { m_inContextEdit = inContextEdit; }

 private:
  template <class F>
  bool ForEachMarked(F f) const;
  bool CollectFaces(bool force);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(TGxAnalysisSetup* target, RSeCloneCommander* commander);

  bool m_isPart = false;
  bool m_inContextEdit = false;
  Faces m_faces;
  std::uint32_t m_collectedIn = c_neverLookedUp;  // transaction
};
