#pragma once

#include "host/graphics/values/GRxColor.h"
#include "host/scene/view/TGxValue.h"

#include <cstdint>

// How a view shows its bodies; chosen by the user, held by the graphics context.
class TGxVisualStyle {
 public:
  enum ERenderingMode : std::int32_t { WithoutCaps = 0, WithCaps = 1 };
  TGX_GET(std::int32_t, RenderingMode, WithCaps)
  TGX_BOTH(bool, UseContrastingColorForEdge, false)
  TGX_BOTH(bool, UsePartColorForEdge, false)  // in place of EdgeColor
  TGX_BOTH(bool, EnabledSilhouettes, false)   // of shaded bodies; line drawings with edges have them anyway
  TGX_BOTH(bool, TexturesOnOff, false)
  TGX_BOTH(GRxColor, EdgeColor, 0, 0, 0, 1)     // of bodies that Render draws at once; changes nothing in a window
  TGX_GET(std::uint16_t, HiddenLinePattern, 0)  // 0 and 0xFFFF: not dashed

  // What the environment is used for: 1 its lighting.
  bool IsEVSupported(std::int32_t use) const { return m_environmentUses >> (use & 31) & 1; }
  void SetEVSupported(std::int32_t use, bool on) {
    const std::uint32_t bit = 1u << (use & 31);
    m_environmentUses = on ? m_environmentUses | bit : m_environmentUses & ~bit;
  }

  bool operator==(const TGxVisualStyle&) const = default;

  // Whether a view closes what sections cut. Null: a view without a style.
  static bool ShowsCaps(const TGxVisualStyle* style) { return !style || style->GetRenderingMode() != WithoutCaps; }

 private:
  std::uint32_t m_environmentUses = 0;
};
