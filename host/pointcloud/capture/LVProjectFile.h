#pragma once

#include "host/utility/UTxGUID.h"

#include <cstdint>
#include <vector>

// Scans and regions are named by the text of a GUID with "_" for every "-". Case does not count.
WString LVIdOf(const UTxGUID& guid);
bool LVIsSameName(UTxLiteralStr a, UTxLiteralStr b);

// What one position of the scanner saw. The scans of a project share its local frame.
struct LVScanInfo {
  WString id, name;
  WString path;  // of its point file; may be empty
  bool visible = true;
  bool highlight = false;
  double origin[3] = {};  // where the scanner stood
};

// Points that the user has grouped.
struct LVRegionInfo {
  WString id, name;
  std::uint8_t red = 0, green = 0, blue = 0;
  bool valid = true;
  bool visible = true;
  std::uint32_t slot = 0;  // its index + 1, which its points carry
};

// A project file, ".LVP": UTF-8 text, a line "LVP" and the version, then "scan" or "region" and the fields in order,
// separated by tabs. Paths are relative to the project unless they are absolute.
struct LVProjectFile {
  std::vector<LVScanInfo> scans;
  std::vector<LVRegionInfo> regions;

  static bool IsProjectPath(const WString& path);

  bool Save(const WString& path) const;    // false also for texts with tabs or line ends
  std::int32_t Load(const WString& path);  // OlOpenCode
};
