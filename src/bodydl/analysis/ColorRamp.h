#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/images/GRxImage.h"

class TGxAnalysisColorMapper;
struct GRxColor;

// Both ends of textures that have room for values beyond their range, as a share of the texture.
inline constexpr double c_rampMargin = 0.01;

// The texture matrix that leads an address to the column at gradient * address + offset; from 0 to 1 across the
// texture.
OlGeMatrix3d RampMatrix(const OlGeVector3d& gradient, double offset);

// Colours an image column by column.
class ColorRampFilter : public GRxImageFilter {
 public:
  void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) final;

 protected:
  virtual GRxColor ColorAt(double share) const = 0;  // from 0 at the first column to 1 at the last
};

// Of the numbers from 0 to 1.
class TGxThematicColorTextureImageFilter : public ColorRampFilter {
 public:
  explicit TGxThematicColorTextureImageFilter(const TGxAnalysisColorMapper& mapper) : m_mapper(mapper) {}

 private:
  GRxColor ColorAt(double share) const override;

  const TGxAnalysisColorMapper& m_mapper;
};

// Of draft angles from -90 to 90 degrees, evenly spread by their sine.
class TGxDraftAnalysisColorTextureImageFilter : public ColorRampFilter {
 public:
  explicit TGxDraftAnalysisColorTextureImageFilter(const TGxAnalysisColorMapper& mapper) : m_mapper(mapper) {}

 private:
  GRxColor ColorAt(double share) const override;

  const TGxAnalysisColorMapper& m_mapper;
};
