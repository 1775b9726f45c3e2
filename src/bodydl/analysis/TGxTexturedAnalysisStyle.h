#pragma once

#include "bodydl/analysis/TGxAnalysisColorMapper.h"
#include "bodydl/analysis/TGxAnalysisStyle.h"
#include "bodydl/analysis/TGxAnalysisTextureGenerator.h"
#include "host/graphics/values/GRxMaterial.h"

class GRxImage;

// Draws with a texture that its generator fills when it is first needed. The one image serves all bodies and views; it
// goes with the style.
class KWTG_API TGxTexturedAnalysisStyle : public TGxAnalysisStyle {
  RSE_CLASS(TGxTexturedAnalysisStyle)
 public:
  using TGxAnalysisStyle::TGxAnalysisStyle;
  ~TGxTexturedAnalysisStyle() override;

  TGxAnalysisTextureGenerator* GetTextureGenerator() const { return m_generator.get(); }
  TGxAnalysisColorMapper* GetColorMapper() const { return m_mapper.get(); }  // may be null
  void SetColorMapper(TGxAnalysisColorMapper* mapper);  // takes it over; Invalidate when one that it has was changed

  // Whether the colours run into each other. Switched for mappers of hues only.
  bool IsGradient() const { return m_mapper && m_mapper->GetNumBands() == 0; }
  void SetGradient(bool gradient);

  // What the body is drawn with below the texture.
  GRxMaterial GetBaseMaterial() const { return m_baseMaterial; }
  void SetBaseMaterial(const GRxMaterial& material) { m_baseMaterial = material; }

  bool operator==(TGxAnalysisStyle& other) override;
  void Invalidate() override { m_isTextureValid = false; }  // the next draw fills the same image again
  void OnApply(GRxDrawTarget* target) override;
  void OnUnApply(GRxDrawTarget* target) override;

  virtual void GetTextureSize(std::int32_t& width, std::int32_t& height) { width = height = 0; }

 protected:
  void SetTextureGenerator(TGxAnalysisTextureGenerator* generator);  // takes it over

 private:
  GRxImage* GetTexture();  // null: cannot be made
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  static constexpr GRxColor c_glow{0.2f, 0.2f, 0.2f, 1};

  RSeOwned<TGxAnalysisTextureGenerator> m_generator;
  RSeOwned<TGxAnalysisColorMapper> m_mapper;
  GRxMaterial m_baseMaterial{{0.7f, 0.7f, 0.7f, 1}, {1, 1, 1, 1}, c_glow, {0, 0, 0, 1}, 10};
  bool m_flag = false;  // stored and compared, never read

  std::int32_t m_textureId = -1;  // -1: no image
  bool m_isTextureValid = false;
  std::int32_t m_textureStamp = -1;  // the image's, unless others have filled it since
};
