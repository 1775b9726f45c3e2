#pragma once

#include "host/utility/WString.h"

// Writes a scan of a machine table with slots, a fence and some clamps; false when that fails. In centimetres, 36 by 30
// around the origin; its top is z = 0.
bool WriteScannedTable(const WString& path, std::size_t count);
