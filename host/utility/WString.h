#pragma once

#include <string>
#include <string_view>

// Text is UTF-16 throughout; it turns into UTF-8 only where it leaves the process.
using WString = std::u16string;
using UTxLiteralStr = std::u16string_view;

// Names of files may hold bytes that are no UTF-8. Each becomes a half pair, which ToUtf8 turns back.
[[gnu::abi_tag("kwtg")]] std::string ToUtf8(std::u16string_view text);
[[gnu::abi_tag("kwtg")]] WString FromUtf8(std::string_view text);

// printf in the C number locale, for text of any length. %s takes 16-bit text; %d, %u, %lu, %08x and %08lx take
// 32 bits, %Iu takes 64.
WString Format(const char16_t* pattern, ...);
