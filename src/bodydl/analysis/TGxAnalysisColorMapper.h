#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxColor.h"
#include "host/runtime/SmartPtr.h"

#include <vector>

// Turns a number - a curvature, a draft angle, whatever a client passes - into a colour. Owned by the style, or the
// client's mapper, that colours with it.
class KWTG_API TGxAnalysisColorMapper : public RSeVMeta {
  RSE_CLASS(TGxAnalysisColorMapper)
 public:
  TGxAnalysisColorMapper() = default;
  explicit TGxAnalysisColorMapper(const RSeStream* stream) : RSeVMeta(stream) {}

  virtual GRxColor GetMappedColor(double) const { return {0, 0, 0, 0}; }

  // What a legend shows. Bands are steps of one colour each; none: the colours run into each other.
  virtual std::uint64_t GetNumBands() const { return 0; }
  virtual double GetValue(std::int32_t) const { return 0; }
  virtual GRxColor GetColor(std::int32_t) const { return {0, 0, 0, 0}; }
  virtual std::uint64_t GetNumColors() const { return 0; }
  virtual std::uint64_t GetNumValues() const { return 0; }

  virtual bool IsEqual(const TGxAnalysisColorMapper&) const { return true; }
};

// Colours and ascending values as they were added. One colour more than values: each value is the border of two bands
// and belongs to the upper one. As many colours as values: a gradient between them. Anything else colours as far as it
// goes; without values nothing is coloured.
class KWTG_API TGxColorBandAnalysisColorMapper : public TGxAnalysisColorMapper {
  RSE_CLASS(TGxColorBandAnalysisColorMapper)
 public:
  TGxColorBandAnalysisColorMapper() = default;
  explicit TGxColorBandAnalysisColorMapper(const RSeStream* stream) : TGxAnalysisColorMapper(stream) {}

  void AddColor(const GRxColor& color) { m_colors.push_back(color); }
  void AddValue(double value) { m_values.push_back(value); }
  void SetColor(const GRxColor& color, std::uint32_t index);  // of one that is there
  void SetValue(double value, std::uint32_t index);
  void SetColors(std::vector<GRxColor> colors) { m_colors = std::move(colors); }
  void SetValues(std::vector<double> values) { m_values = std::move(values); }
  void Clear();

  GRxColor GetMappedColor(double value) const override;
  std::uint64_t GetNumBands() const override { return m_colors.size() == m_values.size() + 1 ? m_colors.size() : 0; }
  double GetValue(std::int32_t index) const override;
  GRxColor GetColor(std::int32_t index) const override;
  std::uint64_t GetNumColors() const override { return m_colors.size(); }
  std::uint64_t GetNumValues() const override { return m_values.size(); }
  bool IsEqual(const TGxAnalysisColorMapper& other) const override;

 private:
  std::vector<GRxColor> m_colors;
  std::vector<double> m_values;
};

// Hues between two values. From three bands on, the outer two stand for what lies beyond the values.
class KWTG_API TGxStandardHueAnalysisColorMapper : public TGxAnalysisColorMapper {
  RSE_CLASS(TGxStandardHueAnalysisColorMapper)
 public:
  TGxStandardHueAnalysisColorMapper(double lowerValue, double upperValue, double lowerHue, double upperHue,
                                    std::int32_t bands)
      : m_lowerHue(lowerHue), m_upperHue(upperHue), m_lower(lowerValue), m_upper(upperValue), m_bands(bands) {}
  explicit TGxStandardHueAnalysisColorMapper(const RSeStream* stream) : TGxAnalysisColorMapper(stream) {}

  void GetValue(double& value, bool lower) const { value = lower ? m_lower : m_upper; }
  void SetValue(double value, bool lower) { (lower ? m_lower : m_upper) = value; }
  void SetNumBands(std::int32_t bands) { m_bands = bands; }

  GRxColor GetMappedColor(double value) const override;
  std::uint64_t GetNumBands() const override { return static_cast<std::uint64_t>(m_bands); }
  double GetValue(std::int32_t index) const override;
  GRxColor GetColor(std::int32_t index) const override;
  bool IsEqual(const TGxAnalysisColorMapper& other) const override;

 private:
  double m_lowerHue = 0, m_upperHue = 0;  // a whole turn is 1
  double m_lower = 0, m_upper = 0;
  std::int32_t m_bands = 0;
};
