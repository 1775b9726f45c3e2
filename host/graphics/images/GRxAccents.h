#pragma once

#include <utility>

// Some systems write a letter and its accent as two characters, as in the names of files from a Mac.

char32_t Joined(char32_t letter, char32_t accent);      // the letter that has the accent; 0: there is none
std::pair<char32_t, char32_t> Parted(char32_t letter);  // the way back; 0 for a letter without an accent
bool IsAccent(char32_t character);                      // one that belongs to the letter before it
