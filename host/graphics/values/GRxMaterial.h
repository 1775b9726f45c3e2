#pragma once

#include "host/graphics/values/GRxColor.h"

// How a surface looks: four colours, a shininess, and a transparency that is an opacity, 1 for opaque. A value; other
// objects store it inside themselves.
class GRxMaterial {
  RSE_VALUE_CLASS(GRxMaterial)
 public:
  enum EColor : std::int32_t { Diffuse = 0, Ambient = 1, Emissive = 2, Specular = 3 };

  GRxMaterial() = default;

  // Diffuse and ambient take the colour; the transparency is its alpha without sign, at most 1.
  explicit GRxMaterial(const GRxColor& color);
  constexpr GRxMaterial(const GRxColor& diffuse, const GRxColor& ambient, const GRxColor& emissive,
                        const GRxColor& specular, float shininess)
      : m_look{{diffuse, ambient, emissive, specular}, shininess} {}

  const GRxColor& GetColor(std::int32_t which = Diffuse) const { return m_look.colors[which]; }
  void SetColor(const GRxColor& color, std::int32_t which = Diffuse) { m_look.colors[which] = color; }
  float GetShininess() const { return m_look.shininess; }
  void SetShininess(float shininess) { m_look.shininess = shininess; }
  float GetTransparency() const { return m_transparency; }
  void SetTransparency(float transparency) { m_transparency = transparency; }

  bool operator==(const GRxMaterial&) const = default;

  // Every number 0, the transparency too: "no cap material".
  static const GRxMaterial notAMaterial;

  struct Look {  // 17 floats, stored as they are
    GRxColor colors[4]{{0.8f, 0.8f, 0.8f, 1}, {0.8f, 0.8f, 0.8f, 1}, {0, 0, 0, 1}, {0, 0, 0, 1}};
    float shininess = 0;
    bool operator==(const Look&) const = default;
  };

 private:
  Look m_look;
  float m_transparency = 1;
};

inline constexpr GRxMaterial GRxMaterial::notAMaterial = [] {
  GRxMaterial none({}, {}, {}, {}, 0);
  none.m_transparency = 0;
  return none;
}();
