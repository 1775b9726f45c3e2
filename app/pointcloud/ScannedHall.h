#pragma once

#include "host/geometry/OlGePlane.h"
#include "host/pointcloud/cells/OlPointFile.h"

#include <array>

// A workshop as a laser scanner sees it: floor, three walls with windows and a gate, columns, pipes, a tank and crates.
// In metres, 18 by 12 by 6 from the origin; the roof and the near walls are left out. The same count always gives the
// same points, each up to 5 mm off its surface.
struct ScannedHall {
  static constexpr std::int32_t c_scanCount = 3;
  enum ERegion : std::uint32_t { None = 0, Pipes = 1, Stores = 2 };

  static UTxGUID ScanId(std::int32_t scan);
  static UTxGUID RegionId(ERegion region);
  static std::array<OlGePlane, 3> Walls();  // left, back and slanting; each faces inwards, its origin on bare wall

  static std::vector<CellPoint> Points(std::size_t count);

  // Both write into the folder, which ends with a separator, and answer the file to open. They throw std::system_error
  // without room.
  static WString WriteScan(const WString& folder, std::size_t count);
  static WString WriteProject(const WString& folder, std::size_t count);  // each point in the scan nearest to it
};
