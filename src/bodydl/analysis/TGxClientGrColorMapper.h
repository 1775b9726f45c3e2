#pragma once

#include "bodydl/analysis/TGxAnalysisColorMapper.h"
#include "host/runtime/RSeRef.h"

class TGxClientGraphicsTexturePrimAttr;

// The colours of client graphics by the number that each vertex carries. Filled by the client. A change shows once the
// node that draws with the map is invalidated (`Appearance`): until then open views replay what they recorded.
class KWTG_API TGxClientGrColorMapper : public RSeIDed {
  RSE_CLASS(TGxClientGrColorMapper)
 public:
  TGxClientGrColorMapper();
  explicit TGxClientGrColorMapper(const TGxClientGrColorMapper* other);  // copies its colours and values
  TGxClientGrColorMapper(const TGxClientGrColorMapper& other) : TGxClientGrColorMapper(&other) {}
  explicit TGxClientGrColorMapper(const RSeStream* stream) : RSeIDed(stream) {}
  TGxClientGrColorMapper& operator=(const TGxClientGrColorMapper&) = delete;

  // As in TGxColorBandAnalysisColorMapper.
  void AddColor(const GRxColor& color);
  void AddValue(double value);
  void SetColor(const GRxColor& color, std::uint32_t index);
  void SetValue(double value, std::uint32_t index);
  void SetColors(std::vector<GRxColor> colors);
  void SetValues(std::vector<double> values);
  GRxColor GetColor(std::int32_t index) const { return Bands().GetColor(index); }
  double GetValue(std::int32_t index) const { return Bands().GetValue(index); }
  GRxColor GetMappedColor(double value) const { return Bands().GetMappedColor(value); }
  std::uint64_t GetNumBands() const { return Bands().GetNumBands(); }
  std::uint64_t GetNumColors() const { return Bands().GetNumColors(); }
  std::uint64_t GetNumValues() const { return Bands().GetNumValues(); }

  // The attribute that draws with the mapper and owns it; null before there is one.
  TGxClientGraphicsTexturePrimAttr* GetParent() const { return m_parent; }
  void SetParent(TGxClientGraphicsTexturePrimAttr* parent) { m_parent = parent; }

 private:
  const TGxColorBandAnalysisColorMapper& Bands() const;
  template <class Change>
  void Edit(Change change);
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);

  RSeOwned<TGxColorBandAnalysisColorMapper> m_bands;  // null only when a document has none
  TGxClientGraphicsTexturePrimAttr* m_parent = nullptr;
};
