#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/IDumpObj.h"

#include <cstdint>
#include <initializer_list>
#include <tuple>

// A row of titles, and below it one for each entry. `cellsOf` answers a pair or a tuple.
template <class Entries, class Cells>
RSeDumpTableAttr DumpedTable(const Entries& entries, std::initializer_list<const char16_t*> titles, Cells cellsOf) {
  RSeDumpTableAttr table(static_cast<std::uint32_t>(titles.size()), static_cast<std::uint32_t>(entries.size() + 1));
  std::uint32_t row = 0, column = 0;
  for (const char16_t* title : titles) table.Set(row, column++, title);
  for (const auto& entry : entries) {
    ++row;
    column = 0;
    std::apply([&](const auto&... cell) { (table.Set(row, column++, cell), ...); }, cellsOf(entry));
  }
  return table;
}

// That table, or "-" for an empty map.
template <class Map, class Cells>
void DumpMap(RSeDumpAttrs& attrs, const WString& name, const Map& map, std::initializer_list<const char16_t*> titles,
             Cells cellsOf) {
  if (map.empty()) attrs.AddAttr(name, u"-");
  else attrs.AddAttr(name, DumpedTable(map, titles, cellsOf));
}

// Row by row, for one cell.
inline WString DumpedMatrix(const OlGeMatrix3d& matrix) {
  WString text = u"[";
  for (int row = 0; row < 4; ++row)
    text += Format(u"%2.1f %2.1f %2.1f %2.1f%s", matrix(row, 0), matrix(row, 1), matrix(row, 2), matrix(row, 3),
                   row < 3 ? u", " : u"]");
  return text;
}
