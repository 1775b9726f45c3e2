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

// Of draft angles from -90 to 90 degrees, evenly spread by their sine. A draft that lies between two columns shows a
// mixture of both, so each has the colour of the largest one that it has a part in: a face with exactly the draft at
// which a band begins, as moulded ones have it, is in that band.
class TGxDraftAnalysisColorTextureImageFilter : public ColorRampFilter {
 public:
  TGxDraftAnalysisColorTextureImageFilter(const TGxAnalysisColorMapper& mapper, std::int32_t columns)
      : m_mapper(mapper), m_columns(columns) {}

 private:
  GRxColor ColorAt(double share) const override;

  const TGxAnalysisColorMapper& m_mapper;
  std::int32_t m_columns;
};
