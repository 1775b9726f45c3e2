/*
 * Opens a point file and hands out its points through filters and queries that the caller
 * releases. createFilter turns a frustum into four half-spaces in the local frame, and createQuery
 * copies them into a stream. fetchFirstChunk restarts that stream and sets its share;
 * fetchNextChunk goes on from there, copying records from the cell read last into the caller's
 * buffer. The helpers at the end name and make local copies of files.
 */
#include "host/pointcloud/cells/OlPointCloudEngine.h"

#include "host/pointcloud/cells/OlCellQuery.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <filesystem>

namespace {

// In the local frame. Without any it keeps everything.
struct Sides : OlSieve {
  std::vector<OlHalfSpace> sides;

  OlCover Cover(const OlCell& cell) const override {
    OlCover cover = OlCover::All;
    // Both takes the lesser answer, so one side that rejects the cell is enough, while All needs
    // every side to agree.
    for (const OlHalfSpace& side : sides) cover = Both(cover, side.Cover(cell.Box()));
    return cover;
  }
  void Sift(const OlCell& cell, std::vector<CellPoint>& points) const override {
    // A side that keeps the whole cell cannot reject a point of it, so its test per point is
    // spared.
    for (const OlHalfSpace& side : sides)
      if (side.Cover(cell.Box()) != OlCover::All)
        std::erase_if(points, [&](const CellPoint& point) { return side.Value(point.Point()) < 0; });
  }
};

struct SideFilter : OlPointCloudEngine::Filter {
  Sides sieve;
};

struct Stream : OlPointCloudEngine::Query {
  Stream(const OlCellFile& file, const Sides& sides) : sieve(sides), cells(file, sieve) {}

  // A copy, so the filter may be released before the query. It is declared before cells, which
  // refer to it and already ask it in their constructor.
  Sides sieve;
  OlCellQuery cells;
  std::vector<CellPoint> waiting;  // of the cell that was read last
  std::size_t delivered = 0;       // of them
};

bool s_needsNoCopy = true;

}  // namespace

bool OlPointCloudEngine::openFile(const WString& path) {
  m_file = std::make_unique<OlCellFile>(path);
  if (!m_file->IsOpen()) close();
  return isOpen();
}

OlGeVector3d OlPointCloudEngine::Offset() const {
  if (!m_file) return {};
  const auto& [x, y, z] = m_file->Head().offset;
  return {x, y, z};
}

void OlPointCloudEngine::dataOffset(double& x, double& y, double& z) const {
  const OlGeVector3d offset = Offset();
  x = offset.x, y = offset.y, z = offset.z;
}

void OlPointCloudEngine::extents(double& minX, double& minY, double& minZ, double& maxX, double& maxY,
                                 double& maxZ) const {
  // Without points the head's box is not used; low and high then both fall on the offset, or on
  // zero when no file is open.
  const BBox box = totalPoints() ? m_file->Head().box : BBox({}, {});
  const OlGePoint3d low = box.min + Offset(), high = box.max + Offset();
  minX = low.x, minY = low.y, minZ = low.z;
  maxX = high.x, maxY = high.y, maxZ = high.z;
}

OlPointCloudEngine::Filter* OlPointCloudEngine::createFilter(PointCloudEngineViewFrustum* frustum) const {
  if (!m_file || !frustum) return nullptr;
  std::array<OlGePoint3d, 4> near, far;
  OlGePoint3d centre;
  for (std::size_t i = 0; i < 4; ++i) {
    near[i] = frustum->m_near[i] - Offset();
    far[i] = frustum->m_far[i] - Offset();
    // An eighth of each of the eight corners adds up to their mean, which shows Through the inner
    // side of each face.
    centre = centre + (near[i].asVector() + far[i].asVector()) / 8;
  }
  auto* filter = new SideFilter;
  // The last side wraps round to corner 0: it goes through near[3], near[0] and far[3].
  for (std::size_t i = 0; i < 4; ++i)
    filter->sieve.sides.push_back(OlHalfSpace::Through(near[i], near[(i + 1) % 4], far[i], centre));
  return filter;
}

