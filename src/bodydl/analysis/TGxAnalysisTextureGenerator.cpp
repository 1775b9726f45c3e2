/*
 * Fills the texture image of an analysis style, either with the reflection of a room of lights or
 * with a row of colours. The bar and ring generators describe a room and share FillFromRoom, so
 * they need no mapper. The thematic and draft generators wrap the mapper in a ramp filter and give
 * up without one. Each way also sets how the texture mixes with the light on the body, because
 * that belongs to the kind of picture.
 */
#include "bodydl/analysis/TGxAnalysisTextureGenerator.h"

#include "bodydl/analysis/AnalysisClassId.h"
#include "bodydl/analysis/ColorRamp.h"
#include "framework/core/Registry.h"
#include "host/graphics/images/GRxLightRoom.h"
#include "host/scene/view/TGxFields.h"

#include <algorithm>
#include <numbers>

template <>
struct RSeRow<TGxAnalysisTextureGenerator> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"TGxAnalysisTextureGenerator";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8994);
  static constexpr std::tuple fields{RSeField(&TGxAnalysisTextureGenerator::m_number)};
};
RSE_REGISTER(TGxAnalysisTextureGenerator)

template <>
struct RSeRow<TGxCylBarTextureGenerator> {
  using Parent = TGxAnalysisTextureGenerator;
  static constexpr UTxLiteralStr name = u"TGxCylBarTextureGenerator";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8995);
  static constexpr std::tuple fields{
      RSeField(&TGxCylBarTextureGenerator::m_axis), RSeField(&TGxCylBarTextureGenerator::m_start),
      RSeField(&TGxCylBarTextureGenerator::m_lights), RSeField(&TGxCylBarTextureGenerator::m_dutyCycle)};
};
RSE_REGISTER(TGxCylBarTextureGenerator)

template <>
struct RSeRow<TGxCylRingTextureGenerator> {
  using Parent = TGxAnalysisTextureGenerator;
  static constexpr UTxLiteralStr name = u"TGxCylRingTextureGenerator";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8996);
  static constexpr std::tuple fields{
      RSeField(&TGxCylRingTextureGenerator::m_axis), RSeField(&TGxCylRingTextureGenerator::m_start),
      RSeField(&TGxCylRingTextureGenerator::m_lights), RSeField(&TGxCylRingTextureGenerator::m_firstRing),
      RSeField(&TGxCylRingTextureGenerator::m_secondRing)};
};
RSE_REGISTER(TGxCylRingTextureGenerator)

template <>
struct RSeRow<TGxThematicColorTextureGenerator> {
  using Parent = TGxAnalysisTextureGenerator;
  static constexpr UTxLiteralStr name = u"TGxThematicColorTextureGenerator";
  static constexpr UTxGUID guid{0x298431A4, 0x403B, 0xDF1D, {0xC8, 0xC2, 0x74, 0xA4, 0x04, 0x9E, 0xDB, 0x01}};
  // The row lists no fields, as m_flat need not be stored: the style sets it again before it
  // draws.
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(TGxThematicColorTextureGenerator)

template <>
struct RSeRow<TGxDraftAnalysisColorTextureGenerator> {
  using Parent = TGxAnalysisTextureGenerator;
  static constexpr UTxLiteralStr name = u"TGxDraftAnalysisColorTextureGenerator";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8997);
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(TGxDraftAnalysisColorTextureGenerator)

bool TGxAnalysisTextureGenerator::IsEqual(const TGxAnalysisTextureGenerator& other) const {
  // Comparing the meta as well makes sure that both are of the same class, which the overrides
  // rely on for their casts.
  return GetMeta() == other.GetMeta() && m_number == other.m_number;
}

// --- Light rooms -----------------------------------------------------------------------------------------------------

static bool FillFromRoom(GRxImage& image, const GRxLightRoom& room) {
  // A cube texture has to be addressed as a cube and a flat image as a sphere map; one mode serves
  // both directions of the image.
  const std::int32_t mirrored = image.IsCubeTexture() ? GRxImage::CubeMap : GRxImage::SphereMap;
  image.SetCoordinateMode(mirrored, mirrored);
  // The mirrored lights take the place of the body's own shading instead of being multiplied with
  // it.
  image.SetTextureMode(GRxImage::Replace);
  image.Fill(room);
  return true;
}

bool TGxCylBarTextureGenerator::Generate(GRxImage& image, const TGxAnalysisColorMapper*) const {
  // The angle from one light to the next: the default 12 lights stand 2 * pi / 12, or 30 degrees,
  // apart. A count of 0 or less is taken as 1, a full turn, so that nothing is divided by zero.
  const double angle = 2 * std::numbers::pi / std::max(m_lights, 1);
  return FillFromRoom(image, GRxCylinderLightRoom(angle, m_dutyCycle, m_axis, m_start, GetNumber(), false));
}

// The base comparison has to come first: only after it has found the classes equal is the
// static_cast valid.
bool TGxCylBarTextureGenerator::IsEqual(const TGxAnalysisTextureGenerator& other) const {
  return TGxAnalysisTextureGenerator::IsEqual(other) &&
         TGxSameFields(*this, static_cast<const TGxCylBarTextureGenerator&>(other));
}

// Unlike the bars, this room is given the number of lights itself, not the angle between them,
// with the same lower limit of 1.
bool TGxCylRingTextureGenerator::Generate(GRxImage& image, const TGxAnalysisColorMapper*) const {
  return FillFromRoom(
      image, GRxRingLightRoom(m_firstRing, m_secondRing, std::max(m_lights, 1), m_axis, m_start, GetNumber(), false));
}

// Here too the order matters, since the cast depends on the class check before it.
bool TGxCylRingTextureGenerator::IsEqual(const TGxAnalysisTextureGenerator& other) const {
  return TGxAnalysisTextureGenerator::IsEqual(other) &&
         TGxSameFields(*this, static_cast<const TGxCylRingTextureGenerator&>(other));
}

// --- Ramps -----------------------------------------------------------------------------------------------------------

bool TGxThematicColorTextureGenerator::Generate(GRxImage& image, const TGxAnalysisColorMapper* mapper) const {
  // Leaves before the image is touched, so a false answer means that it still has its former
  // content and modes.
  if (!mapper) return false;
  TGxThematicColorTextureImageFilter ramp(*mapper, m_flat);
  image.Fill(ramp);
  // Multiplies the colours with the lighting, so that the shape of the body stays visible under
  // them.
  image.SetTextureMode(GRxImage::Modulate);
  return true;
}

bool TGxDraftAnalysisColorTextureGenerator::Generate(GRxImage& image, const TGxAnalysisColorMapper* mapper) const {
  if (!mapper) return false;
  TGxDraftAnalysisColorTextureImageFilter ramp(*mapper);
  image.Fill(ramp);
  // The normals of the body address the row, so its meshes need no texture coordinates for this
  // analysis.
  image.SetCoordinateMode(GRxImage::Normals, GRxImage::Normals);
  image.SetTextureMode(GRxImage::Replace);
  return true;
}
