/*
 * Carries one job from opening the file to closing it. The constructor opens the file and sizes
 * the buffer, a start method creates the query, and the chunk methods fill the buffer from it. A
 * start method must have answered true before counts or chunks are asked for, because these hand
 * m_query straight to the engine.
 */
#include "pointcloud/legacy/PointCloudEngineScope.h"

#include "pointcloud/base/KWxPointCloudCropFrustum.h"

namespace {

PointCloudEngineViewFrustum SidesOf(const KWxPointCloudCropFrustum& box) {
  using View = PointCloudEngineViewFrustum;
  View view;
  const auto set = [&](auto corner, const OlGePoint3d& point) { (view.*corner)(point.x, point.y, point.z); };
  set(&View::setNearUpperLeft, box.TopLeftClose());
  set(&View::setNearLowerLeft, box.BottomLeftClose());
  set(&View::setNearLowerRight, box.BottomRightClose());
  set(&View::setNearUpperRight, box.TopRightClose());
  set(&View::setFarUpperLeft, box.TopLeftFar());
  set(&View::setFarLowerLeft, box.BottomLeftFar());
  set(&View::setFarLowerRight, box.BottomRightFar());
  set(&View::setFarUpperRight, box.TopRightFar());
  // Depth is left out of the filter, so the near and far faces do not narrow the query.
  view.setFarClip(false);
  view.setNearClip(false);
  return view;
}

}  // namespace

PointCloudEngineScope::PointCloudEngineScope(const WString& path, std::uint32_t chunk)
    : m_engine(OlPointCloudEngine::create(), &OlPointCloudEngine::destroy) {
  // The extra record keeps the buffer from being empty for a file without points, since Start
  // takes an empty buffer to mean that no query is possible. A file of 1,200 points with a chunk
  // of 5,000 gets 1,201 records.
  if (m_engine->openFile(path)) m_buffer.resize(std::min<std::uint64_t>(chunk, m_engine->totalPoints() + 1));
}

PointCloudEngineScope::~PointCloudEngineScope() {
  // The query is released while its file is still open.
  if (m_query) m_query->release();
  m_engine->close();
}

OlGeVector3d PointCloudEngineScope::DataOffset() const {
  OlGeVector3d offset;
  m_engine->dataOffset(offset.x, offset.y, offset.z);
  return offset;
}

bool PointCloudEngineScope::StartQuery(const KWxPointCloudCropFrustum& frustum, bool force) {
  if (frustum.IsEmpty()) return false;
  PointCloudEngineViewFrustum sides = SidesOf(frustum);
  return Start(frustum.IsRemoveOutside() && !force ? m_engine->createFilter(&sides) : nullptr);
}

bool PointCloudEngineScope::StartWholeQuery() { return Start(nullptr); }

bool PointCloudEngineScope::Start(OlPointCloudEngine::Filter* filter) {
  if (!m_buffer.empty()) m_query = m_engine->createQuery(filter, filter != nullptr);
  // Our hold on the filter ends here, whether or not a query was made with it.
  if (filter) filter->release();
  return m_query != nullptr;
}

PointCloudEngineScope::Counts PointCloudEngineScope::QueryCounts() const {
  Counts counts;
  m_engine->queryCounts(m_query, counts.first, counts.second);
  return counts;
}

std::span<CellPoint> PointCloudEngineScope::FirstChunk(std::uint64_t budget) {
  return {m_buffer.data(), m_engine->fetchFirstChunk(m_query, m_buffer.data(), m_buffer.size(), budget, m_streamState)};
}

std::span<CellPoint> PointCloudEngineScope::NextChunk() {
  // m_streamState carries the position on from FirstChunk, which must have run before.
  return {m_buffer.data(), m_engine->fetchNextChunk(m_query, m_buffer.data(), m_buffer.size(), m_streamState)};
}

std::span<CellPoint> PointCloudEngineScope::OnlyChunk() {
  return {m_buffer.data(), m_engine->fetchPoints(m_query, m_buffer.data(), m_buffer.size())};
}
