/*
 * Opens a file of points sorted into cells and reads single cells from it on demand. The file is a
 * head, a table of cells and then the point records, and opening it checks the head alone. The
 * table is read and checked once, at the first call of Cells or Groups, and its groups let a
 * search pass over runs of cells. Read then fetches part of one cell and leaves out points that
 * cannot be right.
 */
#include "host/pointcloud/cells/OlCellFile.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstring>

// Heads, cells and points are copied from the file byte for byte, without swapping.
static_assert(std::endian::native == std::endian::little);

namespace {

// The size has to be a multiple of eight, as each step copies a full word. The rotation and
// product make the order of the words count.
std::uint64_t SumOfWords(const void* bytes, std::size_t size) {
  std::uint64_t sum = 0xcbf29ce484222325ull;
  for (std::size_t at = 0; at < size; at += sizeof sum) {
    std::uint64_t word;
    std::memcpy(&word, static_cast<const char*>(bytes) + at, sizeof word);
    sum = std::rotl(sum ^ word, 29) * 0x9e3779b97f4a7c15ull;
  }
  return sum;
}

std::uint64_t PlaceOfRecord(const OlFileHead& head, std::uint64_t record) {
  return sizeof head + head.cellCount * sizeof(OlCell) + record * sizeof(CellPoint);
}

bool HasBox(const OlCell& cell) {
  for (int axis = 0; axis < 3; ++axis)
    if (!std::isfinite(cell.low[axis]) || !std::isfinite(cell.high[axis]) || cell.low[axis] > cell.high[axis])
      return false;
  return true;
}

// False for coordinates that are no numbers.
bool Holds(const OlCell& cell, const CellPoint& p) {
  return (p.x >= cell.low[0]) & (p.x <= cell.high[0]) & (p.y >= cell.low[1]) & (p.y <= cell.high[1]) &
         (p.z >= cell.low[2]) & (p.z <= cell.high[2]);
}

// The table is in the order of splitting, so a run of it lies close together.
std::vector<OlCellFile::Group> Grouped(std::span<const OlCell> cells) {
  constexpr std::size_t c_groupSize = 32;
  std::vector<OlCellFile::Group> groups;
  for (std::size_t first = 0; first < cells.size(); first += c_groupSize) {
    // The hull starts as a copy of the first cell and is widened from there; its start and count
    // remain those of that cell. 70 cells give groups of 32, 32 and 6.
    OlCellFile::Group group{cells.subspan(first, std::min(c_groupSize, cells.size() - first)), cells[first]};
    for (const OlCell& cell : group.cells) {
      for (int axis = 0; axis < 3; ++axis) {
        group.hull.low[axis] = std::min(group.hull.low[axis], cell.low[axis]);
        group.hull.high[axis] = std::max(group.hull.high[axis], cell.high[axis]);
      }
      group.hull.regions |= cell.regions;
    }
    groups.push_back(group);
  }
  return groups;
}

}  // namespace

std::uint64_t OlFileHead::Sum() const { return SumOfWords(this, offsetof(OlFileHead, headSum)); }
std::uint64_t OlFileHead::Sum(std::span<const OlCell> table) { return SumOfWords(table.data(), table.size_bytes()); }

OlCellFile::OlCellFile(const WString& path) {
  if (m_file.Open(path)) m_openCode = ReadHead();
}

std::int32_t OlCellFile::ReadHead() {
  OlFileHead head;
  const std::uint32_t size = m_file.ReadAt(0, &head, sizeof head);
  // Mark and version are judged before the full size is asked for, so a newer file whose head
  // differs further on is still reported as newer.
  if (size < offsetof(OlFileHead, id) || head.mark != OlFileHead::c_mark) return OlOpenCode::Unreadable;
  if (head.version > OlFileHead::c_version) return OlOpenCode::NewerPoints;
  if (size < sizeof head || head.version != OlFileHead::c_version || head.headSum != head.Sum())
    return OlOpenCode::Unreadable;

  const std::uint64_t length = m_file.Size();
  constexpr std::uint64_t c_mostCells = UINT32_MAX / sizeof(OlCell);
  // The first two limits come before the exact length, so that its products cannot wrap around. A
  // cell holds at least one point, hence no more cells than points, and the table's size has to
  // fit the 32 bits that ReadTable passes on.
  if (head.pointCount > length / sizeof(CellPoint) || head.cellCount > std::min(head.pointCount, c_mostCells) ||
      PlaceOfRecord(head, head.pointCount) != length)
    return OlOpenCode::Unreadable;
  // One infinite or undefined term spoils the sum, so a single test covers them together.
  if (!std::isfinite(head.box.Diagonal() + head.offset[0] + head.offset[1] + head.offset[2]))
    return OlOpenCode::Unreadable;
  m_head = head;
  return OlOpenCode::Opened;
}

std::span<const OlCell> OlCellFile::Cells() const {
  // The groups hold spans into m_cells, so the table is stored first and must not be changed
  // afterwards. A table that fails stays empty; it is not read again.
  std::call_once(m_tableRead, [this] { m_groups = Grouped(m_cells = ReadTable()); });
  return m_cells;
}

std::span<const OlCellFile::Group> OlCellFile::Groups() const {
  Cells();
  return m_groups;
}

std::vector<OlCell> OlCellFile::ReadTable() const {
  std::vector<OlCell> cells(m_head.cellCount);
  const auto size = static_cast<std::uint32_t>(cells.size() * sizeof(OlCell));
  if (m_file.ReadAt(sizeof m_head, cells.data(), size) != size || OlFileHead::Sum(cells) != m_head.tableSum) return {};
  // The cells must cover the records without gap or overlap: counts 5 and 3 need starts 0 and 5,
  // and a point count of 8.
  std::uint64_t next = 0;
  for (const OlCell& cell : cells) {
    if (cell.start != next || cell.count == 0 || cell.count > OlCell::c_mostPoints || !HasBox(cell)) return {};
    next += cell.count;
  }
  if (next != m_head.pointCount) return {};
  return cells;
}

void OlCellFile::Read(const OlCell& cell, std::uint32_t first, std::uint32_t last,
                      std::vector<CellPoint>& points) const {
  last = std::min(last, cell.count);
  if (first >= last) return;
  const std::size_t before = points.size();
  points.resize(before + (last - first));
  const std::uint32_t size =
      m_file.ReadAt(PlaceOfRecord(m_head, cell.start + first), &points[before], (last - first) * sizeof(CellPoint));
  // After a short read only the records that arrived in full remain.
  points.resize(before + size / sizeof(CellPoint));
  // Fewer points than asked for may therefore be added; those already in the vector stay
  // untouched.
  const auto isDamaged = [&](const CellPoint& point) { return !Holds(cell, point) || !point.IsPoint(); };
  points.erase(std::remove_if(points.begin() + before, points.end(), isDamaged), points.end());
}
