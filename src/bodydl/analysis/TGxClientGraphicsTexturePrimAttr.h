#pragma once

#include "bodydl/analysis/TGxClientGrColorMapper.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"

// Colours a mesh of client graphics by the numbers that its vertices carry as their first texture coordinate.
class KWTG_API TGxClientGraphicsTexturePrimAttr : public TGxDynamicTexturePrimAttr {
  RSE_CLASS(TGxClientGraphicsTexturePrimAttr)
 public:
  // Takes the mapper over. It goes with the attribute, unless another one has taken it over since.
  TGxClientGraphicsTexturePrimAttr(const RSeRef<TGxClientGrColorMapper>& mapper, std::int32_t priority);
  explicit TGxClientGraphicsTexturePrimAttr(const RSeStream* stream) : TGxDynamicTexturePrimAttr(stream) {}
  TGxClientGraphicsTexturePrimAttr(const TGxClientGraphicsTexturePrimAttr&) = delete;
  ~TGxClientGraphicsTexturePrimAttr() override;

  RSeRef<TGxClientGrColorMapper> GetColorMapper() const { return m_mapper; }

  void OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  void OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  void AddToDump(CStringArray& lines) override;
  bool operator==(TGxPrimitiveAttr& other) override;
  bool FillTexture(GRxImage* image) override;  // always answers false
  void Generate() override;

 private:
  void Adopt();
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(TGxClientGraphicsTexturePrimAttr* source, RSeCloneCommander* commander);

  RSeRef<TGxClientGrColorMapper> m_mapper;
};
