#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <vector>

struct GRxGlyph;

// What a text style is made from.
struct GRxTextStyleTemplate {
  enum EStyle : std::uint32_t { Italic = 1, Underlined = 2 };
  static constexpr std::int32_t c_normal = 400, c_bold = 700;

  std::int32_t implementation = 4;
  WString faceName = u"KQGDT";  // one font stands in for all
  float height = 0.26f;         // of capitals
  std::int32_t weight = c_normal;
  std::uint32_t style = 0;
  float aspect = 1;  // widens the characters
  bool operator==(const GRxTextStyleTemplate&) const = default;
};

// A font at its size. Owned by the text style manager that it was added to. A text starts at the origin and runs along
// the x axis, on which its capitals stand.
class GRxTextStyle {
 public:
  GRxTextStyle() = default;
  explicit GRxTextStyle(const GRxTextStyleTemplate& made) : m_template(made) {}

  const GRxTextStyleTemplate& GetTemplate() const { return m_template; }
  double Height() const { return m_template.height; }
  double Width(const WString& text) const;  // to where more text would start
  BBox Box(const WString& text) const;      // width by height, and all ink beyond; empty without text

  // A glyph at its place.
  struct Letter {
    const GRxGlyph* glyph;
    double left;
    double wide, high, slant;  // what the glyph's units become; the last to the right for one upwards
    double raised = 0;         // in those units

    OlGePoint2d At(const OlGePoint2d& p) const {
      return {left + p.x * wide + (p.y + raised) * slant, (p.y + raised) * high};
    }
  };
  std::vector<Letter> Set(const WString& text) const;  // accents may, and an underline does, come as letters

 private:
  template <class F>
  double EachLetter(const WString& text, F use) const;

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
