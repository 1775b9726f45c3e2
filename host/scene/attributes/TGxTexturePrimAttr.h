#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/scene/view/TGxPrimitiveAttr.h"

class GRxImage;
class RSeCloneCommander;
class RSeStream;
class UTxResult;

// A texture: an image of a texture style, by their numbers, with a texture matrix and the set of coordinates that
// meshes pass for it.
class TGxTexturePrimAttr : public TGxPrimitiveAttr {
  RSE_CLASS(TGxTexturePrimAttr)
 public:
  explicit TGxTexturePrimAttr(std::int32_t priority = 0) : TGxPrimitiveAttr(priority) {}
  TGxTexturePrimAttr(std::int32_t textureId, std::int32_t styleId, const OlGeMatrix3d* transform,
                     std::int32_t priority);
  explicit TGxTexturePrimAttr(const RSeStream* stream) : TGxPrimitiveAttr(stream) {}

  void OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  void OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  std::int32_t GetPrimitiveType() override { return TGxPrimitiveAttrType::Texture; }
  void AddToDump(CStringArray& lines) override;
  bool operator==(TGxPrimitiveAttr& other) override;
  std::size_t Hash() override;

  virtual std::int32_t GetTextureID() { return m_textureId; }  // -1: none
  void SetTextureID(std::int32_t id) { m_textureId = id; }
  std::int32_t GetStyleId() const { return m_styleId; }
  void SetStyleId(std::int32_t id) { m_styleId = id; }
  const OlGeMatrix3d& GetTransform() const { return m_transform; }
  void SetTransform(const OlGeMatrix3d& transform) { m_transform = transform; }
  std::int32_t GetTexCoordSet() const { return m_texCoordSet; }
  void SetTexCoordSet(std::int32_t set) { m_texCoordSet = set; }

  GRxImage* GetImage();  // null when it is not there, as after loading until somebody gives it again

  // Gives an image to the texture style, which owns it from then on. Answers its new number; negative when refused.
  std::int32_t AddTextureImage(GRxImage* image);

 private:
  std::int32_t LastingTextureID() const;

  std::int32_t m_textureId = -1;
  std::int32_t m_styleId = 0;
  OlGeMatrix3d m_transform;
  std::int32_t m_texCoordSet = 0;
};

// How a decal lies on its faces.
struct TGxDecalMappingData {
  bool isFlat = false;
  OlGePoint2d origin;
  OlGeVector2d size;
  OlGeMatrix3d placement;
  OlGePoint2d secondOrigin;
  OlGeVector2d secondSize;
  double firstFactor = 0;
  double secondFactor = 0;
};

// A picture put on a few faces. Its coordinates are sets of their own, 1 and up.
class TGxDecalTexturePrimAttr : public TGxTexturePrimAttr {
  RSE_CLASS(TGxDecalTexturePrimAttr)
 public:
  using TGxTexturePrimAttr::TGxTexturePrimAttr;

  const TGxDecalMappingData& GetMappingData() const { return m_mapping; }
  void SetMappingData(const TGxDecalMappingData& mapping) { m_mapping = mapping; }

 private:
  TGxDecalMappingData m_mapping;
};

// A texture made on demand, when it is first drawn. Its image goes with it.
class TGxDynamicTexturePrimAttr : public TGxTexturePrimAttr {
  RSE_CLASS(TGxDynamicTexturePrimAttr)
 public:
  TGxDynamicTexturePrimAttr(std::int32_t styleId, std::int32_t texCoordSet, const OlGeMatrix3d* transform,
                            std::int32_t priority);
  explicit TGxDynamicTexturePrimAttr(const RSeStream* stream) : TGxTexturePrimAttr(stream) {}
  TGxDynamicTexturePrimAttr(const TGxDynamicTexturePrimAttr& other);  // makes an image of its own
  ~TGxDynamicTexturePrimAttr() override;

  // Pushes the texture state, so that a derived class may set more of it afterwards.
  void OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;

  void Invalidate() { m_isGenerated = false; }  // the next draw fills the same image again

  // Fills the image. The answer means nothing: derived classes answer false after a good fill too.
  virtual bool FillTexture(GRxImage*) { return false; }

  // Makes the image at the first call, gives it to the texture style and has it filled.
  virtual void Generate();

 private:
  bool HasImage() { return TGxTexturePrimAttr::GetTextureID() > 0; }
  void ForgetImage() { SetTextureID(-1), m_isGenerated = false; }

  void Load(RSeStream& stream);
  UTxResult Clone(TGxDynamicTexturePrimAttr* target, RSeCloneCommander* commander);

  bool m_isGenerated = false;
};