OlPointCloudEngine::Query* OlPointCloudEngine::createQuery(Filter* filter, bool useFilter) const {
  if (!m_file) return nullptr;
  // The cast is unchecked, so the filter must come from createFilter.
  return new Stream(*m_file, filter && useFilter ? static_cast<SideFilter*>(filter)->sieve : Sides());
}

void OlPointCloudEngine::queryCounts(Query* query, std::uint64_t& first, std::uint64_t& second) const {
  first = second = query ? static_cast<Stream*>(query)->cells.Count() : 0;
}

std::uint32_t OlPointCloudEngine::fetchFirstChunk(Query* query, CellPoint* records, std::uint32_t maximum,
                                                  std::uint64_t budget, std::uint64_t& state) const {
  state = 0;
  if (!query) return 0;
  auto& stream = *static_cast<Stream*>(query);
  const std::uint64_t count = stream.cells.Count();
  // A budget of 1000 for 4000 matching points gives a share of 0.25; Start cuts a share above 1
  // down to 1.
  stream.cells.Start(count ? static_cast<double>(budget) / static_cast<double>(count) : 0);
  // Counts what an earlier pass left waiting as delivered, or it would come before the first new
  // cell.
  stream.delivered = stream.waiting.size();
  return fetchNextChunk(query, records, maximum, state);
}

std::uint32_t OlPointCloudEngine::fetchNextChunk(Query* query, CellPoint* records, std::uint32_t maximum,
                                                 std::uint64_t& state) const {
  if (!query) return 0;
  auto& stream = *static_cast<Stream*>(query);
  std::uint32_t count = 0;
  while (count < maximum) {
    if (stream.delivered == stream.waiting.size()) {
      stream.delivered = 0;
      if (!stream.cells.Next(stream.waiting)) break;
    }
    // A cell may hold more than the chunk has room for; its rest waits for the next call.
    const std::size_t taken = std::min<std::size_t>(maximum - count, stream.waiting.size() - stream.delivered);
    std::copy_n(&stream.waiting[stream.delivered], taken, records + count);
    stream.delivered += taken;
    count += static_cast<std::uint32_t>(taken);
  }
  state += count;
  return count;
}

std::uint32_t OlPointCloudEngine::fetchPoints(Query* query, CellPoint* records, std::uint32_t maximum) const {
  std::uint64_t state;
  return fetchFirstChunk(query, records, maximum, maximum, state);
}

bool OlPointCloudEngineUtil::IsFileNeedCache(const WString&) { return s_needsNoCopy; }
void OlPointCloudEngineUtil::SetFileNeedCache(bool answer) { s_needsNoCopy = answer; }

WString OlPointCloudEngineUtil::ExtractLocalFileName(const WString& path) {
  std::error_code error;
  const std::filesystem::path file = std::filesystem::absolute(ToNativePath(path), error);
  const std::string identity = file.string() + '|' + std::to_string(std::filesystem::file_size(file, error)) + '|' +
                               std::to_string(std::filesystem::last_write_time(file, error).time_since_epoch().count());
  return UTxGUID::FromName(FromUtf8(identity)).ToText() + UTxPath(path).Extension();
}

bool OlPointCloudEngineUtil::CopyPointCloudFile(const WString& source, const WString& target) {
  HostFile from, to;
  if (!from.Open(source) || !to.CreateNew(target)) return false;
  constexpr std::uint32_t c_blockSize = 1 << 20;
  std::vector<char> block(c_blockSize);
  std::uint64_t copied = 0;
  while (copied < from.Size()) {
    const std::uint32_t size = from.Read(block.data(), c_blockSize);
    // Without the break, a read of nothing before the end would loop forever. It leaves copied
    // short, which fails the copy below.
    if (size == 0 || to.Write(block.data(), size) != size) break;
    copied += size;
  }
  if (to.Close() && copied == from.Size()) return true;
  DeleteFile(target);  // half a copy would pass for the file
  return false;
}
