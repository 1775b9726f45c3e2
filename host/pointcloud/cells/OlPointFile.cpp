/*
 * Turns points in memory into an indexed file and back. Save drops unusable records, Split halves
 * the rest down to cells while reordering the points in place, and HeadOf sums up the cells; then
 * head, table and records are written in that order. Load reads through OlCellFile and takes over
 * the result only when it is complete.
 */
#include "host/pointcloud/cells/OlPointFile.h"

#include "host/pointcloud/cells/OlCellFile.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

constexpr float CellPoint::*c_axes[] = {&CellPoint::x, &CellPoint::y, &CellPoint::z};

// With its box and regions.
OlCell CellAround(std::span<const CellPoint> points) {
  const CellPoint& first = points.front();
  // Starts from a real point, as the zeros of a new cell would stretch its box to the origin. So
  // the span must not be empty.
  OlCell cell{.low = {first.x, first.y, first.z}, .high = {first.x, first.y, first.z}};
  for (const CellPoint& point : points) {
    for (int axis = 0; axis < 3; ++axis) {
      cell.low[axis] = std::min(cell.low[axis], point.*c_axes[axis]);
      cell.high[axis] = std::max(cell.high[axis], point.*c_axes[axis]);
    }
    cell.regions |= OlCell::RegionBit(point.region);
  }
  return cell;
}

float CellPoint::*LongestSide(const OlCell& cell) {
  const OlGeVector3d size = cell.Box().max - cell.Box().min;
  return c_axes[size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2];
}

// Not std::shuffle, whose order differs between libraries: the same points always make the same file.
void Shuffle(std::span<CellPoint> points) {
  std::minstd_rand random(1);
  for (std::size_t i = points.size(); i > 1; --i) std::swap(points[i - 1], points[random() % i]);
}

void Split(std::span<CellPoint> points, std::uint64_t start, std::vector<OlCell>& cells) {
  OlCell cell = CellAround(points);
  if (points.size() <= OlCell::c_mostPoints) {
    Shuffle(points);
    cell.start = start;
    cell.count = static_cast<std::uint32_t>(points.size());
    cells.push_back(cell);
    return;
  }
  const std::size_t half = points.size() / 2;
  const auto side = LongestSide(cell);
  // Only the middle place is settled: nothing before it is greater on that side, nothing after it
  // smaller. 40000 points become two halves of 20000 and then four cells of 10000.
  std::nth_element(points.begin(), points.begin() + half, points.end(),
                   [side](const CellPoint& a, const CellPoint& b) { return a.*side < b.*side; });
  Split(points.first(half), start, cells);
  Split(points.subspan(half), start + half, cells);
}

OlFileHead HeadOf(const OlPointFile& file, std::span<const OlCell> cells) {
  OlFileHead head;
  head.id = file.id;
  std::ranges::copy(file.offset, head.offset);
  head.unitsToFeet = file.unitsToFeet;
  head.pointCount = file.points.size();
  head.cellCount = cells.size();
  for (const OlCell& cell : cells) {
    head.box.Extend(cell.Box());
    head.regions |= cell.regions;
  }
  head.tableSum = OlFileHead::Sum(cells);
  // Must come last, since it covers tableSum and the other fields before it.
  head.headSum = head.Sum();
  return head;
}

}  // namespace

bool OlPointFile::Save(const WString& path) {
  // A NaN left in would break the ordering that nth_element needs in Split.
  std::erase_if(points, [](const CellPoint& p) {
    return !p.IsPoint() || !std::isfinite(p.x) || !std::isfinite(p.y) || !std::isfinite(p.z);
  });
  std::vector<OlCell> cells;
  if (!points.empty()) Split(points, 0, cells);
  const OlFileHead head = HeadOf(*this, cells);

  return ReplaceFile(path, [&](HostFile& file) {
    const auto write = [&](const void* bytes, std::size_t size) {
      return size == 0 || file.Write(bytes, static_cast<std::uint32_t>(size)) == size;
    };
    // Split adds the cells with rising start and no gaps, so writing them in turn puts each record
    // where start counts it.
    return write(&head, sizeof head) && write(cells.data(), cells.size() * sizeof(OlCell)) &&
           std::ranges::all_of(
               cells, [&](const OlCell& cell) { return write(&points[cell.start], cell.count * sizeof(CellPoint)); });
  });
}

std::int32_t OlPointFile::Load(const WString& path) {
  const OlCellFile file(path);
  if (!file.IsOpen()) return file.OpenCode();
  const OlFileHead& head = file.Head();
  std::vector<CellPoint> read;
  read.reserve(head.pointCount);
  for (const OlCell& cell : file.Cells()) file.Read(cell, 0, cell.count, read);
  // Read leaves out lost or damaged records, so a short count shows the loss. The members are
  // still untouched here.
  if (read.size() != head.pointCount) return OlOpenCode::Unreadable;

  id = head.id;
  std::ranges::copy(head.offset, offset);
  unitsToFeet = head.unitsToFeet;
  points = std::move(read);
  return OlOpenCode::Opened;
}
