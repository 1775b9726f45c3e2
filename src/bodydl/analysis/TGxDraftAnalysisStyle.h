#pragma once

#include "bodydl/analysis/TGxDraftAxisData.h"
#include "bodydl/analysis/TGxTexturedAnalysisStyle.h"
#include "bodydl/analysis/TaggedObjects.h"
#include "host/geometry/OlGeMatrix3d.h"

#include <optional>

class FWxStylesCollection;
class RSeCloneCommander;

// Colours a body by its draft: the angle by which faces lean towards the direction in which a mould is pulled off.
class KWTG_API TGxDraftAnalysisStyle : public TGxTexturedAnalysisStyle {
  RSE_CLASS(TGxDraftAnalysisStyle)
 public:
  // The collection tells in which document an axis object is looked for; null: in the style's own.
  TGxDraftAnalysisStyle(const WString& name, FWxStyleEditFlag flag, FWxStylesCollection* collection);
  explicit TGxDraftAnalysisStyle(const RSeStream* stream) : TGxTexturedAnalysisStyle(stream) {}

  // Set, or that of the axis object, which is asked once a transaction and may not be at hand: then the last one stays.
  // Answered with length 1, turned round when flipped.
  OlGeVector3d GetPullDirection();
  void SetPullDirection(const OlGeVector3d& direction) { m_pullDirection = direction; }
  bool IsFlip() const { return m_flip; }
  void SetFlip(bool flip) { m_flip = flip; }

  // The axis object carries the index in the model; -1: there is none.
  TGX_GET(std::int32_t, DraftAxisIndex, -1)
  TGxDraftAxisData::EDraftAxisType GetDraftAxisType() const;
  void SetDraftAxisType(TGxDraftAxisData::EDraftAxisType type) { m_axisType = static_cast<std::int8_t>(type); }
  TGxDraftAxisData& GetDraftAxisData() { return m_axisData; }
  void SetDraftAxisData(const TGxDraftAxisData& data) { m_axisData.TakeReferences(data); }

  const OlGeMatrix3d& GetTextureMatrix();  // from a unit normal to the texture

  bool operator==(TGxAnalysisStyle& other) override;
  void OnApply(GRxDrawTarget* target) override;
  void OnUnApply(GRxDrawTarget* target) override;
  ATTYPE GetATType() override { return Draft; }
  void GetTextureSize(std::int32_t& width, std::int32_t& height) override { width = 1024, height = 1; }

 private:
  std::optional<OlGeVector3d> DirectionOfAxisObject();
  bool HasAxisObject() const;
  void FollowAxisObject();
  void BeforeSave(RSeStream& stream);
  UTxResult Clone(TGxDraftAnalysisStyle* target, RSeCloneCommander* commander);

  OlGeVector3d m_pullDirection = OlGeVector3d::kZAxis;
  bool m_flip = false;
  std::int8_t m_axisType = TGxDraftAxisData::NoAxis;  // one byte in documents
  OlGeMatrix3d m_textureMatrix;
  TGxDraftAxisData m_axisData{this};
  std::uint32_t m_evaluatedIn = c_neverLookedUp;  // transaction
};
