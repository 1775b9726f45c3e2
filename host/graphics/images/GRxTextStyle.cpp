#include "host/graphics/images/GRxTextStyle.h"

#include "host/graphics/images/GRxFont.h"

#include <array>

namespace {

constexpr double c_italicSlant = 0.26794919;  // 15 degrees, as in ISO 3098

// Takes one character off the text, which may be two of its units.
char32_t Next(std::u16string_view& text) {
  const bool isPair = text.size() > 1 && (text[0] & 0xfc00) == 0xd800 && (text[1] & 0xfc00) == 0xdc00;
  const char32_t character = isPair ? 0x10000 + ((text[0] & 0x3ff) << 10 | (text[1] & 0x3ff)) : text[0];
  text.remove_prefix(isPair ? 2 : 1);
  return character;
}

const GRxGlyph& Underline() {
  static const GRxGlyph c_underline(std::array{OlGeLoop{{0, -0.27}, {1, -0.27}, {1, -0.19}, {0, -0.19}}}, 1);
  return c_underline;
}

}  // namespace

// Answers the width.
template <class F>
double GRxTextStyle::EachLetter(const WString& text, F use) const {
  GRxFont& font = GRxFont::Get();
  const double wide = Height() * m_template.aspect;
  const double slant = m_template.style & GRxTextStyleTemplate::Italic ? Height() * c_italicSlant : 0;
  double left = 0;
  for (std::u16string_view rest = text; !rest.empty();) {
    const GRxGlyph& glyph = font.Glyph(Next(rest), m_template.weight);
    use(Letter{&glyph, left, wide, Height(), slant});
    left += glyph.advance * wide;
  }
  if (m_template.style & GRxTextStyleTemplate::Underlined && !text.empty())
    use(Letter{&Underline(), 0, left, Height(), 0});
  return left;
}

double GRxTextStyle::Width(const WString& text) const {
  return EachLetter(text, [](const Letter&) {});
}

BBox GRxTextStyle::Box(const WString& text) const {
  BBox box;
  if (text.empty()) return box;
  const auto extend = [&](const OlGePoint2d& p) { box.Extend(OlGePoint3d(p.x, p.y, 0)); };
  const double width = EachLetter(text, [&](const Letter& letter) {
    extend(letter.At(letter.glyph->low));
    extend(letter.At(letter.glyph->high));
  });
  extend({0, 0});
  extend({width, Height()});
  return box;
}

std::vector<GRxTextStyle::Letter> GRxTextStyle::Set(const WString& text) const {
  std::vector<Letter> letters;
  letters.reserve(text.size() + 1);
  EachLetter(text, [&](const Letter& letter) { letters.push_back(letter); });
  return letters;
}
