#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

class RSeMetaType;

// Where the parts of a saved document lie among its bytes.
struct RSeLayout {
  static constexpr std::size_t c_tablesAt = 8;  // the place of 64 bits that tell where the tables begin

  struct Record {
    std::uint32_t index;
    const RSeMetaType* type;
    std::size_t begin, end;  // of its levels
  };
  // A class level or an embedded member. Its length stands in the 64 bits before it.
  struct Level {
    std::size_t begin, end;
  };
  // A reference or pointer: the stored index of its target, 32 bits.
  struct Reference {
    std::size_t at;
    std::uint32_t holder;  // 0: a root of a segment
    std::uint32_t target;
  };

  std::vector<Record> records;
  std::vector<Level> levels;
  std::vector<Reference> references;
};
