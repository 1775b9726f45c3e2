/*
 * Stores a material as one block of colours and shininess, followed in the field list by the
 * transparency. Both directions run the same check on the block's numbers.
 */
#include "host/graphics/values/GRxMaterial.h"

#include "host/runtime/RSeRow.h"

#include <algorithm>
#include <cmath>

template <>
inline constexpr bool RSeIsPlainData<GRxMaterial::Look> = true;

// One block. Its colours are stored by themselves too, where they are handed on, so the same must hold for them.
template <>
struct RSeCodec<GRxMaterial::Look> : RSeCodecSteps {
  static void Save(const GRxMaterial::Look& look, RSeStream& stream) {
    stream.Write(look);
    Check(look, stream);
  }
  static void Load(GRxMaterial::Look& look, RSeStream& stream) {
    stream.Read(look);
    // Only after the read does the block hold the stored numbers, so the check has to come last.
    Check(look, stream);
  }

 private:
  static void Check(const GRxMaterial::Look& look, RSeStream& stream) {
    for (const GRxColor& color : look.colors)
      for (const float number : {color.red, color.green, color.blue, color.alpha, look.shininess})
        stream.RequireWithin(number, -FLT_MAX, FLT_MAX);
  }
};

template <>
struct RSeRow<GRxMaterial> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"GRxMaterial";
  static constexpr std::tuple fields{RSeField(&GRxMaterial::m_look), RSeField(&GRxMaterial::m_transparency).Finite()};
};
RSE_REGISTER_VALUE(GRxMaterial)

GRxMaterial::GRxMaterial(const GRxColor& color) : m_transparency(std::min(std::abs(color.alpha), 1.0f)) {
  // Both colours keep the alpha they came with; only the transparency is limited: an alpha of
  // -0.25 gives 0.25, and 3 gives 1.
  SetColor(color, Diffuse);
  SetColor(color, Ambient);
}
