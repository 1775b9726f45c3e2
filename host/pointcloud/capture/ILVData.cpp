/*
 * Opens a project or a single scan file and answers for its scans, regions and points. Either way
 * of opening sets the open code and keeps scan records and cell files in step, so that one index
 * serves both. Requests for points share one sampling routine, whose result is thinned further
 * when a cube size is given, and hand it over in a buffer on the heap.
 */
#include "host/pointcloud/capture/ILVData.h"

#include "host/graphics/values/GRxPointCloud.h"
#include "host/pointcloud/capture/ALVQuery.h"
#include "host/pointcloud/capture/LVDrawPoints.h"
#include "host/pointcloud/capture/LVSieve.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <set>

namespace {

template <class T>
const T* At(const std::vector<T>& all, std::int32_t index) {
  return index >= 0 && index < std::ssize(all) ? &all[index] : nullptr;
}

// The first point met in a cube stays, so the order of the points decides. Rounding down keeps
// cubes equal across zero: with size 0.5, x = -0.2 falls in cube -1 and x = 0.2 in cube 0. The
// size must not be zero.
void KeepOneInEachCube(LVBuffer<LVVector3T<double>>& points, double size) {
  std::set<std::array<double, 3>> taken;
  std::erase_if(points, [&](const LVVector3T<double>& p) {
    return !taken.insert({std::floor(p.x / size), std::floor(p.y / size), std::floor(p.z / size)}).second;
  });
}

}  // namespace

ILVData::ILVData(const WString& path) {
  GRxPointCloud::s_draw = &LVDrawPoints;
  if (LVProjectFile::IsProjectPath(path)) OpenProject(path);
  else OpenScan(path);
}

// Defined here because the header only declares OlCellFile, which the owning pointers must see
// whole to delete.
ILVData::~ILVData() = default;

void ILVData::OpenProject(const WString& path) {
  m_openCode = m_project.Load(path);
  const std::filesystem::path folder = std::filesystem::path(ToNativePath(path)).parent_path();
  for (LVScanInfo& scan : m_project.scans) {
    // An absolute path replaces the folder when joined. An empty one is left alone, as joining
    // would turn it into the folder itself.
    if (!scan.path.empty()) scan.path = FromUtf8((folder / ToNativePath(scan.path)).string());
    // Added even for a file that fails to open, or later scans would get the wrong file.
    m_files.push_back(std::make_unique<OlCellFile>(scan.path));
  }
}

void ILVData::OpenScan(const WString& path) {
  auto file = std::make_unique<OlCellFile>(path);
  m_openCode = file->OpenCode();
  // A failed scan leaves both lists empty, so hasInvalidScans answers false and only the open code
  // tells.
  if (!file->IsOpen()) return;
  m_project.scans.push_back({.id = LVIdOf(file->Head().id), .name = UTxPath::FileName(path), .path = path});
  m_files.push_back(std::move(file));
}

bool ILVData::isOpen() const { return m_openCode == OlOpenCode::Opened; }

bool ILVData::hasInvalidScans() const {
  return std::ranges::any_of(m_files, [](const auto& file) { return !file->IsOpen(); });
}

const LVScanInfo* ILVData::getScanInfo(std::int32_t index) const { return At(m_project.scans, index); }
const LVRegionInfo* ILVData::getRegionInfoAt(std::int32_t index) const { return At(m_project.regions, index); }

std::uint64_t ILVData::getTotalPoints() const {
  std::uint64_t total = 0;
  for (const auto& file : m_files) total += file->Head().pointCount;
  return total;
}

LVBox ILVData::extents() const {
  BBox box;
  for (const auto& file : m_files) box.Extend(file->Head().box);
  return LVBox(box);
}

ALVQuery* ILVData::createQuery() { return isOpen() ? new ALVQuery(this) : nullptr; }

bool ILVData::getPointDataByPercentage(std::span<const WString> scans, ILVPointDataBuffer*& buffer, double percentage,
                                       ALVSpatialFilter* filter, std::uint64_t maxPoints) const {
  if (!isOpen()) return false;
  buffer = new ILVPointDataBuffer(Sample(scans, percentage, filter, maxPoints));
  return true;
}

bool ILVData::getPointDataByPrecision(std::span<const WString> scans, ILVPointDataBuffer*& buffer, double precision,
                                      ALVSpatialFilter* filter, std::uint64_t maxPoints) const {
  if (!isOpen()) return false;
  LVIPointCloudData data = Sample(scans, 1, filter, maxPoints);
  // Thinning follows the limit on points, so the result may hold far fewer than maxPoints.
  if (precision > 0) KeepOneInEachCube(data.points, precision);
  buffer = new ILVPointDataBuffer(std::move(data));
  return true;
}

LVIPointCloudData ILVData::Sample(std::span<const WString> scans, double share, ALVSpatialFilter* filter,
                                  std::uint64_t maxPoints) const {
  const LVSieve sieve(filter);
  std::vector<OlCellQuery> queries;
  double matching = 0;
  for (std::int32_t i = 0; i < getScanCount(); ++i)
    if (std::ranges::any_of(scans, [&](const WString& id) { return LVIsSameName(id, m_project.scans[i].id); }))
      matching += static_cast<double>(queries.emplace_back(File(i), sieve).Count());
  // Lowers the share to fit the limit: 4,000,000 matching points and a limit of 1,000,000 give at
  // most 0.25.
  if (matching > 0) share = std::min(share, static_cast<double>(maxPoints) / matching);

  LVIPointCloudData data;
  std::vector<CellPoint> points;
  // Points come in the order of the project's scans, not of the request. The size test keeps the
  // limit exact, whatever number the share yields.
  for (OlCellQuery& query : queries)
    for (query.Start(share); query.Next(points);)
      for (const CellPoint& point : points)
        if (data.points.size() < maxPoints) data.points.push_back(point.Point());
  return data;
}
