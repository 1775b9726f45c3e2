/*
 * Keeps lines of text in the order in which they were added.
 */
#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <vector>

using CString = WString;

// The lines of a dump, empty ones included.
class CStringArray {
 public:
  std::int64_t Add(const WString& line) {
    m_lines.push_back(line);
    return GetSize() - 1;
  }
  std::int64_t GetSize() const { return static_cast<std::int64_t>(m_lines.size()); }
  // The cast makes a negative index huge, so at() throws for it as for one past the end.
  const WString& GetAt(std::int64_t index) const { return m_lines.at(static_cast<std::size_t>(index)); }

  auto begin() const { return m_lines.begin(); }
  auto end() const { return m_lines.end(); }

 private:
  std::vector<WString> m_lines;
};
