#include "host/utility/UTxGUID.h"

#include <random>

UTxGUID UTxGUID::New() {
  std::random_device random;  // 5,000 bytes, which no thread has to spare in a program that loads the library late
  std::array<std::uint32_t, 4> words;
  for (std::uint32_t& word : words) word = random();
  std::array<std::uint8_t, 8> tail;
  for (std::size_t i = 0; i < tail.size(); ++i) tail[i] = static_cast<std::uint8_t>(words[2 + i / 4] >> (8 * (i % 4)));
  tail[0] = (tail[0] & 0x3f) | 0x80;  // these two marks say "random", so it never meets an identifier of another kind
  return {words[0], static_cast<std::uint16_t>(words[1]), static_cast<std::uint16_t>((words[1] >> 20) | 0x4000), tail};
}

std::uint16_t UTxGUID::Hash() const {
  std::uint32_t all = 0;
  for (std::int32_t i = 0; i < 4; ++i) all ^= Word(i);
  return static_cast<std::uint16_t>(all ^ all >> 16);
}

std::uint32_t UTxGUID::Word(std::int32_t index) const {
  if (index == 0) return data1;
  if (index == 1) return std::uint32_t{data3} << 16 | data2;
  const std::uint8_t* byte = &data4[index == 2 ? 0 : 4];
  return std::uint32_t{byte[3]} << 24 | std::uint32_t{byte[2]} << 16 | std::uint32_t{byte[1]} << 8 | byte[0];
}

WString UTxGUID::ToText() const {
  WString text = Format(u"{%08x-%04x-%04x-", data1, data2, data3);
  for (std::size_t i = 0; i < data4.size(); ++i) text += Format(i == 2 ? u"-%02x" : u"%02x", data4[i]);
  return text + u'}';
}

bool UTxGUID::FromText(const WString& text, UTxGUID& guid) {
  constexpr UTxLiteralStr c_form = u"{xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx}";
  if (text.size() != c_form.size()) return false;
  std::array<std::uint8_t, 16> bytes{};
  std::size_t digits = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    if (c_form[i] != u'x') {
      if (c != c_form[i]) return false;
      continue;
    }
    const int value = c >= u'0' && c <= u'9'   ? c - u'0'
                      : c >= u'a' && c <= u'f' ? c - u'a' + 10
                      : c >= u'A' && c <= u'F' ? c - u'A' + 10
                                               : -1;
    if (value < 0) return false;
    std::uint8_t& byte = bytes[digits++ / 2];
    byte = static_cast<std::uint8_t>(byte << 4 | value);
  }
  const auto number = [&](std::size_t first, std::size_t count) {
    std::uint32_t all = 0;
    for (std::size_t i = 0; i < count; ++i) all = all << 8 | bytes[first + i];
    return all;
  };
  guid.data1 = number(0, 4);
  guid.data2 = static_cast<std::uint16_t>(number(4, 2));
  guid.data3 = static_cast<std::uint16_t>(number(6, 2));
  for (std::size_t i = 0; i < 8; ++i) guid.data4[i] = bytes[8 + i];
  return true;
}
