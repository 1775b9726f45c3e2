#pragma once

#include "host/pointcloud/cells/OlCellFile.h"

#include <array>
#include <memory>

// The older engine. One object does one job: create, open, one read or one query, close, destroy. It takes and gives
// places in the data frame; only the records are in the local frame.

// A body between four side faces. It has no ends: the inside is where the centre of the corners lies.
class PointCloudEngineViewFrustum {
 public:
  void setNearUpperLeft(double x, double y, double z) { m_near[0] = {x, y, z}; }
  void setNearLowerLeft(double x, double y, double z) { m_near[1] = {x, y, z}; }
  void setNearLowerRight(double x, double y, double z) { m_near[2] = {x, y, z}; }
  void setNearUpperRight(double x, double y, double z) { m_near[3] = {x, y, z}; }
  void setFarUpperLeft(double x, double y, double z) { m_far[0] = {x, y, z}; }
  void setFarLowerLeft(double x, double y, double z) { m_far[1] = {x, y, z}; }
  void setFarLowerRight(double x, double y, double z) { m_far[2] = {x, y, z}; }
  void setFarUpperRight(double x, double y, double z) { m_far[3] = {x, y, z}; }
  void setNearClip(bool) {}
  void setFarClip(bool) {}

 private:
  friend class OlPointCloudEngine;
  std::array<OlGePoint3d, 4> m_near, m_far;  // once around
};

class OlPointCloudEngine {
 public:
  // Filters and queries end with their release; a query before its engine is closed.
  class Part {
   public:
    void release() { delete this; }

   protected:
    virtual ~Part() = default;
  };
  class Filter : public Part {};
  class Query : public Part {};

  static OlPointCloudEngine* create() { return new OlPointCloudEngine; }
  static void destroy(OlPointCloudEngine* engine) { delete engine; }

  bool openFile(const WString& path);  // reads the head only
  bool isOpen() const { return m_file != nullptr; }
  void close() { m_file.reset(); }

  // All zeros while no file is open.
  void dataOffset(double& x, double& y, double& z) const;
  void extents(double& minX, double& minY, double& minZ, double& maxX, double& maxY, double& maxZ) const;
  std::uint64_t totalPoints() const { return m_file ? m_file->Head().pointCount : 0; }
  double unitsToFeet() const { return m_file ? m_file->Head().unitsToFeet : 0; }

  // Null while no file is open. The query copies its filter; without one, or told not to use it, it is about all
  // points.
  Filter* createFilter(PointCloudEngineViewFrustum* frustum) const;
  Query* createQuery(Filter* filter, bool useFilter) const;

  // Both are the number of matching points, as OlCellQuery counts them; 0: there are none.
  void queryCounts(Query* query, std::uint64_t& first, std::uint64_t& second) const;

  // A stream of about `budget` points, thinned evenly, in chunks of at most `maximum`; 0 ends it. The state counts
  // what was delivered.
  std::uint32_t fetchFirstChunk(Query* query, CellPoint* records, std::uint32_t maximum, std::uint64_t budget,
                                std::uint64_t& state) const;
  std::uint32_t fetchNextChunk(Query* query, CellPoint* records, std::uint32_t maximum, std::uint64_t& state) const;
  std::uint32_t fetchPoints(Query* query, CellPoint* records, std::uint32_t maximum) const;  // one even sample

 private:
  OlPointCloudEngine() = default;
  OlGeVector3d Offset() const;

  std::unique_ptr<OlCellFile> m_file;
};

struct OlPointCloudEngineUtil {
  // True: the file is read where it lies, and no local copy is to be made. So it is unless set otherwise.
  static bool IsFileNeedCache(const WString& path);
  static void SetFileNeedCache(bool answer);

  // Another name for each path, size and time of writing.
  static WString ExtractLocalFileName(const WString& path);
  static bool CopyPointCloudFile(const WString& source, const WString& target);  // never over what is there
};
