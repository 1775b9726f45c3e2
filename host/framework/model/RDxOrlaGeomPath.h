#pragma once

#include "host/utility/WString.h"

#include <vector>

// Names a piece of Orla geometry, from the outside in. A path comes before those that it is the beginning of.
struct RDxOrlaGeomPath {
  std::vector<WString> entries;

  bool operator==(const RDxOrlaGeomPath&) const = default;
  bool operator<(const RDxOrlaGeomPath& other) const { return entries < other.entries; }
};
