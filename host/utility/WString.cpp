#include "host/utility/WString.h"

#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cstdint>

namespace {

constexpr char32_t c_replacement = 0xfffd;  // for what is no character
constexpr char32_t c_strayBytes = 0xdc00;   // half pairs, each for the byte that its lower half holds

void AppendUtf8(std::string& out, char32_t c) {
  if (c < 0x80) {
    out += static_cast<char>(c);
    return;
  }
  const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  constexpr std::uint8_t c_lead[] = {0, 0xc0, 0xe0, 0xf0};
  out += static_cast<char>(c_lead[more] | c >> (6 * more));
  for (int i = more - 1; i >= 0; --i) out += static_cast<char>(0x80 | (c >> (6 * i) & 0x3f));
}

// The character at the front of the text, which it leaves; where there is none, that of the stray byte.
char32_t TakeUtf8(std::string_view& text) {
  const auto lead = static_cast<std::uint8_t>(text.front());
  text.remove_prefix(1);
  if (lead < 0x80) return lead;
  const std::size_t more = lead >= 0xf0 ? 3 : lead >= 0xe0 ? 2 : 1;
  if (lead < 0xc2 || lead > 0xf4 || text.size() < more) return c_strayBytes | lead;
  char32_t c = lead & (0x3f >> more);
  for (std::size_t i = 0; i < more; ++i) {
    const auto next = static_cast<std::uint8_t>(text[i]);
    if ((next & 0xc0) != 0x80) return c_strayBytes | lead;
    c = c << 6 | (next & 0x3f);
  }
  constexpr char32_t c_least[] = {0, 0x80, 0x800, 0x10000};
  if (c < c_least[more] || c > 0x10ffff || (c >= 0xd800 && c < 0xe000)) return c_strayBytes | lead;
  text.remove_prefix(more);
  return c;
}

// One conversion of a pattern: %[-0+][width][.precision][l|I]letter.
struct Conversion {
  bool left = false, zeros = false, sign = false, wide = false;
  std::size_t width = 0;
  int precision = -1;
  char16_t letter = 0;

  // Reads on from behind the "%".
  explicit Conversion(const char16_t*& p) {
    for (;; ++p) {
      if (*p == u'-') left = true;
      else if (*p == u'0') zeros = true;
      else if (*p == u'+') sign = true;
      else break;
    }
    width = Number(p);
    if (*p == u'.') precision = static_cast<int>(Number(++p));
    for (; *p == u'l' || *p == u'I'; ++p) wide |= *p == u'I';
    letter = *p ? *p++ : u'\0';
  }

  static std::size_t Number(const char16_t*& p) {
    std::size_t number = 0;
    for (; *p >= u'0' && *p <= u'9'; ++p) number = std::min<std::size_t>(10 * number + (*p - u'0'), 4096);
    return number;
  }

  void Append(WString& out, WString text) const {
    const bool number = letter != u's';
    if (number && sign && text.front() != u'-') text.insert(text.begin(), u'+');
    const std::size_t gap = width > text.size() ? width - text.size() : 0;
    if (left) text.append(gap, u' ');
    else if (number && zeros) text.insert(text.front() == u'-' || text.front() == u'+', gap, u'0');
    else text.insert(0, gap, u' ');
    out += text;
  }
};

template <class... A>
WString Digits(A... how) {
  char digits[512];  // the longest double has 309 digits before its point
  char* end = std::to_chars(digits, digits + sizeof digits, how...).ptr;
  return WString(+digits, end);
}

WString Real(double value, const Conversion& conversion) {
  const auto format = conversion.letter == u'f'   ? std::chars_format::fixed
                      : conversion.letter == u'e' ? std::chars_format::scientific
                                                  : std::chars_format::general;
  return Digits(value, format, conversion.precision < 0 ? 6 : std::min(conversion.precision, 100));
}

}  // namespace

std::string ToUtf8(std::u16string_view text) {
  std::string out;
  out.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); ++i) {
    char32_t c = text[i];
    if (c >= (c_strayBytes | 0x80) && c <= (c_strayBytes | 0xff)) {
      out += static_cast<char>(c);
      continue;
    }
    if (c >= 0xd800 && c < 0xe000) {
      const char16_t low = i + 1 < text.size() ? text[i + 1] : u'\0';
      const bool pair = c < 0xdc00 && low >= 0xdc00 && low < 0xe000;
      c = pair ? 0x10000 + ((c - 0xd800) << 10) + (low - 0xdc00) : c_replacement;
      i += pair;
    }
    AppendUtf8(out, c);
  }
  return out;
}

WString FromUtf8(std::string_view text) {
  WString out;
  out.reserve(text.size());
  while (!text.empty()) {
    const char32_t c = TakeUtf8(text);
    if (c < 0x10000) {
      out += static_cast<char16_t>(c);
    } else {
      out += static_cast<char16_t>(0xd800 + ((c - 0x10000) >> 10));
      out += static_cast<char16_t>(0xdc00 + (c & 0x3ff));
    }
  }
  return out;
}

WString Format(const char16_t* pattern, ...) {
  WString out;
  va_list arguments;
  va_start(arguments, pattern);
  while (*pattern) {
    if (*pattern != u'%') {
      out += *pattern++;
      continue;
    }
    const char16_t* start = pattern++;
    const Conversion conversion(pattern);
    switch (conversion.letter) {
      case u'd':
        conversion.Append(
            out, conversion.wide ? Digits(va_arg(arguments, std::int64_t)) : Digits(va_arg(arguments, std::int32_t)));
        break;
      case u'u':
      case u'x':
        conversion.Append(out, Digits(conversion.wide ? va_arg(arguments, std::uint64_t)
                                                      : std::uint64_t{va_arg(arguments, std::uint32_t)},
                                      conversion.letter == u'x' ? 16 : 10));
        break;
      case u'e':
      case u'f':
      case u'g':
        conversion.Append(out, Real(va_arg(arguments, double), conversion));
        break;
      case u's':
        conversion.Append(out, va_arg(arguments, const char16_t*));
        break;
      case u'%':
        out += u'%';
        break;
      default:
        out.append(start, pattern);
    }
  }
  va_end(arguments);
  return out;
}
