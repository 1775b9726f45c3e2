#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/images/GRxImage.h"

#include <utility>
#include <vector>

class TGxAnalysisColorMapper;
struct GRxColor;

// Both ends of textures that have room for values beyond their range, as a share of the texture.
inline constexpr double c_rampMargin = 0.01;

// The texture matrix that leads an address to the column at gradient * address + offset; from 0 to 1 across the
// texture.
OlGeMatrix3d RampMatrix(const OlGeVector3d& gradient, double offset);

// Colours an image column by column. A number that lies between two columns shows a mixture of both. So where colours
// are bands, each column has that of the largest number that it has a part in: what has exactly the number at which a
// band begins, as most things that people model do, is in that band.
class ColorRampFilter : public GRxImageFilter {
 public:
  void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) final;

 protected:
  // `common`: where the numbers are that faces have most often, such as 0. They keep their own band, also where the
  // next one begins so close above them that columns cannot tell its limit from them.
  ColorRampFilter(bool hasBands, std::vector<double> common) : m_hasBands(hasBands), m_common(std::move(common)) {}

  virtual GRxColor ColorAt(double share) const = 0;  // from 0 at the beginning of the image to 1 at its end

 private:
  GRxColor ColorInBands(std::int32_t column, std::int32_t width) const;

  bool m_hasBands;
  std::vector<double> m_common;
};

// Of the numbers from 0 to 1, among which flat faces have `flat`. Whatever is less than 0 looks like 0.
class TGxThematicColorTextureImageFilter : public ColorRampFilter {
 public:
  TGxThematicColorTextureImageFilter(const TGxAnalysisColorMapper& mapper, double flat);

 private:
  GRxColor ColorAt(double share) const override;

  const TGxAnalysisColorMapper& m_mapper;
};

// Of draft angles from -90 to 90 degrees, evenly spread by their sine.
class TGxDraftAnalysisColorTextureImageFilter : public ColorRampFilter {
 public:
  explicit TGxDraftAnalysisColorTextureImageFilter(const TGxAnalysisColorMapper& mapper);

 private:
  GRxColor ColorAt(double share) const override;

  const TGxAnalysisColorMapper& m_mapper;
};
