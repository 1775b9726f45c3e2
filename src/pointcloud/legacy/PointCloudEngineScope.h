#pragma once

#include "host/pointcloud/cells/OlPointCloudEngine.h"

class KWxPointCloudCropFrustum;

// One job of the older engine: the open file, at most one query, and a buffer that each chunk of points fills anew.
class PointCloudEngineScope {
 public:
  static constexpr std::uint32_t c_largeChunk = 500'000, c_smallChunk = 5'000;  // records

  explicit PointCloudEngineScope(const WString& path, std::uint32_t chunk = 0);
  ~PointCloudEngineScope();
  PointCloudEngineScope(const PointCloudEngineScope&) = delete;
  PointCloudEngineScope& operator=(const PointCloudEngineScope&) = delete;

  const OlPointCloudEngine* operator->() const { return m_engine.get(); }
  OlGeVector3d DataOffset() const;

  // False without a buffer, and for an empty frustum, which is in the data frame. Only one that keeps its inside
  // narrows the query, and only unless `force` is set.
  bool StartQuery(const KWxPointCloudCropFrustum& frustum, bool force);
  bool StartWholeQuery();

  struct Counts {
    std::uint64_t first = 0, second = 0;
  };
  Counts QueryCounts() const;

  // Valid until the next one; empty at the end.
  std::span<CellPoint> FirstChunk(std::uint64_t budget);
  std::span<CellPoint> NextChunk();
  std::span<CellPoint> OnlyChunk();  // an even sample of the query

 private:
  bool Start(OlPointCloudEngine::Filter* filter);

  std::unique_ptr<OlPointCloudEngine, void (*)(OlPointCloudEngine*)> m_engine;
  OlPointCloudEngine::Query* m_query = nullptr;
  std::uint64_t m_streamState = 0;
  std::vector<CellPoint> m_buffer;  // empty unless the file opened
};
