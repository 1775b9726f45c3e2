#pragma once

#include "host/geometry/BBox.h"
#include "host/utility/UTxGUID.h"

#include <cstdint>
#include <vector>

// One scanned point, as files hold it and engines deliver it. A record at exactly (0, 0, 0) is no point.
struct [[gnu::abi_tag("kwtg")]] CellPoint {
  float x = 0, y = 0, z = 0;  // in the cloud's local frame
  std::uint32_t color = 0;    // 0xAARRGGBB
  std::uint32_t region = 0;   // the slot of its region; 0: in none

  OlGePoint3d Point() const { return {x, y, z}; }
  bool IsPoint() const { return x != 0 || y != 0 || z != 0; }
};
static_assert(sizeof(CellPoint) == 20);

// Why a file did not open.
struct OlOpenCode {
  enum ECode : std::int32_t { Opened = 0, Unreadable = 1, NewerPoints = 100005, NewerProject = 100102 };
};

// The points of one scan, all in memory: what is written to a point file, which both engines read.
struct OlPointFile {
  UTxGUID id;
  double offset[3] = {};  // data frame = local frame + offset
  double unitsToFeet = c_metresToFeet;
  std::vector<CellPoint> points;

  static constexpr double c_metresToFeet = 3.280839895013124;

  // Indexes the points where they are, so their order changes, and drops the records that are no finite points.
  bool Save(const WString& path);
  std::int32_t Load(const WString& path);  // OlOpenCode
};
