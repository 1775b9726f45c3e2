#pragma once

#include "host/platform/Files.h"
#include "host/pointcloud/cells/OlPointFile.h"

#include <mutex>
#include <span>

// A point file is its head, a table of cells, and the records cell by cell; all little-endian.
//
// Cells come from splitting the cloud at the median of its longest side. The records of each are shuffled, so any
// beginning of a cell is an even sample of it, and a level of detail is just a length.

struct OlCell {
  static constexpr std::uint32_t c_mostPoints = 16384;

  float low[3] = {}, high[3] = {};
  std::uint64_t start = 0;    // its first record, counted in the whole file
  std::uint64_t regions = 0;  // RegionBit of every record
  std::uint32_t count = 0;
  std::uint32_t unused = 0;

  static constexpr std::uint64_t RegionBit(std::uint32_t region) { return std::uint64_t{1} << region % 64; }
  BBox Box() const {
    BBox box;
    box.min = {low[0], low[1], low[2]};
    box.max = {high[0], high[1], high[2]};
    return box;
  }
};
static_assert(sizeof(OlCell) == 48);

struct OlFileHead {
  static constexpr std::uint32_t c_mark = 0x31535450;  // "PTS1"
  static constexpr std::uint32_t c_version = 1;

  std::uint32_t mark = c_mark, version = c_version;
  UTxGUID id;
  double offset[3] = {};
  double unitsToFeet = 0;
  BBox box;  // in the local frame
  std::uint64_t pointCount = 0, cellCount = 0;
  std::uint64_t regions = 0;  // of all cells
  std::uint64_t tableSum = 0;
  std::uint64_t headSum = 0;  // of all before it

  std::uint64_t Sum() const;
  static std::uint64_t Sum(std::span<const OlCell> table);
};
static_assert(sizeof(OlFileHead) == 144);

// An open point file. Opening reads the head only. The file is read, never mapped, since it may shrink meanwhile.
// Several threads may use one at once.
class OlCellFile {
 public:
  explicit OlCellFile(const WString& path);

  std::int32_t OpenCode() const { return m_openCode; }  // OlOpenCode
  bool IsOpen() const { return m_openCode == OlOpenCode::Opened; }
  const OlFileHead& Head() const { return m_head; }  // of a file without points unless it is open

  std::span<const OlCell> Cells() const;  // read at the first call; none when the table is damaged

  // Neighbouring cells, which a search may pass over together.
  struct Group {
    std::span<const OlCell> cells;
    OlCell hull;  // its box and regions are those of all of them
  };
  std::span<const Group> Groups() const;

  // Appends the cell's records from `first` up to `last`, but for those that are gone or damaged.
  void Read(const OlCell& cell, std::uint32_t first, std::uint32_t last, std::vector<CellPoint>& points) const;

 private:
  std::int32_t ReadHead();
  std::vector<OlCell> ReadTable() const;

  HostFile m_file;
  OlFileHead m_head;
  std::int32_t m_openCode = OlOpenCode::Unreadable;
  mutable std::once_flag m_tableRead;
  mutable std::vector<OlCell> m_cells;
  mutable std::vector<Group> m_groups;
};
