/*
 * Holds the colours and values of client graphics in a band mapper that it owns, and tells the
 * attribute drawing with them about changes. All setters go through Edit, which creates missing
 * bands, applies the change and then invalidates the attribute. Getters go through Bands, which
 * works without any bands.
 */
#include "bodydl/analysis/TGxClientGrColorMapper.h"

#include "bodydl/analysis/TGxClientGraphicsTexturePrimAttr.h"
#include "framework/core/Registry.h"

template <>
struct RSeRow<TGxClientGrColorMapper> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"TGxClientGrColorMapper";
  static constexpr UTxGUID guid{0x487CFDC6, 0x4BF9, 0x57A0, {0x3D, 0xDB, 0x3F, 0xA6, 0x42, 0x90, 0xA4, 0x20}};
  static constexpr std::tuple fields{RSeField(&TGxClientGrColorMapper::m_bands)};
  static constexpr auto Save = &TGxClientGrColorMapper::Save;
  static constexpr auto Load = &TGxClientGrColorMapper::Load;
};
RSE_REGISTER(TGxClientGrColorMapper)

// Documents name the attribute that draws with the mapper. Once restored, the attribute itself says so.
void TGxClientGrColorMapper::Save(RSeStream& stream) { stream._WriteHelper(m_parent); }
void TGxClientGrColorMapper::Load(RSeStream& stream) {
  void* parent;
  // Read only to move the stream past it. m_parent stays null, which lets the attribute's Adopt
  // claim the mapper.
  stream.Read(parent);
}

TGxClientGrColorMapper::TGxClientGrColorMapper() : m_bands(RSe::New<TGxColorBandAnalysisColorMapper>(this)) {}

// `other` must not be null. Its parent is not copied, so the copy belongs to no attribute until
// one takes it.
TGxClientGrColorMapper::TGxClientGrColorMapper(const TGxClientGrColorMapper* other)
    : RSeIDed(*other), m_bands(RSe::New<TGxColorBandAnalysisColorMapper>(this, other->Bands())) {}

const TGxColorBandAnalysisColorMapper& TGxClientGrColorMapper::Bands() const {
  // One empty mapper shared by all that have no bands; it is const, so Edit has to make real ones
  // before a change.
  static const TGxColorBandAnalysisColorMapper none;
  return m_bands ? *m_bands : none;
}

template <class Change>
void TGxClientGrColorMapper::Edit(Change change) {
  if (!m_bands) m_bands.reset(RSe::New<TGxColorBandAnalysisColorMapper>(this));
  change(*m_bands);
  if (m_parent) m_parent->Invalidate();
}

void TGxClientGrColorMapper::AddColor(const GRxColor& color) {
  Edit([&](auto& bands) { bands.AddColor(color); });
}
void TGxClientGrColorMapper::AddValue(double value) {
  Edit([&](auto& bands) { bands.AddValue(value); });
}
void TGxClientGrColorMapper::SetColor(const GRxColor& color, std::uint32_t index) {
  Edit([&](auto& bands) { bands.SetColor(color, index); });
}
void TGxClientGrColorMapper::SetValue(double value, std::uint32_t index) {
  Edit([&](auto& bands) { bands.SetValue(value, index); });
}
void TGxClientGrColorMapper::SetColors(std::vector<GRxColor> colors) {
  // Moving out of the captured list is allowed because Edit calls the change just once.
  Edit([&](auto& bands) { bands.SetColors(std::move(colors)); });
}
void TGxClientGrColorMapper::SetValues(std::vector<double> values) {
  Edit([&](auto& bands) { bands.SetValues(std::move(values)); });
}
