#include "host/graphics/images/GRxTextStyle.h"

#include "host/graphics/images/GRxAccents.h"
#include "host/graphics/images/GRxFont.h"

#include <algorithm>
#include <array>
#include <string>

namespace {

constexpr double c_italicSlant = 0.26794919;  // 15 degrees, as in ISO 3098
constexpr double c_aboveLetter = 0.08;        // from a letter to the accent above it, in heights of a capital
constexpr double c_lowestAbove = 0.3;         // other accents stand below letters or in them

// Takes one character off the text, which may be two of its units.
char32_t Next(std::u16string_view& text) {
  const bool isPair = text.size() > 1 && (text[0] & 0xfc00) == 0xd800 && (text[1] & 0xfc00) == 0xdc00;
  const char32_t character = isPair ? 0x10000 + ((text[0] & 0x3ff) << 10 | (text[1] & 0x3ff)) : text[0];
  text.remove_prefix(isPair ? 2 : 1);
  return character;
}

// Adds what shows a character: where the fonts lack it, its letter and accent. False, with a part of them, when they
// lack one of these too.
bool AddShown(char32_t character, GRxFont& font, std::int32_t weight, std::u32string& shown) {
  if (!font.Glyph(character, weight).isMissing) {
    shown += character;
    return true;
  }
  const auto [letter, accent] = Parted(character);
  return letter && AddShown(letter, font, weight, shown) && AddShown(accent, font, weight, shown);
}

// Takes one letter off the text, and answers it with the accents that are to be set over it: the same ones whether the
// text has them as characters of their own or not.
std::u32string NextLetter(std::u16string_view& text, GRxFont& font, std::int32_t weight) {
  std::u32string letter(1, Next(text));
  for (std::u16string_view rest = text; !rest.empty() && rest[0] >= 0x300; text = rest) {
    const char32_t next = Next(rest);
    if (!IsAccent(next)) break;
    if (const char32_t joined = Joined(letter[0], next)) letter[0] = joined;
    else letter += next;
  }
  constexpr char32_t c_lastWithoutAccents = 0x7f;
  std::u32string shown;
  if (letter[0] > c_lastWithoutAccents && AddShown(letter[0], font, weight, shown)) letter.replace(0, 1, shown);
  return letter;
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
  double left = 0, middle = 0, top = 0;  // the latter of the last letter's ink
  const auto set = [&](char32_t character, bool isAccent) {
    const GRxGlyph& glyph = font.Glyph(character, m_template.weight);
    const double half = (glyph.low.x + glyph.high.x) / 2 * wide;
    Letter letter{&glyph, left, wide, Height(), slant};
    if (isAccent && top > 0 && !glyph.isMissing) {
      letter.left = middle - half;
      if (glyph.low.y > c_lowestAbove) letter.raised = top + c_aboveLetter - glyph.low.y;
      top = std::max(top, glyph.high.y + letter.raised);
    } else {
      middle = left + half;
      top = glyph.high.y;
      left += glyph.advance * wide;
    }
    use(letter);
  };
  for (std::u16string_view rest = text; !rest.empty();) {
    const std::u32string letter = NextLetter(rest, font, m_template.weight);
    for (std::size_t i = 0; i < letter.size(); ++i) set(letter[i], i > 0);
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
