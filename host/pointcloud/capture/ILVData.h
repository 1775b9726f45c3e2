#pragma once

#include "host/pointcloud/capture/ALVRefObject.h"
#include "host/pointcloud/capture/LVProjectFile.h"
#include "host/pointcloud/capture/LVValues.h"

#include <memory>
#include <span>

class ALVQuery;
class ALVSpatialFilter;
class OlCellFile;

struct LVIPointCloudData {
  LVBuffer<LVVector3T<double>> points;
};

// Points that were asked for. Whoever got it releases it.
class ILVPointDataBuffer {
 public:
  explicit ILVPointDataBuffer(LVIPointCloudData data) : m_data(std::move(data)) {}
  LVIPointCloudData* GetPointCloudData() { return m_data.points.empty() ? nullptr : &m_data; }
  void release() { delete this; }

 private:
  ~ILVPointDataBuffer() = default;
  LVIPointCloudData m_data;
};

// An opened project, or any other file as one scan without regions. Opening reads the heads of the scans only.
class ILVData : public ALVRefObject {
 public:
  explicit ILVData(const WString& path);

  bool isOpen() const;
  std::int32_t getOpenCode() const { return m_openCode; }  // OlOpenCode
  bool hasInvalidScans() const;                            // a scan's file is missing or cannot be read

  // Null for a bad index. The paths of scans lead there from where the program stands.
  std::int32_t getScanCount() const { return static_cast<std::int32_t>(m_project.scans.size()); }
  const LVScanInfo* getScanInfo(std::int32_t index) const;
  std::int32_t getRegionCount() const { return static_cast<std::int32_t>(m_project.regions.size()); }
  const LVRegionInfo* getRegionInfoAt(std::int32_t index) const;

  std::uint64_t getTotalPoints() const;
  LVBox extents() const;
  ALVQuery* createQuery();  // null unless it is open

  // An even sample of what the filter keeps of these scans: that share of it, 1 being all; or as much as leaves one
  // point in each cube of that size. The filter may be null, and is not kept.
  bool getPointDataByPercentage(std::span<const WString> scans, ILVPointDataBuffer*& buffer, double percentage,
                                ALVSpatialFilter* filter, std::uint64_t maxPoints) const;
  bool getPointDataByPrecision(std::span<const WString> scans, ILVPointDataBuffer*& buffer, double precision,
                               ALVSpatialFilter* filter, std::uint64_t maxPoints) const;

  // For the SDK itself. That of an invalid scan has no cells.
  const OlCellFile& File(std::int32_t scan) const { return *m_files[scan]; }

 private:
  ~ILVData() override;
  void OpenProject(const WString& path);
  void OpenScan(const WString& path);
  LVIPointCloudData Sample(std::span<const WString> scans, double share, ALVSpatialFilter* filter,
                           std::uint64_t maxPoints) const;

  std::int32_t m_openCode;
  LVProjectFile m_project;
  std::vector<std::unique_ptr<OlCellFile>> m_files;  // one a scan
};
