#pragma once

#include "host/graphics/values/GRxMaterial.h"
#include "host/scene/view/TGxPrimitiveAttr.h"

// The colour or the material of an item.
class TGxColorMaterialPrimAttr : public TGxPrimitiveAttr {
  RSE_CLASS(TGxColorMaterialPrimAttr)
 public:
  TGxColorMaterialPrimAttr(const GRxColor& color, std::int32_t priority);
  TGxColorMaterialPrimAttr(const GRxMaterial& material, std::int32_t priority);
  explicit TGxColorMaterialPrimAttr(const RSeStream* stream) : TGxPrimitiveAttr(stream) {}

  void OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  void OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  std::int32_t GetPrimitiveType() override { return TGxPrimitiveAttrType::ColorMaterial; }
  void AddToDump(CStringArray& lines) override;
  bool operator==(TGxPrimitiveAttr& other) override;
  std::size_t Hash() override;

  // The one set last counts; the other getter converts.
  virtual bool UseColor();
  virtual GRxColor GetColor();
  virtual GRxMaterial GetMaterial();
  void SetColor(const GRxColor& color);
  void SetMaterial(const GRxMaterial& material);

  // Gives the target the colour, or the material, with the opacity that the context imposes.
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context);

 private:
  bool m_usesColor = true;
  GRxColor m_color;
  GRxMaterial m_material;
};

// Colours that follow the current colour scheme: item numbers other than 0 name the scheme's colours.
class TGxColorSchemeColorMaterialPrimAttr : public TGxColorMaterialPrimAttr {
  RSE_CLASS(TGxColorSchemeColorMaterialPrimAttr)
 public:
  TGxColorSchemeColorMaterialPrimAttr(const GRxColor& color, std::int32_t item, std::int32_t priority);

  // One item for each of the material's colours: diffuse, ambient, emissive, specular.
  TGxColorSchemeColorMaterialPrimAttr(const GRxMaterial& material, std::int32_t diffuse, std::int32_t ambient,
                                      std::int32_t emissive, std::int32_t specular, std::int32_t priority);
  explicit TGxColorSchemeColorMaterialPrimAttr(const RSeStream* stream) : TGxColorMaterialPrimAttr(stream) {}

  GRxColor GetColor() override;
  GRxMaterial GetMaterial() override;

 private:
  std::int32_t m_diffuse = 0, m_ambient = 0, m_emissive = 0, m_specular = 0;
};
