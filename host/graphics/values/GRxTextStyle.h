#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <vector>

// What a text style is made from.
struct GRxTextStyleTemplate {
  std::int32_t implementation = 4;
  WString faceName = u"KQGDT";
  float height = 0.26f;
  std::int32_t weight = 400;  // 700 is bold
  std::uint32_t style = 0;    // bits 0 and 1
  float aspect = 1;           // widens the characters
  bool operator==(const GRxTextStyleTemplate&) const = default;
};

// A font at its size. Owned by the text style manager that it was added to.
class GRxTextStyle {
 public:
  GRxTextStyle() = default;
  explicit GRxTextStyle(const GRxTextStyleTemplate& made) : m_template(made) {}

  const GRxTextStyleTemplate& GetTemplate() const { return m_template; }
  double Height() const { return m_template.height; }
  double CharacterWidth() const { return Height() * m_template.aspect * 6 / 7; }
  double Width(const WString& text) const { return CharacterWidth() * static_cast<double>(text.size()); }

 private:
  GRxTextStyleTemplate m_template;
};

// The fonts of one picture in the making. Whoever creates it deletes it.
class GRxFontManager {
 public:
  void AddFont(const GRxTextStyleTemplate& font) { m_fonts.push_back(font); }
  std::int32_t Size() const { return static_cast<std::int32_t>(m_fonts.size()); }
  const GRxTextStyleTemplate& At(std::int32_t index) const { return m_fonts[index]; }

 private:
  std::vector<GRxTextStyleTemplate> m_fonts;
};
