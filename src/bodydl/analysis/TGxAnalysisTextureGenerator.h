#pragma once

#include "framework/core/Export.h"
#include "host/geometry/OlGePoint3d.h"
#include "host/runtime/RSeVMeta.h"

#include <cstdint>
#include <utility>

class GRxImage;
class TGxAnalysisColorMapper;

// Fills the texture of an analysis style, which owns it. Generators are equal when they fill alike.
class KWTG_API TGxAnalysisTextureGenerator : public RSeVMeta {
  RSE_CLASS(TGxAnalysisTextureGenerator)
 public:
  explicit TGxAnalysisTextureGenerator(std::int32_t number = 1) : m_number(number) {}
  explicit TGxAnalysisTextureGenerator(const RSeStream* stream) : RSeVMeta(stream) {}

  // False: the image was not filled. The mapper may be null; generators that colour with it then fill nothing.
  virtual bool Generate(GRxImage&, const TGxAnalysisColorMapper*) const { return false; }
  virtual bool IsEqual(const TGxAnalysisTextureGenerator& other) const;

  std::int32_t GetNumber() const { return m_number; }  // light rooms are told it

 private:
  std::int32_t m_number = 1;
};

// What a polished body mirrors in a room of long lights around the first axis, the first of them at the second axis.
class KWTG_API TGxCylBarTextureGenerator : public TGxAnalysisTextureGenerator {
  RSE_CLASS(TGxCylBarTextureGenerator)
 public:
  explicit TGxCylBarTextureGenerator(const OlGeVector3d& axis = OlGeVector3d::kZAxis,
                                     const OlGeVector3d& start = OlGeVector3d::kXAxis)
      : m_axis(axis), m_start(start) {}
  explicit TGxCylBarTextureGenerator(const RSeStream* stream) : TGxAnalysisTextureGenerator(stream) {}

  const OlGeVector3d& GetFirstAxis() const { return m_axis; }
  const OlGeVector3d& GetSecondAxis() const { return m_start; }
  std::int32_t GetNumLights() const { return m_lights; }
  void SetNumLights(std::int32_t lights) { m_lights = lights; }
  double GetDutyCycle() const { return m_dutyCycle; }  // the lit share of the room
  void SetDutyCycle(double dutyCycle) { m_dutyCycle = dutyCycle; }

  bool Generate(GRxImage& image, const TGxAnalysisColorMapper*) const override;
  bool IsEqual(const TGxAnalysisTextureGenerator& other) const override;

 private:
  OlGeVector3d m_axis, m_start;
  std::int32_t m_lights = 12;
  double m_dutyCycle = 0.5;
};

// The same with ring lights about the first axis.
class KWTG_API TGxCylRingTextureGenerator : public TGxAnalysisTextureGenerator {
  RSE_CLASS(TGxCylRingTextureGenerator)
 public:
  explicit TGxCylRingTextureGenerator(const OlGeVector3d& axis = OlGeVector3d::kZAxis,
                                      const OlGeVector3d& start = OlGeVector3d::kXAxis)
      : TGxAnalysisTextureGenerator(2), m_axis(axis), m_start(start) {}
  explicit TGxCylRingTextureGenerator(const RSeStream* stream) : TGxAnalysisTextureGenerator(stream) {}

  const OlGeVector3d& GetFirstAxis() const { return m_axis; }
  const OlGeVector3d& GetSecondAxis() const { return m_start; }
  std::int32_t GetNumLights() const { return m_lights; }
  double GetDutyCycle() const { return m_secondRing; }

  bool Generate(GRxImage& image, const TGxAnalysisColorMapper*) const override;
  bool IsEqual(const TGxAnalysisTextureGenerator& other) const override;

 private:
  OlGeVector3d m_axis, m_start;
  std::int32_t m_lights = 12;
  double m_firstRing = 0.3, m_secondRing = 0.4;
};

// One row of the mapper's colours for the numbers from 0 to 1, which modulates the light on the body.
class KWTG_API TGxThematicColorTextureGenerator : public TGxAnalysisTextureGenerator {
  RSE_CLASS(TGxThematicColorTextureGenerator)
 public:
  TGxThematicColorTextureGenerator() = default;
  explicit TGxThematicColorTextureGenerator(const RSeStream* stream) : TGxAnalysisTextureGenerator(stream) {}

  // Which number flat faces have; the style says so before it draws. True: it was another one.
  bool SetFlat(double number) { return std::exchange(m_flat, number) != number; }

  bool Generate(GRxImage& image, const TGxAnalysisColorMapper* mapper) const override;

 private:
  double m_flat = 0;
};

// One row of the mapper's colours for draft angles, addressed by normals. Replaces the light on the body.
class KWTG_API TGxDraftAnalysisColorTextureGenerator : public TGxAnalysisTextureGenerator {
  RSE_CLASS(TGxDraftAnalysisColorTextureGenerator)
 public:
  TGxDraftAnalysisColorTextureGenerator() = default;
  explicit TGxDraftAnalysisColorTextureGenerator(const RSeStream* stream) : TGxAnalysisTextureGenerator(stream) {}

  bool Generate(GRxImage& image, const TGxAnalysisColorMapper* mapper) const override;
};
